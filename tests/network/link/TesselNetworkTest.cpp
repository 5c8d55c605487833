// Players who see each other's bodies and hear each other's events, over a link in memory.
#include "network/link/TesselNetwork.h"

#include <gmock/gmock.h>

#include "engine/frame/Time.h"
#include "engine/scene/Scenes.h"
#include "helpers/game/PlayerCodes.h"
#include "network/link/MemoryLink.h"

namespace Qel::Quarvo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// A body that writes its coming and going into the log of the device showing it, and counts the
// inventory events it hears from Attached on.
struct Doll : NetworkPlayer, ICompressedNetworkArrayDataSubscriber<ItemData> {
  // Set by the template function right after Add. Attached has to run later than that, because
  // Tell drops the line while this is null.
  std::vector<std::string>* Log = nullptr;
  int Backpacks = 0;  // number of events about backpacks
  void Attached() override {
    Tell("+");
    State().PlayerData.InventoryItems.Subscribe(*this);
  }
  void OnValueUpdated(CompressedNetworkArrayData<ItemData>&, std::span<const int32_t>) override { ++Backpacks; }
  void Detached() override { Tell("-"); }
  void Tell(const char* what) {
    if (Log) Log->push_back(what + Settings.PlayerName + (Settings.IsWorldOwner ? ", the host" : ""));
  }
};

// One device: a link, a network on it and a log of the bodies that it shows. The template captures
// this, so a Friend must stay at its address.
struct Friend : GlobalEventListener {
  Friend(MemoryRoom& room, Engine::FrameLoop& frames, std::string id, bool isHost = false)
      : Id(std::move(id)), Link(room), Network(Link, frames) {
    Network.PlayerTemplate = Engine::Template::FromCode("Doll", [this](Engine::ObjectRef parent) {
      Engine::ObjectRef object = Engine::SceneObject::Create("Doll", parent);
      object->Add<Doll>()->Log = &Seen;
      return object;
    });
    Network.RegisterGlobalEventListener(this);
    // Comes last, because Connected uses the template and has to be registered as a listener
    // before the link is up.
    isHost ? Network.StartServer(Id, {}, false) : Network.StartClient(Id, {}, false);
  }
  // Runs again after a restart on the same network, and then Body refers to the new body. The
  // isHost value in the token is what Tell later reads as IsWorldOwner.
  void Connected(int64_t) override {
    const bool isHost = Network.HasToBeServer();
    Body = Network.Instantiate(*Network.PlayerTemplate, {Id, Id, 0, 0, isHost}, Engine::Vec3(0), Engine::NO_ROTATION,
                               Guid::NewGuid(), true);
  }
  void ConnectFailed(const std::string& endpoint) override { Seen.push_back("nobody at " + endpoint); }
  // Empties the log, so each expectation sees only what came since the last call.
  std::vector<std::string> TakeSeen() { return std::exchange(Seen, {}); }

  const std::string Id;
  // Stands before Network and so is destroyed after it: bodies that go away with the network can
  // still write here.
  std::vector<std::string> Seen;
  MemoryLink Link;
  TesselNetwork Network;
  Engine::Ref<NetworkPlayer> Body;
};

struct TesselNetworkTest : testing::Test {
  // This body runs after the members are built, so Host and Guest have already been started when
  // the clock becomes virtual.
  TesselNetworkTest() { Engine::Time::UseVirtualClock(0.02f); }
  ~TesselNetworkTest() override { Engine::Time::UseVirtualClock(0); }
  // A frame lasts 0.02 seconds, so 50 make one second. Messages move only in Deliver, at frames 0,
  // 6, 12 and so on: nine times in Pass(1).
  void Pass(int seconds) {
    for (int i = 0; i < seconds * 50; ++i) {
      Frames.RunFrame();
      if (i % 6 == 0) Room.Deliver();
    }
  }

  // The order matters: the scene and the friends use the frames, the friends use the room, and the
  // host starts before the guest.
  Engine::FrameLoop Frames;
  Engine::SceneSystem Scene{Frames};
  MemoryRoom Room;
  Friend Host{Room, Frames, "hoster", true}, Guest{Room, Frames, "guests"};
};

TEST_F(TesselNetworkTest, PlayersGetABodyOnEveryDevice) {
  Pass(1);
  // Each device sees its own body first and the other one after it, hence the different order in
  // the two lists.
  EXPECT_THAT(Host.TakeSeen(), ElementsAre("+hoster, the host", "+guests"));
  EXPECT_THAT(Guest.TakeSeen(), ElementsAre("+guests", "+hoster, the host"));

  Host.Body->State().Nickname.SetValue("Mira");
  Pass(1);
  Friend third(Room, Frames, "thirds");  // the name was sent long before he comes
  Pass(3);
  const Engine::Ref<NetworkPlayer> copy = third.Network.FindPlayer(Host.Body->NetworkId());
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->State().Nickname.Value(), "Mira");

  third.Network.Shutdown();
  Pass(1);
  EXPECT_THAT(Host.TakeSeen(), ElementsAre("+thirds", "-thirds"));
  EXPECT_THAT(third.TakeSeen(), testing::UnorderedElementsAre("+thirds", "+hoster, the host", "+guests", "-thirds",
                                                              "-hoster, the host", "-guests"));
  // The Ref does not keep the body alive: it turns false once the network has taken the body away.
  EXPECT_FALSE(copy);
}

