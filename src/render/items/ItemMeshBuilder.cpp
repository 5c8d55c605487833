/*
 * Chooses and builds the mesh and materials that show an item in the world. GetMesh tries a block,
 * then a tool or weapon, then a model of its own, and falls back to an extruded icon;
 * GetMeshForItemFrame knows only blocks and icons. Block meshes are kept by the block's bits and
 * sprite meshes by name, so repeated requests share one mesh. GetMeshFromBlocks joins the cached
 * block meshes of a whole layer into one.
 */
#include "render/items/ItemMeshBuilder.h"

#include <algorithm>
#include <span>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Sprite.h"
#include "items/PixelMeshBuilder.h"
#include "native/MeshBuffers.h"
#include "render/mesh/MeshBuilder.h"
#include "render/mesh/MeshViews.h"
#include "render/objects/WorldObjects.h"
#include "shell/ResourceManager.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

namespace {

// An icon 16 pixels wide becomes 16 * 3 / 128 = 0.375 blocks wide.
constexpr Engine::Vec3 ICON{3.0f / 128, 3.0f / 128, 9.0f / 64};  // blocks: width, height and depth of a pixel
constexpr uint8_t SOLID = 127;                                   // alpha; above it a pixel counts

// Materials without a case of their own, not just wood, end up as ToolWooden.
GameMaterial ToolMaterialOf(ItemMaterial material) {
  using enum ItemMaterial;
  switch (material) {
    case Stone:
      return GameMaterial::ToolStone;
    case Iron:
      return GameMaterial::ToolIron;
    case Dimond:
      return GameMaterial::ToolDiamond;
    case Golden:
      return GameMaterial::ToolGolden;
    case Bow:
      return GameMaterial::ToolBow;
    case Hammer:
      return GameMaterial::ToolHammer;
    case Trowel:
      return GameMaterial::ToolTrowel;
    case Trident:
      return GameMaterial::ToolTrident;
    case Crossbow:
      return GameMaterial::ToolCrossbow;
    default:
      return GameMaterial::ToolWooden;
  }
}

struct OwnModel {
  ItemId Id;
  MeshType Type;
  GameModel Model;
  GameMaterial Material;
};
// GetMesh searches this table after the tool and weapon branch, so an entry counts only for items
// which that branch lets through. Fishing_Rod gets past the tool test because IsDrawnAsIcon lists
// it, and then finds its model here before the icon is tried.
constexpr OwnModel OWN_MODELS[] = {
    {ItemId::Armor_Stand, MeshType::Entity, GameModel::ArmorStand, GameMaterial::ArmorStand},
    {ItemId::Arrow, MeshType::Tool, GameModel::Arrow, GameMaterial::Arrow},
    {ItemId::PumpkinProjectile, MeshType::Tool, GameModel::PumpkinProjectile, GameMaterial::PumpkinProjectile},
    {ItemId::Boat, MeshType::Entity, GameModel::Boat, GameMaterial::Boat},
    {ItemId::Fishing_Rod, MeshType::Tool, GameModel::FishingRod, GameMaterial::FishingRod},
    {ItemId::Bobber, MeshType::None, GameModel::Bobber, GameMaterial::Bobber},
    {ItemId::Rocket, MeshType::Entity, GameModel::Rocket, GameMaterial::Rocket},
    {ItemId::Shield, MeshType::Tool, GameModel::Shield, GameMaterial::Shield},
};

bool IsDrawnAsIcon(ItemId id) {  // although it is a tool
  using enum ItemId;
  constexpr ItemId ICONS[] = {Flint_and_Steel, Fishing_Rod, Shears, Carrot_On_A_Stick, Crossbow};
  return std::ranges::count(ICONS, id) > 0;
}

// The block of an item, as it would lie or stand on a floor.
BlockData OnFloor(const Item& item) {
  constexpr uint8_t LOWER_HALF = 2;
  BlockData block = item.MakeBlockData();
  // Only these two kinds are adjusted; other blocks keep the state that MakeBlockData gives them.
  if (Is::TrapDoorType(block)) block.SetAdditionalData(LOWER_HALF);
  if (item.ItemId == ItemId::Hopper) block.SetFaceDirection(Direction::Down);
  return block;
}

ItemMesh IconMesh(ItemMeshBuilder& builder, ResourceManager& resources, const Item& item) {
  const Engine::SpritePtr icon = resources.GetItemIcon(item.ItemId, uint8_t(item.DecorId));
  if (!icon) return {};
  // The list starts with one empty material so that GetSpriteMesh has a slot to fill through its
  // reference. An item without an icon has already returned an empty ItemMesh.
  ItemMesh mesh{MeshType::Sprite, nullptr, {nullptr}};
  mesh.Mesh = builder.GetSpriteMesh(*icon, mesh.Materials[0]);
  return mesh;
}

}  // namespace

