// What kinds of entities are, by their id alone. Any thread.
#pragma once

#include <algorithm>

#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo::SpawnManagerExtentions {

namespace Detail {
template <EntityId... IDS>
constexpr bool OneOf(EntityId id) {
  // A fold over the listed ids: true as soon as one matches, and false for an empty list.
  return ((id == IDS) || ...);
}
// Both ends count. The result rests on the numeric order of the enum, so an id put between two
// others there joins each range that spans it.
constexpr bool IsBetween(EntityId id, EntityId first, EntityId last) { return id >= first && id <= last; }
}  // namespace Detail

// The life cycle system leans on this: fish out of sight may rest in any state of movement, dead
// ones are no longer updated, and living ones leave a shared world.
constexpr bool IsFish(EntityId id) { return Detail::OneOf<EntityId::PeacefulFish, EntityId::AggressiveFish>(id); }
// Besides describing the creature, this decides who leaves a shared world together with the fish,
// so an id added here disappears from such worlds.
constexpr bool IsFlying(EntityId id) { return Detail::OneOf<EntityId::Bird, EntityId::Eagle, EntityId::Ghast>(id); }
// Wider than IsLivestock, whose ids are all in this list too. Lions, wolves and the like are in
// IsAggressiveAnimal instead.
constexpr bool IsAnimal(EntityId id) {
  using enum KitloCore::EntityId;
  return Detail::OneOf<Pig, Chicken, Cow, Rabbit, Sheep, Horse, Ocelot, Bird, IronGolem, Eagle, Elephant>(id);
}
// IsUsedWith lets all of these be led by a lead.
constexpr bool IsLivestock(EntityId id) {  // kept behind fences
  using enum KitloCore::EntityId;
  return Detail::OneOf<Pig, Chicken, Cow, Rabbit, Sheep, Horse, Elephant>(id);
}
constexpr bool IsAggressiveAnimal(EntityId id) {
  using enum KitloCore::EntityId;
  return Detail::OneOf<Lion, Scorpion, PolarBear, GrizzlyBear, Wolf, CursedFrank>(id);
}
constexpr bool IsHostileMob(EntityId id) {
  using enum KitloCore::EntityId;
  return Detail::OneOf<Zombie, Spider, Skeleton, Creeper, Mummy, BlackSkeleton, Mantis, Witch, Enderman, Ghast, Slime,
                       ZombieTrader, ZombieBaby, ZombieTraderBaby, Ghost, PumpkinJack, CookieAngry, Creebez>(id);
}
// A range of professions plus three single ids. Zombie traders are not among them; they count as
// hostile mobs.
constexpr bool IsTrader(EntityId id) {  // young villagers too
  using enum KitloCore::EntityId;
  return Detail::IsBetween(id, Farmer, Leatherworker) || Detail::OneOf<Trader, TraderBaby, CookieGood>(id);
}
constexpr bool IsDistributor(EntityId id) {
  return Detail::IsBetween(id, EntityId::Distributor, EntityId::DistributorDiamond);
}
constexpr bool IsShopkeeper(EntityId id) {
  return Detail::OneOf<EntityId::Shopkeeper, EntityId::ShopkeeperEggWars>(id);
}
// Cuts across the other groups: TraderBaby is also a trader, and the two zombie ones are also
// hostile mobs. Callers that want grown traders have to ask both questions, as IsUsedWith does.
constexpr bool IsBaby(EntityId id) {
  return Detail::OneOf<EntityId::TraderBaby, EntityId::ZombieBaby, EntityId::ZombieTraderBaby>(id);
}

// What young farm animals grow by, and grown ones fall in love.
inline constexpr KitloCore::ItemId CHICKEN_FOOD[] = {KitloCore::ItemId::Seeds, KitloCore::ItemId::Melon_Seeds,
                                                     KitloCore::ItemId::Pumpkin_Seeds,
                                                     KitloCore::ItemId::Beetroot_Seeds};
