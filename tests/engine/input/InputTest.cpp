/*
 * Raises raw window events by hand and checks what the game then learns through Input, Mouse and
 * TouchHub. An event takes effect while it is raised, so a check can follow it in the same frame;
 * App.RunFrame() then clears presses and pointer movement, while held keys stay held.
 * Mouse::Capture(true) puts the player in play, and Mouse::Capture(false) puts him before a
 * screen, where the pointer counts as a finger. Waits are counted in frames of 1/30 s, so a
 * changed frame length would shift what these tests measure. One test brings its own window with a
 * queue, because there the events still waiting matter.
 */
#include "engine/input/Input.h"

#include <deque>
#include <stdexcept>

#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/input/InputSystem.h"
#include "engine/input/Mouse.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Window.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

using Kind = RawEvent::Kind;

class InputTest : public Testing::Offscreen {
 protected:
  void Send(RawEvent event) { App.Window()->Received.Raise(event); }
  void Type(Key key, bool isDown) {
    // Neither a repeat flag nor a Text event goes with it, so tests about typed letters send those
    // themselves.
    Send({.What = isDown ? Kind::KeyDown : Kind::KeyUp, .Code = static_cast<uint16_t>(key)});
  }
  // A space follows every entry, so the strings that FingersRestDragAndPinch expects end with one
  // too.
  void Note(const std::string& what) { Seen += what + " "; }
  std::string Seen;
};

// Takes the keyboard and ignores what it hears. Tests use it where it matters only that a field is
// open while keys go down.
struct DeafField : ITextTarget {
  void OnText(std::string_view) override {}
  void OnComposing(std::string_view) override {}
  void KeepComposed() override {}
  void OnKey(Key, bool) override {}
};

TEST_F(InputTest, ActionsFollowTheirKeys) {
  ActionId move = Input::Action("MoveX"), jump = Input::Action("Jump"), dig = Input::Action("Dig");
  ActionId next = Input::Action("NextSlot");
  Type(Key::A, true);
  Type(Key::Space, true);
  EXPECT_EQ(Input::Value(move), -1);
  // Both keys are held now and their shares add up: -1 from A and +1 from D give 0.
  Type(Key::D, true);
  EXPECT_EQ(Input::Value(move), 0);
  EXPECT_TRUE(Input::WentDown(jump) && !Input::WentDownTwice(jump));
  App.RunFrame();
  EXPECT_TRUE(Input::IsDown(jump) && !Input::WentDown(jump));
  // Up and down again within one frame: at its end the key is held as before, so only WentUp and
  // WentDownTwice can tell. This frame has a single press of its own; the first one came in the
  // frame before, so a double press is counted across frames.
  Type(Key::Space, false);
  Type(Key::Space, true);
  EXPECT_TRUE(Input::WentUp(jump) && Input::WentDownTwice(jump));

  Send({.What = Kind::PointerDown, .Code = 0, .Position = {5, 5}});
  EXPECT_FALSE(Input::IsDown(dig)) << "the free pointer is a finger";
  // Lets a third of a second pass after the click on the screen. Without it the next press of the
  // same button could be taken for the second half of a double click and be held back, as
  // ADoubleClickOnAScreenThatClosesIsNoPressInPlay shows.
  for (int i = 0; i < 10; ++i) App.RunFrame();
  Mouse::Capture(true);
  Send({.What = Kind::PointerDown, .Code = 0, .Position = {5, 5}});
  EXPECT_TRUE(Input::IsDown(dig));
  App.RunFrame();
  // A notch of the wheel is a press without a hold, so WentDown is true and IsDown is not. Presses
  // adds up within the frame: 1 notch and then 2 give 3.
  Send({.What = Kind::Wheel, .Delta = {0, -1}});
  EXPECT_TRUE(Input::WentDown(next) && !Input::IsDown(next));
  Send({.What = Kind::Wheel, .Delta = {0, -2}});
  EXPECT_EQ(Input::Presses(next), 3) << "each notch counts";
  App.RunFrame();
  EXPECT_EQ(Input::Presses(next), 0);
  // The movement comes from the event's own Delta. The positions went from 5,5 to 9,9, which would
  // have given 4,4.
  Send({.What = Kind::PointerMove, .Position = {9, 9}, .Delta = {3, -2}});
  EXPECT_EQ(Mouse::Delta(), Vec2(3, -2));

  // Space, A and the button were never let go of. Losing the focus has to release them, as their
  // release may go to another window.
  Send({.What = Kind::FocusLost});
  EXPECT_FALSE(Input::IsDown(dig) || Input::IsDown(jump) || Input::IsKeyDown(Key::A));
  App.RunFrame();
  EXPECT_EQ(Mouse::Delta(), Vec2(0));
  Send({.What = Kind::PointerMove, .Position = {90, 9}, .Delta = {81, 0}});
  EXPECT_EQ(Mouse::Delta(), Vec2(0)) << "the pointer is busy elsewhere";
}

