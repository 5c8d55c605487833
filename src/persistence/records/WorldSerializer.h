// The world file: what is known of a world besides its columns, and everybody who has played in it. The same bytes
// travel to guests. Main thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {
class ByteReader;
class ByteWriter;
}  // namespace Qel::KitloCore

namespace Qel::Quarvo {

class GameData;
struct WorldData;

namespace WorldSerializer {

inline constexpr int DATA_VERSION = 12;
inline constexpr int GENERATOR_VERSION = 1, GENERATOR_DATA_VERSION = 0;  // of the land of new worlds

// Makes the bytes of the world file. Raises the record's version to the one written here.
std::vector<uint8_t> Serialize(GameData& game);

// Reads a world file of any version into a fresh record. Throws RecordError where the bytes make no sense; what stands
// before that is in the record then.
void Deserialize(std::span<const uint8_t> bytes, GameData& game);

// Only the places that players have marked.
void WriteMarkers(KitloCore::ByteWriter& out, const WorldData& world);
void ReadMarkers(KitloCore::ByteReader& in, WorldData& world);

}  // namespace WorldSerializer
}  // namespace Qel::Quarvo