// An array even for a single item, so that the same search works for every kind of food.
inline constexpr KitloCore::ItemId COW_FOOD[] = {KitloCore::ItemId::Wheat};
inline constexpr KitloCore::ItemId SHEEP_FOOD[] = {KitloCore::ItemId::Wheat};
inline constexpr KitloCore::ItemId PIG_FOOD[] = {KitloCore::ItemId::Carrot_Item, KitloCore::ItemId::Potato_Item,
                                                 KitloCore::ItemId::Beetroot_item};
inline constexpr KitloCore::ItemId RABBIT_FOOD[] = {KitloCore::ItemId::Dandelion, KitloCore::ItemId::Flower,
                                                    KitloCore::ItemId::Sunflower, KitloCore::ItemId::Carrot_Item,
                                                    KitloCore::ItemId::Golden_Carrot};

// Whether players who are alone use such a creature with that in hand: they ride it, trade with it, feed it and so on.
constexpr bool IsUsedWith(EntityId id, KitloCore::ItemId held) {
  using enum KitloCore::ItemId;
  const auto isAmong = [held](const auto& food) { return std::ranges::count(food, held) > 0; };
  // Stands before the switch because it holds for many kinds. A chicken with a lead gives true
  // here, though its own case below knows nothing but seeds.
  if (held == Lead && (IsLivestock(id) || id == EntityId::IronGolem)) return true;
  switch (id) {
    case EntityId::Chicken:
      return isAmong(CHICKEN_FOOD);
    case EntityId::Cow:
      // Food or tool: wheat is found in the list, a bucket matches by itself, and a carrot gives
      // false.
      return isAmong(COW_FOOD) || held == Bucket;
    case EntityId::Sheep:
      return isAmong(SHEEP_FOOD) || held == Shears || held == Dye;
    case EntityId::Pig:
      return isAmong(PIG_FOOD) || held == Saddle || held == Carrot_On_A_Stick;
    case EntityId::Rabbit:
      return isAmong(RABBIT_FOOD);
    case EntityId::Creeper:
      return held == Flint_and_Steel;
    case EntityId::ZombieTrader:
      return held == Golden_Apple;
    default:
      // Grown traders and these four answer to anything in hand, even to nothing useful. Kinds
      // that are not named at all give false, and so does TraderBaby.
      return (IsTrader(id) && !IsBaby(id)) ||
             Detail::OneOf<EntityId::Horse, EntityId::Elephant, EntityId::Wolf, EntityId::Ocelot>(id);
  }
}

constexpr bool IsInPeacefulDifficulty(EntityId id) {
  using enum KitloCore::EntityId;
  // The three ranges follow the numeric order of the enum, so a new id inside one of them counts
  // as peaceful without being named here.
  return Detail::IsBetween(id, Pig, Sheep) || Detail::IsBetween(id, Horse, Bird) ||
         Detail::IsBetween(id, CartChest, Eagle) || IsDistributor(id) || IsShopkeeper(id) ||
         Detail::OneOf<PrimedTNT, PeacefulFish, Blueprint, Trader, SpectatorBoy, SpectatorGirl, TraderBaby, Rocket,
                       Elephant, CursedFrank, CookieGood, ArmorStand>(id);
}
constexpr bool IsFearOfSun(EntityId id) {  // burns by day; potions work the other way round
  using enum KitloCore::EntityId;
  // All five are hostile mobs as well, but not all hostile mobs are here: BlackSkeleton, for one,
  // does not burn.
  return Detail::OneOf<Zombie, Skeleton, ZombieTrader, ZombieBaby, ZombieTraderBaby>(id);
}

// Under which id its object and its view are pooled and stored.
constexpr EntityId GetDefaultID(EntityId id) {
  using enum KitloCore::EntityId;
  // Each profession shares the objects of Trader, and each distributor and shopkeeper those of the
  // first of its group. An id outside these groups is its own default.
  if (Detail::IsBetween(id, Farmer, Leatherworker)) return Trader;
  if (IsDistributor(id)) return Distributor;
  return IsShopkeeper(id) ? Shopkeeper : id;
}

}  // namespace Qel::Quarvo::SpawnManagerExtentions
