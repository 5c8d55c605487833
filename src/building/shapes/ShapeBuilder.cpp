/*
 * Lets the player span a row or a box of cells between two points, shows it as a preview and
 * builds it with the held item. SetPoint drives it: the first call fixes the start and its
 * dimension, preview calls redraw the shape, and the final call tests it and writes all cells. The
 * subclasses only supply GetPositions, which preview, tests and building share, so what is shown
 * is also what is tried. It returns at least one cell in both shapes, and the code relies on that.
 */
#include "building/shapes/ShapeBuilder.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/BlockTypeNames.h"
#include "blocks/Is.h"
#include "blueprints/model/Bystanders.h"
#include "building/placing/FurnitureHelper.h"
#include "building/shapes/ShapeBuilderExtensions.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "input/camera/CamType.h"
#include "items/Item.h"
#include "kitlo/Utils.h"
#include "render/objects/WorldObjects.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"
#include "world/AABBRaycastResult.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int LOWEST = 1, HIGHEST = 126;

int TaxicabDistance(Vector3i a, Vector3i b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y) + std::abs(a.z - b.z); }

// Blocks that cannot be part of a shape, such as doors.
bool IsBlocked(ItemId id) {
  using enum KitloCore::ItemId;
  return IsRail(id) ||
         Is::OneOf<Sapling, Bed, Shrub, Dead_Bush, Dandelion, Flower, Brown_Mushroom, Red_Mushroom, Torch, Redstone,
                   Crops, Standing_Sign, Wooden_door, Ladder, Wall_Sign, Lever, Stone_Pressure_Plate, Iron_Door,
                   Wooden_Pressure_Plate, Redstone_Torch_active, Stone_Button, Snow, Cactus, Sugar_Canes, Cake_Block,
                   Redstone_Repeater_inactive, Wooden_Trapdoor, Vines, Lily_Pad, Enchantment_Table, Brewing_stand,
                   Cauldron, Cocoa, Tripwire_Hook, Campfire, Beacon, Flower_Pot_Block, Carrot_Block, Wooden_Button,
                   Anvil, Weighted_Pressure_Plate_Light, Weighted_Pressure_Plate_Heavy, Redstone_Comparator,
                   Daylight_Sensor, Garland, Iron_Trapdoor, Lantern, Carpet, Sunflower, Item_Frame, Beetroot_Block,
                   Painting, String, Seeds, Sign_item, Bucket, Water_Bucket, Lava_Bucket, Minecart, Boat, CartChest,
                   Pumpkin_Seeds, Melon_Seeds, CartTNT, CartHopper, Beetroot_Seeds>(id);
}

// Shapes do not change the lowest and the highest layer of the world.
bool IsInReach(const BlockDataPosition& place) {
  return place.Chunk && place.WorldPos.y >= LOWEST && place.WorldPos.y <= HIGHEST;
}

bool MayReplace(BlockData old) {
  // Bedrock and blueprints stay in each mode, even in All.
  if (old.InnerItemId() == ItemId::Bedrock || old.IsBlueprint()) return false;
  switch (BaseShapeBuilder::Mode) {
    case ShapeBuilderReplaceMode::Nothing:
      return old.ItemId() == ItemId::Air;
    case ShapeBuilderReplaceMode::NonCollider:
      return !old.Block().IsCollider();
    case ShapeBuilderReplaceMode::All:
      return true;
  }
  return false;
}

// A level row faces to one of its sides, whatever the player looks at while he names its end. So the slopes of a roof
// do not turn within it.
Vec3 LookAcross(const std::vector<Vector3i>& cells, Vec3 look) {
  // Only a level row has exactly one cell more than its longer extent. A wider box has more cells,
  // and a single cell has length 0, so both keep the player's look. Example: five cells along x
  // give the side (0, 0, 1). A look of (0.6, -0.5, -0.8) has a level length of 1 and points
  // against that side, so the result is (0, -0.5, -1).
  const Vector3i way = cells.back() - cells.front();
  const int length = std::max(std::abs(way.x), std::abs(way.z));
  if (way.y != 0 || length == 0 || int(cells.size()) != length + 1) return look;
  const Vec3 side = Engine::Normalize(Vec3(-way.z, 0, way.x)) * std::hypot(look.x, look.z);
  return (Engine::Dot(look, side) < 0 ? -side : side) + Vec3(0, look.y, 0);
}

