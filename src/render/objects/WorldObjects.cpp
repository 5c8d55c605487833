/*
 * Holds assets by the phase of the game that needs them, and derives the block materials from a
 * texture set. Loading the game phase copies the default set, turns its materials into chunklet,
 * near-leaf and preview variants, and then fills the game catalogues; unloading drops all of
 * these, after which lookups in them give null. A texture change swaps only the main texture of
 * the variants, so their tints, keywords and offsets stay.
 */
#include "render/objects/WorldObjects.h"

#include <vector>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "helpers/scene/Pictures.h"
#include "helpers/values/ColorExtra.h"
#include "helpers/values/ShaderProperties.h"
#include "render/objects/SubmeshIDCategories.h"

namespace Qel::Quarvo {

using Engine::Color;

namespace {

constexpr Color BLUEPRINT{0.5f, 0.5f, 1, 0.6f};
// Depth offsets, for faces in one plane: leaves before the snow and the blocks beside them, plans before all.
constexpr float LEAVES_OFFSET = -2, PREVIEW_OFFSET = -4;

// Leaves of a building plan look like any cut-out.
int WithHoles(int submesh) {
  if (SubmeshID(submesh) == SubmeshID::Leaves) return int(SubmeshID::Cutout);
  return SubmeshID(submesh) == SubmeshID::GreedyLeaves ? int(SubmeshID::GreedyCutout) : submesh;
}

// Assets by the members of an enumeration.
template <class E, class Asset>
class Catalogue {
 public:
  // Appends one slot per member in the order of ValuesOf, also when Find gives null, since Get
  // uses the member's value as index. Shadow in the folder WorldObjects/Game is looked up as
  // "WorldObjects/Game/Shadow". A second call without Unload would append again, so the loaders
  // test first.
  void Load(std::string_view folder) {
    for (E entry : KitloCore::ValuesOf<E>())
      _assets.push_back(
          Engine::Resources::Find<Asset>(std::string(folder) + "/" + std::string(KitloCore::NameOf(entry))));
  }
  // Null slots count too: a catalogue whose assets are all absent is still loaded.
  bool IsLoaded() const { return !_assets.empty(); }
  void Unload() { _assets.clear(); }
  std::shared_ptr<Asset> Get(E entry) const { return IsLoaded() ? _assets[size_t(entry)] : nullptr; }

