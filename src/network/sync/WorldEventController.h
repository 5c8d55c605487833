// Changes of blocks in a shared world. Each device sends its own changes once a frame, and applies those of the others.
// If two players change the same cell without knowing of each other, the host notices, and sends the block that counts.
// Main thread.
#pragma once

#include <deque>
#include <span>
#include <vector>

#include "core/Budgets.h"
#include "core/signals/Subscriptions.h"
#include "network/sync/Authors.h"
#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Peer2PeerManager;

class WorldEventController {
 public:
  static constexpr int MOST_CHANGES = 50'000;  // from one guest in a second
  // Blocks that the host says again because players change them at the same time: in a second, and those that wait for
  // it. More would fill the lines of friends. The largest shape has 1,300.
  static constexpr size_t MOST_QUARRELS = 2'000, MOST_WAITING = 20'000;
  // Changes that come together, as a drawn box does, from whose cells the host's creatures step aside; and for how many
  // such boxes of a guest they do so in a second.
  static constexpr size_t LEAST_BOX = 18;
  static constexpr int MOST_BOXES = 4;

  explicit WorldEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Begin();  // after the world was entered
  void SendWorldChange(std::span<const Vector3i> positions, std::span<const BlockData> blocks);  // one for each place
  void SendChanges();  // late in the frame, when the blocks are written, and before a guest leaves
  void OnEvent(const WorldChangeEvent& evnt);

 private:
  void Note(const BlockChangedData& changes);  // changes on this device, some of which are not written yet
  void SayAgain();
  void RiseBlockChanged(Vector3i place, BlockData block, int64_t who);
  void SpillWaitingContents(Vector3i place, int64_t who);
  // Whether the contents of the old block go, and whether the new one has contents. Another kind of block counts as
  // air.
  static bool IsTileEntityToAir(BlockData oldBlock, BlockData newBlock);
  static bool IsAirToTileEntity(BlockData oldBlock, BlockData newBlock);

  Peer2PeerManager& _manager;
  std::vector<Vector3i> _changed;  // in the upper dimension, in the order of the changes
  bool _isApplying = false;        // changes that follow from those of others are not sent
  Authors _authors{Authors::LONG_MEMORY};
  Core::Budgets _budgets{MOST_CHANGES}, _quarrels{MOST_QUARRELS}, _boxes{MOST_BOXES};
  std::deque<std::vector<Vector3i>> _crossed;  // cells that two players changed at once: the host sends them again
  size_t _waiting = 0;                         // places in them
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
