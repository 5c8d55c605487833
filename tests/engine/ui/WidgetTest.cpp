/*
 * Drives the widgets through whole frames of an offscreen application and checks events, layout
 * and drawn pixels. A test shows a screen from XML, which also runs a frame so that places can be
 * read, then sends input and runs more frames to let it take effect. Input goes in either as
 * finished gestures raised on the touch hub or as raw window events, which also put the
 * recognition of clicks and drags to the test. Presses that follow too soon count as double ones,
 * so tests that press repeatedly let frames pass in between.
 */
#include <cmath>
#include <initializer_list>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "engine/ui/Backdrop.h"
#include "engine/ui/Button.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/Image.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Scrollbar.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class WidgetTest : public Testing::Offscreen {
 protected:
  explicit WidgetTest(int pixels = 1) : Offscreen(Options(1440 * pixels, 1080 * pixels)) {}  // a unit

  // The frame that is run here lays the screen out; places read from it afterwards are those a
  // user would see.
  ObjectRef Show(const char* xml) {
    ObjectRef screen = Instantiate(*Template::FromXml("Screen", xml));
    App.RunFrame();
    return screen;
  }
  static Vec2 MiddleOf(const Component& part) { return part.Object().Find<RectNode>()->PixelRect().Center(); }
  // Skips the recognition of gestures, and no frame passes between down and up. Use Move where the
  // raw events matter.
  void Tap(Vec2 pixel) {
    Input::Touches().Down.Raise(0, pixel);
    Input::Touches().Up.Raise(0, pixel, 0.1f);
  }
  // Goes down at the first place, along the others, and up at the last one.
  void Move(bool isMouse, std::initializer_list<Vec2> places) {
    using Kind = RawEvent::Kind;
    const auto send = [&](Kind what, Vec2 place) {
      App.Window()->Received.Raise({.What = what, .Id = 1, .Position = place});
      Run(1);
    };
    send(isMouse ? Kind::PointerDown : Kind::TouchDown, *places.begin());
    // The first place is sent again as a move, so even a press with a single place has a down, a
    // move and an up, and takes three frames.
    for (const Vec2 place : places) send(isMouse ? Kind::PointerMove : Kind::TouchMove, place);
    send(isMouse ? Kind::PointerUp : Kind::TouchUp, *std::prev(places.end()));
  }
  void Run(int frames) {
    for (int i = 0; i < frames; ++i) App.RunFrame();
  }
};

TEST_F(WidgetTest, OfAGroupOneToggleIsOn) {
  ObjectRef screen = Show(R"(
    <Screen><Node name="Group"><Component type="ToggleGroup"/>
      <Toggle name="A" anchor="left" size="300 100" on="true"/><Toggle name="B" anchor="right" size="300 100"/>
    </Node></Screen>)");
  Ref<Toggle> a, b;
  Bind(screen, "Group/A", a);
  Bind(screen, "Group/B", b);
  std::string seen;
  Subscription all[] = {a->Changed.Subscribe([&](bool on) { seen += on ? "A " : "a "; }),
                        b->Changed.Subscribe([&](bool on) { seen += on ? "B " : "b "; })};
  Tap(MiddleOf(*b));
  EXPECT_EQ(seen, "a B ");  // the toggle that goes off comes first
  Tap(MiddleOf(*b));
  EXPECT_EQ(seen, "a B ");  // one toggle of a group stays on
  // Both toggles change here, yet the expectation after the next press shows that neither raised
  // Changed.
  a->SetSilently(true);
  EXPECT_TRUE(a->IsOn() && !b->IsOn());
  Ref<ToggleGroup> group = screen->Find<ToggleGroup>(true);
  // Without this, pressing the toggle that is on does nothing, as the second tap on B showed.
  group->AllowNone = true;
  a->Press();
  EXPECT_EQ(seen, "a B a ");
  EXPECT_FALSE(group->ActiveToggle());
}

// Of three presses in quick succession only the first switches. The toggle begins off and each
// device switches it on and then off, so the mouse leaves it as the finger needs to find it.
TEST_F(WidgetTest, ADoublePressSwitchesOnce) {
  const ObjectRef screen = Show(R"(<Screen><Toggle name="A" anchor="left" size="300 100"/></Screen>)");
  Ref<Toggle> toggle;
  Bind(screen, "A", toggle);
  const Vec2 place = MiddleOf(*toggle);
  constexpr int PAUSE = 30;
  for (const bool isMouse : {true, false})
    for (const bool on : {true, false}) {
      for (int press = 0; press < 3; ++press) {
        Move(isMouse, {place});
        EXPECT_EQ(toggle->IsOn(), on);
      }
      // Ends the series of quick presses. Without the pause, the first press of the next round
      // would count as one more of this series and switch nothing.
      Run(PAUSE);
    }
}

