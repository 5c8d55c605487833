// Contents of blocks in a shared world, such as chests: an operation on one device is repeated on all others. Where two
// players did not know of each other, the host settles it (ContainerSettler.h) and sends his contents to everybody.
// Main thread.
#pragma once

#include <memory>
#include <optional>

#include "core/Budgets.h"
#include "core/signals/Subscriptions.h"
#include "network/sync/ContainerSettler.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Item;
class Peer2PeerManager;
struct TileOperation;

class TileEntityCallbacks final : public ILumvexMessageListener<UpdateTileEntityEvent> {
 public:
  // Moves of one guest in ten seconds: after a pause of his line many arrive at once. Bytes of a text.
  static constexpr int MOST_MOVES = 1000, LONGEST_TEXT = 240;

  explicit TileEntityCallbacks(Peer2PeerManager& manager);

  void Begin();  // after the world was entered

 private:
  void OnOperationDone(const TileOperation& operation);
  void OnBlocks(const BlockChangedData& changes);  // on this device: furnaces that go out
  void OnDropped(const UpdateTileEntityEvent& evnt) { _settler->AddUnsure(evnt.WorldPos); }
  void OnTick(int64_t tick);
  void OnEvent(UpdateTileEntityEvent& evnt) override;
  void Repeat(const UpdateTileEntityEvent& evnt);
  void RepeatAsHost(const TileOperation& operation, int64_t guest);
  void DropBeside(KitloCore::Vector3i block, const std::shared_ptr<Item>& item);
  // Says that somebody has so many pieces too many, and hears it.
  void SendSurplus(KitloCore::Vector3i place, const Item& item, int count, int64_t receiver);
  void GiveBack(const TileOperation& surplus, int64_t sender);
  void AskHost(KitloCore::Vector3i place);  // for a guest whose copy may differ

  Peer2PeerManager& _manager;
  std::optional<ContainerSettler> _settler;  // of the host
  Core::Budgets _budgets{MOST_MOVES, 10};
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
