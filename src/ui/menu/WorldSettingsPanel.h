// The form of a world: makes a new one, or changes, enters and deletes a saved one. Changes of a saved world are
// written when it closes, those of its kind at once. Main thread.
#pragma once

#include "engine/ui/InputField.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {

class IServiceLocator;
struct WorldData;

class WorldSettingsPanel final : public Panel, public IPlayTestWorldSettingsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::WorldSettingsPanel;
  explicit WorldSettingsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // WorldSettings
  void Close(bool bySystemButton) override;

  // For scripted play. Each acts through its control.
  const std::string& WorldNameString() const override { return _worldNameField->Text(); }
  const std::string& SeedString() const override { return _seedField->Text(); }
  bool GameModeToggle() const override { return _survivalToggle->IsOn() && !_creativeToggle->IsOn(); }
  int LevelDifficultyToggle() const override { return int(_difficulty->Value()); }
  int WorldTypeToggle() const override { return _worldTypeSlider->IsOn() ? 1 : 0; }
  bool LakesToggle() const override { return _lakesToggle->IsOn(); }
  bool VillagesToggle() const override { return _villagesToggle->IsOn(); }
  bool AlwaysDayToggle() const override { return _alwaysDaySlider->IsOn(); }
  void PutWorldName(const std::string& text) override;
  void PutSeed(int64_t seed) override { _seedField->SetText(std::to_string(seed)); }
  void ToggleGameMode(bool isSurvival) override { (isSurvival ? _survivalToggle : _creativeToggle)->SetOn(true); }
  void ToggleDifficulty(int level) override { _difficulty->SetValue(float(level)); }
  void ToggleWorldType(int type) override { _worldTypeSlider->SetOn(type == 1); }
  void ToggleLakes(bool on) override { _lakesToggle->SetOn(on); }
  void ToggleVillages(bool on) override { _villagesToggle->SetOn(on); }
  void ToggleAlwaysDay(bool on) override { _alwaysDaySlider->SetOn(on); }
  void ClickCreate() override { PressPart("Create"); }
  void ClickDelete() override { PressPart("Delete"); }
  void ClickPlay() override { PressPart("Play"); }

 protected:
  void OnCreate() override;

 private:
  bool IsEditing() const { return _options->WorldSettingsPanelMode == BannerSettingsPanelMode::Edit; }
  WorldData& World() const;  // that is edited
  std::shared_ptr<GameData> ReadAgain() const;
  void BeginNew();
  void BeginEditing();
  void ShowDialogPanel();  // tells that creative worlds have no achievements

  void OnWorldNameEdited(std::string name);
  void OnSurviveTypeSelected(bool on);
  void OnCreativeTypeSelected(bool on);
  void SetGameType(KitloCore::GameType type);
  void OnWorldTypeChanged(bool isFlat);
  void OnSeedChanged(const std::string& text);
  void OnDifficultyChanged(int level);
  void ShowWrongName(bool on);

  void CreateWorld(std::string name);
  void OnPlayPressed();
  void OnDeletePressed();
  void Save();

  IServiceLocator& _container;
  std::shared_ptr<WorldSettings> _options;
  std::shared_ptr<GameData> _world;  // the record as it was on disk when editing began; null: nothing is to be written
  bool _isChanged = false;           // since it was written
  int32_t _seed = 0;
  Engine::Ref<Engine::InputField> _worldNameField, _seedField;
  Engine::ObjectRef _seedPencil;
  Engine::Ref<Engine::Toggle> _survivalToggle, _creativeToggle, _lakesToggle, _villagesToggle;
  Engine::Ref<Engine::Toggle> _worldTypeSlider, _alwaysDaySlider;  // on: flat; on: always day
  Engine::Ref<Engine::Slider> _difficulty;
};

}  // namespace Qel::Quarvo
