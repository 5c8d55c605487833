// Blocks in a shared world. Each device tells the others once a frame what has changed on it, and writes what they tell.
// Two players can change one cell before they hear of each other; the host notices, and says what stands there. Main
// thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "network/wire/LumvexEvents.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Peer2PeerManager;

class WorldEventController {
 public:
  static constexpr int MOST_CHANGES = 50'000;  // that the host takes from one guest in a second

  explicit WorldEventController(Peer2PeerManager& manager) : _manager(manager) {}

  void Begin();  // the world stands
  void OnEvent(const WorldChangeEvent& evnt);

 private:
  struct Author {
    int64_t Id = 0;
    double Until = 0;  // s
  };
  struct Budget {
    int64_t Second = 0;
    size_t Spent = 0;
  };
  static constexpr double MEMORY = 2;  // s in which two acts may have crossed

  void Note(const BlockChangedData& changes);  // made here; some are only about to be written
  void SendChanges();                          // late in the frame: they are
  void RiseBlockChanged(Vector3i place, BlockData block);
  bool MayChange(int64_t who, size_t count);
  bool HasCrossed(Vector3i place, int64_t who);

  Peer2PeerManager& _manager;
  std::vector<Vector3i> _changed;  // of the upper dimension, in their order
  std::unordered_map<Vector3i, Author> _authors;  // of the last changes; host only
  std::unordered_map<int64_t, Budget> _budgets;   // by guest
  double _nextSweep = 0;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
