// Blocks in a shared world. Each device tells the others once a frame what has changed on it, and writes what they
// tell. Two players can change one cell before they hear of each other; the host notices, and says what stands there.
// Main thread.
#pragma once

#include <span>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "network/sync/Authors.h"
#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Peer2PeerManager;

class WorldEventController {
 public:
  static constexpr int MOST_CHANGES = 50'000;  // that the host takes from one guest in a second

  explicit WorldEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Begin();  // the world stands
  void SendWorldChange(std::span<const Vector3i> positions, std::span<const BlockData> blocks);  // one for each place
  void OnEvent(const WorldChangeEvent& evnt);

 private:
  void Note(const BlockChangedData& changes);  // made here; some are only about to be written
  void SendChanges();                          // late in the frame: they are
  void RiseBlockChanged(Vector3i place, BlockData block);

  Peer2PeerManager& _manager;
  std::vector<Vector3i> _changed;  // of the upper dimension, in their order
  bool _isApplying = false;        // what follows from the changes of others they have told, too
  Authors _authors;
  Budgets _budgets{MOST_CHANGES};
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
