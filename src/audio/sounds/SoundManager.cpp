/*
 * Turns a sound's name or clip into a pooled source that plays, and keeps it in _sources until it
 * has stopped. Requests are moved to the main thread, names are looked up in the table, and both
 * kinds end in PlayAudioClipInternal, which decides whether the sound is heard. A tick sets Time,
 * and then UpdateSources moves the sources on and drops those that have stopped. The tick comes
 * from the game's own events once a game is injected, and from the engine's frames while
 * _useSelfUpdate is set.
 */
#include "audio/sounds/SoundManager.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "core/tasks/DataHandler.h"
#include "engine/base/MainThread.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

SoundManager::SoundManager(IServiceLocator& container)
    : _container(container),
      _bundle(*container.AssetBundleManager(), AssetBundleType::Sounds, [this] { InitSounds(); }),
      _music(*container.AssetBundleManager(), *this),
      _digTask([this](const Block* block, Engine::Vec3 p) { return Dig(block, p); }) {
  RegisterPackMaps();
  container.PoolManager()->Register<AudioSourceData>(PoolPhase::Common);
  IGameSettings& settings = *container.GameSettings();
  _subscriptions.Add<&SoundManager::OnVolumeChanged>(settings.OnSoundVolumeChange, this);
  _subscriptions.Add<&SoundManager::OnVolumeChanged>(settings.OnMusicVolumeChange, this);
  _subscriptions.Add<&SoundManager::OnInjectedMenu>(container.InjectedMenu, this);
  _subscriptions.Add<&SoundManager::OnInjectedGame>(container.InjectedGame, this);
  _subscriptions.Add<&SoundManager::OnEjectedGame>(container.EjectedGame, this);
  _subscriptions.Add(Engine::Application::Current().Frames().AddHook(
      Engine::Step::Update, Engine::Delegate<>::Bind<&SoundManager::OnFrame>(this)));
}

SoundManager::~SoundManager() {
  // Digging calls back into this object, so it ends first. The table and the sources let go of
  // their clips before the bundles are unloaded.
  _digTask.Dispose();
  _repository.clear();
  _sources.clear();
  _bundle.Unload();
  _music.Unload();
}

// --- The clock

void SoundManager::OnFrame() {
  // During a game OnUpdate does this work. Both at once would mix two clocks in Time and spoil the
  // end times that sources have stored.
  if (!_useSelfUpdate) return;
  Time = float(Engine::Time::Now());
  UpdateSources();
}

void SoundManager::OnInjectedGame() {
  _useSelfUpdate = false;
  _world.Add<&SoundManager::OnUpdate>(_container.VantorEvents()->OnUpdate, this);
  _player = _container.Network()->PlayerManager().GetLocalPlayer();
}

void SoundManager::OnEjectedGame() {
  _world.Clear();
  // PlayAudioClipInternal measures distances from this player and takes null as no limit by
  // distance.
  _player = nullptr;
  // Digging and rain go on without end, so they have to be stopped by hand when the game is gone.
  StopPlayingDig();
  StopRaining();
}

void SoundManager::OnUpdate() {
  Time = float(_container.VantorEvents()->VantorTime());
  UpdateSources();
}

void SoundManager::UpdateSources() {
  TimeUpdater.Raise();
  for (const auto& [place, source] : _sources) _updated.push_back(source);  // a copy: listeners may start other sounds
  for (const std::shared_ptr<AudioSourceData>& source : _updated) source->OnTimeUpdated(Time);
  // Done after the whole pass, not within it. A sound that a listener starts during the pass is in
  // _sources but not in the copy, so it has its first update on the next tick.
  std::erase_if(_sources, [](const auto& entry) { return entry.second->State() == AudioSourceStateType::Stopped; });
  _updated.clear();  // lets sounds that have ended go back to the pool
}

void SoundManager::OnVolumeChanged(float, float) {
  // A track in the middle of a fade jumps to its full share here, and MusicManager sets the ratio
  // again on the next frame.
  for (const auto& [place, source] : _sources) source->SetVolume(1);
}

// --- The table

