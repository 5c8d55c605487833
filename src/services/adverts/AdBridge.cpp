/*
 * Stands between a caller and the advert port: calls go to the port for one of two kinds, and
 * OnSign turns the port's signs into the events that the caller listens to. Init has to come
 * first, because the calls that make, load, show, measure or destroy an advert ask IsInitialized
 * before they touch the port. An advert is created, then loaded, then shown, and the end of a load
 * is told by an event and not by a return value.
 */
#include "services/adverts/AdBridge.h"

#include <cmath>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"

namespace Qel::Quarvo {

using Kind = Engine::IAds::Kind;
using Sign = Engine::IAds::Sign;

namespace {

// Rounds to the nearest unit: at 320 pixels per inch, 100 pixels give 50.
int ToInches160(int pixels) { return int(std::lround(float(pixels) * 160 / Engine::Device::Info().PixelsPerInch)); }

}  // namespace

void AdBridge::Init(const std::string& apiKey) {
  _ads->Start({.Key = apiKey});
  _isInitialized = true;
  // One routine is made here and kept, and CreateBanner starts this same one for each new banner.
  _refreshBanner = RefreshBanner();
}

bool AdBridge::IsInitialized() const {
  if (!_isInitialized) Core::DebugQel::LogError("The bridge to the adverts is not initialized");
  return _isInitialized;
}

// A kind other than Banner is handled as the interstitial.
void AdBridge::OnSign(Kind kind, Sign sign) {
  const bool isBanner = kind == Kind::Banner;
  switch (sign) {
    case Sign::Loaded:
      return (isBanner ? BannerLoaded : InterstitialLoaded).Raise();
    case Sign::NotLoaded:
      return (isBanner ? BannerFailedToLoad : InterstitialFailedToLoad).Raise(_ads->Fault(kind));
    case Sign::LeftApplication:
      return (isBanner ? BannerLeftApplication : InterstitialLeftApplication).Raise();
    case Sign::Clicked:
      if (isBanner) BannerOpened.Raise();
      return;
    // An interstitial raises two events here, Opened before Shown, while a banner raises none.
    case Sign::Shown:
      if (isBanner) return;
      InterstitialOpened.Raise();
      return InterstitialShown.Raise();
    case Sign::Closed:
    case Sign::ClosedEarly:
      if (isBanner) return BannerClosed.Raise();
      InterstitialClosed.Raise();
      return InterstitialDismissed.Raise();
    default:
      return;
  }
}

// --- Banner

void AdBridge::CreateBanner(const std::string& bannerId, AdPosition position, AdSize size) {
  if (!IsInitialized()) return;
  _ads->Create(Kind::Banner, bannerId, {position, size.Width, size.Height});
  // Ends the refresh of an earlier banner, so that two never run side by side. It stays ended if
  // EnableBannerRefresh is off.
  _refreshing.Stop();
  if (EnableBannerRefresh) _refreshing = Engine::Application::Current().Routines().Start(_refreshBanner, _life.Ref());
}

Engine::Routine AdBridge::RefreshBanner() {
  for (;;) {
    // The wait comes before the load, because the caller loads a new banner itself. The loop has
    // no end of its own and relies on _refreshing and _life.
    co_await Engine::RealSeconds(BannerRefreshTime);
    Core::DebugQel::Log("REFRESH BANNER");
    LoadBanner();
  }
}

void AdBridge::LoadBanner() {
  if (IsInitialized()) _ads->Cache(Kind::Banner);
}
bool AdBridge::ShowBanner() { return IsInitialized() && _ads->Show(Kind::Banner); }
void AdBridge::HideBanner() {
  if (IsInitialized()) _ads->Hide(Kind::Banner);
}
void AdBridge::DestroyBanner() {
  if (IsInitialized()) _ads->Destroy(Kind::Banner);
}

int AdBridge::GetBannerWidthInPixels() const { return IsInitialized() ? _ads->BannerWidth() : 0; }
int AdBridge::GetBannerHeightInPixels() const { return IsInitialized() ? _ads->BannerHeight() : 0; }
int AdBridge::GetBannerWidth() const { return ToInches160(GetBannerWidthInPixels()); }
int AdBridge::GetBannerHeight() const { return ToInches160(GetBannerHeightInPixels()); }

// --- Interstitial

void AdBridge::CreateInterstitial(const std::string& interstitialId) {
  if (IsInitialized()) _ads->Create(Kind::Interstitial, interstitialId, {});
}
void AdBridge::LoadInterstitial() {
  if (IsInitialized()) _ads->Cache(Kind::Interstitial);
}
bool AdBridge::InterstitialReady() const { return IsInitialized() && _ads->IsReady(Kind::Interstitial); }
// False means that nothing was shown, be it for want of Init, of a loaded advert or by the port's
// refusal.
bool AdBridge::ShowInterstitial() { return InterstitialReady() && _ads->Show(Kind::Interstitial); }
void AdBridge::DestroyInterstitial() {
  if (IsInitialized()) _ads->Destroy(Kind::Interstitial);
}

}  // namespace Qel::Quarvo
