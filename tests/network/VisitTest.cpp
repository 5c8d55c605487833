// A world on a server that people visit to build in it together: a whole game, the server, and players made for the
// test.
#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <random>

#include "engine/scene/SceneObject.h"
#include "entities/spectators/Spectator.h"
#include "helpers/game/PlayerCodes.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/fixtures/Sign.h"
#include "network/chat/ChatManager.h"
#include "network/modes/BaseMultiplayerModeManager.h"
#include "network/modes/HostSearch.h"
#include "network/modes/MultiplayerClient.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "tools/standin/MadeGuest.h"
#include "tools/standin/Rounds.h"
#include "ui/framework/UIManager.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::MinigameBlockData;
using Tools::MadeGuest;

// The game and the made guests have to name the same world to meet in one room. Visit() writes
// WORLD into the world data as text, the guests pass it as a number.
constexpr int64_t WORLD = 7, GUEST = 2;
constexpr int SOLES = TestPlay::GROUND + 1;
constexpr Vector3i FREE{24, SOLES, 24};  // away from the protected square around the spawn point

// Sets the id alone and leaves the other fields at their defaults. The id is narrowed to one byte,
// as the message stores it.
MinigameBlockData Block(ItemId id) { return {.ItemId = uint8_t(id)}; }

using Operation = KitloCore::UpdateChestMessage::OperationType;

// Puts two of an item into slot 3 of the chest at FREE, or takes them out.
void ChangeChest(MadeGuest& guest, Operation operation, ItemId id) {
  KitloCore::MinigameItem item;
  item.ItemId = id;
  item.SetStackCount(2);
  item.SetBackpackId(3);
  // The message names GUEST whoever sends it, so this suits only a guest who joined under that id.
  guest.Send(KitloCore::UpdateChestMessage{.UserId = GUEST, .WorldPos = FREE, .Operation = operation, .Items = {item}});
}

// Options for a creative game that joins WORLD on a server on this machine. The callback fills in
// the world data, and a test can wrap it to change more, as the one with the lake does.
TestPlay::Options Visit(int port) {
  return {.GameType = KitloCore::GameType::Creative,
          .HasPlayer = true,
          .World =
              [](GameData& game) {
                game.WorldData.MultiplayerType = MultiplayerType::Spectator;
                game.WorldData.SharedInfo.UniqeId = std::to_string(WORLD);
                // The guests name this start too. With another one the server would keep them
                // apart from the player.
                game.WorldData.WorldSpawnPosition = TestPlay::START;
              },
          .Rounds = "127.0.0.1:" + std::to_string(port)};
}

TEST(Visits, WithoutAServerThereIsLandAndThenAMessage) {
  // This setting is static and is not put back, so it also holds for the tests that run after this
  // one in the same process.
  HostSearch::CheckHostDelay = std::chrono::milliseconds(100);
  TestPlay play(Visit(1));  // no server listens there
  // The game is already there without a link; the message comes only while it runs on.
  EXPECT_FALSE(play.Services().Network()->MultiplayerManager()->IsConnected());
  EXPECT_TRUE(play.WaitFor([&] { return play.HasShown(PanelType::DialogPanel); }));
}

// The start of his map lies in a lake, so he begins on its shore. A server takes whoever names another start for a
// visitor of another world.
TEST(Visits, WhoseGameHasMovedHisStartMeetsHisFriendsAgain) {
  constexpr Vector3i LAKE{248, 126, 8};
  MultiplayerClient::PauseBeforeReconnecting = std::chrono::milliseconds(50);
  // Port 0 takes any free port, which Port() then tells. The second call passes that number, so
  // that the game finds the new server where the old one was.
  const auto open = [](int port) {
    return std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = port, .IsFound = false});
  };
  auto server = open(0);
  const int port = server->Port();
  TestPlay::Options options = Visit(port);
  options.WorldType = KitloCore::WorldType::Endless;
  // The callback of Visit() is copied into the lambda before options.World is replaced. It runs
  // first, so that LAKE overwrites the start it sets.
  options.World = [LAKE, world = options.World](GameData& game) {
    world(game);
    game.WorldData.WorldSpawnPosition = LAKE;
  };
  TestPlay play(options);
  const auto isConnected = [&] { return play.Services().Network()->MultiplayerManager()->IsConnected(); };
  ASSERT_TRUE(play.WaitFor(isConnected));
  // The test needs a player who was really moved away from the start. If he still stood at the z
  // of LAKE, the rest would prove nothing.
  ASSERT_NE(play.Player().TrPosition().z, LAKE.z);
  server.reset();
  // The loss of the link has to be seen before the new server opens. Otherwise the next wait could
  // be met by the old link.
  ASSERT_TRUE(play.WaitFor([&] { return !isConnected(); }));
  server = open(port);
  ASSERT_TRUE(play.WaitFor(isConnected));
  // The guest names the start as the map had it. He sees the player only if the game, too, still
  // names LAKE when it connects again, and not the shore it moved him to.
  MadeGuest guest({.Port = port, .UserId = GUEST, .WorldId = WORLD, .Start = LAKE});
  EXPECT_TRUE(guest.Wait([&] { return guest.Others.size() == 1; }, std::chrono::seconds(5)));
}

