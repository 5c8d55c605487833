// A world that a server keeps: several games visit it, see each other there, and build in it.
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>

#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "engine/ui/Button.h"
#include "entities/spectators/Spectator.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "items/Hotbar.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "player/life/PlayerTeleportationController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"
#include "tools/standin/RoundsWorld.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MinigameModePanel.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

constexpr Vector3i SPAWN{8, 6, 8}, MEADOW{24, 6, 24};  // what is built near the former is refused

// There may be no mode at all yet, which counts as not connected, so this can be asked at any time
// while a world loads.
bool IsConnected() {
  const IMultiplayerMode* mode = Services().Network()->MultiplayerManager();
  return mode && mode->IsConnected();
}

void EnterVisitedWorld(std::string server) {  // empty `server`: it is found in the network
  const PlayTestUtils log;
  // Set before StartGame, so that the options name the server when the game starts. The address is
  // copied into the function, which stays with the session after this step has returned.
  PlaySession::Current().Prepare = [server](GameOptions& options) { options.Rounds = server; };
  Utils::StartGame({});
  auto game = std::make_shared<GameData>();
  game->WorldData.WorldId = 1;
  game->WorldData.WorldName = "Visited$1";
  game->WorldData.WorldType = WorldType::Flat;
  game->WorldData.GameType = GameType::Creative;
  game->WorldData.MultiplayerType = MultiplayerType::Spectator;
  // MuchWasBuilt saves its blocks as "worlds/4711.changes"; the number there and here must stay
  // the same for the visitor to find them.
  game->WorldData.SharedInfo.UniqeId = "4711";
  game->WorldData.SharedInfo.IsReviewed = true;  // the game asks for no rating of it
  game->WorldData.WorldSpawnPosition = SPAWN;
  game->WorldData.IsNew = true;
  Services().SetGameData(game);
  Services().LoadGame();
  // A loaded world does not yet mean a connection, so both are waited for before anybody builds or
  // looks for others.
  Utils::WaitForWorldLoaded({});
  PlaySession::Current().RunUntil(&IsConnected, 60, "the server");
}

// Enters from the menu like somebody who plays with others for the first time; no address is typed.
void ChooseRound() {
  // The game must already show its menu: EnterRoundByMenu starts it first, while OwnWorldStays
  // comes here from a world that it has left.
  OpenMultiplayer({});
  Utils::WaitForActiveAndClick<Engine::Button>({}, "MultiplayerModePanel/Minigames", 0.5);
  dynamic_cast<MinigameModePanel&>(*UIManager::Instance().GetPanel(PanelType::MinigameModePanel)).ClickSnowBallFight();
  const auto until = [](const char* part) {
    PlaySession::Current().RunUntil([part] { return Utils::IsActive(part); }, 30, part);
  };
  until("WorldBanner(Clone)");
  Utils::Sleep({}, 2);  // until the banner's picture is loaded
  PlaySession::Current().TakePicture(Utils::OutFile("minigames.png"));
  Utils::ClickAndSleep<Engine::Button>({}, "WorldBanner(Clone)/Card", 1);
  Utils::ClickAndSleep<Engine::Button>({}, "WorldPreviewPanel/Play", 1);
  TellAge({});
  EnterWithName({});
  PlaySession::Current().RunUntil(&IsConnected, 60, "the server");
}

void EnterRoundByMenu() {
  const PlayTestUtils log;
  Utils::StartGame({});
  ChooseRound();
}

// With several others, the first in the list of entities is given. The tests here have one other
// game at most, so it is clear who is meant.
Spectator* FindOther() {  // null: no other player is here
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (auto* other = dynamic_cast<Spectator*>(entity)) return other;
  return nullptr;
}

void PlaceAt(Vector3i place, float yaw) {
  Utils::Player().Teleportation()->TeleportTo(place, true);
  // The yaw turns a point that lies 5 ahead and half a block up. With 0 the player looks along +z,
  // with 180 along -z. In TwoMeet one stands at MEADOW with 180 and the other five cells before
  // him with 0, so they look at each other.
  LookAt(ToV3(place) + Engine::FromEuler({0, yaw, 0}) * Engine::Vec3(0, 0.5f, 5));
}