ItemMeshBuilder::ItemMeshBuilder(WorldObjects& objects, ResourceManager& resources)
    : _objects(objects), _resources(resources) {}
// Destroying the PixelMeshBuilder objects held in _builders needs their complete type, which is
// included here.
ItemMeshBuilder::~ItemMeshBuilder() = default;

bool ItemMeshBuilder::IsBlockMesh(const Item& item) {
  using enum Native::BlockType;
  // Block items of these types are not shown as blocks; GetMesh passes them on to its later
  // branches, and an item frame shows their icon.
  constexpr Native::BlockType FLAT[] = {Flat, Bed, Door, Torch, LilyPad, Sign, Painting, ItemFrame, Redstone, Button};
  return item.IsBlock && std::ranges::count(FLAT, item.BlockDataBlock().BlockType()) == 0;
}

ItemMesh ItemMeshBuilder::GetMesh(const Item* item) {
  if (!item) return {};
  // Blocks come first, so a block item never reaches the tests below. Its material list stays
  // empty.
  if (IsBlockMesh(*item)) return {MeshType::Block, GetBlockMesh(OnFloor(*item)), {}};
  const ToolProperties& tool = item->ItemProperties.Tool;
  const WeaponProperties& weapon = item->ItemProperties.Weapon;
  const bool isTool = tool.ToolType != ToolType::None && !IsDrawnAsIcon(item->ItemId);
  // Crossbow is kept out twice, as a tool by IsDrawnAsIcon and as a weapon here, so it falls
  // through to its icon.
  if (isTool || (weapon.WeaponType != WeaponType::None && item->ItemId != ItemId::Crossbow)) {
    // When an item counts as both tool and weapon, the tool's material wins, as the tool's type
    // does in GetToolMesh.
    const GameMaterial material = ToolMaterialOf(isTool ? tool.ItemMaterial : weapon.ItemMaterial);
    return {MeshType::Tool, GetToolMesh(*item), {_objects.Get(material)}};
  }
  for (const OwnModel& own : OWN_MODELS)
    if (own.Id == item->ItemId) return {own.Type, _objects.Get(own.Model), {_objects.Get(own.Material)}};
  return IconMesh(*this, _resources, *item);
}

// Unlike GetMesh, this does not pass blocks through OnFloor, and tools and items with their own
// models appear as icons. The frame's direction matters for stairs alone, which are turned a
// quarter from it; a piston is made to face up.
ItemMesh ItemMeshBuilder::GetMeshForItemFrame(const Item* item, Direction frameFaceDirection) {
  if (!item) return {};
  if (IsBlockMesh(*item)) {
    BlockData block = item->MakeBlockData();
    if (Is::Stairs(item->ItemId)) block.SetFaceDirection(BlockHelper::GetMinus90Direction(frameFaceDirection));
    if (item->ItemId == ItemId::Piston) block.SetFaceDirection(Direction::Up);
    return {MeshType::Block, GetBlockMesh(block), {}};
  }
  return IconMesh(*this, _resources, *item);
}

// Returns the one shared mesh for this exact state of the block: two states that differ in any bit
// get separate meshes.
Engine::MeshPtr ItemMeshBuilder::GetBlockMesh(BlockData block) {
  if (block.ItemId() == ItemId::Furniture && _furniture != MeshBuilder::AllFurniture()) {
    _furniture = MeshBuilder::AllFurniture();  // a number may belong to another model now
    // The keys are whole block states, so each is turned back into a block to find the furniture.
    // This has to happen before the slot is looked up below, or an outdated mesh would be
    // returned.
    std::erase_if(_blockMeshes,
                  [](const auto& made) { return BlockData::FromBits(made.first).ItemId() == ItemId::Furniture; });
  }
  // Makes an empty slot when the block is new; the reference lets the code below fill it in place.
  Engine::MeshPtr& mesh = _blockMeshes[block.Bits()];
  if (mesh) return mesh;
  Native::MeshBuffers buffers;
  mesh = Engine::Mesh::Create(true);
  // If the mesher yields nothing, the empty mesh stays in the cache, so later calls get it without
  // another attempt.
  if (!MeshBuilder::CreateMesh({&block, 1}, Vector3i(1, 1, 1), buffers, _furniture.get())) return mesh;
  // The mesher begins at a corner of the block. But blocks that turn or fall do so about the middle of their cell.
  for (Native::MeshPosition& p : buffers.Positions) p = {p.X - 0.5f, p.Y - 0.5f, p.Z - 0.5f};
  // The positions have just been moved, so a digest from the mesher would no longer describe them.
  buffers.Digest = 0;
  Engine::MeshView view = ViewOf(buffers);
  view.Submeshes[size_t(Native::SubmeshID::Fire)] = {};  // its texture is not among an item's materials
  mesh->Upload(view);
  return mesh;
}

