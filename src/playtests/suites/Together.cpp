// Two games share a world: the test's own is the host, the other one a guest.
#include <cmath>

#include "engine/platform/Device.h"
#include "kitlo/records/PlayerData.h"
#include "network/session/Peer2PeerManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

Peer2PeerManager& Sharing() { return *Services().Network()->Peer2PeerManager(); }
int PlayersCount() { return Services().Network()->PlayerManager().Count(); }

class TogetherTests final : public PlayTestBase {
 public:
  // A guest comes by the host's address, stands in his land, and walks there; both see each other.
  void GuestWalks() {
    Vector3i home;
    OtherGame& guest = Meet(home);
    const auto isSame = [&](Vector3i place) {
      return guest.Ask<ItemId>("BlockAt", place) == BlockAt(place).ItemId();
    };
    for (int x = -48; x <= 48; x += 16)
      for (int z = -48; z <= 48; z += 16)
        for (int y = -3; y <= 1; ++y) {
          const Vector3i place = home + Vector3i(x, y, z);
          Assert::IsTrue(isSame(place), "The land differs at " + place.ToString());
        }
    const Vector3i there = home + Vector3i(20, 3, 6);
    guest.Run("GoTo", there);
    WaitUntil([&] { return IsSeenNear(there); }, "the guest where he has gone");
    WaitUntil([&] { return guest.Ask<int>("Players") == 2; }, "the host, as the guest sees him");

    guest.Run("LeaveWorld");
    WaitUntil([] { return PlayersCount() == 1; }, "the guest to be gone");
    Assert::IsTrue(Sharing().IsHost(), "The world is no longer open");
    const auto record = Services().GameData()->GetPlayers().back();
    Assert::IsTrue(Vector3i::Distance(record->SpawnPosition, there) < 5, "His place is not kept");
  }

 private:
  OtherGame& Meet(Vector3i& home) {
    home = EnterNewWorld(2, 42).CurrentPosWorld();
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("Join", "127.0.0.1");
    return guest;
  }
  static void WaitUntil(const std::function<bool()>& condition, const std::string& what) {
    PlaySession::Current().RunUntil(condition, 15, what);
  }
  static bool IsSeenNear(Vector3i place) {
    for (const INetworkPlayer* player : Services().Network()->PlayerManager().GetPlayers())
      if (player != &Utils::Player() && Vector3i::Distance(player->CurrentPosWorld(), place) < 5) return true;
    return false;
  }
};

void GoTo(Vector3i place) {
  Utils::Player().EnableFly(true);
  Utils::Player().CarryEyesTo(Engine::Vec3(place.x, place.y + 1, place.z));
}

void Join(std::string address) {
  Assert::IsTrue(Sharing().Join(address), "That is no address");
  Utils::WaitForWorldLoaded({}, 30);
}

}  // namespace

Suite TogetherSuite() {
  using S = TogetherTests;
  Suite suite = MakeSuite<S>("TogetherTests", {{"GuestWalks", &S::GuestWalks}},
                             {MakeStep("GoTo", &GoTo), MakeStep("Join", &Join), MakeStep("Players", &PlayersCount)});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
