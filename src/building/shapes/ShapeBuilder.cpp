#include "building/shapes/ShapeBuilder.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/BlockTypeNames.h"
#include "blocks/Is.h"
#include "building/shapes/ShapeBuilderExtensions.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/DirectionExtension.h"
#include "input/camera/CamType.h"
#include "items/Item.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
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

// What needs a place of its own.
bool IsBlocked(ItemId id) {
  using enum KitloCore::ItemId;
  return Is::OneOf<Sapling, Bed, Powered_Rail, Detector_Rail, Shrub, Dead_Bush, Dandelion, Flower, Brown_Mushroom,
                   Red_Mushroom, Torch, Redstone, Crops, Standing_Sign, Wooden_door, Ladder, Rail, Wall_Sign, Lever,
                   Stone_Pressure_Plate, Iron_Door, Wooden_Pressure_Plate, Redstone_Torch_active, Stone_Button, Snow,
                   Cactus, Sugar_Canes, Cake_Block, Redstone_Repeater_inactive, Wooden_Trapdoor, Vines, Lily_Pad,
                   Enchantment_Table, Brewing_stand, Cauldron, Activator_Rail, Cocoa, Tripwire_Hook, Campfire, Beacon,
                   Flower_Pot_Block, Carrot_Block, Wooden_Button, Anvil, Weighted_Pressure_Plate_Light,
                   Weighted_Pressure_Plate_Heavy, Redstone_Comparator, Daylight_Sensor, Garland, Iron_Trapdoor, Lantern,
                   Carpet, Sunflower, Item_Frame, Beetroot_Block, Painting, String, Seeds, Sign_item, Bucket,
                   Water_Bucket, Lava_Bucket, Minecart, Boat, CartChest, Pumpkin_Seeds, Melon_Seeds, CartTNT,
                   CartHopper, Beetroot_Seeds>(id);
}

// A set of places: one bit for each cell of the box around them.
class Cells {
 public:
  explicit Cells(const std::vector<Vector3i>& places) : _low(places.front()) {
    Vector3i high = _low;
    for (Vector3i at : places) {
      _low = {std::min(_low.x, at.x), std::min(_low.y, at.y), std::min(_low.z, at.z)};
      high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
    }
    _size = high - _low + Vector3i(1, 1, 1);
    _isIn.resize(size_t(_size.x) * size_t(_size.y) * size_t(_size.z));
    for (Vector3i at : places) _isIn[Index(at - _low)] = true;
  }
  bool Has(Vector3i place) const {
    const Vector3i at = place - _low;
    const bool isNear = at.x >= 0 && at.y >= 0 && at.z >= 0 && at.x < _size.x && at.y < _size.y && at.z < _size.z;
    return isNear && _isIn[Index(at)];
  }

 private:
  size_t Index(Vector3i at) const {
    return (size_t(at.x) * size_t(_size.y) + size_t(at.y)) * size_t(_size.z) + size_t(at.z);
  }
  Vector3i _low, _size;
  std::vector<bool> _isIn;
};

}  // namespace

BaseShapeBuilder::~BaseShapeBuilder() {
  if (_preview) Engine::Destroy(_preview);
}

void BaseShapeBuilder::Reset() {
  _isFirstPointSet = false;
  ResetPreview();
}

void BaseShapeBuilder::SetPoint(Vector3i position, bool preview) {
  if (!_isFirstPointSet) {
    _start = {position, _container.World()->CurrentDimension()};
    _isFirstPointSet = true;
    return;
  }
  if (preview) {
    if (TaxicabDistance(StartPoint(), position) > MaxTaxicabDistance) return ResetPreview();
    if (std::exchange(_previewPosition, position) != position) DrawPreview(GetPositions(StartPoint(), position));
    return;
  }
  ResetPreview();
  if (_start.Dim != _container.World()->CurrentDimension()) return;
  const ItemPtr item = _player.ItemInHand();
  const UIElement error = WhyNot(item.get(), position);
  if (error == UIElement::None) {
    Draw(GetPositions(StartPoint(), position), *item);
    _isFirstPointSet = false;
    Report(*item);
  } else if (_container.UIManager()) {
    PopUpNotificationPanelOptions notice;
    notice.UiElement = error;
    _container.UIManager()->Show(PanelType::PopUpNotificationPanel, notice);
  }
}

UIElement BaseShapeBuilder::WhyNot(const Item* item, Vector3i position) const {
  const bool isNether = _container.World()->CurrentDimension() == DimensionType::Nether;
  if (!item || !item->IsBlock || IsBlocked(item->ItemId) || (isNether && item->ItemId == ItemId::Flowing_Water))
    return UIElement::CantBuildInThisMode;
  UIElement error = UIElement::None;
  if (!IsValidPosition(position, error)) return error;
  const Vector3i feet = _player.CurrentPosWorld(), head = feet + Vector3i(0, 1, 0);
  const std::vector<Vector3i> cells = GetPositions(StartPoint(), position);
  const bool isInHim = std::ranges::any_of(cells, [&](Vector3i cell) { return cell == feet || cell == head; });
  return isInHim ? UIElement::CanNotMurePlayer : UIElement::None;
}

bool BaseShapeBuilder::IsValidPosition(Vector3i position, UIElement& error) const {
  error = UIElement::None;
  if (!_isFirstPointSet) return true;
  if (_start.Dim != _container.World()->CurrentDimension()) return false;
  if (TaxicabDistance(StartPoint(), position) <= MaxTaxicabDistance) return true;
  error = UIElement::TooFarFromStartPoint;
  return false;
}

// --- Building. One batch: it is lit and drawn at once.

