// Sound, music, camera, difficulty and the light of creative worlds. Main thread.
#pragma once

#include "ui/framework/PlayTests.h"
#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

// Keeps references only to the controls that scripted play can ask for; the two quadcopter rows
// are added without one. The values live in the game settings, not here.
class GameSettingsSubPanel final : public SettingsSubPanel, public IPlayTestGameSettingsSubPanel {
 public:
  explicit GameSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::GameSettingsSubPanel; }
  void Open(PanelParams options) override;

  // For scripted play.
  const SliderRef& GetSoundVolumeSlider() const override { return _soundVolume; }
  const SliderRef& GetMusicVolumeSlider() const override { return _musicVolume; }
  const SliderRef& GetCamTypeSlider() const override { return _camType; }
  const SliderRef& GetLevelsDifficultySlider() const override { return _levelsDifficulty; }
  const ToggleRef& GetAlwaysDaySlider() const override { return _alwaysDay; }
  const Engine::Ref<Engine::Button>& GetComicsButton() const override { return _comicsButton; }

 protected:
  void OnCreate() override;

 private:
  // Takes the difficulty from the settings and not from the slider, so a new value must be stored
  // before the call.
  void ShowDifficulty();

  // Set in OnCreate; the getters above have no control to give before that.
  SliderRef _soundVolume, _musicVolume, _camType, _levelsDifficulty;
  ToggleRef _alwaysDay;
  Engine::Ref<Engine::Button> _comicsButton;
};

}  // namespace Qel::Quarvo
