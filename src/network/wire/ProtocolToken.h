// What belongs to an object that all players see: a token that says once whose it is, and a state that its owner sends
// again and again.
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
  virtual void StoreData() = 0;        // from the scene, on its owner's device
  virtual void ExtractData() = 0;      // to the scene, on all others
  virtual void MarkDataAsDirty() = 0;  // the next Write carries whatever is not the default, and nothing else
  virtual void AddDirtyFlags() = 0;    // likewise, and what has changed besides; any thread
};

}  // namespace Qel::Quarvo
