/*
 * Builds small screens from XML, plays touches, mouse and keys into them and checks what the
 * controls report. Input enters on two levels: a test either raises events of the TouchHub itself
 * or sends raw events through the window. Handlers run inside the raise, so many results can be
 * read at once, while layout, lists in motion and collected reports need a frame. Much of the code
 * deals with time between presses, which is counted in frames of 1/30 s; tests that press
 * repeatedly let some frames pass between cases, or the first press of one case would count as a
 * repetition of the last.
 */
#include <cmath>
#include <tuple>

#include "engine/frame/Time.h"
#include "engine/frame/VirtualClock.h"
#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Window.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Ui.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"
#include "tests/support/Picture.h"

namespace Qel::Engine {
namespace {

// The colour tag is escaped so that the XML parser hands it on as text. The label then reads it as
// rich text.
constexpr const char* WORLD_SCREEN = R"(
  <Screen name="NewWorld">
    <Image anchor="stretch" color="#78AEEF" touch="false"/>
    <Window name="Frame" style="Narrow" size="1000 0" title="New world">
      <Label text="A name for the world, and a number from which its land grows. Leave it empty for a &lt;color=#B3201F&gt;surprise&lt;/color&gt;."/>
      <InputField name="Name" placeholder="Name"/>
      <InputField name="Seed" placeholder="Seed" kind="integer" limit="9"/>
      <HorizontalLayout name="Buttons" spacing="40">
        <Button name="Back" text="Back"/>
        <Button name="Create" style="Main" text="Create"/>
      </HorizontalLayout>
    </Window>
  </Screen>)";

class ScreenTest : public Testing::Offscreen {
 protected:
  ScreenTest() : Offscreen(Options(1280, 720)) {}

