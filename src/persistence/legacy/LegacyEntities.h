// Creatures, vehicles and other entities as older builds kept them: in the stores of columns, and with their player.
// A head, what all kinds have in common, then what the kind adds. They are only read. Any thread.
#pragma once

#include <optional>
#include <string>

#include "kitlo/bytes/ByteReader.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo::LegacyEntities {

inline constexpr size_t SMALLEST = 18;  // bytes

// Reads an entity. The reader then stands where the next record begins. None: its kind was never kept. Whoever held a
// lead is taken for `player`. RecordError when it breaks off.
std::optional<EntityData> Read(ByteReader& in, const std::string& player);

}  // namespace Qel::Quarvo::LegacyEntities
