// The lessons, taken by a pupil who does what their cards say: with fingers, and with mouse and keys.
#include <gtest/gtest.h>

#include "building/BuildManager.h"
#include "engine/platform/Key.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "kitlo/records/PlayerData.h"
#include "shell/UnfinishedFeatures.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IControllable.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/tutorial/Tutorial.h"
#include "ui/tutorial/TutorialBasic.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Key;
using Engine::PadAxis;
using Engine::PadButton;
using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;
// Learn takes one of these and passes each step to the matching DoWith function, so a further
// device needs a new value here, a new function and a line in Learn.
enum class With { Fingers, Keys, Pad };

// Each test gets its own game and has the lessons switched on only for its own duration. A test
// enters a world, then lets Learn work through the steps or drives single steps itself.
class TutorialTest : public testing::Test {
 protected:
  // Options runs while the members are still being built, which is why it is static. The switch
  // for lessons is set after the game exists but before a world is entered.
  TutorialTest() : Game(Options(), 0.05f, false, TestGame::Output::Offscreen) {
    UnfinishedFeatures::TutorialEnabled = true;
  }
  // The switch is global to the process, so it is put back here. Otherwise later tests in the same
  // program would find lessons in their worlds.
  ~TutorialTest() override { UnfinishedFeatures::TutorialEnabled = false; }

