/*
 * Taps blocks with a hammer in hand and checks which screens come up: the furniture editor, an
 * alert, or a question when there is no room. The fixture holds one creative play that records the
 * screens; Take() puts the tool in his hand and empties that record, and Shown() then picks a
 * screen's options out of it. Blocks are therefore set first, then comes Take(), then the tap.
 */
#include <gtest/gtest.h>

#include "engine/assets/Bitmap.h"
#include "furniture/FurnitureInfo.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IFurnitureManager.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

constexpr int LEVEL = TestPlay::GROUND + 1;
constexpr Vector3i CHAIR{8, LEVEL, 11};

struct Hammer : ::testing::Test {
  // Clears the screens last, so that whatever giving and standing brought up is not taken for an
  // answer to the tap.
  void Take(ItemId item = ItemId::Hammer) {
    Play.Give(item);
    Play.Stand({8, LEVEL, 8});
    Play.Screens.clear();
  }
  // Finds the first recorded screen of that kind. Gives null if there is none or if its options
  // are of another class. The options belong to the record, so do not use the pointer after
  // Screens.clear().
  template <class T>
  const T* Shown(PanelType type) {
    for (const TestPlay::Screen& screen : Play.Screens)
      if (screen.Type == type) return dynamic_cast<const T*>(screen.Options.get());
    return nullptr;
  }
  IFurnitureManager& All() { return *Play.Services().FurnitureManager(); }

  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};
};

// The blocks touch face to face in an L: one up, then one further in z. That spans 1 x 2 x 2
// cells, of which 3 are filled; the stone three cells away must not widen the box.
TEST_F(Hammer, TakesAllThatHangsTogetherAndShowsIt) {
  Play.Set(CHAIR, ItemId::Wooden_Planks);
  Play.Set(CHAIR + Vector3i(0, 1, 0), ItemId::Wool, 2);
  Play.Set(CHAIR + Vector3i(0, 1, 1), ItemId::Wool, 3);
  Play.Set(CHAIR + Vector3i(3, 0, 0), ItemId::Stone);  // stands alone
  Take();
  Play.Tap(CHAIR);
  const auto* editor = Shown<FurniturePanelOptions>(PanelType::FurniturePanel);
  ASSERT_TRUE(editor);
  EXPECT_EQ(editor->Info->Dimensions, Vector3i(1, 2, 2));
  EXPECT_EQ(editor->Info->BlocksCount(), 3);
  EXPECT_EQ(editor->Player, &Play.Player());
}

TEST_F(Hammer, RefusesWhatIsTooLargeAndWhatIsNoFurniture) {
  // From 7 before to 9 behind, with the chair itself: 7 + 1 + 9 = 17.
  Play.Fill(CHAIR - Vector3i(7, 0, 0), CHAIR + Vector3i(9, 0, 0), BlockData(ItemId::Stone, 0));  // 17 long
  Take();
  Play.Tap(CHAIR);
  EXPECT_TRUE(Play.HasShown(PanelType::AlertPanel));
  EXPECT_FALSE(Play.HasShown(PanelType::FurniturePanel));

  // The tapped block decides: it is grass now, and the stones beside it bring up neither the alert
  // nor the editor.
  Play.Set(CHAIR, ItemId::Grass_Block);
  Play.Screens.clear();
  Play.Tap(CHAIR);
  EXPECT_TRUE(Play.Screens.empty());
}

TEST_F(Hammer, AsksForRoomWhenAllNumbersAreTaken) {
  FurnitureInfo model;
  model.BoxSize = 1;
  model.Dimensions = {1, 1, 1};
  model.BlockDatas = {BlockData(ItemId::Stone, 0)};
  while (All().GetFreeIdCount() > 0) All().CreateFurniture(std::vector<uint8_t>(), model);
  Play.Set(CHAIR, ItemId::Stone);
  Take();
  Play.Tap(CHAIR);
  const auto* question = Shown<TwoButtonPanelOptions>(PanelType::DialogPanel);
  ASSERT_TRUE(question);
  // Copied out, because the record that holds the question is cleared before the call.
  const auto accept = question->OkButtonAction;
  Play.Screens.clear();
  accept();
  const auto* inventory = Shown<InventoryPanelOptions>(PanelType::InventoryPanel);
  ASSERT_TRUE(inventory);
  EXPECT_EQ(inventory->Furniture.MinimumToDelete, 1);
  const auto goOn = inventory->Furniture.ActionAfterDeletion;
  // Called without deleting a piece; the test is about the way back to the editor.
  goOn();
  EXPECT_TRUE(Shown<FurniturePanelOptions>(PanelType::FurniturePanel));
}

TEST_F(Hammer, ShowsTheModelOfAPiece) {
  FurnitureInfo model;
  model.BoxSize = 1;
  model.Dimensions = {1, 1, 1};
  model.BlockDatas = {BlockData(ItemId::Stone, 0)};
  const ItemPtr chair = All().CreateFurniture(std::vector<uint8_t>(), model);
  // The block carries the number of its piece as its variant, and through it the hammer finds the
  // model.
  Play.Set(CHAIR, ItemId::Furniture, uint8_t(chair->DecorId));
  // A stick first, to show that it is the hammer and not the tap that opens the editor.
  Take(ItemId::Stick);
  Play.Tap(CHAIR);
  EXPECT_FALSE(Play.HasShown(PanelType::FurniturePanel));
  Take();
  Play.Tap(CHAIR);
  const auto* editor = Shown<FurniturePanelOptions>(PanelType::FurniturePanel);
  ASSERT_TRUE(editor);
  EXPECT_EQ(editor->Item, chair);
}

}  // namespace
}  // namespace Qel::Quarvo
