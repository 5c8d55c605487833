// The guest of a season, who trades for what is gathered then. He has no place in the world: only a button opens his
// screen. Lives as long as the game has its season, and is never saved. Main thread.
#pragma once

#include <memory>

#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "kitlo/enums/WorldTypes.h"

namespace Qel::Quarvo {

class EventTraderLivingCreature final : public LivingCreature {
 public:
  using LivingCreature::LivingCreature;
  void Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) override;
};

class EventTraderBrains final : public Trader {
 public:
  EventTraderBrains(IServiceLocator& container, KitloCore::SeasonEventType season)
      : Trader(container), _season(season) {}

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) override {}

 private:
  const KitloCore::SeasonEventType _season;
};

std::unique_ptr<LivingCreature> MakeEventTrader(IServiceLocator& container, KitloCore::SeasonEventType season);

}  // namespace Qel::Quarvo
