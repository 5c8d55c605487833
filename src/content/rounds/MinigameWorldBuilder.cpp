/*
 * Turns saved column files into a round map, builds an island template for four teams and saves
 * the loaded world. FillInWorld first frees the furniture numbers that eggs or beds need, then
 * rewrites the folder in place, one column after another: read, strip creatures and items,
 * renumber moved furniture, add what the records name, write back. The renumbering of blocks
 * depends on the table from the first step, so that step cannot come later. Create holds its whole
 * template in memory before writing it, while Save leaves the writing to the world and the save
 * manager and ends in a callback.
 */
#include "content/rounds/MinigameWorldBuilder.h"

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <unordered_set>

#include "blocks/BlockTraitsTable.h"
#include "content/rounds/RoundMaps.h"
#include "content/rounds/TeamPieces.h"
#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "helpers/paths/PathHelper.h"
#include "native/Heights.h"
#include "persistence/columns/ChunkPathExtensions.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/Tiers.h"
#include "shell/localization/FillText.h"
#include "shell/ports/ISaveManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::MinigameWorldBuilder {

namespace {

namespace Files = Engine::Files;
using Path = std::filesystem::path;
using Numbers = std::map<uint8_t, uint8_t>;  // furniture numbers: the old and the new one

bool HasTeamPieces(MultiplayerType type) {
  return type == MultiplayerType::EggWars || type == MultiplayerType::BedWars;
}

// Throws if the file cannot be read. FillInWorld catches this along with other standard exceptions
// from here, so a bad file costs the map one column and not the whole run.
NewColumn DeserializeChunk(const Path& file, const Chunk2i& place) {
  const auto bytes = Files::Read(file);
  if (!bytes) throw std::runtime_error("the file cannot be read");
  return SafeChunkSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, place);
}

// Throws when the write fails. FillInWorld calls this outside its try block, so a failed write
// ends the run, unlike a failed read.
void SerializeChunk(const Path& folder, const Chunk2i& place, const NewColumn& column) {
  const std::vector<uint8_t> bytes = SafeChunkSerializer::Serialize(ColumnSave(column, place));
  const Path file = folder / ChunkPathExtensions::GetFileName(place);
  if (!Files::Write(file, std::as_bytes(std::span(bytes)))) throw std::runtime_error(file.string() + " is not written");
}

// Eggs and beds need fixed furniture numbers. Models that the maker keeps there move to free ones.
Numbers MakeRoomForTeamPieces(const Path& folder, MultiplayerType type) {
  FurnitureSerializer files(PathHelper::GetFurniturePath(folder));
  std::vector<uint8_t> ids = files.LoadIds();
  // `taken` grows with each move, so two models never get the same new number. `wanted` holds the
  // numbers of the four team colours.
  std::set<uint8_t> taken(ids.begin(), ids.end()), wanted;
  for (const Team team : {Team::Team_1, Team::Team_2, Team::Team_3, Team::Team_4}) wanted.insert(ToDecorColor(team));
  Numbers moved;
  for (const uint8_t id : wanted) {
    if (!taken.contains(id)) continue;
    // Numbers are one byte and the search starts at 1, so 0 is never given out. With 1 and 2 taken
    // and 3 wanted by a team, the result is 4; 256 means that none is left.
    int free = 1;
    while (free < 256 && (taken.contains(uint8_t(free)) || wanted.contains(uint8_t(free)))) ++free;
    const auto piece = files.LoadInfo(id);
    // Without a free number or a loaded model there is no entry in `moved`, and blocks with this
    // number keep it.
    if (free > 255 || !piece) continue;
    piece->Id = uint8_t(free);
    files.SaveInfo(*piece);
    Files::Copy(files.GetIconPath(id), files.GetIconPath(free), true);
    moved[id] = uint8_t(free);
    taken.insert(uint8_t(free));
  }
  // Comes after the loop, since the team pieces go to the numbers that the models have just left.
  WriteTeamPieces(type, folder);
  taken.insert(wanted.begin(), wanted.end());
  // The list now names the old, the moved and the team numbers; the set keeps them sorted and
  // without duplicates.
  files.SaveIds({taken.begin(), taken.end()});
  return moved;
}

