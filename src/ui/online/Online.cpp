/*
 * Registers the online components and panels and gives the menu its hooks for signing in and for
 * the rating question. Components are registered in every case, but panels only where what they
 * need is there: a service, adverts or a store page. Other code can then ask the UIManager whether
 * a panel exists, as FreeCoinsButton does on creation, so this has to run before such objects are
 * made.
 */
#include "ui/online/Online.h"

#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/ports/IAds.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/Template.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/INetRoot.h"
#include "ui/framework/UIManager.h"
#include "ui/online/AdBridgeTest.h"
#include "ui/online/CoinsPanel.h"
#include "ui/online/DailyRewardPanel.h"
#include "ui/online/FreeCoinsButton.h"
#include "ui/online/GoldShopPanel.h"
#include "ui/online/InfoPanel.h"
#include "ui/online/Links.h"
#include "ui/online/NewsPanel.h"
#include "ui/online/OlderWindows.h"
#include "ui/online/PromoPanel.h"
#include "ui/online/RateUsPanel.h"
#include "ui/online/RewardedVideoPanels.h"
#include "ui/online/SocialSharingPanel.h"

namespace Qel::Quarvo {

namespace {

// Tells whether the question was shown. If so, GameModePanel is opened by the callback once the
// question is closed.
bool ShowRateUsIfDue(UIManager& screens) {
  if (!RateUsPanel::CanShow()) return false;
  RateUsPanelOptions question;
  question.OnRateUsClosed = [&screens] { screens.Show(PanelType::GameModePanel); };
  screens.Show(PanelType::RateUsPanel, std::move(question));
  return true;
}

}  // namespace

void RegisterOnline(UIManager& screens, IServiceLocator& container) {
  Engine::RegisterComponent<AdBridgeTest>("AdBridgeTest");
  Engine::RegisterComponent<DailyRewardButtonView>("DailyRewardButtonView");
  Engine::RegisterComponent<DailyRewardElementView>("DailyRewardElementView");
  Engine::RegisterComponent<FreeCoinsButton>("FreeCoinsButton");
  Engine::RegisterComponent<GoldShopFreeCoinsButton>("GoldShopFreeCoinsButton");
  Engine::RegisterComponent<InfoPanelOld>("InfoPanelOld");
  Engine::RegisterComponent<PromoIcon>("PromoIcon");
  Engine::RegisterComponent<SocialSharingButton>("SocialSharingButton");
  Engine::RegisterComponent<URLButton>("URLButton");
  screens.Register<SocialSharingPanel>();

  // Runs later, when the menu calls it, and holds the container by reference, so the container
  // must outlive the hook. Adverts are started whether or not a sign-in follows.
  screens.MenuEntry.SignIn = [&container] {
    container.AdvertisingController()->Init(true, true, true, true);
    IGameServicesController& services = *container.GameServicesController();
    if (services.IsAvailable() && services.ShouldBeSignedIn()) services.SignIn(false);
  };
  const INetRoot& net = *container.NetRoot();
  const bool hasAdverts = Engine::Application::Current().Ports().Ads->IsAvailable();
  if (net.HasService()) {
    screens.Register<CoinsPanel>(container);
    screens.Register<DailyRewardPanel>(container);
    screens.Register<GoldShopPanel>();
    screens.Register<InfoPanel>(container);
    screens.Register<NewsPanel>(container);
    screens.Register<PromoPanel>(container);
  }
  // A rewarded video needs both: adverts to show it and the service. With only one of them,
  // FreeCoinsButton finds no watch panel and stays hidden.
  if (net.HasService() && hasAdverts) {
    screens.Register<RewardedVideoClaimPanel>(container);
    screens.Register<RewardedVideoWatchPanel>(container);
  }
  // Does not depend on the service. Without a web address for the store, neither the panel nor the
  // hook is set, so the hook never opens a panel that is not registered.
  if (Engine::Http::IsWebAddress(net.Settings().StorePage)) {
    screens.Register<RateUsPanel>(container);
    screens.MenuEntry.ShowRateUsIfDue = [&screens] { return ShowRateUsIfDue(screens); };
  }
}

}  // namespace Qel::Quarvo