// Returns only when the menu is there, so a caller can go on to read files or enter another world.
void LeaveVisitedWorld() {  // leaves without being asked to confirm it
  Services().LeaveWorldRequest();
  PlaySession::Current().RunUntil([] { return Services().MenuInjected(); }, 30, "the menu");
}

// Undefined instead of a failure, so that a test can go on asking until the other player has come.
Vector3i OthersPlace() { return FindOther() ? FindOther()->VoxelPosition() : Vector3i::Undefined; }

// --- What the catalogue offers

constexpr int ROW = 16, SPACING = 2;  // blocks in a row of places where things are tried, and from one to the next

// The blocks of such a row with those around them, each as a part of one word.
std::string BlocksOf(Vector3i row) {
  std::string all;
  for (int x = 0; x < ROW; ++x)
    for (int i = 0; i < 12; ++i) {
      // The twelve steps of `i` go through four heights and three depths: 0 is one below and one
      // before the row, 7 is one above it and level in depth, 11 is two above and one behind. With
      // 16 places this makes 192 blocks, which another game can give as the answer to one
      // question.
      const BlockData block = BlockAt(row + Vector3i(x, i / 3 - 1, i % 3 - 1));
      all += KitloCore::ToString(block.ItemId()) + ":" + std::to_string(block.DecorId()) + ":" +
             std::to_string(block.AdditionalData()) + ";";
    }
  return all;
}

std::string Creatures() {  // all that moves by itself here, except players
  std::string all;
  // Each creature adds its own word, so two of a kind differ from one when the texts are compared.
  for (const Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (entity->Id() != KitloCore::EntityId::Player && !dynamic_cast<const Spectator*>(entity))
      all += KitloCore::ToString(entity->Id()) + " ";
  return all;
}

std::vector<const Item*> Catalogue() {  // one of each kind
  std::vector<const Item*> all;
  // Empty places on a page are passed over, and of items with the same ItemId only the first is
  // taken.
  for (const auto& page : {ItemSet::GetBlocksItems(), ItemSet::GetDecorationItems(), ItemSet::GetMechanismsItems(),
                           ItemSet::GetEquipmentItems(), ItemSet::GetFoodItems(), ItemSet::GetOtherItems()})
    for (const Item* item : page)
      if (item && std::ranges::find(all, item->ItemId, &Item::ItemId) == all.end()) all.push_back(item);
  return all;
}

void Hold(const Item& kind) {
  ClientPlayerController& player = Utils::Player();
  // The backpack is emptied first, so that GetFirst below can only be the new item. The item
  // itself is a clone, because the catalogue's own must stay as it is.
  player.Backpack()->Clear(false);
  const ItemPtr item = kind.Clone();
  player.Backpack()->Add(item, 1, false);
  player.Hotbar()->SetInSelectedSlot(player.Backpack()->GetFirst());
}

// --- What a game leaves behind on its disk and in its process

std::map<std::string, std::string> ReadFolder(const std::filesystem::path& folder) {
  // The content is kept by path, so comparing two such maps finds files that were added, removed
  // or changed. A file that cannot be read counts as empty; folders are not listed.
  std::map<std::string, std::string> files;
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
    if (file.is_regular_file()) files[file.path().string()] = Engine::Files::ReadText(file.path()).value_or("");
  return files;
}

// Linux shows each thread of a process as one entry in this folder.
int CountThreads() {
  const std::filesystem::directory_iterator threads("/proc/self/task");
  return int(std::distance(begin(threads), end(threads)));
}

// The open sockets of this process that can reach others.
int CountSockets() {
  // Two sources are needed: the descriptors tell which sockets are ours, and the tables of the
  // kernel tell which sockets are of these kinds. Others, such as Unix sockets, are in none of the
  // tables and are not counted. A table that does not exist adds nothing.
  std::string known;
  for (const char* kind : {"tcp", "tcp6", "udp", "udp6", "raw", "raw6"}) {
    std::ifstream table(std::string("/proc/self/net/") + kind);
    known.append(std::istreambuf_iterator(table.rdbuf()), {});
  }
  int count = 0;
  for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
    // A descriptor may be closed while the folder is read. With an error code the link is then
    // empty and is passed over, instead of an exception ending the test.
    std::error_code gone;
    const std::string target = std::filesystem::read_symlink(file.path(), gone).string();
    constexpr std::string_view SOCKET = "socket:[";  // and its number, which ends with a bracket
    if (!target.starts_with(SOCKET)) continue;
    // From "socket:[12345]", which has 14 characters, 14 - 8 - 1 = 5 are taken: 12345. The spaces
    // around it keep 123 from being found within 12345.
    count += known.find(" " + target.substr(SOCKET.size(), target.size() - SOCKET.size() - 1) + " ") != known.npos;
  }
  return count;
}

