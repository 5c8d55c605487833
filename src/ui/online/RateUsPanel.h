// Asks now and then how the player likes the game, until he has said it.
#pragma once

#include <functional>

#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/PrefComponent.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct RateUsPanelOptions : PanelOptions {
  std::function<void()> OnRateUsClosed;  // once: he has answered, or does not want to
};

class RateUsPanel final : public Panel, public IPlayTestRateUsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::RateUsPanel;
  explicit RateUsPanel(IServiceLocator& container) : _container(container) {}

  static constexpr int TimesToShow = 5;
  static bool CanShow();                    // from the fifth start on
  static IntPrefComponent& StartedTimes();  // starts of the game since the player wanted to be asked later
  static BoolPrefComponent& NeverShow();    // he has rated it

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  bool AddToOpeningHistory() const override { return false; }
  bool ComesByItself() const override { return true; }
  void Open(PanelParams options) override;
  bool OnSystemBack() override;

  // For scripted play.
  void ClickLater() override { PressPart("Later"); }
  void PutRating(int starsCount) override { StarsButtonClick(starsCount - 1); }

 protected:
  void OnCreate() override;

 private:
  void OnLaterClicked();
  void StarsButtonClick(int buttonindex);
  void OpenURL(int stars);
  void OpenURL(const std::string& url, int stars, Analytics::RateUsResult result);
  void Finish();
  Engine::Routine FinishLater();
  void ShowStars(int count);

  IServiceLocator& _container;
  std::function<void()> _onClosed;  // empty when it has run
  bool _isRated = false;
};

}  // namespace Qel::Quarvo
