/*
 * One screen both sets up a new world and edits a saved one; `_world` tells them apart, being null
 * for a new one. In editing, the controls write into a freshly read record and mark it as changed,
 * and it is saved when the game type changes, on play and on closing. For a new world the choices
 * stay in the controls, the options and `_seed` until CreateWorld gathers them. Clearing `_world`
 * is how the screen gives up its right to write the record.
 */
#include "ui/menu/WorldSettingsPanel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/ui/Label.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

void WorldSettingsPanel::OnCreate() {
  Bind("Name", _worldNameField);
  Bind("Seed", _seedField);
  Bind("SeedPencil", _seedPencil);
  Bind("Survival", _survivalToggle);
  Bind("Creative", _creativeToggle);
  Bind("Flat", _worldTypeSlider);
  Bind("Lakes", _lakesToggle);
  Bind("Villages", _villagesToggle);
  Bind("AlwaysDay", _alwaysDaySlider);
  Bind("Difficulty", _difficulty);

  _worldNameField->Validator = OnlyPlainLetters;
  // Typing only hides the warning. The name is checked when the editing ends, so a half-typed one
  // is not complained about.
  WhileThere(_worldNameField->TextChanged.Subscribe([this](const std::string&) { ShowWrongName(false); }));
  WhileThere(_worldNameField->EditEnded.Subscribe([this](const std::string& name) { OnWorldNameEdited(name); }));
  WhileThere(_seedField->TextChanged.Subscribe([this](const std::string& text) { OnSeedChanged(text); }));
  WhileThere(_survivalToggle->Changed.Subscribe([this](bool on) { OnSurviveTypeSelected(on); }));
  WhileThere(_creativeToggle->Changed.Subscribe([this](bool on) { OnCreativeTypeSelected(on); }));
  WhileThere(_worldTypeSlider->Changed.Subscribe([this](bool isFlat) { OnWorldTypeChanged(isFlat); }));
  WhileThere(_alwaysDaySlider->Changed.Subscribe([this](bool on) {
    // A new world has no record yet; CreateWorld reads the slider instead.
    if (!_world) return;
    World().AlwaysDay = on;
    _isChanged = true;
  }));
  WhileThere(_difficulty->Changed.Subscribe([this](float level) { OnDifficultyChanged(int(level)); }));
  // The random name takes the same way as a typed one, so it is checked and also reaches the
  // record of an edited world.
  OnClick("RandomName", [this] { OnWorldNameEdited(_container.LocalizationController()->GetRandomWorldName()); });
  OnClick("Create", [this] { CreateWorld(_worldNameField->Text()); });
  OnClick("Play", [this] { OnPlayPressed(); });
  OnClick("Delete", [this] { OnDeletePressed(); });
}

// --- Opening

void WorldSettingsPanel::Open(PanelParams options) {
  _options = As<WorldSettings>(options);
  if (!_options) _options = std::make_shared<WorldSettings>();
  const bool isEditing = IsEditing();
  // Reading may throw, so it comes before the panel opens.
  _world = isEditing ? ReadAgain() : nullptr;
  _isChanged = false;
  Marked = {};  // keys and pads begin on "Play", also when the world before was deleted
  Panel::Open(std::move(options));
  SetText("Title", isEditing ? "@EditWorld" : "@NewWorldHeader");
  SetShown("Create", !isEditing);
  SetShown("Delete", isEditing);
  SetShown("Play", isEditing);
  // The seed of an existing world can be seen but not typed.
  _seedField->SetInteractable(!isEditing);
  _seedPencil->SetActive(!isEditing);
  SetShown("SeedLock", isEditing);

  const bool isSurvival = _options->GameType == GameType::Survival;
  _survivalToggle->SetSilently(isSurvival);
  _creativeToggle->SetSilently(!isSurvival);
  _worldTypeSlider->SetSilently(false);
  _alwaysDaySlider->SetSilently(false);
  SetShown("SeedContainer", true);
  // BeginEditing puts the record's game type into the options, and SetGameType is called with that
  // below. In this order it finds no difference and neither marks nor saves the record merely
  // because the screen was opened.
  isEditing ? BeginEditing() : BeginNew();
  OnWorldTypeChanged(false);
  SetGameType(_options->GameType);
  // The difficulty belongs to the game's settings, not to the world's record. Changing it applies
  // at once and does not mark the world as changed.
  const auto level = int(_container.GameSettings()->Difficulty());
  _difficulty->SetSilently(float(level));
  OnDifficultyChanged(level);
  // Comes last because the name set by BeginNew may have brought the warning up.
  ShowWrongName(false);
  // The toggle was set silently, so a new world that begins as creative gets its notice from here.
  if (!isEditing && !isSurvival) ShowDialogPanel();
}

