// Places a held block: finds its cell, checks the rules, and takes the item from the player. Part of the build service.
// Main thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "kitlo/records/NetRecords.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class Item;
struct AABBRaycastResult;

class Placement {
 public:
  explicit Placement(IServiceLocator& container) : _container(container) {}

  // Builds a block. `worldPos`: the cell that was hit. `checkOnly` changes nothing.
  NetBuildResult BuildInternal(const AABBRaycastResult& hit, IPlayerController& player, Engine::Vec3 lookDirection,
                               ItemId itemId, uint8_t decorId, Vector3i worldPos, const std::shared_ptr<Item>& item,
                               bool checkOnly);
  // Moves `place` from the cell that was hit into the one in front of the face, unless the block fits into the first.
  bool FindPlace(const AABBRaycastResult& hit, ItemId itemId, uint8_t decorId, BlockDataPosition& place,
                 NetBuildResult& result) const;
  static bool CheckForBuild(const AABBRaycastResult& hit, BlockData content, ItemId id, uint8_t decorId, bool tryAgain);
  // Whether a block that is `top` high would touch the player's body. Cells beside him are free even if he does not
  // stand in the middle of his own.
  static bool IsBuildingOnPlayer(Engine::Vec3 playerPosition, float radius, Vector3i buildPosition, float top);
  void RemoveItem(IPlayerController& player, const std::shared_ptr<Item>& item) const;  // one; none in creative worlds

  NetBlockData Tell(BlockData block) const;  // a network record with the present tick

 private:
  bool IsTaken(const BlockDataPosition& place) const;  // by a creature or a cart

  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