  // The frame lays the new screen out. Without it the rectangles that MiddleOf() reads would not
  // have their places yet.
  ObjectRef Show(const char* xml) {
    ObjectRef screen = Instantiate(*Template::FromXml("Screen", xml));
    App.RunFrame();
    return screen;
  }
  // The result is in pixels of the window, as touches are. The part's object must have a RectNode
  // of its own.
  static Vec2 MiddleOf(const Component& part) { return part.Object().Find<RectNode>()->PixelRect().Center(); }
  // Finger 0 goes down and up at the same place without a frame in between, so a click has been
  // reported when this returns. It goes past the window's raw events.
  void Tap(Vec2 pixel) {
    Input::Touches().Down.Raise(0, pixel);
    Input::Touches().Up.Raise(0, pixel, 0.1f);
  }
  // Sends the key alone. A letter that is to appear in a field needs the text event as well, which
  // the other Type() sends.
  void Type(Key key) {
    App.Window()->Received.Raise({.What = RawEvent::Kind::KeyDown, .Code = static_cast<uint16_t>(key)});
    App.Window()->Received.Raise({.What = RawEvent::Kind::KeyUp, .Code = static_cast<uint16_t>(key)});
  }
  void Type(const char* text) { App.Window()->Received.Raise({.What = RawEvent::Kind::Text, .Text = text}); }
};

TEST_F(ScreenTest, APanelWithLabelsFieldsAndButtons) {
  ObjectRef screen = Show(WORLD_SCREEN);
  Ref<InputField> name;
  Bind(screen, "Name", name);
  // One field is filled and the other left empty, so the picture shows both a text and a
  // placeholder.
  name->SetText("Grüne Hügel");
  Testing::ExpectPicture(Draw(), "engine/pictures/screen");
}

TEST_F(ScreenTest, ClicksNeedPressAndReleaseOnTheSameControl) {
  ObjectRef screen = Show(R"(
    <Screen><Button name="A" anchor="left" size="300 100"/><Button name="B" anchor="right" size="300 100"/></Screen>)");
  Ref<Button> a, b;
  Bind(screen, "A", a);
  Bind(screen, "B", b);
  std::string seen;
  Subscription all[] = {a->Up.Subscribe([&](int, Vec2) { seen += "up "; }), a->Clicked.Subscribe([&] { seen += "A "; }),
                        a->Exited.Subscribe([&] { seen += "exit "; }), b->Clicked.Subscribe([&] {
                          seen += "B ";
                          Destroy(screen);  // a click may close its own screen
                        })};
  Tap(MiddleOf(*a));
  // Up is reported before the click that follows from it.
  EXPECT_EQ(seen, "up A ");
  TouchHub& touches = Input::Touches();
  touches.Down.Raise(0, MiddleOf(*a));
  EXPECT_TRUE(a->IsPressed());
  touches.DragBegin.Raise(0, MiddleOf(*b), MiddleOf(*a));
  // The finger has moved onto B, so A is no longer pressed. Lifting it there clicks neither: A has
  // lost the press and B never had it.
  touches.DragMove.Raise(0, MiddleOf(*b), Vec2(1));
  EXPECT_FALSE(a->IsPressed());
  touches.Up.Raise(0, MiddleOf(*b), 1);
  EXPECT_EQ(seen, "up A exit up ");
  seen.clear();
  // This press goes through the window, because it is the window's loss of focus that has to end
  // it. A gets exit and up, but no click.
  App.Window()->Received.Raise({.What = RawEvent::Kind::TouchDown, .Position = MiddleOf(*a)});
  App.Window()->Received.Raise({.What = RawEvent::Kind::FocusLost});
  EXPECT_EQ(seen, "exit up ") << "the system has ended the touch";
  a->SetInteractable(false);
  Tap(MiddleOf(*a));
  EXPECT_EQ(seen, "exit up ");
  // A press by code clicks even a control that is switched off for fingers, and it reports no up.
  a->Press();
  // The place is kept because B is gone after its click, and with it the rectangle that MiddleOf()
  // would read.
  Vec2 there = MiddleOf(*b);
  EXPECT_TRUE(Ui::IsOver(there));
  Tap(there);
  EXPECT_EQ(seen, "exit up A B ");
  EXPECT_FALSE(Ui::IsOver(there));
}

// The second half of a double tap presses nothing on the screen that the first half has opened.
TEST_F(ScreenTest, ATapThatOpensAScreenIsNotCountedThereAgain) {
  struct Case {
    const char* Name;
    bool IsMouse, OpensScreen, LeadsBack;
    float Aside;  // units
    int Frames;   // of 1/30 s between the two taps
    double Halt;  // s that the first one lasts longer
    const char* Seen;
  };
  // Both time and distance decide. After 4 frames, 0.13 s, a second press is still half of a
  // double one, after 10 frames, 0.33 s, it is not. A mouse may move 10 units in between but not
  // 60, while a finger may roll by 60 but not by 200. Ways out and presses on the same screen are
  // exempt.
  constexpr Case CASES[] = {{"a double tap", false, true, false, 0, 4, 0, "A "},
                            {"a double click", true, true, false, 10, 4, 0, "A "},
                            {"a screen that is slow to open", false, true, false, 0, 2, 1, "A "},
                            {"a slow machine", false, true, false, 0, 6, 1, "A B "},
                            {"a finger that rolls", false, true, false, 60, 4, 0, "A "},
                            {"quick clicks beside each other", true, true, false, 60, 4, 0, "A B "},
                            {"another place", false, true, false, 200, 4, 0, "A B "},
                            {"a tap later", false, true, false, 0, 10, 0, "A B "},
                            {"back and back again", false, true, true, 0, 4, 0, "A B "},
                            {"on the same screen, as in a shop", false, false, false, 0, 4, 0, "A A "}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const ObjectRef first = Show(R"(<Screen><Button name="A" size="600 600"/></Screen>)");
    const ObjectRef second = Show(R"(<Screen><Button name="B" size="600 600"/></Screen>)");
    Ref<Button> a, b;
    Bind(first, "A", a);
    Bind(second, "B", b);
    // Marks both buttons as leading back, in which case the second of two quick taps counts on the
    // new screen.
    a->IsWayOut = b->IsWayOut = c.LeadsBack;
    second->SetActive(false);
    Ui::SetFront(first);
    std::string seen;
    const Subscription clicks[] = {a->Clicked.Subscribe([&] {
                                     seen += "A ";
                                     if (!c.OpensScreen) return;
                                     // The second screen opens inside the click, so it already
                                     // lies below the finger when the next tap comes.
                                     second->SetActive(true);
                                     Ui::SetFront(second);
                                   }),
                                   b->Clicked.Subscribe([&] { seen += "B "; })};
    const auto press = [&](Vec2 at) {
      using Kind = RawEvent::Kind;
      for (const Kind what :
           {c.IsMouse ? Kind::PointerDown : Kind::TouchDown, c.IsMouse ? Kind::PointerUp : Kind::TouchUp})
        App.Window()->Received.Raise({.What = what, .Id = 1, .Position = at});
    };
    const Vec2 place = MiddleOf(*a);
    press(place);
    // Moves the clock on by the halt without running frames. A second that was lost in opening the
    // screen doesn't count as a pause: 2 frames after it the next tap is still refused, 6 frames
    // after it the tap is taken.
    Time::FollowVirtualClock(Time::Real() + c.Halt);
    for (int i = 0; i < c.Frames; ++i) App.RunFrame();
    // The distance is given in units of the screen, but events carry pixels.
    press(place + Vec2(c.Aside * Ui::ScaleFactor(), 0));
    EXPECT_EQ(seen, c.Seen);
    Destroy(first);
    Destroy(second);
    // Ten frames are a third of a second, enough for the next case to start with a fresh first
    // tap.
    for (int i = 0; i < 10; ++i) App.RunFrame();
  }
}

TEST_F(ScreenTest, WhoeverPressesOnAndOnIsHeardAfterAPause) {
  struct Case {
    const char* Name;
    bool IsQuick, Swipes;
    int Heard;  // of ten taps
  };
  // The taps follow each other without a pause. An ordinary button refuses all ten, because each
  // of them comes too soon after the one before. A quick button refuses just the first, which
  // might be the second half of the tap that opened the screen.
  constexpr Case CASES[] = {{"a button that has come below the finger", false, false, 0},
                            {"a button for moving there", true, false, 9},
                            {"he has turned the view before", false, true, 10}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const ObjectRef first = Show(R"(<Screen><Button name="A" size="600 600"/></Screen>)");
    const ObjectRef second = Show(R"(<Screen><Button name="B" size="600 600"/></Screen>)");
    Ref<Button> a, b;
    Bind(first, "A", a);
    Bind(second, "B", b);
    second->SetActive(false);
    b->IsQuick = c.IsQuick;
    Ui::SetFront(first);
    int heard = 0;
    const Subscription clicks[] = {a->Clicked.Subscribe([&] {
                                     first->SetActive(false);
                                     second->SetActive(true);
                                     Ui::SetFront(second, true);
                                   }),
                                   b->Clicked.Subscribe([&] { ++heard; })};
    const Vec2 place = MiddleOf(*a);
    // One event and three frames. A tap is two of these, so the finger is down for 0.1 s and up
    // for 0.1 s.
    const auto send = [&](RawEvent::Kind what, Vec2 at) {
      App.Window()->Received.Raise({.What = what, .Id = 1, .Position = at});
      for (int i = 0; i < 3; ++i) App.RunFrame();  // 0.1 s
    };
    const auto tap = [&] {
      send(RawEvent::Kind::TouchDown, place);
      send(RawEvent::Kind::TouchUp, place);
    };
    tap();
    // A swipe of 200 pixels between the opening tap and the others shows that the player has seen
    // the new screen, so the ten taps that follow are heard in full.
    if (c.Swipes) {
      send(RawEvent::Kind::TouchDown, place);
      for (const int way : {100, 200}) send(RawEvent::Kind::TouchMove, place + Vec2(way, 0));
      send(RawEvent::Kind::TouchUp, place + Vec2(200, 0));
    }
    for (int i = 0; i < 10; ++i) tap();
    EXPECT_EQ(heard, c.Heard);
    // After a pause of a third of a second the same button takes a tap again, whatever was refused
    // before.
    for (int i = 0; i < 10; ++i) App.RunFrame();
    tap();
    EXPECT_EQ(heard, c.Heard + 1);
    Destroy(first);
    Destroy(second);
    for (int i = 0; i < 10; ++i) App.RunFrame();
  }
}

// What has only now come below the finger or pointer is not pressed by the second half of a double press.
TEST_F(ScreenTest, ADoublePressDoesNotReachWhatHasMovedThere) {
  struct Case {
    const char* Name;
    bool IsPlaying, IsInList, IsSwipe;
    const char* Seen;
  };
  // After A's click B lies where A was. On an ordinary page the next tap is dropped, but it counts
  // while playing and for entries of a recycling list. A swipe is no press of A, so the tap after
  // it is a first one.
  constexpr Case CASES[] = {{"a page that folds", false, false, false, "A "},
                            {"buttons for moving take turns", true, false, false, "A B "},
                            {"an entry in another cell of its list", false, true, false, "A B "},
                            {"quick swipes", false, false, true, "B "}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const ObjectRef screen =
        Show(R"(<Screen><RecyclingGrid size="600 600"><Node name="List" size="600 600"/></RecyclingGrid>
      <Button name="A" size="400 100"/><Button name="B" position="0 -200" size="400 100"/></Screen>)");
    Ref<Button> a, b;
    Bind(screen, "A", a);
    Bind(screen, "B", b);
    // Both buttons become entries of the grid's list. Being inside it is what makes the difference
    // for the third case.
    if (c.IsInList)
      for (const Ref<Button>& button : {a, b}) button->Object().SetParent(FindPart(screen, "List"), false);
    Ui::SetFront(screen, c.IsPlaying);
    App.RunFrame();
    const Vec2 place = MiddleOf(*a);
    std::string seen;
    // Hides A and puts B in its place, which is the middle of the screen.
    const auto makeWay = [&] {
      a->Object().SetActive(false);
      b->Object().Find<RectNode>()->SetAnchoredPosition({0, 0});
    };
    const Subscription clicks[] = {a->Clicked.Subscribe([&] {
                                     seen += "A ";
                                     makeWay();
                                   }),
                                   b->Clicked.Subscribe([&] { seen += "B "; })};
    if (c.IsSwipe) {
      const Subscription drags = a->DragBegan.Subscribe([](int, Vec2) {});
      Input::Touches().Down.Raise(0, place);
      // At this window size 50 pixels are 75 units, and A reaches 50 units from its middle, so the
      // finger is lifted outside of it. No click of A is expected.
      Input::Touches().DragBegin.Raise(0, place + Vec2(0, 50), place);
      Input::Touches().Up.Raise(0, place + Vec2(0, 50), 0.1f);
      Input::Touches().DragEnd.Raise(0, place + Vec2(0, 50));
      // The swipe clicks nothing that could move the buttons, so the test moves them itself.
      makeWay();
    } else {
      Tap(place);
    }
    // Three frames, 0.1 s, make the next tap a quick second one.
    for (int i = 0; i < 3; ++i) App.RunFrame();
    Tap(place);
    EXPECT_EQ(seen, c.Seen);
    Destroy(screen);
    for (int i = 0; i < 10; ++i) App.RunFrame();
  }
}

TEST_F(ScreenTest, AFingerPressesWhatItMissesByAMillimetre) {
  struct Case {
    const char* Name;
    bool IsMouse;
    Vec2 Down, Up;  // mm from the upper right corner of A, which is 53 mm wide; 3 mm to the right of it lies B
    const char* Seen;
    bool IsExact = false;  // B
  };
  // Heights count upwards from the corner, so -5 lies 5 mm below the upper edge. A miss of 1.5 mm
  // still reaches A and one of 2.5 mm does not. In the gap of 3 mm the nearer button wins: 1 mm
  // from A is 2 mm from B. If the nearer one is exact, neither gets the press.
  constexpr Case CASES[] = {{"just above", false, {-5, 1.5f}, {-5, 1.5f}, "A "},
                            {"too far above", false, {-5, 2.5f}, {-5, 2.5f}, ""},
                            {"between the two", false, {1, -5}, {1, -5}, "A "},
                            {"nearer to the other one", false, {2, -5}, {2, -5}, "B "},
                            {"lifted beside it", false, {-1, -5}, {1, -5}, "A "},
                            {"nearer to one that deletes", false, {2, -5}, {2, -5}, "", true},
                            {"in the empty part of a pad", false, {-54, -5}, {-54, -5}, "A "},
                            {"the mouse is exact", true, {1, -5}, {1, -5}, ""}};
  // An inch has 25.4 mm, so this is the number of pixels in a millimetre.
  const float mm = App.Window()->PixelsPerInch() / 25.4f;
  const ObjectRef screen =
      Show(R"(<Screen><Control yields="true" position="-300 0" size="300 200"/><Button name="A" size="300 200"/>
        <Button name="B" size="300 200"/></Screen>)");
  Ref<Button> a, b;
  Bind(screen, "A", a);
  Bind(screen, "B", b);
  // The middles of two buttons 300 units wide are 300 apart when they touch. The 3 mm are added in
  // units, hence the division by the scale.
  b->Object().Find<RectNode>()->SetAnchoredPosition({300 + 3 * mm / Ui::ScaleFactor(), 0});
  App.RunFrame();
  // The upper right corner, from which the places of the cases are measured.
  const Vec2 corner = a->Object().Find<RectNode>()->PixelRect().Max();
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    b->IsExact = c.IsExact;
    std::string seen;
    const Subscription clicks[] = {a->Clicked.Subscribe([&] { seen += "A "; }),
                                   b->Clicked.Subscribe([&] { seen += "B "; })};
    const Subscription press = a->Down.Subscribe([&](int, Vec2 place) {
      // The finger may have missed A, but the place it reports is moved inside A's rectangle.
      EXPECT_TRUE(a->Object().Find<RectNode>()->PixelRect().Contains(place)) << "arrows of a pad ask where";
    });
    using Kind = RawEvent::Kind;
    const auto send = [&](Kind what, Vec2 place) {
      App.Window()->Received.Raise({.What = what, .Id = 1, .Position = corner + place * mm});
    };
    send(c.IsMouse ? Kind::PointerDown : Kind::TouchDown, c.Down);
    // The first character of Seen is zero when no button is expected, and then the place must not
    // count as one over the screen either.
    EXPECT_EQ(Ui::IsOver(corner + c.Down * mm), *c.Seen != 0) << "else the world takes it, too";
    send(c.IsMouse ? Kind::PointerMove : Kind::TouchMove, c.Up);
    send(c.IsMouse ? Kind::PointerUp : Kind::TouchUp, c.Up);
    EXPECT_EQ(seen, c.Seen);
  }
}

