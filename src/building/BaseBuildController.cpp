/*
 * Shoots a ray from the camera through a point of the screen and picks a block by the kind of
 * search asked for. GetNearest() with a screen point gets the record `_aim` from AimAt() and has
 * Find() fill the slot on first use. Find() calls the GetNearest() that takes a ray, which weighs
 * the marks of building plans against GetNearestBlock(), and in third person drops what the
 * player's head cannot see. The record is overwritten when the ray, reach, frame or block version
 * changes, so a reference from AimAt() must not be kept for later.
 */
#include "building/BaseBuildController.h"

#include <tuple>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blueprints/guides/BlueprintEntity.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Constants.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using Mode = BaseBuildController::AabbRaycastResultGetterType;

namespace {

constexpr float LONGEST_OFFSET = 20;  // blocks between camera and head, up to which reach grows
constexpr float BEHIND = -0.2f;

bool IsNoLiquid(const SurroundingBlock& block) { return !Is::Liquid(block.BlockData().ItemId()); }
// Depth 0 is a source; liquid of any other depth is passed through.
bool IsNoFlow(const SurroundingBlock& block) { return IsNoLiquid(block) || block.BlockData().Depth() == 0; }
bool IsDecor(const SurroundingBlock& block) {
  return !block.BlockData().Block().IsCollider() && block.BlockData().ItemId() != ItemId::Portal;
}

// Whatever IsCustomCollider() does not claim counts as a wall here, collider or not; HasWall()
// therefore asks IsCollider() too.
bool IsWall(const SurroundingBlock& block) {
  bool stopsBodies = true;
  return !BlockHelper::IsCustomCollider(block.BlockData(), {}, stopsBodies, {}) || stopsBodies;
}
// Whether the ray passes an open door beside its leaf.
bool PassesLeaf(const Engine::Ray& ray, const SurroundingBlock& block) {
  return BlockHelper::IsOpenDoor(block.BlockData()) && !block.DrawnLeaf().Hit(ray);
}
bool IsCover(const SurroundingBlock& block) {
  const ItemId id = block.BlockData().ItemId();
  return IsWall(block) && id != ItemId::Oak_Fence && !Is::FenceGate(id);
}

Vec3 HeadOf(IClientPlayerController& player) {
  const Engine::ObjectRef head = player.Head();
  return head ? head->Pose.Position() : player.TrPosition();
}

}  // namespace

bool BaseBuildController::IsFirstPerson() const {
  return !Player.Camera() || Player.Camera()->CamType() == CamType::FPC;
}

BaseBuildController::Aim& BaseBuildController::AimAt(Engine::Vec2 screen) const {
  Aim aim;
  aim.Ray = GetCameraRay(screen);
  aim.Distance = GetDigDistance();
  aim._frame = Engine::Time::Frame();
  aim._version = Chunk::LastVersion();
  const auto key = [](const Aim& a) {
    return std::tie(a.Ray.Origin, a.Ray.Direction, a.Distance, a._frame, a._version);
  };
  // The found blocks are no part of the key. On a match they and Creature are kept; otherwise an
  // empty record replaces them.
  if (key(aim) == key(_aim)) return _aim;
  _aim = std::move(aim);
  if (!Player.Camera() || Player.Camera()->CamType() != CamType::TPC) return _aim;
  // From behind, what has no body is passed up to his head, as grass at his back.
  const float toHead = glm::dot(HeadOf(Player) - _aim.Ray.Origin, _aim.Ray.Direction);
  // If a wall stands between camera and head, `_passed` stays 0 and the wall itself can be hit.
  if (toHead > 0 && !HasWall(_aim.Ray, toHead)) _aim._passed = toHead;
  return _aim;
}

AABBRaycastResult BaseBuildController::GetNearest(Engine::Vec2 screen, Mode mode, bool checkBackTap) const {
  Aim& aim = AimAt(screen);
  // Two slots for each mode: mode 3 has slot 6 without `checkBackTap` and 7 with it. An empty slot
  // means not searched yet, while a search without a hit stores None.
  std::optional<AABBRaycastResult>& block = aim._blocks[2 * size_t(mode) + checkBackTap];
  if (!block) block = Find(aim, mode, checkBackTap);
  return *block;
}

AABBRaycastResult BaseBuildController::Find(const Aim& aim, Mode mode, bool checkBackTap) const {
  const Engine::Ray ray{aim.Ray.At(aim._passed), aim.Ray.Direction};
  AABBRaycastResult hit = GetNearest(ray, aim.Distance - aim._passed, mode);
  // In first person `_passed` is 0, so the distance needs no correction.
  if (hit == AABBRaycastResult::None || IsFirstPerson()) return hit;
  // Back to a distance from the camera, as the search began `_passed` blocks further on: 2 from
  // there with 3 passed gives 5.
  hit.Distance += aim._passed;
  if (checkBackTap && IsBack(hit)) return AABBRaycastResult::None;
  const Vec3 head = HeadOf(Player), way = hit.Point - head;
  const Vector3i place = hit.SurroundingBlock.Position();
  // A second ray, from the head, must reach the same point. The block that was hit is left out, or
  // it would hide itself.
  return HasWall({head, Engine::Normalize(way)}, Engine::Length(way), &place) ? AABBRaycastResult::None : hit;
}

