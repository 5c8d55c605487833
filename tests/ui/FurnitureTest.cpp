// A chair of blocks becomes a piece of furniture, and stands in the world.
#include "ui/furniture/FurniturePanel.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/catalogues/FurnitureHelper.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "engine/ui/InputField.h"
#include "entities/drops/ItemGO.h"
#include "furniture/FurnitureInfo.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "shell/ports/IFurnitureManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "tests/ui/Hands.h"
#include "ui/furniture/CreateFurnitureBundlePanel.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/items/BaseItemViewer.h"
#include "world/ITileEntityManager.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

// Follows furniture from blocks in the world to finished pieces: the hammer opens the editor,
// Build makes a piece and puts it in the player's hand, and the inventory lists, packs and deletes
// what was made. The fixture sets up a chair in a windowed creative world. Its helpers look at the
// panel that is active at that moment, so a test has to press buttons in the order in which the
// screens follow each other. A piece is known by its id, which items carry as DecorId and which is
// free again after a deletion.
constexpr int LEVEL = TestPlay::GROUND + 1;
// The seat is here, a second block lies behind it at z 12, and the wool is on top of that one. The
// chair is thus 1 wide, 2 high and 2 deep, and the editor begins with a box of size 2.
constexpr Vector3i CHAIR{8, LEVEL, 11};
constexpr int OF_GAME = 8;  // pieces of the pack with which a new world begins

class FurnitureScreens : public testing::Test {
 protected:
  FurnitureScreens() {
    Play.Set(CHAIR, ItemId::Wooden_Planks);
    Play.Set(CHAIR + Vector3i(0, 0, 1), ItemId::Wooden_Planks);
    Play.Set(CHAIR + Vector3i(0, 1, 1), ItemId::Wool, 14);
    Play.EndTasks();
  }

  // Throws with the name of the open panel if that is not a P, so a test that took a wrong turn
  // ends there and tells where it was.
  template <class P>
  P& Shown() {
    auto* panel = dynamic_cast<P*>(UIManager::Instance().ActivePanel());
    if (!panel) throw std::runtime_error("Another screen is open: " + Now());
    return *panel;
  }
  static std::string Now() { return ToString(UIManager::Instance().ActivePanel()->Type()); }
  // Searches below the active panel, so a part has to be looked up anew once another panel has
  // opened.
  static Engine::ObjectRef Part(const char* name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  }
  // One tap on a block of the chair opens the editor for the whole chair. The two frames pass
  // before a test uses the panel.
  void UseHammer() {
    Play.Give(ItemId::Hammer);
    Play.Stand({8, LEVEL, 8});
    Play.Tap(CHAIR);
    Play.Game().Run(2);
  }
  IFurnitureManager& All() { return *Play.Services().FurnitureManager(); }
  // The three fields have to agree: a box of 1 has one cell, hence one block.
  static FurnitureInfo Cube() {
    FurnitureInfo cube;
    cube.BoxSize = 1;
    cube.Dimensions = {1, 1, 1};
    cube.BlockDatas = {BlockData(ItemId::Stone, 0)};
    return cube;
  }
  // Presses the button itself, without a pointer, and runs two frames for what follows. Tests that
  // call Button::Press() directly go on without these frames.
  void Press(const char* button) {
    Part(button)->Find<Engine::Button>()->Press();
    Play.Game().Run(2);
  }

  TestPlay Play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
};

