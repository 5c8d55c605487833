// Contents of blocks in a shared world, such as chests: a change on one device is repeated on all others. If two
// players change the same contents without knowing of each other, the host sends his copy to everybody. Main thread.
#pragma once

#include <unordered_set>

#include "core/signals/Subscriptions.h"
#include "network/sync/Authors.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Peer2PeerManager;
struct TileOperation;

class TileEntityCallbacks final : public ILumvexMessageListener<UpdateTileEntityEvent> {
 public:
  static constexpr int MOST_MOVES = 100, LONGEST_TEXT = 240;  // in a second from one guest; bytes

  explicit TileEntityCallbacks(Peer2PeerManager& manager);

  void Begin();  // after the world was entered

 private:
  void OnOperationDone(const TileOperation& operation);
  void OnBlocks(const BlockChangedData& changes);  // on this device: furnaces that go out
  void OnTick(int64_t tick);
  void SendUnsure();
  void OnEvent(UpdateTileEntityEvent& evnt) override;
  void Repeat(const UpdateTileEntityEvent& evnt);
  void AskHost(KitloCore::Vector3i place);  // for a guest whose copy may differ

  Peer2PeerManager& _manager;
  Authors _authors;
  Budgets _budgets{MOST_MOVES};
  std::unordered_set<Vector3i> _unsure;  // where devices may differ
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
