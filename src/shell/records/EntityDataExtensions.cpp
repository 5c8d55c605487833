/*
 * Fills, empties and compares entity records, and reads and writes their short binary head. Random
 * and Clear both build on Init, which sets only id, place and rotation.
 */
#include "shell/records/EntityDataExtensions.h"

#include <bit>
#include <cmath>

#include "core/RandomManager.h"

namespace Qel::Quarvo {

void EntityDataExtensions::Init(EntityData& data, EntityId id, Vector3i position, float rotation) {
  data.Id = id;
  data.Pos = position;
  data.Rotation = rotation;
}

EntityData EntityDataExtensions::Random(EntityId id, Vector3i pos) {
  EntityData data;
  Init(data, id, pos, float(Core::RandomManager::Next(0, 359)));
  return data;
}

void EntityDataExtensions::Clear(EntityData& data) {
  // PotionData, AgeLove, Timestamp and Unread are not touched, so a reused record still carries
  // them.
  Init(data, EntityId::NotSet, {}, 0);
  data.Motion = {};
  data.FallDistance = data.HealF = 0;
  data.PrefabVariant = 0;
  data.OnGround = true;
  data.Invulnerable = false;
  data.AdditionalData.clear();
  data.StrData.clear();
  data.StrData2.clear();
  data.SpawnType = TerrainSpawnType::None;
  data.Guid = KitloCore::Guid::Empty;
}

bool EntityDataExtensions::Equals(const EntityData& one, const EntityData& two) {
  // Rotation, health and the text fields are left out, so records that differ only there count as
  // equal. Fall distances of 1 and 1.00005 match, too.
  return one.Id == two.Id && one.Pos == two.Pos && one.Motion == two.Motion &&
         std::abs(one.FallDistance - two.FallDistance) <= 0.0001f && one.OnGround == two.OnGround &&
         one.Invulnerable == two.Invulnerable && one.AdditionalData == two.AdditionalData &&
         one.SpawnType == two.SpawnType && one.Guid == two.Guid;
}

// The rotation is written as a whole number, so that its highest byte comes first, too.
void EntityDataExtensions::Serialize_MC(const EntityCfg& cfg, ByteWriter& out) {
  out(cfg.Version, cfg.Id, cfg.Pos, std::bit_cast<int32_t>(cfg.Rotation));
}

EntityCfg EntityDataExtensions::Deserialize_MC(ByteReader& in) {
  EntityCfg cfg;
  // Same order as in Serialize_MC. The rotation's bits come back through the integer unchanged,
  // without rounding.
  in(cfg.Version, cfg.Id, cfg.Pos);
  cfg.Rotation = std::bit_cast<float>(in.Read<int32_t>());
  return cfg;
}

}  // namespace Qel::Quarvo