// A tap on one control, and quickly another one on the second: which of several quick presses that is.
TEST_F(ScreenTest, AControlKnowsWhichOfSeveralQuickPressesItGets) {
  enum class With { Tap, RightButton, Key };
  enum class Then { Stays, Goes, Scrolls };  // what the first control does; after the last two the second lies there
  using enum With;
  using enum Then;
  struct Case {
    const char* Name;
    With First, Second;
    bool IsOther;  // the second press meets another control
    Then FirstOne;
    int Frames;  // of 1/30 s between the presses
    int Count;
  };
  // Four frames keep two presses together and ten part them. The kind of press must be the same,
  // and so must the place: another control continues the count if it has come to where the first
  // one was. With keys, an entry that scrolls there while the old one still exists starts again at
  // 1.
  constexpr Case CASES[] = {{"a double tap", Tap, Tap, false, Stays, 4, 2},
                            {"two right clicks", RightButton, RightButton, false, Stays, 4, 2},
                            {"a key twice", Key, Key, false, Stays, 4, 2},
                            {"with pauses", Tap, Tap, false, Stays, 10, 1},
                            {"left, then right", Tap, RightButton, false, Stays, 4, 1},
                            {"one beside the other", Tap, Tap, true, Stays, 4, 1},
                            {"what has come to that place", Tap, Tap, true, Goes, 4, 2},
                            {"what has come there, by keys", Key, Key, true, Goes, 4, 2},
                            {"the next entry of a list that follows the keys", Key, Key, true, Scrolls, 4, 1}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    const ObjectRef screen = Show(R"(<Screen>
      <Button name="A" size="80 80"><Component type="PressHold"/></Button>
      <Button name="B" position="80 0" size="80 80"><Component type="PressHold"/></Button></Screen>)");
    Ref<Button> a, b;
    Bind(screen, "A", a);
    Bind(screen, "B", b);
    Ui::SetFront(screen, true);
    int count = 0;
    // Presses the button in one of three ways and returns the number it gives the press. That
    // number has to be read inside the handlers, because it falls back to 1 afterwards. Clicked
    // and Held are both heard, since the ways do not report through the same one.
    const auto press = [&](With with, const Ref<Button>& button) {
      count = 0;
      const Subscription clicks = button->Clicked.Subscribe([&] { count = button->Repeat(); });
      const Subscription holds =
          button->Object().Find<PressHold>()->Held.Subscribe([&](float) { count = button->Repeat(); });
      // The enumerator Tap hides the method of the same name here, hence the this.
      if (with == With::Tap) this->Tap(MiddleOf(*button));
      if (with == RightButton) Input::PressedAside.Raise(MiddleOf(*button));
      if (with == Key) Ui::PressKey(button), Ui::ReleaseKey();
      return count;
    };
    EXPECT_EQ(press(c.First, a), 1);
    // The buttons are 80 wide, so moving both by 80 to the left puts B exactly where A was. A
    // stays alive when scrolling and is switched off when it goes.
    if (c.FirstOne != Stays) {
      a->Object().SetActive(c.FirstOne == Scrolls);
      a->Object().Find<RectNode>()->SetAnchoredPosition({-80, 0});
      b->Object().Find<RectNode>()->SetAnchoredPosition({0, 0});
    }
    for (int i = 0; i < c.Frames; ++i) App.RunFrame();
    const Ref<Button>& second = c.IsOther ? b : a;
    EXPECT_EQ(press(c.Second, second), c.Count);
    // A further press without a pause must raise the count by one, also where the second one has
    // started afresh.
    EXPECT_EQ(press(c.Second, second), c.Count + 1);
    EXPECT_EQ(second->Repeat(), 1) << "no press is under way";
    Destroy(screen);
    for (int i = 0; i < 10; ++i) App.RunFrame();
  }
}