// The pixels of each picture are whole ones of the screen, so that it is larger or smaller than its place.
TEST_F(WidgetTest, TheNotchesOfABarBeginWhereItsPictureEndsInEveryWindow) {
  const ObjectRef screen = Show(R"(<Screen><HudBar name="Bar" anchor="topLeft" position="20 -20" icon="Ui/HudHeart"
    fill="Ui/HudFillHealth"/></Screen>)");
  for (const PixelSize size : {PixelSize{1440, 1080}, {1280, 720}, {1366, 768}, {1024, 768}, {900, 675}, {800, 480}}) {
    App.Window()->SetSize(size);
    Run(2);
    const Bitmap picture = Screen::Capture();
    // The size on the screen of one pixel of the picture: 4 units, rounded to whole screen pixels.
    // At 1440 x 1080, where a unit is a pixel, that is 4.
    const int pixel = int(std::round(4 * Ui::ScaleFactor()));
    const Vec2 heart = MiddleOf(*FindPart(screen, "Icon")->Find<RectNode>());
    // The bar's notches are counted from the right edge of the heart, 6.5 picture pixels from its
    // middle.
    const int y = int(heart.y), end = int(std::round(heart.x + 6.5f * float(pixel)));
    std::string seen;
    // Takes one sample for each picture pixel, from one before the edge to 49 after it. That makes
    // 51 samples: a dark one, then ten times four bright ones and a dark one. A notch that is off
    // by a picture pixel would shift the whole string.
    for (int x = end - pixel; x < end + 50 * pixel; x += pixel) seen += picture.At(x, y).R > 128 ? '#' : '.';
    EXPECT_EQ(seen, ".####.####.####.####.####.####.####.####.####.####.") << size.Width << " x " << size.Height;
  }
}

TEST_F(WidgetTest, HoldsAreNoClicks) {
  ObjectRef screen = Show(R"(<Screen><Button name="A" size="300 100"><Component type="PressHold"/></Button></Screen>)");
  Ref<Button> button = screen->Find<Button>(true);
  Ref<PressHold> hold = screen->Find<PressHold>(true);
  std::string seen;
  Subscription click = button->Clicked.Subscribe([&] { seen += "click "; });
  TouchHub& touches = Input::Touches();
  const Vec2 at = MiddleOf(*button);
  auto press = [&](int frames) {
    touches.Down.Raise(0, at);
    Run(frames);
    touches.Up.Raise(0, at, 0);
  };
  // The hold is as long as the last one below, but without a listener to Held it still ends as a
  // click.
  press(60);
  EXPECT_EQ(seen, "click ");  // nothing listens to holds
  Subscription held = hold->Held.Subscribe([&](float share) {
    seen += share >= 1 ? "whole " : share > 0.4f && share < 0.6f ? "half " : "?";
  });
  // With a listener, 6 frames are still a click, 23 give a share of about a half and 60 a whole
  // one. Held is raised once for a press, and a press that raised it is no click.
  press(6);
  press(23);
  press(60);
  EXPECT_EQ(seen, "click click half whole ");
  touches.Down.Raise(0, at);
  Run(20);
  // A finger that begins to drag gives up its hold: after 50 frames in all there is neither a
  // share nor a click.
  touches.DragBegin.Raise(0, {5, 5}, at);
  touches.DragMove.Raise(0, {5, 5}, Vec2(1));
  Run(30);
  touches.Up.Raise(0, {5, 5}, 1);
  EXPECT_EQ(seen, "click click half whole ");
  touches.Down.Raise(0, at);
  Run(20);
  // The other finger comes and goes in the middle of the hold. The first one still reaches a whole
  // hold after 60 frames, and the second adds no click.
  touches.Down.Raise(1, at);
  touches.Up.Raise(1, at, 0);
  Run(40);
  touches.Up.Raise(0, at, 0);
  EXPECT_EQ(seen, "click click half whole whole ") << "a second finger changes nothing";
}

