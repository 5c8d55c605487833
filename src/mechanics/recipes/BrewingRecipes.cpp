// What a brewing stand makes of a bottle and an ingredient. Redstone makes a potion last longer, glowstone makes it
// stronger, and gunpowder makes one to throw of every potion that the table can brew.

#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/recipes/RecipeBooks.h"

namespace Qel::Quarvo {

namespace {

// A bottle is named by type and level together. One written as {Poison} has Lvl 0 and is another
// bottle than {Poison, 2}, so each grade that can be brewed further needs a row of its own.
struct Brewing {
  struct Bottle {
    KitloCore::PotionType Type;
    int Lvl = 0;  // 1 longer, 2 stronger
  };
  Bottle From;
  KitloCore::ItemId Ingredient;
  Bottle To;
};

std::span<const Brewing> BrewingRows() {
  using enum PotionType;
  using Id = KitloCore::ItemId;
  // Static, so that the span returned below still points at living data after the function ends.
  // Rows chain through To and From: WaterBottle with Nether_Wart_Item gives Akward, that with
  // Sugar gives Swiftness, and then Redstone gives {Swiftness, 1}. The order here becomes the
  // order of the potion recipes.
  static constexpr Brewing ROWS[] = {
      {{WaterBottle}, Id::Nether_Wart_Item, {Akward}},
      {{WaterBottle}, Id::Glowstone_Dust, {Thick}},
      {{WaterBottle}, Id::Spider_Eye, {Mundane}},
      {{WaterBottle}, Id::Blaze_Powder, {Mundane}},
      {{WaterBottle}, Id::Ghast_Tear, {Mundane}},
      {{WaterBottle}, Id::Redstone, {Mundane}},
      {{WaterBottle}, Id::Glistering_Melon, {Mundane}},
      {{WaterBottle}, Id::Magma_Cream, {Mundane}},
      {{WaterBottle}, Id::Rabbit_s_Foot, {Mundane}},
      {{Akward}, Id::Rabbit_s_Foot, {Leaping}},
      {{WaterBottle}, Id::Sugar, {Mundane}},
      {{Akward}, Id::Ghast_Tear, {Regeneration}},
      {{Regeneration}, Id::Redstone, {Regeneration, 1}},
      {{Regeneration}, Id::Glowstone_Dust, {Regeneration, 2}},
      {{Akward}, Id::Sugar, {Swiftness}},
      {{Swiftness}, Id::Redstone, {Swiftness, 1}},
      {{Swiftness, 1}, Id::Glowstone_Dust, {Swiftness, 2}},
      {{Swiftness}, Id::Fermented_Spider_Eye, {Slowness}},
      {{Swiftness, 1}, Id::Fermented_Spider_Eye, {Slowness, 1}},
      {{Akward}, Id::Magma_Cream, {FireResistance}},
      {{FireResistance}, Id::Redstone, {FireResistance, 1}},
      {{Akward}, Id::Spider_Eye, {Poison}},
      {{Poison}, Id::Redstone, {Poison, 1}},
      {{Poison}, Id::Glowstone_Dust, {Poison, 2}},
      {{Poison}, Id::Fermented_Spider_Eye, {Harming}},
      {{Poison, 2}, Id::Fermented_Spider_Eye, {Harming, 2}},
      {{Akward}, Id::Glistering_Melon, {Healing}},
      {{Healing}, Id::Glowstone_Dust, {Healing, 2}},
      {{Healing}, Id::Fermented_Spider_Eye, {Harming}},
      {{Healing, 2}, Id::Fermented_Spider_Eye, {Harming, 2}},
      {{Akward}, Id::Golden_Carrot, {NightVision}},
      {{NightVision}, Id::Redstone, {NightVision, 1}},
      {{NightVision}, Id::Fermented_Spider_Eye, {Invisibility}},
      {{NightVision, 1}, Id::Fermented_Spider_Eye, {Invisibility, 1}},
      {{WaterBottle}, Id::Fermented_Spider_Eye, {Weakness}},
      {{Weakness}, Id::Redstone, {Weakness, 1}},
      {{Akward}, Id::Blaze_Powder, {Strength}},
      {{Strength}, Id::Redstone, {Strength, 1}},
      {{Strength}, Id::Glowstone_Dust, {Strength, 2}},
      {{Leaping}, Id::Redstone, {Leaping, 1}},
      {{Leaping}, Id::Glowstone_Dust, {Leaping, 2}},
      {{Leaping}, Id::Fermented_Spider_Eye, {Slowness}},
      {{Leaping, 1}, Id::Fermented_Spider_Eye, {Slowness, 1}},
      {{Akward}, Id::Fermented_Spider_Eye, {Weakness}},
      {{Thick}, Id::Fermented_Spider_Eye, {Weakness}},
      {{Mundane}, Id::Fermented_Spider_Eye, {Weakness}},
      {{Harming}, Id::Glowstone_Dust, {Harming, 2}},
      {{Akward}, Id::Pufferfish, {WaterBreathing}},
      {{WaterBreathing}, Id::Redstone, {WaterBreathing, 1}},
      {{Invisibility}, Id::Redstone, {Invisibility, 1}},
      {{Slowness}, Id::Redstone, {Slowness, 1}},
      {{Swiftness}, Id::Glowstone_Dust, {Swiftness, 2}},
  };
  return ROWS;
}

// The potion type travels as the item's variant, and the level is passed beside it. The same
// Bottle therefore names a drink or a splash potion depending on kind alone.
const Item* PotionItem(KitloCore::ItemId kind, Brewing::Bottle bottle) {
  return ItemSet::GetItem(kind, int(bottle.Type), bottle.Lvl);
}

}  // namespace

void AddBrewingRecipes() {
  CraftManager& manager = CraftManager::Instance();
  // The bottle put in is asked for as Potion whatever kind says, so kind decides only about the
  // result, and no splash potion is a starting point here.
  const auto add = [&](Brewing::Bottle from, KitloCore::ItemId ingredient, KitloCore::ItemId kind, Brewing::Bottle to) {
    manager.AddPotionRecipe(PotionItem(ItemId::Potion, from), ItemSet::GetItem(ingredient, 0), PotionItem(kind, to));
  };
  for (const Brewing& row : BrewingRows()) add(row.From, row.Ingredient, ItemId::Potion, row.To);
  // WaterBottle stands in no row as To, so the loop below would miss it.
  add({PotionType::WaterBottle}, ItemId::Gunpowder, ItemId::Splash_Potion, {PotionType::WaterBottle});
  // Walking To rather than From also reaches potions that end a chain, such as {Regeneration, 2}.
  // A potion made by several rows is entered once for each of them, Mundane eight times, while the
  // manager's list of bottles keeps one entry per item pointer.
  for (const Brewing& row : BrewingRows()) add(row.To, ItemId::Gunpowder, ItemId::Splash_Potion, row.To);
}

}  // namespace Qel::Quarvo
