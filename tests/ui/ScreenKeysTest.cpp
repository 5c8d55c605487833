// The mark that leads keys and pads through a screen: where it begins, and where a direction takes it.
#include "ui/framework/ScreenKeys.h"

#include <gtest/gtest.h>

#include "engine/platform/Key.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Control.h"
#include "engine/ui/InputField.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "items/ItemDescription.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IInputController.h"
#include "tests/ui/Hands.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/widgets/Tabs.h"

namespace Qel::Quarvo {
namespace {

// Drives the screens with raw key and pad events, or shows them directly, and checks where the
// mark stands and who gets the keys. Some tests ask ScreenKeys for the first or next control among
// those of the active panel; others look at the mark object itself, whose parent is the control it
// marks. The creative tests add typing, where a key and its text are separate events. Frames must
// run after an event or a change of screen before the result is read.
std::vector<ScreenKeys::Control> Controls() {
  return ScreenKeys::MarkableIn(UIManager::Instance().ActivePanel()->Root());
}

// The name of the row or of the control itself.
std::string NameOf(const ScreenKeys::Control& control) {
  // Having no control gives a name too, so a failed check prints it instead of reading through
  // null.
  if (!control) return "nothing";
  const Engine::SceneObject& object = control->Object();
  return object.Name == "Slider" ? object.Parent()->Name : object.Name;
}

using ScreenKeysTest = SurvivalTest;

TEST_F(ScreenKeysTest, DownLeadsThroughEveryRowOfTheSettings) {
  UIManager::Instance().Show(PanelType::SettingsPanel);
  Game.Run(3);
  ScreenKeys::Control mark = ScreenKeys::FirstOf(Controls());
  std::string way;
  // The name is noted before the step, so five names stand for the start and four moves down. A
  // walk that ends early gives a shorter string and fails.
  for (int step = 0; step < 5 && mark; ++step) {
    way += NameOf(mark) + " ";
    mark = ScreenKeys::NextTo(mark, Controls(), {0, -1});
  }
  EXPECT_EQ(way, "ControlsTab Volume MusicVolume Difficulty CamType ");
}

TEST_F(ScreenKeysTest, TheMarkDoesNotBeginOnTheWayOut) {
  UIManager& screens = UIManager::Instance();
  for (const Engine::Key key : {Engine::Key::J, Engine::Key::E}) {
    using Kind = Engine::RawEvent::Kind;
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(key)});
    Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = uint16_t(key)});
    Game.Run(3);
    EXPECT_NE(NameOf(ScreenKeys::FirstOf(Controls())), "Back") << ToString(screens.ActivePanel()->Type());
    screens.ReturnToMainPanel();
  }
  EffectsPanelOptions effects;  // no effects: the screen has only its Back button
  effects.Effects = Player().PlayerMob()->Effects();
  screens.Show(PanelType::EffectsPanel, std::move(effects));
  Game.Run(3);
  EXPECT_EQ(NameOf(ScreenKeys::FirstOf(Controls())), "Back");
}

TEST_F(ScreenKeysTest, APadSeesItsMarkAsSoonAsAScreenOpens) {
  using Kind = Engine::RawEvent::Kind;
  for (const Kind what : {Kind::PadDown, Kind::PadUp}) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::PadButton::Start), .Id = 1});
    Game.Run(2);
  }
  ASSERT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::GameMenuPanel);
  // One mark serves all screens, so this reference stays in use after the settings are opened, and
  // its parent tells where it went.
  const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
  ASSERT_TRUE(mark && mark->IsActiveInTree());
  EXPECT_EQ(mark->Parent()->Name, "Resume");

  UIManager::Instance().Show(PanelType::SettingsPanel);
  const Engine::ObjectRef body = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Body");
  // Without its body the screen has its way out as the place for the mark. Once the body is back
  // the mark must move on by itself, as no further button is pressed.
  body->SetActive(false);
  UIManager::Instance().RaiseBackClicked();
  UIManager::Instance().Show(PanelType::SettingsPanel);
  Game.Run(2);
  EXPECT_EQ(mark->Parent()->Name, "Back");
  body->SetActive(true);  // as a list that is filled later
  Game.Run(2);
  EXPECT_NE(mark->Parent()->Name, "Back");
}