// Two cells of 200 fit the width of 400, and a row takes 90 and a gap of 10, so three rows or six
// cells fill the height of 300.
TEST_F(WidgetTest, AGridShowsThousandsWithFewCells) {
  ObjectRef screen = Show(R"(<Screen><RecyclingGrid name="List" size="400 300" spacing="0 10">
    <Node name="Content"/><Scrollbar name="Bar" vertical="true"/></RecyclingGrid></Screen>)");
  Ref<RecyclingGrid> grid = screen->Find<RecyclingGrid>(true);
  std::vector<int> filled;
  int recycled = 0;
  Subscription all[] = {grid->CellFilled.Subscribe([&](ObjectRef, int index) {
                          filled.push_back(index);
                          // Calls SetCount from within SetCount. The outer call must neither fill
                          // cells a second time nor put the count back to 6.
                          if (index == 5 && grid->Count() == 6) grid->SetCount(10000);  // loads the next page
                        }),
                        grid->CellRecycled.Subscribe([&](ObjectRef) { ++recycled; })};
  grid->Init(Template::FromXml("Cell", R"(<Node size="200 90"/>)"));
  EXPECT_EQ(grid->Columns(), 2);
  grid->SetCount(6);
  EXPECT_EQ(filled, (std::vector{0, 1, 2, 3, 4, 5}));  // SetCount fills all visible cells at once, each only once
  EXPECT_EQ(grid->Count(), 10000);
  filled.clear();
  grid->ScrollTo(9999, 0);
  EXPECT_EQ(grid->LastVisible(), 9999);
  EXPECT_EQ(filled.back(), 9999);
  // The jump leaves none of the first six entries in view, so all six cells are given back. The
  // limit on the children below shows that they are used again rather than added to.
  EXPECT_EQ(recycled, 6);
  EXPECT_LE(grid->Content()->Object().ChildCount(), 8);
  Run(2);
  EXPECT_EQ(screen->Find<Scrollbar>(true)->Value(), 0);
  EXPECT_EQ(grid->IndexOf(grid->CellAt(9998)), 9998);
  grid->RefillFromStart();
  EXPECT_EQ(grid->FirstVisible(), 0);
  // 6000 units hold 60 rows of 100, with two cells each.
  RectNode::Of(grid->Object()).SetSize({400, 6000});
  Run(2);
  EXPECT_EQ(grid->VisibleCells().size(), 120) << "a high window is full of them";
  grid->ClearCells();
  EXPECT_TRUE(grid->VisibleCells().empty());
}

TEST_F(WidgetTest, AGridScrollsDownOrToTheRight) {
  ObjectRef screen = Show(R"(<Screen><RecyclingGrid name="List" size="400 300"/></Screen>)");
  Ref<RecyclingGrid> grid = screen->Find<RecyclingGrid>(true);
  // Pixel places grow upwards, so the distance down is taken between the upper edges.
  const auto place = [&](int index) {  // of the cell's upper left corner in the view, down
    const Rect cell = grid->CellAt(index)->Find<RectNode>()->PixelRect(),
               view = grid->Object().Find<RectNode>()->PixelRect();
    return Vec2(cell.Min().x - view.Min().x, view.Max().y - cell.Max().y);
  };
  // Two cells of 140 leave 20 of the height of 300, and a gravity of 0.5 puts 10 of them above.
  // Cell 1 lies below cell 0 at 10 + 140 = 150, and cell 2 begins the next column at 20 + 100 + 10
  // = 130.
  grid->SetParams({.IsHorizontal = true, .Around = {.Left = 20, .Right = 30}, .Gravity = 0.5f, .Spacing = {10, 0}});
  grid->Init(Template::FromXml("Cell", R"(<Node size="100 140"/>)"));
  grid->SetCount(21);
  Run(1);
  EXPECT_EQ(grid->Columns(), 2) << "one above the other";
  EXPECT_EQ(place(1), Vec2(20, 150)) << "what is left over lies on both sides";
  EXPECT_EQ(place(2), Vec2(130, 10));
  // The direction has y upwards, so {0, -1} asks for the cell below. Cell 3 is the lower one of
  // its column and has none, which gives -1.
  EXPECT_EQ(grid->Beside(2, {0, -1}), 3);
  EXPECT_EQ(grid->Beside(3, {0, -1}), -1);
  EXPECT_EQ(grid->Beside(3, {-1, 0}), 1);
  // 21 cells make 11 columns, and the content is 20 + 1100 + 100 + 30 = 1250 wide. At its end it
  // is scrolled by 850, so cell 20, which begins at 1120, is seen at 270 and keeps 30 free on its
  // right.
  grid->ScrollTo(20, 0);
  Run(1);
  EXPECT_EQ(place(20), Vec2(270, 10)) << "with its margin";
  EXPECT_EQ(grid->Position(), Vec2(1, 1));

  // Fields that are not named go back to their defaults, so the grid scrolls down again, without
  // margins or gaps.
  grid->SetParams({.CellsPerGroup = 1});
  grid->RefillFromStart();
  Run(1);
  EXPECT_EQ(place(1), Vec2(0, 140));
  EXPECT_EQ(grid->Beside(1, {0, 1}), 0);
}

