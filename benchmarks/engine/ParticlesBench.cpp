/*
 * Measures frames with many particles, and the frame in which a long snowfall has to appear at
 * once. Both cases set the virtual clock, build the frame loop and the systems on it, and place a
 * camera and blockers before Play starts the effects. The blockers must use the layer that was
 * defined as the ground. At the end the scene is cleared while its systems still exist, and the
 * clock is reset.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/memory/Allocations.h"
#include "engine/assets/Resources.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/fx/ParticleBlocker.h"
#include "engine/fx/ParticleStage.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Graphics.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {
namespace {

// Makes an object with a particle system from the template of the effect. The settings are taken
// from the first child of the root, so the template must exist and have one; "type" names the
// node's kind and is no field to set.
Ref<ParticleSystem> Play(const char* effect, Vec3 at) {
  const TemplatePtr made = Resources::Load<Template>(std::string("Particles/") + effect);
  const ObjectRef object = SceneObject::Create(effect);
  object->Pose.SetPosition(at);
  const TemplateNode& node = made->Root();
  const Ref<ParticleSystem> system = object->Add<ParticleSystem>();
  for (const auto& [name, value] : node.Children.front().Attributes)
    if (name != "type") system->SetField(name, value);
  system->Play();
  return system;
}

// Rain on the roofs of 25 columns, 300 torches and ten blasts, all of them seen.
void FlyParticles(benchmark::State& state) {
  Time::Reset();
  Time::UseVirtualClock(1.0f / 60);
  FrameLoop frames;
  Graphics graphics(frames, nullptr);
  SceneSystem objects(frames);
  ParticleStage stage(frames);
  if (!Resources::Load<Template>("Particles/Rain")) return state.SkipWithError("There are no effects");
  SceneObject::Create("Eye", {})->Add<Camera>()->Pose().SetPosition({0, 64, -30});
  Layers::Define(22, "Ground");
  std::vector<std::unique_ptr<ParticleBlocker>> roofs;
  for (int i = 0; i < 25; ++i) {
    roofs.push_back(std::make_unique<ParticleBlocker>(22));
    // Each roof has 16 x 16 = 256 heights of 0. Roof 7 has its corner at x = 2 * 16 - 32 = 0 and z
    // = 1 * 16 - 32 = -16.
    roofs.back()->SetHeights({float(i % 5 * 16 - 32), float(i / 5 * 16 - 32)}, 16, std::vector<float>(256, 0));
  }
  const Ref<ParticleSystem> rain = Play("Rain", {0, 130, 0});
  rain->SetRate(3500 / 6.5f);
  // The divisions drop the remainder, which gives three rows in depth: torch 250 is at x = 0, y =
  // 60 + 12 % 5 = 62, z = 2 * 3 = 6.
  for (int i = 0; i < 300; ++i) Play("Torch", {float(i % 20 - 10), 60 + float(i / 20 % 5), float(i / 100 * 3)});
  std::vector<Ref<ParticleSystem>> blasts;
  for (int i = 0; i < 10; ++i) blasts.push_back(Play("TNT", {float(i * 2 - 10), 64, 4}));
  // Ten virtual seconds run untimed, so that the effects are in full swing when measuring begins.
  // One blast restarts every tenth frame, hence each of the ten every 100 frames, and the timed
  // loop keeps this rhythm.
  for (int i = 0; i < 600; ++i) {
    if (i % 10 == 0) blasts[size_t(i / 10 % 10)]->Play();
    frames.RunFrame();
  }
  // Read after the warm-up, so that the setup does not count.
  const uint64_t before = Quarvo::Allocations();
  int frame = 0;
  for (auto _ : state) {
    if (++frame % 10 == 0) blasts[size_t(frame / 10 % 10)]->Play();
    frames.RunFrame();
  }
  state.counters["allocations"] = double(Quarvo::Allocations() - before) / double(frame);
  state.counters["drops"] = rain->Count();
  objects.Clear();
  Time::Reset();
}
BENCHMARK(FlyParticles)->Unit(benchmark::kMicrosecond);

// The frame in which it begins to snow, for a player in a valley: flakes have fallen for 12 seconds.
void BeginSnow(benchmark::State& state) {
  Time::Reset();
  Time::UseVirtualClock(1.0f / 60);
  FrameLoop frames;
  Graphics graphics(frames, nullptr);
  SceneSystem objects(frames);
  ParticleStage stage(frames);
  if (!Resources::Load<Template>("Particles/Snow")) return state.SkipWithError("There are no effects");
  SceneObject::Create("Eye", {})->Add<Camera>()->Pose().SetPosition({0, 26, 0});
  Layers::Define(22, "Ground");
  ParticleBlocker ground(22);
  ground.SetHeights({-40, -40}, 80, std::vector<float>(80 * 80, 24));
  const Ref<ParticleSystem> snow = Play("Snow", {0, 130, 0});
  snow->SetRate(175);
  for (auto _ : state) {
    // Without clearing, the flakes of the pass before would still be there and it would not be a
    // beginning.
    snow->Stop(false, ParticleStop::Clear);
    snow->Play();
    snow->Skip(12);
    frames.RunFrame();
  }
  state.counters["flakes"] = snow->Count();
  objects.Clear();
  Time::Reset();
}
BENCHMARK(BeginSnow)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Engine
