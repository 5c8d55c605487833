/*
 * Builds its rows once and ties each to the game settings through a getter and a setter, so the
 * panel itself keeps no copy of a value. Each opening then chooses the rows that suit the running
 * game. The text beside the difficulty slider is written separately, by ShowDifficulty, after a
 * change and at each opening.
 */
#include "ui/settings/GameSettingsSubPanel.h"

#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/ComicsPanel.h"

namespace Qel::Quarvo {

void GameSettingsSubPanel::OnCreate() {
  // The callbacks below keep this reference and run long after OnCreate has returned, so the
  // settings object must outlive the rows.
  IGameSettings& settings = *_container.GameSettings();
  _soundVolume = AddSlider(
      "Volume", {}, [&] { return settings.SoundVolume(); }, [&](float value) { settings.SetSoundVolume(value); });
  _musicVolume = AddSlider(
      "MusicVolume", {}, [&] { return settings.MusicVolume(); }, [&](float value) { settings.SetMusicVolume(value); });
  _camType = AddSlider(
      "CamType", {0, 2, true}, [&] { return float(settings.CamType()); },
      [&](float value) { settings.SetCamType(int(value)); });
  // The text is read back from the settings, so ShowDifficulty has to come after SetDifficulty.
  _levelsDifficulty = AddSlider(
      "Difficulty", {0, 3, true}, [&] { return float(settings.Difficulty()); },
      [this, &settings](float value) {
        settings.SetDifficulty(LevelDifficulty(value));
        ShowDifficulty();
      });
  AddSlider(
      "QuadCopterFlyDistance", {0.1f, 1}, [&] { return settings.QuadCopterFlyDistance(); },
      [&](float value) { settings.SetQuadCopterFlyDistance(value); });
  AddSwitch(  // inverted: the switch forbids building there
      "QuadCopterBuildWorld", [&] { return !settings.QuadCopterBuildWorld(); },
      [&](bool on) { settings.SetQuadCopterBuildWorld(!on); });
  _alwaysDay = AddSwitch(
      "AlwaysDay", [&] { return settings.AlwaysDay(); }, [&](bool on) { settings.SetAlwaysDay(on); });
  Bind("Comics", _comicsButton);
  OnClick("Comics", [] {
    ComicsPanelOptions story;
    story.IsFromSettings = true;
    story.OnComicsClosed = [] { UIManager::Instance().RaiseBackClicked(); };
    UIManager::Instance().Show(PanelType::ComicsPanel, std::move(story));
  });
}

void GameSettingsSubPanel::Open(PanelParams options) {
  SettingsSubPanel::Open(std::move(options));
  ShowDifficulty();
  SetShown("Comics", !_container.GameInjected() && !ComicsPanel::IsComicsDisabled());
  // The game data is read only beyond this point, where a game is known to be there.
  if (!_container.GameInjected()) return SetShown("AlwaysDay", false);
  const GameData& game = *_container.GameData();
  const MultiplayerType type = game.WorldData.MultiplayerType;
  const bool isAlone = type == MultiplayerType::None, decides = RulesOf(game).DecidesTimeAndDifficulty;
  SetShown("Difficulty", isAlone && decides);
  // For example, a creative world with type Spectator whose rules decide shows this row, but not
  // Difficulty, which needs the player to be alone.
  SetShown("AlwaysDay", game.IsCreative() && decides && (isAlone || type == MultiplayerType::Spectator));
  SetShown("CamType", isAlone);
}

void GameSettingsSubPanel::ShowDifficulty() {
  SetText("Difficulty/Text",
          GetDifficultyText(*_container.LocalizationController(), _container.GameSettings()->Difficulty()));
}

}  // namespace Qel::Quarvo
