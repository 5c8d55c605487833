/*
 * Counts the season's item in the player's backpack, counts down to the season's end and opens the
 * trade with the season's trader. Init hides the object or ties it to one player; from then on
 * backpack events refresh the count, and OnUpdate rewrites the timer when the minute changes.
 * ShowCount and Trade rely on the player that Init has set; Forget drops him together with the
 * subscriptions that call them.
 */
#include "ui/hud/SeasonEventsTradeButton.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "simulation/seasons/SeasonEventsController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void SeasonEventsTradeButton::Init(IClientPlayerController& player) {
  // Without this a second Init would leave the old subscriptions beside the new ones, and one that
  // hides the button would keep the former player.
  Forget();
  const SeasonEventsController* season = _container.SeasonEvents();
  const ItemPtr item = season ? season->ActiveItem() : nullptr;
  Object().SetActive(item && player.Backpack());
  if (!Object().IsActive()) return;
  _player = &player;
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Image> image;
  Engine::Bind(self, "Icon", image);
  Engine::Bind(self, "Count", _itemsCount);
  Engine::Bind(self, "Time", _endEventTimer);
  image->SetPicture(_container.ResourceManager()->GetItemIcon(item->ItemId, item->DecorId));
  // Counts the backpack anew instead of adding or subtracting, so the event's arguments are not
  // needed.
  const auto changed = [this](const ItemPtr&, int, bool) { ShowCount(); };
  _subscriptions.push_back(player.Backpack()->ItemAdded.Subscribe(changed));
  _subscriptions.push_back(player.Backpack()->ItemRemoved.Subscribe(changed));
  _subscriptions.push_back(Object().Find<Engine::Button>()->Clicked.Subscribe([this] { Trade(); }));
  ShowCount();
  OnUpdate();
}

void SeasonEventsTradeButton::Forget() {
  _subscriptions.clear();
  _player = nullptr;
  // OnUpdate never arrives at a negative number of minutes, so -1 makes its next run write the
  // text.
  _shownMinutes = -1;
}

void SeasonEventsTradeButton::ShowCount() {
  const ItemPtr& wanted = _container.SeasonEvents()->ActiveItem();
  _itemsCount->SetText(std::to_string(_player->Backpack()->GetItemsCount(
      [&](const Item& item) { return item.ItemId == wanted->ItemId && item.DecorId == wanted->DecorId; })));
}

// Shows the days, hours and minutes until the season ends.
void SeasonEventsTradeButton::OnUpdate() {
  if (!_player || !_container.SeasonEvents()) return;
  constexpr int64_t TICKS_A_MINUTE = 600'000'000;
  const int64_t left = _container.SeasonEvents()->EventEndDate() - Engine::Time::UtcTicks();
  // Past the end the difference is negative; the lower bound holds the timer at zero.
  const int64_t minutes = std::max<int64_t>(left / TICKS_A_MINUTE, 0);
  if (minutes == std::exchange(_shownMinutes, minutes)) return;
  // For 1565 minutes: 1565 / 1440 = 1 day, 26 % 24 = 2 hours and 1565 % 60 = 5 minutes, shown as
  // 01:02:05.
  _endEventTimer->SetText(FillText("{0:D2}:{1:D2}:{2:D2}", {minutes / 1440, minutes / 60 % 24, minutes % 60}));
}

void SeasonEventsTradeButton::Trade() {
  const Trader* trader = _container.SeasonEvents()->EventTrader();
  if (!trader) return;
  TradePanelOptions options;
  options.PlayerController = _player;
  options.Trader = HandleOf(*trader->Creature());
  UIManager::Instance().Show(PanelType::TradePanel, std::move(options));
}

}  // namespace Qel::Quarvo
