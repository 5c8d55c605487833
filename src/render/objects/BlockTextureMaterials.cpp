/*
 * Puts together the standard look of the world. The textures are loaded first, then each submesh
 * gets a material whose shader, name and texture are all chosen by its SubmeshID. A new submesh
 * therefore has to be thought of in ShaderOf, NAMES and TextureOf alike.
 */
#include "render/objects/BlockTextureMaterials.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Texture.h"

namespace Qel::Quarvo {

using Engine::Material;
using Engine::Texture;
using Engine::TexturePtr;

namespace {

TexturePtr Load(std::string_view name) {
  return Engine::Resources::Load<Texture>("Art/Ulbran/MaterialTextures/" + std::string(name));
}

// Indexed by SubmeshID, so the order must follow that enum, with an entry for each value. Names
// repeat: entries 8 to 11 are called like 0 to 3, so a name alone does not tell the submesh.
constexpr const char* NAMES[] = {
    "Opaque",        "Cutout",        "Transparent",      "Leaves",      "Water",  "Lava",      "Fire",
    "Painting",      "Opaque",        "Cutout",           "Transparent", "Leaves", "Blueprint", "BlueprintWater",
    "BlueprintLava", "BlueprintFire", "BlueprintPainting"};

const char* ShaderOf(SubmeshID submesh) {
  switch (submesh) {
    case SubmeshID::Opaque:
    case SubmeshID::Leaves:  // from afar; nearby they are drawn as Cutout
    case SubmeshID::Painting:
    case SubmeshID::GreedyOpaque:
    case SubmeshID::GreedyLeaves:
      return "Chunk";
    case SubmeshID::Cutout:
    case SubmeshID::Fire:
    case SubmeshID::GreedyCutout:
      return "ChunkCutout";
    case SubmeshID::Water:
      return "ChunkWater";
    case SubmeshID::Lava:
      return "ChunkLava";
    case SubmeshID::Transparent:
    case SubmeshID::GreedyTransparent:
      return "ChunkTransparent";
    // The blueprint parts end here, and so would a new submesh that has no case above.
    default:
      return "ChunkGhost";
  }
}

}  // namespace

// Returns a reference to a member, valid only as long as this set lives. Whatever has no picture
// of its own, such as leaves or the plain blueprint, uses the block texture.
const TexturePtr& BlockTextureMaterials::TextureOf(SubmeshID submesh) const {
  switch (submesh) {
    case SubmeshID::Water:
    case SubmeshID::BlueprintWater:
      return Water;
    case SubmeshID::Lava:
    case SubmeshID::BlueprintLava:
      return Lava;
    case SubmeshID::Fire:
    case SubmeshID::BlueprintFire:
      return Fire;
    case SubmeshID::Painting:
    case SubmeshID::BlueprintPainting:
      return Painting;
    default:
      return BlockTexture;
  }
}

std::shared_ptr<BlockTextureMaterials> BlockTextureMaterials::DeepCopy() const {
  // This copies only the pointers. Without the loop below, a change to a material of the copy
  // would show in the original too.
  auto copy = std::make_shared<BlockTextureMaterials>(*this);
  for (Engine::MaterialPtr& material : copy->ChunkletMaterials)
    if (material) material = material->Copy();
  return copy;
}

std::string BlockTextureMaterials::ToString() const { return "BlockTextureMaterials: '" + Id + "', '" + Name + "'"; }

std::shared_ptr<BlockTextureMaterials> BlockTextureMaterials::LoadDefault() {
  auto set = std::make_shared<BlockTextureMaterials>();
  set->Id = "0";
  set->Name = "Default";
  set->BlockTexture = Load("Blocks");
  set->Water = Load("Water");
  set->Lava = Load("Lava");
  set->Painting = Load("Painting");
  set->Fire = Load("Fire");
  // Comes after the textures, since TextureOf reads the members set above.
  for (int i = 0; i < Native::MAX_SUBMESH_COUNT; ++i) {
    const auto submesh = SubmeshID(i);
    Engine::MaterialPtr& material = set->ChunkletMaterials[size_t(i)];
    material = Material::Create(ShaderOf(submesh));
    material->Name = NAMES[i];
    material->SetMainTexture(set->TextureOf(submesh));
  }
  return set;
}

}  // namespace Qel::Quarvo
