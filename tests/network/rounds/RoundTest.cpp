// Rounds on a server: a whole game on flat land, and players made for the test, in each sort from the first greeting to
// the results.
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <array>
#include <atomic>
#include <mutex>
#include <random>
#include <set>
#include <thread>

#include "app/ServiceLocator.h"
#include "app/ServiceTable.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/input/Input.h"
#include "engine/platform/Key.h"
#include "engine/platform/Window.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/species/village/StillHuman.h"
#include "entities/spectators/Spectator.h"
#include "entities/views/EntityGo.h"
#include "generation/streaming/GeneratorClientLocal.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/values/Conversions.h"
#include "input/body/AboveHead.h"
#include "input/body/PlayerMob.h"
#include "items/DropType.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/Socket.h"
#include "kitlo/net/TcpServerAsync.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/stations/Anvil.h"
#include "network/chat/ChatManager.h"
#include "network/modes/BaseMultiplayerModeManager.h"
#include "network/modes/HostSearch.h"
#include "network/modes/MultiplayerClient.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "tools/standin/MadeFighter.h"
#include "tools/standin/Rounds.h"
#include "tools/standin/RoundsBackpack.h"
#include "ui/chat/NickNameViewer.h"
#include "ui/framework/UIManager.h"
#include "ui/items/ItemMoves.h"
#include "world/AABBRaycastResult.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::WorldState;
using Tools::MadeFighter;

// Sets a real game and scripted network players against a round server, and checks what each side
// hears, shows and keeps. In the fixture, Open starts the server, Begin adds the game and one foe,
// and Until runs the game and the foe in turn until a condition holds. Further down, BrittleLine
// relays a game's traffic and cuts it after a chosen message, a few tests drive the server's
// record of a player's belongings directly, and FalseServer says whatever a test wants to a game.
// Most checks that something did not happen send a later message first, whose arrival proves that
// the earlier one has been dealt with.
constexpr int64_t WORLD = 7, FOE = 2;
// The first free level above the flat land, where feet stand. The land itself reaches from y 0 to
// SOLES - 1, which is why the tests that dig a hole clear just that range.
constexpr int SOLES = TestPlay::GROUND + 1;
constexpr Vector3i HOME{0, SOLES, 0}, THEIRS{32, SOLES, 32};  // where the two teams begin
// FREE carries the drop point, the distributor, the chest and the trader of the map at once. They
// do not get in each other's way on the server, because InitOf sends it just the parts that belong
// to the sort. It lies 16 blocks from both starts on each axis, so standing there is never
// mistaken for standing at HOME.
constexpr Vector3i FREE{16, SOLES, 16}, OWN_EGG{10, SOLES, 0}, THEIR_EGG{20, SOLES, 32};

// The one source of the map for both sides: Round copies it into the game, and InitOf turns it
// into the message that fighters bring. The id is WORLD as text here and WORLD as a number in
// Come, and the two must stay equal for the game and the fighters to name the same world.
WorldData Map(MultiplayerType sort) {
  WorldData map;
  map.MultiplayerType = sort;
  map.SharedInfo.UniqeId = std::to_string(WORLD);
  map.WorldSpawnPosition = TestPlay::START;
  map.TeamSpawnPoints = {{Team::Team_1, HOME}, {Team::Team_2, THEIRS}};
  map.DropPoints = {{.DropPosition = FREE}};
  map.TeamSacredObjectPoints = {{Team::Team_1, OWN_EGG}, {Team::Team_2, THEIR_EGG}};
  map.Distributors = {{.Tier = 1, .Position = FREE, .Item = ItemId::Iron_Ingot, .DropPosition = FREE}};
  map.Chests = {{FREE, KitloCore::ChestRarity::Low}};
  map.Traders = {{.Id = EntityId::ShopkeeperEggWars, .Team = Team::Team_1, .Position = FREE}};
  return map;
}

// Packs the parts of the map that matter for its sort into that sort's own message. EggWars and
// BedWars share the default branch, so the sort is written into the message as well; otherwise
// nothing in it would tell the two apart.
std::vector<uint8_t> InitOf(const WorldData& map) {
  switch (map.MultiplayerType) {
    case MultiplayerType::SnowballFight:
      return KitloCore::InitSnowballFightMessage{.DropPoints = map.DropPoints, .TeamSpawnPoints = map.TeamSpawnPoints}
          .Serialize(MadeFighter::VERSION);
    case MultiplayerType::SkyWars:
      return KitloCore::InitSkyWarsMessage{
          .TeamSpawnPoints = map.TeamSpawnPoints, .Chests = map.Chests, .MultiplayerType = map.MultiplayerType}
          .Serialize(MadeFighter::VERSION);
    default:
      return KitloCore::InitEggWarsMessage{.Distributors = map.Distributors,
                                           .Eggs = map.TeamSacredObjectPoints,
                                           .TeamSpawnPoints = map.TeamSpawnPoints,
                                           .MultiplayerType = map.MultiplayerType}
          .Serialize(MadeFighter::VERSION);
  }
}

// Options for a game that joins the server at this port on this machine. The lambdas run later,
// when TestPlay builds its services and its world, so the sort is captured by value.
TestPlay::Options Round(MultiplayerType sort, int port) {
  const bool isCreative = sort == MultiplayerType::SnowballFight;
  return {.GameType = isCreative ? KitloCore::GameType::Creative : KitloCore::GameType::Survival,
          .Services =
              [](ServiceTable& services) {  // flat land in place of a saved map
                services.Replace("Generator", Service(&IServiceLocator::Services::Generator, [](IServiceLocator& l) {
                                   return std::make_unique<GeneratorClientLocal>(l, Core::ThreadProcessor::Instance(),
                                                                                 GeneratorBase::Limits{1, 1.5f});
                                 }));
              },
          .World =
              [sort](GameData& game) {
                // Copied field by field instead of as a whole, so that whatever else already
                // stands in the game's WorldData is kept. A new field in Map needs a line here
                // too, or the game never sees it.
                const WorldData map = Map(sort);
                game.WorldData.MultiplayerType = map.MultiplayerType;
                game.WorldData.SharedInfo = map.SharedInfo;
                game.WorldData.WorldSpawnPosition = map.WorldSpawnPosition;
                game.WorldData.TeamSpawnPoints = map.TeamSpawnPoints;
                game.WorldData.DropPoints = map.DropPoints;
                game.WorldData.TeamSacredObjectPoints = map.TeamSacredObjectPoints;
                game.WorldData.Distributors = map.Distributors;
                game.WorldData.Chests = map.Chests;
                game.WorldData.Traders = map.Traders;
              },
          .Rounds = "127.0.0.1:" + std::to_string(port)};
}

class RoundTest : public testing::Test {
 protected:
  // Port 0 lets the system choose a free port, and Server->Port() tells which one it became. This
  // must come before Come, which reads both _sort and the server. A second call replaces the
  // server, so clients of the old one should be gone by then.
  void Open(MultiplayerType sort, double haste = 40) {
    _sort = sort;
    Server = std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = 0, .IsFound = false, .Haste = haste});
  }

  // Starts a round with the player and one foe.
  void Begin(MultiplayerType sort, bool hasWindow = false) {
    // Clients need the port, so the server comes first. The game joins alone and is connected
    // before the foe is made, which puts it first in the room, and the tests count on it being in
    // Team_1 with its start at HOME.
    Open(sort);
    TestPlay::Options options = Round(sort, Server->Port());
    options.HasWindow = hasWindow;
    Play = std::make_unique<TestPlay>(std::move(options));
    ASSERT_TRUE(Until([&] { return Mode().IsConnected() && State().TeamsCount == 2; }));
    // This has to happen between the game's connection and the foe's arrival. The foe runs in the
    // same process and its socket leads to the same port, so afterwards FindLine could return the
    // wrong one.
    _line = FindLine();
    Foe = Come(FOE);
    ASSERT_TRUE(Until([&] { return State().State == WorldState::InGame && Foe->State == WorldState::InGame; }));
  }

  // Returns at once, without waiting for the server to let the fighter in. Tests use it directly
  // when he takes over the place of somebody with the same id, or may not be let in at all; where
  // the order of arrival counts, ComeIn is the one to use.
  std::unique_ptr<MadeFighter> Come(int64_t user) {
    return std::make_unique<MadeFighter>(MadeFighter::Options{.Port = Server->Port(),
                                                              .UserId = user,
                                                              .WorldId = WORLD,
                                                              .Name = "Birch",
                                                              .Type = _sort,
                                                              .Init = InitOf(Map(_sort))});
  }
  // Waiting here makes the order of arrival certain, and with it who lands in which team. It is an
  // EXPECT because a fatal assertion cannot return from a function that has a result.
  std::unique_ptr<MadeFighter> ComeIn(int64_t user) {
    auto fighter = Come(user);
    EXPECT_TRUE(fighter->Wait([&] { return fighter->IsInRoom(); }));
    return fighter;
  }
  // Updates the fighter before looking at him, so that a Wait on one fighter can follow a second
  // one too, whose messages would otherwise stay unread.
  static bool IsInGame(MadeFighter& fighter) {
    fighter.Update();
    return fighter.State == WorldState::InGame;
  }

  // Needs Play, since it is the game's own waiting that calls the test again and again. The foe is
  // updated before each look, so a condition may speak of both sides. He may be null: Begin waits
  // for the connection before he exists.
  bool Until(const std::function<bool()>& test) {
    return Play->WaitFor([&] {
      if (Foe) Foe->Update();
      return test();
    });
  }

  // Cuts the line of the player's game, and waits until the server knows.
  void CutLine() {
    // The socket is shut down but not closed. The game still owns the descriptor, and closing it
    // here would free the number for some other socket while the game goes on using it.
    ASSERT_EQ(shutdown(_line, SHUT_RDWR), 0);
    // Waits on the foe and not through Until, so the game is not ticked in the meantime. A test
    // that goes on from here knows that the server has already told others of the loss.
    ASSERT_TRUE(Foe->Wait([&] { return !Foe->Others.contains(Self()); }));
  }

  IMultiplayerMode& Mode() { return *Play->Services().Network()->MultiplayerManager(); }
  const RoundState& State() { return *Mode().Round(); }
  int64_t Self() { return State().PlayerId; }

  // The order matters at the end of a test: members are destroyed from last to first, so the foe
  // and the game go before the server they are connected to.
  std::unique_ptr<Tools::Rounds> Server;
  std::unique_ptr<TestPlay> Play;
  std::unique_ptr<MadeFighter> Foe;

 private:
  int FindLine() const {  // the only socket that leads to the server
    // Tries the low descriptor numbers one by one. For numbers that are closed, are no sockets or
    // have no peer, getpeername fails and the number is passed over. The port arrives in network
    // byte order and is turned round before it is compared.
    for (int socket = 0; socket < 1024; ++socket) {
      sockaddr_in peer{};
      socklen_t size = sizeof peer;
      if (getpeername(socket, reinterpret_cast<sockaddr*>(&peer), &size) == 0 && ntohs(peer.sin_port) == Server->Port())
        return socket;
    }
    // Nothing leads to the server. The value is not checked in Begin, but shutdown fails for -1,
    // so CutLine reports it.
    return -1;
  }

  // Set by Open and read by Come, so that fighters always ask for the sort that the server was
  // opened with.
  MultiplayerType _sort = MultiplayerType::None;
  // The descriptor of the game's first connection. It is not renewed when the game connects again,
  // so CutLine serves for one cut in each round.
  int _line = -1;
};

TEST_F(RoundTest, SnowballsAreGivenThrownAndDecide) {
  Begin(MultiplayerType::SnowballFight);
  EXPECT_TRUE(Play->HasNoticed(UIElement::SnowballFightInfo));
  EXPECT_FALSE(Foe->SaidByServer.empty());
  EXPECT_EQ(State().Members.size(), 2u);
  // The snowballs and the place at the start come from the server in messages of their own, so
  // they are waited for and not checked at once.
  EXPECT_TRUE(Until([&] { return Play->Carries(ItemId::Snowball) == 16; }));
  EXPECT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  // A blow of 0 still hurts: a hit in this sort costs 3, and 20 - 3 = 17.
  Foe->Strike(Self(), 0);
  EXPECT_TRUE(Until([&] { return State().Health == 17; }));
  EXPECT_TRUE(Play->HasShown(PanelType::DamagePanel));
  EXPECT_TRUE(Until([&] {
    // Target 0 is the fighter himself. He strikes on each look and not just once, because a death
    // need not end a snowball fight; the wait ends when the server has counted enough of them.
    // This also makes the player the winner.
    Foe->Strike(0, 30);
    return State().State == WorldState::GameEnded;
  }));
  ASSERT_EQ(State().Results.size(), 2u);
  EXPECT_TRUE(State().Results[0].IsWinner);
  EXPECT_EQ(State().Results[0].UserId, Self());
}

