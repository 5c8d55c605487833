/*
 * Measures how long the draw queue takes to list the draws of one view. The 5000 boxes are added
 * to DrawScene once; the timed loop then asks for the list from sixteen directions in turn, and
 * the counter gives the mean length of a list.
 */
#include "engine/gfx/DrawQueue.h"

#include <benchmark/benchmark.h>

#include <glm/ext/matrix_clip_space.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/frame/FrameLoop.h"
#include "engine/gfx/Graphics.h"
#include "engine/gfx/Material.h"

namespace Qel::Engine {
namespace {

// 25 x 25 columns of 8 boxes with two to four submeshes each, some of them transparent, seen from the middle all
// around.
void ListDraws(benchmark::State& state) {
  FrameLoop frames;
  Graphics graphics(frames, nullptr);
  std::vector<MaterialPtr> materials;
  for (int i = 0; i < 8; ++i) {
    materials.push_back(Material::Create("Missing"));
    materials.back()->SetRenderQueue(i < 4 ? 2000 : i < 6 ? 2450 : 3000);
  }
  // A single triangle whose corners span the whole 16 x 16 x 16 box: full bounds with hardly any
  // geometry.
  const Vec3 corners[] = {{0, 0, 0}, {0, 16, 0}, {16, 16, 16}};
  const uint32_t indices[] = {0, 1, 2};
  std::vector<MeshPtr> meshes;
  for (int parts = 2; parts <= 4; ++parts) {
    MeshView view{.Positions = corners};
    for (int i = 0; i < parts; ++i) view.Submeshes[i] = indices;
    meshes.push_back(Mesh::Create(view));
  }
  for (int i = 0; i < 5000; ++i) {
    // The second material runs through 1 to 5: box 3 gets 1 + 21 % 5 = 2.
    DrawDesc desc{.Shape = meshes[i % 3],
                  .Materials = {materials[0], materials[1 + i * 7 % 5], materials[6], materials[7]}};
    // Box 1234 stands at x = 6 * 16 - 200 = -104, y = 2 * 16 = 32, z = 4 * 16 - 200 = -136.
    desc.World = Pose({float(i / 200 * 16 - 200), float(i % 8 * 16), float(i / 8 % 25 * 16 - 200)}, NO_ROTATION);
    DrawScene::Add(desc);
  }
  std::vector<ViewVolume> views;
  Mat4 projection = glm::perspectiveLH_NO(60 * DEGREES_TO_RADIANS, 16 / 9.0f, 0.05f, 300.0f);
  for (int i = 0; i < 16; ++i)
    views.push_back(
        ViewVolume::Of(projection * glm::mat4_cast(glm::conjugate(AxisAngle(i * 22.5f, UP))), {0, 70, 0}, 1));
  size_t draws = 0, runs = 0;
  for (auto _ : state) {
    draws += drawQueue.List(views[runs++ % 16]).size();
  }
  state.counters["draws"] = static_cast<double>(draws) / runs;
}
BENCHMARK(ListDraws)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Engine