TEST_F(WidgetTest, CellsThatShareTheRoomOfAGridKeepTheShapeOfTheirPicture) {
  ObjectRef screen = Show(R"(<Screen><RecyclingGrid name="List" size="420 300" sharesRoom="0.5"/></Screen>)");
  Ref<RecyclingGrid> grid = screen->Find<RecyclingGrid>(true);
  // The width of 420 is shared by three cells of 140 instead of two of 150. Each loses 10 in width
  // and, at a share of 0.5, 5 in height, which gives 95. Three rows end at 285, so the fourth is
  // just in view; ten rows make 950.
  grid->Init(Template::FromXml("Cell", R"(<Node size="150 100"/>)"));
  grid->SetCount(30);
  const auto size = [&] { return RectNode::Of(*grid->CellAt(0)).Size(); };
  EXPECT_EQ(grid->Columns(), 3);
  EXPECT_EQ(size(), Vec2(140, 95));
  EXPECT_EQ(grid->LastVisible(), 11) << "a fourth row begins in view";
  grid->ScrollTo(29, 0);
  EXPECT_EQ(grid->Content()->Size().y, 950);
  EXPECT_EQ(grid->LastVisible(), 29);
  RectNode::Of(grid->Object()).SetSize({450, 300});
  Run(2);
  EXPECT_EQ(RectNode::Of(*grid->CellAt(29)).Size(), Vec2(150, 100)) << "there is room for all";
}

TEST_F(WidgetTest, AListThatIsFilledAgainStandsWhereItStoodWithEachEntryInItsCell) {
  ObjectRef screen = Show(R"(<Screen><RecyclingGrid name="List" size="400 300"/></Screen>)");
  Ref<RecyclingGrid> grid = screen->Find<RecyclingGrid>(true);
  grid->Init(Template::FromXml("Cell", R"(<Node size="200 100"/>)"));
  struct Case {
    const char* Name;
    int Scrolled, Count;  // units; entries that are left of 40
    float Offset;
    int First, Pages = 1;
  };
  // 40 entries in two columns are 20 rows or 2000 units, of which 1700 can be scrolled. With 38
  // entries the end would be at 1600, but the list stays at 1700. With 30 the rows end at 1500, so
  // it goes back to 1400 to keep one in view.
  constexpr Case CASES[] = {{"from the middle", 850, 39, 850, 16},
                            {"a last row that has gone stays free", 1700, 38, 1700, 34},
                            {"one row stays in view", 1700, 30, 1400, 28},
                            {"page by page", 1250, 39, 1250, 24, 4}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    grid->RefillFromStart();
    grid->SetCount(40);
    for (int at = 0; at <= c.Scrolled; at += 50) {  // cells change their order
      // The position runs from 1 at the top to 0 at the end, so an offset in units has to be
      // turned round and divided by the 1700 that can be scrolled.
      grid->SetPosition({0, 1 - float(at) / 1700});
      Run(1);
    }
    ASSERT_NEAR(grid->Offset(), c.Scrolled, 0.1f);
    const ObjectRef first = grid->CellAt(c.First);
    const float offset = grid->Offset();
    grid->ClearCells();
    Run(1);
    // The offset is set while the list is still empty and has to last until enough entries are
    // there. Page by page, the counts are 9, 19, 29 and 39, and the first page is far too short
    // for 1250.
    grid->StandAt(offset);
    for (int page = 1; page <= c.Pages; ++page) {
      grid->SetCount(c.Count * page / c.Pages);
      Run(2);
    }
    EXPECT_NEAR(grid->Offset(), c.Offset, 0.1f);
    EXPECT_EQ(grid->FirstVisible(), c.First);
    // In the case of 30 entries, row 14 was out of view before the list was cleared, so there may
    // be no earlier cell to compare.
    if (first) {
      EXPECT_EQ(grid->CellAt(c.First), first);
    }
    grid->ScrollTo(0, 0);
    Run(1);
    EXPECT_EQ(grid->Content()->Size().y, float((c.Count + 1) / 2 * 100)) << "free room goes as soon as it is not seen";
  }
}

TEST_F(WidgetTest, AGridThatIsChangedWhileItFillsShowsWhatIsThereNow) {
  ObjectRef screen = Show(R"(<Screen><RecyclingGrid name="List" size="400 300"/></Screen>)");
  Ref<RecyclingGrid> grid = screen->Find<RecyclingGrid>(true);
  std::string seen;
  char page = 'a';
  Subscription fill = grid->CellFilled.Subscribe([&](ObjectRef, int index) {
    seen += page + std::to_string(index) + " ";
    if (page == 'a' && index == 1) {  // fills the list anew with other cells
      // Has to change before the list is filled again, or cell 1 of the new fill would start yet
      // another one.
      page = 'b';
      grid->ClearCells();
      grid->SetCount(2);
    }
    if (page == 'c') throw std::runtime_error("No such entry");
  });
  grid->Init(Template::FromXml("Cell", R"(<Node size="400 90"/>)"));
  grid->SetCount(2);
  // The outer fill must stop after the inner one; if it went on, b entries would be seen twice.
  EXPECT_EQ(seen, "a0 a1 b0 b1 ");
  page = 'c';
  EXPECT_THROW(grid->RefreshVisible(), std::runtime_error);
  page = 'd';
  grid->RefreshVisible();
  EXPECT_EQ(seen, "a0 a1 b0 b1 c0 d0 d1 ") << "a handler that fails does not end it for good";
}