// The place of a quad on one side of a unit cube.
struct Side {
  Vector3i Out;
  Engine::Mat4 Pose;
  explicit Side(Vector3i out) : Out(out) {
    const auto toVec4 = [](Vector3i v, float w) { return Engine::Vec4(v.x, v.y, v.z, w); };
    // Rotating the coordinates of a unit axis gives another axis, so the two are at right angles
    // and their cross product is the third. For the top, out is (0, 1, 0), right becomes (1, 0, 0)
    // and the third (0, 0, -1). The quad is moved by half a block to lie on the side of the cube.
    const Vector3i right(out.y, out.z, out.x);
    Pose = {toVec4(right, 0), toVec4(Cross(out, right), 0), toVec4(out, 0), Engine::Vec4(ToV3(out) / 2.0f, 1)};
  }
};

}  // namespace

// A set of places: one bit for each cell of the box around them.
class BaseShapeBuilder::Cells {
 public:
  // The list must not be empty, since its first place starts the bounds.
  explicit Cells(const std::vector<Vector3i>& places) : _low(places.front()) {
    Vector3i high = _low;
    for (Vector3i at : places) {
      _low = {std::min(_low.x, at.x), std::min(_low.y, at.y), std::min(_low.z, at.z)};
      high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
    }
    // Both ends belong to the box: places from x 2 to x 4 make it 3 wide.
    _size = high - _low + Vector3i(1, 1, 1);
    _isIn.resize(size_t(_size.x) * size_t(_size.y) * size_t(_size.z));
    for (Vector3i at : places) _isIn[Index(at - _low)] = true;
  }
  // The bounds must be tested before Index, because a place outside would give the bit of another
  // cell or one beyond the vector. ShowPreviews does ask for cells just outside the box. The name
  // is the one that KeyValueCollection::ClearUnprotected calls.
  bool contains(Vector3i place) const {
    const Vector3i at = place - _low;
    const bool isNear = at.x >= 0 && at.y >= 0 && at.z >= 0 && at.x < _size.x && at.y < _size.y && at.z < _size.z;
    return isNear && _isIn[Index(at)];
  }

 private:
  size_t Index(Vector3i at) const {
    // In a box of size (3, 4, 5) the cell (1, 0, 2) has the index (1 * 4 + 0) * 5 + 2 = 22.
    return (size_t(at.x) * size_t(_size.y) + size_t(at.y)) * size_t(_size.z) + size_t(at.z);
  }
  Vector3i _low, _size;
  std::vector<bool> _isIn;
};

BaseShapeBuilder::~BaseShapeBuilder() { Engine::DrawScene::Remove(_view); }

// Forgets the start, so the next SetPoint names a new one.
void BaseShapeBuilder::Reset() {
  _isFirstPointSet = false;
  ResetPreview();
}

// The first call only stores the start, even if it is meant as a preview.
void BaseShapeBuilder::SetPoint(Vector3i position, bool preview) {
  if (!_isFirstPointSet) {
    StartPointDim = {position, _container.World()->CurrentDimension()};
    _isFirstPointSet = true;
    return;
  }
  if (preview) {
    if (TaxicabDistance(StartPoint(), position) > MaxTaxicabDistance) return ResetPreview();
    // Called again with the same end, this does nothing, so the shape is computed and drawn only
    // when the end moves to another cell.
    if (std::exchange(_previewPosition, position) != position) DrawPreview(GetPositions(StartPoint(), position));
    return;
  }
  ResetPreview();
  const ItemPtr item = Player.ItemInHand();
  UIElement error = UIElement::None;
  // After a refusal the start stays set, and the player can name another end. Only a finished
  // shape clears it.
  if (MayBuild(item.get(), position, error)) {
    Draw(GetPositions(StartPoint(), position), *item);
    _isFirstPointSet = false;
    Report(*item);
  } else if (error != UIElement::None && _container.UIManager()) {
    _container.UIManager()->ShowNotice(error);
  }
}