TEST_F(ScreenKeysTest, TheMarkIsSeenWholeAmongTheCellsOfAList) {
  using Kind = Engine::RawEvent::Kind;
  for (const Engine::PadButton button :
       {Engine::PadButton::Y, Engine::PadButton::Down})  // the backpack, its first cell
    for (const Kind what : {Kind::PadDown, Kind::PadUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(button), .Id = 1});
      Game.Run(3);
    }
  const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
  const auto list = mark->FindAbove<Engine::RecyclingGrid>();
  ASSERT_TRUE(list);
  const Engine::ObjectRef beside = list->CellAt(list->IndexOf(mark) + 1);
  // The mark's right edge may pass the left edge of the next cell by 0.1 pixel at most, which
  // leaves room for rounding.
  EXPECT_LE(Engine::RectNode::Of(*mark).PixelRect().Max().x, Engine::RectNode::Of(*beside).PixelRect().Min().x + 0.1f);
}

TEST_F(ScreenKeysTest, AJourneyGivesTheKeysBackToThePlayer) {
  using Kind = Engine::RawEvent::Kind;
  const auto press = [&](Engine::Key key) {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(key)});
      Game.Run();
    }
  };
  press(Engine::Key::Tab);
  ASSERT_TRUE(UIManager::Instance().HasSeenMark());
  bool isThere = false;
  Player().TeleportToAnotherDimension(DimensionType::Nether, [&] { isThere = true; });
  // Arrival alone is not enough: the key that follows must come when the controls are with the
  // player again, or it would prove nothing.
  Game.RunUntil([&] { return isThere && Game.Locator().InputController()->InGameplay(); });
  press(Engine::Key::Right);
  EXPECT_FALSE(UIManager::Instance().HasSeenMark());
  EXPECT_TRUE(Game.Locator().InputController()->InGameplay());
}

struct CreativeKeysTest : SurvivalTest {
  CreativeKeysTest() : SurvivalTest(GameType::Creative) {}

  // A key types nothing unless its text is given as well, which is sent before the next frame. A
  // repeat sends no KeyUp, since the key is still held down.
  void Press(Engine::Key key, const char* typed = "", bool isRepeat = false) {
    using Kind = Engine::RawEvent::Kind;
    const auto code = uint16_t(key);
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .IsRepeat = isRepeat, .Code = code});
    if (*typed) Game.App().Window()->Received.Raise({.What = Kind::Text, .Text = typed});
    Game.Run();
    if (!isRepeat) Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = code});
    Game.Run();
  }
  // Takes small letters and spaces only: 'c' becomes the key two after A, so the letter keys must
  // be numbered in a row.
  void Write(std::string_view text) {
    for (const char letter : text)
      Press(letter == ' ' ? Engine::Key::Space : Engine::Key(int(Engine::Key::A) + letter - 'a'),
            std::string(1, letter).c_str());
  }
  static PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }
};

TEST_F(CreativeKeysTest, TheMarkDoesNotBeginOnTheHintAboutFurniture) {
  InventoryPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  Game.Run(3);
  // The hint has to be on screen, else the mark could not have begun on it anyway.
  ASSERT_TRUE(
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "SharedFurnitureOverlay")->IsActiveInTree());
  EXPECT_EQ(NameOf(ScreenKeys::FirstOf(Controls())), "Backpack");
}

// The second half of a double Return would mark another place, and the one after it name that, too.
TEST_F(ScreenKeysTest, WhoeverPressesReturnTwiceBehindANameMeansItOnce) {
  // Frames run after the down and again after the up, so 1, 2 and 4 make presses of 2, 4 and 8
  // frames.
  const auto press = [&](Engine::Key key, int frames) {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(key)});
      Game.Run(frames);
    }
  };
  const auto count = [&] {
    return Game.Locator().PositionMarkerManager()->Count(Player().PlayerData().DimensionType, true);
  };
  UIManager& screens = UIManager::Instance();
  PositionMarkerManagerPanelOptions options;
  options.Player = &Player();
  screens.Show(PanelType::PositionMarkerManagerPanel, std::move(options));
  for (const int frames : {1, 2, 4}) {
    // Places from earlier rounds remain, so each round is measured against its own start.
    const int before = count();
    Game.Run(15);
    press(Engine::Key::Return, 3);  // "Add"
    ASSERT_EQ(screens.ActivePanel()->Type(), PanelType::PositionMarkerEditorPanel);
    // Of these six, one has to save the place and close the editor; the others must neither open
    // it again nor add another place.
    for (int i = 0; i < 6; ++i) press(Engine::Key::Return, frames);
    EXPECT_EQ(screens.ActivePanel()->Type(), PanelType::PositionMarkerManagerPanel);
    EXPECT_EQ(count(), before + 1);
  }
}