// What moves on a list is a click, or scrolls it.
TEST_F(WidgetTest, AListTakesOnlyDragsThatScrollIt) {
  struct Case {
    const char* Name;
    bool IsMouse;
    int Height;  // of what the list holds
    Vec2 Way;
    const char* Seen;
  };
  // A mouse that moves by 17 units still clicks and one that moves by 20 scrolls, by the whole way
  // and without a click. Content of 300 fits the view exactly, so there even 40 is a click; it
  // ends within the button, which reaches 50 from its middle.
  constexpr Case CASES[] = {{"a click that slips", true, 900, {0, 17}, "click"},
                            {"a thumb that rolls", false, 900, {4, 4}, "click"},
                            {"a drag with the mouse", true, 900, {0, 20}, "20"},
                            {"a drag with a finger", false, 900, {0, 20}, "20"},
                            {"nothing to scroll", true, 300, {0, 40}, "click"},
                            {"nothing to scroll for a finger", false, 300, {0, 40}, "click"}};
  for (const Case& test : CASES) {
    SCOPED_TRACE(test.Name);
    const ObjectRef screen = Show(R"(<Screen><ScrollView size="400 300" inertia="false">
      <Node name="Content" anchor="stretchTop"><Button name="A" anchor="top" size="400 100"/></Node></ScrollView></Screen>)");
    FindPart(screen, "Content")->Find<RectNode>()->SetSize({0, float(test.Height)});
    Run(1);
    std::string seen;
    const Subscription click = screen->Find<Button>(true)->Clicked.Subscribe([&] { seen += "click"; });
    const Vec2 start = MiddleOf(*screen->Find<Button>(true));
    Move(test.IsMouse, {start, start + test.Way / 2.0f, start + test.Way});
    // The content hangs from the top, so the offset of its upper edge is how far it was scrolled.
    // Zero adds nothing to the text.
    if (const float by = FindPart(screen, "Content")->Find<RectNode>()->OffsetMax().y)
      seen += std::to_string(int(std::round(by)));
    EXPECT_EQ(seen, test.Seen);
    Destroy(screen);
    Run(10);
  }
}

class LargeScreenTest : public WidgetTest {
 protected:
  // Twice the pixels each way for the same layout, so a unit is two pixels.
  LargeScreenTest() : WidgetTest(2) {}
};

TEST_F(LargeScreenTest, AClickSlipsByMorePixels) {
  const ObjectRef screen = Show(R"(<Screen><ScrollView size="400 300" inertia="false">
    <Node anchor="stretchTop" size="0 900"><Button anchor="top" size="400 100"/></Node></ScrollView></Screen>)");
  int clicks = 0;
  const Subscription click = screen->Find<Button>(true)->Clicked.Subscribe([&] { ++clicks; });
  const Ref<ScrollView> list = screen->Find<ScrollView>(true);
  const Vec2 start = MiddleOf(*screen->Find<Button>(true));
  // 30 pixels are 15 units here and still a click, though 20 pixels already scroll on the smaller
  // screen. The 40 pixels further down are 20 units and scroll.
  Move(true, {start, start + Vec2(0, 30)});
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(list->Position().y, 1);
  Run(10);
  Move(true, {start, start + Vec2(0, 40)});
  EXPECT_EQ(clicks, 1);
  EXPECT_LT(list->Position().y, 1);
}

TEST_F(WidgetTest, AClickThatSlipsOverAnEdgeCountsWhereItBegan) {
  const ObjectRef screen = Show(R"(<Screen><HorizontalLayout anchor="centre" size="400 100">
    <Button name="A" preferred="200 100"/><Button name="B" preferred="200 100"/></HorizontalLayout></Screen>)");
  std::string seen;
  std::vector<Subscription> clicks;
  for (const char* name : {"A", "B"})
    clicks.push_back(FindPart(screen, name)->Find<Button>()->Clicked.Subscribe([&seen, name] { seen += name; }));
  const Rect a = FindPart(screen, "A")->Find<RectNode>()->PixelRect();
  // Begins 4 pixels inside the right edge of A, so a slip of 12 ends 8 pixels beyond it, and the
  // click must still go to A and not to B.
  const Vec2 start(a.Max().x - 4, a.Center().y);
  struct Case {
    const char* Name;
    float Farthest, End;  // pixels to the right of where it began
    const char* Seen;
  };
  // Once the pointer was 60 pixels away, a small slip is no longer forgiven: ending 12 away gives
  // nothing, while ending on A itself clicks again.
  constexpr Case CASES[] = {{"steady", 0, 0, "A"},
                            {"slips", 12, 12, "A"},
                            {"is drawn away, so that nothing happens", 60, 60, ""},
                            {"is drawn away and almost back", 60, 12, ""},
                            {"is drawn away and back", 60, 0, "A"}};
  for (const Case& c : CASES) {
    Move(true, {start, start + Vec2(c.Farthest, 0), start + Vec2(c.End, 0)});
    EXPECT_EQ(seen, c.Seen) << c.Name;
    seen.clear();
    Run(15);
  }
}

