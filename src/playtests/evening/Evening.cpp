// An evening among friends, by keys and mouse: a village is built, opened and furnished, goes to somebody else by the
// catalogue, and at last all play rounds. Each chapter goes on from the profile that the host had at the end of the one
// before.
#include <array>
#include <filesystem>

#include "mechanics/containers/Chest.h"
#include "network/chat/ChatManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/evening/Friend.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/OtherProgram.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/journey/Places.h"
#include "playtests/suites/RoundSteps.h"
#include "playtests/suites/Suites.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/RoundState.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using enum KitloCore::ItemId;
using Utils = PlayTestUtils;

// Made at the first call and kept until the program ends, so the tests and the steps that another
// program asks for share one player.
Friend& Me() {  // the player of this program
  static Friend me;
  return me;
}

void Begin() { PlaySession::Current().StartGame(false); }
void Photograph(const char* name) { PlaySession::Current().TakePicture(Utils::OutFile(std::string(name) + ".png")); }

// Both counts are needed: the first turns down an empty chest, the second one in which something
// else is left. A chest must stand at the place, as the result of GetChest is used without a
// check.
bool HoldsOnly(Vector3i place, ItemId kind) {
  const Quarvo::Chest& chest = *Services().TileEntityManager()->GetChest(DimensionType::Upper, place);
  return chest.GetItemsCount([=](const Item& item) { return item.ItemId == kind; }) > 0 &&
         chest.GetItemsCount([=](const Item& item) { return item.ItemId != kind; }) == 0;
}

// --- Steps of the other players

int CountPlayers() { return Services().Network()->PlayerManager().Count(); }
void JoinEvening(std::string address) {
  // The guest runs this step twice. The first time there is no game yet; after his line has broken
  // he is in the menu of a running one, which must not be started again.
  if (!IServiceLocator::Instance) Begin();
  Me().JoinFriends(address);
}
// The cell goes back to the program that asked, which needs it to look for the piece in its own
// world.
Vector3i PutFurniture(std::string name, Vector3i house) {
  Me().TakeFurniture(name);
  return Me().PutIndoors(Furniture, house);
}
// Apple out, torch in: afterwards the chest should hold nothing but the torch, and the host waits
// for just that with HoldsOnly. The chest must already show the apple in this game.
void SwapInChest(Vector3i chest) {  // takes an apple, and leaves a torch for it
  Me().Take("Torch", Torch);
  Me().OpenChest(chest);
  Me().ClickItem("ChestPanel/Items", Apple);
  Me().ClickItem("ChestPanel/BackpackItems", Torch);
  Me().CloseScreens();
  Assert::IsTrue(Me().Has(Apple) > 0, "The chest has given nothing");
}
std::string ReadChat() { return Services().Network()->ChatManager()->GetMessages(100); }
// Starts the game without asking whether there is one, so it belongs to a program that has not
// begun yet.
void FetchVillage() {
  Begin();
  Me().FetchNewestWorld();
}
void JoinRound(int sort) {
  if (!IServiceLocator::Instance) Begin();
  Me().EnterRound(sort);
}

// The order of the chapters matters: Guest and Present open a world through GoOn and expect to
// find the one that Village has built. Rounds uses no world of the profile.
class Evening final : public PlayTestBase {
 public:
  void TearDown() override {
    PlayTestBase::TearDown();
    // Present stores a lambda here that refers to its local variable. It must go before another
    // test starts a game, or it would read a string that no longer exists.
    PlaySession::Current().Prepare = {};
  }