void SoundManager::InitSounds() {
  std::vector<std::vector<SoundPackMapData>> types;  // in order of appearance
  for (SoundPackMapData& record : _bundle.ReadTable<SoundPackMapData>("SoundPackMap")) {
    // Reading records[0] is sound because a new list gets its first record right after it is made.
    // Records of types A, B, A give two lists, and that of A holds two variants.
    auto type = std::ranges::find(types, record.ClipType, [](const auto& records) { return records[0].ClipType; });
    if (type == types.end()) type = types.insert(types.end(), std::vector<SoundPackMapData>());
    type->push_back(std::move(record));
  }
  // Pointers that Find returned earlier end here, so they must not be kept across a reload.
  _repository.clear();
  for (const auto& records : types) _repository.try_emplace(records[0].ClipType, records, _bundle);
}

SoundMapValue* SoundManager::Find(const std::string& type) {
  // Starts loading but does not wait for it: until the bundle is there the result is null, as for
  // an unknown name.
  _bundle.Load();
  const auto found = _repository.find(type);
  return found == _repository.end() ? nullptr : &found->second;
}

Engine::AudioClipPtr SoundManager::GetClip(SoundEntityType type) {
  SoundMapValue* sound = type == SoundEntityType::Fuse       ? Find("Fuse")
                         : type == SoundEntityType::Explode  ? Find("Explode")
                         : type == SoundEntityType::BowShoot ? Find("BowShoot")
                                                             : nullptr;
  return sound ? sound->AudioClip() : nullptr;
}

// --- How every sound is played

template <class F>
void SoundManager::OnMainThread(F run) {
  // On the main thread the work is done before this returns, which MusicManager relies on. From
  // another thread it is posted, and dropped if the manager has been destroyed by then.
  if (Engine::IsMainThread()) return run();
  Core::InvokeInMainThread([run = std::move(run), life = std::weak_ptr(_life)]() mutable {
    if (!life.expired()) run();
  });
}

float SoundManager::GetRndPitch(float deviation, float baseMultiplier) {
  // A deviation of 0.3 with multiplier 1 gives 0.85 for a drawn 0 and 1.15 for a drawn 1.
  return (1 + (Core::RandomManager::NextFloat() - 0.5f) * deviation) * baseMultiplier;
}

AudioSourceDataHandler SoundManager::PlayAudioClip(std::string_view type, Engine::Vec3 worldPos,
                                                   const SoundOptions& options) {
  // Returned at once, though the sound may start later, when the bundle is loaded. If the sound is
  // refused, the handler is not started.
  auto handler = std::make_shared<Core::DataHandler<IAudioSourceData>>();
  // The name is copied into a string, since the caller's text may be gone when the work runs.
  OnMainThread([this, type = std::string(type), worldPos, options, handler] {
    if (!_bundle.IsLoaded())
      _bundle.Load([=, this] { PlayType(type, worldPos, options, handler); });
    else
      PlayType(type, worldPos, options, handler);
  });
  return handler;
}

AudioSourceDataHandler SoundManager::PlayAudioClip(const Engine::AudioClipPtr& clip, Engine::Vec3 worldPos,
                                                   const SoundOptions& options) {
  auto handler = std::make_shared<Core::DataHandler<IAudioSourceData>>();
  OnMainThread([=, this] { PlayAudioClipInternal(clip, worldPos, options, handler); });
  return handler;
}

void SoundManager::PlayType(const std::string& type, Engine::Vec3 p, const SoundOptions& options,
                            const AudioSourceDataHandler& handler) {
  SoundMapValue* sound = Find(type);
  if (!sound) return;
  // A type with several variants is not played at all here; it belongs to PlayRandomSound.
  if (sound->Length() > 1) return Core::DebugQel::LogError(type + " has variants, and is played as if it had none");
  PlayAudioClipInternal(sound->AudioClip(), p, options, handler);
}

void SoundManager::PlayRandomSound(const char* type, Engine::Vec3 p, Variant variant) {
  if (!type) return;
  // Captures the pointer and not the text, so a caller on another thread must pass a string that
  // lives on, such as a literal.
  OnMainThread([=, this]() mutable {
    SoundMapValue* sound = Find(type);
    if (!sound) return;
    // A negative index or pitch means that none was chosen, and one is drawn. Steps pass their own
    // index and so avoid the draw.
    if (variant.Index < 0) variant.Index = Core::RandomManager::Next(sound->Length());
    if (variant.Pitch < 0) variant.Pitch = GetRndPitch(0.3f, 1);
    PlayAudioClipInternal(sound->AudioClips(variant.Index), p, {.Volume = variant.Volume, .Pitch = variant.Pitch}, {});
  });
}