TEST(Visits, WhoseIdIsTakenComesInWithAnother) {
  HostSearch::CheckHostDelay = std::chrono::milliseconds(100);
  BaseMultiplayerModeManager::OldLinkForgotten = std::chrono::milliseconds(150);
  const Tools::Rounds server({.Port = 0, .IsFound = false});
  TestPlay::Options options = Visit(server.Port());
  options.HasPlayer = false;
  TestPlay play(options);
  // The id is read while the game is open. Then the player leaves, so that the guest can take the
  // id before he comes back.
  const std::string id = play.Player().PlayerId();
  play.Game().Leave();
  MadeGuest other({.Port = server.Port(), .UserId = *CodePlayerId(id), .WorldId = WORLD, .Start = TestPlay::START});
  // The guest must be in the room before the game goes back in, or the id would still be free.
  ASSERT_TRUE(other.Wait([&] { return other.IsInRoom(); }));
  play.GoBackIn();
  EXPECT_TRUE(play.WaitFor([&] {
    // WaitFor runs the game alone. The guest reads what has come for him when he is updated, so
    // each condition that looks at him does that first.
    other.Update();
    return !other.Others.empty();
  }));
  // Read again, because coming back may have given the player another id. The guest must know him
  // by this one, and so must the game's own chat.
  const int64_t self = *CodePlayerId(play.Player().PlayerId());
  EXPECT_TRUE(other.Others.contains(self));
  EXPECT_TRUE(play.Services().Network()->ChatManager()->Players.contains(self));
}

// A game and a server that are already linked when a test begins. Meet() adds a guest. A test
// moves the game on with Until() or Play.Tick() and the guest with Update() or Wait(), and by
// choosing which of them runs it decides who hears of a change first.
class VisitTest : public testing::Test {
 protected:
  VisitTest()
      : Server(std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = 0, .IsFound = false, .Folder = Folder})),
        Play(Visit(Server->Port())) {
    EXPECT_TRUE(Until([&] { return Mode().IsConnected(); }));
  }

  // The server goes first, so that it no longer uses the folder when that is removed. Play is
  // destroyed after this body, so the game outlives its server for a moment.
  ~VisitTest() override {
    Server.reset();
    std::filesystem::remove_all(Folder);
  }

  // Runs the game until the condition holds and returns false if it does not come true in time.
  // The condition is tried again and again, so it must bear being repeated.
  bool Until(const std::function<bool()>& test) { return Play.WaitFor(test); }
  IMultiplayerMode& Mode() { return *Play.Services().Network()->MultiplayerManager(); }
  // Looks through all entities each time and returns null when the user has no figure. The tests
  // ask again instead of keeping the pointer, since the figure goes when its user does.
  Spectator* Seen(int64_t user) {
    for (Entity* entity : Play.Services().EntityLifeCycleSystem()->GetEntities())
      if (auto* spectator = dynamic_cast<Spectator*>(entity); spectator && spectator->UserId == user) return spectator;
    return nullptr;
  }
  // Brings in a guest called Birch and returns once both sides are ready: he is in the room and
  // the game shows his figure. He has also asked for the blocks around FREE, so the tests can read
  // them from his Blocks.
  std::unique_ptr<MadeGuest> Meet() {
    auto guest = std::make_unique<MadeGuest>(MadeGuest::Options{
        .Port = Server->Port(), .UserId = GUEST, .WorldId = WORLD, .Name = "Birch", .Start = TestPlay::START});
    guest->Watch(FREE);
    EXPECT_TRUE(Until([&] {
      guest->Update();
      return guest->IsInRoom() && Seen(GUEST);
    }));
    return guest;
  }

  // The order of these members matters: the server is built with Folder, and Play with the port of
  // the server. The process id keeps test programs that run at the same time apart. Tests within
  // one process share the name, which is why the destructor removes the folder.
  const std::filesystem::path Folder =
      std::filesystem::temp_directory_path() / ("quarvo-visits-" + std::to_string(getpid()));
  std::unique_ptr<Tools::Rounds> Server;
  TestPlay Play;
};

TEST_F(VisitTest, TwoSeeEachOtherWalkAndGo) {
  auto guest = Meet();
  EXPECT_EQ(Seen(GUEST)->SpectatorData().NickName, "Birch");
  guest->Walk({26, SOLES, 26});
  EXPECT_TRUE(Until([&] { return Seen(GUEST)->Position().x == 26; }));
  EXPECT_TRUE(Until([&] { return Seen(GUEST)->IsVisible(); }));
  // The head has to be more than one block above the soles, so the figure stands upright on the
  // ground and is not sunk into it.
  EXPECT_GT(Seen(GUEST)->Head()->Pose.Position().y, SOLES + 1.0f);
  Play.Stand({20, SOLES, 20});
  EXPECT_TRUE(Until([&] {
    guest->Update();
    // The size is tested first because begin() of an empty map must not be read. The place has to
    // match exactly, not just come near.
    return guest->Others.size() == 1 && guest->Places[guest->Others.begin()->first] == Play.Player().TrPosition();
  }));
  guest->Leave();
  // The guest is not updated here: his leaving has to reach the game through the server.
  EXPECT_TRUE(Until([&] { return !Seen(GUEST); }));
}

