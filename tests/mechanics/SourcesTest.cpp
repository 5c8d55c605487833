// Whoever starts with bare hands in a survival world can get everything that has a recipe; the README names what not.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <set>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "blocks/DropSet.h"
#include "blocks/loot/LootTables.h"
#include "entities/lifecycle/EntityLifeCycleSystem.h"
#include "entities/trade/Bargain.h"
#include "entities/trade/Trader.h"
#include "generation/population/ChestLootGenerator.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "native/places/Places.h"
#include "shell/ILocalizationController.h"
#include "tests/support/Folders.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Thing = std::pair<ItemId, int>;  // an item or block and its variant

// Blocks, chests and creatures in some columns of both dimensions and in a place of each kind.
struct Land {
  // Collected over all samples as a set, so it tells what exists somewhere and nothing about how
  // common it is.
  std::set<Thing> Blocks;
  std::set<LootTableList> Chests;
  std::set<EntityId> Creatures;  // creatures that come with places

  Land() {
    // Two seeds make it less likely that something rare is missed. For each, 24 by 24 columns of
    // the upper world are looked at, 1024 blocks apart, and 6 by 6 of the Nether.
    for (int seed = 1; seed <= 2; ++seed) {
      const Native::TerrainOptions options{.Seed = seed};
      const Native::Terrain terrain(options);
      for (int x = -12; x < 12; ++x)
        for (int z = -12; z < 12; ++z) {
          Look(terrain, DimensionType::Upper, x * 1024, z * 1024);
          if (x % 4 == 0 && z % 4 == 0) Look(terrain, DimensionType::Nether, x * 1024, z * 1024);
        }
      const Native::Places places(options);
      for (int kind = 0; kind < Native::SITE_KINDS; ++kind) {
        constexpr int FAR = 6000;
        const std::optional<Native::Site> site = places.Where().Nearest(Native::SiteKind(kind), 0, 0, FAR);
        // A kind with no site within reach of the origin is passed over; the other seed may still
        // have one.
        if (!site) continue;
        const auto dimension =
            site->Kind == Native::SiteKind::NetherBridge ? DimensionType::Nether : DimensionType::Upper;
        // Rounds down to the start of a column, also below zero. With X = 100 and Reach = 30 the
        // columns start at 64, 80, 96, 112 and 128, which covers the site from 70 to 130.
        for (int x = (site->X - site->Reach) & ~15; x <= site->X + site->Reach; x += 16)
          for (int z = (site->Z - site->Reach) & ~15; z <= site->Z + site->Reach; z += 16)
            Look(terrain, dimension, x, z);
      }
    }
  }

  void Look(const Native::Terrain& terrain, DimensionType dimension, int x, int z) {
    // One column is generated and read twice: first its cells for the blocks, then its reports for
    // chests and creatures.
    const Native::GeneratedColumn column = terrain.Provide(dimension, x, z);
    for (const Native::SectionCells& section : column.Cells)
      for (int i = 0; i < (section.IsUniform() ? 1 : Native::SECTION_CELLS); ++i)
        Blocks.insert({section.Data()[i].ItemId(), section.Data()[i].DecorId()});
    for (const Native::SpawnCollectorElem& report : column.Reports) {
      const Vector3i place = report.Pos;
      // The height is split into section and cell: y = 37 lies in section 2 at height 5.
      const BlockData block =
          column.Cells[size_t(place.y >> 4)][Native::CellIndex(place.x & 15, place.y & 15, place.z & 15)];
      if (report.Type == Native::SpawnCollectorType::Witch) Creatures.insert(EntityId::Witch);
      if (report.Type == Native::SpawnCollectorType::CartTNT) Creatures.insert(EntityId::CartTNT);
      // The data of a report is a loot table only if a chest stands at its place, so the block is
      // checked before the number is used.
      if (report.Type == Native::SpawnCollectorType::Block && block.ItemId() == ItemId::Chest)
        Chests.insert(LootTableList(report.Data));
    }
  }
};

// Works out everything a player can come by, starting from what land, chests and creatures give.
// Digging, using, trading and making then add to the known things and blocks until a round finds
// nothing new. Amounts play no part: what can be had once is taken to be had as often as needed.
class Sources {
  using enum KitloCore::ItemId;

