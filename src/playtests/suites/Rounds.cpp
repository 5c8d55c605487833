// Rounds on a server: two games meet on one of the game's own maps, fight until one has won, and play again.
#include "content/rounds/RoundMaps.h"
#include "engine/frame/Time.h"
#include "engine/ui/Button.h"
#include "entities/LivingCreature.h"
#include "entities/species/village/StillHuman.h"
#include "entities/spectators/Spectator.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/DropType.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/containers/Chest.h"
#include "network/chat/ChatManager.h"
#include "persistence/records/WorldSerializer.h"
#include "player/ClientPlayerController.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IArmor.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/RoundSteps.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/Tiers.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"
#include "ui/framework/PlayTests.h"
#include "ui/framework/UIManager.h"
#include "ui/items/ItemMoves.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo::PlayTests {

using KitloCore::WorldState;

const RoundState* StateOfRound() {
  const IMultiplayerMode* mode = Services().Network()->MultiplayerManager();
  return mode ? mode->Round() : nullptr;
}
bool IsRoundRunning() { return StateOfRound() && StateOfRound()->State == WorldState::InGame; }
bool HasWon() {
  for (const PlayerResultData& result : StateOfRound()->Results)
    if (result.UserId == StateOfRound()->PlayerId) return result.IsWinner;
  return false;
}
Spectator* FindFoe() {
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (auto* foe = dynamic_cast<Spectator*>(entity); foe && !foe->IsDead()) return foe;
  return nullptr;
}

