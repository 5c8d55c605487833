// The way of a player through the screens, with buttons and keys.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "attic/screens/ComicsController.h"
#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/Window.h"
#include "engine/platform/ports/IClipboard.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "network/link/lan/LanWorldsController.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/ComicsPanel.h"
#include "ui/menu/FriendWorldsPanel.h"
#include "ui/menu/WorldSettingsPanel.h"
#include "ui/menu/WorldsBannersPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Builds a whole game for each test, drawn offscreen and moved by hand: time passes only while a
// helper or a test runs the game, 0.05 s a step. A test acts by pressing buttons, raising key
// events or calling a panel directly, runs the game so that the effects come through, and then
// asks UIManager or the game's services what has become of it. Waits for work of unknown length go
// through RunUntil with a condition, while plain Run counts steps.
class ScreensTest : public testing::Test {
 protected:
  // One run before the body of a test, so that the first screen is already up when the test begins
  // to press.
  ScreensTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen) { Game.Run(); }

  // Presses the button itself, without a pointer, and runs the game so that a caller can check the
  // effect on the next line. The ASSERT leaves just this helper when the part is missing: the test
  // goes on after it, but the null button is not touched. ASSERT also demands that the helper
  // returns void.
  void Press(const char* screen, const char* part) {
    const Engine::ObjectRef button = Engine::FindPart(Engine::FindByPath(screen), part);
    ASSERT_TRUE(button) << part;
    button->Find<Engine::Button>()->Press();
    Game.Run();
  }
  // Both events are raised before the game runs, so a key is struck and let go within the same
  // run. A test that needs a key held down cannot use this.
  void Type(Engine::Key key) {
    using Kind = Engine::RawEvent::Kind;
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(key)});
    Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = uint16_t(key)});
    Game.Run();
  }
  // The order of the condition matters: the world is asked for only once the game scene has its
  // services. The ten steps after it, half a second, let the new world and its panels settle
  // before a test looks at them.
  void WaitForWorld() {
    Game.RunUntil([this] { return Game.Locator().GameInjected() && Game.Locator().World()->IsWorldBuilded(); });
    Game.Run(10);
  }
  // Ids count from 1 in the order of the list, and tests rely on that when they build a path from
  // an id. The count starts anew with each call, so a second call in one test would give out the
  // same ids again.
  void SaveWorlds(std::initializer_list<const char*> names) {  // saves creative worlds with these names
    int id = 0;
    for (const char* name : names) {
      const auto world = TestGame::NewWorld();
      world->WorldData.WorldId = ++id;
      // A world's name is stored with its id behind a "$": "Home" as the second world becomes
      // "Home$2". The brackets are needed, since two bare character pointers cannot be added.
      world->WorldData.WorldName = name + ("$" + std::to_string(id));
      world->WorldData.IsNew = false;
      Game.Locator().SaveManager()->SerializeWorld(*world);
    }
  }
  // Goes straight to the list, past the screens that lead to it. At least one world of this type
  // has to be saved before, for the wait ends when a banner appears.
  void OpenList(GameType type) {
    WorldsPanelOptions options;
    options.WorldType = {type};
    UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(options));
    WaitForList();
  }
  void WaitForList() {  // a worker reads the worlds
    Game.RunUntil([] { return bool(Engine::FindByPath("WorldBanner(Clone)")); });
  }
  // The click is part of the condition, so it is tried again at each check until the form is the
  // active panel. A single click could come before the worker has delivered the world.
  void Edit(const std::string& world) {  // as soon as it is listed
    Game.RunUntil([&] {
      Worlds().ClickEdit(world);
      return Shown() == PanelType::WorldSettingsPanel;
    });
  }
  // Opens the form for a world that does not exist yet: the options carry the game type and
  // nothing else.
  static void OpenForm(GameType type) {
    WorldSettings options;
    options.GameType = type;
    UIManager::Instance().Show(PanelType::WorldSettingsPanel, std::move(options));
  }
  // The panel must have been shown before, since the pointer is dereferenced unchecked. A panel of
  // another class ends in std::bad_cast, as a cast to a reference cannot give null. Form() works
  // the same way.
  static WorldsBannersPanel& Worlds() {
    return dynamic_cast<WorldsBannersPanel&>(*UIManager::Instance().GetPanel(PanelType::WorldsBannersPanel));
  }
  static WorldSettingsPanel& Form() {
    return dynamic_cast<WorldSettingsPanel&>(*UIManager::Instance().GetPanel(PanelType::WorldSettingsPanel));
  }
  // Reads the name on the banner that the path finds, which is one banner even if several are
  // listed. Not to be confused with the overload below, which tells the type of the active panel.
  static std::string Shown(const char* banner) {
    return Engine::FindPart(Engine::FindByPath(banner), "Name")->Find<Engine::Label>()->Text();
  }
  // Gives None while no panel is active, as between two scenes, so that a wait can use it without
  // a check for null.
  PanelType Shown() const {
    const Panel* panel = UIManager::Instance().ActivePanel();
    return panel ? panel->Type() : PanelType::None;
  }

  TestGame Game;
};

