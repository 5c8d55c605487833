// A world is made, changed and deleted: with fingers, with the mouse, with keys alone and with a pad.
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/RecyclingGrid.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/ports/ISaveManager.h"
#include "tests/ui/Hands.h"

namespace Qel::Quarvo {
namespace {

// Holds the steps that all tests share. They look for controls in the active screen and act
// through a Hand, so the same course can be run with each device.
class WorldsByHandTest : public testing::Test {
 protected:
  static PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }
  // Looks in the screen that is active at the time of the call. Parts must be fetched again after
  // each change of screen, as Use does before nearly every press.
  static Engine::ObjectRef Part(std::string_view name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  }
  static std::string Title() { return Part("Title")->Find<Engine::Label>()->ShownText(); }
  // The grid creates cells only as it needs them, so the cell may not be there yet. Waiting for it
  // first keeps the search from starting at null.
  Engine::ObjectRef InCell(int index, std::string_view name) {
    const auto grid = Part("Grid")->Find<Engine::RecyclingGrid>();
    Game.RunUntil([&] { return bool(grid->CellAt(index)); });
    return Engine::FindPart(grid->CellAt(index), name);
  }
  // The world with that id as it is saved; null: there is none.
  std::shared_ptr<GameData> Saved(int id) {
    const auto worlds =
        Game.Locator().DataCache()->GetGameDatas([id](const GameData& game) { return game.WorldData.WorldId == id; });
    return worlds.empty() ? nullptr : worlds.front();
  }

  void Press(Hand& hand, const Engine::ObjectRef& control) {
    Game.Run(2);  // a new screen needs a frame for its layout
    hand.Press(control);
  }
  void GoBack(Hand& hand) {
    Game.Run(2);
    hand.GoBack();
  }

  // Makes a world, changes it and deletes it again, ending at the title. It therefore leaves the
  // saved worlds as it found them, and the next device can start from the same state. It returns
  // void because the ASSERT macros need that.
  void Use(Hand& hand) {
    Press(hand, Part("Singleplayer"));
    ASSERT_EQ(Active(), PanelType::SingleplayerModePanel);
    Press(hand, Part("Creative"));
    ASSERT_EQ(Active(), PanelType::WorldsBannersPanel);
    EXPECT_EQ(Title(), "CREATIVE");
    // Cell 0 holds the world that was saved before, and the card for a new one comes after it.
    Press(hand, InCell(1, "Card"));
    ASSERT_EQ(Active(), PanelType::DialogPanel) << "creative worlds have no achievements";
    Press(hand, Part("Ok"));
    ASSERT_EQ(Active(), PanelType::WorldSettingsPanel);
    Press(hand, Part("Flat"));
    Press(hand, Part("Create"));
    Game.RunUntil([this] { return Game.Locator().GameInjected(); });
    // A copy, because the game's data is needed for comparison long after the world has been left.
    const WorldData made = Game.Locator().GameData()->WorldData;
    EXPECT_EQ(made.WorldType, WorldType::Flat);
    EXPECT_EQ(made.GameType, GameType::Creative);
    Game.Leave();
    Game.RunUntil([] { return Active() == PanelType::WorldsBannersPanel; });

    // The world played last stands first, so cell 0 is now the one just made.
    Press(hand, InCell(0, "Edit"));
    ASSERT_EQ(Active(), PanelType::WorldSettingsPanel);
    const std::string oldName = PureWorldNameHelper::GetPureWorldName(made);
    const auto name = Part("Name")->Find<Engine::InputField>();
    // A drawn name can happen to be the old one, so up to ten are drawn. If all were the same, the
    // comparison of names further down would fail.
    for (int draws = 0; draws < 10 && name->Text() == oldName; ++draws) Press(hand, Part("RandomName"));
    Press(hand, Part("Survival"));
    // There is no button for saving: leaving the page is what stores the new name and game type.
    GoBack(hand);
    ASSERT_EQ(Active(), PanelType::WorldsBannersPanel);
    // Must stop here if the world is gone, since the next two lines read through the result.
    ASSERT_TRUE(Saved(made.WorldId));
    EXPECT_EQ(Saved(made.WorldId)->WorldData.GameType, GameType::Survival);
    EXPECT_NE(PureWorldNameHelper::GetPureWorldName(Saved(made.WorldId)->WorldData), oldName);
    Game.RunUntil([] { return Title() == "MY WORLDS"; });  // since the changed world is still shown here
    GoBack(hand);

    Press(hand, Part("Survival"));
    Press(hand, InCell(0, "Edit"));
    ASSERT_EQ(Active(), PanelType::WorldSettingsPanel);
    Press(hand, Part("Delete"));
    ASSERT_EQ(Active(), PanelType::DialogPanel);
    Press(hand, Part("Ok"));
    Game.RunUntil([] { return Active() == PanelType::WorldsBannersPanel; });
    EXPECT_FALSE(Saved(made.WorldId));
    // Two steps lead back, from the list to the choice of mode and from there to the title.
    GoBack(hand);
    GoBack(hand);
    ASSERT_EQ(Active(), PanelType::GameModePanel);
  }

