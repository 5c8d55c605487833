/*
 * Turns boxes of blocks into meshes and keeps the list of furniture models that chunk builds take
 * along. The list is replaced and not altered: each change fills a new vector and then swaps the
 * shared pointer, so whoever holds the older list reads on undisturbed. For a blueprint the mesh
 * goes into local buffers, is moved and scaled there, and then reaches the renderer together with
 * its materials.
 */
#include "render/mesh/MeshBuilder.h"

#include <algorithm>
#include <vector>

#include "blocks/looks/GameMeshTables.h"
#include "core/jobs/SideBySide.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/gfx/MeshRenderer.h"
#include "render/mesh/MeshViews.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

std::vector<Engine::MaterialPtr> Utils::GetFrunitureMaterials(const Native::MeshBuffers& mesh) {
  std::vector<Engine::MaterialPtr> materials;
  // Empty parts get no entry, so a place in the result is not a part number: with only parts 0 and
  // 3 filled, the second material is that of part 3.
  for (int i = 0; i < Native::MAX_SUBMESH_COUNT; ++i)
    if (!mesh.Indices[size_t(i)].empty())
      materials.push_back(IServiceLocator::Instance->WorldObjects()->BlueprintPreviewMaterial(i));
  return materials;
}

}  // namespace Qel::Quarvo

namespace Qel::Quarvo::MeshBuilder {
namespace {

using Native::CustomMeshes;

// Starts as an empty list and not as null, since the functions below dereference it without a
// check.
std::shared_ptr<const CustomMeshes>& Models() {
  static auto models = std::make_shared<const CustomMeshes>();
  return models;
}

// The signs are tested before the casts, as a negative size would become a huge unsigned number. A
// box of 2 by 3 by 4 needs exactly 24 blocks.
bool Fits(std::span<const BlockData> blocks, Vector3i size) {
  return size.x > 0 && size.y > 0 && size.z > 0 &&
         blocks.size() == uint64_t(size.x) * uint64_t(size.y) * uint64_t(size.z);
}

}  // namespace

std::shared_ptr<const CustomMeshes> AllFurniture() { return Models(); }

std::shared_ptr<const Native::CustomMesh> CreateMesh(const Furniture& model) {
  if (!Fits(model.Blocks, model.Size)) return nullptr;
  return Native::MakeCustomMesh(model.Blocks, model.Size.x, model.Size.y, model.Size.z, model.Place, GameMeshTables());
}

void AddFurniture(const Furniture& model) {
  auto models = std::make_shared<CustomMeshes>(*Models());
  // The Id is the index: Id 5 in an empty list makes six entries, the first five null.
  if (models->size() <= model.Id) models->resize(model.Id + 1u);
  (*models)[model.Id] = CreateMesh(model);
  Models() = std::move(models);
}

void UpdateAllFurniture(std::span<const Furniture> all) {
  auto models = std::make_shared<CustomMeshes>();
  // The full size is set before the jobs start, because each of them writes its own element and a
  // resize would move the elements under them.
  for (const Furniture& model : all) models->resize(std::max(models->size(), model.Id + size_t(1)));
  if (!all.empty())
    Core::RunSideBySide(Core::ThreadProcessor::Instance(), all.size(),
                        [&](size_t i) { (*models)[all[i].Id] = CreateMesh(all[i]); });
  Models() = std::move(models);
}

void RemoveFurniture(uint8_t id) {
  auto models = std::make_shared<CustomMeshes>(*Models());
  // The entry becomes null instead of being erased, which would shift the Ids behind it. An Id
  // past the end has nothing to remove.
  if (id < models->size()) (*models)[id] = nullptr;
  Models() = std::move(models);
}

bool CreateMesh(std::span<const BlockData> blocks, Vector3i size, Native::MeshBuffers& out,
                const CustomMeshes* furniture) {
  out.Clear();
  if (!Fits(blocks, size)) return false;
  Native::MeshBox(blocks, size.x, size.y, size.z, GameMeshTables(), out, furniture);
  return true;
}

void GetBlueprintMesh(std::span<const BlockData> blocks, Vector3i size, Engine::MeshRenderer& target,
                      Engine::Vec3 shift, float scale) {
  Native::MeshBuffers mesh;
  if (!CreateMesh(blocks, size, mesh) || mesh.IsEmpty()) return;
  // With no shift and a scale of 1 the first block then reaches from -0.5 to 0.5, so its middle
  // lies at 0.
  shift -= 0.5f;  // a mesh begins at the corner of its first block
  for (Native::MeshPosition& p : mesh.Positions)
    p = {(p.X + shift.x) * scale, (p.Y + shift.y) * scale, (p.Z + shift.z) * scale};
  if (target.Mesh())
    target.Mesh()->Upload(ViewOf(mesh));
  else
    target.SetMesh(Engine::Mesh::Create(ViewOf(mesh)));
  target.SetMaterials(GetFrunitureMaterials(mesh));
}

}  // namespace Qel::Quarvo::MeshBuilder
