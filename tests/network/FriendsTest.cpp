// A world that is open to friends: a whole game, a relay, and guests made for the test who say what they like.
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <limits>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "engine/gfx/MeshRenderer.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/vehicles/CartsWithLoad.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/body/SpectatorGO.h"
#include "input/camera/CamType.h"
#include "items/ItemSet.h"
#include "kitlo/net/Socket.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/Furnace.h"
#include "network/chat/ChatManager.h"
#include "network/players/DummyPlayerController.h"
#include "network/players/NetworkBehaviour.h"
#include "network/relay/Host.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "network/sync/ChunkEventController.h"
#include "network/sync/ContainerSettler.h"
#include "network/sync/EntityCallbacks.h"
#include "network/sync/TileEntityCallbacks.h"
#include "network/wire/LumvexEvents.h"
#include "network/wire/NetworkSerializerHelpers.h"
#include "persistence/ISavedColumn.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "player/looks/PlayerAnimationController.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/IUserData.h"
#include "shell/records/DiffController.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/liquids/BaseLiquid.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "tools/standin/MadePlayer.h"
#include "ui/chat/NickNameViewer.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/NewColumn.h"
#include "world/records/DataMapper.h"
#include "world/tiles/BaseTileEntityManager.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::FriendsCases {
namespace {

using enum KitloCore::ItemId;
using Tools::MadePlayer;

// One above the ground level of the test world, so that whatever is put at this height stands on
// the ground and does not replace it.
constexpr int FLOOR = TestPlay::GROUND + 1;
// Lies in the column with the corner (0, 0), since 12 & ~15 is 0. Offsets of up to 3 along x or z
// stay in that column, while PLACE + (4, 0, 0) has x = 16 and belongs to the next one. Many tests
// depend on which side of this border they are.
constexpr Vector3i PLACE{12, FLOOR, 12};
constexpr auto UP = DimensionType::Upper;

// The payload comes last, behind a head of the number 1, the block's id and the payload's length.
// The reader needs the length to know where the contents end, so the order of these fields must
// not change.
std::vector<uint8_t> AsTileData(const TileEntityRecord& record) {  // as players send the contents of a block
  ByteWriter data;
  data(int32_t(1), int16_t(record.Block), int32_t(record.Payload.size()));
  data.WriteBytes(record.Payload);
  return data.Take();
}

// Holds a host's game, a relay and at most one guest in the same process. The game and the guest
// only move when a test lets them, through Until or Pass, so between two such calls a test can
// prepare several things that the host then meets together. The relay is not driven from here,
// which is why whatever passes through it is awaited by Until and not by a fixed number of ticks.
class FriendsTest : public testing::Test {
 protected:
  FriendsTest() {
    // Port 0 asks the system for any free port, so Port() is only of use after Start, and the
    // relay must run before the game is given its address.
    Relay.Start("127.0.0.1", 0);
    Play.emplace(TestPlay::Options{.GameType = KitloCore::GameType::Creative,
                                   .Relay = "127.0.0.1:" + std::to_string(Relay.Port())});
    Sharing().SetShared(true);
    // Each test therefore begins with a host who has already reached the relay, and whose room can
    // be entered.
    EXPECT_TRUE(Until([&] { return Sharing().Network().ConnectionId() != 0; }));
  }
  ~FriendsTest() override {
    // The game goes first, so that it can still take its leave of a running relay. A guest who is
    // still there is a member, and is destroyed only after this body, when the relay has already
    // stopped.
    Play.reset();
    Relay.Stop();
  }

  Peer2PeerManager& Sharing() { return *Play->Services().Network()->Peer2PeerManager(); }

  // The relay takes its own time, whatever the clock of the game does.
  bool Until(const std::function<bool()>& test) {
    // The condition is tried before each round, so one that holds already costs no tick. The limit
    // of sixty seconds is real time, which keeps a test from hanging when something never arrives.
    // In each round the guest comes before the game. A condition with side effects is allowed, and
    // a few tests use this to do something in every round.
    for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60); !test();) {
      if (std::chrono::steady_clock::now() > end) return false;
      if (Guest) Guest->Update();
      Play->Tick();
      // Without a connection the ticks would race ahead of the relay, and the game's clock would
      // run through minutes before a socket has answered. The short sleep gives the other side
      // some real time.
      if (Sharing().Network().ConnectionId() == 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  void Pass(int ticks) {
    // The condition counts its own calls: the first one answers false and the second one true, so
    // that each Until makes exactly one round. Pass(20) is thus twenty ticks of the game, with an
    // update of the guest before each of them.
    for (int i = 0; i < ticks; ++i) Until([i = 0]() mutable { return i++ > 0; });
  }

  // The targets stand in two places. The event was created with some, and the argument here is
  // what the guest hands over along with the bytes. Whoever speaks to the others has to name them
  // both times, as Change does. A guest must exist, as the optional is not checked.
  template <class Event>
  void Send(const Event& event, GlobalTargets targets = GlobalTargets::OnlyServer) {
    UdpPacket packet(event.GetDataLength());
    event.Serialize(packet);
    Guest->Send(packet.Take(), targets);
  }
  // The name in the greeting is free, while the connection keeps the number with which the guest
  // came. Tests can therefore let him greet as somebody else.
  void Greet(const std::string& as) {
    auto greeting = HandshakeEvent::Create(GlobalTargets::OnlyServer);
    greeting.UserId = as;
    Send(greeting);
  }
  // Brings the guest in and returns once the host has attached a player to him, since much of what
  // a guest does needs that player. He stands still, as his speed is 0. A guest from before is
  // replaced together with his OnHeard, so listeners must be set after this call. A failed ASSERT
  // in here only leaves this method, and the test goes on.
  void Come(Vector3i place = PLACE) {
    Guest.emplace(MadePlayer::Options{.Port = Relay.Port(),
                                      .UserId = CodePlayerId(ID).value(),
                                      .RoomId = Guid(Sharing().RoomId()),
                                      .PlayerId = ID,
                                      .Center = {float(place.x), float(place.y), float(place.z)},
                                      .Radius = 1,
                                      .Speed = 0});
    ASSERT_TRUE(Until([&] { return Guest->IsInRoom(); }));
    Greet(ID);
    ASSERT_TRUE(Until([&] {
      const NetworkPlayerProxy* proxy = Sharing().GetPlayer(ID);
      return proxy && proxy->IsAttached;
    }));
  }
  void Change(Vector3i place, BlockData block) {
    auto change = WorldChangeEvent::Create(GlobalTargets::Others);
    change.Changes = {{place, block}};
    Send(change, GlobalTargets::Others);
  }

  // Lets the guest ask the host for an entity, and returns its new Guid, by which a test later
  // finds either the entity or a refusal. The corner of the column comes from clearing the low
  // four bits: 46 gives 32, and -5 gives -16, so it is right for negative places, too.
  Guid SetOut(EntityId id, Vector3i place) {
    auto spawn = SpawnEntityEvent::Create(GlobalTargets::OnlyServer);
    spawn.IsClientSpawn = true;
    spawn.ChunkX = place.x & ~15;
    spawn.ChunkZ = place.z & ~15;
    spawn.Id = id;
    spawn.Position = place;
    spawn.Guid = Guid::NewGuid();
    Send(spawn);
    return spawn.Guid;
  }
  void ListenToRefusals() {
    Guest->OnHeard = [this](const KitloCore::Peer2PeerMessage& message) {
      UdpPacket packet{std::vector(message.RawMessage)};
      // The first number says which event this is, and it must be read before Deserialize, which
      // goes on from that point of the packet. Most listeners in these tests begin in the same way
      // and leave all other events alone.
      if (packet.ReadInt64() != DisposeEntityEvent::UniqueTypeId) return;
      auto disposal = DisposeEntityEvent::Create(GlobalTargets::AllClients);
      disposal.Deserialize(message.UserId, packet);
      // A disposal without a reason only says that an entity has gone, so it is not noted. A test
      // can then tell the two apart by whether the Guid is in the map.
      if (disposal.Refusal) Refused[disposal.Guid] = *disposal.Refusal;
    };
  }

  // Land that the host never loads is full of changes, as a vandal has left it.
  DiffController& FillChanges() {
    DiffController& changes = *Play->Services().GameData()->Diffs;
    for (int i = 0; changes.BlocksCount() < DiffController::MOST_BLOCKS; ++i)
      changes.Add({100'000 + i % 1000, FLOOR, i / 1000}, UP, BlockData(Glass, 0));
    return changes;
  }

  // The guest has one identity in two forms. Greetings and records use this text, while his
  // connection and RaisedBy use the number that CodePlayerId makes of it.
  const std::string ID = DecodePlayerId(987'654'321);
  Quarvo::Relay::Host Relay;
  std::optional<TestPlay> Play;
  std::optional<MadePlayer> Guest;
  std::map<Guid, SpawnAllowanceResult> Refused;  // what the guest has set out in vain
};

// The guest keeps his own connection and greets with five other names: the host's, a stranger's,
// one that differs from his own only in its text, and two that are no names at all. None of them
// may add a record or a player.
TEST_F(FriendsTest, AGreetingCountsOnlyForWhoeverSendsIt) {
  Come();
  const Testing::ExpectedLog refused("somebody else's greeting");
  const size_t known = Play->Services().GameData()->GetPlayers().size();
  const std::string same = ID + "a";  // another name with the same number
  for (const std::string& other :
       {Sharing().UserId(), DecodePlayerId(1'234'567), same, std::string("!"), std::string()})
    Greet(other);
  // A refused greeting leaves nothing to wait for, so the guest sends a visible change behind it.
  // Once the glass stands, the host has dealt with everything before it, and only then does it
  // mean something that the counts are unchanged. Many tests below use such a last change for the
  // same purpose.
  Change(PLACE, BlockData(Glass, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; })) << "it was sent after the greetings";
  EXPECT_EQ(Play->Services().GameData()->GetPlayers().size(), known);
  // These two are the host himself and the guest.
  EXPECT_EQ(Sharing().GetPlayers().size(), 2u);
}

TEST_F(FriendsTest, OnlyWhoHasBeenHereIsRemembered) {
  const auto isKnown = [&] {
    return std::ranges::any_of(Play->Services().GameData()->GetPlayers(),
                               [&](const auto& player) { return player->PlayerId == ID; });
  };
  const auto leave = [&] {
    const auto* friendly = dynamic_cast<DummyPlayerController*>(Sharing().GetPlayer(ID)->Player());
    // The body is held by a reference of its own before the guest goes. Afterwards GetPlayer gives
    // nothing any more, and the body could not be looked up. A player who never got a body leaves
    // this reference empty, and the check below passes.
    const Engine::Ref<SpectatorGO> body(friendly ? friendly->Body() : nullptr);
    Guest.reset();
    EXPECT_TRUE(Until([&] { return !Sharing().GetPlayer(ID); }));
    EXPECT_FALSE(body && body->Object().IsActiveInTree()) << "he would stand there for ever";
  };
  // Unlike Come, this waits only until the host knows the player and not until he is attached, and
  // it gives neither a place nor walking. The guest thus breaks off in the middle of his arrival.
  const auto greetOnly = [&] {
    Guest.emplace(MadePlayer::Options{.Port = Relay.Port(),
                                      .UserId = CodePlayerId(ID).value(),
                                      .RoomId = Guid(Sharing().RoomId()),
                                      .IsWalking = false});
    ASSERT_TRUE(Until([&] { return Guest->IsInRoom(); }));
    Greet(ID);
    ASSERT_TRUE(Until([&] { return Sharing().GetPlayer(ID) != nullptr; }));
    EXPECT_TRUE(isKnown());
    leave();
  };
  // The order matters. The first visit breaks off while the guest is unknown, and must leave no
  // record. The second one is complete and must leave one. The third breaks off again, and must
  // not take away the record that the second has earned.
  greetOnly();
  EXPECT_FALSE(isKnown()) << "he has gone before his world was loaded";
  Come();
  leave();
  EXPECT_TRUE(isKnown());
  greetOnly();
  EXPECT_TRUE(isKnown()) << "a friend who returns, and breaks off";
}

TEST_F(FriendsTest, TheHostJudgesWhatGuestsDo) {
  Come();
  Change(PLACE, BlockData(Glass, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; })) << "what is right is done";
  // Each of these three would do harm in its own way: a block that must not be placed, which would
  // also remove the glass, a cell far above the land, and one so far away that sums with its
  // coordinate come near the end of an int.
  Change(PLACE, BlockData(Void, 0));
  Change({PLACE.x, 500, PLACE.z}, BlockData(Glass, 0));
  Change({2'000'000'000, FLOOR, 0}, BlockData(Glass, 0));

  auto* cow = dynamic_cast<DamageableEntity*>(Play->Spawn(EntityId::Cow, PLACE + Vector3i(2, 0, 0)));
  ASSERT_TRUE(cow);
  const float health = cow->CurHealth();
  auto hit = HitEntityEvent::Create(GlobalTargets::Others);
  hit.Guid = cow->Guid();
  hit.Damage = 500;
  Send(hit, GlobalTargets::Others);
  // A number that is not one compares as false with any limit, so a check that only asks whether
  // the damage is too large would let it through.
  hit.Damage = std::numeric_limits<float>::quiet_NaN();
  Send(hit, GlobalTargets::Others);
  auto death = DeathEntityEvent::Create(GlobalTargets::Others);
  death.Guid = cow->Guid();
  Send(death, GlobalTargets::Others);
  auto push = HitPlayerEvent::Create(GlobalTargets::Others);
  push.Direction = {90, 90, 90};
  Send(push, GlobalTargets::Others);
  // No tick has run since the push was sent, so this is still the place where the host stood
  // before he could hear of it.
  const Engine::Vec3 before = Play->Player().TrPosition();
  Pass(20);
  EXPECT_EQ(Play->Id(PLACE), Glass);
  EXPECT_EQ(cow->CurHealth(), health);
  EXPECT_EQ(Play->Player().TrPosition(), before);
  // The same kind of event with a modest number must work. Without it, the checks above would also
  // pass if blows of guests were lost altogether.
  hit.Damage = 1;
  Send(hit, GlobalTargets::Others);
  EXPECT_TRUE(Until([&] { return cow->CurHealth() < health; })) << "a fair blow lands";
}

// They hear where a creature wants to go. It does not always get there.
TEST_F(FriendsTest, GuestsHearWhereCreaturesReallyAre) {
  Come();
  Entity* cow = Play->Spawn(EntityId::Cow, PLACE + Vector3i(2, 0, 0));
  ASSERT_TRUE(cow);
  // The cow starts at PLACE + (2, 0, 0), which is 8 and 6 away from here along the two axes, ten
  // in all. The news of its first place can therefore never pass for the new one, for which less
  // than 3 is asked.
  const Engine::Vec3 there = ToV3(PLACE - Vector3i(6, 0, 6));
  bool isTold = false;  // once is enough: it walks on while the relay takes its time
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet(std::vector<uint8_t>(message.RawMessage));
    if (packet.ReadInt64() != UpdatePositionEvent::UniqueTypeId) return;
    auto place = UpdatePositionEvent::Create(GlobalTargets::AllClients);
    place.Deserialize(message.UserId, packet);
    isTold |= place.Guid == cow->Guid() && Engine::Distance(DataMapper::Convert(place.Position), there) < 3;
  };
  cow->SetPosition(there);
  EXPECT_TRUE(Until([&] { return isTold; }));
}

// Replicas only walk. So nobody sees a bird that hops along the ground.
TEST_F(FriendsTest, WhatFliesIsAwayWhileFriendsMayCome) {
  const auto count = [&] {
    return std::ranges::count_if(Play->Services().EntityLifeCycleSystem()->GetEntities(),
                                 [](const Entity* entity) { return SpawnManagerExtentions::IsFlying(entity->Id()); });
  };
  // The fixture has already shared the world, and birds would be sent away at once. So it is
  // closed first, they are set out, and it is opened again.
  Sharing().SetShared(false);
  Pass(2);
  for (EntityId id : {EntityId::Bird, EntityId::Eagle, EntityId::Ghast})
    ASSERT_TRUE(Play->Spawn(id, PLACE + Vector3i(0, 5, 0)));
  ASSERT_EQ(count(), 3);
  Sharing().SetShared(true);
  Pass(2);
  EXPECT_EQ(count(), 0);
  Sharing().SetShared(false);
  // Coming back takes as long as it takes, whereas their leaving above must be done within two
  // ticks.
  EXPECT_TRUE(Until([&] { return count() == 3; })) << "they do not come back";
}

// No guest comes here. It is enough to watch the event with which the host passes on a new entity,
// because the question is whether pigs from a spawner take that way at all, and not only those
// that are set out otherwise.
TEST_F(FriendsTest, GuestsHearWhatASpawnerSetsFree) {
  Play->Set(PLACE, Monster_Spawner);
  auto* spawner = dynamic_cast<MobSpawner*>(
      Play->Services().TileEntityManager()->GetTileEntity(Play->Services().World()->GetBlockDataPosition(UP, PLACE)));
  ASSERT_TRUE(spawner);
  int told = 0;
  const auto sent = Play->Services().EntityLifeCycleSystem()->EntitySpawnSent.Subscribe(
      [&](Entity& entity) { told += entity.Id() == EntityId::Pig; });
  spawner->InitSpawner(EntityId::Pig, 1, true);
  Pass(20);
  EXPECT_GT(told, 0);
}

// The block comes through the network and not through Play->Set, so the mark of a player's work
// has to be set on the way that changes of guests take.
TEST_F(FriendsTest, ASpawnerThatAGuestBuildsIsAPlayersOwn) {
  Come();
  Change(PLACE, BlockData(Monster_Spawner, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Monster_Spawner; }));
  const auto* spawner = dynamic_cast<MobSpawner*>(
      Play->Services().TileEntityManager()->GetTileEntity(Play->Services().World()->GetBlockDataPosition(UP, PLACE)));
  ASSERT_TRUE(spawner);
  EXPECT_TRUE(spawner->IsPlayerBuilded) << "else the limit for wild creatures holds for it";
}

TEST_F(FriendsTest, WhoStandsWhereAGuestDrawsABoxStepsAside) {
  Come();
  auto* cow = dynamic_cast<LivingCreature*>(Play->Spawn(EntityId::Cow, PLACE));
  ASSERT_TRUE(cow);
  auto box = WorldChangeEvent::Create(GlobalTargets::Others);
  for (int i = 0; i < 27; ++i)
    box.Changes.push_back({PLACE + Vector3i(i % 3 - 1, i / 9, i / 3 % 3 - 1), BlockData(Stone, 0)});
  Send(box, GlobalTargets::Others);
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Stone; }));
  // A creature that was stuck in stone would lose health during these ticks, so full health at the
  // end shows that it got out.
  Pass(100);
  EXPECT_EQ(cow->CurHealth(), cow->MaxHealth());
}