// Follows one player through a first game and three returns. With no world saved, the choice of a
// type starts a new world at once; as soon as one exists, the same choice leads to the list. The
// first return ends on the main panel, from where the game was started, and the later ones on the
// list, because by then the world was entered from there.
TEST_F(ScreensTest, TwoPressesLeadToTheFirstWorldAndLaterOnesToTheList) {
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  Press("GameModePanel", "Singleplayer");
  // Pressed by hand and not with Press(), which would run the game after the first press. Here
  // both presses arrive before the screen has had a step in which to close.
  for (int press = 0; press < 2; ++press)
    Engine::FindPart(Engine::FindByPath("SingleplayerModePanel"), "Survival")->Find<Engine::Button>()->Press();
  WaitForWorld();
  EXPECT_EQ(Game.Locator().GameData()->WorldData.GameType, GameType::Survival);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
  // The banners go by the name without its id, so the stored name is stripped before it is used to
  // select the world.
  const std::string name = PureWorldNameHelper::GetPureWorldName(Game.Locator().GameData()->WorldData);

  for (int visit = 0; visit < 3; ++visit) {
    const auto& player = *Game.Locator().Network()->PlayerManager().GetLocalPlayer();
    // A copy, not a reference: the player belongs to the world that is about to be left, and the
    // place is compared with that of another player object after the return.
    const Engine::Vec3 left = player.TrPosition();
    Type(Engine::Key::Escape);
    EXPECT_EQ(Shown(), PanelType::GameMenuPanel);
    Press("GameMenuPanel", "Quit");
    // The services of the menu alone are not enough, since the checks that follow ask which panel
    // is active.
    Game.RunUntil([this] { return Game.Locator().MenuInjected() && Shown() != PanelType::None; });
    ASSERT_EQ(Game.Locator().DataCache()->GetGameDatas().size(), 1u) << "a double press makes one world";
    // Just the first return needs these presses. On the later visits the list is already open, and
    // pressing on the main panel would test something else.
    if (visit == 0) {
      EXPECT_EQ(Shown(), PanelType::GameModePanel);
      Press("GameModePanel", "Singleplayer");
      Press("SingleplayerModePanel", "Survival");
    }
    ASSERT_EQ(Shown(), PanelType::WorldsBannersPanel) << "as it was left";
    WaitForList();
    // The picture of a world becomes active later than its banner, so it gets a wait of its own.
    Game.RunUntil([] { return Engine::FindPart(Engine::FindByPath("WorldBanner(Clone)"), "Picture")->IsActive(); });
    Worlds().SelectWorld(name);
    EXPECT_EQ(Shown(), PanelType::WorldPreviewPanel);
    Type(Engine::Key::Up);  // the first key shows the mark, on the button that enters
    Type(Engine::Key::Return);
    WaitForWorld();
    const auto* again = Game.Locator().Network()->PlayerManager().GetLocalPlayer();
    // Compared with a tolerance, since the world has already run some steps before the place is
    // read and the player may have moved a little.
    EXPECT_LT(glm::length(again->TrPosition() - left), 1);
  }
}

TEST_F(ScreensTest, TheRecordOfANewWorldHoldsWhatWasChosen) {
  // The members down to Seed are what is put into the form, MadeFrom and Land are what the record
  // of the running world has to hold.
  struct Case {
    const char* Name;
    GameType Type;
    bool IsFlat, HasLakes, HasVillages, IsAlwaysDay;
    const char* Seed;
    int64_t MadeFrom;
    KitloCore::GeneratorData Land;
  };
  // In an endless world the switches for lakes and villages do not count: "Home" has both off and
  // still gets true in each place of Land. In the flat worlds the fourth and fifth values follow
  // the lakes and the last one follows the villages, as "Flat" and "Wet" show with opposite
  // choices. The seeds cover the ends of the range: the lowest 32-bit number is kept whole with
  // its sign, while 12345678901 would not fit and loses its eleventh digit.
  const Case cases[] = {
      {"Home",
       GameType::Survival,
       false,
       false,
       false,
       false,
       "-2147483648",
       INT32_MIN,
       {0, true, true, true, true, true}},
      {"Flat", GameType::Creative, true, false, true, true, "42", 42, {0, true, false, false, false, true}},
      {"Wet",
       GameType::Creative,
       true,
       true,
       false,
       false,
       "12345678901",
       1234567890,
       {0, true, false, true, true, false}},
  };
  PrefsManager::I().FirstEnter.Set(true);
  for (const Case& c : cases) {
    OpenForm(c.Type);
    WorldSettingsPanel& form = Form();
    // The blank in front has to be gone from the record: " Home" is expected back as "Home".
    form.PutWorldName(std::string(" ") + c.Name);
    form.ToggleWorldType(c.IsFlat);
    form.ToggleLakes(c.HasLakes);
    form.ToggleVillages(c.HasVillages);
    form.ToggleAlwaysDay(c.IsAlwaysDay);
    // Written into the field itself and not handed to the form, so that whatever the field does to
    // a text happens here as it does for a player.
    Engine::FindPart(form.Root(), "Seed")->Find<Engine::InputField>()->SetText(c.Seed);
    // Step 3 is the one that is read back as Hard below.
    form.ToggleDifficulty(3);
    form.ClickCreate();
    WaitForWorld();
    const WorldData& world = Game.Locator().GameData()->WorldData;
    EXPECT_EQ(PureWorldNameHelper::GetPureWorldName(world), c.Name);
    EXPECT_EQ(world.GameType, c.Type);
    EXPECT_EQ(world.WorldType, c.IsFlat ? WorldType::Flat : WorldType::Endless);
    EXPECT_EQ(world.RandomSeed, c.MadeFrom) << c.Name;
    EXPECT_EQ(world.GeneratorData, c.Land) << c.Name;
    EXPECT_EQ(world.AlwaysDay, c.IsAlwaysDay);
    EXPECT_EQ(world.LevelDifficulty, KitloCore::LevelDifficulty::Hard);
    Game.Leave();
    Game.RunUntil([this] { return Shown() != PanelType::None; });
    // Leaving a world brings back the panel it was started from. Going to the main panel gives
    // each row the same start.
    UIManager::Instance().ReturnToMainPanel();
  }
}