  static GameOptions Options() {
    GameOptions options;
    options.Device = DevicePerformance::High;  // which has weather
    return options;
  }
  // Order matters here: the world must be built before the loading screen can be waited for, and
  // the meadow needs the player's position, so it comes last.
  void Enter(GameType type) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = type;
    Game.Enter(world);
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([] { return UIManager::Instance().LoadingScreenPanel.Pending() == 0; });
    PlantMeadow();
  }
  // Lays flowers on a square of 9 by 9 places, from -4 to 4 in both directions, at the height of
  // the player's feet. The changes are gathered first and given to the world in one update.
  void PlantMeadow() {  // its flowers must not keep him from building
    constexpr int FAR = 4;
    IWorld& land = *Game.Locator().World();
    const Vector3i feet = LocalPlayer()->CurrentPosWorld();
    EvolvedBlocks flowers;
    for (int x = -FAR; x <= FAR; ++x)
      for (int z = -FAR; z <= FAR; ++z) {
        const BlockDataPosition place = land.GetBlockDataPosition(feet + Vector3i(x, 0, z));
        IWorld::AddUpdatedBlock(flowers, BlockChangedData(BlockChangedDataItem(place, {ItemId::Flower, 0})));
      }
    land.UpdateBlockWithRender(flowers, true, true);
  }
  // Looks the lessons up anew on each call, and null means there are none or they have ended.
  // Learn relies on that null to stop, and callers keep no pointer that could outlive the object.
  static TutorialBasic* Course() {
    const Engine::ObjectRef root = Engine::FindByPath("Tutorial");
    return root ? root->Find<TutorialBasic>().Get() : nullptr;
  }
  // Goes down from the course through nested stages to the innermost step. A stage without a
  // current step yields null, on which the cast fails and the loop ends.
  static TutorialStepBase* Step() {  // the step that runs now; null: a pause
    TutorialStepBase* step = Course();
    while (auto* stage = dynamic_cast<TutorialStageBase*>(step)) step = stage->CurrentStep();
    // A step whose object is not active in the tree counts as a pause too, so nobody acts on a
    // step that is not shown.
    return step && step->Object().IsActiveInTree() ? step : nullptr;
  }

  // The fixed Id makes down, move and up belong to one finger. A frame runs after each event, so
  // the game meets them one at a time.
  void Send(Kind what, Vec2 place = Vec2(0), Key key = Key::None) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(key), .Id = 1, .Position = place});
    Game.Run();
  }
  static Vec2 Middle() {
    const Engine::PixelSize size = Engine::Screen::Size();
    return Vec2(float(size.Width), float(size.Height)) / 2.0f;
  }
  void Tap(Vec2 place) { Send(Kind::TouchDown, place), Send(Kind::TouchUp, place); }
  // Send already runs a frame after the key goes down, so the key is held one frame longer than
  // asked: Press(Key::W, 4) holds it for five.
  void Press(Key key, int frames = 1) {
    Send(Kind::KeyDown, Vec2(0), key);
    Game.Run(frames);
    Send(Kind::KeyUp, Vec2(0), key);
  }

  // Makes one attempt at the step. Learn calls again as long as the same step runs, so an attempt
  // that comes too early is simply repeated.
  void DoWithFingers(const std::string& name, const TutorialStepBase& step) {
    if (name == "StepLookAround") {
      Send(Kind::TouchDown, Middle());
      // Seven moves of 8 pixels end 56 to the right of the middle, which is where the finger is
      // then lifted. Lifting it elsewhere would add a jump to the drag.
      for (int i = 1; i < 8; ++i) Send(Kind::TouchMove, Middle() + Vec2(float(i) * 8, 0));
      return Send(Kind::TouchUp, Middle() + Vec2(56, 0));
    }
    if (name == "StepBuildBlock") return Game.Run(20), Tap(Middle());
    if (name == "StepDestroyBlock") {
      Send(Kind::TouchDown, Middle());
      // A tap places a block, but breaking one takes a finger that stays down, here for 60 frames
      // and the one that Send runs.
      Game.Run(60);
      return Send(Kind::TouchUp, Middle());
    }
    const auto* click = dynamic_cast<const TutorialStepClick*>(&step);
    // Steps that wait for something other than a click, or that have no target yet, get a single
    // frame, and the next round of Learn looks again.
    if (!click || click->TargetSelectables().empty()) return Game.Run();
    Engine::ObjectRef target(&click->TargetSelectables().front()->Object());
    if (name == "StepMove") target = target->Child("Forward");  // the middle of the pad makes him sneak
    Tap(Engine::RectNode::Of(*target).PixelRect().Center());
  }

  // Uses the same step names as the finger version, but needs no targets: each step is answered
  // with a key or a mouse button, whatever the card points at.
  void DoWithKeys(const std::string& name) {
    if (name == "StepLookAround") {
      // Turning needs only the relative motion in Delta, and the pointer itself stays in the
      // middle.
      Game.App().Window()->Received.Raise({.What = Kind::PointerMove, .Position = Middle(), .Delta = Vec2(90, 0)});
      return Game.Run();
    }
    if (name == "StepMove") return Press(Key::W, 4);
    if (name.starts_with("StepDoubleClick")) return Press(Key::Space), Press(Key::Space);
    if (name == "StepJump" || name == "StepUp") return Press(Key::Space, 4);
    if (name == "StepDown") return Press(Key::LeftShift, 4);
    // One key both opens and closes the inventory, so a search for the word covers all four steps,
    // such as StepEnterInventory and StepInventoryExit.
    if (name.find("Inventory") != std::string::npos) return Press(Key::E);
    if (name == "StepBuildBlock" || name == "StepDestroyBlock") {
      Game.Run(20);
      // Button 2 builds and button 0 breaks. Building needs a short press of 2 frames, breaking
      // one of 60.
      const auto button = uint16_t(name == "StepBuildBlock" ? 2 : 0);
      Game.App().Window()->Received.Raise({.What = Kind::PointerDown, .Code = button, .Position = Middle()});
      Game.Run(name == "StepBuildBlock" ? 2 : 60);
      Game.App().Window()->Received.Raise({.What = Kind::PointerUp, .Code = button, .Position = Middle()});
      return Game.Run();
    }
    // What is left are steps that are passed by confirming, such as StartStepClick, StepClickBlock
    // or StepRainOn.
    Press(Key::Return);
  }

  // Here the button is held for exactly the given number of frames, since the event is raised
  // without Send and its extra frame.
  void Push(PadButton button, int frames = 1) {
    Game.App().Window()->Received.Raise({.What = Kind::PadDown, .Code = uint16_t(button)});
    Game.Run(frames);
    Game.App().Window()->Received.Raise({.What = Kind::PadUp, .Code = uint16_t(button)});
    Game.Run();
  }
  // An axis keeps its last value until another event comes, so the second event with 0 is needed.
  // Without it the player would go on turning or walking through the next steps.
  void Lean(PadAxis axis, int frames) {
    Game.App().Window()->Received.Raise({.What = Kind::PadMove, .Code = uint16_t(axis), .Value = 1});
    Game.Run(frames);
    Game.App().Window()->Received.Raise({.What = Kind::PadMove, .Code = uint16_t(axis), .Value = 0});
    Game.Run();
  }
  // The triggers are axes and so go through Lean, while the other controls are buttons. Jumping
  // and rising have no line of their own, because the last line presses A for them.
  void DoWithPad(const std::string& name) {
    if (name == "StepLookAround") return Lean(PadAxis::RightX, 10);
    if (name == "StepMove") return Lean(PadAxis::LeftY, 4);
    if (name.starts_with("StepDoubleClick")) return Push(PadButton::A), Push(PadButton::A);
    if (name == "StepDown" || name == "StepExitInventory" || name == "StepInventoryExit") return Push(PadButton::B, 2);
    if (name == "StepEnterInventory" || name == "StepInventoryEnter") return Push(PadButton::Y);
    if (name == "StepBuildBlock") return Game.Run(20), Lean(PadAxis::LeftTrigger, 2);
    if (name == "StepDestroyBlock") return Game.Run(20), Lean(PadAxis::RightTrigger, 60);
    Push(PadButton::A, 2);
  }

  static Engine::Rect PlaceOf(const char* path) { return Engine::RectNode::Of(*Engine::FindByPath(path)).PixelRect(); }
  // Nothing lies over the card, the arrow is whole, and the last card does not offer to skip what has ended.
  static void CheckCard(const std::string& step) {
    // Learn calls this once for each newly met step, before acting on it, so the layout is judged
    // as the pupil first sees it.
    const Engine::ObjectRef lessons = Engine::FindByPath("Tutorial");
    const Engine::Rect card = PlaceOf("Tutorial/Card"), arrow = PlaceOf("Tutorial/Arrow/Main");
    EXPECT_GE(arrow.Y, 0) << step;
    EXPECT_EQ(Engine::FindPart(lessons, "Card/Skip")->IsActive(), step != "StepTutorialFinish") << step;
    const Panel* message = UIManager::Instance().GetPanel(PanelType::AlertPanel);
    // Without an open alert nothing can cover the card, and the remaining check is left out.
    if (!message || !message->IsOpen()) return;
    const Engine::ObjectRef plate = Engine::FindPart(message->Root(), "Text")->Parent();
    // Y grows downwards, so the top of the message must not be above the lower edge of the card. A
    // card at 10 with a height of 50 allows a message from 60 on.
    EXPECT_GE(Engine::RectNode::Of(*plate).PixelRect().Y, card.Y + card.Height) << step;
  }

  // Gives the names of the steps in the order in which they were met.
  std::vector<std::string> Learn(With device) {
    std::vector<std::string> met;
    // The lessons begin for keys. A tap in the corner, away from the controls, turns them to
    // fingers, and a pad has to announce itself before its events count.
    if (device == With::Fingers) Tap(Vec2(4, 4));
    if (device == With::Pad) Game.App().Window()->Received.Raise({.What = Kind::PadConnected});
    // The limit ends the loop if a lesson hangs. The list then stops at that step, and the
    // comparison in the test shows where.
    for (int i = 0; i < 3000 && Course(); ++i) {
      const Panel* active = UIManager::Instance().ActivePanel();
      // What the pupil does can complete a quest, and the panel that reports it would take the
      // input meant for the lesson.
      if (active && active->Type() == PanelType::QuestCompletedPanel) UIManager::Instance().RaiseBackClicked(false);
      const TutorialStepBase* step = Step();
      if (!step) {
        Game.Run();
        continue;
      }
      // The name is copied, because the actions below run frames in which the step may end.
      const std::string name = step->Object().Name;
      // Only the last name is compared. A step that takes several rounds is noted once, but one
      // that came back after another would appear twice and fail the test.
      if (met.empty() || met.back() != name) {
        met.push_back(name);
        CheckCard(name);
        if (name == "StepBuildBlock" && device == With::Keys) Press(Key::A, 20);  // around the place, into the flowers
      }
      if (device == With::Fingers) DoWithFingers(name, *step);
      if (device == With::Keys) DoWithKeys(name);
      if (device == With::Pad) DoWithPad(name);
    }
    return met;
  }
  TestGame Game;
};