// Else the host's stem keeps a fruit that is gone, and never bears another one.
TEST_F(FriendsTest, OthersHearThatAStemHasLostItsFruit) {
  const Vector3i stem = PLACE + Vector3i(1, 0, 0);
  Play->Set(PLACE, Melon_block);
  Play->Set(stem, BlockData(Melon_Stem, 8).WithFace(KitloCore::Direction::South));
  // The blocks set above are dealt with before anybody listens. Otherwise news of the stem's own
  // placing could be counted for the news that it has changed.
  Play->Tick();
  std::vector<Vector3i> told;
  const auto sent = Play->World().WorldChangeSent.Subscribe([&](const BlockChangedData& changes) {
    for (const BlockChangedDataItem& change : changes) told.push_back(change.WorldBlockPos);
  });
  Play->Services().GeneralBuildManager()->Dig(UP, PLACE, nullptr, false);
  EXPECT_EQ(Play->At(stem).DecorId(), 6);
  // Exactly one message is wanted. None would leave the others with the old stem, and two would
  // mean that the same change is told twice.
  EXPECT_EQ(std::ranges::count(told, stem), 1);
}

// Others judge by the light on their own devices, and might keep it.
TEST_F(FriendsTest, OthersHearThatAMushroomHasGone) {
  Play->Set(PLACE, Mycelium);  // where it grows in any light
  Play->Set(PLACE + Vector3i::Up, Brown_Mushroom);
  Play->Tick(3);
  // The mushroom must really stand before its ground is taken away. Had it gone by itself earlier,
  // the check for air below would prove nothing.
  ASSERT_EQ(Play->Id(PLACE + Vector3i::Up), Brown_Mushroom);
  std::vector<Vector3i> told;
  const auto sent = Play->World().WorldChangeSent.Subscribe([&](const BlockChangedData& changes) {
    for (const BlockChangedDataItem& change : changes) told.push_back(change.WorldBlockPos);
  });
  Play->Set(PLACE, Air);
  Play->Tick(3);
  EXPECT_EQ(Play->Id(PLACE + Vector3i::Up), Air);
  EXPECT_EQ(std::ranges::count(told, PLACE + Vector3i::Up), 1);
}

// Its builder did not know yet that the block beside it has gone, or that another one has come.
TEST_F(FriendsTest, WhatAGuestBuildsJoinsWhatIsReallyBesideIt) {
  Come();
  Vector3i place = PLACE;
  for (const ItemId id : {Oak_Fence, Cobblestone_Wall, Glass_Pane}) {
    SCOPED_TRACE(KitloCore::ToString(id));
    // Each block gets a row of its own, at z = 10, 8 and 6, with an empty row between. Side by
    // side they would join one another, and the expected value would be another one.
    place.z -= 2;
    Play->Set(place + Vector3i(1, 0, 0), Stone);
    Pass(2);
    Change(place, BlockData(id, 0).WithAdditional(1));  // the guest claims that it joins a block in the west
    ASSERT_TRUE(Until([&] { return Play->Id(place) == id; }));
    Pass(2);
    // The stone stands in the east, at x + 1, and nothing stands in the west. The host has to
    // replace the guest's 1 by what he sees himself, instead of keeping it or adding his own to
    // it.
    EXPECT_EQ(Play->At(place).AdditionalData(), 4);
  }
}

// The host's glass breaks the whole door at the guest's, whose door replaces the glass here.
TEST_F(FriendsTest, AGuestGetsBothHalvesOfADoorThatCrossedTheHostsBlock) {
  Come();
  Play->Set(PLACE, Glass);
  Play->Tick();
  auto door = WorldChangeEvent::Create(GlobalTargets::Others);
  // The two halves lie above each other and carry their number as data, 0 below and 1 above. Only
  // the lower one meets the glass, yet the guest needs to hear of both, as the whole door has
  // broken on his device.
  for (uint8_t half : {0, 1})
    door.Changes.push_back({PLACE + Vector3i(0, half, 0),
                            BlockData(Wooden_door, half).WithWidth(6).WithFace(KitloCore::Direction::South)});
  // The event is given to the host directly and not through the relay, so that only a single tick
  // lies between his glass and the door. That is what makes the two cross.
  Sharing().Rpc()->World.OnEvent(door);
  std::map<int, ItemId> heard;  // by height
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != WorldChangeEvent::UniqueTypeId) return;
    auto change = WorldChangeEvent::Create(GlobalTargets::AllClients);
    change.Deserialize(message.UserId, packet);
    // A later message overwrites an earlier one, so the map holds the last thing that the guest
    // has heard about each height. The glass may be told first without any harm.
    for (const ChangeData& cell : change.Changes) heard[cell.WorldPos.y] = cell.Block.ItemId();
  };
  EXPECT_TRUE(Until([&] { return heard[PLACE.y] == Wooden_door; }));
  EXPECT_EQ(heard[PLACE.y + 1], Wooden_door);

  // Whoever quarrels about very many blocks would have the host fill the lines of all. So he says few in a second, but
  // all that players can build in one place.
  const auto cross = [&](int height, size_t times) {
    const Vector3i place = PLACE + Vector3i(0, height, 0);
    Play->Set(place, Glass);
    Play->Tick();
    auto change = WorldChangeEvent::Create(GlobalTargets::Others);
    change.Changes.assign(times, {place, BlockData(Stone, 0)});
    Sharing().Rpc()->World.OnEvent(change);
  };
  const double begin = Engine::Time::Real();
  // One copy more than the limit is too much for a single event, and its stone is never told, so
  // the guest is left with the glass. The four events after it hold 1'300 copies each, 5'200
  // together, and all have to be answered, only not at once. That the last one takes more than 2
  // on the clock shows that the answers are spread out.
  cross(3, WorldEventController::MOST_QUARRELS + 1);
  for (int height = 4; height < 8; ++height) cross(height, 1'300);
  EXPECT_TRUE(Until([&] { return heard[PLACE.y + 7] == Stone; }));
  EXPECT_GT(Engine::Time::Real() - begin, 2);
  for (int height = 4; height < 8; ++height) EXPECT_EQ(heard[PLACE.y + height], Stone) << height;
  EXPECT_EQ(heard[PLACE.y + 3], Glass);
}

// What a guest did in a pause of his line comes long after what the host did meanwhile.
TEST_F(FriendsTest, WhatComesFifteenSecondsLateIsSettled) {
  constexpr int PAUSE = 15 * 20;  // ticks
  constexpr int64_t LATE = 7;
  Come();
  ItemId heard = Air;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != WorldChangeEvent::UniqueTypeId) return;
    auto change = WorldChangeEvent::Create(GlobalTargets::AllClients);
    change.Deserialize(message.UserId, packet);
    for (const ChangeData& cell : change.Changes) heard = cell.Block.ItemId();
  };
  const Vector3i frame = PLACE + Vector3i(2, 0, 0), chest = PLACE + Vector3i(4, 0, 0);
  ITileEntityManager& contents = *Play->Services().TileEntityManager();
  // This is a settler for the test alone, so what it remembers is just what is noted below, and
  // nothing that the host's own one has seen.
  ContainerSettler settler(Play->World(), contents);
  Play->Set(PLACE, Glass);
  Play->Set(chest, Quarvo::ItemId::Chest);
  contents.GetChest(UP, chest)->Add(ItemSet::GetItemClone(Apple, 0, 5), 5, false);
  const TileOperation took{.WorldPos = chest,
                           .Kind = TileEntityType::Chest,
                           .EventType = int32_t(BackpackEventType::Remove),
                           .Item = ItemSet::GetItemClone(Apple, 0),
                           .Count = 1,
                           .Slot = 0};
  settler.Note(took);
  // The host has taken the diamond out of the frame. No frame needs to stand there, because the
  // settler is only asked about what it has noted for that place.
  settler.Note({.WorldPos = frame, .Kind = TileEntityType::ItemFrame, .Taken = ItemSet::GetItemClone(Diamond, 0)});
  // All that was noted or placed is now 300 ticks old. A memory that is shorter than that would
  // make each of the checks below fail.
  Play->Tick(PAUSE);

  // The guest says only that he has emptied the frame. The host did so before him, so there would
  // be two diamonds now, and the settler names the one that the guest has to give back.
  const ItemPtr doubled = settler.Repeat({.WorldPos = frame, .Kind = TileEntityType::ItemFrame}, LATE).TooMuch;
  ASSERT_TRUE(doubled);
  EXPECT_EQ(doubled->ItemId, Diamond);
  // The result is thrown away on purpose. It clears what the calls so far may have left, so that
  // the next check speaks only of the chest.
  settler.TakeUnsure();
  settler.Repeat(took, LATE);
  EXPECT_TRUE(settler.TakeUnsure().empty()) << "all guests would get the contents again at each move";
  auto change = WorldChangeEvent::Create(GlobalTargets::Others);
  // The host's glass was set before the pause, and the guest builds stone in the same cell. The
  // answer must be stone, although so much time has passed since the host's own change.
  change.Changes = {{PLACE, BlockData(Stone, 0)}};
  Sharing().Rpc()->World.OnEvent(change);
  EXPECT_TRUE(Until([&] { return heard == Stone; })) << "the guest has the host's glass by now";
}

// He sends the broken frame together with the cells inside.
TEST_F(FriendsTest, WhoWaitsInAPortalComesOutAsHeWasWhenAGuestBreaksIt) {
  constexpr Vector3i INSIDE = PLACE + Vector3i(3, 0, 0);
  const std::string owner = Play->Player().PlayerOfflineId();
  const EntityData wolf{.Id = EntityId::Wolf, .AdditionalData = {2, 5, -1}, .StrData = owner, .Guid = Guid::NewGuid()};
  Play->Set(INSIDE, Portal);
  Play->Services().PortalManager()->AddPortal({.Position = INSIDE + Vector3i::Down, .PlayerPosition = INSIDE});
  // AddPortal has just put the new portal at the end of the list, so back() is the right one only
  // as long as nothing is added in between. The wolf is written into it as it would be saved, with
  // its owner and its Guid.
  Play->Services().GameData()->WorldData.Portals.back().Entities = {wolf};
  Come();
  Change(INSIDE, BlockData(Air, 0));
  // The Guid proves that it is the same wolf and not a new one, and the cast gives access to its
  // owner. Until the wolf has come, this yields null.
  const auto found = [&] {
    return dynamic_cast<LivingCreature*>(Play->Services().EntityLifeCycleSystem()->GetEntity(wolf.Guid));
  };
  ASSERT_TRUE(Until([&] { return Play->Id(INSIDE) == Air; }));
  Pass(5);
  ASSERT_TRUE(found());
  EXPECT_EQ(found()->OwnerId, owner);
  // The portal has to go together with its block. If it stayed, the wolf would still be waiting in
  // it, too, and could come out a second time.
  EXPECT_TRUE(Play->Services().PortalManager()->Portals().empty());
}

TEST_F(FriendsTest, ABirdThatWaitsInAPortalThatBreaksComesWhenTheWorldIsNoLongerShared) {
  const EntityData bird{.Id = EntityId::Bird, .Guid = Guid::NewGuid()};
  PortalManager& portals = *Play->Services().PortalManager();
  portals.AddPortal({.Position = PLACE, .PlayerPosition = PLACE});
  Play->Services().GameData()->WorldData.Portals.back().Entities = {bird};
  ASSERT_TRUE(portals.RemovePortal(PLACE, UP));
  // The world is shared from the beginning, and no bird may appear meanwhile. But it must not be
  // lost either, so the same Guid is expected again as soon as the world is closed.
  EXPECT_FALSE(Play->Services().EntityLifeCycleSystem()->GetEntity(bird.Guid));
  Sharing().SetShared(false);
  Pass(5);
  EXPECT_TRUE(Play->Services().EntityLifeCycleSystem()->GetEntity(bird.Guid));
}