// The folded packs of furniture fill only the left end of a row, far from their tab, and the quick slots lie below.
TEST_F(CreativeKeysTest, DownFromATabLeadsIntoItsPage) {
  Press(Engine::Key::E);
  const Engine::ObjectRef root = UIManager::Instance().ActivePanel()->Root();
  for (const auto& tab : Engine::FindPart(root, "Tabs")->FindAll<SimpleTab>(false)) {
    tab->Select();
    Game.Run(3);
    // The controls are gathered again for each tab, because choosing it has changed the page.
    const auto next = ScreenKeys::NextTo(tab->Object().Find<Engine::Control>(), Controls(), {0, -1});
    EXPECT_TRUE(next && next->Object().IsInside(*Engine::FindPart(root, "Pages"))) << tab->Object().Name;
  }
}

// A click on what was found takes the cursor away, but the next word is still meant for the search.
TEST_F(CreativeKeysTest, TheCatalogueIsSearchedWordByWordAndClosesWithItsKey) {
  Press(Engine::Key::E);
  dynamic_cast<InventoryPanel&>(*UIManager::Instance().ActivePanel()).SwitchTab(InventoryTab::Search);
  Game.Run(3);
  const Engine::ObjectRef page = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "SearchPage");
  const auto click = [&] {
    Mouse(Game).Press(page->Find<Engine::RecyclingGrid>(true)->CellAt(0));
    Game.Run(10);
  };
  // The second word is typed straight after the click, and must replace "stone" rather than follow
  // it.
  for (const auto& [word, item] : {std::pair("stone", "Stone"), {"red wool", "Red Wool"}}) {
    Write(word);
    // Both words contain an "e", whose key also closes this screen; while a word is being typed it
    // has to count as a letter.
    ASSERT_EQ(Active(), PanelType::InventoryPanel) << word;
    click();
    EXPECT_EQ(GetDescription(*Player().Hotbar()->SelectedItem(), *Game.Locator().LocalizationController()), item);
  }
  const auto field = page->Find<Engine::InputField>(true);
  // A repeat without a fresh press must not begin a new word, so the text stays as it was.
  Press(Engine::Key::W, "w", true);  // held since he walked here
  EXPECT_EQ(field->Text(), "red wool");
  Press(Engine::Key::Digit2, "2");
  // Slots count from 0, so the key 2 chooses slot 1; after the click it goes to the quick slots
  // and not into the search.
  EXPECT_EQ(Player().Hotbar()->SelectedSlot(), 1);
  Press(Engine::Key::E, "e");
  EXPECT_EQ(Active(), PanelType::PlayerHUDPanel);
}

TEST_F(CreativeKeysTest, LettersWithoutACursorGoWhereOneTypesOn) {
  struct Case {
    PanelType Screen;
    const char *Field, *Text;  // that stands there after "ab", the loss of the cursor and "ef"
  };
  // The console goes on with the text it has, "ab" + "ef", while the wiki begins a new search and
  // drops "ab".
  constexpr Case CASES[] = {{PanelType::ConsolePanel, "Input", "abef"}, {PanelType::WikiPanel, "Search", "ef"}};
  for (const Case& c : CASES) {
    UIManager::Instance().Show(c.Screen);
    Game.Run(3);
    const auto field =
        Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), c.Field)->Find<Engine::InputField>();
    field->SetText("");
    field->Focus();
    Write("ab");
    // Takes the cursor away but leaves the text, so the next letters arrive with no field in
    // focus.
    field->EndEdit();
    Game.Run();
    Write("ef");
    EXPECT_EQ(field->Text(), c.Text) << c.Field;
    UIManager::Instance().ReturnToMainPanel();
    Game.Run(3);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
