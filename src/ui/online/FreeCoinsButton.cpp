/*
 * Shows a button that offers coins for a video while one can be watched, and hides it otherwise.
 * Creation hides the object and listens for the menu and the game being injected or ejected. Each
 * injection renews the subscriptions to the adverts and the connection, and their events all end
 * in one method that works out the visibility afresh. A press opens the watch panel.
 */
#include "ui/online/FreeCoinsButton.h"

#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "kitlo/Utils.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/INetRoot.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void FreeCoinsButton::OnCreate() {
  Object().SetActive(false);
  if (const auto button = Object().Find<Engine::Button>(true)) _click = Offer(*button);
  IServiceLocator& services = *IServiceLocator::Instance;
  // Asked once, so the panels must be registered before this is created. Without the watch panel
  // there are no subscriptions to phases, and the object stays hidden.
  if (!UIManager::Instance().Has(PanelType::RewardedVideoWatchPanel)) return;
  _phases.Add<&FreeCoinsButton::Init>(services.InjectedMenu, this);
  _phases.Add<&FreeCoinsButton::Init>(services.InjectedGame, this);
  _phases.Add<&FreeCoinsButton::DetachEvents>(services.EjectedMenu, this);
  _phases.Add<&FreeCoinsButton::DetachEvents>(services.EjectedGame, this);
}

Engine::Subscription FreeCoinsButton::Offer(Engine::Button& button) {
  return button.Clicked.Subscribe([] { UIManager::Instance().Show(PanelType::RewardedVideoWatchPanel); });
}

void FreeCoinsButton::OnDestroy() {
  _phases.Clear();
  _events.Clear();
}

void FreeCoinsButton::Init() {
  IServiceLocator& services = *IServiceLocator::Instance;
  IAdvertisingController& adverts = *services.AdvertisingController();
  // Menu and game both lead here. Clearing first keeps a second injection from subscribing every
  // handler twice.
  _events.Clear();
  _events.Add<&FreeCoinsButton::ActivateRewardedVideoButton>(adverts.OnRewardVideoLoad, this);
  _events.Add<&FreeCoinsButton::ActivateRewardedVideoButton>(adverts.OnRewardVideoClosed, this);
  _events.Add<&FreeCoinsButton::ActivateRewardedVideoButton>(adverts.OnRewardVideoWatch, this);
  _events.Add<&FreeCoinsButton::OnInternetConnectionStatusChanged>(services.NetRoot()->InternetConnectionStatusChanged,
                                                                   this);
  // The events tell only of changes, so the present state is read once here.
  ActivateRewardedVideoButton();
}

void FreeCoinsButton::ActivateRewardedVideoButton() {
  const IServiceLocator& services = *IServiceLocator::Instance;
  const IAdvertisingController& adverts = *services.AdvertisingController();
  const GameData* game = services.GameData();
  // One failed condition is enough to hide the object. Without game data, as may be in the menu,
  // the test for a minigame world is passed over.
  Object().SetActive(services.NetRoot()->HasInternetConnection() && adverts.IsRewardedVideoReady() &&
                     adverts.IsRewardedVideoEnabled() && adverts.CanShowRewardVideo() &&
                     !(game && KitloCore::IsMinigameWorld(game->WorldData.MultiplayerType)));
}

void FreeCoinsButton::ClickFretCoins() {
  if (const auto button = Object().Find<Engine::Button>(true)) button->Press();
}

void GoldShopFreeCoinsButton::OnCreate() {
  FreeCoinsButton::OnCreate();
  Engine::Ref<Engine::Button> watch;
  Engine::Bind(Engine::ObjectRef(&Object()), "Watch", watch);
  if (watch) _watchClick = Offer(*watch);
}

}  // namespace Qel::Quarvo
