/*
 * Measures what it costs a host to play with friends. First a second process of this program joins
 * and reports how long that took. Then four made friends, updated by the thread in Visitors, ask
 * for land and build over the wire, while BeTogether keeps the host's game busy on the main thread
 * and reads the friends' progress through atomics. The memory baseline is taken before they come;
 * frame times and traffic count only once all of them have had their land.
 */
#include "benchmarks/TogetherScene.h"

#include <malloc.h>
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <csignal>
#include <set>
#include <stdexcept>
#include <string>
#include <thread>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/Budget.h"
#include "benchmarks/BusyScene.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "benchmarks/TemporaryFolder.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/platform/Files.h"
#include "helpers/game/PlayerCodes.h"
#include "network/session/Peer2PeerManager.h"
#include "network/wire/LumvexEvents.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "tools/standin/MadePlayer.h"

// POSIX leaves this declaration to the program. The second game inherits the environment through
// it.
extern char** environ;

namespace Qel::Quarvo {

using Engine::Routine;
using Engine::Vec3;

namespace {

constexpr int FRIENDS = 4;      // the first one stands, the others fly
constexpr double PLAYING = 30;  // s

// A friend who exists only on the wire, but asks for land as a game does, and builds.
class MadeFriend {
 public:
  // In x and z from the host, numbers 0 to 3 get the centres (-900, -900), (900, -900), (-900,
  // 900) and (900, 900), far from him and from one another.
  MadeFriend(int number, const Guid& room, Vec3 host)
      : _id(DecodePlayerId(1'000'000 + number)),
        _player({.UserId = CodePlayerId(_id).value(),
                 .RoomId = room,
                 .PlayerId = _id,
                 .Name = "Friend " + std::to_string(number),
                 .Center = host + Vec3(number % 2 ? 900.0f : -900.0f, 0, number / 2 ? 900.0f : -900.0f),
                 .Radius = number == 0 ? 1.0f : 400.0f,
                 .Speed = number == 0 ? 0.0f : 10.0f}) {
    // The callback holds this object's address, so a friend must stay where it was made.
    _player.OnHeard = [this](const KitloCore::Peer2PeerMessage& message) { Hear(message.RawMessage); };
  }

  // Goes through stages: wait for the room, greet once, wait for the host's answer and 8 s more,
  // then ask for land at most every 100 ms. Each fourth round also places a block, so about one
  // every 0.4 s.
  void Update() {
    _player.Update();
    if (!_player.IsInRoom()) return;
    if (!std::exchange(_hasGreeted, true)) {
      auto greeting = HandshakeEvent::Create(GlobalTargets::OnlyServer);
      greeting.UserId = _id;
      greeting.Performance = KitloCore::DevicePerformance::High;
      Send(greeting, GlobalTargets::OnlyServer);
    }
    const auto now = std::chrono::steady_clock::now();
    if (!_isIn || now < _next) return;
    _next = now + std::chrono::milliseconds(100);
    AskForLand();
    if (++_rounds % 4 == 0) Build();
  }

  std::atomic<int64_t> Bytes = 0;
  std::atomic<bool> HasWholeView = false;  // only that of the first friend is read

 private:
  static constexpr int VIEW = 8, MOST_OPEN = 64;  // columns

  template <class Event>
  void Send(const Event& event, GlobalTargets targets) {
    UdpPacket packet(event.GetDataLength());
    event.Serialize(packet);
    _player.Send(packet.Take(), targets);
  }

  void Hear(const std::vector<uint8_t>& event) {
    Bytes = _player.BytesReceived();
    if (event.empty()) return;
    UdpPacket packet(event);
    const int64_t kind = packet.ReadInt64();
    if (kind == GameDataEvent::UniqueTypeId) {  // the host answers only players near him, so this one has been seen
      _isIn = true;
      _next = std::chrono::steady_clock::now() + std::chrono::seconds(8);
    }
    // Each column that arrives frees one of the MOST_OPEN places that AskForLand fills.
    if (kind == ChunkDataEvent::UniqueTypeId) --_open;
  }

