#include "ui/online/AdBridgeTest.h"

#include "engine/frame/Application.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "services/adverts/AdBridge.h"

namespace Qel::Quarvo {

using Kind = Engine::IAds::Kind;
using Sign = Engine::IAds::Sign;

AdBridgeTest::AdBridgeTest() = default;
AdBridgeTest::~AdBridgeTest() = default;

void AdBridgeTest::Tell(const char* label, const std::string& text) {
  Engine::Ref<Engine::Label> target;
  Engine::Bind(Engine::ObjectRef(&Object()), label, target);
  if (target) target->SetPlainText(text);
}

void AdBridgeTest::OnStart() {
  const auto& ads = Engine::Application::Current().Ports().Ads;
  _bridge = std::make_unique<AdBridge>(ads);
  ads->Start({.Places = {{Kind::Banner, ""}, {Kind::Interstitial, ""}}});
  _subscriptions.push_back(_bridge->Happened().Subscribe([this](Kind kind, Sign sign) { OnSign(kind, sign); }));
  _bridge->CreateBanner();
  _bridge->CreateInterstitial();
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

void AdBridgeTest::OnSign(Kind kind, Sign sign) {
  if (kind != Kind::Banner && kind != Kind::Interstitial) return;
  const bool isBanner = kind == Kind::Banner;
  const std::string name = isBanner ? "Banner" : "Interstitial";
  const char* label = isBanner ? "BannerText" : "InterstitialText";
  if (sign == Sign::Loaded) Tell(label, name + " loaded");
  if (sign == Sign::NotLoaded) Tell(label, name + " failed to load");
  if (sign == Sign::Clicked) Tell(label, name + " opened");
  if (sign != Sign::Closed && sign != Sign::ClosedEarly) return;
  Tell(label, name + " closed");
  if (!isBanner) _bridge->LoadInterstitial();
}

}  // namespace Qel::Quarvo
