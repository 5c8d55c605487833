#include <gtest/gtest.h>

#include "benchmarks/PlacingTable.h"
#include "tests/support/Golden.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

TEST(Placing, EveryBlockStandsAsWrittenDown) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  PlacingTable table(TestPlay::START + Vector3i(0, 6, 8), play.Services());
  while (table.Next()) play.Tick(2);
  Testing::ExpectGolden(table.Text(), "building/Placing.txt");
}

}  // namespace
}  // namespace Qel::Quarvo
