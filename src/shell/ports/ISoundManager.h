// Everything that the game makes heard. Sounds are named by their type; whoever wants one calls the operation that says
// what has happened. A sound that cannot be played is left out. Any thread, but music and what hands out or takes a
// sound: main thread.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/enums/ItemId.h"
#include "native/BlockData.h"

namespace Qel::Engine {
class AudioClip;
}
namespace Qel::Core {
template <class T>
class DataHandler;
}

namespace Qel::Quarvo {

class Block;
class Entity;
enum class SoundEntityType : int32_t;

QEL_ENUM(AudioSourceStateType, int32_t, None = 0, Stopping = 1, Stopped = 2, Playing = 3, Waiting = 4)

// One sound that plays. It is good until its state is None: then it serves another one. Main thread.
class IAudioSourceData {
 public:
  virtual ~IAudioSourceData() = default;

  virtual const std::string& Id() const = 0;  // the name of its clip
  const KitloCore::Guid& Guid() const { return _guid; }
  AudioSourceStateType State() const { return _state; }
  Engine::Event<IAudioSourceData&, AudioSourceStateType> StateChanged;  // the state that it had before

 protected:
  KitloCore::Guid _guid;
  AudioSourceStateType _state = AudioSourceStateType::None;
};

// What the caller gets of a sound that he has asked for; never null. What is queued on it (core/tasks/DataHandler.h)
// runs when the sound starts: at once, after the sounds have been loaded, or never, if it was refused.
using AudioSourceDataHandler = std::shared_ptr<Core::DataHandler<IAudioSourceData>>;

enum class FoodType : int32_t { Eatable = 0, Drinkable = 1 };

struct SoundOptions {
  float Volume = 1;  // times the player's settings
  float Pitch = 1;
  float PitchSpread = 0;   // the width of the range around it from which the pitch is drawn
  float MaxDistance = 30;  // blocks; farther away it is not heard
  float SpatialBlend = 1;  // 0: heard the same everywhere
  bool IsLoop = false;
  std::optional<float> LoopDelay;  // seconds between two repetitions
  bool IsMusic = false;
  bool IgnoreLoadingScreen = false;  // heard while that is open, too
};
inline constexpr SoundOptions SOUND_EVERYWHERE{.SpatialBlend = 0};

class ISoundManager {
 public:
  virtual ~ISoundManager() = default;

  // --- Any sound, by its type
  virtual AudioSourceDataHandler PlayAudioClip(std::string_view type, Engine::Vec3 worldPos,
                                               const SoundOptions& options = {}) = 0;
  virtual AudioSourceDataHandler PlayAudioClip(const std::shared_ptr<Engine::AudioClip>& clip, Engine::Vec3 worldPos,
                                               const SoundOptions& options = {}) = 0;
  virtual void StopPlayingAudioClip(const KitloCore::Guid& sound, bool waitForEnd) = 0;
  virtual std::shared_ptr<Engine::AudioClip> GetClip(SoundEntityType type) = 0;  // null: there is none
  virtual float GetRndPitch(float deviation, float baseMultiplier = 1) = 0;

  // --- The player and his things
  void PlayButtonClick() { PlayAudioClip("ButtonClick", {}, SOUND_EVERYWHERE); }
  virtual void PlayJump(Engine::Vec3 p) = 0;  // one of its variants
  void PlayGrounded(Engine::Vec3 p) { PlayAudioClip("JumpEnd", p, {.PitchSpread = 0.3f}); }
  void PlayPickUp(Engine::Vec3 p) { PlayAudioClip("Pickup", p, {.Pitch = 2, .PitchSpread = 0.5f}); }
  void PlayDrop(Engine::Vec3 p) { PlayAudioClip("Drop", p); }
  virtual void PlayPain(Engine::Vec3 p) = 0;  // in the player's voice
  void PlayLvlUp() { PlayAudioClip("LvlUped", {}, SOUND_EVERYWHERE); }
  void PlayExperienceOrb(Engine::Vec3 p) { PlayAudioClip("ExpGoten", p, {.PitchSpread = 0.3f, .MaxDistance = 5}); }
  virtual AudioSourceDataHandler PlayEat(Engine::Vec3 p, FoodType foodType) = 0;  // until it is stopped
  void PlayItemBroken(Engine::Vec3 p) { PlayAudioClip("ItemBroken", p); }
  void PlayPortalSound() { PlayAudioClip("Portal", {}, SOUND_EVERYWHERE); }
  void PlayRewardOpenWindows() { PlayAudioClip("OpenRewardWindow", {}, SOUND_EVERYWHERE); }
  void PlayClaimReward() { PlayAudioClip("ClaimReward", {}, SOUND_EVERYWHERE); }
  void PlayItemPurchased() { PlayAudioClip("ItemPurchased", {}, SOUND_EVERYWHERE); }
  void PlayQuestCompleted() { PlayAudioClip("QuestCompleted", {}, SOUND_EVERYWHERE); }

  // --- Steps. `vehicle`: what he rides, or null.
  virtual void PlayStep(BlockData ground, Engine::Vec3 p, Entity* vehicle, bool fast) = 0;
  virtual float GetStepCycleLength(BlockData ground, Entity* vehicle, bool fast) = 0;  // seconds between two
  virtual void PlaySwimming(Engine::Vec3 p) = 0;                                       // at most one a second

