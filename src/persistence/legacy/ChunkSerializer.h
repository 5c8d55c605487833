// The columns of worlds that older builds have saved (".rcs"). They are only read; what changes is saved in today's form,
// which from then on counts. Any thread.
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

// The blocks must be there; all else is made from them where it is damaged. RecordError. `player` is the one at this
// device: he holds all leads.
NewColumn Deserialize(std::span<const uint8_t> bytes, const Chunk2i& place, const std::string& player);

// What stood in portals once had a store of its own. Nobody takes it over: this only tells whether it can be read.
bool PortalEntitiesLoad(const WorldData& world);

}  // namespace ChunkSerializer
}  // namespace Qel::Quarvo