  void Village() {
    Begin();
    Me().BeginCreativeWorld();
    // All places are counted from here, so the village does not depend on where the world has set
    // him down.
    const Vector3i square = Me().Feet();
    constexpr struct {
      const char* Plan;
      Vector3i From;  // where he stands, seen from the square
    } HOUSES[] = {
        {"Cottage", {0, 0, 4}}, {"Well", {0, 0, -8}}, {"Log cabin", {-20, 0, 4}}, {"Market stall", {18, 0, 0}}};
    for (const auto& [plan, from] : HOUSES) {
      Me().GoTo(square + from);
      // He looks the same way before each plan, along positive z and a little down, whatever GoTo
      // has done to his view. From (0, 0, 4) that points at the place where Guest later looks for
      // the cottage.
      Me().LookAt(Me().Body().Eyes() + Engine::Vec3(0, -1, 10));
      Me().BuildPlan(plan);
    }
    Me().InstallPack("For Rooms");
    // Guest takes the spot where he then stands for the square, and looks for the cottage 10 cells
    // along z from it. Left beside the market stall, he would search in the wrong place.
    Me().GoTo(square);
    Me().LookAt(Middle(square) + Engine::Vec3(0, 2, 10));
    Photograph("end");
    Me().Leave();
  }

  // A guest comes by the host's address. They furnish the cottage, share a chest, hunt and talk. His line breaks, and
  // he finds the world again in his list.
  void Guest() {
    Begin();
    Me().GoOn();
    const Vector3i square = Me().Feet(), house = square + Vector3i(0, 0, 10);
    Me().OpenToFriends();
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("JoinEvening", "127.0.0.2");
    WaitUntil([] { return CountPlayers() == 2; }, "the guest");

    // Begin does not wait, so both furnish at the same time. They search from points 4 cells
    // apart, as each takes the nearest cell that will do.
    guest.Begin("PutFurniture", "Lamp", house + Vector3i(2, 0, 0));
    // The two values are made from left to right: the host puts up his chair first, and only then
    // waits for the guest's lamp. The other way round they would work one after the other.
    const Vector3i chair = PutFurniture("Chair", house - Vector3i(2, 0, 0)), lamp = FromWord<Vector3i>(guest.Finish());
    Assert::AreEqual(size_t(2), Me().Find({Furniture}).size(), "There is more than they have set up");
    // Each piece is looked up in both worlds, since one that is set up in one game takes a while
    // to appear in the other.
    for (const Vector3i piece : {chair, lamp})
      WaitUntil(
          [&] { return BlockAt(piece).ItemId() == Furniture && guest.Ask<ItemId>("BlockAt", piece) == Furniture; },
          "their furniture in both games");
    Me().Take("Chest", Chest);
    const Vector3i chest = Me().PutIndoors(Chest, house);
    Me().Take("Apple", Apple);
    Me().OpenChest(chest);
    Me().ClickItem("ChestPanel/BackpackItems", Apple);
    Me().CloseScreens();
    // The guest's own view of the chest is asked. If he opened it before the apple had reached
    // him, there would be nothing for him to click.
    WaitUntil([&] { return guest.Ask<int>("InChest", chest) == 1; }, "the host's apple");
    guest.Run("SwapInChest", chest);
    WaitUntil([&] { return HoldsOnly(chest, Torch); }, "the guest's torch, and it alone");
    Me().LookAt(Middle(lamp));
    Photograph("house");

    Me().SetTime("night");
    // Both hunt in the same night: the guest's hunt is begun first and collected after the host's,
    // and day comes only when both are done.
    guest.Begin("HuntAtNight");
    Me().HuntAtNight();
    guest.Finish(600);
    Me().SetTime("day");

    Me().Say("What a night!");
    // The chat is checked in both directions, each time in the game that did not write the line.
    WaitUntil([&] { return guest.Ask<std::string>("ReadChat").find("What a night!") != std::string::npos; },
              "what the host says");
    guest.Run("SayAtNight", "Good night.");
    WaitUntil([] { return ReadChat().find("Good night.") != std::string::npos; }, "what the guest says");

    line.Cut();
    // The host has to notice the loss by himself. Without this wait, the later one for two players
    // could pass on the old count, before the guest is back.
    WaitUntil([] { return CountPlayers() == 1; }, "the guest to be gone");
    guest.Run("StayInMenu");
    // An empty address makes JoinFriends take a world from the list instead of typing where to go.
    guest.Run("JoinEvening", "");
    WaitUntil([] { return CountPlayers() == 2; }, "the guest again");
    // The host stands 3 cells before the square and looks toward the guest 3 cells behind it, so
    // the guest is in the picture.
    Me().GoTo(square - Vector3i(0, 0, 3));
    guest.Run("StandAt", square + Vector3i(0, 0, 3));
    Me().LookAt(Middle(square) + Engine::Vec3(0, 2, 3));
    Photograph("friends");
    // The host's text is made anew at each try too, so a change that is still under way on his
    // side cannot spoil the comparison for good.
    WaitUntil([&] { return guest.Ask<std::string>("DescribeVillage", square) == Me().Describe(square); },
              "the same village in both games");
    Me().OpenToFriends();  // pressed again, it closes
    WaitUntil([&] { return guest.Ask<bool>("IsInMenu"); }, "the guest in his menu");
    Me().Leave();
  }

