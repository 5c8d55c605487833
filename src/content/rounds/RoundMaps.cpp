/*
 * Holds the table of the game's own maps and turns an entry into records, columns or files. A
 * drawn map gets its blocks from its Draw function, which also fills in the records; an entry
 * without one is land generated from a seed. MakeMapRecords derives the id of a map from its
 * content, MakeMapColumns makes blocks and creatures, and WriteMap stores a given record and, for
 * drawn maps, the columns. The Add functions serve these maps and saved worlds alike: they place
 * what the records name and skip places outside the given columns.
 */
#include "content/rounds/RoundMaps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "blocks/BlockTraitsTable.h"
#include "content/rounds/MapCanvas.h"
#include "content/rounds/TeamPieces.h"
#include "engine/platform/Files.h"
#include "entities/lifecycle/EntityIds.h"
#include "generation/population/NewLand.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "native/Heights.h"
#include "persistence/columns/ChunkPathExtensions.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;

namespace {

// A hash of a map that is the same on every machine, unlike packed bytes and std::hash.
class Fingerprint {
 public:
  // The result depends on the order of the values, so reordering the calls below changes the ids
  // of maps. Unsigned overflow wraps, which makes the product the same everywhere.
  void Add(uint64_t value) { _state = (_state ^ value) * 0x9E3779B97F4A7C15u, _state ^= _state >> 32; }
  // The casts to 32 bits keep a negative z from spilling into the half that holds x: -1 fills only
  // the low half.
  void Add(Vector3i place) { Add(uint64_t(uint32_t(place.x)) << 32 | uint32_t(place.z)), Add(uint32_t(place.y)); }
  void Add(const MapCanvas& map) {
    for (int row = 0; row < map.Columns(); ++row)
      for (int column = 0; column < map.Columns(); ++column)
        for (const Native::SectionCells& section : map.CellsOf(column, row)) {
          // A uniform section adds the count 1 and a single block, another one its full count and
          // each cell. The count comes first, so the two forms do not run into each other.
          const int count = section.IsUniform() ? 1 : Native::SECTION_CELLS;
          Add(uint64_t(count));
          for (int i = 0; i < count; ++i) Add(section[i].Bits());
        }
    Add(uint64_t(map.Biome()));
  }
  // Only the fields named here affect the id. A change to the time of day or the difficulty, for
  // example, leaves it as it is.
  void Add(const WorldData& w) {
    Add(uint64_t(w.MultiplayerType)), Add(uint64_t(w.RandomSeed)), Add(uint64_t(w.GeneratorVersion));
    Add(w.WorldSpawnPosition);
    for (const auto& points : {w.TeamSpawnPoints, w.TeamSacredObjectPoints})
      for (const auto& [team, place] : points) Add(uint64_t(team)), Add(place);
    for (const DropPointData& point : w.DropPoints) Add(uint64_t(point.Team)), Add(point.DropPosition);
    for (const DistributorData& d : w.Distributors)
      Add(uint64_t(d.Id)), Add(d.Tier), Add(d.Position), Add(d.DropPosition);
    for (const TraderData& trader : w.Traders) Add(uint64_t(trader.Team)), Add(trader.Position);
    uint64_t chests = 0;  // a sum, since chests have no order
    for (const auto& [place, rarity] : w.Chests) {
      // Each chest is hashed from a fresh state, so its value does not depend on the chests
      // visited before it and the sum comes out the same in any order.
      Fingerprint chest;
      chest.Add(place), chest.Add(uint64_t(rarity)), chests += chest._state;
    }
    Add(chests);
  }

  std::string Id() const { return std::to_string(std::max<uint64_t>(_state >> 1, 1)); }  // positive with 64 bits

