#include "network/link/RelayLink.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <unordered_map>

#include "core/Budgets.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "helpers/io/HostAddress.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/net/MultiplayerTcpClient.h"
#include "network/link/TesselNetworkScheduler.h"
#include "network/relay/Host.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogCategory;
using KitloCore::DisconnectMessage;
using KitloCore::HelloMessage;
using KitloCore::MessageType;
using KitloCore::MultiplayerTcpClient;
using KitloCore::Peer2PeerMessage;

namespace {

constexpr uint8_t PROTOCOL_VERSION = 5;
constexpr double LONGEST_WAIT = 15;           // s until the relay answers
constexpr double LONGEST_STEP = 0.25;         // s of a long frame that count as silence of the host
constexpr size_t LARGEST_QUEUE = 1 << 20;     // bytes of messages that wait for a connection
constexpr size_t LARGEST_BACKLOG = 64 << 20;  // bytes that have arrived and wait for the main thread
constexpr size_t FAIR_WAIT = 64 << 10;        // bytes of one guest that may wait in any case
constexpr size_t FAIR_SHARE = 256 << 10;   // bytes of one guest that may come in a second, too: 13,000 changed blocks
constexpr size_t MOST_A_SECOND = 2 << 20;  // bytes of all guests beyond that; half of it are 50,000 changed blocks
constexpr std::chrono::seconds FAREWELL(2), NEXT_TRY(1);

// What has arrived and waits for the main thread, in all and for each sender. What guests say too much in a second is
// not heard, because reading it would take all the time of the main thread. Where much waits, nobody is heard who has
// more than his share of it: one guest could else end the link of a game whose frame takes long. The host is always
// heard. Any thread.
class Backlog {
 public:
  std::atomic<int64_t> HostId = 0;

  // False: the message must be dropped. Throws when there is too much all the same.
  bool Add(MessageType type, int64_t sender, size_t cost) {
    std::lock_guard lock(_lock);
    const bool isTalk = type == MessageType::Peer2Peer && sender != HostId;
    if (isTalk && !_fair.Spend(sender, cost) && !_beyond.Spend(0, cost)) return false;
    Sender& from = _senders[sender];
    const bool isGreedy = from.Bytes + cost > FAIR_WAIT && _bytes > LARGEST_BACKLOG / 2;
    // Others must hear that he goes, and that he is there again.
    const bool isNews = type == MessageType::Disconnect || (type == MessageType::Hello && from.HasLeft);
    if (isGreedy && !isNews && sender != HostId) return false;
    if (type == MessageType::Hello || type == MessageType::Disconnect) from.HasLeft = type == MessageType::Disconnect;
    if (_bytes + cost > LARGEST_BACKLOG) throw std::runtime_error("too much has come at once");
    _bytes += cost;
    from.Bytes += cost;
    return true;
  }
  void Remove(int64_t sender, size_t cost) {
    std::lock_guard lock(_lock);
    _bytes -= cost;
    const auto from = _senders.find(sender);
    if ((from->second.Bytes -= cost) == 0) _senders.erase(from);
  }

 private:
  struct Sender {
    size_t Bytes = 0;
    bool HasLeft = false;  // left the room, by the newest message about him
  };
  std::mutex _lock;
  size_t _bytes = 0;
  std::unordered_map<int64_t, Sender> _senders;
  Core::Budgets _fair{FAIR_SHARE, 1, Core::Budgets::MachineClock};  // bytes of each guest
  Core::Budgets _beyond{MOST_A_SECOND, 1, Core::Budgets::MachineClock};
};

// 0: the relay itself, or nobody.
int64_t SenderOf(std::span<const uint8_t> message) try {
  switch (MessageType(message[1])) {
    case MessageType::Hello:
      return HelloMessage().Deserialize(message).UserId;
    case MessageType::Disconnect:
      return DisconnectMessage().Deserialize(message).UserId;
    case MessageType::Peer2Peer:  // his id comes first, and copying the rest would take time
      return KitloCore::ByteReader(message.subspan(KitloCore::Message::HEAD_SIZE)).Read<int64_t>();
    default:
      return 0;
  }
} catch (const KitloCore::RecordError&) {
  return 0;
}

}  // namespace

// --- Line: one connection to the relay. Connects, sends in rounds and disconnects on a thread of its own

