// All beacons of the loaded columns. Blocks that change only mark the beacons that they may concern; these are looked
// at every four seconds, when also the effects are given anew. Main thread.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "core/signals/Subscriptions.h"
#include "mechanics/beacons/Beacon.h"
#include "mechanics/beacons/BeaconBeams.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IServiceLocator;

class BeaconManager final : public IBeaconManager {
 public:
  static constexpr int EffectsRefreshInterval = 80;  // ticks

  explicit BeaconManager(IServiceLocator& container);

  std::vector<Vector3iD> GetBeacons() const override;
  std::shared_ptr<BeaconInfo> GetBeaconInfo(const Vector3iD& worldPos) override;
  bool EnableBeacon(const Vector3iD& worldPos, BeaconStatusEffectType primary,
                    BeaconStatusEffectType secondary) override;
  bool DisableBeacon(const Vector3iD& worldPos) override;
  void RegisterFromSave(Vector3i worldPos, Chunk& chunk, BlockData block) override;
  void ToggleEffects(const Beacon& beacon);  // shows its beam, or hides it
  bool NeedRefreshEffects(int64_t tick);     // true once in each interval

 private:
  void OnWorldBuilded();
  void OnWorldDestroyed();
  void OnUpdate();
  void OnTick(int64_t tick);
  void OnBlockChanged(const BlockChangedData& changes);
  void OnChunkDisposed(Chunk& chunk);

  bool IsSurroundingLit(const Vector3iD& worldPos) const;
  void AddWaiting();
  void UpdateMultistructure(Beacon& beacon, uint8_t before);
  void Refresh();  // gives the effects

  IServiceLocator& _container;
  std::unordered_map<Vector3iD, std::unique_ptr<Beacon>> _beacons;
  std::unordered_set<Vector3iD> _waiting;         // their surroundings have no light yet
  std::unordered_set<Vector3iD> _updateRequired;  // beacons to be looked at
  int64_t _nextEffectRefreshTime = 0;             // tick
  BeaconBeams _beams;
  Core::Subscriptions _subscriptions, _worldEvents;
};

}  // namespace Qel::Quarvo
