// Pairs of tripwire hooks that face each other, and whatever touches the wire between them. A pair is armed while its
// wire is whole; it rests while a part of it is not loaded, and is looked at when all is there. Main thread.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Geometry.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IServiceLocator;

class TripwireHookManager {
 public:
  static constexpr int MAX_DISTANCE = 40;  // cells of wire between two hooks

  explicit TripwireHookManager(IServiceLocator& container);
  ~TripwireHookManager();

  void Register(DimensionType dimension, Vector3i worldPos, KitloCore::Direction overlayDirection);  // a hook
  void CutWire(DimensionType dimension, Vector3i worldPos);  // with shears: the trap is off and does not go off
  void OnColumnLeaves(Chunk& chunk);                         // forgets its hooks, and who touches their wires

 private:
  using Place = KitloCore::Vector3iD;
  struct Hook {
    Place At;
    KitloCore::Direction Wall;  // that it hangs on
  };
  struct Pair {
    Hook First, Second;
    std::vector<Vector3i> Lane;
    std::vector<Vector2i> Columns;
    Engine::Bounds Bounds;
    bool IsConnected = false, IsActivated = false;
    bool IsWhole = false;  // all of it is loaded
  };

  void FindPair(const Hook& hook);
  void RemoveHook(const Place& place, bool columnLeaves);
  void Dissolve(const Place& hook, bool columnLeaves);  // the pair that it belongs to
  void CheckConnection(Pair& pair);
  void SetState(Pair& pair, bool isConnected, bool isActivated);
  bool IsTouched(const Pair& pair) const;
  void OnTick(int64_t tick);
  void OnBodiesLoaded() { _areBodiesThere = true; }
  void OnBlockChanged(const BlockChangedData& changes);

  IServiceLocator& _container;
  std::vector<Hook> _hooks;  // in the order in which they came
  std::vector<std::unique_ptr<Pair>> _pairs;
  std::unordered_multimap<Place, Pair*> _lanes;  // by cell
  // Whoever touched a wire when the world was left comes some frames after its blocks. Until then no pair is looked at,
  // or its trap would go off again.
  bool _areBodiesThere = true;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
