/*
 * Moves the player's body in one step and, when the new place is far off, asks for the world to be
 * rebuilt around it. A Try call first passes its position through the room check, which may shift
 * it to a neighbouring cell, and then shares the unchecked move. That move closes the gate
 * _canTeleport when it starts a rebuild; the rebuild opens it again through SetCanTeleport.
 */
#include "player/life/PlayerTeleportationController.h"

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "player/ClientPlayerController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"
#include "world/WorldBounds.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// The order is the preference: the cell itself, above, the four sides, the diagonals, and below
// last.
constexpr Vector3i DIRECTIONS[] = {{0, 0, 0},  {0, 1, 0}, {0, 0, 1},   {0, 0, -1}, {-1, 0, 0}, {1, 0, 0},
                                   {-1, 0, 1}, {1, 0, 1}, {-1, 0, -1}, {1, 0, -1}, {0, -1, 0}};

}  // namespace

bool PlayerTeleportationController::IsValidForTeleport(Vec3& position, bool tryFindValidPos) const {
  if (!WorldBounds::Contain(position)) return false;
  const IWorld& world = *_container.World();
  const auto blockAt = [&](Vector3i cell) { return world.GetBlock(_player.PlayerData().DimensionType, cell); };
  const auto isFree = [](BlockData block) { return !block.Block().IsCollider(); };
  for (Vector3i direction : DIRECTIONS) {
    // Whole blocks are added, so the position keeps its fraction within the cell.
    const Vec3 candidate = position + ToV3(direction);
    const Vector3i cell = ToV3i(candidate);
    const BlockData feet = blockAt(cell);
    // A thin block may lie at the feet, but the head's cell must be free. The ground below is not
    // tested.
    if ((isFree(feet) || feet.GetBoundBox().IsThin()) && isFree(blockAt(cell + Vector3i::Up))) {
      position = candidate;
      return true;
    }
    // The first direction is zero, so without a search just the given position is tried.
    if (!tryFindValidPos) return false;
  }
  return false;
}

bool PlayerTeleportationController::TryTeleportTo(Vec3 position, bool dontRebuild, bool tryToFindValidPos) {
  if (!IsValidForTeleport(position, tryToFindValidPos)) return false;
  TeleportTo(position, dontRebuild);
  return true;
}

bool PlayerTeleportationController::TryTeleportTo(Vector3i position, bool dontRebuild, bool tryToFindValidPos) {
  return TryTeleportTo(ToV3(position), dontRebuild, tryToFindValidPos);
}

void PlayerTeleportationController::TeleportTo(Vector3i position, bool dontRebuild) {
  TeleportTo(ToV3(position), dontRebuild);
}

void PlayerTeleportationController::TeleportTo(Vec3 position, bool dontRebuild) {
  if (!WorldBounds::Contain(position)) return;
  const Vector3i old = _player.CurrentPosWorld();
  PlayerMob& body = *_player.PlayerMob();
  body.SetVehicle(nullptr);  // or the vehicle's record would seat the player again when he comes near it
  if (CameraController* camera = _player.Camera()) camera->InstantMove();
  body.SetPosition(position);
  body.JumpToPosition();
  _player.UpdateCurrentPosition();
  if (dontRebuild || _container.GameData()->WorldData.LoadWholeWorld || IsNear(old)) return;
  _canTeleport = false;
  const Vector3i target = ToV3i(position);
  _player.DestroyWorld(BlockHelper::WorldToChunk2iPosition(target, _player.PlayerData().DimensionType), true, [] {});
}

bool PlayerTeleportationController::IsNear(Vector3i position) const {
  // With a render distance of 10 the limit is 10 * 0.3 * 16 = 48 blocks. TeleportTo passes the old
  // position after the body has moved, so this measures the length of the jump.
  const float limit = float(_container.GameSettings()->RenderDistance()) * 0.3f * 16;
  return (position - _player.PlayerMob()->VoxelPosition()).magnitude() < limit;
}

}  // namespace Qel::Quarvo
