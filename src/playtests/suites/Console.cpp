// Every command of the console, as players type it: with keys, and with fingers on a touch screen.
#include "engine/ui/Label.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Survivor.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/weather/WeatherController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

// Both tests run the same commands and differ only in the device. Commands that just answer are
// judged by the hint in the console, the others by the state of the world after it has closed. At
// the end the world is left and entered again, to see that a change has been saved.
class ConsoleTests final : public PlayTestBase {
 public:
  void ByKeys() { TryAll(Hands::Device::Mouse); }
  void ByFingers() { TryAll(Hands::Device::Fingers); }

 private:
  static void TryAll(Hands::Device device) {
    ClientPlayerController& player = EnterNewWorld(0, 42);
    Hands hands(device);
    Survivor typist(hands);
    hands.Turn({1, 0});  // the game follows the device that was used last
    const Vector3i feet = player.CurrentPosWorld();
    // The corner of the box that the last command fills. It belongs to the shell, so it must be
    // glass although the box is hollow.
    const Vector3i corner = feet + Vector3i(3, 0, 3);
    // The enchanting command works on the item in his hand, so there must be one.
    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Iron_Sword, 0), player);

    struct Row {
      const char* Line;
      std::function<bool()> IsDone;
    };
    // These leave the console open and are sent in a row. The last one asks for a row reaching 99
    // cells away and must be turned down: his own cell would be the first to become glass, so it
    // has to stay air.
    const Row ANSWERED[] = {
        {"/help", [] { return Hints().find("setblock") != std::string::npos; }},
        {"/help fill", [] { return Hints().find("/fill <from: x y z>") != std::string::npos; }},
        {"/me", [&] { return Hints().find(std::to_string(feet.x) + ", ") != std::string::npos; }},
        {"/fill ! ! ! !99 ! ! glass", [&] { return BlockAt(feet).ItemId() == ItemId::Air; }},
    };
    // The order matters. Adding time proves something only because the row before has made it
    // night, and clearing the weather only because it was raining. A mark with a number counts
    // from the player: !2 in the third place is two cells along z.
    const Row DONE[] = {
        {"/time set night", [] { return Services().DayNightTime()->IsNight(); }},
        {"/time add 14000", [] { return !Services().DayNightTime()->IsNight(); }},
        {"/weather rain", [] { return Services().WeatherController()->WeatherType() == WeatherType::Rain; }},
        {"/weather clear", [] { return Services().WeatherController()->WeatherType() != WeatherType::Rain; }},
        {"/difficulty hard", [] { return Services().GameSettings()->Difficulty() == LevelDifficulty::Hard; }},
        {"/enchant sharpness 2", [&] { return player.ItemInHand()->ItemProperties.Enchantment.IsActive(); }},
        {"/setblock ! ! !2 stone", [&] { return BlockAt(feet + Vector3i(0, 0, 2)).ItemId() == ItemId::Stone; }},
        {"/fill !3 ! !3 !7 !3 !7 glass hollow", [&] { return BlockAt(corner).ItemId() == ItemId::Glass; }},
    };
    OpenConsole(typist);
    for (const auto& [line, isDone] : ANSWERED) {
      Send(typist, line);
      Assert::IsTrue(isDone(), std::string(line) + " is answered with: " + Hints());
    }
    // The next loop opens the console anew for each command, so it must be closed first.
    typist.CloseScreens();
    for (const auto& [line, isDone] : DONE) {
      OpenConsole(typist);
      Send(typist, line);
      // Nobody closes the console here: a command that works does so itself, and the wait fails if
      // it stays open.
      typist.WaitForScreen(PanelType::PlayerHUDPanel);  // a notice may lie over it
      Assert::IsTrue(isDone(), std::string(line) + " has done nothing");
      typist.CloseScreens();
    }
    LookAt(corner);
    PlaySession::Current().TakePicture(Utils::OutFile("done.png"));

    // Glass that was only in memory would be missing after the world is loaded again.
    LeaveWorld({});
    WaitForPlayScreen({});
    QuickStart({}, true);
    Utils::WaitForWorldLoaded({});
    Assert::AreEqual(ItemId::Glass, BlockAt(corner).ItemId(), "What was filled is gone");
  }

  // Starts from the main screen and ends with the console open. With keys, the modifier is held
  // until the button has been clicked, because the pointer is needed for both clicks.
  static void OpenConsole(Survivor& typist) {
    const bool hasKeys = !typist.Hand().UsesFingers();
    if (hasKeys) typist.Hand().SetKey(Engine::Key::LeftAlt, true);  // frees the pointer
    typist.Wait(0.1);
    // Clicked only if the button is hidden, since a second click would fold the panel away again.
    if (!Utils::IsActive("PlayerHUDPanel/Console")) typist.ClickPart("PlayerHUDPanel/StateToggle");
    typist.Wait(1);
    typist.ClickPart("PlayerHUDPanel/Console");
    if (hasKeys) typist.Hand().SetKey(Engine::Key::LeftAlt, false);
    typist.WaitForScreen(PanelType::ConsolePanel);
  }

  // Needs the open console. With fingers the input field has to be tapped before typing; with keys
  // the text goes in at once and Return sends it. The wait at the end gives the answer time to
  // appear before Hints is read.
  static void Send(Survivor& typist, const std::string& line) {
    const bool hasKeys = !typist.Hand().UsesFingers();
    if (!hasKeys) typist.ClickPart("ConsolePanel/Input");
    typist.Hand().Type(line);
    typist.Wait(0.1);
    PlaySession::Current().TakePicture(Utils::OutFile("typed.png"));
    hasKeys ? typist.Hand().Press(Engine::Key::Return) : typist.ClickPart("ConsolePanel/Send");
    typist.Wait(0.2);
  }

  // Reads the text as it is now, so call it only while the console panel is there.
  static std::string Hints() { return Utils::Find("ConsolePanel/Hint")->Find<Engine::Label>()->Text(); }
};

}  // namespace

Suite ConsoleSuite() {
  return MakeSuite<ConsoleTests>("ConsoleTests",
                                 {{"ByKeys", &ConsoleTests::ByKeys}, {"ByFingers", &ConsoleTests::ByFingers}});
}

}  // namespace Qel::Quarvo::PlayTests
