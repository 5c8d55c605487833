// The game's own maps for games on a server: each is drawn by a function, and written as a saved world when somebody
// first plays there. Any thread.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "engine/base/Vec.h"
#include "kitlo/math/Chunk2i.h"
#include "shell/UIElement.h"
#include "shell/records/WorldData.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo {

class MapCanvas;

struct RoundMap {
  std::string_view Key;  // never changes: it finds older versions among the saved worlds
  UIElement Name;
  MultiplayerType Type;
  GameType Rules;
  int Columns;            // along each side; 0: endless
  Engine::Vec3 Eye, Aim;  // of its picture in lists, from the map's middle or the spawn point on the ground
  MapCanvas (*Draw)(WorldData& records);  // null: generated land
  int64_t Seed = 0;                       // of generated land
  Vector2i Spawn;                         // in generated land
};
std::span<const RoundMap> RoundMaps();

// Makes the records of a map, with an id that follows from its blocks and records. So people with different versions
// never meet, and an update makes the map anew.
WorldData MakeMapRecords(const RoundMap& map);
const RoundMap* FindRoundMap(const WorldData& records);  // null: it is none of the game's maps

// Makes the columns of a map with all blocks and creatures. Of endless land, only those near its spawn point, for
// pictures.
using MapColumns = std::unordered_map<KitloCore::Chunk2i, NewColumn>;
MapColumns MakeMapColumns(const RoundMap& map);

// Writes a map as a saved world, into a folder that nobody reads yet; `record` is its world file. Throws
// std::runtime_error.
void WriteMap(const RoundMap& map, std::span<const uint8_t> record, const std::filesystem::path& folder);

// --- Blocks and creatures that the records name, put into the map's columns. Whatever lies in no column is left out.
void AddDistributors(MapColumns& columns, const WorldData& records);  // and the blocks on which their goods fall
void AddTraders(MapColumns& columns, const WorldData& records);       // they look at their team's spawn point
void AddEggs(MapColumns& columns, const WorldData& records);          // or beds: what each team defends

// --- The maps, one file each
namespace GardenMap {
MapCanvas Draw(WorldData& records);
}
namespace IslandsMap {
MapCanvas Draw(WorldData& records);
}
namespace CastlesMap {
MapCanvas Draw(WorldData& records);
}
namespace SkyMap {
MapCanvas Draw(WorldData& records);
}

}  // namespace Qel::Quarvo
