// What has been made of a source is kept in the user's folder for such things, so that no other build and no other copy
// of the project has to make it again.
#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace Qel::SoundTool {

using Files = std::map<std::string, std::vector<std::byte>>;  // by name

std::string ReadText(const std::filesystem::path& file);  // std::runtime_error when there is none

// The files that `make` gives, or gave the last time that `key`, this program and the instruments were the same.
Files Cached(const std::string& key, const std::function<Files()>& make);

// Writes the files, and deletes all others of the folder. A file that would not change keeps its date.
void WriteFiles(const Files& files, const std::filesystem::path& folder);

}  // namespace Qel::SoundTool