// On false, `error` tells the reason, and None means a refusal without a notice, as for a start in
// another dimension or furniture without a model. The reason is set ahead of each test, so a new
// test needs its own line before it, or it reports the one left by the test above.
bool BaseShapeBuilder::MayBuild(const Item* item, Vector3i position, UIElement& error) const {
  const bool isNether = _container.World()->CurrentDimension() == DimensionType::Nether;
  error = UIElement::CantBuildInThisMode;
  if (!item || !item->IsBlock || IsBlocked(item->ItemId)) return false;
  if (isNether && item->ItemId == ItemId::Flowing_Water) return false;
  if (!IsValidPosition(position, error)) return false;
  const Vector3i feet = Player.CurrentPosWorld(), head = feet + Vector3i(0, 1, 0);
  const std::vector<Vector3i> cells = GetPositions(StartPoint(), position);
  error = UIElement::CanNotMurePlayer;
  // One cell in the player's feet or head refuses the whole shape, instead of leaving a gap there.
  if (std::ranges::any_of(cells, [&](Vector3i cell) { return cell == feet || cell == head; })) return false;
  error = UIElement::None;
  if (item->ItemId != ItemId::Furniture) return true;
  if (!FurnitureHelper::HasModel(_container, item->DecorId)) return false;
  error = UIElement::FurnitureFailToBuild;
  return CanBuildFurniture(cells, item->DecorId);
}

// Whether all pieces of furniture fit: each chunklet can only hold a certain number of vertices.
bool BaseShapeBuilder::CanBuildFurniture(const std::vector<Vector3i>& positions, uint8_t id) const {
  // Sums up the pieces for each chunklet, since they share its limit. With 300 vertices a piece,
  // the third one in the same chunklet is tested with 900, though none of them is built yet.
  const int piece = FurnitureHelper::VerticesOf(id);
  std::unordered_map<const Chunklet*, int> planned;  // vertices of planned pieces
  return std::ranges::all_of(positions, [&](Vector3i position) {
    const BlockDataPosition place = _container.World()->GetBlockDataPosition(StartPointDim.Dim, position);
    // Draw skips these cells, so they need no room.
    if (!IsInReach(place)) return true;
    int& vertices = planned[&place.Chunk->GetChunklet(place.InChunkPos.y)];
    vertices += piece;
    return FurnitureHelper::CanBuildFurniture(place, vertices);
  });
}

// Any place is valid before the start is set. A distance of exactly MaxTaxicabDistance is still
// allowed.
bool BaseShapeBuilder::IsValidPosition(Vector3i position, UIElement& error) const {
  error = UIElement::None;
  if (!_isFirstPointSet) return true;
  if (StartPointDim.Dim != _container.World()->CurrentDimension()) return false;
  if (TaxicabDistance(StartPoint(), position) <= MaxTaxicabDistance) return true;
  error = UIElement::TooFarFromStartPoint;
  return false;
}

// --- Building. One batch: it is lit and drawn at once.

