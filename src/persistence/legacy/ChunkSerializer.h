// The columns of worlds that older builds have saved (".rcs"). They are only read; a column that changes is saved in
// today's form, and that file counts from then on. Any thread.
#pragma once

#include <filesystem>
#include <span>
#include <string>

#include "kitlo/math/Chunk2i.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo {

struct WorldData;

namespace ChunkSerializer {

inline constexpr const char* EXTENSION = ".rcs";

// Reads a column. Throws RecordError without its blocks; all else is made from them where it is damaged. `player` is
// the one at this device: he holds all leads.
NewColumn Deserialize(std::span<const uint8_t> bytes, const Chunk2i& place, const std::string& player);

// Tells whether the store of entities in portals can be read. Nobody takes them over.
bool PortalEntitiesLoad(const WorldData& world);

}  // namespace ChunkSerializer
}  // namespace Qel::Quarvo