TEST_F(ScreenTest, FieldsTakeWhatTheyAllow) {
  ObjectRef screen = Show(R"(
    <Screen>
      <InputField name="Text" anchor="top" size="600 100" limit="5"/>
      <InputField name="Number" anchor="centre" size="600 100" kind="decimal"/>
      <Button name="Ok" anchor="bottom" size="600 100"/>
    </Screen>)");
  Ref<InputField> text, number;
  Ref<Button> ok;
  Bind(screen, "Text", text);
  Bind(screen, "Number", number);
  Bind(screen, "Ok", ok);
  std::string seen;
  Subscription all[] = {text->TextChanged.Subscribe([&](const std::string& now) { seen += now + " "; }),
                        text->EditEnded.Subscribe([&](const std::string& now) { seen += "end:" + now + " "; }),
                        ok->Clicked.Subscribe([&] { seen += "ok "; })};
  // The validator sees a letter together with the index it would get, and returns the letter to
  // take instead.
  text->Validator = [](const std::string&, int index, char32_t letter) {
    return index == 0 && letter == 'a' ? U'Ä' : letter;
  };
  Tap(MiddleOf(*text));
  EXPECT_TRUE(text->HasFocus());
  // The a becomes Ä. Left then puts the cursor behind it, and Backspace removes it, which leaves
  // "b".
  Type("ab");
  Type(Key::Left);
  Type(Key::Backspace);
  // One letter is there and five are allowed, so x, y, z and u go in before the b, and v and w are
  // dropped.
  Type("xyzuvw");
  Tap(MiddleOf(*ok));
  // The text is reported once for a whole piece of input. Tapping the button ends the editing
  // before the click is heard, so a handler of the button finds the text finished.
  EXPECT_EQ(seen, "Äb b xyzub end:xyzub ok ");
  Tap(MiddleOf(*number));
  // The letter, the second point and the minus that is not in front are refused, and the rest is
  // kept: "-1.50".
  Type("-1a.5.0-");
  EXPECT_EQ(number->Text(), "-1.50");
  App.RunFrame();
  EXPECT_FALSE(Input::IsDown(Input::Action("Jump")));
  // In a field of one line Return ends the editing.
  Type(Key::Return);
  EXPECT_FALSE(number->HasFocus());
}

