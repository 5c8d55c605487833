/*
 * Moves trees of objects to another layer, builds and changes layer masks, and draws shapes out of
 * debug lines. On an object a layer is a number, in a mask it is a bit. The functions share no
 * state and work on what they are given.
 */
#include "helpers/scene/Layers.h"

#include <cmath>

#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DebugDraw.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

void SetLayer(const Engine::ObjectRef& object, uint8_t layer, int only) {
  if (only < 0 || object->Layer == only) object->Layer = layer;
  for (int i = 0; i < object->ChildCount(); ++i) SetLayer(object->ChildAt(i), layer, only);
}

}  // namespace

void SetLayerRecursively(const Engine::ObjectRef& tree, uint8_t layer, bool changeOnlyChildrenWithSameLayerAsParent) {
  if (!tree) return;
  // Read before the walk, which overwrites the layer of the top first. With the top on 5, children
  // on 5 move along and one on 3 stays, but the walk still goes on below that one.
  const int only = changeOnlyChildrenWithSameLayerAsParent ? tree->Layer : -1;
  SetLayer(tree, layer, only);
}

uint32_t GetLayerMask(std::initializer_list<int> layers) {
  uint32_t mask = 0;
  // Keeps the shift within the 32 bits of the mask, as a longer one would be undefined.
  for (const int layer : layers) mask += 1u << (layer & 31);
  return mask;
}

void AddLayerToCullingMask(Engine::Camera& camera, std::string_view layerName) {
  // A name that is not found gives a negative number and leaves the mask alone.
  if (const int layer = Engine::Layers::Find(layerName); layer >= 0) camera.LayerMask |= 1u << layer;
}
void RemoveLayerFromCullingMask(Engine::Camera& camera, std::string_view layerName) {
  if (const int layer = Engine::Layers::Find(layerName); layer >= 0) camera.LayerMask ^= 1u << layer;
}

void DrawCylinder(Vec3 start, Vec3 end, float radius, int sections, Engine::Color color) {
  const Engine::Quat turn = Engine::LookRotation(Engine::Normalize(end - start), Engine::UP);
  const auto at = [&](int i) {
    // With 4 sections the angles are 0, 90, 180 and 270 degrees; point 4 falls on point 0 again
    // and closes the ring.
    const float angle = float(i) * 2 * Engine::PI / float(sections);
    return turn * Vec3(std::cos(angle), std::sin(angle), 0) * radius;
  };
  for (int i = 0; i < sections; ++i) {
    Engine::DebugDraw::Line(start + at(i), start + at(i + 1), color);
    Engine::DebugDraw::Line(end + at(i), end + at(i + 1), color);
    Engine::DebugDraw::Line(start + at(i), end + at(i), color);
  }
  Engine::DebugDraw::Line(start, end, color);
}

void DrawLitTile(Vec3 block, KitloCore::Direction face, Engine::Color color) {
  if (face != KitloCore::Direction::Up) return;
  constexpr int HATCHES = 12;
  constexpr float SECONDS = 2;
  // The block is given by its centre: (2, 3, 4) has this corner of its upper face at (1.5, 3.5,
  // 3.5).
  const Vec3 corner = block + Vec3(-0.5f, 0.5f, -0.5f);
  // Both ends are included, so 13 lines enclose 12 gaps and the outer two serve as edges.
  for (int i = 0; i <= HATCHES; ++i) {
    const Vec3 from = corner + Vec3(0, 0, float(i) / HATCHES);
    Engine::DebugDraw::Line(from, from + Engine::EAST, color, SECONDS);
  }
  for (const float x : {0.0f, 1.0f})
    Engine::DebugDraw::Line(corner + Vec3(x, 0, 0), corner + Vec3(x, 0, 1), color, SECONDS);
}

}  // namespace Qel::Quarvo