size_t SoundManager::PlaceHash::operator()(const Place& place) const {
  return std::hash<const void*>()(place.Clip) * 31 + std::hash<Vector3i>()(place.Cell);
}

std::shared_ptr<AudioSourceData> SoundManager::PlayAudioClipInternal(const Engine::AudioClipPtr& clip, Engine::Vec3 p,
                                                                     const SoundOptions& options,
                                                                     const AudioSourceDataHandler& handler) {
  if (!clip) {
    Core::DebugQel::Log("clip == null");
    return {};
  }
  const IGameSettings& settings = *_container.GameSettings();
  // Also silences music, whose volume is multiplied by this one. A sound refused here is not made
  // up for when the volume rises later.
  if (settings.SoundVolume() <= 0) return {};
  if (options.IsMusic) {
    if (settings.MusicVolume() <= 0) return {};
  } else {
    const ILoadingScreen* loading = _container.LoadingScreen();
    // While something is pending on the loading screen, sounds are refused unless they ask to be
    // let through, as rain does.
    if (loading && loading->Pending() > 0 && !options.IgnoreLoadingScreen) return {};
    if (options.SpatialBlend > 0 && _player) {
      const Engine::Vec3 way = p - _player->TrPosition();
      // Compares squares and so needs no root: with a MaxDistance of 16, a sound 12 away on two
      // axes gives 288 against 256 and is refused.
      if (glm::dot(way, way) > options.MaxDistance * options.MaxDistance) return {};
    }
  }
  // The key is the clip and the block it sounds in, so the same clip cannot play twice in one
  // block at once, but can in the next block.
  const auto [entry, isNew] = _sources.try_emplace({clip.get(), ToV3i(p)});
  if (!isNew) {
    // The last bite of a meal does not keep the next meal from being heard.
    if (options.LoopDelay && entry->second->State() == AudioSourceStateType::Stopping) entry->second->Stop(false);
    // A source that has stopped may still be listed until the next UpdateSources; its place is
    // taken over below.
    if (entry->second->State() != AudioSourceStateType::Stopped) return {};
  }
  // Init binds a source to its clip just once, so an idle source will do only if it has no clip or
  // this very one.
  entry->second = _container.PoolManager()->Get<AudioSourceData>(
      [&clip](const AudioSourceData& idle) { return !idle.Clip() || idle.Clip() == clip; });
  // Held by a pointer of its own, because the handler's callbacks may change _sources and so end
  // the entry.
  const std::shared_ptr<AudioSourceData> source = entry->second;
  SoundOptions drawn = options;
  // Half the spread to either side: pitch 1 with a spread of 0.3 gives 0.85 to 1.15.
  drawn.Pitch += (Core::RandomManager::NextFloat() - 0.5f) * options.PitchSpread;
  source->Init(clip, p, drawn, settings);
  source->Play(Time);
  if (handler) handler->Start(source);
  return source;
}

std::shared_ptr<AudioSourceData> SoundManager::TryGetAudioSourceData(const KitloCore::Guid& sound) const {
  // The empty identity stands for no sound, as for the old track in MusicManager's first fade.
  if (sound == KitloCore::Guid::Empty) return {};
  const auto found = std::ranges::find(_sources, sound, [](const auto& entry) { return entry.second->Guid(); });
  return found == _sources.end() ? nullptr : found->second;
}

void SoundManager::StopPlayingAudioClip(const KitloCore::Guid& sound, bool waitForEnd) {
  OnMainThread([=, this] {
    // The sound may have ended before this runs, and then there is nothing to stop.
    if (const auto source = TryGetAudioSourceData(sound)) source->Stop(waitForEnd);
  });
}

void SoundManager::PlayRaining() {
  // The place is fixed, so a second call while the rain is heard meets the same key and is
  // refused.
  PlayAudioClip("Raining", {}, {.Volume = 0.25f, .SpatialBlend = 0, .IsLoop = true, .IgnoreLoadingScreen = true});
}

void SoundManager::StopRaining() {
  SoundMapValue* rain = Find("Raining");
  if (!rain) return;
  // Found by its clip, as no handler was kept. The source stays listed until the next
  // UpdateSources, and returning right after Stop means that the loop does not go on over a list
  // that listeners may have changed.
  for (const auto& [place, source] : _sources)
    if (source->Clip() == rain->AudioClip()) return source->Stop(false);
}

}  // namespace Qel::Quarvo
