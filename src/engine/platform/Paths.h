// The program's folders. Any thread; set before other threads start.
#pragma once
#include <filesystem>
#include <string>

namespace Qel::Engine::Paths {

std::filesystem::path Data();    // worlds, settings
std::filesystem::path Cache();   // can be lost at any time
std::filesystem::path Assets();  // read only, beside the program

// Creates both folders. `data` empty: the user's own, by `name`; else everything lies below it. Throws
// std::runtime_error with a sentence for the player when nothing can be written there.
void Choose(const std::string& name, const std::filesystem::path& data);
void SetAssets(const std::filesystem::path& folder);

}  // namespace Qel::Engine::Paths
