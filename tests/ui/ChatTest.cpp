// Talking with others, by whatever the player has in his hands.
#include <gtest/gtest.h>

#include "attic/screens/ChatOnlinePlayers.h"
#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/text/WrittenText.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Toggle.h"
#include "helpers/game/PlayerCodes.h"
#include "network/chat/ChatManager.h"
#include "shell/ports/IInputController.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/TestWorld.h"
#include "tests/ui/Hands.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/chat/ChatPlayerToggle.h"
#include "ui/chat/CloudMessageViewer.h"

namespace Qel::Quarvo {
namespace {

// Feeds touches, mouse presses, keys and pad buttons into a running game and compares what leaves
// the chat. Input comes from the hand helpers or as raw window events, passes through the panels,
// and ends in the ToFriends event of the chat manager, which the fixture gathers in one string.
// Tests take that string with std::exchange, so each comparison starts from an empty log. The chat
// is started and a second player added before a test begins, and both the listener and the player
// are removed afterwards. The player list and the speech bubble are also tried on their own.
class ChatTest : public SurvivalTest {
 protected:
  ChatTest() {
    Network().StartChat();
    Game.Locator().GameData()->IsPeer2PeerServer = true;
    Bob.Data.PlayerId = "bobbob";
    Network().PlayerManager().AddPlayer(Bob);
    // A line to all is logged as "hi|" and one to a single player as "to bobbob: hi|". The bar
    // closes each line, so two sends cannot pass for one.
    _out = Network().ChatManager()->ToFriends.Subscribe([this](const std::string& text, bool, const std::string& to) {
      Sent += (to.empty() ? "" : "to " + to + ": ") + text + "|";
    });
    Game.Run(5);
  }
  ~ChatTest() override {
    // The listener goes first, before the player is removed. In WhatIsForOneNeverGoesToAll he is
    // gone already, so the removal has to bear being done twice.
    _out.Detach();
    Network().PlayerManager().RemovePlayer(Bob);
    Game.Locator().GameData()->IsPeer2PeerServer = false;
  }

  INetworkContainer& Network() { return *Game.Locator().Network(); }
  static Engine::ObjectRef Part(PanelType screen, std::string_view path) {
    return Engine::FindPart(UIManager::Instance().GetPanel(screen)->Root(), path);
  }
  static Engine::ObjectRef Part(std::string_view path) { return Part(PanelType::ChatPanel, path); }
  static Engine::InputField& Field() { return *Part("Input")->Find<Engine::InputField>(); }
  // Asks for the active panel, so a chat that lies beneath another screen counts as closed.
  static bool IsOpen() { return UIManager::Instance().ActivePanel()->Type() == PanelType::ChatPanel; }
  // Runs two frames after the event, so a press and its release reach the game in different
  // frames. The Id stays the same, which makes a row of touch events one finger.
  void Raise(Kind what, uint16_t code, Vec2 place = {}) {
    Game.App().Window()->Received.Raise({.What = what, .Code = code, .Id = 1, .Position = place});
    Game.Run(2);
  }

  TestPlayer Bob;
  std::string Sent;

 private:
  Engine::Subscription _out;
};

TEST_F(ChatTest, EachDeviceHasItsWayToSpeak) {
  Finger finger(Game);
  finger.Press(Part(PanelType::MiniChatPanel, "Box"));
  ASSERT_FALSE(IsOpen()) << "where no lines are one looks around";
  finger.Press(Part(PanelType::MiniChatPanel, "Sign"));
  ASSERT_TRUE(IsOpen());
  finger.Write(Part("Input"), "one");
  finger.Press(Part("Send"));
  Game.Run(3);
  EXPECT_FALSE(Field().HasFocus()) << "the phone's keyboard makes room for the answers";
  finger.Press(Part("Input"));
  for (const char* line : {"more", "and more"}) {
    // Unlike the Send button, Return leaves the cursor in the field. If it did not, there would be
    // no target here for the second line.
    ASSERT_TRUE(Engine::Input::TextTarget()) << line;
    Engine::Input::TextTarget()->OnText(line);
    Raise(Kind::KeyDown, uint16_t(Key::Return)), Raise(Kind::KeyUp, uint16_t(Key::Return));  // on the phone's keyboard
    Game.Run(3);
  }
  finger.GoBack();
  EXPECT_EQ(std::exchange(Sent, ""), "one|more|and more|");

  Raise(Kind::KeyDown, uint16_t(Key::T)), Raise(Kind::KeyUp, uint16_t(Key::T));
  ASSERT_TRUE(IsOpen());
  ASSERT_TRUE(Field().HasFocus()) << "one types at once";
  for (const char* line : {"two", "three"}) {
    Engine::Input::TextTarget()->OnText(line);
    Raise(Kind::KeyDown, uint16_t(Key::Return)), Raise(Kind::KeyUp, uint16_t(Key::Return));
    Game.Run(3);
  }
  EXPECT_EQ(std::exchange(Sent, ""), "two|three|") << "each goes out once";
  Raise(Kind::KeyDown, uint16_t(Key::Escape)), Raise(Kind::KeyUp, uint16_t(Key::Escape));
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::PlayerHUDPanel);

