// Which cells a body's footprint or a line touches. Whole numbers throughout: 1024 to a block. Cells reach half a block
// to each side of their place. Main thread.
#pragma once

#include <utility>

#include "engine/base/Vec.h"
#include "world/VoxelPtr.h"
#include "world/query/ABCtoXYZMapper.h"

namespace Qel::Quarvo {

enum class Dir9 : uint8_t { Zero, Left, ForwardLeft, Forward, ForwardRight, Right, BackRight, Back, BackLeft };

// The cells around a point that a circle reaches; what it does not reach is empty.
struct VoxelsQuad {
  VoxelPtr Main, Horizontal, Vertical, Diagonal;  // the point's own cell, beside it along x, along z, and both
  Dir9 QuadDir = Dir9::Zero;                      // to which sides it reaches
  int16_t XMod = 0, ZMod = 0;                     // the point inside its cell, 0..1023

  void MoveUp();
};

// Tells a callback every cell that a cursor comes to, the first one included.
template <class Callback>
class VoxelPtrIterator {
 public:
  VoxelPtrIterator(VoxelPtr start, Callback callback) : _iter(start), _callback(std::move(callback)) {
    _callback(_iter);
  }
  void GoRight() { Go<&VoxelPtr::GoRight>(); }
  void GoLeft() { Go<&VoxelPtr::GoLeft>(); }
  void GoUp() { Go<&VoxelPtr::GoUp>(); }
  void GoDown() { Go<&VoxelPtr::GoDown>(); }
  void GoForward() { Go<&VoxelPtr::GoForward>(); }
  void GoBack() { Go<&VoxelPtr::GoBack>(); }

 private:
  template <auto Step>
  void Go() {
    (_iter.*Step)();
    _callback(_iter);
  }

  VoxelPtr _iter;
  Callback _callback;
};

namespace VoxelCaster {

// Finds the cells under a horizontal circle with a radius below one block. One that is wider than half a cell counts as
// reaching to the left and to the back only.
void CirclecastSmall(Engine::Vec3 origin, float radius, VoxelsQuad& result, IWorld& world, DimensionType dimension);

// Calls back for each cell under a line, in order, all at the height of its start.
template <class Callback>
void RaycastXZ2(Engine::Vec3 start, Engine::Vec3 end, Callback callback, IWorld& world) {
  const VoxelPtr first(world, Vector3i(start.x, start.y, start.z));
  ABCtoXYZMapper(VoxelPtrIterator(first, std::move(callback))).Raycast(start + 0.5f, end + 0.5f);
}

}  // namespace VoxelCaster
}  // namespace Qel::Quarvo
