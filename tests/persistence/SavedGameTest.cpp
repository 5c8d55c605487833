// Whole games: what a player finds when he comes back.
#include <gtest/gtest.h>

#include <filesystem>

#include "core/jobs/ThreadProcessor.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "native/BlockDatas.h"
#include "persistence/SaveManager.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldEntry.h"
#include "player/ClientPlayerController.h"
#include "player/FreeCamera.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// The two places are too far apart for both columns to stay loaded, so going from one to the other
// makes the game unload and read them.
constexpr Vector3i BUILT(3, 20, 5), FAR(-130, 40, 7);

// Reads the record into new data each time, so nothing of the game that was just left carries
// over.
std::shared_ptr<GameData> SavedWorld(TestGame& game) {
  auto world = std::make_shared<GameData>();
  game.Locator().SaveManager()->DeserializeWorld("Home$1", 1, *world, false);
  return world;
}

ClientPlayerController& Player(TestGame& game) {
  return dynamic_cast<ClientPlayerController&>(*game.Locator().Network()->PlayerManager().GetLocalPlayer());
}

void Build(TestGame& game, Vector3i place, BlockData block) {
  // Columns arrive some frames after the player does. A block can only be set once its column is
  // there.
  game.RunUntil([&] { return game.Locator().World()->GetChunk(place); });
  game.Locator().World()->SetBlock(place, block, true);
}

// Enters a world, and waits for the column of the player, since nothing is drawn.
void Enter(TestGame& game, std::shared_ptr<GameData> world = TestGame::NewWorld()) {
  game.Enter(std::move(world));
  game.RunUntil([&] { return game.Locator().World()->GetChunk(Player(game).CurrentPosWorld()); });
  // Stands in for the first drawn frame, which does not come here.
  game.Locator().World()->WorldRendered();
}

ItemId BlockAt(TestGame& game, Vector3i place) {
  game.RunUntil([&] { return game.Locator().World()->GetChunk(place); });
  return game.Locator().World()->GetBlock(place).ItemId();
}

// Covers a column saved while the player was away from it and one saved on leaving. The second
// visit also checks what the first one wrote back.
TEST(SavedGame, ThePlayerFindsWhatHeHasBuilt) {
  const Carried carried;
  TestGame game;
  Enter(game);
  Build(game, BUILT, BlockDatas::SandBlock);
  Player(game).Teleportation()->TeleportTo(Vector3i(-120, 50, 0), true);
  Build(game, FAR, BlockDatas::BedrockBlock);  // the first column is unloaded by now
  game.RunUntil([&] { return !game.Locator().World()->GetChunk(Vector3i(64, 0, 0)); });
  game.Leave();
  // A folder left here would mean that the last round was not finished.
  EXPECT_FALSE(std::filesystem::exists(PathHelper::WorldPath({}, 1) / "pending"));

  for (int visit = 0; visit < 2; ++visit) {
    Enter(game, SavedWorld(game));
    EXPECT_FALSE(game.Locator().GameData()->WorldData.IsNew);
    EXPECT_EQ(BlockAt(game, FAR), ItemId::Bedrock);
    EXPECT_EQ(Player(game).CurrentPosWorld(), Vector3i(-120, 50, 0));
    Player(game).Teleportation()->TeleportTo(Vector3i(0, 50, 0), true);
    EXPECT_EQ(BlockAt(game, BUILT), ItemId::Sand);
    // The position is saved on leaving. Going back makes the check above hold on the second visit
    // too.
    Player(game).Teleportation()->TeleportTo(Vector3i(-120, 50, 0), true);
    game.Leave();
  }
}

// The first game ends with its scope, before the second one is made, so the block can only come
// from disk.
TEST(SavedGame, ClosingTheProgramSavesToo) {
  {
    TestGame game;
    Enter(game);
    Build(game, BUILT, BlockDatas::SandBlock);
    game.Quit();
    EXPECT_FALSE(game.Locator().HasLostChanges());
  }
  TestGame game({}, 0.05f, true);
  Enter(game, SavedWorld(game));
  EXPECT_EQ(BlockAt(game, BUILT), ItemId::Sand);
}

