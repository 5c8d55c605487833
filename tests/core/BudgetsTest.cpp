/*
 * Checks that a limit of 100 holds for each key and each period of 10, with a clock set by hand so
 * that nothing waits.
 */
#include "core/Budgets.h"

#include <gtest/gtest.h>

namespace Qel::Core {
namespace {

double now = 0;
double Clock() { return now; }

TEST(Budgets, EachHasHisOwnInEveryPeriod) {
  Budgets budgets(100, 10, Clock);
  EXPECT_FALSE(budgets.Spend(1, 101));
  EXPECT_TRUE(budgets.Spend(1, 100)) << "what was refused counts for nothing";
  EXPECT_FALSE(budgets.Spend(1, 1));
  EXPECT_TRUE(budgets.Spend(2, 100));
  now = 9.9;
  EXPECT_FALSE(budgets.Spend(1, 1));
  now = 10;
  // A new period begins at exactly 10.
  EXPECT_TRUE(budgets.Spend(1, 100));
}

}  // namespace
}  // namespace Qel::Core