TEST_F(FurnitureScreens, TheFirstChairWithEachHand) {
  int made = 0;
  // Piece 0 keeps id 0, piece 1 gets 1 + 8 = 9 and piece 2 gets 10.
  const auto numberOf = [](int piece) { return piece == 0 ? 0 : piece + OF_GAME; };  // the game's pack takes ids 1 to 8
  // The hands work in the same world one after the other, so the pieces add up: made is 0, 2, 4
  // and 6 when a hand begins. A failed ASSERT leaves just this lambda; WithEachHand() then stops
  // the other hands.
  WithEachHand(Play.Game(), [&](Hand& hand) {
    UseHammer();
    // A reference to the panel's own model, so the checks below see what the buttons changed: two
    // steps up from 2 give 4.
    const FurnitureInfo& model = *Shown<FurniturePanel>().Info();
    ASSERT_EQ(model.BoxSize, 2);
    for (const char* button :
         {"IncreaseSize", "IncreaseSize", "MoveRight", "Rotate", "Flip", "Flip", "MoveLeft", "ChangeView"})
      hand.Press(Part(button));
    EXPECT_EQ(model.BoxSize, 4);
    EXPECT_EQ(model.Angle, 0);
    EXPECT_TRUE(model.Flip);
    // The pad cannot type and returns false; then the name must not end with the mark.
    const bool writes = hand.Write(Part("Name"), "!");
    hand.Press(Part("Build"));

    auto& inventory = Shown<InventoryPanel>();
    EXPECT_TRUE(inventory.IsTabSelected(InventoryTab::Furniture));
    const ItemPtr chair = Play.Player().ItemInHand();
    ASSERT_TRUE(chair && chair->ItemId == ItemId::Furniture);
    EXPECT_EQ(chair->DecorId, numberOf(made));
    EXPECT_EQ(chair->StackCount(), 64);
    EXPECT_EQ(chair->ItemName.ends_with('!'), writes);

    // The cell of a piece leads back to the editor, where another size makes a second piece.
    const Engine::ObjectRef page = Part("FurniturePage");
    Play.Tick(40);  // the new cell has to grow first
    // Cells count the pieces made, not the ids: for the second hand made is 2, so cell 2 holds id
    // 10.
    hand.HoldDown(Engine::FindPart(page, "Items")->Find<Engine::RecyclingGrid>()->CellAt(made));
    EXPECT_EQ(Shown<FurniturePanel>().Mode(), FurniturePanel::ModeType::Edit);
    EXPECT_TRUE(Part("Remove")->IsActiveInTree());
    hand.Press(Part("IncreaseSize"));
    hand.Press(Part("Build"));
    EXPECT_EQ(Play.Player().ItemInHand()->DecorId, numberOf(made + 1));
    // Build adds a piece here and leaves the old one as it was, so sizes 4 and 5 stand side by
    // side.
    EXPECT_EQ(All().GetFurnitureInfo(numberOf(made))->BoxSize, 4);
    EXPECT_EQ(All().GetFurnitureInfo(numberOf(made + 1))->BoxSize, 5);
    hand.GoBack();
    // The next hand begins with a tap on the chair, so the screens have to be closed by now.
    ASSERT_EQ(Now(), "PlayerHUDPanel");
    made += 2;
  });
}

TEST_F(FurnitureScreens, TheListGlidesToANewPieceWhichThenGrows) {
  constexpr int BEFORE = 200;
  // One exchange that removes nothing adds them all. They fill cells 0 to 199, and the piece from
  // the hammer comes next, at 200.
  All().ExchangeFurniture({}, std::vector<NewFurniture>(BEFORE, {Cube(), {}}));
  UseHammer();
  Press("Build");
  const auto list = Engine::FindPart(Part("FurniturePage"), "Items")->Find<Engine::RecyclingGrid>();
  EXPECT_GT(list->Position().y, 0.9f);
  // The grid has no cell for what is far out of view, so this shows that the list has not reached
  // its end yet.
  EXPECT_FALSE(list->CellAt(BEFORE));
  // Needs the cell to exist, which is why the first wait below is for the cell and not for its
  // size.
  const auto size = [&] { return list->CellAt(BEFORE)->Pose.LocalScale().x; };
  Play.TickUntil([&] { return bool(list->CellAt(BEFORE)); }, 10);
  EXPECT_EQ(size(), 0);
  Play.TickUntil([&] { return size() > 0; }, 11);
  EXPECT_LT(size(), 1);
  Play.Tick(25);
  EXPECT_EQ(size(), 1);
}

TEST_F(FurnitureScreens, PiecesStandInFourDirectionsAndCanBeDug) {
  UseHammer();
  Part("Build")->Find<Engine::Button>()->Press();
  UIManager::Instance().ReturnToMainPanel();
  Play.Fill(CHAIR, CHAIR + Vector3i(0, 1, 1), BlockData());
  std::set<Direction> faces;
  for (const float yaw : {0.0f, 90.0f, 180.0f, 270.0f}) {
    Play.Stand({8, LEVEL, 8}, yaw);
    // The cell two steps ahead of the player; rounding takes away the small errors of the
    // rotation.
    const Engine::Vec3 ahead = Engine::FromEuler({0, yaw, 0}) * Engine::NORTH * 2.0f;
    const Vector3i place{8 + Engine::RoundToInt(ahead.x), LEVEL, 8 + Engine::RoundToInt(ahead.z)};
    // Blocks are centred on whole numbers, so the top of the ground lies at LEVEL - 0.5, and the
    // tap aims there.
    Play.Tap(Engine::Vec3(float(place.x), float(LEVEL) - 0.5f, float(place.z)));
    ASSERT_EQ(Play.Id(place), ItemId::Furniture) << yaw;
    faces.insert(Play.At(place).FaceDirection());
  }
  // A set drops duplicates, so 4 means that the piece faced another way for each yaw.
  EXPECT_EQ(faces.size(), 4u);
}

