/*
 * Wires the advert bridge to labels and buttons. Signs from the platform's advert port go into the
 * bridge, the bridge's events come out as label texts, and clicks call its operations. OnStart
 * subscribes before it initialises the bridge, so that events raised during the setup are not
 * missed.
 */
#include "ui/online/AdBridgeTest.h"

#include "engine/frame/Application.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "services/adverts/AdBridge.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"

namespace Qel::Quarvo {

AdBridgeTest::AdBridgeTest() = default;
// Defined here because the header only declares AdBridge, and destroying the unique_ptr needs the
// whole type. The subscriptions are declared after the bridge and are therefore destroyed before
// it.
AdBridgeTest::~AdBridgeTest() = default;

void AdBridgeTest::Tell(const char* label, const std::string& text) {
  Engine::Ref<Engine::Label> target;
  Engine::Bind(Engine::ObjectRef(&Object()), label, target);
  // A scene without this label is accepted; the text is dropped.
  if (target) target->SetPlainText(text);
}

void AdBridgeTest::OnStart() {
  const auto& ads = Engine::Application::Current().Ports().Ads;
  _bridge = std::make_unique<AdBridge>(ads);
  _subscriptions.push_back(ads->Happened.Subscribe([this](auto kind, auto sign) { _bridge->OnSign(kind, sign); }));
  // `label` and `text` are kept as pointers, so callers pass literals. tellFault copies its text,
  // to which the reason is appended for each event.
  auto tell = [this](auto& event, const char* label, const char* text) {
    _subscriptions.push_back(event.Subscribe([this, label, text] { Tell(label, text); }));
  };
  auto tellFault = [this](auto& event, const char* label, std::string text) {
    _subscriptions.push_back(event.Subscribe([this, label, text](const std::string& why) { Tell(label, text + why); }));
  };
  tell(_bridge->BannerLoaded, "BannerText", "Banner loaded");
  tell(_bridge->BannerOpened, "BannerText", "Banner opened");
  tell(_bridge->BannerClosed, "BannerText", "Banner closed");
  tell(_bridge->InterstitialLoaded, "InterstitialText", "Interstitial loaded");
  tell(_bridge->InterstitialClosed, "InterstitialText", "Interstitial closed");
  tellFault(_bridge->BannerFailedToLoad, "BannerText", "Banner failed to load. Reason ");
  tellFault(_bridge->InterstitialFailedToLoad, "InterstitialText", "Interstitial failed to load. Reason ");
  // Closing one interstitial asks for the next, without the load button.
  _subscriptions.push_back(_bridge->InterstitialClosed.Subscribe([this] { _bridge->LoadInterstitial(); }));

  const IServiceLocator* services = IServiceLocator::Instance;
  // Without services, default settings are used, so the screen also starts on its own.
  const auto ids = services ? services->NetRoot()->Settings().Ads : decltype(OnlineSettings::Ads)();
  _bridge->Init(ids.Key);
  _bridge->CreateBanner(ids.TabletBanner, AdPosition::Top, BANNER_728X90);
  _bridge->CreateInterstitial(ids.Interstitial);
  // Written after the Create calls, so these texts replace what an event may have put there
  // meanwhile.
  Tell("BannerText", "Banner created");
  Tell("InterstitialText", "Interstitial created");
  auto bind = [this](const char* name, auto run) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(Engine::ObjectRef(&Object()), name, button);
    if (button) _subscriptions.push_back(button->Clicked.Subscribe([this, run] { run(*_bridge); }));
  };
  bind("LoadBanner", [](AdBridge& bridge) { bridge.LoadBanner(); });
  bind("ShowBanner", [](AdBridge& bridge) { bridge.ShowBanner(); });
  bind("HideBanner", [](AdBridge& bridge) { bridge.HideBanner(); });
  bind("DestroyBanner", [](AdBridge& bridge) { bridge.DestroyBanner(); });
  bind("LoadInterstitial", [](AdBridge& bridge) { bridge.LoadInterstitial(); });
  bind("ShowInterstitial", [](AdBridge& bridge) { bridge.ShowInterstitial(); });
}

}  // namespace Qel::Quarvo