TEST_F(RoundTest, WhoIsOutHoldsNothing) {
  Begin(MultiplayerType::SkyWars);
  EXPECT_TRUE(Play->HasNoticed(UIElement::SkyWarsInfo));
  Play->Give(ItemId::Iron_Sword);
  // Without this the last check would prove nothing, as an empty hand is also what he would have
  // if the sword had never got there.
  ASSERT_TRUE(Play->Player().ItemInHand());
  // 30 is more than the full health of 20, so one blow is enough. In SkyWars nobody comes back, so
  // this death also puts him out of the round.
  Foe->Strike(Self(), 30);
  EXPECT_TRUE(Until([&] { return Play->Player().Deceased(); }));
  EXPECT_EQ(Play->Player().ItemInHand(), nullptr);
}

// The player builds when the round has just greeted him, and his land is on its way anew.
TEST_F(RoundTest, WhatIsBuiltAtOnceStays) {
  Begin(MultiplayerType::SkyWars);
  // Three blocks above FREE, clear of the ground and of the chest of the map.
  const Vector3i place = FREE + Vector3i(0, 3, 0);
  Play->Set(place, ItemId::Glass);
  Foe->Watch(FREE);
  EXPECT_TRUE(Until([&] { return Foe->Blocks[place].BlockData.has_value(); }));
  // Hearing of the glass from the server is not enough. The ticks give land that arrives late the
  // time to overwrite it in the player's own world, which is the loss this test looks for.
  Play->Tick(20);
  EXPECT_EQ(Play->Id(place), ItemId::Glass);
}

// A player's own game does not let him build there; the server does not rely on it.
TEST_F(RoundTest, NobodyBuildsWherePlayersBegin) {
  Begin(MultiplayerType::SkyWars);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  const KitloCore::MinigameBlockData glass{.ItemId = uint8_t(ItemId::Glass)};
  // The first block is refused and the second one allowed, though the first is farther away in a
  // straight line: 6 and 6 aslant make about 8.5, against 7. So the guarded area is a square that
  // reaches 6 blocks along each axis.
  Foe->Put(HOME + Vector3i(6, 0, -6), glass);
  Foe->Put(HOME + Vector3i(7, 0, 0), glass);
  // The allowed block was sent last. When it has reached the player, the server has dealt with the
  // refused one too, and the next line can trust that nothing more will come.
  EXPECT_TRUE(Until([&] { return Play->Id(HOME + Vector3i(7, 0, 0)) == ItemId::Glass; }));
  EXPECT_EQ(Play->Id(HOME + Vector3i(6, 0, -6)), ItemId::Air);
}

TEST_F(RoundTest, WhatABottleOfOthersDoesTheirGameDecides) {
  Begin(MultiplayerType::SkyWars);
  Foe->Watch(FREE);
  // Thrown straight down from three blocks above the ground at FREE, so it breaks there at once,
  // within the land that the foe watches.
  KitloCore::ShootMessage shot{
      .UserId = FOE, .DirY = -1, .AngleX = 90, .PosX = 16, .PosY = float(SOLES + 3), .PosZ = 16};
  shot.Item.ItemId = ItemId::Splash_Potion;
  shot.Item.DecorId = 18;  // experience
  shot.Item.SetStackCount(1);
  Foe->Send(shot);
  // The sound proves that the player's game has the bottle and has let it break, which is the
  // moment when it might wrongly report a drop.
  ASSERT_TRUE(Until([&] { return Play->Sounds.Has("SplashPotion"); }));
  Play->Tick(20);
  // A blow against himself serves as a mark. Messages on one connection keep their order, so once
  // the foe hears of his health of 19, anything the server sent him earlier has been counted.
  Foe->Strike(0, 1);
  ASSERT_TRUE(Until([&] { return Foe->Health[FOE] == 19; }));
  EXPECT_EQ(Foe->Counts[KitloCore::MessageType::DropItem], 0) << "it lies there once for each game";
}

TEST_F(RoundTest, TheServerPassesOnNoEndlessNumbers) {
  Begin(MultiplayerType::SkyWars);
  // The endless direction goes first and the plain one second. The arrival of the second shot
  // shows that the server has already handled the first.
  for (const float up : {INFINITY, 1.0f})
    Play->Player().RaiseShooted(ItemSet::GetItemClone(ItemId::Snowball, 0), {16, SOLES + 3, 16}, {}, {0, up, 0}, 1);
  ASSERT_TRUE(Until([&] { return Foe->Counts[KitloCore::MessageType::Shoot] > 0; }));
  // A mark again: a shot that the server passed on late would be counted by the time this blow
  // comes back, and the total would be 2.
  Foe->Strike(0, 1);
  ASSERT_TRUE(Until([&] { return Foe->Health[FOE] == 19; }));
  EXPECT_EQ(Foe->Counts[KitloCore::MessageType::Shoot], 1);
}

TEST_F(RoundTest, WhoStandsStillIsToldWhyHeIsAtHisStart) {
  Begin(MultiplayerType::EggWars);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  // He is moved away from his start first. Otherwise being at HOME in the end would not show that
  // the server had put him back.
  Play->Stand(FREE);
  // 115 * 20 = 2300 ticks are still too few for the notice, and 200 more are enough, so the limit
  // lies between 2300 and 2500 ticks.
  Play->Tick(115 * 20);
  EXPECT_FALSE(Play->HasNoticed(UIElement::StoodStillTooLong));
  Play->Tick(10 * 20);
  EXPECT_TRUE(Play->HasNoticed(UIElement::StoodStillTooLong));
  const std::string why = Play->Services().LocalizationController()->GetDescription(UIElement::StoodStillTooLong);
  EXPECT_EQ(Play->Services().Network()->ChatManager()->GetMessages(1), why + "\n") << "for whoever looked away";
  EXPECT_EQ(Play->Player().CurrentPosWorld(), HOME);
}

TEST_F(RoundTest, WhoDrownsDiesAsTheServerSaysAndComesBackWithAllHisAir) {
  Begin(MultiplayerType::BedWars);
  // Declared before the subscription that writes into it, so it outlives it. The offer arrives
  // while the game ticks inside Until, and the test answers it later in place of the screen.
  std::shared_ptr<MinigameResurrectPanelOptions> offer;
  const auto subscription = Mode().ResurrectRequest.Subscribe([&](const auto& made) { offer = made; });
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  const Vector3i side(2, 0, 2);
  // A pool of 5 by 5 blocks and 5 high, from SOLES to SOLES + 4, with FREE in its middle. It is
  // higher than he is, so his head is under water from the start.
  Play->Fill(FREE - side, FREE + side + Vector3i(0, 4, 0), BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  Play->Stand(FREE);
  // Half of the full 20, which shows that the air runs out step by step before he dies.
  EXPECT_TRUE(Until([&] { return State().Oxygen == 10; }));
  EXPECT_TRUE(Until([&] { return Play->Player().Deceased() && offer; }));
  // The round counts him as dead while his own stats do not. The death was decided by the server,
  // and whoever changes Deceased must keep these two apart.
  EXPECT_FALSE(Play->Player().PlayerStats()->IsDead());
  offer->ResurrectActivated();
  EXPECT_TRUE(Until([&] {
    const bool isBack = !Play->Player().Deceased();
    // These blows reach him while he is dead, once for each look until he is back. They must not
    // count: after them a single blow has to bring the full 20 to exactly 19.
    if (!isBack) Play->Player().ReceiveDamage.Raise(1, {});  // he still lies in the water
    return isBack;
  }));
  // A full measure, although he died with none left and his body lay in the water until the moment
  // he came back.
  EXPECT_EQ(State().Oxygen, 20);
  Play->Player().ReceiveDamage.Raise(1, {});
  EXPECT_TRUE(Until([&] { return State().Health < 20; }));
  EXPECT_EQ(State().Health, 19);
}

TEST_F(RoundTest, WhoDiesComesBackWhileHisEggStands) {
  Begin(MultiplayerType::EggWars);
  EXPECT_TRUE(Play->HasNoticed(UIElement::EggWarsInfo));
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  // The two kinds of egg are told apart by place and by the block there: the enemy's may be
  // broken, and his own may not, already in the player's own game.
  EXPECT_TRUE(Mode().IsDestroyableSacredObject(THEIR_EGG, ItemId::Furniture, 14));
  EXPECT_FALSE(Mode().IsDestroyableSacredObject(OWN_EGG, ItemId::Furniture, 11));
  std::shared_ptr<MinigameResurrectPanelOptions> offer;
  const auto subscription = Mode().ResurrectRequest.Subscribe([&](const auto& made) { offer = made; });
  Play->Stand(FREE);
  // He has to stand at the distributor to gather iron. It is carried so that the death below has
  // something to take away.
  EXPECT_TRUE(Until([&] { return Play->Carries(ItemId::Iron_Ingot) > 0; }));  // from the distributor
  Foe->Strike(Self(), 30);
  EXPECT_TRUE(Until([&] { return Play->Player().Deceased() && offer; }));
  EXPECT_EQ(Play->Carries(ItemId::Iron_Ingot), 0);
  // The name that Come gives to each fighter, so the offer tells who struck and not just that
  // somebody did.
  EXPECT_EQ(offer->HitterNickname, "Birch");
  offer->ResurrectActivated();
  // The place is checked as well as the life: he died at FREE and must begin again at his team's
  // start.
  EXPECT_TRUE(Until([&] { return !Play->Player().Deceased() && Play->Player().CurrentPosWorld() == HOME; }));
  // The offer object is still shared with the screen, and this flag tells the screen to go once he
  // is back.
  EXPECT_TRUE(offer->ShouldBeCanceled);

  // He dies and comes back at the same place.
  ASSERT_TRUE(Until([&] { return Foe->Places[Self()] == ToV3(HOME); }));
  // Emptied, because the offer of the first death is still held here and would satisfy the wait
  // below before the second one has come.
  offer = nullptr;
  Foe->Send(KitloCore::HitMessage{.UserId = FOE, .TargetId = Self(), .Damage = 30});
  ASSERT_TRUE(Until([&] { return Play->Player().Deceased() && offer; }));
  // His place is HOME before and after, so a value that had not changed could not show whether it
  // was sent. With the record emptied, any entry for him must come from a new message.
  Foe->Places.clear();
  offer->ResurrectActivated();
  ASSERT_TRUE(Until([&] { return !Play->Player().Deceased(); }));
  EXPECT_TRUE(Until([&] { return Foe->Places.contains(Self()); }));

  // Both blocks go out one after the other. The refusal of the first shows only later, in the list
  // of teams without an egg, which names Team_2 alone.
  Play->Set(OWN_EGG, ItemId::Stone);  // refused: nobody breaks his own
  Play->Set(THEIR_EGG, ItemId::Stone);
  // Nobody has struck the foe. Here the loss of the egg alone ends the round.
  EXPECT_TRUE(Until([&] { return State().State == WorldState::GameEnded && Foe->State == WorldState::GameEnded; }));
  EXPECT_EQ(Foe->TeamsWithoutEgg, std::vector{Team::Team_2});
  EXPECT_EQ(State().Results[0].UserId, Self());
}

TEST_F(RoundTest, WhoseBedIsBrokenIsOut) {
  Begin(MultiplayerType::BedWars);
  EXPECT_TRUE(Play->HasNoticed(UIElement::BedWarsInfo));
  // Empty block data stands for digging: the foe clears the place of the player's bed.
  Foe->Put(OWN_EGG, {});
  EXPECT_TRUE(Until([&] { return Play->Player().Deceased() && Play->HasShown(PanelType::DeathPanel); }));
  EXPECT_TRUE(Until([&] { return State().State == WorldState::GameEnded; }));
  EXPECT_EQ(State().Results[0].UserId, FOE);
  // The results must be the last screen shown, and they have to carry the reason themselves,
  // because they lie over the death screen that gave it first. The Red team is Team_2, the foe's.
  const auto results = As<MinigameResultsPanelOptions>(Play->Screens.back().Options);
  ASSERT_TRUE(results) << "they cover what was said before";
  EXPECT_TRUE(results->ReasonOfDefeat.starts_with("The Red team broke your bed")) << results->ReasonOfDefeat;
}

TEST_F(RoundTest, ADrinkIsUsedUpWithItsBucket) {
  Begin(MultiplayerType::EggWars);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  Play->Give(ItemId::Milk_Bucket);
  Play->Hold(HOME + Vector3i(0, 20, 1), 45);
  // Both kinds are counted. If drinking left an empty bucket behind, the first count would be 0
  // all the same.
  EXPECT_EQ(Play->Carries(ItemId::Milk_Bucket), 0);
  EXPECT_EQ(Play->Carries(ItemId::Bucket), 0);
}

// The server gives him the whole stack.
TEST_F(RoundTest, WhatFindsNoRoomInTheBackpackLiesThereForOthers) {
  Begin(MultiplayerType::SkyWars);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  // Without this the foe hears nothing of what lies around HOME, and the 3 apples left over would
  // never show in Lying.
  Foe->Watch(HOME);
  // Full stacks of stone fill the slots until one is free, and 62 apples take that one. Of the 5
  // apples thrown to him 2 fit, which makes 64, and the other 3 must appear on the ground where
  // the foe can hear of them.
  auto& backpack = *Play->Player().Backpack();
  while (backpack.FreeSlots() > 1) backpack.Add(ItemSet::GetItemClone(ItemId::Stone, 0, 64), 64, true);
  backpack.Add(ItemSet::GetItemClone(ItemId::Apple, 0, 62), 62, true);
  KitloCore::MinigameItem apples;
  apples.ItemId = ItemId::Apple;
  apples.SetStackCount(5);
  Foe->Throw(apples, HOME);
  EXPECT_TRUE(Until([&] { return Play->Carries(ItemId::Apple) == 64; }));
  EXPECT_TRUE(Until([&] {
    return std::ranges::any_of(Foe->Lying, [](const auto& lying) { return lying.second.Item.StackCount() == 3; });
  }));
}

TEST_F(RoundTest, ATierIsPaidOnce) {
  Begin(MultiplayerType::BedWars);
  // Three wishes are sent in all, with two payments of 20. The first pair buys the tier, the
  // second is too late and its 20 iron come back, and the last wish has no payment, so it must
  // bring neither tier nor iron.
  const KitloCore::UpgradeDistributorMessage wish{.UserId = FOE, .Distributor = {.Tier = 1, .Position = FREE}};
  KitloCore::RemoveFromInventory price{.UserId = FOE};
  price.Item.ItemId = ItemId::Iron_Ingot;
  price.Item.SetStackCount(20);
  for (int i = 0; i < 2; ++i) {  // his second wish is sent before the first answer comes
    Foe->Send(price);
    Foe->Send(wish);
  }
  Foe->Send(wish);  // a purchase without payment
  // Marks the end of what the server has to say to the wishes, so that the counts below are final.
  Foe->Strike(0, 1);
  EXPECT_TRUE(Until([&] { return Foe->Health[FOE] == 19; }));
  EXPECT_EQ(Foe->Carried[ItemId::Iron_Ingot], 20);
  EXPECT_EQ(Foe->Counts[KitloCore::MessageType::UpgradeDistributor], 1);
}

// The screen offers what all his iron can pay, also pieces with a name of their own.
TEST_F(RoundTest, IronWithANamePaysForATierToo) {
  Begin(MultiplayerType::BedWars);
  // The names keep the two stacks of 15 apart, and neither pays the price of 20 alone. Together
  // they make 30, of which 10 must be left.
  const ItemPtr named = ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 15);
  named->ItemName = "Mine";
  Play->Player().Backpack()->Add(named, 15, true);
  Play->Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Iron_Ingot, 0, 15), 15, true);
  Play->Player().InitializeDistributorUpgrade(
      {.Tier = 1, .Position = FREE, .Item = ItemId::Iron_Ingot, .UpgradeCost = 20});
  EXPECT_EQ(Play->Carries(ItemId::Iron_Ingot), 10);
  // The count in the backpack shows only what the player's game did. This shows that the server
  // found the payment sufficient too.
  EXPECT_TRUE(Until([&] { return Foe->Counts[KitloCore::MessageType::UpgradeDistributor] == 1; }));
}

