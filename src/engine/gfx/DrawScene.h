// Everything that is drawn in the world, as packed entries: made for thousands of them. Main thread.
// An entry lives until it is removed; a dead DrawRef is ignored by every call.
//
// Each entry is tested against the camera's view by the box around its mesh. Solid parts are drawn grouped by shader
// and texture, front to back, transparent ones back to front; transparent parts of one mesh keep their order.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/base/Handle.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

struct DrawEntry;
using DrawRef = Handle<DrawEntry>;

struct DrawDesc {
  MeshPtr Shape;
  std::vector<MaterialPtr> Materials;  // the i-th submesh uses the i-th; with fewer, the last one
  Mat4 World{1};
  uint8_t Layer = 0;
  bool Visible = true;
  bool EndsInFog = false;  // need not be drawn where the fog is thick
};

// Values of one entry over those of its material.
struct PropertyBlock {
  Color Tint = WHITE;       // `_Tint`
  std::optional<Vec4> Fog;  // instead of the scene's fog, see Fog::Vector
  Vec4 Custom{0};           // `_Custom`: what the shader makes of it
};

struct InstanceData {
  Mat4 Pose{1};  // relative to the entry's World
  Rgba8 Tint{255, 255, 255, 255};
  Vec4 Custom{0};
};

namespace DrawScene {

DrawRef Add(const DrawDesc& desc);
void Remove(DrawRef entry);
bool IsAlive(DrawRef entry);

void SetMesh(DrawRef entry, MeshPtr mesh);  // a mesh that is uploaded again needs no call
void SetMaterials(DrawRef entry, std::span<const MaterialPtr> materials);
void SetWorld(DrawRef entry, const Mat4& world);
void SetVisible(DrawRef entry, bool visible);
void SetLayer(DrawRef entry, uint8_t layer);
void SetProperties(DrawRef entry, const PropertyBlock& block);
void SetInstances(DrawRef entry, std::span<const InstanceData> instances);  // drawn once for each; none: drawn plainly

void DrawOnce(MeshPtr mesh, const Mat4& world, MaterialPtr material, uint8_t layer = 0);  // in this frame only

Bounds WorldBounds(DrawRef entry);
int Count();

}  // namespace DrawScene
}  // namespace Qel::Engine
