// A map for rounds is made out of a flat world, which stays what it was.
#include <gtest/gtest.h>

#include "content/rounds/MinigameWorldBuilder.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "persistence/columns/ChunkPathExtensions.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/worlds/DataCache.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/ISetupMinigame.h"
#include "tests/support/TestGame.h"
#include "world/AABBRaycastResult.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/NewColumn.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

// Reads one column back from its saved file, so a test sees what was written to disk and not what
// a running world holds. x and z are the corner of the column in blocks, multiples of 16 such as
// 160 and 96. The file must exist before the call.
NewColumn ColumnAt(const std::filesystem::path& world, int x, int z) {
  const Chunk2i place(x, z, DimensionType::Upper);
  const auto bytes = Engine::Files::Read(world / ChunkPathExtensions::GetFileName(place));
  return SafeChunkSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, place);
}
// Takes world coordinates, but the column must be the one that holds them. y >> 4 picks the
// section and the masks pick the cell in it: (168, 54, 103) is section 3, x 8, z 7. The last mask
// keeps the index within the 4096 cells of one section.
BlockData BlockIn(const NewColumn& column, int x, int y, int z) {
  return column.Cells[size_t(y >> 4)][Native::CellIndex(x & 15, y, z & 15) & 4095];
}

// Every test gets a game of its own, already inside a finished world. The accessors ask the
// locator anew on each call, so a test that leaves and enters again does not hold on to what
// belonged to the earlier visit.
class MapEditorTest : public testing::Test {
 protected:
  MapEditorTest() {
    Game.Enter();
    Game.RunUntil([this] { return World().IsWorldBuilded(); });
    Game.Run(200);  // until the bodies of all kinds are loaded
  }
  IWorld& World() { return *Game.Locator().World(); }
  ISetupMinigame& Editor() { return *Game.Locator().SetupMinigameManager(); }
  WorldData& Records() { return Game.Locator().GameData()->WorldData; }

  TestGame Game;
};

// A tap names the ground block and the mark lies one above it, so y 5 is recorded as 6. A second
// spawn point for the same team replaces the first.
TEST_F(MapEditorTest, EachTapMarksAPlaceAndTheNewestCounts) {
  using enum ISetupMinigame::ActionKind;
  Editor().Setup();
  Editor().ActiveTeam = Team::Team_2;
  const auto mark = [&](ISetupMinigame::ActionKind what, Vector3i block) {
    Editor().ActiveAction = what;
    Editor().HandleBuild(block);
  };
  mark(TeamSpawnPoint, {1, 5, 1});
  mark(TeamSpawnPoint, {2, 5, 2});
  EXPECT_EQ(Records().TeamSpawnPoints.at(Team::Team_2), Vector3i(2, 6, 2));
  // The drop point is marked before its distributor, and the two taps end in one record that has
  // both places.
  Editor().ActiveEntityId = EntityId::DistributorGold;
  mark(DistributorDropPoint, {4, 5, 4});
  mark(Distributor, {3, 5, 4});
  ASSERT_EQ(Records().Distributors.size(), 1u);
  EXPECT_EQ(Records().Distributors[0].DropPosition, Vector3i(4, 6, 4));
  EXPECT_EQ(Records().Distributors[0].Position, Vector3i(3, 6, 4));
  // A chest becomes a real block as well as a record.
  mark(Chest, {6, 5, 6});
  EXPECT_EQ(World().GetBlock({6, 6, 6}).ItemId(), ItemId::Chest);
  // A tap for BlocksSetup must not add to the chests, whose number stays at one.
  mark(BlocksSetup, {8, 5, 8});
  EXPECT_EQ(Records().Chests.size(), 1u);

  IPlayerController& player = *Game.Locator().Network()->PlayerManager().GetLocalPlayer();
  player.SetIsCanWrite(false);  // forbids changes of blocks, but not of the map's marks
  // The last tap left BlocksSetup active, so the action is chosen again before the next one.
  Editor().ActiveAction = TeamSpawnPoint;
  const Vector3i ground(3, 5, 3);
  // The upper face of the ground block is hit. This tap takes the way of a player's own building,
  // through the build manager, and still has to end as a mark at (3, 6, 3) although he holds
  // stone.
  const AABBRaycastResult hit{.SurroundingBlock = SurroundingBlock(ground, World().GetBlock(ground), false, false),
                              .Normal = {0, 1, 0}};
  Game.Locator().GeneralBuildManager()->Build(hit, &player, {0, 0, 1}, ItemId::Stone, 0, true, nullptr, false);
  EXPECT_EQ(Records().TeamSpawnPoints.at(Team::Team_2), Vector3i(3, 6, 3));
  Editor().Dispose();
  EXPECT_FALSE(Editor().EditActive());
}