// A refused name must leave the player on the form with the warning visible and must not begin a
// change of scene. "$7" is among them because "$" separates name and id in a stored name, so
// nothing would be left in front of it.
TEST_F(ScreensTest, NamesAreCheckedBeforeAWorldIsMade) {
  OpenForm(GameType::Survival);
  for (const char* wrong : {"", "a/b", "$7"}) {
    Form().PutWorldName(wrong);
    Form().ClickCreate();
    Game.Run();
    EXPECT_FALSE(Game.Locator().IsSwitching()) << wrong;
    EXPECT_TRUE(Engine::FindPart(Form().Root(), "WrongName")->IsActive()) << wrong;
  }
  // Number 0 is taken by this world, so a name of blanks is replaced with number 1. The world has
  // to be saved before the name is put in, or 0 would still be free.
  const auto saved = TestGame::NewWorld();
  saved->WorldData.WorldName = "My world_0$1";
  Game.Locator().SaveManager()->SerializeWorld(*saved);
  Form().PutWorldName("   ");
  EXPECT_EQ(Form().WorldNameString(), "My world_1") << "the first number that is free";
}

TEST_F(ScreensTest, AWorldIsFoundRenamedChangedPlayedAndDeleted) {
  SaveWorlds({"Éclair", "Home", "Hole"});
  OpenList(GameType::Creative);
  // The search ignores case, also for letters outside ASCII, and the blanks around a word: "éCL"
  // finds "Éclair" and " home " finds "Home" but not "Hole".
  Worlds().PutSearchBarString("éCL");
  EXPECT_EQ(Shown("WorldBanner(Clone)"), "Éclair");
  Worlds().PutSearchBarString(" home ");
  EXPECT_EQ(Shown("WorldBanner(Clone)"), "Home");
  Worlds().PutSearchBarString("nowhere");
  EXPECT_TRUE(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());
  // Takes the filter away again, so that Edit looks among all the worlds.
  Worlds().PutSearchBarString("");

  Edit("Home");
  Form().PutWorldName("Castle");
  // The form has no step for saving here: going back is what writes the change. The same holds for
  // the switch for daylight further down.
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::WorldsBannersPanel);
  // Read anew through the save manager and not from the list on the screen, which could show the
  // new name without its having been saved. The name has to be exactly "Castle", with no "$2"
  // behind it.
  const auto saved = WorldHelper::GetSavedWorldsFromFS(*Game.Locator().SaveManager());
  ASSERT_TRUE(std::ranges::any_of(saved, [](const auto& game) { return game->WorldData.WorldName == "Castle"; }));
  Edit("Castle");
  Form().ToggleAlwaysDay(true);
  Type(Engine::Key::Escape);
  Edit("Castle");
  EXPECT_TRUE(Form().AlwaysDayToggle());
  // The world is creative so far, and true makes it a survival world. That also takes its eternal
  // day away, although it was saved with it a moment ago: AlwaysDay is expected to be false below,
  // and WasCreative keeps the trace of the change.
  Form().ToggleGameMode(true);
  Form().ClickPlay();
  Form().ClickPlay();  // a second press before the screen closes
  // Like the second press on Play, this comes after the world has begun to open and must do
  // nothing. The same world still has to be entered, and its folder is there later on.
  Form().ClickDelete();
  WaitForWorld();
  const WorldData& world = Game.Locator().GameData()->WorldData;
  EXPECT_EQ(world.WorldName, "Castle");
  EXPECT_EQ(world.GameType, GameType::Survival);
  EXPECT_TRUE(world.WasCreative);
  EXPECT_FALSE(world.AlwaysDay);
  // Copied now, since the record belongs to the running game and the paths are checked after it
  // has been left.
  const int id = world.WorldId;
  Game.Leave();
  Game.RunUntil([this] { return Shown() == PanelType::WorldsBannersPanel; });
  // The way back ends on the creative list, where the world was opened. The world is of the other
  // type now, so the test goes out and opens the survival list.
  UIManager::Instance().ReturnToMainPanel();

  OpenList(GameType::Survival);
  Edit("Castle");
  Form().ClickDelete();
  Press("DialogPanel", "Cancel");
  EXPECT_TRUE(std::filesystem::exists(PathHelper::WorldPath("", id)));
  Form().ClickDelete();
  Press("DialogPanel", "Ok");
  Game.RunUntil([this] { return Shown() == PanelType::WorldsBannersPanel; });
  EXPECT_FALSE(std::filesystem::exists(PathHelper::WorldPath("", id)));
  // Of the three saved worlds "Éclair" and "Hole" remain.
  EXPECT_EQ(Game.Locator().DataCache()->GetGameDatas().size(), 2u);
}

