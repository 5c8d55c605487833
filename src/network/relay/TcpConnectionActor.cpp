/*
 * Carries one link through three states: waiting for a session, waiting for its player, and work.
 * Until work begins, received bytes and outgoing messages are stored; binding the player reads the
 * bytes first and then sends the messages. From then on received bytes are cut into messages for
 * the player, and each frame sent is counted so that the server can limit what waits. Session
 * events take the relay's lock, under which the timed checks run too. Closing, from either side,
 * ends in Stop.
 */
#include "network/relay/TcpConnectionActor.h"

#include "core/DebugQel.h"
#include "kitlo/net/TcpServerAsync.h"
#include "network/relay/Player.h"
#include "network/relay/TcpServerActor.h"

namespace Qel::Quarvo::Relay {

using std::chrono::steady_clock;

TcpConnectionActor::TcpConnectionActor(RelayContext& relay, TcpServerActor& server) : _relay(relay), _server(server) {
  AllowFrames(relay.Limits.FrameBeforeHello);
}

void TcpConnectionActor::OnMessage(const RawConnect& message) {
  if (_state != State::WaitConnection) return;
  _session = message.Session;
  _session->Turn = _relay.Limits.GuestsTurn;
  _address = _session->Address();
  Subscribe();
  _state = State::Initialize;
}

void TcpConnectionActor::OnMessage(const BindPlayerToConnection& message) {
  if (_state != State::Initialize || !_session) return;
  _player = message.Player;
  _session->StartListening();
  // Must come before the stored data is handled: in another state the bytes would stay stored, and
  // the loop below would put each message back into the queue it is emptying.
  _state = State::Work;
  StartCheckDisconnectByTimeout();
  OnMessage(ProcessMessage{});
  for (; !_messages1.empty(); _messages1.pop_front()) OnMessage(NetworkByteMessage{_messages1.front()});
}

void TcpConnectionActor::TrustHost() {
  AllowFrames(KitloCore::MultiplayerSocketStream::LARGEST);
  if (!_session) return;
  _session->Turn = _relay.Limits.HostsTurn;
  _session->ComeFirst();
}

// --- Receiving

void TcpConnectionActor::SessionOnReceive(std::span<const uint8_t> bytes) {
  std::lock_guard lock(_relay.Lock);
  OnMessageReceived({bytes});
}

void TcpConnectionActor::OnMessageReceived(const TcpReceived& received) {
  _lastMessageTime = steady_clock::now();
  if (_state == State::Work) return TakeApart(received.Data);
  _tail = _tail.Concat(
      ByteString::FromBytes(std::make_shared<const std::vector<uint8_t>>(received.Data.begin(), received.Data.end())));
}

void TcpConnectionActor::OnMessage(const ProcessMessage&) {
  if (_state == State::Work) TakeApart(std::exchange(_tail, ByteString::Empty).ToArray());
}

void TcpConnectionActor::TakeApart(std::span<const uint8_t> bytes) {
  std::span<const uint8_t> message;
  // A message can make the player close this connection, so the session is checked before each one
  // and the rest is left unread.
  for (size_t offset = 0; _session && _socketStream.TryReceive(bytes, offset, message);)
    _player->OnMessage(NetworkByteMessage{message});
}

// --- Sending

void TcpConnectionActor::OnMessage(const NetworkByteMessage& message) {
  if (_state != State::Work) {
    _messages1.emplace_back(message.Message.begin(), message.Message.end());
  } else if (const auto session = _session) {
    const std::vector<uint8_t> frame = KitloCore::MultiplayerSocketStream::PackMessage(message.Message);
    if (message.Guest && !TakesFrom(message.Guest, frame.size())) return;
    // Counted before Send, because Waiting() may include the frame at once, and `_sent -
    // Waiting()` must not go below zero.
    _sent += frame.size();
    session->Send(frame);
    WatchSlowLink();
  }
}

// Of what waits for a slow connection, guests may have said only so much, or they could fill it until it is closed.
// Each of them may take half of what the others leave, so there is always room for one more.
bool TcpConnectionActor::TakesFrom(const Player* guest, size_t bytes) {
  // Messages that end within the bytes already taken no longer count. With 500 sent and 200
  // waiting, 300 are taken: a message ending at 300 goes, one ending at 350 still counts in full.
  const uint64_t taken = _sent - Waiting();
  for (; !_ofGuests.empty() && _ofGuests.front().End <= taken; _ofGuests.pop_front()) {
    const Words& words = _ofGuests.front();
    _guestBytes -= words.Bytes;
    if ((_bytesOf[words.Guest] -= words.Bytes) == 0) _bytesOf.erase(words.Guest);
  }
  const auto own = _bytesOf.find(guest);
  const size_t before = own == _bytesOf.end() ? 0 : own->second;
  // With a limit of 1000 and 500 waiting from others, a guest with nothing waiting may add 250, as
  // 500 + 0 + 2 * 250 is just allowed. If no guest has anything waiting, a message of any size
  // passes.
  if (_guestBytes > 0 && _guestBytes + before + 2 * bytes > _relay.Limits.SlowGuestBytes) return false;
  _ofGuests.push_back({guest, bytes, _sent + bytes});
  _guestBytes += bytes;
  _bytesOf[guest] += bytes;
  return true;
}

size_t TcpConnectionActor::Waiting() const { return _session ? _session->Waiting() : 0; }

void TcpConnectionActor::WatchSlowLink() {
  const size_t waiting = Waiting();
  if (waiting > _relay.Limits.SlowBytes) return Close("does not take what it is sent");
  _server.CountWaiting(*this, waiting);
  // CountWaiting may have closed this very link, hence the new look at the session. A token means
  // that a check is already planned.
  if (!_session || waiting == 0 || _slowLinkToken) return;
  _taken = _sent - waiting;
  _takenTime = steady_clock::now();
  OnMessage(CheckSlowLink{});
}

void TcpConnectionActor::OnMessage(const CheckSlowLink&) {
  // Stays empty if nothing waits any more, so that WatchSlowLink can start a new round of checks
  // later.
  _slowLinkToken.reset();
  const size_t waiting = Waiting();
  if (waiting == 0) return;
  const Time now = steady_clock::now();
  if (std::exchange(_taken, _sent - waiting) != _taken) _takenTime = now;
  if (now - _takenTime >= _relay.Limits.SlowTime) return Close("takes nothing of what it is sent");
  _slowLinkToken = Schedule(_relay.Limits.SlowTime / 8, CheckSlowLink{});
}

// --- Time-outs and closing

bool TcpConnectionActor::HasBeenSilentFor(std::chrono::milliseconds time) const {
  return steady_clock::now() - _lastMessageTime >= time;
}

void TcpConnectionActor::StartCheckDisconnectByTimeout() {
  // Before the first bytes `_lastMessageTime` is the clock's zero, which would look like a long
  // silence.
  _lastMessageTime = steady_clock::now();
  OnMessage(CheckDisconnectByTimeout{});
}

void TcpConnectionActor::OnMessage(const CheckDisconnectByTimeout&) {
  if (HasBeenSilentFor(_relay.Limits.Timeout)) return Close("is silent");
  // Looks only once per Timeout, so silence can last nearly two of them. With 10 s, bytes at 1 s
  // pass the check at 10 s, and the link is closed at 20 s.
  _disconnectByTimeoutToken = Schedule(_relay.Limits.Timeout, CheckDisconnectByTimeout{});
}

template <class Check>
Scheduler::Cancellation TcpConnectionActor::Schedule(std::chrono::milliseconds timeout, Check check) {
  // The weak pointer keeps a planned check from prolonging the life of a connection that has
  // ended.
  return _relay.Scheduler.ScheduleTellOnceCancelable(timeout, [self = weak_from_this(), check] {
    if (const auto connection = self.lock()) connection->OnMessage(check);
  });
}

void TcpConnectionActor::Close(std::string_view reason) {
  if (!_session) return;
  Core::DebugQel::LogWarning("The relay closes the link of " + _address + ", which " + std::string(reason) + ".");
  OnConnectionClosed("Close", reason);
}

void TcpConnectionActor::SessionOnClose() {
  std::lock_guard lock(_relay.Lock);
  OnConnectionClosed("OnClose", "");
}

void TcpConnectionActor::SessionOnError(const std::string& exception) {
  std::lock_guard lock(_relay.Lock);
  OnConnectionClosed("OnError", exception);
}

void TcpConnectionActor::OnConnectionClosed(std::string_view, std::string_view) {
  if (const auto player = _player) player->OnMessage(StopPlayer{});
  Stop();
}

void TcpConnectionActor::Stop() {
  // The subscriptions and the server's map may hold the last references to this object, and both
  // are dropped below.
  const auto self = shared_from_this();
  Unsubscribe();
  if (const auto session = std::exchange(_session, nullptr)) session->Close();
  _relay.Scheduler.Cancel(std::exchange(_disconnectByTimeoutToken, nullptr));
  _relay.Scheduler.Cancel(std::exchange(_slowLinkToken, nullptr));
  _server.Forget(*this);
}

void TcpConnectionActor::Subscribe() {  // the handlers keep this object alive until the session has ended
  const auto self = shared_from_this();
  _subscriptions.push_back(
      _session->OnReceive.Subscribe([self](std::span<const uint8_t> bytes) { self->SessionOnReceive(bytes); }));
  _subscriptions.push_back(_session->OnClose.Subscribe([self] { self->SessionOnClose(); }));
  _subscriptions.push_back(
      _session->OnError.Subscribe([self](const std::string& exception) { self->SessionOnError(exception); }));
}

void TcpConnectionActor::Unsubscribe() { _subscriptions.clear(); }

}  // namespace Qel::Quarvo::Relay
