// Trades what it is made of, and dissolves in water. Main thread.
#pragma once

#include "entities/trade/Trader.h"

namespace Qel::Quarvo {

class CookieGood final : public Trader {
 public:
  using Trader::Trader;

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void OnTick(int64_t tick) override;
  bool DropsLoot() const override { return true; }
  void PlanAction() override;

 private:
  void CheckWater(int64_t tick);

  bool _prevWater = false;
  int64_t _startWaterTime = -1;  // the tick at which it got wet; -1: it is dry
};

}  // namespace Qel::Quarvo