TEST_F(FurnitureScreens, AFullListAsksForRoomAndGoesOn) {
  UseHammer();
  for (const char* button : {"IncreaseSize", "MoveRight", "ChangeView"}) Part(button)->Find<Engine::Button>()->Press();
  Part("Name")->Find<Engine::InputField>()->SetText("Throne");
  // A copy, because the editor is left and opened again before the comparison.
  const FurnitureInfo before = *Shown<FurniturePanel>().Info();
  while (All().GetFreeIdCount() > 0) All().CreateFurniture(Engine::Bitmap(8, 8), Cube());
  Press("Build");
  ASSERT_EQ(Now(), "DialogPanel");
  Press("Cancel");
  EXPECT_EQ(Shown<FurniturePanel>().Info()->BoxSize, before.BoxSize);
  Press("Build");
  Press("Ok");
  auto& inventory = Shown<InventoryPanel>();
  EXPECT_FALSE(Part("DeleteSelected")->Find<Engine::Button>()->IsInteractable());
  // The player also carries three of piece 7, and these have to vanish with it.
  Play.Give(ItemId::Furniture, 3, 7);
  ASSERT_TRUE(inventory.SelectItem(ItemId::Furniture, 7));
  Press("DeleteSelected");
  EXPECT_EQ(Play.Carries(ItemId::Furniture), 0);
  const FurnitureInfo& after = *Shown<FurniturePanel>().Info();
  EXPECT_EQ(after.Offset, before.Offset);
  EXPECT_EQ(after.BoxSize, before.BoxSize);
  // The deletion freed one id, 7, so the new piece has to get it.
  Press("Build");
  EXPECT_EQ(Play.Player().ItemInHand()->DecorId, 7);
  EXPECT_EQ(Play.Player().ItemInHand()->ItemName, "Throne");
}

TEST_F(FurnitureScreens, ChosenPiecesArePacked) {
  for (int i = 0; i < 9; ++i) All().CreateFurniture(Engine::Bitmap(8, 8), Cube());
  Play.Services().FurnitureBundleManager()->StartComposeFurnitureBundle();
  auto& inventory = Shown<InventoryPanel>();
  // Nine are chosen where a pack takes eight. Selecting a piece again, as with 4 below, takes it
  // out of the choice.
  for (int i = 0; i < 9; ++i) inventory.SelectItem(ItemId::Furniture, i);
  Press("CreatePack");
  ASSERT_EQ(Now(), "InventoryPanel") << "one too many";
  inventory.SelectItem(ItemId::Furniture, 4);
  Press("CreatePack");
  auto& pack = Shown<CreateFurnitureBundlePanel>();
  // The first Save corrects the name and stays, the second writes the pack. The $ and the last
  // blank go, and the slash becomes a blank.
  pack.InputName("$my/home ");
  Press("Save");
  ASSERT_EQ(Now(), "CreateFurnitureBundlePanel") << "the name had to be changed";
  Press("Save");
  EXPECT_EQ(Now(), "PlayerHUDPanel");
  const auto packs = Furniture::FurnitureHelper::GetFurniturePathes(false);
  ASSERT_EQ(packs.size(), 1u);
  // Read back by the key under which it is listed, so the checks cover what was saved.
  const FurnitureBundlePtr saved = FurnitureBundleManager::LoadBundle(packs.begin()->first);
  EXPECT_EQ(saved->Name, "my home");
  EXPECT_EQ(saved->Furniture.size(), 8u);
}

