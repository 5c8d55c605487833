// Writes many blocks of one action. Meshes are asked for once, and columns marked as changed once, by Flush().
#pragma once

#include <span>
#include <vector>

#include "world/Chunk.h"

namespace Qel::Quarvo {

class Chunk::UpdateBuffer {
 public:
  // Places outside the column are dropped. `render`: new meshes are wanted.
  void SetBlock(Chunk& chunk, Vector3i worldPos, BlockData block, bool render);
  void SetBlock(const BlockChangedData& changes, bool render);
  void SetBlock(Chunk& chunk, std::span<const Vector3i> worldPos, std::span<const BlockData> blocks, bool render);
  void Flush();  // once

 private:
  void Touch(Chunk* chunk);

  std::vector<Chunk*> _touched;
};

}  // namespace Qel::Quarvo