// The first clearing must leave two worlds, the cleared one and a copy. The loop then visits again
// four times and counts how many copies are added.
TEST_F(MapEditorTest, ClearedLandIsKeptInACopy) {
  const Vector3i player = Game.Locator().Network()->PlayerManager().GetLocalPlayer()->CurrentPosWorld();
  // The mask rounds down to the corner of the column, for negative places too: 37 becomes 32 and
  // -5 becomes -16.
  const Vector3i chest(player.x & ~15, player.y + 3, player.z & ~15);  // in the column that stays
  Editor().ActiveAction = ISetupMinigame::ActionKind::Chest;
  // The block below is tapped because the chest is put one above it.
  Editor().HandleBuild(chest - Vector3i::Up);
  Editor().Dispose();
  Editor().WorldSize = 3;
  Editor().ActiveBlocksSetupAction = BlocksSetupActionKind::CreatePlayerPlatform;
  Editor().HandleSelectedAction();
  int steps = 0;  // steps of the progress that the player sees
  // This is two columns further along x, so the ground there has to turn to air.
  const Vector3i far = player + Vector3i(32, 0, 0);
  Game.RunUntil([&] {
    // The number of pending steps is back at zero in the end, so its highest value is gathered
    // while the clearing runs.
    steps = std::max(steps, Game.Locator().LoadingScreen()->Pending());
    return World().GetBlock({far.x, 5, far.z}).ItemId() == ItemId::Air;
  });
  EXPECT_GE(steps, int(World().GetAllChunksPos().size()));
  // The platform lies one below the player's feet and is awaited apart from the clearing.
  Game.RunUntil([&] { return World().GetBlock(player + Vector3i(1, -1, 1)).ItemId() == ItemId::Grass_Block; });
  Game.RunUntil([&] { return Records().LoadWholeWorld; });  // so nothing is generated around it when he comes back
  EXPECT_FALSE(Game.Locator().Generator()->GenerationIsOn());
  // Firing the event by hand stands for the world going away. Generation was switched off for the
  // cleared land and has to be on again for whatever comes next.
  World().WorldDestroyed.FireGuarded();
  EXPECT_TRUE(Game.Locator().Generator()->GenerationIsOn()) << "he could not go through a portal";
  // The list is fetched on each call, because the number of worlds grows during the test.
  const auto worlds = [&] { return Game.Locator().DataCache()->GetGameDatas(); };
  ASSERT_EQ(worlds().size(), 2u);
  EXPECT_NE(worlds()[0]->WorldData.WorldId, worlds()[1]->WorldData.WorldId);
  Game.Run(20);

  EXPECT_EQ(Game.Locator().LoadingScreen()->Pending(), 0);

  // Another visit keeps one more copy only when something was built or put into a chest in between, or when friends
  // could do so.
  for (const size_t copies : {1, 2, 3, 4}) {
    Game.Leave();
    // One of the first two entries has to be Home$1, as only the first is compared.
    Game.Enter(worlds()[worlds()[0]->WorldData.WorldName == "Home$1" ? 0 : 1]);
    Game.RunUntil([&] { return World().IsWorldBuilded(); });
    Game.Run(200);
    // One counted change is enough, no block needs to be placed.
    if (copies == 2) Records().ChangedBlocksCount++;
    // Five apples go into the chest placed at the start. This change is made without touching the
    // counter of blocks.
    if (copies == 3)
      Game.Locator()
          .TileEntityManager()
          ->GetChest<Quarvo::Chest>(DimensionType::Upper, chest)
          ->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, true);
    // Sharing is already over when the land is cleared, yet having been shared once during the
    // visit is enough for a copy.
    if (copies == 4)
      for (const bool isShared : {true, false}) ShareGame(Game.Locator(), isShared);
    Editor().ActiveBlocksSetupAction = BlocksSetupActionKind::CreatePlayerPlatform;
    Editor().WorldSize = 5;
    Editor().HandleSelectedAction();
    const Vector3i here = Game.Locator().Network()->PlayerManager().GetLocalPlayer()->CurrentPosWorld();
    // The place looked at moves out with the size, from 1 at size 3 to 2 at size 5. A platform
    // three wide around the player would not reach it and could not end the wait.
    Game.RunUntil([&] { return World().GetBlock(here + Vector3i(2, -1, 2)).ItemId() == ItemId::Grass_Block; });
    Game.Run(20);
    // The first visit changes nothing and leaves 2 worlds, the others bring 3, 4 and 5.
    EXPECT_EQ(worlds().size(), 1 + copies);
  }
}

