/*
 * Draws a segment as a box mesh stretched along it by its world matrix, and a box as its twelve
 * edges, each drawn by Line. A line without a duration goes to DrawScene::DrawOnce; otherwise a
 * routine adds an entry, waits and removes it again.
 */
#include "engine/gfx/DebugDraw.h"

#include <cmath>

#include "engine/base/Maths.h"
#include "engine/frame/Application.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"

namespace Qel::Engine::DebugDraw {
namespace {

constexpr float THICKNESS = 0.02f;  // blocks

MeshPtr Rod() {  // shared by all lines that are drawn just now
  // Weak, so that the mesh goes when its last user does; the next call then makes a new one.
  static std::weak_ptr<Mesh> kept;
  MeshPtr rod = kept.lock();
  if (!rod) kept = rod = Mesh::Box();
  return rod;
}

Routine Draw(DrawDesc line, float seconds) {
  const DrawRef entry = DrawScene::Add(line);
  co_await Seconds(seconds);
  DrawScene::Remove(entry);
}

}  // namespace

void Line(Vec3 from, Vec3 to, Color color, float seconds) {
  const Vec3 way = to - from;
  const float length = std::sqrt(SquaredLength(way));
  if (length < 1e-5f) return;
  const MaterialPtr look = Material::Create("Plain");
  look->SetMainColor(color);
  // The up vector must not run along the line, or the turn is undefined: within about 8 degrees of
  // the vertical, NORTH replaces UP.
  const Vec3 up = std::fabs(way.y) > 0.99f * length ? NORTH : UP;
  const Quat turn = LookRotation(way / length, up);
  Mat4 world(1);
  world[0] = Vec4(turn * EAST * THICKNESS, 0);
  world[1] = Vec4(turn * UP * THICKNESS, 0);
  world[2] = Vec4(way, 0);
  world[3] = Vec4((from + to) * 0.5f, 1);
  if (seconds <= 0) return DrawScene::DrawOnce(Rod(), world, look);
  Application::Current().Routines().Start(Draw({.Shape = Rod(), .Materials = {look}, .World = world}, seconds));
}

void Box(const Bounds& bounds, Color color, float seconds) {
  const Vec3 ends[] = {bounds.Min, bounds.Max};
  for (int axis = 0; axis < 3; ++axis)
    for (int i = 0; i < 4; ++i) {
      Vec3 from, to;
      from[axis] = ends[0][axis], to[axis] = ends[1][axis];
      const int second = (axis + 1) % 3, third = (axis + 2) % 3;
      // The two bits of i pick the ends on the other axes: for axis 0, i = 2 gives the edge along
      // x at Min.y and Max.z.
      from[second] = to[second] = ends[i & 1][second];
      from[third] = to[third] = ends[i >> 1][third];
      Line(from, to, color, seconds);
    }
}

}  // namespace Qel::Engine::DebugDraw
