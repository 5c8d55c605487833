// Advertisements. Main thread, except Happened.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/Event.h"

namespace Qel::Engine {

class IAds {
 public:
  enum class Kind : uint8_t { Interstitial, Skippable, Rewarded, Banner };
  enum class Sign : uint8_t {
    Loaded,
    NotLoaded,
    Expired,  // what was loaded cannot be shown any more
    Shown,
    NotShown,
    Clicked,
    Watched,          // the reward is earned
    LeftApplication,  // the ad has opened its link in another program
    Closed,
    ClosedEarly  // before its end
  };
  enum class Position : uint8_t { Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight, Center };
  struct Layout {  // of a banner
    Position Place = Position::Top;
    int Width = -1, Height = -1;  // 1/160 inch; below 0: as the network likes
  };
  struct Account {
    std::string Key, UserId;
    std::vector<std::string> DisabledNetworks;
    std::vector<std::pair<Kind, std::string>> Places;  // the kinds that may be shown, with their ids
  };

  Event<Kind, Sign> Happened;  // raised on any thread

  virtual ~IAds() = default;
  virtual bool IsAvailable() const = 0;
  virtual void Start(const Account& account) = 0;  // no ads are loaded before
  virtual bool IsReady(Kind kind) const = 0;
  virtual void Cache(Kind kind) = 0;  // loads an ad in advance
  virtual bool Show(Kind kind) = 0;   // false: none will appear, and nothing more happens
  virtual void Hide(Kind kind) = 0;

  // Makes an advertisement with another id or layout than those of Start. It replaces the last one of its kind.
  virtual void Create(Kind kind, const std::string& id, const Layout& layout) = 0;
  virtual void Destroy(Kind kind) = 0;

  virtual int BannerWidth() const = 0;  // pixels
  virtual int BannerHeight() const = 0;
  virtual std::string Fault(Kind kind) const = 0;  // why the last one could not be loaded
};

class NoAds final : public IAds {
 public:
  bool IsAvailable() const override { return false; }
  void Start(const Account&) override {}
  bool IsReady(Kind) const override { return false; }
  void Cache(Kind) override {}
  bool Show(Kind) override { return false; }
  void Hide(Kind) override {}
  void Create(Kind, const std::string&, const Layout&) override {}
  void Destroy(Kind) override {}
  int BannerWidth() const override { return 0; }
  int BannerHeight() const override { return 0; }
  std::string Fault(Kind) const override { return {}; }
};

}  // namespace Qel::Engine