TEST_F(ScreenTest, TextCanBeMarkedAndReplaced) {
  ObjectRef screen = Show(R"(<Screen><InputField name="Text" anchor="centre" size="900 300" kind="lines"/></Screen>)");
  Ref<InputField> field;
  Bind(screen, "Text", field);
  field->SetText("green hills\nblue lakes");
  App.RunFrame();
  // Types keys while another one is held down. The held key is released at the end, or it would
  // change the input that follows.
  auto with = [&](Key held, std::initializer_list<Key> keys) {
    App.Window()->Received.Raise({.What = RawEvent::Kind::KeyDown, .Code = static_cast<uint16_t>(held)});
    for (Key key : keys) Type(key);
    App.Window()->Received.Raise({.What = RawEvent::Kind::KeyUp, .Code = static_cast<uint16_t>(held)});
  };
  field->Focus();
  // From the end of the text this goes back over one word, to the start of "lakes". Shift and End
  // then mark it.
  with(Key::LeftCtrl, {Key::Left});
  with(Key::LeftShift, {Key::End});
  with(Key::LeftCtrl, {Key::C});
  EXPECT_EQ(App.Window()->Clipboard(), "lakes");
  Type("seas");
  EXPECT_EQ(field->Text(), "green hills\nblue seas");
  Type(Key::Home);
  Type(Key::Down);
  // Removes "blue " together with its space and puts the copied "lakes" in front of "seas".
  with(Key::LeftCtrl, {Key::Delete, Key::V});
  EXPECT_EQ(field->Text(), "green hills\nlakesseas");
  App.Window()->Received.Raise({.What = RawEvent::Kind::Keymap, .Text = "QBCDEFGHIJKL,NOPARSTUVZXYW"});  // a French one
  // The string names the letters on the keys from A to Z. An A stands at the place of Q, so this
  // is Ctrl+A, which marks the whole text for the copy.
  with(Key::LeftCtrl, {Key::Q, Key::C});
  EXPECT_EQ(App.Window()->Clipboard(), field->Text());
  Type(Key::End);

  // Selects text with the pointer: from inside the first word to the end of its line, and a word by two quick presses.
  const Rect place = field->Object().Find<RectNode>()->PixelRect();
  // Heights grow upwards, so 10 pixels below the upper edge is the first line, and 30 pixels from
  // the left is behind its first letter.
  const Vec2 start(place.X + 30, place.Max().y - 10), far(place.Max().x - 10, start.y);
  TouchHub& touches = Input::Touches();
  touches.Down.Raise(0, start);
  touches.DragBegin.Raise(0, far, start);
  touches.DragMove.Raise(0, far, far - start);
  touches.Up.Raise(0, far, 1);
  touches.DragEnd.Raise(0, far);
  // The drag has marked "reen hills". The letter replaces it, which leaves "go".
  Type("o");
  EXPECT_EQ(field->Text(), "go\nlakesseas");
  Draw(15);  // so the next press does not count as a quick second one
  // Two quick taps mark the word below them, so the text typed next replaces "go".
  Tap(start);
  Tap(start);
  Type("we");
  EXPECT_EQ(field->Text(), "we\nlakesseas");
}

TEST_F(ScreenTest, WhatIsComposedStandsAtTheCaretUntilItIsFinished) {
  ObjectRef screen = Show(R"(<Screen><InputField name="Text" anchor="centre" size="900 100"/></Screen>)");
  Ref<InputField> field;
  Bind(screen, "Text", field);
  // The label inside the field shows the unfinished syllable as well, while the field's own text
  // leaves it out until it is finished.
  const auto label = FindPart(screen, "Text/Area/Text")->Find<Label>();
  // Replaces what is being composed, as an input method does while a syllable grows.
  auto compose = [&](const char* syllable) {
    App.Window()->Received.Raise({.What = RawEvent::Kind::Composing, .Text = syllable});
    App.RunFrame();
  };
  field->SetText("ab");
  field->Focus();
  // End and Left put the cursor between the two letters, where the syllable has to appear.
  Type(Key::End);
  Type(Key::Left);
  compose("ㅎ");
  compose("하");
  EXPECT_EQ(label->Text(), "a하b");
  EXPECT_EQ(field->Text(), "ab");
  Type("한");
  EXPECT_EQ(label->Text(), "a한b");
  EXPECT_EQ(field->Text(), "a한b");
  compose("ㄱ");
  // Ending the edit takes the unfinished syllable over into the text instead of dropping it.
  field->EndEdit();
  EXPECT_EQ(label->Text(), "a한ㄱb");
  EXPECT_EQ(field->Text(), "a한ㄱb");
}

// Input methods send what they have composed once more, or not, when something else than they has ended it.
TEST_F(ScreenTest, WhatIsComposedIsTakenOnce) {
  ObjectRef screen = Show(R"(
    <Screen>
      <InputField name="Name" anchor="centre" size="900 100"/>
      <InputField name="Other" anchor="top" size="900 100"/>
      <Button name="Ok" anchor="bottom" size="300 100"/>
    </Screen>)");
  Ref<InputField> name, other;
  Ref<Button> ok;
  Bind(screen, "Name", name);
  Bind(screen, "Other", other);
  Bind(screen, "Ok", ok);
  auto send = [&](RawEvent::Kind what, const char* text) {
    App.Window()->Received.Raise({.What = what, .Text = text});
  };
  const Rect place = name->Object().Find<RectNode>()->PixelRect();
  struct Case {
    const char* What;
    std::function<void()> End;
    const char *Name, *Other;
  };
  // In these cases something ends the composing while 한 is unfinished. The syllable must stay in
  // Name, and the x typed afterwards goes to wherever the cursor is then: nowhere after the
  // button, into the other field, before the text, or behind it when the window has lost the
  // focus.
  const Case cases[] = {{"a button", [&] { Tap(MiddleOf(*ok)); }, "나한", ""},
                        {"another field", [&] { Tap(MiddleOf(*other)); }, "나한", "x"},
                        {"the beginning of the same field",
                         [&] {
                           Tap({place.X + 5, place.Center().y});
                         },
                         "x나한", ""},
                        {"another window", [&] { send(RawEvent::Kind::FocusLost, ""); }, "나한x", ""}};
  for (const Case& c : cases)
    for (const bool isSentAgain : {false, true}) {
      name->SetText("나");
      other->SetText("");
      name->Focus();
      Type(Key::End);
      // This syllable is still unfinished when the case ends it.
      send(RawEvent::Kind::Composing, "한");
      c.End();
      send(RawEvent::Kind::Composing, "");
      // The field has already taken the syllable, so this repetition must not add it a second
      // time.
      if (isSentAgain) send(RawEvent::Kind::Text, "한");
      // The x comes as a key and as text, as from a keyboard. It must arrive even right after a
      // repetition has been dropped.
      Type(Key::X);
      Type("x");
      EXPECT_EQ(name->Text(), c.Name) << c.What << isSentAgain;
      EXPECT_EQ(other->Text(), c.Other) << c.What << isSentAgain;
      for (const auto& field : {name, other}) field->EndEdit();
      Draw(15);  // so the next press does not count as a quick second one
    }
  // A key that ends it comes first, and what was composed may have changed since. A slow machine hears of two syllables
  // in one frame.
  for (const auto& [key, typed, text] :
       {std::tuple(Key::Space, " ", "국어 x"), {Key::Left, "", "국x어"}, {Key::Return, "", "국어"}}) {
    name->SetText("");
    name->Focus();
    send(RawEvent::Kind::Composing, "구");
    // The key comes while 구 is being composed, but its effect belongs behind the finished
    // syllables. So the space stands after 국어, Left steps back over 어 alone, and Return ends the
    // editing, after which the x is not taken.
    App.Window()->Received.Raise({.What = RawEvent::Kind::KeyDown, .Code = static_cast<uint16_t>(key)});
    if (*typed) Type(typed);
    for (const char* syllable : {"국", "어"}) {
      send(RawEvent::Kind::Composing, syllable);
      Type(syllable);
    }
    send(RawEvent::Kind::Composing, "");
    App.Window()->Received.Raise({.What = RawEvent::Kind::KeyUp, .Code = static_cast<uint16_t>(key)});
    App.RunFrame();
    Type("x");
    EXPECT_EQ(name->Text(), text);
    name->EndEdit();
  }
  name->SetText("");
  name->Focus();
  // Here the syllable is composed anew before it is sent again. Equal text alone is no sign of a
  // repetition.
  for (int i = 0; i < 2; ++i) {
    send(RawEvent::Kind::Composing, "한");
    send(RawEvent::Kind::Text, "한");
  }
  EXPECT_EQ(name->Text(), "한한") << "typed twice";
}