class VisitTests final : public PlayTestBase {
 public:
  void TwoMeet() {
    StartServer();
    OtherGame& other = StartOtherGame("other");
    // Begin does not wait for the step, so both games enter at the same time; Finish waits for the
    // other one after ours is in.
    other.Begin("EnterVisitedWorld", "");
    EnterVisitedWorld("");
    other.Finish();
    const auto until = [](const auto& test, const char* what) { PlaySession::Current().RunUntil(test, 300, what); };
    until([] { return FindOther(); }, "the other player");

    other.Run("PlaceAt", MEADOW, 180.0f);
    // OthersPlace gives MEADOW only if somebody was found, so the second half does not ask a null
    // player.
    until([] { return OthersPlace() == MEADOW && FindOther()->IsVisible(); }, "his steps");
    PlaceAt(MEADOW + Vector3i(0, 0, -5), 0);
    // Each direction is tried by itself: that we see the other one does not show that he sees us.
    // The same holds for the glass and the bricks below.
    until([&] { return other.Ask<Vector3i>("OthersPlace") == MEADOW + Vector3i(0, 0, -5); }, "ours");

    other.Run("SetBlock", MEADOW + Vector3i(2, 0, 0), "glass");
    Command("/setblock " + ToWord(MEADOW + Vector3i(-2, 0, 0)) + " bricks");
    until([] { return BlockAt(MEADOW + Vector3i(2, 0, 0)).ItemId() == ItemId::Glass; }, "his glass");
    until([&] { return other.Ask<ItemId>("BlockAt", MEADOW + Vector3i(-2, 0, 0)) == ItemId::Bricks; }, "our bricks");
    Utils::Sleep({}, 2);
    PlaySession::Current().TakePicture(Utils::OutFile("visit.png"));

    other.Run("LeaveVisitedWorld");
    until([] { return !FindOther(); }, "his leaving");
  }

