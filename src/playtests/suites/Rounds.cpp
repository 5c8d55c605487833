// Rounds on a server: two games meet on one of the game's own maps, fight until one has won, and play again.
#include "content/rounds/RoundMaps.h"
#include "engine/frame/Time.h"
#include "entities/spectators/Spectator.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "items/Item.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/records/WorldSerializer.h"
#include "player/ClientPlayerController.h"
#include "player/life/PlayerTeleportationController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using KitloCore::WorldState;
using Utils = PlayTestUtils;

const RoundState* StateOfRound() {  // null outside rounds
  const IMultiplayerMode* mode = Services().Network()->MultiplayerManager();
  return mode ? mode->Round() : nullptr;
}

void Until(const std::function<bool()>& test, const char* what) { PlaySession::Current().RunUntil(test, 300, what); }

void EnterRound(std::string key, std::string server) {  // server: empty, it is found
  const PlayTestUtils log;
  if (!IServiceLocator::Instance || !Services().MenuInjected()) {
    PlaySession::Current().Prepare = [server](GameOptions& options) { options.Rounds = server; };
    Utils::StartGame({});
  }
  const auto map = std::ranges::find(RoundMaps(), key, &RoundMap::Key);
  Assert::IsTrue(map != RoundMaps().end(), "There is no map " + key);
  auto game = std::make_shared<GameData>();
  game->WorldData = MakeMapRecords(*map);
  game->WorldData.WorldId = 1;
  game->WorldData.WorldName = key + "$1";
  game->GetPlayerData("")->SpawnPosition = game->WorldData.WorldSpawnPosition;
  const PathHelper::Path folder = PathHelper::WorldPath(game->WorldData.WorldName, 1);
  if (!std::filesystem::exists(folder)) WriteMap(*map, WorldSerializer::Serialize(*game), folder);
  Services().SetGameData(game);
  Services().LoadGame();
  Utils::WaitForWorldLoaded({});
  Until([] { return StateOfRound()->TeamsCount > 0; }, "the server");
}

int StateOf() { return StateOfRound() ? int(StateOfRound()->State) : -1; }
bool HasWon() {
  for (const PlayerResultData& result : StateOfRound()->Results)
    if (result.UserId == StateOfRound()->PlayerId) return result.IsWinner;
  return false;
}
int Carries(ItemId kind) {
  return Utils::Player().Backpack()->GetItemsCount([kind](const Item& item) { return item.ItemId == kind; });
}

void LeaveRound() {
  Services().LeaveWorldRequest();
  Until([] { return Services().MenuInjected(); }, "the menu");
}

Spectator* FindFoe() {
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (auto* foe = dynamic_cast<Spectator*>(entity); foe && !foe->IsDead()) return foe;
  return nullptr;
}

void Take(ItemId kind) {  // in hand
  Hotbar& hotbar = *Utils::Player().Hotbar();
  for (int slot = 0; slot < hotbar.Size(); ++slot)
    if (const ItemPtr item = hotbar.GetItemInSlot(slot); item && item->ItemId == kind) return hotbar.Select(slot);
  Assert::IsTrue(false, "It is not in the quick slots: " + KitloCore::ToString(kind));
}

class RoundTests final : public PlayTestBase {
 public:
  // By hand, until the other one has lost.
  void Snowballs() {
    StartServer();
    OtherGame& other = StartOtherGame("other");
    for (int round = 0; round < 2; ++round) {
      Meet(other, "garden");
      Until([] { return Carries(ItemId::Snowball) == 16; }, "snowballs");
      const Vector3i theirs = other.Ask<Vector3i>("Place");
      Utils::Player().Teleportation()->TeleportTo(theirs + Vector3i(0, 0, 4), true);
      Take(ItemId::Snowball);
      PlaySession::Current().TakePicture(Utils::OutFile("snowballs.png"));
      while (StateOf() == int(WorldState::InGame)) {
        Assert::IsTrue(Carries(ItemId::Snowball) > 0, "Too few snowballs have hit");
        if (const Spectator* foe = FindFoe()) LookAt(foe->Position() + Engine::Vec3(0, 1, 0));
        Tap(0.6);
        Utils::Sleep({}, 0.3);
      }
      Assert::IsTrue(HasWon() && !other.Ask<bool>("HasWon"), "The results are wrong");
      LeaveRound();
      other.Run("LeaveRound");
    }
  }

 private:
  void StartServer() { StartProgram("standin", {"--rounds", "7766", "--haste", "10"}).FirstLine(); }

  void Meet(OtherGame& other, const char* map) {
    other.Begin("EnterRound", map, "");
    EnterRound(map, "");
    other.Finish();
    Until([&] { return StateOf() == int(WorldState::InGame); }, "the start");
    Until([&] { return other.Ask<int>("StateOfRound") == int(WorldState::InGame); }, "the start for the other");
    Until([] { return FindFoe() != nullptr; }, "the other");
  }
};

}  // namespace

Suite RoundsSuite() {
  Suite suite = MakeSuite<RoundTests>(
      "Rounds", {{"Snowballs", &RoundTests::Snowballs}},
      {MakeStep("EnterRound", &EnterRound), MakeStep("LeaveRound", &LeaveRound), MakeStep("StateOfRound", &StateOf),
       MakeStep("HasWon", &HasWon), MakeStep("Carries", &Carries)});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
