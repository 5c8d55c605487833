/*
 * Plays generated tones and judges them by the loudness of the mixed output instead of a sound
 * device. OpenMixer hands the mixed samples to a callback that stores one Level per block, and Run
 * turns virtual frames to move the sound on. Hear combines both into a single measurement of one
 * source. A test that leaves OpenMixer out shows how sources keep time without output.
 */
#include "engine/audio/AudioSystem.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/Modules.h"
#include "engine/audio/AudioSource.h"
#include "engine/frame/Application.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/ExpectedLog.h"
#include "tools/sound/OggFile.h"

namespace Qel::Engine {
namespace {

constexpr float FRAME = 0.02f;

AudioClipPtr Tone(float seconds, int channels = 1) {
  SoundTool::Samples samples{channels, {}};
  // The samples of the channels are interleaved, and each channel gets the same 441 Hz sine with a
  // peak of 0.5.
  for (int i = 0; i < int(seconds * SoundTool::RATE); ++i)
    for (int c = 0; c < channels; ++c)
      samples.Values.push_back(0.5f * std::sin(float(i) * 2 * 3.14159265f * 441 / SoundTool::RATE));
  return std::make_shared<AudioClip>("Tone", SoundTool::EncodeOgg(samples, 5));
}

struct Level {
  float Left = 0, Right = 0;
  float Both() const { return (Left + Right) / 2; }
};

class AudioTest : public testing::Test {
 protected:
  void OpenMixer() {
    AudioSystem::Current()->OpenMixer([this](std::span<const float> samples) {
      Level& level = Levels.emplace_back();
      // Left and right samples alternate. Their squares are summed here and become a root mean
      // square below, about 0.35 for a full tone of peak 0.5.
      for (size_t i = 0; i < samples.size(); i += 2) {
        level.Left += samples[i] * samples[i];
        level.Right += samples[i + 1] * samples[i + 1];
      }
      // At least 1, so that an empty block gives silence and no division by zero.
      const float count = std::max(1.0f, float(samples.size()) / 2);
      level = {std::sqrt(level.Left / count), std::sqrt(level.Right / count)};
    });
  }
  void Run(float seconds) {
    // Rounded, because a quotient such as 0.9 / 0.02 may come out just below 45 and lose a frame
    // if cut off.
    for (int i = 0; i < std::lround(seconds / FRAME); ++i) App.RunFrame();
  }
  Level Hear(AudioSource& source) {  // the level when the sound has begun in full
    source.Play();
    Run(0.2f);
    const Level level = Levels.back();
    source.Stop();
    // Lets the sound die away, so that it does not leak into the next measurement.
    Run(0.1f);
    return level;
  }

  Application App{{.VirtualStep = FRAME}};
  // Modules is built on App, so it must be declared after it; it is then also destroyed first.
  Modules All{App};
  std::vector<Level> Levels;  // of each frame
};

TEST_F(AudioTest, EastIsRightOfWhoLooksNorth) {
  OpenMixer();
  const ObjectRef ears = SceneObject::Create("Ears");
  ears->Pose.SetPosition({100, 5, 100});
  Audio::SetListener(ears);
  AudioSource source(Tone(1));
  source.Place({105, 5, 100}, 1, 30);
  const Level ahead = Hear(source);
  EXPECT_GT(ahead.Right, 2 * ahead.Left);
  // Half a turn of the listener brings the unmoved source from the right ear to the left.
  ears->Pose.SetEuler({0, 180, 0});
  const Level behind = Hear(source);
  EXPECT_GT(behind.Left, 2 * behind.Right);
}

TEST_F(AudioTest, ASoundFadesWithTheWayToIt) {
  OpenMixer();
  const ObjectRef ears = SceneObject::Create("Ears");
  Audio::SetListener(ears);
  AudioSource source(Tone(1));
  const auto at = [&](float distance) {
    source.Place({0, 0, distance}, 1, 30);
    return Hear(source).Both();
  };
  const float near = at(1);
  EXPECT_GT(near, 0.1f);
  // The level falls evenly between 1 and 30, and 15.5 is the middle: (30 - 15.5) / 29 = 0.5.
  EXPECT_NEAR(at(15.5f), near / 2, near * 0.02f);
  EXPECT_LT(at(30), 1e-4f);
  // With 0 as the second argument the distance does not count, even at 1000.
  source.Place({0, 0, 1000}, 0, 30);
  EXPECT_GT(Hear(source).Both(), 0.1f) << "it has no place";
  source.SetVolume(0);
  EXPECT_LT(Hear(source).Both(), 1e-4f);
}

TEST_F(AudioTest, ALongClipIsStreamedAndLoopsWithoutAGap) {
  OpenMixer();
  AudioSource source(Tone(12, 2));
  ASSERT_TRUE(source.Clip()->IsStreamed());
  source.SetLoop(true);
  source.Play();
  Run(0.2f);
  // Drops the levels of the beginning, which would spoil the minimum.
  Levels.clear();
  // 30 s pass the end of the 12 s clip twice, and a gap at either seam would show as a quieter
  // frame. The tone itself joins smoothly, as 12 s hold 12 * 441 whole periods.
  Run(30);
  const auto [least, most] = std::ranges::minmax(Levels, {}, &Level::Left);
  EXPECT_GT(least.Left, 0.9f * most.Left);
  source.SetLoop(false);
  // Longer than one whole pass, so the clip ends wherever it was when looping was switched off.
  Run(13);
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, TheLoudestAreHeardAndTheOthersKeepTime) {
  OpenMixer();
  const AudioClipPtr tone = Tone(1);
  std::vector<std::unique_ptr<AudioSource>> quiet;
  AudioSource loud(tone);
  for (int i = 0; i < 100; ++i) {
    quiet.push_back(std::make_unique<AudioSource>(tone));
    quiet.back()->SetVolume(0.0001f);
    quiet.back()->Play();
  }
  // The quiet ones together reach at most 100 * 0.0001 = 0.01 of full volume, so a level above 0.1
  // must come from the loud one, although it started last.
  EXPECT_GT(Hear(loud).Both(), 0.1f);
  Run(1);
  for (const auto& source : quiet) EXPECT_FALSE(source->IsPlaying());
}

TEST_F(AudioTest, WithoutADeviceASourceRunsItsLength) {
  AudioSource source(Tone(0.5f));
  source.SetPitch(0.5f);
  source.Play();
  // At half pitch the 0.5 s last 1 s: still playing after 0.9 s, over after 1.1 s.
  Run(0.9f);
  EXPECT_TRUE(source.IsPlaying());
  Run(0.2f);
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, ADamagedClipIsLeftOut) {
  OpenMixer();
  EXPECT_THROW(AudioClip("Noise", std::vector<std::byte>(1000)), std::runtime_error);
  std::vector<std::byte> file = *Tone(0.2f)->File;
  // The first 100 bytes stay intact, so the clip can still be made and the damage shows only when
  // it is played.
  std::fill(file.begin() + 100, file.begin() + 3000, std::byte(7));
  AudioSource source(std::make_shared<AudioClip>("Broken", file));
  const Testing::ExpectedLog line("The sound Broken cannot be played");
  source.Play();
  Run(0.5f);
  EXPECT_FALSE(source.IsPlaying());
}

}  // namespace
}  // namespace Qel::Engine