  // The village is shared in the catalogue, and somebody who has not been there finds all of it.
  void Present() {
    // A world left here by an earlier run could stand first in the catalogue and be fetched in
    // place of this one.
    std::filesystem::remove_all("service");
    const std::string service =
        StartProgram("standin", {"--folder", std::filesystem::absolute("service"), "--loopback"}).FirstLine();
    // This has to be set before Begin, because the address goes into the options with which the
    // game starts. The other program is told the same address before it fetches.
    PlaySession::Current().Prepare = [&](GameOptions& options) { options.Server = service; };
    Begin();
    Me().GoOn();
    const Vector3i square = Me().Feet();
    // Taken once, before the world is shared: this text is the measure that the fetched copy has
    // to reach.
    const std::string village = Me().Describe(square);
    Me().ShareWithEverybody();
    OtherGame& other = StartOtherGame("other");
    other.Run("UseService", service);
    other.Run("FetchVillage");
    other.Run("StandAt", square);
    WaitUntil([&] { return other.Ask<std::string>("DescribeVillage", square) == village; }, "the whole village");
    Me().Leave();
  }

  // Three friends play one round of each sort: all throw snowballs; one destroys what the others defend; the others
  // fall off islands.
  void Rounds() {
    // The line itself is not used. Reading it holds the test until the program has written
    // something, so the game does not begin ahead of it.
    StartProgram("standin", {"--rounds", "7766", "--haste", "10"}).FirstLine();
    Begin();
    const std::array others = {&StartOtherGame("anna"), &StartOtherGame("ben")};
    // Starts a step in both other games without waiting, so that all three can act together;
    // finish then collects both. Each begin needs its finish before the next step.
    const auto begin = [&](const char* step, auto... arguments) {
      for (OtherGame* other : others) other->Begin(step, arguments...);
    };
    const auto finish = [&] {
      for (OtherGame* other : others) other->Finish();
    };
    // The host's own answer counts as one: if he and one of the two others say yes, the result is
    // 2.
    const auto countAll = [&](const char* question, bool own) {
      int count = own;
      for (OtherGame* other : others) count += other->Ask<bool>(question);
      return count;
    };
    // These numbers are also the places of the cards that EnterRound clicks, counted from 0.
    // Another order here would start other rounds.
    enum Sort { SNOWBALLS, EGGS, BEDS, SKY };
    for (int sort = SNOWBALLS; sort <= SKY; ++sort) {
      Me().Note("goes to round " + std::to_string(sort));
      begin("JoinRound", sort);
      JoinRound(sort);
      finish();
      PlaySession::Current().RunUntil(&IsRoundRunning, 300, "the start");
      // A round that runs in the host's game may not have begun in the others. All three must say
      // so, and a foe must be in sight, before anybody acts.
      WaitUntil([&] { return countAll("IsRoundRunning", IsRoundRunning()) == 3 && FindFoe(); }, "the start for all");
      Photograph(("round" + std::to_string(sort)).c_str());
      Me().Note("plays");
      // With eggs and beds the others have no part and just stand there. In the sky it is the host
      // who stands still while they walk off.
      const char* theirPart = sort == SNOWBALLS ? "ThrowSnowballs" : sort == SKY ? "WalkOffIsland" : nullptr;
      if (theirPart) begin(theirPart);
      if (sort == SNOWBALLS) Me().ThrowSnowballs();
      if (sort == EGGS || sort == BEDS) DestroyWhatOthersDefend();
      PlaySession::Current().RunUntil([] { return !IsRoundRunning(); }, 600, "the end");
      // Waits only where a part was begun. Both parts end by themselves, as their loops stop with
      // the round or with the player's death.
      if (theirPart) finish();
      Assert::AreEqual(1, countAll("HasWon", HasWon()), "Not one of them has won");
      // Any of the three may win with snowballs, since all of them throw. In the other sorts only
      // the host does anything to win.
      Assert::IsTrue(sort == SNOWBALLS || HasWon(), "The one who has beaten the others has not won");
      begin("LeaveRoundByHand");
      Me().LeaveRound();
      finish();
    }
  }

