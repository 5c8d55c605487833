#include "tools/standin/Rounds.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/net/LocalNetwork.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/TcpServerAsync.h"
#include "kitlo/net/UdpSocket.h"
#include "tools/standin/RoundsGame.h"

namespace Qel::Tools {

using namespace KitloCore;

namespace {

constexpr std::chrono::milliseconds TICK{50};
constexpr std::chrono::seconds BETWEEN_PINGS{1}, BETWEEN_SAVES{60};
constexpr int LARGEST_MESSAGE = 64 << 10;
constexpr double MESSAGES_A_SECOND = 600, MOST_AT_ONCE = 4000;
// Of one address half of all links, so that others still get in. A school class shares one.
constexpr size_t MOST_LINKS = 80, MOST_OF_ADDRESS = 40, MOST_WAITING = 2 * size_t(MOST_AT_ONCE);

const std::vector<MultiplayerType> SORTS = {MultiplayerType::Spectator, MultiplayerType::SnowballFight,
                                            MultiplayerType::EggWars, MultiplayerType::BedWars,
                                            MultiplayerType::SkyWars};

class Quiet final : public ITcpLogger {  // logs nothing when links come and go
  void LogError(const std::string&) override {}
};

bool IsInit(MessageType type) { return type >= MessageType::InitSnowballFight && type <= MessageType::InitSkyWars; }

}  // namespace

struct Rounds::State {
  using Bytes = std::vector<uint8_t>;

  struct Guest {  // a player who holds a link
    std::shared_ptr<RoundsLink> Link;
    std::optional<HelloMessage> Hello;
    std::shared_ptr<RoundsRoom> Room;
    double Allowance = MOST_AT_ONCE;  // messages
    RoundsClock::time_point Counted = RoundsClock::now();
  };
  struct News {  // a message from the connections' thread
    uint64_t Link = 0;
    std::shared_ptr<ITcpSessionAsync> Opened;
    Bytes Message;
    bool IsClosed = false;
  };
  // What the connections' thread knows of a link; lives as long as its handlers.
  struct Reader {
    uint64_t Number = 0;
    MultiplayerSocketStream Stream{false};
    std::atomic<size_t> Waiting = 0;  // messages that the rooms have not seen yet
    Engine::Subscription Receiving, Closing;
  };

  explicit State(const Options& options) : Folder(options.Folder), Haste(options.Haste), Server(options.Port) {
    if (!Folder.empty()) std::filesystem::create_directories(Folder);
    Server.RegisterLogger(std::make_shared<Quiet>());
    Connecting =
        Server.OnConnect.Subscribe([this](const std::shared_ptr<ITcpSessionAsync>& session) { Open(session); });
    Server.StartListening();
    if (options.IsFound) Questions = std::make_unique<UdpSocket>(ServerSearch::PORT);
    Thread = std::thread([this] { Run(); });
  }

  ~State() {
    {
      const std::lock_guard lock(Lock);
      IsEnding = true;
    }
    Changed.notify_all();
    Thread.join();
    Server.Close();
    Save();
  }

  // --- On the connections' thread

  void Open(const std::shared_ptr<ITcpSessionAsync>& session) {
    const auto reader = std::make_shared<Reader>();
    reader->Number = ++LastLink;
    reader->Stream.SetLargest(LARGEST_MESSAGE);
    reader->Receiving = session->OnReceive.Subscribe([this, reader](std::span<const uint8_t> bytes) {
      std::span<const uint8_t> message;
      for (size_t offset = 0; reader->Stream.TryReceive(bytes, offset, message);)
        if (message.size() >= 2) {
          if (++reader->Waiting > MOST_WAITING) throw RecordError("too many messages");
          Post({.Link = reader->Number, .Message = Bytes(message.begin(), message.end())});
        }
    });
    reader->Closing = session->OnClose.Subscribe([this, reader] {
      reader->Receiving.Detach();  // the reader and its handlers would keep each other for ever
      reader->Closing.Detach();
      Post({.Link = reader->Number, .IsClosed = true});
    });
    {
      const std::lock_guard lock(Lock);
      Readers[reader->Number] = reader;
    }
    Post({.Link = reader->Number, .Opened = session});
    session->StartListening();
  }

