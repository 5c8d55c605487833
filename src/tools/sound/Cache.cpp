#include "tools/sound/Cache.h"

#include <openssl/evp.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "tools/sound/Score.h"

namespace Qel::SoundTool {
namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<std::byte>;

constexpr auto KEPT = std::chrono::hours(24 * 60);  // how long unused files stay

fs::path Folder() {
  const char *cache = std::getenv("XDG_CACHE_HOME"), *home = std::getenv("HOME");
  if (cache && *cache) return fs::path(cache) / "quarvo" / "sounds";
  return home && *home ? fs::path(home) / ".cache" / "quarvo" / "sounds" : fs::path();
}

std::string Hash(const std::string& text) {
  unsigned char hash[EVP_MAX_MD_SIZE];
  unsigned length = 0;
  EVP_Digest(text.data(), text.size(), hash, &length, EVP_sha256(), nullptr);
  std::string name;
  for (unsigned i = 0; i < 16; ++i)
    for (int digit : {hash[i] >> 4, hash[i] & 15}) name += "0123456789abcdef"[digit];
  return name;
}

Bytes Read(const fs::path& file) {
  const std::string text = ReadText(file);
  const auto* bytes = reinterpret_cast<const std::byte*>(text.data());
  return {bytes, bytes + text.size()};
}

void Write(const fs::path& file, const Bytes& bytes) {
  std::ofstream stream(file, std::ios::binary);
  stream.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
  if (!stream.flush()) throw std::runtime_error("Cannot write " + file.string());
}

void Keep(const Files& files, const fs::path& place) {
  std::error_code failure;  // ignored: without a cache only time is lost
  const fs::path making = place.string() + "." + std::to_string(getpid());
  fs::create_directories(making, failure);
  if (failure) return;
  try {
    for (const auto& [name, bytes] : files) Write(making / name, bytes);
    fs::rename(making, place, failure);  // atomic; fails when another process has written it first
  } catch (const std::runtime_error&) {
  }
  fs::remove_all(making, failure);
  for (const fs::directory_entry& entry : fs::directory_iterator(place.parent_path(), failure))
    if (fs::file_time_type::clock::now() - entry.last_write_time(failure) > KEPT) fs::remove_all(entry, failure);
}

}  // namespace

std::string ReadText(const fs::path& file) {
  std::ifstream stream(file, std::ios::binary);
  if (!stream) throw std::runtime_error("Cannot read " + file.string());
  return {std::istreambuf_iterator<char>(stream), {}};
}

Files Cached(const std::string& key, const std::function<Files()>& make) {
  std::error_code none;
  const std::string font = std::to_string(fs::file_size(FONT, none));
  const fs::path folder = Folder(), place = folder / Hash(std::string(SOUND_TOOL_VERSION) + "\n" + font + "\n" + key);
  if (folder.empty()) return make();
  if (fs::is_directory(place, none)) {
    Files files;
    for (const fs::directory_entry& entry : fs::directory_iterator(place))
      files.emplace(entry.path().filename(), Read(entry.path()));
    fs::last_write_time(place, fs::file_time_type::clock::now(), none);
    // After a power cut, files that had just been written can be empty.
    const auto isEmpty = [](const auto& file) { return file.second.empty(); };
    if (!files.empty() && std::ranges::none_of(files, isEmpty)) return files;
    fs::remove_all(place, none);
  }
  const Files files = make();
  Keep(files, place);
  return files;
}

void WriteFiles(const Files& files, const fs::path& folder) {
  fs::create_directories(folder);
  for (const fs::directory_entry& entry : fs::directory_iterator(folder))
    if (!files.contains(entry.path().filename())) fs::remove(entry);
  for (const auto& [name, bytes] : files)
    if (!fs::exists(folder / name) || Read(folder / name) != bytes) Write(folder / name, bytes);
}

}  // namespace Qel::SoundTool