// Each cell is changed at most once, going by the number it had before. New numbers are never team
// numbers, so a moved block cannot match a second entry of `moved`.
void Renumber(ColumnCells& cells, const Numbers& moved) {
  for (Native::SectionCells& section : cells)
    for (int i = 0; i < Native::SECTION_CELLS && !section.IsUniform(); ++i)
      if (const BlockData block = section[i]; block.ItemId() == ItemId::Furniture && moved.contains(block.DecorId())) {
        BlockData now = block;
        now.SetDecorId(moved.at(block.DecorId()));
        section.Writable()[i] = now;
      }
}

// Changes a copy and then swaps the pointer, because the records are held by a shared pointer and
// others may hold them too. The count goes to zero together with the bytes of the entities, as
// AddCreature later adds to both. Must run before the distributors and traders are added, or it
// would remove them as well.
void DropTheLiving(NewColumn& column) {
  auto* living = dynamic_cast<LivingRecords*>(column.Records.get());
  if (!living || !living->Records) return;
  auto records = std::make_shared<ColumnRecords>(*living->Records);
  records->Items.clear();
  records->Entities.clear();
  records->EntityCount = 0;
  living->Records = std::move(records);
}

// Logs which places of the records the map goes without.
void TellOfMissing(const std::unordered_set<Chunk2i>& columns, const WorldData& records) {
  const auto look = [&](const char* what, Vector3i place, const Team* team = nullptr) {
    // Clearing the low four bits gives the corner of the column, also below zero: 20 becomes 16
    // and -1 becomes -16. The team is checked only for places inside the map, so a place gets one
    // reason at most.
    const char* why = !columns.contains(Chunk2i(place.x & ~15, place.z & ~15, DimensionType::Upper))
                          ? " lies outside the map"
                      : team && !records.TeamSpawnPoints.contains(*team) ? " belongs to a team without a spawn point"
                                                                         : nullptr;
    if (why) Core::DebugQel::LogWarning(std::string(what) + " at " + place.ToString() + why);
  };
  for (const DistributorData& distributor : records.Distributors) look("A distributor", distributor.Position);
  for (const TraderData& trader : records.Traders) look("A trader", trader.Position, &trader.Team);
  for (const auto& [team, point] : records.TeamSacredObjectPoints) look("What a team defends", point, &team);
}

}  // namespace

void FillInWorld(const Path& folder, const WorldData& records) {
  const bool hasPieces = HasTeamPieces(records.MultiplayerType);
  const Numbers moved = hasPieces ? MakeRoomForTeamPieces(folder, records.MultiplayerType) : Numbers();
  for (const std::string& setAside : Files::List(folder, "*.bak.error")) Files::DeleteTree(folder / setAside);
  std::unordered_set<Chunk2i> filled;
  int found = 0, created = 0, saved = 0;
  Core::DebugQel::Log("Save started ...");
  for (const std::string& name : Files::List(folder, std::string("c*") + ChunkPathExtensions::EXTENSION)) {
    const auto place = ChunkPathExtensions::GetPlace(name);
    // Files whose name gives no place are left alone and not counted.
    if (!place) continue;
    ++found;
    MapColumns column;  // one at a time: a world can be larger than the memory
    try {
      column[*place] = DeserializeChunk(folder / name, *place);
    } catch (const std::exception& fault) {
      Core::DebugQel::LogWarning("The map goes without the column " + name + ": " + fault.what());
      // The unreadable file goes too, so that the finished folder holds only columns that could be
      // read.
      Files::DeleteTree(folder / name);
      continue;
    }
    ++created;
    DropTheLiving(column[*place]);
    if (!moved.empty()) Renumber(column[*place].Cells, moved);
    // Places in the records have no dimension and are meant for the upper one. The map holds a
    // single column here, and the Add functions skip places outside it, so each column receives
    // just its own pieces.
    if (place->Dimension == DimensionType::Upper) {
      AddDistributors(column, records);
      AddTraders(column, records);
      if (hasPieces) AddEggs(column, records);
      filled.insert(*place);
    }
    SerializeChunk(folder, *place, column[*place]);
    ++saved;
  }
  Core::DebugQel::Log(FillText("Created chunks: {0}/{1}", {created, found}));
  Core::DebugQel::Log(FillText("Saved chunks: {0}/{1}", {saved, created}));
  Core::DebugQel::Log("Save finished ...");
  TellOfMissing(filled, records);
}

// --- The template

