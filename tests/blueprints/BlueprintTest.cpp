/*
 * Compares what a plan builds with what was captured or placed, in all four turns. The tests place
 * blocks in a TestPlay world, capture a box with Take, and set it up again with Build, either at
 * once or as a guide that BlueprintManager completes. Reading a copy back with the turn it was
 * built with gives its cells in the order of the plan, so both can be compared index by index.
 * Differences over many items are gathered in one text that has to stay empty.
 */
#include "blueprints/model/Blueprint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "benchmarks/PlacingTable.h"
#include "blocks/Is.h"
#include "blueprints/files/GamePlans.h"
#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "core/RandomManager.h"
#include "items/Item.h"
#include "tests/blueprints/Plots.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Rotation = Blueprint::Rotation;

constexpr DimensionType UPPER = DimensionType::Upper;
constexpr Vector3i BOX(5, 5, 5);

TestPlay::Options Creative() { return {.GameType = KitloCore::GameType::Creative}; }

// Placed against the walls of the four sides, a block differs by its turn alone.
TEST(Blueprint, TurnsEveryBlockAsIfThePlayerHadTurned) {
  using enum KitloCore::ItemId;
  TestPlay play(Creative());
  const Vector3i place = TestPlay::START + Vector3i(0, 8, 8);
  std::string wrong;
  for (const Item* item : PlaceableItems()) {
    if (Is::OneOf<Water_Bucket, Lava_Bucket>(item->ItemId)) continue;
    std::array<BlockData, 4> placed;  // north, east, south, west
    for (size_t side = 0; side < 4; ++side) {
      // The same seed for each side keeps blocks that draw a random look from differing by more
      // than their turn.
      Core::RandomManager::SetSeed(1);
      // Spot 0 is left out: sides 0 to 3 use spots 1 to 4.
      PlaceItem(*item, PlacingSpots()[side + 1], place, play.Services());
      placed[side] = play.At(place);
      // The box reaches two cells to each side of the block, so it also removes what was set up
      // around it.
      Empty(play, place - Vector3i(2, 2, 2), BOX);
      play.Tick();
    }
    const auto isThere = [&](BlockData block) { return block.ItemId() != Air && block.ItemId() == placed[0].ItemId(); };
    if (!std::ranges::all_of(placed, isThere)) continue;  // skips items that cannot be placed, and blocks that fall
    // Side 0 is the reference. Turned once it must equal side 1, and turned three times side 3,
    // byte for byte.
    for (size_t turns = 1; turns < 4; ++turns) {
      BlockData turned = placed[0];
      Blueprint::RotateBlock(turned, Rotation(turns));
      // A block without a front looks the same whichever way it was set.
      if (placed[0].FaceDirection() == placed[1].FaceDirection()) turned.SetFaceDirection(placed[0].FaceDirection());
      if (!turned.SameBytes(placed[turns]))
        wrong += Show(placed[0]) + " by " + std::to_string(turns) + ": " + Show(turned) + ", not " +
                 Show(placed[turns]) + "\n";
    }
  }
  EXPECT_EQ(wrong, "");
}

// Built at once, or as a guide that is finished.
TEST(Blueprint, BuildsEveryBlockInAllTurnsAsItWasCaptured) {
  using enum KitloCore::ItemId;
  TestPlay play(Creative());
  BlueprintManager& guides = *play.Services().BlueprintManager();
  const Vector3i from = TestPlay::START + Vector3i(0, 8, 10);
  // Gives the place of the first cell, so that the middle of each copy has its place.
  const auto startOf = [&](int turns) {
    // ToWorld tells where cell (2, 2, 2), the middle of the box, lands after the turn. With that
    // taken off, the middles lie 8, 16, 24 and 32 blocks east of the original, and three blocks
    // stay free between boxes five wide.
    return from + Vector3i(8 + 8 * turns, 0, 0) - Blueprint::ToWorld({}, Rotation(turns), 2, 2, 2);
  };
  // A build that is not at once only describes the guide. It has to be registered first, and is
  // then the last in the list, where its Guid is taken from.
  const auto build = [&](const BlueprintPtr& plan, int turns, bool isAtOnce) {
    const BlueprintInfo built =
        Blueprint::Build(play.Services(), plan, UPPER, startOf(turns), isAtOnce, Rotation(turns));
    if (isAtOnce) return;
    guides.CreateBlueprintInstance(built);
    guides.CompleteAndRemove(guides.Guides().back()->Guid);
  };
  std::string wrong;
  ItemId last = Air;
  for (const Item* item : PlaceableItems()) {
    // Variants of an item that follow each other share its id, and only the first of them is
    // tried.
    if (Is::OneOf<Water_Bucket, Lava_Bucket>(item->ItemId) || item->ItemId == last) continue;
    last = item->ItemId;
    for (const auto& [spot, isAtOnce] :
         {std::pair(0, true), std::pair(2, true), std::pair(0, false), std::pair(2, false)}) {
      PlaceItem(*item, PlacingSpots()[size_t(spot)], from, play.Services());
      play.Tick(2);
      auto plan = std::make_shared<Blueprint>();
      plan->Take(play.World(), UPPER, from - Vector3i(2, 2, 2), BOX, Rotation::Degree0);
      for (int turns = 0; turns < 4; ++turns) build(plan, turns, isAtOnce);
      play.Tick(2);
      for (int turns = 0; turns < 4; ++turns) {
        Blueprint built;
        built.Take(play.World(), UPPER, startOf(turns), BOX, Rotation(turns));
        // Panes may differ, all other cells may not.
        for (size_t i = 0; i < plan->Items.size(); ++i)
          if (plan->Items[i] != built.Items[i] && !IsPane(built.Items[i]))
            wrong += (isAtOnce ? "" : "Finished ") + ToString(item->ItemId) + " by " + std::to_string(turns) + ": " +
                     Show(plan->Items[i]) + " became " + Show(built.Items[i]) + "\n";
      }
      // Clears the original and its four copies together: 40 cells from x - 2 reach x + 37, and
      // the last copy ends at x + 34. It starts one layer below the captured box.
      Empty(play, from - Vector3i(2, 3, 2), {40, 6, 5});
    }
  }
  EXPECT_EQ(wrong, "");
}