// The columns are taken away while the clearing still works on them. The file of a column must
// outlive that, so it is looked for on disk after the game was left.
TEST_F(MapEditorTest, WhoGoesAwayWhileLandIsClearedLosesNothing) {
  Editor().HandleSelectedAction();
  Game.RunUntil([&] { return Game.Locator().DataCache()->GetGameDatas().size() == 2; });  // the clearing begins
  World().DestroyAllChunk();
  Game.Run(20);
  Game.Leave();
  EXPECT_TRUE(Engine::Files::Exists(PathHelper::WorldPath({}, 1) / "c.0.0.scs"));
}

// An upload writes a second world with the type of the round and no players, while the edited
// world keeps its type, its players and its blocks.
TEST_F(MapEditorTest, AFinishedMapIsAWorldOfItsOwn) {
  Editor().ActiveMultiplayerType = MultiplayerType::EggWars;
  Editor().ActiveAction = ISetupMinigame::ActionKind::TeamSpawnPoint;
  Editor().HandleBuild({9, 5, 3});
  Editor().ActiveAction = ISetupMinigame::ActionKind::TeamSacredObjectPoint;
  Editor().HandleBuild({2, 5, 3});
  // Asking for a name that is not known yet adds a player, which makes two with the local one.
  Game.Locator().GameData()->GetPlayerData("a friend");
  Editor().UploadWorld();
  Game.RunUntil([&] { return Game.Locator().DataCache()->GetGameDatas().size() == 2; });
  const int id = Game.Locator().GameData()->WorldData.WorldId;
  for (const auto& world : Game.Locator().DataCache()->GetGameDatas()) {
    const bool isMap = world->WorldData.WorldId != id;
    EXPECT_EQ(world->WorldData.MultiplayerType, isMap ? MultiplayerType::EggWars : MultiplayerType::None);
    EXPECT_EQ(world->GetPlayers().empty(), isMap);
    EXPECT_TRUE(!isMap || world->WorldData.GameType == GameType::Survival);
    const NewColumn column = ColumnAt(PathHelper::WorldPath({}, world->WorldData.WorldId), 0, 0);
    // The object is only a record while the map is edited. It becomes a block in the uploaded
    // world alone, at (2, 6, 3) for the tap on (2, 5, 3).
    EXPECT_EQ(BlockIn(column, 2, 6, 3).ItemId(), isMap ? ItemId::Furniture : ItemId::Air);
  }

  EXPECT_EQ(Game.Locator().GameData()->GetPlayers().size(), 2u) << "a friend would lose what he has in this world";

  // The action is still TeamSacredObjectPoint, so this tap moves the object of the team to (5, 6,
  // 5).
  Editor().HandleBuild({5, 5, 5});  // the next upload renews the map that nobody has played in
  Editor().UploadWorld();
  // There are two worlds already, so waiting for their number would end at once. The moved object
  // tells that the upload is done.
  const auto isRenewed = [&](const auto& world) {
    return world->WorldData.WorldId != id &&
           world->WorldData.TeamSacredObjectPoints.at(Team::Team_1) == Vector3i(5, 6, 5);
  };
  Game.RunUntil([&] { return std::ranges::any_of(Game.Locator().DataCache()->GetGameDatas(), isRenewed); });
  EXPECT_EQ(Game.Locator().DataCache()->GetGameDatas().size(), 2u);
}

