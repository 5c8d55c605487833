// Which season the online service says it is: what lies around the player to be gathered, and which creatures may come.
// The game has no calendar of its own; without a service there is no season. Only in endless survival worlds that are
// played alone. Main thread.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class GatheringEventSpawner;
class IRESTApiRequest;
class IServiceLocator;
class Item;
class LivingCreature;
class Trader;
struct SeasonEventsViewModel;

class SeasonEventsController {
 public:
  static constexpr int TimeToWaitForNewRequest = 30;  // s of the game

  explicit SeasonEventsController(IServiceLocator& container);
  ~SeasonEventsController();
  SeasonEventsController(const SeasonEventsController&) = delete;

  Engine::Event<KitloCore::SeasonEventType> Initialized;  // there is something to gather

  KitloCore::SeasonEventType SeasonEventType() const { return _type; }  // None: no season, or not known yet
  bool IsAwaited() const { return _isAwaited; }      // the service has been asked and has not answered
  int64_t EventEndDate() const { return _endDate; }  // UTC ticks
  const std::shared_ptr<Item>& ActiveItem() const {
    return _activeItem;
  }  // what is gathered; null: gift boxes, or nothing

  Trader* EventTrader() const;  // who takes what was gathered; null: nobody

 private:
  void OnGameInjected();
  void OnGameEjected();
  void OnTick(int64_t tick);
  void SendRequest();
  void Activate(const SeasonEventsViewModel& answer);

  IServiceLocator& _container;
  KitloCore::SeasonEventType _type = KitloCore::SeasonEventType::None;
  bool _isAwaited = false;
  int64_t _endDate = 0;
  std::shared_ptr<Item> _activeItem;
  std::unique_ptr<GatheringEventSpawner> _activeEvent;
  std::unique_ptr<LivingCreature> _eventTrader;  // has no place in the world
  std::shared_ptr<IRESTApiRequest> _eventRequest;
  int64_t _resendTick = -1;                        // below 0: nothing is to be asked
  std::shared_ptr<SeasonEventsController*> _self;  // for answers, which may come when it has gone
  Core::Subscriptions _phase, _subscriptions;
};

}  // namespace Qel::Quarvo