TEST_F(ScreensTest, OnlyQuestionsThatDeleteSomethingShowABin) {
  // Asks, looks and cancels, so that the next question finds the dialog closed. The icon is read
  // before Cancel, because afterwards there is no open question to read it from. The action is
  // empty, as no answer here confirms anything.
  const auto showsBin = [this](UIElement question) {
    AskToDelete(question, "Castle", [] {});
    Game.Run();
    const bool isShown = Engine::FindPart(Engine::FindByPath("DialogPanel"), "Ok/Icon")->IsActive();
    Press("DialogPanel", "Cancel");
    return isShown;
  };
  EXPECT_TRUE(showsBin(UIElement::DeleteTextWorld));
  EXPECT_FALSE(showsBin(UIElement::BlueprintOverBuilding));
  EXPECT_TRUE(showsBin(UIElement::DeleteText));
  EXPECT_FALSE(showsBin(UIElement::ResetButton)) << "all settings";
}

TEST_F(ScreensTest, AWorldWhoseTypeHasChangedStaysInItsListUntilThatIsOpenedAnew) {
  // True if each of the names has a banner. A false result for several names would say merely that
  // one of them is missing, which is why absence is checked below with one name at a time.
  const auto listed = [this](std::initializer_list<const char*> names) {
    Game.Run(3);
    return std::ranges::all_of(names, [](const char* name) {
      const auto cells = Worlds().Root()->FindAll<WorldBanner>(false);
      return std::ranges::any_of(cells, [name](const auto& cell) { return cell->WorldNameString() == name; });
    });
  };
  SaveWorlds({"Castle", "Farm", "Mine"});
  OpenList(GameType::Creative);
  Edit("Castle");
  Form().ToggleGameMode(true);
  // Saves "Castle" as a survival world and returns to the same list, which was not opened anew and
  // so has to keep it.
  Type(Engine::Key::Escape);
  EXPECT_TRUE(listed({"Castle", "Farm", "Mine"}));
  Edit("Farm");
  Form().ToggleGameMode(true);
  Form().ClickPlay();
  WaitForWorld();
  Game.Leave();
  Game.RunUntil([this] { return Shown() == PanelType::WorldsBannersPanel; });
  EXPECT_TRUE(listed({"Castle", "Farm", "Mine"})) << "also after a visit";
  // Leaves the list for good. The next opening sorts the worlds by the types they have now: "Mine"
  // stays under creative, "Castle" and "Farm" move to survival.
  UIManager::Instance().ReturnToMainPanel();

  OpenList(GameType::Creative);
  EXPECT_TRUE(listed({"Mine"}));
  EXPECT_FALSE(listed({"Farm"}));
  UIManager::Instance().ReturnToMainPanel();
  OpenList(GameType::Survival);
  EXPECT_TRUE(listed({"Castle", "Farm"}));
  EXPECT_FALSE(listed({"Mine"}));
}

TEST_F(ScreensTest, ANewWorldSaysWhereTheOthersAreIfTheyAreOfTheOtherType) {
  // Gives an empty text both when no notice was ever made and when the last one is closed, so a
  // check against "" means that nothing is being said.
  const auto message = [] {
    const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
    return notice && notice->IsOpen() ? As<PopUpNotificationPanelOptions>(notice->Options())->Text : "";
  };
  const auto start = [this](const char* type) {
    Press("GameModePanel", "Singleplayer");
    Press("SingleplayerModePanel", type);
  };
  start("Creative");
  WaitForWorld();
  EXPECT_EQ(message(), "") << "the first world of all";
  Game.Leave();
  // No survival world exists yet, so this makes one instead of opening a list, although a creative
  // world is saved.
  start("Survival");
  EXPECT_EQ(message(), "") << "the world is still being built";
  WaitForWorld();
  EXPECT_EQ(message(), "This is a new world. Your other worlds are under \"Creative\".");
  Game.Leave();
  // 400 steps of 0.05 s are 20 s. After them, the last check finds no notice left over from the
  // visit before.
  Game.Run(400);
  // Now there is a survival world, so the same two presses lead to the list. Nothing new is made
  // and nothing needs to be said.
  start("Survival");
  EXPECT_EQ(Shown(), PanelType::WorldsBannersPanel);
  EXPECT_EQ(message(), "");
}