namespace {

using Utils = PlayTestUtils;

void Until(const std::function<bool()>& test, const char* what) { PlaySession::Current().RunUntil(test, 300, what); }

void EnterRound(std::string key, std::string server) {  // empty `server`: it is found in the network
  if (!IServiceLocator::Instance || !Services().MenuInjected()) {
    PlaySession::Current().Prepare = [server](GameOptions& options) { options.Rounds = server; };
    Utils::StartGame({});
  }
  const auto map = std::ranges::find(RoundMaps(), key, &RoundMap::Key);
  Assert::IsTrue(map != RoundMaps().end(), "There is no map " + key);
  auto game = std::make_shared<GameData>();
  game->WorldData = MakeMapRecords(*map);
  const int id = 1 + int(map - RoundMaps().begin());
  game->WorldData.WorldId = id;
  game->WorldData.WorldName = key + "$" + std::to_string(id);
  game->GetPlayerData("")->SpawnPosition = game->WorldData.WorldSpawnPosition;
  const PathHelper::Path folder = PathHelper::WorldPath(game->WorldData.WorldName, id);
  if (!std::filesystem::exists(folder)) WriteMap(*map, WorldSerializer::Serialize(*game), folder);
  Services().SetGameData(game);
  Services().LoadGame();
  Utils::WaitForWorldLoaded({});
  Until([] { return StateOfRound()->TeamsCount > 0; }, "the server");
}

int StateOf() { return StateOfRound() ? int(StateOfRound()->State) : -1; }
Team OwnTeam() { return StateOfRound()->Members.at(StateOfRound()->PlayerId).Team; }
int Carries(ItemId kind) {
  return Utils::Player().Backpack()->GetItemsCount([kind](const Item& item) { return item.ItemId == kind; });
}

// --- Chests

Chest& ChestAt(Vector3i place) {
  Chest* chest = Services().TileEntityManager()->GetChest(DimensionType::Upper, place);
  Assert::IsTrue(chest != nullptr, "There is no chest");
  return *chest;
}
int CountInChest(Vector3i place) {
  return ChestAt(place).GetItemsCount([](const Item&) { return true; });
}
void EmptyChest(Vector3i place) {  // into the backpack
  Chest& chest = ChestAt(place);
  for (const ItemPtr item : chest.Items())
    MoveItems(chest, item->BackpackId(), *Utils::Player().Backpack(), item->StackCount());
}

void FillChest(Vector3i place) {  // from the backpack
  ItemsHolder<Item>& backpack = *Utils::Player().Backpack();
  for (const ItemPtr item : backpack.Items())
    MoveItems(backpack, item->BackpackId(), ChestAt(place), item->StackCount());
}
int CountCarried() {
  return Utils::Player().Backpack()->GetItemsCount([](const Item&) { return true; });
}
void ThrowAll() {  // throws all items at his feet
  ClientPlayerController& player = Utils::Player();
  for (const ItemPtr item : player.Backpack()->Items()) {
    const ItemPtr thrown = item->Clone();
    player.Backpack()->RemoveByIndex(item->BackpackId(), item->StackCount(), true);
    Services().DropManager()->Drop(DimensionType::Upper, ToV3(player.CurrentPosWorld()), thrown, DropType::InstantPlace,
                                   {}, true);
  }
}

// --- Figures of the map: distributors and the like

template <class T>
T& FigureAt(Vector3i place) {
  for (LivingCreature* creature : Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
    if (auto* figure = dynamic_cast<T*>(creature->Controller()); figure && creature->VoxelPosition() == place)
      return *figure;
  throw std::runtime_error("Nobody stands there");
}
int TierAt(Vector3i place) { return FigureAt<Distributor>(place).Config().Tier; }

// --- Death, and coming back

bool IsDead() { return Utils::Player().Deceased(); }
void GiveUp() { Utils::Player().ReceiveDamage.Raise(100, Engine::Vec3(0)); }
void JumpTo(Vector3i place) { Utils::Player().Teleportation()->TeleportTo(place, false); }
void ComeBack() {  // presses the button, as soon as it works
  std::shared_ptr<MinigameResurrectPanelOptions> offer;
  const auto requests =
      Services().Network()->MultiplayerManager()->ResurrectRequest.Subscribe([&](const auto& made) { offer = made; });
  Until([&] { return offer != nullptr; }, "the offer to come back");
  offer->ResurrectActivated();
  Until([] { return !IsDead(); }, "life");
}

void LeaveRound() {
  Services().LeaveWorldRequest();
  Until([] { return Services().MenuInjected(); }, "the menu");
}

bool SaysThatItEnds() {
  const std::string line = FillText(Services().LocalizationController()->GetDescription(UIElement::RoundEndsIn), {60});
  return Services().Network()->ChatManager()->GetMessages(100).find(line) != std::string::npos;
}

void Take(ItemId kind) {  // takes an item from the quick slots into his hand
  Hotbar& hotbar = *Utils::Player().Hotbar();
  for (int slot = 0; slot < hotbar.Size(); ++slot)
    if (const ItemPtr item = hotbar.GetItemInSlot(slot); item && item->ItemId == kind) return hotbar.Select(slot);
  Assert::IsTrue(false, "It is not in the quick slots: " + KitloCore::ToString(kind));
}

class RoundTests final : public PlayTestBase {
 public:
  // Two players throw snowballs by hand, until one has lost.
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
      for (int more = 3; StateOf() == int(WorldState::InGame);) {
        if (Carries(ItemId::Snowball) == 0) {  // of all that he throws while the server stands still, two count
          Assert::IsTrue(more-- > 0, "Too few snowballs have hit");
          Utils::Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Snowball, 0, 16), 16, true);
          Take(ItemId::Snowball);
        }
        if (const Spectator* foe = FindFoe()) LookAt(foe->Position() + Engine::Vec3(0, 1, 0));
        Tap(round == 0 ? 0.1 : 0.6);  // a tap throws one, a hold goes on
        Utils::Sleep({}, 0.3);
      }
      Until([] { return !StateOfRound()->Results.empty(); }, "the results");
      Assert::IsTrue(HasWon() && !other.Ask<bool>("HasWon"), "The results are wrong");
      LeaveRound();
      other.Run("LeaveRound");
    }
  }

  // The contents of a chest are there only once. A player who falls off his island is out.
  void Sky() {
    StartServer();
    OtherGame& other = StartOtherGame("other");
    Meet(other, "sky");
    const Vector3i chest = NearestTo(Services().GameData()->WorldData.Chests, Utils::Player().CurrentPosWorld());
    Until([&] { return CountInChest(chest) > 16; }, "what the server has put into the chest");
    Until([&] { return other.Ask<int>("CountInChest", chest) == CountInChest(chest); }, "the same at the other's");
    PlaySession::Current().TakePicture(Utils::OutFile("sky.png"));
    EmptyChest(chest);
    Until([&] { return other.Ask<int>("CountInChest", chest) == 0; }, "the empty chest at the other's");
    const Vector3i home = other.Ask<Vector3i>("Place");
    other.Run("JumpTo", Vector3i(home.x, 8, home.z));  // below his island
    Until([&] { return StateOf() == int(WorldState::GameEnded); }, "the end of his fall");
    Assert::IsTrue(HasWon() && !other.Ask<bool>("HasWon"), "The results are wrong");
  }

  // Iron is found and spent. A player who dies comes back, also one whose game was killed, until his bed is broken.
  void Beds() {
    StartServer(4);  // a player who has lost his link is awaited for 15 s
    OtherGame& other = StartOtherGame("other");
    Meet(other, "castles");
    const Vector3i iron = FindIron().DropPosition;
    JumpTo(iron);
    Until([] { return Carries(ItemId::Iron_Ingot) >= 12; }, "iron");
    other.Run("JumpTo", iron);
    Until([&] { return other.Ask<int>("Carries", ItemId::Iron_Ingot) >= 4; }, "iron for the other");
    PlaySession::Current().TakePicture(Utils::OutFile("beds.png"));

    other.Kill();
    Until([] { return !FindFoe(); }, "his leaving");
    other.Start();
    other.Run("EnterRound", "castles", "");
    Until([&] { return other.Ask<int>("Carries", ItemId::Iron_Ingot) >= 4; }, "his iron");
    Until([] { return FindFoe() != nullptr; }, "the other once more");

    other.Begin("ComeBack");
    while (FindFoe()) {
      FindFoe()->ProduceImpact(5, {1, 0, 0}, nullptr, KitloCore::DamageType::Player, Utils::Player().PlayerMob());
      const double next = Engine::Time::Now() + 0.5;  // on a slow machine he may be back by then
      while (FindFoe() && Engine::Time::Now() < next) PlaySession::Current().RunFrame();
    }
    other.Finish();
    Until([] { return FindFoe() != nullptr; }, "his new life");

    BreakWhatTheyDefend();
    Until([&] { return StateOf() == int(WorldState::GameEnded); }, "the end");
    Assert::IsTrue(HasWon() && !other.Ask<bool>("HasWon"), "The results are wrong");
  }

  // A player's line breaks for a moment. What he carries, wears and has in his quick slots is as it was.
  void LostLink() {
    StartServer(4);
    Forwarder line({.To = 7766});
    OtherGame& other = StartOtherGame("other");
    Meet(other, "sky", "127.0.0.1:" + std::to_string(line.Port()));
    ClientPlayerController& player = Utils::Player();
    const ItemPtr helmet = ItemSet::GetItemClone(ItemId::Iron_Helmet, 0, 1);
    player.Backpack()->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 3), 3, true);
    player.Backpack()->Add(helmet, 1, true);
    player.PlayerMob()->Armor()->EquipArmor(helmet, false, true);
    player.Hotbar()->SwapSlots(0, 4);
    Utils::Sleep({}, 1);
    line.Cut();
    Utils::WaitForActive({}, Paths::DIALOG_OK);
    line.Mend();
    Utils::Click<Engine::Button>(Paths::DIALOG_OK);
    Until([] { return Carries(ItemId::Apple) == 3 && Carries(ItemId::Iron_Helmet) == 1; }, "his things");
    Utils::Sleep({}, 1);
    Assert::AreEqual(ItemId::Apple, player.Hotbar()->GetItemInSlot(4)->ItemId, "The quick slots changed");
    Assert::IsTrue(player.PlayerMob()->Armor()->Helmet() != nullptr, "He has no helmet on");
    Until([&] { return other.Ask<int>("CountFoes") == 1; }, "him at the other's");
    Assert::AreEqual(int(WorldState::InGame), StateOf(), "The round is over");
  }

  // A player who is out watches, and his line breaks for a moment. He watches on, and no list names him.
  void WatchOn() {
    StartServer(4);
    Forwarder line({.To = 7766});
    OtherGame &other = StartOtherGame("other"), &third = StartOtherGame("third");
    third.Begin("EnterRound", "sky", "");
    Meet(other, "sky", "127.0.0.1:" + std::to_string(line.Port()));
    third.Finish();
    const auto areTwo = [&] {
      return StateOfRound()->Members.size() == 2 && other.Ask<int>("CountMembers") == 2 &&
             third.Ask<int>("CountMembers") == 2;
    };
    Until([&] { return other.Ask<int>("CountMembers") == 3; }, "everybody");
    GiveUp();
    Until([&] { return Utils::IsActive("DeathPanel") && areTwo(); }, "his end");
    Utils::Click<Engine::Button>("DeathPanel/Ok");
    Utils::Sleep({}, 1);
    PlaySession::Current().TakePicture(Utils::OutFile("watching.png"));
    line.Cut();
    Utils::WaitForActive({}, Paths::DIALOG_OK);
    line.Mend();
    Utils::Click<Engine::Button>(Paths::DIALOG_OK);
    Until([] { return FindFoe() != nullptr; }, "the others");
    Utils::Sleep({}, 5);
    PlaySession::Current().TakePicture(Utils::OutFile("watching-on.png"));
    Assert::AreEqual(int(WorldState::InGame), StateOf(), "The round is over for him");
    Assert::IsTrue(IsDead() && !Utils::IsActive("DialogPanel") && !Utils::IsActive("DeathPanel"), "He is asked again");
    Assert::IsTrue(areTwo(), "He counts as a player");
    other.Run("GiveUp");
    Until([] { return Utils::IsActive("MinigameResultsPanel"); }, "the results");
  }

  // Nobody has won when the time of a round is over. Both players were told a minute before.
  void TimeIsUp() {
    StartServer(20);
    OtherGame& other = StartOtherGame("other");
    Meet(other, "garden");
    const auto until = [](const auto& test, const char* what) { PlaySession::Current().RunUntil(test, 2000, what); };
    until([&] { return SaysThatItEnds() && other.Ask<bool>("SaysThatItEnds"); }, "the warning");
    Assert::AreEqual(int(WorldState::InGame), StateOf(), "It came too late");
    Utils::Sleep({}, 1);
    PlaySession::Current().TakePicture(Utils::OutFile("last-minute.png"));
    until([] { return Utils::IsActive("MinigameResultsPanel"); }, "the results");
    Utils::Sleep({}, 1);
    PlaySession::Current().TakePicture(Utils::OutFile("time-is-up.png"));
  }

  // One after another closes his window: the first while he stands, the next while he falls off his island, the last
  // one while he stands. The test's player is left alone, and reads how long the round lasts.
  void ClosedWindows() {
    StartServer(4);
    OtherGame &first = StartOtherGame("first"), &falling = StartOtherGame("falling"), &last = StartOtherGame("last");
    first.Begin("EnterRound", "sky", "");
    falling.Begin("EnterRound", "sky", "");
    Meet(last, "sky");
    Until([] { return StateOfRound()->Members.size() == 4; }, "everybody");
    std::vector<Team> places = {OwnTeam()};
    for (OtherGame* other : {&last, &falling, &first}) {
      if (other != &last) other->Finish();
      places.push_back(other->Ask<Team>("OwnTeam"));
    }
    const auto close = [](OtherGame& game, size_t left) {
      game.Run("CloseWindow");
      game.Kill();
      Until([&] { return StateOfRound()->Members.size() == left; }, "his leaving");
      Utils::Sleep({}, 5);  // or two would leave within one tick of the server, and share a place
    };
    close(first, 3);
    const Vector3i home = falling.Ask<Vector3i>("Place");
    falling.Run("JumpTo", Vector3i(home.x, 16, home.z));  // below his island
    falling.Run("Sleep", 0.3);
    close(falling, 2);
    Assert::IsTrue(!SaysThatItEnds(), "Somebody still fights");
    close(last, 1);
    Until(SaysThatItEnds, "how long it lasts");
    Utils::Sleep({}, 1);
    PlaySession::Current().TakePicture(Utils::OutFile("left-alone.png"));
    Until([] { return Utils::IsActive("MinigameResultsPanel"); }, "the results");
    std::vector<Team> results;
    for (const PlayerResultData& result : StateOfRound()->Results) results.push_back(result.Team);
    Assert::IsTrue(HasWon() && results == places, "The results are wrong");
  }

  // Two stand at one chest, take out and put in, throw everything away and pick it up; the line of one is poor, and
  // halts for a while. Nothing is lost or doubled.
  void Quarrel() {
    StartServer(4);
    Forwarder line({.To = 7766});
    line.Slow(0.3, 20'000);
    OtherGame& other = StartOtherGame("other");
    Meet(other, "sky", "127.0.0.1:" + std::to_string(line.Port()));
    const Vector3i home = Utils::Player().CurrentPosWorld();
    const Vector3i chest = NearestTo(Services().GameData()->WorldData.Chests, home);
    Until([&] { return CountInChest(chest) > 16; }, "what the server has put into the chest");
    const int all = CountInChest(chest);
    other.Run("JumpTo", home);
    const auto goBack = [] {  // on a busy machine his line is given up now and then
      if (!Utils::IsActive(Paths::DIALOG_OK)) return;
      Utils::Click<Engine::Button>(Paths::DIALOG_OK);
      Until([] { return Services().Network()->MultiplayerManager()->IsConnected(); }, "the server once more");
      Utils::Sleep({}, 3);
    };
    for (int i = 0; i < 40; ++i) {
      goBack();
      if (i == 16) line.Silence();
      if (i == 28) line.Mend(), line.Slow(0.3, 20'000);
      if (i % 8 == 7) {
        ThrowAll();
        other.Run("ThrowAll");
      } else {
        i % 2 ? FillChest(chest) : EmptyChest(chest);
        other.Run(i % 2 ? "FillChest" : "EmptyChest", chest);
      }
      Utils::Sleep({}, 0.3);
    }
    const auto count = [&] {
      goBack();
      return CountInChest(chest) + CountCarried() + other.Ask<int>("CountCarried");
    };
    Until([&] { return count() == all; }, "all things");
    Utils::Sleep({}, 10);
    Assert::AreEqual(all, count(), "Things were lost or doubled");
    Assert::AreEqual(CountInChest(chest), other.Ask<int>("CountInChest", chest), "The chests differ");
  }

  // Four teams of two, in each sort of round. The test's player breaks what the others defend, or they give up.
  void Eight() {
    StartServer();
    std::vector<OtherGame*> others;
    for (int i = 1; i < 8; ++i) others.push_back(&StartOtherGame("other" + std::to_string(i)));
    for (const std::string map : {"garden", "sky", "castles", "islands"}) {
      for (OtherGame* other : others) other->Begin("EnterRound", map, "");
      EnterRound(map, "");
      for (OtherGame* other : others) other->Finish();
      Until([] { return StateOf() == int(WorldState::InGame); }, "the start");
      Until([] { return StateOfRound()->Members.size() == 8; }, "everybody");
      Utils::Sleep({}, 2);
      PlaySession::Current().TakePicture(Utils::OutFile("eight-" + map + ".png"));
      const std::map<Team, Vector3i> objects = Services().GameData()->WorldData.TeamSacredObjectPoints;
      const Team own = OwnTeam();
      for (const auto& [team, place] : objects)
        if (team != own) Break(place);
      for (OtherGame* other : others)
        if (objects.empty() && other->Ask<Team>("OwnTeam") != own) other->Run("GiveUp");
      Until([] { return Utils::IsActive("MinigameResultsPanel"); }, "the results");
      Utils::Sleep({}, 1);
      PlaySession::Current().TakePicture(Utils::OutFile("results-" + map + ".png"));
      Assert::AreEqual(size_t(8), StateOfRound()->Results.size(), "Somebody is missing in the results");
      int winners = HasWon();
      for (OtherGame* other : others) winners += other->Ask<bool>("HasWon");
      Assert::IsTrue(HasWon() && winners == 2, "The results are wrong");
      LeaveRound();
      for (OtherGame* other : others) other->Run("LeaveRound");
    }
  }

  // Iron buys wool, and a distributor that gives more; wool is built where the other sees it.
  void Eggs() {
    StartServer();
    OtherGame& other = StartOtherGame("other");
    Meet(other, "islands");
    const WorldData& map = Services().GameData()->WorldData;
    const Team own = OwnTeam();
    const KitloCore::DistributorData iron = FindIron();
    JumpTo(iron.DropPosition);
    Until([] { return Carries(ItemId::Iron_Ingot) >= 24; }, "iron");

    Utils::Player().InitializeDistributorUpgrade(FigureAt<Distributor>(iron.Position).Config());
    Until([&] { return TierAt(iron.Position) == 2 && other.Ask<int>("TierAt", iron.Position) == 2; }, "the tier");
    Until([] { return Carries(ItemId::Iron_Ingot) >= 4; }, "more iron");

    const auto trader = std::ranges::find(map.Traders, own, &KitloCore::TraderData::Team);
    JumpTo(trader->Position + Vector3i(0, 0, 1));
    Utils::Sleep({}, 1);
    FigureAt<Shopkeeper>(trader->Position).DoUsableActionCore(nullptr, &Utils::Player());
    auto& shop =
        dynamic_cast<IPlayTestItemShopPanel&>(*UIManager::Instance().GetPanel(PanelType::ItemShopEggWarsPanel));
    shop.SwitchShopTab(PlayTestItemShopPanelTab::Block);
    Utils::Sleep({}, 0.5);
    PlaySession::Current().TakePicture(Utils::OutFile("shop.png"));
    Assert::IsTrue(shop.SelectShopItem(ItemId::Wool, ToDecorColor(own)), "There is no wool of the team's colour");
    shop.ClickBuy();
    Assert::AreEqual(16, Carries(ItemId::Wool), "The wool that was bought");
    UIManager::Instance().ReturnToMainPanel();

    BreakWhatTheyDefend();
    Until([&] { return StateOf() == int(WorldState::GameEnded); }, "the end");
    Assert::IsTrue(HasWon() && !other.Ask<bool>("HasWon"), "The results are wrong");
  }

 private:
  static KitloCore::DistributorData FindIron() {
    const std::vector<KitloCore::DistributorData>& all = Services().GameData()->WorldData.Distributors;
    return *std::ranges::find_if(all, [](const KitloCore::DistributorData& distributor) {
      return distributor.Id == EntityId::DistributorIron && distributor.Tier > 0;
    });
  }

  static void BreakWhatTheyDefend() {
    Break(Services().GameData()->WorldData.TeamSacredObjectPoints.at(FindFoe()->Team()));
  }

  static void Break(Vector3i place) {
    JumpTo(place + Vector3i(0, 1, 2));
    Utils::Sleep({}, 1);
    LookAt(place);
    PlaySession::Current().TakePicture(Utils::OutFile("object.png"));
    Tap();
  }

  static Vector3i NearestTo(const auto& places, Vector3i from) {
    return std::ranges::min_element(places, {},
                                    [from](const auto& entry) { return Vector3i::SqrDistance(entry.first, from); })
        ->first;
  }

  void StartServer(int haste = 10) {
    const PlayTestUtils log;  // its constructor deletes all worlds and settings
    StartProgram("standin", {"--rounds", "7766", "--haste", std::to_string(haste)}).FirstLine();
  }

  void Meet(OtherGame& other, const char* map, const std::string& server = "") {  // both enter a round on that map
    other.Begin("EnterRound", map, "");
    EnterRound(map, server);
    other.Finish();
    Until([&] { return StateOf() == int(WorldState::InGame); }, "the start");
    Until([&] { return other.Ask<int>("StateOfRound") == int(WorldState::InGame); }, "the start for the other");
    Until([] { return FindFoe() != nullptr; }, "the other");
  }
};

}  // namespace

