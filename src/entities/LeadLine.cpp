/*
 * Draws the rope as a line in a scene object of its own, which is created with the LeadLine and
 * destroyed with it.
 */
#include "entities/LeadLine.h"

#include <array>

#include "engine/assets/Resources.h"
#include "engine/fx/LineRenderer.h"
#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

using Engine::Vec3;

LeadLine::LeadLine() : _line(Engine::SceneObject::Create("LeadLine")->Add<Engine::LineRenderer>()) {
  if (auto rope = Engine::Resources::Find<Engine::Material>("Materials/Lead")) _line->SetMaterial(std::move(rope));
}

LeadLine::~LeadLine() {
  if (_line) Engine::Destroy(Engine::ObjectRef(&_line->Object()));
}

void LeadLine::Draw(Vec3 creature, Vec3 knot) {
  if (!_line) return;
  std::array<Vec3, 11> points;
  const Vec3 way = knot - creature;
  for (size_t i = 0; i < points.size(); ++i) {
    const float share = float(i) / 10;
    // Height grows with the square of the share, so the rope hangs low near the creature: for a
    // knot 4 blocks higher, the middle point is 1 block up, not 2.
    points[i] = creature + way * Vec3(share, share * share, share);
  }
  _line->SetPoints(points);
}

void LeadLine::SetLight(uint8_t light, Engine::Vec2 cellLight) {
  const float grey = float(light) / 255;
  if (_line) _line->SetProperties({.Tint = {grey, grey, grey}, .Custom = {cellLight.x, cellLight.y, 0, 0}});
}

}  // namespace Qel::Quarvo
