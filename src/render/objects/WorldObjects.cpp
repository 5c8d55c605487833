#include "render/objects/WorldObjects.h"

#include "core/DebugQel.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Material.h"
#include "helpers/values/ColorExtra.h"
#include "helpers/values/ShaderProperties.h"
#include "render/objects/SubmeshIDCategories.h"

namespace Qel::Quarvo {

using Engine::Color;

namespace {

constexpr Color BLUEPRINT{0.5f, 0.5f, 1, 0.6f};

// Leaves seen through their holes look like any cut-out.
int WithHoles(int submesh) {
  if (SubmeshID(submesh) == SubmeshID::Leaves) return int(SubmeshID::Cutout);
  return SubmeshID(submesh) == SubmeshID::GreedyLeaves ? int(SubmeshID::GreedyCutout) : submesh;
}

}  // namespace

WorldObjects::WorldObjects() { ColorExtra::InitColoredPalettes(); }

void WorldObjects::LoadGameObjects() {
  if (_defaultSet) return Core::DebugQel::LogError("GameWorldObjects already loaded!");
  std::shared_ptr<const BlockTextureMaterials> set = BlockTextureMaterials::LoadDefault()->DeepCopy();
  MakeMaterials(*set);
  _defaultSet = _currentSet = std::move(set);

  Engine::Globals::Set(Constants::HeightPropId, 255.0f);
  Engine::Globals::Set(Constants::FadePropId, 1.0f);
  Engine::Globals::Set(Constants::HighlightPropId, Color(Engine::Rgba8{97, 255, 58, 255}));
  Engine::Globals::Set(Constants::Highlight1PropId, Engine::WHITE);
}

void WorldObjects::UnloadGameObjects() {
  if (!_defaultSet) return Core::DebugQel::LogError("GameWorldObjects already unloaded!");
  _chunklets = _previews = {};
  _defaultSet = _currentSet = nullptr;
}

void WorldObjects::MakeMaterials(const BlockTextureMaterials& from) {
  _chunklets = from.ChunkletMaterials;
  for (SubmeshID id : SubmeshIDCategories::Blueprint) _chunklets[size_t(id)]->SetMainColor(BLUEPRINT);
  for (SubmeshID id : SubmeshIDCategories::GreedyMeshing) {
    Engine::Material& material = *_chunklets[size_t(id)];
    material.Name = "Greedy" + material.Name;
    material.SetKeyword(Constants::GreedyMeshingKeyword, true);
  }
  for (size_t i = 0; i < _chunklets.size(); ++i) {
    if (SubmeshIDCategories::IsWater(SubmeshID(i)))
      _chunklets[i]->Set(Constants::PaletteOffsetPropId, ColorExtra::WaterPaletteOffset);
    _previews[i] = _chunklets[i]->Copy();
    _previews[i]->Name = "Preview" + _chunklets[i]->Name;
    _previews[i]->SetKeyword(Constants::PreviewKeyword, true);
    _previews[i]->Set(Constants::FaceOffsetFactorPropId, -1);
    _previews[i]->Set(Constants::FaceOffsetPropId, -2);
  }
}

const Engine::MaterialPtr& WorldObjects::ChunkletMaterial(int submesh, bool transparent) const {
  return _chunklets[size_t(transparent ? WithHoles(submesh) : submesh)];
}

const Engine::MaterialPtr& WorldObjects::BlueprintPreviewMaterial(int submesh) const {
  return _previews[size_t(WithHoles(submesh))];
}

void WorldObjects::ApplyBlocksTextureChanges(std::shared_ptr<const BlockTextureMaterials> set) {
  if (!set) return;
  for (size_t i = 0; i < _chunklets.size(); ++i)
    for (const auto* materials : {&_chunklets, &_previews})
      if ((*materials)[i]) (*materials)[i]->SetMainTexture(set->TextureOf(SubmeshID(i)));
  _currentSet = std::move(set);
}

}  // namespace Qel::Quarvo
