// What people have built is told from the land, wherever that comes from.
#include <gtest/gtest.h>

#include "blueprints/model/WildLand.h"
#include "shell/ports/IGenerator.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

// A new WildLand is made for each question, so nothing it may have kept from an earlier block can
// sway the answer.
bool IsBuilt(TestPlay& play, Vector3i place) {
  const VoxelPtr cell(play.World(), place);
  return WildLand(play.Services()).IsBuilt(*cell.Chunk(), cell.Index());
}

// The first cell in which something is found that nobody has built. None: an empty text.
std::string FindBuilt(TestPlay& play) {
  WildLand land(play.Services());
  const Vector3i here = play.Player().CurrentPosWorld();
  // The search takes 64 by 64 columns around the player, from here - 32 up to here + 31, and goes
  // down each from y 127 to y 51. HasValue is asked first, because the body dereferences the chunk
  // of the cell.
  for (int x = here.x - 32; x < here.x + 32; ++x)
    for (int z = here.z - 32; z < here.z + 32; ++z)
      for (VoxelPtr cell(play.World(), {x, 127, z}); cell.HasValue() && cell.LocalY() > 50; cell.GoDown())
        if (land.IsBuilt(*cell.Chunk(), cell.Index())) return cell.ToString();
  return {};
}

TEST(WildLand, HasNothingBuilt) {
  // The result is compared as text, so a failure prints the cell that was wrongly taken for built.
  TestPlay play({.GameType = KitloCore::GameType::Creative, .WorldType = KitloCore::WorldType::Endless});
  EXPECT_EQ(FindBuilt(play), "");
}

TEST(WildLand, IsToldFromWhatPeopleBuild) {
  using enum ItemId;
  struct Case {
    ItemId Id;
    bool OnFlatLand, OnLandFromElsewhere;
  };
  // Wood, stone and ice part the two worlds: on flat land they count as built, while endless land
  // has them by itself, so there they prove nothing.
  constexpr Case CASES[] = {{Wooden_Planks, true, true}, {Torch, true, true},    {Farmland, true, true},
                            {Wood, true, false},         {Stone, true, false},   {Ice, true, false},
                            {Dirt, false, false},        {Leaves, false, false}, {Dandelion, false, false},
                            {Snow, false, false}};
  for (const bool isFromElsewhere : {false, true}) {
    TestPlay play({.GameType = KitloCore::GameType::Creative,
                   .WorldType = isFromElsewhere ? KitloCore::WorldType::Endless : KitloCore::WorldType::Flat});
    // Rock without the ores that the seed puts there.
    if (isFromElsewhere) play.Fill({0, 1, 0}, {15, 60, 15}, BlockData(Stone, 0));
    for (const Case& c : CASES) {
      // Each case overwrites the same cell, which lies well above the rock that ends at y 60.
      const Vector3i place(8, 100, 8);
      play.Set(place, c.Id);
      EXPECT_EQ(IsBuilt(play, place), isFromElsewhere ? c.OnLandFromElsewhere : c.OnFlatLand)
          << ToString(c.Id) << isFromElsewhere;
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