// A slow device hears of all this in one frame.
TEST_F(InputTest, WhatFollowsAClickInPlayWaitsForTheNextFrame) {
  // In play, what comes after a press in the same frame is kept back until the next one, so that
  // it cannot change what the click was aimed at or which slot it used. What came before the press
  // counts at once.
  const ActionId build = Input::Action("Build"), slot = Input::Action("Slot2"), next = Input::Action("NextSlot");
  const auto press = [&](bool isDown) { Send({.What = isDown ? Kind::PointerDown : Kind::PointerUp, .Code = 2}); };
  const auto turn = [&](float by) { Send({.What = Kind::PointerMove, .Delta = {by, 0}}); };
  const auto type = [&] {
    Type(Key::Digit2, true);
    Type(Key::Digit2, false);
  };
  Mouse::Capture(true);
  turn(3);
  type();
  press(true);
  turn(5);
  // The turn by 5, these two notches and the release all stand behind the press. This frame
  // therefore shows a turn of 3 and no notch.
  Send({.What = Kind::Wheel, .Delta = {0, -2}});
  press(false);
  EXPECT_TRUE(Input::WentDown(build) && Input::WentDown(slot)) << "the slot was chosen before";
  EXPECT_EQ(Mouse::Delta().x, 3);
  EXPECT_EQ(Input::Presses(next), 0);
  App.RunFrame();

  // The frame began with what had waited, the turn by 5 and the two notches. This new press now
  // makes the turn by 7 and the key wait in their turn.
  press(true);
  turn(7);
  type();
  EXPECT_TRUE(Input::WentDown(build)) << "a second click";
  EXPECT_EQ(Mouse::Delta().x, 5);
  EXPECT_EQ(Input::Presses(next), 2);
  EXPECT_FALSE(Input::WentDown(slot));
  App.RunFrame();

  // The 7 that waited and this 1 arrive in the same frame and give 8. The button is still held
  // from the frame before, so it is down without having gone down.
  turn(1);
  EXPECT_EQ(Mouse::Delta().x, 8);
  EXPECT_TRUE(Input::WentDown(slot) && Input::IsDown(build) && !Input::WentDown(build));
  press(false);
  // Five more presses and releases, starting with a press and ending with a release. If each press
  // began a wait of its own, the turn by 2 would come several frames late; instead all that waits
  // is handed out together in the next frame.
  for (int i = 0; i < 10; ++i) press(i % 2 == 0);
  turn(2);
  App.RunFrame();
  turn(0);
  EXPECT_EQ(Mouse::Delta().x, 2) << "never longer, however much he does at once";
  EXPECT_FALSE(Input::IsDown(build));

  // The release and W still wait behind the press when the focus goes. W must not come down in the
  // next frame, since nobody would be there to release it.
  press(true);
  press(false);
  Type(Key::W, true);
  Send({.What = Kind::FocusLost});
  App.RunFrame();
  EXPECT_FALSE(Input::IsDown(build) || Input::IsKeyDown(Key::W)) << "nothing stays held behind another window";

  Send({.What = Kind::FocusGained});
  Mouse::Capture(false);
  // Without capture nothing waits behind a press, so the key counts in the same frame.
  press(true);
  type();
  EXPECT_TRUE(Input::WentDown(slot)) << "a screen hears all at once";
}

