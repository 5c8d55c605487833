/*
 * Chooses music in two independent ways: by the biome around the player, looked up at intervals,
 * and as an endless row of random background tracks. The second is a small state machine: tracks
 * are loaded on the first request, and each one that ends starts the next through its state event.
 * Loading and starting may finish later, so those callbacks check that the controller still lives.
 */
#include "player/looks/PlayerMusic.h"

#include <algorithm>
#include <utility>

#include "core/tasks/DataHandler.h"
#include "engine/frame/Time.h"
#include "kitlo/records/PlayerData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

bool IsMusicOn(const IServiceLocator& container) {
  const IGameSettings& settings = *container.GameSettings();
  return settings.SoundVolume() > 0 && settings.MusicVolume() > 0;
}

}  // namespace

void PlayerBiomeMusicController::CheckBiomeMusic() {
  constexpr double CHECK_BIOME_EVERY_SECS = 30;
  const double now = Engine::Time::Now();
  if (now < _nextCheck) return;
  // Set before the tests below, so a check that fails also waits its 30 seconds.
  _nextCheck = now + CHECK_BIOME_EVERY_SECS;
  ISoundManager* sounds = _container.SoundsManager();
  if (!sounds) return;
  sounds->LoadBiomeMusic([] {});
  // Clearing the low four bits rounds down to the chunk's corner, for negative numbers too: 37
  // gives 32 and -5 gives -16.
  const Vector3i block = _player.CurrentPosWorld(), place(block.x & ~15, 0, block.z & ~15);
  // While it is off no track begins: then the music of this place is still due when it is turned on.
  if (!sounds->BiomeMusicIsLoaded() || !IsMusicOn(_container) || std::exchange(_chunkPos, place) == place) return;
  if (const Chunk* chunk = _container.World()->GetChunk(_player.PlayerData().DimensionType, place))
    sounds->PlayBiomeMusic(uint8_t(chunk->BiomeId()));
}

// --- Mini-games

void PlayerBackgroundMusicController::Play() {
  // An empty _volume means not yet subscribed, so repeated calls do not listen twice.
  if (IGameSettings* settings = _container.GameSettings(); settings && _volume.IsEmpty()) {
    _volume.Add<&PlayerBackgroundMusicController::OnVolumeChanged>(settings->OnSoundVolumeChange, this);
    _volume.Add<&PlayerBackgroundMusicController::OnVolumeChanged>(settings->OnMusicVolumeChange, this);
  }
  if (_state != BackgroundMusicType::Playing) PlayNextTrack();
}

// While sound or music is turned off no track begins, and none has to be read.
void PlayerBackgroundMusicController::OnVolumeChanged(float, float) {
  if (_state == BackgroundMusicType::Idle && IsMusicOn(_container)) PlayNextTrack();
}

void PlayerBackgroundMusicController::Stop() {
  _volume.Clear();
  // Cleared before the music is, or the ending track would start the next one.
  _autoPlayNextEnabled = false;
  ISoundManager* sounds = _container.SoundsManager();
  if (sounds && _state == BackgroundMusicType::Playing) sounds->CleareBackgroundMusic();
}

void PlayerBackgroundMusicController::PlayNextTrack() {
  ISoundManager* sounds = _container.SoundsManager();
  if (!sounds) return;
  // The first request only loads; OnInitialized comes back here. Requests during the loading end
  // at the Idle test below.
  if (_state == BackgroundMusicType::NotInitialized) return Init();
  if (_state == BackgroundMusicType::Playing) {
    _autoPlayNextEnabled = false;
    sounds->CleareBackgroundMusic();
    _state = BackgroundMusicType::Idle;
  }
  if (_state != BackgroundMusicType::Idle) return;
  // The test is true for tracks in the recent history.
  const AudioSourceDataHandler track = sounds->PlayRandomBackgroundMusic(
      [this](std::string_view id) { return std::ranges::find(_trackHistory, id) != _trackHistory.end(); });
  track->Execute([this, life = _life.Ref()](IAudioSourceData& source) {
    if (life.IsOver()) return;
    _state = BackgroundMusicType::Playing;
    // Muting is applied anew to every track that begins.
    if (Mute) _container.SoundsManager()->MuteBackgroundMusic(true);
    // Drops the previous source, so that its late events cannot be taken for those of this track.
    _track.Clear();
    _track.Add<&PlayerBackgroundMusicController::OnTrackStateChanged>(source.StateChanged, this);
    _autoPlayNextEnabled = true;
    AddTrackToHistory(source.Id());
  });
}

void PlayerBackgroundMusicController::Init() {
  ISoundManager& sounds = *_container.SoundsManager();
  // Set before loading, because a callback that runs at once would otherwise be turned away by
  // OnInitialized.
  _state = BackgroundMusicType::Initializing;
  sounds.LoadBackgroundMusic([this, life = _life.Ref()] {
    if (!life.IsOver()) OnInitialized();
  });
  if (sounds.BackgroundMusicIsLoaded()) OnInitialized();
}

void PlayerBackgroundMusicController::OnInitialized() {
  // Both the callback and the direct call in Init may arrive; the first changes the state and the
  // second stops here.
  if (_state != BackgroundMusicType::Initializing) return;
  _state = BackgroundMusicType::Idle;
  PlayNextTrack();
}

void PlayerBackgroundMusicController::OnTrackStateChanged(IAudioSourceData& source, AudioSourceStateType oldState) {
  // Leaving the Playing state counts as the track's end, unless the music was cleared on purpose.
  if (_autoPlayNextEnabled && oldState == AudioSourceStateType::Playing && _state == BackgroundMusicType::Playing) {
    _track.Clear();
    PlayNextTrack();
  } else if (source.State() == AudioSourceStateType::None) {
    _track.Clear();
  }
}

void PlayerBackgroundMusicController::AddTrackToHistory(const std::string& id) {
  _trackHistory.push_back(id);
  // Drops the oldest entry, which may then be played again. With a limit of 3, adding d to a, b, c
  // leaves b, c, d.
  if (_trackHistory.size() > MaxTrackHistoryLength) _trackHistory.pop_front();
}

}  // namespace Qel::Quarvo
