/*
 * Passes each call to the controllers of the current callbacks, the host's or a guest's. Rpc() is
 * asked anew each time, because starting a shared game replaces the callbacks and stopping
 * destroys them, so a kept pointer would dangle.
 */
#include "network/session/Peer2PeerHelper.h"

#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"

namespace Qel::Quarvo {

void Peer2PeerHelper::SendWorldChange(std::span<const Vector3i> positions, std::span<const BlockData> blocks) {
  if (GlobalCallbacks* rpc = _manager.Rpc()) rpc->World.SendWorldChange(positions, blocks);
}

void Peer2PeerHelper::SendTileEntityRequest(Vector3i worldPos, ItemId itemId, int64_t receiverId) {
  if (GlobalCallbacks* rpc = _manager.Rpc()) rpc->TileEventController.SendTileRequest(worldPos, itemId, receiverId);
}

void Peer2PeerHelper::SendTileEntity(Vector3i position, int64_t receiverId) {
  if (GlobalCallbacks* rpc = _manager.Rpc()) rpc->TileEventController.SendTileResponse(position, receiverId);
}

}  // namespace Qel::Quarvo
