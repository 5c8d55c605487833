// The game's own sounds, heard through the mixer's list of starts.
#include "audio/sounds/SoundManager.h"

#include <gmock/gmock.h>

#include <thread>

#include "blocks/BlockSet.h"
#include "core/tasks/DataHandler.h"
#include "engine/audio/AudioSystem.h"
#include "native/BiomeId.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"

namespace Qel::Quarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The fixture records what the audio system starts, as clip name, volume and pitch, and the tests
// compare that list with what they asked of Sounds. Members are built in the order of their
// declaration, so Game stands before Sounds, a reference taken from its locator. _starts stands
// last and is therefore destroyed before Starts, which its callback fills.
class SoundManagerTest : public testing::Test {
 protected:
  struct Start {
    std::string Clip;
    float Volume, Pitch;
  };
  SoundManagerTest() {
    _starts = Engine::AudioSystem::Current()->Started.Subscribe([this](const Engine::AudioSystem::Start& start) {
      Starts.push_back({start.Clip.Name, start.Volume, start.Pitch});
    });
  }
  // A request made early is kept until the sounds are loaded, so the start of Drop shows that they
  // are there. The next 40 steps are two seconds for the clip to end in, and clearing the list
  // leaves a test with its own starts only.
  void LoadSounds() {
    Sounds.PlayAudioClip("Drop", {}, {});
    Game.RunUntil([this] { return !Starts.empty(); });
    Game.Run(40);
    Starts.clear();
  }
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const Start& start : Starts) names.push_back(start.Clip);
    return names;
  }

  TestGame Game;
  SoundManager& Sounds = dynamic_cast<SoundManager&>(*Game.Locator().SoundsManager());
  std::vector<Start> Starts;

 private:
  Engine::Subscription _starts;
};

TEST_F(SoundManagerTest, WhatIsAskedForBeforeTheSoundsAreThereComesWhenTheyAre) {
  Sounds.PlayJump({});  // dropped, since this sound has variants
  int started = 0;
  Sounds.PlayAudioClip("Drop", {1, 2, 3}, {})->Execute([&](IAudioSourceData& source) {
    ++started;
    EXPECT_EQ(source.Id(), "Drop");
  });
  // The thread is joined before the game runs on, so the click is asked for after Drop and the
  // order of the names is fixed.
  std::thread([this] { Sounds.PlayButtonClick(); }).join();
  Sounds.PlayAudioClip("Nobody has heard of it", {}, {});
  Game.Run(60);
  EXPECT_THAT(Names(), ElementsAre("Drop", "ButtonClick"));
  EXPECT_EQ(started, 1);
}

// 5 and 5.3 lie in the same cell, so the second request is refused, while 6 is another cell: three
// requests give two starts. Two seconds later the first cell takes the clip again. The list is not
// cleared in between, so 3 is the total.
TEST_F(SoundManagerTest, AClipPlaysOnceAtATimeInACell) {
  LoadSounds();
  Sounds.PlayDrop({5, 5, 5});
  Sounds.PlayDrop({5.3f, 5, 5});
  Sounds.PlayDrop({6, 5, 5});
  Game.Run();
  EXPECT_THAT(Starts, SizeIs(2));
  Game.Run(40);
  Sounds.PlayDrop({5, 5, 5});
  Game.Run();
  EXPECT_THAT(Starts, SizeIs(3));
}

TEST_F(SoundManagerTest, AMealGoesOnWithPausesUntilItIsOver) {
  LoadSounds();
  KitloCore::Guid id;
  // The id reaches the test only through this callback, which has to run before the meal can be
  // stopped by it below.
  Sounds.PlayEat({}, FoodType::Eatable)->Execute([&id](IAudioSourceData& source) { id = source.Guid(); });
  Game.Run(40);  // two seconds
  const size_t bites = Starts.size();
  EXPECT_THAT(bites, testing::AllOf(testing::Ge(3u), testing::Le(5u)));
  Sounds.StopPlayingAudioClip(id, true);
  Game.Run(40);
  EXPECT_THAT(Starts, SizeIs(bites));
  EXPECT_FALSE(Sounds.TryGetAudioSourceData(id));
}

TEST_F(SoundManagerTest, AMealIsHeardAlsoWhenItFollowsAnother) {
  LoadSounds();
  const auto eat = [this] {
    KitloCore::Guid id;
    Sounds.PlayEat({}, FoodType::Eatable)->Execute([&id](IAudioSourceData& source) { id = source.Guid(); });
    // Whatever the previous meal started is dropped here, so the returned size counts this meal's
    // bites alone. The second call follows the first with no step between them, right after a bite
    // was cut short.
    Starts.clear();
    Game.Run(40);  // two seconds, which end in the middle of a bite
    Sounds.StopPlayingAudioClip(id, true);
    return Starts.size();
  };
  const size_t bites = eat();
  EXPECT_EQ(eat(), bites);
}

