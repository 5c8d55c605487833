// The music of biomes, which fades over from one to the next, and background music, one track after another. A part of
// the SoundManager. Main thread.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "audio/sounds/SoundBundle.h"
#include "engine/audio/AudioClip.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

class AudioSourceData;
class SoundManager;

class MusicManager {
 public:
  MusicManager(IAssetBundleManager& bundles, SoundManager& sounds);
  ~MusicManager();

  bool BiomeMusicIsLoaded() const { return _biomes.IsLoaded(); }
  bool BackgroundMusicIsLoaded() const { return _background.IsLoaded(); }
  void LoadBiomeMusic(std::function<void()> resume) { _biomes.Load(std::move(resume)); }
  void LoadBackgroundMusic(std::function<void()> resume) { _background.Load(std::move(resume)); }

  void PlayBiomeMusic(uint8_t biomeId);
  AudioSourceDataHandler PlayRandomBackgroundMusic(const std::function<bool(std::string_view)>& reject);
  void CleareBackgroundMusic();
  void MuteBackgroundMusic(bool mute);
  void Unload();

 private:
  void InitBiomeMusic();
  void InitBackgroundMusic();
  Engine::Routine SmoothMusicTransitionOverlap(Engine::AudioClipPtr newClip, float targetVolume, float transitionTime);

  SoundManager& _sounds;
  SoundBundle _biomes, _background;
  std::map<uint8_t, std::string> _biomeMusicRepository;  // names of tracks; biomes share some
  std::vector<std::string> _backgroundMusicRepository;
  KitloCore::Guid _curBiomeMusicId;
  Engine::AudioClipPtr _curBiomeMusicClip;
  std::weak_ptr<AudioSourceData> _currentBackgroundMusic;
  std::shared_ptr<Core::Task> _transition;
};

}  // namespace Qel::Quarvo