void WorldSettingsPanel::BeginNew() {
  OnWorldNameEdited(_container.LocalizationController()->GetRandomWorldName());
  _seed = Core::RandomManager::Next(INT32_MIN, INT32_MAX);
  _seedField->SetSilently(std::to_string(_seed));
}

// Reads the world's record anew: the list holds what it has read some time ago, and the world may have been played
// since.
std::shared_ptr<GameData> WorldSettingsPanel::ReadAgain() const try {
  // The result is an object of its own, so edits do not touch the record in the list.
  const WorldData& listed = _options->GameData->WorldData;
  auto read = std::make_shared<GameData>();
  _container.SaveManager()->DeserializeWorld(listed.WorldName, listed.WorldId, *read, false);
  return read;
} catch (const std::exception&) {
  UIManager::Instance().ShowNotice(UIElement::WorldNotOpened);
  throw;  // the screen does not open
}

void WorldSettingsPanel::BeginEditing() {
  const WorldData& world = World();
  _options->GameType = world.GameType;
  _worldNameField->SetSilently(PureWorldNameHelper::GetPureWorldName(world));
  _seed = int32_t(world.RandomSeed);
  _seedField->SetSilently(std::to_string(_seed));
  SetShown("SeedContainer", !world.SharedInfo.IsDownloaded);
  _alwaysDaySlider->SetSilently(world.AlwaysDay);
  // A survival world that was creative before is past what the notice tells of, so turning it
  // creative again shows none.
  if (world.WasCreative && world.GameType == GameType::Survival) _options->NotifyAboutCreativeLimitations = false;
}

WorldData& WorldSettingsPanel::World() const { return _world->WorldData; }

// --- The controls

void WorldSettingsPanel::ShowWrongName(bool on) { SetShown("WrongName", on); }

void WorldSettingsPanel::OnWorldNameEdited(std::string name) {
  // A name of nothing but spaces is replaced by a numbered one. An empty name is not replaced and
  // goes to the check as it is.
  if (!name.empty() && Engine::IsBlank(name)) name = _container.LocalizationController()->GetNumberedWorldName();
  const bool isFine = WorldHelper::CheckName(name);
  _worldNameField->SetSilently(name);
  ShowWrongName(!isFine);
  // A name that fails stays in the field with its warning and does not reach the record. The
  // comparison uses the pure name, because the stored one can hold more than that; leaving the
  // field without a change must not overwrite it.
  if (!isFine || !_world || name == PureWorldNameHelper::GetPureWorldName(World())) return;
  World().WorldName = name;
  _isChanged = true;
}

void WorldSettingsPanel::OnSurviveTypeSelected(bool on) {
  // Turning a toggle off does nothing by itself; the one that is turned on sets the type.
  if (on) SetGameType(GameType::Survival);
}

void WorldSettingsPanel::OnCreativeTypeSelected(bool on) {
  // Choosing a flat world also turns this toggle on; when the type is creative already, the notice
  // must not come again.
  if (!on || _options->GameType == GameType::Creative) return;
  SetGameType(GameType::Creative);
  ShowDialogPanel();
}

void WorldSettingsPanel::SetGameType(GameType type) {
  const bool isCreative = type == GameType::Creative;
  _options->GameType = type;
  SetText("About", isCreative ? "@CreativeDescription" : "@SurviveDescription");
  SetShown("Picture", !isCreative);
  SetShown("AlwaysDay", isCreative);
  SetShown("Flat", isCreative && !IsEditing());
  // Survival has neither a lasting day nor a flat world. The sliders are turned off with SetOn,
  // not silently, so that their handlers bring the record and the decorations into line.
  if (!isCreative) {
    _alwaysDaySlider->SetOn(false);
    _worldTypeSlider->SetOn(false);
  }
  if (!_world || World().GameType == type) return;
  World().GameType = type;
  // Once true it stays true: going from survival to creative and back leaves the mark, which
  // BeginEditing reads the next time.
  World().WasCreative |= isCreative;
  _isChanged = true;
  Save();
}

void WorldSettingsPanel::ShowDialogPanel() {
  // The flag is cleared as it is read, so the notice comes at most once for the same options.
  if (!std::exchange(_options->NotifyAboutCreativeLimitations, false)) return;
  const ILocalizationController& texts = *_container.LocalizationController();
  OneButtonPanelOptions notice;
  notice.MessageText = texts.GetDescription(UIElement::LockAchievements);
  notice.OkButtonText = texts.GetDescription(UIElement::Continue);
  notice.BackgroundCanClosePanel = true;
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(notice));
}