class RelayLink::Line {
 public:
  struct Target {
    std::string Host;
    int Port = 0;
    bool HasOwnRelay = false;
    std::vector<uint8_t> Hello;
    std::chrono::milliseconds Round{20};
  };

  Line(RelayLink& link, uint64_t number, Target target) : _link(link), _number(number), _target(std::move(target)) {}

  void Run();
  void SendRound();
  void QueueStates();
  void SendQueue();  // sends all waiting messages once the relay has let this player in
  void SayHelloAgain() { _scheduler.ScheduleMessage(int32_t(_target.Round.count()), _target.Hello); }

  // These are called on the main thread, and return at once.
  void End() { Signal(_isEnding); }  // after all messages were sent
  void ConnectAgain() { Signal(_isToConnectAgain); }
  bool IsOpen() const { return _isOpen; }
  bool HasEnded() const { return _hasEnded; }
  bool HasOwnRelay() const { return _hasOwnRelay; }
  bool SendsByFrames() const { return _isVirtual; }  // else its own thread sends the rounds
  int64_t PartOfMessage() const;                     // changes with every new part of an unfinished message; 0: none

  Quarvo::Backlog Backlog;

 private:
  void Signal(bool& flag) {
    std::lock_guard lock(_lock);
    flag = true;
    _wake.notify_all();
    if (!_isOpen && _client) _client->Close();  // cancels a connection attempt
  }
  bool Wait(std::chrono::milliseconds time) {  // false: it was interrupted
    std::unique_lock lock(_lock);
    return !_wake.wait_for(lock, time, [this] { return _isEnding || _isToConnectAgain; });
  }
  std::shared_ptr<MultiplayerTcpClient> Client() const {
    std::lock_guard lock(_lock);
    return _client;
  }
  void Connect();
  void OnOpen();
  void OnError(const std::string& message, const std::string& details);
  void OnMessage(std::span<const uint8_t> message);

  RelayLink& _link;
  const uint64_t _number;
  const Target _target;
  const bool _isVirtual = Engine::Time::IsVirtual();
  TesselNetworkScheduler _scheduler;
  int _stateCounter = 0;
  Relay::Host _relay;

  mutable std::mutex _lock;
  std::condition_variable _wake;
  std::shared_ptr<MultiplayerTcpClient> _client;
  bool _isEnding = false, _isToConnectAgain = false;
  bool _hasFailed = false;  // the connection of `_client` has failed
  std::atomic<bool> _isOpen = false, _hasBeenOpen = false, _hasEnded = false, _hasOwnRelay = false;
};

void RelayLink::Line::Run() {
  pthread_setname_np(pthread_self(), "PusherLoop");
  bool doesTryAgain = _target.HasOwnRelay;
  for (bool isOver = false; !isOver;) {
    Connect();
    while (_isOpen && Wait(_target.Round))
      if (!_isVirtual) SendRound();
    _isOpen = false;  // errors after this are not reported
    if (const auto client = Client()) client->Finish(FAREWELL);
    std::shared_ptr<MultiplayerTcpClient> last;  // destroyed without the lock, for which its threads may wait
    {
      std::lock_guard lock(_lock);
      last = std::exchange(_client, nullptr);
      doesTryAgain |= std::exchange(_isToConnectAgain, false);
      isOver = _isEnding || !doesTryAgain;
    }
    last.reset();
    if (!isOver) Wait(NEXT_TRY);
  }
  _relay.Stop();
  _hasEnded = true;
}

void RelayLink::Line::Connect() {
  if (_target.HasOwnRelay && !_relay.IsListening()) {
    _relay.Start(_target.Host, _target.Port);
    _hasOwnRelay = _relay.IsListening();
    if (!_hasOwnRelay) _relay.Stop();  // another game on this machine is a host, and its relay serves this one, too
  }
  const auto client = std::make_shared<MultiplayerTcpClient>(_target.Host, _target.Port, false);
  client->OnOpen.Add(Engine::Delegate<>::Bind<&Line::OnOpen>(this));
  client->OnError.Add(Engine::Delegate<const std::string&, const std::string&>::Bind<&Line::OnError>(this));
  client->OnMessage.Add(Engine::Delegate<std::span<const uint8_t>>::Bind<&Line::OnMessage>(this));
  {
    std::lock_guard lock(_lock);
    if (_isEnding) return;
    _client = client;
    _hasFailed = false;
  }
  client->Connect();
}

