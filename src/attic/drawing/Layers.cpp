/*
 * Changes layers on object trees and camera masks, and draws wire shapes out of debug lines. A
 * layer is a number on an object but a single bit in a mask, so the mask functions shift 1 by the
 * layer's number.
 */
#include "attic/drawing/Layers.h"

#include <cmath>

#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DebugDraw.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// A negative `only` matches every object. The walk also continues below objects it leaves alone,
// so matching ones deeper down are still reached.
void SetLayer(const Engine::ObjectRef& object, uint8_t layer, int only) {
  if (only < 0 || object->Layer == only) object->Layer = layer;
  for (int i = 0; i < object->ChildCount(); ++i) SetLayer(object->ChildAt(i), layer, only);
}

}  // namespace

void SetLayerRecursively(const Engine::ObjectRef& tree, uint8_t layer, bool changeOnlyChildrenWithSameLayerAsParent) {
  if (!tree) return;
  // Read before the walk starts, because the walk overwrites the top's layer first.
  const int only = changeOnlyChildrenWithSameLayerAsParent ? tree->Layer : -1;
  SetLayer(tree, layer, only);
}

uint32_t GetLayerMask(std::initializer_list<int> layers) {
  uint32_t mask = 0;
  // The `& 31` keeps the shift within 32 bits: layer 33 sets bit 1. Layers 0 and 3 give 1 + 8 = 9.
  for (const int layer : layers) mask += 1u << (layer & 31);
  return mask;
}

void AddLayerToCullingMask(Engine::Camera& camera, std::string_view layerName) {
  if (const int layer = Engine::Layers::Find(layerName); layer >= 0) camera.LayerMask |= 1u << layer;
}
void RemoveLayerFromCullingMask(Engine::Camera& camera, std::string_view layerName) {
  if (const int layer = Engine::Layers::Find(layerName); layer >= 0) camera.LayerMask ^= 1u << layer;
}

void DrawCylinder(Vec3 start, Vec3 end, float radius, int sections, Engine::Color color) {
  const Vec3 axis = Engine::Normalize(end - start);
  // Takes from (1, 1, 1) its part along the axis, which leaves a vector at right angles to it. For
  // the axis (0, 1, 0) that is (1, 0, 1) before normalizing.
  const Vec3 aside = Engine::Normalize(Vec3(1) - axis * Engine::Dot(Vec3(1), axis)), across = Engine::Cross(axis, aside);
  Vec3 before = aside * radius;
  // Starts at 1 because `before` already holds the point at angle 0; the last step reaches the
  // full turn and closes both rings.
  for (int i = 1; i <= sections; ++i) {
    const float angle = float(i) * 2 * Engine::PI / float(sections);
    const Vec3 now = (across * std::sin(angle) + aside * std::cos(angle)) * radius;
    Engine::DebugDraw::Line(start + before, start + now, color);
    Engine::DebugDraw::Line(end + before, end + now, color);
    Engine::DebugDraw::Line(start + before, end + before, color);
    before = now;
  }
  Engine::DebugDraw::Line(start, end, color);
}

void DrawLitTile(Vec3 block, KitloCore::Direction face, Engine::Color color, int, bool rev) {
  if (face != KitloCore::Direction::Up) return;
  constexpr int HATCHES = 11;
  constexpr float SECONDS = 2;
  const Vec3 across = rev ? -Engine::EAST : Engine::EAST, corner = block + Vec3(0, 0.5f, -0.5f) - across * 0.5f;
  // Draws 13 lines, 1/12 of a block apart.
  for (int i = 0; i <= HATCHES + 1; ++i) {  // the first and the last are sides of the outline
    const Vec3 from = corner + Vec3(0, 0, float(i) / (HATCHES + 1));
    Engine::DebugDraw::Line(from, from + across, color, SECONDS);
  }
  for (const Vec3 from : {corner, corner + across})
    Engine::DebugDraw::Line(from, from + Vec3(0, 0, 1), color, SECONDS);
}

}  // namespace Qel::Quarvo