TEST(Blueprint, OfTheGameStaysAsItWasBuilt) {
  constexpr Vector3i PLACE = TestPlay::START + Vector3i(-12, 0, 4);
  TestPlay play(Creative());
  for (const BlueprintPtr& listed : GamePlans::All(KitloCore::SystemLanguage::English)) {
    SCOPED_TRACE(listed->Name());
    const BlueprintPtr plan = GamePlans::Find(listed->Uid());
    Blueprint::Build(play.Services(), plan, UPPER, PLACE, true, Rotation::Degree0);
    // Long enough for blocks that fall, flow or lose their hold to show it. Only the ids are
    // compared afterwards, so other data of a block may change.
    play.Tick(600);
    Blueprint later;
    later.Take(play.World(), UPPER, PLACE, plan->Size, Rotation::Degree0);
    for (size_t i = 0; i < plan->Items.size(); ++i) EXPECT_EQ(later.Items[i].ItemId(), plan->Items[i].ItemId()) << i;
    Empty(play, PLACE, plan->Size);
  }
}

TEST(Blueprint, TurnsStreamsAlong) {
  // Each way is one bit, and WAYS is indexed by the number of turns from east: one turn gives
  // south, two west, three north.
  constexpr uint8_t SOUTH = 1, EAST = 2, NORTH = 4, WEST = 8, WAYS[] = {EAST, SOUTH, WEST, NORTH};
  for (ItemId liquid : {ItemId::Flowing_Water, ItemId::Flowing_Lava})
    for (int turns = 0; turns < 4; ++turns) {
      BlockData stream = BlockData(liquid, 0).WithHeight(11).WithAdditional(EAST);
      Blueprint::RotateBlock(stream, Rotation(turns));
      EXPECT_EQ(stream.AdditionalData(), WAYS[turns]) << ToString(liquid) << " by " << turns;
    }
}

// The light of a new building comes after its blocks.
TEST(Blueprint, KeepsTheMushroomsInADarkRoom) {
  TestPlay play(Creative());
  BlueprintManager& guides = *play.Services().BlueprintManager();
  guides.SetShow(nullptr);
  auto room = std::make_shared<Blueprint>();
  room->Size = {3, 3, 3};
  // 27 cells are the whole 3 x 3 x 3 box. The mushroom then replaces the one in the middle, so
  // stone encloses it on all sides.
  room->Items.assign(27, {ItemId::Stone, 0});
  room->Items[room->IndexOf(1, 1, 1)] = {ItemId::Brown_Mushroom, 0};
  for (const bool isAtOnce : {true, false}) {
    // The rooms are three wide and start at 4 and 9, so the second does not touch the first.
    const Vector3i corner = TestPlay::START + Vector3i(isAtOnce ? 4 : 9, 0, 4);
    const BlueprintInfo built = Blueprint::Build(play.Services(), room, UPPER, corner, isAtOnce, Rotation::Degree0);
    if (!isAtOnce) {
      guides.CreateBlueprintInstance(built);
      guides.CompleteAndRemove(guides.Guides().back()->Guid);
    }
    play.Tick(5);
    EXPECT_EQ(play.Id(corner + Vector3i(1, 1, 1)), ItemId::Brown_Mushroom) << isAtOnce;
  }
}

// Plans of older builds brought the texts of signs along.
TEST(Blueprint, OfAnOlderBuildBringsItsSigns) {
  TestPlay play(Creative());
  const BlueprintPtr plan = PlanWithSigns();
  for (int turns = 0; turns < 4; ++turns) {
    // Six blocks lie between the starts, so each turn gets its own ground and no copy has to be
    // cleared away.
    const Vector3i start = TestPlay::START + Vector3i(0, 0, 8 + turns * 6);
    Blueprint::Build(play.Services(), plan, UPPER, start, true, Rotation(turns));
    EXPECT_EQ(SignsOf(play, start, Rotation(turns)), "first, second") << turns;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