void BaseShapeBuilder::Draw(const std::vector<Vector3i>& positions, const Item& item) {
  const BlockData made = item.MakeBlockData();
  const ItemId id = made.ItemId();
  const Block& kind = BlockSet::GetBlock(id, made.DecorId());
  IWorld& world = *_container.World();
  EvolvedBlocks updated;
  std::vector<BlockDataPosition> written;
  for (Vector3i position : positions) {
    const BlockDataPosition place = world.GetBlockDataPosition(_start.Dim, position);
    if (position.y < LOWEST || position.y > HIGHEST || !place.Chunk) continue;
    const BlockData old = place.BlockData(), floor = place.Down().BlockData();
    if (old.InnerItemId() == ItemId::Bedrock || old.IsBlueprint()) continue;
    if (old.ItemId() == id && old.DecorId() == made.DecorId()) continue;
    const Direction side = ShapeBuilderExtensions::FindAdheredBlock(kind, place);
    if (!ShapeBuilderExtensions::HasSupport(kind, place)) continue;
    if (id == ItemId::Fire && !floor.Block().IsCollider()) continue;
    const std::optional<BlockData> block =
        kind.Construct(place, Vec3(0, 0, 1), id, made.DecorId(), side, &AABBRaycastResult::None, _container);
    if (!block || !ShapeBuilderExtensions::BuildBlock(old, place, *block, updated, _container)) continue;
    written.push_back(place);
  }
  // Later ones may have joined those before them.
  for (const BlockDataPosition& place : written)
    IWorld::AddUpdatedBlock(updated, *place.Chunk, place.WorldPos, place.BlockData(), place.BlockData());
  world.UpdateBlockWithRender(updated, true, true);
}

void BaseShapeBuilder::Report(const Item& built) const {
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  if (!statistic || !_container.LocalizationController()) return;
  const BlockData block = built.MakeBlockData();
  statistic->SendBuildingMode(
      KitloCore::ToString(BuildMode(_container.GameSettings()->BuildMode())), NameOf(block.Block().BlockType()),
      _container.LocalizationController()->GetDescription(block.ItemId(), block.DecorId(), true));
}

// --- The preview: the faces that one will see from outside

void BaseShapeBuilder::ResetPreview() {
  _previewPosition = Vector3i::Undefined;
  if (_preview) _preview->SetActive(false);
}

void BaseShapeBuilder::DrawPreview(const std::vector<Vector3i>& positions) {
  constexpr float SIZE = 1.05f;  // larger than what stands there
  if (!_preview) {
    _preview = Engine::SceneObject::Create("ShapePreview");
    _preview->Layer = uint8_t(LayerType::Cursor);
    const Engine::MaterialPtr material = Engine::Material::Create("Preview");
    _preview->Add<Engine::MeshRenderer>(Engine::Mesh::Create(), std::vector{material});
  }
  const Cells cells(positions);
  std::vector<Vec3> corners;
  std::vector<Engine::Vec2> uvs;
  std::vector<uint32_t> indices;
  for (Vector3i cell : positions)
    for (Direction side : All6) {
      const Vector3i out = ToV3i(side);
      if (cells.Has(cell + out)) continue;
      const Vector3i a(out.y, out.z, out.x), b = Cross(out, a);  // along the face
      const auto first = uint32_t(corners.size());
      const Vector3i middle = cell - StartPoint();
      for (const Engine::Vec2 corner : {Engine::Vec2(-1, -1), {-1, 1}, {1, 1}, {1, -1}}) {
        const Vec3 to = Vec3(out.x, out.y, out.z) + Vec3(a.x, a.y, a.z) * corner.x + Vec3(b.x, b.y, b.z) * corner.y;
        corners.push_back(Vec3(middle.x, middle.y, middle.z) + to * (SIZE / 2));
        uvs.push_back(corner * 0.5f + 0.5f);
      }
      for (uint32_t i : {0, 1, 2, 0, 2, 3}) indices.push_back(first + i);
    }
  Engine::MeshView view{.Positions = corners, .Uvs = uvs};
  view.Submeshes[0] = indices;
  const Vector3i start = StartPoint();
  _preview->Pose.SetPosition({start.x, start.y, start.z});
  _preview->Find<Engine::MeshRenderer>(true)->SetMesh(Engine::Mesh::Create(view));
  _preview->SetActive(true);
}

// --- Shapes

std::vector<Vector3i> LineBuilder::GetPositions(Vector3i from, Vector3i to) const {
  if (from == to) return {from};
  Vector3i way = to - from;
  const int x = std::abs(way.x), y = std::abs(way.y), z = std::abs(way.z);
  int Vector3i::*axis = x >= y && x >= z ? &Vector3i::x : y >= x && y >= z ? &Vector3i::y : &Vector3i::z;
  if (way.*axis < 0) {
    std::swap(from, to);
    way = to - from;
  }
  const int length = way.*axis;
  std::vector<Vector3i> cells;
  for (int i = 0; i <= length; ++i) {
    const auto at = [&](int start, int all) {
      return int(std::nearbyint(float(i * all) / float(length) + float(start)));
    };
    cells.emplace_back(at(from.x, way.x), at(from.y, way.y), at(from.z, way.z));
  }
  return cells;
}

std::vector<Vector3i> RectBuilder::GetPositions(Vector3i from, Vector3i to) const {
  std::vector<Vector3i> cells;
  for (int x = std::min(from.x, to.x); x <= std::max(from.x, to.x); ++x)
    for (int y = std::min(from.y, to.y); y <= std::max(from.y, to.y); ++y)
      for (int z = std::min(from.z, to.z); z <= std::max(from.z, to.z); ++z) cells.emplace_back(x, y, z);
  return cells;
}

}  // namespace Qel::Quarvo
