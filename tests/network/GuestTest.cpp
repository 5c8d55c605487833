// A guest in the world of a host who exists only on the wire: he may be slow, wrong, or a liar.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <filesystem>
#include <map>
#include <mutex>
#include <random>
#include <thread>

#include "blocks/Block.h"
#include "engine/platform/Files.h"
#include "engine/platform/Screen.h"
#include "engine/platform/ports/SystemPorts.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Conversions.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/Furnace.h"
#include "network/relay/Host.h"
#include "network/session/Peer2PeerManager.h"
#include "network/sync/ChunkEventController.h"
#include "network/wire/LumvexEvents.h"
#include "network/wire/PlayerState.h"
#include "persistence/ISavedColumn.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/records/WorldSerializer.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISaveManager.h"
#include "shell/records/EntityData.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "tools/standin/MadePlayer.h"
#include "ui/framework/UIManager.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/NewColumn.h"
#include "world/records/DataMapper.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::GuestCases {
namespace {

using enum KitloCore::ItemId;
using KitloCore::Peer2PeerMessage;
using Tools::MadePlayer;
using Bytes = std::vector<uint8_t>;

// Puts a real guest's game opposite a host who is only a script, with a relay on the local machine
// between them. In the GuestTest cases the test thread alone steps the guest's game, through
// Until, while the Company thread updates the host and a possible third player, with Lock between
// the two threads. A typical case joins the room, is served the world record and the columns by
// Answer, sends events with Say, and runs frames until the guest's game shows the effect. What the
// guest says in turn is collected by Answer or by a handler of the case. The GuestWithoutHost
// cases do without this fixture and give TestPlay a fixed relay address instead.
constexpr int FLOOR = TestPlay::GROUND + 1;
// One above TestPlay::GROUND, so on flat land it is the first free cell over the ground. It lies
// in column (0, 0), the one that Column takes from Home and not from Land, so a case can prepare
// what the guest finds here.
constexpr Vector3i PLACE{12, FLOOR, 12};
constexpr auto UP = DimensionType::Upper;
const Guid ROOM("00112233-4455-6677-8899-aabbccddeeff");

// The packet is made exactly as long as GetDataLength says before Serialize fills it, so the two
// must agree. The bytes begin with the 64-bit kind of the event, which Answer reads first and
// which the case with the false host leaves alone.
template <class Event>
Bytes Wire(const Event& event) {
  UdpPacket packet(event.GetDataLength());
  event.Serialize(packet);
  return packet.Take();
}

// Holds one guest's game, a relay and a scripted host, ready in the menu and in the room when a
// case begins. The host's world is made of the guest's own flat land, kept as bytes in Land, Home
// and World. A case may replace these bytes before a join to change what the host serves, and
// replace OnHeard to change how he reacts.
class GuestTest : public testing::Test {
 protected:
  // The order matters: the relay has to run before the game is given its port, and the land and
  // the record have to be read while the guest's own world is still open. Company starts last,
  // since it uses Host at once.
  GuestTest() {
    // Port 0 lets the system choose a free one, so runs side by side do not collide. Relay.Port()
    // then tells which it was.
    Relay.Start("127.0.0.1", 0);
    Play.emplace(TestPlay::Options{.GameType = KitloCore::GameType::Creative,
                                   .Relay = "127.0.0.1:" + std::to_string(Relay.Port())});
    // Flat land is the same everywhere, and so the host's world may look like the guest's own.
    Land = Home = Services().SaveManager()->ReadColumn(Chunk2i(0, 0, UP))->File();
    // CopyFor makes the record as it is meant for this one user. Answer sends the serialized bytes
    // whenever a guest shakes hands.
    GameData world = Services().GameData()->CopyFor(Sharing().UserId());
    World = WorldSerializer::Serialize(world);
    Play->Game().Leave();
    // Taken after Leave, so that whatever leaving writes to disk already belongs to the picture
    // with which later ones are compared.
    Own = Worlds();
    Host = Made(HOST, true);
    // The host speaks on while a frame of the guest's game takes long.
    Company = std::jthread([this](const std::stop_token& end) {
      for (; !end.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
        std::lock_guard lock(Lock);
        if (!IsHostSilent) Host->Update();
        if (Other) Other->Update();
      }
    });
    // Both must be there before a case starts: a guest who joined earlier might find no host in
    // the room, and one who is still leaving his own world is not yet in the menu.
    EXPECT_TRUE(Until([&] { return IsInRoom(*Host) && IsInMenu(); }));
  }
  // The game goes first, while relay and host can still hear its last words. Assigning an empty
  // jthread asks the old one to stop and joins it, so nobody updates Host and Other when the
  // members are destroyed afterwards.
  ~GuestTest() override {
    Play.reset();
    Company = {};
    Relay.Stop();
  }

  IServiceLocator& Services() { return Play->Services(); }
  Peer2PeerManager& Sharing() { return *Services().Network()->Peer2PeerManager(); }

  // The id has to be one that CodePlayerId accepts, because value() is taken without asking. Only
  // a host gets a handler; another guest hears events without reacting until a case gives him one.
  std::unique_ptr<MadePlayer> Made(const std::string& id, bool isHost) {
    auto made = std::make_unique<MadePlayer>(MadePlayer::Options{.Port = Relay.Port(),
                                                                 .UserId = CodePlayerId(id).value(),
                                                                 .RoomId = ROOM,
                                                                 .IsHost = isHost,
                                                                 .PlayerId = id,
                                                                 .Center = {20, FLOOR, 20},
                                                                 .Radius = 1});
    if (isHost) made->OnHeard = [this](const Peer2PeerMessage& message) { Answer(message); };
    return made;
  }

  // The relay takes its own time, whatever the clock of the game does.
  bool Until(const std::function<bool()>& test) {
    for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(120); !test();) {
      if (std::chrono::steady_clock::now() > end) return false;
      Play->Game().Run();
      if (Sharing().IsJoining()) std::this_thread::sleep_for(std::chrono::milliseconds(2));  // so the host can answer
    }
    return true;
  }
  // Counts by the calls of the test: Pass(3) sees 3, 2 and 1, runs a frame after each, and stops
  // at 0. Zero or less runs none. The time limit of Until holds here too, and its result is
  // dropped.
  void Pass(int frames) {
    Until([&] { return frames-- <= 0; });
  }
  // MenuInjected alone is not enough, since a change of scene may still be going on.
  bool IsInMenu() { return Services().MenuInjected() && !Services().IsSwitching(); }
  // Goes on until the chunk with PLACE is there, so that cases can build and look there at once.
  // It does not wait for the whole world; cases that need the player in it wait for IsWorldBuilded
  // as well. World() is asked only once the game is there.
  bool Join() {
    return Sharing().Join(ROOM.ToString()) &&
           Until([&] { return Services().GameInjected() && Services().World()->GetChunk(UP, PLACE); });
  }

  // Plays the host: it answers handshakes and requests for columns, and notes the rest for the
  // cases. It takes no lock and calls Host->Send instead of Say, because Company already holds
  // Lock around Host->Update, and one thread may not lock a std::mutex twice.
  void Answer(const Peer2PeerMessage& message) {
    UdpPacket packet{Bytes(message.RawMessage)};
    const int64_t kind = packet.ReadInt64();
    // The world goes out as the bytes that World holds at this moment, so a case changes it before
    // the guest joins. The difficulty travels beside the record and not in it.
    if (kind == HandshakeEvent::UniqueTypeId) {
      auto answer = GameDataEvent::Create(message.UserId);
      answer.Data = World;
      answer.Difficulty = KitloCore::LevelDifficulty::Hard;
      Host->Send(Wire(answer), GlobalTargets::Everyone, message.UserId);
    }
    if (kind == WorldChangeEvent::UniqueTypeId) {
      auto change = WorldChangeEvent::Create(GlobalTargets::Others);
      change.Deserialize(message.UserId, packet);
      // Only the last block at each place is kept. A cell that got sand and was then emptied reads
      // Air.
      for (const ChangeData& cell : change.Changes) Heard[cell.WorldPos] = cell.Block.ItemId();
    }
    if (kind == UpdateTileEntityEvent::UniqueTypeId) {
      auto moved = UpdateTileEntityEvent::Create(GlobalTargets::Others);
      moved.Deserialize(message.UserId, packet);
      // Counts are added with their sign. Two diamonds told as -2 and later as +2 leave 0, so a
      // case can see that one message has cancelled another.
      Moved[{BackpackEventType(moved.EventType), moved.Item.ItemId}] += moved.Count;
    }
    // Once set, the flag stays until a case puts it back, so a request cannot slip by between two
    // looks.
    IsAskedForContents |= kind == RequestTileEvent::UniqueTypeId;
    if (kind != RequestChunkEvent::UniqueTypeId) return;
    RequestChunkEvent request(kind, GlobalTargets::OnlyServer, ReliabilityModes::ReliableOrdered, 0);
    request.Deserialize(message.UserId, packet);
    // The prepared events go out in their order right before column (0, 0), and once only:
    // exchange leaves an empty list behind, so a second request for the column brings the column
    // alone.
    if (request.X == 0 && request.Z == 0)
      for (Bytes& event : std::exchange(BeforeHome, {}))
        Host->Send(std::move(event), GlobalTargets::Everyone, message.UserId);
    Host->Send(Wire(Column(request.X, request.Z)), GlobalTargets::Everyone, message.UserId);
  }
  // Makes any column of the host's world out of two files. Both were saved as column (0, 0) and
  // are read as such, then ColumnSave gives them the place that was asked for: a request for (1,
  // 0) gets Land, moved to (1, 0). The game's own ChunkEventController packs the result, so the
  // guest unpacks what a real host would send.
  ChunkDataEvent Column(int x, int z) const {
    const Chunk2i place(x, z, UP);
    auto column = ChunkDataEvent::Create(GlobalTargets::AllClients);
    column.X = x;
    column.Z = z;
    // Home and Land are the same bytes until a case replaces Home.
    const Bytes& file = place == Chunk2i(0, 0, UP) ? Home : Land;
    const ColumnSave land(SafeChunkSerializer::Deserialize(file, Chunk2i(0, 0, UP)), place);
    column.Data = ChunkEventController::GetBinaryChunkInternal(place, {}, SafeChunkSerializer::Serialize(land));
    return column;
  }

