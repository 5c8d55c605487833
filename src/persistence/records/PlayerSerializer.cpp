#include "persistence/records/PlayerSerializer.h"

#include "items/ItemRecord.h"
#include "persistence/records/EntitySerializer.h"
#include "persistence/records/ItemSerializer.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo::PlayerSerializer {

using namespace KitloCore;

namespace {

constexpr int16_t VERSION = 5, QUEST_VERSION = 1, TABLE_VERSION = 1;
constexpr int ARMOR_SLOTS = 5;

// Plain fields in the order of the record; the same list reads and writes.
void Head(auto& io, auto& p) {
  io(p.PlayerId, p.SpawnPosition, p.PreviousSpawnPosition, p.PreviousPlayerSafePosition, p.RespawnPosition);
  io(p.PortalPosition, p.PlayerRotation.x, p.PlayerRotation.y, p.HealthLevel, p.TotalExperience, p.FoodLevel);
  io(p.ExhaustionLevel, p.SaturationLevel, p.Absorption, p.ArmorLevel, p.OxygenLevel, p.IsFlying);
}

template <class T, class F>
void WriteList(ByteWriter& out, const std::vector<T>& list, F write) {
  out.Write(int32_t(list.size()));
  for (const T& value : list) write(out, value);
}
void WriteList(ByteWriter& out, const std::vector<int32_t>& list) {
  WriteList(out, list, [](ByteWriter& to, int32_t value) { to.Write(value); });
}

template <class F>
auto ReadList(ByteReader& in, size_t smallest, F read) {
  std::vector<decltype(read(in))> list;
  for (size_t i = in.ReadCount(smallest); i > 0; --i) list.push_back(read(in));
  return list;
}
std::vector<int32_t> ReadList(ByteReader& in) {
  return ReadList(in, 4, [](ByteReader& from) { return from.Read<int32_t>(); });
}

std::vector<ItemData> ReadItems(ByteReader& in, int16_t version) {
  return ReadList(in, ItemSerializer::SMALLEST, [version](ByteReader& from) {
    if (version < 3) return DataMapper::Convert(ItemRecord::Read(from));
    return ItemSerializer::Read(from, version == 3 ? 1 : 2);
  });
}

}  // namespace

void Write(ByteWriter& out, const PlayerData& p) {
  out.Write(VERSION);
  Head(out, p);
  const DeathData& death = p.LastDeathData;
  out(int32_t(p.DimensionType), p.TeleportationIsInProgress, death.WorldPos, death.ChunkPos);
  out(int32_t(death.DimensionType), int32_t(death.DamageType), death.DeathCount);

  const auto writeItem = [](ByteWriter& to, const ItemData& item) { ItemSerializer::Write(to, item); };
  WriteList(out, p.InventoryItems, writeItem);
  WriteList(out, p.EnchantmentTables, WriteEnchantmentTable);
  WriteList(out, p.HotbarIds);
  WriteList(out, p.ArmorItems, writeItem);
  WriteList(out, p.ActiveQuests, WriteQuest);
  WriteList(out, p.CompletedQuests);
  WriteList(out, p.UncollectedQuestsGold);
  out.Write(p.SelectedId);
  WriteList(out, p.Effects, [](ByteWriter& to, const PotionData& effect) {
    to(int32_t(effect.PotionType), effect.Lvl, effect.Duration, effect.FullDuration);
  });
  out.Write(p.FireDuration);
  WriteList(out, p.PlayerMobs,
            [](ByteWriter& to, const EntityDataBuf& mob) { EntitySerializer::Write(to, EntityData::FromBuf(mob)); });
}