// The device of a friend is spared newcomers around him. Whoever has lived there comes back with the land.
TEST_F(FriendsTest, OnlySoManyNewcomersCrowdAroundASlowDevice) {
  constexpr int MOST = 50;  // around a device of the class Low
  // From z = 12 this leads to 46, which is in the column at 32. It is far enough from the guest
  // that entities there do not count as being around him.
  constexpr Vector3i FAR(0, 0, 34);
  Come();
  IEntityLifeCycleSystem& life = *Play->Services().EntityLifeCycleSystem();
  ASSERT_TRUE(Until([&] { return Play->Services().Network()->PlayerManager().GetPlayer(ID); }));
  // Asks the host's own system for a boat, with the policy that leaves out the usual checks. What
  // still refuses it can only be a limit that holds in spite of that.
  const auto setOut = [&](Vector3i place) {
    return life.SpawnEntity(*Play->World().GetChunk(UP, place), {.Id = EntityId::Boat, .Pos = place},
                            EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::SendToServer) != nullptr;
  };
  ASSERT_TRUE(Play->Spawn(EntityId::Boat, PLACE + FAR));  // the first of a kind always comes
  // A hundred boats away from the guest must all come. This shows that the limit belongs to the
  // land around the slow device and not to the world as a whole.
  for (int i = 0; i < 2 * MOST; ++i) ASSERT_TRUE(setOut(PLACE + FAR));
  int boats = 0;
  while (boats < 2 * MOST && setOut(PLACE)) ++boats;
  // The test does not ask for an exact number, but for more than 25 and at most 50. If the loop
  // ran to its own end at 100, there would be no limit at all.
  EXPECT_GT(boats, MOST / 2);
  EXPECT_LE(boats, MOST);
  EXPECT_TRUE(setOut(PLACE + FAR));
  const EntityData saved{.Id = EntityId::Boat, .Pos = PLACE, .Guid = Guid::NewGuid()};
  // The land is as full as it may be, yet Load has to succeed. Refusing saved entities would mean
  // that they are lost because a friend is visiting.
  EXPECT_TRUE(life.Load(*Play->World().GetChunk(UP, PLACE), saved));
  EXPECT_TRUE(life.GetEntity(saved.Guid));

  ListenToRefusals();
  const Guid his = SetOut(EntityId::Boat, PLACE);
  EXPECT_TRUE(Until([&] { return Refused.contains(his); }));
  EXPECT_EQ(Refused[his], SpawnAllowanceResult::Peer2PeerCountLimitsChecksFailed);
  EXPECT_FALSE(life.GetEntity(his));
  const Guid bird = SetOut(EntityId::Bird, PLACE + FAR);
  EXPECT_TRUE(Until([&] { return Refused.contains(bird); }));
  // The bird is set out far away, where there is plenty of room. It is refused for another reason
  // than the boat, and the two reasons must not be mixed up.
  EXPECT_EQ(Refused[bird], SpawnAllowanceResult::Peer2PeerChecksFailed) << "birds are away, and no device is slow";
}

// It would be saved, and the world would be slow for good.
TEST_F(FriendsTest, AStrangerCannotFillTheWorldFarFromEverybody) {
  constexpr size_t MOST = EntityCallbacks::MOST_WITH_GUESTS;
  const Vector3i camp = PLACE + Vector3i(0, 0, 320);
  const IEntityLifeCycleSystem& life = *Play->Services().EntityLifeCycleSystem();
  const auto visit = [&](Vector3i place, size_t carts) {  // he sets them out as fast as the host takes them
    // The record is given the same place as the guest, so that he comes in there and does not seem
    // to have moved from somewhere else.
    Play->Services().GameData()->GetPlayerData(ID)->SpawnPosition = place;
    Come(place);
    ListenToRefusals();
    Guid last;
    // Each request ends in one of two ways, with a refusal or with an entity. If neither is there,
    // the host has not come to it yet.
    const auto isAnswered = [&] { return Refused.contains(last) || life.GetEntity(last); };
    for (size_t i = 0; i < carts; ++i) {
      // On a busy machine two seconds' carts would come in one.
      if (i % EntityCallbacks::MOST_SPAWNS == 0) {
        EXPECT_TRUE(i == 0 || Until(isAnswered));
        Pass(25);
      }
      last = SetOut(EntityId::CartTNT, place + Vector3i(34, 0, 0));
    }
    EXPECT_TRUE(Until([&] { return Refused.contains(last); }));
  };
  visit(camp, MOST + 100);
  // The lower bound makes sure that the carts were stopped by the limit for the whole world, and
  // not long before it by the one for how fast they come.
  EXPECT_GT(life.GetEntities().size(), MOST * 9 / 10);
  EXPECT_LE(life.GetEntities().size(), MOST);
  EXPECT_TRUE(Play->Spawn(EntityId::Cow, PLACE)) << "what the host sets out himself";

  Guest.reset();
  // When the guest goes, his land goes with the carts in it. The few entities left in the world
  // are what makes the next visit interesting.
  ASSERT_TRUE(Until([&] { return !Sharing().GetPlayer(ID) && life.GetEntities().size() < 50; }));
  visit(PLACE, 100);
  // Hardly anything is loaded now, and still a hundred more carts are not accepted. So the host
  // must also reckon with those that were saved far away, as the stranger could otherwise fill one
  // place after the other.
  EXPECT_LT(life.GetEntities().size(), 50u) << "he goes on elsewhere";
  Play->Stand(camp);
  // Refusing new carts must not cost those that were accepted. As soon as the host stands there
  // himself, more than nine tenths of the limit are back.
  EXPECT_TRUE(Until([&] { return life.GetEntities().size() > MOST * 9 / 10; })) << "what was saved";
}

// Only the upper dimension is shared. In another one a guest would find no land at his next visit.
TEST_F(FriendsTest, AGuestStaysInTheSharedDimension) {
  Come();
  const auto record = Play->Services().GameData()->GetPlayerData(ID);
  // Writes a state as the guest's device would and reads it into the host's copy at once, without
  // the relay. `said` belongs to the lambda and lives on from call to call. The food level serves
  // as a sign: if the record shows the number that was just sent, the rest of that state has been
  // taken over, too. So each call needs another number.
  auto tell = [&, said = PlayerState()](DimensionType dimension, int food) mutable {
    said.PlayerData.Dimension.SetValue(int32_t(dimension));
    said.PlayerData.FoodLevel.SetValue(food);
    UdpPacket packet{std::vector<uint8_t>()};
    said.Write(packet);
    UdpPacket received(packet.Take());
    Sharing().GetPlayer(ID)->Entity.GetEntity()->State().Read(received);
    return record->FoodLevel == food;
  };
  ASSERT_TRUE(tell(DimensionType::Nether, 7)) << "his state has arrived";
  EXPECT_EQ(record->DimensionType, UP);
  record->DimensionType = DimensionType::Nether;  // as in a world from elsewhere
  // This time the guest tells the truth and the record is wrong. His state must set it right
  // again, and not only refuse to spoil it.
  ASSERT_TRUE(tell(UP, 8));
  EXPECT_EQ(record->DimensionType, UP);
  record->DimensionType = DimensionType::Nether;
  // The spawn position belongs to the other dimension as well, and would be somewhere arbitrary in
  // this one. A greeting has to change both, so the test looks for a place that is no longer (5,
  // 5, 5).
  record->SpawnPosition = {5, 5, 5};
  Greet(ID);
  EXPECT_TRUE(Until([&] { return record->DimensionType == UP; }));
  EXPECT_NE(record->SpawnPosition, Vector3i(5, 5, 5));
}

// Whoever is inside another one's body does not see him.
TEST_F(FriendsTest, AHostWhoComesBackWhereAGuestStandsStepsAside) {
  Come();
  const Vector3i there = ToV3i(Guest->Position());
  // The host must have heard where the guest stands before he comes back himself. Otherwise there
  // is nobody to step aside for, and the test would fail or pass by chance.
  ASSERT_TRUE(Until([&] {
    const INetworkPlayer* guest = Sharing().GetPlayer(ID)->Player();
    return guest && guest->CurrentPosWorld() == there;
  }));
  Play->Player().PlayerData().RespawnPosition = there;
  Play->Player().Resurrect(Play->Player().TrPosition());
  Play->Tick(2);
  ASSERT_TRUE(Until([&] { return Play->World().IsWorldBuilded(); }));
  Pass(5);
  const float distance = Engine::Distance(Play->Player().TrPosition(), ToV3(there));
  // More than 1.5 means that the two bodies do not overlap. Less than 5 means that he has still
  // come back to the place he chose, and not just anywhere.
  EXPECT_GT(distance, 1.5f);
  EXPECT_LT(distance, 5);
}

// His own device finds him a place beside it.
TEST_F(FriendsTest, WhatIsBuiltWhereAGuestComesInStays) {
  Come();
  const Vector3i place = ToV3i(Guest->Position());
  // The chest is at the guest's feet and the stone at his head, so together they fill the space of
  // his body. Making room for him when he enters would destroy one or both.
  Play->Set(place, Quarvo::ItemId::Chest);
  Play->Set(place + Vector3i::Up, Quarvo::ItemId::Stone);
  Quarvo::Chest& chest = *Play->Services().TileEntityManager()->GetChest(UP, place);
  chest.Add(ItemSet::GetItemClone(Apple, 0, 5), 5, false);
  Play->Services().GameData()->GetPlayerData(ID)->SpawnPosition = place;
  Pass(40);
  EXPECT_EQ(Play->Id(place + Vector3i::Up), Quarvo::ItemId::Stone);
  // This has to end the test if the chest has gone, because the reference used on the next line
  // would then refer to something that no longer exists.
  ASSERT_EQ(Play->Id(place), Quarvo::ItemId::Chest);
  EXPECT_EQ(chest.GetFirst()->StackCount(), 5);
}

// Each of them has used the slot before he heard of the other.
TEST_F(FriendsTest, WhatTwoMoveInOneSlotIsNeitherLostNorDoubled) {
  Come();
  ITileEntityManager& contents = *Play->Services().TileEntityManager();
  // Each move of the guest names slot 0, whatever the host has there by now. For a furnace or a
  // frame the slot means nothing, and `type` is read according to the kind of container.
  const auto moved = [&](TileEntityType kind, int32_t type, ItemId id, int count) {
    auto move = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    move.WorldPos = PLACE;
    move.TileEntityType = int32_t(kind);
    move.EventType = type;
    move.Item = DataMapper::Convert(ItemSet::GetItemClone(id, 0, count));
    move.Item.BackpackId = 0;
    move.Count = count;
    Send(move, GlobalTargets::Others);
  };
  int late = 0, taken = 0;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != UpdateTileEntityEvent::UniqueTypeId) return;
    auto told = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    told.Deserialize(message.UserId, packet);
    // The size of the stack is noted here and not Count. The guest's chest takes away what the
    // item says, so a message with the right count but an empty stack would be useless to him.
    if (told.EventType == int32_t(BackpackEventType::Remove)) taken = told.Item.StackCount;
    // With an update the host tells a guest what he has too much of. Only dirt is counted, because
    // the apples further below go through the same kind of event.
    if (told.EventType == int32_t(BackpackEventType::Update) && told.Item.ItemId == Dirt) late += told.Count;
  };
  const auto lying = [&](ItemId id) {
    int count = 0;
    for (const auto& item : Play->Services().DropManager()->Items())
      if (item->ItemId == id) count += item->StackCount();
    return count;
  };

  auto nowhere = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  nowhere.WorldPos = {PLACE.x, -2'000'000'000, PLACE.z};  // the host must not look for a free cell from there
  nowhere.Item = DataMapper::Convert(ItemSet::GetItemClone(Apple, 0));
  nowhere.Count = 1;
  Send(nowhere, GlobalTargets::Others);
  Play->Set(PLACE, Quarvo::ItemId::Chest);
  Quarvo::Chest& chest = *contents.GetChest(UP, PLACE);
  const auto held = [&](ItemId id) {
    return chest.GetItemsCount([id](const Item& item) { return item.ItemId == id; });
  };
  chest.Add(ItemSet::GetItemClone(Dirt, 0, 5), 5, true);
  // Slot 0 holds five of the host's dirt. The seven apples must find another slot and must not
  // push the dirt out, so both numbers are checked.
  moved(TileEntityType::Chest, int32_t(BackpackEventType::Add), Apple, 7);
  EXPECT_TRUE(Until([&] { return held(Apple) == 7; })) << "the host's dirt lies in that slot";
  EXPECT_EQ(held(Dirt), 5);
  chest.RemoveByIndex(0, 2, true);
  // The host takes 2 of the 5, and the guest, who has not heard of it, takes all 5. Only 3 are
  // left for him, so 5 - 3 = 2 are there twice, and that is the number he is told to give back.
  moved(TileEntityType::Chest, int32_t(BackpackEventType::Remove), Dirt, 5);
  EXPECT_TRUE(Until([&] { return late == 2; })) << "he has two that the host has, too";
  EXPECT_EQ(held(Dirt), 0);
  // The guest answers that 3 apples which he owed have meanwhile gone into this chest. The host
  // can take them back there, and 7 - 3 = 4 remain.
  moved(TileEntityType::Chest, int32_t(BackpackEventType::Update), Apple, 3);
  EXPECT_TRUE(Until([&] { return held(Apple) == 4; })) << "he has put in what he should have given back";
  chest.RemoveAny(ItemSet::GetItemClone(Apple, 0), 4, true);
  EXPECT_TRUE(Until([&] { return taken == 4; })) << "of an empty stack his chest would lose nothing";

  Play->Set(PLACE, Quarvo::ItemId::Furnace);
  contents.GetFurnace(UP, PLACE)->PushIngredient(ItemSet::GetItemClone(Sand, 0, 5), 5);
  // The furnace has one place for ingredients, and the host's sand is in it. The guest's ore has
  // left his backpack already, so it falls to the ground here instead of vanishing.
  moved(TileEntityType::Furnace, int32_t(FurnaceEventType::AddIngredient), Iron_Ore, 3);
  EXPECT_TRUE(Until([&] { return lying(Iron_Ore) == 3; }));

  Play->Set(PLACE, BlockData(Quarvo::ItemId::Item_Frame, 0).WithFace(KitloCore::Direction::South));
  Play->Tick();
  contents.GetItemFrame<ItemFrame>(UP, PLACE)->SetItem(ItemSet::GetItemClone(Diamond, 0));
  // Here it is the other way round. The guest's item stays in the frame, and the host's diamond is
  // the one that falls.
  moved(TileEntityType::ItemFrame, 0, Apple, 1);
  EXPECT_TRUE(Until([&] { return lying(Diamond) == 1; })) << "the guest's apple is in the frame";

  Play->Set(PLACE, Quarvo::ItemId::Air);
  Play->Tick();
  // There is no container any more to settle the move in. What the guest has put in still has to
  // be somewhere, so it comes to lie on the ground.
  moved(TileEntityType::Chest, int32_t(BackpackEventType::Add), Gold_Ingot, 4);
  EXPECT_TRUE(Until([&] { return lying(Gold_Ingot) == 4; })) << "the host has dug the chest";
}

