// Contents of blocks in a shared world, such as chests: an operation on one device is repeated on all others. Where two
// players did not know of each other, the host settles it (ContainerSettler.h) and sends his contents to everybody.
//
// Each device has its own lying things. What was in a block that a guest removes falls on his device, as what he throws
// away does, and the host keeps account of both: what is not in a backpack when the guest goes or the shared game ends,
// in whatever way, falls here. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/Budgets.h"
#include "core/signals/Subscriptions.h"
#include "network/sync/ContainerSettler.h"
#include "network/wire/LumvexListeners.h"
#include "world/tiles/TileOperation.h"

namespace Qel::Quarvo {

class BlockChangedData;
class DropableItem;
class Item;
class Peer2PeerManager;

class TileEntityCallbacks final : public ILumvexMessageListener<UpdateTileEntityEvent> {
 public:
  // Moves of one guest in ten seconds: after a pause of his line many arrive at once. Bytes of a text.
  static constexpr int MOST_MOVES = 1000, LONGEST_TEXT = 240;
  // Stacks at guests', and those that have fallen where the host has no land: all may fall in one frame.
  static constexpr size_t MOST_LYING = 1000;
  // Things of one guest that drop or are picked up in ten seconds. Whoever fills a pond of lily pads has hundreds at
  // once, and must still be able to move things.
  static constexpr size_t MOST_FALLS = 10'000;  // an enchantment counts as one more

  using ItemPtr = std::shared_ptr<Item>;

  explicit TileEntityCallbacks(Peer2PeerManager& manager);

  void Begin();  // after the world was entered
  // For the host: drops what was in a block or cart where the guest is who has broken it; here, if he has gone.
  void Spill(KitloCore::Vector3i block, const std::vector<ItemPtr>& contents, int64_t guest);
  void TakeOver(int64_t guest = 0);  // what lies at a guest's who has gone falls here; 0: at all guests'
  void LeaveThings();                // for a guest who goes: what lies around him falls at the host's

 private:
  struct Lying {
    int64_t Guest = 0;
    KitloCore::Vector3i Place;
    ItemPtr Item;
    double Until = 0;  // s; then it falls here, because games of earlier versions do not tell of it
  };

  void OnOperationDone(const TileOperation& operation);
  void OnBlocks(const BlockChangedData& changes);  // on this device: furnaces that go out
  void OnDropped(const UpdateTileEntityEvent& evnt) { _settler->AddUnsure(evnt.WorldPos); }
  void OnTick(int64_t tick);
  void OnEvent(UpdateTileEntityEvent& evnt) override;
  void Repeat(const UpdateTileEntityEvent& evnt);
  void RepeatAsHost(const TileOperation& operation, int64_t guest);
  void DropBeside(KitloCore::Vector3i block, const ItemPtr& item);
  void SendPieces(BackpackEventType what, KitloCore::Vector3i place, const Item& item, int count, int64_t receiver);
  void GiveBack(const TileOperation& surplus, int64_t sender);
  void AskHost(KitloCore::Vector3i place);  // for a guest whose copy may differ
  void OnFall(const UpdateTileEntityEvent& evnt);
  void LetFall(const std::function<bool(const Lying&)>& isDue);  // here, what lies at a guest's
  void NoteLying(int64_t guest, KitloCore::Vector3i place, ItemPtr item);
  void OnThrown(const DropableItem& item);  // on a guest's device, as the next two
  void OnPickedUp(const DropableItem& item, int count);
  void OnItemRemoved(DropableItem& item);

  Peer2PeerManager& _manager;
  std::optional<ContainerSettler> _settler;  // of the host
  std::vector<Lying> _lying;                 // at guests', as the host knows
  bool _isFromHost = false;                  // what falls at the guest's now the host has sent
  Core::Budgets _moves{MOST_MOVES, 10}, _falls{MOST_FALLS, 10};
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
