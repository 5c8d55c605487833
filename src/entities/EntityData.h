// The record of one entity: saved with its column, carried through portals, and what a pooled entity is made of.
// A plain value: each kind fills and reads the fields it needs.
#pragma once

#include <any>
#include <map>
#include <optional>

#include "engine/base/Vec.h"
#include "kitlo/ItemsHolder.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/records/EntityDataBuf.h"

namespace Qel::Quarvo {

class Item;
struct LeadData;

struct EntityData {
  std::shared_ptr<ItemsHolder<Item>> Backpack;
  std::optional<std::vector<KitloCore::PotionData>> PotionData;  // active effects
  std::vector<Engine::Vec3> VectorsData;                         // positions and directions of some kinds
  KitloCore::Guid OwnerGuid;
  std::shared_ptr<LeadData> LeadKnot;  // the lead a creature is tied with
  DimensionType Dimension = DimensionType::Upper;
  std::vector<uint8_t> BlockedBargains;         // of a trader
  std::map<uint8_t, uint8_t> FinishedBargains;  // of a trader
  std::vector<std::shared_ptr<Item>> ArmorItems;
  int16_t AgeLove = 0;  // counts growing up and breeding
  EntityId Id = EntityId::NotSet;
  Vector3i Pos;
  Vector3i Motion;
  float Rotation = 0;  // degrees
  float FallDistance = 0;
  float HealF = 0;  // health
  bool OnGround = false, Invulnerable = false;
  std::vector<int32_t> AdditionalData;
  std::vector<std::any> CustomData;
  std::string StrData;   // the owner of a tamed creature
  std::string StrData2;  // the passenger of a boat
  TerrainSpawnType SpawnType = TerrainSpawnType::None;
  KitloCore::Guid Guid;
  int64_t Timestamp = 0;
  int32_t PrefabVariant = 0;
  KitloCore::UnreadEntityPart Unread;

  bool IsEmpty() const { return Id == EntityId::NotSet; }
  std::string ToString() const;

  // The shorter form that travels with a player's record; it drops whatever that record has no field for.
  EntityDataBuf ToBuf() const;
  static EntityData FromBuf(const EntityDataBuf& buf);
};

}  // namespace Qel::Quarvo