namespace {

// The ground ends with grass at 54, so 55 is the first height above it, where creatures and eggs
// stand.
constexpr Vector3i At(int x, int z) { return {x, WorldHeight, z}; }

// The template spans 21 columns of 16 blocks, 0 to 335 on both axes, with its middle at 168. Team
// spawn points lie 112 blocks from the middle and the defended places 160, one team on each side.
// Moving one of these places means moving its island in Create too.
void PrepareGameData(WorldData& records) {
  constexpr auto IRON = EntityId::DistributorIron, GOLD = EntityId::DistributorGold,
                 DIAMOND = EntityId::DistributorDiamond;
  // Each drop place is one block beside its distributor. AddDistributors turns the distributor
  // towards it and puts the metal block beneath it.
  constexpr struct {
    EntityId Id;
    uint8_t Tier;
    int X, Z, DropX, DropZ;
  } DISTRIBUTORS[] = {
      {IRON, 1, 184, 40, 184, 41},      {GOLD, 0, 168, 40, 168, 41},      {DIAMOND, 0, 152, 40, 152, 41},
      {GOLD, 1, 168, 104, 168, 103},    {IRON, 1, 40, 152, 41, 152},      {GOLD, 0, 40, 168, 41, 168},
      {DIAMOND, 0, 40, 184, 41, 184},   {GOLD, 1, 104, 168, 103, 168},    {IRON, 1, 152, 296, 152, 295},
      {GOLD, 0, 168, 296, 168, 295},    {DIAMOND, 0, 184, 296, 184, 295}, {GOLD, 1, 168, 232, 168, 233},
      {IRON, 1, 296, 184, 295, 184},    {GOLD, 0, 296, 168, 295, 168},    {DIAMOND, 0, 296, 152, 295, 152},
      {GOLD, 1, 232, 168, 233, 168},    {DIAMOND, 1, 168, 152, 168, 151}, {DIAMOND, 1, 152, 168, 151, 168},
      {DIAMOND, 1, 168, 184, 168, 185}, {DIAMOND, 1, 184, 168, 185, 168}};
  using enum Team;
  records.DataVersion = 12;
  records.LoadWholeWorld = true;
  records.WorldSpawnPosition = At(168, 168);
  records.TeamSpawnPoints = {
      {Team_1, At(168, 56)}, {Team_2, At(56, 168)}, {Team_3, At(168, 280)}, {Team_4, At(280, 168)}};
  records.TeamSacredObjectPoints = {
      {Team_1, At(168, 8)}, {Team_2, At(8, 168)}, {Team_3, At(168, 328)}, {Team_4, At(328, 168)}};
  // Cleared first, as are the distributors below, so that records which already have entries do
  // not end up with both sets.
  records.Traders.clear();
  for (const auto& [team, place] : {std::pair(Team_1, At(152, 56)), std::pair(Team_2, At(56, 184)),
                                    std::pair(Team_3, At(184, 280)), std::pair(Team_4, At(280, 152))})
    records.Traders.push_back({.Id = EntityId::ShopkeeperEggWars, .Team = team, .Position = place});
  records.Distributors.clear();
  for (const auto& d : DISTRIBUTORS) {
    DistributorData& added = records.Distributors.emplace_back();
    added.Id = d.Id;
    added.Tier = d.Tier;
    added.Position = At(d.X, d.Z);
    added.DropPosition = At(d.DropX, d.DropZ);
  }
}

// Makes an island of so many columns on each side.
void BuildPlatform(MapColumns& columns, int size, Vector2i bottomLeftChunkWorldPos) {
  constexpr int LOWEST = 50;  // height
  for (int i = 0; i < size * size; ++i) {
    // Walks the square row by row: with size 3, number 5 is column 2 of row 1, which is 32 blocks
    // along x and 16 along z from the corner.
    const Vector2i corner = bottomLeftChunkWorldPos + Vector2i(i % size * 16, i / size * 16);
    // `at` throws std::out_of_range for a column that does not exist, so Create has to make the
    // full grid first.
    NewColumn& column = columns.at(Chunk2i(corner, DimensionType::Upper));
    for (int y = LOWEST; y < WorldHeight; ++y) {
      const ItemId id = y == LOWEST ? ItemId::Stone : y == WorldHeight - 1 ? ItemId::Grass_Block : ItemId::Dirt;
      BlockData* section = column.Cells[size_t(y >> 4)].Writable();
      // Fills one layer at a time. Height 50 is layer 2 of section 3, so stone lies in layer 2,
      // dirt in 3 to 5 and grass in 6.
      std::fill_n(section + (y & 15) * Native::COLUMN_AREA, Native::COLUMN_AREA, BlockData(id, 0));
    }
    // The maps are derived from the cells, so they are made once the last layer is in.
    Native::MakeMaps(column.Cells, Traits(), column.Maps);
  }
}

void FinishGameData(WorldData& records, MultiplayerType multiplayerType) {
  records.LoadWholeWorld = false;
  records.MultiplayerType = multiplayerType;
  records.GameType = GameType::Survival;
}

}  // namespace

