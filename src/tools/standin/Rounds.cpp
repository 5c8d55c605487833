#include "tools/standin/Rounds.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <future>
#include <mutex>
#include <thread>

#include "core/Allowance.h"
#include "engine/base/FlagScope.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/net/LocalNetwork.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/TcpServerAsync.h"
#include "kitlo/net/UdpSocket.h"
#include "tools/standin/RoundsFiles.h"
#include "tools/standin/RoundsGame.h"

namespace Qel::Tools {

using namespace KitloCore;
using Core::Allowance;

namespace {

constexpr std::chrono::milliseconds TICK{50};
constexpr std::chrono::seconds BETWEEN_PINGS{1};
constexpr int LARGEST_MESSAGE = 64 << 10;
// Bytes of messages that count only together. Games send some thousands at most; of more each part counts alone.
constexpr size_t LARGEST_GROUP = 128 << 10;
constexpr double MESSAGES_A_SECOND = 600, MOST_AT_ONCE = 4000;
// Of one address half of all links, so that others still get in. A school class shares one.
constexpr size_t MOST_LINKS = 80, MOST_OF_ADDRESS = 40;
// Bytes that the rooms have not seen yet: of all links, and those that every player may have whatever others do.
constexpr size_t MOST_WAITING = 64 << 20, OWN_WAITING = 512 << 10;
constexpr std::chrono::milliseconds TURN{1};
// What all players of one address may add to signs and chests, in whichever worlds, in bytes; and what a world that
// they open counts at least. Players who build stay far below.
constexpr double CONTENTS_A_SECOND = 64 << 10, MOST_CONTENTS_AT_ONCE = 4 << 20, NEW_WORLD = 4 << 10;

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

  struct Reader;
  struct News {  // an event of a connection, from the network thread to the rooms
    uint64_t Link = 0;
    std::shared_ptr<Reader> Opened;
    Bytes Message;
    bool IsClosed = false;

    size_t Size() const { return Message.empty() ? 0 : sizeof(News) + Message.size(); }
  };
  // What the connections' thread knows of a link; lives as long as its handlers.
  struct Reader {
    std::shared_ptr<RoundsLink> Link;
    MultiplayerSocketStream Stream{false};
    std::vector<News> Group;  // messages that count only together with those that still come; lost with the link
    size_t GroupSize = 0;     // bytes
    std::atomic<size_t> Waiting = 0;  // bytes that the rooms have not seen yet
    std::atomic<bool> HasPlace = false;
    bool IsClosed = false;  // under the lock
    Engine::Subscription Receiving, Closing;
  };
  struct Guest {  // a client with an open connection
    std::shared_ptr<Reader> From;
    std::deque<News> Waiting;
    RoundsClock::duration Spent{};  // of the rooms' time, above all in the last second
    bool IsEnded = false;           // the server has closed the connection and ignores what still comes
    std::optional<HelloMessage> Hello;
    std::shared_ptr<RoundsRoom> Room;
    std::shared_ptr<RoundsVisit> Awaited;  // he enters when its file has been read
    Allowance Messages{MESSAGES_A_SECOND, MOST_AT_ONCE};

    RoundsLink& Link() const { return *From->Link; }
  };

  explicit State(const Options& options) : Haste(options.Haste), Files(options.Folder), Server(options.Port) {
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
    if (BeingRead) FinishReading();
    Files.SaveAll(Rooms);
  }

  // --- On the connections' thread

  void Open(const std::shared_ptr<ITcpSessionAsync>& session) {
    const auto reader = std::make_shared<Reader>();
    const uint64_t number = ++LastLink;
    reader->Link = std::make_shared<RoundsLink>(session);
    reader->Stream.SetLargest(LARGEST_MESSAGE);
    reader->Receiving = session->OnReceive.Subscribe([this, number, reader](std::span<const uint8_t> bytes) {
      reader->Link->Hear();
      std::span<const uint8_t> message;
      for (size_t offset = 0; reader->Stream.TryReceive(bytes, offset, message);) {
        if (message.size() < 2) continue;
        reader->Group.push_back({.Link = number, .Message = Bytes(message.begin(), message.end())});
        reader->GroupSize += reader->Group.back().Size();
        if (reader->Stream.HasNext() && reader->GroupSize < LARGEST_GROUP) continue;
        Post(*reader, reader->Group);
        reader->Group.clear();
        reader->GroupSize = 0;
      }
    });
    reader->Closing = session->OnClose.Subscribe([this, number, reader] {
      reader->Receiving.Detach();  // breaks the reference cycle between the reader and its handlers
      reader->Closing.Detach();
      News closed{.Link = number, .IsClosed = true};
      Post(*reader, {&closed, 1});
    });
    News opened{.Link = number, .Opened = reader};
    Post(*reader, {&opened, 1});
    session->StartListening();
  }

