/*
 * Chooses music from two bundles and plays it through the SoundManager. When a bundle is loaded it
 * calls back to fill a list of track names, and a clip is read only when its track is wanted.
 * Music of biomes runs in one transition at a time, which raises the new track while it lowers the
 * old one. Background music is a single random track, remembered by a weak pointer because the
 * SoundManager owns the source.
 */
#include "audio/sounds/MusicManager.h"

#include <algorithm>

#include "audio/sounds/SoundManager.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "core/tasks/DataHandler.h"
#include "engine/frame/Time.h"
#include "native/BiomeId.h"

namespace Qel::Quarvo {
namespace {

constexpr SoundOptions MUSIC{.SpatialBlend = 0, .IsMusic = true};

}  // namespace

MusicManager::MusicManager(IAssetBundleManager& bundles, SoundManager& sounds)
    : _sounds(sounds),
      _biomes(bundles, AssetBundleType::BiomeMusic, [this] { InitBiomeMusic(); }),
      _background(bundles, AssetBundleType::BackgroundMusic, [this] { InitBackgroundMusic(); }) {}

MusicManager::~MusicManager() {
  // The coroutine works on this object's members, so it must end before they do.
  if (_transition) _transition->Dispose();
}

void MusicManager::Unload() {
  _background.Unload();
  _biomes.Unload();
}

void MusicManager::InitBiomeMusic() {
  _biomeMusicRepository.clear();
  for (const auto& record : _biomes.ReadTable<BiomeMusicPackMapData>("BiomeMusicPackMap")) {
    // The four masks form one row of bits, 64 in each: biome 70 is bit 6 of the second mask.
    // Numbers without a name are skipped, and if two records claim a biome, try_emplace keeps the
    // first.
    const uint64_t masks[] = {record.BiomeId1, record.BiomeId2, record.BiomeId3, record.BiomeId4};
    for (int id = 0; id < 255; ++id)
      if (masks[id / 64] >> id % 64 & 1 && !KitloCore::NameOf(BiomeId(id)).empty())
        _biomeMusicRepository.try_emplace(uint8_t(id), record.ClipPath);
  }
}

void MusicManager::InitBackgroundMusic() {
  _backgroundMusicRepository.clear();
  for (BackgroundMusicPackMapData& record : _background.ReadTable<BackgroundMusicPackMapData>("BackgroundMusicPackMap"))
    _backgroundMusicRepository.push_back(std::move(record.ClipPath));
}

void MusicManager::PlayBiomeMusic(uint8_t biomeId) {
  Core::DebugQel::LogWarning("Music of " + KitloCore::ToString(BiomeId(biomeId)));
  const auto track = _biomeMusicRepository.find(biomeId);
  // A request during a fade is dropped, not queued, so the caller has to ask again later.
  if (track == _biomeMusicRepository.end() || (_transition && _transition->Running())) return;
  _biomes.ReleaseUnused();  // frees the track before the present one: about a megabyte
  const auto clip = _biomes.Read<Engine::AudioClip>(track->second);
  // Biomes can share a track. Moving between two such biomes lets it play on instead of starting
  // it afresh.
  if (!clip || clip == _curBiomeMusicClip) return;
  constexpr float VOLUME = 0.2f, SECONDS = 3;
  _transition = Core::Task::Create(SmoothMusicTransitionOverlap(clip, VOLUME, SECONDS));
}

Engine::Routine MusicManager::SmoothMusicTransitionOverlap(Engine::AudioClipPtr newClip, float targetVolume,
                                                           float transitionTime) {
  // The clamp rules out a division by zero. A transition of 3 s gives a speed of 1/3 per second,
  // so frames of 0.05 s take about 60 rounds.
  const float speed = 1 / std::clamp(transitionTime, 0.25f, 10.0f);
  SoundOptions options = MUSIC;
  options.IsLoop = true;
  options.Volume = targetVolume;
  KitloCore::Guid newId;
  // Works because PlayAudioClip plays before it returns when called on the main thread. A sound
  // that started later would leave newId empty at the check below.
  _sounds.PlayAudioClip(newClip, {}, options)->Execute([&newId](IAudioSourceData& source) { newId = source.Guid(); });
  if (newId == KitloCore::Guid::Empty) co_return;  // the new track was refused: the old one plays on
  const KitloCore::Guid oldId = _curBiomeMusicId;
  const auto setVolume = [this](const KitloCore::Guid& id, float ratio) {
    // Looked up by its identity in each frame, because a track may end during the fade. Before the
    // first track oldId is empty and nothing is found.
    if (const auto source = _sounds.TryGetAudioSourceData(id)) source->SetVolume(std::clamp(ratio, 0.0f, 1.0f));
  };
  for (float ratio = 0; ratio < 1; ratio += speed * Engine::Time::Delta()) {
    setVolume(newId, ratio);
    setVolume(oldId, 1 - ratio);
    co_await Engine::NextFrame();
  }
  // The last round of the loop sets a ratio below 1, so full volume is set here.
  setVolume(newId, 1);
  _sounds.StopPlayingAudioClip(oldId, false);
  _curBiomeMusicId = newId;
  _curBiomeMusicClip = newClip;
}

AudioSourceDataHandler MusicManager::PlayRandomBackgroundMusic(const std::function<bool(std::string_view)>& reject) {
  // A copy, so that rejected names stay available for the next choice.
  std::vector<std::string> names = _backgroundMusicRepository;
  if (reject) std::erase_if(names, reject);
  const auto clip =
      names.empty() ? nullptr
                    : _background.Read<Engine::AudioClip>(names[size_t(Core::RandomManager::Next(int(names.size())))]);
  // The caller gets a handler that is not started instead of null, and need not tell the cases
  // apart.
  if (!clip) return std::make_shared<Core::DataHandler<IAudioSourceData>>();
  const AudioSourceDataHandler handler = _sounds.PlayAudioClip(clip, {}, MUSIC);
  handler->Execute(
      [this](IAudioSourceData& source) { _currentBackgroundMusic = _sounds.TryGetAudioSourceData(source.Guid()); });
  return handler;
}

void MusicManager::CleareBackgroundMusic() {
  if (const auto current = _currentBackgroundMusic.lock())
    current->Stop(false);
  else
    Core::DebugQel::LogDebugError("_currentBackgroundMusic == null");
  _currentBackgroundMusic.reset();
  // The next load reads the table again; the names read so far stay until then.
  _background.Forget();
}

void MusicManager::MuteBackgroundMusic(bool mute) {
  if (const auto current = _currentBackgroundMusic.lock()) current->Mute(mute);
}

}  // namespace Qel::Quarvo
