// Counts frequent things, such as creatures that appear and items that are picked up, and sends one event for each kind
// once a minute of play. Main thread.
#pragma once

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "services/analytics/AnalyticsOutbox.h"

namespace Qel::Quarvo {

class AnalyticsSummary {
 public:
  static constexpr int SEND_PING_INTERVAL_TICKS = 1200;  // a minute of play; what was counted goes with the "Ping"

  AnalyticsSummary(IServiceLocator& container, AnalyticsOutbox& outbox) : _container(container), _outbox(outbox) {}

  void Start();  // from the next game on

  void CountSpawn(EntityId creature);
  void CountPicked(const Item& item);
  void ResetSpawns() { _spawns.Reset(); }
  void ResetPicked();

 private:
  enum ItemSource : uint8_t { Mining, Hunting, Other };

  template <class Kind>
  class Counters {  // keeps the order in which the kinds were first counted
   public:
    int& operator[](Kind kind) {
      const auto known = std::ranges::find(_all, kind, &std::pair<Kind, int>::first);
      return known != _all.end() ? known->second : _all.emplace_back(kind, 0).second;
    }
    void Reset() {
      for (auto& [kind, count] : _all) count = 0;
    }
    auto begin() const { return _all.begin(); }
    auto end() const { return _all.end(); }

   private:
    std::vector<std::pair<Kind, int>> _all;
  };

  static ItemSource GetItemSource(const Item& item);

  void OnInjectedGame();
  void OnEjectedGame();
  void OnTick(int64_t tick);
  void SendSpawns();
  void SendPicked();

  IServiceLocator& _container;
  AnalyticsOutbox& _outbox;
  int64_t _lastTick = -1;  // of the last summary; -1: none in this game
  Counters<EntityId> _spawns;
  std::array<Counters<ItemId>, 3> _picked;  // by ItemSource
  Core::Subscriptions _phases, _ticks;
};

}  // namespace Qel::Quarvo
