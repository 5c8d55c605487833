// A cursor on one cell that moves one block at a time: a step is a change of an index, and a link at the border of a
// column. A plain value of 32 bytes. Main thread; good until the end of the frame.
#pragma once

#include <string>

#include "world/Chunk.h"

namespace Qel::Quarvo {

class IWorld;

// The cursor can be empty: off the loaded world, above the top or below the bottom. It then reads Void, but remembers
// its column, and finds it again at the next border if it is there by then.
class VoxelPtr {
 public:
  VoxelPtr() = default;
  VoxelPtr(Quarvo::Chunk& chunk, int index)
      : _chunk(&chunk), _world(&chunk.World()), _chunkPos(chunk.WorldPos()), _index(index) {}
  // Below the world the cursor stands at y 0; above the top it reads air in full light.
  VoxelPtr(IWorld& world, Vector3i worldPos);  // in the player's dimension
  VoxelPtr(IWorld& world, DimensionType dimension, Vector3i worldPos);

  bool HasValue() const { return _chunk; }
  Quarvo::Chunk* Chunk() const { return _chunk; }
  int Index() const { return _index; }
  const Chunk2i& ChunkPos() const { return _chunkPos; }  // the corner of its column, loaded or not
  int LocalX() const { return _index >> 4 & 15; }
  int LocalY() const { return _index >> 8; }
  int LocalZ() const { return _index & 15; }
  Vector3i LocalPos() const { return {LocalX(), LocalY(), LocalZ()}; }
  Vector3i WorldPos() const { return _chunk ? LocalPos() + _chunkPos.Pos : Vector3i(); }

  Quarvo::BlockData BlockData() const {
    if (!_chunk) return BlockDatas::VoidBlock;
    return _index < Chunk::BLOCKS_COUNT ? _chunk->GetBlockUnsafe(_index) : BlockDatas::AirBlock;
  }
  bool IsCollider() const;
  bool IsChunkRendered() const { return _chunk && _chunk->IsRendered(); }
  LightData GetLightData() const {  // needs a column
    return _index < Chunk::BLOCKS_COUNT ? _chunk->GetLightData(_index) : LightData(uint8_t(0xFF));
  }

  void ClearValue() { _chunk = nullptr; }
  void UpdateChunk(Vector2i columns);  // moves by whole columns and looks the new one up

  void GoRight() { (_index & 0xF0) != 0xF0 ? void(_index += 16) : Cross(_index & ~0xF0, 1, {1, 0}); }
  void GoLeft() { (_index & 0xF0) != 0 ? void(_index -= 16) : Cross(_index | 0xF0, 0, {-1, 0}); }
  void GoForward() { (_index & 15) != 15 ? void(++_index) : Cross(_index & ~15, 2, {0, 1}); }
  void GoBack() { (_index & 15) != 0 ? void(--_index) : Cross(_index | 15, 3, {0, -1}); }
  void GoUp() { LocalY() < 127 ? void(_index += 256) : ClearValue(); }
  void GoDown() { LocalY() > 0 ? void(_index -= 256) : ClearValue(); }
  void GoFEnd() { _index |= 15; }      // to z 15
  void GoToDirection(Vector3i steps);  // along x, then y, then z
  void SetY(int y);                    // clamped to 0..127
  void SetY(float y) { SetY(MathHelper::RoundToInt(y)); }

  VoxelPtr GetRight() const { return After<&VoxelPtr::GoRight>(); }
  VoxelPtr GetLeft() const { return After<&VoxelPtr::GoLeft>(); }
  VoxelPtr GetUp() const { return After<&VoxelPtr::GoUp>(); }
  VoxelPtr GetDown() const { return After<&VoxelPtr::GoDown>(); }
  VoxelPtr GetForward() const { return After<&VoxelPtr::GoForward>(); }
  VoxelPtr GetBack() const { return After<&VoxelPtr::GoBack>(); }
  VoxelPtr GetToDirection(Vector3i steps) const;

  bool operator==(const VoxelPtr& other) const {
    return _chunk == other._chunk && (!_chunk || _index == other._index);  // all empty ones are equal
  }
  std::string ToString() const;

 private:
  template <auto Step>
  VoxelPtr After() const {
    VoxelPtr moved = *this;
    (moved.*Step)();
    return moved;
  }
  void Cross(int index, int link, Vector2i step);

  Quarvo::Chunk* _chunk = nullptr;
  IWorld* _world = nullptr;
  Chunk2i _chunkPos;  // corner of its column, also where none is loaded
  int _index = 0;     // as in Chunk; from 32768 on above its top
};

// A cursor that keeps its column at the top and bottom, where its steps up and down do nothing. y must lie in 0..127.
class VoxelPtrGlobal {
 public:
  VoxelPtrGlobal(IWorld& world, Vector3i worldPos) : _ptr(world, worldPos) {}
  VoxelPtrGlobal(IWorld& world, DimensionType dimension, Vector3i worldPos) : _ptr(world, dimension, worldPos) {}

  Quarvo::BlockData BlockData() const { return _ptr.BlockData(); }
  LightData GetLightData() const { return _ptr.GetLightData(); }
  Quarvo::Chunk* Chunk() const { return _ptr.Chunk(); }
  Vector3i LocalPos() const { return _ptr.LocalPos(); }
  int LocalX() const { return _ptr.LocalX(); }
  int LocalY() const { return _ptr.LocalY(); }
  int LocalZ() const { return _ptr.LocalZ(); }
  Vector3i WolrdPos() const { return LocalPos() + _ptr.ChunkPos().Pos; }  // also where nothing is loaded

  void GoRight() { _ptr.GoRight(); }
  void GoLeft() { _ptr.GoLeft(); }
  void GoForward() { _ptr.GoForward(); }
  void GoBack() { _ptr.GoBack(); }
  void GoUp() {
    if (LocalY() != 127) _ptr.GoUp();
  }
  void GoDown() {
    if (LocalY() != 0) _ptr.GoDown();
  }
  VoxelPtrGlobal GetRight() const { return After<&VoxelPtrGlobal::GoRight>(); }
  VoxelPtrGlobal GetLeft() const { return After<&VoxelPtrGlobal::GoLeft>(); }
  VoxelPtrGlobal GetForward() const { return After<&VoxelPtrGlobal::GoForward>(); }
  VoxelPtrGlobal GetBack() const { return After<&VoxelPtrGlobal::GoBack>(); }
  VoxelPtrGlobal GetUp() const { return After<&VoxelPtrGlobal::GoUp>(); }
  VoxelPtrGlobal GetDown() const { return After<&VoxelPtrGlobal::GoDown>(); }

  bool operator==(const VoxelPtrGlobal& other) const { return WolrdPos() == other.WolrdPos(); }
  explicit operator VoxelPtr() const { return _ptr; }

 private:
  template <auto Step>
  VoxelPtrGlobal After() const {
    VoxelPtrGlobal moved = *this;
    (moved.*Step)();
    return moved;
  }

  VoxelPtr _ptr;
};

}  // namespace Qel::Quarvo
