/*
 * Measures one run of the frame loop while a hundred animated bodies of four kinds stand in the
 * scene. The virtual clock is set first, then the frame loop is made, then the systems that are
 * built on it, and last the bodies. All of this happens before the timed loop, which therefore
 * holds RunFrame alone.
 */
#include <benchmark/benchmark.h>

#include "engine/anim/Animator.h"
#include "engine/assets/Resources.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Graphics.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"

namespace Qel::Engine {
namespace {

// A hundred walking bodies, all of them seen: states, clips and the places of all bones.
void PoseBodies(benchmark::State& state) {
  Time::Reset();
  // The fixed step makes every frame animate the same 1/60 s, however fast the machine is.
  Time::UseVirtualClock(1.0f / 60);
  FrameLoop frames;
  Graphics graphics(frames, nullptr);
  SceneSystem objects(frames);
  AnimationSystem animations(frames);
  double bones = 0;
  for (int i = 0; i < 100; ++i) {
    constexpr const char* KINDS[] = {"Models/Pig", "Models/Zombie", "Models/Spider", "Models/Sheep"};
    const ObjectRef body = SceneObject::Create("Body");
    const BodyShapePtr shape = Resources::Load<BodyShape>(KINDS[i % 4]);
    if (!shape) return state.SkipWithError("There are no bodies");
    body->Add<BodyRenderer>()->SetShape(shape);
    bones += double(shape->Bones.size());
    const Ref<Animator> animator = body->Add<Animator>();
    animator->SetGraph(Resources::Load<AnimatorGraph>(KINDS[i % 4]));
    animator->SetBool(Param("IsRunning"), true);
    // No camera is made here, so the animators have to be told to work off screen.
    animator->AnimateOffScreen = true;
  }
  for (auto _ : state) frames.RunFrame();
  state.counters["bones"] = bones;
  objects.Clear();
  Time::Reset();
}
BENCHMARK(PoseBodies)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Engine
