// Advertisements. Main thread.
#pragma once
#include <cstdint>
#include <functional>

namespace Qel::Engine {

class IAds {
 public:
  enum class Kind : uint8_t { Interstitial, Skippable, Rewarded, Banner };
  enum class Result : uint8_t { Seen, Skipped, Failed };

  virtual ~IAds() = default;
  virtual bool IsAvailable() const = 0;
  virtual bool IsReady(Kind kind) const = 0;
  virtual void Cache(Kind kind) = 0;
  virtual void Show(Kind kind, std::function<void(Result)> done) = 0;
  virtual void Hide(Kind kind) = 0;
  virtual int BannerHeight() const = 0;  // pixels
};

class NoAds final : public IAds {
 public:
  bool IsAvailable() const override { return false; }
  bool IsReady(Kind) const override { return false; }
  void Cache(Kind) override {}
  void Show(Kind, std::function<void(Result)> done) override {
    if (done) done(Result::Failed);
  }
  void Hide(Kind) override {}
  int BannerHeight() const override { return 0; }
};

}  // namespace Qel::Engine
