// On which layer whole trees of objects are drawn, and lines that developers look at. Main thread.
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

// Everything in the tree, inactive objects too; or only what is on the layer that its top was on.
void SetLayerRecursively(const Engine::ObjectRef& tree, uint8_t layer, bool changeOnlyChildrenWithSameLayerAsParent);
uint32_t GetLayerMask(std::initializer_list<int> layers);  // the sum of their bits

// Whether the camera draws the layer of that name. Removing one that it does not draw adds it.
void AddLayerToCullingMask(Engine::Camera& camera, std::string_view layerName);
void RemoveLayerFromCullingMask(Engine::Camera& camera, std::string_view layerName);

void DrawCylinder(Engine::Vec3 start, Engine::Vec3 end, float radius, int sections, Engine::Color color);
// Upper faces only, for 2 s. `rev` draws it from the other side; the value does not show.
void DrawLitTile(Engine::Vec3 block, KitloCore::Direction face, Engine::Color color, int value, bool rev);

}  // namespace Qel::Quarvo