TEST_F(SoundManagerTest, BlocksSoundLikeWhatTheyAreMadeOf) {
  LoadSounds();
  const auto hear = [this](const std::function<void()>& play) {
    Starts.clear();
    play();
    Game.Run(30);
    // Only the first start counts, and the variant number is cut from its end: in StoneStep2 the
    // last character that is not 1, 2 or 3 is the p at index 8, so the first 9 characters stay.
    // Silence gives an empty string.
    return Starts.empty() ? "" : Starts[0].Clip.substr(0, Starts[0].Clip.find_last_not_of("123") + 1);
  };
  const auto block = [](ItemId id) { return BlockData(id, 0); };
  EXPECT_EQ(hear([&] { Sounds.PlayStep(block(ItemId::Stone), {}, nullptr, false); }), "StoneStep");
  EXPECT_EQ(hear([&] { Sounds.PlayStep(block(ItemId::Glass), {}, nullptr, false); }), "");
  EXPECT_EQ(hear([&] { Sounds.PlaySingleDig(block(ItemId::Sand).Block(), {}); }), "SandDig");
  EXPECT_EQ(hear([&] { Sounds.PlayBlockBuilt({}, ItemId::Anvil, 0); }), "AnvilBuilt");
  EXPECT_EQ(hear([&] { Sounds.PlayBlockDestroyed(block(ItemId::Glass).Block(), {}); }), "GlassDestroyed");
  EXPECT_EQ(hear([&] { Sounds.PlayRedstoneMechanismSound(ItemId::Lever, {}, true); }), "LeverClip");
  EXPECT_EQ(hear([&] { Sounds.PlayPoorWater({}, ItemId::Lava_Bucket); }), "PoorLava");
  EXPECT_EQ(hear([&] { Sounds.PlayProjectileHit({}, ItemId::Snowball); }), "");
}

TEST_F(SoundManagerTest, StepsWalkThroughTheirVariants) {
  LoadSounds();
  for (int i = 0; i < 4; ++i) {
    // Each step lies 3 further along x, so the rule of one clip per cell refuses none of them.
    Sounds.PlayStep(BlockData(ItemId::Stone, 0), {float(i) * 3, 0, 0}, nullptr, false);
    Game.Run(8);
  }
  // The first step takes variant 2, and after 3 the row begins again at 1.
  EXPECT_THAT(Names(), ElementsAre("StoneStep2", "StoneStep3", "StoneStep1", "StoneStep2"));
  EXPECT_FLOAT_EQ(Starts[0].Volume, 0.2f);
}

TEST_F(SoundManagerTest, DiggingIsHeardUntilItStops) {
  LoadSounds();
  Sounds.PlayDig(BlockData(ItemId::Stone, 0).Block(), {});
  Game.Run(40);
  EXPECT_THAT(Starts.size(), testing::AllOf(testing::Ge(5u), testing::Le(7u)));
  Sounds.StopPlayingDig();
  // A start that falls into these two steps is cleared away, so the check below covers only the
  // second after them.
  Game.Run(2);
  Starts.clear();
  Game.Run(20);
  EXPECT_THAT(Starts, IsEmpty());
}

// Starts is never cleared here, so each list of names holds the whole test so far. A request
// changes the music only if the volume is above zero, the track is a different one and the present
// track is no longer fading in.
TEST_F(SoundManagerTest, MusicFadesOverFromBiomeToBiome) {
  Sounds.LoadBiomeMusic([] {});
  Game.RunUntil([this] { return Sounds.BiomeMusicIsLoaded(); });
  Game.Locator().GameSettings()->SetMusicVolume(0);
  Sounds.PlayBiomeMusic(uint8_t(BiomeId::plains));
  Game.Run(10);
  EXPECT_THAT(Names(), IsEmpty());
  Game.Locator().GameSettings()->SetMusicVolume(0.5f);
  Sounds.PlayBiomeMusic(uint8_t(BiomeId::plains));  // a refused track blocks no later one
  Game.Run(10);
  Sounds.PlayBiomeMusic(uint8_t(BiomeId::Desert));  // while the meadow's track still fades in
  Game.Run(80);
  EXPECT_THAT(Names(), ElementsAre("Meadow"));
  Sounds.PlayBiomeMusic(uint8_t(BiomeId::Flat));  // has the same track as the plains
  Game.Run(10);
  Sounds.PlayBiomeMusic(uint8_t(BiomeId::Desert));
  Game.Run(80);
  EXPECT_THAT(Names(), ElementsAre("Meadow", "Dunes"));
}

TEST_F(SoundManagerTest, BackgroundTracksAreDrawnFromThoseThatAreNotRejected) {
  Sounds.LoadBackgroundMusic([] {});
  Game.RunUntil([this] { return Sounds.BackgroundMusicIsLoaded(); });
  // The predicate says which tracks to reject. With all of them rejected nothing starts, and with
  // all but Barn rejected the random draw has one possible result.
  Sounds.PlayRandomBackgroundMusic([](std::string_view) { return true; });
  Game.Run(2);
  EXPECT_THAT(Names(), IsEmpty());
  Sounds.PlayRandomBackgroundMusic([](std::string_view name) { return name != "Barn"; });
  Game.Run(2);
  EXPECT_THAT(Names(), ElementsAre("Barn"));
  Sounds.CleareBackgroundMusic();
  EXPECT_FALSE(Sounds.BackgroundMusicIsLoaded());
}

}  // namespace
}  // namespace Qel::Quarvo