// A screen may close or another come while the button is down.
TEST_F(WidgetTest, APressOnWhatIsHiddenOrCoveredBeforeItEndsIsNoClick) {
  using Kind = RawEvent::Kind;
  const ObjectRef screen = Show(R"(<Screen><Button name="A" anchor="centre" size="400 100"/>
    <Button name="Above" anchor="centre" size="400 100" active="false"/></Screen>)");
  const ObjectRef a = FindPart(screen, "A"), above = FindPart(screen, "Above");
  int clicks = 0;
  const Subscription click = a->Find<Button>()->Clicked.Subscribe([&] { ++clicks; });
  const Vec2 place = MiddleOf(*a->Find<Button>());
  for (const bool isMouse : {true, false})
    for (const ObjectRef& changed : {a, above}) {
      const auto send = [&](Kind what) {
        App.Window()->Received.Raise({.What = what, .Id = 1, .Position = place});
        Run(2);
      };
      const bool wasActive = changed->IsActive();
      send(isMouse ? Kind::PointerDown : Kind::TouchDown);
      // The same line covers both cases: A, which is shown, is hidden under the pointer, and
      // Above, which is hidden, appears over it. The old state is put back after the release for
      // the next round.
      changed->SetActive(!wasActive);
      send(isMouse ? Kind::PointerUp : Kind::TouchUp);
      changed->SetActive(wasActive);
      EXPECT_EQ(clicks, 0) << (isMouse ? "mouse " : "finger ") << changed->Name;
      Run(30);
    }
}

TEST_F(WidgetTest, ASwipeOverASliderScrollsItsList) {
  const ObjectRef screen = Show(R"(<Screen><ScrollView size="400 300" inertia="false">
    <Node anchor="stretchTop" size="0 900"><Slider anchor="top" size="400 100" max="100" value="10"/></Node></ScrollView></Screen>)");
  const Ref<Slider> slider = screen->Find<Slider>(true);
  const Ref<ScrollView> list = screen->Find<ScrollView>(true);
  const Vec2 start = MiddleOf(*slider);
  for (const bool isMouse : {false, true}) {
    slider->SetValue(10);
    // The first part of the way decides who gets the drag. Up first goes to the list and leaves
    // the slider at 10.
    Move(isMouse, {start, start + Vec2(4, 30), start + Vec2(4, 60)});
    EXPECT_EQ(slider->Value(), 10);
    EXPECT_LT(list->Position().y, 1);
    list->SetPosition({0, 1});
    Run(1);
    // Sideways first goes to the slider for the rest of the drag, so the later 60 upwards do not
    // scroll. It ends 100 right of the middle of a slider 400 wide, at about three quarters of its
    // range.
    Move(isMouse, {start, start + Vec2(30, 4), start + Vec2(100, 60)});
    EXPECT_GT(slider->Value(), 70);
    EXPECT_EQ(list->Position().y, 1);
  }
}

TEST_F(WidgetTest, ASwipeOverASliderChangesNothingInAListThatStays) {
  const ObjectRef screen = Show(R"(<Screen><ScrollView size="400 300">
    <Node anchor="stretchTop" size="0 300"><Slider anchor="top" size="400 100" max="100" value="10"/></Node></ScrollView></Screen>)");
  const Ref<Slider> slider = screen->Find<Slider>(true);
  const Vec2 start = MiddleOf(*slider);
  // The content is as high as the view, so the list cannot use this drag. It must not fall to the
  // slider instead, which would jump from 10 to near its middle, where the finger went down.
  Move(false, {start, start - Vec2(4, 60), start - Vec2(4, 120)});
  EXPECT_EQ(slider->Value(), 10);
}

TEST_F(WidgetTest, TheWheelGoesToWhatItScrolls) {
  const ObjectRef screen = Show(R"(<Screen><Image anchor="stretch"/><ScrollView size="400 300">
    <Node anchor="stretchTop" size="0 900"/></ScrollView></Screen>)");
  float zoomed = 0;
  const Subscription zoom = Input::Touches().Pinch.Subscribe([&](float by) { zoomed += by; });
  // A move comes first because the wheel event carries no place of its own.
  const auto turn = [&](Vec2 place) {
    App.Window()->Received.Raise({.What = RawEvent::Kind::PointerMove, .Position = place});
    App.Window()->Received.Raise({.What = RawEvent::Kind::Wheel, .Delta = {0, -1}});
  };
  turn(MiddleOf(*screen->Find<ScrollView>(true)));
  EXPECT_LT(screen->Find<ScrollView>(true)->Position().y, 1);
  EXPECT_EQ(zoomed, 0);
  turn({50, 50});  // a picture that may be zoomed
  EXPECT_LT(zoomed, 0);
}