 private:
  std::vector<std::shared_ptr<Asset>> _assets;
};

}  // namespace

struct WorldObjects::Catalogues {
  Catalogue<CommonObject, Engine::Template> Common;
  Catalogue<MenuObject, Engine::Template> Menu;
  Catalogue<GameObject, Engine::Template> Game;
  Catalogue<GameModel, Engine::Mesh> Models;
  Catalogue<GameMaterial, Engine::Material> Materials;
  Catalogue<GameSkin, Engine::Texture> Skins;
};

WorldObjects::WorldObjects() : _catalogues(std::make_unique<Catalogues>()) {
  ColorExtra::InitColoredPalettes();
  _catalogues->Common.Load("WorldObjects/Common");
  _shaders.UIItemEnchanted = Engine::Material::Create("Ui");
  SetEnchantment(*_shaders.UIItemEnchanted, true);
  _shaders.MaskUIMaterial = Engine::Material::Create("Ui");
  _shaders.MaskUIMaterial->SetKeyword(Constants::MaskKeyword, true);
  _shaders.EnchantmentTex = Engine::Resources::Load<Engine::Texture>("Art/Ulbran/Enchantment");
  _shaders.EnchantmentColor = {0.62f, 0.3f, 1};
}
// Defaulted here, where Catalogues is complete: unique_ptr cannot delete a type that is only
// declared.
WorldObjects::~WorldObjects() = default;

Engine::TemplatePtr WorldObjects::Get(CommonObject which) const { return _catalogues->Common.Get(which); }
Engine::TemplatePtr WorldObjects::Get(MenuObject which) const { return _catalogues->Menu.Get(which); }
Engine::TemplatePtr WorldObjects::Get(GameObject which) const { return _catalogues->Game.Get(which); }
Engine::MeshPtr WorldObjects::Get(GameModel which) const { return _catalogues->Models.Get(which); }
Engine::MaterialPtr WorldObjects::Get(GameMaterial which) const { return _catalogues->Materials.Get(which); }
Engine::TexturePtr WorldObjects::Get(GameSkin which) const { return _catalogues->Skins.Get(which); }

// Finds or makes a child of one root object, which is itself made at the first call, so equal
// names share one container.
Engine::ObjectRef WorldObjects::Container(std::string_view name) {
  if (!_containers) {
    _containers = Engine::SceneObject::Create("WorldObjects");
    _containers->KeepAcrossScenes();
  }
  const Engine::ObjectRef found = _containers->Child(name);
  return found ? found : Engine::SceneObject::Create(std::string(name), _containers);
}

void WorldObjects::ChangeUIMaterials() {
  const int queue = Engine::Material::Create("Ui")->RenderQueue();  // the one that canvases draw in
  _shaders.MaskUIMaterial->SetRenderQueue(queue);
  _shaders.UIItemEnchanted->SetRenderQueue(queue);
}

void WorldObjects::LoadMenuObjects() {
  if (_catalogues->Menu.IsLoaded()) return Core::DebugQel::LogError("MenuWorldObjects already loaded!");
  _catalogues->Menu.Load("WorldObjects/Menu");
}

void WorldObjects::UnloadMenuObjects() {
  if (!_catalogues->Menu.IsLoaded()) return Core::DebugQel::LogError("MenuWorldObjects already unloaded!");
  _catalogues->Menu.Unload();
}

void WorldObjects::LoadGameObjects() {
  // _defaultSet marks the whole game phase as loaded, for UnloadGameObjects too.
  if (_defaultSet) return Core::DebugQel::LogError("GameWorldObjects already loaded!");
  // MakeMaterials alters the materials it is given, so it gets a deep copy and the loaded default
  // keeps its own names and colours.
  std::shared_ptr<const BlockTextureMaterials> set = BlockTextureMaterials::LoadDefault()->DeepCopy();
  MakeMaterials(*set);
  _catalogues->Game.Load("WorldObjects/Game");
  _catalogues->Models.Load("WorldObjects/Models");
  // The same folder as the models: Arrow is looked up there once as a mesh and once as a material.
  _catalogues->Materials.Load("WorldObjects/Models");
  _catalogues->Skins.Load("WorldObjects/Skins");
  // Both point to one set until ApplyBlocksTextureChanges replaces the current one.
  _defaultSet = _currentSet = std::move(set);

  Engine::Globals::Set(Constants::HeightPropId, 255.0f);
  Engine::Globals::Set(Constants::FadePropId, 1.0f);
  Engine::Globals::Set(Constants::HighlightPropId, Color(Engine::Rgba8{97, 255, 58, 255}));
  Engine::Globals::Set(Constants::Highlight1PropId, Engine::WHITE);
  Engine::Globals::Set(Constants::EnchantmentTexPropId, _shaders.EnchantmentTex);
  Engine::Globals::Set(Constants::EnchantmentColorPropId, _shaders.EnchantmentColor);
}

void WorldObjects::UnloadGameObjects() {
  if (!_defaultSet) return Core::DebugQel::LogError("GameWorldObjects already unloaded!");
  _catalogues->Game.Unload();
  _catalogues->Models.Unload();
  _catalogues->Materials.Unload();
  _catalogues->Skins.Unload();
  // ApplyBlocksTextureChanges skips slots that are null, so it can run between phases.
  _chunklets = _previews = {};
  _nearLeaves = _nearGreedyLeaves = nullptr;
  _defaultSet = _currentSet = nullptr;
}

void WorldObjects::MakeMaterials(const BlockTextureMaterials& from) {
  // Copies pointers only, so the steps below change the materials of `from` itself. Each slot must
  // hold a material, as none is tested.
  _chunklets = from.ChunkletMaterials;
  for (SubmeshID id : SubmeshIDCategories::Blueprint) _chunklets[size_t(id)]->SetMainColor(BLUEPRINT);
  for (SubmeshID id : SubmeshIDCategories::GreedyMeshing) {
    Engine::Material& material = *_chunklets[size_t(id)];
    material.Name = "Greedy" + material.Name;
    material.SetKeyword(Constants::GreedyMeshingKeyword, true);
  }
  auto makeNear = [this](SubmeshID leaves) {
    Engine::MaterialPtr material = _chunklets[size_t(leaves)]->Copy();
    material->SetShader("ChunkLeaves");
    material->Name = "Near" + material->Name;
    material->Set(Constants::FaceOffsetPropId, LEAVES_OFFSET);
    return material;
  };
  _nearLeaves = makeNear(SubmeshID::Leaves);
  // Copied after the greedy step, so this one starts from the name and keyword set there: X
  // becomes GreedyX, then NearGreedyX.
  _nearGreedyLeaves = makeNear(SubmeshID::GreedyLeaves);
  for (size_t i = 0; i < _chunklets.size(); ++i) {
    if (SubmeshIDCategories::IsWater(SubmeshID(i)))
      _chunklets[i]->Set(Constants::PaletteOffsetPropId, ColorExtra::WaterPaletteOffset);
    // Copied after the tint, the greedy keyword and the palette offset are set, so that the
    // preview begins with them.
    _previews[i] = _chunklets[i]->Copy();
    _previews[i]->Name = "Preview" + _chunklets[i]->Name;
    _previews[i]->SetKeyword(Constants::PreviewKeyword, true);
    _previews[i]->Set(Constants::FaceOffsetPropId, PREVIEW_OFFSET);
  }
}

// The reference is to a member: after UnloadGameObjects it reads null. `submesh` must be a valid
// index, as it is not checked.
const Engine::MaterialPtr& WorldObjects::ChunkletMaterial(int submesh, bool transparent) const {
  // Tested before the swap below, or near greedy leaves would turn into solid cubes.
  if (transparent && SubmeshID(submesh) == SubmeshID::Leaves) return _nearLeaves;
  if (transparent && SubmeshID(submesh) == SubmeshID::GreedyLeaves) return _nearGreedyLeaves;
  // From afar leaves are solid cubes like all others: with one material they are drawn with one call.
  if (SubmeshID(submesh) == SubmeshID::GreedyLeaves) submesh = int(SubmeshID::GreedyOpaque);
  return _chunklets[size_t(submesh)];
}

const Engine::MaterialPtr& WorldObjects::BlueprintPreviewMaterial(int submesh) const {
  return _previews[size_t(WithHoles(submesh))];
}

void WorldObjects::ApplyBlocksTextureChanges(std::shared_ptr<const BlockTextureMaterials> set) {
  if (!set) return;
  for (size_t i = 0; i < _chunklets.size(); ++i)
    for (const auto* materials : {&_chunklets, &_previews})
      if ((*materials)[i]) (*materials)[i]->SetMainTexture(set->TextureOf(SubmeshID(i)));
  // The near copies are in neither array. Both take the texture of plain Leaves, the greedy one
  // too.
  for (const Engine::MaterialPtr& leaves : {_nearLeaves, _nearGreedyLeaves})
    if (leaves) leaves->SetMainTexture(set->TextureOf(SubmeshID::Leaves));
  // `set` is this call's own pointer, so the move leaves _defaultSet intact on a reset.
  _currentSet = std::move(set);
}

}  // namespace Qel::Quarvo
