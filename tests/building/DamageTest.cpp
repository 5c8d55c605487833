// Old or broken saves: blocks whose bytes make no sense, and a world and a backpack of different moments.
#include <gtest/gtest.h>

#include "engine/platform/Screen.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IUIManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// Three cells ahead of him in z, at the level of his feet.
constexpr Vector3i BEFORE_HIM{8, TestPlay::GROUND + 1, 11};

TEST(Damage, SenselessBlocksCanBeAimedAtUsedAndDug) {
  using enum KitloCore::ItemId;
  // Declared before the play, so it is destroyed after it and still there for lines logged while
  // the play ends.
  const Testing::ExpectedLog trapdoors("Unhandled trapdoor face direction");
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Stand({8, TestPlay::GROUND + 1, 8});
  struct Case {
    uint8_t Variant, Additional;
    Direction Face, Overlay;
  };
  // Bytes up to 255, the most a uint8_t holds, with faces such as None and Default that point
  // nowhere.
  const Case cases[] = {{0, 200, Direction::South, Direction::North},
                        {255, 255, Direction::None, Direction::Default},
                        {15, 255, Direction::Up, Direction::Up},
                        {3, 100, Direction::Default, Direction::None}};
  const Engine::PixelSize size = Engine::Screen::Size();
  const Engine::Vec2 middle(float(size.Width) / 2, float(size.Height) / 2);
  // Ids 1 to 255 with four cases make 1020 rounds in a single play, so a round has to leave cell
  // and screens ready for the next.
  for (int id = 1; id < 256; ++id)
    for (const Case& c : cases) {
      BlockData block = BlockData(ItemId(id), c.Variant).WithFace(c.Face).WithOverlay(c.Overlay);
      play.World().GetBlockDataPosition(BEFORE_HIM).SetBlock(block.WithAdditional(c.Additional), true, true);
      play.Aim({BEFORE_HIM.x, BEFORE_HIM.y, BEFORE_HIM.z});
      play.Player().ShowCursor(middle, true);
      play.Tap(BEFORE_HIM);
      play.Services().UIManager()->ReturnToMainPanel();
      for (int y : {2, 1, 0, 0})  // the block may have fallen apart, and some flowers take two digs
        play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, BEFORE_HIM + Vector3i(0, y, 0), &play.Player(),
                                                   false);
      // Set takes bedrock out, so the check below holds for it without a dig.
      if (ItemId(id) == Bedrock) play.Set(BEFORE_HIM, BlockData());
      EXPECT_EQ(play.Id(BEFORE_HIM), Air) << id << ", additional " << int(c.Additional);
      // EXPECT_EQ goes on after a failure; clearing the cell keeps one stubborn id from spoiling
      // the next case.
      play.Set(BEFORE_HIM, BlockData());
    }
}

// Whatever the disk holds when the program dies: a block lies in the world or in his bag, never in both.
TEST(Damage, AKillWhileHeBuildsLosesOrDoublesNothing) {
  using enum KitloCore::ItemId;
  constexpr int BLOCKS = 12;
  for (int framesOfSaving : {0, 1, 3, 8}) {
    TestPlay play;
    play.Stand({8, TestPlay::GROUND + 1, 8});
    play.Give(Cobblestone, BLOCKS);
    const auto build = [&](int x) { play.Tap(Engine::Vec3(x, TestPlay::GROUND + 0.5f, 11)); };
    // These three are in the finished save, hence the lower bound of 3 at the end.
    for (int x = 5; x < 8; ++x) build(x);
    play.Save();
    build(8);
    play.World().SaveWorld([] {});
    // With 0 frames the crash follows the request at once, with more the save gets further. The
    // blocks at 9 to 11 come after it began.
    play.Game().Run(framesOfSaving);
    for (int x = 9; x < 12; ++x) build(x);
    ASSERT_EQ(play.Carries(Cobblestone), BLOCKS - 7);
    play.Crash();
    int placed = 0;
    for (int x = 5; x < 12; ++x) placed += play.Id({x, TestPlay::GROUND + 1, 11}) == Cobblestone;
    // If the world kept 4 blocks, the bag must hold 8; a world and a bag of different moments
    // would give another sum than 12.
    EXPECT_EQ(placed + play.Carries(Cobblestone), BLOCKS) << framesOfSaving;
    EXPECT_GE(placed, 3);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