TEST_F(RoundTest, OfTwoWhoReachIntoAChestOneGetsIt) {
  Begin(MultiplayerType::SkyWars);
  Foe->Watch(FREE);
  // The contents of the chest are filled in by the server, so the test has to hear of them before
  // it can name a stack that really lies there.
  ASSERT_TRUE(Until([&] { return Foe->Blocks[FREE].TileEntityData.has_value(); }));
  const auto items = Foe->Blocks[FREE].TileEntityData->DeserializeChest(MadeFighter::VERSION);
  ASSERT_FALSE(items.empty());
  using enum KitloCore::UpdateChestMessage::OperationType;
  // Each pass says what a game says when it takes a stack: that the player has it now, in slot 4,
  // and that it is gone from the chest. The same stack is claimed twice, so the second claim finds
  // it missing and the server orders one stack back.
  for (int i = 0; i < 2; ++i) {
    KitloCore::MinigameItem taken = items[0];
    taken.SetBackpackId(4);
    Foe->Send(KitloCore::ReceiveItemMessage{.Item = taken, .UserId = FOE});
    Foe->Send(KitloCore::UpdateChestMessage{.UserId = FOE, .WorldPos = FREE, .Operation = Remove, .Items = {items[0]}});
  }
  EXPECT_TRUE(Until([&] { return Foe->Counts[KitloCore::MessageType::RemoveFromInventory] == 1; }));
  EXPECT_EQ(Foe->Counts[KitloCore::MessageType::UpdateChest], 1);
}

// Two put a sword into the same empty slot at the same time.
TEST_F(RoundTest, SwordsDoNotBecomeAStackInAChest) {
  Begin(MultiplayerType::SkyWars);
  KitloCore::MinigameItem sword;
  sword.ItemId = ItemId::Iron_Sword;
  sword.SetStackCount(1);
  // The limit travels with the item. It is set so that the server has a reason to refuse a second
  // sword in the slot instead of counting two.
  sword.SetMaxStackCount(1);
  sword.SetBackpackId(40);  // no loot lies there
  for (int i = 0; i < 2; ++i)
    Foe->Send(KitloCore::UpdateChestMessage{.UserId = FOE,
                                            .WorldPos = FREE,
                                            .Operation = KitloCore::UpdateChestMessage::OperationType::Add,
                                            .Items = {sword}});
  // A mark for both answers: when this blow is heard, the fate of the two swords has been told,
  // and a count of 2 would show.
  Foe->Strike(0, 1);
  ASSERT_TRUE(Until([&] { return Foe->Health[FOE] == 19; }));
  EXPECT_EQ(Foe->Carried[ItemId::Iron_Sword], 1) << "the second one comes back";
}

// The player digs a chest, and the other one has not heard of it yet.
TEST_F(RoundTest, WhoeverStillReachesIntoAChestThatWasDugLosesNothing) {
  Begin(MultiplayerType::SkyWars);
  Foe->Watch(FREE);
  // Changes the block at FREE in the player's game and waits until the foe hears of it, so the
  // server is known to have the new block before the next step. The id is compared because an
  // earlier block at the same place may still be on record.
  const auto set = [&](ItemId id) {
    Play->Set(FREE, id);
    return Until([&] {
      const auto& block = Foe->Blocks[FREE].BlockData;
      return block && ItemId(block->ItemId) == id;
    });
  };
  KitloCore::MinigameItem sword;
  sword.ItemId = ItemId::Iron_Sword;
  sword.SetStackCount(1);
  sword.SetBackpackId(40);
  const auto put = [&] {
    Foe->Send(KitloCore::UpdateChestMessage{.UserId = FOE,
                                            .WorldPos = FREE,
                                            .Operation = KitloCore::UpdateChestMessage::OperationType::Add,
                                            .Items = {sword}});
  };
  // Glass takes the place of the chest of the map, and then a new chest stands there, which the
  // foe has not looked into. The order is certain, as && does the left side first and stops if it
  // fails.
  ASSERT_TRUE(set(ItemId::Glass) && set(ItemId::Chest));
  put();
  Foe->Strike(0, 1);
  ASSERT_TRUE(Until([&] { return Foe->Health[FOE] == 19; }));
  EXPECT_EQ(Foe->Counts[KitloCore::MessageType::UpdateChest], 1) << "he hears what is in the new one";
  // Now there is no chest at all. The sword that is put in next cannot go anywhere, so it has to
  // come back to the one who sent it.
  ASSERT_TRUE(set(ItemId::Glass));
  put();
  EXPECT_TRUE(Until([&] { return Foe->Carried[ItemId::Iron_Sword] == 1; }));
}

// Another program of the same player takes his place; then his own game comes back.
TEST_F(RoundTest, BelongingsAndTeamWaitForWhoWasLost) {
  Begin(MultiplayerType::SnowballFight);
  ASSERT_TRUE(Until([&] { return Play->Carries(ItemId::Snowball) == 16; }));
  const Team team = State().Members.at(Self()).Team;
  CutLine();
  // Come and not ComeIn, since the test goes on to check what this fighter was given, which is the
  // proof that he was let in.
  const auto again = Come(Self());
  EXPECT_TRUE(again->Wait([&] { return again->Carried[ItemId::Snowball] == 16; }));
  // The team was noted before the cut, so a new draw of teams at his return would show here.
  EXPECT_EQ(again->Team, team);
  ASSERT_TRUE(Until([&] { return Play->HasShown(PanelType::DialogPanel); }));
  const auto question = As<TwoButtonPanelOptions>(Play->Screens.back().Options);
  // The question about the lost connection is the active screen now. A press beside it and the
  // back key both reach it, and neither may close it or leave the round; two ticks give a wrong
  // answer time to take effect.
  const Panel& screen = *UIManager::Instance().ActivePanel();
  Engine::FindPart(screen.Root(), "Beside")->Find<Engine::Control>()->Clicked.Raise();
  UIManager::Instance().RaiseBackClicked(true);
  Play->Tick(2);
  ASSERT_FALSE(Play->HasLeft()) << "a press beside the question is no answer";
  ASSERT_TRUE(screen.IsOpen());
  // Only the button connects him anew. His game then takes the place back from the fighter that
  // uses the same id, with the 16 snowballs still kept for it.
  question->OkButtonAction();
  EXPECT_TRUE(Until([&] { return Mode().IsConnected() && Play->Carries(ItemId::Snowball) == 16; }));
  EXPECT_EQ(State().State, WorldState::InGame);
  // With the foe gone no enemy is left, so the round can end.
  Foe->Leave();
  EXPECT_TRUE(Until([&] { return State().State == WorldState::GameEnded; }));
}