  Pad pad(Game);
  Raise(Kind::PadDown, uint16_t(PadButton::Right)), Raise(Kind::PadUp, uint16_t(PadButton::Right));
  ASSERT_TRUE(IsOpen());
  // The spaces that a face brings with it are not sent, hence "8)" alone.
  pad.Press(Part("Faces")->ChildAt(3));
  pad.Press(Part("Send"));
  EXPECT_EQ(Sent, "8)|");
}

// A double click chooses a partner or shows the faces; it neither takes that back nor the cursor away.
TEST_F(ChatTest, WhoeverUsesTheMouseTypesOn) {
  UIManager::Instance().Show(PanelType::ChatPanel);
  Game.Run(3);
  Mouse mouse(Game);
  const Engine::ObjectRef partner = Part("Players/Content")->ChildAt(1);
  for (const Engine::ObjectRef& part : {partner, Part("ShowFaces"), Part("Faces")->ChildAt(3)}) {
    for (int press = 0; press < 2; ++press) mouse.Press(part);
    Game.Run(10);
    EXPECT_TRUE(Field().HasFocus()) << part->Name;
  }
  EXPECT_TRUE(partner->Find<Engine::Toggle>()->IsOn());
  EXPECT_TRUE(Part("Faces")->IsActive());
  // The name with its colon comes from choosing the partner. Each of the two presses on the face
  // then adds " 8) ", which makes two spaces between the faces.
  EXPECT_EQ(Field().Text(), "bobbob: 8)  8) ");
}

// Tab completes a name elsewhere. Here it only takes the cursor away.
TEST_F(ChatTest, WhoeverPressesTabTypesOn) {
  // Key and text arrive before a frame is run, as when a letter is typed; the release follows with
  // two frames. An empty text stands for a key that writes nothing.
  const auto press = [this](Key key, const char* typed) {
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(key)});
    if (*typed) Game.App().Window()->Received.Raise({.What = Kind::Text, .Text = typed});
    Raise(Kind::KeyUp, uint16_t(key));
  };
  press(Key::T, "");
  press(Key::B, "b");
  for (const Key key : {Key::T, Key::E}) {  // those that close the chat or the backpack
    press(Key::Tab, "");
    EXPECT_FALSE(Field().HasFocus());
    // No field has the cursor now, yet the letter has to land in the text and not act as a
    // shortcut.
    press(key, key == Key::T ? "t" : "e");
  }
  press(Key::Tab, "");
  press(Key::Space, " ");  // would press the marked button
  press(Key::E, "e");
  EXPECT_EQ(Field().Text(), "bte e");
  EXPECT_EQ(Sent, "");
  press(Key::Escape, "");
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::PlayerHUDPanel) << "one Escape, one step";
  // Nothing has been typed since the chat was opened again, and so T after Tab is the key that
  // closes it, unlike above.
  press(Key::T, "");
  press(Key::Tab, "");
  press(Key::T, "t");
  EXPECT_FALSE(IsOpen());
}

// The letters are keys that open or close screens, walk and throw things away.
TEST_F(ChatTest, QuickTypistsSayEveryLine) {
  std::string typed, said;
  for (const char* line : {"be home", "we jump", "me too", "quest", "at a tree"})
    for (const char* end : {"", " e", " t", " q"}) {
      // Five lines with four endings give 20 lines. The endings put a lone shortcut letter right
      // before Return, and each newline typed answers to one bar in the log.
      typed += std::string(line) + end + "\n";
      said += std::string(line) + end + "|";
    }
  for (const QuickTyping& typist : QUICK_TYPISTS) {
    SCOPED_TRACE(testing::Message() << typist.FramesApart << " frames apart, " << typist.KeysDown << " keys down");
    const bool opensAtOnce = typist.FramesApart > 0;  // the first letter follows the key that opens the chat
    // With no frames between the letters, the chat is opened beforehand. Otherwise the extra "t"
    // in front of the text opens it and must not turn up in the first line.
    if (!opensAtOnce) Raise(Kind::KeyDown, uint16_t(Key::T)), Raise(Kind::KeyUp, uint16_t(Key::T));
    typist.Write(Game, (opensAtOnce ? "t" : "") + typed);
    EXPECT_EQ(std::exchange(Sent, ""), said);
    EXPECT_TRUE(IsOpen());
    // The newline sends the line and the escape character closes the chat, so the next typist
    // starts from the HUD.
    typist.Write(Game, "good bye\n\x1b");
    EXPECT_EQ(std::exchange(Sent, ""), "good bye|");
    EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::PlayerHUDPanel) << "Escape closes the chat only";
  }
}

