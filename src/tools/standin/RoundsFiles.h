// The files of visited worlds, in a folder. Reading or saving a large one takes seconds, in which nobody else may wait:
// another thread can read it, and it is saved a few columns at a time. All else is for the thread of the rooms.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "tools/standin/RoundsRoom.h"

namespace Qel::Tools {

class RoundsFiles {
 public:
  using Rooms = std::vector<std::shared_ptr<RoundsRoom>>;

  explicit RoundsFiles(std::filesystem::path folder);  // empty: nothing is kept

  bool Has(const RoundsVisit& visit) const;
  void Read(RoundsVisit& visit);  // on any thread, one world at a time; throws std::runtime_error
  // Saves a part of a world, if one is due. Returns when the next part is: the players get as much time as it took.
  RoundsClock::time_point Save(const Rooms& rooms);
  void SaveAll(const Rooms& rooms);
  bool MustSave(const std::shared_ptr<RoundsRoom>& room) const;  // not all that was built there is in its file

 private:
  std::filesystem::path FileOf(const RoundsVisit& visit) const;
  std::filesystem::path OlderFileOf(const RoundsVisit& visit) const;
  void Begin(const Rooms& rooms);

  const std::filesystem::path _folder;
  std::map<int64_t, std::weak_ptr<const RoundsWorld>> _older;  // by the world's id; only Read uses them
  std::shared_ptr<RoundsVisit> _saved;                         // the one that is being saved
  std::optional<RoundsWorld::Saving> _saving;
};

}  // namespace Qel::Tools