// Each device has its own lying things. The host keeps account of what he has sent a guest from a chest.
TEST_F(FriendsTest, WhatWasInAChestFallsAtTheGuestWhoBrokeItAndHereWhenHeGoes) {
  // The sign of the count tells the direction. A negative one says that things now lie at the
  // guest's, as when he throws them away, and a positive one in his message that he has picked
  // them up. The stack itself cannot be negative and gets the amount without its sign.
  const auto fall = [&](ItemId id, int count) {
    auto taken = UpdateTileEntityEvent::Create(GlobalTargets::OnlyServer);
    taken.WorldPos = PLACE;
    taken.EventType = int32_t(BackpackEventType::Fall);
    taken.Item = DataMapper::Convert(ItemSet::GetItemClone(id, 0, std::abs(count)));
    taken.Count = count;
    return taken;
  };
  const auto lying = [&] {
    std::map<ItemId, int> counts;
    for (const auto& item : Play->Services().DropManager()->Items()) counts[item->ItemId] += item->StackCount();
    return counts;
  };
  // The chest is filled and then replaced by the guest's own change. Air means that he dug it, and
  // any other block that he built over it. The nine apples have to fall in both cases.
  const auto replaceChest = [&](BlockData block) {
    Play->Set(PLACE, Quarvo::ItemId::Chest);
    Play->Services().TileEntityManager()->GetChest(UP, PLACE)->Add(ItemSet::GetItemClone(Apple, 0, 9), 9, false);
    Change(PLACE, block);
  };
  const auto digChest = [&] { replaceChest(BlockDatas::AirBlock); };
  const auto drawOverChest = [&] { replaceChest(BlockData(Stone, 0)); };
  // A hit of 1 is enough for this cart. Its contents take another way through the host than those
  // of a chest, but must end in the same account.
  const auto breakCart = [&] {
    Play->Set(PLACE, Air);
    auto* cart = dynamic_cast<BaseCartChest*>(Play->Spawn(EntityId::CartChest, PLACE));
    ASSERT_TRUE(cart);
    cart->Backpack()->Add(ItemSet::GetItemClone(Apple, 0, 9), 9, false);
    auto hit = HitEntityEvent::Create(GlobalTargets::Others);
    hit.Guid = cart->Guid();
    hit.Damage = 1;
    Send(hit, GlobalTargets::Others);
  };
  int fallen = 0;
  const auto throwAway = [&] {
    Play->Set(PLACE, Air);
    // These two messages say that 5 and 4 apples lie at his place, so the host's account has to
    // add them up to 9. He gets no news about them, and that is why the counter is set by hand.
    for (const int count : {-5, -4}) Send(fall(Apple, count));
    fallen = 9;  // they lie there before the host hears of them
  };
  // Each case has its own way in which the nine apples get to the guest, and its own end, after
  // which the rest must fall at the host's. The empty end does nothing and just waits until the
  // host gives up by himself. The case that closes the world has to be the last one, since nobody
  // could come in afterwards.
  const struct {
    const char* Name;
    std::function<void()> Break, End;
  } CASES[] = {{"a chest, before he leaves", digChest, [&] { Guest.reset(); }},
               {"a chest in the way of a line of stone, before he leaves", drawOverChest, [&] { Guest.reset(); }},
               {"thrown away, before he leaves", throwAway, [&] { Guest.reset(); }},
               {"a cart, before he leaves", breakCart, [&] { Guest.reset(); }},
               {"a chest, and a game of an earlier version never tells of it", digChest, [] {}},
               {"a chest, before the host ends the game", digChest, [&] { Sharing().SetShared(false); }}};
  for (const auto& [name, breakIt, end] : CASES) {
    SCOPED_TRACE(name);
    Come();
    fallen = 0;
    Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
      UdpPacket packet{std::vector(message.RawMessage)};
      if (packet.ReadInt64() != UpdateTileEntityEvent::UniqueTypeId) return;
      auto told = fall(Apple, 1);
      told.Deserialize(message.UserId, packet);
      if (told.EventType == int32_t(BackpackEventType::Fall) && told.Item.ItemId == Apple) fallen += told.Count;
    };
    breakIt();
    ASSERT_TRUE(Until([&] { return fallen == 9; }));
    EXPECT_TRUE(lying().empty());
    // Of the nine apples he picks up four, so five must be left for the host in the end. The seven
    // diamonds were never lent to him, and must neither be taken from the account nor turn up on
    // the ground.
    Send(fall(Apple, 4));  // he has picked them up
    Send(fall(Diamond, 7));
    Change(PLACE, BlockData(Glass, 0));
    ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; })) << "it was sent after them";
    EXPECT_TRUE(lying().empty());
    end();
    ASSERT_TRUE(Until([&] { return !lying().empty(); }));
    EXPECT_EQ(lying(), (std::map<ItemId, int>{{Apple, 5}})) << "he never had any diamonds";
    // The next case begins with nothing on the ground. It asks for an empty map before the guest
    // leaves, and these five apples would spoil that.
    Play->Services().DropManager()->RemoveAllItems();
  }
}

// A guest taps quickly while his line or the host's frame hangs, and the host hears all of it in one frame.
TEST_F(FriendsTest, ManyMovesThatArriveAtOnceAllCount) {
  Come();
  Play->Set(PLACE, Quarvo::ItemId::Chest);
  // Three slots get fifty moves each: number 120, for example, goes to 120 / 50 = 2. No round of
  // Until lies between the messages, so they reach the host close together.
  constexpr int MOVES = 150, IN_ONE_SLOT = 50;
  for (int i = 0; i < MOVES; ++i) {
    auto move = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    move.WorldPos = PLACE;
    move.TileEntityType = int32_t(TileEntityType::Chest);
    move.EventType = int32_t(BackpackEventType::Add);
    move.Item = DataMapper::Convert(ItemSet::GetItemClone(Dirt, 0, 1));
    move.Item.BackpackId = i / IN_ONE_SLOT;
    move.Count = 1;
    Send(move, GlobalTargets::Others);
  }
  const Quarvo::Chest& chest = *Play->Services().TileEntityManager()->GetChest(UP, PLACE);
  const auto held = [&] { return chest.GetItemsCount([](const Item& item) { return item.ItemId == Dirt; }); };
  EXPECT_TRUE(Until([&] { return held() == MOVES; })) << held();
}

// Hundreds of lily pads drop at once where a guest fills a pond.
TEST_F(FriendsTest, ThingsThatDropAtAGuestsDoNotCountAsHisMoves) {
  Come();
  Play->Set(PLACE, Quarvo::ItemId::Chest);
  const Quarvo::Chest& chest = *Play->Services().TileEntityManager()->GetChest(UP, PLACE);
  ILumvexMessageListener<UpdateTileEntityEvent>& host = *Sharing().TileEntityRpc();
  const auto hear = [&](BackpackEventType what, ItemId id, int count) {  // all in one frame
    auto told = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    // The relay takes no part here, so the test has to say itself who has sent the event. The host
    // counts moves for each player and needs the number for that.
    told.RaisedBy = CodePlayerId(ID).value();
    told.WorldPos = PLACE;
    told.EventType = int32_t(what);
    told.Item = DataMapper::Convert(ItemSet::GetItemClone(id, 0, 1));
    told.Item.BackpackId = 0;
    told.Count = count;
    host.OnEvent(told);
  };
  // As many falling things as there may be moves come first, all without a tick in between. If
  // they counted as moves, the apple after them would be one too many and the chest would stay
  // empty.
  for (int i = 0; i < TileEntityCallbacks::MOST_MOVES; ++i) hear(BackpackEventType::Fall, Lily_Pad, -1);
  hear(BackpackEventType::Add, Apple, 1);
  EXPECT_EQ(chest.OccupiedSlots(), 1);
}

// At a guest's, a stack lives on when an equal one joins it. Here it must not fall before it has vanished there.
TEST_F(FriendsTest, AStackThatGrowsAtAGuestsIsNotDoubled) {
  Come();
  const auto throwAway = [&](int count) {
    auto told = UpdateTileEntityEvent::Create(GlobalTargets::OnlyServer);
    told.WorldPos = PLACE;
    told.EventType = int32_t(BackpackEventType::Fall);
    told.Item = DataMapper::Convert(ItemSet::GetItemClone(Diamond, 0, count));
    told.Count = -count;
    Send(told);
  };
  // Each wait ends 1000 ticks before MAX_AGE, so each new diamond joins a stack that is still
  // alive at the guest's. The host has to begin its age anew each time. If he let the 40 go by
  // their own age, they would fall here while they still lie there.
  for (const int count : {40, 1, 1}) {
    throwAway(count);
    Pass(DropableItem::MAX_AGE - 1000);
  }
  const auto& lying = Play->Services().DropManager()->Items();
  EXPECT_TRUE(lying.empty());
  Guest.reset();
  ASSERT_TRUE(Until([&] { return !lying.empty(); }));
  int fallen = 0;
  for (const auto& item : lying) fallen += item->StackCount();
  // 40 + 1 + 1, whether they have come as one stack or as several. That is why the sizes are added
  // up and the items are not counted.
  EXPECT_EQ(fallen, 42);
}

