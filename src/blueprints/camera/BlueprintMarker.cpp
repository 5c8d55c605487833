/*
 * Places a box of whole blocks in the world, tests whether its cells may be used, and tints it by
 * the result. _storedCenter, _size and _rotation decide the position, and the cells are worked out
 * back from that position, so a change of any of them needs AdjustPosition before the next test.
 * Init, Rotate and the size methods do this through Resize, Place does it itself. Init must run
 * before the checks mean anything, since it sets the dimension and the plan they use. SizeXZ also
 * needs the camera from SetCamera.
 */
#include "blueprints/camera/BlueprintMarker.h"

#include <algorithm>
#include <cmath>

#include "blueprints/camera/BlueprintCamera.h"
#include "blueprints/model/BoxCells.h"
#include "blueprints/model/WildLand.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"
#include "input/camera/CamType.h"
#include "kitlo/records/PlayerData.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Color;
using Engine::Vec3;

namespace {

constexpr float SKIN = 0.01f;        // blocks by which the box is larger than its content
constexpr float FAINT = 0.75f;       // factor for the opacity of the building above its footprint
constexpr double LOOK_AGAIN = 0.25;  // s between two checks of the same place

// Makes the marker's box. The shader draws a grid of blocks on it: colours of the corners tell each face's size in
// blocks, and the texture coordinates count them.
Engine::MeshPtr MakeBox(Vector3i size) {
  std::vector<Vec3> positions;
  std::vector<Engine::Rgba8> colors;
  std::vector<Engine::Vec2> uvs;
  std::vector<uint32_t> indices;
  // The skin is shared by both sides: a length of 3 gives 1.505 from the middle, so the faces do
  // not coincide with those of the blocks.
  const Vec3 half = (ToV3(size) + SKIN) * 0.5f;
  for (int axis = 0; axis < 3; ++axis)
    for (const float side : {-1.0f, 1.0f}) {
      // The two other axes in cyclic order: for axis 1 (y), u is 2 (z) and v is 0 (x).
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      const int sizes[] = {size.x, size.y, size.z};
      const uint32_t first = uint32_t(positions.size());
      for (const auto& [a, b] : {std::pair(0, 0), std::pair(1, 0), std::pair(1, 1), std::pair(0, 1)}) {
        Vec3 corner;
        corner[axis] = side * half[axis];
        corner[u] = float(2 * a - 1) * half[u];
        corner[v] = float(2 * b - 1) * half[v];
        positions.push_back(corner);
        // Each face has four corners of its own, because its colours differ from those of its
        // neighbours. In a box of 2 x 3 x 4 the x faces store 3 and 4. A byte holds at most 255,
        // so no side may be longer.
        colors.push_back({uint8_t(sizes[u]), uint8_t(sizes[v]), 0, 255});
        uvs.push_back({float(a * sizes[u]), float(b * sizes[v])});
      }
      for (const uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(first + i);
    }
  Engine::MeshView view{.Positions = positions, .Colors = colors, .Uvs = uvs};
  view.Submeshes[0] = indices;
  return Engine::Mesh::Create(view);
}

}  // namespace

// Builds the object with a child for each renderer. The layer is set on the object first, because
// each part copies it.
Engine::Ref<BlueprintMarker> BlueprintMarker::Make(IServiceLocator& container, Engine::ObjectRef parent) {
  const Engine::ObjectRef object = Engine::SceneObject::Create("BlueprintMarker", parent);
  object->Layer = uint8_t(LayerType::Cursor);
  const auto marker = object->Add<BlueprintMarker>();
  const auto add = [&](const char* name) {
    const Engine::ObjectRef part = Engine::SceneObject::Create(name, object);
    part->Layer = object->Layer;
    return part->Add<Engine::MeshRenderer>();
  };
  marker->_container = &container;
  marker->_box = add("Box");
  marker->_box->SetMaterials({Engine::Material::Create("PlanBox")});
  marker->_footprint = {add("FootprintDepth"), add("Footprint")};
  marker->_building = {add("BuildingDepth"), add("Building")};
  object->SetActive(false);
  return marker;
}

// Hiding resets the tint but leaves _valid as it was. Showing sets no colour; that comes from the
// next check.
void BlueprintMarker::SetActive(bool isActive) {
  if (!isActive) SetColorToDefault();
  Object().SetActive(isActive);
}
void BlueprintMarker::Dispose() { Engine::Destroy(Engine::ObjectRef(&Object())); }
float BlueprintMarker::MaxSize() const { return float(std::max({_size.x, _size.y, _size.z})); }

// Shows blocks see-through, but only their nearest faces.
void BlueprintMarker::ShowBlocks(const Layers& part, std::span<const BlockData> blocks, Vector3i size, Vec3 shift) {
  // Dropped first, so that the former plan's mesh cannot stay if the builder sets none; the loop
  // below allows for that too.
  part.Faces->SetMesh(nullptr);
  MeshBuilder::GetBlueprintMesh(blocks, size, *part.Faces, shift, 1);
  // Both renderers share one mesh. The depth one lets the nearest faces hide those behind them.
  part.Depth->SetMesh(part.Faces->Mesh());
  // Gives all materials a transparent shader, because solid ones ignore the tint's transparency.
  for (int i = 0; part.Faces->Mesh() && i < part.Faces->Mesh()->SubmeshCount(); ++i) {
    // The shaders are changed on copies, so the builder's materials stay as they are.
    const Engine::MaterialPtr clear = part.Faces->Material(i)->Copy(), depth = clear->Copy();
    clear->SetShader("ChunkTransparent");
    depth->SetShader("ChunkDepth");
    depth->Set(Constants::FaceOffsetPropId, 0);
    part.Faces->SetMaterial(i, clear);
    part.Depth->SetMaterial(i, depth);
  }
}

// Keeps the rotation from before; call ResetRotation first for an unturned marker. The fields are
// set before Resize, because its check reads them.
void BlueprintMarker::Init(Vector3i center, Vector3i size, BlueprintPtr plan) {
  _dimension = _container->World()->CurrentDimension();
  _plan = std::move(plan);
  _storedCenter = center;
  for (const Layers& part : {_footprint, _building}) {
    part.Faces->Object().SetActive(_plan != nullptr);
    part.Depth->Object().SetActive(_plan != nullptr);
  }
  if (_plan) {
    // Moves the blocks so that their middle is the marker's origin: a length of 4 gives -1.5, so
    // the cells lie at -1.5 to 1.5. The footprint uses the shift of the full height, which puts it
    // at the bottom.
    const Vec3 shift = ToV3(Vector3i(1, 1, 1) - size) * 0.5f;
    ShowBlocks(_footprint, _plan->BaseBlocks(), {size.x, 1, size.z}, shift);
    std::vector<BlockData> above = _plan->Items;
    // The lowest layer comes first in Items, so with 4 x 3 x 5 the first 20 of 60 become air, and
    // the footprint is not drawn twice. This changes a copy, not the plan.
    std::fill_n(above.begin(), std::min(above.size(), size_t(size.x) * size_t(size.z)), BlockDatas::AirBlock);
    ShowBlocks(_building, above, size, shift);
  }
  Resize(size);
}

// --- The marker's place

Vec3 BlueprintMarker::TurnedHalf() const {
  // The way from the plan's first cell to the middle, turned with the marker. A size of 5 x 3 x 3
  // gives (2, 1, 1), and (1, 1, -2) at 90 degrees.
  const Vec3 h = ToV3(_size - Vector3i(1, 1, 1)) * 0.5f;
  switch (_rotation) {
    case Blueprint::Rotation::Degree90:
      return {h.z, h.y, -h.x};
    case Blueprint::Rotation::Degree180:
      return {-h.x, h.y, -h.z};
    case Blueprint::Rotation::Degree270:
      return {-h.z, h.y, h.x};
    default:
      return h;
  }
}

// The world cell of the plan's first block. In a turned marker this need not be the lowest corner;
// MarkedBox gives that.
Vector3i BlueprintMarker::StartBlock() const { return ToV3i(Position() - TurnedHalf()); }

// Centres the marker. With an even size it reaches one block further to +x, -y and +z.
void BlueprintMarker::AdjustPosition() {
  // At 90 and 270 degrees the plan's z length lies along the world's x axis, so the lengths that
  // decide the half block change places.
  const bool isAcross = int(_rotation) & 1;
  const auto half = [](int length) { return length % 2 == 0 ? 0.5f : 0.0f; };
  SetPosition(ToV3(_storedCenter) +
              Vec3(half(isAcross ? _size.z : _size.x), -half(_size.y), half(isAcross ? _size.x : _size.z)));
}

void BlueprintMarker::Place(Vector3i position, BlockData block) {
  // Raises the centre so that the lowest layer lies at position.y: with height 4 the centre is y +
  // 2, AdjustPosition takes off 0.5, and the first cell is y + 2 - 0.5 - 1.5 = y.
  const Vector3i center = position + Vector3i(0, _size.y / 2, 0);
  const double now = Engine::Time::Now();
  // A new place is checked at once. The same one is checked again only after the delay, because
  // the check visits every marked cell while the world around it may change.
  if (center == _storedCenter && now - _lastPlaceTime < LOOK_AGAIN) return;
  _lastPlaceTime = now;
  _storedCenter = center;
  AdjustPosition();
  // Liquids and other plans do not count as ground, so the walk through the cells is spared.
  const bool isNoGround =
      block.IsBlueprint() || block.ItemId() == ItemId::Flowing_Water || block.ItemId() == ItemId::Flowing_Lava;
  isNoGround || center.y + _size.y / 2 >= Chunk::SIZE_Y ? SetColorBasedOnValidationState(false) : CheckVolume();
}

// Neither moves nor checks the marker. Init or a change of size has to follow for that.
void BlueprintMarker::ResetRotation() {
  _rotation = Blueprint::Rotation::Degree0;
  Pose().SetLocalRotation(Engine::NO_ROTATION);
}

void BlueprintMarker::Rotate() {
  _rotation = Blueprint::Rotation((int(_rotation) + 1) & 3);
  Pose().SetLocalEuler({0, 90.0f * float(_rotation), 0});
  if (!_plan) std::swap(_size.x, _size.z);  // a box without a plan keeps its place on the ground
  Resize(_size);
}

// --- The marker's size

void BlueprintMarker::Resize(Vector3i size) {
  // Compared before _size is overwritten, because the former size tells whether a new mesh is
  // needed.
  if (size != _size || !_box->Mesh()) _box->SetMesh(MakeBox(size));
  _size = size;
  // The position depends on whether the lengths are even, and the check reads the position, so
  // this order matters.
  AdjustPosition();
  CheckVolume();
}

// The stored centre stays, so the box grows down and up by turns: height 3 covers -1 to 1 around
// it, 4 covers -2 to 1, and 5 covers -2 to 2.
void BlueprintMarker::SizeY(int delta) {
  Resize({_size.x, std::clamp(_size.y + delta, 1, _container->GameSettings()->MaxBlueprintSizeY()), _size.z});
}

void BlueprintMarker::SizeXZ(int delta, bool horizontal) {
  // Brings the angle into one turn, so that -30 becomes 330 and counts as looking along z.
  const float yaw = Engine::Repeat(_camera->Pose().Euler().y, 360);
  bool looksAlongZ = yaw > 315 || yaw < 45 || (yaw > 135 && yaw < 225);
  // _size is in the plan's own axes. With yaw 90 and no rotation a horizontal change goes to z;
  // after a quarter turn it goes to x, which then lies along the world's z.
  if (int(_rotation) & 1) looksAlongZ = !looksAlongZ;
  Vector3i size = _size;
  int& changed = horizontal == looksAlongZ ? size.x : size.z;
  changed = std::clamp(changed + delta, 1, _container->GameSettings()->MaxBlueprintSizeXZ());
  Resize(size);
}

// --- Whether the place is valid

void BlueprintMarker::CheckVolume() try {
  // The zero direction makes the second test look at this place only. It is skipped if the cells
  // already fail.
  SetColorBasedOnValidationState(CheckSelectionValidPlace() && CheckSelectionInRange(Position(), {}));
} catch (const std::exception& failure) {
  Core::DebugQel::LogException(failure);
  // A check that fails with an exception counts as a bad place, so _valid never keeps an older
  // answer.
  SetColorBasedOnValidationState(false);
}

void BlueprintMarker::SetColorBasedOnValidationState(bool isMarkerValid) {
  _valid = isMarkerValid;
  isMarkerValid ? SetColorToValid() : SetColorToInvalid();
}

void BlueprintMarker::SetColor(Color color) {
  _box->SetTint(color.ToRgba8());
  _footprint.Faces->SetTint(color.ToRgba8());
  // Done after the box and the footprint have their tint: a place marker's 0.5 becomes 0.375 for
  // the building.
  color.A *= FAINT;
  _building.Faces->SetTint(color.ToRgba8());
}

// The lowest corner of the marked cells, and how many there are along each axis of the world.
std::pair<Vector3i, Vector3i> BlueprintMarker::MarkedBox() const {
  // The turn can put the last cell below the first. With z from 12 to 8 the corner is 8 and the
  // length 5.
  const Vector3i start = StartBlock(), end = Blueprint::ToWorld(start, _rotation, _size.x - 1, 0, _size.z - 1);
  return {{std::min(start.x, end.x), start.y, std::min(start.z, end.z)},
          {std::abs(end.x - start.x) + 1, _size.y, std::abs(end.z - start.z) + 1}};
}

bool BlueprintMarker::IsInWater() const {
  const auto [corner, size] = MarkedBox();
  bool isInWater = false;
  ForEachCell(*_container->World(), _dimension, corner, size, [&](const BlockDataPosition& place, size_t) {
    // The walk goes on after a hit, but looks up no more blocks. The range is tested first, so
    // that no block is read outside the chunk's height.
    isInWater =
        isInWater || (Chunk::IsInRange(place.InChunkPos) && place.BlockData().ItemId() == ItemId::Flowing_Water);
  });
  return isInWater;
}

bool BlueprintMarker::IsOverBuilding() const {
  const auto [corner, size] = MarkedBox();
  WildLand land(*_container);
  bool isBuilt = false;
  ForEachCell(*_container->World(), _dimension, corner, size, [&](const BlockDataPosition& place, size_t) {
    const auto [x, y, z] = place.InChunkPos;
    isBuilt = isBuilt || (Chunk::IsInRange(place.InChunkPos) && land.IsBuilt(*place.Chunk, XyzToIndex(x, y, z)));
  });
  return isBuilt;
}

bool BlueprintMarker::CheckSelectionValidPlace() const {
  using enum KitloCore::ItemId;
  const auto marked = MarkedBox();
  const Vector3i corner = marked.first, size = marked.second;
  // The sum must stay below SIZE_Y, so the topmost layer of the world remains free.
  if (corner.y < 0 || corner.y + size.y >= Chunk::SIZE_Y) return false;
  IWorld& world = *_container->World();
  // Permission is asked once for each column, at its lowest cell.
  for (int x = corner.x; x < corner.x + size.x; ++x)
    for (int z = corner.z; z < corner.z + size.z; ++z)
      if (!world.CanChangeBlock(_dimension, {x, corner.y, z})) return false;
  // Stays empty without a plan, as marking out does not put blocks on anyone. Otherwise each
  // player in this dimension counts with two cells, one above the other.
  std::vector<Vector3i> players;
  for (INetworkPlayer* player : _container->Network()->PlayerManager().GetPlayers())
    if (_plan && player->PlayerData().DimensionType == _dimension)
      for (const int height : {0, 1}) players.push_back(player->CurrentPosWorld() + Vector3i(0, height, 0));
  // Good cells are counted and compared with the volume: of 5 x 3 x 4 cells all 60 must pass, so
  // one of bedrock gives 59 and fails. Liquids are refused only when a plan is placed.
  size_t good = 0;
  ForEachCell(world, _dimension, corner, size, [&](const BlockDataPosition& place, size_t) {
    const BlockData block = place.BlockData();
    const ItemId id = block.ItemId();
    const bool isWet = id == Flowing_Water || id == Flowing_Lava;
    good += place.Chunk->IsRendered() && !block.IsBlueprint() && id != Bedrock && !(_plan && isWet);
  });
  const auto isInside = [&](Vector3i p) {
    const Vector3i in = p - corner;
    return in.x >= 0 && in.y >= 0 && in.z >= 0 && in.x < size.x && in.y < size.y && in.z < size.z;
  };
  return good == size_t(size.x) * size_t(size.y) * size_t(size.z) && std::ranges::none_of(players, isInside);
}

bool BlueprintMarker::CheckSelectionInRange(Vec3 position, Vec3 direction) const {
  // Without a direction one place is tested, else 16 places, 0 to 15 blocks along it. The first in
  // range gives true, but one beyond the height limits ends the search with false.
  const Vec3 step = Engine::Normalize(direction);
  for (int i = 0; i < (step == Vec3(0) ? 1 : 16); ++i) {
    const Vector3i start = ToV3i(position + step * float(i) - TurnedHalf());
    if (start.y < 0 || start.y + _size.y >= Chunk::SIZE_Y) return false;
    // Uses the full lengths, so this is the cell diagonally past the last one, unlike in
    // MarkedBox.
    const Vector3i end = Blueprint::ToWorld(start, _rotation, _size.x, 0, _size.z);
    if (IsChunkInRange({start.x, start.z}) && IsChunkInRange({end.x, end.z})) return true;
  }
  return false;
}

bool BlueprintMarker::IsChunkInRange(Vector2i point) const {
  // The chunk counts only if all its neighbours exist too.
  const Chunk* chunk = _container->World()->GetChunk(_dimension, {point.x, 0, point.z});
  return chunk && std::ranges::none_of(chunk->GetNeighbors(), [](const Chunk* next) { return !next; });
}

BlueprintPtr BlueprintMarker::CaptureBlueprint() const {
  auto plan = std::make_shared<Blueprint>();
  // Reads from the first cell along the turned axes, so it needs StartBlock and not the lowest
  // corner. _valid is not looked at here.
  plan->Take(*_container->World(), _dimension, StartBlock(), _size, _rotation);
  return plan;
}

}  // namespace Qel::Quarvo
