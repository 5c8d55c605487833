// A friend with a slow device visits. It is spared newcomers, but nobody who lives in the host's world is lost for it.
#include <algorithm>
#include <string>
#include <vector>

#include "entities/Entity.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "network/session/Peer2PeerManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/evening/Friend.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;
using KitloCore::Guid;

constexpr int COW_EGG = 2;

int CountEntities() { return int(Services().EntityLifeCycleSystem()->GetEntities().size()); }

void FlyTo(Vector3i place) {  // as fast as one flies, so that land comes and goes on the way
  constexpr float STEP = 4;   // blocks
  ClientPlayerController& player = Utils::Player();
  player.EnableFly(true);
  for (Engine::Vec3 way = ToV3(place) - player.TrPosition(); Engine::Length(way) > STEP;
       way = ToV3(place) - player.TrPosition()) {
    player.CarryEyesTo(player.Eyes() + Engine::Normalize(way) * STEP);
    Utils::Sleep({}, 0.1);
  }
}

bool IsToldOfSlowness() {
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  const auto told = notice && notice->IsOpen() ? As<PopUpNotificationPanelOptions>(notice->Options()) : nullptr;
  return told && told->UiElement == UIElement::TooSlowForMore;
}

// Sets things out in rows of four on level ground, by hand. Answers how many are left a second later.
int SetOut(int item, int variant, Vector3i ground, int count) {
  constexpr float NEAR = 24;  // blocks; wild cows come farther away
  const EntityId kind = ItemId(item) == ItemId::Boat ? EntityId::Boat : EntityId::Cow;
  const auto there = [&] {
    return int(std::ranges::count_if(Services().EntityLifeCycleSystem()->GetEntities(), [&](const Entity* entity) {
      return entity->Id() == kind && Vector3i::Distance(entity->VoxelPosition(), ground) < NEAR;
    }));
  };
  Friend me;
  const int before = there();
  Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId(item), variant), me.Body());
  me.Body().EnableFly(true);
  for (int i = 0; i < count; ++i) {
    const Vector3i cell = ground + Vector3i(i % 4 * 3, 0, i / 4 * 3);
    const int last = there();
    for (int press = 0; press < 8 && there() == last; ++press) {  // a cow may stand in the way
      me.Body().CarryEyesTo(ToV3(cell) + Engine::Vec3(0, 3.4f, -1));
      Utils::Sleep({}, 0.3);
      me.LookAt(ToV3(cell) + Engine::Vec3(0, 0.5f, 0));
      me.Hand().UseOnce();
      Utils::Sleep({}, 0.3);
    }
  }
  Utils::Sleep({}, 1);
  return there() - before;
}

class SlowFriendTests final : public PlayTestBase {
 public:
  // The host flies away and back, again and again, and finds all his animals and his dogs. His friend is there, or
  // elsewhere, so that the land is left alone.
  void AnimalsStay() {
    const Vector3i home = EnterNewWorld(0, 42).CurrentPosWorld();
    std::vector<std::string> animals;
    for (int i = 0; i < 100; ++i) animals.push_back(Settle(i % 2 ? EntityId::Cow : EntityId::Sheep, home, i));
    for (int i = 0; i < 3; ++i) animals.push_back(Settle(EntityId::Wolf, home, i, Utils::Player().PlayerOfflineId()));
    OtherGame& guest = Visit();
    for (const int guestIsAt : {300, 300, 0}) {  // blocks from there
      guest.Run("FlyTo", home + Vector3i(0, 20, guestIsAt));
      FlyTo(home + Vector3i(400, 20, 0));
      Utils::Sleep({}, 5);
      FlyTo(home + Vector3i(0, 3, 0));
      Utils::Sleep({}, 5);
      const auto isGone = [](const std::string& guid) {
        return !Services().EntityLifeCycleSystem()->GetEntity(Guid(guid));
      };
      Assert::AreEqual(0, int(std::ranges::count_if(animals, isGone)), "Animals are gone");
    }
    Assert::IsTrue(guest.Ask<int>("CountEntities") >= int(animals.size()), "His friend does not see them all");
  }

  // Both set out animals and boats beside the slow device, until it has enough of them.
  void NewcomersAreFew() {
    const Vector3i home = EnterNewWorld(0, 42).CurrentPosWorld(), ground = home + Vector3i(-5, -1, -5);
    IEntityLifeCycleSystem& life = *Services().EntityLifeCycleSystem();
    life.DisablePopulateWorld();  // wild cows would be counted, too
    for (Entity* wild : std::vector(life.GetEntities()))
      if (wild->Chunk()) life.DisposeEntity(wild->Chunk(), *wild);
    OtherGame& guest = Visit();
    const int cow = int(ItemId::Spawn_Egg), boat = int(ItemId::Boat);
    Assert::AreEqual(4, SetOut(cow, COW_EGG, ground, 4), "The host's cows");
    Assert::AreEqual(2, SetOut(boat, 0, ground + Vector3i(0, 0, 3), 2), "The host's boats");
    Assert::AreEqual(4, guest.Ask<int>("SetOut", cow, COW_EGG, ground + Vector3i(0, 0, 6), 4), "The guest's cows");
    Assert::AreEqual(2, guest.Ask<int>("SetOut", boat, 0, ground + Vector3i(0, 0, 9), 2), "The guest's boats");
    Assert::IsFalse(IsToldOfSlowness() || guest.Ask<bool>("IsToldOfSlowness"), "Somebody is told of slowness");
    for (int i = 0; i < 60; ++i) Settle(EntityId::Sheep, home, i);
    Assert::AreEqual(0, SetOut(boat, 0, ground, 1), "One too many");
    Assert::IsTrue(IsToldOfSlowness(), "The host is not told why");
    Assert::AreEqual(0, guest.Ask<int>("SetOut", boat, 0, ground, 1), "One too many");
    Assert::IsTrue(guest.Ask<bool>("IsToldOfSlowness"), "The guest is not told why");
  }

 private:
  // Somebody who has always lived there.
  static std::string Settle(EntityId kind, Vector3i home, int number, const std::string& owner = "") {
    EntityData record;
    record.Id = kind;
    record.Guid = Guid::NewGuid();
    record.Pos = home + Vector3i(number % 10 * 3 - 15, 0, number / 10 * 3 - 15);
    record.StrData = owner;
    Assert::IsTrue(Services().EntityLifeCycleSystem()->Load(*Services().World()->GetChunk(record.Pos), record),
                   "There is no room for it");
    return record.Guid.ToString();
  }
  OtherGame& Visit() {
    Services().Network()->Peer2PeerManager()->SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("HaveSlowDevice");
    guest.Run("Join", "127.0.0.1");
    return guest;
  }
};

}  // namespace

Suite SlowFriendSuite() {
  using S = SlowFriendTests;
  Suite suite = MakeSuite<S>("SlowFriend", {{"AnimalsStay", &S::AnimalsStay}, {"NewcomersAreFew", &S::NewcomersAreFew}},
                             {MakeStep("CountEntities", &CountEntities), MakeStep("FlyTo", &FlyTo),
                              MakeStep("SetOut", &SetOut), MakeStep("IsToldOfSlowness", &IsToldOfSlowness),
                              MakeStep(
                                  "HaveSlowDevice", +[] {
                                    Services().GameSettings()->SetPerformance(KitloCore::DevicePerformance::ExtraLow);
                                  })});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
