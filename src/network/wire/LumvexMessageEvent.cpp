/*
 * Turns an event into bytes, the int64 type id before the payload, and back; Send() passes the
 * routing fields beside the bytes, not in them.
 */
#include "network/wire/LumvexMessageEvent.h"

namespace Qel::Quarvo {

void LumvexMessageEvent::Send(IEventSender& sender) const {
  UdpPacket packet(GetDataLength());
  Serialize(packet);
  sender.SendEventMessage(Targets, ReliabilityMode, Receiver, packet.Take());
}

void LumvexMessageEvent::Serialize(UdpPacket& packet) const {
  packet.Write(_eventTypeId);
  SerializePayload(packet);
}

void LumvexMessageEvent::Deserialize(int64_t sender, UdpPacket& packet) {
  RaisedBy = sender;
  // Skips the type id, wherever the position was.
  packet.Seek(8, SeekOrigin::Begin);
  DeserializePayload(packet);
}

}  // namespace Qel::Quarvo
