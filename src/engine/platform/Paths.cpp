/*
 * Works out where the program keeps its data and cache, and finds its assets. Choose fills the
 * folder variables, creates the folders and tests them; the getters then return copies without a
 * lock, which is why the writes have to come before other threads start. Until Choose has run,
 * Data and Cache return empty paths.
 */
#include "engine/platform/Paths.h"

#include <unistd.h>

#include <cstdlib>
#include <stdexcept>

namespace Qel::Engine::Paths {

namespace {

namespace fs = std::filesystem;

fs::path dataFolder, cacheFolder, assetFolder;

fs::path UserFolder(const char* variable, const char* below) {
  // A relative path there counts as unset.
  if (const char* value = std::getenv(variable); value && *value == '/') return value;
  const char* home = std::getenv("HOME");
  // With HOME unset or empty, the folder lies below the current one, as in ./.cache.
  return fs::path(home && *home ? home : ".") / below;
}

bool MakeWritable(const fs::path& folder) {
  std::error_code error;
  fs::create_directories(folder, error);
  return !error && access(folder.c_str(), W_OK | X_OK) == 0;
}

void RequireWritable(const fs::path& folder) {
  if (!MakeWritable(folder))
    throw std::runtime_error("The folder " + folder.string() +
                             " cannot be written to. Choose another with --data-dir.");
}

}  // namespace

fs::path Data() { return dataFolder; }
fs::path Cache() { return cacheFolder; }

fs::path Assets() {
  if (!assetFolder.empty()) return assetFolder;
  std::error_code error;
  // If the link cannot be read, the result is the relative path "assets" and not an exception.
  return fs::read_symlink("/proc/self/exe", error).parent_path() / "assets";
}
void SetAssets(const fs::path& folder) { assetFolder = folder; }

void Choose(const std::string& name, const fs::path& data) {
  std::error_code error;
  if (data.empty()) {
    dataFolder = UserFolder("XDG_DATA_HOME", ".local/share") / name;
    cacheFolder = UserFolder("XDG_CACHE_HOME", ".cache") / name;
    // Some other program that ran as root may have made ~/.cache.
    if (!MakeWritable(cacheFolder)) cacheFolder = dataFolder / "cache";
  } else {
    dataFolder = fs::absolute(data, error).lexically_normal();
    cacheFolder = dataFolder / "cache";
  }
  RequireWritable(dataFolder);
  // The fallback below dataFolder has not been created yet when it gets here.
  RequireWritable(cacheFolder);
}

}  // namespace Qel::Engine::Paths