TEST_F(ScreensTest, TheWindowsCrossLeavesANewPictureOfTheWorld) {
  // The path names world 1, so the test counts on the first world of a fresh game getting that id.
  const auto picture = PathHelper::WorldExtraFilePath("icon.jpg", 1, PathHelper::PathType::Screenshot);
  Game.Enter();
  WaitForWorld();
  // Without this check the last one would prove nothing, as the picture could have been there
  // before the game was quit.
  ASSERT_FALSE(std::filesystem::exists(picture)) << "the one that is taken by itself comes later";
  Game.Quit();
  EXPECT_TRUE(std::filesystem::exists(picture));
}

TEST_F(ScreensTest, KeysAloneLeadToACreativeWorld) {
  const auto press = [this](std::initializer_list<Engine::Key> keys) {
    for (const Engine::Key key : keys) Type(key);
  };
  // The first key just shows the mark, here on the button for one player, and Return presses it.
  // On the next screen the keys go on from there without any help from a pointer.
  press({Engine::Key::Down, Engine::Key::Return});
  ASSERT_EQ(Shown(), PanelType::SingleplayerModePanel);
  press({Engine::Key::Right, Engine::Key::Return});
  WaitForWorld();
  EXPECT_EQ(Game.Locator().GameData()->WorldData.GameType, GameType::Creative);
}

TEST_F(ScreensTest, ReturnInAFieldGoesOnOnlyWhereAButtonLeadsOn) {
  SaveWorlds({"Home"});
  // Gives the field the focus and strikes Return without typing, so whatever happens next comes
  // from the key alone.
  const auto typeIn = [this](const char* screen, const char* field) {
    Engine::FindPart(Engine::FindByPath(screen), field)->Find<Engine::InputField>()->Focus();
    Game.Run();
    Type(Engine::Key::Return);
  };
  OpenList(GameType::Creative);
  typeIn("WorldsBannersPanel", "Search");
  EXPECT_EQ(Shown(), PanelType::WorldsBannersPanel) << "no world is begun or opened";
  UIManager::Instance().Show(PanelType::SkinsPanel);
  typeIn("SkinsPanel", "NickName");
  EXPECT_EQ(Shown(), PanelType::SkinsPanel) << "not back, which is only the first button";
  OpenForm(GameType::Survival);
  typeIn("WorldSettingsPanel", "Name");
  // The wait is the check: a world gets built only if Return in the name field has pressed the
  // button that creates it.
  WaitForWorld();
}

TEST_F(ScreensTest, AWorldThatCannotBeOpenedIsNamedSo) {
  SaveWorlds({"Home"});
  OpenList(GameType::Creative);
  // Done after the list is open, so that it still shows a world whose folder is gone. The path
  // uses 1, the id that SaveWorlds gives to its first world.
  std::filesystem::remove_all(PathHelper::WorldPath("", 1));
  // Has to exist before Play is pressed, since the message is logged while the world is being
  // opened.
  const Testing::ExpectedLog log("has no file");
  Worlds().SelectWorld("Home");
  Press("WorldPreviewPanel", "Play");
  EXPECT_TRUE(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());
  EXPECT_FALSE(UIManager::Instance().LoadingScreenPanel.Pending()) << "the menu works on";
  Type(Engine::Key::Escape);
  Worlds().ClickEdit("Home");
  // The form needs the record of the world as well, so the list stays where it is.
  EXPECT_EQ(Shown(), PanelType::WorldsBannersPanel);
}

TEST_F(ScreensTest, PicturesOfWorldsAreNotStretched) {
  SaveWorlds({"A"});
  OpenList(GameType::Creative);
  // Uv is the part of the picture that is shown, from 0 to 1 in each direction. Multiplied by the
  // 8 to 5 of the whole picture it gives the shape of that part, which must match the shape of its
  // place. A square place would need a Uv of 0.625 by 1: 0.625 * 8 = 5, and 5 / 5 = 1.
  const auto isTrue = [](const char* screen) {
    const Engine::ObjectRef card = Engine::FindByPath(screen);
    const auto picture = Engine::FindPart(card, "Picture")->Find<Engine::RawImage>();
    const Engine::Vec2 shown = picture->Uv.Size() * Engine::Vec2(8, 5);  // as it was taken
    const Engine::Vec2 place = Engine::RectNode::Of(*Engine::FindPart(card, "Placeholder")).LocalRect().Size();
    return std::abs(shown.x / shown.y - place.x / place.y) < 0.01f;
  };
  for (const int width : {320, 288}) {  // the cards are narrower in the second window
    Game.App().Window()->SetSize({width, 180});
    Game.Run(2);
    EXPECT_TRUE(isTrue("WorldBanner(Clone)")) << width;
  }
  // The preview has a place of its own with another size, so the cut has to be right there too.
  Press("WorldBanner(Clone)", "Card");
  Game.Run(1);
  EXPECT_TRUE(isTrue("WorldPreviewPanel"));
}

