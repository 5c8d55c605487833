// The places that the player marks, and that of his last death.
#include <gtest/gtest.h>

#include "mechanics/markers/PositionMarkerManager.h"
#include "shell/GameData.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "ui/markers/MarkerColors.h"
#include "ui/markers/PositionMarkerEditorPanel.h"

namespace Qel::Quarvo {
namespace {

using MarkerPtr = PositionMarkerManager::MarkerPtr;

// Each call makes a new shared object, so two markers of the same name are still two different
// pointers.
MarkerPtr Place(const char* name) { return std::make_shared<PositionMarker>(PositionMarker{.Name = name}); }

TEST(Markers, FifteenOfOnesOwnBesideThatOfTheDeath) {
  TestPlay play;
  PositionMarkerManager& markers = *play.Services().PositionMarkerManager();
  int added = 0;
  const auto token = markers.MarkerAdded.Subscribe([&](DimensionType, const MarkerPtr&) { ++added; });
  for (int i = 0; i < 15; ++i) EXPECT_TRUE(markers.Add(DimensionType::Upper, Place("mine")));
  {
    // The expectation covers the sixteenth Add alone; the fifteen before it fit and return true.
    const Testing::ExpectedLog expected("More than 15 markers added!");
    EXPECT_FALSE(markers.Add(DimensionType::Upper, Place("one too many")));
  }
  markers.CreateOrUpdateDeathMarker(DimensionType::Upper, {1, 2, 3});
  // Fifteen own markers and the death marker make 16, so the refused one raised no event and the
  // death did not count against the limit.
  EXPECT_EQ(added, 16);
  // The death marker was created last and yet stands at index 0, which moves the player's own to
  // index 1 and beyond.
  EXPECT_EQ(markers.Get(DimensionType::Upper, 0)->MarkerType, PositionMarkerType::Death);
  EXPECT_FALSE(markers.TryRemove(DimensionType::Upper, markers.Get(DimensionType::Upper, 0)));
  EXPECT_FALSE(markers.TryRemove(DimensionType::Upper, Place("mine")));  // another marker with the same fields
  EXPECT_TRUE(markers.TryRemove(DimensionType::Upper, markers.Get(DimensionType::Upper, 1)));
  // With true the death marker is left out: 15 own minus the one just removed is 14, though 15
  // markers remain in the list.
  EXPECT_EQ(markers.Count(DimensionType::Upper, true), 14);
}

TEST(Markers, OnlyTheLastDeathIsMarked) {
  TestPlay play;
  auto& lists = play.Services().GameData()->WorldData.Markers;
  lists.clear();  // an old record
  PositionMarkerManager& markers = *play.Services().PositionMarkerManager();
  {
    const Testing::ExpectedLog expected("Invalid dimension");  // the player is in the other dimension
    markers.CreateOrUpdateDeathMarker(DimensionType::Nether, {1, 2, 3});
  }
  // The marker lies in the Nether list but names the Upper dimension. The next death must still
  // clear it from the list where it really lies, or the count for the Nether below would stay at
  // 1.
  markers.Get(DimensionType::Nether, 0)->Dimension = DimensionType::Upper;  // a damaged marker
  markers.CreateOrUpdateDeathMarker(DimensionType::Upper, {4, 5, 6});
  markers.CreateOrUpdateDeathMarker(DimensionType::Upper, {7, 8, 9});
  EXPECT_EQ(markers.Count(DimensionType::Nether, false), 0);
  ASSERT_EQ(lists[int(DimensionType::Upper)].size(), 1u);
  EXPECT_EQ(lists[int(DimensionType::Upper)].front()->Position, Vector3i(7, 8, 9));
}

TEST(Markers, ShowTheirColour) {
  constexpr Engine::Color RED{1, 0, 0}, BLUE{0, 0, 1};
  using enum PositionMarkerType;
  EXPECT_EQ(ColorOf({.Color = RED, .MarkerType = User}), RED);
  EXPECT_EQ(ColorOf({.Color = RED, .MarkerType = Death}), Engine::WHITE);  // a death marker ignores the default colour
  EXPECT_EQ(ColorOf({.Color = BLUE, .MarkerType = Death}), BLUE);
}

TEST(Markers, TypedPlacesAreChecked) {
  EXPECT_EQ(PositionMarkerEditorPanel::GetPosition("-9999", 5), -9999);
  // Each of these gives back the second argument, 5: one above the range, an empty text, digits
  // followed by a letter, and a number too big for a 32-bit int.
  for (const char* wrong : {"10000", "", "12x", "99999999999"})
    EXPECT_EQ(PositionMarkerEditorPanel::GetPosition(wrong, 5), 5) << wrong;
}

}  // namespace
}  // namespace Qel::Quarvo
