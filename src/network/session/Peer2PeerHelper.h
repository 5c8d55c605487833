// Sends events of a shared game for callers that work the same for host and guests. Main thread.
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

  // A block for each position. These functions do nothing while no game is shared.
  void SendWorldChange(std::span<const KitloCore::Vector3i> positions, std::span<const BlockData> blocks);
  void SendTileEntityRequest(KitloCore::Vector3i worldPos, KitloCore::ItemId itemId, int64_t receiverId);
  void SendTileEntity(KitloCore::Vector3i position, int64_t receiverId);  // receiverId 0: all guests

 private:
  Peer2PeerManager& _manager;
};

}  // namespace Qel::Quarvo