// The tool type is asked first, so an item that is both Axe and Sword gets the axe. The result is
// null when neither type has a model here.
Engine::MeshPtr ItemMeshBuilder::GetToolMesh(const Item& item) const {
  switch (item.ItemProperties.Tool.ToolType) {
    case ToolType::Axe:
      return _objects.Get(GameModel::Axe);
    case ToolType::Hoe:
      return _objects.Get(GameModel::Hoe);
    case ToolType::Pickaxe:
      return _objects.Get(GameModel::Pickaxe);
    case ToolType::Shovel:
      return _objects.Get(GameModel::Showel);
    case ToolType::Hammer:
      return _objects.Get(GameModel::Hammer);
    case ToolType::Trowel:
      return _objects.Get(GameModel::Trowel);
    default:
      break;
  }
  switch (item.ItemProperties.Weapon.WeaponType) {
    case WeaponType::Sword:
      return _objects.Get(GameModel::Sword);
    case WeaponType::Bow:
      return _objects.Get(GameModel::Bow);
    case WeaponType::Trident:
      return _objects.Get(GameModel::Trident);
    case WeaponType::Crossbow:
      return _objects.Get(GameModel::Crossbow);
    default:
      return nullptr;
  }
}

Engine::MeshPtr ItemMeshBuilder::GetSpriteMesh(const Engine::Sprite& sprite, Engine::MaterialPtr& material) {
  return GetSpriteMesh(sprite, material, ICON);
}

// The mesh is kept by the sprite's name and the builder by its picture. The scale is applied when
// a picture's builder is made, so the first call for a picture sets the size for its later sprites
// as well.
Engine::MeshPtr ItemMeshBuilder::GetSpriteMesh(const Engine::Sprite& sprite, Engine::MaterialPtr& material,
                                               Engine::Vec3 scale) {
  SpriteMesh& made = _sprites[sprite.Name()];
  // A sprite without a sheet leaves mesh and material null; as nothing was made, the next call
  // tries again.
  if (!made.Mesh && sprite.Sheet()) {
    std::unique_ptr<PixelMeshBuilder>& builder = _builders[sprite.Picture().get()];
    if (!builder) {
      builder = std::make_unique<PixelMeshBuilder>(*sprite.Sheet(), SOLID);
      builder->Scale = scale;
    }
    builder->BuildMesh(sprite.PixelRect());
    builder->ToMesh(made.Mesh);
    made.Material = Engine::Material::Create(ShaderBox::Item);
    made.Material->SetMainTexture(sprite.Picture());
  }
  // Set on cached results too, so callers share one material per sprite name.
  material = made.Material;
  return made.Mesh;
}

// The layer lists blocks with z running fastest, and size.z must not be 0 unless the layer is
// empty. The height in size is not used.
Engine::MeshPtr ItemMeshBuilder::GetMeshFromBlocks(const std::vector<BlockData>& layer, Vector3i size) {
  std::vector<Engine::Vec3> positions;
  std::vector<Engine::Rgba8> colors;
  std::vector<Engine::Vec2> uvs;
  std::vector<uint32_t> indices;
  for (size_t i = 0; i < layer.size(); ++i) {
    // Air adds no vertices but still counts in i, which keeps the places of the blocks after it
    // right.
    if (layer[i].ItemId() == ItemId::Air) continue;
    // The returned pointer is gone after this line; the view stays usable because _blockMeshes
    // still holds the mesh.
    const Engine::MeshView block = GetBlockMesh(layer[i])->View();
    // Puts the layer's middle at the origin, in whole blocks. With size.x = 4 and size.z = 3,
    // block 7 is at x = 7 / 3 - 4 / 2 = 0 and z = 7 % 3 - 3 / 2 = 0.
    const Engine::Vec3 place(int(i) / size.z - size.x / 2, 0, int(i) % size.z - size.z / 2);
    // Must be read before this block's vertices are added: with 24 vertices already there, the
    // block's index 3 becomes 27.
    const auto first = uint32_t(positions.size());
    for (Engine::Vec3 position : block.Positions) positions.push_back(position + place);
    colors.insert(colors.end(), block.Colors.begin(), block.Colors.end());
    uvs.insert(uvs.end(), block.Uvs.begin(), block.Uvs.end());
    for (std::span<const uint32_t> list : block.Submeshes)
      for (uint32_t index : list) indices.push_back(first + index);
  }
  Engine::MeshView view{.Positions = positions, .Colors = colors, .Uvs = uvs, .Submeshes = {}};
  // The submeshes of all blocks were joined into a single index list, so the whole layer is drawn
  // with one material.
  view.Submeshes[0] = indices;
  return Engine::Mesh::Create(view);
}

}  // namespace Qel::Quarvo
