// Moves whole trees of objects to a layer, and draws lines for developers. Main thread.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/Direction.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

// Moves everything in the tree, inactive objects too; or only what is on the layer that its top was on.
void SetLayerRecursively(const Engine::ObjectRef& tree, uint8_t layer, bool changeOnlyChildrenWithSameLayerAsParent);
uint32_t GetLayerMask(std::initializer_list<int> layers);  // the sum of their bits

// Adds a layer to those that the camera draws, or takes it out. Removing one that it does not draw adds it.
void AddLayerToCullingMask(Engine::Camera& camera, std::string_view layerName);
void RemoveLayerFromCullingMask(Engine::Camera& camera, std::string_view layerName);

void DrawCylinder(Engine::Vec3 start, Engine::Vec3 end, float radius, int sections, Engine::Color color);
// Draws the upper face of a block for 2 s, other faces not at all. `rev`: from the other side; `value` does not show.
void DrawLitTile(Engine::Vec3 block, KitloCore::Direction face, Engine::Color color, int value, bool rev);

}  // namespace Qel::Quarvo