// The names are those of the step objects and must match the ones the DoWith functions look for.
// The comparison is exact, so an added, dropped or moved step has to be entered here.
const std::vector<std::string> SURVIVAL = {
    "StartStepClick",     "StepLookAround",    "StepMove",          "StepJump",       "ShowButtons",
    "StepEnterInventory", "StepClickBlock",    "StepExitInventory", "StepBuildBlock", "StepDestroyBlock",
    "StepInventoryEnter", "StepInventoryExit", "StepTutorialFinish"};
// The first four entries deal with flight, the rest with weather.
// WhoeverLandsInALessonOnFlightCanGoOn cuts the list after the fourth, so a new flight step must
// change that number too.
const std::vector<std::string> SKY = {"StepDoubleClickJump", "StepUp",         "StepDown",
                                      "StepDoubleClickFly",  "StepWeatherOn",  "StepRainOn",
                                      "StepRainOff",         "StepWeatherOff", "StepTutorialFinish"};

// The order of the two worlds matters: passing the survival lessons sets the flag checked below,
// after which the creative world begins with flight instead of the basics.
TEST_F(TutorialTest, ASurvivalWorldTeachesWithFingersAndACreativeOneTheRest) {
  Enter(GameType::Survival);
  const IGameSettings& settings = *Game.Locator().GameSettings();
  ASSERT_TRUE(Course());
  // The lessons change the difficulty while they run. It must be Easy again once they end, as
  // checked below.
  EXPECT_EQ(settings.Difficulty(), LevelDifficulty::Peaceful);
  EXPECT_EQ(Learn(With::Fingers), SURVIVAL);
  EXPECT_FALSE(Course());
  EXPECT_EQ(settings.Difficulty(), LevelDifficulty::Easy);
  EXPECT_FALSE(LocalPlayer()->BuildManager()->BuildingDisabled());
  EXPECT_TRUE(PrefsManager::I().TutorialBasicSurvivalPassed.Get());

  Game.Leave();
  Enter(GameType::Creative);
  EXPECT_EQ(Learn(With::Fingers), SKY);
}