TEST_F(ScreensTest, TheButtonForANewWorldFloatsWhileItsCellIsOutOfViewInAnyWindow) {
  SaveWorlds({"A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M", "N", "O", "P"});
  OpenList(GameType::Creative);
  const Engine::ObjectRef list = Engine::FindByPath("WorldsBannersPanel");
  // The last cell of the grid is the one for a new world, so the button has to float while the
  // last visible index is below Count() - 1. With 17 cells that would be up to index 15.
  const auto grid = Engine::FindPart(list, "Grid")->Find<Engine::RecyclingGrid>();
  // Collects both states. The comparison in the loop would also hold if the button never changed,
  // and then the test would show nothing.
  std::set<bool> seen;
  // The first size comes back at the end, so that the change is tested in both directions.
  for (const Engine::PixelSize size : {Engine::PixelSize{320, 180}, {100, 180}, {320, 180}}) {
    Game.App().Window()->SetSize(size);
    Game.Run(2);
    const bool isFloating = Engine::FindPart(list, "Create")->IsActive();
    EXPECT_EQ(isFloating, grid->LastVisible() < grid->Count() - 1) << size.Width;
    seen.insert(isFloating);
  }
  EXPECT_EQ(seen.size(), 2u) << "both happened";
}

TEST_F(ScreensTest, AScreenIsSharedAsPictureAndWords) {
  UIManager::Instance().Show(PanelType::SkinsPanel);
  // Lies over the skins screen when the sharing starts, and must be closed before the picture is
  // taken.
  UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions("Share a picture"));  // the button's name
  Press("SkinsPanel", "SocialSharing");
  EXPECT_FALSE(UIManager::Instance().GetPanel(PanelType::AlertPanel)->IsOpen()) << "it would lie in the picture";
  // The picture is taken before the sharing screen opens, which may need several steps.
  Game.RunUntil([this] { return Shown() == PanelType::SocialSharingPanel; });
  const auto pictures = Engine::Paths::Data() / "pictures";
  // Read before the first press on Share, so that the copy is compared with the picture as it was
  // taken.
  const auto taken = Engine::Files::Read(Engine::Paths::Data() / "Screenshot_for_sharing.png");
  ASSERT_TRUE(taken);
  for (int press = 0; press < 3; ++press) Press("SocialSharingPanel", "Share");
  EXPECT_EQ(Game.App().Ports().Clipboard->Get(), "Look at me in Quarvo!");
  EXPECT_TRUE(Engine::Files::Read(pictures / "Quarvo.png") == taken);
  EXPECT_EQ(Engine::Files::List(pictures, "*").size(), 1u) << "one copy, however often it is pressed";
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  ASSERT_TRUE(notice->IsOpen());
  EXPECT_TRUE(As<PopUpNotificationPanelOptions>(notice->Options())->Text.ends_with("pictures/Quarvo.png"));
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::SkinsPanel);
  Press("SkinsPanel", "SocialSharing");
  Game.RunUntil([this] { return Shown() == PanelType::SocialSharingPanel; });
  Press("SocialSharingPanel", "Share");
  // The rule of one copy holds for one visit. A second visit brings a second picture, which gets a
  // number since the name is taken and must not replace the first.
  EXPECT_TRUE(std::filesystem::exists(pictures / "Quarvo 2.png"));
}

TEST_F(ScreensTest, ThatNoWorldIsOpenIsSaidOnlyAfterTheSearch) {
  const ILocalizationController& texts = *Game.Locator().LocalizationController();
  LanWorldsController& worlds = *Game.Locator().Network()->LanWorlds();
  // An inactive label counts as saying nothing, whatever text it still holds.
  const auto message = [] {
    const Engine::ObjectRef label = Engine::FindPart(Engine::FindByPath("FriendWorldsPanel"), "Empty");
    return label->IsActive() ? label->Find<Engine::Label>()->Text() : "";
  };
  for (int visit = 0; visit < 2; ++visit) {  // whoever comes back has to wait for the announcements again
    UIManager::Instance().Show(PanelType::FriendWorldsPanel);
    Game.Run(100);  // 5 s: each host announces his world once
    EXPECT_EQ(message(), texts.GetDescription(UIElement::PleaseWait)) << visit;
    // Stands in for the announcement of a host in the local network. The label has to vanish at
    // once, as the game is not run before the next check.
    worlds.UpdateMessage({.WorldId = "a", .WorldName = "Home", .Owner = {"Ada", "ada"}}, "a");
    EXPECT_EQ(message(), "") << visit;
    // Another 15 s without an announcement: her world is dropped from the list, and by now the
    // search has lasted long enough to say that there is none.
    Game.Run(300);  // Ada has left
    EXPECT_EQ(message(), TextForNoFriendWorlds(Game.Locator())) << visit;
    UIManager::Instance().RaiseBackClicked();
    Game.Run();
  }
}

TEST(FriendWorlds, WhoMeetsOnARelayReadsWhatToTypeAtOnce) {
  // Built by the test itself and not by the fixture, because the relay has to be known when the
  // game is made.
  TestGame game({.Relay = "127.0.0.1:1"});
  UIManager::Instance().Show(PanelType::FriendWorldsPanel);
  const Engine::ObjectRef screen = Engine::FindByPath("FriendWorldsPanel");
  const Engine::ObjectRef label = Engine::FindPart(screen, "Empty");
  // Checked without a single step in between: with a relay there is no search to wait for, so the
  // text for waiting must not come first.
  EXPECT_TRUE(label->IsActive());
  EXPECT_EQ(label->Find<Engine::Label>()->Text(),
            game.Locator().LocalizationController()->GetDescription(UIElement::TypeInvitation));
  EXPECT_EQ(Engine::FindPart(screen, "Address/Area/Placeholder")->Find<Engine::Label>()->Text(), "");
}