// All that a guest says lies at his falls here when he goes, and each time that he speaks of it, it is looked for.
TEST_F(FriendsTest, OnlySoMuchIsBelievedOfWhatLiesAtAGuests) {
  Come();
  ILumvexMessageListener<UpdateTileEntityEvent>& host = *Sharing().TileEntityRpc();
  // Gives the item a list of the wanted number of enchantments. What they are does not matter, as
  // only the length makes the comparison of two such items slow.
  const auto throwAway = [&](Vector3i place, ItemId id, size_t enchantments) {
    auto told = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    told.RaisedBy = CodePlayerId(ID).value();
    told.WorldPos = place;
    told.EventType = int32_t(BackpackEventType::Fall);
    told.Item = DataMapper::Convert(ItemSet::GetItemClone(id, 0, 1));
    told.Item.Enchantments.emplace(enchantments);
    told.Count = -1;
    host.OnEvent(told);
  };
  // The diamond comes first, while there is still room, so it must be kept whatever follows. The
  // swords come last and try to use up the limit with the most expensive items that a message can
  // carry.
  throwAway(PLACE, Diamond, 0);
  throwAway(PLACE + Vector3i(10'000, 0, 0), Apple, 0);
  for (size_t i = 0; i < TileEntityCallbacks::MOST_LYING; ++i)
    throwAway(PLACE, Iron_Sword, NetworkSerializerHelpers::MOST_ENCHANTMENTS);
  Guest.reset();
  std::map<ItemId, size_t> fallen;
  ASSERT_TRUE(Until([&] { return !Play->Services().DropManager()->Items().empty(); }));
  for (const auto& item : Play->Services().DropManager()->Items()) ++fallen[item->ItemId];
  EXPECT_EQ(fallen[Diamond], 1u);
  EXPECT_EQ(fallen[Apple], 0u) << "the host has no land there";
  // The map counts stacks here and not pieces. Far fewer than MOST_LYING are expected, because an
  // item with many enchantments takes up more of what is believed than a plain one.
  EXPECT_LT(fallen[Iron_Sword], TileEntityCallbacks::MOST_LYING / 4) << "many enchantments take long to compare";
}

// What a guest left in land that the host no longer has waits there for the host, but not any number of things.
TEST_F(FriendsTest, OnlySoMuchWaitsForTheHostWhereNoLandIs) {
  // In each of the two rounds three quarters of the limit are left behind, one and a half times
  // the limit together. After the first round the host stands exactly where the second one puts
  // its swords, so there is land at that place until he moves on.
  for (const Vector3i place : {PLACE, PLACE + Vector3i(1000, 0, 0)}) {
    Come({10'000, FLOOR, 0});
    auto told = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    told.RaisedBy = CodePlayerId(ID).value();
    told.WorldPos = place;
    told.EventType = int32_t(BackpackEventType::Fall);
    told.Item = DataMapper::Convert(ItemSet::GetItemClone(Iron_Sword, 0, 1));
    told.Count = -1;
    for (size_t i = 0; i < TileEntityCallbacks::MOST_LYING * 3 / 4; ++i)
      static_cast<ILumvexMessageListener<UpdateTileEntityEvent>&>(*Sharing().TileEntityRpc()).OnEvent(told);
    Play->Stand(place + Vector3i(1000, 0, 0));
    // Only when the land has gone may the guest leave, because his things would otherwise simply
    // fall there. Until then they are still in his account.
    ASSERT_TRUE(Until([&] { return !Play->World().GetChunk(UP, place); }));
    Guest.reset();
    ASSERT_TRUE(Until([&] { return !Sharing().GetPlayer(ID); }));
  }
  // The limit holds for both places together. It must be reached exactly: fewer would mean that
  // things are lost which still had room.
  EXPECT_EQ(Play->Services().DropManager()->Items().size(), TileEntityCallbacks::MOST_LYING);
}

// The host is first. A frame or stand that is emptied says only that its item has gone.
TEST_F(FriendsTest, WhoEmptiesAFrameOrABrewingStandTooLateIsToldWhatToGiveBack) {
  Come();
  std::map<ItemId, int> late;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != UpdateTileEntityEvent::UniqueTypeId) return;
    auto told = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    told.Deserialize(message.UserId, packet);
    // What a guest has to give back is told as an update of a chest, even if it came from a stand
    // or a frame. The kind in the message therefore says nothing about where the item was.
    const bool isSurplus = told.TileEntityType == int32_t(TileEntityType::Chest);
    if (isSurplus && told.EventType == int32_t(BackpackEventType::Update)) late[told.Item.ItemId] += told.Count;
  };
  // The guest sends an empty item, as he would after taking something out. For a stand the type of
  // the event is the slot. The host has to find out by himself what was in it.
  const auto take = [&](TileEntityType kind, int32_t slot) {
    auto taken = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    taken.WorldPos = PLACE;
    taken.TileEntityType = int32_t(kind);
    taken.EventType = slot;
    taken.Item = DataMapper::Convert(ItemPtr());
    Send(taken, GlobalTargets::Others);
  };
  ITileEntityManager& contents = *Play->Services().TileEntityManager();
  Play->Set(PLACE, Quarvo::ItemId::Brewing_stand);
  auto* stand = contents.GetBrewingStand(UP, PLACE);
  ASSERT_TRUE(stand);
  stand->AddBottle(BrewingStand::Right, ItemSet::GetItemClone(Potion, 0));
  // The guest empties all four places, and each of them is different for the host. Something real
  // lies only at the right, the left one and the ingredient were taken before him, and the middle
  // one never held anything.
  for (const auto slot : {BrewingStandEventType::Ingredient, BrewingStandEventType::LeftBottle,
                          BrewingStandEventType::MiddleBottle, BrewingStandEventType::RightBottle})
    take(TileEntityType::BrewingStand, int32_t(slot));
  EXPECT_TRUE(Until([&] {  // the host takes items in every tick, so that its last change is always recent
    stand->AddBottle(BrewingStand::Left, ItemSet::GetItemClone(Potion, 0));
    stand->AddIngredient(ItemSet::GetItemClone(Nether_Wart_Item, 0, 3), 3);
    stand->TakeBottle(BrewingStand::Left);
    stand->TakeIngredient();
    // Two kinds of items have to be told, the warts and the potion, and the bottle at the right
    // must have gone. The middle place adds nothing to the list.
    return !stand->GetBottle(BrewingStand::Right) && late.size() == 2;
  }));
  EXPECT_EQ(late[Nether_Wart_Item], 3);
  EXPECT_EQ(late[Potion], 1) << "nobody was before him at the right one";

  Play->Set(PLACE, BlockData(Quarvo::ItemId::Item_Frame, 0).WithFace(KitloCore::Direction::South));
  Play->Tick();
  auto* frame = contents.GetItemFrame<ItemFrame>(UP, PLACE);
  ASSERT_TRUE(frame);
  take(TileEntityType::ItemFrame, 0);
  // As with the stand, the host puts something in and takes it out in every round, so that the
  // guest's message comes shortly after that whenever it arrives. Exactly one diamond may be asked
  // back, however many rounds it has taken.
  EXPECT_TRUE(Until([&] {
    frame->SetItem(ItemSet::GetItemClone(Diamond, 0));
    frame->TakeContents();
    return late[Diamond] == 1;
  }));
}

// A bucket fills it with three portions, and the event names one of them as a bottle.
TEST_F(FriendsTest, ACauldronThatAGuestFillsIsFull) {
  Come();
  Play->Set(PLACE, Quarvo::ItemId::Cauldron);
  auto poured = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  poured.WorldPos = PLACE;
  poured.TileEntityType = int32_t(TileEntityType::Cauldron);
  poured.Item = DataMapper::Convert(ItemSet::GetItemClone(Potion, 0, 1));
  // The number of portions is in Count, while the item is a single potion. Reading the size of the
  // stack instead would fill only one portion.
  poured.Count = Quarvo::Cauldron::MAX_LEVEL;
  Send(poured, GlobalTargets::Others);
  const auto cauldron = Play->Services().TileEntityManager()->GetCauldron<Quarvo::Cauldron>(UP, PLACE);
  ASSERT_TRUE(cauldron);
  EXPECT_TRUE(Until([&] { return cauldron->FilledWithWater() && cauldron->IsFull(); }));
}

TEST_F(FriendsTest, AGuestsQuickSlotsAndShieldAreSavedWhereTheyAre) {
  Come();
  const auto record = Play->Services().GameData()->GetPlayerData(ID);
  NetworkBehaviour sender(Sharing());  // as on the guest's device
  KitloCore::PlayerData data;
  // The list has to have all its slots before one of them is set, because the shield is reached by
  // its index and the empty slots must be present in the message as well.
  data.ArmorItems.resize(IArmor::SLOTS, ItemData::Undefined);
  data.ArmorItems[IArmor::LEFT_SHIELD] = {.ItemId = Shield, .StackCount = 1, .Durability = 100};
  // The -1 entries are quick slots without an item. They lie at the beginning, in the middle and
  // near the end, so a host who closes the gaps or sorts the list would be found out. The second
  // list follows the first on the same player, and must replace it completely.
  for (const std::vector<int32_t>& slots :
       {std::vector<int32_t>{3, -1, 1, -1, -1, 0, -1, 2}, {-1, 0, 1, 2, 3, -1, -1, 5}}) {
    data.HotbarIds = slots;
    // In both lists slots[2] is 1, so there is a real item in the cell of the backpack to which
    // that quick slot points.
    data.InventoryItems.assign(1, {.ItemId = Glass, .BackpackId = slots[2], .StackCount = 5});
    sender.UpdateStatePlayerData(data);
    UdpPacket packet{std::vector<uint8_t>()};
    sender.State().Write(packet);
    UdpPacket received(packet.Take());
    Sharing().GetPlayer(ID)->Entity.GetEntity()->State().Read(received);
    EXPECT_EQ(record->HotbarIds, slots);
    EXPECT_EQ(record->ArmorItems.at(IArmor::LEFT_SHIELD).ItemId, Shield);
  }
}

// Whoever has never played with others has no name yet.
TEST_F(FriendsTest, AHostOnARelayElsewhereHasAName) {
  const std::string name = Play->Services().UserData()->NickName();
  EXPECT_FALSE(name.empty());
  EXPECT_EQ(Sharing().GetPlayer(Sharing().UserId())->Entity.GetEntity()->Settings.PlayerName, name);
}

TEST_F(FriendsTest, OnesOwnNameHidesNothingAtWhichOneAims) {
  const auto& body = Play->Player().PlayerMob()->View()->Object();
  // After the camera has changed, some ticks are needed until the name follows. A viewer that does
  // not exist counts as not visible. The first check with the other camera proves that the name
  // can be found at all.
  const auto isShown = [&](CamType type) {
    Play->Services().GameSettings()->SetCamType(int(type));
    Play->Tick(30);
    const auto name = body.Find<NickNameViewer>(true);
    return name && name->IsVisible();
  };
  EXPECT_TRUE(isShown(CamType::SC));
  EXPECT_FALSE(isShown(CamType::TPC));
}

// Who comes later gets the first name with the body, and the new one with its first state.
TEST_F(FriendsTest, WhoHasRenamedHimselfIsShownByHisNewName) {
  TesselNetwork& network = Sharing().Network();
  // The friend and his body are made directly, without a guest on the relay. This leaves the test
  // in control of when the first name and the first state arrive.
  const auto friendly = Sharing().CreateClientPlayer(ID);
  const auto body = network.Instantiate(*network.PlayerTemplate, PlayerInitialSetting(ID, "Mira", 0, 0, false), {},
                                        Engine::NO_ROTATION, Guid::NewGuid(), false);
  PlayerState state;
  state.Nickname.SetValue("Mirabelle");
  body->Deserialize(SerializeState(body->NetworkId(), state));
  ASSERT_TRUE(Until([&] { return friendly->Player(); }));
  EXPECT_EQ(friendly->Player()->Nickname(), "Mirabelle");
  state.Nickname.SetValue("M\n" + std::string(1000, 'm'));
  body->Deserialize(SerializeState(body->NetworkId(), state));
  // Of 1002 characters 25 are left: the M, a space in place of the line break, and 23 of the
  // thousand letters. The break must go as well, since it would make a second line.
  EXPECT_EQ(friendly->Player()->Nickname(), "M " + std::string(23, 'm')) << "it would cover the compass";
}

TEST_F(FriendsTest, OneBuildsBesideAFriendButNotIntoHim) {
  const Vector3i his = TestPlay::START + Vector3i(0, 0, 3), beside = his + Vector3i(1, 0, 0);
  // He leans by 0.15 towards the cell beside him. A check that takes every cell touched by his
  // body would then forbid that one, too, although there is still room for a block.
  const Engine::Vec3 place(float(his.x) + 0.15f, float(his.y), float(his.z));  // not in the middle of his cell
  TesselNetwork& network = Sharing().Network();
  const auto friendly = Sharing().CreateClientPlayer(ID);
  const auto body = network.Instantiate(*network.PlayerTemplate, PlayerInitialSetting(ID, "Mira", 0, 0, false), place,
                                        Engine::NO_ROTATION, Guid::NewGuid(), false);
  PlayerState state;
  state.PlayerTransform.Value().Position = place;
  // The position was changed through a reference, which the value does not notice by itself.
  // Without the mark the state could be sent without the new place.
  state.PlayerTransform.Value().MarkDataAsDirty();
  body->Deserialize(SerializeState(body->NetworkId(), state));
  const auto isThere = [&] {
    return friendly->Player() && Engine::Distance(friendly->Player()->TrPosition(), place) < 0.01f;
  };
  ASSERT_TRUE(Until(isThere));
  // The host takes his stand only after the friend has arrived, so that both are where the taps
  // below expect them.
  Play->Stand(TestPlay::START);
  Play->Give(Cobblestone, 2);
  const auto build = [&](Vector3i cell) {  // by a tap on the ground below
    // Cells have their middle at whole numbers, so half a unit below the middle is the upper face
    // of the block underneath. Tapping that face builds into the cell itself.
    Play->Tap(Engine::Vec3(cell.x, float(cell.y) - 0.5f, cell.z));
    return Play->Id(cell) == Cobblestone;
  };
  EXPECT_FALSE(build(his));
  EXPECT_TRUE(build(beside));
}

TEST_F(FriendsTest, AFriendMovesHisLegsWhileHeWalks) {
  Come();
  const auto* friendly = dynamic_cast<DummyPlayerController*>(Sharing().GetPlayer(ID)->Player());
  ASSERT_TRUE(friendly && friendly->Body());
  Pass(60);
  EXPECT_EQ(friendly->Body()->MoveState(), MoveAnimState::Idle);
  // This is the pose that the network has set, and not the visible body. The body goes after it,
  // and its legs must move as long as it is on its way.
  Engine::Transform& shown = Sharing().GetPlayer(ID)->Entity.GetEntity()->Object().Pose;
  shown.SetPosition(shown.Position() + Engine::Vec3(4, 0, 0));  // he has gone on since he was last heard of
  Pass(5);
  EXPECT_EQ(friendly->Body()->MoveState(), MoveAnimState::Walk);
  Pass(60);
  EXPECT_EQ(friendly->Body()->MoveState(), MoveAnimState::Idle) << "he has arrived";
}

TEST_F(FriendsTest, WhatAFriendHoldsHasTheHueOfTheLightAroundHim) {
  Come();
  auto* friendly = dynamic_cast<DummyPlayerController*>(Sharing().GetPlayer(ID)->Player());
  ASSERT_TRUE(friendly && friendly->Body());
  friendly->TakeItemInHand(ItemSet::GetItemClone(Bow, 0, 1));
  const SpectatorGO& body = *friendly->Body();
  // As long as no light has been worked out for the body, its value is zero. Two zeros would be
  // equal, and the comparison at the end would pass without any light.
  ASSERT_TRUE(Until([&] { return body.CellLight() != Engine::Vec2(0); }));
  const auto look = body.Object().Find<Engine::BodyRenderer>(true);
  const auto held = look->Object().Child("HandHolderR/HeldItem")->Find<Engine::MeshRenderer>();
  EXPECT_EQ(Engine::Vec2(held->Properties().Custom), body.CellLight());
}

TEST_F(FriendsTest, OthersSeeTheHostLookAheadWhileHisCameraFacesHim) {
  Play->Services().GameSettings()->SetCamType(int(CamType::SC));
  PlayerState& state = Sharing().GetPlayer(Sharing().UserId())->Entity.GetEntity()->State();
  ASSERT_TRUE(Until([&] { return state.CameraInverseMode.Value(); }));
  Pass(2);
  // In spite of its name the value is a point in the world at which the host looks, so his own
  // position is subtracted to get a direction. The product with the way he faces is then how far
  // ahead of him that point lies. Behind him it would be negative, which is what a camera that
  // faces him would give.
  const Engine::Vec3 look = state.HeadRotation.Value() - Play->Player().TrPosition();
  EXPECT_GT(Engine::Dot(look, Play->Player().TrRotation() * Engine::NORTH), 5);
}

TEST_F(FriendsTest, OthersSeeHowFarTheHostHasDrawnHisBow) {
  const PlayerState& state = Sharing().GetPlayer(Sharing().UserId())->Entity.GetEntity()->State();
  // The last value is 0 on purpose. It shows that letting go of the bow is passed on as well, and
  // does not leave the charge of 0.75 standing.
  for (const float charge : {0.25f, 0.75f, 0.0f}) {
    Play->Player().Animator()->PlayBowAnimation(charge > 0, charge);
    EXPECT_EQ(state.BowIsShooting.Value(), charge > 0);
    EXPECT_EQ(state.BowCharge.Value(), charge);
  }
}

// The host still loads the land around a guest when the guest acts there, and even when he leaves.
TEST_F(FriendsTest, WhatAGuestDoesWaitsForItsColumn) {
  // These three are at x = 44, so they belong to the column at 32. `near` stays at x = 12, in the
  // column at 0, where the host is. The same deed is thus done once in land that is away and once
  // in land that is loaded.
  const Vector3i far = PLACE + Vector3i(32, 0, 0), torch = far + Vector3i(0, 0, 2), full = far - Vector3i(0, 0, 2);
  const Vector3i near = PLACE - Vector3i(0, 0, 2);
  const auto chest = [&] { return Play->Services().TileEntityManager()->GetChest<Quarvo::Chest>(UP, far); };
  Play->Set(far, Quarvo::ItemId::Chest);
  ASSERT_TRUE(chest());
  for (const auto& [place, apples] : {std::pair(full, 5), {near, 4}}) {
    Play->Set(place, Quarvo::ItemId::Chest);
    Play->Services().TileEntityManager()->GetChest(UP, place)->Add(ItemSet::GetItemClone(Apple, 0, apples), apples,
                                                                   false);
  }
  Play->Save();
  Play->Unload(far);
  // With a full table of changes the guest's deeds cannot simply be stored there. They have to
  // wait for the column itself, which is what this test is about.
  FillChanges();
  Come();
  // The host is just about to load this column for the guest, but does not have it yet. Both
  // conditions are needed, as the messages below must arrive in exactly this gap.
  ASSERT_TRUE(Until([&] { return Play->Services().Generator()->IsHeld({32, 0, UP}); }));
  ASSERT_FALSE(Play->World().GetChunk(UP, far));

  auto put = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  put.WorldPos = far;
  put.Item = DataMapper::Convert(ItemSet::GetItemClone(Dirt, 0, 3));
  // Slot 7 is asked for later. The chest was empty when it was saved, so anything in that slot can
  // only be the guest's.
  put.Item.BackpackId = 7;
  put.Count = 3;
  Send(put, GlobalTargets::Others);
  auto boat = SpawnEntityEvent::Create(GlobalTargets::OnlyServer);
  boat.IsClientSpawn = true;
  boat.Id = EntityId::Boat;
  boat.ChunkX = 32;
  boat.Position = far + Vector3i(0, 1, 0);
  boat.Guid = Guid::NewGuid();
  Send(boat);
  Change(torch, BlockData(Redstone_Torch_active, 0));
  Change(full, BlockDatas::AirBlock);
  Change(near, BlockDatas::AirBlock);
  Change(PLACE, BlockData(Glass, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; })) << "it was sent after them";
  // He leaves while his deeds are still waiting. They must not be dropped together with him.
  Guest.reset();
  ASSERT_TRUE(Until([&] { return !Sharing().GetPlayer(ID); }));
  Pass(2);
  Play->Load();
  EXPECT_TRUE(Until([&] { return chest() && chest()->GetByIndex(7); }));
  EXPECT_TRUE(Until([&] { return Play->Services().EntityLifeCycleSystem()->GetEntity(boat.Guid); }));
  ASSERT_EQ(Play->Id(torch), Redstone_Torch_active);
  const auto torches = Play->Services().TileEntityManager()->GetTileEntityManager(Redstone_Torch_active);
  // A torch consists of its block and of an entity that makes it work. If only the block were
  // written into the column, the torch would never react to anything.
  EXPECT_TRUE(torches->GetEntity(UP, torch)) << "it is only a block";
  EXPECT_EQ(Play->Id(full), Quarvo::ItemId::Air);
  // The 5 apples are from the chest in the column that was away, and the 4 from the near one. The
  // different numbers tell which of the two is missing when this fails.
  for (const int apples : {5, 4}) {
    const auto isIt = [&](const auto& item) { return item->ItemId == Apple && item->StackCount() == apples; };
    EXPECT_TRUE(std::ranges::any_of(Play->Services().DropManager()->Items(), isIt)) << apples << " lay in a dug chest";
  }
  // The record of the dug chest must be used up when its apples fall. If it stayed with the
  // column, the chest could get its contents again.
  EXPECT_FALSE(Play->World().GetChunk(UP, full)->WaitingRecords) << "it would be there twice";
}

// The host loads land for a guest who builds far from himself, but not for all of it at once, nor after a jump.
TEST_F(FriendsTest, WhatAGuestBuildsFarAwayIsInTheWorld) {
  constexpr int SIZE = 16;
  // The box begins at x = 102 and z = 12 and ends at 117 and 27. It thus touches four columns,
  // those at 96 and 112 along x and at 0 and 16 along z, and the host has to make all of them.
  const Vector3i box = PLACE + Vector3i(90, 0, 0);
  const DiffController& changes = FillChanges();
  Come();
  auto fill = WorldChangeEvent::Create(GlobalTargets::Others);
  const auto forEachCell = [&](const auto& visit) {
    // Runs through all 4096 cells, x fastest, then z, then y. Number 300 is x = 300 % 16 = 12, y =
    // 300 / 256 = 1 and z = 300 / 16 % 16 = 2.
    for (int i = 0; i < SIZE * SIZE * SIZE; ++i) visit(box + Vector3i(i % SIZE, i / SIZE / SIZE, i / SIZE % SIZE));
  };
  forEachCell([&](Vector3i cell) { fill.Changes.push_back({cell, BlockData(Stone, 0)}); });
  Send(fill, GlobalTargets::Others);
  Change(PLACE, BlockData(Glass, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; }));
  // The table was full before the guest began, so it could not take over these cells for good.
  // When its size is the same as before, they must be in the land itself, which is checked at the
  // end.
  EXPECT_TRUE(Until([&] { return changes.BlocksCount() == DiffController::MOST_BLOCKS; }));
  Pass(2);
  EXPECT_FALSE(Play->World().GetChunk(UP, box)) << "nobody sees it";

  auto everywhere = WorldChangeEvent::Create(GlobalTargets::Others);
  // One block goes into every column of two long rows, from one end of the guest's reach to the
  // other. That makes 2 * (2 * FARTHEST + 1) columns for a single message, each of which would
  // have to be made for only one block.
  for (int x = -ChunkEventController::FARTHEST; x <= ChunkEventController::FARTHEST; ++x)
    for (const int z : {-8, 8}) everywhere.Changes.push_back({{x * 16, FLOOR, z * 16}, BlockData(Stone, 0)});
  everywhere.Changes.push_back({PLACE, BlockData(Stone, 0)});
  int made = 0;
  const auto counting = Play->World().BiomeInited.Subscribe([&](Chunk&) { ++made; });
  Send(everywhere, GlobalTargets::Others);
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Stone; }));
  Pass(10);
  // What the host makes for one burst is limited by its cost. The glass that has turned to stone
  // shows that the message has been handled, and the ten ticks after it leave time for any columns
  // that would still come.
  EXPECT_LE(made, int(ChunkEventController::MOST_BUILT / ChunkEventController::COLUMN_COST));

  // The position is changed in the host's copy of the state, and so far at once that nobody could
  // have walked there. Building just after that must not make the host load land.
  Sharing().GetPlayer(ID)->Entity.GetEntity()->State().PlayerTransform.Value().Position.x += 5'000;
  Pass(20);
  Change(PLACE - Vector3i(90, 0, 0), BlockData(Stone, 0));
  Change(PLACE, BlockData(Glass, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; }));
  EXPECT_EQ(changes.BlocksCount(), DiffController::MOST_BLOCKS) << "he has jumped";

  Guest.reset();
  // The game is entered anew, so that the box can only come from what was saved and not from
  // something in memory.
  Play->ComeBack();
  Play->Stand(box - Vector3i(0, 0, 3));
  // Asking for two opposite corners waits for the first and the last of the columns.
  ASSERT_TRUE(Play->WaitFor([&] {
    return Play->World().GetChunk(UP, box) && Play->World().GetChunk(UP, box + Vector3i(SIZE - 1, 0, SIZE - 1));
  }));
  Pass(5);
  int missing = 0;
  // Counting first gives a single failure with the number of missing cells, instead of up to 4096
  // of them.
  forEachCell([&](Vector3i cell) { missing += Play->Id(cell) != Stone; });
  EXPECT_EQ(missing, 0);
}

