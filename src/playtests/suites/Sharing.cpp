// What one player builds, another finds in the catalogue: two games and an online service, each a program of its own.
#include "engine/ui/Button.h"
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
#include "shell/IVantorEvents.h"
#include "shell/ports/ILoadingScreen.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Utils = PlayTestUtils;

void UseService(std::string address) {
  PlaySession::Current().Prepare = [address](GameOptions& options) { options.Server = address; };
}

// Opens a tab of the shared worlds from the menu. One's own worlds stand at the end of the tabs.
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

// Begins to share the world in which the player stands.
void BeginSharing() {
  Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
  Utils::WaitForActiveAndClick<Button>({}, "GameMenuPanel/Share", 1);
  Utils::WaitForActiveAndClick<Button>({}, "ShareWorldFromGamePanel/Share");
}
void ShareWorld() {
  BeginSharing();
  Utils::WaitForDeactive({}, "ShareWorldFromGamePanel", 30);
}
void RunFrames(int count) {
  for (int i = 0; i < count; ++i) PlaySession::Current().RunFrame();
}

class SharingTests final : public PlayTestBase {
 public:
  // A world travels to a friend by way of the service, though one program after the other dies.
  void WorldsTravel() {
    const std::vector<std::string> service = {"--folder", std::filesystem::absolute("service"), "--loopback"};
    std::filesystem::remove_all("service");
    UseService(StartProgram("standin", service).FirstLine());
    ClientPlayerController& builder = EnterNewWorld(0, 42);
    const Vector3i place = builder.CurrentPosWorld() + Vector3i(2, 0, 2);
    Command("/setblock " + ToWord(place) + " glass");
    ShareWorld();
    LeaveWorld({});

    const std::string again = StartProgram("standin", service).FirstLine();  // the new service has forgotten nothing
    OtherGame& friendly = StartOtherGame("friend");
    friendly.Run("UseService", again);
    for (const int frames : {3, 8, 20}) {
      friendly.Run("OpenTab", std::string("New"));
      friendly.Begin("FetchNewestWorld");
      RunFrames(frames * 5);
      friendly.Kill();
      friendly.Start();
      friendly.Run("UseService", again);
      Assert::IsTrue(friendly.Ask<int>("SavedWorlds") <= 1, "There is half a world");
    }
    friendly.Run("FetchNewestWorld");
    Assert::AreEqual(ItemId::Glass, friendly.Ask<ItemId>("BlockAt", place), "What was built has not arrived");
  }

  // A maker who dies while his game packs or sends a world keeps all that he had, and nobody finds half a world.
  void MakersDie() {
    const Utils test;
    std::filesystem::remove_all("service");
    const std::string address =
        StartProgram("standin", {"--folder", std::filesystem::absolute("service"), "--loopback"}).FirstLine();
    OtherGame& maker = StartOtherGame("maker");
    maker.Run("UseService", address);
    maker.Run("EnterNewWorld", 0, 42);
    const auto place = maker.Ask<Vector3i>("Place") + Vector3i(2, 0, 2);
    maker.Run("SetBlock", place, std::string("glass"));
    maker.Run("SaveWorld");
    for (const int frames : {120, 125, 130, 140}) {  // some 120 frames pass before the upload begins
      maker.Begin("ShareWorld");
      RunFrames(frames);
      maker.Kill();
      maker.Start();
      maker.Run("UseService", address);
      Assert::AreEqual(1, maker.Ask<int>("SavedWorlds"), "His worlds");
      maker.Run("EnterLastWorld", true);
      Assert::AreEqual(ItemId::Glass, maker.Ask<ItemId>("BlockAt", place), "What he has built");
    }
    maker.Run("ShareWorld");
    UseService(address);
    FetchNewestWorld();
    Assert::AreEqual(ItemId::Glass, BlockAt(place).ItemId(), "What was built has not arrived");
  }

  // When the service dies, whatever is under way ends, the clock goes on, and the second try works.
  void TheServiceDies() {
    const Utils test;
    std::filesystem::remove_all("service");
    std::vector<std::string> options = {"--folder", std::filesystem::absolute("service"), "--loopback"};
    OtherProgram* service = &StartProgram("standin", options);
    const std::string address = service->FirstLine();
    options.insert(options.begin(), address.substr(address.rfind(':') + 1));  // always at the same port
    UseService(address);
    for (const char* error : {"error=>", "Failed to login"}) PlaySession::Current().ExpectError(error);
    const auto dieAfter = [&](int frames) {
      RunFrames(frames);
      service->Kill();
      Utils::WaitForConditionTrue(
          {}, [] { return Services().LoadingScreen()->Pending() == 0; }, 60);
      service = &StartProgram("standin", options);
      service->FirstLine();
    };

    EnterNewWorld(0, 42);
    for (const int frames : {1, 4, 8, 14}) {
      BeginSharing();
      dieAfter(frames);
      GoToHud({});
      const int64_t time = Services().VantorEvents()->Time();
      Utils::Sleep({}, 0.5);
      Assert::IsTrue(Services().VantorEvents()->Time() > time, "The clock stands still");
    }
    ShareWorld();
    LeaveWorld({});
    OpenTab("New");
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD);
    service->Kill();
    Utils::WaitForActiveAndClick<Button>({}, Paths::PREVIEW_PLAY);
    dieAfter(0);
    Assert::AreEqual(1, SavedWorlds(), "There is half a world");
    FetchNewestWorld();
  }
};

}  // namespace

Suite SharingSuite() {
  using S = SharingTests;
  return MakeSuite<S>(
      "SharingTests",
      {{"WorldsTravel", &S::WorldsTravel}, {"MakersDie", &S::MakersDie}, {"TheServiceDies", &S::TheServiceDies}},
      {MakeStep("UseService", &UseService), MakeStep("OpenTab", &OpenTab),
       MakeStep("FetchNewestWorld", &FetchNewestWorld), MakeStep("SavedWorlds", &SavedWorlds),
       MakeStep("ShareWorld", &ShareWorld)});
}

}  // namespace Qel::Quarvo::PlayTests
