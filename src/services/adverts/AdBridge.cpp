#include "services/adverts/AdBridge.h"

#include "engine/frame/Application.h"

namespace Qel::Quarvo {

using Kind = Engine::IAds::Kind;

void AdBridge::CreateBanner() {
  _hasBanner = true;
  _refreshing.Stop();
  if (EnableBannerRefresh) _refreshing = Engine::Application::Current().Routines().Start(RefreshBanner(), _life.Ref());
}

Engine::Routine AdBridge::RefreshBanner() {
  constexpr float BANNER_REFRESH_TIME = 60;  // s
  for (;;) {
    co_await Engine::RealSeconds(BANNER_REFRESH_TIME);
    LoadBanner();
  }
}

void AdBridge::LoadBanner() {
  if (_hasBanner) _ads->Cache(Kind::Banner);
}
bool AdBridge::ShowBanner() { return _hasBanner && _ads->Show(Kind::Banner); }
void AdBridge::HideBanner() { _ads->Hide(Kind::Banner); }
void AdBridge::DestroyBanner() {
  _refreshing.Stop();
  HideBanner();
  _hasBanner = false;
}

void AdBridge::LoadInterstitial() {
  if (_hasInterstitial) _ads->Cache(Kind::Interstitial);
}
bool AdBridge::InterstitialReady() const { return _hasInterstitial && _ads->IsReady(Kind::Interstitial); }
bool AdBridge::ShowInterstitial() { return InterstitialReady() && _ads->Show(Kind::Interstitial); }

}  // namespace Qel::Quarvo
