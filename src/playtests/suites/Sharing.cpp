// What one player builds, another finds in the catalogue: two games and an online service, each a program of its own.
#include "persistence/worlds/DataCache.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/OtherProgram.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ILoadingScreen.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Utils = PlayTestUtils;

void UseService(std::string address) {
  PlaySession::Current().Prepare = [address](GameOptions& options) { options.Server = address; };
}

// From the menu, where one's own worlds stand at the end of the tabs.
void OpenTab(std::string tab) {
  if (!IServiceLocator::Instance) Utils::StartGame({});
  WaitForPlayScreen({});
  Utils::WaitForActiveAndClick<Button>({}, Paths::SHARED_WORLDS);
  Utils::WaitForActiveAndClick<Button>({}, "WorldsBannersPanel/Tabs/" + tab, 1);
}
void FetchNewestWorld() {
  OpenTab("New");
  Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD);
  Utils::WaitForActiveAndClick<Button>({}, Paths::PREVIEW_PLAY);
  Utils::WaitForWorldLoaded({}, 30);
}
int SavedWorlds() {
  if (!IServiceLocator::Instance) Utils::StartGame({});
  WaitForPlayScreen({});
  return int(Services().DataCache()->GetGameDatas().size());
}

class SharingTests final : public PlayTestBase {
 public:
  // A world travels to a friend, whoever dies on the way.
  void WorldsTravel() {
    const std::vector<std::string> service = {"--folder", std::filesystem::absolute("service"), "--loopback"};
    std::filesystem::remove_all("service");
    UseService(StartProgram("standin", service).FirstLine());
    ClientPlayerController& builder = EnterNewWorld(0, 42);
    const Vector3i place = builder.CurrentPosWorld() + Vector3i(2, 0, 2);
    Command("/setblock " + ToWord(place) + " glass");
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    Utils::WaitForActiveAndClick<Button>({}, "GameMenuPanel/Share", 1);
    Utils::WaitForActiveAndClick<Button>({}, "ShareWorldFromGamePanel/Share");
    Utils::WaitForDeactive({}, "ShareWorldFromGamePanel", 30);
    LeaveWorld({});

    const std::string again = StartProgram("standin", service).FirstLine();  // has forgotten nothing
    OtherGame& friendly = StartOtherGame("friend");
    friendly.Run("UseService", again);
    for (const int frames : {3, 8, 20}) {
      friendly.Run("OpenTab", std::string("New"));
      friendly.Begin("FetchNewestWorld");
      for (int i = 0; i < frames * 5; ++i) PlaySession::Current().RunFrame();
      friendly.Kill();
      friendly.Start();
      friendly.Run("UseService", again);
      Assert::IsTrue(friendly.Ask<int>("SavedWorlds") <= 1, "There is half a world");
    }
    friendly.Run("FetchNewestWorld");
    Assert::AreEqual(ItemId::Glass, friendly.Ask<ItemId>("BlockAt", place), "What was built has not arrived");
  }
};

}  // namespace

Suite SharingSuite() {
  using S = SharingTests;
  return MakeSuite<S>("SharingTests", {{"WorldsTravel", &S::WorldsTravel}},
                      {MakeStep("UseService", &UseService), MakeStep("OpenTab", &OpenTab),
                       MakeStep("FetchNewestWorld", &FetchNewestWorld), MakeStep("SavedWorlds", &SavedWorlds)});
}

}  // namespace Qel::Quarvo::PlayTests