  // Takes Lock itself, so it must not be called by someone who already has it. The same goes for
  // Say.
  bool IsInRoom(const MadePlayer& made) {
    std::lock_guard lock(Lock);
    return made.IsInRoom();
  }
  // Several calls in a row send in that order. Cases rely on this when a later event shows that
  // the earlier ones have arrived.
  void Say(MadePlayer& made, Bytes event) {
    std::lock_guard lock(Lock);
    made.Send(std::move(event), GlobalTargets::Others);
  }
  template <class Event>
  void Say(const Event& event) {
    Say(*Host, Wire(event));
  }
  // Each call makes a new Guid, so a case that spawns several entities can tell them apart. An
  // answer to something the guest has set out himself has to share its Guid with the guest's
  // entity instead.
  static SpawnEntityEvent Spawned(EntityId id) {  // at PLACE
    auto spawn = SpawnEntityEvent::Create(GlobalTargets::AllClients);
    spawn.Guid = Guid::NewGuid();
    spawn.Id = id;
    spawn.Position = PLACE;
    return spawn;
  }
  static UpdateTileEntityEvent Fallen(ItemId id, int count) {  // at PLACE, out of a chest
    auto fall = UpdateTileEntityEvent::Create(GlobalTargets::Others);
    fall.WorldPos = PLACE;
    fall.EventType = int32_t(BackpackEventType::Fall);
    fall.Item = DataMapper::Convert(ItemSet::GetItemClone(id, 0, count));
    fall.Count = count;
    return fall;
  }
  // Writes the number of records, then for each its block as 16 bits, the length of its payload as
  // 32 bits, and the payload. The records are those that TileEntityManager saves for the whole
  // column, so both halves of a double chest travel together although the event names PLACE alone.
  void SendContents(const std::vector<TileEntityRecord>& records) {  // of the block at PLACE, from the host
    ByteWriter contents;
    contents.Write(int32_t(records.size()));
    for (const TileEntityRecord& record : records) {
      contents(int16_t(record.Block), int32_t(record.Payload.size()));
      contents.WriteBytes(record.Payload);
    }
    auto whole = ResponseTileEvent::Create(GlobalTargets::AllClients);
    whole.X = PLACE.x, whole.Y = PLACE.y, whole.Z = PLACE.z;
    whole.TileData = contents.Take();
    Say(whole);
  }
  // Returns as soon as the event is sent. The guest has the entity some frames later, so callers
  // wait until GetEntity finds it.
  Guid HostSpawns(EntityId id) {
    const SpawnEntityEvent spawn = Spawned(id);
    Say(spawn);
    return spawn.Guid;
  }
  // Waits until the guest's world shows the block, so what comes next in a case can build on it.
  // ASSERT_TRUE leaves only this method: after a failed wait the case is marked as failed but runs
  // on.
  void Change(Vector3i place, ItemId id) {
    auto change = WorldChangeEvent::Create(GlobalTargets::AllClients);
    change.Changes = {{place, BlockData(id, 0)}};
    Say(change);
    ASSERT_TRUE(Until([&] { return Play->Id(place) == id; }));
  }

  // All that the guest's own worlds hold on disk; a copy of the host's would be among them.
  static std::map<std::string, std::string> Worlds() {
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(PathHelper::WorldsSavePath()))
      if (const std::string path = entry.path().string(); path.find('$') != path.npos)
        files[path] = entry.is_regular_file() ? Engine::Files::ReadText(path).value_or("unreadable") : "folder";
    return files;
  }

  const std::string HOST = DecodePlayerId(987'654'321);
  Quarvo::Relay::Host Relay;
  std::optional<TestPlay> Play;
  std::unique_ptr<MadePlayer> Host, Other;
  std::mutex Lock;                             // guards both players, and what the host answers and hears
  std::unordered_map<Vector3i, ItemId> Heard;  // the guest's changes of blocks
  std::map<std::pair<BackpackEventType, ItemId>, int> Moved;  // pieces of which he has told
  std::jthread Company;
  Bytes Land, Home, World;        // Home: the column with PLACE
  std::vector<Bytes> BeforeHome;  // events that the host sends right before that column
  bool IsAskedForContents = false;
  bool IsHostSilent = false;  // nothing comes from him, and nothing reaches him
  // What Worlds gave before the guest met the host. Cases with false or broken data compare it
  // with the disk at their end.
  std::map<std::string, std::string> Own;
};

// Another guest has the folder of which his is a copy, and so his id.
TEST_F(GuestTest, WhoseIdIsTakenComesInWithAnother) {
  // Kept before joining, because the session's id is expected to change on the way in.
  const std::string id = Sharing().UserId();
  auto other = Made(id, false);
  {
    // Company looks at this pointer on every turn, so it is set under Lock. The player is made
    // before that, outside it.
    std::lock_guard lock(Lock);
    Other = std::move(other);
  }
  // The other one has to be in the room first, or the id would not yet be taken when the guest
  // comes.
  ASSERT_TRUE(Until([&] { return IsInRoom(*Other); }));
  ASSERT_TRUE(Sharing().Join(ROOM.ToString()));
  ASSERT_TRUE(Until([&] {
    if (Sharing().IsJoining())
      std::this_thread::sleep_for(std::chrono::milliseconds(10));  // the relay has its own clock
    return Services().GameInjected();
  }));
  // The session and the player in the world must agree on the new id, and the one who came first
  // must keep his place.
  EXPECT_NE(Sharing().UserId(), id);
  EXPECT_EQ(Play->Player().PlayerId(), Sharing().UserId());
  EXPECT_TRUE(IsInRoom(*Other));
  EXPECT_TRUE(Until([&] { return Play->HasNoticed(UIElement::AboutNickNameMainMenu); }));
}

TEST_F(GuestTest, TheHostsDifficultyHoldsWhileTheGuestIsThere) {
  const IGameSettings& settings = *Services().GameSettings();
  const KitloCore::LevelDifficulty own = settings.Difficulty();
  // Without a difference, the check after Leave could not tell the guest's own setting from one
  // the host has left behind.
  ASSERT_NE(own, KitloCore::LevelDifficulty::Hard);
  auto change = GameSettingsChangeEvent::Create(GlobalTargets::AllClients);
  change.Difficulty = KitloCore::LevelDifficulty::Hard;
  change.AlwaysDay = true;
  {
    std::lock_guard lock(Lock);  // sent before the guest has the world, and while he loads it
    // The first message from the guest gets three things in a row: the settings, what Answer
    // sends, and the settings again. Later ones get only Answer. The flag lives in the handler,
    // which is why the lambda is mutable.
    Host->OnHeard = [this, told = Wire(change), isGreeting = true](const Peer2PeerMessage& message) mutable {
      if (isGreeting) Host->Send(told, GlobalTargets::Everyone, message.UserId);
      Answer(message);
      if (std::exchange(isGreeting, false)) Host->Send(told, GlobalTargets::Everyone, message.UserId);
    };
  }
  ASSERT_TRUE(Join());
  EXPECT_TRUE(settings.AlwaysDay());
  EXPECT_EQ(settings.Difficulty(), KitloCore::LevelDifficulty::Hard);
  // The host's settings were only lent. On leaving, the difficulty goes back to what it was and
  // the endless day ends.
  Play->Game().Leave();
  EXPECT_EQ(settings.Difficulty(), own);
  EXPECT_FALSE(settings.AlwaysDay());
}

// The visits build on each other. The first leaves \"Hut\", renamed to \"House\", and no
// \"Mistake\", which is removed at once; the second finds \"House\" and adds \"Mine\"; the third
// finds both. So adding, removing and renaming must each outlast a visit.
TEST_F(GuestTest, HisOwnPlacesAreThereWhenHeComesBack) {
  const auto mark = [this](const char* name) {
    const auto place = std::make_shared<PositionMarker>(PositionMarker{.Name = name});
    EXPECT_TRUE(Services().PositionMarkerManager()->Add(UP, place));
    return place;
  };
  const auto names = [this] {
    std::string all;
    // Puts a space after each name, so one string checks the names, their number and their order.
    for (const auto& place : Services().PositionMarkerManager()->Markers(UP)) all += place->Name + " ";
    return all;
  };
  ASSERT_TRUE(Join());
  const auto hut = mark("Hut");
  EXPECT_TRUE(Services().PositionMarkerManager()->TryRemove(UP, mark("Mistake")));
  hut->UpdateName("House");
  Services().PositionMarkerManager()->Update(UP, hut);
  Play->Game().Leave();
  ASSERT_TRUE(Join());
  EXPECT_EQ(names(), "House ");
  mark("Mine");
  Play->Game().Leave();
  ASSERT_TRUE(Join());
  EXPECT_EQ(names(), "House Mine ");
  Play->Game().Leave();

  // Host, room and land stay the same and only WorldId goes up by one. The places must therefore
  // hang on the id of the world, or the guest would see \"House Mine \" in a world where he has
  // never been.
  GameData other;  // the same land, but another world of this host
  WorldSerializer::Deserialize(World, other);
  ++other.WorldData.WorldId;
  World = WorldSerializer::Serialize(other);
  ASSERT_TRUE(Join());
  EXPECT_EQ(names(), "");
}