TEST_F(FurnitureScreens, APieceToReplaceLeadsToTheFurniturePage) {
  All().CreateFurniture(Engine::Bitmap(8, 8), Cube());
  Play.Services().FurnitureBundleManager()->StartComposeFurnitureBundle();
  auto& inventory = Shown<InventoryPanel>();
  const Panel& hotbar = *UIManager::Instance().GetPanel(PanelType::HotbarPanel);
  const auto hasTabs = [] { return Part("Tabs")->IsActiveInTree(); };
  // Both have to be hidden while a pack is composed; one of them alone would fail this line.
  EXPECT_FALSE(hasTabs() || hotbar.IsOpen());
  // Raised here in place of the page; tabs and hotbar have to come back at once.
  inventory.SharedFurniturePage().FurnitureReplacementRequested.Raise(All().FurnitureItems()[0]);
  EXPECT_TRUE(hasTabs() && hotbar.IsOpen());
  EXPECT_TRUE(inventory.IsTabSelected(InventoryTab::Furniture));
  UIManager::Instance().RaiseBackClicked();
  EXPECT_EQ(Now(), "PlayerHUDPanel");
}

TEST_F(FurnitureScreens, AfterPackingTheCatalogueBeginsAnew) {
  All().CreateFurniture(Engine::Bitmap(8, 8), Cube());
  const auto open = [&] {
    InventoryPanelOptions options;
    options.Player = &Play.Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  };
  open();
  Shown<InventoryPanel>().SwitchTab(InventoryTab::Food);
  UIManager::Instance().RaiseBackClicked();
  open();
  // The tab is remembered between two openings. Without this check the last one would say nothing
  // about packing.
  EXPECT_TRUE(Shown<InventoryPanel>().IsTabSelected(InventoryTab::Food));
  UIManager::Instance().RaiseBackClicked();
  Play.Services().FurnitureBundleManager()->StartComposeFurnitureBundle();
  UIManager::Instance().RaiseBackClicked();
  open();
  EXPECT_TRUE(Shown<InventoryPanel>().IsTabSelected(InventoryTab::Others));
}

TEST_F(FurnitureScreens, HoldingAPackDeletesWhatItBrought) {
  FurnitureInfo packed = Cube();
  packed.BundleToken = "pack";
  All().CreateFurniture(Engine::Bitmap(8, 8), Cube());
  for (int i = 0; i < 3; ++i) All().CreateFurniture(Engine::Bitmap(8, 8), packed);
  // Id 0 is the single piece and 1 to 3 are the pack, so the player carries a piece of the pack.
  Play.Give(ItemId::Furniture, 5, 2);
  InventoryPanelOptions options;
  options.Player = &Play.Player();
  options.Furniture.OpenFurniturePanel = true;
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  Play.Game().Run(2);
  const auto cells = Engine::FindPart(Part("FurniturePage"), "Items")->Find<Engine::RecyclingGrid>();
  // Four pieces make two cells: one for the single piece, and one for the three that share a
  // token.
  ASSERT_EQ(cells->Count(), 2);
  Finger(Play.Game()).HoldDown(cells->CellAt(1));
  ASSERT_EQ(Now(), "DialogPanel");
  Press("Ok");
  EXPECT_EQ(cells->Count(), 1);
  EXPECT_EQ(All().FurnitureItems().size(), 1u);
  EXPECT_EQ(Play.Carries(ItemId::Furniture), 0);
}

