// Whether a creature sees a player, and the straight walks through cells that this takes. Main thread.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/base/Vec.h"
#include "kitlo/math/Vector2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class CreatureBrains;
class IPlayerController;
class IServiceLocator;

namespace EntityRaycastHelper {

bool IsTargetVisible(const CreatureBrains& brain, const IPlayerController& target, const IServiceLocator& container);
// `angle`: where one looks, `fov`: the whole width of the view, both in degrees. Heights count too.
bool IsPointInFieldOfView(Engine::Vec3 start, Engine::Vec3 end, float angle, float fov);
float ClampAngle(float degrees);  // the same angle, above -180 and up to 180

// Tells `visit` the cells from start to end, in samples a tenth of a block apart: the same cell comes several times in
// a row. Ends when `visit` answers false; the last cell is that of the end.
template <class Visit>  // bool(Vector3i)
void DiscretLine3D(Engine::Vec3 start, Engine::Vec3 end, Visit visit);
template <class Visit>  // bool(Vector2i), of columns
void DiscretLine2D(Engine::Vec3 start, Engine::Vec3 end, Visit visit);

// --- Implementation

// Steps of a tenth of a block along the longest axis, and how many of them lead to the end.
struct LineStep {
  Engine::Vec3 Step{0};
  int Count = 0;
  LineStep(Engine::Vec3 way) {
    const float longest = std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)});
    if (!(longest > 0) || !std::isfinite(longest)) return;
    Step = way / longest / 10.0f;
    Count = int(std::ceil(longest * 10));
  }
};

template <class Visit>
void DiscretLine3D(Engine::Vec3 start, Engine::Vec3 end, Visit visit) {
  const Vector3i last(end.x, end.y, end.z);
  const LineStep line(end - start);
  Vector3i cell(start.x, start.y, start.z);
  for (int i = 0; i < line.Count && cell != last; ++i) {
    if (!visit(cell)) return;
    start += line.Step;
    cell = Vector3i(start.x, start.y, start.z);
  }
  visit(last);
}

template <class Visit>
void DiscretLine2D(Engine::Vec3 start, Engine::Vec3 end, Visit visit) {
  const Vector2i last(int(end.x), int(end.z));
  const LineStep line({end.x - start.x, 0, end.z - start.z});
  Vector2i cell(int(start.x), int(start.z));
  for (int i = 0; i < line.Count && cell != last; ++i) {
    if (!visit(cell)) return;
    start += line.Step;
    cell = Vector2i(int(start.x), int(start.z));
  }
  visit(last);
}

}  // namespace EntityRaycastHelper
}  // namespace Qel::Quarvo
