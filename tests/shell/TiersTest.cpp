/*
 * Checks that colouring a name breaks up its opening bracket and drops its line break.
 */
#include "shell/Tiers.h"

#include <gtest/gtest.h>

namespace Qel::Quarvo {
namespace {

TEST(Tiers, ANameInTheColourOfItsTeamHoldsNoMarkup) {
  EXPECT_EQ(ToColorText("A<b>\n", KitloCore::Team::Team_2), "<color=#FF0000>A<<>b></color>");
}

}  // namespace
}  // namespace Qel::Quarvo