Suite RoundsSuite() {
  Suite suite = MakeSuite<RoundTests>(
      "Rounds",
      {{"Snowballs", &RoundTests::Snowballs},
       {"Sky", &RoundTests::Sky},
       {"LostLink", &RoundTests::LostLink},
       {"WatchOn", &RoundTests::WatchOn},
       {"TimeIsUp", &RoundTests::TimeIsUp, {.Limit = 4000}},
       {"ClosedWindows", &RoundTests::ClosedWindows},
       {"Quarrel", &RoundTests::Quarrel},
       {"Eight", &RoundTests::Eight, {.Limit = 2000, .OnlyWhenNamed = true}},
       {"Eggs", &RoundTests::Eggs},
       {"Beds", &RoundTests::Beds}},
      {MakeStep("EnterRound", &EnterRound), MakeStep("LeaveRound", &LeaveRound), MakeStep("StateOfRound", &StateOf),
       MakeStep("HasWon", &HasWon), MakeStep("Carries", &Carries), MakeStep("TierAt", &TierAt),
       MakeStep(
           "CountFoes", +[] { return int(FindFoe() != nullptr); }),
       MakeStep(
           "CountMembers", +[] { return int(StateOfRound()->Members.size()); }),
       MakeStep(
           "CloseWindow", +[] { Services().VantorEvents()->ApplicationQuit.Raise(); }),
       MakeStep("SaysThatItEnds", &SaysThatItEnds), MakeStep("CountInChest", &CountInChest),
       MakeStep("EmptyChest", &EmptyChest), MakeStep("FillChest", &FillChest), MakeStep("CountCarried", &CountCarried),
       MakeStep("ThrowAll", &ThrowAll), MakeStep("OwnTeam", &OwnTeam), MakeStep("GiveUp", &GiveUp),
       MakeStep("JumpTo", &JumpTo), MakeStep("ComeBack", &ComeBack)});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
