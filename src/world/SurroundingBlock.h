// A block with its collision box, as movement and rays see it. Boxes are in world coordinates, where a block fills its
// whole coordinate +- 0.5.
#pragma once

#include "engine/base/Geometry.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IWorld;

class SurroundingBlock {
 public:
  SurroundingBlock() = default;
  // `entityBlock`: an entity stands for the block's shape; unless it is a door, its box is one that nothing meets.
  // `world` is asked only about fences: one is 1.5 blocks high unless a carpet lies on it. Without it, it is.
  SurroundingBlock(Vector3i position, BlockData blockData, bool isMovementCollider, bool entityBlock,
                   IWorld* world = nullptr);

  const Quarvo::BlockData& BlockData() const { return _blockData; }
  Vector3i Position() const { return _position; }
  const Engine::Bounds& BoundBox() const { return _boundBox; }
  Engine::Bounds DrawnLeaf() const;  // of a door: thinner than what one aims at, and without gaps along its edges
  bool IsMovementCollider() const { return _isMovementCollider; }

  static uint8_t GetDoorColliderType(uint8_t decorId, Direction faceDirection);  // 0..3

 private:
  Quarvo::BlockData _blockData;
  Vector3i _position;
  Engine::Bounds _boundBox;
  bool _isMovementCollider = false;
};

struct BoundsCorrection {
  Engine::Vec3 Correction{0};  // the push that ends a collision
  Engine::Vec3 CorrectedPosition{0};
  bool Collided = false;
  float CollisionMaximumHeight = 0;
  SurroundingBlock MaximumHeightCollider;

  // Adds the pushes and keeps "collided"; the rest starts anew.
  friend BoundsCorrection operator+(const BoundsCorrection& a, const BoundsCorrection& b) {
    return {.Correction = a.Correction + b.Correction, .Collided = a.Collided || b.Collided};
  }
};

}  // namespace Qel::Quarvo