// Whoever removes one piece after the other holds the same cell again and again.
TEST_F(FurnitureScreens, PacksStayUnfoldedWhileOneLooksAtAPiece) {
  // ENTRY is far enough from the end that three removals still leave a piece there.
  constexpr int PIECES = 120, ENTRY = 90;
  for (const char* token : {"one", "two"}) {
    FurnitureInfo packed = Cube();
    packed.BundleToken = token;
    All().ExchangeFurniture({}, std::vector<NewFurniture>(PIECES, {packed, {}}));
  }
  const auto open = [&] {
    InventoryPanelOptions options;
    options.Player = &Play.Player();
    options.Furniture.OpenFurniturePanel = true;
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    Play.Game().Run(10);
    return Engine::FindPart(Part("FurniturePage"), "Items")->Find<Engine::RecyclingGrid>();
  };
  const auto cells = open();
  ASSERT_EQ(cells->Count(), 2);
  Finger finger(Play.Game());
  finger.Press(cells->CellAt(0));
  // The unfolded pack adds its 120 pieces to the cells of the two packs, which makes 122.
  ASSERT_EQ(cells->Count(), PIECES + 2);
  cells->ScrollTo(PIECES, 0);
  Play.Game().Run(10);
  const float offset = cells->Offset();
  ASSERT_GT(offset, 0);
  // Reads through the cell, so the index has to be in view.
  const auto pieceAt = [&](int index) { return cells->CellAt(index)->Find<BaseItemViewer>()->Item()->DecorId; };
  for (int removed = 1; removed <= 3; ++removed) {
    // The piece behind the held one has to move up into its cell. The count falls from 122 to 121,
    // 120 and 119 while the offset stays, so the same cell can be held again.
    const int next = pieceAt(ENTRY + 1);
    finger.HoldDown(cells->CellAt(ENTRY));
    Play.Game().Run(10);
    ASSERT_EQ(Now(), "FurniturePanel");
    Press("Remove");
    Press("Ok");
    Play.Game().Run(10);
    EXPECT_EQ(cells->Count(), PIECES + 2 - removed);
    EXPECT_EQ(cells->Offset(), offset);
    EXPECT_EQ(pieceAt(ENTRY), next);
  }
  UIManager::Instance().ReturnToMainPanel();
  EXPECT_EQ(open()->Count(), 2) << "a fresh look begins with the packs";
}

TEST_F(FurnitureScreens, WhatCannotBeWrittenIsTold) {
  UseHammer();
  const std::filesystem::path folder = All().GetIconPath(0).parent_path();
  // A file is about to take the name of the icon folder, so that no icon can be written below it.
  // The old folder has to go first, and the parent has to exist to hold the file.
  std::filesystem::remove_all(folder);
  std::filesystem::create_directories(folder.parent_path());
  Engine::Files::WriteText(folder, "in the way");
  {
    Testing::ExpectedLog log("furniture");
    Press("Build");
  }
  EXPECT_EQ(Now(), "FurniturePanel");
  EXPECT_TRUE(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());
  // A failed Build leaves no piece behind, and not the game's pack either. Once the folder is
  // back, 8 + 1 = 9 pieces arrive.
  EXPECT_TRUE(All().FurnitureItems().empty());
  std::filesystem::remove(folder);
  std::filesystem::create_directories(folder);
  Press("Build");
  EXPECT_EQ(All().FurnitureItems().size(), OF_GAME + 1u);
}

TEST_F(FurnitureScreens, AChangedPieceOfAPackStaysWhenThePackComesAgain) {
  FurnitureBundleManager& packs = *Play.Services().FurnitureBundleManager();
  const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle("Rooms");
  FurniturePanelOptions options;
  options.Player = &Play.Player();
  // Kept apart as well, because options is moved away below and this item is needed again to
  // remove its piece.
  const ItemPtr original = options.Item = packs.ExtractBundle(*pack)[0];
  UIManager::Instance().Show(PanelType::FurniturePanel, std::move(options));
  Part("Name")->Find<Engine::InputField>()->SetText("Of Anna");
  Press("Build");
  UIManager::Instance().ReturnToMainPanel();
  const ItemPtr own = Play.Player().ItemInHand();
  ASSERT_EQ(own->ItemName, "Of Anna");
  const Vector3i place = CHAIR + Vector3i(2, 0, 0);
  Play.Tap(Engine::Vec3(float(place.x), float(LEVEL) - 0.5f, float(place.z)));
  ASSERT_EQ(Play.Id(place), ItemId::Furniture);
  All().RemoveFurniture(*original);  // the pack has to find another number for it
  packs.ExtractBundle(*pack);
  Play.Tick(5);
  EXPECT_EQ(Play.Id(place), ItemId::Furniture);
  ASSERT_TRUE(All().GetFurnitureInfo(*own));
  EXPECT_EQ(All().GetFurnitureInfo(*own)->Name, "Of Anna");
}

TEST_F(FurnitureScreens, SharingTheWorldEndsTheWork) {
  UseHammer();
  // The editor is open and nothing is built yet; sharing has to close it without making a piece.
  ShareGame(Play.Services(), true);
  EXPECT_EQ(Now(), "PlayerHUDPanel");
  EXPECT_EQ(All().FurnitureItems().size(), 0u);
}