TEST_F(TutorialTest, MouseAndKeysDoAsWell) {
  Enter(GameType::Survival);
  EXPECT_EQ(Learn(With::Keys), SURVIVAL);
  Game.Leave();
  Enter(GameType::Creative);
  EXPECT_EQ(Learn(With::Keys), SKY);
}

TEST_F(TutorialTest, APadDoesAsWell) {
  Enter(GameType::Survival);
  EXPECT_EQ(Learn(With::Pad), SURVIVAL);
  Game.Leave();
  Enter(GameType::Creative);
  EXPECT_EQ(Learn(With::Pad), SKY);
}

// Marks the basics as passed, so that the creative world begins with flight. The pupil then comes
// down by himself in two lessons, and neither may leave him stuck.
TEST_F(TutorialTest, WhoeverLandsInALessonOnFlightCanGoOn) {
  PrefsManager::I().TutorialBasicSurvivalPassed.Set(true);
  Enter(GameType::Creative);
  Tap(Vec2(4, 4));
  // Finds the button in the screen that is active now and holds it twice for 40 frames, with a
  // pause after each, so that he surely reaches the ground.
  const auto land = [this] {
    const Vec2 down = Engine::RectNode::Of(*Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "FlyDown"))
                          .PixelRect()
                          .Center();
    for (int i = 0; i < 2; ++i) {
      Send(Kind::TouchDown, down);
      Game.Run(40);
      Send(Kind::TouchUp, down);
      Game.Run(20);
    }
  };
  for (const char* name : {"StepUp", "StepDoubleClickFly"}) {
    // Takes the lessons one by one until the wanted step runs, or lets a frame pass during a
    // pause. The assertions behind the loop catch a step that does not come within 300 rounds.
    for (int i = 0; i < 300 && !(Step() && Step()->Object().Name == name); ++i)
      Step() ? DoWithFingers(Step()->Object().Name, *Step()) : Game.Run();
    ASSERT_TRUE(Step());
    ASSERT_EQ(Step()->Object().Name, name);
    land();
    // After landing in StepUp he must be in flight again, since that lesson needs it. In
    // StepDoubleClickFly landing is accepted and he stays down. The string_view makes this a
    // comparison of text and not of addresses.
    EXPECT_EQ(LocalPlayer()->Controls()->InSoarState(), name == std::string_view("StepUp"));
  }
  // Landing has already fulfilled the last lesson on flight, so the next step is StepWeatherOn,
  // the fifth entry at index 4.
  EXPECT_EQ(Learn(With::Fingers), std::vector(SKY.begin() + 4, SKY.end()));
}