  void AskForLand() {
    const Vec3 place = _player.Position();
    // A cast alone would round towards zero: x = -1 belongs to column -1, not 0.
    const int x = int(std::floor(place.x / 16)), z = int(std::floor(place.z / 16));
    std::vector<std::pair<int, Vector2i>> missing;
    // The view is a disc: column (7, 3) with 49 + 9 = 58 is below 64 and belongs to it, (8, 0)
    // with 64 does not. Columns never leave _asked, so each is requested once, even if the friend
    // comes back.
    for (int dx = -VIEW; dx <= VIEW; ++dx)
      for (int dz = -VIEW; dz <= VIEW; ++dz)
        if (const Vector2i column(x + dx, z + dz);
            dx * dx + dz * dz < VIEW * VIEW && !_asked.contains({column.x, column.z}))
          missing.emplace_back(dx * dx + dz * dz, column);
    // Nothing is left to ask for and no answer is due. The flag is never taken back, so a friend
    // who flies on to new land keeps it.
    if (missing.empty() && _open == 0) HasWholeView = true;
    // Nearest first, since the loop stops at 64 open requests and leaves the rest to a later
    // round.
    std::ranges::sort(missing, {}, &std::pair<int, Vector2i>::first);
    for (const auto& [_, column] : missing) {
      if (_open >= MOST_OPEN) return;
      ++_open;
      _asked.insert({column.x, column.z});
      auto request = RequestChunkEvent::Create(GlobalTargets::OnlyServer);
      // The request counts in blocks: column -2 becomes -32.
      request.X = column.x * 16;
      request.Z = column.z * 16;
      Send(request, GlobalTargets::OnlyServer);
    }
  }

  void Build() {
    auto change = WorldChangeEvent::Create(GlobalTargets::Others);
    const Vec3 place = _player.Position();
    change.Changes = {{Vector3i(int(place.x), int(place.y) - 2, int(place.z)), BlockData(ItemId::Stone, 0)}};
    Send(change, GlobalTargets::Others);
  }

  const std::string _id;
  Tools::MadePlayer _player;
  std::set<std::pair<int, int>> _asked;
  std::chrono::steady_clock::time_point _next{};
  int _open = 0, _rounds = 0;
  bool _hasGreeted = false, _isIn = false;
};

// The order of the members matters: _thread is declared last and so is destroyed first, which asks
// it to stop and joins it before the friends it updates are gone.
class Visitors {
 public:
  Visitors(const Guid& room, Vec3 host) {
    for (int i = 0; i < FRIENDS; ++i) _all.push_back(std::make_unique<MadeFriend>(i, room, host));
    _thread = std::jthread([this](const std::stop_token& end) {
      while (!end.stop_requested()) {
        for (const auto& one : _all) one->Update();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
      }
    });
  }
  bool HasWholeView() const {
    return std::ranges::all_of(_all, [](const auto& one) { return one->HasWholeView.load(); });
  }
  int64_t Bytes(int number) const { return _all[size_t(number)]->Bytes; }

 private:
  std::vector<std::unique_ptr<MadeFriend>> _all;
  std::jthread _thread;
};

// Another game on this machine joins, and tells how long it took until its player could walk.
class RealGuest {
 public:
  RealGuest() {
    const std::string folder = _folder.Path(), stats = Stats();
    // This link leads to the running program, so guest and host are the same build.
    std::string program = "/proc/self/exe";
    std::vector<std::string> words = {program,      "world", "--headless",    "--join",  "127.0.0.1",
                                      "--data-dir", folder,  "--until-built", "--stats", stats};
    // posix_spawn wants writable strings and a null pointer at the end. The pointers lead into
    // words, which must not change or go before the call returns.
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    if (posix_spawn(&_process, program.c_str(), nullptr, nullptr, arguments.data(), environ) != 0)
      throw std::runtime_error("No second game can be started.");
  }
  // A _process of 0 has already been waited for, and its id may belong to another program by now,
  // so nothing is killed. Otherwise the guest is dead before _folder, destroyed after this body,
  // deletes its files.
  ~RealGuest() {
    if (_process == 0) return;
    kill(_process, SIGKILL);
    waitpid(_process, nullptr, 0);
  }
  // Does not block, so that the host's frames go on while the guest joins. Once the guest has been
  // waited for, later calls return true at once.
  bool HasEnded() {
    if (_process != 0 && waitpid(_process, nullptr, WNOHANG) == _process) _process = 0;
    return _process == 0;
  }
  // Takes the number right behind the name: "enter_seconds": 0.8 gives 0.8. Without the file or
  // the entry the result is -1.
  double Seconds() const {
    constexpr std::string_view NAME = "\"enter_seconds\": ";
    const std::string text = Engine::Files::ReadText(Stats()).value_or("");
    const size_t at = text.find(NAME);
    return at == text.npos ? -1 : std::stod(text.substr(at + NAME.size()));
  }

