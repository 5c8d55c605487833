// Keeps the results that were asked for last, by two whole numbers. Whoever needs the same one waits instead of making
// it again; one that has been forgotten is simply made once more.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>
#include <utility>

namespace Qel::Native {

template <class Made, std::size_t SIZE>
class Memory {
 public:
  template <class Make>
  std::shared_ptr<const Made> Get(int x, int z, Make make) {
    const std::shared_ptr<Entry> entry = Find({x, z});
    std::call_once(entry->IsMade, make, entry->What);
    return {entry, &entry->What};
  }

 private:
  using Place = std::pair<int, int>;
  struct Entry {
    std::once_flag IsMade;
    Made What;
  };

  std::shared_ptr<Entry> Find(Place place) {
    std::lock_guard lock(_mutex);
    auto at = std::size_t(std::ranges::find(_places, place) - _places.begin());
    if (at == SIZE || !_entries[at]) {
      at = std::exchange(_oldest, (_oldest + 1) % SIZE);
      _places[at] = place;
      _entries[at] = std::make_shared<Entry>();
    }
    return _entries[at];
  }

  std::mutex _mutex;
  std::array<Place, SIZE> _places;
  std::array<std::shared_ptr<Entry>, SIZE> _entries;
  std::size_t _oldest = 0;
};

}  // namespace Qel::Native
