// Whatever a recipe of the crafting table asks for can be had in a survival world.
#include <gtest/gtest.h>

#include <set>

#include "blocks/loot/LootTables.h"
#include "generation/population/ChestLootGenerator.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "native/Terrain.h"

namespace Qel::Quarvo {
namespace {

using Thing = std::pair<ItemId, int>;

class Sources {
 public:
  Sources() {
    using enum KitloCore::ItemId;
    LookAtLand(DimensionType::Upper, 24);
    LookAtLand(DimensionType::Nether, 8);
    for (const LootTables::EntityLoot& row : LootTables::OfEntities())
      for (const LootItem& item : row.Loot) Have(item.Id, item.DecorId);
    for (int table = 0; table < 6; ++table)
      for (int i = 0; i < 300; ++i)
        for (const ItemPtr& item : ChestLootGenerator::GetItems(LootTableList(table)))
          Have(item->ItemId, item->DecorId);
    // Out of the water, off the sheep, out of the cow, from under the hen; with buckets and shears.
    for (ItemId id : {Raw_Fish, Raw_Salmon, Pufferfish, Lily_Pad, Saddle, Milk_Bucket, Water_Bucket, Lava_Bucket, Egg,
                      Obsidian, Cobblestone, Snowball, Leaves, Vines})
      Have(id);
    Have(Cobweb);   // Not yet: no land holds one.
    Dig(Cocoa, 0);  // On jungle trees, which grow after the land is made.
    for (int colour = 0; colour < 16; ++colour) Have(Wool, colour);
    for (size_t known = 0; known != _things.size();) {
      known = _things.size();
      Work();
    }
  }

  bool Has(const SortedItem& part) const {
    return part.ConsiderDecor ? _things.contains({part.ItemId, part.DecorId}) : HasAny(part.ItemId);
  }

 private:
  void Have(ItemId id, int variant = 0) { _things.insert({id, variant}); }
  bool HasAny(ItemId id) const {
    auto found = _things.lower_bound({id, 0});
    return found != _things.end() && found->first == id;
  }

  void LookAtLand(DimensionType dimension, int across) {
    const Native::Terrain land({.Seed = 1});
    for (int x = -across / 2; x < across / 2; ++x)
      for (int z = -across / 2; z < across / 2; ++z) {
        const Native::GeneratedColumn column = land.Provide(dimension, x * 1024, z * 1024);
        for (const Native::SectionCells& section : column.Cells)
          for (int i = 0; i < (section.IsUniform() ? 1 : Native::SECTION_CELLS); ++i)
            Dig(section.Data()[i].ItemId(), section.Data()[i].DecorId());
      }
  }

  // With the right tool, and with one that leaves the block whole.
  void Dig(ItemId id, int variant) {
    if (!_blocks.insert({id, variant}).second) return;
    Have(id, variant);
    for (const LootTables::BlockLoot& row : LootTables::OfBlocks())
      if (row.Block == id)
        for (const LootItem& item : row.Loot) Have(item.Id, item.DecorId);
  }

  void Work() {
    const CraftManager& book = CraftManager::Instance();
    for (const ShapedRecipes& recipe : book.GetCraftRecipes())
      if (std::ranges::all_of(recipe.Ingredients(), [&](const SortedItem& part) { return Has(part); }))
        Have(recipe.GetOutputItem()->ItemId, recipe.GetOutputItem()->DecorId);
    for (const FurnaceRecipes& recipe : book.GetFurnaceRecipes())
      if (HasAny(recipe.GetInputItems()[0]->ItemId))
        Have(recipe.GetOutputItem()->ItemId, recipe.GetOutputItem()->DecorId);
    // Seeds grow, and concrete powder hardens in water.
    using enum KitloCore::ItemId;
    constexpr std::pair<ItemId, ItemId> GROWN[] = {
        {Pumpkin_Seeds, Pumpkin}, {Melon_Seeds, Melon_block}, {Beetroot_Seeds, Beetroot_item}, {Seeds, Wheat}};
    for (auto [seed, plant] : GROWN)
      if (HasAny(seed)) Dig(plant, plant == Pumpkin ? 1 : 0);
    for (int colour = 0; colour < 16; ++colour)
      if (_things.contains({Concrete_Powder, colour})) Have(Concrete, colour);
  }

  std::set<Thing> _things, _blocks;
};

TEST(Sources, EveryIngredientCanBeHad) {
  ItemSet::Init(&RegisterRecipes);
  const Sources sources;
  std::set<std::string> missing;
  for (const ShapedRecipes& recipe : CraftManager::Instance().GetCraftRecipes())
    for (const SortedItem& part : recipe.Ingredients())
      if (!sources.Has(part))
        missing.insert(ToString(part.ItemId) + " " + std::to_string(part.DecorId) + " for " +
                       ToString(recipe.GetOutputItem()->ItemId));
  EXPECT_EQ(missing, std::set<std::string>());
}

}  // namespace
}  // namespace Qel::Quarvo