TEST_F(FriendsTest, WhoComesBackFarAwayHasNotJumped) {
  const Vector3i place = PLACE + Vector3i(2'000, 0, 0), box = place + Vector3i(90, 0, 0);
  const DiffController& changes = FillChanges();
  // The record already holds this far place when the guest arrives. Without it, his first position
  // would be 2'000 away from the one that the host expects, which looks just like a jump, and his
  // building would then not be taken into the land.
  Play->Services().GameData()->GetPlayerData(ID)->SpawnPosition = place;
  Come(place);
  Pass(20);
  Change(box, BlockData(Stone, 0));
  Change(PLACE, BlockData(Glass, 0));
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; }));
  EXPECT_TRUE(Until([&] { return changes.BlocksCount() == DiffController::MOST_BLOCKS; }));
  Play->Stand(box + Vector3i(0, 0, 3));
  ASSERT_TRUE(Play->WaitFor([&] { return Play->World().GetChunk(UP, box) != nullptr; }));
  EXPECT_EQ(Play->Id(box), Stone);
}

// Liquids rest while a world is shared, and strangers may pour out water without end.
TEST_F(FriendsTest, OnlySoManyChangesWaitForLiquids) {
  // The water fills three columns by three, 48 * 48 cells in 61 layers, which are 140'544 cells.
  // All of them would like to flow on, and the list has to stop exactly at its limit.
  Play->Fill({-16, FLOOR, -16}, {31, FLOOR + 60, 31}, BlockData(Flowing_Water, 0));
  Play->Save();
  const auto& flows = Play->Services().GameData()->Diffs->Flows;
  EXPECT_EQ(std::ranges::count(flows, Flowing_Water, &WaitingFlow::Liquid), BaseLiquid::MOST_REMEMBERED);

  // In land that is away they still wait when the host plays alone. His own water runs on there all the same.
  const Vector3i spring(-17, FLOOR + 70, 8), beyond = spring + Vector3i(1, 0, 0);
  Play->Set(spring + Vector3i::Down, Stone);
  for (int x = -16; x <= 16; x += 16)
    for (int z = -16; z <= 16; z += 16) Play->Unload({x, 0, z});
  Sharing().SetShared(false);
  // The neighbour is away at this moment, so this flow has to be remembered. The list was full of
  // the earlier water, but the host's own has to find a place in it all the same.
  Play->Set(spring, Flowing_Water);
  Play->Tick(100);
  Play->Load();
  Play->Tick(20);
  EXPECT_EQ(Play->Id(beyond), Flowing_Water);
}

// The host puts an apple into a chest while he waits for what a guest has put there.
TEST_F(FriendsTest, WhatTheHostDoesBeforeAGuestsAnswerStays) {
  Come();
  int questions = 0;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    questions += UdpPacket(std::vector(message.RawMessage)).ReadInt64() == RequestTileEvent::UniqueTypeId;
  };
  ITileEntityManager& contents = *Play->Services().TileEntityManager();
  const auto chest = [&] { return contents.GetChest(UP, PLACE); };
  const ItemPtr dirt = ItemSet::GetItemClone(Dirt, 0, 3), apple = ItemSet::GetItemClone(Apple, 0, 1);
  const auto answer = [&](const TileEntityRecord& record) {
    auto evnt = ResponseTileEvent::Create(GlobalTargets::OnlyServer);
    evnt.X = PLACE.x, evnt.Y = PLACE.y, evnt.Z = PLACE.z;
    evnt.TileData = AsTileData(record);
    Send(evnt);
  };
  Play->Set(PLACE, Quarvo::ItemId::Chest);
  std::vector<TileEntityRecord> records;  // at the guest's: before he hears of the apple, and then
  chest()->AddByIndex(dirt, 3, 0, false);
  // Save adds to the list and does not empty it. The first record therefore knows only the dirt,
  // and the second both the dirt and the apple.
  contents.Save({0, 0, UP}, records);
  chest()->AddByIndex(apple, 1, 1, false);
  contents.Save({0, 0, UP}, records);
  ASSERT_EQ(records.size(), 2u);
  // The block stays and only its contents are forgotten. The host then finds a chest of which he
  // knows nothing, and has to ask the guest as soon as that one puts something in.
  contents.UnregisterTileEntity(UP, Play->At(PLACE), PLACE);

  auto put = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  put.WorldPos = PLACE;
  put.Item = DataMapper::Convert(dirt);
  put.Count = 3;
  Send(put, GlobalTargets::Others);
  ASSERT_TRUE(Until([&] { return questions == 1; }));
  chest()->AddByIndex(apple, 1, 1, true);
  // This answer was written before the guest heard of the apple. Taking it over would delete the
  // apple, so the host has to keep his own and ask once more.
  answer(records[0]);
  ASSERT_TRUE(Until([&] { return questions == 2; }));
  EXPECT_TRUE(chest()->GetByIndex(1));
  answer(records[1]);
  // The second answer contains both items, so now the dirt may come in without harm to the apple.
  EXPECT_TRUE(Until([&] { return chest()->GetByIndex(0) && chest()->GetByIndex(1); }));
}

// A guest fills chests with the largest things there are, where the host loads nothing or is only about to. The host
// asks for their contents, and is there before the answer.
TEST_F(FriendsTest, WhatAGuestPutsIntoAFarChestIsAskedFor) {
  ITileEntityManager& contents = *Play->Services().TileEntityManager();
  const ItemPtr sword = ItemSet::GetItemClone(Quarvo::ItemId::Diamond_Sword, 0, 1);
  // The name has thirty letters of three bytes each, and seven enchantments come on top of that.
  // With one such sword in every slot, the answer is about as large as the contents of a chest can
  // be.
  for (int letter = 0; letter < 30; ++letter) sword->ItemName += "\u4E8C";
  for (const int kind : {12, 15, 16, 17, 20, 28, 29})
    sword->ItemProperties.Enchantment.Enchantments.push_back({5, KitloCore::EnchantmentType(kind)});
  Come();
  bool isAsked = false;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    isAsked |= UdpPacket(std::vector(message.RawMessage)).ReadInt64() == RequestTileEvent::UniqueTypeId;
  };
  // The two ways lead to different columns, so that the second run does not find what the first
  // has left. The one along z is the run in which the column is still being loaded.
  for (const Vector3i way : {Vector3i(80, 0, 0), Vector3i(0, 0, 80)}) {
    const Vector3i far = PLACE + way;
    const bool isLoading = way.z != 0;
    SCOPED_TRACE(isLoading ? "while the column is being loaded" : "where nothing is loaded");
    // The host has gone to the far chest in the round before. He must come back to where PLACE is
    // loaded, since the model for the answer is filled there.
    Play->Stand(PLACE + Vector3i::Up);
    Play->Set(PLACE, Quarvo::ItemId::Chest);
    for (int slot = 0; slot < Chest::SLOTS; ++slot)
      contents.GetChest(UP, PLACE)->AddByIndex(sword->Clone(), 1, slot, false);
    std::vector<TileEntityRecord> records;
    contents.Save({0, 0, UP}, records);
    ASSERT_EQ(records.size(), 1u);
    ByteWriter place;
    place.Write(far);
    // The record was made for the chest at PLACE. Its position begins after the first byte of the
    // payload and is overwritten with the far one, so the answer seems to come from there. The
    // check below makes sure that the right bytes were hit.
    std::ranges::copy(place.Take(), records[0].Payload.begin() + 1);
    ASSERT_EQ(records[0].Place(), far);

    isAsked = false;
    // With the making of land switched off, the column stays on its way for as long as the test
    // needs. It is switched on again only when the host has heard of everything.
    Play->Services().Generator()->SetGenerationIsOn(!isLoading);
    Change(far, BlockData(Quarvo::ItemId::Chest, 0));
    auto put = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    put.WorldPos = far;
    put.Item = DataMapper::Convert(ItemSet::GetItemClone(Dirt, 0, 3));
    put.Count = 3;
    Send(put, GlobalTargets::Others);
    Change(PLACE, BlockData(Glass, 0));
    ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; })) << "it was sent last";
    Play->Services().Generator()->SetGenerationIsOn(true);
    ASSERT_TRUE(Until([&] { return isAsked; }));

    Play->Stand(far - Vector3i(0, 0, 3));
    ASSERT_TRUE(Until([&] { return Play->Id(far) == Quarvo::ItemId::Chest && contents.GetChest(UP, far); }));
    put.Item.BackpackId = 5;
    Send(put, GlobalTargets::Others);  // he goes on before he hears the question
    auto answer = ResponseTileEvent::Create(GlobalTargets::OnlyServer);
    answer.X = far.x, answer.Y = far.y, answer.Z = far.z;
    answer.TileData = AsTileData(records[0]);
    Send(answer);
    // The last slot is awaited because a truncated answer would lack just that one. After that
    // each slot has to hold the sword, also those for which the guest has sent dirt in the
    // meantime.
    EXPECT_TRUE(Until([&] { return contents.GetChest(UP, far)->GetByIndex(Chest::SLOTS - 1) != nullptr; }));
    for (int slot = 0; slot < Chest::SLOTS; ++slot) {
      const ItemPtr arrived = contents.GetChest(UP, far)->GetByIndex(slot);
      EXPECT_TRUE(arrived && arrived->IsSameItem(*sword)) << slot;
    }
  }
}