// A player who turns back at once gets the column as he left it, whether or not it has reached the disk.
TEST(SavedGame, AColumnThatWasJustLeftIsNotForgotten) {
  TestGame game;
  Enter(game);
  // Each round adds a block one higher, from y 20 to 25, and then checks all so far. An outdated
  // copy of the column would lack the newest ones.
  for (int round = 0; round < 6; ++round) {
    const Vector3i place(3, 20 + round, 5);
    Build(game, place, BlockDatas::SandBlock);
    Player(game).Teleportation()->TeleportTo(Vector3i(2000, 50, 0), true);
    if (round % 2) game.Locator().World()->SaveWorld({});  // the column is still being saved when the player comes back
    // Without this wait the player could return to the column that is still loaded, and nothing
    // would be read at all.
    game.RunUntil([&] { return !game.Locator().World()->GetChunk(BUILT); });
    Player(game).Teleportation()->TeleportTo(Vector3i(0, 50, 0), true);
    for (int y = 20; y <= place.y; ++y) EXPECT_EQ(BlockAt(game, {3, y, 5}), ItemId::Sand) << round << " " << y;
  }
}

// The change is still waiting after 150 frames and has been written after 210, without anyone
// asking for it.
TEST(SavedGame, TheWorldIsSavedEveryTenSeconds) {
  TestGame game;
  Enter(game);
  Build(game, BUILT, BlockDatas::SandBlock);
  const Chunk* chunk = game.Locator().World()->GetChunk(BUILT);
  game.Run(150);
  EXPECT_TRUE(chunk->IsChanged());
  game.Run(60);
  EXPECT_FALSE(chunk->IsChanged());
  EXPECT_TRUE(std::filesystem::exists(PathHelper::WorldPath({}, 1) / "c.0.0.scs"));
}

// Leaving shows one pending step for each loaded column and counts down to 0 before the menu
// appears.
TEST(SavedGame, WhoeverLeavesSeesTheWorldBeingSaved) {
  TestGame game;
  Enter(game);
  const LoadingScreenPanel& screen = UIManager::Instance().LoadingScreenPanel;
  const IWorld& world = *game.Locator().World();
  // Entering uses the same screen. Its steps must be over before those of saving can be counted.
  game.RunUntil([&] { return screen.Pending() == 0; });
  game.Locator().LeaveWorldRequest();
  game.RunUntil([&] { return screen.Pending(LoadingScreenType::SaveChunk) > 0; }, 10);
  EXPECT_EQ(screen.Text(), "Saving the world");
  EXPECT_EQ(screen.Pending(LoadingScreenType::SaveChunk), world.GetAllChunksCount()) << "changed or not";
  game.RunUntil([&] { return game.Locator().MenuInjected(); });
  EXPECT_EQ(screen.Pending(LoadingScreenType::SaveChunk), 0);
}

struct FullDisk : SaveDisk {
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool sync) override {
    // Counts refused writes as well, so a test can see how often the manager has tried.
    return ++Writes && !IsFull && SaveDisk::Write(file, bytes, sync);
  }
  // Static, because the disk is made inside the service and the tests have no pointer to it.
  static inline int Writes;
  static inline bool IsFull;
};

// Replaces the service for saving with one that writes to FullDisk. The log member lives as long
// as the test, so messages about failed saves are expected throughout.
class WithFullDisk : public testing::Test {
 protected:
  static GameOptions Options(bool hasPlayer) {
    GameOptions options;
    options.HasPlayer = hasPlayer;
    options.Services.Replace(
        "SaveManager", Service(&IServiceLocator::Services::SaveManager, [](ServiceLocator& locator) {
          auto saves =
              std::make_unique<SaveManager>(locator, Core::ThreadProcessor::Instance(), std::make_unique<FullDisk>());
          // The replaced service has to connect this itself; otherwise the locator would not hear
          // of a failure, and nobody would be told or asked.
          saves->SavingFailed.Add(Engine::Delegate<bool>::Bind<&ServiceLocator::OnSavingFailed>(&locator));
          return saves;
        }));
    // The disk is full before the game starts. A test that needs room sets the field after calling
    // Options.
    FullDisk::Writes = 0, FullDisk::IsFull = true;
    return options;
  }
  Testing::ExpectedLog Log{"saved"};
};

TEST_F(WithFullDisk, OneLeavesWithoutTheLastChangesWhereNobodyCanBeAsked) {
  TestGame game(Options(false));
  Enter(game);
  // Entering may write too, so counting starts anew just before the player leaves.
  FullDisk::Writes = 0;
  game.Leave();
  EXPECT_EQ(FullDisk::Writes, 3) << "a disk may recover";
  EXPECT_TRUE(game.Locator().HasLostChanges());
}