// The host saves the guest's backpack, but hears of eight quick slots only.
TEST_F(GuestTest, HisNinthQuickSlotShowsTheSameStackWhenHeComesBack) {
  // Slots are counted from 0, so 8 is the ninth. EQUAL and SHOWN are two places in the backpack
  // that hold the same five pieces of glass: finding the stack again by its kind alone could end
  // at 20 instead of 21.
  constexpr int NINTH = 8, EQUAL = 20, SHOWN = 21;
  using Record = KitloCore::PlayerData;
  struct Case {
    const char* Saved;
    // Changes the record as if the host had saved something else since. The stack at SHOWN is the
    // last in the list, so pop_back and back() reach it.
    void (*Change)(Record&);
    int Shows;  // the place in the backpack
  };
  constexpr Case CASES[] = {
      {"as he left it", [](Record&) {}, SHOWN},
      {"without that stack", [](Record& r) { r.InventoryItems.pop_back(); }, -1},
      {"with another one in its place", [](Record& r) { r.InventoryItems.back().ItemId = Stone; }, -1},
      {"with that stack in another quick slot", [](Record& r) { r.HotbarIds[3] = SHOWN; }, -1},
  };
  // Each case starts from this record. Otherwise the player whom the last case put into World
  // would come along.
  const Bytes fresh = World;
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Saved);
    World = fresh;
    ASSERT_TRUE(Join());
    // The player is put into the world only when it is built, and his backpack is filled next.
    ASSERT_TRUE(Until([&] { return Services().World()->IsWorldBuilded(); }));
    for (const int place : {EQUAL, SHOWN})
      Play->Player().Backpack()->AddByIndex(ItemSet::GetItemClone(Glass, 0, 5), 5, place, false);
    // Empties the bar first, so that the ninth slot is the only one that points to a stack.
    Play->Player().Hotbar()->ClearSlots();
    Play->Player().Hotbar()->SetInSlot(Play->Player().Backpack()->GetByIndex(SHOWN), NINTH);
    // The record is brought up to date and copied while he is still there, since Leave ends this
    // game.
    Play->Player().SavePlayer();
    Record saved = Play->Player().PlayerData();
    ASSERT_EQ(saved.HotbarIds.size(), size_t(NINTH + 1));
    Play->Game().Leave();

    // Takes the ninth slot out, which leaves the eight of which the host knows. What the slot
    // shows on the next visit must then come from the guest's own memory, checked against the
    // backpack he is given.
    saved.HotbarIds.pop_back();
    c.Change(saved);
    GameData world;
    WorldSerializer::Deserialize(fresh, world);
    world.SetPlayerData(std::make_shared<Record>(saved));
    World = WorldSerializer::Serialize(world);
    ASSERT_TRUE(Join());
    const Hotbar& hotbar = *Play->Player().Hotbar();
    // Expected is 21 when all is as he left it, and -1 when the stack is missing, has become
    // stone, or already shows in slot 3. The next check sees that the host's own slots win: slot 3
    // keeps whatever the record says.
    EXPECT_EQ(hotbar.GetIdInSlot(NINTH), c.Shows);
    EXPECT_EQ(hotbar.GetIdInSlot(3), saved.HotbarIds[3]);
    Play->Game().Leave();
  }
}

TEST_F(GuestTest, AFurnaceKeepsWhatItHoldsWhenTheHostLightsIt) {
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Furnace);
  // Asked for anew each time and not kept, because a change of the block might replace what stands
  // there.
  const auto furnace = [&] { return Services().TileEntityManager()->GetFurnace(UP, PLACE); };
  furnace()->PushIngredient(ItemSet::GetItemClone(Iron_Ore, 0, 5), 5);
  // A burning furnace is another block, so the host's change looks like a replacement. The five
  // pieces of ore have to survive it in both directions, lit and put out.
  for (const ItemId looks : {Burning_Furnace, ItemId::Furnace}) {
    Change(PLACE, looks);
    ASSERT_TRUE(furnace()->Ingredient());
    EXPECT_EQ(furnace()->Ingredient()->StackCount(), 5);
  }
}

// A chest in two blocks arrives as its builder sends it: first the older half, which has changed, then the new one.
TEST_F(GuestTest, TwoChestsAreOneAndStaySoWhenTheHostSendsTheirContents) {
  ASSERT_TRUE(Join());
  const Vector3i beside = PLACE + Vector3i(1, 0, 0);
  const auto half = [](uint8_t variant) {
    return BlockData(ItemId::Chest, variant).WithFace(KitloCore::Direction::South);
  };
  const auto chest = [&] { return Services().TileEntityManager()->GetChest(UP, PLACE); };
  auto change = WorldChangeEvent::Create(GlobalTargets::AllClients);
  // PLACE comes twice: with variant 0, as it stood alone, and then with variant 1, as half of a
  // pair. Its partner follows with variant 2. The guest must join them although the first change
  // is out of date before the list ends.
  change.Changes = {{PLACE, half(0)}, {PLACE, half(1)}, {beside, half(2)}};
  Say(change);
  ASSERT_TRUE(Until([&] { return Play->Id(beside) == ItemId::Chest; }));
  ASSERT_TRUE(chest()->InChain());

  chest()->Add(ItemSet::GetItemClone(Apple, 0, 3), 3, false);
  std::vector<TileEntityRecord> records;
  // The records are packed with the apples in them and the chest is emptied afterwards. So the one
  // occupied slot further down can only come from the host's message.
  Services().TileEntityManager()->Save(Chunk2i(0, 0, UP), records);
  chest()->Clear(false);
  bool isClosed = false;
  // An open window hangs on this signal. New contents have to go into the chest that is there, not
  // into a new one in its place.
  const auto closed = chest()->Disposed.Subscribe([&] { isClosed = true; });
  SendContents(records);
  ASSERT_TRUE(Until([&] { return chest()->OccupiedSlots() == 1; }));
  EXPECT_TRUE(chest()->InChain());
  EXPECT_EQ(Play->At(beside), half(2));
  EXPECT_FALSE(isClosed) << "his window has gone";
}

// The host fills a chest, and builds, while the guest's request for that column is on the way to him.
TEST_F(GuestTest, WhatTheHostPutsIntoAChestThatIsOnItsWayIsThereOnce) {
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Chest);
  const auto chest = [&] { return Services().TileEntityManager()->GetChest(UP, PLACE); };
  // The three apples get into the file that becomes Home, and the same three are told once more by
  // the event before it. Counted twice they would be six.
  chest()->Add(ItemSet::GetItemClone(Apple, 0, 3), 3, false);
  auto put = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  put.WorldPos = PLACE;
  put.Item = DataMapper::Convert(chest()->GetByIndex(0));
  put.Count = 3;
  const Vector3i built = PLACE + Vector3i(0, 3, 0);
  auto change = WorldChangeEvent::Create(GlobalTargets::AllClients);
  // The glass is not in the file. The column arrives after this change and must not wipe it out.
  change.Changes = {{built, BlockData(Glass, 0)}};
  {
    std::lock_guard lock(Lock);
    // Read while the chest still stands in the guest's world, so the column that the host will
    // serve has the chest with its apples.
    Home = Services().SaveManager()->ReadColumn(Chunk2i(0, 0, UP))->File();
    BeforeHome = {Wire(put), Wire(change)};
  }
  Play->Game().Leave();
  ASSERT_TRUE(Until([&] { return IsInMenu(); }));
  ASSERT_TRUE(Join());
  EXPECT_EQ(Play->Id(built), Glass);
  // Sent after everything else. Once this block shows, the earlier event has had its chance to add
  // a second portion, and the count below can be trusted to be the last word.
  Change(PLACE + Vector3i::Up, Glass);
  ASSERT_EQ(chest()->GetByIndex(0)->StackCount(), 3);
  EXPECT_TRUE(Until([&] {
    std::lock_guard lock(Lock);
    return IsAskedForContents;
  })) << "his copy may lack them";
}

// On a slow line the host packs a chest long before he hears what the guest has put in.
TEST_F(GuestTest, WhatAGuestHasJustPutInIsAskedForWhenOlderContentsArrive) {
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Chest);
  const auto chest = [&] { return Services().TileEntityManager()->GetChest(UP, PLACE); };
  const auto apples = [&] { return chest()->GetItemsCount([](const Item& item) { return item.ItemId == Apple; }); };
  // Reads the flag and puts it back, so each look covers only the time since the last one.
  const auto isAsked = [&] {
    std::lock_guard lock(Lock);
    return std::exchange(IsAskedForContents, false);
  };
  // Two pictures of the same chest: empty, as the host still knows it, and with the eight apples.
  // The case plays the host's answers in that order.
  std::vector<TileEntityRecord> before, after;
  Services().TileEntityManager()->Save(Chunk2i(0, 0, UP), before);
  chest()->Add(ItemSet::GetItemClone(Apple, 0, 8), 8, true);
  Services().TileEntityManager()->Save(Chunk2i(0, 0, UP), after);
  // The guest's own deed is no reason to ask. Only contents from the host that do not fit it are.
  Pass(40);
  EXPECT_FALSE(isAsked()) << "nothing has come from the host";
  // The older picture is taken over, so the apples vanish from the guest's copy for a while. He
  // must notice that his eight are not in it and ask again, or they would stay away.
  SendContents(before);
  ASSERT_TRUE(Until([&] { return apples() == 0; }));
  EXPECT_TRUE(Until(isAsked));
  SendContents(after);
  ASSERT_TRUE(Until([&] { return apples() == 8; }));
  Pass(40);
  EXPECT_FALSE(isAsked()) << "the answer is right";
}

