// Contents of blocks in a shared world, such as chests: a change on one device is repeated on all others. If two
// players change the same contents without knowing of each other, the host sends his copy to everybody. Nothing is lost
// or doubled then: what a guest has put into a slot that was taken goes elsewhere, and what he took too late he gives
// back. Main thread.
#pragma once

#include <memory>
#include <unordered_set>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "network/sync/Authors.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Item;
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
  void OnDropped(const UpdateTileEntityEvent& evnt) { _unsure.insert(evnt.WorldPos); }
  void OnTick(int64_t tick);
  void SendUnsure();
  void OnEvent(UpdateTileEntityEvent& evnt) override;
  void Repeat(const UpdateTileEntityEvent& evnt);
  // For the host: somebody has emptied a frame or a slot of a brewing stand. Null: it was empty here.
  void NoteTaken(KitloCore::Vector3i place, int slot, const std::shared_ptr<Item>& item, int64_t by);
  // For the host: a guest has moved so many pieces more than the contents here allowed.
  void Settle(const TileOperation& operation, int count, int64_t guest);
  void DropBeside(KitloCore::Vector3i block, const std::shared_ptr<Item>& item);
  void SendSurplus(KitloCore::Vector3i place, const Item& item, int count, int64_t receiver);
  void GiveBack(const UpdateTileEntityEvent& surplus, const std::shared_ptr<Item>& item);
  void AskHost(KitloCore::Vector3i place);  // for a guest whose copy may differ

  struct Taken {
    KitloCore::Vector3i Place;
    int Slot = 0;
    std::shared_ptr<Quarvo::Item> Item;
    int64_t By = 0;
    double Until = 0;  // s
  };
  Peer2PeerManager& _manager;
  std::vector<Taken> _taken;  // a moment ago
  Authors _authors;
  Budgets _budgets{MOST_MOVES};
  std::unordered_set<Vector3i> _unsure;  // where devices may differ
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
