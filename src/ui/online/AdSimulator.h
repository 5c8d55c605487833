// Adverts without a network, for trying what comes with them: `./play --adverts`. A banner is a strip at an edge, the
// others cover the screen until they are closed. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/platform/ports/IAds.h"
#include "engine/scene/Ref.h"
#include "ui/widgets/AspectRatioHelper.h"

namespace Qel::Quarvo {

class AdSimulator final : public Engine::IAds {
 public:
  AdSimulator();
  ~AdSimulator() override;

  Engine::Event<> AspectRatioChanged, OnInterstitialClosed, OnRewardedVideoClosed;

  void EnableBanner(bool isShown) { Enable("Banner", isShown); }
  void EnableInterstitial(bool isShown) { Enable("Interstitial", isShown); }
  void EnableVideo(bool isShown) { Enable("Video", isShown); }
  static void TriggerShowBanner();  // as the game would do it
  static void TriggerHideBanner();

  bool IsAvailable() const override { return true; }
  void Start(const Account& account) override;
  bool IsReady(Kind kind) const override { return kind != Kind::Skippable; }
  void Cache(Kind kind) override { Happened.Raise(kind, Sign::Loaded); }
  bool Show(Kind kind) override;
  void Hide(Kind kind) override;
  void Create(Kind kind, const std::string& id, const Layout& layout) override;
  void Destroy(Kind kind) override { Hide(kind); }
  int BannerWidth() const override;
  int BannerHeight() const override;
  std::string Fault(Kind) const override { return {}; }

 private:
  void Build();
  void Enable(const char* part, bool isShown);
  void Close(Kind kind, Sign end);
  void OnResized();

  static constexpr float BANNER_HEIGHT = 112;  // units

  Engine::Vec2 _bannerSize{0, BANNER_HEIGHT};  // width 0: that of the screen
  Engine::ObjectRef _root;
  std::vector<Engine::Subscription> _clicks;
  Engine::Subscription _resized;
  AspectRatioHelper::AspectRatio _aspectRatio{};
};

}  // namespace Qel::Quarvo