TEST_F(InputTest, PartsOfANotchAddUp) {
  const ActionId next = Input::Action("NextSlot"), previous = Input::Action("PreviousSlot");
  struct Case {
    const char* Name;
    // Negative turns choose the next slot and positive ones the previous slot.
    std::vector<float> Turns;  // one a frame of 1/30 s
    int Next, Previous;
  };
  // Parts of a notch are summed until one is full. 24 turns of -0.1 make 2.4, so two slots and a
  // rest of 0.4; 16 turns of 0.125 make exactly 2. In the last case the 1 after -0.9 must count as
  // a whole notch: a plain sum would leave 0.1 and no press at all.
  const Case cases[] = {{"a mouse", {-1, -1, 1, -3}, 5, 1},
                        {"a small swipe on a touchpad", std::vector<float>(24, -0.1f), 2, 0},
                        {"a smooth wheel", std::vector<float>(16, 0.125f), 0, 2},
                        {"back before a notch is full", {-0.9f, 0.9f, -0.9f, 0.9f}, 0, 0},
                        {"a mouse after a touchpad", {-0.9f, 1, -0.5f, -1}, 1, 1}};
  Mouse::Capture(true);
  for (const Case& c : cases) {
    int nexts = 0, previouses = 0;
    for (const float turned : c.Turns) {
      Send({.What = Kind::Wheel, .Delta = {0, turned}});
      // Presses has to be read before the frame is run, which sets it back to 0.
      nexts += Input::Presses(next), previouses += Input::Presses(previous);
      App.RunFrame();
    }
    EXPECT_EQ(nexts, c.Next) << c.Name;
    EXPECT_EQ(previouses, c.Previous) << c.Name;
    // Sixteen frames are 0.53 s. Without this pause the rest of one case, such as the 0.4 of the
    // small swipe, would count towards the next.
    for (int i = 0; i < 16; ++i) App.RunFrame();  // after half a second it begins anew
  }
}

TEST_F(InputTest, ADoubleClickOnAScreenThatClosesIsNoPressInPlay) {
  const ActionId dig = Input::Action("Dig"), build = Input::Action("Build");
  const auto press = [&](bool isDown, uint16_t button = 0) {
    Send({.What = isDown ? Kind::PointerDown : Kind::PointerUp, .Code = button, .Position = {5, 5}});
  };
  const auto run = [&](int frames) {  // of 1/30 s
    for (int i = 0; i < frames; ++i) App.RunFrame();
  };
  // The second press is let go of in the first round and kept down in the second. Both start
  // alike, so at first the input cannot tell them apart and has to wait.
  for (const bool isHeld : {false, true}) {
    Mouse::Capture(false);
    // Separates the rounds, so that the last press of one is not the first half of a double click
    // in the next.
    run(10);
    press(true);
    run(1);
    press(false);
    Mouse::Capture(true);
    run(3);
    // This comes four frames, about 0.13 s, after the press on the screen, soon enough for a
    // double click. It is therefore not reported yet.
    press(true);
    EXPECT_FALSE(Input::IsDown(dig));
    run(2);
    press(true, 2);
    EXPECT_TRUE(Input::IsDown(build)) << "the other button was not clicked before";
    press(false, 2);
    if (!isHeld) press(false);
    // Ten frames have now passed since the second press. If it was let go of meanwhile, it was a
    // double click and is dropped for good; if it is still held, it becomes a real press, only
    // later.
    run(8);
    EXPECT_EQ(Input::IsDown(dig), isHeld) << "whoever holds the button means it";
    press(false);
    EXPECT_FALSE(Input::IsDown(dig));
    run(2);
    // The suspicion is used up: a further press of the same button counts at once.
    press(true);
    EXPECT_TRUE(Input::IsDown(dig));
    run(1);
    press(false);
  }
}