void WorldSettingsPanel::OnWorldTypeChanged(bool isFlat) {
  // A flat world exists only as a creative one, so the toggle takes the game type along.
  if (isFlat) _creativeToggle->SetOn(true);
  SetShown("Decorations", isFlat);
  // Both are cleared at each change, so a choice made while they were visible cannot slip into a
  // world that is not flat.
  _lakesToggle->SetOn(false);
  _villagesToggle->SetOn(false);
}

// Takes a typed seed. A text that is no number, or too large for one, changes nothing.
void WorldSettingsPanel::OnSeedChanged(const std::string& text) {
  constexpr size_t DIGITS = 10;
  // The sign does not count as a digit. "12345678901" is cut to 1234567890 and taken; "9999999999"
  // has ten digits but exceeds 2147483647, so the seed before it is kept.
  const std::string cut = text.substr(0, text.starts_with('-') ? DIGITS + 1 : DIGITS);
  if (const auto seed = Engine::ReadNumber<int32_t>(cut)) _seed = *seed;
}

void WorldSettingsPanel::OnDifficultyChanged(int level) {
  _container.GameSettings()->SetDifficulty(LevelDifficulty(level));
  SetText("DifficultyText", GetDifficultyText(*_container.LocalizationController(), LevelDifficulty(level)));
}

// --- Creating, playing, deleting and saving

void WorldSettingsPanel::CreateWorld(std::string name) {
  // The name is treated as in OnWorldNameEdited once more, because the text comes straight from
  // the field and its editing may not have ended.
  if (!name.empty() && Engine::IsBlank(name)) name = _container.LocalizationController()->GetNumberedWorldName();
  if (!WorldHelper::CheckName(name)) return ShowWrongName(true);
  MenuWorlds::EnterNew(_container,
                       {.Name = std::move(name),
                        .GameType = _options->GameType,
                        .WorldType = _worldTypeSlider->IsOn() ? WorldType::Flat : WorldType::Endless,
                        .Seed = _seed,
                        .AlwaysDay = _alwaysDaySlider->IsOn(),
                        .UseLakes = _lakesToggle->IsOn(),
                        .UseVillages = _villagesToggle->IsOn()},
                       Analytics::CreateWorldSource::Created_User);
}

// Saves the changes and enters the world. From then on the game alone writes its record.
void WorldSettingsPanel::OnPlayPressed() {
  Save();
  const std::shared_ptr<GameData> world = _world;
  if (!world) return;  // the world is being entered
  MenuWorlds::EnterSaved(_container, *world);
  // The record is given up only when the switch has really begun; otherwise the player is still
  // here and can go on editing. Once it is null, closing the screen writes nothing over the
  // running game's record.
  if (_container.IsSwitching()) _world = nullptr;
}

void WorldSettingsPanel::OnDeletePressed() {
  if (!_world) return;  // the world is being entered
  MenuWorlds::AskToDelete(*_world, [this, world = _world] {
    MenuWorlds::Delete(_container, *world, [this, self = Root()] {
      if (!self) return;
      // Must come before the closing, whose Save could otherwise write the deleted world back.
      _world = nullptr;
      UIManager::Instance().CloseIfActive(TYPE);
    });
  });
}

void WorldSettingsPanel::Save() {
  // The mark is cleared before writing, so without a further change the next call does nothing,
  // even if this one failed.
  if (!_world || !std::exchange(_isChanged, false)) return;
  const WorldData& world = World();
  _container.SaveManager()->SerializeWorld(*_world);
  try {
    GameData written;
    // The record is read back and its name, game type and lasting day compared with what was
    // meant. A difference, or a record that cannot be read, brings the notice.
    _container.SaveManager()->DeserializeWorld(world.WorldName, world.WorldId, written, false);
    const WorldData& now = written.WorldData;
    if (now.WorldName == world.WorldName && now.GameType == world.GameType && now.AlwaysDay == world.AlwaysDay) return;
  } catch (const std::exception& failure) {
    Core::DebugQel::LogException(failure);
  }
  UIManager::Instance().ShowNotice(UIElement::WorldNotSaved);
}

void WorldSettingsPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);  // what is being typed ends with it
  Save();
  // From here on a late event from a control finds no record to change.
  _world = nullptr;
}

// --- For scripted play

void WorldSettingsPanel::PutWorldName(const std::string& text) {
  // Setting the text does not end the editing, so the handler for that is called by hand.
  _worldNameField->SetText(text);
  OnWorldNameEdited(text);
}

}  // namespace Qel::Quarvo
