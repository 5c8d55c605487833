/*
 * Plays one player of a shared world over a plain socket. Once he is connected, Update does all
 * the work: it greets until he is let in, sends his state, flushes what is due and reads what has
 * come. Bytes wait in a queue with a due time both on their way out and on their way in, so Delay
 * counts once in each direction. The stream cuts what arrives into payloads, and the Hear methods
 * sort them into lines for TakeHeard, calls of OnHeard and OnState, and answers.
 */
#include "tools/standin/MadePlayer.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <cmath>

#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Tools {

using namespace std::chrono_literals;
using KitloCore::ByteWriter;
using KitloCore::GlobalTargets;
using KitloCore::MessageType;

namespace {

constexpr uint8_t VERSION = 5;
constexpr auto STATE_TIME = 120ms, HELLO_TIME = 400ms;
// These numbers go over the wire as Peer2PeerMessageType and must stay as they are.
enum Kind : uint8_t { Event = 0, State = 1, CreateData = 2, CreateRequest = 3 };

void WriteId(ByteWriter& out, const KitloCore::Guid& id) {
  uint8_t bytes[KitloCore::Guid::SIZE];
  id.ToByteArray(bytes);
  out.WriteBytes(bytes);
}

}  // namespace

MadePlayer::MadePlayer(const Options& options) : _options(options) {
  const sockaddr_in address = KitloCore::ResolveAddress(options.Host, options.Port);
  KitloCore::Socket socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  if (!socket) KitloCore::ThrowSocketError("socket");
  if (options.BytesPerSecond != 0) {  // a small receive buffer, or the kernel would read on for him
    // Set before connect, because the size must be known when the connection is made. A later
    // TakeNothing does not shrink the buffer.
    const int size = 16 * 1024;
    setsockopt(socket.Handle(), SOL_SOCKET, SO_RCVBUF, &size, sizeof size);
  }
  KitloCore::PrepareConnection(socket);
  if (!options.From.empty()) {
    // Port 0 leaves the choice of the local port to the system.
    const sockaddr_in from = KitloCore::ResolveAddress(options.From, 0);
    if (bind(socket.Handle(), reinterpret_cast<const sockaddr*>(&from), sizeof from) != 0)
      KitloCore::ThrowSocketError("bind");
  }
  if (connect(socket.Handle(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0)
    KitloCore::ThrowSocketError("connect");
  _socket = std::move(socket);
}

void MadePlayer::Update() {
  const Clock::time_point now = Clock::now();
  // _nextHello starts at the clock's zero, so the first Update greets at once. A refusal leaves
  // _isWanted set, and he tries again after HELLO_TIME.
  if (_isWanted && !_isInRoom && now >= _nextHello) {
    _nextHello = now + HELLO_TIME;
    Hello(_options.UserId);
  }
  if (_isInRoom && _options.IsWalking && now >= _nextState) {
    // Keeps the beat without making up for lost turns. A state due at 1000 ms and sent at 1030
    // puts the next at 1120; sent at 1500, it puts the next at 1500, so a long gap costs one early
    // state and not a burst.
    _nextState = std::max(_nextState + STATE_TIME, now);
    SendState(std::exchange(_isAskedForAll, false));
  }
  Flush(now);
  Receive(now);
}

// --- What he sends

void MadePlayer::Hello(int64_t userId) {
  KitloCore::HelloMessage hello;
  hello.Provider = static_cast<KitloCore::Provider>(1);
  hello.CloneId = static_cast<KitloCore::CloneId>(512);
  hello.UserId = userId;
  hello.WorldId = -1;
  hello.RoomId = _options.RoomId;
  hello.MultiplayerType = KitloCore::MultiplayerType::Peer2Peer;
  hello.Peer2PeerClientType = _options.IsHost ? 0 : 1;
  SendRaw(hello.Serialize(VERSION));
}

void MadePlayer::Leave() {
  SendRaw(KitloCore::DisconnectMessage{.UserId = _options.UserId}.Serialize(VERSION));
  // Without _isWanted cleared, the next Update would greet again.
  _isInRoom = _isWanted = false;
}

void MadePlayer::Send(Bytes event, GlobalTargets targets, int64_t receiver) {
  SendMessage(Kind::Event, std::move(event), targets, receiver);
}

void MadePlayer::SendMessage(uint8_t kind, Bytes raw, GlobalTargets targets, int64_t receiver) {
  KitloCore::Peer2PeerMessage message;
  message.UserId = _options.UserId;
  message.Peer2PeerMessageType = kind;
  message.Targets = static_cast<uint8_t>(targets);
  message.Receiver = receiver;
  message.RawMessage = std::move(raw);
  SendRaw(message.Serialize(VERSION));
}

void MadePlayer::SendRaw(Bytes payload) { SendBytes(KitloCore::MultiplayerSocketStream::PackMessage(payload)); }

// Only queues; the next Update sends. The delay is the same for all entries, so due times never
// fall along the queue and Flush may stop at the first that is not due.
void MadePlayer::SendBytes(const Bytes& unframed) { _outgoing.push_back({Clock::now() + _options.Delay, unframed}); }

void MadePlayer::Flush(Clock::time_point now) {
  while (_socket && !_outgoing.empty() && _outgoing.front().Due <= now) {
    Bytes& data = _outgoing.front().Data;
    // Never blocks. When the kernel takes only a part, that part is cut off the front and the rest
    // goes first next time, so the order of bytes holds.
    const ssize_t count = send(_socket.Handle(), data.data(), data.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
    if (count < 0) {
      if (errno != EAGAIN && errno != EINTR) _outgoing.clear();  // what came before the end can still be read
      return;
    }
    _sent += count;
    data.erase(data.begin(), data.begin() + count);
    if (data.empty()) _outgoing.pop_front();
  }
}

// --- Where he walks

Engine::Vec3 MadePlayer::Position() const {
  // The angle in radians. Speed 4 on radius 4 makes one radian a second, a full circle in about
  // 6.3 seconds, starting at Center + (0, 0, 4).
  const float way = std::chrono::duration<float>(Clock::now() - _begun).count() * _options.Speed / _options.Radius;
  return _options.Center + Engine::Vec3(std::sin(way), 0, std::cos(way)) * _options.Radius;
}

void MadePlayer::SendState(bool isWhole) {
  constexpr int STATISTICS = 17;
  const Engine::Vec3 position = Position(), out = position - _options.Center;
  // The angle of the radius plus 90 degrees; the further 360 keep fmod's input positive, since
  // atan2 goes down to -180. At the start out is (0, 0, 4): 0 + 450 gives 90, towards +x, where
  // the sine takes him first.
  const float yaw = std::fmod(std::atan2(out.x, out.z) * 57.29578f + 450, 360.f);  // along the circle

  ByteWriter state;
  // The order and width of what follows are the format itself: a reader has no names to go by, so
  // one byte more or less shifts all the rest.
  WriteId(state, _networkId);
  for (float eyes : {0.f, 1.5f}) {  // the body, then the camera
    state.Write<uint8_t>(1);
    for (float value : {position.x, position.y + eyes, position.z, yaw}) state.WriteLittle(value);
  }
  state.WriteZeros(STATISTICS + 2);  // none has changed; nor the camera's mode and what he holds
  state.Write<uint8_t>(isWhole);
  if (isWhole) state.Write(std::string_view(_options.Name));
  state.WriteZeros(7);  // armour, bow (2), digging, attacking, placing, where he looks
  SendMessage(Kind::State, state.Take(), GlobalTargets::Everyone, 0);
}

// --- What he hears

void MadePlayer::Receive(Clock::time_point now) {
  uint8_t buffer[64 * 1024];
  const bool isSlow = _options.BytesPerSecond > 0;
  // Time that has passed earns bytes: 50 ms at 1000 a second allow 50. Fractions stay in _mayRead,
  // so frequent calls lose nothing.
  if (isSlow) _mayRead += std::chrono::duration<double>(now - _lastRead).count() * _options.BytesPerSecond;
  _lastRead = now;
  while (_socket && _options.BytesPerSecond >= 0) {
    const size_t wanted = isSlow ? std::min(sizeof buffer, size_t(_mayRead)) : sizeof buffer;
    // A recv of zero bytes returns 0, which below would pass for the end of the connection.
    if (wanted == 0) break;
    const ssize_t count = recv(_socket.Handle(), buffer, wanted, MSG_DONTWAIT);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) break;
    // Closed by the other side, or broken. What was read before stays in _incoming and is still
    // heard when due.
    if (count <= 0) {
      _socket = {};
      break;
    }
    _received += count;
    _mayRead -= double(count);
    _incoming.push_back({now + _options.Delay, Bytes(buffer, buffer + count)});
  }
  for (; !_incoming.empty() && _incoming.front().Due <= now; _incoming.pop_front()) {
    std::span<const uint8_t> payload;
    // One read can hold several messages, so the stream is asked until it has no further payload.
    for (size_t offset = 0; _stream.TryReceive(_incoming.front().Data, offset, payload);) Hear(payload);
  }
  // With a delay he stays in the room until he has heard the last bytes from before the end.
  if (!_socket && _incoming.empty()) _isInRoom = false;
}

void MadePlayer::Hear(std::span<const uint8_t> payload) {
  switch (static_cast<MessageType>(payload[1])) {
    case MessageType::Hello:
      return Hear(KitloCore::HelloMessage().Deserialize(payload));
    case MessageType::Peer2Peer:
      return Hear(KitloCore::Peer2PeerMessage().Deserialize(payload));
    case MessageType::Disconnect: {
      const int64_t who = KitloCore::DisconnectMessage().Deserialize(payload).UserId;
      _heard.push_back(std::to_string(who) + " is gone");
      _others.erase(who);
      // If he himself is named, he was sent away, and must not greet again.
      if (who == _options.UserId) _isInRoom = _isWanted = false;
      return;
    }
    default:
      _heard.push_back("a message of type " + std::to_string(payload[1]));
  }
}

void MadePlayer::Hear(const KitloCore::HelloMessage& hello) {
  const bool isMine = hello.UserId == _options.UserId;
  if (isMine && hello.ResponseCode != 0) return _heard.push_back("refused");
  if (isMine) {
    _isInRoom = true;
    // Later greetings then name the room he was let into, even if he began without an id.
    _options.RoomId = hello.RoomId;
  } else {
    _others.insert(hello.UserId);
  }
  _heard.push_back(std::to_string(hello.UserId) + " is here" + (hello.Peer2PeerClientType == 0 ? ", the host" : ""));
}

void MadePlayer::Hear(const KitloCore::Peer2PeerMessage& message) {
  switch (message.Peer2PeerMessageType) {
    case Kind::Event:
      // With OnHeard set, events go there alone and leave no line for TakeHeard.
      if (OnHeard) return OnHeard(message);
      return _heard.push_back(std::to_string(message.UserId) + " says " +
                              std::string(message.RawMessage.begin(), message.RawMessage.end()));
    case Kind::CreateRequest: {
      ByteWriter id, token;
      WriteId(id, _networkId);
      // Only a request from someone else that holds exactly the id of his own body is answered.
      if (message.UserId == _options.UserId || !std::ranges::equal(id.Bytes(), message.RawMessage)) return;
      token.WriteBytes(id.Bytes());
      token.Write<uint8_t>(1);
      token(std::string_view(_options.PlayerId), std::string_view(_options.Name), int32_t(0), int32_t(_options.Skin),
            _options.IsHost);
      // The next state he sends then carries his name as well.
      _isAskedForAll = true;
      return SendMessage(Kind::CreateData, token.Take(), GlobalTargets::Everyone, 0);
    }
    case Kind::State:
      if (OnState) OnState(message);
      return;
    default:
      return;
  }
}

std::vector<std::string> MadePlayer::TakeHeard() { return std::exchange(_heard, {}); }

}  // namespace Qel::Tools