void RelayLink::Line::OnOpen() {
  {
    std::lock_guard lock(_lock);
    if (_hasFailed) return;  // the connection failed while it was being opened
    _isOpen = _hasBeenOpen = true;
  }
  Client()->Send(_target.Hello);
  _link._stats.UpdateStats(0, int64_t(_target.Hello.size()));
}

void RelayLink::Line::OnError(const std::string& message, const std::string& details) {
  {
    std::lock_guard lock(_lock);
    _hasFailed = true;
    if (!_isOpen && (_hasBeenOpen || _target.HasOwnRelay)) return;  // the thread disconnects, or tries again
  }
  _link.PostFrom(_number, [this, text = "Error on socket: " + message + " at " + details] { _link.OnError(text); });
}

void RelayLink::Line::OnMessage(std::span<const uint8_t> message) {
  _link._stats.UpdateStats(int64_t(message.size()), 0);
  if (message.size() < 2) return;
  const int64_t sender = SenderOf(message);
  if (!Backlog.Add(MessageType(message[1]), sender, message.size() + Relay::MESSAGE_COST)) return;
  _link.PostFrom(_number, [this, sender, bytes = std::vector<uint8_t>(message.begin(), message.end())] {
    Backlog.Remove(sender, bytes.size() + Relay::MESSAGE_COST);
    _link.OnMessage(bytes);
  });
}

void RelayLink::Line::SendQueue() {
  const auto client = Client();
  std::lock_guard lock(_link._queue.Lock);  // held while sending, so that two threads keep the order
  if (!client || !_link._queue.IsOpen) return;
  for (const std::vector<uint8_t>& message : _link._queue.Messages) {
    client->Send(message);
    _link._stats.UpdateStats(0, int64_t(message.size()));
  }
  _link._queue.Clear();
}

void RelayLink::Line::SendRound() {
  const auto client = Client();
  if (!client) return;
  for (const std::vector<uint8_t>& message : _scheduler.Tick()) client->Send(message);
  const int step = _stateCounter;
  _stateCounter = step < StateSteps ? step + 1 : 0;
  if (step == 0) QueueStates();
  SendQueue();
}

// The queue is locked while the states are read, so that they stand in it behind all that was said before.
void RelayLink::Line::QueueStates() {
  std::scoped_lock lock(_link._statesLock, _link._queue.Lock);
  if (!_link._queue.IsOpen || !_link._states) return;
  for (Peer2PeerMessage& state : _link._states()) {
    state.UserId = _link._queue.UserId;
    _link._queue.Add(state.Serialize(PROTOCOL_VERSION));
  }
}

int64_t RelayLink::Line::PartOfMessage() const {
  const auto client = Client();
  return client && client->IsReceivingMessage() ? client->LastReceived().time_since_epoch().count() : 0;
}

// --- RelayLink, on the main thread

std::optional<TesselNetworkSettings> ReadRelaySettings(std::string_view address) {
  TesselNetworkSettings settings;
  const std::optional<HostAddress> relay = ReadHostAddress(address, settings.Port);
  if (!relay) return {};
  settings.Host = relay->Host;
  settings.Port = relay->Port;
  return settings;
}

RelayLink::RelayLink(Engine::FrameLoop& frames, int localPort) : _localPort(localPort), _object(frames) {}

RelayLink::~RelayLink() {
  Stop();
  if (_thread.joinable()) _thread.join();
}