TEST_F(ChatTest, TheFieldHoldsWhatIsSent) {
  Finger finger(Game);
  finger.Press(Part(PanelType::MiniChatPanel, "Sign"));
  const std::string most(Engine::MOST_LETTERS_OF_LINE, 'x');
  for (const bool isForOne : {false, true}) {
    if (isForOne) finger.Press(Part("Players/Content")->ChildAt(0));
    const std::string begin = Field().Text();
    EXPECT_EQ(begin.empty(), !isForOne);
    finger.Press(Part("Input"));
    // End puts the cursor behind the name, wherever the finger has set it, so the letters follow
    // what was there.
    Engine::Input::TextTarget()->OnKey(Key::End, false);
    // Four letters too many, which are dropped. The name in front does not count towards the
    // limit: with a partner the field holds the name and the full line.
    Engine::Input::TextTarget()->OnText(most + "more");
    EXPECT_EQ(Field().Text(), begin + most);
    Part("Faces")->ChildAt(3)->Find<Engine::Button>()->Press();
    EXPECT_EQ(Field().Text(), begin + most) << "nor is there room for a face";
    finger.Press(Part("Send"));
    EXPECT_TRUE(Sent.starts_with(isForOne ? "to " : "x") && Sent.ends_with(most + "|")) << Sent;
    Sent.clear();
  }
}

// Friends take whoever does not answer for rude.
TEST_F(ChatTest, WhoseChatIsOffReadsWhy) {
  Game.Locator().GameSettings()->SetDifficulty(LevelDifficulty::Peaceful);  // no foe interrupts the reading
  Game.Locator().GameSettings()->SetChatStatus(false);
  // Age 0 leaves the stored age untouched. Ten gets the hint about being twelve, and twelve is the
  // border from which the plain hint is shown again.
  for (const auto& [age, why] :
       {std::pair(0, UIElement::ChatIsOff), {10, UIElement::ChatIsFromTwelve}, {12, UIElement::ChatIsOff}}) {
    if (age > 0) PrefsManager::I().PlayerAge.Set(age);
    const auto told = [] { return UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel); };
    const auto press = [&](bool isKey) {
      if (isKey)
        Raise(Kind::KeyDown, uint16_t(Key::T)), Raise(Kind::KeyUp, uint16_t(Key::T));
      else
        Finger(Game).Press(Part(PanelType::MiniChatPanel, "Sign"));
    };
    for (const bool isKey : {true, false}) {
      press(isKey);
      ASSERT_TRUE(told() && told()->IsOpen());
      EXPECT_EQ(As<PopUpNotificationPanelOptions>(told()->Options())->UiElement, why) << age;
      EXPECT_FALSE(IsOpen());
      // The hint has to be gone before the next press, or the following check would find the old
      // one still open.
      Game.RunUntil([&] { return !told()->IsOpen(); });
    }
  }
}

TEST_F(ChatTest, WhatIsForOneNeverGoesToAll) {
  UIManager::Instance().Show(PanelType::ChatPanel);
  // Looks the row up afresh on each call, because rows change with the players. Inactive rows are
  // passed over, and an empty reference means that he is not listed.
  const auto bob = [&] {
    for (int i = 0; i < Part("Players/Content")->ChildCount(); ++i)
      if (const Engine::ObjectRef row = Part("Players/Content")->ChildAt(i); row->IsActive())
        if (row->Find<ChatPlayerToggle>()->Nickname() == "bobbob") return row->Find<Engine::Toggle>();
    return Engine::Ref<Engine::Toggle>();
  };
  const auto send = [&](const std::string& text) {
    Field().SetText(text);
    Part("Send")->Find<Engine::Control>()->Clicked.Raise();
    return std::exchange(Sent, "");
  };
  ASSERT_TRUE(bob());
  bob()->SetOn(true);
  EXPECT_EQ(Field().Text(), "bobbob:");
  EXPECT_EQ(send("bobbob:hi"), "to bobbob: hi|");
  EXPECT_EQ(Field().Text(), "bobbob:");
  // The name alone holds no message, so nothing goes out.
  EXPECT_EQ(send("bobbob"), "");
  // The text names nobody at its beginning, but the chosen partner still holds and gets the line.
  EXPECT_EQ(send("I like bobbob"), "to bobbob: I like bobbob|") << "only the name at the beginning is cut off";
  Field().SetText("bobbob:a secret");
  // He leaves between writing and sending. The secret has to be dropped, since without its
  // receiver it would otherwise be a line for everybody.
  Network().PlayerManager().RemovePlayer(Bob);
  Part("Send")->Find<Engine::Control>()->Clicked.Raise();
  EXPECT_EQ(Sent, "bobbob disconnected|") << "the host says so to all, and nothing else";
  EXPECT_EQ(Field().Text(), "");
  EXPECT_FALSE(bob());
}