TEST_F(GuestTest, WhoTookAStackTooLateGivesItBack) {
  // He carries 7 apples and is told twice to give back 5. The first time 2 remain. The second time
  // only those 2 can be taken, and he has to tell the host that 3 are missing.
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Chest);
  Play->Give(Apple, 7);
  auto late = UpdateTileEntityEvent::Create(GlobalTargets::Others);
  late.WorldPos = PLACE;
  late.EventType = int32_t(BackpackEventType::Update);
  late.Item = DataMapper::Convert(ItemSet::GetItemClone(Apple, 0, 5));
  late.Count = 5;
  Say(late);
  EXPECT_TRUE(Until([&] { return Play->Carries(Apple) == 2; }));
  int missing = 0;
  {
    std::lock_guard lock(Lock);
    // Replaces Answer altogether, so the host serves nothing during this part. The handler writes
    // to a local of this case, which is why it is taken out at the end.
    Host->OnHeard = [&](const Peer2PeerMessage& message) {
      UdpPacket packet{Bytes(message.RawMessage)};
      if (packet.ReadInt64() != UpdateTileEntityEvent::UniqueTypeId) return;
      auto answer = UpdateTileEntityEvent::Create(GlobalTargets::Others);
      answer.Deserialize(message.UserId, packet);
      if (answer.EventType == int32_t(BackpackEventType::Update)) missing += answer.Count;
    };
  }
  Say(late);
  EXPECT_TRUE(Until([&] {
    std::lock_guard lock(Lock);
    return missing == 3;
  })) << "the host takes them out of the chest";
  EXPECT_EQ(Play->Carries(Apple), 0);
  // Pieces on the ground count as well: of the 7 that lie there 5 are taken, and one stack of 2
  // stays.
  Play->Services().DropManager()->DropItem(DimensionType::Upper, PLACE, ItemSet::GetItemClone(Apple, 0, 7));
  Say(late);
  EXPECT_TRUE(Until([&] {
    const auto& lying = Play->Services().DropManager()->Items();
    return lying.size() == 1 && lying[0]->StackCount() == 2;
  })) << "it has not been picked up yet";
  // The guard is the last local and so the first to go, before the counter that the handler used.
  // By then the handler has been removed, and Company cannot call it any more.
  std::lock_guard lock(Lock);
  Host->OnHeard = {};
}

// The host may end the game at any time, and saves what he has heard by then.
TEST_F(GuestTest, TheHostHearsOfTheGuestsBackpackRightBehindTheChestFromWhichHeTook) {
  constexpr int MOVES = 8;
  struct Told {
    PlayerState State;
    std::vector<int> Apples;  // in his backpack, whenever he had built something
  };
  // Shared and captured by value, because the handlers stay with Host after the body of the case
  // has ended.
  const auto told = std::make_shared<Told>();
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Chest);
  auto& chest = *Services().TileEntityManager()->GetChest(UP, PLACE);
  ItemsHolder<Item>& backpack = *Play->Player().Backpack();
  const ItemPtr apple = ItemSet::GetItemClone(Apple, 0, 1);
  chest.Add(apple, MOVES, true);
  ASSERT_TRUE(Until([&] { return Services().World()->IsWorldBuilded(); }));  // the guest is put into the world then
  Pass(30);
  {
    std::lock_guard lock(Lock);
    Host->OnState = [told](const Peer2PeerMessage& message) {
      // A message with a player's state starts with a Guid, which is skipped here. The rest is
      // read into the same object, so it holds the latest state.
      UdpPacket packet(Bytes(message.RawMessage.begin() + Guid::SIZE, message.RawMessage.end()));
      told->State.Read(packet);
    };
    Host->OnHeard = [this, told](const Peer2PeerMessage& message) {
      // Each change of a block makes the host count the apples in the last state he had by then.
      // The state must therefore reach him before the change that was made after it; if it came
      // behind, the count would be one short.
      if (UdpPacket(Bytes(message.RawMessage)).ReadInt64() == WorldChangeEvent::UniqueTypeId) {
        const auto& items = told->State.PlayerData.InventoryItems;
        int apples = 0;
        for (int i = 0; i < items.Length; ++i)
          if (items.GetValue(i).ItemId == Apple) apples += items.GetValue(i).StackCount;
        told->Apples.push_back(apples);
      }
      Answer(message);
    };
  }
  std::vector<int> expected;
  // After move i the backpack holds i apples, so the host should note 1, 2, 3 and so on up to 8.
  // Odd moves take the apple from the chest, even ones add it without one.
  for (int i = 1; i <= MOVES; ++i) {
    if (i % 2) chest.RemoveAny(apple, 1, true);  // from the chest, or else picked up from the ground
    backpack.Add(apple, 1, false);
    Pass(1);
    // Glass and stone take turns, so each move really changes the block and is worth a message.
    Play->Set(PLACE + Vector3i(0, 2, 0), i % 2 ? Glass : Stone);
    Pass(1);
    expected.push_back(i);
  }
  const auto heard = [&] {
    std::lock_guard lock(Lock);
    return told->Apples;
  };
  EXPECT_TRUE(Until([&] { return heard().size() >= size_t(MOVES); }));
  // Compares the whole list: a count that came late, twice or out of order fails here.
  EXPECT_EQ(heard(), expected);
}

// The host lays food on a fire, and drops it. A guest's device would else drop it once more.
TEST_F(GuestTest, TheHostsFoodOnACampfireIsTheHostsAlone) {
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Campfire);
  ITileEntityManager& contents = *Services().TileEntityManager();
  const auto* fire = contents.GetCampfire(UP, PLACE);
  bool isHandled = false;
  // The beef is laid on the guest's copy only to get a record that has food in it, like one in the
  // host's column. That record is then given back through Replace.
  ASSERT_EQ(contents.GetCampfire(UP, PLACE)->Use(*ItemSet::GetItemClone(Raw_Beef, 0), isHandled), 1);
  std::vector<TileEntityRecord> records;
  contents.Save(Chunk2i(0, 0, UP), records);  // as the host's column brings it
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(fire->CookingItems()[0], Raw_Beef);
  // The fire must burn on, but its first place must be empty. The pointer from above is used
  // again, so Replace has to fill the campfire that is there and not make a new one.
  contents.Replace(UP, records[0]);
  EXPECT_TRUE(fire->Lit);
  EXPECT_EQ(fire->CookingItems()[0], Air);
}

// It puts the replica out, but the portion is taken at the host, who tells of it.
TEST_F(GuestTest, ABurningReplicaTakesNoWaterFromACauldron) {
  ASSERT_TRUE(Join());
  Change(PLACE, ItemId::Cauldron);
  auto* cauldron = Services().TileEntityManager()->GetCauldron<Quarvo::Cauldron>(UP, PLACE);
  ASSERT_TRUE(cauldron);
  cauldron->AddLiquid(Quarvo::Cauldron::DEFAULT_WATER_COLOR, true);
  // Spawned at PLACE, which is the cell of the cauldron, so the burning cow stands in the water.
  const Guid guid = HostSpawns(EntityId::Cow);
  const auto replica = [&] {
    return dynamic_cast<LivingCreature*>(Services().EntityLifeCycleSystem()->GetEntity(guid));
  };
  ASSERT_TRUE(Until([&] { return replica() != nullptr; }));
  replica()->SetFire(100);
  // Waits until the fire is out before it looks at the water, or the check would pass before the
  // two had met.
  ASSERT_TRUE(Until([&] { return replica()->InFire() == FireState::None; }));
  EXPECT_TRUE(cauldron->IsFull());
}

TEST_F(GuestTest, AnEndermanIsSoonSeenWhereItHasAppeared) {
  ASSERT_TRUE(Join());
  const Guid guid = HostSpawns(EntityId::Enderman);
  const auto replica = [&] { return Services().EntityLifeCycleSystem()->GetEntity(guid); };
  ASSERT_TRUE(Until([&] { return replica() != nullptr; }));
  auto jump = MoveCreatureEvent::Create(GlobalTargets::AllClients);
  jump.Guid = guid;
  jump.Position = {float(PLACE.x + 20), float(FLOOR), float(PLACE.z)};
  Say(jump);
  // NetTrPosition is where the host wants the entity, Position where the guest shows it. The 45
  // frames count from the moment the goal has arrived, so a slow relay does not use them up.
  ASSERT_TRUE(Until([&] { return replica()->NetTrPosition.x == jump.Position.x; }));
  // The way is 20 blocks long and less than one may be left. A replica that walked at its leisure
  // would still be far off.
  Pass(45);
  EXPECT_LT(Engine::Distance(replica()->Position(), replica()->NetTrPosition), 1);
}

// The goal of a penned animal often lies behind its fence.
TEST_F(GuestTest, AReplicaStaysOnTheSideOfAFenceWhereItsOriginalIs) {
  ASSERT_TRUE(Join());
  const int fence = PLACE.x + 2;
  // A wall of glass at x 14, two blocks high, along z from 8 to 15. The cow stands at z 12, with
  // wall on either side of it.
  for (int z = -4; z <= 3; ++z)
    for (int y = 0; y < 2; ++y) Change({fence, PLACE.y + y, PLACE.z + z}, Glass);
  // Says two things: where the original is, and where it wants to go. The replica has to weigh the
  // first against the second when something stands in between.
  const auto say = [&](const Guid& guid, float x, float goal) {
    auto place = UpdatePositionEvent::Create(GlobalTargets::AllClients);
    auto move = MoveCreatureEvent::Create(GlobalTargets::AllClients);
    place.Guid = move.Guid = guid;
    place.Position = {x, float(PLACE.y), float(PLACE.z)};
    move.Position = {goal, float(PLACE.y), float(PLACE.z)};
    Say(place);
    Say(move);
  };
  const auto find = [&](const Guid& guid) { return Services().EntityLifeCycleSystem()->GetEntity(guid); };
  const Guid cow = HostSpawns(EntityId::Cow);
  ASSERT_TRUE(Until([&] { return find(cow) != nullptr; }));
  // Each goal differs from the one before, 17, then 18, then 19, so it shows that just this
  // message has arrived.
  const auto isHeard = [&](float goal) { return Until([&] { return find(cow)->NetTrPosition.x == goal; }); };
  // The original is at 12 and its goal at 17, with the wall at 14 between them. However long the
  // replica is stuck, it must not be helped across.
  say(cow, float(PLACE.x), float(fence) + 3);
  ASSERT_TRUE(isHeard(float(fence) + 3));
  Pass(300);  // it takes some seconds until the replica counts as stuck
  EXPECT_LT(find(cow)->Position().x, float(fence)) << "it has leapt over";

  // Now the original is reported at 16. After the first report the replica must still be on its
  // old side, and only after the second has it to be across.
  for (const bool isSecond : {false, true}) {  // the original is on the other side, and walks about
    const float goal = float(fence) + (isSecond ? 5 : 4);
    say(cow, float(fence) + 2, goal);
    ASSERT_TRUE(isHeard(goal));
    EXPECT_EQ(find(cow)->Position().x > float(fence), isSecond);
  }

  // Here the report comes before the entity it speaks of. The spawn says x 12, the report 16, and
  // the newer one must win as soon as the cow appears.
  SpawnEntityEvent late = Spawned(EntityId::Cow);  // it has moved since its column was packed
  say(late.Guid, float(fence) + 2, float(fence) + 2);
  Say(late);
  ASSERT_TRUE(Until([&] { return find(late.Guid) != nullptr; }));
  Pass(2);
  EXPECT_GT(find(late.Guid)->Position().x, float(fence));
}

