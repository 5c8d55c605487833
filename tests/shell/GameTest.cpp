/*
 * Takes a whole game through entering, twenty ticks, leaving, entering again and quitting, to show
 * that a world can be opened twice in one run.
 */
#include <gtest/gtest.h>

#include "shell/IVantorEvents.h"
#include "tests/shell/TestGame.h"

namespace Qel::Quarvo {
namespace {

TEST(Game, EntersAWorldTicksLeavesAndQuits) {
  TestGame game;
  game.Enter();
  const int64_t start = game.Locator().VantorEvents()->Time();
  game.Run(20);
  EXPECT_EQ(game.Locator().VantorEvents()->Time(), start + 20);
  game.Leave();
  EXPECT_EQ(game.Locator().World(), nullptr);
  game.Enter();
  game.Quit();
}

}  // namespace
}  // namespace Qel::Quarvo