// Return would press the first button of the list else.
TEST_F(ScreensTest, ReturnJoinsTheAddressThatWasTyped) {
  // One id belongs to a world that is announced and listed, the other to none that the game knows.
  const std::string open = Guid::NewGuid().ToString(), invitation = Guid::NewGuid().ToString();
  const Peer2PeerManager& sharing = *Game.Locator().Network()->Peer2PeerManager();
  PrefsManager::I().PlayerAge.Set(30);
  PrefsManager::I().NickNameEntered.Set(true);
  UIManager::Instance().Show(PanelType::FriendWorldsPanel);
  Game.Locator().Network()->LanWorlds()->UpdateMessage({.WorldId = open, .WorldName = "Home", .Owner = {"Ada", "ada"}},
                                                       open);
  Game.Run();
  const auto type = [this](const std::string& text) {
    const auto field = Engine::FindPart(Engine::FindByPath("FriendWorldsPanel"), "Address")->Find<Engine::InputField>();
    field->Focus();
    field->SetText(text);
    Game.Run();
    Type(Engine::Key::Return);
  };
  // With nothing typed Return must not fall through to the listed world, which would start a
  // connection.
  type("");
  EXPECT_FALSE(sharing.IsRunning());
  type(invitation);  // which leads to a relay that this game does not know
  EXPECT_FALSE(sharing.IsRunning());
  const Panel* told = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  ASSERT_TRUE(told && told->IsOpen());
  EXPECT_EQ(As<PopUpNotificationPanelOptions>(told->Options())->UiElement, UIElement::InvitationNeedsRelay);
  type("127.0.0.1:1");
  EXPECT_EQ(sharing.RoomId(), Guid::Empty.ToString()) << "the only one there";
}

TEST_F(ScreensTest, TheStoryIsToldOnceAndAgainFromTheSettings) {
  PrefsManager& prefs = PrefsManager::I();
  // The story is offered after the first visit to a world, and only while it counts as unseen.
  prefs.ComicsWatched.Set(false);
  Game.Enter();
  Game.Leave();
  Game.RunUntil([this] { return Shown() == PanelType::ComicsPanel; });
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  // Escape counts as skipping when the story came by itself. That is enough to keep it from coming
  // again, though it was not watched to the end.
  EXPECT_TRUE(prefs.ComicsSkiped.Get() && !prefs.ComicsWatched.Get() && !ComicsPanel::CanShow());

  Press("GameModePanel", "Settings");
  Press("SettingsPanel", "Comics");
  EXPECT_EQ(Shown(), PanelType::ComicsPanel);
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::SettingsPanel);
  EXPECT_FALSE(prefs.ComicsWatched.Get()) << "to go back is not to skip";
  Press("SettingsPanel", "Comics");
  // There are five pages, 0 to 4. The fifth press on Next leaves the last one, returns to the
  // settings and marks the story as watched.
  for (int page = 0; page < 5; ++page) {
    EXPECT_EQ(Shown(), PanelType::ComicsPanel) << page;
    Press("ComicsPanel", "Next");
  }
  EXPECT_EQ(Shown(), PanelType::SettingsPanel);
  EXPECT_TRUE(prefs.ComicsWatched.Get());
  Press("SettingsPanel", "Comics");
  for (int page = 0; page < 4; ++page) Press("ComicsPanel", "Next");
  // Four presses have led to the last page. It must still be there after 10 s and be gone after 11
  // more, so its own time ends between 10 and 21 s.
  Game.Run(int(10 / 0.05f));
  for (const char* page : {"Page0", "Page4"})
    EXPECT_EQ(Engine::FindByPath("ComicsPanel")->Child(page)->IsActive(), page == std::string_view("Page4"));
  Game.Run(int(11 / 0.05f));
  EXPECT_EQ(Shown(), PanelType::SettingsPanel) << "it ends by itself";
}

TEST_F(ScreensTest, TheServiceCanDoWithoutTheStory) {
  // The test keeps the same object that the game uses, so a value changed here is what the game
  // reads.
  const auto config = std::make_shared<Testing::RecordingRemoteConfig>();
  Game.App().Ports().RemoteConfig = config;
  for (const char* value : {"false", "true"}) {
    config->Values["comics_enabled"] = value;
    // Comes after the new value is in place, since this call is what makes the manager ask for it
    // again.
    UIManager::Instance().GetComicsStatus();
    PrefsManager::I().ComicsWatched.Set(false);
    Game.Enter();
    Game.Leave();
    Game.Run();
    EXPECT_EQ(Shown() == PanelType::ComicsPanel, std::string_view(value) == "true");
  }
}

