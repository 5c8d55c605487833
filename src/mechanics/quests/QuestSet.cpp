/*
 * Holds the fixed table of tasks and builds Quest objects from it. A task's number is its row in
 * Chain(), and GetQuestById turns that row into new QuestCondition objects, adds the rewards for
 * the number and makes the task depend on the one before. The other functions go through
 * GetQuestById, so its range check also decides where the chain ends. Both the table and the
 * reward list are function statics, filled at first use and shared by later calls.
 */
#include "mechanics/quests/QuestSet.h"

#include <algorithm>

#include "items/ItemSet.h"
#include "mechanics/quests/QuestCondition.h"
#include "shell/localization/BinaryLocalizationSerialization.h"

namespace Qel::Quarvo {

namespace {

using C = KitloCore::ConditionType;
using E = KitloCore::EntityId;
using enum KitloCore::ItemId;
using Condition = QuestCondition::Definition;
using Items = std::vector<ItemId>;
using Entities = std::vector<EntityId>;

// The items of one condition are alternatives that feed the same count. Things that are wanted
// separately need a condition each, as in the row with Stick and Wooden_Planks.
Condition OfItems(C type, Items items, int count = 1) {
  return {.ConditionType = type, .Items = std::move(items), .RequiredProgress = count};
}
Condition Collect(ItemId item, int count = 1) { return OfItems(C::Collect, {item}, count); }
Condition Collect(Items items) { return OfItems(C::Collect, std::move(items)); }
Condition Craft(ItemId item) { return OfItems(C::Craft, {item}); }
Condition Craft(Items items) { return OfItems(C::Craft, std::move(items)); }
Condition Eat(ItemId item) { return OfItems(C::Eat, {item}); }
Condition Eat(Items items) { return OfItems(C::Eat, std::move(items)); }
Condition UseItem(ItemId item) { return OfItems(C::UseItem, {item}); }
Condition BuildBlock(ItemId item) { return OfItems(C::BuildBlock, {item}); }
// RequiredProgress is left at its default of 1, so a single matching creature is enough.
Condition OfEntities(C type, Entities entities) { return {.ConditionType = type, .Entities = std::move(entities)}; }
Condition KillEntity(Entities entities) { return OfEntities(C::KillEntity, std::move(entities)); }
Condition BreedEntity(Entities entities) { return OfEntities(C::BreedEntity, std::move(entities)); }
Condition TameEntity(E entity) { return OfEntities(C::TameEntity, {entity}); }
Condition SpawnEntity(E entity) { return OfEntities(C::SpawnEntity, {entity}); }

// The conditions of all tasks, by their numbers. Each task needs the one before it.
const std::vector<std::vector<Condition>>& Chain() {
  // The position of a row is the number stored in a player's saved progress, looked up in the
  // reward data and used by VillageQuest. A row put in or taken out before others shifts all of
  // these; new rows belong at the end. The number of conditions in a row matters too, because the
  // journal drops a saved active task whose count of conditions differs.
  static const std::vector<std::vector<Condition>> ROWS = {
      {{.ConditionType = C::OpenPanel, .PanelType = PanelType::InventoryPanel}},
      {Collect(Wood)},
      {Craft(Crafting_Table)},
      {Craft(Chest)},
      {Craft(Stick), Craft(Wooden_Planks)},
      {Craft(Wooden_Axe)},
      {Craft(Wooden_Pickaxe), Craft(Wooden_Shovel)},
      {Craft(Wooden_Hoe)},
      {Collect(Cobblestone)},
      {Collect(Coal), Craft(Torch)},
      {Craft(Stone_Sword)},
      {Craft(Furnace)},
      {Collect({Raw_Beef, Raw_Chicken, Raw_Porkchop})},
      {Collect({Steak, Cooked_Chicken, Cooked_Porkchop})},
      {Eat({Steak, Cooked_Chicken, Cooked_Porkchop})},
      {Collect(Leather, 9)},
      {Craft(Leather_Tunic)},
      {Craft(Stone_Pickaxe), Craft(Stone_Shovel), Craft(Stone_Axe), Craft(Stone_Hoe)},
      {Collect(Iron_Ore)},
      {Craft(Iron_Ingot)},
      {Craft(Iron_Pickaxe), Craft(Iron_Shovel), Craft(Iron_Axe)},
      {Craft(Bucket)},
      {Collect(Lava_Bucket)},
      {Craft(Iron_Helmet), Craft(Iron_Chestplate), Craft(Iron_Leggings), Craft(Iron_Boots)},
      {KillEntity({E::Zombie, E::Skeleton, E::Creeper, E::Spider, E::Enderman, E::Witch, E::Slime, E::Mummy,
                   E::BlackSkeleton, E::Mantis, E::Ghast, E::ZombieBaby, E::ZombieTrader, E::ZombieTraderBaby})},
      {Craft(Shears)},
      {{.ConditionType = C::UseItemOnEntity, .Items = {Shears}, .Entities = {E::Sheep}, .GainingItem = Wool}},
      {Craft(Bed), {.ConditionType = C::UseItemOnBlock, .Block = Bed}},
      {Craft(Bow)},
      {KillEntity({E::Skeleton}), UseItem(Bow)},
      {Craft(Iron_Hoe), Craft(Iron_Sword)},
      {Collect(Diamond)},
      {Craft(Diamon_Pickaxe)},
      {Collect(Obsidian)},
      {Collect(Gravel), Collect(Flint)},
      {Craft(Flint_and_Steel)},
      {{.ConditionType = C::UseItemOnBlock, .Items = {Flint_and_Steel}, .Block = Obsidian},
       {.ConditionType = C::GoToPosition, .Dimension = DimensionType::Nether}},
      {Collect(Glowstone_Dust)},
      {Craft(Brewing_stand)},
      {{.ConditionType = C::BrewPotion}},
      {Craft(Enchantment_Table)},
      {Craft(Bookshelf)},
      {{.ConditionType = C::Collect, .IsEnchantedArmor = true}},
      {{.ConditionType = C::FindVillage, .RequiredProgress = 0}},
      {Craft(Fishing_Rod)},
      {Eat({Bread, Milk_Bucket, Baked_Potato, Melon, Carrot_Item, Apple, Potato_Item, Cookie})},
      {BreedEntity({E::Cow, E::Chicken, E::Wolf, E::Rabbit, E::Sheep, E::Horse, E::Ocelot, E::Pig})},
      {TameEntity(E::Wolf)},
      {{.ConditionType = C::UseItemOnBlock,
        .Items = {Seeds, Beetroot_Seeds, Melon_Seeds, Pumpkin_Seeds, Potato_Item, Carrot_Item},
        .Block = Farmland}},
      {TameEntity(E::Ocelot)},
      {Eat(Rotten_Flesh)},
      {Craft(Cake_Block)},
      {Craft({Cooked_Fish, Cooked_Salmon})},
      {{.ConditionType = C::BuyInVillage}},
      {Craft(Flower_Pot_Block)},
      {Craft(Sign_item), BuildBlock(Sign_item)},
      {SpawnEntity(E::IronGolem)},
      {TameEntity(E::Horse)},
      {Craft(Wooden_door)},
      {Craft(Painting)},
  };
  return ROWS;
}

std::vector<QuestReward> GetRewards(int id) {
  // Read once, at the first call. Later calls search the same list.
  static const std::vector<QuestRewardData> ALL = BinaryLocalizationSerialization::DeserealizeQuestRewards();
  std::vector<QuestReward> rewards;
  // A task without an entry simply gets no experience or gold, and an amount of 0 adds no reward.
  // An entry with 50 experience and 0 gold thus yields one reward.
  if (const auto found = std::ranges::find(ALL, id, &QuestRewardData::QuestId); found != ALL.end()) {
    if (found->ExperienceAmount > 0) rewards.push_back({RewardType::Experience, found->ExperienceAmount});
    if (found->GoldAmount > 0) rewards.push_back({RewardType::Gold, found->GoldAmount});
  }
  // Added in code on top of whatever the data grants: five emeralds for finding the village.
  if (id == QuestSet::VillageQuest) rewards.push_back({RewardType::Item, 5, ItemSet::GetItem(Emerald, 0)});
  return rewards;
}

}  // namespace

QuestPtr QuestSet::GetQuestById(int id) {
  // Null for a negative number or one past the last row. Callers use this to notice the end of the
  // chain and saved numbers that no longer exist.
  if (id < 0 || id >= int(Chain().size())) return nullptr;
  std::vector<std::unique_ptr<QuestCondition>> conditions;
  // Each QuestCondition copies its definition and holds its own progress, so two quests with the
  // same number don't influence each other.
  for (const Condition& condition : Chain()[size_t(id)])
    conditions.push_back(std::make_unique<QuestCondition>(condition));
  // Task 0 depends on nothing; task 7, for example, depends on task 6 alone.
  return std::make_shared<Quest>(id, id ? std::vector{id - 1} : std::vector<int>(), std::move(conditions),
                                 GetRewards(id));
}

QuestPtr QuestSet::GetFirstQuest() { return GetQuestById(0); }

// The next number is all that counts, and the list of completed tasks is not consulted. -1 gives
// task 0, and the last task, 59, gives null because 60 is out of range.
QuestPtr QuestSet::GetAvailableQuest(int completedId, std::span<const int>) { return GetQuestById(completedId + 1); }

QuestPtr QuestSet::GetVillageQuest(Vector3i finishBlockPos, Vector2i finishChunkPos) {
  QuestPtr quest = GetQuestById(VillageQuest);
  // Needs row VillageQuest to exist and its first condition to be of type FindVillage or
  // GoToPosition, because DeserializeProgress ignores a place for other types. Without the place
  // the condition would compare against an unset chunk.
  quest->QuestConditions.front()->DeserializeProgress(finishBlockPos, finishChunkPos);
  return quest;
}

std::vector<QuestPtr> QuestSet::GetAllQuests() {
  std::vector<QuestPtr> all;
  for (int id = 0; id < int(Chain().size()); ++id) all.push_back(GetQuestById(id));
  return all;
}

}  // namespace Qel::Quarvo
