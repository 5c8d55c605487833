#include "ui/menu/SingleplayerModePanel.h"

#include "engine/frame/Application.h"
#include "engine/ui/Button.h"
#include "engine/ui/Styles.h"
#include "persistence/worlds/DataCache.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/INetRoot.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuOptions.h"
#include "ui/menu/MenuWorlds.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Analytics::MainButtons;

namespace {

// Shows a message as soon as the world stands that is being entered; never, if the player cancels that.
Engine::Routine TellInWorld(IServiceLocator& container, std::string text) {
  while (container.IsSwitching() || (container.GameInjected() && !container.World()->IsWorldBuilded()))
    co_await Engine::NextFrame();
  if (!container.GameInjected()) co_return;
  PopUpNotificationPanelOptions notice;
  notice.Text = std::move(text);
  UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
}

}  // namespace

void SingleplayerModePanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel, PanelType::MainMenuPanel});
  OnClick("Survival", [this] { QuickStart(GameType::Survival); });
  OnClick("Creative", [this] { QuickStart(GameType::Creative); });
  SetShown("Worlds", _container.NetRoot() && _container.NetRoot()->PregeneratedWorlds());
  OnClick("Worlds", [this] {
    WorldsPanelOptions catalogue;
    catalogue.SharedWorlds = {
        .Category = "EditorsChoice", .SearchString = {}, .PageStartIndex = 1, .PageEndIndex = 100};
    UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(catalogue));
    _container.AnalyticsReporter()->SendButtonType(MainButtons::SinglePlayerWorlds);
  });
}

void SingleplayerModePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  _container.DataCache()->Invalidate();  // the player may have copied worlds into their folder meanwhile
  _container.DataCache()->Prepare([this, self = Root()] {  // so that the list is there when it is asked for
    if (self && IsOpen()) ShowWayToLastWorld();
  });
  _createWorldClicked = false;
}

// The worlds that the lists behind these buttons show.
DataCache::WorldList SingleplayerModePanel::OwnWorlds(bool survival, bool creative) const {
  DataCache::WorldList worlds = _container.DataCache()->GetGameDatas(survival, creative, false, false);
  for (const auto& download : _container.DataCache()->GetGameDatas(survival, creative, false, true))
    if (MenuWorlds::IsOwn(_container, download->WorldData)) worlds.push_back(download);
  return worlds;
}

// Makes the mode of the world that was played last the main button, so that Return is all that it takes.
void SingleplayerModePanel::ShowWayToLastWorld() {
  DataCache::WorldList worlds = OwnWorlds(true, true);
  WorldHelper::SortWorldsByLastPlayedTime(worlds);
  const bool wasCreative = !worlds.empty() && worlds.front()->WorldData.GameType == GameType::Creative;
  for (const auto& [name, isMain] : {std::pair("Survival", !wasCreative), {"Creative", wasCreative}}) {
    Engine::Ref<Engine::Button> button;
    Bind(name, button);
    Engine::Ui::SetStyle(*button, isMain ? "Main" : "Plain");
  }
}

void SingleplayerModePanel::QuickStart(GameType type) {
  if (std::exchange(_createWorldClicked, true)) return;
  const bool isSurvival = type == GameType::Survival;
  _container.DataCache()->Invalidate();  // or he did so while this screen was open
  DataCache::WorldList worlds = OwnWorlds(isSurvival, !isSurvival);
  BoolPrefComponent& wasHere = PrefsManager::I().FirstEnter;
  if ((wasHere.HasKey() && !worlds.empty()) || _playTestExecuting) {
    WorldsPanelOptions list;
    list.WorldType = {type};
    UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(list));
  } else {
    if (!wasHere.HasKey()) wasHere.Set(true);
    WorldHelper::SortWorldsByLastPlayedTime(worlds);
    if (worlds.empty())
      MenuWorlds::EnterNew(_container, {.GameType = type}, Analytics::CreateWorldSource::Auto_Created);
    else
      MenuWorlds::EnterSaved(_container, *worlds.front());
    _createWorldClicked = _container.IsSwitching();  // else it has failed, and may be tried again
    if (_createWorldClicked && worlds.empty()) TellOfOthers(type);
  }
  _container.AnalyticsReporter()->SendButtonType(isSurvival ? MainButtons::Survival : MainButtons::Creative);
}

// Whoever has worlds of the other type alone may have looked for one of them.
void SingleplayerModePanel::TellOfOthers(GameType type) const {
  const bool isSurvival = type == GameType::Survival;
  if (OwnWorlds(!isSurvival, isSurvival).empty()) return;
  const ILocalizationController& texts = *_container.LocalizationController();
  const UIElement others = isSurvival ? UIElement::CreativeButton : UIElement::SurviveButton;
  Engine::Application::Current().Routines().Start(TellInWorld(
      _container, FillText(texts.GetDescription(UIElement::OtherWorldsAreUnder), {texts.GetDescription(others)})));
}

void SingleplayerModePanel::PressForList(const char* button) {
  _playTestExecuting = true;
  PressPart(button);
  _playTestExecuting = false;
}

}  // namespace Qel::Quarvo
