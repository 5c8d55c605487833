// How the BlueprintCameraController moves, and what limits it.
#include <algorithm>
#include <array>
#include <cmath>

#include "blocks/Block.h"
#include "blueprints/camera/BlueprintCameraController.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float SPEED = 5;      // blocks a second
constexpr float FARTHEST = 64;  // blocks from the pivot to the camera
constexpr float ZOOM_SPEED = -10, FARTHEST_PICTURE = 34;
constexpr float SMOOTH_TIME = 0.3f;  // s

// `velocity` carries the motion from one frame to the next, so height and distance each need their
// own.
float Smooth(float now, float target, float& velocity) {
  return Engine::SmoothDamp(now, target, velocity, SMOOTH_TIME, Engine::Time::Delta());
}

// The part of the world that fills the picture right before the camera, in blocks from its middle.
Engine::Rect NearPlaneDimensions(const Engine::Camera& camera) {
  const Engine::Rect picture = camera.PixelRect();
  // Half the height of the near plane: a distance of 0.1 and a field of view of 90 degrees give
  // 0.1. The width follows from the picture's proportions, with a least height of 1 against
  // division by zero.
  const float high = camera.Near * std::tan(camera.FieldOfView * 0.5f * Engine::DEGREES_TO_RADIANS);
  const float wide = high / std::max(picture.Height, 1.0f) * picture.Width;
  return {-wide, -high, 2 * wide, 2 * high};
}

// Unlike std::clamp this allows `least` above `most`, which happens in narrow gaps: free at 10 and
// solid at 11 gives 10.1 and 9.9. Values below `least` then become `least`, all others at most
// `most`.
float ClampDistance(float value, float least, float most) { return value < least ? least : std::min(value, most); }

bool IsInSolid(BlockData block, DimensionType dimension) {
  const ItemId id = block.ItemId();
  // Outside the Nether the void is open at once; in the Nether its block decides. RecomputeMaxY
  // reads void above the world's top, so this also rules whether the camera may rise over it.
  if (id == ItemId::Air || (id == ItemId::Void && dimension != DimensionType::Nether)) return false;
  // A portal counts as solid even if its block is no collider.
  return id == ItemId::Portal || block.Block().IsCollider();
}

}  // namespace

int BlueprintCameraController::GetMaxCameraOffset(int renderDistance) {
  constexpr int LEAST = 7;
  const int reach = renderDistance - 1;  // in columns
  return reach < 4 ? LEAST : std::max(reach / 2 * 16 - 16, MaxGlobalCameraOffset);
}

void BlueprintCameraController::MoveCamera() {
  Engine::Transform& pivot = Pivot();
  const Vec3 now = pivot.Position();
  // Read before RecomputeMaxY, which moves the anchor itself. The limit of one block a frame
  // counts from this value.
  const float distance = Anchor().LocalPosition().y;
  Vec3 right = pivot.Right(), forward = pivot.Forward();
  // Only the level part of both axes is used, and it is normalized below, so that the tilt of the
  // view does not change the speed.
  right.y = forward.y = 0;
  if (pivot.Euler().z > 90) forward = -forward;
  const Vec3 step = Engine::Normalize(right) * _dir.x + Engine::Normalize(forward) * _dir.y;
  Vec3 next = now + step * (SPEED * Engine::Time::Delta());
  const Chunk* column = _container.World()->GetChunk(_fields.Marker->Dimension(), ToV3i(next));
  // The pivot does not enter a column that is not rendered; its height still changes.
  if (!column || !column->IsRendered()) next = now;
  const float reach = float(_maxCameraOffset);
  next.x = std::clamp(next.x, _playerPos.x - reach, _playerPos.x + reach);
  next.z = std::clamp(next.z, _playerPos.z - reach, _playerPos.z + reach);
  const bool isPlacing = _cameraMode == CameraMode::Place;
  next.y = Smooth(next.y, _targetY + (isPlacing ? 0 : 0.75f * _fields.Marker->HalfHeight()), _velocityY);
  if (CheckNeighbourChunks(next) || AllowMoveCameraTowardsPlayer(step, next)) pivot.SetPosition(next);

  const float size = MaxSize() * 1.733f;
  // With a largest size of 10, `size` is 17.33: placing keeps 22.04, and marking goes to about 15.
  // Set before RecomputeMaxY, which ends its search by this distance and limits it.
  _targetCamY = isPlacing ? std::max(22.04f, size) : std::max(5.0f, size * (0.9f - 0.002f * size));
  RecomputeMaxY();
  const float wanted = ClampDistance(Smooth(distance, _targetCamY, _velocityCamY), _minCamY, _maxCamY);
  // From 15 towards 18 the camera gets to 16 in this frame, so that a sudden obstacle does not
  // make it jump.
  SetDistance(distance + std::clamp(wanted - distance, -MaxCamDeltaY, MaxCamDeltaY));
  // The goal towards which OnLateUpdate moves the anchor.
  _trPos = pivot.Position() + pivot.Up() * Anchor().LocalPosition().y;
}