// Whether a block that stops bodies lies on the first part of a ray, other than that at its end.
bool BaseBuildController::HasWall(const Engine::Ray& ray, float length, const Vector3i* end) const {
  constexpr float EDGE = 0.02f;  // blocks: a ray to the edge of a block may touch the next one
  const AABBRaycastResult wall = AABBHelper::AABBGetNearestHit(
      ray, Player.PlayerMob()->GetDigBlocks(ray, length), [&](const SurroundingBlock& block) {
        return IsWall(block) && block.BlockData().Block().IsCollider() && !(end && block.Position() == *end);
      });
  // For a length of 4, a wall at 3.99 is ignored and one at 3.9 is in the way.
  return wall != AABBRaycastResult::None && wall.Distance < length - EDGE;
}

// The mark on a building plan's ghost is hit before other blocks around it, but not through a real block.
AABBRaycastResult BaseBuildController::GetNearest(const Engine::Ray& ray, float distance, Mode mode) const {
  const AABBRaycastResult block = GetNearestBlock(ray, distance, mode);
  if (mode == Mode::NearestDecor) return block;
  const AABBRaycastResult mark = AABBGetFirstBlueprintSelectionHit(ray, distance);
  const bool isCovered =
      block != AABBRaycastResult::None && block < mark && !block.SurroundingBlock.BlockData().IsBlueprint();
  return mark == AABBRaycastResult::None || isCovered ? block : mark;
}

AABBRaycastResult BaseBuildController::GetNearestBlock(const Engine::Ray& ray, float distance, Mode mode) const {
  const std::vector<SurroundingBlock>& blocks = Player.PlayerMob()->GetDigBlocks(ray, distance);
  switch (mode) {
    case Mode::NearestCollider:
      return AABBHelper::AABBGetFirstColliderHit(ray, blocks);
    case Mode::NearestDrawn:
      return AABBHelper::AABBGetFirstColliderHit(
          ray, blocks, [&](const SurroundingBlock& block) { return !PassesLeaf(ray, block); });
    case Mode::NearestLeaf:
      return AABBHelper::AABBGetFirstColliderHit(ray, blocks, [&](const SurroundingBlock& block) {
        // Open doors are judged by the leaf alone, since IsWall() would drop them altogether.
        return BlockHelper::IsOpenDoor(block.BlockData()) ? !PassesLeaf(ray, block) : IsWall(block);
      });
    case Mode::NearestWall:
      return AABBHelper::AABBGetFirstColliderHit(ray, blocks, IsWall);
    case Mode::NearestCover:
      return AABBHelper::AABBGetFirstColliderHit(ray, blocks, IsCover);
    case Mode::NearestNonLiquid:
      return AABBHelper::AABBGetNearestHit(ray, blocks, IsNoLiquid);
    case Mode::NearestSourceLiquid:
      return AABBHelper::AABBGetNearestHit(ray, blocks, IsNoFlow);
    case Mode::NearestDecor:
      return AABBHelper::AABBGetNearestHit(ray, blocks, IsDecor);
    default:
      return AABBHelper::AABBGetNearestHit(ray, blocks);
  }
}

Engine::Ray BaseBuildController::GetCameraRay(Engine::Vec2 screen) const {
  const Engine::PixelSize size = Engine::Screen::Size();
  const Engine::Ref<Engine::Camera> camera =
      Player.Camera() ? Player.Camera()->MainCamera() : Engine::Ref<Engine::Camera>();
  const Vec3 direction =
      camera ? camera->ViewportRay({screen.x / float(size.Width), screen.y / float(size.Height)}).Direction
             : Player.TrForward();
  // Only the direction comes from the viewport; the origin is CameraStart() with or without a
  // camera.
  return {Player.CameraStart(), Engine::Normalize(direction)};
}

float BaseBuildController::GetDigDistance() const {
  const bool isSurvival = _container.GameData()->IsSurvival();
  const float reach = float(isSurvival ? Constants::DigDistance : Constants::DigDistanceCreative);
  if (IsFirstPerson()) return reach;
  const float offset = glm::length(Player.CameraStart() - HeadOf(Player));
  // A camera 4 blocks from the head adds 4, so that the reach still counts from about the head.
  // From 20 blocks on nothing is added.
  return offset < LONGEST_OFFSET ? reach + offset : reach;
}

Vec3 BaseBuildController::GetLookDirection(IClientPlayerController& player) {
  return player.Camera() ? player.Camera()->LookDirection() : player.TrForward();
}

bool BaseBuildController::CanDig(Vec3 point, IClientPlayerController& player, bool checkDistance) {
  if (player.PlayerStats()->IsDead() || player.Deceased()) return false;
  if (!checkDistance) return true;
  const float reach = float(player.PlayerStats()->DigDistance());
  // Measured from the head, with the reach from PlayerStats() and not the one that includes the
  // camera's offset; comparing squares spares a root.
  return Engine::SquaredLength(point - HeadOf(player)) <= reach * reach;
}

bool BaseBuildController::IsBack(const AABBRaycastResult& hit) const {
  // The product is 1 straight ahead, 0 beside him and -1 straight behind. Below -0.2 means more
  // than about 101 degrees off his forward direction, so a block just beside him is not behind.
  return glm::dot(Player.TrForward(), Engine::Normalize(hit.Point - Player.TrPosition())) < BEHIND;
}

}  // namespace Qel::Quarvo
