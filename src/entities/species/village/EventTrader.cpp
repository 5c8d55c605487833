/*
 * Builds a trader for one season without placing him in a chunk. His setup copies only the id and
 * additional data, then has the brains open the season's offers.
 */
#include "entities/species/village/EventTrader.h"

#include "shell/UIElement.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

void EventTraderLivingCreature::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool) {
  SetId(data.Id);
  AdditionalData = data.AdditionalData;
  Controller()->Init(chunk, data, loaded);
}

void EventTraderBrains::Init(Chunk*, const EntityData& data, bool) {
  Open(TraderSet::GetEventTraderConfiguration(_season), data);
}

UIElement EventTraderBrains::GetUsableActionCore(const ItemPtr&, IPlayerController*) { return UIElement::None; }

std::unique_ptr<LivingCreature> MakeEventTrader(IServiceLocator& container, KitloCore::SeasonEventType season) {
  auto trader = std::make_unique<EventTraderLivingCreature>(container, EntityId::Trader);
  // The brains must be in place before Init, which passes the record on to them. The null chunk is
  // not used there.
  trader->SetController(std::make_unique<EventTraderBrains>(container, season));
  EntityData record;
  record.Id = EntityId::EventTrader;
  trader->Init(nullptr, record, false, false);
  return trader;
}

}  // namespace Qel::Quarvo