// Here the loaded world itself is written as a map, under its own id. The saved file has no
// players, but the game in memory must keep them.
TEST_F(MapEditorTest, TheLoadedWorldIsSavedAsAMap) {
  MinigameWorldBuilder::Save(Game.Locator(), true, MultiplayerType::BedWars);
  // Saving goes on in the background, and the file can be read only when it is over.
  Game.RunUntil([&] { return !Game.Locator().SaveManager()->IsSaving(); });
  GameData map;
  Game.Locator().SaveManager()->DeserializeWorld({}, Records().WorldId, map, false);
  EXPECT_EQ(map.WorldData.MultiplayerType, MultiplayerType::BedWars);
  EXPECT_EQ(map.WorldData.GameType, GameType::Survival);
  EXPECT_TRUE(map.GetPlayers().empty());
  EXPECT_FALSE(Game.Locator().GameData()->GetPlayers().empty());
  Records().MultiplayerType = MultiplayerType::None;  // the test leaves it as a player
}

// Needs no running game: the template is written from records straight into a folder, then filled
// in a second time after the records were changed.
TEST(MinigameWorldBuilder, TheTemplateHasWhatItsRecordsName) {
  const std::filesystem::path folder = testing::TempDir() + "quarvo_template";
  WorldData records;
  records.MultiplayerType = MultiplayerType::EggWars;
  MinigameWorldBuilder::Create(folder, records);
  EXPECT_EQ(BlockIn(ColumnAt(folder, 160, 96), 168, 54, 103).ItemId(), ItemId::Block_of_Gold);
  EXPECT_EQ(BlockIn(ColumnAt(folder, 32, 144), 41, 54, 152).ItemId(), ItemId::Block_of_Iron);
  const BlockData egg = BlockIn(ColumnAt(folder, 0, 160), 8, 55, 168);
  EXPECT_EQ(egg.ItemId(), ItemId::Furniture);
  EXPECT_EQ(egg.FaceDirection(), KitloCore::Direction::East);
  EXPECT_EQ(BlockIn(ColumnAt(folder, 16, 16), 20, 54, 20).ItemId(), ItemId::Air)
      << "between the islands there is nothing";

  // A column that cannot be read must not stop the filling of the others.
  const std::string damaged = ChunkPathExtensions::GetFileName(Chunk2i(16, 16, DimensionType::Upper));
  Engine::Files::WriteText(folder / damaged, "no column");
  records.TeamSpawnPoints.erase(Team::Team_1);
  // The eggs move from height 55 to 60, so a block found at 60 can only come from the second
  // filling.
  for (auto& [team, point] : records.TeamSacredObjectPoints) point.y = 60;
  MinigameWorldBuilder::FillInWorld(folder, records);
  EXPECT_EQ(BlockIn(ColumnAt(folder, 0, 160), 8, 60, 168).ItemId(), ItemId::Furniture);
  EXPECT_EQ(BlockIn(ColumnAt(folder, 160, 0), 168, 60, 8).ItemId(), ItemId::Air) << "this team has no spawn point";
  // The template is 21 by 21 columns, so 440 files are left.
  EXPECT_EQ(Engine::Files::List(folder, "c*.scs").size(), 21u * 21 - 1) << "only the damaged one is left out";
}

}  // namespace
}  // namespace Qel::Quarvo