  // --- Blocks
  virtual void PlaySingleDig(const Block& block, Engine::Vec3 p) = 0;
  virtual void PlayDig(const Block& block, Engine::Vec3 p) = 0;  // again and again, until it is stopped
  virtual void StopPlayingDig() = 0;
  virtual void PlayBlockBuilt(const Block& block, Engine::Vec3 p) = 0;
  virtual void PlayBlockBuilt(Engine::Vec3 p, ItemId itemId, uint8_t decorId) = 0;
  virtual void PlayBlockDestroyed(const Block& block, Engine::Vec3 p) = 0;
  virtual void PlayRedstoneMechanismSound(ItemId itemId, Engine::Vec3 p, bool state) = 0;
  void PlayPistonSound(Engine::Vec3 p, bool state) {
    PlayAudioClip(state ? "PistonActivated" : "PistonDeactivated", p, {.Pitch = state ? 1 : 0.7f, .PitchSpread = 0.2f});
  }
  void PlayChestOpen(Engine::Vec3 p) { PlayAudioClip("ChestOpen", p); }
  void PlayChestClose(Engine::Vec3 p) { PlayAudioClip("ChestClose", p); }
  void PlayDoorOpen(Engine::Vec3 p) { PlayAudioClip("DoorOpen", p); }
  void PlayDoorClose(Engine::Vec3 p) { PlayAudioClip("DoorClose", p); }
  void PlayFarmSound(Engine::Vec3 p) { PlayAudioClip("FarmSound", p); }
  void PlayFlintAndSteel(Engine::Vec3 p) { PlayAudioClip("FlintAndSteel", p); }
  void PlayTrowelUse(Engine::Vec3 p) { PlayAudioClip("TrowelUse", p); }

  // --- Liquids and weather
  virtual void PlayPoorWater(Engine::Vec3 p, ItemId itemId) = 0;  // water or lava, by what is poured
  virtual void PlayScoopWater(Engine::Vec3 p, ItemId itemId) = 0;
  void PlayExtinguish(Engine::Vec3 p) { PlayAudioClip("Extinguish", p); }
  void PlayItemSplash(Engine::Vec3 p) { PlayAudioClip("ItemSplash", p); }
  void PlayLightning(Engine::Vec3 p) { PlayAudioClip("Lightning", p, SOUND_EVERYWHERE); }
  virtual void PlayRaining() = 0;  // until it is stopped
  virtual void StopRaining() = 0;

  // --- What flies and bursts
  virtual void PlayProjectileShoot(Engine::Vec3 p, ItemId projectile) = 0;
  virtual void PlayProjectileHit(Engine::Vec3 p, ItemId projectile) = 0;
  void PlaySplashPotion(Engine::Vec3 p) { PlayAudioClip("SplashPotion", p, {.PitchSpread = 0.2f}); }
  void PlayPullTheBaitSound(Engine::Vec3 p) { PlayAudioClip("PullTheBait", p, {.PitchSpread = 0.2f}); }
  void PlayBaitLandedSound(Engine::Vec3 p) { PlayAudioClip("BaitLanded", p, {.PitchSpread = 0.2f}); }
  void PlayExplosionSound(Engine::Vec3 p) { PlayAudioClip("Explode", p, {.MaxDistance = 50}); }
  void PlayRocketTakeoff(Engine::Vec3 p) { PlayAudioClip("RocketTakeoff", p); }
  void PlayRocketExplosion(Engine::Vec3 p) { PlayAudioClip("RocketExplosion", p); }

  // --- Creatures
  void PlayPigBoost(Engine::Vec3 p) { PlayAudioClip("PigBoost", p, {.PitchSpread = 0.2f}); }
  void PlayHorseTameAttempt(Engine::Vec3 p) { PlayAudioClip("HorseTame", p, {.PitchSpread = 0.2f}); }
  void PlayOcelotSit(Engine::Vec3 p) { PlayAudioClip("OcelotSit", p, {.PitchSpread = 0.2f}); }
  void PlayEndermanTp(Engine::Vec3 p) { PlayAudioClip("EndermanTp", p, {.PitchSpread = 0.2f}); }
  void PlayLeash(Engine::Vec3 p) { PlayAudioClip("Leash", p, {.PitchSpread = 0.2f}); }
  void PlayUnleash(Engine::Vec3 p) { PlayAudioClip("Unleash", p, {.PitchSpread = 0.2f}); }
  void PlaySheersSound(Engine::Vec3 p) { PlayAudioClip("Scissors", p); }

  // --- Music
  virtual bool BiomeMusicIsLoaded() const = 0;
  virtual bool BackgroundMusicIsLoaded() const = 0;
  virtual void LoadBiomeMusic(std::function<void()> onLoaded) = 0;
  virtual void LoadBackgroundMusic(std::function<void()> onLoaded) = 0;
  virtual void PlayBiomeMusic(uint8_t biomeId) = 0;  // fades over from that of another one
  virtual AudioSourceDataHandler PlayRandomBackgroundMusic(const std::function<bool(std::string_view)>& reject) = 0;
  virtual void CleareBackgroundMusic() = 0;
  virtual void MuteBackgroundMusic(bool mute) = 0;

  float Time = 0;               // seconds; the clock that sounds go by, of this frame
  Engine::Event<> TimeUpdater;  // every frame
};

}  // namespace Qel::Quarvo