void BlueprintCameraController::ZoomCamera() {
  // The speed is negative, so forward input brings the camera nearer: 0.1 s at full input takes
  // off 1 block.
  _desiredCamY =
      ClampDistance(_desiredCamY + _dir.y * Engine::Time::Delta() * ZOOM_SPEED, MaxSize() + 1, FARTHEST_PICTURE);
  _targetCamY = _desiredCamY;
  RecomputeMaxY();
  Vec3 place = Pivot().Position();
  place.y = Smooth(place.y, _targetY, _velocityY);
  Pivot().SetPosition(place);
  SetDistance(Smooth(Anchor().LocalPosition().y, _targetCamY, _velocityCamY));
}

// Moves the camera along its axis. Just above the upper face of a block it would see the block's inside, so it is put a
// little higher there.
void BlueprintCameraController::SetDistance(float distance) {
  Anchor().SetLocalPosition({0, distance, 0});
  Vec3 place = Anchor().Position();
  // Blocks are centred on whole heights, so their upper faces lie at .5. Fractions from .49 to
  // just under .59 are raised to .6: 70.52 becomes 70.6.
  if (std::fmod(place.y + 0.51f, 1.0f) >= 0.1f) return;
  place.y = std::trunc(place.y) + 0.6f;
  Anchor().SetPosition(place);
}

// Finds the distances between which the camera is not inside blocks. Searches along the axis on which the camera
// stands: first away from the marker until there is a free place, then towards it.
void BlueprintCameraController::RecomputeMaxY() {
  // Unknown is a column that is not loaded, which is skipped; End is below the world and stops the
  // search.
  enum class Sample { Free, Solid, Unknown, End };
  const Vec3 origin = Pivot().Position(), up = Pivot().Up();
  const IWorld& world = *_container.World();
  const DimensionType dimension = _fields.Marker->Dimension();
  const auto look = [&](float distance) {
    const Vector3i at = ToV3i(origin + up * distance);
    if (at.y < 0) return Sample::End;
    const bool isAbove = at.y >= Chunk::SIZE_Y;
    const Chunk* column = isAbove ? nullptr : world.GetChunk(dimension, at);
    if (!column && !isAbove) return Sample::Unknown;
    const BlockData block =
        isAbove ? BlockDatas::VoidBlock : column->GetBlockUnsafe(XyzToIndex(at.x & 15, at.y, at.z & 15));
    return IsInSolid(block, dimension) ? Sample::Solid : Sample::Free;
  };
  const float start = 1.25f * MaxSize();
  _maxCamY = FARTHEST;
  _minCamY = 0;
  bool isFree = false;
  int hits = 0;
  // Looks outwards for the first free place and then for the next solid one. With 10 and 11 solid,
  // 12 to 14 free, 15 solid and a target of 20, the limits become 12.1 and 13.9.
  for (float d = start; d < FARTHEST; ++d) {
    const Sample sample = look(d);
    if (sample == Sample::End) break;
    if (sample == Sample::Unknown) continue;
    if (isFree) {
      if (sample == Sample::Solid) _maxCamY = d - 1.1f;
      // Beyond the wanted distance nothing more has to be known.
      if (sample == Sample::Solid || d >= _targetCamY) break;
      continue;
    }
    _minCamY = d + 0.1f;
    _maxCamY = std::max(_maxCamY, _minCamY);
    if (sample == Sample::Free)
      isFree = true;
    else if (d >= _targetCamY && ++hits == 3)
      break;
  }
  // Goes inwards from the same start and lowers the least distance until a block follows a free
  // place.
  for (float d = start; d > 1; --d) {
    const Sample sample = look(d);
    if (sample == Sample::End) break;
    if (sample == Sample::Unknown) continue;
    if (sample == Sample::Solid) {
      if (isFree) break;
      continue;
    }
    _minCamY = d + 0.1f;
    // Only if the outward search found nothing free does the first free place on the way in also
    // become the greatest distance.
    if (!std::exchange(isFree, true)) _maxCamY = _minCamY;
  }
  SetDistance(ClampDistance(Anchor().LocalPosition().y, _minCamY, _maxCamY));
  _targetCamY = ClampDistance(_targetCamY, _minCamY, _maxCamY);
}

