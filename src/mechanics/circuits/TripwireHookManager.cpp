/*
 * Joins tripwire hooks that face each other into pairs and trips them while something is in the
 * lane between them. Block changes add and remove hooks; FindPair records the cells of the lane,
 * the columns it crosses and a box for bodies. OnTick checks the wire once all columns of a pair
 * are there, then compares IsTouched with the last known state, and SetState carries a change to
 * both hooks, the circuits and the sound. The entries of _lanes point into _pairs, so a pair must
 * leave both together.
 */
#include "mechanics/circuits/TripwireHookManager.h"

#include <algorithm>
#include <cmath>

#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "entities/projectiles/Bobber.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "input/body/PlayerMob.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IMovingManager.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/ports/ISoundManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr uint8_t TRIPPED = 2;      // in a hook's block; 1: armed
constexpr float THICKNESS = 0.98f;  // of the space that a wire feels: who stands on the next block does not touch it

Engine::Bounds BodyOf(const Entity& entity) {  // bounds for cells that reach from y to y + 1
  // The box is raised by its y extent to match the lane's box, whose middle FindPair raises by
  // half a cell. Both have to use the same frame, or bodies would be tested at the wrong height.
  const Engine::Bounds box = entity.BoundBox();
  return Engine::Bounds::Around(entity.Position() + box.Center() + Engine::Vec3(0, box.Extents().y, 0), box.Size());
}

}  // namespace

TripwireHookManager::TripwireHookManager(IServiceLocator& container) : _container(container) {
  using Self = TripwireHookManager;
  IWorld& world = *container.World();
  _subscriptions.Add<&Self::OnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&Self::OnBlockChanged>(world.LiquidBlockChanged, this);
  _subscriptions.Add<&Self::OnColumnLeaves>(world.ChunkDisposed, this);
  _subscriptions.Add<&Self::OnTick>(container.VantorEvents()->OnTick, this);
  if (PrefabManager* bodies = container.PrefabManager()) {
    // Must come before the subscription: if the handler runs at once and sets it to true, a later
    // false would keep all pairs at rest.
    _areBodiesThere = false;
    _subscriptions.Add<&Self::OnBodiesLoaded>(bodies->LoadCompleted, this);  // may call the handler at once
  }
}

TripwireHookManager::~TripwireHookManager() = default;

// --- Pairs

void TripwireHookManager::Register(DimensionType dimension, Vector3i worldPos, KitloCore::Direction overlayDirection) {
  // Hooks hang on walls, so Up and whatever is numbered after it are turned away.
  if (overlayDirection >= Direction::Up) return;
  const Hook hook{WithDim(worldPos, dimension), overlayDirection};
  // A cell holds one hook at most, so registering the same place again changes nothing.
  if (std::ranges::any_of(_hooks, [&](const Hook& other) { return other.At == hook.At; })) return;
  _hooks.push_back(hook);
  FindPair(hook);
}

void TripwireHookManager::FindPair(const Hook& hook) {
  // The first match in order of arrival wins. It must lie in the same row at the same height and
  // hang on the opposite wall, behind it as seen from the new hook. For hooks at x = 0 and x = 5,
  // `way` is (5, 0, 0), so the other's wall must point to +x and this one's to -x. The distance
  // may be MAX_DISTANCE + 1 = 41, which leaves 40 cells of wire between them.
  const auto found = std::ranges::find_if(_hooks, [&](const Hook& other) {
    const Vector3i way = other.At.Pos - hook.At.Pos;
    return other.At.Dim == hook.At.Dim && way.y == 0 && (way.x == 0 || way.z == 0) && hook.Wall == Anti(other.Wall) &&
           way.manhattan() <= MAX_DISTANCE + 1 && Dot(ToV3i(other.Wall), way) > 0;
  });
  if (found == _hooks.end()) return;
  const Hook partner = *found;
  // A hook belongs to one pair at most, so the partner's former pair goes first and its hooks are
  // set to the idle state.
  Dissolve(partner.At, false);

  // Each pair has its own allocation, so the pointers in _lanes stay valid when _pairs grows or
  // shifts.
  Pair& pair = *_pairs.emplace_back(std::make_unique<Pair>(Pair{.First = hook, .Second = partner}));
  const Vector3i step = ToV3i(Anti(hook.Wall));
  auto pass = [&](Vector3i cell) {
    const Vector2i column = BlockHelper::WorldToChunkPosition(cell);
    if (std::ranges::find(pair.Columns, column) == pair.Columns.end()) pair.Columns.push_back(column);
  };
  pass(hook.At.Pos);
  // Ends because FindPair took a partner straight ahead on one axis; from any other place the walk
  // would never meet it.
  for (Vector3i cell = hook.At.Pos + step; cell != partner.At.Pos; cell += step) {
    pair.Lane.push_back(cell);
    pass(cell);
    // A cell can belong to several lanes that cross in it, hence the multimap.
    _lanes.emplace(WithDim(cell, hook.At.Dim), &pair);
  }
  pass(partner.At.Pos);
  // Hooks at 0 and 5 have four cells between them, but the length is 5 - 2 = 3 around the middle
  // 2.5, so the box reaches from 1 to 4. Hooks side by side would give -1, which is raised to 0.
  const float length = float(std::max((hook.At.Pos - partner.At.Pos).manhattan() - 2, 0));
  const Engine::Vec3 middle = (ToV3(hook.At.Pos) + ToV3(partner.At.Pos)) * 0.5f + Engine::Vec3(0, 0.5f, 0);
  pair.Bounds = Engine::Bounds::Around(
      middle, step.x != 0 ? Engine::Vec3(length, THICKNESS, THICKNESS) : Engine::Vec3(THICKNESS, THICKNESS, length));
}