  TestGame Game{{}, 0.05f, false, TestGame::Output::Offscreen};
};

TEST_F(WorldsByHandTest, EveryDeviceWillDo) {
  PrefsManager::I().FirstEnter.Set(true);  // else the first press leads straight into a world
  // One world must exist beforehand, since the course expects the card for a new one in cell 1.
  Game.Locator().SaveManager()->SerializeWorld(*TestGame::NewWorld());
  WithEachHand(Game, [this](Hand& hand) { Use(hand); });
}

TEST_F(WorldsByHandTest, AWorldIsListedThatWasCopiedInWhileTheMenuWasOpen) {
  PrefsManager::I().FirstEnter.Set(true);
  Game.Locator().SaveManager()->SerializeWorld(*TestGame::NewWorld());
  // Copies the folder of world 1 under another number, behind the back of the running game.
  const auto copy = [](int id) {
    std::filesystem::copy(PathHelper::WorldPath({}, 1), PathHelper::WorldPath({}, id),
                          std::filesystem::copy_options::recursive);
  };
  Mouse mouse(Game);
  Press(mouse, Part("Singleplayer"));
  for (int id = 2; id <= 4; ++id) {
    copy(id);
    Press(mouse, Part("Creative"));
    Game.Run(5);
    // With id 2 there are two worlds and the card, so three cells. Opening the list again must be
    // enough to notice the new folder.
    EXPECT_EQ(Part("Grid")->Find<Engine::RecyclingGrid>()->Count(), id + 1) << "with the card for a new one";
    GoBack(mouse);
  }
}

TEST_F(WorldsByHandTest, AWorldIsListedThatWasCopiedInWhileThePageOfAnotherWasOpen) {
  namespace fs = std::filesystem;
  PrefsManager::I().FirstEnter.Set(true);
  Game.Locator().SaveManager()->SerializeWorld(*TestGame::NewWorld());
  Mouse mouse(Game);
  Press(mouse, Part("Singleplayer"));
  Press(mouse, Part("Creative"));
  for (int copies = 1; copies <= 3; ++copies) {
    // The folder has a name and not a number. The same name is used in each round, which works
    // because the wait at the end lets the game take the previous copy in first.
    const fs::path copy = PathHelper::WorldsSavePath() / "Copy of Home";
    fs::copy(PathHelper::WorldPath({}, 1), copy, fs::copy_options::recursive);  // takes its place a little later
    Press(mouse, InCell(0, "Edit"));
    ASSERT_EQ(Active(), PanelType::WorldSettingsPanel);
    // Taken from the clock of the file system, since file times need not count from the same start
    // as the system clock.
    const auto before = fs::file_time_type::clock::now() - std::chrono::minutes(1);
    for (const auto& entry : fs::recursive_directory_iterator(copy)) fs::last_write_time(entry, before);
    // The loop covers only what lies inside the folder, so the folder itself is set separately.
    // Everything then looks a minute old, as if copying had long ended.
    fs::last_write_time(copy, before);
    GoBack(mouse);
    ASSERT_EQ(Active(), PanelType::WorldsBannersPanel);
    // The first copy makes three cells: the original, the copy and the card for a new one. The
    // list must fill itself, as nobody opens it again.
    Game.RunUntil([&] { return Part("Grid")->Find<Engine::RecyclingGrid>()->Count() == copies + 2; }, 2000);
  }
}

// The page of a world in the second row opens with the button that deletes it below the finger.
TEST_F(WorldsByHandTest, APencilThatIsPressedTwiceLeavesTheWorldAsItIs) {
  PrefsManager::I().FirstEnter.Set(true);
  // Five worlds are needed to reach the second row, where cell 4 is the fifth world.
  for (int id = 1; id <= 5; ++id) {
    const std::shared_ptr<GameData> world = TestGame::NewWorld();
    world->WorldData.WorldId = id;
    Game.Locator().SaveManager()->SerializeWorld(*world);
  }
  Finger finger(Game);
  Press(finger, Part("Singleplayer"));
  Press(finger, Part("Creative"));
  // Measured once in the list and used for all presses, since the second press must hit the same
  // spot after the page has opened.
  const Engine::Vec2 place = Engine::RectNode::Of(*InCell(4, "Edit")).PixelRect().Center();
  for (const auto& [down, up] : {std::pair(Kind::TouchDown, Kind::TouchUp), {Kind::PointerDown, Kind::PointerUp}}) {
    Game.Run(10);
    // Each event gets a frame of its own, so the first press opens the page and the second falls
    // on what is now there.
    for (int press = 0; press < 2; ++press)
      for (const Kind what : {down, up}) {
        Game.App().Window()->Received.Raise({.What = what, .Position = place});
        Game.Run();
      }
    ASSERT_EQ(Active(), PanelType::WorldSettingsPanel);
    // Makes sure that the delete button really lies at this spot. Otherwise the test would pass
    // without showing anything.
    ASSERT_TRUE(Engine::Ui::ControlAt(place)->Object().IsInside(*Part("Delete")));
    Game.Run(10);
    GoBack(finger);
    ASSERT_EQ(Active(), PanelType::WorldsBannersPanel) << "nobody was asked";
  }
}

TEST_F(WorldsByHandTest, WithoutAServiceDownloadedWorldsStandAmongOnesOwn) {
  PrefsManager::I().FirstEnter.Set(true);
  Game.Locator().SaveManager()->SerializeWorld(*TestGame::NewWorld());
  const std::shared_ptr<GameData> world = TestGame::NewWorld();
  world->WorldData.WorldId = 2;
  // A later time of play puts this world ahead of the other, so it is found in cell 0.
  world->WorldData.LastTimePlayed = 5;
  world->WorldData.IsNew = false;
  world->WorldData.SharedInfo.UniqeId = "77";
  world->WorldData.SharedInfo.IsDownloaded = true;
  Game.Locator().SaveManager()->SerializeWorld(*world);
  Finger finger(Game);
  Press(finger, Part("Singleplayer"));
  Press(finger, Part("Creative"));
  Press(finger, InCell(0, "Edit"));
  ASSERT_EQ(Active(), PanelType::WorldSettingsPanel) << "it can be renamed and deleted, as all others";
  GoBack(finger);
  Press(finger, InCell(0, "Card"));
  Press(finger, Part("Play"));
  Game.RunUntil([this] { return Game.Locator().GameInjected(); });
  // The number proves that the downloaded world was started and not the one made here.
  EXPECT_EQ(Game.Locator().GameData()->WorldData.WorldId, 2);
}

TEST_F(WorldsByHandTest, ReturnLeadsFromTheTitleIntoTheLastWorld) {
  PrefsManager::I().FirstEnter.Set(true);
  for (int id = 1; id <= 20; ++id) {  // so many that the button for a new one floats over the list
    const std::shared_ptr<GameData> world = TestGame::NewWorld();
    world->WorldData.WorldId = id;
    world->WorldData.GameType = GameType::Creative;
    // World 4 gets 100 while the others get their own number, 20 at most. The last played world is
    // thus neither the first nor the last that was saved.
    world->WorldData.LastTimePlayed = id == 4 ? 100 : id;
    Game.Locator().SaveManager()->SerializeWorld(*world);
  }
  for (int press = 0; press < 4; ++press) {  // buttons in turn: single player, game mode, the world's card, "Play"
    // Each screen gets 20 frames to settle, and no control is marked by the test: Return alone
    // must find the right button each time.
    Game.Run(20);
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Key::Return)});
      Game.Run(2);
    }
  }
  Game.RunUntil([this] { return Game.Locator().GameInjected(); });
  EXPECT_EQ(Game.Locator().GameData()->WorldData.WorldId, 4);
}

}  // namespace
}  // namespace Qel::Quarvo