TEST_F(ChatTest, TheNewestLineIsInSight) {
  UIManager::Instance().Show(PanelType::ChatPanel);
  for (int i = 0; i < 30; ++i) {
    Network().ChatManager()->HandleMessage("line " + std::to_string(i));
    Game.Run();
  }
  // Index 29 is the last of the 30 lines. Its centre lies inside the history only if the view has
  // followed the new lines.
  const Vec2 newest = Part("Lines")->ChildAt(29)->Find<Engine::RectNode>()->PixelRect().Center();
  EXPECT_TRUE(Part("History")->Find<Engine::RectNode>()->PixelRect().Contains(newest));
}

TEST_F(ChatTest, ALockedChatDoesNotOpen) {
  UIManager::Instance().Show(PanelType::ChatPanel);
  // Takes effect at once, without a frame: the open chat closes, and T does not bring it back.
  Game.Locator().GameSettings()->SetChatStatus(false);
  EXPECT_FALSE(IsOpen());
  Raise(Kind::KeyDown, uint16_t(Key::T)), Raise(Kind::KeyUp, uint16_t(Key::T));
  EXPECT_FALSE(IsOpen());
  Game.Locator().GameSettings()->SetChatStatus(true);
}

TEST_F(ChatTest, WhoeverDragsTheSmallWindowCanWalkAgain) {
  Game.Locator().GameData()->WorldData.GameType = GameType::Creative;  // as where friends are
  Finger(Game).Press(Part(PanelType::MiniChatPanel, "Key"));           // fingers are in use
  UIManager::Instance().ReturnToMainPanel();
  // The box opens the chat only when it has a line to show; an empty one lets the finger look
  // around.
  Network().ChatManager()->HandleMessage("Welcome");
  Game.Run(5);
  Finger(Game).Press(Part(PanelType::MiniChatPanel, "Box"));
  EXPECT_TRUE(IsOpen());
  UIManager::Instance().ReturnToMainPanel();
  Game.Run(5);
  const IInputController& input = *Game.Locator().InputController();
  Engine::RectNode& box = Engine::RectNode::Of(*Part(PanelType::MiniChatPanel, "Box"));
  const Vec2 corner = Engine::RectNode::Of(*Part(PanelType::MiniChatPanel, "Handle")).PixelRect().Center();
  const Vec2 before = box.Size();
  Raise(Kind::TouchDown, 0, corner);
  EXPECT_FALSE(input.InGameplay());
  Raise(Kind::TouchMove, 0, corner + Vec2(30, 5));
  // Events are in pixels and sizes in interface units, hence the division by the scale factor,
  // with one unit left for rounding. A larger y makes the box lower, so the second difference is
  // taken the other way round.
  EXPECT_NEAR(box.Size().x - before.x, 30 / Engine::Ui::ScaleFactor(), 1);
  EXPECT_NEAR(before.y - box.Size().y, 5 / Engine::Ui::ScaleFactor(), 1);
  // Far more than the screen holds, to reach the limits: the box stops short of the movement
  // control, and in the other direction at a height of 192.
  Raise(Kind::TouchMove, 0, corner - Vec2(0, 5000));
  EXPECT_GT(box.PixelRect().Y,
            Part(PanelType::PlayerHUDPanel, "Movement")->Find<Engine::RectNode>()->PixelRect().Max().y);
  Raise(Kind::TouchMove, 0, corner + Vec2(5000, 5000));
  EXPECT_FLOAT_EQ(box.Size().y, 192);
  // Ends the chat while the finger is still down. Walking has to be possible without waiting for
  // the release, which then changes nothing.
  Network().EndChat();  // the shared game is over
  EXPECT_TRUE(input.InGameplay());
  Raise(Kind::TouchUp, 0, corner);
  EXPECT_TRUE(input.InGameplay());
}

