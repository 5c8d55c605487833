// Plays all sounds of the game, from three bundles: sounds, music of biomes, background music. All of them pass
// PlayAudioClipInternal, which refuses sounds that are too far away and those that already play in the same cell.
//
// Sounds have a clock of their own, which runs in the menu and in a world, and stands still between them.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "audio/sounds/AudioSourceData.h"
#include "audio/sounds/MusicManager.h"
#include "audio/sounds/SoundBundle.h"
#include "audio/sounds/SoundMapValue.h"
#include "core/signals/Subscriptions.h"
#include "core/tasks/TaskContainer.h"
#include "engine/frame/FrameLoop.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

class SoundManager final : public ISoundManager {
 public:
  explicit SoundManager(IServiceLocator& container);
  ~SoundManager() override;

  AudioSourceDataHandler PlayAudioClip(std::string_view type, Engine::Vec3 worldPos,
                                       const SoundOptions& options) override;
  AudioSourceDataHandler PlayAudioClip(const Engine::AudioClipPtr& clip, Engine::Vec3 worldPos,
                                       const SoundOptions& options) override;
  void StopPlayingAudioClip(const KitloCore::Guid& sound, bool waitForEnd) override;
  std::shared_ptr<AudioSourceData> TryGetAudioSourceData(const KitloCore::Guid& sound) const;  // null: it has ended
  Engine::AudioClipPtr GetClip(SoundEntityType type) override;
  float GetRndPitch(float deviation, float baseMultiplier) override;

  void PlayJump(Engine::Vec3 p) override;
  void PlayPain(Engine::Vec3 p) override;
  AudioSourceDataHandler PlayEat(Engine::Vec3 p, FoodType foodType) override;
  void PlayStep(BlockData ground, Engine::Vec3 p, Entity* vehicle, bool fast) override;
  float GetStepCycleLength(BlockData ground, Entity* vehicle, bool fast) override;
  void PlaySwimming(Engine::Vec3 p) override;
  void PlaySingleDig(const Block& block, Engine::Vec3 p) override;
  void PlayDig(const Block& block, Engine::Vec3 p) override;
  void StopPlayingDig() override { _digTask.Stop(); }
  void PlayBlockBuilt(const Block& block, Engine::Vec3 p) override;
  void PlayBlockBuilt(Engine::Vec3 p, ItemId itemId, uint8_t decorId) override;
  void PlayBlockDestroyed(const Block& block, Engine::Vec3 p) override;
  void PlayRedstoneMechanismSound(ItemId itemId, Engine::Vec3 p, bool state) override;
  void PlayPoorWater(Engine::Vec3 p, ItemId itemId) override;
  void PlayScoopWater(Engine::Vec3 p, ItemId itemId) override;
  void PlayRaining() override;
  void StopRaining() override;
  void PlayProjectileShoot(Engine::Vec3 p, ItemId projectile) override;
  void PlayProjectileHit(Engine::Vec3 p, ItemId projectile) override;

  bool BiomeMusicIsLoaded() const override { return _music.BiomeMusicIsLoaded(); }
  bool BackgroundMusicIsLoaded() const override { return _music.BackgroundMusicIsLoaded(); }
  void LoadBiomeMusic(std::function<void()> onLoaded) override { _music.LoadBiomeMusic(std::move(onLoaded)); }
  void LoadBackgroundMusic(std::function<void()> onLoaded) override { _music.LoadBackgroundMusic(std::move(onLoaded)); }
  void PlayBiomeMusic(uint8_t biomeId) override { _music.PlayBiomeMusic(biomeId); }
  AudioSourceDataHandler PlayRandomBackgroundMusic(const std::function<bool(std::string_view)>& reject) override {
    return _music.PlayRandomBackgroundMusic(reject);
  }
  void CleareBackgroundMusic() override { _music.CleareBackgroundMusic(); }
  void MuteBackgroundMusic(bool mute) override { _music.MuteBackgroundMusic(mute); }

 private:
  struct Place {  // a cell, where a clip plays only once at a time
    const Engine::AudioClip* Clip;
    Vector3i Cell;
    bool operator==(const Place&) const = default;
  };
  struct PlaceHash {
    size_t operator()(const Place& place) const;
  };
  struct Variant {
    int Index = -1;    // -1: a random one
    float Volume = 1;  // share of the usual volume
    float Pitch = -1;  // -1: a random one
  };

  template <class F>
  void OnMainThread(F run);
  void PlayType(const std::string& type, Engine::Vec3 p, const SoundOptions& options,
                const AudioSourceDataHandler& handler);
  void PlayRandomSound(const char* type, Engine::Vec3 p, Variant variant);  // `type` null: no sound
  std::shared_ptr<AudioSourceData> PlayAudioClipInternal(const Engine::AudioClipPtr& clip, Engine::Vec3 p,
                                                         const SoundOptions& options,
                                                         const AudioSourceDataHandler& handler);
  SoundMapValue* Find(const std::string& type);  // null: no such sound, or the bundle is not loaded yet
  void InitSounds();
  Engine::Routine Dig(const Block* block, Engine::Vec3 p);

  void OnFrame();  // runs the sounds' clock in the menu
  void OnInjectedMenu() { _useSelfUpdate = true; }
  void OnInjectedGame();
  void OnEjectedGame();
  void OnUpdate();
  void UpdateSources();
  void OnVolumeChanged(float old, float current);

  IServiceLocator& _container;
  SoundBundle _bundle;
  std::map<std::string, SoundMapValue, std::less<>> _repository;
  std::unordered_map<Place, std::shared_ptr<AudioSourceData>, PlaceHash> _sources;
  std::vector<std::shared_ptr<AudioSourceData>> _updated;  // a copy of `_sources` during UpdateSources
  MusicManager _music;

  IPlayerController* _player = nullptr;  // while a world is open
  bool _useSelfUpdate = false;
  int _stepIndex = 0;
  float _lastSwimSoundTime = -1;
  Core::TaskContainer<const Block*, Engine::Vec3> _digTask;
  std::shared_ptr<const bool> _life = std::make_shared<const bool>(true);
  Core::Subscriptions _world, _subscriptions;
};

}  // namespace Qel::Quarvo
