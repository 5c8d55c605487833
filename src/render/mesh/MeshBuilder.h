// Meshes from blocks: of player-made furniture, which the chunks then show, and of free boxes. Main thread, except
// where marked. Chunklets are built by the MeshBuilderUpdateController.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"
#include "kitlo/math/Vector3i.h"
#include "native/Mesher.h"

namespace Qel::Engine {
class MeshRenderer;
}

namespace Qel::Quarvo {
inline namespace Utils {

// The materials of previews: one for each part of the mesh that is not empty.
std::vector<Engine::MaterialPtr> GetFrunitureMaterials(const Native::MeshBuffers& mesh);

}  // namespace Utils
}  // namespace Qel::Quarvo

namespace Qel::Quarvo::MeshBuilder {

// Raised when somewhere the view may have opened or closed. Any thread.
inline std::atomic<uint32_t> VisibilityMaskVersion = 0;

// A model as a box of small blocks, and how it lies in its cell.
struct Furniture {
  uint8_t Id = 0;
  std::span<const BlockData> Blocks;  // index (y * size.x + x) * size.z + z
  Vector3i Size;
  Native::CustomPlace Place;
};
std::shared_ptr<const Native::CustomMesh> CreateMesh(const Furniture& model);  // null unless the blocks fill the box
void AddFurniture(const Furniture& model);                                     // chunks built from now on show it
void UpdateAllFurniture(std::span<const Furniture> models);                    // made on all cores
void RemoveFurniture(uint8_t id);
std::shared_ptr<const Native::CustomMeshes> AllFurniture();  // never changes; a build keeps its own

// Makes the mesh of a box of blocks. False, and `out` is empty, unless there are exactly as many blocks as the box has
// cells. Any thread. Pieces of furniture are left out unless their models are given.
bool CreateMesh(std::span<const BlockData> blocks, Vector3i size, Native::MeshBuffers& out,
                const Native::CustomMeshes* furniture = nullptr);

// Shows a box of blocks as a building plan, the middle of every block p at (p + shift) * scale. When there is nothing
// to see, the target stays as it was.
void GetBlueprintMesh(std::span<const BlockData> blocks, Vector3i size, Engine::MeshRenderer& target,
                      Engine::Vec3 shift, float scale);

}  // namespace Qel::Quarvo::MeshBuilder