  // No link may have more waiting than there is room left for all. So the greediest loses its place, and others don't.
  void Post(Reader& reader, std::span<News> group) {
    size_t size = 0;
    for (const News& news : group) size += news.Size();
    {
      const std::lock_guard lock(Lock);
      if (reader.IsClosed) return;
      const size_t own = reader.Waiting + size;
      const bool isFair = reader.HasPlace && own <= OWN_WAITING;
      if (size > 0 && !isFair && own + Unseen > MOST_WAITING) throw RecordError("too much waits");
      reader.IsClosed = group.back().IsClosed;
      reader.Waiting += size;
      Unseen += size;
      std::ranges::move(group, std::back_inserter(Arrived));
    }
    Changed.notify_all();
  }

  // --- On the thread of the rooms

  void Run() {
    RoundsClock::time_point nextTick = RoundsClock::now(), nextPing = nextTick, nextSaving = nextTick;
    std::vector<News> news;
    for (bool isBusy = false, hasRead = false;;) {
      {
        std::unique_lock lock(Lock);
        Changed.wait_until(lock, std::min(nextTick, nextSaving),
                           [&] { return IsEnding || isBusy || HasRead || !Arrived.empty(); });
        if (IsEnding) return;
        news.swap(Arrived);
        hasRead = std::exchange(HasRead, false);
      }
      if (hasRead) FinishReading();
      for (News& each : news) Sort(std::move(each));
      news.clear();
      isBusy = TakeTurn();
      ReadNext();
      const RoundsClock::time_point now = RoundsClock::now();
      if (now >= nextSaving) nextSaving = Files.Save(Rooms);
      if (now < nextTick) continue;
      nextTick = now + TICK;
      if (Questions) Answer();
      if (now >= nextPing) Ping();
      if (now >= nextPing) nextPing = now + BETWEEN_PINGS;
      for (auto& [number, guest] : Guests) {
        guest.Link().Tick();
        guest.Spent -= guest.Spent / 20;
      }
      for (const auto& room : Rooms) room->Tick(now);
      CloseEmptyRooms();
    }
  }

  void Sort(News news) {
    if (!news.Opened) {
      const auto from = Guests.find(news.Link);
      if (from == Guests.end())  // the server was full, and has refused the connection
        Unseen -= news.Size();
      else
        from->second.Waiting.push_back(std::move(news));
      return;
    }
    Guest guest{.From = news.Opened};
    size_t neighbours = 0;
    for (const auto& [number, other] : Guests) {
      if (other.Link().Address() != guest.Link().Address()) continue;
      ++neighbours;
      guest.Spent = std::max(guest.Spent, other.Spent);  // a new connection gets no priority over others of its address
    }
    // Whoever finds no place is forgotten at once: any number of links may come in a moment.
    if (Guests.size() == MOST_LINKS || neighbours == MOST_OF_ADDRESS) return guest.Link().Close();
    guest.From->HasPlace = true;
    Guests.emplace(news.Link, std::move(guest));
  }