void Create(const Path& folder, WorldData& records) {
  constexpr int SIDE = 21;  // columns
  // Size counts columns, and X and Z are the lowest corner, in blocks. Each team has a 3 by 3
  // island for its spawn point and two single columns, one for the egg and one for a distributor.
  // The last entry is the shared middle, from 128 to 207 on both axes.
  constexpr struct {
    int Size, X, Z;
  } PLATFORMS[] = {{1, 160, 0},   {3, 144, 32},  {1, 160, 96},  {1, 0, 160},   {3, 32, 144},
                   {1, 96, 160},  {1, 160, 320}, {3, 144, 256}, {1, 160, 224}, {1, 320, 160},
                   {3, 256, 144}, {1, 224, 160}, {5, 128, 128}};
  PrepareGameData(records);
  Files::CreateFolder(folder);
  WriteTeamPieces(MultiplayerType::EggWars, folder);
  MapColumns columns;
  for (int x = 0; x < SIDE * 16; x += 16)
    for (int z = 0; z < SIDE * 16; z += 16) {
      NewColumn& column = columns[Chunk2i(x, z, DimensionType::Upper)];
      column.Cells.fill(Native::SectionCells::Uniform(BlockData()));
      Native::MakeMaps(column.Cells, Traits(), column.Maps);
    }
  for (const auto& platform : PLATFORMS) BuildPlatform(columns, platform.Size, {platform.X, platform.Z});
  // Comes after the islands: the metal blocks replace grass at height 54, and BuildPlatform would
  // cover them again.
  AddDistributors(columns, records);
  AddTraders(columns, records);
  AddEggs(columns, records);
  for (const auto& [place, column] : columns) SerializeChunk(folder, place, column);
  Core::DebugQel::Log("Egg world template created. Ready to upload");
}

// --- The loaded world

namespace {

// A line for each result, the most frequent first.
std::string SummaryOf(const std::vector<SaveResult>& results) {
  std::map<SaveResult, int> counts;
  for (const SaveResult result : results) ++counts[result];
  std::vector<std::pair<SaveResult, int>> groups(counts.begin(), counts.end());
  // The sort is stable, so results with equal counts stay in the order of the enum. One failure
  // and two successes give the line of the successes first.
  std::ranges::stable_sort(groups, std::greater(), &std::pair<SaveResult, int>::second);
  std::string text;
  for (const auto& [result, count] : groups) text += FillText("\n{0}:{1}", {ToString(result), count});
  return text;
}

}  // namespace

void Save(IServiceLocator& container, bool final, MultiplayerType multiplayerType) {
  if (!container.World()->IsWorldBuilded())
    return Core::DebugQel::LogError("World is still building. Wait for a bit...");
  container.SaveManager()->SetSaveSettings(true, true, true);
  // Changes the records of the loaded world itself, not of a copy, so the world stays marked as
  // finished after the save.
  if (final) FinishGameData(container.GameData()->WorldData, multiplayerType);
  Core::DebugQel::Log("Save started ...");
  container.World()->SaveWorld([&container] {
    // Checked again inside the callback, since the game data may be gone or the save may have
    // failed by then. The summary below is logged in either case.
    if (GameData* game = container.GameData(); game && !container.SaveManager()->HasFailed()) {
      GameData map = game->Copy();  // the loaded world keeps its players
      container.SaveManager()->SerializeMinigameWorld(map);
    }
    Core::DebugQel::Log("Save completed " + SummaryOf(container.SaveManager()->ColumnResults()));
  });
}

}  // namespace Qel::Quarvo::MinigameWorldBuilder