TEST_F(GuestTest, ACartLooksWhereItRolls) {
  ASSERT_TRUE(Join());
  const Guid guid = HostSpawns(EntityId::Cart);
  const auto replica = [&] { return Services().EntityLifeCycleSystem()->GetEntity(guid); };
  ASSERT_TRUE(Until([&] { return replica() != nullptr; }));
  auto turn = UpdatePositionEvent::Create(GlobalTargets::AllClients);
  turn.Guid = guid;
  turn.Position = {float(PLACE.x), float(PLACE.y), float(PLACE.z)};
  turn.Rotation = 90;
  Say(turn);
  // The entity stays in its place, so it is the rotation in the message that has to turn it, and
  // not a direction drawn from its movement.
  EXPECT_TRUE(Until([&] { return std::abs(replica()->Yaw() - 90) <= 1; }));
}

// What its original tramples comes from the host.
TEST_F(GuestTest, AReplicaTramplesNoField) {
  ASSERT_TRUE(Join());
  const Vector3i field = PLACE + Vector3i::Down;
  Change(field, Farmland);
  SpawnEntityEvent spawn = Spawned(EntityId::Cow);
  // Let go two blocks above PLACE so that it falls onto the field, which lies right below PLACE.
  spawn.Position = PLACE + Vector3i(0, 2, 0);
  Say(spawn);
  const auto hasLanded = [&] {
    const Entity* cow = Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid);
    return cow && cow->IsGrounded() && cow->Position().y < float(PLACE.y) + 0.1f;
  };
  ASSERT_TRUE(Until(hasLanded));
  // Gives the landing two more frames to have its effect before the block is looked at.
  Pass(2);
  EXPECT_EQ(Play->Id(field), Farmland);
}

TEST_F(GuestTest, AVillagersChildGrowsUpAtTheHostAlone) {
  ASSERT_TRUE(Join());
  SpawnEntityEvent spawn = Spawned(EntityId::TraderBaby);
  // Below zero means a child. At -10 it would soon be grown if the guest counted for himself, and
  // the 30 frames leave time for that.
  spawn.AgeLove = -10;
  Say(spawn);
  const IEntityLifeCycleSystem& life = *Services().EntityLifeCycleSystem();
  ASSERT_TRUE(Until([&] { return life.GetEntity(spawn.Guid) != nullptr; }));
  EXPECT_LT(dynamic_cast<const LivingCreature&>(*life.GetEntity(spawn.Guid)).AgeLove(), 0) << "a child is small";
  Pass(30);
  EXPECT_TRUE(life.GetEntity(spawn.Guid)) << "the host has not taken it away yet";
  // The count finds a grown villager that the guest might have put beside the child.
  EXPECT_EQ(life.GetLivingCreatureEntities().size(), 1u);
}

TEST_F(GuestTest, NoReplicaGoesThroughAPortalByItself) {
  ASSERT_TRUE(Join());
  // The portal is made known to the guest's manager and its block is set in the same cell, so the
  // cow appears inside a working one. It must still be there after 20 frames.
  Services().PortalManager()->AddPortal({.Position = PLACE, .PlayerPosition = PLACE});
  Change(PLACE, Portal);
  const SpawnEntityEvent spawn = Spawned(EntityId::Cow);
  Say(spawn);
  EXPECT_TRUE(Until([&] { return Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid) != nullptr; }));
  Pass(20);
  EXPECT_TRUE(Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid));
}

// A guest who let it out, too, would tell the host of a creature without its owner, or of a cart without its load.
TEST_F(GuestTest, WhatWaitsInAPortalComesOutAtTheHostAlone) {
  GameData world;
  WorldSerializer::Deserialize(World, world);
  const EntityData cow{.Id = EntityId::Cow, .Pos = PLACE, .Guid = Guid::NewGuid()};
  world.WorldData.Portals = {{.Position = PLACE, .PlayerPosition = PLACE, .Entities = {cow}}};
  // Made in the same way as the record in the constructor, so the guest gets the portal with its
  // waiting cow as far as CopyFor passes it on.
  GameData sent = world.CopyFor(Sharing().UserId());
  {
    std::lock_guard lock(Lock);
    World = WorldSerializer::Serialize(sent);
  }
  ASSERT_TRUE(Join());
  Pass(60);  // creatures can come now
  // Taking the portal away is what would let the cow out. On the guest's device no creature may
  // appear.
  ASSERT_TRUE(Services().PortalManager()->RemovePortal(PLACE, UP));
  EXPECT_TRUE(Services().EntityLifeCycleSystem()->GetLivingCreatureEntities().empty());
}

// Its fence has gone, or it has died. Each device would else find a lead of its own.
TEST_F(GuestTest, TheLeadOfAReplicaThatComesFreeLiesAtTheHostAlone) {
  ASSERT_TRUE(Join());
  Services().GameData()->WorldData.GameType = KitloCore::GameType::Survival;
  for (const bool dies : {false, true}) {
    const Guid guid = HostSpawns(EntityId::Cow);
    LivingCreature* replica = nullptr;
    ASSERT_TRUE(Until([&] {
      replica = dynamic_cast<LivingCreature*>(Services().EntityLifeCycleSystem()->GetEntity(guid));
      return replica != nullptr;
    }));
    const Vector3i post = PLACE + Vector3i(2, 0, 0);
    // Two ways to come free: in the first round there is no fence at the post, so the knot has no
    // hold. In the second the fence stands, and only the death can undo it.
    if (dies) Change(post, Oak_Fence);
    replica->LeadKnot = std::make_shared<LeadData>(LeadData{.PlayerId = {}, .Pos = ToV3(post)});
    if (dies) {
      auto death = DeathEntityEvent::Create(GlobalTargets::AllClients);
      death.Guid = guid;
      Say(death);
    }
    EXPECT_TRUE(Until([&] { return !replica->LeadKnot; }));
    EXPECT_EQ(replica->IsDead(), dies);
    // The lead must go from the replica without turning into a thing on the ground here.
    EXPECT_TRUE(Services().DropManager()->Items().empty()) << "dies: " << dies;
  }
}

// In a creative world a fishing line breaks what it pulls at.
TEST_F(GuestTest, TheHostBreaksWhatAGuestReelsIn) {
  ASSERT_TRUE(Join());
  for (const EntityId id : {EntityId::Boat, EntityId::Cart, EntityId::ArmorStand}) {
    const Guid guid = HostSpawns(id);
    const auto replica = [&] {
      return dynamic_cast<DamageableEntity*>(Services().EntityLifeCycleSystem()->GetEntity(guid));
    };
    ASSERT_TRUE(Until([&] { return replica() != nullptr; }));
    int told = 0;
    const auto hits = replica()->Hited.Subscribe([&](const KitloCore::NetHitData&) { ++told; });
    replica()->KnockByBobber({});
    // One pull is one hit, which is reported through Hited. The entity stays where it is until the
    // host takes it away.
    EXPECT_EQ(told, 1) << KitloCore::ToString(id);
    EXPECT_TRUE(replica()) << KitloCore::ToString(id) << " has gone here alone";
  }
}

TEST_F(GuestTest, WhatTheHostRefusesComesBack) {
  ASSERT_TRUE(Join());
  Services().GameData()->WorldData.GameType = KitloCore::GameType::Survival;
  IEntityLifeCycleSystem& life = *Services().EntityLifeCycleSystem();
  // A first boat from the host, so that the guest has its body loaded and can set out the next
  // ones at once.
  const Guid first = HostSpawns(EntityId::Boat);
  ASSERT_TRUE(Until([&] { return life.GetEntity(first); })) << "bodies are loaded";
  for (const bool isRefused : {false, true}) {
    EntityData boat;
    boat.Id = EntityId::Boat;
    boat.Pos = PLACE;
    // The host's answer and the guest's boat share one Guid, which tells the guest that his boat
    // was accepted.
    SpawnEntityEvent answer = Spawned(boat.Id);
    boat.Guid = answer.Guid;
    ASSERT_TRUE(life.SpawnEntity(*Services().World()->GetChunk(UP, PLACE), boat,
                                 EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::SendToServer));
    // An end after the answer is an ordinary one and brings nothing back: 0 slots. An end without
    // an answer is a refusal and puts the boat into the backpack: 1 slot. The flag itself serves
    // as the number expected.
    if (!isRefused) Say(answer);
    auto end = DisposeEntityEvent::Create(GlobalTargets::AllClients);
    end.Guid = boat.Guid;
    Say(end);
    ASSERT_TRUE(Until([&] { return !life.GetEntity(boat.Guid); }));
    EXPECT_EQ(Play->Player().Backpack()->OccupiedSlots(), isRefused);
  }
  constexpr int VARIANT = 16;
  // The rocket that goes straight up comes back after the refusal, as one piece with its variant
  // in slot 1, behind the boat. The slanting one does not: slots and count stay as the first round
  // left them.
  for (const Engine::Vec3 way : {Engine::Vec3(0, 1, 0), Engine::Vec3(0, 0.85f, 0.5f)}) {  // placed, and from a crossbow
    EntityData rocket{.Id = EntityId::Rocket, .Pos = PLACE, .Guid = Guid::NewGuid()};
    rocket.AdditionalData = {VARIANT};
    rocket.VectorsData = {way};
    // Tries once per frame and stops at the first success, so just one rocket is set out.
    ASSERT_TRUE(Until([&] {  // its body may be loaded late
      return life.SpawnEntity(*Services().World()->GetChunk(UP, PLACE), rocket,
                              EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::SendToServer);
    }));
    auto end = DisposeEntityEvent::Create(GlobalTargets::AllClients);
    end.Guid = rocket.Guid;
    Say(end);
    ASSERT_TRUE(Until([&] { return !life.GetEntity(rocket.Guid); }));
    ASSERT_EQ(Play->Player().Backpack()->OccupiedSlots(), 2);
    EXPECT_EQ(Play->Player().Backpack()->GetByIndex(1)->DecorId, VARIANT);
    EXPECT_EQ(Play->Player().Backpack()->GetByIndex(1)->StackCount(), 1);
  }
  Play->Set(PLACE, ItemId::TNT);
  Block::IgniteTNT(UP, PLACE, Services(), nullptr);
  ASSERT_EQ(Play->Id(PLACE), Air);
  auto end = DisposeEntityEvent::Create(GlobalTargets::AllClients);
  // The guest chose the Guid of the lit charge himself, so the case has to look for it. After the
  // refusal the block must stand in its place again.
  for (const Entity* entity : life.GetEntities())
    if (entity->Id() == EntityId::PrimedTNT) end.Guid = entity->Guid();
  Say(end);
  EXPECT_TRUE(Until([&] { return Play->Id(PLACE) == ItemId::TNT; }));
}