  // The player uses each thing of the catalogue on a floor, a wall, rails and water. What comes of it, the other one
  // sees, too, and nothing stays that lives in one game alone.
  void UseCatalogue() {
    StartServer();
    OtherGame& other = StartOtherGame("other");
    other.Begin("EnterVisitedWorld", "");
    EnterVisitedWorld("");
    other.Finish();
    // The onlooker stands at z + 8, outside of the floor and the row, which reach from z - 3 to z
    // + 1, so he is not in the way of what is filled and placed.
    other.Run("PlaceAt", MEADOW + Vector3i(8, 0, 8), 180.0f);
    ClientPlayerController& player = Utils::Player();
    const auto fill = [](Vector3i from, Vector3i to, const char* block) {
      Command("/fill " + ToWord(MEADOW + from) + " " + ToWord(MEADOW + to) + " " + block);
    };
    // Place is where the row of blocks is laid and Aim the point looked at, both counted from the
    // cell. Floor and water lie below it, the wall stands behind it, and the rail is in the cell
    // itself.
    constexpr struct {
      const char* Block;  // that is used
      Vector3i Place;     // seen from the cell in front of the player
      Engine::Vec3 Aim;
    } TARGETS[] = {{"stone", {0, -1, 0}, {0, -0.5f, 0}},
                   {"stone", {0, 0, 1}, {0, 0, 0.5f}},
                   {"rail", {0, 0, 0}, {0, -0.4f, 0}},
                   {"water", {0, -1, 0}, {0, -0.5f, 0}}};
    const std::vector<const Item*> all = Catalogue();
    const std::string before = Creatures();
    std::string hidden;
    int changed = 0;
    for (const auto& target : TARGETS)
      for (size_t first = 0; first < all.size(); first += ROW / SPACING) {
        // The order matters: air takes away what the last eight have left, stone renews the floor,
        // also where the player stands, and the target comes last, since water replaces a part of
        // that floor.
        fill({0, 0, -1}, {ROW - 1, 2, 1}, "air");
        fill({0, -1, -3}, {ROW - 1, -1, 1}, "stone");
        fill(target.Place, target.Place + Vector3i(ROW - 1, 0, 0), target.Block);
        // Taken after the filling, so that only what the player does from here on counts as a
        // change.
        const std::string empty = BlocksOf(MEADOW);
        std::string tried;
        for (size_t i = first; i < std::min(first + ROW / SPACING, all.size()); ++i) {
          if (all[i]->ItemId == ItemId::QuadCopter) continue;  // his own, which he takes along
          const Vector3i cell = MEADOW + Vector3i(int(i - first) * SPACING, 0, 0);
          tried += " " + KitloCore::ToString(all[i]->ItemId);
          player.Teleportation()->TeleportTo(cell + Vector3i(0, 0, -3), true);
          Hold(*all[i]);
          PlaySession::Current().RunFrame();
          LookAt(ToV3(cell) + target.Aim);
          Tap();
          // A thing may have opened a panel when used, which must not take the next tap.
          UIManager::Instance().ReturnToMainPanel();
        }
        const auto isShared = [&] { return other.Ask<std::string>("BlocksOf", MEADOW) == BlocksOf(MEADOW); };
        // Changes need time to reach the other game, so up to 50 looks are taken, 0.1 apart.
        // Blocks that still differ are noted with the eight things tried and do not end the test,
        // so one run tells of all of them.
        for (int i = 0; i < 50 && !isShared(); ++i) Utils::Sleep({}, 0.1);
        if (!isShared()) hidden += "\nBlocks on " + std::string(target.Block) + ":" + tried;
        changed += BlocksOf(MEADOW) != empty;
      }
    for (int i = 0; i < 60 && Creatures() != before; ++i) Utils::Sleep({}, 1);  // what flies is gone by then
    Assert::AreEqual(std::string(), hidden, "The other one sees something else");
    Assert::AreEqual(before, Creatures(), "Only one player sees them");
    // This counts rows that changed, not things. With four targets, 51 rows need at least 13
    // groups of eight for each, and thus no fewer than 97 things in the catalogue.
    Assert::IsTrue(changed > 50, "Hardly anything was placed");
  }

  void MeetInRound() {
    StartServer();
    OtherGame& other = StartOtherGame("other");
    other.Begin("EnterRoundByMenu");
    EnterRoundByMenu();
    other.Finish();
    PlaySession::Current().RunUntil([] { return FindOther() && FindOther()->IsVisible(); }, 300, "the other player");
    // A reference, so that the waits below see the state change while the round goes on.
    const RoundState& round = *Services().Network()->MultiplayerManager()->Round();
    PlaySession::Current().RunUntil([&] { return round.State == KitloCore::WorldState::InGame; }, 300, "the start");
    Utils::Sleep({}, 2);
    PlaySession::Current().TakePicture(Utils::OutFile("round.png"));
    // The player himself is among the members, so two games make two.
    Assert::AreEqual(size_t(2), round.Members.size(), "Not everybody takes part");
    for (const auto& [user, member] : round.Members) Assert::IsTrue(!member.NickName.empty(), "Somebody has no name");

    other.Run("LeaveVisitedWorld");  // nobody is left against whom to play
    PlaySession::Current().RunUntil([] { return Utils::IsActive("MinigameResultsPanel"); }, 100, "the results");
    Utils::Sleep({}, 1);
    PlaySession::Current().TakePicture(Utils::OutFile("results.png"));
    Utils::Click<Engine::Button>("MinigameResultsPanel/Exit");
    PlaySession::Current().RunUntil([] { return Services().MenuInjected(); }, 100, "the menu");
  }

