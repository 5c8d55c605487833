// Sound, music, camera, difficulty and the light of creative worlds. Main thread.
#pragma once

#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

class GameSettingsSubPanel final : public SettingsSubPanel {
 public:
  explicit GameSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::GameSettingsSubPanel; }
  void Open(PanelParams options) override;

  // For scripted play.
  const SliderRef& GetSoundVolumeSlider() const { return _soundVolume; }
  const SliderRef& GetMusicVolumeSlider() const { return _musicVolume; }
  const SliderRef& GetCamTypeSlider() const { return _camType; }
  const SliderRef& GetLevelsDifficultySlider() const { return _levelsDifficulty; }
  const ToggleRef& GetAlwaysDaySlider() const { return _alwaysDay; }
  const Engine::Ref<Engine::Button>& GetComicsButton() const { return _comicsButton; }

 protected:
  void OnCreate() override;

 private:
  void ShowDifficulty();

  SliderRef _soundVolume, _musicVolume, _camType, _levelsDifficulty;
  ToggleRef _alwaysDay;
  Engine::Ref<Engine::Button> _comicsButton;
};

}  // namespace Qel::Quarvo
