/*
 * Carries events and states between the game and the link, and keeps the bodies of the players.
 * Start codes the player's id and connects; what the link receives goes by its kind to events,
 * states, tokens or requests. A state with an unknown id makes this side ask for a token, the
 * token makes the body, and later states are read into it. `_own` and `_holdsStates` are also used
 * by the sending thread through States, so they are touched under `_lock`; the other members are
 * not guarded.
 */
#include "network/link/TesselNetwork.h"

#include <algorithm>
#include <cmath>

#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "helpers/game/PlayerCodes.h"

namespace Qel::Quarvo {

using Engine::Ref;
using KitloCore::Peer2PeerMessage;
using KitloCore::RecordError;

// The id comes first, so that OnState can find the body before the rest is read. DeserializePlayer
// gets the data with the id still in front, while OnCreateData cuts it off a token.
std::vector<uint8_t> SerializeState(const Guid& networkId, IProtocolToken& state) {
  UdpPacket packet{std::vector<uint8_t>()};
  packet.Write(networkId);
  state.Write(packet);
  return packet.Take();
}

static Guid ReadNetworkId(const std::vector<uint8_t>& data) { return KitloCore::ByteReader(data).Read<Guid>(); }

template <class Event>
static bool IsEvent(const std::vector<uint8_t>& event) {
  // The type stands in the first eight bytes. A shorter message is of no type, and the size is
  // tested first so that nothing is read beyond its end.
  return event.size() >= sizeof(int64_t) && KitloCore::ByteReader(event).Read<int64_t>() == Event::UniqueTypeId;
}

TesselNetwork::TesselNetwork(IGameLink& link, Engine::FrameLoop& frames) : _link(link), _object(frames) {
  _subscriptions.Add<&TesselNetwork::OnConnected>(link.Connected, this);
  _subscriptions.Add<&TesselNetwork::OnReceived>(link.Received, this);
  _subscriptions.Add<&TesselNetwork::OnPlayerLeft>(link.PlayerLeft, this);
  _subscriptions.Add<&TesselNetwork::OnLost>(link.Lost, this);
  link.RepeatStates([this] { return States(true); });
}

TesselNetwork::~TesselNetwork() {
  // The link lives outside this object and holds a function that captures `this`, so that function
  // is replaced before the members are gone.
  _link.Stop();
  _link.RepeatStates({});
}

void TesselNetwork::StartServer(const std::string& userId, const Guid& roomId, bool remote) {
  Start(userId, roomId, true, remote);
}

void TesselNetwork::StartClient(const std::string& userId, const Guid& roomId, bool remote) {
  Start(userId, roomId, false, remote);
}

void TesselNetwork::Start(const std::string& userId, const Guid& roomId, bool isHost, bool remote) {
  const std::optional<int64_t> code = CodePlayerId(userId);
  // Zero is refused like a missing code, because ConnectionId gives 0 while there is no
  // connection.
  if (!code.value_or(0)) throw std::invalid_argument("no player has the id " + userId);
  _userId = *code;
  _room = {.UserId = _userId, .RoomId = roomId, .IsHost = isHost, .IsRemote = remote};
  Connect();
}

void TesselNetwork::Connect() {
  // Messages kept from the last connection are dropped without OperationDropped. A hold left over
  // from it would silence the repeated states until the next SendStates.
  _kept.clear();
  {
    std::lock_guard lock(_lock);
    _holdsStates = false;
  }
  _link.Start(_room);
  // OnLost tells by this flag whether an attempt failed or a standing connection broke.
  _isConnecting = true;
  if (_globalEventListener) _globalEventListener->ConnectAttempt(_link.Endpoint());
}

void TesselNetwork::RestartLocalServer() {
  // A guest, or a host on a relay elsewhere, has no relay here to start anew. `_room` stays as
  // Start set it, so the player, the room and the role remain the same.
  if (!HasToBeServer() || _room.IsRemote) return;
  DetachAll();
  Connect();
}

// The hold ends only after the states were handed to the link, so no repeated state can overtake
// them. Without a connection nothing is sent, but the hold ends all the same. States takes `_lock`
// itself, so it must not be held around that call.
void TesselNetwork::SendStates() {
  if (_link.ConnectionId())
    for (Peer2PeerMessage& state : States(false)) _link.Send(std::move(state));
  std::lock_guard lock(_lock);
  _holdsStates = false;
}

void TesselNetwork::HoldStates() {
  std::lock_guard lock(_lock);
  _holdsStates = true;
}

bool TesselNetwork::HoldsStates() {
  std::lock_guard lock(_lock);
  return _holdsStates;
}

void TesselNetwork::Shutdown() {
  // This must come first: DetachLater clears `_own`, and after that States has nothing to say.
  SendStates();
  _link.Stop();
  DetachLater();
}

bool TesselNetwork::HasToBeServer() const {
  return Authority() == TesselNetworkAuthority::PreServer || Authority() == TesselNetworkAuthority::Server;
}

void TesselNetwork::SendEventMessage(GlobalTargets targets, ReliabilityModes reliabilityMode, int64_t receiver,
                                     std::vector<uint8_t> payload) {
  // The hold begins before the operation goes out. Otherwise a repeated state could slip in ahead
  // of it and show the host half of the change.
  if (IsEvent<UpdateTileEntityEvent>(payload) && !_room.IsHost) HoldStates();
  _link.Send({.Peer2PeerMessageType = uint8_t(Kind::Event),
              .Targets = uint8_t(targets),
              .ReliabilityMode = uint8_t(reliabilityMode),
              .Receiver = receiver,
              .RawMessage = std::move(payload)});
}

// --- Received messages

void TesselNetwork::OnConnected(int64_t connectionId) {
  _isConnecting = false;
  if (_globalEventListener) _globalEventListener->Connected(connectionId);
}

// Events are handled even if they name this player as their sender. The other kinds are skipped
// then, so that nothing from the network is read into his own bodies.
void TesselNetwork::OnReceived(const Peer2PeerMessage& message) {
  const Kind kind = Kind(message.Peer2PeerMessageType);
  if (kind == Kind::Event) {
    OnEvent(message);
  } else if (message.UserId != _userId) {
    if (kind == Kind::State) OnState(message.UserId, message.RawMessage);
    if (kind == Kind::CreateData) OnCreateData(message.UserId, message.RawMessage);
    if (kind == Kind::CreateRequest) OnCreateRequest(message.RawMessage);
  }
}

// The host keeps an operation on contents until the guest's next state, and whatever he says meanwhile, because the
// order counts. Whoever sends no state, or too much before it, is taken at his word, unless he has not entered yet.
void TesselNetwork::OnEvent(const Peer2PeerMessage& message) {
  constexpr size_t MOST_BYTES = 64 << 10;
  const int64_t userId = message.UserId;
  if (_room.IsHost && userId != _userId) {
    // Before his greeting a guest's link says what it had kept of his last visit, whose backpack is lost.
    if (IsEvent<HandshakeEvent>(message.RawMessage)) TakeOverKept(userId, false);
    // If a guest sends operation A, event B and then a state, A opens the list, B joins it because
    // there is one, and OnState hands over A and B before it reads the state.
    if (IsEvent<UpdateTileEntityEvent>(message.RawMessage) || _kept.contains(userId)) {
      KeptEvents& kept = _kept[userId];
      kept.Messages.push_back(message);
      // The size of the message itself counts too, so that many messages without content also
      // reach the limit of 65536 bytes.
      kept.Bytes += sizeof message + message.RawMessage.size();
      if (kept.Bytes > MOST_BYTES) TakeOverKept(userId, HasBody(userId));
      return;
    }
  }
  OnMessageReceived(GlobalTargets(message.Targets), ReliabilityModes(message.ReliabilityMode), userId,
                    message.RawMessage);
}

bool TesselNetwork::HasBody(int64_t userId) const {
  return std::ranges::any_of(
      _players, [userId](const auto& player) { return player.second.UserId == userId && player.second.Object; });
}

// Hands over the kept messages in the order of their arrival. Without a state, operations on
// contents are not done but reported by OperationDropped, while other events are still delivered.
void TesselNetwork::TakeOverKept(int64_t userId, bool hasState) {
  // The list leaves the map before any handler runs, so a handler that begins a new connection,
  // which clears `_kept`, does not pull it away from under the loop.
  const auto kept = _kept.extract(userId);
  if (!kept) return;
  for (const Peer2PeerMessage& message : kept.mapped().Messages) {
    // Caught one by one, so that a broken message does not cost the guest those behind it.
    try {
      if (!hasState && IsEvent<UpdateTileEntityEvent>(message.RawMessage)) {
        UdpPacket packet{std::vector(message.RawMessage)};
        auto operation = UpdateTileEntityEvent::Create(GlobalTargets::Others);
        operation.Deserialize(userId, packet);
        OperationDropped.Raise(operation);
      } else {
        OnMessageReceived(GlobalTargets(message.Targets), ReliabilityModes(message.ReliabilityMode), userId,
                          message.RawMessage);
      }
    } catch (...) {
      if (_keptLog.Allows())
        Core::DebugQel::LogCaught("Message of another player", Core::DebugQel::LogCategory::Multiplayer);
    }
  }
}

void TesselNetwork::OnState(int64_t userId, const std::vector<uint8_t>& data) {
  const Guid id = ReadNetworkId(data);
  if (auto known = _players.find(id); known != _players.end()) {
    // A state for somebody else's body is ignored. So is one for a detached body: its id stays
    // known, and a late state does not ask for the body again.
    if (known->second.UserId != userId || !known->second.Object) return;
    // The operations come before the state that was sent after them.
    TakeOverKept(userId, true);
    return DeserializePlayer(id, data);
  }
  // One timeout serves all unknown ids. A request at 10.0 s blocks others until 11.0 s; a state at
  // 10.5 s is dropped, and the next one from 11.0 s on asks again.
  if (Engine::Time::Real() < _askTimeout) return;
  _askTimeout = Engine::Time::Real() + 1;
  _link.Send(
      {.Peer2PeerMessageType = uint8_t(Kind::CreateRequest), .RawMessage = {data.begin(), data.begin() + Guid::SIZE}});
}

void TesselNetwork::OnCreateData(int64_t userId, const std::vector<uint8_t>& data) {
  const Guid id = ReadNetworkId(data);
  if (_players.contains(id) || !PlayerTemplate) return;
  // Limits, because a hostile relay could name new players again and again.
  constexpr int MOST_BODIES = 256, MOST_IDS = 10'000;
  int bodies = 0;
  for (const auto& [_, body] : _players) {
    // Detached bodies do not count as bodies, so a player who left can come back with a new id.
    // Their ids still count towards MOST_IDS.
    if (!body.Object) continue;
    if (body.UserId == userId) throw RecordError("a second body for one player");
    ++bodies;
  }
  if (bodies >= MOST_BODIES || _players.size() >= MOST_IDS) throw RecordError("too many bodies");
  UdpPacket packet(std::vector<uint8_t>(data.begin() + Guid::SIZE, data.end()));
  PlayerInitialSetting settings;
  settings.Read(packet);
  // The token names its player itself, so the name is compared with the sender that the link
  // gives.
  if (settings.PlayerId != DecodePlayerId(userId)) throw RecordError("the body of somebody else");
  settings.IsWorldOwner = userId == HostId();
  Instantiate(*PlayerTemplate, std::move(settings), Engine::Vec3(0), Engine::NO_ROTATION, id, false);
}

// Only marks the body; States sends the token in its next round. An id that is not one of this
// player's bodies changes nothing.
void TesselNetwork::OnCreateRequest(const std::vector<uint8_t>& data) {
  const Guid id = ReadNetworkId(data);
  std::lock_guard lock(_lock);
  for (OwnBody& body : _own)
    if (body.NetworkId == id) body.IsAskedFor = true;
}

void TesselNetwork::OnPlayerLeft(int64_t userId) {
  // The kept messages are handed over while the player still has his body. Only then is it
  // detached, and handlers of PlayerLeft come last.
  TakeOverKept(userId, false);
  for (auto& [_, body] : _players)
    if (body.UserId == userId) Detach(body);
  PlayerLeft.Raise(userId);
}

void TesselNetwork::OnLost(LinkLoss loss) {
  DetachLater();
  // The exchange clears the flag, so one attempt is reported once. A loss after OnConnected raises
  // only Lost.
  if (std::exchange(_isConnecting, false) && _globalEventListener)
    loss == LinkLoss::SentAway ? _globalEventListener->ConnectRefused(_link.Endpoint())
                               : _globalEventListener->ConnectFailed(_link.Endpoint());
  Lost.Raise(loss);
}

// --- Bodies

// The states of this player's bodies. The token comes before the whole state, because others make the body from it.
std::vector<Peer2PeerMessage> TesselNetwork::States(bool isRepeated) {
  std::vector<Peer2PeerMessage> messages;
  const auto say = [&](Kind kind, std::vector<uint8_t> data) {
    messages.push_back({.Peer2PeerMessageType = uint8_t(kind), .RawMessage = std::move(data)});
  };
  std::lock_guard lock(_lock);
  if (isRepeated && _holdsStates) return messages;
  for (OwnBody& body : _own) {
    // The body may be destroyed on the main thread in the meantime. The lock keeps its state alive
    // while it is written, and a state that is gone is skipped.
    const std::shared_ptr<PlayerState> state = body.State.lock();
    if (!state) continue;
    // Once in a second at most, as games ask: a full backpack in every state would fill the lines of friends.
    if (const double now = Engine::Time::Real(); body.IsAskedFor && std::abs(now - body.Answered) >= 1) {
      body.IsAskedFor = false;
      body.Answered = now;
      say(Kind::CreateData, body.Token);
      state->AddDirtyFlags();
    }
    say(Kind::State, SerializeState(body.NetworkId, *state));
  }
  return messages;
}

Ref<NetworkPlayer> TesselNetwork::Instantiate(const Engine::Template& source, PlayerInitialSetting settings,
                                              Engine::Vec3 position, const Engine::Quat& rotation,
                                              const Guid& networkId, bool isOwner) {
  if (_players.contains(networkId)) return {};
  const Engine::ObjectRef object = Engine::Instantiate(source);
  const Ref<NetworkPlayer> player = object->Find<NetworkPlayer>();
  if (!player) {
    // The copy is already in the scene and would stay there after the exception.
    Engine::Destroy(object);
    throw std::invalid_argument(source.Name() + " has no NetworkPlayer");
  }
  object->KeepAcrossScenes();
  object->Pose.SetPosition(position);
  object->Pose.SetRotation(rotation);
  player->SetNetworkId(networkId);
  player->IsOwner = isOwner;

  const int64_t userId = isOwner ? _userId : CodePlayerId(settings.PlayerId).value_or(0);
  // The token is the id followed by the settings, the layout that OnCreateData reads. It is
  // written now because the settings are moved away below, and later changes to them do not reach
  // it.
  if (isOwner) {
    UdpPacket token{std::vector<uint8_t>()};
    settings.Write(token);
    const std::vector<uint8_t>& written = token.ReadAlldata();
    std::vector<uint8_t> data(Guid::SIZE + written.size());
    KitloCore::ByteConverter::ToByteArray(networkId, data, 0);
    std::ranges::copy(written, data.begin() + Guid::SIZE);
    std::lock_guard lock(_lock);
    _own.push_back({networkId, std::move(data), player->SharedState()});
  }
  player->Settings = std::move(settings);
  // The body is entered before Attach, so that code called from there finds it by its id.
  _players[networkId] = {player, userId};
  if (isOwner) player->Attach();
  return player;
}

void TesselNetwork::DeserializePlayer(const Guid& networkId, std::span<const uint8_t> rawData) {
  if (const Ref<NetworkPlayer> player = FindPlayer(networkId)) player->Deserialize(rawData);
}

// Null both for an unknown id and for a body that was detached.
Ref<NetworkPlayer> TesselNetwork::FindPlayer(const Guid& networkId) const {
  const auto found = _players.find(networkId);
  return found == _players.end() ? Ref<NetworkPlayer>() : found->second.Object;
}

void TesselNetwork::Detach(Body& body) {
  // The reference is cleared first. A handler that looks for this body finds null, and a second
  // Detach does nothing.
  const Ref<NetworkPlayer> player = std::exchange(body.Object, {});
  if (!player) return;
  const Engine::ObjectRef object = &player->Object();
  player->Detach();
  Engine::Destroy(object);
}

void TesselNetwork::DetachAll() {
  {
    std::lock_guard lock(_lock);
    _own.clear();
  }
  // Handlers of Detached may end or begin a game.
  while (!_leaving.empty()) DetachNext();
  // The map is emptied before the loop, so handlers that make or look up bodies work on a new map
  // and not on the one being walked.
  for (auto& [_, body] : std::exchange(_players, {})) Detach(body);
}

void TesselNetwork::DetachNext() {
  // DetachAll may have emptied the list after this job was added.
  if (_leaving.empty()) return;
  // The body leaves the list before Detach, whose handlers may call DetachAll and change the list.
  Body body = std::move(_leaving.front());
  _leaving.pop_front();
  Detach(body);
}

// Moves all bodies into a list that is detached in the next frame. To handlers this means a lost connection, unless the
// game has ended by then.
void TesselNetwork::DetachLater() {
  {
    std::lock_guard lock(_lock);
    _own.clear();
  }
  // Without bodies no job is added and `_object` is not begun.
  if (_players.empty()) return;
  for (auto& [_, body] : std::exchange(_players, {})) {
    _leaving.push_back(std::move(body));
    // One job for each body: three bodies give three jobs, and the one added below comes after
    // them.
    _object.Add([this] { DetachNext(); });
  }
  _object.Add([this] {
    // A handler may have led to another DetachLater, whose jobs still need the object.
    if (!_object.HasWork()) _object.End();
  });
  _object.Begin();
}

}  // namespace Qel::Quarvo