void RelayLink::Start(const Room& room) {
  Stop();
  _room = room;
  _isStarted = true;
  _hostId = 0;
  _others.clear();
  EndSilence();
  _lastFrame = Engine::Time::Real();
  {
    std::lock_guard lock(_queue.Lock);
    // Whoever joins by address learns later which room it is.
    const bool isOther = room.RoomId != KitloCore::Guid::Empty && _queue.RoomId != room.RoomId;
    if (isOther || _queue.UserId != room.UserId) _queue.Clear();
    _queue.UserId = room.UserId;
    if (isOther) _queue.RoomId = room.RoomId;
  }

  HelloMessage hello{.Provider = KitloCore::Provider::Google, .CloneId = KitloCore::CloneId::Ulbran};
  hello.UserId = room.UserId;
  hello.WorldId = -1;
  hello.RoomId = room.RoomId;
  hello.MultiplayerType = KitloCore::MultiplayerType::Peer2Peer;
  hello.Peer2PeerClientType = room.IsHost ? 0 : 1;
  const bool isAllowed = Engine::Device::IsNetworkAllowed();
  Line::Target target{.Port = _localPort,
                      .HasOwnRelay = isAllowed && room.IsHost && !room.IsRemote,
                      .Hello = hello.Serialize(PROTOCOL_VERSION),
                      .Round = std::chrono::milliseconds(_settings.NetworkFps)};
  target.Host = room.IsRemote ? RemoteHost() : room.IsHost ? "127.0.0.1" : _localHost;
  if (room.IsRemote) target.Port = RemotePort();
  _endpoint = target.Host + ":" + std::to_string(target.Port);

  _line = std::make_shared<Line>(*this, ++_lineNumber, std::move(target));
  if (!isAllowed) _line->End();
  // The thread first waits for that of the last connection, which may still be sending or use the port.
  _thread = std::thread([line = _line, last = std::move(_thread)]() mutable {
    if (last.joinable()) last.join();
    line->Run();
  });
  _object.Begin(Engine::Delegate<>::Bind<&RelayLink::OnFrame>(this));
  if (!isAllowed) PostFrom(_lineNumber, [this] { OnError("the network is switched off"); });
}

void RelayLink::Stop() {
  if (!std::exchange(_isStarted, false)) return;
  EndWaiting();  // the silence may pass, and nobody knows whether he comes back
  _line->SendQueue();
  SetApproved(false);
  _line->End();
}

void RelayLink::Lose(LinkLoss loss) {
  _isStarted = false;
  SetApproved(false);
  _line->End();
  Lost.Raise(loss);
}

void RelayLink::SetApproved(bool isApproved) {
  _isHelloApproved = isApproved;
  _isWaiting = false;
  std::lock_guard lock(_queue.Lock);
  _queue.IsOpen = isApproved;
}

bool RelayLink::IsConnected() const { return _isStarted && _line->IsOpen(); }

TesselNetworkAuthority RelayLink::Authority() const {
  const bool isIn = _isHelloApproved && IsConnected();
  if (_isStarted && _room.IsHost) return isIn ? TesselNetworkAuthority::Server : TesselNetworkAuthority::PreServer;
  return isIn ? TesselNetworkAuthority::Client : TesselNetworkAuthority::PreClient;
}

bool RelayLink::HasOwnRelay() const { return _isStarted && _line->HasOwnRelay(); }

void RelayLink::Send(Peer2PeerMessage message) {
  std::lock_guard lock(_queue.Lock);
  message.UserId = _queue.UserId;
  _queue.Add(message.Serialize(PROTOCOL_VERSION));
}

void RelayLink::SendRawMessage(std::vector<uint8_t> bytes) {
  std::lock_guard lock(_queue.Lock);
  _queue.Add(std::move(bytes));
}

void RelayLink::Queue::Add(std::vector<uint8_t> message) {
  Bytes += message.size();
  Messages.push_back(std::move(message));
  while (!IsOpen && Bytes > LARGEST_QUEUE) {
    Bytes -= Messages.front().size();
    Messages.pop_front();
  }
}

void RelayLink::RepeatStates(std::function<std::vector<Peer2PeerMessage>()> states) {
  std::lock_guard lock(_statesLock);
  _states = std::move(states);
}

void RelayLink::PostFrom(uint64_t line, std::function<void()> action) {
  _object.Add([this, line, action = std::move(action)] {
    if (_isStarted && line == _lineNumber) action();
  });
}

void RelayLink::OnFrame() {
  if (_isStarted) {
    if (_line->SendsByFrames()) SendVirtualRounds();
    if (!_room.IsHost || !_isHelloApproved) WatchSilence();
  }
  if (_isStarted || !_line->HasEnded()) return;
  _thread.join();
  _line.reset();
  _object.End();
}

void RelayLink::SendVirtualRounds() {
  const double round = _settings.NetworkFps / 1000.0, now = Engine::Time::Real();
  if (_nextRound > now + round) _nextRound = now;  // the virtual clock was reset
  for (int left = 10; left > 0 && _nextRound <= now; --left, _nextRound += round) _line->SendRound();
  _nextRound = std::max(_nextRound, now);
}

