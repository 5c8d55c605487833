// Sounds and particles that only take down what was asked for.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/tasks/DataHandler.h"
#include "engine/audio/AudioClip.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

// Each sound ends up in the PlayAudioClip that takes a type, directly or through Note, so IsOff
// silences them all in one place. Played only grows: stopping a sound changes the state of its
// source and leaves the entry.
struct RecordingSounds final : ISoundManager {
  struct Source final : IAudioSourceData {
    // Sources of the same type share their Id, so the new Guid is what tells them apart when one
    // is to be stopped.
    explicit Source(std::string_view type) : Type(type) { _guid = KitloCore::Guid::NewGuid(); }
    const std::string& Id() const override { return Type; }
    // The exchange stores the new state before the event is raised: a handler gets the old state
    // as argument and reads the new one from the source. Setting the same state again raises the
    // event too.
    void SetState(AudioSourceStateType state) { StateChanged.Raise(*this, std::exchange(_state, state)); }
    std::string Type;
  };
  struct Sound {
    std::string Type;  // type of the clip, or the name of the operation that chooses one
    Engine::Vec3 Position{0};
    SoundOptions Options;
    // The same object that the caller's handler holds, so a state set through this entry is seen
    // there as well.
    std::shared_ptr<Source> Playing;
  };
  std::vector<Sound> Played;
  bool IsOff = false;  // refuses everything, as without any volume

  // True for a sound that has been stopped, too, since its entry stays.
  bool Has(std::string_view type) const {
    return std::ranges::any_of(Played, [&](const Sound& sound) { return sound.Type == type; });
  }

  AudioSourceDataHandler PlayAudioClip(std::string_view type, Engine::Vec3 p, const SoundOptions& options) override {
    // The handler is empty then and nothing is added to Played.
    if (IsOff) return std::make_shared<Core::DataHandler<IAudioSourceData>>();
    auto source = std::make_shared<Source>(type);
    // Set before the source is handed out, so the caller gets one that is already playing.
    source->SetState(AudioSourceStateType::Playing);
    Played.push_back({std::string(type), p, options, source});
    return std::make_shared<Core::DataHandler<IAudioSourceData>>(source);
  }
  AudioSourceDataHandler PlayAudioClip(const std::shared_ptr<Engine::AudioClip>& clip, Engine::Vec3 p,
                                       const SoundOptions& options) override {
    // The clip must not be null. Its name serves as the type, so Has finds it by that name.
    return PlayAudioClip(clip->Name, p, options);
  }
  void StopPlayingAudioClip(const KitloCore::Guid& id, bool) override {
    for (const Sound& sound : Played)
      if (sound.Playing->Guid() == id) sound.Playing->SetState(AudioSourceStateType::Stopped);
  }
  std::shared_ptr<Engine::AudioClip> GetClip(SoundEntityType) override { return nullptr; }
  // No chance is involved: a base of 1.2 gives 1.2 each time, so tests can compare pitches.
  float GetRndPitch(float, float baseMultiplier) override { return baseMultiplier; }
  void PlayJump(Engine::Vec3 p) override { Note("Jump", p); }
  void PlayPain(Engine::Vec3 p) override { Note("Pain", p); }
  AudioSourceDataHandler PlayEat(Engine::Vec3 p, FoodType) override { return Note("Eat", p); }
  void PlayStep(BlockData, Engine::Vec3 p, Entity*, bool) override { Note("Step", p); }
  // The same length for every block and entity, so the rhythm of steps doesn't depend on the
  // ground.
  float GetStepCycleLength(BlockData, Entity*, bool) override { return 0.45f; }
  void PlaySwimming(Engine::Vec3 p) override { Note("Swimming", p); }
  void PlaySingleDig(const Block&, Engine::Vec3 p) override { Note("SingleDig", p); }
  void PlayDig(const Block&, Engine::Vec3 p) override { Note("Dig", p); }
  void StopPlayingDig() override {}
  void PlayBlockBuilt(const Block&, Engine::Vec3 p) override { Note("BlockBuilt", p); }
  // Noted under the same name as the overload above; Has can't tell the two apart.
  void PlayBlockBuilt(Engine::Vec3 p, ItemId, uint8_t) override { Note("BlockBuilt", p); }
  void PlayBlockDestroyed(const Block&, Engine::Vec3 p) override { Note("BlockDestroyed", p); }
  void PlayRedstoneMechanismSound(ItemId, Engine::Vec3 p, bool) override { Note("RedstoneMechanism", p); }
  void PlayPoorWater(Engine::Vec3 p, ItemId) override { Note("PoorWater", p); }
  void PlayScoopWater(Engine::Vec3 p, ItemId) override { Note("ScoopWater", p); }
  void PlayRaining() override { Note("Raining", {}); }
  void StopRaining() override {}
  void PlayProjectileShoot(Engine::Vec3 p, ItemId) override { Note("ProjectileShoot", p); }
  void PlayProjectileHit(Engine::Vec3 p, ItemId) override { Note("ProjectileHit", p); }
  bool BiomeMusicIsLoaded() const override { return true; }
  bool BackgroundMusicIsLoaded() const override { return true; }
  // Calls back before it returns, so the caller must be ready for that and must not pass an empty
  // function, which would throw.
  void LoadBiomeMusic(std::function<void()> onLoaded) override { onLoaded(); }
  void LoadBackgroundMusic(std::function<void()> onLoaded) override { onLoaded(); }
  void PlayBiomeMusic(uint8_t) override { Note("BiomeMusic", {}); }
  // The filter is not asked; what is noted is the operation, not a track.
  AudioSourceDataHandler PlayRandomBackgroundMusic(const std::function<bool(std::string_view)>&) override {
    return Note("BackgroundMusic", {});
  }
  void CleareBackgroundMusic() override {}
  void MuteBackgroundMusic(bool) override {}