// He says where he stands only once, before the player follows him.
TEST_F(VisitTest, WhoStandsStillInTheOtherDimensionIsSeenThere) {
  auto guest = Meet();
  const auto stand = [&](DimensionType dimension) {
    guest->Send(KitloCore::PlayerDataMessage{
        .UserId = GUEST, .PosX = 26, .PosY = SOLES, .PosZ = 26, .Dimension = uint8_t(dimension)});
  };
  stand(DimensionType::Upper);
  ASSERT_TRUE(Until([&] { return Seen(GUEST)->Position().x == 26; }));
  stand(DimensionType::Nether);
  // While the player is in the upper world, a figure whose user is in the Nether is kept at x 0
  // instead of 26. That also shows that the game has read the second message before the player
  // follows.
  ASSERT_TRUE(Until([&] { return Seen(GUEST)->Position().x == 0; }));
  Play.Player().TeleportToAnotherDimension(DimensionType::Nether, [] {});
  EXPECT_TRUE(Until([&] {
    guest->Update();
    // No further message has told the place, so 26 can only come from what the game remembered of
    // the last one. Seen() is tested first, as the figure may be missing during the change.
    return Seen(GUEST) && Seen(GUEST)->Position().x == 26 && Seen(GUEST)->Dimension() == DimensionType::Nether;
  }));
}

TEST_F(VisitTest, TwoWhoBuildInTheSameCellsEndWithTheSameWorld) {
  auto guest = Meet();
  guest->Put(FREE + Vector3i(0, 5, 0), Block(ItemId::Glass));
  ASSERT_TRUE(Until([&] { return Play.Id(FREE + Vector3i(0, 5, 0)) == ItemId::Glass; }));  // both get its changes now
  int echoes = 0;
  guest->OnMessage = [&](std::span<const uint8_t> message) {
    KitloCore::SetBlockMessage change;
    // The second byte of a message holds its type, and only a message of the right type may be
    // deserialized as a SetBlockMessage.
    if (KitloCore::MessageType(message[1]) == KitloCore::MessageType::SetBlock)
      echoes += change.Deserialize(message).UserId == GUEST;
  };
  const ItemId own[] = {ItemId::Stone, ItemId::Dirt, ItemId::Sand}, theirs[] = {ItemId::Wood, ItemId::Glass};
  // Both write to the same three cells. The player sets one in each round, the guest in the odd
  // ones, where i % 4 / 2 switches between wood and glass: round 1 puts wood into cell 1, round 3
  // glass into cell 0, round 5 wood into cell 2.
  for (int i = 0; i < 60; ++i) {
    const Vector3i place = FREE + Vector3i(i % 3, 0, 0);
    Play.Set(place, own[i % 3]);
    if (i % 2) guest->Put(place, Block(theirs[i % 4 / 2]));
    Play.Tick();
  }
  EXPECT_TRUE(Until([&] {
    guest->Update();
    for (int x = 0; x < 3; ++x) {
      const auto& known = guest->Blocks[FREE + Vector3i(x, 0, 0)].BlockData;
      if (!known || ItemId(known->ItemId) != Play.Id(FREE + Vector3i(x, 0, 0))) return false;
    }
    // The guest put 30 blocks in the odd rounds. The glass before the loop makes 31, since he was
    // not updated after it and its echo was still unread when counting began. Once all have come
    // back, none of his changes is still on its way, and equal cells are final.
    return echoes == 31;
  }));
}

// The messages of such a server know no creatures.
TEST_F(VisitTest, WhatOnlyOneWouldSeeIsRefusedButForHisQuadcopter) {
  struct Case {
    ItemId Held, Ground;
  };
  const auto count = [&] { return Play.Services().EntityLifeCycleSystem()->GetEntities().size(); };
  const size_t before = count();
  Play.Stand(FREE - Vector3i(0, 0, 3));
  // The order counts at the end: the last case leaves a monster spawner at FREE, which is used
  // after the loop.
  for (const auto [held, ground] : {Case{ItemId::Armor_Stand, ItemId::Stone},
                                    {ItemId::Spawn_Egg, ItemId::Stone},
                                    {ItemId::Boat, ItemId::Flowing_Water},
                                    {ItemId::Minecart, ItemId::Rail},
                                    {ItemId::CartChest, ItemId::Rail},
                                    {ItemId::CartTNT, ItemId::Rail},
                                    {ItemId::CartHopper, ItemId::Rail},
                                    {ItemId::Spawn_Egg, ItemId::Monster_Spawner}}) {
    SCOPED_TRACE(KitloCore::ToString(held) + " on " + KitloCore::ToString(ground));
    Play.Set(FREE, ground);
    Play.Give(held);
    // Without this the message of the case before would still be found, and a case that shows none
    // would pass.
    Play.Screens.clear();
    Play.Tap(FREE);
    EXPECT_EQ(count(), before);
    ASSERT_TRUE(Play.HasShown(PanelType::AlertPanel));
    EXPECT_EQ(As<AlertPanelOptions>(Play.Screens.back().Options)->Message,
              Play.Services().LocalizationController()->GetDescription(UIElement::CanNotUse));
  }
  auto* spawner = dynamic_cast<MobSpawner*>(
      Play.Services().TileEntityManager()->GetTileEntity(Play.World().GetBlockDataPosition(FREE)));
  // The spawner is the one left by the last case. A null pointer here means that the cell holds
  // something else.
  ASSERT_TRUE(spawner);
  spawner->InitSpawner(EntityId::Pig, 1, true);
  Play.Tick(40);
  EXPECT_EQ(count(), before) << "its creatures would be in one game alone";
  // Only the use of the egg is refused. A chest still opens for a player who holds one.
  Play.Set(FREE, ItemId::Chest);
  Play.Give(ItemId::Spawn_Egg);
  Play.Tap(FREE);
  EXPECT_TRUE(Play.HasShown(PanelType::ChestPanel));
  Play.Set(FREE, ItemId::Stone);
  Play.Give(ItemId::QuadCopter);
  Play.Tap(FREE);
  // The quadcopter is the exception, so exactly one entity more than at the start is expected.
  EXPECT_EQ(count(), before + 1);
}