TEST_F(ScreenTest, TheFirstPressMarksWhatStandsInALine) {
  ObjectRef screen = Show(R"(
    <Screen>
      <InputField name="Number" anchor="centre" size="600 100" kind="integer" limit="6"/>
      <InputField name="Chat" anchor="top" size="600 100" marksAll="false"/>
      <InputField name="Sign" anchor="bottom" size="600 200" kind="lines"/>
    </Screen>)");
  // The number is marked as a whole by the first press, so the digits replace it. The chat line
  // has that switched off and a field of several lines doesn't do it, so there they are added at
  // the end.
  const std::pair<const char*, const char*> cases[] = {{"Number", "15"}, {"Chat", "20815"}, {"Sign", "20815"}};
  for (const auto& [name, typed] : cases) {
    Ref<InputField> field;
    Bind(screen, name, field);
    field->SetText("208");
    App.RunFrame();
    const Rect place = field->Object().Find<RectNode>()->PixelRect();
    // A slip of 6 pixels is a tap, not a drag that would mark a piece of the text.
    const Vec2 end(place.Max().x - 30, place.Max().y - 20), aside = end - Vec2(6, 0);
    TouchHub& touches = Input::Touches();
    touches.Down.Raise(0, end);
    touches.DragBegin.Raise(0, aside, end);  // a tap whose finger slips a little
    touches.DragMove.Raise(0, aside, aside - end);
    touches.Up.Raise(0, aside, 0.1f);
    touches.DragEnd.Raise(0, aside);
    Type("1");
    // The second digit joins the first one. If the mark were still there, it would replace it.
    Type("5");
    EXPECT_EQ(field->Text(), typed) << name;
  }
}

// A screen has marked a name to be replaced. The first click leaves it so, the second one goes to a place in it.
TEST_F(ScreenTest, AClickIntoAMarkedFieldKeepsTheMark) {
  ObjectRef screen = Show(R"(<Screen><InputField name="Name" anchor="centre" size="600 100"/></Screen>)");
  Ref<InputField> field;
  Bind(screen, "Name", field);
  struct Case {
    const char *Name, *Before, *Text;
    int Clicks;
  };
  // Without a click or after one, the new text replaces the marked name. The second click puts the
  // cursor at the end, which gives "New placeHut". A typed letter has used up the mark, so then a
  // single click is enough to set the cursor.
  constexpr Case CASES[] = {{"at once", "", "Hut", 0},
                            {"after a click", "", "Hut", 1},
                            {"after two", "", "New placeHut", 2},
                            {"after a letter and a click", "A", "AHut", 1}};
  for (const Case& c : CASES) {
    field->SetText("New place");
    // Gives the field the focus and marks its text, as a screen does when it opens.
    field->FocusUnasked();
    App.RunFrame();
    Type(c.Before);
    const Rect place = field->Object().Find<RectNode>()->PixelRect();
    for (int i = 0; i < c.Clicks; ++i) {
      Draw(15);  // so that it is no quick second one
      Tap({place.Max().x - 30, place.Center().y});
    }
    Type("Hut");
    EXPECT_EQ(field->Text(), c.Text) << c.Name;
    field->EndEdit();
  }
}

TEST_F(ScreenTest, WhoeverTypesWhileHeClicksLosesNoLetter) {
  ObjectRef screen = Show(R"(<Screen><InputField name="Name" anchor="centre" size="900 100"/></Screen>)");
  Ref<InputField> field;
  Bind(screen, "Name", field);
  const Rect place = field->Object().Find<RectNode>()->PixelRect();
  const Vec2 end(place.Max().x - 10, place.Center().y), begin(place.X + 10, end.y);
  struct Case {
    bool MarksAll, Erases;
    const char* Text;
  };
  // Something is typed between press and release, and then the pointer slides to the start of the
  // text. If that still marked letters, the s would replace them. With MarksAll the press has
  // marked Höhle, so the n replaces it or Backspace empties the field before the s comes.
  constexpr Case CASES[] = {{false, false, "Höhlens"}, {false, true, "Höhls"}, {true, false, "ns"}, {true, true, "s"}};
  for (const Case& c : CASES) {
    field->SetText("Höhle");
    field->MarksAll = c.MarksAll;
    Draw(15);
    const auto send = [&](RawEvent::Kind what, Vec2 at) {
      App.Window()->Received.Raise({.What = what, .Position = at});
    };
    send(RawEvent::Kind::PointerDown, end);
    c.Erases ? Type(Key::Backspace) : Type("n");
    // The pointer goes halfway first and then to the beginning, so there are two moves after the
    // letter.
    for (const Vec2 slip : {(end + begin) / 2.0f, begin}) send(RawEvent::Kind::PointerMove, slip);
    App.RunFrame();
    Type("s");
    send(RawEvent::Kind::PointerUp, begin);
    EXPECT_EQ(field->Text(), c.Text);
    field->EndEdit();
  }
}

