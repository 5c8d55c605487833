// Contents of blocks in a shared world: what is done to one device's copy is repeated on all others. Where two players
// did something to the same contents before they heard of each other, the host sends everybody his copy whole. Main
// thread.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "kitlo/math/Chunk2i.h"
#include "network/sync/Authors.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Peer2PeerManager;
struct TileOperation;

class TileEntityCallbacks final : public ILumvexMessageListener<UpdateTileEntityEvent> {
 public:
  static constexpr int MOST_MOVES = 100, LONGEST_TEXT = 240;  // a second, from one guest; bytes

  explicit TileEntityCallbacks(Peer2PeerManager& manager);

  void Begin();  // the world stands

 private:
  void OnOperationDone(const TileOperation& operation);
  void OnBlocks(const BlockChangedData& changes);  // made here: furnaces that go out
  void OnTick(int64_t tick);
  void SendUnsure();
  void OnEvent(UpdateTileEntityEvent& evnt) override;
  void Repeat(const UpdateTileEntityEvent& evnt);

  Peer2PeerManager& _manager;
  Authors _authors;
  Budgets _budgets{MOST_MOVES};
  std::unordered_set<Vector3i> _unsure;                                      // copies of them may differ
  std::unordered_map<Chunk2i, std::vector<UpdateTileEntityEvent>> _waiting;  // for columns on their way to a guest
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
