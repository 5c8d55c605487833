/*
 * Sells an instant build and reports back through callbacks. The balance is checked on the spot;
 * after that a spinner covers the wait for the service, and either answer first closes it and
 * frees the caller's screen. A taken payment is then reported and the plan built, while a failure
 * shows a notice for a lost connection or too few coins.
 */
#include "ui/blueprints/InstantBuild.h"

#include "blueprints/model/Blueprint.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetRoot.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

bool HasCoins(const IServiceLocator& container) { return container.NetRoot() && container.NetRoot()->HasService(); }

bool BuyInstantBuild(IServiceLocator& container, const std::string& plan, std::function<void()> build,
                     std::function<void()> ended) {
  UIManager& screens = UIManager::Instance();
  if (!container.CoinsController()->CanBuyProduct(Blueprint::InstantPlacePrice)) {
    screens.Show(PanelType::GoldShopPanel);
    return false;
  }
  // Both callbacks hold a copy of this, so `ended` outlives the call.
  const auto end = [&screens, ended = std::move(ended)] {
    screens.SpinnerPanel.Close();
    ended();
  };
  screens.SpinnerPanel.Open({.Mode = Spinner::VisibilityMode::WithUnblockedHeader});
  container.CoinsController()->BuyInstantBuild(
      [&container, plan, build = std::move(build), end](int32_t coins) {
        // The caller's state is restored before `build` runs: PlaceBlueprintPanel lets go of its
        // box first and then finishes the place.
        end();
        if (IAnalyticsReporter* reporter = container.AnalyticsReporter())
          reporter->SendCoinsSpentBlueprint(coins, plan, Analytics::BlueprintPurchaseType::InstantBuild);
        build();
      },
      [&screens, end](int64_t status, const ErrorViewModel& error) {
        end();
        if (status == IRestApiClient::HttpErrorCode) screens.ShowNotice(UIElement::NoInternetConnection);
        if (error.Has(ErrorCode::NotEnoughCoins)) screens.ShowNotice(UIElement::BuyProductNotEnoughCoins);
      });
  return true;
}

}  // namespace Qel::Quarvo