TEST_F(TesselNetworkTest, NobodySpeaksForSomebodyElse) {
  Pass(1);
  Guest.TakeSeen();
  Friend forger(Room, Frames, "forger");
  Pass(3);
  Guest.TakeSeen();

  const Guid host = Host.Body->NetworkId();
  PlayerState state;
  state.Nickname.SetValue("Fool");
  // Goes straight to the link, past the forger's own network, so that only the receiving side can
  // refuse it.
  forger.Link.Send({.Peer2PeerMessageType = 1, .RawMessage = SerializeState(host, state)});
  Room.Deliver();
  EXPECT_EQ(Guest.Network.FindPlayer(host)->State().Nickname.Value(), "");
  EXPECT_EQ(Host.Body->State().Nickname.Value(), "") << "not even of his own body";

  // The forger sends a body in the host's name, and a second one of his own.
  for (const char* id : {"hoster", "forger"}) {
    // Both ids already have a body, so a fresh Guid does not help: the record is refused while it
    // is being delivered.
    PlayerInitialSetting token(id, id, 0, 0, true);
    forger.Link.Send({.Peer2PeerMessageType = 2, .RawMessage = SerializeState(Guid::NewGuid(), token)});
    EXPECT_THROW(Room.Deliver(), KitloCore::RecordError);
  }
  Pass(1);
  // The log was emptied before the forgeries, so a body let through by either of them would show
  // up here.
  EXPECT_THAT(Guest.TakeSeen(), IsEmpty());
}

TEST_F(TesselNetworkTest, WhoeverAsksWithoutPauseHearsEverythingOnceInASecond) {
  Pass(1);
  int told = 0;
  const auto heard = Guest.Link.Received.Subscribe(
      [&](const KitloCore::Peer2PeerMessage& message) { told += message.Peer2PeerMessageType == 2; });
  uint8_t id[Guid::SIZE];
  Host.Body->NetworkId().ToByteArray(id);
  // 30 requests, each followed by 5 frames of 0.02 seconds, take 3 seconds. One answer a second
  // makes about 3, and the bounds leave one more or less for where the seconds begin.
  for (int i = 0; i < 30; ++i) {
    Guest.Link.Send({.Peer2PeerMessageType = 3, .RawMessage = {std::begin(id), std::end(id)}});
    for (int frame = 0; frame < 5; ++frame) Frames.RunFrame();
    Room.Deliver();
  }
  EXPECT_GE(told, 2);
  EXPECT_LE(told, 4);
}

TEST_F(TesselNetworkTest, ALostLineTakesAllBodiesInTheNextFrame) {
  Pass(1);
  Guest.TakeSeen();
  auto lost = Guest.Network.Lost.Subscribe([&](LinkLoss loss) { Guest.Seen.push_back("lost " + ToString(loss)); });
  Guest.Link.Break();
  // Lost is raised inside Break, while the bodies stay until the next frame. Whoever listens to
  // Lost can still find them.
  EXPECT_THAT(Guest.TakeSeen(), ElementsAre("lost Broken"));
  Frames.RunFrame();
  EXPECT_THAT(Guest.TakeSeen(), testing::UnorderedElementsAre("-guests", "-hoster, the host"));
  EXPECT_EQ(Guest.Network.PlayersCount(), 0u);

  Guest.Network.StartClient(Guest.Id, {}, false);
  Pass(2);
  EXPECT_THAT(Guest.TakeSeen(), ElementsAre("+guests", "+hoster, the host"));
}

TEST_F(TesselNetworkTest, OnlyWhoeverWasNeverInTheRoomHasFailedToConnect) {
  MemoryRoom empty;
  Friend alone(empty, Frames, "lonely");
  // The room has no host, so this delivery connects nobody, and the break after it counts as a
  // failed attempt.
  empty.Deliver();
  alone.Link.Break();
  EXPECT_THAT(alone.TakeSeen(), ElementsAre("nobody at memory"));
  Pass(1);
  Guest.TakeSeen();
  Guest.Link.Break();
  // He had been connected, so no "nobody at" line comes. His bodies are not gone yet either, as no
  // frame has run.
  EXPECT_THAT(Guest.TakeSeen(), IsEmpty());
}

