/*
 * Plays one player of a world over a real connection. The connection's callback counts bytes,
 * answers pings on the spot and queues the other messages under a lock. Update takes the queue
 * over and handles it on the caller's thread, so what he knows of the world needs no lock and
 * changes only while Update or Wait runs. Walk, Put, Watch and Leave merely send.
 */
#include "tools/standin/MadeGuest.h"

#include <thread>

#include "kitlo/Utils.h"
#include "kitlo/messages/SetupMessages.h"

namespace Qel::Tools {

using namespace KitloCore;

MadeGuest::MadeGuest(Options options) : _options(std::move(options)), _client(_options.Host, _options.Port, false) {
  // Subscribed before Connect, so that no early message is missed.
  _messages = _client.OnMessage.Subscribe([this](std::span<const uint8_t> message) {
    _received += int64_t(message.size()) + FRAME;
    // Sleeping here holds up the thread that delivers messages: 5000 bytes at 1000 a second take
    // five seconds.
    if (_options.BytesPerSecond > 0)
      std::this_thread::sleep_for(std::chrono::duration<double>(double(message.size()) / _options.BytesPerSecond));
    // Byte 1 holds the type. Hear reads it without a test of its own, so shorter messages must
    // stop here.
    if (message.size() < 2) return;
    // Answered here, so that pings get their answer even while nobody calls Update. They reach
    // neither Counts nor OnMessage.
    if (MessageType(message[1]) == MessageType::Ping) return Send(PingMessage{.UserId = _options.UserId});
    const std::lock_guard lock(_lock);
    _waiting.emplace_back(message.begin(), message.end());
  });
  _client.Connect();
  Send(HelloMessage{.UserId = _options.UserId,
                    .WorldId = _options.WorldId,
                    .RoomId = _options.RoomId,
                    .Gender = 1,
                    .NickName = _options.Name,
                    .MultiplayerType = _options.Type});
  if (_options.Init.empty())
    Send(InitSpectatorMessage{.SpawnPos = _options.Start});
  else
    SendRaw(_options.Init);
}

MadeGuest::~MadeGuest() = default;

void MadeGuest::Update() {
  std::vector<std::vector<uint8_t>> messages;
  {
    // Held for the swap alone: the connection can go on queueing while the messages are handled.
    const std::lock_guard lock(_lock);
    messages.swap(_waiting);
  }
  for (const std::vector<uint8_t>& message : messages) {
    Hear(message);
    if (OnMessage) OnMessage(message);
  }
}

bool MadeGuest::Wait(const std::function<bool()>& test, std::chrono::milliseconds longest) {
  const auto end = std::chrono::steady_clock::now() + longest;
  for (;;) {
    Update();
    // Tested before the time is looked at, so even a wait of zero handles what has come and tests
    // once.
    if (test()) return true;
    if (std::chrono::steady_clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
  }
}

void MadeGuest::Hear(std::span<const uint8_t> message) {
  const auto type = MessageType(message[1]);
  ++Counts[type];
  if (type == MessageType::Hello) {
    HelloMessage hello;
    hello.Deserialize(message);
    if (hello.UserId == _options.UserId)
      _isInRoom = hello.ResponseCode == 0;
    else
      Others[hello.UserId] = hello;
  } else if (type == MessageType::Disconnect) {
    DisconnectMessage gone;
    Others.erase(gone.Deserialize(message).UserId);
    Places.erase(gone.UserId);
  } else if (type == MessageType::PlayerData) {
    PlayerDataMessage data;
    data.Deserialize(message);
    Places[data.UserId] = {data.PosX, data.PosY, data.PosZ};
  } else if (type == MessageType::SetBlock) {
    SetBlockMessage change;
    change.Deserialize(message);
    if (change.Dimension != DimensionType::Upper) return;
    MinigameBlock& known = Blocks[change.WorldPos];
    // A change may carry only one of the two halves; the other keeps its known value. A ChunkDiff
    // below replaces the whole block instead.
    if (change.CurrentBlock.BlockData) known.BlockData = change.CurrentBlock.BlockData;
    if (change.CurrentBlock.TileEntityData) known.TileEntityData = change.CurrentBlock.TileEntityData;
  } else if (type == MessageType::ChunkDiff) {
    ChunkDiffMessage diff;
    diff.Deserialize(message);
    if (diff.Dimension != DimensionType::Upper) return;
    for (const auto& [place, state] : diff.Blocks) Blocks[place] = state.CurrentBlock;
  }
}

void MadeGuest::Walk(Engine::Vec3 place) {
  const Vector3i cell(place.x, place.y, place.z);
  // The filter names a column by its lowest corner: & ~15 rounds down to a multiple of 16, below
  // zero too, so 21 gives 16 and -3 gives -16.
  Send(PlayerDataMessage{.UserId = _options.UserId,
                         .Filter = MakeLong(cell.x & ~15, cell.z & ~15),
                         .PosX = place.x,
                         .PosY = place.y,
                         .PosZ = place.z});
}

// Blocks is left as it was; it changes only when a message from the server says so.
void MadeGuest::Put(Vector3i place, MinigameBlockData block) {
  SetBlockMessage change{.UserId = _options.UserId, .WorldPos = place};
  change.CurrentBlock.BlockData = block;
  Send(change);
}

void MadeGuest::Watch(Vector3i place) {
  Send(SubscribeMessage{.UserId = _options.UserId, .Filter = MakeLong(place.x & ~15, place.z & ~15)});
}

void MadeGuest::Leave() { Send(DisconnectMessage{.UserId = _options.UserId}); }

}  // namespace Qel::Tools
