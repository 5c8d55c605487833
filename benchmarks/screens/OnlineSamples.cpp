/*
 * Lists the samples of the online panels, which are all shown in the menu and opened without
 * options.
 */
#include "benchmarks/screens/Samples.h"
#include "ui/framework/UIManager.h"
#include "ui/online/SocialSharingPanel.h"

namespace Qel::Quarvo {

std::vector<Sample> OnlineSamples() {
  // The inner function captures the type by value, because it lives on in the Sample after this
  // call has ended.
  auto plain = [](PanelType type, const char* name) {
    return Sample{type, name, Sample::Place::Menu,
                  [type](UIManager& screens, IServiceLocator&) { screens.Show(type); }};
  };
  // The purse cannot use plain: it is listed under CoinsPanel but opens GameModePanel.
  return {
      {PanelType::CoinsPanel, "purse", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameModePanel); }},
      plain(PanelType::DailyRewardPanel, "gift"),
      plain(PanelType::GoldShopPanel, "too few coins"),
      plain(PanelType::InfoPanel, "links"),
      plain(PanelType::NewsPanel, "with a picture"),
      plain(PanelType::PromoPanel, "without a picture"),
      plain(PanelType::RateUsPanel, "question"),
      plain(PanelType::RewardedVideoClaimPanel, "reward"),
      plain(PanelType::RewardedVideoWatchPanel, "offer"),
      plain(PanelType::SocialSharingPanel, "without a picture"),
  };
}

}  // namespace Qel::Quarvo
