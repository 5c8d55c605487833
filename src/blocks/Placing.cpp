/*
 * Decides whether a new block may take a cell, which data it gets and how it enters the world.
 * Each of these steps asks the row of the block's kind for a handler first and falls back on an
 * ordinary rule when there is none.
 */
#include "blocks/Block.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

bool Block::CanReplace(const BlockDataPosition& existing, ItemId newId, int newDecorId) const {
  if (_kind->CanReplace) return _kind->CanReplace(*this, existing, newId, uint8_t(newDecorId));
  return CanReplaceOrdinary(existing, newId, newDecorId);
}

// Only the same item in the same variant is refused; another variant of it may take the cell.
bool Block::CanReplaceOrdinary(const BlockDataPosition& existing, ItemId newId, int newDecorId) {
  BlockData old = existing.BlockData();
  return old.ItemId() != newId || old.DecorId() != newDecorId;
}

std::optional<BlockData> Block::Construct(const BlockDataPosition& position, Engine::Vec3 lookDirection, ItemId itemId,
                                          int decorId, Direction normalDirInv, const AABBRaycastResult* hit,
                                          IServiceLocator& container) const {
  // Construct needs a hit. A kind that has nothing but Construct is therefore built by the
  // ordinary rule when there is no hit, while ConstructWithoutHit also serves kinds without
  // Construct, hit or not.
  auto construct = hit && _kind->Construct ? _kind->Construct : _kind->ConstructWithoutHit;
  if (!construct) return ConstructOrdinary(lookDirection, itemId, decorId);
  return construct(*this, position, lookDirection, itemId, uint8_t(decorId), normalDirInv, hit, container);
}

BlockData Block::ConstructOrdinary(Engine::Vec3 lookDirection, ItemId itemId, int decorId) const {
  BlockData block(itemId, uint8_t(decorId));
  // The front looks back at the player: one who looks north gets a block that faces south.
  return CanRotate() ? block.WithFace(Anti(ToDirection4(lookDirection))) : block;
}

bool Block::Build(BlockData block, const BlockDataPosition& position, bool& sendChanges, IServiceLocator& container,
                  const std::string& entityName, bool isPlayer, ITileEntity* tileEntity, bool checkOnly) const {
  sendChanges = true;
  if (!_kind->Build) return BuildOrdinary(block, position, sendChanges, container, isPlayer, checkOnly);
  return _kind->Build(*this, block, position, sendChanges, container, entityName, isPlayer, tileEntity, checkOnly);
}

bool Block::BuildOrdinary(BlockData block, const BlockDataPosition& position, bool& sendChanges,
                          IServiceLocator& container, bool isPlayer, bool checkOnly) {
  // A mere check must leave before the world changes.
  if (checkOnly) return true;
  position.SetBlock(block, isPlayer, false);
  IBuildManager* rules = container.GeneralBuildManager();
  // Runs after SetBlock, since the check looks at the block in its cell.
  if (rules && rules->CheckFallingBlock(position, false)) sendChanges = false;  // a falling block announces itself
  return true;
}

}  // namespace Qel::Quarvo