// A failed save shows one notice while playing. On leaving, Ok tries again and Cancel leaves
// without saving.
TEST_F(WithFullDisk, ThePlayerIsToldOnceAndAskedWhenHeLeaves) {
  TestGame game(Options(true), 0.05f, false, TestGame::Output::Offscreen);
  Enter(game);
  auto shown = [] { return UIManager::Instance().ActivePanel()->Type(); };
  auto press = [&](const char* button) {
    Engine::FindPart(Engine::FindByPath("DialogPanel"), button)->Find<Engine::Button>()->Press();
    game.Run();
  };
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel, true);
  game.RunUntil([&] { return notice->IsOpen(); });
  // The notice closes by itself. The 300 frames after it give further saves the time to fail
  // without showing it again.
  game.RunUntil([&] { return !notice->IsOpen(); });
  game.Run(300);
  EXPECT_FALSE(notice->IsOpen()) << "once is enough";

  game.Locator().LeaveWorldRequest();
  // The first Ok meets a disk that is still full, so the dialog has to come back. The second finds
  // room, and the menu opens with nothing lost.
  for (int answer = 0; answer < 2; ++answer) {
    game.RunUntil([&] { return shown() == PanelType::DialogPanel; });
    FullDisk::IsFull = answer == 0;  // the disk has free space again before the second answer
    press("Ok");
  }
  game.RunUntil([&] { return game.Locator().MenuInjected(); });
  EXPECT_FALSE(game.Locator().HasLostChanges());
  EXPECT_TRUE(std::filesystem::exists(PathHelper::WorldPath({}, 1) / "level"));

  FullDisk::IsFull = true;
  Enter(game);
  game.Locator().LeaveWorldRequest();
  game.RunUntil([&] { return shown() == PanelType::DialogPanel; });
  // The disk is still full, so the menu can only be reached by giving the changes up, which
  // HasLostChanges then reports.
  press("Cancel");
  game.RunUntil([&] { return game.Locator().MenuInjected(); });
  EXPECT_TRUE(game.Locator().HasLostChanges());
}

// The record in a copy still names the first world, and cannot be written anew.
TEST_F(WithFullDisk, AReadOnlyCopyOfAWorldIsAWorldOfItsOwn) {
  namespace fs = std::filesystem;
  TestGame game(Options(false));
  FullDisk::IsFull = false;
  Enter(game);
  Build(game, BUILT, BlockDatas::SandBlock);
  game.Leave();
  fs::copy(PathHelper::WorldPath({}, 1), PathHelper::WorldPath({}, 5), fs::copy_options::recursive);
  // The original gets bedrock after the copy was made, so from here on the two worlds differ at
  // BUILT.
  Enter(game, SavedWorld(game));
  Build(game, BUILT, BlockDatas::BedrockBlock);
  game.Leave();

  FullDisk::IsFull = true;
  // Looks a world up by the id in the list, since the record in the copy still says 1. An id that
  // is not listed fails the test.
  const auto enter = [&](int id) {
    for (const auto& listed : game.Locator().DataCache()->GetGameDatas())
      if (listed->WorldData.WorldId == id) return Enter(game, WorldEntry::ReadSaved(game.Locator(), *listed));
    ADD_FAILURE() << "no world " << id;
  };
  // The folder was copied behind the back of the cache, which has to read the list again to find
  // it.
  game.Locator().DataCache()->Invalidate();
  enter(5);
  // Sand shows that the columns come from the copy's own folder; bedrock would be those of world
  // 1.
  EXPECT_EQ(BlockAt(game, BUILT), ItemId::Sand);
  Build(game, BUILT + Vector3i(0, 1, 0), BlockDatas::SandBlock);
  game.Leave();
  FullDisk::IsFull = false;
  enter(1);
  EXPECT_EQ(BlockAt(game, BUILT), ItemId::Bedrock);
  // The block above was built in world 5 and could not be saved. It must not turn up in world 1
  // once the disk has room.
  EXPECT_EQ(BlockAt(game, BUILT + Vector3i(0, 1, 0)), ItemId::Air);
  game.Leave();
}

}  // namespace
}  // namespace Qel::Quarvo
