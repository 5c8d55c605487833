// Templates, models and materials that the rest of the game shows things with. Lives as long as the program; what a
// phase needs is loaded with it. Main thread.
#pragma once

#include <array>
#include <memory>
#include <string_view>

#include "engine/base/Color.h"
#include "engine/scene/Ref.h"
#include "render/objects/BlockTextureMaterials.h"
#include "render/objects/WorldObjectNames.h"

namespace Qel::Engine {
class Template;
}

namespace Qel::Quarvo {

// Shaders and materials of things that are no part of the land.
struct ShaderBox {
  // The shaders of held and dropped things. That of a block depends on whether one sees through it.
  static constexpr const char *Item = "Item", *ItemBlockOpaque = "ItemBlockOpaque",
                              *ItemBlockTransparent = "ItemBlockTransparent", *TextureColorizer = "TextureColorizer";
  Engine::MaterialPtr UIItemEnchanted;  // icons that shimmer
  Engine::MaterialPtr MaskUIMaterial;   // copied for pictures that are cut to the shape of another
  Engine::TexturePtr EnchantmentTex;
  Engine::Color EnchantmentColor;
};

class WorldObjects {
 public:
  WorldObjects();
  ~WorldObjects();

  // Loads and unloads objects with the phase of the game that needs them. A second load or unload changes nothing.
  void LoadMenuObjects();
  void UnloadMenuObjects();
  void LoadGameObjects();
  void UnloadGameObjects();

  // The assets by name. Null outside their phase, and when there is no such asset.
  std::shared_ptr<Engine::Template> Get(CommonObject which) const;
  std::shared_ptr<Engine::Template> Get(MenuObject which) const;
  std::shared_ptr<Engine::Template> Get(GameObject which) const;
  Engine::MeshPtr Get(GameModel which) const;
  Engine::MaterialPtr Get(GameMaterial which) const;
  Engine::TexturePtr Get(GameSkin which) const;
  Engine::TexturePtr GetPlayerDeathTexture(bool isGirl) const {
    return Get(isGirl ? GameSkin::PlayerGirlDeath : GameSkin::PlayerBoyDeath);
  }
  Engine::ObjectRef Container(std::string_view name);  // for copies of one kind; outlives scenes
  const ShaderBox& Shaders() const { return _shaders; }
  void ChangeUIMaterials();  // drawn in the same queue as all else on canvases

  // The materials of chunklets, while a world is loaded. `transparent`: leaves have real holes; for what is near the
  // player or drawn alone.
  const Engine::MaterialPtr& ChunkletMaterial(int submesh, bool transparent) const;
  const Engine::MaterialPtr& BlueprintPreviewMaterial(int submesh) const;
  static constexpr int GetChunkletMaterialsCount() { return Native::MAX_SUBMESH_COUNT; }

  void ApplyBlocksTextureChanges(std::shared_ptr<const BlockTextureMaterials> set);  // null: nothing changes
  void ResetToDefaultBlocksTexture() { ApplyBlocksTextureChanges(_defaultSet); }
  const std::shared_ptr<const BlockTextureMaterials>& BlockTextureMaterialsDefault() const { return _defaultSet; }
  const std::shared_ptr<const BlockTextureMaterials>& BlockTextureMaterialsCurrent() const { return _currentSet; }

 private:
  struct Catalogues;

  void MakeMaterials(const BlockTextureMaterials& from);

  std::shared_ptr<const BlockTextureMaterials> _defaultSet, _currentSet;
  BlockTextureMaterials::Materials _chunklets, _previews;
  Engine::MaterialPtr _nearLeaves, _nearGreedyLeaves;
  std::unique_ptr<Catalogues> _catalogues;
  Engine::ObjectRef _containers;
  ShaderBox _shaders;
};

}  // namespace Qel::Quarvo