// The host keeps what a guest has put into chests of a column that is away. One of them has stood there before.
TEST_F(FriendsTest, WhoeverComesLaterFindsWhatAGuestPutIntoAFarChest) {
  const Vector3i old = PLACE, added = PLACE + Vector3i(2, 0, 0);
  const Chunk2i column(0, 0, UP);
  ITileEntityManager& contents = *Play->Services().TileEntityManager();
  DiffController& changes = *Play->Services().GameData()->Diffs;
  std::vector<TileEntityRecord> sent;
  for (const Vector3i place : {old, added}) {
    Play->Set(place, Quarvo::ItemId::Chest);
    contents.GetChest(UP, place)->Add(ItemSet::GetItemClone(Apple, 0, 5), 5, false);
  }
  contents.Save(column, sent);
  ASSERT_EQ(sent.size(), 2u);
  // The land is put back to how it was before the guest: the old chest is empty, and the added one
  // does not exist. This is what gets saved, while `sent` keeps the contents that he has given
  // them.
  contents.GetChest(UP, old)->RemoveByIndex(0, 5, false);
  Play->Set(added, BlockDatas::AirBlock);
  Play->Save();
  Play->Stand(PLACE + Vector3i(2'000, 0, 0));
  ASSERT_TRUE(Play->WaitFor([&] { return !Play->World().GetChunk(column); }));
  changes.Add(added, UP, BlockData(Quarvo::ItemId::Chest, 0));
  // The old chest needs only its contents, as its block is saved already. The added one also got
  // its block on the line above, without which the contents would belong to nothing.
  for (const TileEntityRecord& record : sent) changes.AddTile(record.Place(), AsTileData(record));

  Come(PLACE + Vector3i(100, 0, 0));
  bool hasCome = false;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    hasCome |= UdpPacket(std::vector(message.RawMessage)).ReadInt64() == ChunkDataEvent::UniqueTypeId;
  };
  // A fresh request asks for the column at 0 and 0, which is just the one that is away. The host
  // has to put the saved land and the waiting contents together before he can send it.
  Send(RequestChunkEvent::Create(GlobalTargets::OnlyServer));
  ASSERT_TRUE(Until([&] { return hasCome; }));
  NewColumn land;
  ASSERT_EQ(Play->Services().SaveManager()->ReadColumn(column)->Load(land), SerializationResult::Success);
  // The contents have to be in the saved land as well, and not only in what was sent to the guest.
  // The order in which the two chests are saved does not matter.
  EXPECT_TRUE(std::ranges::is_permutation(dynamic_cast<LivingRecords&>(*land.Records).Records->TileEntities, sent));
}

TEST_F(FriendsTest, AHostKeepsNoContentsLargerThanThereAre) {
  Come();
  std::vector<Vector3i> asked;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet(message.RawMessage);
    auto question = RequestTileEvent::Create(GlobalTargets::OnlyServer);
    if (UdpPacket(std::vector(message.RawMessage)).ReadInt64() != RequestTileEvent::UniqueTypeId) return;
    question.Deserialize(message.UserId, packet);
    asked.emplace_back(question.X, question.Y, question.Z);
  };
  const DiffController& kept = *Play->Services().GameData()->Diffs;
  // The answer that is too large is sent first. Once the second one has been kept, the first has
  // been dealt with, too, and that it is not there means that it was refused. The limit lies
  // somewhere between the two sizes.
  for (const auto& [place, size] : {std::pair(Vector3i(1000, FLOOR, 0), 70'000), {Vector3i(2000, FLOOR, 0), 60'000}}) {
    auto put = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    put.WorldPos = place;
    put.Item = DataMapper::Convert(ItemSet::GetItemClone(Dirt, 0, 3));
    put.Count = 3;
    Send(put, GlobalTargets::Others);
    // An answer only counts if the host has asked for it, so the test waits for the question about
    // this very place.
    ASSERT_TRUE(Until([&] { return std::ranges::count(asked, place) > 0; }));
    auto answer = ResponseTileEvent::Create(GlobalTargets::OnlyServer);
    answer.X = place.x, answer.Y = place.y, answer.Z = place.z;
    answer.TileData.resize(size_t(size));
    Send(answer);
  }
  EXPECT_TRUE(Until([&] { return kept.FindTile({2000, FLOOR, 0}) != nullptr; }));
  EXPECT_FALSE(kept.FindTile({1000, FLOOR, 0}));
}

TEST_F(FriendsTest, GuestsHearWhatComesOfBlowsAndSpawns) {
  Come();
  std::map<int64_t, int> heard;  // number of events of each sort
  float damage = 0;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    const int64_t kind = packet.ReadInt64();
    ++heard[kind];
    if (kind != HitEntityEvent::UniqueTypeId) return;
    HitEntityEvent hit(kind, GlobalTargets::AllClients, ReliabilityModes::ReliableOrdered, 0);
    hit.Deserialize(message.UserId, packet);
    damage = hit.Damage;
  };
  Entity* cow = Play->Spawn(EntityId::Cow, PLACE + Vector3i(2, 0, 0));
  ASSERT_TRUE(cow);
  cow->ProduceImpact(1, {0, 0, 1}, nullptr, DamageType::Blast, nullptr);
  // Exactly one message has to come of one blow. The damage is compared as well, because a guest
  // shows what he is told and cannot work it out himself.
  EXPECT_TRUE(Until([&] { return heard[HitEntityEvent::UniqueTypeId] == 1; }));
  EXPECT_EQ(damage, 1);

  constexpr int BOATS = 60;  // more than he may set out at once
  std::vector<Guid> boats;
  for (int i = 0; i < BOATS; ++i) {
    auto spawn = SpawnEntityEvent::Create(GlobalTargets::OnlyServer);
    spawn.IsClientSpawn = true;
    spawn.Id = EntityId::Boat;
    spawn.Position = PLACE;
    boats.push_back(spawn.Guid = Guid::NewGuid());
    Send(spawn);
  }
  const auto there = [&] {
    const auto isThere = [&](const Guid& boat) { return Play->Services().EntityLifeCycleSystem()->GetEntity(boat); };
    return int(std::ranges::count_if(boats, isThere));
  };
  // No request may remain without an answer. Each of the 60 boats is either in the world or has
  // been refused, and the two numbers must add up. A guest would otherwise keep a boat that exists
  // for nobody else.
  EXPECT_TRUE(Until([&] { return there() > 0 && there() + heard[DisposeEntityEvent::UniqueTypeId] == BOATS; }))
      << there() << " boats and " << heard[DisposeEntityEvent::UniqueTypeId] << " answers";
  EXPECT_LT(there(), BOATS);
}

TEST_F(FriendsTest, GuestsHearWhatAnArmorStandWears) {
  Come();
  std::vector<int32_t> pieces;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != SpawnEntityEvent::UniqueTypeId) return;
    auto spawn = SpawnEntityEvent::Create(GlobalTargets::AllClients);
    spawn.Deserialize(message.UserId, packet);
    // A stand that wears nothing may come without any list, which counts as an empty one here.
    // Without this, the last check could never see that the boots have gone.
    if (spawn.Id == EntityId::ArmorStand) pieces = spawn.AdditionalData.value_or(std::vector<int32_t>());
  };
  Entity* stand = Play->Spawn(EntityId::ArmorStand, PLACE + Vector3i(2, 0, 0));
  ASSERT_TRUE(stand);
  ItemPtr removed;
  ASSERT_TRUE(stand->UseEntityPart(Play->Give(Iron_Boots), removed, stand->Position()));
  EXPECT_TRUE(Until([&] { return pieces == std::vector{int32_t(Iron_Boots)}; }));
  // Using the stand with an empty hand at the same spot takes the boots off again. This change has
  // to be told like the first one.
  ASSERT_TRUE(stand->UseEntityPart(nullptr, removed, stand->Position()));
  EXPECT_TRUE(Until([&] { return pieces.empty(); }));
}

// A column only keeps the block of each entity, and not the pets that follow the host.
TEST_F(FriendsTest, AGuestLearnsWhoStandsWhereInHisColumn) {
  Play->Set(PLACE, Stone_Slab);
  const Entity* stand = Play->Spawn(EntityId::ArmorStand, PLACE + Vector3i(0, 1, 0));
  auto* wolf = dynamic_cast<LivingCreature*>(Play->Spawn(EntityId::Wolf, PLACE + Vector3i(2, 0, 0)));
  ASSERT_TRUE(stand && wolf);
  // With the host as its owner the wolf is one of the pets that follow him, and these are not kept
  // with the column. It has to be told separately, and so the test looks for its Guid.
  wolf->OwnerId = Play->Player().PlayerOfflineId();
  Play->Tick(20);
  Come();
  float height = 0;  // of the armour stand
  bool hasWolf = false;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    const int64_t kind = packet.ReadInt64();
    if (kind == UpdatePositionEvent::UniqueTypeId) {
      auto place = UpdatePositionEvent::Create(GlobalTargets::AllClients);
      place.Deserialize(message.UserId, packet);
      if (place.Guid == stand->Guid()) height = place.Position.y;
    } else if (kind == SpawnEntityEvent::UniqueTypeId) {
      auto spawn = SpawnEntityEvent::Create(GlobalTargets::AllClients);
      spawn.Deserialize(message.UserId, packet);
      hasWolf |= spawn.Guid == wolf->Guid();
    }
  };
  Send(RequestChunkEvent::Create(GlobalTargets::OnlyServer));
  EXPECT_TRUE(Until([&] { return hasWolf && height != 0; }));
  // The half comes from the slab under the stand. If the guest had only the block from the column,
  // he would get a whole number, and the stand would float or sink.
  EXPECT_EQ(height, float(FLOOR) + 0.5f);
  hasWolf = false;
  // The host goes to x = 28, in the column at 16. The wolf comes after him, and the guest must
  // hear of it again, because it now belongs to other land.
  Play->Stand(PLACE + Vector3i(16, 0, 0));
  EXPECT_TRUE(Until([&] { return hasWolf; })) << "it has followed its owner into the next column";
}

// An animal stops on its way when no player is near any more. Then the others must hear of that, too.
TEST_F(FriendsTest, WhoeverComesHearsTheSameGoalsAsTheOthers) {
  Come();
  auto* cow = dynamic_cast<LivingCreature*>(Play->Spawn(EntityId::Cow, PLACE + Vector3i(0, 0, 34)));
  ASSERT_TRUE(cow);
  std::vector<Engine::Vec3> goals;
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != MoveCreatureEvent::UniqueTypeId) return;
    auto move = MoveCreatureEvent::Create(GlobalTargets::AllClients);
    move.Deserialize(message.UserId, packet);
    if (move.Guid == cow->Guid()) goals.push_back(DataMapper::Convert(move.Position));
  };
  const Engine::Vec3 goal = cow->Position() + Engine::Vec3(-6, 0, 0);
  cow->MoveOnTarget(goal, false, false, 1);
  // Sends the entities of this column to the guest once more, as if he had just come. His second
  // goal must equal the first, and must not be the place at which the cow happens to be at that
  // moment.
  Sharing().EntityRpc()->SendEntities(cow->Chunk()->WorldPos(), CodePlayerId(ID).value());
  ASSERT_TRUE(Until([&] { return goals.size() >= 2; }));
  EXPECT_EQ(goals[0], goal);
  EXPECT_EQ(goals[1], goal) << "the newcomer's";
  // Nobody is near enough, so the cow stops before its goal. The last thing that the others hear
  // has to be the place where it really stands, or it would walk on at theirs.
  EXPECT_TRUE(Until([&] { return Engine::Distance(goals.back(), cow->Position()) < 0.1f; })) << "where it rests";
}

// What hatches from an egg is decided where it was thrown.
TEST_F(FriendsTest, AGuestsEggOnlyBreaksHere) {
  Come();
  auto egg = ShootEvent::Create(GlobalTargets::Others);
  egg.ItemId = Egg;
  egg.Speed = 10;
  egg.ShootPosition = {float(PLACE.x), float(FLOOR + 2), float(PLACE.z)};
  egg.ShootDirection = {0, 0, 1};
  constexpr int ENOUGH = 50;  // eggs: with so many, some would almost surely hatch
  const auto broken = [&] {
    return std::ranges::count(Play->Particles.Shown, "EggHit", &RecordingParticles::Effect::Type);
  };
  EXPECT_TRUE(Until([&, i = 0]() mutable {
    // One egg goes out in every third round, until fifty have broken. The counter belongs to the
    // condition and keeps its value, as Until calls the same object again and again.
    if (i++ % 3 == 0) Send(egg, GlobalTargets::Others);
    return broken() >= ENOUGH;
  }));
  for (const LivingCreature* creature : Play->Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
    EXPECT_NE(creature->Id(), EntityId::Chicken);
}

// The host makes damaged columns anew when he loads them. Some may be needed by a guest first.
TEST_F(FriendsTest, AGuestGetsNewLandWhereTheHostsIsDamaged) {
  // Three kinds of damage: an empty file, one that ends after 100 bytes, and one of 5000 zeros.
  // Each of them fails at another point of the reading.
  constexpr struct {
    int X;
    size_t Kept, Bytes;  // the others are zeros
  } DAMAGE[] = {{32, 0, 0}, {16, 100, 100}, {-16, 0, 5000}};
  // A change makes sure that each of these columns is written to a file at all. Columns as they
  // were made might have none.
  for (const auto& [x, kept, bytes] : DAMAGE) Play->Set(PLACE + Vector3i(x, 0, 0), Glass);
  Play->Save();
  for (const auto& [x, kept, bytes] : DAMAGE) Play->Unload(PLACE + Vector3i(x, 0, 0));
  Play->Save();
  int damaged = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(PathHelper::WorldsSavePath()))
    for (const auto& [x, kept, bytes] : DAMAGE)
      if (file.path().filename().string().starts_with("c." + std::to_string(x) + ".0")) {
        // The file is first cut to the part that is kept and then brought to its final size.
        // Enlarging a file fills the new part with zeros, so {0, 5000} leaves nothing of the old
        // contents.
        std::filesystem::resize_file(file.path(), kept);
        std::filesystem::resize_file(file.path(), bytes);
        ++damaged;
      }
  // Exactly one file for each kind of damage must have been found. Otherwise the guest would get
  // intact land, and the test would pass without having tried anything.
  ASSERT_EQ(damaged, std::ssize(DAMAGE));
  const Testing::ExpectedLog corrupted("SCS");
  Come();
  std::set<int> whole;  // columns that have come, and can be read
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    UdpPacket packet{std::vector(message.RawMessage)};
    if (packet.ReadInt64() != ChunkDataEvent::UniqueTypeId) return;
    auto evnt = ChunkDataEvent::Create(GlobalTargets::AllClients);
    evnt.Deserialize(message.UserId, packet);
    constexpr size_t HEAD = 16;  // bytes, without changes
    SafeChunkSerializer::Deserialize(std::span(evnt.Data).subspan(HEAD), {evnt.X, evnt.Z, UP});
    whole.insert(evnt.X);
  };
  for (const auto& [x, kept, bytes] : DAMAGE) {
    auto request = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
    request.X = x;
    Send(request);
  }
  Pass(10);
  Play->Services().Generator()->SetGenerationIsOn(true);
  EXPECT_TRUE(Until([&] { return whole.size() == std::size(DAMAGE); })) << whole.size();
}

// He asks before his new position has arrived.
TEST_F(FriendsTest, AGuestGetsTheLandOfAFarRespawnPointAtOnce) {
  Come();
  auto request = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
  // This is ten columns further than a guest at PLACE may usually ask for. Only the respawn point
  // in his record, set on the next line, gives him a right to it.
  request.X = (ChunkEventController::FARTHEST + 10) * 16;
  Play->Services().GameData()->GetPlayerData(ID)->RespawnPosition = {request.X, FLOOR, 0};
  int columns = 0;  // that have come to him
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    columns += UdpPacket(std::vector(message.RawMessage)).ReadInt64() == ChunkDataEvent::UniqueTypeId;
  };
  Send(request);
  EXPECT_TRUE(Until([&] { return columns == 1; }));
}