// "My old castle" becomes a new one by clicks on the word in the middle, or by drawing the pointer over it.
TEST_F(ScreenTest, TheMouseMarksAWordOrItsLine) {
  ObjectRef screen = Show(R"(
    <Screen>
      <InputField name="Name" anchor="centre" size="900 100"/>
      <InputField name="Sign" anchor="bottom" size="900 200" kind="lines"/>
    </Screen>)");
  struct Case {
    const char *Name, *Field, *Text;
    int Clicks;
    float Way;  // pixels from press to release; 0: steady
    const char* Expected;
  };
  // Stands for a way that depends on the layout and is worked out below, hence a value that no
  // real way here has.
  constexpr float OVER_WORD = -1;
  // Two clicks mark a word, and three or more the line they are in, which on a sign leaves its
  // other lines alone. Small slips of 17 pixels change nothing about that. A single click into a
  // field without the cursor marks everything, but drawing the pointer over the word marks just
  // the word.
  constexpr Case CASES[] = {
      {"three clicks", "Name", "My old castle", 3, 0, "new"},
      {"three that slip", "Name", "My old castle", 3, 17, "new"},
      {"ten", "Name", "My old castle", 10, 0, "new"},
      {"three on a sign", "Sign", "Here is\nMy old castle\nin the hills", 3, 0, "Here is\nnew\nin the hills"},
      {"two", "Name", "My old castle", 2, 0, "My new castle"},
      {"two that slip", "Name", "My old castle", 2, 17, "My new castle"},
      {"one that slips", "Name", "My old castle", 1, 23, "new"},
      {"drawn over the word", "Name", "My old castle", 1, OVER_WORD, "My new castle"}};
  for (const Case& c : CASES)
    for (const bool hasCursor : {false, true}) {
      if (hasCursor && c.Clicks == 1 && c.Way > 0) continue;  // that only sets the cursor
      Ref<InputField> field;
      Bind(screen, c.Field, field);
      field->SetText(c.Text);
      if (hasCursor) {
        field->Focus();
        Type(Key::End);
      }
      Draw(15);
      const Ref<Label> label = FindPart(ObjectRef(&field->Object()), "Area/Text")->Find<Label>();
      // Gives the left edge of a letter at half the height of its line, in pixels. The layout
      // counts in units from the corner of the label, hence the scale.
      const auto at = [&](size_t letter) {
        const TextLayout::Stop& stop = label->Layout().Stops[letter];
        const Vec2 corner = label->Node().PixelRect().Min(), inside(stop.X, stop.Y + label->Layout().LineHeight / 2);
        return corner + inside * Ui::ScaleFactor();
      };
      // The position in bytes also serves as the index of the stop, which works because these
      // texts have one byte per letter.
      const size_t word = std::string_view(c.Text).find("old");
      // One pixel to the right puts the press inside the o. For drawing over the word, the end is
      // the stop behind its third letter.
      const Vec2 start = at(word) + Vec2(1, 0), end = c.Way == OVER_WORD ? at(word + 3) : start + Vec2(c.Way, 0);
      for (int i = 0; i < c.Clicks; ++i) {
        App.Window()->Received.Raise({.What = RawEvent::Kind::PointerDown, .Position = start});
        // The pointer moves in two steps and a frame passes while it is down, so a slip is seen as
        // a movement before the release.
        for (const Vec2 place : {(start + end) / 2.0f, end})
          App.Window()->Received.Raise({.What = RawEvent::Kind::PointerMove, .Position = place});
        App.RunFrame();
        App.Window()->Received.Raise({.What = RawEvent::Kind::PointerUp, .Position = end});
        App.RunFrame();
      }
      Type("new");
      EXPECT_EQ(field->Text(), c.Expected) << c.Name << (hasCursor ? ", with the cursor" : "");
      field->EndEdit();
    }
}

TEST_F(ScreenTest, ArrowsGoWhereTheyPoint) {
  ObjectRef screen = Show(R"(<Screen><InputField name="Text" anchor="centre" size="900 100"/></Screen>)");
  Ref<InputField> field;
  Bind(screen, "Text", field);
  // Otherwise the text might be marked as a whole, and the test wants a cursor that steps from the
  // end.
  field->MarksAll = false;
  struct Case {
    const char *Text, *Typed;  // after a step to the left, or one to the right, from the end
    Key Arrow;
  };
  // The end of a word read from the right lies at its left side. There Right goes back over a
  // letter, and Left, which points away from the text, stays where it is.
  constexpr Case CASES[] = {{"abc", "ab-c", Key::Left},
                            {"abc", "abc-", Key::Right},
                            {"سلم", "سل-م", Key::Right},
                            {"سلم", "سلم-", Key::Left},
                            {"ปู่", "-ปู่", Key::Left}};  // the cursor skips a letter together with its combining marks
  for (const Case& c : CASES) {
    field->SetText(c.Text);
    field->Focus();
    Type(c.Arrow);
    Type("-");
    EXPECT_EQ(field->Text(), c.Typed);
    field->EndEdit();
  }
}

TEST_F(ScreenTest, ARowShrinksWhatIsFlexibleDownToItsMinimum) {
  ObjectRef screen = Show(R"(
    <Screen>
      <HorizontalLayout name="Row" size="500 100">
        <Image name="Stiff" preferred="200 100"/>
        <Image name="Soft" preferred="200 100" flexible="1 0"/>
        <Image name="Held" preferred="200 100" minimum="180 0" flexible="1 0"/>
      </HorizontalLayout>
    </Screen>)");
  std::string widths;
  for (const char* name : {"Stiff", "Soft", "Held"})
    widths += std::to_string(std::lround(RectNode::Of(*FindPart(screen, name)).LocalRect().Width)) + " ";
  // The three want 600 of 500 units. Stiff keeps its 200, which leaves 300 for the others. Above
  // their minimums of 0 and 180 they could give up 200 and 20, and 120 of these 220 remain: Soft
  // gets 200 * 120 / 220 = 109, and Held 180 + 20 * 120 / 220 = 191.
  EXPECT_EQ(widths, "200 109 191 ");
}

