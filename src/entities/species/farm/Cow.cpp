/*
 * Decides and performs what a player can do to a cow with the item in hand. GetUsableActionCore
 * picks the button, and DoUsableActionCore asks it again and then milks or feeds, so both follow
 * the same rules. The class keeps no state of its own.
 */
#include "entities/species/farm/Cow.h"

#include "entities/LivingCreature.h"
#include "entities/drops/ItemHelper.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

using SpawnManagerExtentions::COW_FOOD;

bool Cow::IsItemAttracted(PlayerMob&, ItemId item) { return item == ItemId::Wheat; }

UIElement Cow::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController*) {
  // Milking comes before food; a bucket held to a calf falls through to OfferFood like any other
  // item.
  if (item && item->ItemId == ItemId::Bucket && IsAdult() && RulesOf(_container).CreaturesServe)
    return UIElement::UseMobMilk;
  return Habits::OfferFood(*this, item.get(), COW_FOOD, _container);
}

void Cow::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  const UIElement use = player ? GetUsableActionCore(item, player) : UIElement::None;
  if (use == UIElement::UseMobMilk) GiveMilk(*item, *player);
  if (use == UIElement::UseMobFeed) Habits::Feed(*this, *item, *player);
}

void Cow::GiveMilk(const Item& bucket, IPlayerController& player) {
  Habits::UseUp(bucket, *Creature(), player);
  if (const ItemPtr milk = ItemSet::GetItemClone(ItemId::Milk_Bucket, 0))
    Helper::TakeItemToBackpack(player, milk, _container);
}

}  // namespace Qel::Quarvo
