#include "persistence/records/BaseSafeEntitySerializer.h"

#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "entities/LeadData.h"

namespace Qel::Quarvo {

using KitloCore::PotionData;

namespace {

constexpr int32_t NO_LIST = -1;

void SerializePotions(ByteWriter& out, const std::vector<PotionData>& potions) {
  out.Write(potions.empty() ? NO_LIST : int32_t(potions.size()));
  for (const PotionData& potion : potions)
    out(int16_t(potion.PotionType), potion.Lvl, potion.Duration, potion.FullDuration);
}

std::vector<PotionData> DeserializePotions(ByteReader& in) {
  std::vector<PotionData> potions;
  if (const auto count = in.Read<int32_t>(); count > 0)
    for (size_t i = in.CheckCount(count, 22); i > 0; --i) {
      PotionData potion;
      potion.PotionType = KitloCore::PotionType(in.Read<int16_t>());
      in(potion.Lvl, potion.Duration, potion.FullDuration);
      potions.push_back(potion);
    }
  return potions;
}

void SerializeLeadKnot(ByteWriter& out, const LeadData* lead) {
  out.Write(lead != nullptr);
  if (lead) out(lead->PlayerId, lead->Pos.x, lead->Pos.y, lead->Pos.z);
}

std::shared_ptr<LeadData> DeserializeLeadKnot(ByteReader& in) {
  if (!in.Read<bool>()) return nullptr;
  auto lead = std::make_shared<LeadData>();
  in(lead->PlayerId, lead->Pos.x, lead->Pos.y, lead->Pos.z);
  return lead;
}

}  // namespace

void BaseSafeEntitySerializer::Serialize(ByteWriter& out, const EntityData& entity) const {
  out.Write(entity.Unread.Bytes.empty() ? GetVersion() : entity.Unread.Version);
  out(int16_t(entity.Id), entity.Pos, entity.Rotation, uint8_t(entity.Dimension), uint8_t(entity.SpawnType));
  out(entity.Guid, Engine::Time::UtcTicks(), entity.PrefabVariant);
  SerializePotions(out, entity.PotionData);
  SerializeLeadKnot(out, entity.LeadKnot.get());
  SerializeSpecificData(out, entity);
}

void BaseSafeEntitySerializer::Deserialize(ByteReader& in, std::vector<EntityData>& entities) const {
  EntityData entity;
  const auto version = in.Read<uint8_t>();
  entity.Id = EntityId(in.Read<int16_t>());
  in(entity.Pos, entity.Rotation);
  entity.Dimension = DimensionType(in.Read<uint8_t>());
  entity.SpawnType = TerrainSpawnType(in.Read<uint8_t>());
  in(entity.Guid, entity.Timestamp, entity.PrefabVariant);
  entity.PotionData = DeserializePotions(in);
  entity.LeadKnot = DeserializeLeadKnot(in);
  try {
    DeserializeSpecificData(in, version, entity);
  } catch (const RecordError&) {  // a creature of which something is missing is better than none
    Core::DebugQel::LogError("SCS: EntitySerializer deserialize wrong size: " + KitloCore::ToString(entity.Id));
  }
  entities.push_back(std::move(entity));
}

void SafeGeneralEntitySerializer::SerializeSpecificData(ByteWriter& out, const EntityData& entity) const {
  out.WriteBytes(entity.Unread.Bytes);
}

void SafeGeneralEntitySerializer::DeserializeSpecificData(ByteReader& in, uint8_t version, EntityData& entity) const {
  const auto rest = in.ReadBytes(in.Left());
  if (!rest.empty()) entity.Unread = {version, {rest.begin(), rest.end()}};
}

}  // namespace Qel::Quarvo