// Somebody may have put all away before the host knew his body.
TEST_F(TesselNetworkTest, TheFirstStateTellsOfABackpackEvenIfItIsEmpty) {
  Pass(1);
  const Engine::Ref<NetworkPlayer> copy = Host.Network.FindPlayer(Guest.Body->NetworkId());
  ASSERT_TRUE(copy);
  // Exactly one: the first state raises the event though nothing was put in, and the later ones of
  // that second add none.
  EXPECT_EQ(dynamic_cast<Doll&>(*copy).Backpacks, 1);
}

// An operation on contents and the backpack that belongs to it are two messages.
TEST_F(TesselNetworkTest, TheHostTakesOverWhatAGuestMovesWithHisNextState) {
  struct Ear : ILumvexMessageListener<UpdateTileEntityEvent>,
               ILumvexMessageListener<ChatMessageEvent>,
               ILumvexMessageListener<HandshakeEvent> {
    void OnEvent(UpdateTileEntityEvent&) override { Heard.push_back("move"); }
    void OnEvent(ChatMessageEvent&) override { Heard.push_back("chat"); }
    void OnEvent(HandshakeEvent&) override { Heard.push_back("greeting"); }
    std::vector<std::string> Heard;
  } ear;
  Host.Network.RegisterEventListeners<UpdateTileEntityEvent, ChatMessageEvent, HandshakeEvent>(&ear);
  // Drops go into the same list as the events, so that their order among each other is checked
  // too.
  const auto dropped =
      Host.Network.OperationDropped.Subscribe([&](const auto&) { ear.Heard.push_back("dropped move"); });
  const auto say = [&](const std::string& text) {
    auto line = ChatMessageEvent::Create(GlobalTargets::OnlyServer);
    line.Message = text;
    line.Send(Guest.Network);
  };
  // Then is what happens while the move is held back, and Heard is the exact order in which the
  // host must tell of it afterwards.
  struct Case {
    const char* Name;
    std::function<void()> Then;
    std::vector<std::string> Heard;
  };
  // The chat waits behind the move in every case, so that the order is kept. Only a new state or
  // too much waiting text lets the move through; a lost or renewed link drops it, but the chat is
  // still heard.
  const Case CASES[] = {{"his state comes", [&] { Guest.Network.SendStates(); }, {"move", "chat"}},
                        {"he leaves", [&] { Guest.Link.Break(); }, {"dropped move", "chat"}},
                        {"he greets, because his link was cut",
                         [&] { HandshakeEvent::Create(GlobalTargets::OnlyServer).Send(Guest.Network); },
                         {"dropped move", "chat", "greeting"}},
                        {"he says too much", [&] { say(std::string(100'000, 'a')); }, {"move", "chat", "chat"}}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    // The case in which he leaves has broken the link, so the next one has to connect again.
    if (!Guest.Network.IsRunning()) Guest.Network.StartClient(Guest.Id, {}, false);
    Pass(3);
    // Brings the host up to date first, so that no older state is still under way and releases the
    // move too early.
    Guest.Network.SendStates();
    Room.Deliver();
    ear.Heard.clear();
    UpdateTileEntityEvent::Create(GlobalTargets::Others).Send(Guest.Network);
    say("Look");
    // No frame runs between these deliveries, so only what has already been sent can arrive.
    for (int i = 0; i < 3; ++i) Room.Deliver();
    EXPECT_THAT(ear.Heard, IsEmpty()) << "his backpack is not there yet";
    c.Then();
    Room.Deliver();
    EXPECT_EQ(ear.Heard, c.Heard);
  }

  // His line was cut, and his link says first what it had kept. The host knows the backpack that he had before.
  Guest.Link.Break();
  // No frame and no delivery comes between the cut, the new start and the two messages, so the
  // single Deliver below has to cope with them all.
  Guest.Network.StartClient(Guest.Id, {}, false);
  ear.Heard.clear();
  UpdateTileEntityEvent::Create(GlobalTargets::Others).Send(Guest.Network);
  say(std::string(100'000, 'a'));
  Room.Deliver();
  // In the last case above, a text of this length let the move through. After a cut it must not,
  // since the backpack known to the host is from before.
  EXPECT_THAT(ear.Heard, ElementsAre("dropped move", "chat"));
}

TEST_F(TesselNetworkTest, EventsReachTheirListener) {
  struct Clock : ILumvexMessageListener<SyncTimeEvent> {
    int64_t Time = 0, Sender = 0;
    void OnEvent(SyncTimeEvent& evnt) override { Time = evnt.Time, Sender = evnt.RaisedBy; }
  } clock;
  Guest.Network.RegisterEventListener<SyncTimeEvent>(&clock);
  Pass(1);
  auto evnt = SyncTimeEvent::Create(GlobalTargets::AllClients);
  evnt.Time = 600;
  evnt.Send(Host.Network);
  Room.Deliver();
  EXPECT_EQ(clock.Time, 600);
  // The test sets only Time, so the sender's id has to be filled in on the way.
  EXPECT_EQ(clock.Sender, CodePlayerId("hoster"));
}

}  // namespace
}  // namespace Qel::Quarvo
