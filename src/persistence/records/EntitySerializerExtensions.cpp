/*
 * Puts entities into frames and hands the record inside to the serializer of its kind. Writing and
 * reading both choose it with SerializerOf, from the kind stored at the head of the frame. Errors
 * within a record are caught and logged here, so the entities around it survive. The count from
 * SerializeEntities has to be kept, because DeserializeEntities cannot tell where the frames end.
 */
#include "persistence/records/EntitySerializerExtensions.h"

#include <limits>

#include "core/DebugQel.h"
#include "persistence/records/BaseSafeEntitySerializer.h"
#include "persistence/records/SpeciesRecords.h"

namespace Qel::Quarvo::EntitySerializerExtensions {

using Core::DebugQel::LogError;
using Core::DebugQel::LogException;

namespace {

constexpr int MAX_KIND = 32767;

const IEntitySerializer& SerializerOf(int kind) {
  // One instance serves as the fallback for all callers, which works because it has no state.
  static const SafeGeneralEntitySerializer GENERAL;
  if (kind < 0 || kind >= MAX_KIND) throw RecordError("there is no entity of kind " + std::to_string(kind));
  const IEntitySerializer* own = FindSpeciesSerializer(EntityId(kind));
  return own ? *own : GENERAL;
}

}  // namespace

void SerializeEntity(ByteWriter& out, const EntityData& entity) {
  const size_t length = out.Reserve<int32_t>();
  // A separate writer keeps a half-written record out of `out` when a serializer throws.
  ByteWriter record;
  try {
    const auto kind = int16_t(entity.Id);
    record.Write(kind);
    SerializerOf(kind).Serialize(record, entity);
  } catch (const std::exception& error) {
    return LogException(error);  // an empty frame
  }
  out.WriteBytes(record.Bytes());
  out.Patch(length, int32_t(record.Size()));
}

void DeserializeEntity(ByteReader& in, std::vector<EntityData>& entities) {
  // Cuts the frame out first: whatever the serializer does with it, `in` already stands at the
  // next one.
  ByteReader frame = in.ReadPart(in.ReadCount(1));
  if (frame.Left() == 0) return;
  int kind = -1;
  try {
    kind = frame.Read<int16_t>();
    SerializerOf(kind).Deserialize(frame, entities);
    // Bytes left over are reported, but the entity that was read stays in the list.
    if (frame.Left() > 0)
      LogError("SCS: EntitySerializer deserialize wrong size: " + KitloCore::ToString(EntityId(kind)));
  } catch (const std::exception& error) {
    LogException(error);
    LogError(std::to_string(kind));
  }
}

int SerializeEntities(ByteWriter& out, const Chunk2i& column, const std::vector<EntityData>& entities) {
  int count = 0;
  for (const EntityData& entity : entities) {
    const bool isNowhere = entity.Pos.x == std::numeric_limits<int32_t>::min();
    const Vector2i corner(entity.Pos.x & ~15, entity.Pos.z & ~15);
    if (entity.Id == EntityId::Player || isNowhere || corner != column.Pos) continue;
    SerializeEntity(out, entity);
    // Frames left empty by an error count too, as the reader passes them one by one.
    ++count;
  }
  return count;
}

std::vector<EntityData> DeserializeEntities(ByteReader& in, size_t count) {
  std::vector<EntityData> entities;
  for (; count > 0; --count) DeserializeEntity(in, entities);
  return entities;
}

}  // namespace Qel::Quarvo::EntitySerializerExtensions
