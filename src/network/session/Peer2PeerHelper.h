// Sends for whoever does not care whether this device is the host's or a guest's. Main thread.
#pragma once

#include <span>

#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Peer2PeerManager;

class Peer2PeerHelper {
 public:
  explicit Peer2PeerHelper(Peer2PeerManager& manager) : _manager(manager) {}

  // One block for each place. While nothing is shared they do nothing.
  void SendWorldChange(std::span<const KitloCore::Vector3i> positions, std::span<const BlockData> blocks);
  void SendTileEntityRequest(KitloCore::Vector3i worldPos, KitloCore::ItemId itemId, int64_t receiverId);
  void SendTileEntity(KitloCore::Vector3i position, int64_t receiverId);  // 0: all guests

 private:
  Peer2PeerManager& _manager;
};

}  // namespace Qel::Quarvo