 public:
  explicit Sources(const EntityLifeCycleModel& creatures) {
    // A copy that grows, since the player's own plants, trees and obsidian join the blocks of the
    // land.
    _blocks = _land.Blocks;
    // Chest loot is drawn by chance, so each table is drawn 400 times to bring up its rare items
    // as well.
    for (LootTableList table : _land.Chests)
      for (int i = 0; i < 400; ++i)
        for (const ItemPtr& item : ChestLootGenerator::GetItems(table)) Have(*item);
    _creatures = _land.Creatures;
    // To the creatures of places come those that appear by themselves, by a general weight or in
    // certain biomes, unless they need an event.
    for (const auto& [id, kind] : creatures.EntityModels())
      if ((kind.SpawnWeight > 0 || !kind.BiomeSpecificConfig.empty()) &&
          kind.EventRequirement == MobEventRequirement::None)
        _creatures.insert(id);
    if (_creatures.contains(EntityId::Slime)) Have(Slimeball);  // from small slimes, into which it falls apart
    // Loot of burning creatures counts as well. A row carries either a finished item or just an id
    // with its variant.
    for (const LootTables::EntityLoot& row : LootTables::OfEntities())
      if (_creatures.contains(row.Entity))
        for (const LootData& loot : {row.Loot, row.BurningLoot})
          for (const LootItem& item : loot) item.Item ? Have(*item.Item) : Have(item.Id, item.DecorId);
    // Neither set ever shrinks, so an unchanged sum means that the round added nothing. Blocks are
    // counted too, because a new plant gives its items only when Dig comes round again.
    for (size_t known = 0; known != _things.size() + _blocks.size();) {
      known = _things.size() + _blocks.size();
      Dig();
      Use();
      Trade();
      Make();
    }
  }

  bool Has(ItemId id, int variant = -1) const {  // variant below 0: any
    // Keys are sorted by id and then by variant. If only variant 4 of the dye is known, a search
    // for any starts at 0 and finds it; a search for 1 stops at 4 as well and fails on the
    // variant.
    const auto found = _things.lower_bound({id, std::max(variant, 0)});
    return found != _things.end() && found->first.first == id && (variant < 0 || found->first.second == variant);
  }
  bool Has(const Item& item) const { return Has(item.ItemId, item.DecorId); }

 private:
  void Have(const Item& item) {
    // The first item of its kind stays as the example. The new entry is filled at once, as Dig
    // dereferences what the map holds.
    ItemPtr& known = _things[{item.ItemId, item.DecorId}];
    if (!known) known = item.Clone();
  }
  void Have(ItemId id, int variant = 0) {
    if (id == Air) return;
    // Some blocks have no item of their own; for them the clone is null and nothing is added.
    if (const ItemPtr item = ItemSet::GetItemClone(id, variant)) Have(*item);
  }

  // Adds what blocks give when he digs them by hand and with every tool that he has. Enchanted tools leave a block
  // whole.
  void Dig() {
    // Picking blocks up whole needs an enchanted tool, and that is possible once table and lapis
    // are both within reach.
    const bool canEnchant = Has(Enchantment_Table) && Has(Lapis_Lazuli);
    for (auto [id, variant] : std::set(_blocks)) {
      const Block& block = BlockSet::GetBlock(id, uint8_t(variant));
      // Bare hands are tried first, then whatever wears out with use. A better tool found in a
      // later round can thus open up blocks that gave nothing before.
      const bool canDig =
          block.CanDrop(nullptr) || std::ranges::any_of(_things, [&](const auto& thing) {
            return thing.second->ItemProperties.MaxDurability() > 0 && block.CanDrop(thing.second.get());
          });
      // A hardness below 0 marks what cannot be dug at all.
      if (!canDig || block.Hardness() < 0 || block.IsLiquid()) continue;
      for (const bool isWhole : {false, true}) {
        if (isWhole && !(canEnchant && block.SilkTouch())) continue;
        Looter looter{.SilkTouchEnabled = isWhole};
        // Drops are random. The insertion succeeds once for each block, so its first digging gets
        // 200 rolls and every later one 3, the whole one in the same round included.
        const int rolls = _dug.insert({id, variant}).second ? 200 : 3;
        for (int i = 0; i < rolls; ++i)
          for (const ItemPtr& item : _drops.GetDrop(id, variant, isWhole, &looter, 0)) Have(*item);
      }
      if (Has(Shears)) {
        // The looter holds a bare pointer to the shears, so they must live as long as it does.
        const ItemPtr shears = ItemSet::GetItemClone(Shears, 0);
        const Looter looter{.ItemInHand = shears.get()};
        for (const ItemPtr& item : _drops.GetDrop(id, variant, false, &looter, 0)) Have(*item);
      }
    }
  }