TEST_F(InputTest, ClicksOnAndOnBelongToWhatTheFirstHasChanged) {
  const ActionId build = Input::Action("Build");
  // Counts the same button in both places: PressedAside tells of it while a screen is open, and
  // the Build action while in play.
  int onScreen = 0, inPlay = 0;
  const Subscription aside = Input::PressedAside.Subscribe([&](Vec2) { ++onScreen; });
  const auto click = [&] {
    Send({.What = Kind::PointerDown, .Code = 2});
    // A click takes seven frames, 0.23 s, and the release is sent after the third. Five clicks
    // thus last more than a second, which shows that the quiet between clicks ends a series and
    // not the time since its first click.
    for (int frame = 0; frame < 7; ++frame) {  // of 1/30 s: 0.1 s down, a little longer up
      inPlay += Input::WentDown(build);
      App.RunFrame();
      if (frame == 2) Send({.What = Kind::PointerUp, .Code = 2});
    }
  };
  // Three ways to go on after the change: clicking blindly, moving the pointer by 80 first, or
  // having the pause ended by Mouse::EndPause. The last two show that the clicks are meant, so all
  // five count.
  enum { Clicks, Aims, IsHit };
  for (const bool opensScreen : {true, false})
    for (const int how : {Clicks, Aims, IsHit}) {
      Mouse::Capture(opensScreen);
      for (int i = 0; i < 10; ++i) App.RunFrame();
      // Begins the series in the old state. The change comes right after it, and the counters are
      // then reset so that this click is not counted.
      click();
      Mouse::Capture(!opensScreen);
      onScreen = inPlay = 0;
      if (how == Aims) Send({.What = Kind::PointerMove, .Delta = {80, 0}});
      if (how == IsHit) Mouse::EndPause();
      for (int i = 0; i < 5; ++i) click();
      // Blind clicks on a screen that has just opened are all lost. When a screen has closed, only
      // the first of the five is lost, as the possible second half of a double click, which leaves
      // 4.
      const int heard = how != Clicks ? 5
                        : opensScreen ? 0
                                      : 4;  // in play only the second half of a double click is lost
      EXPECT_EQ(onScreen, opensScreen ? heard : 0);
      EXPECT_EQ(inPlay, opensScreen ? 0 : heard);
      // Ten quiet frames end the series, so the next click counts in all six combinations.
      for (int i = 0; i < 10; ++i) App.RunFrame();
      click();
      EXPECT_EQ(onScreen + inPlay, heard + 1) << "he has seen it by now";
    }
}

