/*
 * Measures what a relay costs and how long messages take through it. ServerProcess runs the relay
 * and tells its port, processor time and memory, while Company drives eight players in one loop.
 * Build numbers a block by its place, and Hear finds the time of sending by that number. RunRelay
 * plays for two seconds, throws those delays away, and then takes differences over fifteen
 * seconds.
 */
#include "benchmarks/RelayScene.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "benchmarks/Budget.h"
#include "benchmarks/ServerProcess.h"
#include "network/relay/Host.h"
#include "network/wire/LumvexEvents.h"
#include "tools/standin/MadePlayer.h"

namespace Qel::Quarvo {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Tools::MadePlayer;

constexpr int PLAYERS = 8;
constexpr std::chrono::seconds BEFORE(2), LISTENING(15);
constexpr std::chrono::milliseconds BUILDING(400);  // between two blocks of one player

// The handlers of the players hold `this`, so a Company has to stay where it was made.
class Company {
 public:
  explicit Company(int port) {
    const KitloCore::Guid room = KitloCore::Guid::NewGuid();
    for (int id = 1; id <= PLAYERS; ++id) {
      // All share one room, and the first player is its host.
      const MadePlayer::Options options{.Port = port, .UserId = id, .RoomId = room, .IsHost = id == 1};
      _players.push_back(std::make_unique<MadePlayer>(options));
      _players.back()->OnHeard = [this](const KitloCore::Peer2PeerMessage& message) { Hear(message); };
      // Spreads the first blocks evenly over the 400 ms: player 1 builds after 50 ms, player 8
      // after 400.
      _nextBlock.push_back(Clock::now() + BUILDING * id / PLAYERS);
    }
  }

  void Play(std::chrono::seconds time) {
    for (const auto end = Clock::now() + time; Clock::now() < end;) {  // without a rest, which would count as delay
      for (size_t i = 0; i < _players.size(); ++i) {
        if (Clock::now() >= _nextBlock[i]) Build(i);
        _players[i]->Update();
      }
    }
  }

  // Delays since the last call, in milliseconds from the player who builds to each who hears of it.
  std::vector<double> TakeDelays() { return std::exchange(_delays, {}); }
  double Received() const { return Sum(&MadePlayer::BytesReceived); }  // by one player, on average
  double Sent() const { return Sum(&MadePlayer::BytesSent); }

 private:
  // A block's place tells when it was set.
  void Build(size_t player) {
    auto change = WorldChangeEvent::Create(KitloCore::GlobalTargets::Others);
    // The number of blocks sent so far becomes x: the third block lies at x = 2, and its time goes
    // to _sent[2] below.
    change.Changes = {{KitloCore::Vector3i(int32_t(_sent.size()), 64, 0), BlockData(KitloCore::ItemId::Stone, 0)}};
    UdpPacket packet(change.GetDataLength());
    change.Serialize(packet);
    _players[player]->Send(packet.Take());
    _sent.push_back(Clock::now());
    // Counts from the planned time, not from now, so that a late block does not slow the rate.
    _nextBlock[player] += BUILDING;
  }

  // One list of times serves all players, as they share this process and its clock. A message
  // without changes or with an unknown x throws.
  void Hear(const KitloCore::Peer2PeerMessage& message) {
    auto change = WorldChangeEvent::Create(KitloCore::GlobalTargets::Others);
    UdpPacket packet(message.RawMessage);
    change.Deserialize(message.UserId, packet);
    const auto delay = Clock::now() - _sent.at(size_t(change.Changes.at(0).WorldPos.x));
    _delays.push_back(std::chrono::duration<double, std::milli>(delay).count());
  }

  // Gives the mean over the players, not the sum.
  double Sum(int64_t (MadePlayer::*bytes)() const) const {
    double sum = 0;
    for (const auto& player : _players) sum += double((*player.*bytes)());
    return sum / PLAYERS;
  }

  std::vector<std::unique_ptr<MadePlayer>> _players;
  std::vector<Clock::time_point> _nextBlock, _sent;
  std::vector<double> _delays;
};

}  // namespace

int RunRelay() {
  const ServerProcess relay([] {
    const auto host = std::make_shared<Relay::Host>();
    // Port 0 lets the system choose a free one, which is why the players have to ask for it.
    host->Start("127.0.0.1", 0);
    return ServerProcess::Server{host, host->Port()};
  });
  Company company(relay.Ask().Port);
  company.Play(BEFORE);
  company.TakeDelays();
  // The counters run on from the start, so what they show after the warm-up is taken off at the
  // end.
  const double cpu = relay.Ask().Cpu, received = company.Received(), sent = company.Sent();
  company.Play(LISTENING);
  const ServerProcess::Cost cost = relay.Ask();
  std::vector<double> delays = company.TakeDelays();
  std::ranges::sort(delays);
  const double seconds = double(LISTENING.count());

  std::printf("%d players, %zu messages about blocks\n", PLAYERS, delays.size());
  PrintBudgetHead();
  // Seconds of processor time over seconds that passed: 0.3 s in 15 s is 2 %.
  PrintBudget("the relay, of one core", (cost.Cpu - cpu) / seconds * 100, 2, "%");
  PrintBudget("its memory", cost.Memory / (1 << 20), 8, "MB");
  PrintBudget("a message through it, median", delays.at(delays.size() / 2), 0.2, "ms");
  // Eight players with 2.5 blocks a second, each heard by seven, make about 2100 delays in 15 s;
  // place 2079 of the sorted list is then the 99 % mark.
  PrintBudget("99 %", delays.at(delays.size() * 99 / 100), 2, "ms");
  PrintBudget("to one player", (company.Received() - received) / seconds / 1024, 12, "KB/s");
  PrintBudget("from him", (company.Sent() - sent) / seconds / 1024, 2, "KB/s");
  return 0;
}

}  // namespace Qel::Quarvo