  void Post(News news) {
    {
      const std::lock_guard lock(Lock);
      Waiting.push_back(std::move(news));
    }
    Changed.notify_all();
  }

  // --- On the thread of the rooms

  void Run() {
    RoundsClock::time_point nextTick = RoundsClock::now(), nextPing = nextTick, nextSave = nextTick + BETWEEN_SAVES;
    std::vector<News> news;
    for (;;) {
      {
        std::unique_lock lock(Lock);
        Changed.wait_until(lock, nextTick, [this] { return IsEnding || !Waiting.empty(); });
        if (IsEnding) return;
        news.swap(Waiting);
      }
      for (News& each : news) Take(each);
      news.clear();
      const RoundsClock::time_point now = RoundsClock::now();
      if (now < nextTick) continue;
      nextTick = now + TICK;
      if (Questions) Answer();
      if (now >= nextPing) Ping(now);
      if (now >= nextPing) nextPing = now + BETWEEN_PINGS;
      for (auto& [number, guest] : Guests) guest.Link->Tick();
      for (const auto& room : Rooms) {
        room->Tick(now);
        room->SendLand();
      }
      if (now >= nextSave) Save();
      if (now >= nextSave) nextSave = now + BETWEEN_SAVES;
      CloseEmptyRooms();
    }
  }

  void Take(News& news) {
    if (news.Opened) {
      Guests[news.Link].Link = std::make_shared<RoundsLink>(news.Opened);
      const auto isNeighbour = [&](const auto& entry) {
        return entry.second.Link->Address() == news.Opened->Address();
      };
      if (Guests.size() > MOST_LINKS || size_t(std::ranges::count_if(Guests, isNeighbour)) > MOST_OF_ADDRESS)
        news.Opened->Close();
      return;
    }
    const auto found = Guests.find(news.Link);
    if (news.IsClosed) {
      {
        const std::lock_guard lock(Lock);
        Readers.erase(news.Link);
      }
      if (found == Guests.end()) return;
      const Guest guest = std::move(found->second);
      Guests.erase(found);
      if (guest.Room) guest.Room->Lose(guest.Hello->UserId, *guest.Link);
      return;
    }
    {
      const std::lock_guard lock(Lock);
      if (const auto reader = Readers.find(news.Link); reader != Readers.end()) --reader->second->Waiting;
    }
    if (found == Guests.end()) return;
    Guest& guest = found->second;
    try {
      Count(guest);
      Handle(guest, news.Message);
    } catch (const std::exception&) {  // whoever sends nonsense loses his link, and nobody else notices
      guest.Link->Close();
    }
  }

  static void Count(Guest& guest) {
    const RoundsClock::time_point now = RoundsClock::now();
    const std::chrono::duration<double> since = now - std::exchange(guest.Counted, now);
    guest.Allowance = std::min(guest.Allowance + since.count() * MESSAGES_A_SECOND, MOST_AT_ONCE) - 1;
    if (guest.Allowance < 0) throw RecordError("too many messages");
    guest.Link->LastHeard = now;
  }

  void Handle(Guest& guest, std::span<const uint8_t> message) {
    const auto type = MessageType(message[1]);
    if (guest.Room) return guest.Room->Receive(guest.Hello->UserId, message);
    if (type == MessageType::Hello) {
      HelloMessage hello;
      hello.Deserialize(message);
      if (hello.UserId == 0) throw RecordError("nobody has this id");
      guest.Hello = hello;
    } else if (guest.Hello && IsInit(type)) {
      const std::shared_ptr<RoundsRoom> room = FindRoom(*guest.Hello, message);
      if (!room || !room->Enter(*guest.Hello, guest.Link)) return guest.Link->Close();
      guest.Room = room;
    }
  }

