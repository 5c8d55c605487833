// From the list of furniture packs into the loaded world.
#include <gtest/gtest.h>

#include "content/catalogues/FurnitureBundleManager.h"
#include "engine/assets/Bitmap.h"
#include "engine/input/Input.h"
#include "engine/platform/Window.h"
#include "engine/ui/InputField.h"
#include "furniture/FurnitureInfo.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/records/ServiceRequests.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"

namespace Qel::Quarvo {
namespace {

// Takes the player from the list of furniture packs through the preview to pieces in the world,
// all in a windowed creative game. Open() shows the list and waits for its tabs; clicks there and
// in the preview then change the active panel, which Shown() names. Screen() fetches a panel by
// its type, and All() gives the manager in which bought pieces arrive. Panels hang on the one
// UIManager that the game itself uses, so a test has to click them in the order in which they
// open.
class FurniturePacksScreen : public testing::Test {
 protected:
  FurniturePacksScreen() { Play.EndTasks(); }
  template <class T>
  static T& Screen() {
    // The cast to a reference throws std::bad_cast if the panel under T::TYPE is of another class,
    // so a test cannot go on with a wrong object.
    return dynamic_cast<T&>(*UIManager::Instance().GetPanel(T::TYPE));
  }
  static PanelType Shown() { return UIManager::Instance().ActivePanel()->Type(); }
  FurnitureBannersPanel& Open(const char* category = "") {
    FurnitureBannersPanel::Reopen(category);
    auto& browser = Screen<FurnitureBannersPanel>();
    // Reopen() returns before the tabs are ready, so the game has to tick on before a test may
    // click.
    Play.TickUntil([&] { return browser.IsTabsReady(); });
    Play.Tick(2);
    return browser;
  }
  IFurnitureManager& All() { return *Play.Services().FurnitureManager(); }

  TestPlay Play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
};

TEST_F(FurniturePacksScreen, APackOfTheGameBecomesFurniture) {
  auto& browser = Open();
  EXPECT_EQ(browser.TabsCount(), 3);
  browser.ClickOpenFurniture();
  EXPECT_EQ(Shown(), PanelType::FurnitureBundlePreviewPanel);
  Screen<FurnitureBundlePreviewPanel>().ClickBuy();
  EXPECT_EQ(All().FurnitureItems().size(), 8u);
  EXPECT_EQ(Shown(), PanelType::InventoryPanel);
}

TEST_F(FurniturePacksScreen, WithoutRoomThePlayerIsAsked) {
  // A single stone is enough to use up an id.
  FurnitureInfo info;
  info.BoxSize = 1;
  info.Dimensions = {1, 1, 1};
  info.BlockDatas = {BlockData(ItemId::Stone, 0)};
  while (All().GetFreeIdCount() > 5) All().CreateFurniture(Engine::Bitmap(1, 1), info);
  // The pack needs 8 ids and 5 are free, so 8 - 5 = 3 pieces have to go first.
  Open().ClickOpenFurniture();
  Screen<FurnitureBundlePreviewPanel>().ClickBuy();
  ASSERT_EQ(Shown(), PanelType::DialogPanel);
  const auto question = As<TwoButtonPanelOptions>(UIManager::Instance().ActivePanel()->Options());
  question->OkButtonAction();
  ASSERT_EQ(Shown(), PanelType::InventoryPanel);
  const auto inventory = As<InventoryPanelOptions>(UIManager::Instance().ActivePanel()->Options());
  EXPECT_EQ(inventory->Furniture.MinimumToDelete, 3);
  // The pieces go through the manager, not through the page, so the test runs the follow-up
  // itself. Now 5 + 3 = 8 ids are free, and the pack takes them all.
  for (int id = 0; id < 3; ++id) All().RemoveFurniture(uint8_t(id));
  inventory->Furniture.ActionAfterDeletion();
  EXPECT_EQ(All().GetFreeIdCount(), 0);
  EXPECT_EQ(All().GetFurnitureInfosByBundleId("Rooms").size(), 8u);
}

TEST_F(FurniturePacksScreen, OnesOwnPacksAreFoundAndDeleted) {
  // The first piece of this world gets id 0, which CreateBundle() is given below.
  All().CreateFurniture(Engine::Bitmap(8, 8), FurnitureBundleManager::LoadBundle("Rooms")->Furniture[0]);
  const FurnitureBundlePtr pack = Play.Services().FurnitureBundleManager()->CreateBundle({0}, "Castle");
  FurnitureBundleManager::SaveBundle(*pack);
  auto& browser = Open(FurnitureBannersPanel::LocalCategory);
  browser.ClickOpenFurniture();
  EXPECT_EQ(Shown(), PanelType::FurnitureBundlePreviewPanel);
  Screen<FurnitureBundlePreviewPanel>().ClickBackGround();
  EXPECT_EQ(Shown(), PanelType::FurnitureBannersPanel);
  browser.FirstBanner().ClickDelete();
  As<TwoButtonPanelOptions>(UIManager::Instance().ActivePanel()->Options())->OkButtonAction();
  EXPECT_FALSE(FurnitureBundleManager::LoadHead(pack->Token()));
  EXPECT_EQ(Shown(), PanelType::FurnitureBannersPanel);
}

TEST_F(FurniturePacksScreen, WithoutTheCatalogueADownloadedPackIsFound) {
  const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle("Rooms");
  // The game's own pack is dressed up as a downloaded one, with a name to search for and a token
  // by which its pieces are found after buying.
  pack->Name = "Castle";
  pack->SharedInfo.SharingType = KitloCore::FurnitureSortType::EditorsChoice;
  pack->SharedInfo.IsDownloaded = true;
  pack->SetToken("1234");
  pack->Texture = std::make_shared<Engine::Bitmap>(8, 8);
  FurnitureBundleManager::SaveBundle(*pack);
  // Looks in the panel that is active when it is called, so it serves the list first and the
  // preview later.
  const auto part = [](const char* name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  };
  auto& browser = Open(FurnitureBannersPanel::SearchCategory);
  // Small letters have to find "Castle" too.
  part("Search")->Find<Engine::InputField>()->EditEnded.Raise("castle");
  browser.ClickOpenFurniture();
  ASSERT_EQ(Shown(), PanelType::FurnitureBundlePreviewPanel);
  EXPECT_FALSE(part("Like")->IsActive());
  EXPECT_FALSE(part("Figures/Likes")->IsActive());
  Screen<FurnitureBundlePreviewPanel>().ClickBuy();
  EXPECT_EQ(All().GetFurnitureInfosByBundleId("1234").size(), 8u);
}

// Plans are searched in the same way.
TEST_F(FurniturePacksScreen, EscapeLeavesTheSearchAtOnce) {
  // Both events are raised before the one tick, so the key goes down and up within a single frame.
  const auto type = [&](Engine::Key key) {
    for (const auto what : {Engine::RawEvent::Kind::KeyDown, Engine::RawEvent::Kind::KeyUp})
      Play.Game().App().Window()->Received.Raise({.What = what, .Code = uint16_t(key)});
    Play.Tick();
  };
  type(Engine::Key::Down);  // he has a keyboard
  Open(FurnitureBannersPanel::SearchCategory);
  ASSERT_TRUE(Engine::Input::TextTarget()) << "he can type at once";
  type(Engine::Key::Escape);
  // One Escape has to leave the field and the screen together; a field that kept the key to itself
  // would leave the list open.
  EXPECT_NE(Shown(), PanelType::FurnitureBannersPanel);
}

}  // namespace
}  // namespace Qel::Quarvo
