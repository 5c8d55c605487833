/*
 * Plays a fixed programme of sounds at and around the player. RunSounds starts a flat world
 * through PlayWorld and gives it Listen, a routine that starts a sound and then sleeps to leave it
 * time before the next. Listen takes the player's position once, at its start, so the places of
 * the sounds do not follow a player who moves.
 */
#include "benchmarks/SoundsScene.h"

#include <cmath>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "blocks/Block.h"
#include "engine/assets/Resources.h"
#include "engine/audio/AudioClip.h"
#include "native/BiomeId.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

namespace {

using Engine::Seconds;
using Engine::Vec3;

Engine::Routine Listen(ClientPlayerController& player) {
  ISoundManager& sounds = *IServiceLocator::Instance->SoundsManager();
  const Vec3 here = player.TrPosition();
  sounds.PlayButtonClick();  // the sounds are read at the first one
  sounds.LoadBiomeMusic([] {});
  co_await Seconds(1);
  sounds.PlayBiomeMusic(uint8_t(BiomeId::plains));
  co_await Seconds(4);

  using enum KitloCore::ItemId;
  // Each material takes 4 x 0.4 + 1 + 0.6 + 0.6 = 3.8 s.
  for (ItemId id : {Grass_Block, Gravel, Sand, Snow_Block, Stone, Wooden_Planks, Leaves, Wool, Slime}) {
    const BlockData block(id, 0);
    for (int i = 0; i < 4; ++i) {
      sounds.PlayStep(block, here, nullptr, false);
      co_await Seconds(0.4f);
    }
    sounds.PlayDig(block.Block(), here + Vec3(0, 1, 2));
    co_await Seconds(1);
    sounds.StopPlayingDig();
    sounds.PlayBlockDestroyed(block.Block(), here + Vec3(0, 1, 2));
    co_await Seconds(0.6f);
    sounds.PlayBlockBuilt(block.Block(), here + Vec3(0, 1, 2));
    co_await Seconds(0.6f);
  }

  const auto pig = Engine::Resources::Load<Engine::AudioClip>("Cries/PigHurt");
  // Nine cries, 3 blocks apart, from x - 12 to x + 12.
  for (int x = -12; x <= 12; x += 3) {
    sounds.PlayAudioClip(pig, here + Vec3(x, 0, 3), {});
    co_await Seconds(0.7f);
  }
  sounds.PlayRaining();
  co_await Seconds(10);
  sounds.StopRaining();
  sounds.PlayBiomeMusic(uint8_t(BiomeId::Desert));
  co_await Seconds(8);
  // The explosions spiral outwards: each is 0.9 radians further round and 2 blocks farther off,
  // from 3 to 41 blocks, only 0.1 s after the one before.
  for (int i = 0; i < 20; ++i) {
    const float angle = float(i) * 0.9f;
    sounds.PlayExplosionSound(here + Vec3(std::sin(angle), 0, std::cos(angle)) * float(3 + i * 2));
    co_await Seconds(0.1f);
  }
  co_await Seconds(3);
}

}  // namespace

int RunSounds(const CommandLine& line) {
  // The caller's options are const, so the forced ones go into a copy.
  CommandLine flat = line;
  flat.World.IsFlat = true;
  flat.UntilBuilt = true;
  return PlayWorld(flat, [](ClientPlayerController& player, FrameTimes&) { return Listen(player); });
}

}  // namespace Qel::Quarvo
