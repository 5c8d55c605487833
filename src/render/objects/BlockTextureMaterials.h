// One look of the world of blocks: its pictures, and the materials that chunklets are drawn with. Main thread.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "engine/gfx/Pointers.h"
#include "native/BlockType.h"

namespace Qel::Quarvo {

struct BlockTextureMaterials {
  using Materials = std::array<Engine::MaterialPtr, Native::MAX_SUBMESH_COUNT>;  // by SubmeshID

  std::string Id, Name;  // the game's own is "0"
  Engine::TexturePtr BlockTexture, Water, Lava, Painting, Fire;
  Materials ChunkletMaterials;

  const Engine::TexturePtr& TextureOf(SubmeshID submesh) const;
  std::shared_ptr<BlockTextureMaterials> DeepCopy() const;  // with materials of its own; pictures never change
  std::string ToString() const;

  // Loads the textures of the game, from Art/Ulbran/MaterialTextures: Blocks, Water, Lava, Painting, Fire.
  static std::shared_ptr<BlockTextureMaterials> LoadDefault();
};

}  // namespace Qel::Quarvo
