// Files and folders. Any thread. Failures are logged once and returned, never thrown.
#pragma once
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Qel::Engine {

using Bytes = std::vector<std::byte>;

namespace Files {

namespace fs = std::filesystem;

std::optional<Bytes> Read(const fs::path& file);  // nothing when missing (no log line) or unreadable
std::optional<std::string> ReadText(const fs::path& file);
// Writes beside the file and renames, so that nobody ever sees half of it. `sync` also forces it onto the disk: for
// saves and on leaving.
bool Write(const fs::path& file, std::span<const std::byte> data, bool sync = false);
bool WriteText(const fs::path& file, std::string_view text, bool sync = false);
// Where something is made before it takes the place of `path`: "level.4711-3.part". Only the program gives such names,
// so what still has one at the next start may be deleted.
fs::path UnfinishedPath(const fs::path& path);
bool IsUnfinished(const std::string& name);

// "Not there" and "cannot be told" are two answers: whoever would make, replace or delete something because it is not
// there asks with the first of each pair. The others take a failure for "not there".
enum class Presence : uint8_t { Missing, There, Unknown };
Presence Look(const fs::path& path);
bool Exists(const fs::path& path);
// Names, sorted; the pattern knows * and ?. A missing folder holds none; nothing when it cannot be read.
std::optional<std::vector<std::string>> TryList(const fs::path& folder, std::string_view pattern = "*");
std::vector<std::string> List(const fs::path& folder, std::string_view pattern = "*");

int64_t Size(const fs::path& file);         // -1 when missing
int64_t ModifiedUtc(const fs::path& path);  // ticks as in Time::UtcTicks; 0 when missing
bool CreateFolder(const fs::path& folder);  // with its parents; true when it stands there afterwards
bool DeleteTree(const fs::path& path);      // true when it is gone; refuses the data folder, its parents and the home
bool Copy(const fs::path& from, const fs::path& to, bool overwrite);  // a file or a whole folder
bool Move(const fs::path& from, const fs::path& to);  // replaces a file, never a folder that holds something
int64_t FreeBytes(const fs::path& path);
bool SyncFile(const fs::path& file);      // forces what was written to it onto the disk
bool SyncFolder(const fs::path& folder);  // forces renames inside it onto the disk
bool SyncDisk(const fs::path& folder);    // flushes the whole file system; quicker than SyncFile for many files

}  // namespace Files

}  // namespace Qel::Engine