// He may have closed it by mistake. Meanwhile the other one runs about, of which the server goes on to tell him.
TEST_F(RoundTest, WhoClosesHisWindowFindsHisPlaceAndWhatHeBuilt) {
  Begin(MultiplayerType::SkyWars);
  constexpr int BLOCKS = 36;
  Foe->Watch(FREE);
  // A square of 6 by 6 at one height: i = 0 lies at the corner and i = 35 at (5, 3, 5) from FREE.
  // They are set without a tick in between, so much is still unsent when the window closes.
  for (int i = 0; i < BLOCKS; ++i) Play->Set(FREE + Vector3i(i % 6, 3, i / 6), ItemId::Glass);
  std::jthread running([&](const std::stop_token& isOver) {
    // The foe goes from step 0 to 8 and begins again, every 5 milliseconds, until stop is asked
    // for. This keeps messages coming in for the player during the whole of his leaving.
    for (float step = 0; !isOver.stop_requested(); step = step < 8 ? step + 1 : 0) {
      Foe->Walk(ToV3(FREE) + Engine::Vec3(step, 0, 0));
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  });
  Play->Services().VantorEvents()->ApplicationQuit.Raise();
  // Assigning an empty jthread asks the old one to stop and joins it. This must come before the
  // next line, because the foe may be used by just one thread at a time.
  running = {};
  EXPECT_TRUE(Foe->Wait([&] { return Foe->Others.empty(); }));
  const auto hasBeenBuilt = [](const auto& block) {
    return block.second.BlockData && ItemId(block.second.BlockData->ItemId) == ItemId::Glass;
  };
  // Counted on the foe's side, so each of the 36 blocks must have passed through the server
  // although they were sent just before the end.
  EXPECT_TRUE(Foe->Wait([&] { return std::ranges::count_if(Foe->Blocks, hasBeenBuilt) == BLOCKS; }));
  const auto again = ComeIn(Self());
  EXPECT_TRUE(again->Wait([&] { return IsInGame(*again); }, std::chrono::seconds(5)));
  EXPECT_TRUE(again->Others.contains(FOE));
  // No results yet: whoever closes his window has not lost the round by that alone, and the one
  // who stays has not won it.
  EXPECT_TRUE(Foe->Results.empty());
}

TEST_F(RoundTest, WhoClosesHisWindowWhileHeFallsOffTheMapHasLost) {
  struct Case {
    const char* Name;
    Vector3i From, Ground;  // where he is before he falls; a block of the hole that stays
    bool HasLost;
  };
  // FREE is at x 16 and the hole reaches to x 17, so this place at x 18 is the first solid ground
  // next to it.
  const Vector3i beside = FREE + Vector3i(2, 0, 0);
  // The hole is 3 by 3 and goes through the whole land. The empty Ground means (0, 0, 0), which
  // lies outside the hole, so nothing is spared; in the second case the lowest block under FREE
  // stays and would catch him.
  for (const Case& c : {Case{"nothing is below him", FREE, {}, true}, Case{"ground", FREE, {16, 0, 16}, false},
                        Case{"he stands beside the hole", beside, {}, false}}) {
    SCOPED_TRACE(c.Name);
    Begin(MultiplayerType::SkyWars);
    ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
    for (int y = 0; y < SOLES; ++y)
      for (int x = -1; x <= 1; ++x)
        for (int z = -1; z <= 1; ++z)
          if (const Vector3i place(FREE.x + x, y, FREE.z + z); place != c.Ground) Play->Set(place, ItemId::Air);
    Play->Stand(c.From);
    // A few ticks let the fall begin and let the server hear of it, but he must not reach the end
    // of it before the window closes.
    Play->Tick(5);
    Play->Services().VantorEvents()->ApplicationQuit.Raise();
    EXPECT_TRUE(Foe->Wait([&] { return Foe->Others.empty(); }));
    // Closing the window counts as the fall itself in the first case alone: health 0 and the round
    // lost. In the other two he still has his 20 and the round goes on.
    EXPECT_EQ(Foe->Health[Self()], c.HasLost ? 0 : 20);
    EXPECT_EQ(Foe->State, c.HasLost ? WorldState::GameEnded : WorldState::InGame);
    // Both go before the next pass, in which Begin replaces the server. An empty Foe also keeps
    // Until from updating the old one while the new game connects.
    Foe = nullptr;
    Play = nullptr;
  }
}

// His things are gone with him, as those of whoever hits the bottom. His egg brings him back.
TEST_F(RoundTest, NobodySavesHisThingsByClosingHisWindowWhileHeFalls) {
  Begin(MultiplayerType::EggWars);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  Play->Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Diamond, 0, 20), 20, true);
  const ItemPtr helmet = ItemSet::GetItemClone(ItemId::Iron_Helmet, 0, 1);
  Play->Player().Backpack()->Add(helmet, 1, true);
  // He carries the diamonds and wears the helmet, so the test covers both places where things are
  // kept.
  Play->Player().PlayerMob()->Armor()->EquipArmor(helmet, false, true);
  // From (15, 0, 15) to (17, SOLES - 1, 17): the land under FREE is gone down to the bottom, and
  // nothing can catch him.
  Play->Fill(FREE - Vector3i(1, SOLES, 1), FREE + Vector3i(1, -1, 1), BlockData(ItemId::Air, 0));
  Play->Stand(FREE);
  Play->Tick(5);
  Play->Services().VantorEvents()->ApplicationQuit.Raise();
  ASSERT_TRUE(Foe->Wait([&] { return Foe->Others.empty(); }));
  // The round goes on although he is dead, because his egg still stands.
  EXPECT_EQ(Foe->State, WorldState::InGame);
  const auto again = ComeIn(Self());
  EXPECT_TRUE(again->Wait([&] { return IsInGame(*again) && again->Health.contains(Self()); }));
  // He is told that he is dead when he returns. Nothing struck him after he left, so the server
  // must have settled the fall when the window closed.
  EXPECT_EQ(again->Health[Self()], 0);
  again->ComeBack();
  EXPECT_TRUE(again->Wait([&] { return again->Health[Self()] == 20; }));
  // The sum is 0 only if both are gone, since no count is below 0.
  EXPECT_EQ(again->Carried[ItemId::Diamond] + again->Carried[ItemId::Iron_Helmet], 0);
}

TEST_F(RoundTest, WhoAreLeftInOneTeamPartAndPlay) {
  Open(MultiplayerType::SkyWars, 20);
  // The order of arrival puts the first and the third into one team and the second into the other.
  // ComeIn waits for each of them, which makes this certain.
  const auto first = ComeIn(1), second = ComeIn(2), third = ComeIn(3);
  ASSERT_EQ(first->Team, third->Team);
  second->Leave();
  // When the second has left, the two others have no enemy. The round may begin only after one of
  // them has changed sides.
  ASSERT_TRUE(first->Wait([&] { return IsInGame(*first) && IsInGame(*third); }, std::chrono::seconds(10)));
  EXPECT_NE(first->Team, third->Team);
  // Each must also hear the new team of the other one, not just his own, or they would still take
  // each other for mates.
  EXPECT_EQ(first->Others.at(3).Team, third->Team);
  EXPECT_EQ(third->Others.at(1).Team, first->Team);
}

TEST_F(RoundTest, OfTwoWhoFallAtTheSameTimeTheLaterOneWins) {
  Open(MultiplayerType::SkyWars);
  const auto first = ComeIn(1), second = ComeIn(2);
  ASSERT_TRUE(first->Wait([&] { return IsInGame(*first) && IsInGame(*second); }));
  // Both blows are deadly and are sent before either answer is read, so the server gets the second
  // one while it is ending the round or has just ended it.
  first->Strike(0, 20);
  second->Strike(0, 20);
  ASSERT_TRUE(first->Wait([&] { return !first->Results.empty(); }));
  // Exactly one: neither a draw without a winner nor two winners.
  EXPECT_EQ(std::ranges::count(first->Results, true, &KitloCore::PlayerResultData::IsWinner), 1);
}

TEST_F(RoundTest, WhoLosesHisLinkWhileDeadIsStillDeadForTheOthers) {
  Open(MultiplayerType::EggWars);
  auto first = ComeIn(1);
  const auto second = ComeIn(2);
  ASSERT_TRUE(first->Wait([&] { return IsInGame(*first) && IsInGame(*second); }));
  first->Strike(0, 20);
  ASSERT_TRUE(second->Wait([&] { return second->Health[1] == 0; }));
  // Breaks the link without a farewell, unlike Leave, so the server keeps his place for his
  // return.
  first->Vanish();
  ASSERT_TRUE(second->Wait([&] { return second->Others.empty(); }));
  // The 0 from his first death would still be on record. After clearing, an entry can only come
  // from what the server says when he returns.
  second->Health.clear();
  first = ComeIn(1);
  EXPECT_TRUE(second->Wait([&] { return second->Health.contains(1); }, std::chrono::seconds(10)));
  EXPECT_EQ(second->Health[1], 0);
}

// Of a chest of the map the server knows only the contents.
TEST_F(RoundTest, AChestThatADeadPlayerDigsStays) {
  Begin(MultiplayerType::SkyWars);
  KitloCore::MinigameBlock listed;
  // The chest must be on the game's own list of changes before he dies, since the tests below
  // depend on the game knowing of it.
  ASSERT_TRUE(
      Until([&] { return Mode().WorldChangesRepository().ContainsBlock(FREE, DimensionType::Upper, &listed); }));
  Foe->Strike(Self(), 30);
  ASSERT_TRUE(Foe->Wait([&] { return Foe->Health[Self()] == 0; }));
  // A dead player's glass is refused and vanishes from his world again. The second pass shows that
  // the first refusal has not used up what is needed to undo the next one.
  for (int i = 0; i < 2; ++i) {
    Play->Set(FREE, ItemId::Glass);
    ASSERT_TRUE(Until([&] { return Play->Player().Deceased() && Play->Id(FREE) == ItemId::Air; }));
  }

  KitloCore::SetBlockMessage dug{.UserId = FOE, .WorldPos = FREE};
  dug.CurrentBlock.BlockData.emplace();
  // The reference block says what stood there before the digging. The current one is left empty,
  // which means air.
  dug.ReferenceBlock.emplace().BlockData.emplace().ItemId = uint8_t(ItemId::Chest);
  Foe->Send(dug);  // the round is over
  ASSERT_TRUE(Foe->Wait([&] { return Foe->Blocks.contains(FREE); }));
  EXPECT_TRUE(Foe->Blocks[FREE].TileEntityData) << "it is empty now";
}

TEST_F(RoundTest, WhatLiesOnAnAnvilFallsWithWhoeverDiesThere) {
  // The window is needed because the anvil's screen must really be open when he dies.
  Begin(MultiplayerType::EggWars, true);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  const auto anvil = std::make_shared<Anvil>(Play->Services(), DimensionType::Upper, HOME, "");
  AnvilOptions options;
  options.Player = &Play->Player();
  options.Anvil = anvil;
  UIManager::Instance().Show(PanelType::AnvilPanel, std::move(options));
  // The sword lies on the anvil and not in the backpack, so dropping the backpack alone would not
  // bring it to the ground.
  anvil->AddTarget(ItemSet::GetItemClone(ItemId::Iron_Sword, 0), 1);
  int fallen = 0;
  const auto subscription = Play->Services().DropManager()->ItemDropped.Subscribe(
      [&](const ItemPtr& item, auto&&...) { fallen += item->ItemId == ItemId::Iron_Sword; });
  Play->Player().ReceiveDamage.Raise(30, {});  // no blow, which would close the screen
  ASSERT_TRUE(Until([&] { return Play->Player().Deceased(); }));
  // Exactly one: 0 would mean that it was lost with the screen, and 2 that both the screen and the
  // death had dropped it.
  EXPECT_EQ(fallen, 1);
}

// Others beat his body, which still stands there. When he is back, his things lie around him for whoever comes.
TEST_F(RoundTest, WhoIsKilledWhileHisLinkIsLostDropsHisThings) {
  Begin(MultiplayerType::EggWars);
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  // HOME is at x 0 and z 0, where four pieces of land meet, and things that fall may land on
  // either side. The foe watches all four, or he might miss the diamonds.
  for (const Vector3i column : {HOME, HOME + Vector3i(-1, 0, 0), HOME + Vector3i(0, 0, -1), HOME + Vector3i(-1, 0, -1)})
    Foe->Watch(column);
  Play->Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Diamond, 0, 20), 20, true);
  // The whole stack must lie there as one. A smaller stack would mean that a part was kept or
  // lost.
  const auto isHeard = [&] {
    return std::ranges::any_of(Foe->Lying, [](const auto& lying) {
      return lying.second.Item.ItemId == ItemId::Diamond && lying.second.Item.StackCount() == 20;
    });
  };
  const Vector3i last = FREE + Vector3i(0, 3, 0);  // the server hears of it after the diamonds
  Foe->Watch(FREE);
  Play->Set(last, ItemId::Glass);
  ASSERT_TRUE(Until([&] { return Foe->Blocks[last].BlockData.has_value(); }));
  CutLine();
  const auto again = Come(Self());
  // Proof that the server has the diamonds on record for him. Without it the missing drop below
  // could not be told from diamonds it never knew.
  ASSERT_TRUE(again->Wait([&] { return again->Carried[ItemId::Diamond] == 20; }));
  Foe->Strike(Self(), 30);
  ASSERT_TRUE(Until([&] { return Foe->Health[Self()] == 0 && Play->HasShown(PanelType::DialogPanel); }));
  As<TwoButtonPanelOptions>(Play->Screens.back().Options)->OkButtonAction();
  EXPECT_TRUE(Until(isHeard));
  EXPECT_EQ(Play->Carries(ItemId::Diamond), 0);
}

