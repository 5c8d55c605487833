/*
 * Collects the name, seed, mode and land of a new world and enters it. Open resets all of them, so
 * nothing from an earlier visit remains. The Choose methods store a choice and mark its button in
 * one go, and Create reads the fields and the stored choices when it is pressed.
 */
#include "ui/screens/NewWorldScreen.h"

#include "engine/base/Numbers.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/Styles.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void NewWorldScreen::OnCreate() {
  Bind("Name", _name);
  Bind("Seed", _seed);
  Bind("About", _about);
  OnClick("Survival", [this] { Choose(GameType::Survival); });
  OnClick("Creative", [this] { Choose(GameType::Creative); });
  OnClick("Endless", [this] { Choose(WorldType::Endless); });
  OnClick("Flat", [this] { Choose(WorldType::Flat); });
  OnClick("Create", [this] { Create(); });
}

void NewWorldScreen::Open(PanelParams options) {
  // Drawn anew at each opening. The player sees it as the placeholder, and Create uses the same
  // string, so the name shown is the name given.
  _proposal = _container.LocalizationController()->GetRandomWorldName();
  _name->SetSilently({});
  _name->SetPlaceholder(_proposal);
  _seed->SetSilently({});
  SetShown("Error", false);
  // Goes through Choose instead of setting the fields, so that marks and description agree with
  // the stored values from the start.
  Choose(GameType::Survival);
  Choose(WorldType::Endless);
  Panel::Open(std::move(options));
  _name->Focus();
}

void NewWorldScreen::Choose(KitloCore::GameType mode) {
  _mode = mode;
  // There are two buttons for the mode, so whatever is not Survival is marked and described as
  // Creative.
  const bool isSurvival = mode == GameType::Survival;
  Mark("Survival", isSurvival);
  Mark("Creative", !isSurvival);
  _about->SetText(_container.LocalizationController()->GetDescription(isSurvival ? UIElement::SurviveDescription
                                                                                 : UIElement::CreativeDescription));
}

void NewWorldScreen::Choose(KitloCore::WorldType type) {
  _type = type;
  // Both buttons are set each time, which takes the mark from the one chosen before.
  Mark("Endless", type == WorldType::Endless);
  Mark("Flat", type == WorldType::Flat);
}

void NewWorldScreen::Mark(const char* path, bool isChosen) {
  Engine::Ref<Engine::Button> button;
  Bind(path, button);
  if (button) Engine::Ui::SetStyle(*button, isChosen ? "Price" : "Plain");
}

void NewWorldScreen::Create() {
  // Only an empty field falls back to the proposal. A single space counts as typed and goes to the
  // check like other names.
  std::string name = _name->Text().empty() ? _proposal : _name->Text();
  // On a refused name nothing is made, and the screen stays open with what was typed.
  if (!WorldHelper::CheckName(name)) return SetShown("Error", true);
  WorldEntry::Enter(_container, WorldEntry::MakeNew(_container, {.Name = name,
                                                                 .FallbackName = {},
                                                                 .GameType = _mode,
                                                                 .WorldType = _type,
                                                                 .Seed = Engine::ReadNumber<int64_t>(_seed->Text())}));
}

}  // namespace Qel::Quarvo