TEST_F(VisitTest, WhoIsAskedWhetherHeLikedTheWorldHasLeftItForTheOthers) {
  auto guest = Meet();
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return guest->Others.size() == 1;
  }));
  // With this set, leaving first asks a question, and the game stays open until it is answered.
  Play.Services().GameData()->WorldData.SharedInfo.NeedReview = true;
  Play.Services().LeaveWorldRequest();
  EXPECT_TRUE(Until([&] {
    guest->Update();
    return guest->Others.empty();
  }));
  // This is the state in question: the guest has seen the player go, yet the game is still open
  // behind the question.
  EXPECT_FALSE(Play.HasLeft());
  // Going back dismisses the question, and only then does the game end.
  UIManager::Instance().RaiseBackClicked(true);
  EXPECT_TRUE(Until([&] { return Play.HasLeft(); }));
}

TEST_F(VisitTest, WhatIsBuiltAndFallsWhileAVisitorLeavesStaysForTheOthers) {
  auto guest = Meet();
  const Vector3i high = FREE + Vector3i(0, 20, 0), last = FREE + Vector3i(3, 0, 0);
  // Updates the guest before looking, so it can be used in a condition as it is. It is false for a
  // cell he has heard nothing of.
  const auto knows = [&](Vector3i place, ItemId id) {
    guest->Update();
    const auto& block = guest->Blocks[place].BlockData;
    return block && ItemId(block->ItemId) == id;
  };
  Play.Set(high, ItemId::Sand);
  ASSERT_TRUE(Until([&] { return knows(high, ItemId::Sand); }));
  // The sand is put 20 blocks above FREE and does not start by itself in this test. The guest must
  // know it up there first, so that its later place is news to him.
  Play.Services().GeneralBuildManager()->CheckFallingBlock(DimensionType::Upper, high, true);
  // Air at the old place means that the sand is on its way down.
  ASSERT_TRUE(Until([&] { return Play.Id(high) == ItemId::Air; }));
  ASSERT_EQ(Play.Id(FREE), ItemId::Air) << "it still falls";
  Play.Set(last, ItemId::Glass);
  Play.Services().LeaveWorldRequest();
  // From here on only the guest runs, not the game. The landing of the sand and the glass set a
  // moment ago must therefore both have been sent during the request to leave.
  EXPECT_TRUE(guest->Wait([&] { return guest->Others.empty(); }));
  EXPECT_TRUE(knows(FREE, ItemId::Sand));
  EXPECT_TRUE(knows(last, ItemId::Glass));
}

// With the lower half of a door its upper one goes. What somebody builds there next must not be taken for it.
TEST_F(VisitTest, WhoeverSeesADoorGoSendsNothing) {
  auto guest = Meet();
  const Vector3i top = FREE + Vector3i(0, 1, 0), last = FREE + Vector3i(3, 0, 0);
  Play.Stand(FREE - Vector3i(0, 0, 3));
  Play.Give(ItemId::Wooden_door);
  // The point is half a block below FREE, on the face of the ground, so the door is placed with
  // its lower half in FREE and its upper one in top.
  Play.Tap(Engine::Vec3(FREE.x, float(FREE.y) - 0.5f, FREE.z));
  ASSERT_EQ(Play.Id(top), ItemId::Wooden_door);
  // He must have heard of both halves before he removes them, or messages about placing the door
  // would be counted below.
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return guest->Blocks.contains(FREE) && guest->Blocks.contains(top);
  }));
  std::vector<Vector3i> heard;
  guest->OnMessage = [&](std::span<const uint8_t> message) {
    KitloCore::SetBlockMessage change;
    if (KitloCore::MessageType(message[1]) == KitloCore::MessageType::SetBlock &&
        change.Deserialize(message).UserId != GUEST)
      heard.push_back(change.WorldPos);
  };
  // An empty block clears the cell. The guest sends a message for each half, as a game does whose
  // player digs a door.
  guest->Put(FREE, {});
  guest->Put(top, {});
  ASSERT_TRUE(Until([&] { return Play.Id(FREE) == ItemId::Air && Play.Id(top) == ItemId::Air; }));
  // The glass marks the end. Messages keep their order, so when it is the last one heard, anything
  // the game had sent about the door would already be in the list.
  Play.Set(last, ItemId::Glass);
  EXPECT_TRUE(Until([&] {
    guest->Update();
    return !heard.empty() && heard.back() == last;
  }));
  // The glass alone. A second entry would be an answer to the door's going, which could wipe out
  // what somebody has built there since.
  EXPECT_EQ(heard.size(), 1u);
}