// The same with what he wears. His new program and the inventory of the old one have no place for all of it.
TEST_F(RoundTest, ArmourWaitsInTheBackpack) {
  Begin(MultiplayerType::SkyWars);
  const auto worn = {ItemId::Diamond_Helmet, ItemId::Shield};
  for (const ItemId id : worn) {
    Play->Player().Backpack()->Add(ItemSet::GetItemClone(id, 0), 1, true);
    // Relies on the backpack holding nothing else: the first item is then the one just added.
    // Carries is 0 afterwards because a worn piece no longer counts as carried.
    Play->Player().PlayerMob()->Armor()->EquipArmor(Play->Player().Backpack()->GetFirst(), false, true);
    ASSERT_EQ(Play->Carries(id), 0);
  }
  const Vector3i last = FREE + Vector3i(0, 3, 0);  // the server hears of it after all the rest
  Foe->Watch(FREE);
  Play->Set(last, ItemId::Glass);
  ASSERT_TRUE(Until([&] { return Foe->Blocks[last].BlockData.has_value(); }));
  CutLine();
  const auto again = Come(Self());
  // Takes the way of counting as a function, so that the same rule serves for the fighter's record
  // and for the player's own backpack.
  const auto hasAll = [&](const auto& count) {
    return std::ranges::all_of(worn, [&](ItemId id) { return count(id) == 1; });
  };
  EXPECT_TRUE(again->Wait([&] { return hasAll([&](ItemId id) { return again->Carried[id]; }); }));
  ASSERT_TRUE(Until([&] { return Play->HasShown(PanelType::DialogPanel); }));
  As<TwoButtonPanelOptions>(Play->Screens.back().Options)->OkButtonAction();
  EXPECT_TRUE(Until([&] { return hasAll([&](ItemId id) { return Play->Carries(id); }); }));
}

// A line to a server that breaks after so many messages about things.
class BrittleLine {
 public:
  // Accepts connections on a port of its own and opens one to the real server for each. What the
  // game sends goes through Pass, message by message, so that it can be counted. What the server
  // answers is copied back as plain bytes by a thread of the link, without looking at messages.
  explicit BrittleLine(int to) {
    _server.RegisterLogger(std::make_shared<Quiet>());
    _connecting = _server.OnConnect.Subscribe([this, to](const std::shared_ptr<KitloCore::ITcpSessionAsync>& near) {
      // Each link lives behind a pointer of its own, because the lambdas below keep a reference to
      // it and the vector moves its elements when it grows.
      Link& link = *_links.emplace_back(std::make_unique<Link>(near));
      const sockaddr_in server = KitloCore::ResolveAddress("127.0.0.1", to);
      EXPECT_EQ(connect(link.Far.Handle(), reinterpret_cast<const sockaddr*>(&server), sizeof server), 0);
      link.Receiving = near->OnReceive.Subscribe([this, &link](std::span<const uint8_t> bytes) { Pass(link, bytes); });
      // Runs until the server ends the connection or recv fails, and then closes the game's side
      // as well, so the game notices the break.
      link.Back = std::jthread([&link] {
        std::array<uint8_t, 1 << 14> bytes{};
        for (ssize_t count; (count = recv(link.Far.Handle(), bytes.data(), bytes.size(), 0)) > 0;)
          link.Near->Send(std::span(bytes).first(size_t(count)));
        link.Near->Close();
      });
      // Last, when the way to the server is open and the receiver is subscribed; bytes that came
      // earlier would have nowhere to go.
      near->StartListening();
    });
    _server.StartListening();
  }
  // The server closes first, so no new link or message can come in. Shutting down the far sockets
  // then wakes the threads that wait in recv; without it, joining them would wait for as long as
  // the server keeps the line.
  ~BrittleLine() {
    _server.Close();
    for (const auto& link : _links) link->Far.Shutdown();
  }

  int Port() const { return _server.Port(); }
  void BreakAfter(int messages) { _left = messages; }
  void Mend() { _left = -1; }
  // Exactly 0 means broken. A line that holds has a negative count, and one that is still to break
  // has a positive one.
  bool IsBroken() const { return _left == 0; }

 private:
  struct Quiet final : KitloCore::ITcpLogger {
    void LogError(const std::string&) override {}
  };
  // The thread is declared last and so is destroyed first. It is joined while the sockets and the
  // session it uses are still there.
  struct Link {
    explicit Link(std::shared_ptr<KitloCore::ITcpSessionAsync> near) : Near(std::move(near)) {}

    const std::shared_ptr<KitloCore::ITcpSessionAsync> Near;
    const KitloCore::Socket Far{socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
    KitloCore::MultiplayerSocketStream Stream{false};
    Engine::Subscription Receiving;
    std::jthread Back;
  };

  // Cuts the bytes into whole messages and sends each one on by itself. A message that comes in
  // pieces stays in the link's stream until the next call brings the rest. Once the count is 0 the
  // loop does not take another message, so nothing follows the last one counted.
  void Pass(Link& link, std::span<const uint8_t> bytes) {
    using enum KitloCore::MessageType;
    std::span<const uint8_t> message;
    for (size_t offset = 0; _left != 0 && link.Stream.TryReceive(bytes, offset, message);) {
      std::vector<uint8_t> frame;
      KitloCore::MultiplayerSocketStream::PackMessage(message, frame, link.Stream.HasNext());
      // After a break the old socket is closed for writing, and sending on it would normally raise
      // a signal that ends the program. The flag turns that into a plain error, which is passed
      // over.
      send(link.Far.Handle(), frame.data(), frame.size(), MSG_NOSIGNAL);
      const auto type = KitloCore::MessageType(message[1]);
      // Counts just the four kinds that move things. Others pass without bringing the break
      // nearer, so the number in a test means a certain step of the player's deed.
      if (type != ReceiveItem && type != RemoveFromInventory && type != UpdateChest && type != DropItem) continue;
      // On a line that holds the count goes from -1 to -2 and further down, and never meets 0. On
      // the last counted message only the sending side is closed, so the server gets everything up
      // to it and then the end.
      if (--_left == 0) shutdown(link.Far.Handle(), SHUT_WR);  // the server still reads what has come
    }
  }

  // Set by the test and counted down on the server's thread, hence atomic.
  std::atomic<int> _left = -1;                // below 0: it holds
  std::vector<std::unique_ptr<Link>> _links;  // of the server's thread
  KitloCore::TcpServerAsync _server{0};
  Engine::Subscription _connecting;
};

TEST_F(RoundTest, WhoeverLosesHisLineAtAChestOrABlockFindsEachPieceOnce) {
  // The mark is a thing that no deed moves. When he carries it again after a break, his belongings
  // have come back from the server.
  constexpr ItemId BLOCK = ItemId::Wool, MARK = ItemId::Bread;
  constexpr ItemId THINGS[] = {ItemId::Diamond, ItemId::Apple, ItemId::Emerald, BLOCK};
  constexpr Vector3i SITE = FREE + Vector3i(3, 0, 0);
  constexpr int FAR = 4;  // blocks from the chest, where he picks nothing up
  const auto isThing = [&](ItemId id) { return std::ranges::find(THINGS, id) != std::end(THINGS); };
  Open(MultiplayerType::SkyWars, 5);
  BrittleLine line(Server->Port());
  // The game is given the port of the brittle line, while the foe goes straight to the server.
  // That is why Begin cannot be used here, and why a break does not touch the foe.
  Play = std::make_unique<TestPlay>(Round(MultiplayerType::SkyWars, line.Port()));
  ASSERT_TRUE(Until([&] { return Mode().IsConnected() && State().TeamsCount == 2; }));
  Foe = Come(FOE);
  ASSERT_TRUE(Until([&] { return State().State == WorldState::InGame && Foe->State == WorldState::InGame; }));
  ASSERT_TRUE(Until([&] { return Play->Player().CurrentPosWorld() == HOME; }));
  Foe->Watch(FREE);
  Play->Set(FREE, ItemId::Chest);
  Play->Player().Backpack()->Add(ItemSet::GetItemClone(MARK, 0), 1, true);

  // The backpack and the chest are looked up anew on each use, so that no reference is kept over a
  // reconnection.
  const auto backpack = [&]() -> KitloCore::ItemsHolder<Item>& { return *Play->Player().Backpack(); };
  const auto chest = [&]() -> Chest& {
    return *Play->Services().TileEntityManager()->GetChest(DimensionType::Upper, FREE);
  };
  // Moves up to the given number of stacks, and of each at most the given number of pieces. There
  // are four kinds of things, with few pieces of each, so 9 stacks of 64 mean everything. The mark
  // is no thing and stays where it is.
  const auto move = [&](KitloCore::ItemsHolder<Item>& from, KitloCore::ItemsHolder<Item>& to, int stacks, int most) {
    for (const ItemPtr item : from.Items())
      if (isThing(item->ItemId) && stacks-- > 0) MoveItems(from, item->BackpackId(), to, most);
  };
  const auto throwAway = [&](int stacks, int most) {
    for (const ItemPtr item : backpack().Items()) {
      if (!isThing(item->ItemId) || stacks-- <= 0) continue;
      const ItemPtr thrown = item->Clone();
      // The thrown stack gets the number that was really taken out, which may be below what was
      // asked for. So no piece is made or lost in the player's own game.
      thrown->SetStackCount(backpack().RemoveByIndex(item->BackpackId(), most, true));
      Play->Services().DropManager()->Drop(DimensionType::Upper, ToV3(FREE + Vector3i(FAR, 0, 0)), thrown,
                                           DropType::InstantPlace, {}, true);
    }
  };
  // Builds as a click on the top of the ground block would: the point lies half a block below the
  // middle of SITE, and the side that was hit looks up. This goes through the build manager and
  // uses up wool, unlike Play->Set.
  const auto build = [&] {
    const auto isBlock = [](const Item& item) { return item.ItemId == BLOCK; };
    const ItemPtr wool = backpack().GetByIndex(backpack().GetFirstIndexWithSameItem(isBlock));
    const Vector3i ground = SITE - Vector3i::Up;
    const AABBRaycastResult hit{.SurroundingBlock = {ground, Play->At(ground), true, false},
                                .Normal = {0, 1, 0},
                                .Point = ToV3(SITE) - Engine::Vec3(0, 0.5f, 0)};
    Play->Services().GeneralBuildManager()->Build(hit, &Play->Player(), {0, 0, 1}, BLOCK, 0, true, wool, false);
  };
  const auto dig = [&] {
    Play->Services().GeneralBuildManager()->Dig(DimensionType::Upper, SITE, &Play->Player(), false);
  };
  // Adds up where the things are: the block at SITE, the chest, the ground and the backpack. After
  // the first filling that is 4 kinds of 5, so 20; with one wool built it is 1 + 0 + 19 + 0, still
  // 20. On the way it checks that the player's own game shows the same block and the same chest as
  // the server.
  const auto count = [&] {  // as the server knows it, but for what he carries
    // The record is emptied and asked for again, so the sum rests on what the server knows now and
    // not on what it said earlier.
    Foe->Blocks.clear();
    Foe->Watch(FREE);
    EXPECT_TRUE(Until([&] { return Foe->Blocks.contains(FREE); }));
    const auto& built = Foe->Blocks[SITE].BlockData;
    const bool isBuilt = built && ItemId(built->ItemId) == BLOCK;
    EXPECT_TRUE(Until([&] { return (Play->Id(SITE) == BLOCK) == isBuilt; })) << "he sees something else there";
    int there = 0;
    for (const auto& item : Foe->Blocks[FREE].TileEntityData->DeserializeChest(MadeFighter::VERSION))
      there += isThing(item.ItemId) ? item.StackCount() : 0;
    const auto isCounted = [&](const Item& item) { return isThing(item.ItemId); };
    EXPECT_TRUE(Until([&] { return chest().GetItemsCount(isCounted) == there; })) << "he sees something else in it";
    int sum = isBuilt + there + backpack().GetItemsCount(isCounted);
    for (const auto& [guid, lying] : Foe->Lying) sum += isThing(lying.Item.ItemId) ? lying.Item.StackCount() : 0;
    return sum;
  };
  int marks = 0;
  // Sets a mark block after the deed and waits until the foe hears of it. As messages keep their
  // order, the server has then seen the whole deed. If the line breaks, the mark never comes, so a
  // broken line ends the wait too.
  const auto hasArrivedOrBroken = [&] {  // all that he has done, or his line
    // Fifty heights are used in turn, and the kind of block changes after each turn. Mark 1 is
    // glass at height 4, mark 51 is stone at the same place, and mark 101 is glass again, so an
    // old mark is never taken for a new one.
    const Vector3i place = FREE + Vector3i(0, 3 + ++marks % 50, 0);
    const ItemId id = marks / 50 % 2 ? ItemId::Stone : ItemId::Glass;
    Play->Tick();
    Play->Set(place, id);
    return Until([&] {
      const auto& block = Foe->Blocks[place].BlockData;
      return line.IsBroken() || (block && ItemId(block->ItemId) == id);
    });
  };

  struct Deed {
    const char* Name;
    bool IsFromChest;
    std::function<void()> Do;
  };
  // Digging stands after building, because it needs the wool that building has left at SITE.
  const Deed deeds[] = {
      {"puts one in", false, [&] { move(backpack(), chest(), 1, 1); }},
      {"puts all in", false, [&] { move(backpack(), chest(), 9, 64); }},
      {"takes one", true, [&] { move(chest(), backpack(), 1, 1); }},
      {"takes all", true, [&] { move(chest(), backpack(), 9, 64); }},
      {"throws one away", false, [&] { throwAway(1, 1); }},
      {"throws all away", false, [&] { throwAway(9, 64); }},
      {"puts all in and takes it out", false,
       [&] {
         move(backpack(), chest(), 9, 64);
         move(chest(), backpack(), 9, 64);
       }},
      {"builds", false, build},
      {"digs", false, dig},
  };
  int all = 0;
  // Each deed is repeated with the break after its first message, then after its second, and so
  // on. When a deed sends fewer messages than that, the line holds to the end and the next deed
  // begins, so nobody has to say how many messages a deed needs.
  for (const Deed& deed : deeds)
    for (int messages = 1;; ++messages) {
      SCOPED_TRACE(std::string("he ") + deed.Name + ", and his line breaks after message " + std::to_string(messages));
      // Everything comes out of the chest first, so each attempt begins from the same state. For
      // deeds that take from the chest it is put back in below.
      move(chest(), backpack(), 9, 64);
      for (const ItemId id : THINGS)  // what he has thrown away is replaced
        if (Play->Carries(id) == 0) all += backpack().Add(ItemSet::GetItemClone(id, 0, 5), 5, true);
      if (deed.IsFromChest) move(backpack(), chest(), 9, 64);
      // What the server has said of the chest may still be on its way, and hide what he has just done.
      ASSERT_TRUE(hasArrivedOrBroken() && Until([&] { return count() == all; }));
      // Old dialogs are forgotten, so the one waited for below belongs to this break.
      Play->Screens.clear();
      line.BreakAfter(messages);
      deed.Do();
      ASSERT_TRUE(hasArrivedOrBroken());
      // Read before Mend, which sets the count to -1 and so would make a broken line look whole.
      // Mending in turn must come before the button is pressed, or the new connection could not
      // get through.
      const bool isOver = !line.IsBroken();
      line.Mend();
      if (isOver) break;
      ASSERT_TRUE(Until([&] { return Play->HasShown(PanelType::DialogPanel); }));
      As<TwoButtonPanelOptions>(Play->Screens.back().Options)->OkButtonAction();
      ASSERT_TRUE(Until([&] { return Play->Carries(MARK) == 1; }));
      const int now = count();
      // Compares with the sum before the deed and takes over the new one. A piece that is lost or
      // doubled is thus reported once, and does not fail each later attempt too.
      EXPECT_EQ(now, std::exchange(all, now));
    }
}

TEST_F(RoundTest, AServerThatBeginsAnewHasNoRound) {
  Begin(MultiplayerType::SkyWars);
  const int port = Server->Port();
  // The old server has to be gone before the new one starts, as both use the same port. The game
  // finds a server there again, but one that knows nothing of its round.
  Server.reset();
  ASSERT_TRUE(Until([&] { return Play->HasShown(PanelType::DialogPanel); }));
  Server = std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = port, .IsFound = false});
  As<TwoButtonPanelOptions>(Play->Screens.back().Options)->OkButtonAction();
  // The first question is cleared away after its answer. The next dialog has one button instead of
  // two, so there is nothing left to try but to leave.
  Play->Screens.clear();
  EXPECT_TRUE(Until([&] { return Play->HasShown(PanelType::DialogPanel); }));
  As<OneButtonPanelOptions>(Play->Screens.back().Options)->OkButtonAction();
  EXPECT_TRUE(Until([&] { return Play->HasLeft(); }));
  // The game is taken down before the check, so that what it restores at its end has been restored
  // by then.
  Play.reset();
  EXPECT_TRUE(DropableItem::MortalDrop) << "what lies in his own worlds would never go";
}