TEST_F(GuestTest, HeReadsWhyTheHostRefusesWhatHeSetsOut) {
  using enum SpawnAllowanceResult;
  constexpr struct {
    const char* Name;
    std::optional<SpawnAllowanceResult> Told;
    UIElement Text;
  } CASES[] = {{"an earlier version, which does not say why", {}, UIElement::TooSlowForMore},
               {"a slow device", Peer2PeerCountLimitsChecksFailed, UIElement::TooSlowForMore},
               {"it rests", Peer2PeerChecksFailed, UIElement::RestsTogether},
               {"friends are not the reason", PeacefulOnlyChecksFailed, UIElement::None}};
  ASSERT_TRUE(Join());
  for (const auto& c : CASES) {
    SCOPED_TRACE(c.Name);
    // Removes what earlier cases have shown, so that a text seen now belongs to this refusal.
    Play->Screens.clear();
    const EntityData boat{.Id = EntityId::Boat, .Pos = PLACE, .Guid = Guid::NewGuid()};
    ASSERT_TRUE(Until([&] {  // its body may be loaded late
      return Services().EntityLifeCycleSystem()->SpawnEntity(*Services().World()->GetChunk(UP, PLACE), boat,
                                                             EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                             EntitySpawnRules::SendToServer);
    }));
    auto refusal = DisposeEntityEvent::Create(GlobalTargets::AllClients);
    refusal.Guid = boat.Guid;
    refusal.Refusal = c.Told;
    Say(refusal);
    ASSERT_TRUE(Until([&] { return !Services().EntityLifeCycleSystem()->GetEntity(boat.Guid); }));
    // Looks for both texts each time: the right one has to be there and the other must not. For a
    // reason that has nothing to do with playing together, neither may show.
    for (const UIElement text : {UIElement::TooSlowForMore, UIElement::RestsTogether})
      EXPECT_EQ(Play->HasNoticed(text), text == c.Text) << ToString(text);
  }
}

// Replicas do not know what their kind does.
TEST_F(GuestTest, TheHostsAnimalsSayThatTheyRest) {
  ASSERT_TRUE(Join());
  // Three blocks away and with wheat in his hand, so that using the cow is an attempt to feed it.
  Play->Stand(PLACE - Vector3i(0, 0, 3));
  Play->Give(Wheat);
  const Guid cow = HostSpawns(EntityId::Cow);
  ASSERT_TRUE(Until([&] { return Services().EntityLifeCycleSystem()->GetEntity(cow); }));
  Pass(5);
  const Engine::PixelSize size = Engine::Screen::Size();
  const Engine::Vec2 middle(float(size.Width) / 2, float(size.Height) / 2);
  for (const bool isKey : {true, false}) {
    // The key and the button take different ways through the player's code, and each has to lead
    // to the notice by itself. So the screens are cleared and the aim is taken afresh in both
    // rounds.
    Play->Screens.clear();
    Play->Aim(Services().EntityLifeCycleSystem()->GetEntity(cow)->RealBoundBox().Center());
    Play->Player().ShowCursor(middle, true);
    isKey ? Play->Player().RunActionButton() : Play->Player().UseBlock(middle);
    EXPECT_TRUE(Play->HasNoticed(UIElement::RestsTogether)) << (isKey ? "the key" : "the button");
  }
}

TEST_F(GuestTest, SandThatFallsWhileTheGuestLeavesLandsAtTheHost) {
  ASSERT_TRUE(Join());
  // Twenty blocks of fall leave time to go while the sand is still in the air. The next two checks
  // make sure of it: it has left its place and has not yet arrived.
  const Vector3i high = PLACE + Vector3i(0, 20, 0);
  const auto heard = [&](Vector3i place, ItemId id) {
    std::lock_guard lock(Lock);
    const auto found = Heard.find(place);
    return found != Heard.end() && found->second == id;
  };
  Play->Set(high, Sand);
  Services().GeneralBuildManager()->CheckFallingBlock(UP, high, true);
  ASSERT_TRUE(Until([&] { return Play->Id(high) == Air; }));
  ASSERT_EQ(Play->Id(PLACE), Air) << "it still falls";
  Play->Game().Leave();
  // The fall has to be settled when he leaves. The host must hear of both ends, sand at the bottom
  // and air at the top, or it would be lost or be there twice.
  EXPECT_TRUE(Until([&] { return heard(PLACE, Sand) && heard(high, Air); }));
}

// It is told while the column of the armour stand is still being built.
TEST_F(GuestTest, AnEntityStandsWhereTheHostHasSaidBefore) {
  ASSERT_TRUE(Join());
  const SpawnEntityEvent spawn = Spawned(EntityId::ArmorStand);
  auto place = UpdatePositionEvent::Create(GlobalTargets::AllClients);
  place.Guid = spawn.Guid;
  // Half a block higher than the spawn says, so this height can only come from the message that
  // was there first.
  place.Position = {float(PLACE.x), float(PLACE.y) + 0.5f, float(PLACE.z)};
  Say(place);
  Say(spawn);
  const auto replica = [&] { return Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid); };
  EXPECT_TRUE(Until([&] { return replica() && replica()->Position().y == place.Position.y; }));
}

// He has it on his screen before he hears which size the host has drawn.
TEST_F(GuestTest, ASlimeThatTheGuestSetsFreeGetsItsSize) {
  ASSERT_TRUE(Join());
  const Guid first = HostSpawns(EntityId::Slime);
  ASSERT_TRUE(Until([&] { return Services().EntityLifeCycleSystem()->GetEntity(first); })) << "bodies are loaded";
  SpawnEntityEvent spawn = Spawned(EntityId::Slime);
  Say(spawn);
  const auto slime = [&] { return Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid); };
  ASSERT_TRUE(Until([&] { return slime() != nullptr; }));
  // The same Guid a second time, now with a size. It must change the slime that is there: a
  // replica that ignored a second spawn would keep its first size.
  spawn.AdditionalData = {4};
  Say(spawn);
  ASSERT_TRUE(Until([&] { return !slime()->AdditionalData.empty(); }));
  EXPECT_GT(slime()->View()->EntityRenderers.front().Body()->Object().Pose.LocalScale().x, 2);
}

TEST_F(GuestTest, ARocketLiesAlongItsWay) {
  ASSERT_TRUE(Join());
  SpawnEntityEvent spawn = Spawned(EntityId::Rocket);
  spawn.Rotation = 90;
  spawn.Vector0 = {1, 0, 0};
  spawn.AdditionalData = {1};
  Say(spawn);
  const auto replica = [&] { return Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid); };
  ASSERT_TRUE(Until([&] { return replica() != nullptr; }));
  Pass(10);
  ASSERT_TRUE(replica());
  // The rocket's own upward axis has to point east, along Vector0. A dot product above 0.99 allows
  // about 8 degrees between them.
  EXPECT_GT(Engine::Dot(replica()->Rotation() * Engine::UP, Engine::EAST), 0.99f);
}

TEST_F(GuestTest, AnArmorStandWearsWhatTheHostPutsOn) {
  ASSERT_TRUE(Join());
  SpawnEntityEvent spawn = Spawned(EntityId::ArmorStand);
  Say(spawn);
  const auto helmet = [&] {
    const Entity* stand = Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid);
    const ItemPtr worn = stand && stand->Armor() ? stand->Armor()->Helmet() : nullptr;
    return worn ? worn->ItemId : Air;
  };
  // The same stand is told three times over. Iron gives way to gold, and stone, which is no
  // helmet, leaves the head bare; it comes last, so that there is something to take off.
  for (const ItemId piece : {Iron_Helmet, Golden_Helmet, Stone}) {
    spawn.AdditionalData = {int32_t(piece)};
    Say(spawn);
    EXPECT_TRUE(Until([&] { return helmet() == (piece == Stone ? Air : piece); })) << KitloCore::ToString(piece);
  }
}