// Somebody places glass where the upper half of a door has just come, of which he has not heard yet.
TEST_F(VisitTest, HalfADoorStandsForAllOrForNobody) {
  auto guest = Meet();
  const Vector3i top = FREE + Vector3i(0, 1, 0);
  Play.Stand(FREE - Vector3i(0, 0, 3));
  Play.Give(ItemId::Wooden_door);
  Play.Tap(Engine::Vec3(FREE.x, float(FREE.y) - 0.5f, FREE.z));
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return guest->Blocks.contains(FREE) && guest->Blocks.contains(top);
  }));
  // The guest replaces one half without clearing the other, which leaves the game to decide about
  // the lower one.
  guest->Put(top, Block(ItemId::Glass));
  ASSERT_TRUE(Until([&] { return Play.Id(top) == ItemId::Glass; }));
  // One more tick lets the game send what it did with the lower half, before the guest reads it.
  Play.Tick();
  guest->Update();
  // Asks only that both show the same in the lower cell, whatever that is.
  EXPECT_EQ(Play.Id(FREE), ItemId(guest->Blocks[FREE].BlockData->ItemId));
}

// The box has more blocks than the server takes from one link at once.
TEST_F(VisitTest, ALargeBoxOfBlocksArrivesWhole) {
  auto guest = Meet();
  const Vector3i corner{16, 20, 16};
  // Both corners belong to the box, so it has 16 * 17 * 16 = 4352 blocks.
  Play.Fill(corner, corner + Vector3i(15, 16, 15), BlockData(ItemId::Glass, 0));
  EXPECT_TRUE(Until([&] {
    guest->Update();
    // An exact count: the guest has heard of no other block, so one missing or one too many keeps
    // this from coming true.
    return guest->Blocks.size() == 16 * 17 * 16;
  }));
  EXPECT_TRUE(Mode().IsConnected());
}

TEST_F(VisitTest, ALargeBoxOfBlocksArrivesWholeFromWhoeverLeavesAtOnce) {
  auto guest = Meet();
  const Vector3i corner{16, 20, 16};
  Play.Fill(corner, corner + Vector3i(15, 16, 15), BlockData(ItemId::Glass, 0));
  // The game leaves with most likely much of the box still unsent. The guest may see the player go
  // only after the last block, which is why he is given a whole minute.
  Play.Game().Leave();
  EXPECT_TRUE(guest->Wait([&] { return guest->Others.empty(); }, std::chrono::seconds(60)));
  EXPECT_EQ(guest->Blocks.size(), 16u * 17 * 16);
}

TEST_F(VisitTest, WhatWasBuiltIsThereForWhoeverComesLaterAndAfterARestart) {
  // Set before the guest comes, so he can learn of it only from what the server has kept.
  Play.Set(FREE, ItemId::Stone);
  auto guest = Meet();
  guest->Put(FREE + Vector3i(0, 1, 0), Block(ItemId::Glass));
  EXPECT_TRUE(Until([&] {
    guest->Update();
    return Play.Id(FREE + Vector3i(0, 1, 0)) == ItemId::Glass && guest->Blocks.contains(FREE);
  }));
  guest->Vanish();
  const int port = Server->Port();
  // The old server must be gone before the new one takes over its port and its folder. The folder
  // is what carries the blocks across.
  Server.reset();
  Server = std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = port, .IsFound = false, .Folder = Folder});
  MadeGuest late({.Port = port, .UserId = 3, .WorldId = WORLD, .Start = TestPlay::START});
  late.Watch(FREE);
  // A visitor with a new id and nothing remembered: the two blocks, the player's stone and the
  // guest's glass, come from the server.
  EXPECT_TRUE(late.Wait([&] { return late.Blocks.size() == 2; }));
  EXPECT_EQ(ItemId(late.Blocks[FREE].BlockData->ItemId), ItemId::Stone);
}

