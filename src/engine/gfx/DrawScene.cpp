/*
 * Offers the entries of one global DrawQueue through references that may be dead. Setters look the
 * entry up, change it and have the queue recompute what depends on it: the box alone for a new
 * pose, nothing for properties, all copied values otherwise. DrawOnce adds an ordinary entry and
 * notes it in drawnOnce, which Graphics::Sweep empties.
 */
#include "engine/gfx/DrawScene.h"

#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Internal.h"

namespace Qel::Engine {

// Outlives everything that may still remove its entries while the program ends.
DrawQueue& drawQueue = *new DrawQueue;
std::vector<DrawRef>& drawnOnce = *new std::vector<DrawRef>;

namespace {

void SetPose(DrawEntry& entry, const Mat4& world) {
  entry.Basis = glm::mat3(Vec3(world[0]), Vec3(world[1]), Vec3(world[2]));
  entry.Origin = glm::dvec3(Vec3(world[3]));
  // Compared exactly, so a matrix that is off by a rounding error counts as turned.
  entry.IsTurned = entry.Basis != glm::mat3(1);
}

}  // namespace

namespace DrawScene {

DrawRef Add(const DrawDesc& desc) {
  DrawRef ref = drawQueue.Add();
  // The reference holds only until the next Add, which may move the entries in memory.
  DrawEntry& entry = *drawQueue.Find(ref);
  entry.Shape = desc.Shape;
  entry.Materials = desc.Materials;
  // Refresh dereferences each material that it uses, so nulls must go first. Later ones move up:
  // of {a, null, b}, b goes to submesh 1.
  std::erase(entry.Materials, nullptr);
  entry.Layer = desc.Layer;
  entry.IsVisible = desc.Visible;
  entry.EndsInFog = desc.EndsInFog;
  SetPose(entry, desc.World);
  drawQueue.Refresh(ref);
  return ref;
}

void Remove(DrawRef ref) { drawQueue.Remove(ref); }

bool IsAlive(DrawRef ref) { return drawQueue.Find(ref) != nullptr; }

void SetMesh(DrawRef ref, MeshPtr mesh) {
  if (DrawEntry* entry = drawQueue.Find(ref)) {
    entry->Shape = std::move(mesh);
    drawQueue.Refresh(ref);
  }
}

void SetMaterials(DrawRef ref, std::span<const MaterialPtr> materials) {
  if (DrawEntry* entry = drawQueue.Find(ref)) {
    entry->Materials.assign(materials.begin(), materials.end());
    std::erase(entry->Materials, nullptr);
    drawQueue.Refresh(ref);
  }
}

void SetWorld(DrawRef ref, const Mat4& world) {
  if (DrawEntry* entry = drawQueue.Find(ref)) {
    SetPose(*entry, world);
    drawQueue.RefreshPlace(ref);
  }
}

void SetVisible(DrawRef ref, bool visible) {
  DrawEntry* entry = drawQueue.Find(ref);
  // An unchanged value returns early and saves the Refresh.
  if (!entry || entry->IsVisible == visible) return;
  entry->IsVisible = visible;
  drawQueue.Refresh(ref);
}

void SetLayer(DrawRef ref, uint8_t layer) {
  DrawEntry* entry = drawQueue.Find(ref);
  if (!entry || entry->Layer == layer) return;
  entry->Layer = layer;
  drawQueue.Refresh(ref);
}

void SetProperties(DrawRef ref, const PropertyBlock& block) {
  // Neither culling nor sorting reads the block, so no Refresh is needed.
  if (DrawEntry* entry = drawQueue.Find(ref)) entry->Block = block;
}

void SetInstances(DrawRef ref, std::span<const InstanceData> instances) {
  DrawEntry* entry = drawQueue.Find(ref);
  if (!entry) return;
  entry->Instances.clear();
  for (const InstanceData& instance : instances) {
    Gl::Instance& to = entry->Instances.emplace_back();
    // Turns columns into the three upper rows; the fourth is dropped, so a pose must not hold a
    // perspective.
    for (int i = 0; i < 3; ++i)
      to.Rows[i] = {instance.Pose[0][i], instance.Pose[1][i], instance.Pose[2][i], instance.Pose[3][i]};
    Color tint = instance.Tint;
    to.Tint = {tint.R, tint.G, tint.B, tint.A};
    to.Custom = instance.Custom;
  }
  // The box around all instances has to be measured anew.
  drawQueue.Refresh(ref);
}

void DrawOnce(MeshPtr mesh, const Mat4& world, MaterialPtr material, uint8_t layer) {
  DrawDesc desc{.Shape = std::move(mesh), .World = world, .Layer = layer};
  desc.Materials.push_back(std::move(material));
  drawnOnce.push_back(Add(desc));
}

Bounds WorldBounds(DrawRef ref) { return drawQueue.Measure(ref); }

int Count() { return drawQueue.Count(); }

}  // namespace DrawScene
}  // namespace Qel::Engine