  // The link goes on that has cost the rooms least of late, so a crowd that keeps them busy holds up only itself. False
  // when nothing waits.
  bool TakeTurn() {
    auto next = Guests.end();
    for (auto each = Guests.begin(); each != Guests.end(); ++each) {
      const Guest& guest = each->second;
      if (next != Guests.end() && guest.Spent >= next->second.Spent) continue;
      if ((!guest.Waiting.empty() && !MustWait(each->first, guest)) || CanSendLand(guest)) next = each;
    }
    if (next == Guests.end()) return false;
    Guest& guest = next->second;
    const RoundsClock::time_point begin = RoundsClock::now();
    const auto isOver = [&] { return RoundsClock::now() - begin >= TURN; };
    while (!guest.Waiting.empty() && !isOver()) {
      const News& news = guest.Waiting.front();
      if (news.IsClosed) {
        const Guest gone = std::move(guest);
        Guests.erase(next);
        if (gone.Room) gone.Room->Lose(gone.Hello->UserId, gone.Link());
        return true;
      }
      guest.Awaited = nullptr;
      Take(guest, news.Message);
      if (guest.Awaited) break;  // the message stays in the queue until the world's file has been read
      guest.From->Waiting -= news.Size();
      Unseen -= news.Size();
      guest.Waiting.pop_front();
      if (!guest.Room) break;  // he may have to wait
    }
    while (CanSendLand(guest)) {
      guest.Room->SendLand(guest.Hello->UserId);
      if (isOver()) break;
    }
    guest.Spent += RoundsClock::now() - begin;
    return true;
  }

  static bool CanSendLand(const Guest& guest) { return guest.Room && guest.Room->CanSendLand(guest.Hello->UserId); }

  // Whoever enters waits for the world's file. What he has said on an earlier link comes first, too, above all that he
  // leaves.
  bool MustWait(uint64_t number, const Guest& guest) const {
    if (guest.Awaited && !guest.Awaited->IsRead) return true;
    return !guest.Room && guest.Hello &&
           std::any_of(Guests.begin(), Guests.lower_bound(number), [&](const auto& entry) {
             const Guest& other = entry.second;
             return (other.Room || other.Awaited) && !other.Waiting.empty() &&
                    other.Hello->UserId == guest.Hello->UserId && other.Link().Address() == guest.Link().Address();
           });
  }

  void Take(Guest& guest, std::span<const uint8_t> message) {
    if (guest.IsEnded) return;
    try {
      if (--guest.Messages.Now() < 0) throw RecordError("too many messages");
      Handle(guest, message);
    } catch (const std::exception&) {  // an invalid message only closes the connection that sent it
      End(guest);
    }
  }

  static void End(Guest& guest) {
    guest.IsEnded = true;
    guest.Awaited = nullptr;
    guest.Spent = {};  // his last events are handled first, which frees his place
    guest.Link().Close();
  }

  void Handle(Guest& guest, std::span<const uint8_t> message) {
    const auto type = MessageType(message[1]);
    if (guest.Room) {
      RoundsWorld& world = guest.Room->World;
      double& allowed = ContentsOf(guest);
      const size_t before = world.ContentsSize();
      std::optional<Engine::FlagScope> full;
      if (allowed <= 0) full.emplace(world.IsFull);
      guest.Room->Receive(guest.Hello->UserId, guest.Link(), message);
      if (world.ContentsSize() > before) allowed -= double(world.ContentsSize() - before);
      return;
    }
    if (type == MessageType::Hello) {
      HelloMessage hello;
      hello.Deserialize(message);
      if (hello.UserId == 0) throw RecordError("nobody has this id");
      guest.Hello = hello;
    } else if (guest.Hello && IsInit(type)) {
      const std::shared_ptr<RoundsRoom> room = FindRoom(guest, message);
      const auto visit = std::dynamic_pointer_cast<RoundsVisit>(room);
      if (visit && !visit->IsRead) return void(guest.Awaited = visit);
      if (!room || !room->Enter(*guest.Hello, guest.From->Link)) return End(guest);
      guest.Room = room;
    }
  }

  double& ContentsOf(const Guest& guest) {  // bytes that players of his address may still add
    const Allowance full{CONTENTS_A_SECOND, MOST_CONTENTS_AT_ONCE};
    return Contents.try_emplace(guest.Link().Address(), full).first->second.Now();
  }