TEST_F(VisitTest, ChestsAndSignsHoldTheSameForAll) {
  auto guest = Meet();
  const Vector3i sign = FREE + Vector3i(3, 0, 0);
  Play.Set(FREE, ItemId::Chest);
  Play.Set(sign, ItemId::Standing_Sign);
  Play.Tick();
  ITileEntityManager& contents = *Play.Services().TileEntityManager();
  Chest* chest = contents.GetChest(DimensionType::Upper, FREE);
  ASSERT_TRUE(chest);
  // Five apples into slot 3, the slot that ChangeChest uses as well.
  chest->AddByIndex(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, 3, true);
  contents.GetSign<Sign>(DimensionType::Upper, sign, ItemId::Standing_Sign)->ChangeText("Home");
  int apples = 0;
  guest->OnMessage = [&](std::span<const uint8_t> message) {
    KitloCore::UpdateChestMessage change;
    if (KitloCore::MessageType(message[1]) != KitloCore::MessageType::UpdateChest) return;
    change.Deserialize(message);
    // Adds up what is put into slot 3, so that apples sent twice would give 10 and not the 5
    // awaited.
    apples += change.Items[0].BackpackId() == 3 ? change.Items[0].StackCount() : 0;
  };
  EXPECT_TRUE(Until([&] {
    guest->Update();
    const auto& text = guest->Blocks[sign].TileEntityData;
    return apples == 5 && text && text->DeserializeSign() == "Home";
  }));
  // Takes two of the five, which leaves three in the game's chest.
  ChangeChest(*guest, Operation::Remove, ItemId::Apple);
  EXPECT_TRUE(Until([&] { return chest->GetByIndex(3)->StackCount() == 3; }));
  // A later visitor shows what the server itself holds. It must have counted the two down as well,
  // not just passed the message on.
  MadeGuest late({.Port = Server->Port(), .UserId = 3, .WorldId = WORLD, .Start = TestPlay::START});
  late.Watch(FREE);
  EXPECT_TRUE(late.Wait([&] { return late.Blocks[FREE].TileEntityData.has_value(); }));
  const auto items = late.Blocks[FREE].TileEntityData->DeserializeChest(MadeGuest::VERSION);
  ASSERT_EQ(items.size(), 1u);
  EXPECT_EQ(items[0].StackCount(), 3);
}

TEST_F(VisitTest, AChestThatBecomesHalfOfALargeOneKeepsWhatOthersPutIn) {
  auto guest = Meet();
  const Vector3i generated = FREE + Vector3i(0, 0, 3), beside(1, 0, 0);
  ITileEntityManager& contents = *Play.Services().TileEntityManager();
  const auto chest = [&](Vector3i place) { return contents.GetChest(DimensionType::Upper, place); };
  Play.Set(FREE, ItemId::Chest);
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return guest->Blocks.contains(FREE);
  }));
  ChangeChest(*guest, Operation::Add, ItemId::Bread);
  // The bread has to be in the game's chest before that is cleared. If it came afterwards, the
  // chest would not be empty when it becomes half of a large one.
  ASSERT_TRUE(Until([&] { return chest(FREE)->GetByIndex(3) != nullptr; }));
  chest(FREE)->Clear(false);  // as if he had not heard of it yet
  // Of a chest that has come with the land the server knows nothing.
  Play.World().GetBlockDataPosition(generated).SetBlock(BlockData(ItemId::Chest, 0), true, false);
  contents.RegisterTileEntity(DimensionType::Upper, ItemId::Chest, generated, "");
  chest(generated)->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, false);
  // Each chest is set again as one half, with its other half beside it. At FREE the game's chest
  // is now empty while the server's holds bread; at the generated place the game has apples and
  // the server has nothing.
  for (const Vector3i first : {FREE, generated}) {
    Play.Set(first, ItemId::Chest, 1);
    Play.Set(first + beside, ItemId::Chest, 2);
  }
  ASSERT_TRUE(Until([&] {
    guest->Update();
    // This cell is set last, so once it has arrived the changes to the other three have too.
    return guest->Blocks.contains(generated + beside);
  }));
  MadeGuest late({.Port = Server->Port(), .UserId = 3, .WorldId = WORLD, .Start = TestPlay::START});
  late.Watch(FREE);
  ASSERT_TRUE(late.Wait([&] { return late.Blocks.contains(generated); }));
  // The two chests need opposite care. The empty one must not wipe out the bread on the server,
  // and the apples must be sent along, since the server has never heard of them.
  for (const auto& [place, held] : {std::pair(FREE, ItemId::Bread), {generated, ItemId::Apple}}) {
    ASSERT_TRUE(late.Blocks[place].TileEntityData);
    const auto items = late.Blocks[place].TileEntityData->DeserializeChest(MadeGuest::VERSION);
    ASSERT_EQ(items.size(), 1u) << KitloCore::ToString(held);
    EXPECT_EQ(items[0].ItemId, held);
  }
}

TEST_F(VisitTest, AChestFullOfEnchantedThingsAndASignOutliveTheServer) {
  const Vector3i sign = FREE + Vector3i(3, 0, 0);
  Play.Set(FREE, ItemId::Chest);
  Play.Set(sign, ItemId::Standing_Sign);
  Play.Tick();
  ITileEntityManager& contents = *Play.Services().TileEntityManager();
  // Each slot gets a sword with three enchantments, which makes the contents of this one chest
  // about as large as these items allow.
  for (int slot = 0; slot < Chest::SLOTS; ++slot) {
    const ItemPtr sword = ItemSet::GetItemClone(ItemId::Diamond_Sword, 0, 1);
    for (const auto type : {EnchantmentType::Sharpness, EnchantmentType::Unbreaking, EnchantmentType::Mending})
      sword->ItemProperties.Enchantment.Enchantments.push_back({.Level = 3, .EnchantmentType = type});
    contents.GetChest(DimensionType::Upper, FREE)->AddByIndex(sword, 1, slot, true);
  }
  contents.GetSign<Sign>(DimensionType::Upper, sign, ItemId::Standing_Sign)->ChangeText("Armoury");
  auto guest = Meet();
  // Gives an empty list while nothing is known of the chest, so the size can be compared at any
  // time.
  const auto swords = [&](MadeGuest& visitor) {
    const auto& chest = visitor.Blocks[FREE].TileEntityData;
    return chest ? chest->DeserializeChest(MadeGuest::VERSION) : std::vector<KitloCore::MinigameItem>();
  };
  // The game ticks thousands of times a second here. A server ends the link of a guest who asks as often.
  EXPECT_TRUE(Until([&] {
    guest->Watch(FREE);
    return guest->Wait([&] { return swords(*guest).size() == Chest::SLOTS; }, std::chrono::milliseconds(20));
  }));
  const int port = Server->Port();
  Server.reset();
  Server = std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = port, .IsFound = false, .Folder = Folder});
  MadeGuest late({.Port = port, .UserId = 3, .WorldId = WORLD, .Start = TestPlay::START});
  late.Watch(FREE);
  ASSERT_TRUE(late.Wait([&] { return swords(late).size() == Chest::SLOTS; }));
  // The number of swords alone would not show that their enchantments were kept.
  for (const KitloCore::MinigameItem& sword : swords(late)) EXPECT_EQ(sword.Enchants.size(), 3u);
  EXPECT_EQ(late.Blocks[sign].TileEntityData->DeserializeSign(), "Armoury");
}

