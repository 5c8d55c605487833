/*
 * Sets up the screens and links them to the engine for as long as this object lives. The
 * constructor installs the text source, makes the loading screen, registers the panels of each
 * area with the manager and only then subscribes to events. The handlers pass clicks, Back, a new
 * game, the language and the banner height on to the sounds, the manager or the engine. The
 * destructor undoes the links.
 */
#include "ui/screens/Screens.h"

#include "engine/assets/Resources.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "helpers/game/LocalPlayer.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "ui/blueprints/Blueprints.h"
#include "ui/chat/Chat.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/Furniture.h"
#include "ui/hud/Hud.h"
#include "ui/inventory/Inventory.h"
#include "ui/map/Map.h"
#include "ui/markers/Markers.h"
#include "ui/menu/Menu.h"
#include "ui/moderation/Moderation.h"
#include "ui/online/Online.h"
#include "ui/quests/Quests.h"
#include "ui/rounds/Rounds.h"
#include "ui/screens/LoadingView.h"
#include "ui/session/Session.h"
#include "ui/settings/Settings.h"
#include "ui/sharing/Sharing.h"
#include "ui/trade/Trade.h"
#include "ui/widgets/RegisterWidgets.h"
#include "ui/wiki/Wiki.h"

namespace Qel::Quarvo {

Screens::Screens(IServiceLocator& container, UIManager& manager)
    : _container(container), _manager(manager), _tutorial(container) {
  // The engine now holds a pointer to this object, which the destructor must take back.
  Engine::Ui::SetTextSource(this);
  RegisterGameWidgets();
  // Without the template the game runs on without a loading screen: _loading stays empty, which
  // the destructor allows for.
  if (const Engine::TemplatePtr loading = Engine::Resources::Load<Engine::Template>("UI/LoadingScreen")) {
    _loading = Engine::Instantiate(*loading);
    // The loading screen also covers the change from one scene to the next, so it must not go with
    // the old one.
    _loading->KeepAcrossScenes();
    _loading->Add<LoadingView>(manager);
  }
  RegisterBlueprints(manager, container);
  RegisterChat(manager, container);
  RegisterDialogs(manager);
  RegisterFurniture(manager, container);
  RegisterHud(manager, container);
  RegisterInventory(manager, container);
  RegisterMap(manager, container);
  RegisterMarkers(manager, container);
  RegisterMenu(manager, container);
  RegisterModeration(manager, container);
  RegisterOnline(manager, container);
  RegisterQuests(manager, container);
  RegisterRounds(manager, container);
  RegisterSession(manager, container);
  RegisterSettings(manager, container);
  RegisterSharing(manager, container);
  RegisterTrade(manager, container);
  RegisterWiki(manager, container);

  // Subscribed after the registrations, because a handler such as OnInjectedGame asks the manager
  // for a panel that must be known by then.
  _subscriptions.Add<&Screens::OnClicked>(Engine::Ui::Clicked, this);
  _subscriptions.Add<&Screens::OnBack>(Engine::Input::BackPressed, this);
  _subscriptions.Add<&Screens::OnInjectedGame>(_container.InjectedGame, this);
  _subscriptions.Add<&Screens::OnBannerAppearingChanged>(_container.AdvertisingController()->OnBannerAppearingChanged,
                                                         this);
  _subscriptions.Add<&Screens::OnLanguageChanged>(_container.LocalizationController()->LanguageChanged, this);
}

Screens::~Screens() {
  // Cleared first, so that no event calls a handler while the rest is taken down.
  _subscriptions.Clear();
  // Destroyed at once, as the LoadingView on it holds a reference to the manager and must not
  // update after that is gone.
  if (_loading) Engine::DestroyNow(_loading);
  Engine::Ui::SetTextSource(nullptr);
}

std::string Screens::Text(std::string_view id) {
  // An id that names a UIElement gives its description from the localization controller. Any other
  // id comes back unchanged, so plain words can stand where an id is expected.
  const std::optional<UIElement> element = KitloCore::FromName<UIElement>(id);
  return element ? _container.LocalizationController()->GetDescription(*element) : std::string(id);
}

void Screens::OnClicked(Engine::Control& control) {
  // There may be no sound manager, and then the click stays silent. Controls other than buttons
  // make no sound here.
  ISoundManager* sounds = _container.SoundsManager();
  if (sounds && dynamic_cast<Engine::Button*>(&control)) sounds->PlayButtonClick();
}

void Screens::OnBack() { _manager.RaiseBackClicked(true); }

void Screens::OnInjectedGame() {
  PlayerHUDPanelOptions hud;
  // The player is looked up when the event comes, so each game gets its own.
  hud.Player = LocalPlayer(_container);
  _manager.Show(PanelType::PlayerHUDPanel, std::move(hud));
}

void Screens::OnLanguageChanged() { Engine::Ui::RefreshTexts(); }

void Screens::OnBannerAppearingChanged() {
  // The height is divided by the scale of the interface: 100 at a scale factor of 2 gives the
  // manager 50. The cast keeps the fraction.
  _manager.SetBannerHeight(float(_container.AdvertisingController()->BannerHeight()) / Engine::Ui::ScaleFactor());
}

}  // namespace Qel::Quarvo