  std::shared_ptr<RoundsRoom> FindRoom(const Guest& guest, std::span<const uint8_t> init) {
    const HelloMessage& hello = *guest.Hello;
    for (const bool isHis : {true, false})  // first the room that already knows him, whose place waits for him
      for (const auto& room : Rooms)
        if (room->Knows(hello.UserId) == isHis && room->Fits(hello, init)) return room;
    if (const auto round = RoundsGame::Make(hello, init, Haste)) return Rooms.emplace_back(round);
    if (hello.MultiplayerType != MultiplayerType::Spectator || MessageType(init[1]) != MessageType::InitSpectator)
      return nullptr;
    double& allowed = ContentsOf(guest);
    if (allowed < -MOST_CONTENTS_AT_ONCE) return nullptr;  // only many new worlds can reach this limit, not full chests
    allowed -= NEW_WORLD;
    const auto visit = std::make_shared<RoundsVisit>(hello, init);
    visit->IsRead = !Files.Has(*visit);
    return Rooms.emplace_back(visit);
  }

  void Ping() {
    for (auto& [number, guest] : Guests) {
      guest.Link().CountPing();
      if (guest.Link().IsSilent())
        guest.Link().Close();  // what he has said still counts
      else if (guest.Hello)
        guest.Link().Send(PingMessage{.UserId = guest.Hello->UserId});
    }
    std::erase_if(Contents, [](auto entry) { return entry.second.Now() == entry.second.Most; });  // full allowances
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

  // Another thread reads one file at a time. Whoever comes from another address than the last one is next, so that a
  // crowd that opens one world after another keeps nobody out.
  void ReadNext() {
    if (BeingRead) return;
    const Guest* next = nullptr;
    for (const auto& [number, guest] : Guests) {
      const bool isNew = guest.Link().Address() != LastReader;
      if (!guest.Awaited || guest.Awaited->IsRead || (next && !isNew)) continue;
      next = &guest;
      if (isNew) break;
    }
    if (!next) return;
    LastReader = next->Link().Address();
    BeingRead = next->Awaited;
    Reading = std::async(std::launch::async, [this, visit = BeingRead.get()] {
      std::string failure;
      try {
        Files.Read(*visit);
      } catch (const std::exception& thrown) {
        failure = thrown.what();
      }
      {
        const std::lock_guard lock(Lock);
        HasRead = true;
      }
      Changed.notify_all();
      return failure;
    });
  }

  void FinishReading() {
    const std::string failure = Reading.get();
    BeingRead->IsRead = failure.empty();
    if (!BeingRead->IsRead) {  // an unreadable file is kept, so the world stays closed
      std::fprintf(stderr, "%s\n", failure.c_str());
      for (auto& [number, guest] : Guests)
        if (guest.Awaited == BeingRead) End(guest);
      std::erase(Rooms, BeingRead);
    }
    BeingRead = nullptr;
  }

  void CloseEmptyRooms() {
    // Another thread gives back the memory of the last ones, which takes up to a second.
    if (Closing.valid() && Closing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    const auto isNeeded = [this](const std::shared_ptr<RoundsRoom>& room) {
      return !room->IsOver() || room == BeingRead || Files.MustSave(room) ||
             std::ranges::any_of(Guests, [&](const auto& entry) { return entry.second.Awaited == room; });
    };
    const auto gone = std::ranges::stable_partition(Rooms, isNeeded);
    if (gone.empty()) return;
    std::vector<std::shared_ptr<RoundsRoom>> rooms(gone.begin(), gone.end());
    Rooms.erase(gone.begin(), gone.end());
    Closing = std::async(std::launch::async, [rooms = std::move(rooms)]() mutable { rooms.clear(); });
  }

  const double Haste;
  RoundsFiles Files;
  std::mutex Lock;  // guards the next four
  std::condition_variable Changed;
  std::vector<News> Arrived;
  bool IsEnding = false, HasRead = false;
  uint64_t LastLink = 0;           // of the connections' thread
  std::atomic<size_t> Unseen = 0;  // bytes of messages that the rooms have not handled yet, of all connections

  std::map<uint64_t, Guest> Guests;
  std::map<std::string, Allowance> Contents;  // by address
  std::vector<std::shared_ptr<RoundsRoom>> Rooms;
  std::shared_ptr<RoundsVisit> BeingRead;
  std::string LastReader;            // the address of whoever waited for the last file
  std::future<std::string> Reading;  // an error message; empty: the file was read
  std::future<void> Closing;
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