TEST_F(ScreenTest, ListsScrollAndKeepTheirClicks) {
  ObjectRef screen = Show(R"(
    <Screen>
      <ScrollView name="List" anchor="centre" size="400 300">
        <VerticalLayout name="Content" anchor="stretchTop" fit="height" spacing="10"/>
      </ScrollView>
    </Screen>)");
  Ref<ScrollView> list;
  Bind(screen, "List", list);
  TemplatePtr row = Template::FromXml("Row", R"(<Button preferred="0 90"/>)");
  std::vector<Ref<Button>> rows;
  std::string seen;
  std::vector<Subscription> all;
  for (int i = 0; i < 10; ++i) {
    rows.push_back(Instantiate(*row, screen->Child("List/Content"))->Find<Button>());
    all.push_back(rows[i]->Clicked.Subscribe([&seen, i] { seen += std::to_string(i) + " "; }));
  }
  App.RunFrame();
  // Ten rows of 90 and nine gaps of 10.
  EXPECT_FLOAT_EQ(list->Content()->LocalRect().Height, 990);
  // The position is 1 at the top and 0 at the bottom.
  EXPECT_FLOAT_EQ(list->Position().y, 1);
  Vec2 middle = MiddleOf(*list), top = MiddleOf(*rows[0]);
  Tap(top);
  TouchHub& touches = Input::Touches();
  // The drag starts on the first row, but the list takes it over, so that row must not report a
  // second click.
  touches.Down.Raise(0, top);
  touches.DragBegin.Raise(0, top, top);
  touches.DragMove.Raise(0, top + Vec2(0, 100), Vec2(0, 100));
  touches.Up.Raise(0, top + Vec2(0, 100), 0.1f);
  touches.DragEnd.Raise(0, top + Vec2(0, 100));
  float after = list->Position().y;
  // The content is 690 units higher than the view. The 100 pixels of the drag are 150 units at
  // this window size.
  EXPECT_NEAR(after, 1 - 150.0f / 690, 1e-3);
  App.RunFrame();
  EXPECT_LT(list->Position().y, after) << "it goes on by itself";
  // Stops the list's own movement, so that the wheel alone decides where it ends.
  list->SetVelocity(Vec2(0));
  App.Window()->Received.Raise({.What = RawEvent::Kind::PointerMove, .Position = middle});
  // Far more than the list is long, so it must halt exactly at the bottom.
  App.Window()->Received.Raise({.What = RawEvent::Kind::Wheel, .Delta = {0, -50}});
  App.RunFrame();
  EXPECT_FLOAT_EQ(list->Position().y, 0);
  Tap(MiddleOf(*rows[9]));
  EXPECT_EQ(seen, "0 9 ");
  EXPECT_FALSE(Ui::IsOver(MiddleOf(*rows[0]))) << "cut off";
}

TEST_F(ScreenTest, SlidersReportRealChangesOnly) {
  ObjectRef screen =
      Show(R"(<Screen><Slider name="S" anchor="centre" size="500 80" min="0" max="10" whole="true"/></Screen>)");
  Ref<Slider> slider;
  Bind(screen, "S", slider);
  std::string seen;
  Subscription changed = slider->Changed.Subscribe([&](float v) { seen += std::to_string(int(v)) + " "; });
  // The 99 is held at the maximum and reported as 10. Setting 10 again changes nothing and a
  // silent change is not reported, so the next report is the 5 from the tap in the middle.
  slider->SetValue(99);
  slider->SetValue(10);
  slider->SetSilently(3);
  Tap(MiddleOf(*slider));
  EXPECT_EQ(seen, "10 5 ");
}

TEST_F(ScreenTest, TextsAreTranslatedAndMissingNamesReportedTogether) {
  struct Source : ITextSource {
    std::string Word = "Yes";
    std::string Text(std::string_view id) override { return Word + "/" + std::string(id); }
  } source;
  Ui::SetTextSource(&source);
  ObjectRef screen = Show(R"(<Screen name="Dialog"><Label name="L" anchor="centre" text="@Ok"/></Screen>)");
  Ref<Label> label;
  Bind(screen, "L", label);
  // The @ marks the rest as an id, which is looked up in the text source.
  EXPECT_EQ(label->ShownText(), "Yes/Ok");
  source.Word = "Ja";
  // Labels keep the text they got until they are told to ask the source again.
  Ui::RefreshTexts();
  EXPECT_EQ(label->ShownText(), "Ja/Ok");
  label->SetCapital(true);
  EXPECT_EQ(label->ShownText(), "JA/OK");
  label->SetText("<color=red>Über</color> 5");
  // Capitals reach the letters, also Ü, but leave the tag as it is.
  EXPECT_EQ(label->ShownText(), "<color=red>ÜBER</color> 5");
  label->SetPlainText("Wilma's <Farm>");  // as the player wrote it
  // Plain text keeps its own letters although capitals are still switched on, and its brackets are
  // no tag.
  EXPECT_EQ(label->ShownText(), "Wilma's <Farm>");
  Ref<Button> none;
  // There is no part called Ok, and L exists but has no button. Both are collected and reported in
  // one message during the next frame.
  Bind(screen, "Ok", none);
  Bind(screen, "L", none);
  Testing::ExpectedLog expected("The screen Dialog(Clone) lacks Ok, L");
  App.RunFrame();
  // The source is a local object, so it has to be taken out before it goes.
  Ui::SetTextSource(nullptr);
}

TEST_F(ScreenTest, ATextTakesSmallerLettersBeforeAWordIsCut) {
  ObjectRef screen =
      Show(R"(<Screen><Label name="L" text="Cobblestone stairs" align="centre" size="9 300"/></Screen>)");
  Ref<Label> label;
  Bind(screen, "L", label);
  const auto widthAt = [](float size) { return MeasureText(*Font::Default(), "Cobblestone", {.Size = size}).x; };
  struct Case {
    float Width, Size;
    bool FitsIn;
  };
  // The width lies one unit above or below what the longest word needs. Below 48 the letters
  // shrink to 36, and below that they shrink no further: the word is broken and FitsIn() tells so.
  for (const Case& c : {Case{widthAt(48) + 1, 48, true}, Case{widthAt(48) - 1, 36, true},
                        Case{widthAt(36) + 1, 36, true}, Case{widthAt(36) - 1, 36, false}}) {
    label->Node().SetSize({c.Width, 300});
    // Lays the label out at once, so no frame is needed between the cases.
    Ui::RebuildNow(label->Node());
    EXPECT_EQ(label->Layout().LineHeight, c.Size) << c.Width;
    EXPECT_EQ(label->FitsIn(), c.FitsIn) << c.Width;
    EXPECT_FALSE(label->Layout().IsCut) << "all of it is shown";
  }
}

TEST_F(ScreenTest, HigherCanvasesLieOnTop) {
  ObjectRef upper = Show(R"(<Screen sortOrder="5"><Image anchor="stretch" color="#FF0000" touch="false"/>
                              <Button name="B" anchor="centre"/></Screen>)");
  Show(R"(<Screen><Image anchor="stretch" color="#000000" touch="false"/><Button name="B" anchor="centre"/></Screen>)");
  Ref<Canvas> canvas = upper->Find<Canvas>();
  // The upper screen was made first, so it is the sort order that puts it on top. The point is the
  // middle of the window, where both buttons lie.
  EXPECT_EQ(Ui::ControlAt({640, 360})->Object().Parent(), upper);
  EXPECT_EQ(Draw().At(20, 20).R, 255);
  // Without its canvas the upper screen is neither drawn nor hit, and the black one below shows.
  canvas->Enabled = false;
  EXPECT_NE(Ui::ControlAt({640, 360})->Object().Parent(), upper);
  EXPECT_EQ(Draw().At(20, 20).R, 0);
}

}  // namespace
}  // namespace Qel::Engine