  // A round and a visit change no file of the player's own world, and he plays there without sockets and their threads,
  // before and after.
  void OwnWorldStays() {
    StartServer(4);
    OtherGame& other = StartOtherGame("other");
    const Vector3i place = EnterNewWorld(0, 42).CurrentPosWorld() + Vector3i(0, 3, 0);
    Command("/setblock " + ToWord(place) + " glass");
    Utils::Sleep({}, 5);
    // The measure for the end of the test, taken while the own world is loaded and nothing has
    // been connected yet.
    const int threads = CountThreads();
    Assert::AreEqual(0, CountSockets(), "A game of one player has sockets");
    const WorldData& record = Services().GameData()->WorldData;
    // The path is worked out while the game data is still that of the own world; the files are
    // read after leaving, when the world has been saved.
    const std::filesystem::path folder = PathHelper::WorldPath(record.WorldName, record.WorldId);
    LeaveWorld({});
    const std::map<std::string, std::string> files = ReadFolder(folder);
    // Without this, two empty folders would be equal and the comparison below would show nothing.
    Assert::IsTrue(files.size() > 2, "The world was not saved");

    other.Begin("EnterRoundByMenu");
    ChooseRound();
    other.Finish();
    // This tries the counters themselves: if they missed a living connection, the zeros before and
    // after would mean nothing.
    Assert::IsTrue(CountSockets() > 0 && CountThreads() > threads, "The test does not see connections");
    const RoundState& round = *Services().Network()->MultiplayerManager()->Round();
    PlaySession::Current().RunUntil([&] { return round.State == KitloCore::WorldState::InGame; }, 300, "the start");
    Utils::Sleep({}, 12);
    other.Run("LeaveVisitedWorld");
    PlaySession::Current().RunUntil([] { return Utils::IsActive("MinigameResultsPanel"); }, 100, "the results");
    Utils::Click<Engine::Button>("MinigameResultsPanel/Exit");
    PlaySession::Current().RunUntil([] { return Services().MenuInjected(); }, 100, "the menu");

    VisitWorld({}, 0);
    Utils::WaitForWorldLoaded({});
    PlaySession::Current().RunUntil(&IsConnected, 60, "the server");
    Command("/setblock " + ToWord(Utils::Player().CurrentPosWorld() + Vector3i(9, 3, 0)) + " glass");
    Utils::Sleep({}, 12);
    LeaveVisitedWorld();
    // Compared before the own world is entered again, since playing there may change its files.
    Assert::IsTrue(ReadFolder(folder) == files, "The player's own world has changed");

    Utils::PlayDefaultWorld({}, true);
    Utils::WaitForWorldLoaded({});
    // The glass from the beginning shows that this is the world built in before, and not a new or
    // a visited one.
    Assert::AreEqual(ItemId::Glass, BlockAt(place).ItemId(), "This is not his own world");
    Assert::AreEqual(0, CountSockets(), "Connections outlive their worlds");
    // Sockets must be gone at once, but threads may take a while to end. Fewer than before is
    // fine, too.
    PlaySession::Current().RunUntil([&] { return CountThreads() <= threads; }, 60,
                                    "the end of the connections' threads");
  }