 private:
  uint64_t _state = 0x632BE59BD9B4E019u;
};

// Gives the same start to MakeMapRecords and MakeMapColumns, so both describe the same map. Seed,
// spawn point and generator settings are set only for generated land; for a drawn map they are
// left to Draw.
WorldData CommonRecords(const RoundMap& map) {
  constexpr int64_t NOON = 6000;
  WorldData world;
  world.DataVersion = WorldSerializer::DATA_VERSION;
  world.GeneratorVersion = WorldSerializer::GENERATOR_VERSION;
  world.BiomeMapVersion = 3;
  world.Time = 600;
  world.DayTime = NOON;
  world.AlwaysDay = true;
  world.GameType = map.Rules;
  world.WasCreative = map.Rules == GameType::Creative;
  world.MultiplayerType = map.Type;
  world.LevelDifficulty = KitloCore::LevelDifficulty::Easy;
  if (!map.Draw) {
    constexpr int HIGHEST = 126;  // the player is put on the ground below this height
    world.RandomSeed = map.Seed;
    world.WorldSpawnPosition = {map.Spawn.x, HIGHEST, map.Spawn.z};
    world.GeneratorData = {.Version = WorldSerializer::GENERATOR_DATA_VERSION,
                           .UseDecorations = true,
                           .UseDungeons = true,
                           .UseWaterLakes = true,
                           .UseLavaLakes = true,
                           .UseVillages = true};
  }
  // FindRoundMap recognises a map by this exact text, such as "map:garden", so the prefix has to
  // stay the same in both places.
  world.SharedInfo.Url = "map:" + std::string(map.Key);
  world.SharedInfo.IsReviewed = true;  // the game asks for no rating of this map
  return world;
}

// Rounds down to a multiple of 16, also below zero: x = -40 belongs to the column at -48.
Chunk2i ColumnOf(Vector3i place) { return {place.x & ~15, place.z & ~15, DimensionType::Upper}; }

// Zero points along positive z and 90 along positive x; towards negative x, atan2 gives -90, which
// becomes 270. Height plays no part, and two places straight above each other give 0.
float YawTowards(Vector3i from, Vector3i to) {  // degrees from 0 to 360
  const float x = float(to.x - from.x), z = float(to.z - from.z);
  if (x == 0 && z == 0) return 0;
  const float yaw = std::atan2(x, z) * 180 / std::numbers::pi_v<float>;
  return yaw < 0 ? yaw + 360 : yaw;
}

void SetBlock(MapColumns& columns, Vector3i place, BlockData block) {
  const auto found = columns.find(ColumnOf(place));
  // As an unsigned number a negative height becomes huge, so one comparison rejects heights below
  // and above the column.
  if (found == columns.end() || unsigned(place.y) >= unsigned(Native::COLUMN_HEIGHT)) return;
  ColumnCells& cells = found->second.Cells;
  // The upper bits of the height choose the section, and the mask cuts the index down to a cell
  // within it: height 54 is layer 6 of section 3.
  cells[size_t(place.y >> 4)].Writable()[Native::CellIndex(place.x & 15, place.y, place.z & 15) & 4095] = block;
  Native::MakeMaps(cells, Traits(), found->second.Maps);
}

void AddCreature(MapColumns& columns, EntityId id, Vector3i place, Vector3i looksAt) {
  const auto found = columns.find(ColumnOf(place));
  if (found == columns.end()) return;
  EntityData entity;
  entity.Id = id;
  entity.Pos = place;
  entity.Rotation = YawTowards(place, looksAt);
  // Byte 0 holds the kind, and x, y and z follow from bytes 4, 8 and 12, lowest byte first. The
  // same creature at the same place therefore gets the same id each time the map is made.
  uint8_t guid[KitloCore::Guid::SIZE] = {uint8_t(id)};  // an id of its own for each place
  for (size_t i = 0; i < 4; ++i)
    guid[i + 4] = uint8_t(place.x >> 8 * i), guid[i + 8] = uint8_t(place.y >> 8 * i),
             guid[i + 12] = uint8_t(place.z >> 8 * i);
  entity.Guid = KitloCore::Guid(guid);

  auto* living = dynamic_cast<LivingRecords*>(found->second.Records.get());
  // Records that are absent or of another type are replaced by new ones, which the column then
  // owns.
  if (!living) found->second.Records.reset(living = new LivingRecords);
  auto records =
      living->Records ? std::make_shared<ColumnRecords>(*living->Records) : std::make_shared<ColumnRecords>();
  ByteWriter frame;
  // The new bytes go behind those already there and the count rises with them, so repeated calls
  // add creatures to a column. Count and bytes have to stay in step.
  records->EntityCount += EntitySerializerExtensions::SerializeEntities(frame, found->first, {entity});
  records->Entities.insert(records->Entities.end(), frame.Bytes().begin(), frame.Bytes().end());
  living->Records = std::move(records);
}

// The canvas starts at world position 0, 0 and extends along positive x and z: its column 2 in row
// 1 has its corner at 32, 16.
MapColumns ColumnsOf(const MapCanvas& map) {
  MapColumns columns;
  for (int row = 0; row < map.Columns(); ++row)
    for (int x = 0; x < map.Columns(); ++x) {
      NewColumn& column = columns[Chunk2i(x * 16, row * 16, DimensionType::Upper)];
      column.Cells = map.CellsOf(x, row);
      Native::MakeMaps(column.Cells, Traits(), column.Maps);
      column.Biomes.fill(uint8_t(map.Biome()));
      column.BiomeId = int(map.Biome());
    }
  return columns;
}

void Write(const std::filesystem::path& file, std::span<const uint8_t> bytes) {
  if (!Files::Write(file, std::as_bytes(bytes))) throw std::runtime_error(file.string() + " cannot be written");
}

}  // namespace

