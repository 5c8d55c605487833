// A place in the world with the column that holds it, so that steps to its neighbours need no look-up. Main thread;
// good until the end of the frame.
//
// The empty position (all zero, no column) stands for "outside": below, above, or not loaded. It reads as air.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;

struct BlockDataPosition {
  Vector3i WorldPos;
  Quarvo::Chunk* Chunk = nullptr;
  Vector3i InChunkPos;

  Quarvo::BlockData BlockData() const;
  void SetBlockData(Quarvo::BlockData block) const;  // tells nobody; see SetBlock
  // Writes the block, and returns the old one. `riseEvent` announces the change, `blockChangeRequiered` wants a new
  // mesh at once.
  Quarvo::BlockData SetBlock(Quarvo::BlockData block, bool blockChangeRequiered, bool riseEvent,
                             bool justDirtyFlag = false) const;

  // Across a border that leads to no loaded column the steps to the side keep WorldPos and lose the column. Up and Down
  // end in the empty position.
  BlockDataPosition Up() const;
  BlockDataPosition Down() const;
  BlockDataPosition East() const;   // +x
  BlockDataPosition West() const;   // -x
  BlockDataPosition North() const;  // +z
  BlockDataPosition South() const;  // -z
  BlockDataPosition Shift(Vector3i diff) const;
  BlockDataPosition Shift(Direction diff) const;

  std::array<BlockDataPosition, 4> Neighbors4() const;    // right, left, forward, back
  std::array<BlockDataPosition, 6> Neighbors6() const;    // and up, down
  std::array<BlockDataPosition, 26> Neighbors27() const;  // all around

  bool operator==(const BlockDataPosition&) const = default;
};

struct BlockInfo {
  Vector3i Position;
  Quarvo::BlockData BlockData;

  bool operator==(const BlockInfo&) const = default;
  static std::vector<BlockInfo> Zip(std::span<const Vector3i> positions, std::span<const Quarvo::BlockData> datas);
};

struct WorldPositionInfo {
  Vector3i WorldPos;
  Vector2i ChunkPos;  // the corner of its column
  Vector3i InChunkPos;
};

}  // namespace Qel::Quarvo

template <>
struct std::hash<Qel::Quarvo::BlockDataPosition> {
  size_t operator()(const Qel::Quarvo::BlockDataPosition& p) const {
    return std::hash<Qel::KitloCore::Vector3i>()(p.WorldPos);
  }
};
template <>
struct std::hash<Qel::Quarvo::BlockInfo> {
  size_t operator()(const Qel::Quarvo::BlockInfo& b) const { return std::hash<Qel::KitloCore::Vector3i>()(b.Position); }
};