void RelayLink::EndSilence() {
  _silence = 0;
  _silentSince = std::chrono::steady_clock::now();
  EndWaiting();
}

void RelayLink::EndWaiting() {
  if (_isWaiting) SetApproved(true);
}

bool RelayLink::IsSilentFor(double limit) const {
  if (_silence <= limit) return false;
  // Under a virtual clock real time counts, too, because it may run thirty times faster than the sockets.
  const std::chrono::duration<double> onOurClock = std::chrono::steady_clock::now() - _silentSince;
  return !Engine::Time::IsVirtual() || onOurClock.count() > limit / 4;
}

// Notices when the host has gone silent. Long frames count for little: messages of the host may have arrived meanwhile.
void RelayLink::WatchSilence() {
  const double now = Engine::Time::Real();
  _silence += std::clamp(now - _lastFrame, 0.0, LONGEST_STEP);
  _lastFrame = now;
  const int64_t part = _isHelloApproved ? _line->PartOfMessage() : 0;  // parts of a long message end the silence, too
  if (part && part != std::exchange(_lastPart, part)) EndSilence();
  if (IsSilentFor(_isHelloApproved ? SilenceTimeout : LONGEST_WAIT)) return Lose(LinkLoss::Silence);
  if (!_isHelloApproved || _isWaiting || !IsSilentFor(SpeaksOn)) return;
  _isWaiting = true;
  std::lock_guard lock(_queue.Lock);
  _queue.IsOpen = false;
}

void RelayLink::OnError(const std::string& failure) {
  Core::DebugQel::LogWarning(failure, LogCategory::Multiplayer);
  Lose(LinkLoss::Broken);
}

void RelayLink::OnMessage(const std::vector<uint8_t>& bytes) {
  switch (MessageType(bytes[1])) {
    case MessageType::Hello:
      return OnHello(HelloMessage().Deserialize(bytes));
    case MessageType::Disconnect:
      return OnDisconnect(DisconnectMessage().Deserialize(bytes).UserId);
    case MessageType::Peer2Peer: {
      const Peer2PeerMessage message = Peer2PeerMessage().Deserialize(bytes);
      if (_hostId != 0 && message.UserId == _hostId) EndSilence();
      return Received.Raise(message);
    }
    default:
      return;
  }
}

void RelayLink::OnHello(const HelloMessage& hello) {
  const bool isThisRoom = hello.RoomId == _room.RoomId;
  if (hello.UserId != _room.UserId) {
    if (!isThisRoom) return;
    if (hello.Peer2PeerClientType == 0) _line->Backlog.HostId = _hostId = hello.UserId;
    if (std::ranges::count(_others, hello.UserId)) return PlayerLeft.Raise(hello.UserId);  // the player has come back
    if (std::ssize(_others) >= Relay::RelayLimits().Links) throw std::runtime_error("too many players in one room");
    return _others.push_back(hello.UserId);
  }
  if (!isThisRoom && _room.RoomId != KitloCore::Guid::Empty) return;
  if (_isHelloApproved) return;  // a second greeting would make a second body for this player
  if (hello.ResponseCode != 0) {
    _line->SayHelloAgain();  // no such room yet, or the relay still has this player's old connection
    SetApproved(false);
    if (hello.ResponseCode == HelloMessage::ID_TAKEN && IsSilentFor(OldLineForgotten)) IdTaken.Raise();
    return;
  }
  // The relay still has the room of this host's last game, in which he counts as a guest: he connects again.
  if (_room.IsHost && hello.Peer2PeerClientType != 0) {
    _others.clear();
    return _line->ConnectAgain();
  }

  _room.RoomId = hello.RoomId;
  if (_room.IsHost) _line->Backlog.HostId = _hostId = _room.UserId;
  EndSilence();
  {
    std::lock_guard lock(_queue.Lock);
    if (_queue.RoomId != hello.RoomId) _queue.Clear();
    _queue.RoomId = hello.RoomId;
  }
  SetApproved(true);
  Connected.Raise(_room.UserId);
}

void RelayLink::OnDisconnect(int64_t userId) {
  if (userId == _room.UserId) return Lose(LinkLoss::SentAway);
  if (std::erase(_others, userId)) PlayerLeft.Raise(userId);
}

}  // namespace Qel::Quarvo
