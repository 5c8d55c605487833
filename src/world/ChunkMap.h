// Finds the loaded column at a place. The columns around a player lie in a square, whose places never collide here, so
// a look-up is one read and one comparison. Main thread.
#pragma once

#include <cstdint>
#include <vector>

#include "world/Chunk.h"

namespace Qel::Quarvo {

class ChunkMap {
 public:
  Chunk* Find(const Chunk2i& corner) const {
    for (size_t at = Home(corner);; at = (at + 1) & (_slots.size() - 1)) {
      Chunk* chunk = _slots[at];
      if (!chunk || chunk->WorldPos() == corner) return chunk;
    }
  }
  void Add(Chunk& chunk);  // its place must be free
  void Remove(const Chunk& chunk);
  const std::vector<Chunk*>& All() const { return _all; }

 private:
  static constexpr uint32_t WIDTH = 64;  // columns

  size_t Home(const Chunk2i& corner) const {
    uint32_t x = uint32_t(corner.Pos.x) >> 4, z = uint32_t(corner.Pos.z) >> 4;
    uint32_t inSquare = ((x % WIDTH) ^ uint32_t(corner.Dimension) * (WIDTH / 2)) * WIDTH + z % WIDTH;
    uint32_t square = x / WIDTH + z / WIDTH * 3;
    return (inSquare + square * (WIDTH * WIDTH)) & (_slots.size() - 1);
  }
  void Insert(Chunk& chunk);

  std::vector<Chunk*> _slots = std::vector<Chunk*>(WIDTH * WIDTH);
  std::vector<Chunk*> _all;
};

}  // namespace Qel::Quarvo