TEST_F(VisitTest, OfTwoWhoFillTheSameSlotOfAChestTheLaterGetsHisItemBack) {
  auto guest = Meet();
  const Vector3i last = FREE + Vector3i(3, 0, 0);
  Play.Set(FREE, ItemId::Chest);
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return guest->Blocks.contains(FREE);
  }));
  // The bread is sent before the glass. When the glass has come back to the guest, the server has
  // therefore already put the bread into slot 3.
  ChangeChest(*guest, Operation::Add, ItemId::Bread);
  guest->Put(last, Block(ItemId::Glass));
  ASSERT_TRUE(guest->Wait([&] { return guest->Blocks.contains(last); }));  // sent, but the game has not read it yet
  Chest* chest = Play.Services().TileEntityManager()->GetChest(DimensionType::Upper, FREE);
  ASSERT_TRUE(chest && !chest->GetByIndex(3));
  // In the game the slot still looks empty, so the apples go in. For the server they come second.
  chest->AddByIndex(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, 3, true);
  // The game has to undo its own move: all five apples return to the player, none is lost and none
  // stays in the chest.
  EXPECT_TRUE(Until([&] { return Play.Carries(ItemId::Apple) == 5; }));
  ASSERT_TRUE(chest->GetByIndex(3));
  EXPECT_EQ(chest->GetByIndex(3)->ItemId, ItemId::Bread);
}

// Two write on the same sign at the same time; then one digs it while the other writes on it again.
TEST_F(VisitTest, ASignSaysTheSameForAllAndNothingWhenItIsGone) {
  auto guest = Meet();
  const auto sign = [&] {
    return Play.Services().TileEntityManager()->GetSign<Sign>(DimensionType::Upper, FREE, ItemId::Standing_Sign);
  };
  // Sends a text without a block: BlockData stays unset, so the message changes what the sign says
  // and not what stands there.
  const auto write = [&](const std::string& text) {
    KitloCore::SetBlockMessage change{.UserId = GUEST, .WorldPos = FREE};
    change.CurrentBlock.TileEntityData.emplace().Serialize(ItemId::Standing_Sign, text);
    guest->Send(change);
  };
  const auto knows = [&](const std::string& text) {
    const auto& known = guest->Blocks[FREE].TileEntityData;
    return known && known->DeserializeSign() == text;
  };
  Play.Set(FREE, ItemId::Standing_Sign);
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return guest->Blocks.contains(FREE);
  }));
  write("Theirs");
  ASSERT_TRUE(guest->Wait([&] { return knows("Theirs"); }));  // sent, but the game has not read it yet
  // Written after the server has taken the guest's text, so this one is the later and has to win.
  // The game reads "Theirs" only afterwards and must not let it replace the newer text.
  sign()->ChangeText("Ours");
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return knows("Ours");
  }));
  // Gives the game time to read the older text, as the sign says "Ours" before that anyway.
  Play.Tick(2);
  EXPECT_TRUE(Until([&] { return sign()->Text() == "Ours"; }));

  write("Late");
  // The dig follows the text at once, so the text can reach a game in which the sign is already
  // gone.
  Play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, FREE, &Play.Player(), false);
  ASSERT_TRUE(Until([&] {
    guest->Update();
    return ItemId(guest->Blocks[FREE].BlockData->ItemId) == ItemId::Air;
  }));
  Play.Tick(2);
  // The late text must not bring the sign back.
  EXPECT_FALSE(sign()) << "its text hangs in the air";
}

