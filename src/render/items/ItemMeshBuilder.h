// Turns an item into something to draw: a block, a tool's model, or its icon with some thickness. Lives while a world
// is loaded. Main thread.
//
// Meshes and materials are shared and never changed; what differs from one use to the next belongs to the draw.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/base/Vec.h"
#include "items/Item.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Engine {
class Material;
class Mesh;
class Sprite;
class Texture;
using MaterialPtr = std::shared_ptr<Material>;
using MeshPtr = std::shared_ptr<Mesh>;
}  // namespace Qel::Engine

namespace Qel::Native {
struct CustomMesh;
using CustomMeshes = std::vector<std::shared_ptr<const CustomMesh>>;
}  // namespace Qel::Native

namespace Qel::Quarvo {

class PixelMeshBuilder;
class ResourceManager;
class WorldObjects;

enum class MeshType { None, Block, Tool, Sprite, Furniture, Entity };

struct ItemMesh {
  MeshType Type = MeshType::None;
  Engine::MeshPtr Mesh;                        // null: there is nothing to see
  std::vector<Engine::MaterialPtr> Materials;  // one for each part of the mesh; none for blocks, which use the land's
};

class ItemMeshBuilder {
 public:
  ItemMeshBuilder(WorldObjects& objects, ResourceManager& resources);
  ~ItemMeshBuilder();

  ItemMesh GetMesh(const Item* item);  // null: nothing
  ItemMesh GetMeshForItemFrame(const Item* item, KitloCore::Direction frameFaceDirection);
  static bool IsBlockMesh(const Item& item);

  // The mesh of a block around the middle of its cell; kept for the next use. Empty where the mesher fails.
  Engine::MeshPtr GetBlockMesh(BlockData block);
  Engine::MeshPtr GetToolMesh(const Item& item) const;
  Engine::MeshPtr GetSpriteMesh(const Engine::Sprite& sprite, Engine::MaterialPtr& material);
  Engine::MeshPtr GetSpriteMesh(const Engine::Sprite& sprite, Engine::MaterialPtr& material, Engine::Vec3 scale);
  Engine::MeshPtr GetMeshFromBlocks(const std::vector<BlockData>& layer, Vector3i size);

 private:
  struct SpriteMesh {
    Engine::MeshPtr Mesh;
    Engine::MaterialPtr Material;
  };

  WorldObjects& _objects;
  ResourceManager& _resources;
  std::unordered_map<const Engine::Texture*, std::unique_ptr<PixelMeshBuilder>> _builders;
  std::unordered_map<std::string, SpriteMesh> _sprites;        // by name
  std::unordered_map<uint64_t, Engine::MeshPtr> _blockMeshes;  // by the eight bytes
  std::shared_ptr<const Native::CustomMeshes> _furniture;      // the furniture models that _blockMeshes were made with
};

}  // namespace Qel::Quarvo
