#include "ui/trade/Trade.h"

#include "ui/framework/UIManager.h"
#include "ui/trade/TradePanel.h"

namespace Qel::Quarvo {

void RegisterTrade(UIManager& screens, IServiceLocator& container) { screens.Register<TradePanel>(container); }

}  // namespace Qel::Quarvo
