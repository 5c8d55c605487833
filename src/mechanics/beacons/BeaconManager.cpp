/*
 * Keeps a record of beacons from the moment their block appears until the block or its column
 * goes. A place first waits in `_waiting`; once the columns around it have light, a tick turns it
 * into a `Beacon` and marks it in `_updateRequired`. The marked ones are examined at the next
 * refresh, which may write the new state into the block and show or hide the beam. `EnableBeacon`
 * and `DisableBeacon` take the same path through `UpdateMultistructure`, but at once. Each place
 * in `_updateRequired` must also be a key of `_beacons`, so whatever removes a beacon clears both.
 */
#include "mechanics/beacons/BeaconManager.h"

#include <cstdlib>
#include <utility>

#include "entities/effects/IEffectManager.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "shell/EventManager.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// These four subscriptions last as long as the manager. Block changes and ticks are kept apart in
// `_worldEvents`, because they are wanted only between the building of a world and its
// destruction.
BeaconManager::BeaconManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&BeaconManager::OnWorldBuilded>(container.World()->WorldBuilded, this);
  _subscriptions.Add<&BeaconManager::OnWorldDestroyed>(container.World()->WorldDestroyed, this);
  _subscriptions.Add<&BeaconManager::OnChunkDisposed>(container.World()->ChunkDisposed, this);
  _subscriptions.Add<&BeaconManager::OnUpdate>(container.VantorEvents()->OnUpdate, this);
}

void BeaconManager::OnWorldBuilded() {
  // A second signal without a destruction in between must not subscribe again, or each tick and
  // each block change would be handled twice.
  if (!_worldEvents.IsEmpty()) return;
  _worldEvents.Add<&BeaconManager::OnBlockChanged>(_container.World()->BlockChanged, this);
  _worldEvents.Add<&BeaconManager::OnTick>(_container.VantorEvents()->OnTick, this);
}
void BeaconManager::OnWorldDestroyed() { _worldEvents.Clear(); }

void BeaconManager::OnUpdate() { _beams.OnUpdate(_container.World()->CurrentDimension()); }

// --- Coming and going

void BeaconManager::RegisterFromSave(Vector3i worldPos, Chunk& chunk, BlockData block) {
  // The block itself is not kept: `AddWaiting` reads it again from the world, as it may have
  // changed by the time the light is there.
  if (!block.IsBlueprint()) _waiting.insert({worldPos, chunk.WorldPos().Dimension});
}

void BeaconManager::OnBlockChanged(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    const Vector3iD pos{change.WorldBlockPos, change.Dimension};
    // If a beacon merely changes its data, as when its own state is written back, both are true
    // and it is neither dropped nor added again.
    const bool was = change.OldData.ItemId() == ItemId::Beacon, is = change.NewData.ItemId() == ItemId::Beacon;
    if (was && !is) {
      _waiting.erase(pos);
      _updateRequired.erase(pos);
      _beams.Hide(pos);
      // The beacon is taken out of the map first but lives on in `gone` during the signal, so
      // listeners that ask for its info now get null.
      if (const auto gone = _beacons.extract(pos)) gone.mapped()->Params.OnUpdated.Raise();  // closes its screen
    }
    // No `Beacon` is made yet, since the light around it may be missing; the next tick tries.
    if (is && !was) _waiting.insert(pos);
    // Marking is cheap and a set takes duplicates, so a hundred changes within one beacon's
    // structure still cost one examination.
    for (const auto& [place, beacon] : _beacons)
      if (beacon->Contains(pos)) _updateRequired.insert(place);
  }
}

void BeaconManager::OnChunkDisposed(Chunk& chunk) {
  const Chunk2i& corner = chunk.WorldPos();
  const auto isInside = [&](const Vector3iD& pos) { return BlockHelper::WorldToChunkPosition(pos) == corner; };
  std::erase_if(_waiting, isInside);
  // Has to go together with the beacons below: `OnTick` looks up marked places with `at`, which
  // throws for one that is not in the map.
  std::erase_if(_updateRequired, isInside);
  std::erase_if(_beacons, [&](const auto& entry) {
    if (!isInside(entry.first)) return false;
    _beams.Hide(entry.first);
    return true;
  });
}

// False also when the column itself is not loaded, so callers simply keep the place and ask again
// later.
bool BeaconManager::IsSurroundingLit(const Vector3iD& worldPos) const {
  const Chunk* chunk = _container.World()->GetChunk(worldPos.Dim, worldPos.Pos);
  return chunk && chunk->MeAllNeigboursHaveLight();
}

void BeaconManager::AddWaiting() {
  std::erase_if(_waiting, [&](const Vector3iD& pos) {
    if (!IsSurroundingLit(pos)) return false;
    const BlockData block = _container.World()->GetBlock(pos.Dim, pos.Pos);
    // The place may have lost its beacon while it waited, or have been reported twice; in both
    // cases it just leaves the set.
    if (block.ItemId() == ItemId::Beacon && !_beacons.contains(pos)) {
      _beacons.emplace(pos, std::make_unique<Beacon>(pos, block));
      _updateRequired.insert(pos);
    }
    // Returning true takes the place off the waiting list, whether or not a beacon was made of it.
    return true;
  });
}

// --- Ticks

void BeaconManager::OnTick(int64_t tick) {
  // Done on each tick, outside the refresh interval, so that a lit beacon is known to `GetBeacons`
  // and `GetBeaconInfo` without that delay.
  if (!_waiting.empty()) AddWaiting();
  if (!NeedRefreshEffects(tick)) return;
  // Comes before the examination, so effects follow from the state found last time; a beacon whose
  // state changes below is felt from the next refresh on.
  Refresh();
  std::erase_if(_updateRequired, [&](const Vector3iD& pos) {
    if (!IsSurroundingLit(pos)) return false;  // waits until the columns around it are loaded and lit
    Beacon& beacon = *_beacons.at(pos);
    UpdateMultistructure(beacon, beacon.Params.ByteState());
    return true;
  });
}

