// Base class of events that are sent once in a shared game: a line of chat, a changed block, a hit. Each kind has a
// class in LumvexEvents.h.
//
//   auto evnt = SyncTimeEvent::Create(GlobalTargets::AllClients, ReliabilityModes::Unreliable);
//   evnt.Time = world.Time();
//   evnt.Send(network);
#pragma once

#include "kitlo/enums/PeerTypes.h"
#include "network/wire/UdpPacket.h"

namespace Qel::Quarvo {

using KitloCore::GlobalTargets;
using KitloCore::ReliabilityModes;

struct IEventSender {
  virtual ~IEventSender() = default;
  // Sends an event. `payload`: its bytes. Any thread.
  virtual void SendEventMessage(GlobalTargets targets, ReliabilityModes reliabilityMode, int64_t receiver,
                                std::vector<uint8_t> payload) = 0;
};

class LumvexMessageEvent {
 public:
  LumvexMessageEvent(int64_t eventTypeId, GlobalTargets targets, ReliabilityModes reliabilityMode,
                     int64_t receiverConnectionId)
      : Targets(targets), ReliabilityMode(reliabilityMode), Receiver(receiverConnectionId), _eventTypeId(eventTypeId) {}
  virtual ~LumvexMessageEvent() = default;

  int64_t EventTypeId() const { return _eventTypeId; }
  GlobalTargets Targets;
  ReliabilityModes ReliabilityMode;
  int64_t Receiver;      // the only player who gets the event; 0: `Targets` decides
  int64_t RaisedBy = 0;  // the sender of a received event

  void Send(IEventSender& sender) const;
  void Serialize(UdpPacket& packet) const;  // the id, then the payload
  void Deserialize(int64_t sender, UdpPacket& packet);
  int32_t GetDataLength() const { return GetPayloadSize() + 8; }

  virtual int32_t GetPayloadSize() const = 0;  // an estimate, for the first size of the packet
  virtual void SerializePayload(UdpPacket& packet) const = 0;
  virtual void DeserializePayload(UdpPacket& packet) = 0;

 protected:
  static int32_t GetStringDataLength(std::string_view text) { return 4 + int32_t(text.size()); }
  static int32_t GetBytesDataLength(std::span<const uint8_t> bytes) { return 4 + int32_t(bytes.size()); }

 private:
  int64_t _eventTypeId;
};

}  // namespace Qel::Quarvo