 private:
  // Uses default options. The handler it returns is empty while IsOff is set.
  AudioSourceDataHandler Note(std::string_view what, Engine::Vec3 p) { return PlayAudioClip(what, p, {}); }
};

// Shown is a list of what is visible by cell: the Show methods add to it and those that name a
// cell and a type take away. Methods that get only a handle change nothing here.
struct RecordingParticles final : IParticleManager {
  struct Effect {
    std::string Type;
    Vector3i Cell;
    bool operator==(const Effect&) const = default;
  };
  std::vector<Effect> Shown;  // without those that have been hidden

  // Both must match exactly; an effect in the next cell doesn't count.
  bool Has(std::string_view type, Vector3i cell) const {
    return std::ranges::find(Shown, Effect{std::string(type), cell}) != Shown.end();
  }

  ParticleHandle ShowParticles(Engine::Vec3 p, ParticleType type, const Options&) override {
    return Note(type, Cell(p));
  }
  // An effect on an entity is noted with a default cell, not with the place of the entity.
  ParticleHandle ShowParticles(Entity&, ParticleType type, std::string_view, float) override { return Note(type, {}); }
  void HideParticle(Vector3i cell, ParticleType type) override { Drop(ToString(type), cell); }
  void RemoveParticleFromActive(Vector3i cell, ParticleType type) override { Drop(ToString(type), cell); }
  bool IsActive(ParticleHandle) const override { return false; }
  void Hide(ParticleHandle) override {}
  // Noted already here, which is why Show with the handle adds nothing.
  ParticleHandle Init(ParticleType type, int) override { return Note(type, {}); }
  void SetParent(ParticleHandle, Engine::ObjectRef, Engine::Vec3) override {}
  void Show(ParticleHandle) override {}
  void PutToParticlesPool(ParticleHandle) override {}
  void ShowFireworks(Engine::Vec3 p, Engine::Color) override { Note(ParticleType::Fireworks, Cell(p)); }
  void ShowSnowballHit(Engine::Vec3 p) override { Note(ParticleType::SnowballHit, Cell(p)); }
  void ShowEggHit(Engine::Vec3 p) override { Note(ParticleType::EggHit, Cell(p)); }
  void ShowPlayerDeath(Engine::Vec3 p, const PlayerDeathParams&) override { Note(ParticleType::PlayerDeath, Cell(p)); }
  void ShowBurningFurnace(Vector3i cell, Direction) override { Note(ParticleType::BurningFurnace, cell); }
  void ShowEnchantmentTableEffect(Vector3i cell) override { Note(ParticleType::EnchantmentTable, cell); }
  // The former effect of the cell is removed first, also when the new torch is inactive and
  // nothing is noted in its place. ItemId::Torch becomes Torch, and whatever else is lit becomes
  // TorchElectrium.
  void ShowTorchEffect(Vector3i cell, ItemId torch, Engine::Vec3) override {
    RemoveTorchEffect(cell);
    if (torch != ItemId::Redstone_Torch_inactive)
      Note(torch == ItemId::Torch ? ParticleType::Torch : ParticleType::TorchElectrium, cell);
  }
  ParticleHandle ShowSignalSmoke(Engine::Vec3 p, float) override { return Note(ParticleType::SignalSmoke, Cell(p)); }
  void SetSmokeHeight(ParticleHandle, float) override {}
  void ShowBeaconBeam(Vector3i cell, const BeaconExtraParams&) override { Note(ParticleType::BeaconBeam, cell); }
  void ShowBlockDigParticles(Vector3i cell, BlockData, bool) override { Shown.push_back({"Dig", cell}); }
  // Unlike "Dig" and "Put", which stay in the list, "Hit" has a method that takes it out again.
  void ShowBlockHitParticles(Vector3i cell, BlockData) override { Shown.push_back({"Hit", cell}); }
  void StopShowingBlockHitParticles(Vector3i cell) override { Drop("Hit", cell); }
  void ShowBlockPutParticles(Vector3i cell, BlockData) override { Shown.push_back({"Put", cell}); }

 private:
  // Rounds each axis, so (1.8, 2.2, 3.0) falls into cell (2, 2, 3). Tests must ask Has for the
  // rounded cell.
  static Vector3i Cell(Engine::Vec3 p) {
    return {Engine::RoundToInt(p.x), Engine::RoundToInt(p.y), Engine::RoundToInt(p.z)};
  }
  ParticleHandle Note(ParticleType type, Vector3i cell) {
    Shown.push_back({ToString(type), cell});
    // The number of entries after adding, so the first handle carries 1. It can come again once
    // something was dropped, so don't use it to identify an effect.
    return {uint32_t(Shown.size()), 1};
  }
  // Takes out every equal entry, so an effect shown twice in a cell is gone after one call.
  // Without a match nothing happens.
  void Drop(std::string type, Vector3i cell) { std::erase(Shown, Effect{std::move(type), cell}); }
};

}  // namespace Qel::Quarvo
