/*
 * Turns events into bytes and back, and hands received ones to their listeners. Each Fields
 * overload names the fields of one event and passes them to whichever of the three visitors it is
 * given: EventWriter, EventReader or EventSizer. The members of LumvexEventOf pick the visitor,
 * and cast to the concrete event so that the right overload is chosen. On arrival,
 * OnMessageReceived reads the id, finds the listener of that type, and lets the event fill itself
 * from the rest of the packet. The format carries no field names, so changing the order or width
 * of a field changes what other devices read.
 */
#include "network/wire/LumvexEvents.h"

#include "core/DebugQel.h"
#include "network/wire/LumvexListeners.h"
#include "network/wire/NetworkSerializerHelpers.h"

namespace Qel::Quarvo {

namespace {

using KitloCore::ItemData;
using KitloCore::RecordError;

// One list of fields for each event is handed to the writer, the reader and the sizer below. `As` sends a number in
// another type than its own. `Last` is a field at the end of an event, which earlier versions neither send nor read.

struct EventWriter {
  UdpPacket& Packet;

  // The comma fold runs from left to right, so the order of the arguments is the order of the
  // bytes.
  void operator()(const auto&... values) { (Value(values), ...); }
  template <class Wire>
  void As(const auto& value) {
    Packet.Write(Wire(value));
  }
  void Last(const auto& value) {
    if (value) Value(*value);
  }

 private:
  void Value(const auto& value) { Packet.Write(value); }
  void Value(const ItemData& item) { NetworkSerializerHelpers::Serialize(item, Packet); }
  void Value(const std::vector<ChangeData>& changes) {
    Packet.Write(int32_t(changes.size()));
    for (const ChangeData& change : changes) {
      Packet.Write(change.WorldPos);
      // The reader stores the bytes under the same indexes, 0 to 7, so both loops must change
      // together.
      for (int i = 0; i < 8; ++i) Packet.Write(change.Block.ReadToNetwork(i));
    }
  }
  // A missing list is sent as -1 and an empty one as 0, so the receiver can tell them apart.
  void Value(const std::optional<std::vector<int32_t>>& list) {
    Packet.Write(list ? int32_t(list->size()) : -1);
    if (!list) return;
    for (int32_t value : *list) Packet.Write(value);
  }
};

struct EventReader {
  UdpPacket& Packet;

  void operator()(auto&... values) { (Value(values), ...); }
  template <class Wire, class T>
  void As(T& value) {
    Wire read = Packet.Read<Wire>();
    value = T(read);
    // Casting back shows whether the number fits T. If T has one byte, 300 becomes 44, which
    // differs from 300, and the event is refused. A number that fits passes even if no enumerator
    // has it.
    if (Wire(value) != read) throw RecordError(std::to_string(read) + " is no such value");
  }
  // No flag tells whether the field was sent: bytes that remain mean that it was. Hence nothing
  // may follow it in an event, and without such bytes the optional stays empty.
  void Last(auto& value) {
    if (Packet.Position() < size_t(Packet.Length())) Value(value.emplace());
  }

 private:
  void Value(auto& value) { Packet.Read(value); }
  // Rules of the game throw at a device or difficulty that is none, and would keep everybody else out.
  void Value(KitloCore::DevicePerformance& value) { ReadMember(value); }
  void Value(KitloCore::LevelDifficulty& value) { ReadMember(value); }
  void ReadMember(auto& value) {
    Packet.Read(value);
    // A number may fit the enum and still belong to no member; an empty name reveals that.
    if (NameOf(value).empty()) throw RecordError(ToString(value) + " is no such value");
  }
  void Value(ItemData& item) { item = NetworkSerializerHelpers::DeserializeItemData(Packet); }
  void Value(std::vector<ChangeData>& changes) {
    changes.resize(Packet.ReadCount(20));
    for (ChangeData& change : changes) {
      Packet.Read(change.WorldPos);
      for (int i = 0; i < 8; ++i) change.Block.WriteFromNetwork(i, Packet.ReadByte());
    }
  }
  void Value(std::optional<std::vector<int32_t>>& list) {
    if (Packet.ReadInt32() == -1) return list.reset();
    // The number was no marker for a missing list, so step back over its four bytes and read it
    // again as a count of four-byte elements.
    Packet.Seek(-4, SeekOrigin::Current);
    list.emplace(Packet.ReadCount(4));
    for (int32_t& value : *list) Packet.Read(value);
  }
};

struct EventSizer {
  size_t Size = 0;

