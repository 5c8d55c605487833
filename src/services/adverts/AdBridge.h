// One banner and one interstitial at a time, made, loaded, shown and given up by hand. The banner is loaded anew every
// 60 seconds. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/platform/ports/IAds.h"

namespace Qel::Quarvo {

class AdBridge {
 public:
  explicit AdBridge(std::shared_ptr<Engine::IAds> ads) : _ads(std::move(ads)) {}

  bool EnableBannerRefresh = false;
  Engine::Event<Engine::IAds::Kind, Engine::IAds::Sign>& Happened() { return _ads->Happened; }

  void CreateBanner();
  void LoadBanner();
  bool ShowBanner();
  void HideBanner();
  void DestroyBanner();

  void CreateInterstitial() { _hasInterstitial = true; }
  void LoadInterstitial();
  bool InterstitialReady() const;
  bool ShowInterstitial();
  void DestroyInterstitial() { _hasInterstitial = false; }

 private:
  Engine::Routine RefreshBanner();

  const std::shared_ptr<Engine::IAds> _ads;
  bool _hasBanner = false, _hasInterstitial = false;
  Engine::RunRef _refreshing;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
