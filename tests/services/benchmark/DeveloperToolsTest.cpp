// Tools for those who make the game, in a flat world: reports of memory, a record that is replayed, blocks of the
// catalogue, a tree that was built by hand.
#include <gtest/gtest.h>

#include <set>

#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "generation/trees/TreeSceneGenerator.h"
#include "helpers/debug/LogUtility.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "native/terrain/FlatLand.h"
#include "services/benchmark/ActionRecorder.h"
#include "services/benchmark/VantorHeapDump.h"
#include "shell/ports/BenchmarkController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "ui/developer/TestBlocksController.h"
#include "ui/framework/UIManager.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

class DeveloperTools : public testing::Test {
 protected:
  ~DeveloperTools() override { Developer::IsOn = false; }

  void Enter() {
    Game.Locator().Network()->BenchmarkController();
    Game.Enter();
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
  }
  IClientPlayerController& Player() {
    return dynamic_cast<IClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  void Set(Vector3i place, ItemId id) {
    IWorld& world = *Game.Locator().World();
    EvolvedBlocks blocks;
    IWorld::AddUpdatedBlock(
        blocks, BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(place), BlockData(id, 0))));
    world.UpdateBlockWithRender(blocks, true, true);
    Game.Run(2);
  }

  const bool IsOn = Developer::IsOn = true;
  TestGame Game;
};

TEST_F(DeveloperTools, ARecordIsReplayedFiveTimesAndOutlivesTheWorld) {
  Enter();
  ActionRecorder& recorder = Game.Locator().Network()->BenchmarkController()->ActionRecorder();
  PlayerMob& body = *Player().PlayerMob();
  const Vec3 start = body.Position();
  recorder.StartRecord();
  for (int i = 1; i <= 10; ++i) {
    body.SetPosition(start + Vec3(float(i), 3, 0));
    Player().Camera()->Turn({3, 2});
    Game.Run();
  }
  recorder.StopRecord();
  ASSERT_GE(recorder.Actions().size(), 20u);
  const float yaw = Player().Camera()->GetLook(), pitch = Player().Camera()->Pitch();
  Game.Locator().GameSettings()->SetInversionY(true);  // of somebody else's device

  int runs = 0;
  const auto finished = recorder.BenchmarkFinished.Subscribe([&] { ++runs; });
  recorder.ReplayRecord();
  Game.RunUntil([&] { return recorder.Now() == ActionRecorder::State::Replay; });
  EXPECT_FALSE(Player().InputController()->InGameplay());
  Game.RunUntil([&] { return runs > 0; });
  EXPECT_NEAR(Player().Camera()->GetLook(), yaw, 0.1f);
  EXPECT_NEAR(Player().Camera()->Pitch(), pitch, 0.1f);
  EXPECT_NEAR(body.Position().x, start.x + 10, 0.5f);
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::DialogPanel);
  UIManager::Instance().ReturnToMainPanel();

  recorder.ReplayRecord();
  Game.Run(5);
  Game.Leave();
  EXPECT_FALSE(recorder.IsRunning());
  Game.Run(50);
  EXPECT_EQ(runs, 1) << "a run ends with its world";
}

TEST_F(DeveloperTools, AnEmptyRecordLeavesThePlayerWhereHeIs) {
  Enter();
  ActionRecorder& recorder = Game.Locator().Network()->BenchmarkController()->ActionRecorder();
  const Vec3 start = Player().PlayerMob()->Position();
  int runs = 0;
  const auto finished = recorder.BenchmarkFinished.Subscribe([&] { ++runs; });
  recorder.ReplayRecord();
  Game.RunUntil([&] { return runs > 0; });
  EXPECT_LT(glm::length(Player().PlayerMob()->Position() - start), 0.5f);
}