// --- Blocks and creatures that the records name

void AddDistributors(MapColumns& columns, const WorldData& records) {
  for (const DistributorData& distributor : records.Distributors) {
    // A distributor of an unknown kind still appears, as the plain one, but gets no metal block
    // below.
    const EntityId id = SpawnManagerExtentions::IsDistributor(distributor.Id)
                            ? distributor.Id
                            : EntityId::Distributor;  // of no known metal
    AddCreature(columns, id, distributor.Position, distributor.DropPosition);
    const ItemId shown = distributor.Id == EntityId::DistributorIron      ? ItemId::Block_of_Iron
                         : distributor.Id == EntityId::DistributorGold    ? ItemId::Block_of_Gold
                         : distributor.Id == EntityId::DistributorDiamond ? ItemId::Block_of_Diamond
                                                                          : ItemId::Air;
    // Replaces the block under the drop place: a drop at height 55 puts the metal at 54.
    if (shown != ItemId::Air) SetBlock(columns, distributor.DropPosition + Vector3i::Down, BlockData(shown, 0));
  }
}

void AddTraders(MapColumns& columns, const WorldData& records) {
  for (const TraderData& trader : records.Traders) {
    const auto spawn = records.TeamSpawnPoints.find(trader.Team);
    // A trader faces the spawn point of its team, and without such a point it is left out.
    if (spawn != records.TeamSpawnPoints.end()) AddCreature(columns, trader.Id, trader.Position, spawn->second);
  }
}

void AddEggs(MapColumns& columns, const WorldData& records) {
  for (const auto& [team, place] : records.TeamSacredObjectPoints) {
    const auto spawn = records.TeamSpawnPoints.find(team);
    if (spawn == records.TeamSpawnPoints.end()) continue;
    const Vector3i way = spawn->second - place;
    // The number of the furniture is that of the team's colour, the one MakeRoomForTeamPieces
    // clears in saved worlds. The piece faces the spawn point of its team.
    SetBlock(columns, place, BlockData(ItemId::Furniture, ToDecorColor(team)).WithFace(ToDirection4(ToV3(way))));
  }
}

// --- Maps