 private:
  // Gives these waits one common limit of 60. The start and the end of a round can take longer,
  // and call RunUntil with limits of their own.
  static void WaitUntil(const std::function<bool()>& condition, const std::string& what) {
    PlaySession::Current().RunUntil(condition, 60, what);
  }
  static void DestroyWhatOthersDefend() {
    const auto members = StateOfRound()->Members;  // a copy: players who are out vanish from the list
    const KitloCore::Team own = members.at(StateOfRound()->PlayerId).Team;
    // Only the points of other teams are visited. A team without such a point makes the lookup
    // throw, so this works only in the sorts of round that defend something.
    for (const auto& [id, member] : members)
      if (member.Team != own) Me().Destroy(Services().GameData()->WorldData.TeamSacredObjectPoints.at(member.Team));
  }
};

}  // namespace

// The names given to MakeStep are the words by which the tests call a step in another program.
// Renaming one means changing those calls as well, and the compiler does not notice a mismatch.
// The plus before a lambda turns it into a plain function pointer.
Suite EveningSuite() {
  using S = Evening;
  constexpr TestTraits LONG{.Limit = 1800};
  Suite suite = MakeSuite<S>("Evening",
                             {{"Village", &S::Village, LONG},
                              {"Guest", &S::Guest, LONG},
                              {"Present", &S::Present, LONG},
                              {"Rounds", &S::Rounds, LONG}},
                             {MakeStep("JoinEvening", &JoinEvening), MakeStep("PutFurniture", &PutFurniture),
                              MakeStep("SwapInChest", &SwapInChest),
                              MakeStep(
                                  "HuntAtNight", +[] { Me().HuntAtNight(); }),
                              MakeStep(
                                  "SayAtNight", +[](std::string text) { Me().Say(text); }),
                              MakeStep("ReadChat", &ReadChat),
                              MakeStep(
                                  "StandAt", +[](Vector3i place) { Me().GoTo(place); }),
                              MakeStep(
                                  "DescribeVillage", +[](Vector3i middle) { return Me().Describe(middle); }),
                              MakeStep("FetchVillage", &FetchVillage), MakeStep("JoinRound", &JoinRound),
                              MakeStep("IsRoundRunning", &IsRoundRunning),
                              MakeStep(
                                  "ThrowSnowballs", +[] { Me().ThrowSnowballs(); }),
                              MakeStep(
                                  "WalkOffIsland", +[] { Me().WalkOff({}); }),
                              MakeStep(
                                  "LeaveRoundByHand", +[] { Me().LeaveRound(); })});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