 private:
  std::filesystem::path Stats() const { return _folder.Path() / "stats.json"; }

  const TemporaryFolder _folder{"guest"};
  pid_t _process = 0;
};

double Memory() {
  // Gives free heap pages back to the system first, so that memory already released counts as
  // little as possible.
  malloc_trim(0);
  return double(Engine::Device::ProcessMemoryBytes()) / (1 << 20);
}

Routine BeTogether(ClientPlayerController& player, FrameTimes& times) {
  Peer2PeerManager& sharing = *Locator().Network()->Peer2PeerManager();
  IEntityLifeCycleSystem& life = *Locator().EntityLifeCycleSystem();
  // Populating is switched off before the creatures are removed, or new ones could take their
  // place.
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  sharing.SetShared(true);
  if (!sharing.IsHost()) throw std::runtime_error("The world cannot be shared.");
  while (!sharing.Network().ConnectionId()) co_await Engine::NextFrame();

  double joining = 0;
  {
    // This scope ends the guest and deletes its folder before the memory baseline is taken.
    RealGuest guest;
    while (!guest.HasEnded()) co_await Engine::NextFrame();
    joining = guest.Seconds();
  }
  Bustle bustle(player.CurrentPosWorld());
  for (int second = 0; second < 15; ++second) {  // until the host's game takes no more memory for itself
    bustle.GoOn();
    co_await Engine::Seconds(1);
  }
  const double before = Memory();
  const Visitors company(Guid(sharing.RoomId()), player.Eyes());
  // Land that has not come after 60 s of real time fails the run instead of letting it wait
  // forever.
  for (const double end = Engine::Time::Real() + 60; !company.HasWholeView();) {
    if (Engine::Time::Real() > end) throw std::runtime_error("The friends do not get their land.");
    co_await Engine::NextFrame();
  }
  times.Clear();
  // The counters have run since the friends came, so traffic is a difference: 460,800 bytes more
  // after 30 s are 15 KB/s.
  const int64_t standing = company.Bytes(0), flying = company.Bytes(1);
  for (const double begin = Engine::Time::Real(); Engine::Time::Real() < begin + PLAYING;) {
    bustle.GoOn();
    co_await Engine::Seconds(1);
  }
  std::printf("%d friends, %d columns, %d creatures\n", FRIENDS, Locator().World()->GetAllChunksCount(),
              int(life.GetEntities().size()));
  times.Print(stdout);
  PrintBudgetHead();
  PrintBudget("tick, median", double(times.GameTick(0.5f)), 2, "ms");
  PrintBudget("tick, 99 %", double(times.GameTick(0.99f)), 6, "ms");
  PrintBudget("main thread per frame, median", double(times.WholeFrame(0.5f)), 3, "ms");
  PrintBudget("main thread per frame, 99 %", double(times.WholeFrame(0.99f)), 8, "ms");
  // The made friends live in this process, so what they hold themselves is part of this figure.
  PrintBudget("memory for each friend", (Memory() - before) / FRIENDS, 12, "MB");
  PrintBudget("to a friend who stands", double(company.Bytes(0) - standing) / PLAYING / 1024, 15, "KB/s");
  PrintBudget("to one who flies over new land", double(company.Bytes(1) - flying) / PLAYING / 1024, 60, "KB/s");
  PrintBudget("from \"Join\" to standing", joining, 1, "s");
}

}  // namespace

int RunTogether(const CommandLine& line) { return PlayWorld(BusyWorld(line), BeTogether); }

}  // namespace Qel::Quarvo
