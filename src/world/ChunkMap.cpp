/*
 * Keeps columns in a hash table with linear probing that is at most half full, so each search
 * meets an empty slot. A column must keep its position while it is in here, because Remove() finds
 * its slot from it.
 */
#include "world/ChunkMap.h"

#include <algorithm>

namespace Qel::Quarvo {

void ChunkMap::Insert(Chunk& chunk) {
  size_t at = Home(chunk.WorldPos());
  while (_slots[at]) at = (at + 1) & (_slots.size() - 1);
  _slots[at] = &chunk;
}

void ChunkMap::Add(Chunk& chunk) {
  _all.push_back(&chunk);
  if (_all.size() * 2 > _slots.size()) {
    _slots.assign(_slots.size() * 2, nullptr);
    for (Chunk* known : _all) Insert(*known);
  } else {
    Insert(chunk);
  }
}

void ChunkMap::Remove(const Chunk& chunk) {
  auto place = std::find(_all.begin(), _all.end(), &chunk);
  if (place == _all.end()) return;
  *place = _all.back();
  _all.pop_back();

  const size_t mask = _slots.size() - 1;
  size_t hole = Home(chunk.WorldPos());
  while (_slots[hole] != &chunk) hole = (hole + 1) & mask;
  _slots[hole] = nullptr;
  // A column that stands behind the hole, because its own place was taken, moves up into it.
  for (size_t at = (hole + 1) & mask; _slots[at]; at = (at + 1) & mask) {
    size_t home = Home(_slots[at]->WorldPos());
    // With the hole at 5, a column at 7 whose home is 6 stays (1 < 2), as a search from 6 would
    // miss slot 5.
    if (((at - home) & mask) < ((at - hole) & mask)) continue;
    std::swap(_slots[hole], _slots[at]);
    hole = at;
  }
}

}  // namespace Qel::Quarvo
