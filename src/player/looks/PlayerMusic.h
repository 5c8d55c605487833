// Music of the biome that the player is in, and of mini-games. Main thread.
#pragma once

#include <deque>
#include <functional>
#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IAudioSourceData;
class IClientPlayerController;
class IServiceLocator;
enum class AudioSourceStateType : int32_t;

class PlayerBiomeMusicController {
 public:
  PlayerBiomeMusicController(IServiceLocator& container, IClientPlayerController& player)
      : _container(container), _player(player) {}

  void CheckBiomeMusic();  // every frame; asks for music at most every 30 seconds

 private:
  IServiceLocator& _container;
  IClientPlayerController& _player;
  double _nextCheck = 0;  // s
  Vector3i _chunkPos;     // the column for which music was chosen last
};

// Plays one track after another, none of the last three again.
class PlayerBackgroundMusicController {
 public:
  enum class BackgroundMusicType { Disabled, NotInitialized, Initializing, Idle, Playing };
  static constexpr size_t MaxTrackHistoryLength = 3;

  explicit PlayerBackgroundMusicController(IServiceLocator& container) : _container(container) {}

  void Play();
  void Stop();
  BackgroundMusicType State() const { return _state; }
  bool Mute = false;  // new tracks start silent

 private:
  void PlayNextTrack();
  void Init();
  void OnInitialized();
  void OnVolumeChanged(float old, float volume);
  void OnTrackStateChanged(IAudioSourceData& source, AudioSourceStateType oldState);
  void AddTrackToHistory(const std::string& id);

  IServiceLocator& _container;
  BackgroundMusicType _state = BackgroundMusicType::NotInitialized;
  bool _autoPlayNextEnabled = false;
  std::deque<std::string> _trackHistory;  // the oldest first
  Core::Subscriptions _track, _volume;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