void BaseShapeBuilder::Draw(const std::vector<Vector3i>& positions, const Item& item) {
  const BlockData made = item.MakeBlockData();
  const ItemId id = made.ItemId();
  const Block& kind = BlockSet::GetBlock(id, made.DecorId());
  const Vec3 look = LookAcross(positions, BaseBuildController::GetLookDirection(Player));
  IWorld& world = *_container.World();
  // Gets the cells before the first block changes. StepAside comes last, after the whole batch is
  // applied.
  const Bystanders bystanders(_container, StartPointDim.Dim, positions);
  EvolvedBlocks updated;
  for (Vector3i position : positions) {
    const BlockDataPosition place = world.GetBlockDataPosition(StartPointDim.Dim, position);
    // A cell that cannot be changed is left out, and the rest of the shape is still built.
    if (!IsInReach(place)) continue;
    const BlockData old = place.BlockData();
    if (!MayReplace(old) || !ShapeBuilderExtensions::HasSupport(kind, place)) continue;
    if (id == ItemId::Chest) {
      if (old.ItemId() == id) continue;  // else it would turn, and no other could join it
      ShapeBuilderExtensions::BuildChest(kind, place, look, id, made.DecorId(), updated, _container);
      continue;
    }
    if (id == ItemId::Air && old.Block().CanLevitate()) {
      ShapeBuilderExtensions::BuildAir(old, updated, place, &Player, _container);
      continue;
    }
    // Fire is set only on top of a collider.
    if (id == ItemId::Fire && !place.Down().BlockData().Block().IsCollider()) continue;
    // Compares id and variant but not the direction, so a block of the same kind keeps the way it
    // faces.
    if (old.ItemId() == id && old.DecorId() == made.DecorId()) continue;
    // No cell of the shape was aimed at, so the side to hold on to comes from the neighbours, and
    // Construct gets an empty hit.
    const Direction side = ShapeBuilderExtensions::FindAdheredBlock(kind, place);
    const std::optional<BlockData> block =
        kind.Construct(place, look, id, made.DecorId(), side, &AABBRaycastResult::None, _container);
    if (block) ShapeBuilderExtensions::BuildBlock(old, place, *block, updated, _container);
  }
  ShapeBuilderExtensions::Apply(updated, world);
  bystanders.StepAside();
}

// Sends the mode, the type of block and its description. Without a reporter or localization
// nothing is sent, and the building is not affected.
void BaseShapeBuilder::Report(const Item& built) const {
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  if (!statistic || !_container.LocalizationController()) return;
  const BlockData block = built.MakeBlockData();
  statistic->SendBuildingMode(
      KitloCore::ToString(BuildMode(_container.GameSettings()->BuildMode())), NameOf(block.Block().BlockType()),
      _container.LocalizationController()->GetDescription(block.ItemId(), block.DecorId(), true));
}

// --- The preview

void BaseShapeBuilder::ResetPreview() {
  _previewPosition = {};
  while (_blockPreviews.Count() > 0) _blockPreviews.Dequeue();
  // The view is only hidden, and ShowPreviews uses it again.
  Engine::DrawScene::SetVisible(_view, false);
}

void BaseShapeBuilder::DrawPreview(const std::vector<Vector3i>& positions) {
  constexpr float SIZE = 1.05f;  // larger than the blocks in that place
  // Serves twice: as the keys that ClearUnprotected keeps, and for finding the outer sides. When a
  // row grows from 3 to 5 cells, the three previews stay and only two are fetched from the pool.
  const Cells shape(positions);
  auto takeNext = _blockPreviews.ClearUnprotected(shape);
  // Each call takes one preview out of the list, and the loop must run to the end, or previews
  // outside of the new shape would remain.
  while (takeNext()) {
  }
  for (Vector3i position : positions) {
    if (_blockPreviews.ContainsKey(position)) continue;
    Core::Pooled<BlockPreview> preview = _container.PoolManager()->Get<BlockPreview>();
    preview->WorldPos = position;
    // Relative to the start, where the view itself is placed. Kept previews stay right because
    // Reset and a finished shape both empty the list before a new start can be set.
    preview->Pose = Engine::Pose(ToV3(position - StartPoint()), Engine::NO_ROTATION, Vec3(SIZE));
    _blockPreviews.Enqueue(std::move(preview));
  }
  ShowPreviews(shape);
}