void TripwireHookManager::Dissolve(const Place& hook, bool columnLeaves) {
  const auto found =
      std::ranges::find_if(_pairs, [&](const auto& pair) { return pair->First.At == hook || pair->Second.At == hook; });
  if (found == _pairs.end()) return;
  // Kept alive until the end of the method: its address is needed to clear _lanes, and SetState
  // still reads its hooks.
  const std::unique_ptr<Pair> pair = std::move(*found);
  _pairs.erase(found);
  std::erase_if(_lanes, [&](const auto& cell) { return cell.second == pair.get(); });
  // When a column leaves, no block is written, so the hooks keep the data they had.
  if (!columnLeaves) SetState(*pair, false, false);
}

void TripwireHookManager::RemoveHook(const Place& place, bool columnLeaves) {
  if (std::erase_if(_hooks, [&](const Hook& hook) { return hook.At == place; }) > 0) Dissolve(place, columnLeaves);
}

void TripwireHookManager::OnColumnLeaves(Chunk& chunk) {
  const Chunk2i corner = chunk.WorldPos();
  // Collected first, because RemoveHook erases from _hooks and would upset a loop over it.
  std::vector<Place> leaving;
  for (const Hook& hook : _hooks)
    if (BlockHelper::WorldToChunkPosition(hook.At) == corner) leaving.push_back(hook.At);
  for (const Place& place : leaving) RemoveHook(place, true);
  // A pair may cross this column while both its hooks stay. It then rests until OnTick finds all
  // its columns again.
  for (const auto& pair : _pairs)
    if (pair->First.At.Dim == corner.Dimension && std::ranges::find(pair->Columns, corner.Pos) != pair->Columns.end())
      pair->IsWhole = false;
}

// --- The wire between them

void TripwireHookManager::CheckConnection(Pair& pair) {
  if (pair.Lane.empty()) return;  // two hooks side by side
  const IWorld& world = *_container.World();
  const bool isConnected = std::ranges::all_of(
      pair.Lane, [&](Vector3i cell) { return world.GetBlock(pair.First.At.Dim, cell).ItemId() == ItemId::Tripwire; });
  // A trap that was tripped stays so if its wire is still whole; the touch test in the same tick
  // then decides anew.
  SetState(pair, isConnected, pair.IsActivated && isConnected);
}

// Shows the state on both hooks, and tells the circuits when the trap goes off or is quiet again.
void TripwireHookManager::SetState(Pair& pair, bool isConnected, bool isActivated) {
  // Returns before the flags change, so the pair keeps its last state while circuits stand still.
  if (!RulesOf(_container).CircuitsRun) return;  // all hooks are read anew when circuits run again
  pair.IsConnected = isConnected;
  pair.IsActivated = isActivated;
  for (const Hook& hook : {pair.First, pair.Second}) {
    const BlockDataPosition place = _container.World()->GetBlockDataPosition(hook.At.Dim, hook.At.Pos);
    // If a hook was broken, its cell holds something else by now, and only the partner is updated.
    if (!IsStable(place.Chunk) || place.BlockData().ItemId() != ItemId::Tripwire_Hook) continue;
    const BlockData block = place.BlockData().WithAdditional(isActivated ? TRIPPED : isConnected ? 1 : 0);
    // A hook that shows this state already causes no signal, no write and no sound.
    if (block.SameBytes(place.BlockData())) continue;
    // The hook's block is asked, not the pair: its partner may have gone with a column while the wire was touched.
    if ((place.BlockData().AdditionalData() == TRIPPED) != isActivated && _container.RedstoneManager())
      _container.RedstoneManager()->Activate(hook.At.Dim, hook.At.Pos,
                                             RedstoneActivationData::ActivationPower(isActivated));
    _container.World()->Apply(BlockChangedDataItem(place, block));
    if (_container.SoundsManager())
      _container.SoundsManager()->PlayRedstoneMechanismSound(ItemId::Tripwire_Hook, ToV3(hook.At.Pos), isActivated);
  }
}