// Guests cannot dress it. It must not break when they try.
TEST_F(GuestTest, AnArmorStandOutlivesAGuestWhoWantsToDressIt) {
  ASSERT_TRUE(Join());
  SpawnEntityEvent spawn = Spawned(EntityId::ArmorStand);
  spawn.AdditionalData = {int32_t(Iron_Helmet)};
  Say(spawn);
  const auto stand = [&] {
    return dynamic_cast<DamageableEntity*>(Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid));
  };
  ASSERT_TRUE(Until([&] { return stand() != nullptr; }));
  int told = 0;
  const auto hits = stand()->Hited.Subscribe([&](const KitloCore::NetHitData&) { ++told; });
  // Boots first, then an empty hand, then a sword. The count is checked before each blow, so the
  // first two are shown to do nothing, and only the third is told as a hit.
  for (const ItemPtr& item : {ItemSet::GetItemClone(Iron_Boots, 0), ItemPtr(), ItemSet::GetItemClone(Iron_Sword, 0)}) {
    EXPECT_EQ(told, 0);
    stand()->ProduceImpact(1, {0, 0, 1}, item, DamageType::Player, nullptr);
  }
  EXPECT_EQ(told, 1) << "a sword breaks it";
}

// The host steers his quadcopter, and alone can call it back.
TEST_F(GuestTest, TheHostsQuadcopterIsNotTheGuests) {
  ASSERT_TRUE(Join());
  const Guid guid = HostSpawns(EntityId::QuadCopter);
  const auto replica = [&] { return Services().EntityLifeCycleSystem()->GetEntity(guid); };
  ASSERT_TRUE(Until([&] { return replica() != nullptr; }));
  // A replica exists, but the guest's manager must not count it as one of his.
  EXPECT_EQ(Services().QuadCoptersManager()->InstancesCount(), 0);
  auto flight = UpdatePositionEvent::Create(GlobalTargets::AllClients);
  flight.Guid = guid;
  flight.Position = {float(PLACE.x), 100, float(PLACE.z)};
  Say(flight);
  // Sent after the flight, so the flight has arrived when this block shows. At height 100 the
  // replica must not be called back or taken away here.
  Change(PLACE, Glass);
  Pass(3);
  EXPECT_TRUE(replica());
}

// Sound events, some bytes of which are then changed: so they get past the first checks.
TEST_F(GuestTest, AFalseHostDoesNoHarm) {
  ASSERT_TRUE(Join());
  std::vector<Bytes> samples;
  // Applies each given change to the event in turn and then stores its bytes. An event without
  // changes goes in as Create made it.
  const auto add = [&](auto event, auto... fill) {
    (fill(event), ...);
    samples.push_back(Wire(event));
  };
  constexpr auto ALL = GlobalTargets::AllClients;
  const Guid pig = Guid::NewGuid();
  // Gives several events the same Guid, so that moves, hits and the end meet the pig that the
  // first sample spawns, and do not stop at an unknown entity.
  const auto named = [&](auto& event) { event.Guid = pig; };
  add(SpawnEntityEvent::Create(ALL), named, [](auto& e) {
    e.Id = EntityId::Pig;
    e.Position = PLACE;
    e.Health = 10;
  });
  add(SpawnEntityEvent::Create(ALL), [](auto& e) {
    e.Guid = Guid::NewGuid();
    e.Id = EntityId::Boat;
    e.Position = PLACE;
    e.AdditionalData = {1, 2, 3};
  });
  add(MoveCreatureEvent::Create(ALL), named, [](auto& e) { e.Position = {9, FLOOR, 9}; });
  add(UpdatePositionEvent::Create(ALL), named, [](auto& e) { e.Position = {9, FLOOR, 9}; });
  add(HitEntityEvent::Create(ALL), named);
  add(DeathEntityEvent::Create(ALL), named);
  add(DisposeEntityEvent::Create(ALL), named);
  add(HitPlayerEvent::Create(ALL), [](auto& e) { e.Direction = {1, 1, 0}; });
  add(ShootEvent::Create(ALL), [](auto& e) {
    e.ItemId = Arrow;
    e.Speed = 20;
    e.ShootPosition = {9, FLOOR + 1, 9};
    e.ShootDirection = {0, 0, 1};
  });
  add(ShootEvent::Create(ALL), [](auto& e) {
    e.ItemId = Arrow;
    e.Speed = 20;
    e.ShootPosition = {9, 1e8f, 9};  // its fall to the ground would take for ever
    e.ShootDirection = {0, 0, 1};
  });
  add(ShowAdEvent::Create(ALL, ReliabilityModes::ReliableOrdered));
  add(SyncTimeEvent::Create(ALL), [](auto& e) { e.Time = 700; });
  add(GameSettingsChangeEvent::Create(ALL));
  add(ChatMessageEvent::Create(ALL), [&](auto& e) {
    e.Message = "Hello";
    e.Sender = HOST;
  });
  add(Column(0, 0));
  add(RequestTileEvent::Create(ALL), [](auto& e) { e.X = PLACE.x, e.Y = PLACE.y, e.Z = PLACE.z; });
  // Blocks with contents or with a second half are set at PLACE and above it over and over, so
  // that messages about contents meet a block which has just become something else.
  for (const ItemId id : {ItemId::Chest, ItemId::Furnace, Air, Wooden_door, Bed, Standing_Sign, Item_Frame, Cauldron})
    add(WorldChangeEvent::Create(ALL), [&](auto& e) {
      e.Changes = {{PLACE, BlockData(id, 0)}, {PLACE + Vector3i(0, 1, 0), BlockData(id, 1)}};
    });
  for (int kind = 0; kind < 7; ++kind)
    add(UpdateTileEntityEvent::Create(ALL), [&](auto& e) {
      e.WorldPos = PLACE;
      e.TileEntityType = kind;
      e.Item.ItemId = Coal;
      e.Item.StackCount = e.Count = 2;
      e.ItemName = "Text";
    });
  add(Fallen(Coal, 2));
  const Testing::ExpectedLog refusals("");                                             // any refusal may be logged
  std::mt19937 random(7 + unsigned(testing::UnitTest::GetInstance()->random_seed()));  // others with --gtest_shuffle
  for (int i = 0; i < 6000; ++i) {
    Bytes event = samples[random() % samples.size()];
    // From none to three bytes are changed, so some events go out whole and build up a state for
    // the damaged ones to hit.
    for (int changes = int(random() % 4); changes > 0; --changes) {
      constexpr uint8_t ODD[] = {0, 1, 0x7F, 0x80, 0xFF};
      // The first 8 bytes hold the kind and are left alone, or the event would be dropped as
      // unknown. Samples must therefore be longer than 8 bytes. Half of the new values are random,
      // the others sit at the edges, where signs and lengths tip over.
      event[8 + random() % (event.size() - 8)] = random() % 2 ? uint8_t(random()) : ODD[random() % std::size(ODD)];
    }
    // About one in 16 is cut short. The new length runs from 8 up to the full size, so the kind
    // always stays whole.
    if (random() % 16 == 0) event.resize(8 + random() % (event.size() - 7));
    Say(*Host, std::move(event));
    // A frame for every 50 events, 120 in all, so that they are handled in heaps and not one by
    // one.
    if (i % 50 == 0) Pass(1);
  }
  // At least one refusal must be logged, which shows that the damaged events were really read.
  ASSERT_TRUE(Until([&] { return refusals.Count() > 0; }));
  Pass(60);
  EXPECT_TRUE(Services().GameInjected());
  Play->Game().Leave();
  Pass(10);
  EXPECT_EQ(Worlds(), Own) << "the guest's own worlds";
}

// What he has dug up the host lets fall here. The host hears what is in his backpack, and gets what he leaves lying.
TEST_F(GuestTest, ThingsThatLieHereAreNotLostWhenHeGoes) {
  ASSERT_TRUE(Join());
  const auto hears = [&](BackpackEventType what, ItemId id, int count) {
    return Until([&] {
      std::lock_guard lock(Lock);
      // Waits for the running sum to be exactly this. An entry that is not there yet is made with
      // 0.
      return Moved[{what, id}] == count;
    });
  };
  Say(Fallen(Apple, 9));
  ASSERT_TRUE(Until([&] { return !Services().DropManager()->Items().empty(); }));
  EXPECT_EQ(Services().DropManager()->Items().front()->StackCount(), 9);
  Play->Stand(PLACE);
  ASSERT_TRUE(Until([&] { return Play->Carries(Apple) == 9; }));
  // The guest has picked up what fell here and says so with +9. What he lets fall himself is told
  // below zero.
  EXPECT_TRUE(hears(BackpackEventType::Fall, Apple, 9));
  // Eight blocks from where he stands, so he does not pick them up again and they still lie there
  // when he goes.
  Services().DropManager()->DropItem(UP, PLACE + Vector3i(-8, 0, 0), ItemSet::GetItemClone(Diamond, 0, 2));
  EXPECT_TRUE(hears(BackpackEventType::Fall, Diamond, -2)) << "the host may end the game before he goes";
  Play->Game().Leave();
  // Leaving hands the diamonds over with an Add of 2 and takes back the -2 from before, so the sum
  // of Fall is 0.
  EXPECT_TRUE(hears(BackpackEventType::Add, Diamond, 2));
  EXPECT_TRUE(hears(BackpackEventType::Fall, Diamond, 0)) << "they would lie at the host's twice";
}

