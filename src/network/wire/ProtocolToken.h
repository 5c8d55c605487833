// Interfaces of what is sent for a body that all players see: a token, which tells once to whom it belongs, and a
// state, which its owner sends again and again.
#pragma once

#include "network/wire/UdpPacket.h"

namespace Qel::Quarvo {

struct IProtocolToken {
  virtual ~IProtocolToken() = default;
  virtual int32_t GetInitialPacketSize() const = 0;
  virtual void Read(UdpPacket& packet) = 0;
  virtual void Write(UdpPacket& packet) = 0;  // any thread
};

struct IState {
  virtual ~IState() = default;
  virtual void StoreData() = 0;        // copies values from the scene object, on the owner's device
  virtual void ExtractData() = 0;      // copies values to the scene object, on other devices
  virtual void MarkDataAsDirty() = 0;  // the next Write sends only fields that differ from their defaults
  virtual void AddDirtyFlags() = 0;    // the next Write sends those and all changed fields; any thread
};

}  // namespace Qel::Quarvo