TEST(Rounds, EightPlayAndTheNinthWaitsElsewhere) {
  Tools::Rounds server({.Port = 0, .IsFound = false, .Haste = 40});
  std::vector<std::unique_ptr<MadeFighter>> all;
  // The fighters share no fixture here, so each look updates all nine; the waiting itself is done
  // by the first.
  const auto until = [&](const std::function<bool()>& test) {
    return all.front()->Wait([&] {
      for (const auto& fighter : all) fighter->Update();
      return test();
    });
  };
  for (int64_t user = 1; user <= 9; ++user)
    all.push_back(std::make_unique<MadeFighter>(MadeFighter::Options{.Port = server.Port(),
                                                                     .UserId = user,
                                                                     .WorldId = WORLD,
                                                                     .Name = "",
                                                                     .Type = MultiplayerType::SkyWars,
                                                                     .Init = InitOf(Map(MultiplayerType::SkyWars))}));
  ASSERT_TRUE(
      until([&] { return std::ranges::count(all, WorldState::InGame, [](const auto& f) { return f->State; }) == 8; }));
  // Searched for and not assumed to be the last one made, since they connect without waiting for
  // each other and may arrive in another order.
  const auto late = std::ranges::find(all, WorldState::Pending, [](const auto& f) { return f->State; });
  EXPECT_TRUE((*late)->Others.empty());
  std::map<Team, int> teams;
  // Adds a truth value: 1 for each of the eight who play and 0 for the one who waits.
  for (const auto& fighter : all) teams[fighter->Team] += fighter != *late;
  EXPECT_EQ(teams, (std::map<Team, int>{{Team::Team_1, 4}, {Team::Team_2, 4}}));

  std::vector<MadeFighter*> losers;
  for (const auto& fighter : all)
    if (fighter != *late && fighter->Team == Team::Team_1) losers.push_back(fighter.get());
  losers.back()->Vanish();  // the server waits a while for a lost player to reconnect
  losers.pop_back();
  // Three of the four fall and the fourth is only lost. The round must still end, and the results
  // must name all eight, the lost one among them.
  for (MadeFighter* loser : losers) loser->Strike(0, 20);
  ASSERT_TRUE(until([&] { return !losers.front()->Results.empty(); }));
  const auto& results = losers.front()->Results;
  EXPECT_EQ(results.size(), 8u);
  std::set<std::string> names;  // nobody has chosen a name
  for (const auto& result : results) names.insert(result.NickName);
  EXPECT_EQ(names.size(), 8u);
  EXPECT_EQ(std::ranges::count(results, true, &KitloCore::PlayerResultData::IsWinner), 4);
  EXPECT_EQ(results.front().Team, Team::Team_2);
}

// A player reaches into a chest that is empty by now, and his game has put the stack into its slot already.
TEST(Rounds, WhatWasTakenFromAnEmptyChestIsGivenBack) {
  Tools::RoundsBackpack backpack;
  KitloCore::MinigameItem apples;
  apples.ItemId = ItemId::Apple;
  apples.SetStackCount(3);
  apples.SetBackpackId(4);
  // Gain is what his game claims to have taken, and ReclaimGain is the server's refusal, which
  // yields the one order to give it back. From then on the three apples are not his: they can
  // neither be returned to him nor be used to pay.
  backpack.Gain(apples);
  EXPECT_EQ(backpack.ReclaimGain(apples).size(), 1u);
  EXPECT_FALSE(backpack.Return(3)) << "they were never his";
  EXPECT_FALSE(backpack.Pay(ItemId::Apple, 3));
  EXPECT_TRUE(backpack.PutInOrder().empty());
  for (const bool isAnswered : {false, true}) {  // answers no request, or all but the first
    const auto reachOn = [&] {
      for (int i = 0; i < 10'000; ++i) {
        // Each pass leaves one more order open if none is answered, or keeps one open if the first
        // never is. Both ways must meet the limit before 10,000 passes, so a game cannot make the
        // record grow for ever.
        backpack.Gain(apples);
        backpack.ReclaimGain(apples);
        if (isAnswered && i > 0) backpack.Return(0);
      }
    };
    EXPECT_THROW(reachOn(), KitloCore::RecordError) << isAnswered;
    // Settles what is still open, as at the end of a connection, so that the second case begins
    // afresh.
    backpack.PutInOrder();
  }
}

// The server has refused to put them into a chest. Before his game hears of it, he takes them out again.
TEST(Rounds, WhatAChestRefusedIsStillHisWhenHisLinkBreaks) {
  Tools::RoundsBackpack backpack;
  KitloCore::MinigameItem apples;
  apples.ItemId = ItemId::Apple;
  apples.SetStackCount(3);
  // The server gives him 3 apples, his game then claims to take the same 3 out of the chest, and
  // that claim is refused: 3 + 3 - 3 = 3. The refusal may take away just what was claimed, and not
  // what he had by right.
  backpack.Give(apples);
  backpack.Gain(apples);
  ASSERT_EQ(backpack.ReclaimGain(apples).size(), 1u);
  const auto all = backpack.PutInOrder();
  ASSERT_EQ(all.size(), 1u);
  EXPECT_EQ(all[0].StackCount(), 3);
}

// He reaches for a bow that another has just taken, gets one of his own, and throws the first one away at once.
TEST(Rounds, WhoPassesOnWhatWasNotHisGivesBackAnEqualItem) {
  Tools::RoundsBackpack backpack;
  KitloCore::MinigameItem bow;
  bow.ItemId = ItemId::Bow;
  bow.SetStackCount(1);
  // Two equal bows come in, the first of them is refused, and one is thrown away. The throw counts
  // as his own bow, so CountFalse is 0, and the debt passes to the bow that is left in slot 1.
  // Once that one is handed over, 2 gained less 1 thrown less 1 returned leaves nothing.
  backpack.Gain(bow);
  ASSERT_EQ(backpack.ReclaimGain(bow).size(), 1u);
  KitloCore::MinigameItem own = bow;
  own.SetBackpackId(1);
  backpack.Gain(own);
  backpack.Lose(bow);
  EXPECT_EQ(backpack.CountFalse(bow, false), 0);
  // His game answers the first order with 0 pieces, since the bow is no longer in that slot. The
  // debt is still open, which is why ReclaimRest must ask once more.
  EXPECT_FALSE(backpack.Return(0));
  const auto rest = backpack.ReclaimRest();
  ASSERT_EQ(rest.size(), 1u) << "there are two bows now";
  EXPECT_EQ(rest[0].BackpackId(), 1);
  EXPECT_FALSE(backpack.Return(1));
  EXPECT_TRUE(backpack.ReclaimRest().empty());
  EXPECT_TRUE(backpack.PutInOrder().empty());
}

// A chest takes them in two slots; only then do they leave his own.
TEST(Rounds, OfAStackThatWasNotHisNoPartComesIntoAChest) {
  Tools::RoundsBackpack backpack;
  KitloCore::MinigameItem arrows;
  arrows.ItemId = ItemId::Arrow;
  arrows.SetStackCount(52);
  backpack.Gain(arrows);
  ASSERT_EQ(backpack.ReclaimGain(arrows).size(), 1u);
  // 12 + 40 = 52, the whole refused stack. The first part must be taken off the debt without
  // closing it, or the 40 that follow would be accepted as his.
  for (const int part : {12, 40}) {
    arrows.SetStackCount(part);
    EXPECT_EQ(backpack.CountFalse(arrows, true), part);
  }
}

// --- Servers that are none of ours

