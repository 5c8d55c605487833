// What many species do alike: eat out of the player's hand, strike a blow. Main thread.
#pragma once

#include <memory>
#include <span>

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class CreatureBrains;
class IPlayerController;
class IServiceLocator;
class Item;
class LivingCreature;
enum class UIElement : int32_t;

namespace Habits {

using Food = std::span<const KitloCore::ItemId>;

// The button for that food: young ones grow by it, grown ones fall in love. None: it is no food, or not now.
UIElement OfferFood(const CreatureBrains& brains, const Item* item, Food food, const IServiceLocator& container);
void Feed(CreatureBrains& brains, const Item& item, IPlayerController& player, const IServiceLocator& container);

void Strike(CreatureBrains& brains, LivingCreature& target, KitloCore::DamageType type);

}  // namespace Habits
}  // namespace Qel::Quarvo
