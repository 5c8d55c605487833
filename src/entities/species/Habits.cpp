#include "entities/species/Habits.h"

#include <algorithm>

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/views/EntityGo.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo::Habits {

constexpr int GROWTH = 2400;  // ticks for each meal

UIElement OfferFood(const CreatureBrains& brains, const Item* item, Food food, const IServiceLocator& container) {
  const bool isHungry = brains.CanLove() || !brains.Creature()->IsAdult();
  return item && isHungry && std::ranges::count(food, item->ItemId) > 0 && !container.GameData()->IsPeer2Peer()
             ? UIElement::UseMobFeed
             : UIElement::None;
}

void Feed(CreatureBrains& brains, const Item& item, IPlayerController& player, const IServiceLocator& container) {
  LivingCreature& creature = *brains.Creature();
  if (container.GameData()->WorldData.GameType == GameType::Survival && player.Backpack())
    player.Backpack()->RemoveByIndex(item.BackpackId(), 1, true);
  if (creature.IsAdult()) return brains.EnableLoveMode();
  creature.SetAgeLove(int16_t(std::min(creature.AgeLove() + GROWTH, 0)));
  if (!creature.IsAdult()) return;
  if (EntityGo* view = creature.View()) view->SetScale(false);
  brains.PlanAction();
}

void Strike(CreatureBrains& brains, LivingCreature& target, DamageType type) {
  target.ProduceImpact(float(brains.AttackDamage()), target.Position() - brains.Position(), nullptr, type,
                       brains.Creature());
}

}  // namespace Qel::Quarvo::Habits