  // The other player has a poor line, which also breaks off for a while. Both build in the same cells all the time.
  void PoorLine() {
    StartServer();
    // Only the other game goes through this line. Ours is given no address and finds the server by
    // itself, which is why its connection must not suffer from the silence.
    Forwarder line({.To = 7766});
    line.Slow(0.3, 20'000);
    OtherGame& other = StartOtherGame("other");
    other.Begin("EnterVisitedWorld", "127.0.0.1:" + std::to_string(line.Port()));
    EnterVisitedWorld("");
    other.Finish();
    constexpr const char *OWN[] = {"bricks", "stone"}, *THEIRS[] = {"glass", "dirt"};
    // Four cells are used over and over, and the other game is one ahead: with i = 5 we build in
    // cell 1 and he in cell 2, where we build next. The kind of block changes every four rounds,
    // so a cell gets a new one each time its turn comes.
    const auto cell = [](int i) { return MEADOW + Vector3i(i % 4, 0, 0); };
    for (int i = 0; i < 60; ++i) {
      if (i == 20) line.Silence();
      // The slowness is set again, so the test does not depend on whether mending keeps it.
      if (i == 40) line.Mend(), line.Slow(0.3, 20'000);
      Command("/setblock " + ToWord(cell(i)) + " " + OWN[i / 4 % 2]);
      other.Run("SetBlock", cell(i + 1), THEIRS[i / 4 % 2]);
      Assert::IsTrue(IsConnected(), "The line of one disturbs the others");
      Utils::Sleep({}, 0.2);
    }
    // The games are compared with each other and not with a given block, since it is open whose
    // change comes last in a cell.
    const auto areEqual = [&] {
      for (int i = 0; i < 4; ++i)
        if (other.Ask<ItemId>("BlockAt", cell(i)) != BlockAt(cell(i)).ItemId()) return false;
      return true;
    };
    // While changes are still on their way the cells may be equal by chance, so the comparison
    // starts only after a rest.
    Utils::Sleep({}, 20);
    PlaySession::Current().RunUntil(areEqual, 300, "the same world for both");
  }

  // Some thirty hours of building are in sight. All of it comes over an ordinary line.
  void MuchWasBuilt() {
    constexpr int SIDE = 160, HEIGHT = 5;
    // Used both to build and to check 160 * 160 * 5 = 128,000 cells, from 80 before SPAWN to 79
    // behind it. It stops at the first cell that fails, so a look at land that is still coming
    // ends early.
    const auto all = [](const auto& test) {
      for (int x = 0; x < SIDE; ++x)
        for (int z = 0; z < SIDE; ++z)
          for (int y = 0; y < HEIGHT; ++y)
            if (!test(SPAWN + Vector3i(x - SIDE / 2, y, z - SIDE / 2))) return false;
      return true;
    };
    Tools::RoundsWorld built;
    all([&](Vector3i place) {
      KitloCore::SetBlockMessage change{.WorldPos = place};
      change.CurrentBlock.BlockData = {.ItemId = uint8_t(ItemId::Glass)};
      return built.Set(change);
    });
    // The folder is the one that StartServer names to the server. It is emptied and filled before
    // the server starts, so that nothing of an earlier test is in it.
    std::filesystem::remove_all("worlds");
    std::filesystem::create_directories("worlds");
    built.Save("worlds/4711.changes");
    StartServer();
    Forwarder line({.To = 7766});
    line.Slow(0.05, 300'000);
    EnterVisitedWorld("127.0.0.1:" + std::to_string(line.Port()));
    const auto isGlass = [](Vector3i place) { return BlockAt(place).ItemId() == ItemId::Glass; };
    // At 300,000 bytes a second, 30 seconds let 9,000,000 through, about 70 for each block, so the
    // land must be sent in a form smaller than that.
    PlaySession::Current().RunUntil([&] { return all(isGlass); }, 30, "all that was built");
    Assert::IsTrue(IsConnected(), "The land has ended the connection");
  }

 private:
  void StartServer(int haste = 1) {
    // Waiting for the first line means that the server is up before any game looks for it. The
    // Forwarders in PoorLine and MuchWasBuilt lead to the same port 7766.
    StartProgram("standin", {"--rounds", "7766", "--folder", "worlds", "--haste", std::to_string(haste)}).FirstLine();
  }
};

}  // namespace

Suite VisitsSuite() {
  Suite suite = MakeSuite<VisitTests>(
      "Visits",
      {{"TwoMeet", &VisitTests::TwoMeet},
       {"UseCatalogue", &VisitTests::UseCatalogue, {.Limit = 5000, .OnlyWhenNamed = true}},
       {"MeetInRound", &VisitTests::MeetInRound},
       {"OwnWorldStays", &VisitTests::OwnWorldStays},
       {"PoorLine", &VisitTests::PoorLine},
       {"MuchWasBuilt", &VisitTests::MuchWasBuilt}},
      {MakeStep("EnterVisitedWorld", &EnterVisitedWorld), MakeStep("EnterRoundByMenu", &EnterRoundByMenu),
       MakeStep("PlaceAt", &PlaceAt), MakeStep("BlocksOf", &BlocksOf), MakeStep("OthersPlace", &OthersPlace),
       MakeStep("LeaveVisitedWorld", &LeaveVisitedWorld)});
  // The port is fixed, and a game without an address takes the server it finds in the network, so
  // a second server there could be met instead.
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
