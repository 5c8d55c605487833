// What any test may ask of another game. Steps that only one suite needs stand in its own row.
#include "input/body/PlayerMob.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

using Utils = PlayTestUtils;

Suite GameStepsSuite() {
  Suite suite;
  suite.Name = "GameSteps";
  suite.Steps = {
      // --- Into a game. The other program starts without one.
      MakeStep(
          "StartGame", +[] { Utils::StartGame({}); }),  // with the present profile, up to the menu
      MakeStep(
          "EnterNewWorld", +[](int type, int64_t seed) { EnterNewWorld(type, seed); }),  // on an empty profile
      MakeStep(
          "EnterLastWorld",
          +[](bool isCreative) {  // starts the game if it does not run yet
            if (!IServiceLocator::Instance) Utils::StartGame({});
            Utils::PlayDefaultWorld({}, isCreative);
            Utils::WaitForWorldLoaded({});
          }),
      MakeStep(
          "LeaveWorld", +[] { LeaveWorld({}); }),
      MakeStep(
          "StayInMenu", +[] { StayInMenu({}); }),

      // --- In a world
      MakeStep(
          "Command", +[](std::string line) { Command(line); }),
      MakeStep(
          "SetBlock", +[](Vector3i place, std::string block) { Command("/setblock " + ToWord(place) + " " + block); }),
      MakeStep(
          "BlockAt", +[](Vector3i place) { return BlockAt(place).ItemId(); }),
      MakeStep(
          "Place", +[] { return Utils::Player().CurrentPosWorld(); }),  // where the player is
      MakeStep(
          "SaveWorld",
          +[] {
            bool isSaved = false;
            Services().World()->SaveWorld([&] { isSaved = true; });
            Utils::WaitForConditionTrue(
                {}, [&] { return isSaved; }, 20);
          }),

      // --- Services of the test itself
      MakeStep(
          "Sleep", +[](double seconds) { Utils::Sleep({}, seconds); }),
      MakeStep(
          "ExpectError", +[](std::string text) { PlaySession::Current().ExpectError(text); }),
      MakeStep(
          "TakePicture", +[](std::string file) { PlaySession::Current().TakePicture(file); }),
  };
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