// One line that somebody has come would else darken a quarter of the picture all evening.
TEST_F(ChatTest, TheGroundOfTheLastLinesGoesAndTheLinesStay) {
  constexpr int LONG = 16 * 20, SHORT = 14 * 20;  // frames: 16 and 14 s
  const auto hasGround = [] { return Part(PanelType::MiniChatPanel, "Ground")->IsActive(); };
  const auto type = [this](Key key) { Raise(Kind::KeyDown, uint16_t(key)), Raise(Kind::KeyUp, uint16_t(key)); };
  type(Key::W);
  for (const char* line : {"Anna connected", "Ben connected"}) {
    SCOPED_TRACE(line);
    Network().ChatManager()->HandleMessage(line);
    // The ground is there after 14 s and gone after 16, so the test does not depend on the exact
    // frame. The second round shows that a new line starts the time again.
    Game.Run(SHORT);
    EXPECT_TRUE(hasGround());
    Game.Run(LONG - SHORT);
    EXPECT_FALSE(hasGround());
    EXPECT_TRUE(Part(PanelType::MiniChatPanel, "Lines")->ChildAt(0)->IsActive());
  }
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  Game.Run(5);
  UIManager::Instance().RaiseBackClicked();
  Game.Run(5);
  EXPECT_FALSE(hasGround()) << "no line is new";
  type(Key::Tab);
  EXPECT_TRUE(hasGround()) << "the free pointer can press it";
  type(Key::Tab);
  EXPECT_FALSE(hasGround());
  Finger(Game).Press(Part(PanelType::PlayerHUDPanel, "Crosshair"));
  EXPECT_TRUE(hasGround()) << "so can a finger";
}

TEST_F(ChatTest, APlainListTellsWhoIsChosen) {
  const auto list = Engine::SceneObject::Create("List")->Add<ChatOnlinePlayers>();
  list->Object().Add<Engine::ToggleGroup>()->AllowNone = true;
  std::string chosen;
  const auto told = list->PlayerSelected.Subscribe([&](const ChatPlayerData& who) { chosen += who.NickName + "|"; });
  list->AddPlayer(1, "Anna");
  list->AddPlayer(2, "Ben");
  list->Object().ChildAt(1)->Find<Engine::Toggle>()->SetOn(true);
  list->UpdatePlayer(2, "Benno");
  list->RemovePlayer(1);
  list->ResetlAllToggles();
  // "Ben" comes from switching his toggle on, "Benno" from renaming the chosen player, and the
  // bare bar from the reset, which reports an empty name. Removing Anna, who was not chosen,
  // reports nothing.
  EXPECT_EQ(chosen, "Ben|Benno||");
}

TEST_F(ChatTest, ABubbleShowsForFourSeconds) {
  const auto above = Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("Player/AboveHead"));
  CloudMessageViewer& bubble = dynamic_cast<CloudMessageViewer&>(*above->Find<ICloudMessageViewer>(true));
  // Nineteen letters pass whole; twenty are cut to 17 and three dots. A face becomes a sprite tag,
  // and a typed "<" is written as "<<>" so that it does not begin a tag.
  const std::pair<const char*, const char*> CASES[] = {{"nineteen letters ok", "nineteen letters ok"},
                                                       {"twenty letters are x", "twenty letters ar..."},
                                                       {":) <b>", "<sprite=14> <<>b>"}};
  for (const auto& [said, shown] : CASES) {
    bubble.Show(said);
    EXPECT_EQ(bubble.Text(), shown);
  }
  Game.Run(60);  // 3 s
  // Starts the four seconds anew. After 60 more frames the bubble has stood for 3 s and is still
  // there; after 85, or 4.25 s, it is gone.
  bubble.Show("again");
  Game.Run(60);
  EXPECT_TRUE(bubble.IsShown());
  Game.Run(25);
  EXPECT_FALSE(bubble.IsShown());
  bubble.SetIsVisible(false);
  bubble.Show("unseen");
  bubble.SetIsVisible(true);
  EXPECT_FALSE(bubble.IsShown()) << "what was said by somebody out of sight comes too late";
  bubble.Show("seen");
  // Switching the chat off also takes down a bubble that is already showing.
  Game.Locator().GameSettings()->SetChatStatus(false);
  Game.Run(2);
  EXPECT_FALSE(bubble.IsShown());
  Game.Locator().GameSettings()->SetChatStatus(true);
  Engine::Destroy(above);
}

}  // namespace
}  // namespace Qel::Quarvo