TEST_F(FurnitureScreens, WhatWasMadeLeavesTheHammerInItsSlot) {
  Hotbar& slots = *Play.Player().Hotbar();
  // Another colour each time, since equal wool would stack and leave slots empty.
  for (uint8_t color = 0; slots.GetEmptySlot() >= 0; ++color) Play.Give(ItemId::Wool, 1, color);
  slots.Select(slots.Size() - 1);
  // Now the last slot is the one free slot, so the hammer has to land there.
  slots.ClearSlot(slots.Size() - 1);
  UseHammer();
  ASSERT_EQ(slots.GetItemInSlot(slots.Size() - 1)->ItemId, ItemId::Hammer);
  Press("Build");
  EXPECT_EQ(slots.GetItemInSlot(slots.Size() - 1)->ItemId, ItemId::Hammer);
  EXPECT_EQ(Play.Player().ItemInHand()->ItemId, ItemId::Furniture);
}

TEST_F(FurnitureScreens, FramesShowPiecesOfAnyShape) {
  // The back of the cell is at -0.5 and the board reaches 1/32 out from it: -0.5 + 0.03125.
  constexpr float BOARD = -0.46875f;  // from the middle of the cell
  Play.Services().FurnitureBundleManager()->FurnishNewWorld();
  std::vector<ItemPtr> pieces = All().FurnitureItems();
  ASSERT_EQ(pieces.size(), OF_GAME);
  // A pane is so thin that it would almost vanish if it were shown from its edge.
  pieces.push_back(ItemSet::GetItemClone(ItemId::Glass_Pane, 0));
  ITileEntityManager& tiles = *Play.Services().TileEntityManager();
  for (const Direction face : All4) {
    const Vector3i place = CHAIR + ToV3i(face) * 3;
    Play.Set(place, BlockData(ItemId::Item_Frame, 0).WithFace(face).WithOverlay(Anti(face)));
    tiles.RegisterTileEntity(DimensionType::Upper, ItemId::Item_Frame, place, "");
    for (const ItemPtr& piece : pieces) {
      tiles.GetItemFrame(DimensionType::Upper, place)->SetItem(piece);
      // The item is found by its place. The frames stand three cells from the chair on four sides,
      // so half a cell is enough to tell them apart; null entries are passed over.
      const auto shown = std::ranges::find_if(ItemGOUpdater::ActiveItems, [&](const ItemGO* item) {
        return item && Engine::Length(item->Position() - ToV3(place)) < 0.5f;
      });
      ASSERT_NE(shown, ItemGOUpdater::ActiveItems.end());
      const Engine::Bounds model = (*shown)->MeshBounds();
      // For a frame that faces along z, depth is (0, 0, 1) and width is (1, 0, 0).
      const Engine::Vec3 out = ToV3(face), depth = glm::abs(out), width = Engine::Vec3(1, 0, 1) - depth;
      // How far the front of the model stands out from the middle of the cell: its centre along
      // out plus half its thickness. With a centre at -0.4 and half a thickness of 0.1 it is at
      // -0.3, well before the board.
      const float front = Engine::Dot(model.Center() - ToV3(place), out) + Engine::Dot(model.Extents(), depth);
      const std::string what = ToString(piece->ItemId) + " " + piece->ItemName + ", facing " + ToString(face);
      EXPECT_GT(front, BOARD + 0.02f) << what;
      EXPECT_GT(Engine::Dot(model.Size(), width), 0.05f) << what << ", is seen from its edge";
    }
  }
}

TEST_F(FurnitureScreens, WhatWasMadePushesOutTheLastStack) {
  KitloCore::ItemsHolder<Item>& backpack = *Play.Player().Backpack();
  // The hammer takes one slot and pickaxes fill the rest, one to a slot. Of 36 slots, say, 35
  // would hold pickaxes; Build pushes one out for the 64 pieces, and 36 - 2 = 34 remain.
  UseHammer();
  while (backpack.FreeSlots() > 0) Play.Give(ItemId::Iron_Pickaxe);
  Part("Build")->Find<Engine::Button>()->Press();
  EXPECT_EQ(Play.Player().ItemInHand()->ItemId, ItemId::Furniture);
  EXPECT_EQ(Play.Carries(ItemId::Furniture), 64);
  EXPECT_EQ(Play.Carries(ItemId::Iron_Pickaxe), backpack.Size() - 2);  // the hammer stays
}

}  // namespace
}  // namespace Qel::Quarvo
