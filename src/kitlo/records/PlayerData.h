// The saved state of one player. Copies are whole: a worker that saves gets one of its own.
#pragma once

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3f.h"
#include "kitlo/records/EntityDataBuf.h"
#include "kitlo/records/ItemData.h"
#include "kitlo/records/QuestData.h"

namespace Qel::KitloCore {

struct DeathData {
  Vector3i WorldPos, ChunkPos;
  KitloCore::DimensionType DimensionType = KitloCore::DimensionType::Upper;
  KitloCore::DamageType DamageType = KitloCore::DamageType::None;
  int32_t DeathCount = 0;  // this one included; 0: never died

  bool operator==(const DeathData&) const = default;
};

struct EnchantRecord {  // one offer of an enchanting table
  std::vector<EnchantElement> Enchantments;
  int32_t EnchantmentRequiredLevel = 0, EnchantmentCost = 0;
};

struct EnchantmentTableRecords {  // the offers a table last showed, and what they were made for
  int32_t Seed = 0;
  int32_t BookshelfCount = 0;
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  KitloCore::ToolType ToolType = KitloCore::ToolType::None;
  KitloCore::WeaponType WeaponType = KitloCore::WeaponType::None;
  KitloCore::ArmorType ArmorType = KitloCore::ArmorType::None;
  KitloCore::ItemMaterial ItemMaterial = KitloCore::ItemMaterial::None;
  std::vector<EnchantRecord> Enchants;
};

struct PlayerData {
  explicit PlayerData(int armorCount = 0) : ArmorItems(static_cast<size_t>(armorCount), ItemData::Undefined) {}

  std::string PlayerId;
  Vector3i SpawnPosition, RespawnPosition;
  int32_t HasSlept = 0;  // 1 or 0
  Vector3i PreviousSpawnPosition, PreviousPlayerSafePosition;
  Vector3f PlayerRotation;               // degrees
  std::vector<ItemData> InventoryItems;  // each knows its slot
  std::vector<int32_t> HotbarIds;
  int32_t SelectedId = 0;            // of the hotbar
  std::vector<ItemData> ArmorItems;  // one for each armour slot
  int32_t FoodLevel = 0;
  float SaturationLevel = 0, ExhaustionLevel = 0;
  float HealthLevel = 0;
  int32_t ArmorLevel = 0, OxygenLevel = 0;
  float Absorption = 0;
  float TotalExperience = 0;
  int32_t IsFlying = 0;  // 1 or 0
  KitloCore::DimensionType DimensionType = KitloCore::DimensionType::Upper;
  Vector3i PortalPosition;
  int32_t TeleportationIsInProgress = 0;  // 1 or 0
  std::vector<EnchantmentTableRecords> EnchantmentTables;
  std::vector<int32_t> CompletedQuests;
  std::vector<QuestData> ActiveQuests;
  std::vector<int32_t> UncollectedQuestsGold;
  std::vector<PotionData> Effects;
  int32_t FireDuration = 0;  // ticks
  std::vector<EntityDataBuf> PlayerMobs;
  DeathData LastDeathData;
};

inline bool HadDeathInDimension(const PlayerData& player, DimensionType dimension) {
  return player.LastDeathData.DeathCount >= 1 && player.LastDeathData.DimensionType == dimension;
}

}  // namespace Qel::KitloCore