// Says what a test wants, and notes what games tell it.
class FalseServer {
 public:
  // Each connection gets a stream of its own, held inside its receiver, so that half a message
  // from one game is never joined to bytes from another. The receiver is subscribed before the
  // link starts to listen, so the first bytes are not missed.
  FalseServer() {
    _server.RegisterLogger(std::make_shared<Quiet>());
    _connecting = _server.OnConnect.Subscribe([this](const std::shared_ptr<KitloCore::ITcpSessionAsync>& link) {
      const std::lock_guard guard(_lock);
      _links.push_back(link);
      _receiving.push_back(link->OnReceive.Subscribe(
          [this, stream = KitloCore::MultiplayerSocketStream(false)](std::span<const uint8_t> bytes) mutable {
            const std::lock_guard guard(_lock);
            std::span<const uint8_t> message;
            for (size_t offset = 0; stream.TryReceive(bytes, offset, message);)
              _heard.emplace_back(message.begin(), message.end());
          }));
      link->StartListening();
    });
    _server.StartListening();
  }
  ~FalseServer() { _server.Close(); }

  int Port() const { return _server.Port(); }
  // Tells whether a connection has ever come in. Links are not removed, so the answer stays true
  // after a game has left.
  bool IsFound() {
    const std::lock_guard guard(_lock);
    return !_links.empty();
  }
  // Goes to each game that has connected so far, not to a chosen one. The message must be
  // serialised already; only the frame is added here.
  void Say(std::span<const uint8_t> message) {
    const std::lock_guard guard(_lock);
    for (const auto& link : _links) link->Send(KitloCore::MultiplayerSocketStream::PackMessage(message));
  }
  // Copies out the messages of one type, in the order in which they came. Nothing is removed, so a
  // later call returns the earlier ones again and a test can count them.
  template <class Message>
  std::vector<Message> Heard() {
    const std::lock_guard guard(_lock);
    std::vector<Message> all;
    for (const std::vector<uint8_t>& message : _heard)
      if (KitloCore::MessageType(message[1]) == Message::TYPE) all.emplace_back().Deserialize(message);
    return all;
  }

 private:
  struct Quiet final : KitloCore::ITcpLogger {  // logs nothing: a game may have left already
    void LogError(const std::string&) override {}
  };

  std::mutex _lock;  // guards the next three
  std::vector<std::shared_ptr<KitloCore::ITcpSessionAsync>> _links;
  std::vector<Engine::Subscription> _receiving;
  std::vector<std::vector<uint8_t>> _heard;
  KitloCore::TcpServerAsync _server{0};
  Engine::Subscription _connecting;
};

TEST(Rounds, AGameGivesBackWhatTheServerOrdersAndAnswersOnce) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  play.Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 3), 3, false);
  KitloCore::RemoveFromInventory order{.UserId = 1};
  // The slot is looked up, because the order must name the place where the apples really lie.
  for (const ItemPtr& item : play.Player().Backpack()->Items())
    if (item->ItemId == ItemId::Apple) order.Item.SetBackpackId(item->BackpackId());
  order.Item.ItemId = ItemId::Apple;
  order.Item.SetStackCount(2);
  server.Say(order.Serialize(MadeFighter::VERSION));
  EXPECT_TRUE(play.WaitFor([&] { return !server.Heard<KitloCore::RemoveFromInventory>().empty(); }));
  // One more apple makes the game send a message of another type. When that arrives, a second
  // answer to the order would have come before it, so counting one answer below is reliable.
  play.Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 1), 1, true);
  EXPECT_TRUE(play.WaitFor([&] { return !server.Heard<KitloCore::ReceiveItemMessage>().empty(); }));
  const auto answers = server.Heard<KitloCore::RemoveFromInventory>();
  ASSERT_EQ(answers.size(), 1u) << "the server hears of a loss that it ordered itself";
  EXPECT_EQ(answers[0].Item.BackpackId(), -1);
  EXPECT_EQ(answers[0].Item.StackCount(), 2);
  // 3 - 2 + 1 = 2.
  EXPECT_EQ(play.Carries(ItemId::Apple), 2);

  order.Item.ItemId = ItemId::Bread;  // another player was faster, and the apples lie in that slot
  server.Say(order.Serialize(MadeFighter::VERSION));
  EXPECT_TRUE(play.WaitFor([&] { return server.Heard<KitloCore::RemoveFromInventory>().size() == 2; }));
  // The game answers even when it can give nothing, with a count of 0, so that the server can
  // close the order. The apples in that slot are not taken in place of the bread.
  EXPECT_EQ(server.Heard<KitloCore::RemoveFromInventory>().back().Item.StackCount(), 0);
  EXPECT_EQ(play.Carries(ItemId::Apple), 2);
}

// He wears one helmet, and has found another since, which lies where the first one was.
TEST(Rounds, AfterAReconnectionAnEqualHelmetIsStillInTheBackpack) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  KitloCore::MinigameItem helmet;
  helmet.ItemId = ItemId::Diamond_Helmet;
  helmet.SetStackCount(1);
  // The server lists two helmets, one worn and one in the backpack. They are equal in all their
  // values, so a game that looked for the worn one by its likeness would wrongly remove the other.
  server.Say(KitloCore::UpdateInventoryMessage{.Helmet = helmet, .Items = {helmet}}.Serialize(MadeFighter::VERSION));
  EXPECT_TRUE(play.WaitFor([&] { return play.Player().PlayerMob()->Armor()->Helmet() != nullptr; }));
  EXPECT_EQ(play.Carries(ItemId::Diamond_Helmet), 1);
}

TEST(Rounds, AfterAReconnectionNothingIsLostForWhatWasTakenAtOnce) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  play.Player().Backpack()->Clear(false);
  // This apple is not in the list that the server sends next. The game must keep it beside the
  // helmet and tell the server of it, instead of letting the list replace everything.
  play.Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Apple, 0), 1, false);  // into slot 0
  KitloCore::MinigameItem helmet;
  helmet.ItemId = ItemId::Diamond_Helmet;
  helmet.SetStackCount(1);
  server.Say(KitloCore::UpdateInventoryMessage{.Items = {helmet}}.Serialize(MadeFighter::VERSION));
  EXPECT_TRUE(play.WaitFor([&] { return !server.Heard<KitloCore::ReceiveItemMessage>().empty(); }));
  EXPECT_EQ(play.Carries(ItemId::Diamond_Helmet), 1);
  EXPECT_EQ(play.Carries(ItemId::Apple), 1);
}

// With each new id comes a new name.
TEST(Rounds, AServerThatRefusesEachNewIdIsGivenUp) {
  // Shortened so that the attempts follow each other quickly. The value is shared by the whole
  // program, so the usual one is put back at the end for the tests that come after.
  const auto usual = std::exchange(BaseMultiplayerModeManager::OldLinkForgotten, std::chrono::milliseconds(20));
  FalseServer server;
  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  std::set<std::string> ids;
  EXPECT_TRUE(play.WaitFor([&] {
    // The set counts each id once, however often the loop sees it. Four ids in the end are the
    // first one and three new ones, after which the game asks the player instead of trying on.
    ids.insert(play.Player().PlayerId());
    KitloCore::HelloMessage refusal{.UserId = CodePlayerId(play.Player().PlayerId()).value_or(0)};
    refusal.ResponseCode = KitloCore::HelloMessage::ID_TAKEN;
    server.Say(refusal.Serialize(MadeFighter::VERSION));
    return play.HasShown(PanelType::DialogPanel);
  }));
  EXPECT_EQ(ids.size(), 4u);
  BaseMultiplayerModeManager::OldLinkForgotten = usual;
}

TEST(Rounds, SomebodyWhoSaysThatHisIdIsTakenIsSeenAllTheSame) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  KitloCore::HelloMessage hello{.UserId = FOE, .Team = Team::Team_2};
  // The code speaks of the receiver's id only when the message carries that id. Here it comes with
  // the foe's, so it must be taken as an ordinary greeting.
  hello.ResponseCode = KitloCore::HelloMessage::ID_TAKEN;
  server.Say(hello.Serialize(MadeFighter::VERSION));
  const IMultiplayerMode& mode = *play.Services().Network()->MultiplayerManager();
  EXPECT_TRUE(play.WaitFor([&] { return mode.Round()->Members.contains(FOE); }));
}

TEST(Rounds, AShotWithEndlessNumbersIsNotShown) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  // The foe must be known to the game first, as the shots are said to be his.
  server.Say(KitloCore::HelloMessage{.UserId = FOE, .Team = Team::Team_2}.Serialize(MadeFighter::VERSION));
  IMultiplayerMode& mode = *play.Services().Network()->MultiplayerManager();
  ASSERT_TRUE(play.WaitFor([&] { return mode.IsConnected(); }));
  for (const bool isPaused : {true, false}) mode.OnApplicationPause(isPaused);  // only shots of the pause are left out
  KitloCore::ShootMessage shot{.UserId = FOE, .PosX = 16, .PosY = SOLES + 3, .PosZ = 16};
  shot.Item.ItemId = ItemId::Snowball;
  shot.Item.SetStackCount(1);
  // The shot with the endless direction goes first. The sound of the second shows that the first
  // has been read, and the count of 1 shows that it was left out.
  for (const float up : {INFINITY, 1.0f}) {
    shot.DirY = up;
    server.Say(shot.Serialize(MadeFighter::VERSION));
  }
  const auto isShot = [](const auto& sound) { return sound.Type == "ProjectileShoot"; };
  ASSERT_TRUE(play.WaitFor([&] { return std::ranges::any_of(play.Sounds.Played, isShot); }));
  EXPECT_EQ(std::ranges::count_if(play.Sounds.Played, isShot), 1);
}

TEST(Rounds, AHeartStandsBehindTheNamesOfMatesAlone) {
  FalseServer server;
  TestPlay::Options options = Round(MultiplayerType::SnowballFight, server.Port());
  options.HasWindow = true;
  TestPlay play(std::move(options));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  const int64_t self = play.Services().Network()->MultiplayerManager()->Round()->PlayerId;
  const auto greet = [&](int64_t user, Team team, const char* name) {
    server.Say(KitloCore::HelloMessage{.UserId = user, .NickName = name, .Team = team}.Serialize(MadeFighter::VERSION));
  };
  // Compares the full set of names over the heads of the others, so one name too many fails as
  // well as one that is missing.
  const auto areSeen = [&](const std::set<std::string>& names) {
    return play.WaitFor([&] {
      std::set<std::string> seen;
      for (Entity* entity : play.Services().EntityLifeCycleSystem()->GetEntities())
        if (auto* other = dynamic_cast<Spectator*>(entity))
          seen.insert(dynamic_cast<NickNameViewer&>(*other->View()->Object().Find<INickNameViewer>(true)).Text());
      return seen == names;
    });
  };
  greet(2, Team::Team_1, "Ada");
  // He has put a heart into his own name. It is taken out, as the expected text below shows,
  // because otherwise he could pass for a mate.
  greet(3, Team::Team_2, "Bo ♥");
  greet(4, Team::None, "Cleo");
  const std::string ada = "<color=#0000FF>Ada</color>", bo = "<color=#FF0000>Bo</color>", heart = "♥</color>";
  const std::string cleo = "<color=#00FF00>Cleo</color>";
  EXPECT_TRUE(areSeen({ada, bo, cleo})) << "before he knows his own team";
  greet(self, Team::Team_1, "Dan");
  EXPECT_TRUE(areSeen({ada + " <color=#0000FF>" + heart, bo, cleo}));
  // The hearts must follow when the player's own team changes, although nothing new is said about
  // the others.
  greet(self, Team::Team_2, "Dan");  // the server has parted the teams anew
  EXPECT_TRUE(areSeen({ada, bo + " <color=#FF0000>" + heart, cleo}));
}

