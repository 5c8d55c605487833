// The game's own maps for games on a server.
#include "content/rounds/RoundMaps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <set>

#include "blocks/Block.h"
#include "blocks/BlockTraitsTable.h"
#include "content/rounds/MapCanvas.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/Tiers.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "tests/support/TestGame.h"

namespace Qel::Quarvo {
namespace {

// Finds the column by rounding down to its corner, 168 to 160 and -3 to -16. A place outside the
// drawn columns is Void and not Air, so no test takes it for free space. The height must not be
// negative.
BlockData At(const MapColumns& columns, Vector3i place) {
  const auto found = columns.find(Chunk2i(place.x & ~15, place.z & ~15, DimensionType::Upper));
  if (found == columns.end()) return BlockData(ItemId::Void, 0);
  return found->second.Cells[size_t(place.y >> 4)][Native::CellIndex(place.x & 15, place.y, place.z & 15) & 4095];
}

// Whether a player can stand at a place.
bool IsFree(const MapColumns& columns, Vector3i place) {
  // The ground may be anything but air and water, and the two cells above it, for feet and head,
  // must be air.
  const ItemId ground = At(columns, place + Vector3i::Down).ItemId();
  return ground != ItemId::Air && ground != ItemId::Flowing_Water && At(columns, place).ItemId() == ItemId::Air &&
         At(columns, place + Vector3i::Up).ItemId() == ItemId::Air;
}

// Whether players may reach a place: nobody may dig, build or use anything near the points where they begin.
bool IsInUse(const WorldData& map, Vector3i place) {
  // Seven blocks along one axis are enough, whatever the height. The closed land is thus a square
  // of 13 by 13 around the point: an offset of (7, 0) is in use, (6, 6) is not.
  const auto isFar = [&](Vector3i spawn) {
    return std::abs(spawn.x - place.x) >= 7 || std::abs(spawn.z - place.z) >= 7;
  };
  return isFar(map.WorldSpawnPosition) &&
         std::ranges::all_of(map.TeamSpawnPoints, [&](const auto& spawn) { return isFar(spawn.second); });
}

// Checks each map's records against the blocks drawn for it, so a record that points into a wall,
// into the air or at the wrong block is found.
TEST(RoundMaps, HaveAllThatTheirRoundsNeed) {
  std::set<std::string> ids;
  for (const RoundMap& map : RoundMaps()) {
    SCOPED_TRACE(std::string(map.Key));
    const WorldData world = MakeMapRecords(map);
    // insert reports false when another map has the same id already.
    EXPECT_TRUE(ids.insert(world.SharedInfo.UniqeId).second);
    // Text that is no number reads as 0 and fails here as well.
    EXPECT_GT(std::strtoll(world.SharedInfo.UniqeId.c_str(), nullptr, 10), 0);
    // The records must lead back to the very same entry, as addresses are compared.
    EXPECT_EQ(FindRoundMap(world), &map);
    // Maps to look at have no rounds, so only their ids matter.
    if (map.Type == MultiplayerType::Spectator) continue;
    const MapColumns columns = MakeMapColumns(map);
    EXPECT_TRUE(IsFree(columns, world.WorldSpawnPosition));
    ASSERT_EQ(world.TeamSpawnPoints.size(), 4u);
    for (const auto& [team, place] : world.TeamSpawnPoints) EXPECT_TRUE(IsFree(columns, place)) << int(team);
    for (const auto& [team, place] : world.TeamSacredObjectPoints) {
      EXPECT_EQ(At(columns, place).ItemId(), ItemId::Furniture);
      // The egg or bed has the colour of the team that defends it.
      EXPECT_EQ(At(columns, place).DecorId(), ToDecorColor(team));
      EXPECT_TRUE(IsInUse(world, place));
    }
    for (const DropPointData& point : world.DropPoints) EXPECT_TRUE(IsFree(columns, point.DropPosition));
    // A set, because several distributors may hand out the same thing: only the different kinds
    // that begin at tier 1 are counted.
    std::set<EntityId> running;
    for (const DistributorData& distributor : world.Distributors) {
      if (distributor.Tier == 1) running.insert(distributor.Id);
      EXPECT_TRUE(IsFree(columns, distributor.Position)) << distributor.Position.ToString();
      EXPECT_TRUE(IsFree(columns, distributor.DropPosition)) << distributor.DropPosition.ToString();
      EXPECT_TRUE(IsInUse(world, distributor.Position)) << distributor.Position.ToString();
    }
    // The rarity is the index, so it has to be from 0 to 3.
    int chests[4] = {};
    for (const auto& [place, rarity] : world.Chests) {
      EXPECT_EQ(At(columns, place).ItemId(), ItemId::Chest);
      EXPECT_TRUE(IsInUse(world, place)) << place.ToString();
      ++chests[int(rarity)];
    }
    switch (map.Type) {
      case MultiplayerType::SnowballFight:
        EXPECT_EQ(world.DropPoints.size(), 8u);
        break;
      case MultiplayerType::SkyWars:
        // Slot 0 is not checked; the other three add up to 24 chests.
        EXPECT_TRUE(chests[1] == 16 && chests[2] == 4 && chests[3] == 4);
        break;
      default:
        EXPECT_EQ(running.size(), 3u) << "one of each kind hands something out from the start";
        EXPECT_EQ(world.Traders.size(), 4u);
        EXPECT_EQ(world.TeamSacredObjectPoints.size(), 4u);
    }
  }
}

// Players begin with their eyes on the team opposite, and are told that their egg or bed is behind them.
TEST(RoundMaps, WhoeverTurnsRoundAtHisStartSeesWhatHeDefends) {
  for (const RoundMap& map : RoundMaps()) {
    const WorldData world = MakeMapRecords(map);
    if (world.TeamSacredObjectPoints.empty()) continue;
    SCOPED_TRACE(std::string(map.Key));
    const MapColumns columns = MakeMapColumns(map);
    for (const auto& [team, object] : world.TeamSacredObjectPoints) {
      const Vector3i start = world.TeamSpawnPoints.at(team);
      // Teams face each other in pairs: the formula turns 1 into 2 and 2 into 1, 3 into 4 and 4
      // into 3.
      const Vector3i foes = world.TeamSpawnPoints.at(Team(((int(team) - 1) ^ 1) + 1)) - start, way = object - start;
      ASSERT_TRUE(way.x == 0 || way.z == 0);
      EXPECT_TRUE(foes.x == 0 || foes.z == 0) << "he looks past them";
      // Both ways run along an axis, so a negative product means that they point in opposite
      // directions. With foes at (0, -40) and the object at (0, 9) it is -360.
      EXPECT_LT(foes.x * way.x + foes.z * way.z, 0);
      // One of the two is zero, so the sum is the distance. It divides the way into steps of one
      // block, so the object may not stand right above or below the start.
      const int far = std::abs(way.x + way.z);
      const Vector3i back(way.x / far, 0, way.z / far);
      // The cells between start and object must be free at the height of the eyes. At the height
      // of the feet this holds for the last seven only: with a distance of 12 these are 5 to 11.
      for (int i = 1; i < far; ++i) {
        const Vector3i place = start + back * i;
        EXPECT_EQ(At(columns, place + Vector3i::Up).ItemId(), ItemId::Air) << i;
        EXPECT_TRUE(i < far - 7 || At(columns, place).ItemId() == ItemId::Air) << i << ": a flower hides it";
      }
      // Towards the foes, 15 blocks must be open for feet and head.
      for (int i = 1; i < 16; ++i)
        for (int y : {0, 1})
          EXPECT_FALSE(At(columns, start - back * i + Vector3i::Up * y).Block().IsCollider()) << i << ": he is shut in";
    }
  }
}

// Goes through the surface of all water and counts its edges. At least half of them must be land
// on which somebody can stand right above the level of the water.
TEST(RoundMaps, WhoeverFallsIntoWaterCanClimbOut) {
  for (const RoundMap& map : RoundMaps()) {
    if (!map.Draw) continue;
    SCOPED_TRACE(std::string(map.Key));
    const MapColumns columns = MakeMapColumns(map);
    int banks = 0, lowBanks = 0;  // nobody jumps out of water onto land that is higher
    for (const auto& [corner, column] : columns)
      for (int i = 0; i < 16 * 16 * 96; ++i) {
        // One number holds all three coordinates: x in the lowest four bits, z in the next four,
        // the height above them. 14000 is x 0, z 11, height 54, and the loop ends at height 95.
        const Vector3i place = Vector3i(i & 15, i >> 8, i >> 4 & 15) + corner.Pos;
        if (At(columns, place).ItemId() != ItemId::Flowing_Water ||
            At(columns, place + Vector3i::Up).ItemId() != ItemId::Air)
          continue;
        // Each side counts by itself, so water in a corner has two banks.
        for (const Vector3i side : {Vector3i(1, 0, 0), Vector3i(-1, 0, 0), Vector3i(0, 0, 1), Vector3i(0, 0, -1)})
          if (At(columns, place + side).ItemId() != ItemId::Flowing_Water) {
            ++banks;
            // Land that is a block higher fills this cell, so it is a bank but not a low one.
            lowBanks += IsFree(columns, place + side + Vector3i::Up);
          }
      }
    // A map without water has no banks and passes.
    EXPECT_GE(lowBanks * 2, banks);
  }
}

TEST(RoundMaps, ADistributorOfNoKnownMetalStandsThereWithoutABlock) {
  constexpr Vector3i PLACE{3, 55, 4}, DROP{3, 55, 5};
  const Chunk2i column(0, 0, DimensionType::Upper);
  WorldData records;
  // Neither id names a metal. Both records share one place, and still each must give a creature.
  for (const EntityId id : {EntityId::NotSet, EntityId::Zombie}) {
    records.Distributors.emplace_back().Id = id;
    records.Distributors.back().Position = PLACE;
    records.Distributors.back().DropPosition = DROP;
  }
  MapColumns columns;
  // The column is made by hand and filled with empty blocks, so whatever is found in it later was
  // put there by AddDistributors.
  columns[column].Cells.fill(Native::SectionCells::Uniform(BlockData()));
  AddDistributors(columns, records);
  // The cast throws when the column has records of another kind, which fails the test.
  const auto& living = dynamic_cast<const LivingRecords&>(*columns[column].Records);
  ByteReader in(living.Records->Entities);
  // The creatures are stored as bytes and their number is kept beside them, so reading needs both.
  const auto creatures = EntitySerializerExtensions::DeserializeEntities(in, size_t(living.Records->EntityCount));
  ASSERT_EQ(creatures.size(), 2u);
  for (const EntityData& creature : creatures) EXPECT_EQ(creature.Id, EntityId::Distributor);
  // The cell below the drop point must stay empty when there is no metal to show.
  EXPECT_EQ(At(columns, DROP + Vector3i::Down).ItemId(), ItemId::Air);
}

// Goes the way of a player: he lists the maps, downloads one, gets a newer version and looks at
// the pictures, all answered by the game itself.
TEST(RoundMaps, AreListedAndMadeWithoutAService) {
  TestGame game;
  PregeneratedWorldsController& catalogue = *game.Locator().Network()->PregeneratedWorlds();
  // The answer may come later, and the callback writes into a local variable. The wait therefore
  // has to end before the function returns.
  const auto list = [&](const char* category, bool isMultiplayer = true) {
    std::optional<PregeneratedWorldsController::WorldList> worlds;
    const RestRequest request = catalogue.GetList(1, 35, isMultiplayer, {.Category = category},
                                                  [&](auto listed, int64_t) { worlds = std::move(listed); }, {});
    game.RunUntil([&] { return worlds.has_value(); });
    return *worlds;
  };
  EXPECT_EQ(list("EditorsChoice").size(), 2u) << "worlds to visit";
  EXPECT_TRUE(list("EditorsChoice", false).empty());
  EXPECT_EQ(list("eggwars").size(), 1u) << "a service may write its categories in any case";
  ASSERT_EQ(list("SnowballFight").size(), 1u);

  const auto make = [&](int id, const std::string& version) {
    // A copy is changed, so the entry of the list stays as it is.
    GameData map = list("SnowballFight").front()->Copy();
    map.WorldData.WorldId = id;
    map.WorldData.WorldName += "$" + std::to_string(id);
    map.WorldData.SharedInfo.UniqeId = version;
    std::optional<DownloadResult> made;
    catalogue.Download(map, [&](DownloadResult result, const auto&) { made = result; });
    game.RunUntil([&] { return made.has_value(); });
    EXPECT_EQ(made, DownloadResult::Succeeded);
  };
  make(5, "1");
  EXPECT_EQ(Engine::Files::List(PathHelper::WorldPath({}, 5), "c.*.scs").size(), 36u);
  // The second version gets another world id, and yet it has to replace the first one instead of
  // standing beside it.
  make(6, "2");
  const auto saved = game.Locator().DataCache()->GetGameDatas();
  ASSERT_EQ(saved.size(), 1u) << "the older version has gone";
  EXPECT_EQ(saved.front()->WorldData.SharedInfo.UniqeId, "2");
  EXPECT_TRUE(saved.front()->WorldData.LoadWholeWorld);

  const auto shown = list("SnowballFight").front();
  const auto isKept = [&](int width = 32) {  // whether the picture is cached: then it is there at once
    int seen = 0;
    // A cached picture is handed over during this very call, so seen is set before the next line.
    // Otherwise it stays 0 until a later frame.
    catalogue.GetIconTexture(*shown, width, [&](const Engine::TexturePtr& picture) { seen = picture->Width(); });
    const bool isAtOnce = seen != 0;
    // A smaller picture may come first, so the wait is for the asked width: for 64, the cached one
    // of 32 arrives at once and the large one follows.
    game.RunUntil([&] { return seen >= width; });
    return isAtOnce;
  };
  // The order matters: the first call draws the picture, the second finds it.
  EXPECT_FALSE(isKept());
  EXPECT_TRUE(isKept());
  EXPECT_TRUE(isKept(64)) << "the small one stands there until the large one is drawn";
  // Reading a saved world has to empty the cache of pictures, so the next call draws again.
  WorldEntry::ReadSaved(game.Locator(), *saved.front());
  EXPECT_FALSE(isKept()) << "nobody looks at the list while a world is played";
}

}  // namespace
}  // namespace Qel::Quarvo