// New land that only a guest looks at is made, sent and unloaded again, with everything that he has built there.
TEST_F(FriendsTest, LandThatOnlyGuestsSeeDoesNotStay) {
  Come();
  const Chunk2i place(160, 0, UP);
  const Vector3i cell(place.Pos.x + 3, FLOOR, 3);
  int columns = 0;  // that have come to him
  Guest->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) {
    columns += UdpPacket(std::vector(message.RawMessage)).ReadInt64() == ChunkDataEvent::UniqueTypeId;
  };
  Change(cell, BlockData(Glass, 0));
  auto request = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
  // The second request, for the column at 0, is answered from land that the host has loaded
  // anyway. Both have to arrive, but only the far one may disappear afterwards.
  for (const int x : {place.Pos.x, 0}) {
    request.X = x;
    Send(request);
  }
  ASSERT_TRUE(Until([&] { return columns == 2; }));
  Pass(2);
  // The land is looked for after every single tick, since a column that comes back for only a
  // moment would be a mistake, too.
  for (int i = 0; i < 30; ++i, Pass(1)) ASSERT_FALSE(Play->World().GetChunk(place)) << "after " << i << " ticks";
  EXPECT_TRUE(Play->World().GetChunk(UP, PLACE)) << "the host stands there";
  const auto kept = Play->Services().SaveManager()->ReadColumn(place);
  ASSERT_TRUE(kept);
  NewColumn column;
  ASSERT_EQ(kept->Load(column), SerializationResult::Success);
  const int index = Native::CellIndex(3, FLOOR, 3);
  // The cells are kept in parts of 4096. The upper bits of the index choose the part, and the
  // lower twelve the cell in it: 5000 would be part 1, cell 904.
  EXPECT_EQ(column.Cells[size_t(index >> 12)][index & 4095].ItemId(), Glass);
}

// A guest has asked for land far from the host, and the shared game ends before that land is made.
TEST_F(FriendsTest, LandThatNobodyAwaitsIsLetGo) {
  Come();
  auto request = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
  request.X = 80;
  Send(request);
  const IGenerator& generator = *Play->Services().Generator();
  const Chunk2i place(request.X, request.Z, UP);
  // The host must really be holding the place for the guest before sharing ends. Otherwise there
  // is nothing to let go, and the last check would pass at once.
  ASSERT_TRUE(Until([&] { return generator.IsHeld(place); }));
  Sharing().Stop();
  EXPECT_FALSE(generator.IsHeld(place));
}

// Land is made for where somebody is, not for all the places at which he has been for a moment.
TEST_F(FriendsTest, WhoeverJumpsAboutHasLittleLandMade) {
  Come();
  const IGenerator& generator = *Play->Services().Generator();
  NetworkBehaviour& body = *Sharing().GetPlayer(ID)->Entity.GetEntity();
  // Adding 8 puts him into the middle of the column, so that no rounding moves him into a
  // neighbour. The position is written straight into the host's copy, followed by one tick.
  const auto stand = [&](int x) {  // in the middle of a column
    body.State().PlayerTransform.Value().Position = Engine::Vec3(float(x + 8), float(FLOOR), 8);
    Play->Tick();
    return Chunk2i(x, 0, UP);
  };
  for (int x = 0; x < 50 * 16; x += 16) {  // a fast flight
    // With the call on the next line he spends 13 ticks in each column of 16 cells, which is about
    // 25 cells in a second at 20 ticks. That is fast, but he is still flying and not jumping, so
    // each column must be there in time.
    for (int i = 0; i < 12; ++i) stand(x);
    ASSERT_TRUE(generator.IsHeld(stand(x)) && Play->World().GetChunk(Chunk2i(x, 0, UP))) << x;
  }

  int made = 0;
  const auto counting = Play->World().BiomeInited.Subscribe([&](Chunk&) { ++made; });
  constexpr int SECONDS = 10, TICKS = 20;
  // Now he is in another place at every tick, 1'600 cells further on. These are 200 places in ten
  // seconds, and only a small number for each second may be made. One second more is granted for
  // the one that has just begun.
  for (int i = 0; i < SECONDS * TICKS; ++i) stand(10'000 + i * 1'600);
  EXPECT_LE(made, (SECONDS + 1) * ChunkEventController::MOST_FOR_JUMPERS);
  const int there = Play->World().GetAllChunksCount();
  for (int i = 0; i < 2 * TICKS; ++i) stand(0);
  EXPECT_TRUE(generator.IsHeld({0, 0, UP})) << "he has come to rest";
  // When he has rested for two seconds, the land from his jumps must have gone or never have piled
  // up. A hundred columns more than at rest would mean that it stays.
  EXPECT_LT(there, Play->World().GetAllChunksCount() + 100) << "what he has left stays";
}

TEST_F(FriendsTest, NobodyWaitsForTheLandOfSomebodyWhoAsksForMuch) {
  Come();
  MadePlayer greedy({.Port = Relay.Port(),
                     .UserId = 555'555'555,
                     .RoomId = Guid(Sharing().RoomId()),
                     .PlayerId = DecodePlayerId(555'555'555),
                     .Center = {float(PLACE.x), float(PLACE.y), float(PLACE.z)}});
  int columns = 0, columnsOfGreedy = 0;
  const auto count = [](int& number) {
    return [&number](const KitloCore::Peer2PeerMessage& message) {
      number += UdpPacket(std::vector(message.RawMessage)).ReadInt64() == ChunkDataEvent::UniqueTypeId;
    };
  };
  Guest->OnHeard = count(columns);
  greedy.OnHeard = count(columnsOfGreedy);
  // Until only updates the guest of the fixture. The second player is not known to it, so he needs
  // an update in each round here, or he would never hear anything.
  const auto until = [&](const std::function<bool()>& test) {
    return Until([&] {
      greedy.Update();
      return test();
    });
  };
  ASSERT_TRUE(until([&] { return greedy.IsInRoom(); }));
  auto greeting = HandshakeEvent::Create(GlobalTargets::OnlyServer);
  greeting.UserId = DecodePlayerId(555'555'555);
  UdpPacket packet(greeting.GetDataLength());
  greeting.Serialize(packet);
  greedy.Send(packet.Take(), GlobalTargets::OnlyServer);
  ASSERT_TRUE(until([&] { return Sharing().GetPlayer(greeting.UserId) != nullptr; }));

  constexpr int MANY = 100;
  const auto ask = [&](int64_t who, int number) {
    auto request = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
    request.RaisedBy = who;
    // The hundred requests of the greedy one form a square of ten by ten columns, from -12 to -3
    // in both directions. The other guest asks for number 110, which is column -12 and -1, so
    // nobody else has asked for it.
    request.X = (number % 10 - 12) * 16;
    request.Z = (number / 10 - 12) * 16;
    Sharing().ServerRpc()->GlobalCallbacks::Chunk.OnEvent(request);
  };
  // All requests are given to the host before the next tick, and the one of the modest guest comes
  // last. If they were answered strictly in turn, he would have to wait for a hundred others.
  for (int i = 0; i < MANY; ++i) ask(555'555'555, i);
  ask(CodePlayerId(ID).value(), MANY + 10);
  ASSERT_TRUE(until([&] { return columns == 1; }));
  EXPECT_LT(columnsOfGreedy, MANY);
  EXPECT_TRUE(until([&] { return columnsOfGreedy == MANY; })) << "he gets all in the end";
}

TEST_F(FriendsTest, ArrowsMayHurtMoreAtOnceThanBlows) {
  Come();
  // One herd is hit with arrows and a new one with blows. Each of the nine cows stands in a cell
  // of its own and gets a single hit of 1, all within the same frame.
  for (const DamageType type : {DamageType::PlayerProjectile, DamageType::Player}) {
    std::vector<DamageableEntity*> herd;
    for (int i = 0; i < 9; ++i)
      herd.push_back(dynamic_cast<DamageableEntity*>(Play->Spawn(EntityId::Cow, PLACE + Vector3i(i % 3, 0, i / 3))));
    const float health = herd.front()->CurHealth();
    for (const DamageableEntity* cow : herd) {
      auto hit = HitEntityEvent::Create(GlobalTargets::Others);
      hit.Guid = cow->Guid();
      hit.Damage = 1;
      hit.DamageType = type;
      hit.RaisedBy = CodePlayerId(ID).value();
      static_cast<ILumvexMessageListener<HitEntityEvent>&>(*Sharing().EntityRpc()).OnEvent(hit);
    }
    Play->Tick(20);
    const auto hurt = std::ranges::count_if(herd, [&](const auto* cow) { return cow->CurHealth() < health; });
    // All nine may be hurt by arrows, since several can land at once. Of the blows only MOST_BLOWS
    // count, as nobody strikes so often in one moment.
    EXPECT_EQ(hurt, type == DamageType::Player ? EntityCallbacks::MOST_BLOWS : 9);
  }
}

TEST_F(FriendsTest, NonsenseHurtsNobody) {
  Come();
  Play->Set(PLACE, Glass);
  const Testing::ExpectedLog refused("Message of another player"), unheard("Can't find listener");
  auto greeting = HandshakeEvent::Create(GlobalTargets::OnlyServer);
  greeting.UserId = ID;
  // A device reports a class that does not exist. The host works out from it how many entities may
  // come, and must still get a number above zero in the end.
  greeting.Performance = KitloCore::DevicePerformance(-7);
  Send(greeting);
  // The seed is fixed, so each run sends the same messages, and a failure can be repeated.
  std::mt19937 random(7);
  for (int i = 0; i < 3000; ++i) {
    std::vector<uint8_t> event(8 + random() % 90);
    // About two of three bytes are zero. Purely random bytes would nearly always give absurd
    // lengths and be refused at the first field, whereas with many zeros some of the events can be
    // read further.
    for (size_t j = 8; j < event.size(); ++j) event[j] = random() % 3 ? 0 : uint8_t(random());
    // The first eight bytes are the type of the event. Seven of them stay zero, and the last one
    // chooses a number from 1 to 21.
    event[7] = uint8_t(1 + random() % 21);  // which event it is
    Guest->Send(std::move(event), GlobalTargets::Others);
    if (i % 50 == 0) Pass(1);
  }
  // Both kinds of complaint must have been heard, which shows that the messages got as far as the
  // host, and that some of them could even be read.
  ASSERT_TRUE(Until([&] { return refused.Count() > 0 && unheard.Count() > 0; }));
  Pass(40);
  EXPECT_TRUE(Sharing().IsHost());
  EXPECT_GT(Sharing().MaxEntitiesToSpawn(), 0);
  EXPECT_EQ(Play->Id(PLACE), Glass);
}

// The relay has gone, and something else takes its port that never answers. The host ends that attempt, and opens his
// world again when the relay is back.
TEST_F(FriendsTest, AHostFindsHisRelayAgain) {
  const int port = Relay.Port();
  Sharing().CreateClientPlayer(ID);  // his world is still loading
  Relay.Stop();
  ASSERT_TRUE(Until([&] { return !Sharing().Network().IsRunning(); }));
  EXPECT_FALSE(Sharing().GetPlayer(ID)) << "he has lost the host, too";
  {
    // The socket lives only in this block. Its end closes it, and only then can the relay take the
    // same port again below.
    const KitloCore::Socket silent(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const sockaddr_in here = KitloCore::ResolveAddress("127.0.0.1", port);
    constexpr int YES = 1;
    // The old relay's connections may still linger on this port for a while, and binding to it
    // would then fail without this option.
    setsockopt(silent.Handle(), SOL_SOCKET, SO_REUSEADDR, &YES, sizeof YES);
    ASSERT_EQ(bind(silent.Handle(), reinterpret_cast<const sockaddr*>(&here), sizeof here), 0);
    // The system completes connections to a listening socket even if nobody accepts them. The host
    // therefore believes that he is connected, and has to notice by himself that no answer ever
    // comes.
    ASSERT_EQ(listen(silent.Handle(), 1), 0);
    ASSERT_TRUE(Until([&] { return Sharing().Network().IsConnected(); }));
    EXPECT_TRUE(Until([&] { return !Sharing().Network().IsRunning(); }));
    // He stays the host although there is nobody to serve, and nothing of the failed attempt may
    // be left over that the next one would stumble upon.
    EXPECT_TRUE(Sharing().IsHost());
    EXPECT_FALSE(Sharing().ServerRpc());
  }
  Relay.Start("127.0.0.1", port);
  ASSERT_TRUE(Until([&] { return Sharing().Network().ConnectionId() != 0; }));
  Come();
  Change(PLACE, BlockData(Glass, 0));
  EXPECT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; }));
  auto line = ChatMessageEvent::Create(GlobalTargets::Others);
  line.Message = "Hello again";
  line.Sender = ID;
  Send(line, GlobalTargets::Others);
  const ChatManager& chat = *Play->Services().Network()->ChatManager();
  EXPECT_TRUE(Until([&] { return chat.GetMessages(1).find("Hello again") != std::string::npos; }));
}

// Most who set up a relay mistype its address first, or find its port closed.
TEST_F(FriendsTest, AHostWhoseRelayDoesNotAnswerReadsSoOnceAndIsOpenWhenItDoes) {
  const auto isTold = [this] { return Play->HasNoticed(UIElement::NoServerMessage); };
  const int port = Relay.Port();
  Relay.Stop();
  ASSERT_TRUE(Until([&] { return !Sharing().Network().IsRunning(); }));
  Play->Tick(100);
  // He loses a relay that he had already reached, so its address is right. For that he must not
  // get the message that is meant for a wrong one.
  EXPECT_FALSE(isTold()) << "he had reached it";
  // Sharing the world anew begins a new attempt, and the message may come again then. Within one
  // attempt it comes only once, and so the list of screens is cleared after the first and stays
  // empty for a hundred ticks.
  for (const bool isAgain : {false, true}) {
    Sharing().SetShared(false);
    Play->Screens.clear();
    Sharing().SetShared(true);
    ASSERT_TRUE(Until(isTold)) << isAgain;
    Play->Screens.clear();
    Play->Tick(100);
    EXPECT_FALSE(isTold()) << isAgain;
  }
  Relay.Start("127.0.0.1", port);
  EXPECT_TRUE(Until([&] { return !Sharing().Invitation().empty(); }));
  EXPECT_FALSE(isTold());
}

// Each time he loses his link he has two whole minutes to come back.
TEST_F(FriendsTest, WhoeverIsGoneIsGivenUpAfterTwoMinutes) {
  struct Listener final : DisconnectTask::IDisconectTaskCallbackListener {
    void OnDisconnectTaskCompleted() override { ++Calls; }
    int Calls = 0;
  } listener;
  constexpr int SECOND = 20;
  DisconnectTask task(&listener);
  task.OnDisconnected();
  Play->Tick(10 * SECOND);
  // The first ten seconds without a link must not count any more after this. Otherwise the 115
  // seconds further below would bring the sum to 125, and he would be given up too early.
  task.OnConnected();
  Play->Tick(10 * SECOND);
  task.OnDisconnected();
  Play->Tick(115 * SECOND);
  EXPECT_EQ(listener.Calls, 0);
  // Now the second break has lasted 115 + 10 = 125 seconds. That is more than two minutes, and the
  // listener has to hear of it once.
  Play->Tick(10 * SECOND);
  EXPECT_EQ(listener.Calls, 1);
  EXPECT_THROW(DisconnectTask(nullptr), std::invalid_argument);
}

}  // namespace
}  // namespace Qel::Quarvo::FriendsCases
