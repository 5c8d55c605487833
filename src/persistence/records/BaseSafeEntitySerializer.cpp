/*
 * Writes and reads the part of a record that entities share, and leaves the rest to the two
 * virtual methods for specific data. Both directions go through the same fields in the same order:
 * version, head, potions, lead, then the specific data. The general serializer carries bytes it
 * does not understand from loading to saving in Unread, together with their version.
 */
#include "persistence/records/BaseSafeEntitySerializer.h"

#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "persistence/records/Lists.h"
#include "shell/records/LeadData.h"

namespace Qel::Quarvo {

using KitloCore::PotionData;

namespace {

constexpr size_t POTION = 22;  // bytes

void SerializePotion(ByteWriter& out, const PotionData& potion) {
  out(int16_t(potion.PotionType), potion.Lvl, potion.Duration, potion.FullDuration);
}

PotionData DeserializePotion(ByteReader& in) {
  PotionData potion;
  potion.PotionType = KitloCore::PotionType(in.Read<int16_t>());
  in(potion.Lvl, potion.Duration, potion.FullDuration);
  return potion;
}

// A flag comes first, so an entity without a lead costs a single byte.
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
  // Unread bytes keep the layout of the version they came with, so that version is written again
  // instead of the present one.
  out.Write(entity.Unread.Bytes.empty() ? GetVersion() : entity.Unread.Version);
  out(int16_t(entity.Id), entity.Pos, entity.Rotation, uint8_t(entity.Dimension), uint8_t(entity.SpawnType));
  // The time of saving goes into the record, not entity.Timestamp; reading puts it there.
  out(entity.Guid, Engine::Time::UtcTicks(), entity.PrefabVariant);
  WriteList(out, entity.PotionData, SerializePotion);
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
  entity.PotionData = ReadOptionalList(in, POTION, DeserializePotion);
  entity.LeadKnot = DeserializeLeadKnot(in);
  // An error in the shared part above leaves this method before anything is appended. Here the
  // head is complete, so the entity is kept with what was read of its own part.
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
  // Takes the reader to its end, so the caller finds no bytes left over.
  const auto rest = in.ReadBytes(in.Left());
  if (!rest.empty()) entity.Unread = {version, {rest.begin(), rest.end()}};
}

}  // namespace Qel::Quarvo
