#include "persistence/SaveRounds.h"

#include "engine/frame/Time.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;

namespace {

constexpr const char* FOLDER = "pending";
constexpr const char* COMPLETE = "complete";

}  // namespace

// Under the virtual clock nobody waits for the disk: such worlds need not survive a power cut.
bool SaveDisk::Write(const Path& file, std::span<const uint8_t> bytes, bool sync) {
  return Files::Write(file, std::as_bytes(bytes), sync && !Engine::Time::IsVirtual());
}
bool SaveDisk::Flush(const Path& folder) { return Engine::Time::IsVirtual() || Files::SyncDisk(folder); }
bool SaveDisk::Move(const Path& from, const Path& to) { return Files::Move(from, to); }

bool SaveRounds::Recover(const std::filesystem::path& world, SaveDisk& disk) {
  const std::filesystem::path pending = world / FOLDER;
  if (!Files::Exists(pending)) return true;
  if (Files::Exists(pending / COMPLETE)) {
    for (const std::string& name : Files::List(pending))
      if (name != COMPLETE && !disk.Move(pending / name, world / name)) return false;
  }
  return Files::DeleteTree(pending);
}

bool SaveRounds::Commit(const std::filesystem::path& world, std::span<const RoundFile> files, SaveDisk& disk) {
  const std::filesystem::path pending = world / FOLDER;
  if (!Recover(world, disk) || !Files::CreateFolder(pending)) return false;
  for (const RoundFile& file : files)
    if (!disk.Write(pending / file.Name, file.Make())) return false;
  return disk.Flush(pending) && disk.Write(pending / COMPLETE, {}, true) && Recover(world, disk);
}

}  // namespace Qel::Quarvo