TEST_F(WidgetTest, AListThrownWithAFastMouseGoesAsFar) {
  ObjectRef screen = Show(R"(<Screen><ScrollView size="400 300"><Node size="400 9000"/></ScrollView></Screen>)");
  Ref<ScrollView> list = screen->Find<ScrollView>(true);
  const auto speed = [&](int reports) {  // after a drag of 20 pixels a frame
    TouchHub& touches = Input::Touches();
    const Vec2 start = MiddleOf(*list);
    touches.Down.Raise(0, start);
    touches.DragBegin.Raise(0, start + Vec2(0, 20), start);
    for (int i = 0; i < 10 * reports; ++i) {
      // The same 20 pixels a frame come in one report or in sixteen of 1.25. A speed taken from
      // single reports would differ widely; one taken over the frame does not.
      touches.DragMove.Raise(0, start, Vec2(0, 20.0f / float(reports)));
      if (i % reports == reports - 1) Run(1);
    }
    const float thrown = list->Velocity().y;
    touches.Up.Raise(0, start, 1);
    touches.DragEnd.Raise(0, start);
    // Stops the list, so that the next measurement does not begin with the speed of this one.
    list->SetVelocity(Vec2(0));
    return thrown;
  };
  const float slow = speed(1);
  EXPECT_GT(slow, 0);
  EXPECT_NEAR(speed(16), slow, slow * 0.01f);
}

TEST_F(WidgetTest, AListTakesTheRoomOfAHiddenBar) {
  ObjectRef screen = Show(R"(<Screen><ScrollView size="400 300">
    <VerticalLayout name="Content" anchor="stretchTop" size="-60 0" fit="height">
      <Node name="Entry" size="0 200"><Button name="Press" anchor="stretch"/></Node></VerticalLayout>
    <Scrollbar name="Bar" vertical="true" anchor="stretchRight" size="40 0"/></ScrollView></Screen>)");
  Ref<RectNode> content, entry;
  Ref<Control> button, bar;
  Bind(screen, "Content", content);
  Bind(screen, "Entry", entry);
  Bind(screen, "Press", button);
  Bind(screen, "Bar", bar);
  std::string seen;
  const Subscription clicks[] = {button->Clicked.Subscribe([&] { seen += "entry "; }),
                                 bar->Clicked.Subscribe([&] { seen += "bar "; })};
  // The list is 400 wide, so this is 20 from its right edge, in the middle of the bar of 40. It is
  // also 50 below the upper edge and thus on the entry when the bar is hidden.
  const Vec2 atTheRight = MiddleOf(*screen->Find<ScrollView>(true)) + Vec2(180, 100);
  for (const float height : {200.0f, 500.0f, 200.0f}) {
    entry->SetSize({0, height});
    Run(10);  // so that no tap is the second half of a double one
    // The content is 60 narrower than the view while the bar shows. Entries of 200 fit the height
    // of 300, so the bar hides and the content gets the full 400.
    EXPECT_EQ(content->LocalRect().Size().x, height > 300 ? 340 : 400);
    Tap(atTheRight);
  }
  EXPECT_EQ(seen, "entry bar entry ") << "a hidden bar takes no clicks";
}

TEST_F(WidgetTest, AWindowIsAsHighAsItsListAndNeverShrinksWhileItIsShown) {
  ObjectRef screen = Show(R"(
    <Screen>
      <VerticalLayout name="Window" size="400 0" fit="height" mostHeight="500" keepsHeight="true">
        <Node name="Field" preferred="0 100"/>
        <ScrollView flexible="1 1">
          <VerticalLayout name="Content" anchor="stretchTop" fit="height">
            <Node name="A" preferred="0 100"/><Node name="B" preferred="0 100"/><Node name="C" preferred="0 400"/>
          </VerticalLayout>
        </ScrollView>
      </VerticalLayout>
    </Screen>)");
  const ObjectRef window = screen->Child("Window"), a = FindPart(screen, "A"), b = FindPart(screen, "B"),
                  c = FindPart(screen, "C");
  const auto top = [&] { return FindPart(screen, "Field")->Find<RectNode>()->PixelRect().Max().y; };
  struct Case {
    const char* Name;
    bool IsNew, HasA, HasB, HasC;
    float Height, Top;
  };
  // The window is centred at 540, so its top is 540 plus half its height: 790 for 500, 640 for
  // 200, 590 for 100. Growing from 200 to 300 while shown keeps the top at 640, where centring
  // anew would give 690.
  constexpr Case CASES[] = {{"too much", true, true, true, true, 500, 790},
                            {"keeps its height", false, true, false, false, 500, 790},
                            {"opened anew", true, true, false, false, 200, 640},
                            {"grows downwards", false, true, true, false, 300, 640},
                            {"empty", true, false, false, false, 100, 590}};
  for (const Case& test : CASES) {
    SCOPED_TRACE(test.Name);
    // Hiding the window makes it forget the height it kept; otherwise it could not open smaller
    // than before.
    if (test.IsNew) window->SetActive(false);
    a->SetActive(test.HasA), b->SetActive(test.HasB), c->SetActive(test.HasC);
    window->SetActive(true);
    Run(2);
    EXPECT_EQ(window->Find<RectNode>()->PixelRect().Height, test.Height);
    EXPECT_EQ(top(), test.Top);
  }
}

