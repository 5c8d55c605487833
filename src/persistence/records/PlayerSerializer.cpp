/*
 * Turns a player's data into a versioned record and back. Serialize writes one layout; Deserialize
 * reads the version first, lets it choose how items and mobs are read, and hands the result to
 * Correct before it returns it. No field carries a name, so both directions must go through them
 * in the same order: Head is the stretch they share, the rest is mirrored by hand.
 */
#include "persistence/records/PlayerSerializer.h"

#include <cmath>

#include "items/ItemRecord.h"
#include "persistence/legacy/LegacyEntities.h"
#include "persistence/records/EnchantmentTableSerializer.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "persistence/records/Lists.h"
#include "persistence/records/QuestSerializer.h"
#include "world/WorldBounds.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo::PlayerSerializer {

using namespace KitloCore;

namespace {

// Deserialize tells layouts apart by it: mobs changed their form at 2, items at 3 and again at 4,
// and inventory ids up to 4 are renamed.
constexpr int16_t VERSION = 5;
constexpr int ARMOR_SLOTS = 5;

// Plain fields in the order of the record; the same list reads and writes.
void Head(auto& io, auto& p) {
  io(p.PlayerId, p.SpawnPosition, p.PreviousSpawnPosition, p.PreviousPlayerSafePosition, p.RespawnPosition);
  io(p.PortalPosition, p.PlayerRotation.x, p.PlayerRotation.y, p.HealthLevel, p.TotalExperience, p.FoodLevel);
  io(p.ExhaustionLevel, p.SaturationLevel, p.Absorption, p.ArmorLevel, p.OxygenLevel, p.IsFlying);
}

// Below version 3 an item is an ItemRecord that gets converted, at 3 an item record of version 1,
// from 4 on one of version 2.
std::vector<ItemData> ReadItems(ByteReader& in, int16_t version) {
  return ReadList(in, ItemSerializerExtensions::SMALLEST, [version](ByteReader& from) {
    if (version < 3) return DataMapper::Convert(ItemRecord::Read(from));
    return ItemSerializerExtensions::DeserializeItem(from, version == 3 ? 1 : 2);
  });
}

}  // namespace

// A damaged or edited file must not put the player where no world can be: it would load for ever.
void Correct(PlayerData& p) {
  // NaN and infinity become 0; a finite angle stays, however large.
  for (float* angle : {&p.PlayerRotation.x, &p.PlayerRotation.y})
    if (!std::isfinite(*angle)) *angle = 0;
  // The numbers were cast from the file unchecked, so whatever is not Nether becomes Upper.
  for (DimensionType* dimension : {&p.DimensionType, &p.LastDeathData.DimensionType})
    if (*dimension != DimensionType::Nether) *dimension = DimensionType::Upper;
  for (Vector3i* place : {&p.SpawnPosition, &p.RespawnPosition})
    if (!WorldBounds::Contain(*place)) *place = {};
}

void Serialize(ByteWriter& out, const PlayerData& p) {
  out.Write(VERSION);
  Head(out, p);
  const DeathData& death = p.LastDeathData;
  // Enums go out as int32_t, so that their width in the file does not hang on the type beneath
  // them.
  out(int32_t(p.DimensionType), p.TeleportationIsInProgress, death.WorldPos, death.ChunkPos);
  out(int32_t(death.DimensionType), int32_t(death.DamageType), death.DeathCount);

  const auto writeItem = [](ByteWriter& to, const ItemData& item) {
    ItemSerializerExtensions::SerializeItem(to, item);
  };
  WriteList(out, p.InventoryItems, writeItem);
  WriteList(out, p.EnchantmentTables, EnchantmentTableSerializer::Serialize);
  WriteList(out, p.HotbarIds);
  WriteList(out, p.ArmorItems, writeItem);
  WriteList(out, p.ActiveQuests, QuestSerializer::Serialize);
  WriteList(out, p.CompletedQuests);
  WriteList(out, p.UncollectedQuestsGold);
  out.Write(p.SelectedId);
  WriteList(out, p.Effects, [](ByteWriter& to, const PotionData& effect) {
    to(int32_t(effect.PotionType), effect.Lvl, effect.Duration, effect.FullDuration);
  });
  out.Write(p.FireDuration);
  WriteList(out, p.PlayerMobs, [](ByteWriter& to, const EntityDataBuf& mob) {
    EntitySerializerExtensions::SerializeEntity(to, EntityData::FromBuf(mob));
  });
}

PlayerData Deserialize(ByteReader& in) {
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
    for (ItemData& item : p.InventoryItems) ItemSerializerExtensions::RenameOldItem(item);
  p.EnchantmentTables = ReadList(in, EnchantmentTableSerializer::SMALLEST, EnchantmentTableSerializer::Deserialize);
  p.HotbarIds = ReadList(in);
  std::vector<ItemData> armor = ReadItems(in, version);
  // The move below writes through an iterator and cannot make ArmorItems longer, so a sixth item
  // would land past the fifth slot. With three items the last two slots stay as constructed.
  if (armor.size() > size_t(ARMOR_SLOTS)) throw RecordError("a player wears more than he can");
  std::ranges::move(armor, p.ArmorItems.begin());
  p.ActiveQuests = ReadList(in, QuestSerializer::SMALLEST, QuestSerializer::Deserialize);
  p.CompletedQuests = ReadList(in);
  p.UncollectedQuestsGold = ReadList(in);
  in(p.SelectedId);
  p.Effects = ReadList(in, 24, [](ByteReader& from) {
    PotionData effect;
    from(effect.PotionType, effect.Lvl, effect.Duration, effect.FullDuration);
    return effect;
  });
  in(p.FireDuration);
  // Old and new layouts both have the count here, so it is read before the choice between them.
  const size_t mobs = in.ReadCount(EntitySerializerExtensions::SMALLEST_FRAME);
  if (version < 2) {
    // The count is already read and is only measured again, against the smallest old entity. One
    // that yields nothing still uses up a turn: of 3 with one such, 2 mobs stay.
    for (size_t left = in.CheckCount(int64_t(mobs), LegacyEntities::SMALLEST); left > 0; --left)
      if (const auto mob = LegacyEntities::Read(in, p.PlayerId)) p.PlayerMobs.push_back(mob->ToBuf());
  } else {
    for (const EntityData& mob : EntitySerializerExtensions::DeserializeEntities(in, mobs))
      p.PlayerMobs.push_back(mob.ToBuf());
  }
  // Comes last, as it mends fields from Head as well as the dimensions read after it.
  Correct(p);
  return p;
}

}  // namespace Qel::Quarvo::PlayerSerializer
