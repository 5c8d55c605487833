/*
 * Keeps the scene's linear fog as a factor and an offset in sceneFog, and computes the distances
 * back from them.
 */
#include "engine/gfx/Fog.h"

#include <algorithm>

#include "engine/gfx/Globals.h"
#include "engine/gfx/Painter.h"

namespace Qel::Engine::Fog {

void Set(bool on, Color color, float start, float end) {
  sceneFog.Tint = color;
  sceneFog.Vector = on ? Vector(start, end) : Vec4(0, 0, 0, 1);
}

void SetHeightShare(float share) {
  static const PropertyId HEIGHT = Property("_FogHeight");
  sceneFog.HeightShare = share;
  Globals::Set(HEIGHT, share);
}

std::optional<Range> Current() {
  const Vec4& fog = sceneFog.Vector;
  // A factor of 0 marks fog that is off.
  if (fog.z == 0) return {};
  // For 10 to 30, z is -0.05 and w is 1.5: -0.5 / -0.05 = 10 and -1.5 / -0.05 = 30.
  return Range{(1 - fog.w) / fog.z, -fog.w / fog.z};
}

Vec4 Vector(float start, float end) {
  // Keeps the division finite when both distances are equal or swapped.
  float length = std::max(end - start, 1e-3f);
  return {0, 0, -1 / length, end / length};
}

}  // namespace Qel::Engine::Fog
