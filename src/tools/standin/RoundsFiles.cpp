/*
 * Keeps visited worlds in a folder and saves them in small steps between the work of the rooms.
 * `Save` is called again and again: `Begin` picks a world that is due, and later calls continue it
 * through `_saving` until it is whole or fails. `_saved` marks the world in progress, and
 * `MustSave` counts it as unsaved until then. `SaveAll` gives up the steps and writes each such
 * world in one go.
 */
#include "tools/standin/RoundsFiles.h"

#include <cstdio>
#include <exception>

#include "engine/platform/Files.h"

namespace Qel::Tools {

namespace fs = std::filesystem;

namespace {

constexpr std::chrono::seconds BETWEEN_SAVES{60};
constexpr std::chrono::milliseconds PART{1}, UNTIL_NEXT_LOOK{50};

bool IsThere(const fs::path& file) { return Engine::Files::Look(file) != Engine::Files::Presence::Missing; }

}  // namespace

RoundsFiles::RoundsFiles(fs::path folder) : _folder(std::move(folder)) {
  if (!_folder.empty()) fs::create_directories(_folder);
}

// World 7 with its start at x 10 and z -3 gets `7_10_-3.changes`; the height is not part of the
// name.
fs::path RoundsFiles::FileOf(const RoundsVisit& visit) const {
  const KitloCore::Vector3i start = visit.Start();
  return _folder /
         (std::to_string(visit.WorldId()) + "_" + std::to_string(start.x) + "_" + std::to_string(start.z) + ".changes");
}

// Earlier versions had one file for a world, whatever its visitors said where it starts.
fs::path RoundsFiles::OlderFileOf(const RoundsVisit& visit) const {
  return _folder / (std::to_string(visit.WorldId()) + ".changes");
}

bool RoundsFiles::Has(const RoundsVisit& visit) const {
  // Without the check for an empty folder, the names would be looked up in the working directory.
  return !_folder.empty() && (IsThere(FileOf(visit)) || IsThere(OlderFileOf(visit)));
}

// Worlds that begin with the same older one share it, so a crowd that names many starts does not fill the memory.
void RoundsFiles::Read(RoundsVisit& visit) {
  visit.World.Load(FileOf(visit));
  const fs::path file = OlderFileOf(visit);
  if (!IsThere(file)) return;
  std::erase_if(_older, [](const auto& entry) { return entry.second.expired(); });
  std::weak_ptr<const RoundsWorld>& known = _older[visit.WorldId()];
  // The map holds only weak pointers, so an older world lives as long as some visit uses it.
  visit.World.Older = known.lock();
  if (!visit.World.Older) known = visit.World.Older = RoundsWorld::LoadOlder(file);
}

bool RoundsFiles::MustSave(const std::shared_ptr<RoundsRoom>& room) const {
  const auto* visit = dynamic_cast<const RoundsVisit*>(room.get());
  return visit && !_folder.empty() && visit->IsRead && (visit->World.IsChanged || visit == _saved.get());
}

RoundsClock::time_point RoundsFiles::Save(const Rooms& rooms) {
  const RoundsClock::time_point begin = RoundsClock::now();
  if (!_saved) Begin(rooms);
  if (!_saved || _saving->IsWaiting()) return begin + UNTIL_NEXT_LOOK;
  try {
    bool isWhole = false;
    while (!isWhole && !_saving->IsWaiting() && RoundsClock::now() - begin < PART) isWhole = !_saving->Continue();
    if (isWhole) _saved = nullptr;
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    _saving.reset();
    // Marked as changed again, or the failed world would not be tried any more; `HasFailed` makes
    // even an abandoned room wait the full minute.
    _saved->World.IsChanged = _saved->HasFailed = true;
    _saved = nullptr;
  }
  const RoundsClock::time_point now = RoundsClock::now();
  return now + (now - begin);
}

// One world is saved at a time: of those that are due the one that has waited longest.
void RoundsFiles::Begin(const Rooms& rooms) {
  const RoundsClock::time_point now = RoundsClock::now();
  for (const auto& room : rooms) {
    if (!MustSave(room)) continue;
    const auto visit = std::static_pointer_cast<RoundsVisit>(room);
    const bool isDue = (visit->IsOver() && !visit->HasFailed) || now - visit->Saved >= BETWEEN_SAVES;
    if (isDue && (!_saved || visit->Saved < _saved->Saved)) _saved = visit;
  }
  if (!_saved) return;
  _saved->Saved = now;
  // Cleared at the begin and not at the end, so that a change made during the save leads to
  // another one.
  _saved->World.IsChanged = _saved->HasFailed = false;
  _saving.emplace(_saved->World, FileOf(*_saved));
}

void RoundsFiles::SaveAll(const Rooms& rooms) {
  // `_saved` stays set, because the world in progress may have no other sign that its file is
  // incomplete.
  _saving.reset();
  for (const auto& room : rooms) {
    if (!MustSave(room)) continue;
    try {
      room->World.Save(FileOf(static_cast<const RoundsVisit&>(*room)));
    } catch (const std::exception& failure) {
      std::fprintf(stderr, "%s\n", failure.what());
    }
  }
}

}  // namespace Qel::Tools