TEST_F(InputTest, WhoeverIsInterruptedWhileHeTypesDoesNotTypeOnIntoTheGame) {
  DeafField field;
  const ActionId drop = Input::Action("Drop"), move = Input::Action("MoveY"), dig = Input::Action("Dig");
  int drops = 0, backs = 0;
  const Subscription back = Input::BackPressed.Subscribe([&] { ++backs; });
  const auto run = [&](int frames) {  // of 1/30 s
    for (int i = 0; i < frames; ++i) App.RunFrame();
  };
  const auto tap = [&](Key key) {
    // The key stays down for three frames and the action is looked at in each, as it may come
    // alive late. However many of them show it, the tap counts as one drop.
    Type(key, true);
    bool isDown = false;
    for (int i = 0; i < 3; ++i) {
      run(1);
      isDown = isDown || Input::IsDown(drop);
    }
    drops += isDown;
    Type(key, false);
  };
  // A player who types up to the interruption would hit the next keys without having seen it, so
  // the keyboard stays deaf for a second. Whoever last pressed a key more than a second ago (31
  // frames) is not typing any more, and his keys count at once.
  for (const bool hasPaused : {false, true}) {
    Mouse::Capture(false);
    Input::SetTextTarget(&field);
    Type(Key::Q, true);  // he is just pressing it
    run(hasPaused ? 31 : 1);
    Input::InterruptTyping();
    Input::SetTextTarget(nullptr);
    Mouse::Capture(true);
    drops = backs = 0;
    Type(Key::Q, false);
    // The two taps take three frames each. Six of the thirty frames of the deaf second are over
    // after them.
    tap(Key::Q);
    tap(Key::Escape);
    EXPECT_EQ(drops, hasPaused ? 1 : 0);
    EXPECT_EQ(backs, hasPaused ? 1 : 0);
    Send({.What = Kind::PointerDown, .Code = 0});
    EXPECT_TRUE(Input::IsDown(dig)) << "the mouse works at once";
    Send({.What = Kind::PointerUp, .Code = 0});
    Type(Key::W, true);
    // Frame 23 of the second: W is held but does not move him yet. Four more frames and the tap
    // below lead to frame 30, so that tap is still not heard.
    run(17);
    EXPECT_EQ(Input::Value(move), hasPaused ? 1 : 0);
    run(4);
    drops = 0;
    tap(Key::Q);  // it is down as the second ends
    EXPECT_EQ(drops, hasPaused ? 1 : 0);
    // The second is over at frame 32. W has been down since before and now counts without being
    // pressed again, so a player who started walking during the second is not left standing.
    run(2);
    EXPECT_EQ(Input::Value(move), 1) << "he still holds it";
    Type(Key::W, false);
    drops = 0;
    tap(Key::Q);
    EXPECT_EQ(drops, 1);
  }
}

TEST_F(InputTest, AKeyHeldSinceBeforeAFieldOpenedTypesNothing) {
  struct : ITextTarget {
    void OnText(std::string_view typed) override { Seen += typed; }
    void OnComposing(std::string_view) override {}
    void KeepComposed() override {}
    // Writes a mark for Return and nothing for other keys, so Seen holds letters and Returns in
    // the order they came.
    void OnKey(Key key, bool) override { Seen += key == Key::Return ? "!" : ""; }
    std::string Seen;
  } field;
  const auto press = [&](Key key, const char* text, bool isRepeat) {
    Send({.What = Kind::KeyDown, .IsRepeat = isRepeat, .Code = static_cast<uint16_t>(key)});
    // The Text event names no key and no repeat. Whether its letter may be written can be told
    // only from the KeyDown sent just before it.
    if (*text) Send({.What = Kind::Text, .Text = text});
  };
  press(Key::T, "t", false);
  press(Key::Return, "", false);
  Input::SetTextTarget(&field);
  // T and Return went down before the field opened, so their repeats write nothing, neither letter
  // nor mark. Otherwise the key that opens a chat would also be its first letter.
  for (int i = 0; i < 3; ++i) press(Key::T, "t", true);
  press(Key::Return, "", true);
  // H goes down with the field open, so both its press and its repeat write: "hh". The T that
  // follows is still the old hold and stays silent until it is let go of.
  press(Key::H, "h", false);
  press(Key::H, "h", true);
  press(Key::T, "t", true);
  Type(Key::T, false);
  press(Key::T, "t", false);
  // Return was never let go of, but a KeyDown that is no repeat counts as a fresh press and gives
  // the "!".
  press(Key::Return, "", false);
  EXPECT_EQ(field.Seen, "hht!");
  // The field is a local object, so the input must not go on pointing at it.
  Input::SetTextTarget(nullptr);
}