TEST(Rounds, TheRulesAreToldWhileOneWaitsAndAreTheLastLineWhenItBegins) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::EggWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  const RoundState& state = *play.Services().Network()->MultiplayerManager()->Round();
  const auto lines = [&] { return play.Services().Network()->ChatManager()->GetMessages(100); };
  const auto say = [&](const auto& message) { server.Say(message.Serialize(MadeFighter::VERSION)); };
  say(KitloCore::HelloMessage{.UserId = state.PlayerId, .Team = Team::Team_1});
  ASSERT_TRUE(play.WaitFor([&] { return play.HasNoticed(UIElement::EggWarsInfo); }));
  // The rules are shown as a notice at first, but they are not in the chat yet. They come there
  // when the round begins, so that the countdown does not push them up.
  EXPECT_EQ(lines(), "");
  // A message that is just a number is a countdown. The lines for 20 and 2 are expected in the
  // chat and the one for 1 is not, so the rules follow straight after the 2.
  for (const char* left : {"20", "2", "1"}) say(KitloCore::SystemMessage{.Message = left});
  // A start message consists of the head alone. It is made from another message by cutting off
  // what follows the head and changing the type.
  std::vector<uint8_t> start = KitloCore::SystemMessage().Serialize(MadeFighter::VERSION);
  start.resize(KitloCore::Message::HEAD_SIZE);
  start[1] = uint8_t(KitloCore::MessageType::StartGame);
  server.Say(start);
  ASSERT_TRUE(play.WaitFor([&] { return state.State == WorldState::InGame; }));
  const std::string rules = play.Services().LocalizationController()->GetDescription(UIElement::EggWarsInfo);
  const std::string told = "The round begins in 20 seconds\nThe round begins in 2 seconds\n" + rules + "\n";
  EXPECT_EQ(lines(), told);
  // The same kind of number means something else once the round runs: now it tells how long it
  // still lasts, and it comes as a notice too.
  say(KitloCore::SystemMessage{.Message = "60"});
  ASSERT_TRUE(play.WaitFor([&] { return lines() != told; }));
  EXPECT_TRUE(lines().ends_with("\nThe round ends in 60 seconds\n")) << lines();
  const auto notice = As<PopUpNotificationPanelOptions>(play.Screens.back().Options);
  ASSERT_TRUE(notice) << "whoever fights does not read the chat";
  EXPECT_EQ(notice->Text, "The round ends in 60 seconds");
  // It begins with a number but goes on, so it must be shown as it is, under the server's name.
  say(KitloCore::SystemMessage{.Message = "20 apples"});
  ASSERT_TRUE(play.WaitFor([&] { return lines().ends_with("apples\n"); }));
  EXPECT_TRUE(lines().ends_with("Server chat:</color> 20 apples\n")) << "this is no countdown";
}

TEST(Rounds, TheRulesDoNotLieOverTheMenuOfWhoeverHasLeft) {
  for (const bool isShown : {true, false}) {
    SCOPED_TRACE(isShown ? "they are shown" : "they wait behind another notice");
    FalseServer server;
    TestPlay::Options options = Round(MultiplayerType::EggWars, server.Port());
    options.HasWindow = true;
    TestPlay play(std::move(options));
    ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
    const int64_t self = play.Services().Network()->MultiplayerManager()->Round()->PlayerId;
    server.Say(KitloCore::HelloMessage{.UserId = self, .Team = Team::Team_1}.Serialize(MadeFighter::VERSION));
    ASSERT_TRUE(play.WaitFor([&] { return play.HasNoticed(UIElement::EggWarsInfo); }));
    const Panel& notices = *UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
    const std::string rules = play.Services().LocalizationController()->GetDescription(UIElement::EggWarsInfo);
    // True only while the notice is open and its label shows these rules; another notice in the
    // same panel does not count.
    const auto isTold = [&] {
      return notices.IsOpen() && Engine::FindPart(notices.Root(), "Text")->Find<Engine::Label>()->ShownText() == rules;
    };
    if (isShown) play.TickUntil(isTold);
    // Makes sure that the case is really the one named above before the player leaves: the rules
    // are on the screen, or they still wait.
    EXPECT_EQ(isTold(), isShown);
    play.Game().Leave();
    play.Game().Run(10);
    // Runs on until the panel has closed, and looks after each step. In this way rules that were
    // waiting their turn are caught as well, should they come up after he has left.
    for (; notices.IsOpen(); play.Game().Run()) ASSERT_FALSE(isTold());
  }
}

// Another player had his name before him.
TEST(Rounds, APlayerSeesHimselfInTheChatAsOthersDo) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::EggWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  const int64_t self = play.Services().Network()->MultiplayerManager()->Round()->PlayerId;
  // The server's name for him comes before the chat line, so the game can already use it there in
  // place of the one he chose.
  server.Say(KitloCore::HelloMessage{.UserId = self, .NickName = "Thistle 2"}.Serialize(MadeFighter::VERSION));
  server.Say(KitloCore::ChatMessage{.UserId = self, .Message = "hello"}.Serialize(MadeFighter::VERSION));
  const ChatManager& chat = *play.Services().Network()->ChatManager();
  ASSERT_TRUE(play.WaitFor([&] { return !chat.Lines().empty(); }));
  EXPECT_EQ(chat.GetMessages(1), "<color=yellow>Thistle 2:</color> hello\n");
}

TEST(Rounds, ShopsLeaveOutWhatTheGameDoesNotHave) {
  FalseServer server;
  TestPlay play(Round(MultiplayerType::EggWars, server.Port()));
  ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
  auto* creature = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::ShopkeeperEggWars, FREE));
  ASSERT_TRUE(creature);
  const auto& offers = dynamic_cast<Shopkeeper&>(*creature->Controller()).Config();
  KitloCore::InitEggWarsMessage room{.TeamSpawnPoints = Map(MultiplayerType::EggWars).TeamSpawnPoints};
  // Two offers that differ only in the level of the potion. The game has no level 77, so just the
  // first may reach the shop.
  for (const uint8_t level : {0, 77})
    room.Goods.push_back({.ItemId = ItemId::Potion, .DecorId = 9, .PotionLvl = level, .StackCount = 1});
  server.Say(room.Serialize(MadeFighter::VERSION));
  // Both offers come in one message, so as soon as one is there the other has been judged as well,
  // and the size can be checked at once.
  EXPECT_TRUE(play.WaitFor([&] { return !offers.empty(); }));
  EXPECT_EQ(offers.size(), 1u);
}

// Makes a message of 10 to 129 bytes. Two of three bytes are 0 on average, which keeps many counts
// and lengths small, so that a reader gets farther than the first field. The type is mostly 0 to
// 33, and in one of eight messages 100 to 103. With a fixed seed the messages are the same on each
// run.
std::vector<uint8_t> Nonsense(std::mt19937& random) {
  std::vector<uint8_t> bytes(random() % 120 + 10);
  for (uint8_t& byte : bytes) byte = random() % 3 == 0 ? uint8_t(random()) : uint8_t(0);
  bytes[0] = 5;
  bytes[1] = uint8_t(random() % 34);
  if (random() % 8 == 0) bytes[1] = uint8_t(100 + random() % 4);
  return bytes;
}

// There are 36 enchantments, and the server keeps many items of each player.
TEST_F(RoundTest, WhoeverHasAnItemWithTooManyEnchantmentsLosesHisLink) {
  Open(MultiplayerType::SkyWars);
  const auto fighter = ComeIn(2), other = ComeIn(3);
  for (const int count : {36, 256}) {
    KitloCore::MinigameItem bow;
    bow.ItemId = ItemId::Bow;
    bow.SetStackCount(1);
    for (int i = 0; i < count; ++i) bow.Enchants[KitloCore::EnchantmentType(i)] = 1;
    fighter->Send(KitloCore::ReceiveItemMessage{.Item = bow, .UserId = 2});
    // The step carries the count as its x. With 36 the other one must see him at x 36, which shows
    // that his link still holds; with 256 he must vanish from the others instead.
    fighter->Walk({float(count), 1, 1});
    EXPECT_TRUE(other->Wait([&] { return count == 36 ? other->Places[2].x == 36 : !other->Others.contains(2); }))
        << count;
  }
}

TEST_F(RoundTest, WhomABlowTakesFromHisBackpackStrikesBackWithHisNextClick) {
  Begin(MultiplayerType::EggWars, true);
  using Kind = Engine::RawEvent::Kind;
  // Feeds raw events into the window, so the test goes through the same path as real keys and
  // buttons, including the choice of who gets them.
  const auto send = [&](Kind what, uint16_t code) {
    Play->Game().App().Window()->Received.Raise({.What = what, .Code = code, .Position = {5, 5}});
  };
  const auto isOpen = [] { return UIManager::Instance().ActivePanel()->Type() == PanelType::InventoryPanel; };
  send(Kind::KeyDown, uint16_t(Engine::Key::E));
  Play->Tick();
  send(Kind::KeyUp, uint16_t(Engine::Key::E));
  Play->Tick(2);  // until the pointer is free
  ASSERT_TRUE(isOpen());
  Foe->Strike(Self(), 1);
  ASSERT_TRUE(Until([&] {
    // Looks before it clicks, so no click follows once the blow has closed the inventory. Each
    // click is a full press and release, which leaves no button held down for the check below.
    if (!isOpen()) return true;
    for (const Kind what : {Kind::PointerDown, Kind::PointerUp}) send(what, 0);
    return false;
  }));
  Play->Tick();
  send(Kind::PointerDown, 0);
  // The first press after the closing must already reach the game itself as digging, and not be
  // swallowed by the screen that has just gone.
  EXPECT_TRUE(Engine::Input::IsDown(Engine::Input::Action("Dig")));
  send(Kind::PointerUp, 0);
}

TEST_F(RoundTest, NonsenseHarmsNeitherServerNorRound) {
  Begin(MultiplayerType::EggWars);
  std::mt19937 random(1);
  for (int i = 0; i < 100; ++i) {
    // Each has an id of his own, from 100 to 199, away from those of the player and the foe.
    // ComeIn would be wrong here, since they need not be let into the running round.
    const auto fool = Come(100 + i);
    for (int j = 0; j < 20; ++j) fool->SendRaw(Nonsense(random));
    fool->Update();
  }
  Foe->Send(KitloCore::UpdateEquipmentMessage{.UserId = FOE, .ArmorType = KitloCore::ArmorType(7)});  // no such slot
  // An ordinary blow at the end shows that the server still runs, that the foe is still in the
  // round and that the player still hears of it: 20 - 1 = 19.
  Foe->Strike(Self(), 1);
  EXPECT_TRUE(Until([&] { return State().Health == 19; }));
}

TEST(Rounds, AFalseServerCannotFillAGame) {
  FalseServer server;
  MultiplayerClient client;
  bool hasFailed = false;
  const auto failed = client.ErrorOccurred.Subscribe([&] { hasFailed = true; });
  client.Init("127.0.0.1", server.Port(), 50, 1);
  client.Start();
  while (!server.IsFound()) std::this_thread::yield();
  // Half a second without a message means that what was sent has come in or was refused. The upper
  // bound leaves out values that no run of this test could reach and that are therefore no
  // measured silence.
  const auto isQuiet = [&] { return client.SecondsSinceLastMessage() > 0.5 && client.SecondsSinceLastMessage() < 1e6; };
  for (int attempt = 0; attempt < 5 && !hasFailed; ++attempt) {  // a busy machine may cause false silence
    // 90 messages of one mebibyte each, while the client is not asked to deliver anything. They
    // pile up on its side until it gives up.
    for (int i = 0; i < 90; ++i) server.Say(std::vector<uint8_t>(1 << 20, 77));
    while (!isQuiet()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // The error is raised here, on the test's own thread, and not while the messages come in; that
    // is why hasFailed can be a plain bool.
    client.Deliver();
  }
  EXPECT_TRUE(hasFailed) << "too much waits while his game stands still";
  client.Close();

  TestPlay play(Round(MultiplayerType::SkyWars, server.Port()));
  int others = 0;
  const auto come = play.Services().Network()->MultiplayerManager()->SpectatorConnected.Subscribe(
      [&](int64_t, const SpectatorData&) { ++others; });
  // A thousand players with different ids, from 100 to 1099, are announced. The game takes in 256
  // of them and leaves out the rest, so a server cannot make it hold any number of others.
  for (int i = 0; i < 1000; ++i) {
    server.Say(KitloCore::HelloMessage{.UserId = 100 + i, .Team = Team::Team_2}.Serialize(MadeFighter::VERSION));
    play.Tick();
  }
  EXPECT_TRUE(play.WaitFor([&] { return others == 256; }));
}

TEST(Rounds, AFalseServerHarmsNoGame) {
  // Messages that cannot be read are logged, which is expected here and must not count as a
  // failure of the test.
  const Testing::ExpectedLog unreadable("A message of the type");
  FalseServer server;
  for (const MultiplayerType sort : {MultiplayerType::EggWars, MultiplayerType::SnowballFight}) {
    TestPlay play(Round(sort, server.Port()));
    ASSERT_TRUE(play.WaitFor([&] { return server.IsFound(); }));
    std::mt19937 random{unsigned(sort)};
    // 200 times 20 messages, with a tick after each 20, so the game works through them in small
    // portions between its own steps.
    for (int i = 0; i < 200; ++i) {
      for (int j = 0; j < 20; ++j) server.Say(Nonsense(random));
      play.Tick();
    }
    EXPECT_TRUE(server.IsFound());
  }
}

}  // namespace
}  // namespace Qel::Quarvo
