// One banner and one interstitial at a time, which the caller makes, loads, shows and destroys. The banner is loaded
// anew from time to time. Before Init every call only logs an error. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/platform/ports/IAds.h"
#include "services/adverts/BannerSize.h"

namespace Qel::Quarvo {

using AdPosition = Engine::IAds::Position;

class AdBridge {
 public:
  static constexpr int BannerRefreshTime = 60;  // s

  explicit AdBridge(std::shared_ptr<Engine::IAds> ads) : _ads(std::move(ads)) {}

  bool EnableBannerRefresh = false;                                                 // from the next CreateBanner on
  Engine::Event<> BannerLoaded, BannerOpened, BannerClosed, BannerLeftApplication;  // opened: by a click
  Engine::Event<> InterstitialLoaded, InterstitialOpened, InterstitialShown, InterstitialClosed, InterstitialDismissed,
      InterstitialLeftApplication;
  Engine::Event<const std::string&> BannerFailedToLoad, InterstitialFailedToLoad;  // with the reason

  void Init(const std::string& apiKey);
  void OnSign(Engine::IAds::Kind kind, Engine::IAds::Sign sign);  // news from the system's adverts

  void CreateBanner(const std::string& bannerId, AdPosition position, AdSize size);
  void LoadBanner();
  bool ShowBanner();
  void HideBanner();
  void DestroyBanner();
  int GetBannerWidth() const;  // 1/160 inch
  int GetBannerHeight() const;
  int GetBannerWidthInPixels() const;
  int GetBannerHeightInPixels() const;

  void CreateInterstitial(const std::string& interstitialId);
  void LoadInterstitial();
  bool InterstitialReady() const;
  bool ShowInterstitial();
  void DestroyInterstitial();

 private:
  bool IsInitialized() const;
  Engine::Routine RefreshBanner();

  const std::shared_ptr<Engine::IAds> _ads;
  bool _isInitialized = false;
  Engine::Routine _refreshBanner;  // reloads the banner from time to time, and at once when it is started again
  Engine::RunRef _refreshing;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
