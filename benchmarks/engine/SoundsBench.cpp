#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "engine/Modules.h"
#include "engine/assets/Resources.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/AudioSystem.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"

namespace Qel::Engine {
namespace {

struct Speakers {
  Speakers() {
    AudioSystem::Current()->OpenMixer([](std::span<const float>) {});
    for (const char* name : {"Cries/CowHurt", "Cries/PigHurt", "Cries/GhastHurt"})
      if (const auto clip = Resources::Load<AudioClip>(name)) Clips.push_back(clip);
  }
  Application App{{.VirtualStep = 1.0f / 60}};
  Modules All{App};
  std::vector<AudioClipPtr> Clips;
};

// Sixty-four voices around the player for one frame, mixing included, which a device does on a thread of its own.
void MixVoices(benchmark::State& state) {
  Speakers speakers;
  std::vector<std::unique_ptr<AudioSource>> sources;
  for (int i = 0; i < AudioSystem::VOICES; ++i) {
    const auto& source = sources.emplace_back(std::make_unique<AudioSource>(speakers.Clips[size_t(i) % 3]));
    source->Place({float(i % 8), 0, float(i / 8)}, 1, 30);
    source->SetLoop(true);
    source->Play();
  }
  for (int i = 0; i < 10; ++i) speakers.App.RunFrame();
  for (auto _ : state) speakers.App.RunFrame();
}
BENCHMARK(MixVoices)->Unit(benchmark::kMicrosecond);

// A sound that starts anew in every frame, with that frame.
void StartSound(benchmark::State& state) {
  Speakers speakers;
  AudioSource source(speakers.Clips[0]);
  source.Play();
  for (int i = 0; i < 10; ++i) speakers.App.RunFrame();
  for (auto _ : state) {
    source.Play();
    speakers.App.RunFrame();
  }
}
BENCHMARK(StartSound)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Engine