TEST_F(WidgetTest, ADropDownOpensAList) {
  Template::Register("Test/List", [](ObjectRef parent) {
    return Instantiate(
        *Template::FromXml(
            "List", R"(<ScrollView size="100 0"><VerticalLayout anchor="stretchTop" fit="height"/></ScrollView>)"),
        parent);
  });
  Template::Register("Test/Entry", [](ObjectRef parent) {
    return Instantiate(*Template::FromXml("Entry", R"(<Button size="100 80"><Label name="Text"/></Button>)"), parent);
  });
  ObjectRef screen = Show(
      R"(<Screen><DropDown size="300 100" list="Test/List" entry="Test/Entry"><Label name="Text"/></DropDown></Screen>)");
  Ref<DropDown> choice = screen->Find<DropDown>(true);
  choice->SetEntries({"one", "two", "three"});
  std::vector<int> seen;
  Subscription changed = choice->Changed.Subscribe([&](int index) { seen.push_back(index); });
  Tap(MiddleOf(*choice));
  ASSERT_TRUE(choice->IsOpen());
  Run(1);
  // An entry of the open list is found by its index as its name, so this is "two".
  Tap(FindByPath("1")->Find<RectNode>()->PixelRect().Center());
  EXPECT_EQ(seen, std::vector{1});
  EXPECT_FALSE(choice->IsOpen());
  Tap(MiddleOf(*choice));
  Run(1);
  Tap({5, 5});
  EXPECT_FALSE(choice->IsOpen());
  // Raises the event for an index without choosing it, so the selection stays at 1.
  choice->RaiseChanged(2);
  EXPECT_EQ(choice->Selected(), 1);
}

TEST_F(WidgetTest, ABackdropKeepsWhatLayBelowOutOfFocus) {
  ObjectRef below = Show(
      R"(<Screen><Image anchor="stretch" color="#000000"/><Image anchor="stretchLeft" size="720 0" color="#FFFFFF"/></Screen>)");
  Show(R"(<Screen><Backdrop anchor="stretch"/></Screen>)");
  // Gone before the picture is drawn, so what is seen can come only from what the backdrop kept.
  Destroy(below);
  const Bitmap picture = Draw();
  EXPECT_GT(picture.At(20, 500).R, 250);
  EXPECT_LT(picture.At(1400, 500).R, 100);
  // The white half ends at 720. A sharp copy would be white or black there, while a blurred one
  // lies in between.
  const int edge = picture.At(720, 500).R;
  EXPECT_GT(edge, 110);
  EXPECT_LT(edge, 230);
}

TEST_F(WidgetTest, AnImageWithoutRoomShowsNothing) {  // as in an empty bar, whose edges would meet the wrong way round
  // The inner image is inset by 20 in one that is only 10 wide, so its width is below zero. Drawn
  // with its edges swapped, it would put red on the middle of the screen.
  Show(R"(<Screen><Image anchor="stretch" color="#000000"/><Image size="10 400" color="#000000">
            <Image anchor="stretch" inset="20 20 0 0" color="#FF0000"/></Image></Screen>)");
  EXPECT_EQ(Draw().At(720, 540).R, 0);
}

TEST_F(WidgetTest, AMaskCutsWhatLiesInIt) {
  Bitmap half(2, 1);
  // Only the left pixel is filled. Stretched over the shape, which covers 520 to 920, it lets
  // through what lies left of about 720.
  half.Set(0, 0, {255, 255, 255, 255});
  ObjectRef screen = Show(
      R"(<Screen><Image anchor="stretch" color="#000000"/><Image name="Shape" size="400 400"><Component type="Mask" showsPicture="false"/>
                               <Image anchor="stretch" inset="-100" color="#FF0000"/></Image></Screen>)");
  Ref<Image> shape;
  Bind(screen, "Shape", shape);
  shape->SetPicture(Sprite::FromTexture(Texture::Create(half)));
  const Bitmap picture = Draw();
  // The red image reaches 100 beyond the shape on each side, from 420 to 1020, so all three places
  // would be red without the mask. The two inside the shape keep well away from 720, where the
  // halves meet.
  auto isRed = [&](int x) { return picture.At(x, 540).R == 255 && picture.At(x, 540).G == 0; };
  EXPECT_FALSE(isRed(500));  // beside the shape
  EXPECT_TRUE(isRed(560));
  EXPECT_FALSE(isRed(880));  // where the shape is clear
}

}  // namespace
}  // namespace Qel::Engine
