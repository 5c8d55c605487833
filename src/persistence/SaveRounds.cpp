#include "persistence/SaveRounds.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/frame/Time.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
using Files::Presence;

namespace {

constexpr const char* FOLDER = "pending";
constexpr const char* COMPLETE = "complete";
constexpr size_t MANY = 64;  // files; flushing the whole disk, with what other programs have written, is quicker then

// Saving makes no links. Those of a copied world may lead to anything of the player's.
bool IsLink(const std::filesystem::path& path) {
  std::error_code isMissing;
  return std::filesystem::is_symlink(std::filesystem::symlink_status(path, isMissing));
}

}  // namespace

Presence SaveDisk::Look(const Path& path) { return Files::Look(path); }
std::optional<std::vector<std::string>> SaveDisk::List(const Path& folder, std::string_view pattern) {
  return Files::TryList(folder, pattern);
}
bool SaveDisk::CreateFolder(const Path& folder) { return Files::CreateFolder(folder); }
// Under the virtual clock nobody waits for the disk: such worlds need not survive a power cut.
bool SaveDisk::Write(const Path& file, std::span<const uint8_t> bytes, bool sync) {
  return Files::Write(file, std::as_bytes(bytes), sync && !Engine::Time::IsVirtual());
}
bool SaveDisk::Flush(const Path& folder, std::span<const std::string> files) {
  if (Engine::Time::IsVirtual()) return true;
  if (files.size() > MANY) return Files::SyncDisk(folder);
  return std::ranges::all_of(files, [&](const std::string& name) { return Files::SyncFile(folder / name); }) &&
         Files::SyncFolder(folder);
}
bool SaveDisk::Move(const Path& from, const Path& to) { return Files::Move(from, to); }
bool SaveDisk::DeleteTree(const Path& path) {
  if (!IsLink(path)) return Files::DeleteTree(path);
  std::error_code error;
  if (std::filesystem::remove(path, error)) return true;  // the link alone
  Core::DebugQel::LogError("Deleting the link " + path.string() + " failed: " + error.message());
  return false;
}

bool SaveRounds::Recover(const std::filesystem::path& world, SaveDisk& disk) {
  const std::filesystem::path pending = world / FOLDER;
  if (IsLink(pending)) return disk.DeleteTree(pending);
  const Presence isPending = disk.Look(pending);
  if (isPending != Presence::There) return isPending == Presence::Missing;
  const Presence isComplete = disk.Look(pending / COMPLETE);
  if (isComplete == Presence::Unknown) return false;
  if (isComplete == Presence::There) {
    const auto names = disk.List(pending);
    if (!names) return false;
    for (const std::string& name : *names)
      if (name != COMPLETE && !IsLink(pending / name) && !disk.Move(pending / name, world / name)) return false;
    if (!disk.Flush(world, {})) return false;  // moves must be on disk before COMPLETE is deleted
  }
  return disk.DeleteTree(pending);
}

bool SaveRounds::Commit(const std::filesystem::path& world, std::span<const RoundFile> files, SaveDisk& disk) {
  const std::filesystem::path pending = world / FOLDER;
  if (!Recover(world, disk) || !disk.CreateFolder(pending)) return false;
  std::vector<std::string> names;
  for (const RoundFile& file : files) {
    if (!disk.Write(pending / file.Name, file.Make())) return false;
    names.push_back(file.Name);
  }
  return disk.Flush(pending, names) && disk.Write(pending / COMPLETE, {}, true) && Recover(world, disk);
}

}  // namespace Qel::Quarvo