// Whether the columns under the marker are loaded. The first one that is not decides.
bool BlueprintCameraController::CheckNeighbourChunks(Vec3 pos) const {
  const Vector3i size = _fields.Marker->Size(), corner = ToV3i(pos - ToV3(size) * 0.5f);
  const Vector3i center = ToV3i(pos);
  for (int dx = -16; dx <= 16; dx += 16)
    for (int dz = -16; dz <= 16; dz += 16) {
      // Clearing the low four bits gives the column's corner for negative places too: 37 becomes
      // 32, and -5 becomes -16.
      const Vector2i column((center.x & ~15) + dx, (center.z & ~15) + dz);
      const Chunk* chunk = _container.World()->GetChunk(Chunk2i(column, _fields.Marker->Dimension()));
      const auto isThere = [](const Chunk* next) { return next != nullptr; };
      if (IsStable(chunk) && chunk->State().IsBiomeInited() && std::ranges::all_of(chunk->GetNeighbors(), isThere))
        continue;
      // A missing column matters only if a corner of the box lies in it.
      for (const int x : {0, size.x})
        for (const int z : {0, size.z})
          if (((corner.x + x) & ~15) == column.x && ((corner.z + z) & ~15) == column.z) return false;
      return true;
    }
  return true;
}

// Whether a move leads back towards the player's place, which is also allowed from land that is no longer loaded.
bool BlueprintCameraController::AllowMoveCameraTowardsPlayer(Vec3 direction, Vec3 pos) const {
  const auto isSameWay = [](float a, float b) { return (a >= 0) == (b >= 0); };
  return isSameWay(_playerPos.x - pos.x, direction.x) || isSameWay(_playerPos.y - pos.y, direction.y);
}

void BlueprintCameraController::FixCameraPosition() {
  constexpr float TOO_FAR = 128;
  const Vec3 pivot = Pivot().Position();
  // A goal left over from another place would make the search start far away, so it begins at the
  // pivot instead.
  if (Engine::Length(_trPos - pivot) > TOO_FAR) _trPos = pivot;
  const Vec3 desired = _trPos - pivot, direction = Engine::Normalize(desired);
  float distance = GetFixCameraPositionDist(pivot, desired, Engine::Length(desired));
  // Shortening the distance changes the rays, so the check is repeated. Each pass takes off at
  // least the margin of 0.4, which makes the loop end.
  while (distance >= 0) {
    _trPos = pivot + direction * distance;
    distance = GetFixCameraPositionDist(pivot, direction * distance, distance);
  }
}

// How far from the pivot the camera may be, so that no block stands between it and the marker's box. -1: nothing is in
// the way.
float BlueprintCameraController::GetFixCameraPositionDist(Vec3 head, Vec3 desired, float magnitude) const {
  constexpr float MARGIN = 0.4f, BEFORE_BLOCK = 0.5f, FAR = 100;
  const float reach = magnitude - MARGIN;
  if (reach < 0) return -1;
  const Vec3 direction = Engine::Normalize(desired);
  const Engine::Bounds box = Engine::Bounds::Around(_fields.Marker->Position(), ToV3(_fields.Marker->Size()));
  const AABBRaycastResult edge = AABBHelper::AabbRaycast(head, direction, FAR, {&box, 1});
  // Starts where the axis meets the marker's box, or at the pivot if it does not meet it.
  const Vec3 start = edge == AABBRaycastResult::None ? head : edge.Point, end = start + direction * reach;
  const Engine::Rect picture = NearPlaneDimensions(*_fields.Camera);
  const float half = std::max(picture.Width, picture.Height) / 2;
  std::array<Vec3, 10> targets{start + desired, end};
  // The corners of a cube as large as the near plane, so that blocks beside the axis do not cut
  // into the picture. The bits of `i` choose the signs: 5 gives (1, -1, 1).
  for (size_t i = 0; i < 8; ++i) targets[i + 2] = end + half * Vec3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1);

  AABBRaycastResult nearest = AABBRaycastResult::None;
  std::vector<SurroundingBlock> blocks;
  for (const Vec3 target : targets) {
    const Engine::Ray ray{start, Engine::Normalize(target - start)};
    AABBHelper::GetDigBlocks(*_container.World(), _fields.Marker->Dimension(), ray, magnitude, blocks);
    const AABBRaycastResult hit = AABBHelper::AABBGetNearestHit(
        ray, blocks, [](const SurroundingBlock& block) { return block.BlockData().Block().IsCollider(); });
    if (hit != AABBRaycastResult::None && (nearest == AABBRaycastResult::None || hit < nearest)) nearest = hit;
  }
  if (nearest == AABBRaycastResult::None) return -1;
  // Stops half a block before the hit: one 8 blocks out on the axis gives 7.5.
  return std::min(Engine::Length(nearest.Point - direction * BEFORE_BLOCK - start), reach);
}

}  // namespace Qel::Quarvo
