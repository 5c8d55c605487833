// What a furnace and a campfire make of things. A furnace looks only at the kind, so the first row of a kind decides.

#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/recipes/RecipeBooks.h"

namespace Qel::Quarvo {

namespace {

using enum ItemId;

// Read by the campfire alone. The furnace names the same foods in AddFurnaceRecipes, so a new food
// has to be entered in both places to cook on both.
constexpr std::pair<KitloCore::ItemId, KitloCore::ItemId> FOOD[] = {
    {Raw_Porkchop, Cooked_Porkchop}, {Raw_Beef, Steak},           {Raw_Chicken, Cooked_Chicken},
    {Raw_Bear, Cooked_Bear},         {Raw_Lion, Cooked_Lion},     {Raw_Rabbit, Cooked_Rabbit},
    {Raw_Fish, Cooked_Fish},         {Raw_Salmon, Cooked_Salmon}, {Potato_Item, Baked_Potato}};

void Smelt(KitloCore::ItemId input, int inputDecor, KitloCore::ItemId output, int outputDecor) {
  CraftManager::Instance().AddFurnaceRecipe(ItemSet::GetItem(input, inputDecor), ItemSet::GetItem(output, outputDecor));
}

}  // namespace

// Every call extends the recipe list, but only the first call for an input kind sets what
// GetCookedItem returns. Where a kind comes twice, the order of the calls matters.
void AddFurnaceRecipes() {
  Smelt(Raw_Porkchop, 0, Cooked_Porkchop, 0);
  Smelt(Sand, 0, Glass, 0);
  Smelt(Sand, 1, Glass, 0);
  Smelt(Raw_Beef, 0, Steak, 0);
  Smelt(Raw_Bear, 0, Cooked_Bear, 0);
  Smelt(Raw_Lion, 0, Cooked_Lion, 0);
  Smelt(Raw_Fish, 0, Cooked_Fish, 0);
  Smelt(Raw_Chicken, 0, Cooked_Chicken, 0);
  Smelt(Raw_Fish, 0, Cooked_Fish, 0);  // the recipe book shows it twice, too
  Smelt(Raw_Salmon, 0, Cooked_Salmon, 0);
  Smelt(Potato_Item, 0, Baked_Potato, 0);
  Smelt(Raw_Rabbit, 0, Cooked_Rabbit, 0);
  Smelt(Iron_Ore, 0, Iron_Ingot, 0);
  Smelt(Gold_Ore, 0, Gold_Ingot, 0);
  Smelt(Cobblestone, 0, Stone, 0);
  Smelt(Clay, 0, Brick, 0);
  Smelt(Netherrack, 0, Nether_Brick_item, 0);
  Smelt(Clay_Block, 0, Hardened_Clay, 0);
  Smelt(Stone_Bricks, 0, Stone_Bricks, 2);
  Smelt(Diamond_Ore, 0, Diamond, 0);
  Smelt(Lapis_Lazuli_Ore, 0, Lapis_Lazuli, 0);
  Smelt(Coal_Ore, 0, Coal, 0);
  Smelt(Emerald_Ore, 0, Emerald, 0);
  Smelt(Nether_Quartz_Ore, 0, Nether_Quartz, 0);
  // Six list entries, one for each wood; the lookup takes its answer from wood 0. Coal 1 stays
  // apart from Coal 0, which is what the recipe for Block_of_Coal asks for.
  for (int wood = 0; wood < 6; ++wood) Smelt(Wood, wood, Coal, 1);
  Smelt(Cactus, 0, Dye, 2);
  Smelt(Sponge, 1, Sponge, 0);
  Smelt(Redstone_Ore, 0, Redstone, 0);
  // Nine nuggets make one Iron_Ingot at the crafting table, so a smelted piece gives back a ninth
  // of an ingot.
  for (KitloCore::ItemId id : {Iron_Axe, Iron_Boots, Iron_Chestplate, Iron_Helmet, Iron_Hoe, Iron_Leggings,
                               Iron_Pickaxe, Iron_Shovel, Iron_Sword, HorseArmorIron})
    Smelt(id, 0, Iron_nugget, 0);
  for (KitloCore::ItemId id : {Golden_Axe, Golden_Boots, Golden_Chestplate, Golden_Helmet, Golden_Hoe, Golden_Leggings,
                               Golden_Pickaxe, Golden_Shovel, Golden_Sword, HorseArmorGolden})
    Smelt(id, 0, Gold_Nugget, 0);
  // Slope 33 is the one AddSlopes makes of Cobblestone, and SlopeStone 0 the one of Stone, so
  // these numbers must change together with the table there.
  Smelt(SlopeSpecial, 33, SlopeStone, 0);
}

void AddCampfireRecipes() {
  for (auto [raw, cooked] : FOOD) CraftManager::Instance().AddCampfireRecipe(raw, cooked);
}

}  // namespace Qel::Quarvo
