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
    Watched,  // the reward is earned
    Closed,
    ClosedEarly  // before its end
  };
  struct Account {
    std::string Key, UserId;
    std::vector<std::string> DisabledNetworks;
    std::vector<std::pair<Kind, std::string>> Places;  // the kinds that may be shown, with their ids
  };

  Event<Kind, Sign> Happened;  // raised on any thread

  virtual ~IAds() = default;
  virtual bool IsAvailable() const = 0;
  virtual void Start(const Account& account) = 0;  // nothing is loaded before
  virtual bool IsReady(Kind kind) const = 0;
  virtual void Cache(Kind kind) = 0;  // loads one
  virtual bool Show(Kind kind) = 0;   // false: none will appear, and nothing more happens
  virtual void Hide(Kind kind) = 0;
  virtual int BannerHeight() const = 0;  // pixels
};

class NoAds final : public IAds {
 public:
  bool IsAvailable() const override { return false; }
  void Start(const Account&) override {}
  bool IsReady(Kind) const override { return false; }
  void Cache(Kind) override {}
  bool Show(Kind) override { return false; }
  void Hide(Kind) override {}
  int BannerHeight() const override { return 0; }
};

}  // namespace Qel::Engine