  void operator()(const auto&... values) { (Value(values), ...); }
  template <class Wire>
  void As(const auto&) {
    Size += sizeof(Wire);
  }
  void Last(const auto& value) {
    if (value) Value(*value);
  }

 private:
  // Right only for types that take as many bytes in the packet as in memory. A type that owns its
  // data elsewhere needs an overload of its own, or just the object itself would be counted.
  void Value(const auto& value) { Size += sizeof value; }
  void Value(const std::string& text) { Size += 4 + text.size(); }
  void Value(const std::vector<uint8_t>& bytes) { Size += 4 + bytes.size(); }
  void Value(const ItemData&) { Size += 36; }  // the smallest size
  // Two changes take 4 + 2 * 20 = 44 bytes; 8 of each 20 are the block, the others its place.
  void Value(const std::vector<ChangeData>& changes) { Size += 4 + changes.size() * 20; }
  void Value(const std::optional<std::vector<int32_t>>& list) { Size += 4 + (list ? list->size() * 4 : 0); }
};

// --- The fields of each event, in the order in which they are sent

template <class T, class Event>
concept Is = std::same_as<std::remove_const_t<T>, Event>;

constexpr uint8_t GAME_DATA_VERSION = 1;

void Fields(auto& io, Is<ChatMessageEvent> auto& e) { io(e.Message, e.MessageType, e.Sender, e.Recipient); }
void Fields(auto& io, Is<ChunkDataEvent> auto& e) {
  io(e.X, e.Z);
  io.template As<int32_t>(e.Dimension);
  io(e.Data);
}
void Fields(auto& io, Is<DeathEntityEvent> auto& e) { io(e.Guid); }
void Fields(auto& io, Is<DisposeEntityEvent> auto& e) {
  io(e.Guid, e.IsNeedRemoving);
  // Must stay the last field, since the reader recognises it by the bytes left over.
  io.Last(e.Refusal);
}
void Fields(auto& io, Is<GameDataEvent> auto& e) {
  // When writing, this sends the constant and the check below passes. When reading, the received
  // number replaces it, and another version throws before any later field is misread.
  uint8_t version = GAME_DATA_VERSION;
  io(version);
  if (version != GAME_DATA_VERSION) throw RecordError("a world of version " + std::to_string(version));
  io(e.Difficulty, e.Data, e.FurnitureInfo);
}
void Fields(auto& io, Is<GameSettingsChangeEvent> auto& e) { io(e.AlwaysDay, e.Difficulty); }
void Fields(auto& io, Is<HandshakeEvent> auto& e) { io(e.UserId, e.Performance); }
void Fields(auto& io, Is<HitEntityEvent> auto& e) {
  io(e.Guid, e.Damage, e.Dir, e.DamageType, e.PlayerId);
  io.template As<int32_t>(e.ItemId);
  io(e.DecorId, e.PotionLvl);
}
void Fields(auto& io, Is<HitPlayerEvent> auto& e) { io(e.Damage, e.Direction, e.DamageType); }
void Fields(auto& io, Is<MoveCreatureEvent> auto& e) { io(e.Guid, e.Position, e.NeedRun); }
void Fields(auto& io, Is<RequestChunkEvent> auto& e) {
  io(e.X, e.Z);
  io.template As<int32_t>(e.Dimension);
}
void Fields(auto& io, Is<ResponseChunkEvent> auto& e) {
  io(e.X, e.Z);
  io.template As<int32_t>(e.Dimension);
  io(e.IsSaved);
}
void Fields(auto& io, Is<ShootEvent> auto& e) {
  io.template As<int32_t>(e.ItemId);
  io(e.Speed, e.ShootPosition, e.ShootDirection, e.Angle);
}
void Fields(auto& io, Is<ShowAdEvent> auto& e) { io(e.Delay); }
void Fields(auto& io, Is<SpawnEntityEvent> auto& e) {
  io(e.IsClientSpawn, e.ChunkX, e.ChunkZ);
  io.template As<int32_t>(e.Dimension);
  io(e.Id, e.Position, e.Rotation, e.Health, e.Guid, e.PrefabVariant, e.AgeLove, e.Vector0, e.AdditionalData);
}
void Fields(auto& io, Is<SyncTimeEvent> auto& e) { io(e.Time); }
void Fields(auto& io, Is<UpdatePositionEvent> auto& e) { io(e.Guid, e.Position, e.Rotation); }
void Fields(auto& io, Is<UpdateTileEntityEvent> auto& e) {
  io(e.WorldPos, e.TileEntityType, e.EventType, e.Item, e.Count, e.ItemName);
}
void Fields(auto& io, Is<WorldChangeEvent> auto& e) { io(e.Changes); }
// The dimension takes one byte here but four in the chunk events, and the item id goes in its own
// type, not as int32_t as in hits and shots.
void Fields(auto& io, Is<RequestTileEvent> auto& e) {
  io(e.X, e.Y, e.Z);
  io.template As<uint8_t>(e.Dimension);
  io(e.ItemId);
}
void Fields(auto& io, Is<ResponseTileEvent> auto& e) {
  io(e.X, e.Y, e.Z);
  io.template As<uint8_t>(e.Dimension);
  io(e.TileData);
}

}  // namespace

template <class Event, int64_t ID>
int32_t LumvexEventOf<Event, ID>::GetPayloadSize() const {
  // Items count with their smallest size, so for an event that holds one this is a lower bound,
  // not the exact length.
  EventSizer io;
  Fields(io, static_cast<const Event&>(*this));
  return int32_t(io.Size);
}

template <class Event, int64_t ID>
void LumvexEventOf<Event, ID>::SerializePayload(UdpPacket& packet) const {
  EventWriter io{packet};
  Fields(io, static_cast<const Event&>(*this));
}

template <class Event, int64_t ID>
void LumvexEventOf<Event, ID>::DeserializePayload(UdpPacket& packet) {
  EventReader io{packet};
  Fields(io, static_cast<Event&>(*this));
}

// Reads an event and calls its listener. Also instantiates the templates above for all events, which other files use.
void LumvexListeners::OnMessageReceived(GlobalTargets targets, ReliabilityModes reliabilityMode, int64_t senderId,
                                        std::vector<uint8_t> rawMessage) {
  UdpPacket packet(std::move(rawMessage));
  int64_t id = packet.ReadInt64();
  auto handOver = [&]<class Event>(ILumvexMessageListener<Event>* listener) {
    // Without a listener the payload is not even read, so its content is not checked either.
    if (!listener || id != Event::UniqueTypeId) return false;
    Event evnt(id, targets, reliabilityMode, 0);
    evnt.Deserialize(senderId, packet);
    listener->OnEvent(evnt);
    return true;
  };
  // The fold stops at the first listener that takes the event. Numbers must therefore be unique,
  // or a later type with the same one would be passed over.
  const bool isHeard = std::apply([&](auto*... listeners) { return (handOver(listeners) || ...); }, _listeners);
  // Allows is asked only for unheard events, so those that were delivered do not use up the
  // allowance of the log.
  if (isHeard || !_log.Allows()) return;
  Core::DebugQel::LogError("Can't find listener of event #" + std::to_string(id),
                           Core::DebugQel::LogCategory::Multiplayer);
}

}  // namespace Qel::Quarvo
