/*
 * Asks the online service for the season once a suitable world has been entered, and turns the
 * answer into things to gather. OnGameInjected sends the first request; a failed one only sets
 * _resendTick, and OnTick asks again when that tick is reached. An answer goes to Activate, which
 * looks the season up in SEASONS and builds the spawner and, for seasons with items, the event
 * trader. Answers reach the controller through a weak pointer to _self, so those that come after
 * OnGameEjected has dropped it do nothing.
 */
#include "simulation/seasons/SeasonEventsController.h"

#include "entities/species/village/EventTrader.h"
#include "helpers/game/LocalPlayer.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IRestApiClient.h"
#include "simulation/seasons/GatheringEvents.h"

namespace Qel::Quarvo {

using enum KitloCore::SeasonEventType;

namespace {

struct Season {
  KitloCore::SeasonEventType Type;
  ItemId Item;      // what players gather: EventItem lies on the ground, GiftBox is a block
  uint8_t DecorId;  // of a gift box: the first of four
};

// DecorId counts separately for the two kinds. Items use 0 to 5, one each; gift boxes go in steps
// of four because each season has four variants, so SpaceGiftBoxGathering covers 8 to 11.
constexpr Season SEASONS[] = {
    {ChristmasBellsItemGathering, ItemId::EventItem, 0}, {ChristmasGiftBoxGathering, ItemId::GiftBox, 0},
    {SpringGiftBoxGathering, ItemId::GiftBox, 4},        {SpaceGiftBoxGathering, ItemId::GiftBox, 8},
    {EasterEggsItemGathering, ItemId::EventItem, 1},     {ButterfliesItemGathering, ItemId::EventItem, 2},
    {CocktailsItemGathering, ItemId::EventItem, 3},      {IceCreamsItemGathering, ItemId::EventItem, 4},
    {TreasureChestsBoxGathering, ItemId::GiftBox, 12},   {HalloweenMobsAndItemGathering, ItemId::EventItem, 5},
};

}  // namespace

SeasonEventsController::SeasonEventsController(IServiceLocator& container)
    : _container(container), _self(std::make_shared<SeasonEventsController*>(this)) {
  // _phase lasts as long as the controller; _subscriptions holds what belongs to one game and is
  // cleared when that ends.
  _phase.Add<&SeasonEventsController::OnGameInjected>(container.InjectedGame, this);
  _phase.Add<&SeasonEventsController::OnGameEjected>(container.EjectedGame, this);
}

SeasonEventsController::~SeasonEventsController() = default;

Trader* SeasonEventsController::EventTrader() const {
  return _eventTrader ? dynamic_cast<Trader*>(_eventTrader->Controller()) : nullptr;
}

void SeasonEventsController::OnGameInjected() {
  const WorldData& world = _container.GameData()->WorldData;
  if (world.WorldType != KitloCore::WorldType::Endless || world.GameType != KitloCore::GameType::Survival ||
      !RulesOf(_container).SeasonsCome || !_container.RestApiClient())
    return;
  _subscriptions.Add<&SeasonEventsController::OnTick>(_container.VantorEvents()->OnTick, this);
  _isAwaited = true;
  SendRequest();
}

void SeasonEventsController::OnGameEjected() {
  _self.reset();
  _subscriptions.Clear();
  if (_eventRequest) _eventRequest->Cancel();
  _activeEvent.reset();
  _eventTrader.reset();
}

void SeasonEventsController::OnTick(int64_t tick) {
  if (_resendTick >= 0 && tick >= _resendTick) SendRequest();
}

void SeasonEventsController::SendRequest() {
  // Cleared first, so that OnTick does not ask again on the next tick, and so that a failure
  // reported during the call keeps the time it sets.
  _resendTick = -1;
  const std::weak_ptr<SeasonEventsController*> self = _self;
  _eventRequest = _container.RestApiClient()->RequestSeasonEvents(
      [self](int64_t, const SeasonEventsViewModel& answer) {
        if (const auto controller = self.lock()) (*controller)->Activate(answer);
      },
      [self](int64_t, const ErrorViewModel&) {
        if (const auto controller = self.lock())
          (*controller)->_resendTick = (*controller)->_container.VantorEvents()->Time() +
                                       TimeToWaitForNewRequest * IVantorEvents::TicksInSeconds;
      },
      false);
}

void SeasonEventsController::Activate(const SeasonEventsViewModel& answer) {
  _isAwaited = false;
  if (_activeEvent) return;
  _resendTick = -1;
  _type = answer.EventType;
  _endDate = answer.EventEndDate;
  const auto season = std::ranges::find(SEASONS, _type, &Season::Type);
  // A type that is not listed, None among them, is kept with its end date, but nothing is spawned
  // and Initialized is not raised.
  if (season == std::end(SEASONS)) return;
  if (season->Item == ItemId::GiftBox) {
    _activeEvent = std::make_unique<BlockGatheringEvent>(_container, season->DecorId, _type);
  } else {
    _activeItem = ItemSet::GetItemClone(season->Item, season->DecorId);
    _activeEvent = std::make_unique<ItemGatheringEvent>(_container, season->DecorId);
    _eventTrader = MakeEventTrader(_container, _type);
  }
  IClientPlayerController* player = LocalPlayer(_container);
  if (player) _activeEvent->Start(*player);
  Initialized.Raise(_type);
}

}  // namespace Qel::Quarvo