  // Adds what he gets from creatures, water and the ground by using things.
  void Use() {
    const auto lives = [&](EntityId id) { return _creatures.contains(id); };
    if (Has(Bucket)) {
      if (_blocks.contains({Flowing_Water, 0})) Have(Water_Bucket);
      if (_blocks.contains({Flowing_Lava, 0})) Have(Lava_Bucket);
      if (lives(EntityId::Cow)) Have(Milk_Bucket);
    }
    // Water poured on lava makes the block, not the item. The next Dig yields it, provided a
    // fitting tool is known.
    if (Has(Water_Bucket) && Has(Lava_Bucket)) _blocks.insert({Obsidian, 0});
    if (Has(Glass_Bottle)) Have(Potion, int(PotionType::WaterBottle));
    if (lives(EntityId::Chicken)) Have(Egg);
    // A sheep gives white wool without any dye. Dyes are numbered the other way round than wool:
    // colour 14 needs dye 1.
    if (lives(EntityId::Sheep))
      for (int colour = 0; colour < 16; ++colour)
        if (Has(Dye, 15 - colour) || colour == 0) Have(Wool, colour);
    // What the rod brings up is drawn by chance, hence the many tries.
    if (Has(Fishing_Rod))
      for (int i = 0; i < 3000; ++i) {
        FishingLootType type;
        if (const ItemPtr item = _drops.GetFishingLoot(nullptr, type)) Have(*item);
      }
    // Plants that grow from seeds, with their last state.
    constexpr std::pair<ItemId, Thing> GROWN[] = {
        {Pumpkin_Seeds, {Pumpkin, 0}}, {Melon_Seeds, {Melon_block, 0}},     {Beetroot_Seeds, {Beetroot_Block, 7}},
        {Seeds, {Crops, 7}},           {Carrot_Item, {Carrot_Block, 7}},    {Potato_Item, {Potato_Block, 7}},
        {Cactus, {Cactus, 0}},         {Nether_Wart_Item, {Nether_Wart, 3}}};
    // The ripe plant joins the blocks, and its harvest comes from the next round of digging.
    for (const auto& [seed, plant] : GROWN)
      if (Has(seed)) _blocks.insert(plant);
    // Sapling, wood and leaves of a tree share the same variant number.
    for (int tree = 0; tree < 6; ++tree)
      if (Has(Sapling, tree)) _blocks.insert({Wood, tree}), _blocks.insert({Leaves, tree});
    if (Has(Sapling, 3)) _blocks.insert({Cocoa, 8});  // on trees of the jungle
    for (int colour = 0; colour < 16; ++colour)
      if (Has(Concrete_Powder, colour)) Have(Concrete, colour);
  }

  void Trade() {
    for (EntityId profession :
         {EntityId::Farmer, EntityId::Fisherman, EntityId::Shepherd, EntityId::Fletcher, EntityId::Librarian,
          EntityId::Cartographer, EntityId::Cleric, EntityId::Armorer, EntityId::WeaponSmith, EntityId::ToolSmith,
          EntityId::Butcher, EntityId::Leatherworker}) {
      // Traders count only if their profession was found among the creatures.
      if (!_creatures.contains(profession)) continue;
      // A bargain is open when everything it asks for can be had, whatever the price; what it
      // yields may open others in the next round.
      for (const Bargain& bargain : *TraderSet::GetTraderConfiguration(profession).Bargains)
        if (std::ranges::all_of(bargain.Contribute(), [&](const Goods& price) { return Has(*price.Prototype); }))
          Have(*bargain.Obtain().Prototype);
    }
  }