TEST_F(InputTest, AKeyThatWroteIsNoActionUntilItIsLetGo) {
  DeafField field;
  const ActionId move = Input::Action("MoveY"), drop = Input::Action("Drop"), sneak = Input::Action("Sneak");
  Type(Key::W, true);
  Input::SetTextTarget(&field);
  // W is still held, but while a field has the keyboard it moves nobody.
  EXPECT_EQ(Input::Value(move), 0);
  Type(Key::Q, true);
  Type(Key::LeftShift, true);
  App.RunFrame();
  Input::SetTextTarget(nullptr);
  EXPECT_EQ(Input::Value(move), 1) << "he has never let go of it";
  EXPECT_TRUE(Input::IsDown(sneak)) << "Shift writes nothing, and he stands at an edge";
  // Forty frames are more than the deaf second after an interruption. The Q that wrote is
  // therefore held back by its own hold and not by a clock, and its repeats do not bring it to
  // life.
  for (int i = 0; i < 40; ++i) {
    EXPECT_FALSE(Input::IsDown(drop) || Input::WentDown(drop));
    Send({.What = Kind::KeyDown, .IsRepeat = true, .Code = uint16_t(Key::Q)});
    App.RunFrame();
  }
  Type(Key::Q, false);
  Type(Key::Q, true);
  EXPECT_TRUE(Input::WentDown(drop));
}

// A slow device hears of several lines in one frame. Like the real window, this one drops the letters that wait when
// text input ends.
TEST(TextInputTest, WhatFollowsAReturnInTheSameFrameIsHeard) {
  // Raises its queued events one after another and, once text input is switched off, throws away
  // the letters that still wait. The other overrides only give IWindow the answers it requires.
  struct : IWindow {
    std::deque<RawEvent> Waiting;
    bool IsTyping = false;

    void PollEvents() override {
      while (!Waiting.empty()) {
        // The event is copied and taken out first, because its handler may end in SetTextInput,
        // which erases from this same queue.
        const RawEvent event = Waiting.front();
        Waiting.pop_front();
        Received.Raise(event);
      }
    }
    void SetTextInput(bool on) override {
      IsTyping = on;
      if (!on) std::erase_if(Waiting, [](const RawEvent& event) { return event.What == Kind::Text; });
    }
    void Present() override {}
    PixelSize Size() const override { return {}; }
    bool IsMinimized() const override { return false; }
    bool HasFocus() const override { return true; }
    float PixelsPerInch() const override { return 96; }
    void SetVSync(int) override {}
    void SetIcon(PixelSize, std::span<const uint8_t>) override {}
    void SetSize(PixelSize) override {}
    void SetFullScreen(bool) override {}
    bool IsFullScreen() const override { return false; }
    void SetMayRest(bool) override {}
    bool MayRest() const override { return true; }
    void CapturePointer(bool) override {}
    void PlaceTextInput(const Rect&) override {}
    std::string Clipboard() const override { return {}; }
    void SetClipboard(const std::string&) override {}
  } window;
  struct : ITextTarget {
    std::string Heard;
    void OnText(std::string_view typed) override { Heard += typed; }
    void OnComposing(std::string_view) override {}
    void KeepComposed() override {}
    void OnKey(Key, bool) override {  // Return sends the line, and the next one begins
      Heard += "|";
      // Were this passed to the window at once, the letters of the later lines would be erased and
      // only "hey" would be heard. Off and on again within one event must therefore leave the
      // window's text input on.
      Input::SetTextTarget(nullptr);
      Input::SetTextTarget(this);
    }
  } chat;
  FrameLoop frames;
  // Given the loop and the window, so it is declared after them and destroyed before them.
  InputSystem input(frames, &window);
  Input::SetTextTarget(&chat);
  for (const char* line : {"hey", "bo", "come"}) {
    window.Waiting.push_back({.What = Kind::Text, .Text = line});
    window.Waiting.push_back({.What = Kind::KeyDown, .Code = uint16_t(Key::Return)});
    window.Waiting.push_back({.What = Kind::KeyUp, .Code = uint16_t(Key::Return)});
  }
  // All nine events come in one go. Each line adds a single bar, so the target hears the press of
  // Return and not its release.
  window.PollEvents();
  EXPECT_EQ(chat.Heard, "hey|bo|come|");
  Input::SetTextTarget(nullptr);
  // The window is told that typing has ended by the end of this frame at the latest.
  frames.RunFrame();
  EXPECT_FALSE(window.IsTyping);
}