std::span<const RoundMap> RoundMaps() {
  using enum MultiplayerType;
  using enum GameType;
  // Static, so pointers to entries stay valid and can serve as keys. Entries with nullptr in place
  // of a Draw function add a seed and a spawn point: 7 and -177, 637 for the meadow.
  static constexpr RoundMap MAPS[] = {
      {"garden", UIElement::MapGarden, SnowballFight, Creative, 6, {-20, 64, -33}, {3, 41, 4}, &GardenMap::Draw},
      {"islands", UIElement::MapIslands, EggWars, Survival, 21, {-40, 82, -84}, {-2, 62, 0}, &IslandsMap::Draw},
      {"castles", UIElement::MapCastles, BedWars, Survival, 13, {-58, 78, -46}, {16, 40, 18}, &CastlesMap::Draw},
      {"sky", UIElement::MapSky, SkyWars, Survival, 8, {-26, 58, -62}, {2, 34, 0}, &SkyMap::Draw},
      {"meadow", UIElement::MapMeadow, Spectator, Creative, 0, {16, 22, 18}, {-16, 12, -16}, nullptr, 7, {-177, 637}},
      {"forest", UIElement::MapForest, Spectator, Creative, 0, {6, 14, -26}, {0, 6, 10}, nullptr, 77, {-243, 303}},
  };
  return MAPS;
}

WorldData MakeMapRecords(const RoundMap& map) {
  WorldData records = CommonRecords(map);
  Fingerprint print;
  // Has to come before the records are hashed, because Draw fills them in. Generated land adds no
  // blocks, so its id rests on the records alone, among them the seed and the generator version.
  if (map.Draw) print.Add(map.Draw(records));
  print.Add(records);
  records.SharedInfo.UniqeId = print.Id();
  return records;
}

const RoundMap* FindRoundMap(const WorldData& records) {
  const auto maps = RoundMaps();
  const auto found = std::ranges::find_if(
      maps, [&](const RoundMap& map) { return records.SharedInfo.Url == "map:" + std::string(map.Key); });
  return found == maps.end() ? nullptr : &*found;
}

MapColumns MakeMapColumns(const RoundMap& map) {
  WorldData records = CommonRecords(map);
  MapColumns columns;
  if (!map.Draw) {
    // Six columns to each side and the middle one make 13 by 13, or 169 columns. For the meadow
    // the middle is at -192, 624, so x runs from the column at -288 to the one at -96.
    constexpr int NEAR = 6;  // columns around the spawn point
    const auto land = WorldHelper::StartGenerator(records);
    const Chunk2i middle = ColumnOf(records.WorldSpawnPosition);
    for (int x = -NEAR; x <= NEAR; ++x)
      for (int z = -NEAR; z <= NEAR; ++z) {
        const Chunk2i place(middle.Pos + Vector2i(x * 16, z * 16), DimensionType::Upper);
        columns[place] = MakeNewLand(*land, place);
      }
    return columns;
  }
  // Draw also writes the teams, traders and distributors into `records`, so the Add functions can
  // only follow it.
  columns = ColumnsOf(map.Draw(records));
  AddDistributors(columns, records);
  AddTraders(columns, records);
  AddEggs(columns, records);
  return columns;
}

// Throws at the first file that fails, and files written before that stay in the folder.
void WriteMap(const RoundMap& map, std::span<const uint8_t> record, const std::filesystem::path& folder) {
  if (!Files::CreateFolder(folder)) throw std::runtime_error(folder.string() + " cannot be made");
  Write(folder / "level", record);
  // Generated land needs only its record, which carries the seed; no columns are stored for it.
  if (!map.Draw) return;
  if (map.Type == MultiplayerType::EggWars || map.Type == MultiplayerType::BedWars) WriteTeamPieces(map.Type, folder);
  for (const auto& [place, column] : MakeMapColumns(map))
    Write(folder / ChunkPathExtensions::GetFileName(place), SafeChunkSerializer::Serialize(ColumnSave(column, place)));
}

}  // namespace Qel::Quarvo