TEST_F(TutorialTest, TheArrowForLookingAroundComesBackAfterTheMenu) {
  Enter(GameType::Survival);
  Tap(Vec2(4, 4));
  Game.RunUntil([] { return Step() != nullptr; });
  DoWithFingers("StartStepClick", *Step());
  Game.RunUntil([] { return Step() && Step()->Object().Name == "StepLookAround"; });
  // Waits five frames before it looks, so that the lesson can react to the menu. It asks whether
  // the image is enabled, not whether its object is active.
  const auto isShown = [this] {
    Game.Run(5);
    return Engine::FindPart(Engine::FindByPath("Tutorial"), "Arrow/Main")->Find<Engine::Image>()->IsEnabled();
  };
  EXPECT_TRUE(isShown());
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  EXPECT_FALSE(isShown());
  UIManager::Instance().RaiseBackClicked(false);
  EXPECT_TRUE(isShown());
}

TEST_F(TutorialTest, TheFirstSentenceIsWholeOnAScreenThatIsNotWide) {
  // The size is set before the world is entered, so the card is laid out for the small window from
  // the start.
  Game.App().Window()->SetSize({240, 180});
  Enter(GameType::Survival);
  Game.RunUntil([] { return Step() != nullptr; });
  const auto sentence = Engine::FindPart(Engine::FindByPath("Tutorial"), "Card/Sentence")->Find<Engine::Label>();
  // The first round sees the sentence for keys. The tap at its end turns the lesson to fingers, so
  // the second round checks the other wording.
  for (const char* device : {"keys", "fingers"}) {
    Game.Run(5);
    EXPECT_FALSE(sentence->Layout().IsCut) << device;
    Tap(Vec2(4, 4));
  }
}

TEST_F(TutorialTest, WhoeverAsksForLessonsAgainGetsThem) {
  PrefsManager::I().TutorialBasicSurvivalPassed.Set(true);
  // Creating the tutorial is enough to clear the flag, and no world has to be entered.
  const auto nextStart = std::make_unique<Tutorial>(Game.Locator());
  EXPECT_FALSE(PrefsManager::I().TutorialBasicSurvivalPassed.Get());
}

TEST_F(TutorialTest, TheProgramCanEndDuringALesson) {
  // No expectation follows the end of the program: the test passes if the shutdown and the
  // fixture's own cleanup get through.
  Enter(GameType::Survival);
  ASSERT_TRUE(Course());
  Game.Quit();  // the tutorial's objects are destroyed after all services
}

// Leaving and skipping both restore difficulty, but they differ in the flag: after leaving the
// lessons start again, after skipping they count as passed.
TEST_F(TutorialTest, WhoeverLeavesOrSkipsFindsAllAsItWas) {
  Enter(GameType::Survival);
  Game.RunUntil([] { return Step() != nullptr; });
  EXPECT_TRUE(LocalPlayer()->BuildManager()->BuildingDisabled());
  Game.Leave();
  EXPECT_EQ(Game.Locator().GameSettings()->Difficulty(), LevelDifficulty::Easy);
  EXPECT_FALSE(PrefsManager::I().TutorialBasicSurvivalPassed.Get()) << "it begins anew";

  Enter(GameType::Survival);
  Game.RunUntil([] { return Step() != nullptr; });
  // The first tap only turns the lesson to fingers, the second hits the button.
  Tap(Vec2(4, 4));
  Tap(Engine::RectNode::Of(*Engine::FindPart(Engine::FindByPath("Tutorial"), "Skip")).PixelRect().Center());
  Game.Run();
  EXPECT_FALSE(Course());
  EXPECT_FALSE(LocalPlayer()->BuildManager()->BuildingDisabled());
  EXPECT_EQ(Game.Locator().GameSettings()->Difficulty(), LevelDifficulty::Easy);
  EXPECT_TRUE(PrefsManager::I().TutorialBasicSurvivalPassed.Get());
}

}  // namespace
}  // namespace Qel::Quarvo