TEST_F(ScreensTest, TheStoryCanBeToldOutsideItsScreen) {
  // Three ways to the end: skip, turn the pages, or press nothing and let the story run out, for
  // which the empty name stands.
  for (const char* button : {"Skip", "Next", ""}) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/ComicsPanel");
    const Engine::ObjectRef story = Engine::Instantiate(*source, Engine::FindByPath("GameModePanel"));
    const auto teller = story->Add<ComicsController>();
    std::string heard;
    // The two subscriptions write into one text, so comparing it as a whole also shows that just
    // one of the signals came, and that it came once. The text is declared before them and thus
    // outlives them.
    const Engine::Subscription watched = teller->ComicsWatched.Subscribe([&] { heard += "watched"; });
    const Engine::Subscription skipped = teller->ComicsSkiped.Subscribe([&] { heard += "skipped"; });
    Game.Run(5);
    // The story removes itself at its end. The reference then turns false, which stops the presses
    // in time and is checked once more below.
    for (int press = 0; press < 5 && *button && story; ++press)
      Engine::FindPart(story, button)->Find<Engine::Button>()->Press();
    if (!*button) Game.Run(int(21 / 0.05f));
    Game.Run();
    EXPECT_FALSE(story) << button;
    EXPECT_EQ(heard, std::string_view(button) == "Skip" ? "skipped" : "watched") << button;
  }
}

TEST_F(ScreensTest, TheConsoleShowsTheLastOfFifteenCommands) {
  Game.Enter();
  UIManager::Instance().Show(PanelType::ConsolePanel);
  Game.Run();
  const Engine::ObjectRef screen = UIManager::Instance().ActivePanel()->Root();
  const std::string longWord(100, 'x');
  // Sixteen commands, one more than the history holds, so "0" must have dropped out. The long word
  // makes each line wide and keeps the numbers apart: "1" followed by x cannot be mistaken for
  // "10".
  for (int i = 0; i < 16; ++i) {
    Engine::FindPart(screen, "Input")->Find<Engine::InputField>()->SetText(std::to_string(i) + longWord);
    Engine::FindPart(screen, "Send")->Find<Engine::Button>()->Press();
    Game.Run();
    // Position 0 is the bottom. The first ten commands are left out of the check, and from then on
    // each new line has to be in view.
    EXPECT_TRUE(i < 10 || Engine::FindPart(screen, "Commands")->Find<Engine::ScrollView>()->Position().y == 0) << i;
  }
  const std::string history = Engine::FindPart(screen, "History")->Find<Engine::Label>()->Text();
  EXPECT_TRUE(history.starts_with("1" + longWord) && history.ends_with("15" + longWord + "\n")) << history;
  Game.Run();
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);
}

TEST_F(ScreensTest, TheAnswerOfTheConsoleStaysUntilOneTypes) {
  Game.Enter();
  UIManager::Instance().Show(PanelType::ConsolePanel);
  Game.Run(15);  // no second half of a double press
  const Engine::ObjectRef screen = UIManager::Instance().ActivePanel()->Root();
  const auto hint = Engine::FindPart(screen, "Hint")->Find<Engine::Label>();
  const std::string help = hint->Text();
  // Types into whatever field has the focus, so the console has to take the focus back after each
  // Return. The pause of 15 steps, 0.75 s, keeps two Returns from counting as a double press.
  const auto enter = [&](std::string_view line) {
    if (!line.empty()) Engine::Input::TextTarget()->OnText(line);
    Type(Engine::Key::Return);
    Game.Run(15);
  };
  enter("/me");
  const std::string answer = hint->Text();
  EXPECT_NE(answer, help);
  EXPECT_TRUE(answer.ends_with(")")) << answer;
  // A line that is empty or blank is no command and must not wipe the answer away.
  for (const char* blank : {"", "", " "}) {
    enter(blank);
    EXPECT_EQ(hint->Text(), answer);
  }
  // No Return follows: the first letters are enough to bring the hints for typing back.
  Engine::Input::TextTarget()->OnText("/ti");
  EXPECT_NE(hint->Text(), answer);
}

TEST_F(ScreensTest, TheConsoleHasRoomForTheWholeListOfCommands) {
  Game.Enter();
  UIManager::Instance().Show(PanelType::ConsolePanel);
  Game.Run();
  const Engine::ObjectRef screen = UIManager::Instance().ActivePanel()->Root();
  Engine::FindPart(screen, "Input")->Find<Engine::InputField>()->SetText("/help");
  Engine::FindPart(screen, "Send")->Find<Engine::Button>()->Press();
  Game.Run();
  const auto hints = Engine::FindPart(screen, "Hints")->Find<Engine::ScrollView>();
  hints->ShowBottom();
  Game.Run();
  // ShowBottom would leave a list that is too long at 0. That it stays at 1 means everything fits
  // and there is nothing to scroll.
  EXPECT_EQ(hints->Position().y, 1) << "it would have to be scrolled to its example";
}

TEST_F(ScreensTest, WhoeverQuitsByMistakeIsAsked) {
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::DialogPanel);
  // In the question Escape answers like Cancel, so striking it twice does not quit. Return at the
  // end confirms.
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  Type(Engine::Key::Escape);
  Press("DialogPanel", "Cancel");
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  Type(Engine::Key::Escape);
  Type(Engine::Key::Return);
  Game.Run();
  EXPECT_TRUE(Game.App().IsQuitting());
}

}  // namespace
}  // namespace Qel::Quarvo