// Draws only the outer sides of the shape, because transparent sides would darken those behind them.
void BaseShapeBuilder::ShowPreviews(const Cells& shape) {
  static const std::vector<Side> SIDES(std::begin(Vector3i::Directions6), std::end(Vector3i::Directions6));
  // The view is made at the first preview, and again if it no longer lives. The template is copied
  // only to read its material, and the copy is destroyed at once. Without a template no preview is
  // drawn.
  if (!Engine::DrawScene::IsAlive(_view)) {
    const Engine::TemplatePtr look =
        _container.WorldObjects() ? _container.WorldObjects()->Get(GameObject::BlockPreview) : nullptr;
    if (!look) return;
    const Engine::ObjectRef sample = Engine::Instantiate(*look);
    _view = Engine::DrawScene::Add({.Shape = Engine::Mesh::Quad(Engine::Vec2(1)),
                                    .Materials = {sample->Find<Engine::MeshRenderer>()->Material()},
                                    .Layer = uint8_t(LayerType::Cursor)});
    Engine::Destroy(sample);
  }
  _sides.clear();
  // A side is drawn if the cell it faces is not in the shape. A row of three has 18 sides, of
  // which 4 touch each other, so 14 remain.
  for (const Core::Pooled<BlockPreview>& preview : _blockPreviews)
    for (const Side& side : SIDES)
      if (!shape.contains(preview->WorldPos + side.Out)) _sides.push_back({.Pose = preview->Pose * side.Pose});
  Engine::DrawScene::SetWorld(_view, Engine::Pose(ToV3(StartPoint()), Engine::NO_ROTATION));
  Engine::DrawScene::SetInstances(_view, _sides);
  Engine::DrawScene::SetVisible(_view, true);
}

// --- Shapes

LineBuilder::LineMoveDirection LineBuilder::GetDirection(Vector3i from, Vector3i to) {
  // On a tie X goes before Y, and Y before Z: extents of 3, 3 and 1 give X.
  const int x = std::abs(to.x - from.x), y = std::abs(to.y - from.y), z = std::abs(to.z - from.z);
  if (x >= y && x >= z) return LineMoveDirection::X;
  return y >= z ? LineMoveDirection::Y : LineMoveDirection::Z;
}

std::vector<Vector3i> LineBuilder::GetPositions(Vector3i from, Vector3i to) const {
  // Must stay first: the length would be 0 and is a divisor below.
  if (from == to) return {from};
  constexpr int Vector3i::*AXES[] = {&Vector3i::x, &Vector3i::y, &Vector3i::z};
  // The values of the enum are used as indices, so they must keep the order of AXES.
  int Vector3i::*const axis = AXES[int(GetDirection(from, to))];
  Vector3i way = to - from;
  // Always walks upwards on the main axis, so the same two ends give the same cells whichever was
  // named first. The first cell is therefore not always the start.
  if (way.*axis < 0) {
    std::swap(from, to);
    way = to - from;
  }
  const int length = way.*axis;
  std::vector<Vector3i> cells;
  for (int i = 0; i <= length; ++i) {
    const auto at = [&](int start, int all) {
      // Rounds to the nearest cell, with halves going to the even one by default. From (0, 0, 0)
      // to (4, 2, 0), y is 0, 0.5, 1, 1.5 and 2, which gives the cells 0, 0, 1, 2 and 2.
      return int(std::nearbyint(float(i * all) / float(length) + float(start)));
    };
    cells.emplace_back(at(from.x, way.x), at(from.y, way.y), at(from.z, way.z));
  }
  return cells;
}

// The corners may come in either order and both belong to the box: (0, 0, 0) and (2, 1, 0) give 3
// * 2 * 1 = 6 cells. Within each x the lower layers come before the upper ones.
std::vector<Vector3i> RectBuilder::GetPositions(Vector3i from, Vector3i to) const {
  std::vector<Vector3i> cells;
  for (int x = std::min(from.x, to.x); x <= std::max(from.x, to.x); ++x)
    for (int y = std::min(from.y, to.y); y <= std::max(from.y, to.y); ++y)
      for (int z = std::min(from.z, to.z); z <= std::max(from.z, to.z); ++z) cells.emplace_back(x, y, z);
  return cells;
}

}  // namespace Qel::Quarvo