TEST_F(InputTest, AnActionGetsOtherBindings) {
  ActionId jump = Input::Action("Jump");
  // The list replaces the old bindings and adds nothing to them, which is why Space no longer
  // works below.
  Input::SetBindings(jump, "F7 pad:LeftTrigger");
  Type(Key::Space, true);
  EXPECT_FALSE(Input::IsDown(jump));
  Type(Key::F7, true);
  EXPECT_TRUE(Input::IsDown(jump));
  Type(Key::F7, false);
  // A slight pull counts as none, and the value is not the raw pull: 0.1 gives 0, and 0.6 gives
  // 0.5.
  Send({.What = Kind::PadMove, .Code = static_cast<uint16_t>(PadAxis::LeftTrigger), .Value = 0.1f});
  EXPECT_EQ(Input::Value(jump), 0);
  Send({.What = Kind::PadMove, .Code = static_cast<uint16_t>(PadAxis::LeftTrigger), .Value = 0.6f});
  EXPECT_FLOAT_EQ(Input::Value(jump), 0.5f);
  EXPECT_TRUE(Input::IsDown(jump));
  const int presses = Input::Presses(jump);
  // The pull swings by 0.02 around the middle. If one threshold decided both press and release, a
  // swing across it would add a press each time.
  for (const float value : {0.49f, 0.51f, 0.49f, 0.51f})
    Send({.What = Kind::PadMove, .Code = static_cast<uint16_t>(PadAxis::LeftTrigger), .Value = value});
  EXPECT_EQ(Input::Presses(jump), presses) << "a trembling finger";
  // "Space" alone would be valid, but the list is taken whole or not at all: after the exception
  // the old bindings still stand.
  EXPECT_THROW(Input::SetBindings(jump, "Space Elbow"), std::invalid_argument);
  EXPECT_EQ(Input::Bindings(jump), "F7 pad:LeftTrigger");
  Input::ResetBindings();
  EXPECT_EQ(Input::Bindings(jump), "Space pad:A");
}

TEST_F(InputTest, FingersRestDragAndPinch) {
  TouchHub& hub = Input::Touches();
  auto at = [](Vec2 p) { return std::to_string(int(p.x)) + "," + std::to_string(int(p.y)); };
  auto number = [](int finger) { return std::to_string(finger); };
  Subscription all[] = {
      hub.Down.Subscribe([&](int f, Vec2 p) { Note("down" + number(f) + ":" + at(p)); }),
      hub.Stationary.Subscribe([&](int f, Vec2, float) { Note("rest" + number(f)); }),
      hub.Up.Subscribe([&](int f, Vec2, float s) { Note("up" + number(f) + (s > 0.05f ? "late" : "")); }),
      hub.DragBegin.Subscribe([&](int f, Vec2, Vec2 from) { Note("begin" + number(f) + ":" + at(from)); }),
      hub.DragMove.Subscribe([&](int f, Vec2, Vec2 by) { Note("drag" + number(f) + ":" + at(by)); }),
      hub.DragEnd.Subscribe([&](int f, Vec2) { Note("end" + number(f)); }),
      hub.Pinch.Subscribe([&](float by) { Note("pinch" + std::to_string(int(by))); })};
  auto check = [&](const char* expected) {
    EXPECT_EQ(Seen, expected);
    Seen.clear();
  };
  Send({.What = Kind::TouchDown, .Id = 77, .Position = {100, 100}});
  App.RunFrame();
  // The system's id 77 becomes finger 0. Fingers get small numbers of their own, and the pointer
  // below becomes finger 1.
  check("down0:100,100 ");
  for (const float x : {105.0f, 104.0f}) {  // a finger that rolls by 1.3 mm and trembles does not begin a drag
    Send({.What = Kind::TouchMove, .Id = 77, .Position = {x, 100}});
    App.RunFrame();
  }
  check("rest0 rest0 ");
  // The drag begins at the place where the finger came down, but its first step is 107 - 104 = 3.
  // What the finger had crept before is not made up for.
  Send({.What = Kind::TouchMove, .Id = 77, .Position = {107, 100}});
  Send({.What = Kind::TouchMove, .Id = 77, .Position = {107, 107}});
  check("begin0:100,100 drag0:3,0 drag0:0,7 ");
  Send({.What = Kind::PointerDown, .Code = 0, .Position = {107, 207}});
  check("down1:107,207 ");
  Send({.What = Kind::PointerMove, .Position = {107, 212}});
  // The distance between the fingers grew from 207 - 107 = 100 to 212 - 107 = 105, which gives the
  // pinch of 5. It is told before the drag.
  check("pinch5 begin1:107,207 drag1:0,5 ");  // a mouse drag begins without the tolerance for fingers
  Send({.What = Kind::TouchUp, .Id = 77, .Position = {107, 107}});
  check("up0late end0 ");
  Send({.What = Kind::Wheel, .Delta = {0, 1}});
  check("pinch40 ");
  // Capture takes the pointer away from the hub, so its finger has to end without a PointerUp, or
  // it would stay down for good. No frame has run since it came down, hence no "late".
  Mouse::Capture(true);
  check("up1 end1 ");
}