PlayerData Read(ByteReader& in) {
  PlayerData p(ARMOR_SLOTS);
  const auto version = in.Read<int16_t>();
  Head(in, p);
  DeathData& death = p.LastDeathData;
  p.DimensionType = DimensionType(in.Read<int32_t>());
  in(p.TeleportationIsInProgress, death.WorldPos, death.ChunkPos);
  death.DimensionType = DimensionType(in.Read<int32_t>());
  death.DamageType = DamageType(in.Read<int32_t>());
  in(death.DeathCount);

  p.InventoryItems = ReadItems(in, version);
  if (version <= 4)
    for (ItemData& item : p.InventoryItems) ItemSerializer::RenameOldItem(item);
  p.EnchantmentTables = ReadList(in, 34, ReadEnchantmentTable);
  p.HotbarIds = ReadList(in);
  std::vector<ItemData> armor = ReadItems(in, version);
  if (armor.size() > size_t(ARMOR_SLOTS)) throw RecordError("a player wears more than he can");
  std::ranges::move(armor, p.ArmorItems.begin());
  p.ActiveQuests = ReadList(in, 18, ReadQuest);
  p.CompletedQuests = ReadList(in);
  p.UncollectedQuestsGold = ReadList(in);
  in(p.SelectedId);
  p.Effects = ReadList(in, 24, [](ByteReader& from) {
    PotionData effect;
    from(effect.PotionType, effect.Lvl, effect.Duration, effect.FullDuration);
    return effect;
  });
  in(p.FireDuration);
  const size_t mobs = in.ReadCount(EntitySerializer::SMALLEST_FRAME);
  if (version < 2 && mobs > 0) throw RecordError("the creatures of this player are in a form that is no longer read");
  for (const EntityData& mob : EntitySerializer::ReadAll(in, mobs)) p.PlayerMobs.push_back(mob.ToBuf());
  return p;
}

void WriteQuest(ByteWriter& out, const QuestData& quest) {
  out(QUEST_VERSION, quest.Id, quest.ActivationTick);
  WriteList(out, quest.ConditionDatas, [](ByteWriter& to, const ConditionData& c) {
    to(c.ConditionType, c.CurrentProgress, c.RequiredProgress, c.FinishBlockPos, c.FinishChunkPos);
  });
}

QuestData ReadQuest(ByteReader& in) {
  QuestData quest;
  in.Skip(sizeof(QUEST_VERSION));
  in(quest.Id, quest.ActivationTick);
  quest.ConditionDatas = ReadList(in, 32, [](ByteReader& from) {
    ConditionData c;
    from(c.ConditionType, c.CurrentProgress, c.RequiredProgress, c.FinishBlockPos, c.FinishChunkPos);
    return c;
  });
  return quest;
}

void WriteEnchantmentTable(ByteWriter& out, const EnchantmentTableRecords& table) {
  out(TABLE_VERSION, table.Seed, table.BookshelfCount, int32_t(table.ItemId), int32_t(table.ToolType));
  out(int32_t(table.WeaponType), int32_t(table.ArmorType), int32_t(table.ItemMaterial));
  WriteList(out, table.Enchants, [](ByteWriter& to, const EnchantRecord& offer) {
    to.Write(offer.EnchantmentRequiredLevel);
    WriteList(to, offer.Enchantments,
              [](ByteWriter& list, const EnchantElement& e) { list(e.Level, int32_t(e.EnchantmentType)); });
  });
}

EnchantmentTableRecords ReadEnchantmentTable(ByteReader& in) {
  EnchantmentTableRecords table;
  in.Skip(sizeof(TABLE_VERSION));
  in(table.Seed, table.BookshelfCount);
  table.ItemId = ItemId(in.Read<int32_t>());
  table.ToolType = ToolType(in.Read<int32_t>());
  table.WeaponType = WeaponType(in.Read<int32_t>());
  table.ArmorType = ArmorType(in.Read<int32_t>());
  table.ItemMaterial = ItemMaterial(in.Read<int32_t>());
  table.Enchants = ReadList(in, 8, [](ByteReader& from) {
    EnchantRecord offer;
    from(offer.EnchantmentRequiredLevel);
    offer.Enchantments = ReadList(from, 8, [](ByteReader& list) {
      EnchantElement element;
      list(element.Level);
      element.EnchantmentType = EnchantmentType(list.Read<int32_t>());
      return element;
    });
    return offer;
  });
  return table;
}

}  // namespace Qel::Quarvo::PlayerSerializer
