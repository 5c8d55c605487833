/*
 * Registers the trade and item shop screens with the UI manager, and their pooled rows with the
 * container.
 */
#include "ui/trade/Trade.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "ui/framework/UIManager.h"
#include "ui/trade/ItemShopPanels.h"
#include "ui/trade/TradePanel.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

void RegisterTrade(UIManager& screens, IServiceLocator& container) {
  PooledBanner<BargainViewer>::Register(container);
  PooledBanner<NewShopItemViewer>::Register(container);
  screens.Register<TradePanel>(container);
  screens.Register<ItemShopEggWarsPanel>(container);
  // The survival shop exists only if there is a net service at this moment.
  if (container.NetRoot()->HasService()) screens.Register<ItemShopSurvivalPanel>(container);
}

}  // namespace Qel::Quarvo
