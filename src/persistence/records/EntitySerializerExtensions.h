// Creatures, vehicles and other entities in saves: with their column, with the player they belong to, and in portals.
// Each record stands in a frame that tells its length and kind, so that a bad one never harms the next. Any thread.
#pragma once

#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/math/Chunk2i.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

namespace EntitySerializerExtensions {

inline constexpr size_t SMALLEST_FRAME = 4;  // bytes: an entity that could not be written

void SerializeEntity(ByteWriter& out, const EntityData& entity);
// Reads an entity from its frame, and appends it. A record that makes no sense is logged and left out.
void DeserializeEntity(ByteReader& in, std::vector<EntityData>& entities);

// Writes the entities of a column in frames, without those that stand elsewhere and players. Returns how many.
int SerializeEntities(ByteWriter& out, const Chunk2i& column, const std::vector<EntityData>& entities);
std::vector<EntityData> DeserializeEntities(ByteReader& in, size_t count);

}  // namespace EntitySerializerExtensions
}  // namespace Qel::Quarvo
