// Templates, models and materials that the rest of the game shows things with. Lives as long as the program; what a
// phase needs is loaded with it. Main thread.
#pragma once

#include <array>
#include <memory>

#include "render/objects/BlockTextureMaterials.h"

namespace Qel::Quarvo {

class WorldObjects {
 public:
  WorldObjects();

  // With the phase of the game that needs them. A second load or unload changes nothing.
  void LoadGameObjects();
  void UnloadGameObjects();

  // While a world is loaded. `transparent`: leaves have real holes; for what is near the player or drawn alone.
  const Engine::MaterialPtr& ChunkletMaterial(int submesh, bool transparent) const;
  const Engine::MaterialPtr& BlueprintPreviewMaterial(int submesh) const;
  static constexpr int GetChunkletMaterialsCount() { return Native::MAX_SUBMESH_COUNT; }

  void ApplyBlocksTextureChanges(std::shared_ptr<const BlockTextureMaterials> set);  // null: nothing changes
  void ResetToDefaultBlocksTexture() { ApplyBlocksTextureChanges(_defaultSet); }
  const std::shared_ptr<const BlockTextureMaterials>& BlockTextureMaterialsDefault() const { return _defaultSet; }
  const std::shared_ptr<const BlockTextureMaterials>& BlockTextureMaterialsCurrent() const { return _currentSet; }

 private:
  void MakeMaterials(const BlockTextureMaterials& from);

  std::shared_ptr<const BlockTextureMaterials> _defaultSet, _currentSet;
  BlockTextureMaterials::Materials _chunklets, _previews;
};

}  // namespace Qel::Quarvo