// The host lets fall what lay at a guest's whose line is cut. What he said then would arrive in his next visit.
TEST_F(GuestTest, WhoLosesHisLineSaysNothingMoreOfWhatLiesHere) {
  ASSERT_TRUE(Join());
  Play->Stand(PLACE);
  Services().DropManager()->DropItem(UP, PLACE + Vector3i(-8, 0, 0), ItemSet::GetItemClone(Diamond, 0, 2));
  const auto heard = [&](BackpackEventType what) {
    std::lock_guard lock(Lock);
    return Moved[{what, Diamond}];
  };
  ASSERT_TRUE(Until([&] { return heard(BackpackEventType::Fall) == -2; }));
  // Remembered before the relay stops, because the guest's game keeps the address it was given and
  // will look for the relay there.
  const int port = Relay.Port();
  Relay.Stop();
  ASSERT_TRUE(Until([&] { return IsInMenu(); }));
  Relay.Start("127.0.0.1", port);
  {
    std::lock_guard lock(Lock);
    // A new player for the new relay. Moved is kept, so whatever the guest says on his next visit
    // would be added to the old sums.
    Host = Made(HOST, true);
  }
  ASSERT_TRUE(Until([&] { return IsInRoom(*Host); }));
  ASSERT_TRUE(Join());
  // On a normal leave these would become 2 and 0. After a cut line they must stay at 0 and -2,
  // even though he has joined again.
  EXPECT_EQ(heard(BackpackEventType::Add), 0);
  EXPECT_EQ(heard(BackpackEventType::Fall), -2);
}

// He waits in his menu for his host's next word. Not if he gives up, has left before, or the host has left.
TEST_F(GuestTest, WhoHasLostOnlyHisLineComesBackByHimself) {
  LoadingScreenPanel& screen = UIManager::Instance().LoadingScreenPanel;
  // Holds back the host's updates while the relay runs on. To the guest it looks like a host whose
  // line is dead, not like one who has left.
  const auto silence = [&](bool isSilent) {
    std::lock_guard lock(Lock);
    IsHostSilent = isSilent;
  };
  const auto isBack = [&] { return Services().GameInjected() && Services().World()->GetChunk(UP, PLACE); };
  // Unlike Join it starts a new attempt each time one has ended in the menu.
  const auto joins = [&] {  // the clock of an attempt runs faster than the relay, which may be busy
    return Until([&] {
      if (IsInMenu() && !Sharing().IsRunning()) Sharing().Join(ROOM.ToString());
      return isBack();
    });
  };
  const auto isTrying = [&] { return screen.Cancelling() == CancelStrategy::Peer2PeerReconnect; };
  // The host speaks again before the 400 frames run, so a guest who was still trying would get in.
  // Staying in the menu then means that he has really stopped.
  const auto staysInMenu = [&](const char* why) {
    EXPECT_TRUE(Until([&] { return IsInMenu(); })) << why;
    silence(false);
    Pass(400);
    EXPECT_TRUE(IsInMenu() && !Sharing().IsRunning() && !screen.IsOpen()) << why;
  };
  const auto isTold = [] { return UIManager::Instance().ActivePanel()->Type() == PanelType::DialogPanel; };
  ASSERT_TRUE(joins());
  silence(true);
  ASSERT_TRUE(Until([&] { return IsInMenu() && isTrying(); }));
  Play->Screens.clear();
  Pass(1000);  // 50 s
  EXPECT_TRUE(isTrying() && Play->Screens.empty()) << "one attempt has failed";
  // Nobody calls Join here: the guest has to come back by his own attempts.
  silence(false);
  ASSERT_TRUE(Until(isBack));
  silence(true);
  ASSERT_TRUE(Until([&] { return IsInMenu() && isTrying(); }));
  screen.Cancel();
  staysInMenu("he does not want to wait");

  ASSERT_TRUE(joins());
  silence(true);
  // Leaves in the middle of the silence, before the game has given up on the host. His own
  // decision must win over the coming back, and no dialog may tell him of a lost line.
  Pass(60);
  Play->Game().Leave();
  staysInMenu("he has left by himself");
  EXPECT_FALSE(isTold());

  ASSERT_TRUE(joins());
  {
    std::lock_guard lock(Lock);
    // A real goodbye through the relay. Coming back would be in vain, so the guest gets a dialog
    // that stays open.
    Host->Leave();
  }
  staysInMenu("the host has left");
  EXPECT_TRUE(isTold()) << "until he has read it";
}

// Events that only the host may send come from somebody else.
TEST_F(GuestTest, NobodyElseSpeaksForTheHost) {
  ASSERT_TRUE(Join());
  auto other = Made(DecodePlayerId(1'234'567), false);
  {
    std::lock_guard lock(Lock);
    Other = std::move(other);
  }
  ASSERT_TRUE(Until([&] { return IsInRoom(*Other); }));
  const auto forge = [&](const auto& event) { Say(*Other, Wire(event)); };
  auto spawn = SpawnEntityEvent::Create(GlobalTargets::Others);
  spawn.Guid = Guid::NewGuid();
  spawn.Id = EntityId::Boat;
  spawn.Position = PLACE;
  forge(spawn);
  auto time = SyncTimeEvent::Create(GlobalTargets::Others);
  // Far above the limit of 100,000 in the check below, so a time that was taken over cannot be
  // missed.
  time.Time = 1'000'000;
  forge(time);
  auto push = HitPlayerEvent::Create(GlobalTargets::Others);
  push.Direction = {9, 9, 9};
  forge(push);
  auto settings = GameSettingsChangeEvent::Create(GlobalTargets::Others);
  settings.AlwaysDay = true;
  forge(settings);
  forge(Fallen(Diamond, 9));
  // The one event that must work, sent last by the same player. When the glass shows, the forged
  // ones before it have arrived too, and their lack of effect means that they were refused.
  auto change = WorldChangeEvent::Create(GlobalTargets::Others);  // anybody may build
  change.Changes = {{PLACE, BlockData(Glass, 0)}};
  forge(change);
  // The guest's game moves only in Until, so this is his position before the push can have reached
  // him.
  const Engine::Vec3 before = Play->Player().TrPosition();
  ASSERT_TRUE(Until([&] { return Play->Id(PLACE) == Glass; }));
  Pass(20);
  EXPECT_FALSE(Services().EntityLifeCycleSystem()->GetEntity(spawn.Guid));
  EXPECT_LT(Services().VantorEvents()->Time(), 100'000);
  EXPECT_EQ(Play->Player().TrPosition(), before);
  EXPECT_FALSE(Services().GameSettings()->AlwaysDay());
  EXPECT_TRUE(Services().DropManager()->Items().empty());
}

// He reads it in his menu, and can try again at once.
TEST(GuestWithoutHost, IsToldOnceThatNobodyIsThere) {
  TestPlay play({.GameType = KitloCore::GameType::Creative, .Relay = "127.0.0.1:1"});
  play.Game().Leave();
  Peer2PeerManager& sharing = *play.Services().Network()->Peer2PeerManager();
  // The second round shows that a failed attempt leaves nothing behind which would block the next
  // one or add another notice.
  for (int i = 0; i < 2; ++i) {
    play.Screens.clear();
    ASSERT_TRUE(sharing.Join(ROOM.ToString()));
    for (const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
         sharing.IsRunning() && std::chrono::steady_clock::now() < end;)
      play.Game().Run();
    // Some frames more after the attempt has ended, in which a second notice would show up.
    play.Game().Run(20);
    EXPECT_FALSE(sharing.IsRunning());
    EXPECT_TRUE(play.Services().MenuInjected());
    EXPECT_EQ(play.Screens.size(), 1u);
    EXPECT_FALSE(UIManager::Instance().LoadingScreenPanel.IsOpen());
  }
}

TEST(GuestWithoutHost, JoinsWhenTheAdvertBeforeItIsOver) {
  TestPlay play({.GameType = KitloCore::GameType::Creative, .Relay = "127.0.0.1:1"});
  play.Game().Leave();
  const auto ads = std::make_shared<Testing::RecordingAds>();
  play.Game().App().Ports().Ads = ads;
  IAdvertisingController& adverts = *play.Services().AdvertisingController();
  adverts.Init(true, true, false, true);
  adverts.TurnOnInterstitial();
  // The advert has to be ready first, or Join would have nothing to wait for.
  play.Game().RunUntil([&] { return adverts.CanShowInterstitial(); });

  Peer2PeerManager& sharing = *play.Services().Network()->Peer2PeerManager();
  // A text that is no room's id is refused at once and does not use up the advert: the next Join
  // still waits for it.
  EXPECT_FALSE(sharing.Join("nowhere"));
  ASSERT_TRUE(sharing.Join(ROOM.ToString()));
  // Join has accepted the room, but the session starts only when the advert is closed, and then at
  // once, without a frame in between.
  EXPECT_FALSE(sharing.IsRunning());
  ads->Happened.Raise(Engine::IAds::Kind::Interstitial, Engine::IAds::Sign::Closed);
  EXPECT_TRUE(sharing.IsRunning());
}

// The record of a world with some bytes changed: it is entered or refused, and never becomes one of the guest's own.
TEST_F(GuestTest, ABrokenWorldDoesNoHarm) {
  const Testing::ExpectedLog refusals("");
  std::mt19937 random(3 + unsigned(testing::UnitTest::GetInstance()->random_seed()));
  const Bytes whole = World;
  // Each round damages a new copy of the whole record, so faults do not pile up. One to six bytes
  // are changed, and every fifth round the record is also cut, possibly down to nothing.
  for (int round = 0; round < 25; ++round) {
    Bytes broken = whole;
    for (int changes = 1 + int(random() % 6); changes > 0; --changes)
      broken[random() % broken.size()] = random() % 2 ? uint8_t(random()) : 0xFF;
    if (round % 5 == 0) broken.resize(random() % broken.size());
    {
      std::lock_guard lock(Lock);
      World = std::move(broken);
    }
    ASSERT_TRUE(Sharing().Join(ROOM.ToString()));
    // Either result is right: he is in the game, or the attempt is over. What may not happen is
    // that he hangs between the two until the time runs out.
    ASSERT_TRUE(Until([&] { return Services().GameInjected() || !Sharing().IsRunning(); })) << "round " << round;
    if (Services().GameInjected()) Play->Game().Leave();
    // The next round may begin only when the session is fully over, since it calls Join again at
    // once.
    ASSERT_TRUE(Until([&] { return IsInMenu() && !Sharing().IsRunning(); })) << "round " << round;
  }
  Pass(10);
  EXPECT_EQ(Worlds(), Own);
}

}  // namespace
}  // namespace Qel::Quarvo::GuestCases
