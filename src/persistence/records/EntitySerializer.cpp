/*
 * Stores entities in frames: a length, the kind, then a record with the shared fields and whatever
 * the kind adds. This code does not interpret the added part; ReadRecord keeps it in Unread and
 * WriteRecord puts it back unchanged. A record is built in a writer of its own and copied behind
 * the length once complete, so an error costs one entity and the stream stays readable. WriteAll
 * returns the count that ReadAll needs.
 */
#include "persistence/records/EntitySerializer.h"

#include <limits>

#include "core/DebugQel.h"
#include "engine/frame/Time.h"

namespace Qel::Quarvo::EntitySerializer {

using KitloCore::PotionData;

namespace {

constexpr int32_t NO_LIST = -1;
constexpr int MAX_KIND = 32767;
constexpr uint8_t GENERAL_VERSION = 1;

void CheckKind(int kind) {
  if (kind < 0 || kind >= MAX_KIND) throw RecordError("there is no entity of kind " + std::to_string(kind));
}

void WriteRecord(ByteWriter& out, const EntityData& entity) {
  const bool isUnread = !entity.Unread.Bytes.empty();
  // The version belongs to the unread bytes and must return with them, or a later reader would
  // take them for another layout.
  out.Write(isUnread ? entity.Unread.Version : GENERAL_VERSION);
  out(int16_t(entity.Id), entity.Pos, entity.Rotation, uint8_t(entity.Dimension), uint8_t(entity.SpawnType));
  out(entity.Guid, Engine::Time::UtcTicks(), entity.PrefabVariant);
  out.Write(entity.PotionData.empty() ? NO_LIST : int32_t(entity.PotionData.size()));
  for (const PotionData& potion : entity.PotionData)
    out(int16_t(potion.PotionType), potion.Lvl, potion.Duration, potion.FullDuration);
  // These bytes begin with the lead flag they were read with, so writing another one would shift
  // everything behind it.
  if (isUnread) return out.WriteBytes(entity.Unread.Bytes);
  out.Write(false);  // not on a lead
}

EntityData ReadRecord(ByteReader& in) {
  EntityData entity;
  const auto version = in.Read<uint8_t>();
  entity.Id = EntityId(in.Read<int16_t>());
  in(entity.Pos, entity.Rotation);
  entity.Dimension = DimensionType(in.Read<uint8_t>());
  entity.SpawnType = TerrainSpawnType(in.Read<uint8_t>());
  in(entity.Guid, entity.Timestamp, entity.PrefabVariant);
  // Both -1, which stands for no list, and 0 leave the potions empty.
  if (const auto count = in.Read<int32_t>(); count > 0)
    for (size_t i = in.CheckCount(count, 22); i > 0; --i) {
      PotionData potion;
      potion.PotionType = KitloCore::PotionType(in.Read<int16_t>());
      in(potion.Lvl, potion.Duration, potion.FullDuration);
      entity.PotionData.push_back(potion);
    }
  const auto rest = in.ReadBytes(in.Left());
  // A single zero is what WriteRecord itself puts at the end. Leaving Unread empty lets the next
  // save use the general version.
  const bool isNothing = rest.empty() || (rest.size() == 1 && rest[0] == 0);  // not on a lead, and that is all
  if (!isNothing) entity.Unread = {version, {rest.begin(), rest.end()}};
  return entity;
}

}  // namespace

void Write(ByteWriter& out, const EntityData& entity) {
  const size_t length = out.Reserve<int32_t>();
  ByteWriter record;
  try {
    CheckKind(int16_t(entity.Id));
    record.Write(int16_t(entity.Id));
    WriteRecord(record, entity);
  } catch (const std::exception& error) {
    Core::DebugQel::LogException(error);
    // The length was reserved in `out` before the attempt, so the frame is there even without a
    // record.
    return;  // an empty frame
  }
  out.WriteBytes(record.Bytes());
  out.Patch(length, int32_t(record.Size()));
}

void Read(ByteReader& in, std::vector<EntityData>& entities) {
  // Moves `in` behind the whole frame before anything is decoded, so the next frame is found even
  // if this one breaks off. A bad length itself is not caught here and reaches the caller.
  ByteReader frame = in.ReadPart(in.ReadCount(1));
  if (frame.Left() == 0) return;
  int kind = -1;
  try {
    kind = frame.Read<int16_t>();
    CheckKind(kind);
    entities.push_back(ReadRecord(frame));
  } catch (const std::exception& error) {
    Core::DebugQel::LogException(error);
    Core::DebugQel::LogError(std::to_string(kind));
  }
}

int WriteAll(ByteWriter& out, const Chunk2i& column, const std::vector<EntityData>& entities) {
  int count = 0;
  for (const EntityData& entity : entities) {
    const bool isNowhere = entity.Pos.x == std::numeric_limits<int32_t>::min();
    // Clearing the low four bits gives the corner of the 16-block column, below zero too: 37
    // becomes 32 and -5 becomes -16.
    const Vector2i corner(entity.Pos.x & ~15, entity.Pos.z & ~15);
    if (entity.Id == EntityId::Player || isNowhere || corner != column.Pos) continue;
    Write(out, entity);
    // Counts an empty frame as well, since ReadAll takes one frame for each count.
    ++count;
  }
  return count;
}

std::vector<EntityData> ReadAll(ByteReader& in, size_t count) {
  std::vector<EntityData> entities;
  for (; count > 0; --count) Read(in, entities);
  return entities;
}

}  // namespace Qel::Quarvo::EntitySerializer