TEST_F(InputTest, TheBackKeyOfAPhoneIsNoKeyboard) {
  Send({.What = Kind::TouchDown, .Id = 1, .Position = {5, 5}});
  bool isBack = false;
  const Subscription back = Input::BackPressed.Subscribe([&] { isBack = true; });
  // Raises BackPressed like Escape, but leaves touch as the active device, so the hints for
  // fingers can stay.
  Type(Key::SystemBack, true);
  EXPECT_TRUE(isBack);
  EXPECT_EQ(Input::ActiveDevice(), InputDevice::Touch);
  Type(Key::Escape, true);
  EXPECT_EQ(Input::ActiveDevice(), InputDevice::Keyboard);
}

TEST_F(InputTest, TheKeysOnThePhonesScreenAreNoKeyboard) {
  struct : ITextTarget {
    void OnText(std::string_view) override {}
    void OnComposing(std::string_view) override {}
    void KeepComposed() override {}
    // Closes the field in the middle of the key. Whether the key came from the screen's keyboard
    // must be judged by the field that was open when it arrived.
    void OnKey(Key, bool) override { Input::SetTextTarget(nullptr); }
  } field;
  Send({.What = Kind::TouchDown, .Id = 1, .Position = {5, 5}});
  Input::SetTextTarget(&field);
  Type(Key::Return, true);
  EXPECT_EQ(Input::ActiveDevice(), InputDevice::Touch);
  Type(Key::Return, false);
  Type(Key::Return, true);
  EXPECT_EQ(Input::ActiveDevice(), InputDevice::Keyboard) << "nobody types";
}

TEST_F(InputTest, KeysAreCalledByThePlayersKeyboard) {
  struct Case {
    const char *Letters, *Caps;
  };
  // The n-th character names the n-th key from A to Z. In the second row M, the 13th, becomes a
  // comma, and W, the 23rd, becomes Z. A layout without Latin letters keeps the Latin names
  // altogether, so the Greek sign on Q is not used although the comma above is. Those letters take
  // two bytes each, so they must be counted by character.
  constexpr Case CASES[] = {{"", "W A Q M Space"},
                            {"QBCDEFGHIJKL,NOPARSTUVZXYW", "Z Q A , Space"},
                            {"фисвуапршолдьтщзйкыегмцчня", "W A Q M Space"},
                            {"αβψδεφγηιξκλμνοπ;ρστθωςχυζ", "W A Q M Space"}};  // the Greek one has a sign on Q
  for (const Case& c : CASES) {
    Send({.What = Kind::Keymap, .Text = c.Letters});
    std::string caps;
    for (const char* key : {"W", "A", "Q", "M", "Space"}) caps += (caps.empty() ? "" : " ") + Input::KeyCap(key);
    EXPECT_EQ(caps, c.Caps);
  }
}

}  // namespace
}  // namespace Qel::Engine