// Each visitor's device has the hoppers and carts of the map, with all that lies in them. Chests belong to everybody.
TEST_F(VisitTest, HoppersFillAndEmptyNoChest) {
  Play.Set(FREE, ItemId::Chest);
  // The hopper points down into the chest, so it would fill it if it worked.
  Play.Set(FREE + Vector3i::Up, BlockData(ItemId::Hopper, 0).WithFace(KitloCore::Direction::Down));
  ITileEntityManager& contents = *Play.Services().TileEntityManager();
  Hopper* hopper = contents.GetHopper(DimensionType::Upper, FREE + Vector3i::Up);
  ASSERT_TRUE(hopper);
  hopper->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, false);
  // The other direction: a cart with a hopper stands right under a full chest and would empty it.
  const Vector3i aboveCart = FREE + Vector3i(4, 1, 0);
  ASSERT_TRUE(Play.Spawn(EntityId::CartHopper, FREE + Vector3i(4, 0, 0)));
  Play.Set(aboveCart, ItemId::Chest);
  Chest* full = contents.GetChest(DimensionType::Upper, aboveCart);
  full->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 5), 5, false);
  // Nothing may have moved after 20 ticks: five apples in the hopper, none in the chest below it,
  // five still in the one above the cart.
  Play.Tick(20);
  EXPECT_EQ(hopper->GetByIndex(0)->StackCount(), 5);
  EXPECT_EQ(contents.GetChest(DimensionType::Upper, FREE)->OccupiedSlots(), 0);
  ASSERT_EQ(full->OccupiedSlots(), 1);
  EXPECT_EQ(full->GetByIndex(0)->StackCount(), 5);
}

// A server that comes back without what was built last: the games that are there still show it.
TEST_F(VisitTest, AfterARestartOfTheServerAllSeeWhatItKnows) {
  MultiplayerClient::PauseBeforeReconnecting = std::chrono::milliseconds(50);
  auto guest = Meet();
  guest->Put(FREE, Block(ItemId::Glass));
  Play.Set(FREE + Vector3i(1, 0, 0), ItemId::Stone);
  EXPECT_TRUE(Until([&] {
    guest->Update();
    return Play.Id(FREE) == ItemId::Glass && guest->Blocks.contains(FREE + Vector3i(1, 0, 0));
  }));
  const int port = Server->Port();
  Server.reset();
  // Removed between the two servers, so the new one starts without any blocks.
  std::filesystem::remove_all(Folder);
  // Without this wait the next one could be met by the link to the old server.
  EXPECT_TRUE(Until([&] { return !Mode().IsConnected(); }));
  Server = std::make_unique<Tools::Rounds>(Tools::Rounds::Options{.Port = port, .IsFound = false, .Folder = Folder});
  EXPECT_TRUE(Until([&] { return Mode().IsConnected() && !Seen(GUEST); }));
  // The game must take back both blocks, the guest's and its own, because the new server knows
  // neither.
  EXPECT_TRUE(Until([&] { return Play.Id(FREE) == ItemId::Air && Play.Id(FREE + Vector3i(1, 0, 0)) == ItemId::Air; }));
  // The first guest lost his link with the old server and is replaced by a new one with the same
  // id.
  guest = Meet();
  guest->Put(FREE, Block(ItemId::Dirt));
  EXPECT_TRUE(Until([&] { return Play.Id(FREE) == ItemId::Dirt; }));
  EXPECT_TRUE(Until([&] {
    guest->Update();
    return guest->Places.size() == 1 && guest->Places.begin()->second == Play.Player().TrPosition();
  })) << "nobody knows where a player is who stands still since then";
}

// The link stays, and what others do meanwhile is seen afterwards.
TEST_F(VisitTest, APauseHoldsBackWhatOthersDo) {
  auto guest = Meet();
  Mode().OnApplicationPause(true);
  guest->Put(FREE, Block(ItemId::Glass));
  // The guest has his glass back from the server, so the change is out and only the pause keeps it
  // from the game.
  ASSERT_TRUE(guest->Wait([&] { return guest->Blocks.contains(FREE); }));
  // Five ticks in which the game could have read the change. Without them the air below would
  // prove nothing.
  Play.Tick(5);
  EXPECT_EQ(Play.Id(FREE), ItemId::Air);
  Mode().OnApplicationPause(false);
  EXPECT_TRUE(Until([&] { return Play.Id(FREE) == ItemId::Glass; }));
  EXPECT_TRUE(Mode().IsConnected());
  EXPECT_TRUE(Seen(GUEST));
}

// Whoever sends nonsense loses his link, and nobody else notices.
TEST_F(VisitTest, NonsenseEndsOnlyTheLinkOfWhoSendsIt) {
  auto guest = Meet();
  // A fixed seed gives the same bytes in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 200; ++i) {
    // The ids run from 100 to 299 and so never meet that of the guest.
    MadeGuest fool({.Port = Server->Port(), .UserId = 100 + i, .WorldId = WORLD, .Start = TestPlay::START});
    // Between 2 and 81 bytes, so the two that are set below exist.
    std::vector<uint8_t> bytes(random() % 80 + 2);
    for (uint8_t& byte : bytes) byte = uint8_t(random());
    // The first two bytes are kept in a small range, 0 to 6 and 0 to 33. The second is the type of
    // the message, and wholly random values would seldom get past it to the contents.
    bytes[0] = uint8_t(random() % 7);
    bytes[1] = uint8_t(random() % 34);
    for (int j = 0; j < 5; ++j) fool.SendRaw(bytes);
    fool.Update();
  }
  EXPECT_TRUE(Mode().IsConnected());
  // That the link is still there is not enough: a change by the guest must still go through the
  // server to the game.
  guest->Put(FREE, Block(ItemId::Glass));
  EXPECT_TRUE(Until([&] { return Play.Id(FREE) == ItemId::Glass; }));
}

}  // namespace
}  // namespace Qel::Quarvo