  std::shared_ptr<RoundsRoom> FindRoom(const HelloMessage& hello, std::span<const uint8_t> init) {
    for (const bool isHis : {true, false})  // first the room that already knows him, whose place waits for him
      for (const auto& room : Rooms)
        if (room->Knows(hello.UserId) == isHis && room->Fits(hello, init)) return room;
    if (const auto round = RoundsGame::Make(hello, init, Haste)) return Rooms.emplace_back(round);
    if (hello.MultiplayerType != MultiplayerType::Spectator || MessageType(init[1]) != MessageType::InitSpectator)
      return nullptr;
    const auto visit = std::make_shared<RoundsVisit>(hello, init);
    if (!Folder.empty()) {
      visit->World.Load(FileOf(*visit));
      // Earlier versions had one file for a world, whatever its visitors said where it starts.
      visit->World.Load(Folder / (std::to_string(hello.WorldId) + ".changes"), false);
    }
    return Rooms.emplace_back(visit);
  }

  void Ping(RoundsClock::time_point now) {
    for (auto& [number, guest] : Guests) {
      if (guest.Link->IsSilent(now))
        guest.Link->Close();
      else if (guest.Hello)
        guest.Link->Send(PingMessage{.UserId = guest.Hello->UserId});
    }
  }

  void Answer() {
    UdpSocket::Sender from;
    for (int i = 0; i < 64; ++i) {
      const auto question = Questions->Receive(from);
      if (!question) return;
      if (ServerSearch::IsQuestion(*question))
        Questions->Send(ServerSearch::Write({.Port = uint16_t(Server.Port()), .Sorts = SORTS}), from.Address,
                        from.Port);
    }
  }

  // --- Visited worlds

  std::filesystem::path FileOf(const RoundsVisit& visit) const {
    const Vector3i start = visit.Start();
    return Folder / (std::to_string(visit.WorldId()) + "_" + std::to_string(start.x) + "_" + std::to_string(start.z) +
                     ".changes");
  }

  void Keep(RoundsRoom& room) const {
    const auto* visit = dynamic_cast<const RoundsVisit*>(&room);
    if (!visit || Folder.empty() || !std::exchange(room.World.IsChanged, false)) return;
    try {
      room.World.Save(FileOf(*visit));
    } catch (const std::exception& failure) {
      room.World.IsChanged = true;  // the next round of saving tries again
      std::fprintf(stderr, "%s\n", failure.what());
    }
  }

  void Save() {
    for (const auto& room : Rooms) Keep(*room);
  }

  void CloseEmptyRooms() {
    for (const auto& room : Rooms)
      if (room->IsOver()) Keep(*room);
    std::erase_if(Rooms, [this](const auto& room) {
      const bool mustWait = dynamic_cast<const RoundsVisit*>(room.get()) && !Folder.empty() && room->World.IsChanged;
      return room->IsOver() && !mustWait;
    });
  }

  const std::filesystem::path Folder;
  const double Haste;
  std::mutex Lock;  // guards the next five
  std::condition_variable Changed;
  std::vector<News> Waiting;
  std::map<uint64_t, std::shared_ptr<Reader>> Readers;
  bool IsEnding = false;
  uint64_t LastLink = 0;

  std::map<uint64_t, Guest> Guests;
  std::vector<std::shared_ptr<RoundsRoom>> Rooms;
  std::unique_ptr<UdpSocket> Questions;

  TcpServerAsync Server;
  Engine::Subscription Connecting;
  std::thread Thread;
};

Rounds::Rounds(const Options& options) : _state(new State(options)) {}
Rounds::~Rounds() = default;

int Rounds::Port() const { return _state->Server.Port(); }

std::string Rounds::WhatToType() const {
  const std::string port = Port() == ServerSearch::PORT ? "" : ":" + std::to_string(Port());
  std::string lines;
  for (const std::string& address : LocalNetwork::Addresses()) lines += "  ./play --rounds " + address + port + "\n";
  return lines + "  ./play --rounds " + LocalNetwork::OWN_ADDRESS + port + "\n";
}

}  // namespace Qel::Tools