// Asking has an effect: a true answer moves the next time forward. With the interval of 80, a yes
// at tick 100 means no until tick 179 and yes again at 180, so a second caller would take the turn
// away from `OnTick`.
bool BeaconManager::NeedRefreshEffects(int64_t tick) {
  if (tick < _nextEffectRefreshTime) return false;
  _nextEffectRefreshTime = tick + EffectsRefreshInterval;
  return true;
}

// `before` comes from the caller because `EnableBeacon` and `DisableBeacon` have already altered
// the parameters; a state read here would hide their change, and the block would not be written.
void BeaconManager::UpdateMultistructure(Beacon& beacon, uint8_t before) {
  const Quarvo::BeaconExtraParams beam = beacon.Params.BeaconExtraParams;
  beacon.Params.Update(*_container.World(), beacon.WorldPos);
  const uint8_t now = beacon.Params.ByteState();
  // The beam is compared as well, since it can change while the state byte stays the same.
  if (now == before && beam == beacon.Params.BeaconExtraParams) return;
  const Vector3iD& pos = beacon.WorldPos;
  const BlockDataPosition place = _container.World()->GetBlockDataPosition(pos.Dim, pos.Pos);
  if (place.Chunk && place.BlockData().AdditionalData() != now && RulesOf(_container).DecidesForBlocks)
    place.SetBlock(place.BlockData().WithAdditional(now), true, false, true);
  ToggleEffects(beacon);
}

// Showing replaces the former beam of that place, so this can be called repeatedly.
void BeaconManager::ToggleEffects(const Beacon& beacon) {
  if (beacon.Params.Assembled())
    _beams.Show(beacon.WorldPos, beacon.Params.BeaconExtraParams);
  else
    _beams.Hide(beacon.WorldPos);
}

// Gives the effects of all beacons in reach. Each lasts longer than the pause until the next time.
void BeaconManager::Refresh() {
  PlayerMob* body = LocalBody(_container);
  if (!body || !body->Effects()) return;
  const Vector3i here = body->VoxelPosition();
  for (const auto& [place, beacon] : _beacons) {
    // Distance is the sum of the steps along x and z, and height does not count. With a range of
    // 20, a body 10 and 12 blocks away is out of reach (22), though the straight line is under 16.
    const Vector3i offset = here - place.Pos;
    if (place.Dim != body->Dimension() || !beacon->Params.Enabled() ||
        std::abs(offset.x) + std::abs(offset.z) > beacon->Params.GetBeaconRange())
      continue;
    for (const PotionPtr& potion : beacon->Params.GetEffects())
      if (potion) body->Effects()->AddPotion(potion);
  }
}

// --- The screen

std::vector<Vector3iD> BeaconManager::GetBeacons() const {
  std::vector<Vector3iD> places;
  for (const auto& [place, beacon] : _beacons) places.push_back(place);
  return places;
}

// Gives a snapshot: the copied values do not follow the beacon. `BeaconParametersChanged` tells
// the holder to ask again. Null if no beacon is known there.
std::shared_ptr<BeaconInfo> BeaconManager::GetBeaconInfo(const Vector3iD& worldPos) {
  const auto found = _beacons.find(worldPos);
  if (found == _beacons.end()) return nullptr;
  BeaconParameters& params = found->second->Params;
  // The subscription is a member of the info, so it is destroyed with it; `make_shared` remembers
  // the real type, even when the last pointer is one to `BeaconInfo`.
  struct Watching : BeaconInfo {
    Engine::Subscription Watch;
  };
  const auto info = std::make_shared<Watching>();
  info->Assembled = params.Assembled();
  info->Enabled = params.Enabled();
  info->Level = params.Level();
  info->WorldPos = worldPos;
  info->PrimaryEffect = params.Enabled() ? params.PrimaryEffect() : BeaconStatusEffectType::None;
  info->SecondaryEffect = params.Enabled() ? params.SecondaryEffect() : BeaconStatusEffectType::None;
  // Captures a plain pointer: a shared one would let the info keep itself alive through its own
  // subscription.
  info->Watch = params.OnUpdated.Subscribe([shown = info.get()] { shown->BeaconParametersChanged.Fire(); });
  return info;
}

bool BeaconManager::EnableBeacon(const Vector3iD& worldPos, BeaconStatusEffectType primary,
                                 BeaconStatusEffectType secondary) {
  const auto found = _beacons.find(worldPos);
  if (found == _beacons.end()) return false;
  Beacon& beacon = *found->second;
  const uint8_t before = beacon.Params.ByteState();
  if (!beacon.Params.TryEnable(primary, secondary)) return false;
  // Examines the structure at once, so the answer below is the state after that and not merely
  // that `TryEnable` agreed.
  UpdateMultistructure(beacon, before);
  return beacon.Params.Enabled();
}

bool BeaconManager::DisableBeacon(const Vector3iD& worldPos) {
  const auto found = _beacons.find(worldPos);
  if (found == _beacons.end()) return false;
  Beacon& beacon = *found->second;
  const uint8_t before = beacon.Params.ByteState();
  if (!beacon.Params.TryDisable()) return false;
  UpdateMultistructure(beacon, before);
  return !beacon.Params.Enabled();
}

}  // namespace Qel::Quarvo