  // Tries every recipe with what is known so far. Longer chains, such as ore to ingot to tool, may
  // take several rounds.
  void Make() {
    const CraftManager& book = CraftManager::Instance();
    // Up to four cells are made without a crafting table, so a player with bare hands can get the
    // table itself.
    for (const ShapedRecipes& recipe : book.GetCraftRecipes())
      if ((Has(Crafting_Table) || recipe.GetRecipeSize() <= 4) &&
          std::ranges::all_of(recipe.Ingredients(), [&](const SortedItem& part) {
            // An ingredient that does not care for its variant asks for -1, which any variant
            // satisfies.
            return Has(part.ItemId, part.ConsiderDecor ? part.DecorId : -1);
          }))
        Have(*recipe.GetOutputItem());
    // The furnace must be known, but fuel is not asked for.
    for (const FurnaceRecipes& recipe : book.GetFurnaceRecipes())
      if (Has(Furnace) && Has(*recipe.GetInputItems()[0])) Have(*recipe.GetOutputItem());
    for (const CampfireRecipe& recipe : book.GetCampfireRecipes())
      if (Has(Campfire) && Has(recipe.Input)) Have(recipe.Output);
    for (const PotionRecipes& recipe : book.GetPotionRecipes())
      if (Has(Brewing_stand) && Has(*recipe.Bottle()) && Has(*recipe.Ingridient())) Have(*recipe.GetOutputItem());
  }

  // Declared first and thus built first; the constructor's body starts from its finished sets.
  const Land _land;
  DropSet _drops;
  // _dug remembers which blocks have had their many rolls.
  std::set<Thing> _blocks, _dug;
  std::set<EntityId> _creatures;
  std::map<Thing, ItemPtr> _things;
};

TEST(Sources, EverythingWithARecipeCanBeHadButWhatTheReadmeNames) {
  TestPlay play;
  // The models are reached through the concrete class. The cast to a reference throws if another
  // service stands there, so the test fails instead of going on without creatures.
  const auto& life = dynamic_cast<const EntityLifeCycleSystem&>(*play.Services().EntityLifeCycleSystem());
  const Sources sources(life.Model());
  // A set keeps each name once and in sorted order, so the sentence does not depend on the order
  // of the recipes.
  std::set<std::string> missing;
  // An ingredient of any variant is met by whichever one is known; if there is none, the name of
  // the given variant is listed.
  const auto need = [&](const Item& item, bool isExact = true) {
    if (!sources.Has(item.ItemId, isExact ? item.DecorId : -1))
      missing.insert(play.Services().LocalizationController()->GetDescription(item.ItemId, item.DecorId, true));
  };
  const CraftManager& book = CraftManager::Instance();
  for (const ShapedRecipes& recipe : book.GetCraftRecipes()) {
    need(*recipe.GetOutputItem());
    for (const SortedItem& part : recipe.Ingredients())
      need(*ItemSet::GetItem(part.ItemId, part.DecorId), part.ConsiderDecor);
  }
  for (const FurnaceRecipes& recipe : book.GetFurnaceRecipes()) need(*recipe.GetOutputItem());
  // Besides the potions their ingredients are asked for, since some of these are in no other
  // recipe's output.
  for (const PotionRecipes& recipe : book.GetPotionRecipes()) {
    need(*recipe.GetOutputItem());
    need(*recipe.Ingridient());
  }
  std::string names;
  for (const std::string& name : missing) names += (names.empty() ? "" : ", ") + name;
  std::ifstream file(Testing::TestsFolder().parent_path() / "README.md");
  const std::string readme(std::istreambuf_iterator<char>(file), {});
  // The sentence must match from line break to line break, so a name too many in the README fails
  // as surely as one too few. A README that cannot be read gives an empty text and fails too. The
  // message prints the list as it has to stand there.
  EXPECT_NE(readme.find("\nOf all that recipes make or need, only creative worlds have: " + names + ".\n"),
            std::string::npos)
      << names;
}

}  // namespace
}  // namespace Qel::Quarvo
