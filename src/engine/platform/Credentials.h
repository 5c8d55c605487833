// Secrets of the player, such as the password of an account, in a folder that only its owner can enter. Names are plain
// file names. Main thread.
#pragma once
#include <optional>
#include <string>

namespace Qel::Engine::Credentials {

// std::runtime_error when it is there but cannot be read: it would be taken for missing, and written over.
std::optional<std::string> Get(const std::string& name);
bool Set(const std::string& name, const std::string& value);  // false: not stored, and one log line
void Delete(const std::string& name);

}  // namespace Qel::Engine::Credentials