// Has to run before the wire's block is removed. The pair then no longer counts as connected, so
// OnBlockChanged passes over it and does not break the circuits at its hooks.
void TripwireHookManager::CutWire(DimensionType dimension, Vector3i worldPos) {
  const auto [first, last] = _lanes.equal_range(WithDim(worldPos, dimension));
  for (auto lane = first; lane != last; ++lane)
    if (lane->second->IsConnected) SetState(*lane->second, false, false);
}

void TripwireHookManager::OnBlockChanged(const BlockChangedData& changes) {
  // Hooks are handled before wires, so that the second loop finds the lanes as they are after the
  // whole batch.
  for (const BlockChangedDataItem& change : changes) {
    const bool was = change.OldData.ItemId() == ItemId::Tripwire_Hook,
               is = change.NewData.ItemId() == ItemId::Tripwire_Hook;
    if (was && !is) RemoveHook(WithDim(change.WorldBlockPos, change.Dimension), false);
    if (is && !was) Register(change.Dimension, change.WorldBlockPos, change.NewData.OverlayDirection());
  }
  if (_lanes.empty()) return;
  for (const BlockChangedDataItem& change : changes) {
    const auto [first, last] = _lanes.equal_range(WithDim(change.WorldBlockPos, change.Dimension));
    for (auto lane = first; lane != last; ++lane) {
      Pair& pair = *lane->second;
      const bool isWire = change.NewData.ItemId() == ItemId::Tripwire;
      // One new cell does not prove that the wire is whole, and others may follow, so the full
      // check is left to OnTick.
      if (!pair.IsConnected && isWire) pair.IsWhole = false;  // the pair is looked at in the next tick
      if (!pair.IsConnected || isWire) continue;
      SetState(pair, false, false);
      for (const Hook& hook : {pair.First, pair.Second})
        if (_container.RedstoneManager()) _container.RedstoneManager()->BreakCircuit(hook.At.Dim, hook.At.Pos);
    }
  }
}

// --- Whatever touches it

void TripwireHookManager::OnTick(int64_t) {
  if (_pairs.empty() || !_container.World()->IsWorldBuilded() || !RulesOf(_container).CircuitsRun) return;
  for (const auto& pair : _pairs) {
    if (!pair->IsWhole) {
      pair->IsWhole = _areBodiesThere && std::ranges::all_of(pair->Columns, [&](Vector2i column) {
                        const Chunk* chunk = _container.World()->GetChunk(Chunk2i(column, pair->First.At.Dim));
                        return chunk && chunk->State().IsHasLight();
                      });
      if (pair->IsWhole) CheckConnection(*pair);
    }
    if (!pair->IsWhole || !pair->IsConnected) continue;
    // Acts on a change alone: whoever stays on the wire trips it once, and it is released when
    // nothing touches it any more.
    if (const bool isTouched = IsTouched(*pair); isTouched != pair->IsActivated) SetState(*pair, true, isTouched);
  }
}

bool TripwireHookManager::IsTouched(const Pair& pair) const {
  const DimensionType dimension = pair.First.At.Dim;
  // Items, bobbers and moving blocks count by the cell they are in, while bodies are tested
  // against the thinner box of the pair.
  auto isInLane = [&](Vector3i cell) { return std::ranges::find(pair.Lane, cell) != pair.Lane.end(); };
  for (const PlayerMob* body : PlayerBodies(_container))
    if (body->Dimension() == dimension && pair.Bounds.Overlaps(BodyOf(*body))) return true;
  for (const Vector2i column : pair.Columns) {
    const Chunk* chunk = _container.World()->GetChunk(Chunk2i(column, dimension));
    // A column can be gone although the pair was whole before; its entities are then passed over.
    if (!chunk) continue;
    for (const Entity* entity : chunk->Entities)
      if (pair.Bounds.Overlaps(BodyOf(*entity))) return true;
    for (const DropableItem* item : chunk->ChunkItems)
      if (isInLane(ToV3i(item->ItemPosition))) return true;
  }
  for (const Bobber* bobber : Bobber::All)
    if (bobber->Dimension == dimension && isInLane(ToV3i(bobber->ViewPosition()))) return true;
  const IMovingManager* moving = _container.MovingManager();
  return moving && !moving->IsEmpty() &&
         std::ranges::any_of(pair.Lane, [&](Vector3i cell) { return moving->Blocked(WithDim(cell, dimension)); });
}

}  // namespace Qel::Quarvo
