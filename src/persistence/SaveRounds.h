// Puts all files of a save in place together: after a crash, a kill or a full disk the world is as it was before the
// round or as it is after it, never in between.
//
// A round writes everything into the folder "pending" of the world, flushes it to the disk, and then writes a file that
// says "complete". From then on it counts: its files are moved into place, if need be at the next start of the program.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/platform/Files.h"

namespace Qel::Quarvo {

// The disk as saving uses it; tests let each function fail. Any thread. False, Unknown and nothing are failures, which
// have been logged: they never mean that something is not there.
class SaveDisk {
 public:
  using Path = std::filesystem::path;
  virtual ~SaveDisk() = default;
  virtual Engine::Files::Presence Look(const Path& path);
  virtual std::optional<std::vector<std::string>> List(const Path& folder, std::string_view pattern = "*");
  virtual bool CreateFolder(const Path& folder);
  virtual bool Write(const Path& file, std::span<const uint8_t> bytes, bool sync = false);
  // Flushes these files of the folder: what was written, moved into it or made in it then survives a power cut.
  virtual bool Flush(const Path& folder, std::span<const std::string> files);
  virtual bool Move(const Path& from, const Path& to);
  virtual bool DeleteTree(const Path& path);
};

struct RoundFile {
  std::string Name;
  std::function<std::vector<uint8_t>()> Make;  // called on the worker
};

namespace SaveRounds {

// Saves files in one round; only one at a time for each world. False: the files in place are as before, unless the
// round was complete already; it is then finished before the next one.
bool Commit(const std::filesystem::path& world, std::span<const RoundFile> files, SaveDisk& disk);

// Finishes the round that was complete and drops one that was not. False: it could not be finished now.
bool Recover(const std::filesystem::path& world, SaveDisk& disk);

}  // namespace SaveRounds
}  // namespace Qel::Quarvo