TEST_F(DeveloperTools, ReportsTellWhatHasGrown) {
  Enter();
  const auto sizeOf = [&](const std::string& type) {
    for (const auto& row : VantorHeapDump::CountTypes(Game.Locator()))
      if (row.Type == type) return row.Count;
    return int64_t(0);
  };
  const int64_t before = sizeOf("Cells of a section");
  EXPECT_GT(before, 0);
  Set({8, 60, 8}, ItemId::Stone);
  EXPECT_EQ(sizeOf("Cells of a section"), before + 1) << "a section of air alone costs nothing";
  const auto first = VantorHeapDump::Dump(Game.Locator(), true, false),
             second = VantorHeapDump::CreateHierarchies(Game.Locator());
  EXPECT_EQ(first, Engine::Paths::Data() / "_dumps" / "dump0.txt");
  EXPECT_EQ(second.filename(), "dump1.txt");
  EXPECT_NE(Engine::Files::ReadText(first)->find("Types by size: \t (total checked size "), std::string::npos);
  EXPECT_NE(Engine::Files::ReadText(second)->find("Assembly: World of total size: "), std::string::npos);
}

TEST_F(DeveloperTools, TheCatalogueIsLaidOutInRows) {
  Enter();
  IWorld& world = *Game.Locator().World();
  TestBlocksController blocks{._sIndex = 1, ._eIndex = 9};
  ASSERT_TRUE(blocks.GenerateBlocks(Game.Locator()));
  constexpr int LEVEL = Native::FLAT_GROUND + 1;
  EXPECT_EQ(world.GetBlock({0, LEVEL, 0}).ItemId(), ItemId::Stone);
  EXPECT_EQ(world.GetBlock({1, LEVEL, 0}).ItemId(), ItemId::Air);
  EXPECT_NE(world.GetBlock({0, LEVEL, 2}).ItemId(), ItemId::Air) << "the ninth";
  EXPECT_EQ(world.GetBlock({2, LEVEL, 2}).ItemId(), ItemId::Air);
}

TEST_F(DeveloperTools, ATreeThatWasBuiltIsWrittenAsText) {
  const std::filesystem::path file = Engine::Paths::Data() / "tree.txt";
  TreeSceneGenerator::ExportFile = file;
  Enter();
  TreeSceneGenerator& tree = *TreeSceneGenerator::Current();
  constexpr int LEVEL = Native::FLAT_GROUND + 1;
  tree.Dict = TreeSide::Body;
  Set({8, LEVEL, 8}, ItemId::Wood);
  tree.Dict = TreeSide::Header;
  Set({8, LEVEL + 1, 8}, ItemId::Leaves);
  Set({8, LEVEL + 1, 9}, ItemId::Leaves);
  Set({8, LEVEL + 1, 9}, ItemId::Air);
  EXPECT_EQ(tree.GetBlocks(TreeSide::Footer), "");
  EXPECT_EQ(tree.GetBlocks(TreeSide::Header), "{{{ItemId.Leaves,},},}");
  Game.Leave();
  TreeSceneGenerator::ExportFile.clear();
  EXPECT_TRUE(TreeSceneGenerator::CheckBlockData(LEVEL - 1, BlockData(ItemId::Dirt, 0))) << "below the trunk";
  EXPECT_FALSE(TreeSceneGenerator::CheckBlockData(LEVEL - 1, BlockData(ItemId::Grass_Block, 1)));
  const std::string text = Engine::Files::ReadText(file).value_or("");
  EXPECT_TRUE(text.starts_with("[1, 2, 1]: {{{ItemId.Wood,},{ItemId.Leaves,},},}\n")) << text;
  EXPECT_NE(text.find("{TreeKind::Standard, 1, 2, 1, true,\n \"W \"\n \"L\"}"), std::string::npos) << text;
}

TEST_F(DeveloperTools, LinesAboutFailuresAreWrittenWhenTheWorldIsLeft) {
  Enter();
  const std::filesystem::path logs = Engine::Paths::Data() / "logs";
  LogUtility::Log(std::out_of_range("x"), "Item shop filter failed");
  EXPECT_FALSE(std::filesystem::exists(logs));
  Game.Leave();
  const std::string text = Engine::Files::ReadText(logs / "1.log").value_or("");
  EXPECT_TRUE(text.ends_with(";out_of_range;Item shop filter failed;;\n")) << text;
}

}  // namespace
}  // namespace Qel::Quarvo
