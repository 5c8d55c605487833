/*
 * Moves one kind of liquid through the world, pass by pass. Changes of blocks are queued as news,
 * and each tick turns them into active cells in _liquids. On the ticks of its kind every active
 * cell flows, dries up or meets a sponge, and the cells for the next pass replace the list.
 * Written cells are gathered with their old blocks and announced together at the end. What
 * concerns columns that are away waits in _kept and _parked, what happened at rest in _missed,
 * until the column is back or the rules change.
 */
#include "simulation/liquids/BaseLiquid.h"

#include <algorithm>

#include "blocks/Block.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/records/DiffController.h"
#include "world/BlockChangedData.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Liquids::IsSoft;
using Liquids::Surroundings;

namespace {

// Joins two flows as flags and lets opposite ones cancel out. South and east together stay
// south-east; if north joins them, only east is left.
LiquidDirection CalcDirection(LiquidDirection a, LiquidDirection b) {
  constexpr int ALONG_Z = int(LiquidDirection::South) | int(LiquidDirection::North),
                ALONG_X = int(LiquidDirection::East) | int(LiquidDirection::West);
  int both = int(a) | int(b);
  if ((both & ALONG_Z) == ALONG_Z) both &= ~ALONG_Z;
  if ((both & ALONG_X) == ALONG_X) both &= ~ALONG_X;
  return LiquidDirection(both);
}

}  // namespace

BaseLiquid::BaseLiquid(IServiceLocator& container, const Kind& kind) : Container(container), _kind(kind) {
  IWorld& world = *container.World();
  _subscriptions.Add<&BaseLiquid::OnTick>(container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&BaseLiquid::OnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&BaseLiquid::Miss>(world.ChangedWhileAway, this);
  _subscriptions.Add<&BaseLiquid::OnSettle>(world.SettleHook, this);
  _subscriptions.Add<&BaseLiquid::OnRecord>(world.RecordHook, this);
  _subscriptions.Add<&BaseLiquid::OnChunkDisposed>(container.EventManager()->ChunkDisposed, this);
  _subscriptions.Add<&BaseLiquid::OnChunkRendered>(container.EventManager()->ChunkRendered, this);
  _subscriptions.Add<&BaseLiquid::OnRulesChanged>(container.EventManager()->GameRulesChanged, this);
  // Flows saved by OnRecord are taken up again. The saved list is shared between liquids, so each
  // picks only the entries with its own id.
  for (const WaitingFlow& flow : container.GameData()->Diffs->Flows)
    if (flow.Liquid == kind.Id) Keep(flow.Place, {flow.Dimension, flow.Place, flow.OldBlock});
}
BaseLiquid::~BaseLiquid() = default;

BlockData BaseLiquid::LiquidBlock(int depth, LiquidDirection direction) const {
  const int height = IsWater() ? BlockData::GetWaterHeightFromDepth(depth) : BlockData::GetLavaHeightFromDepth(depth);
  return BlockData(_kind.Id, 0).WithHeight(height).WithAdditional(uint8_t(direction));
}

BlockDataPosition BaseLiquid::Find(DimensionType dimension, Vector3i place) const {
  return Container.World()->GetBlockDataPosition(dimension, place);
}

// --- Active cells

// Whether a cell becomes a source: it lies between two sources, above the ground or another source.
bool BaseLiquid::BecomesSource(const BlockDataPosition& place) const {
  const Surroundings around(*place.Chunk, place.InChunkPos);
  int sources = 0;
  for (Vector3i step : Vector3i::Directions4) sources += IsSource(around.At(step));
  const BlockData bottom = around.At(Vector3i::Down);
  return sources >= WaterFlowController::MIN_WATER_SOURCES_AROUND && (IsCollider(bottom) || IsSource(bottom));
}

// Depth 0 is a source, and a greater depth is a weaker flow that ends at MaxDepth. An empty result
// means that the cell stays as it is. Otherwise the result holds the depth and direction that the
// block should show, and these can differ from what was asked for.
BaseLiquid::Registered BaseLiquid::AddCollectionItem(List& liquids, const BlockDataPosition& place, int depth,
                                                     LiquidDirection direction) {
  if (depth >= _kind.MaxDepth) return {};
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  Liquid* known = liquids.Find(dimension, place.WorldPos);
  // A known source refuses everything. With 2 known, a flow of depth 4 is refused, while with 4
  // known, one of depth 2 goes on and replaces it. Depths 0 and 1, a source and a fall, are held
  // back only by a source.
  if (known && (known->Depth == 0 || (depth > 1 && known->Depth < depth))) return {};  // it is nearer to its source
  if (known && depth > 1 && known->Depth == depth) {                                   // two flows of equal strength
    known->Direction = CalcDirection(known->Direction, direction);
    return {true, depth, known->Direction};
  }
  const bool isNew = !known;
  if (isNew) known = &liquids.Add({dimension, place.WorldPos, depth, direction});
  // A flowing cell between enough sources is raised to depth 0 at once, whatever depth was asked
  // for.
  if (IsWater() && depth > 0 && BecomesSource(place)) {
    known->Depth = 0;
    known->Direction = LiquidDirection::None;
    return {true, 0, LiquidDirection::None};
  }
  known->Depth = depth;
  if (isNew) return {true, depth, direction};
  // Liquid that comes from above has no sideways direction.
  const bool isFalling = IsCorrectLiquid(place.Up().BlockData());
  return {true, depth, isFalling ? LiquidDirection::None : CalcDirection(known->Direction, direction)};
}

// Makes a cell active for the next pass. Where it has become a source, its block tells so.
void BaseLiquid::Wake(List& liquids, const BlockDataPosition& place, LiquidDirection direction) {
  const int depth = DepthOf(place.BlockData());
  const Registered registered = AddCollectionItem(liquids, place, depth, direction);
  if (registered.Success && registered.Depth < depth) Write(place, LiquidBlock(registered.Depth, registered.Direction));
}

void BaseLiquid::AddNeighbourLiquids(List& liquids, const BlockDataPosition& place) {
  static constexpr struct {
    Vector3i Step;
    LiquidDirection Direction;
  } AROUND[] = {{Vector3i::Left, LiquidDirection::West},  {Vector3i::Right, LiquidDirection::East},
                {Vector3i::Back, LiquidDirection::South}, {Vector3i::Forward, LiquidDirection::North},
                {Vector3i::Down, LiquidDirection::None},  {Vector3i::Up, LiquidDirection::None}};
  const Surroundings around(*place.Chunk, place.InChunkPos);
  for (const auto& [step, direction] : AROUND)
    if (IsCorrectLiquid(around.At(step))) Wake(liquids, place.Shift(step), direction);
}

// --- Changes of the world

void BaseLiquid::OnBlockChanged(const BlockChangedData& changes) {
  if (!IsResting()) {
    for (const BlockChangedDataItem& change : changes)
      _news.push_back({change.Dimension, change.WorldBlockPos, change.OldData});
  } else if (RulesOf(Container).SavesColumns) {  // else changes while it rests are forgotten
    Miss(changes);
  }
}

// In a shared world all that is built is missed, and most of it has nothing to do with liquids.
void BaseLiquid::Miss(const BlockChangedData& changes) {
  // At the limit further changes are dropped, so a long rest cannot fill the memory.
  if (_remembered >= MOST_REMEMBERED) return;
  for (const BlockChangedDataItem& change : changes) {
    // Only a loaded place can be tested. One whose column is away is remembered unseen, and
    // CheckFlow sorts it out later.
    if (const BlockDataPosition place = Find(change.Dimension, change.WorldBlockPos); place.Chunk) {
      KeepForColumnsAway(place, change.OldData);
      if (!IsConcerned(place, change.OldData)) continue;
    }
    Remember(_missed, change.WorldBlockPos, {change.Dimension, change.WorldBlockPos, change.OldData});
  }
}

void BaseLiquid::OnRulesChanged() {
  if (IsResting()) return;
  // Columns that are loaded have their missed changes checked on the next tick. The rest are
  // handed to Keep, to wait until their column is rendered. Recall takes each column out of the
  // map, which is what ends the loop below.
  for (const Chunk* chunk : Container.World()->GetAllChunks()) TakeMissed(chunk->WorldPos());
  while (!_missed.empty())
    for (const News& news : Recall(_missed, _missed.begin()->first)) Keep(news.Place, news);
}

void BaseLiquid::TakeMissed(const Chunk2i& corner) {
  const auto missed = Recall(_missed, corner);
  _news.insert(_news.end(), missed.begin(), missed.end());
}

void BaseLiquid::ProcessSaves() {
  // News that come in while these are checked land in the emptied _news and wait for the next
  // call, so the list being walked never changes.
  _takenIn.clear();
  _takenIn.swap(_news);
  for (const News& news : _takenIn) CheckFlow(news);
}

// What changes at the border of a column that is away is looked at again when that column is back: only then can a
// liquid run there, or what has run there dry up.
void BaseLiquid::KeepForColumnsAway(const BlockDataPosition& place, BlockData oldBlock) {
  for (Vector3i step : Vector3i::Directions4) {
    // Bits outside 0..15 are set when x or z has become -1 or 16, that is, when the step leaves
    // the column. The costlier lookup is thus made only at the border. The news is filed under the
    // missing column, but tells of the border cell on this side.
    const Vector3i beside = place.InChunkPos + step;
    if ((beside.x | beside.z) & ~15 && !place.Shift(step).Chunk)
      Keep(place.WorldPos + step, {place.Chunk->WorldPos().Dimension, place.WorldPos, oldBlock});
  }
}

void BaseLiquid::Remember(NewsByColumn& where, Vector3i place, const News& news) {
  // The limit holds only at rest; while liquids flow, nothing may be lost.
  if (_remembered >= MOST_REMEMBERED && IsResting()) return;
  auto& there = where[BlockHelper::WorldToChunk2iPosition(place, news.Dimension)];
  // The first news of a cell stays, so its old block is the one from before all the changes that
  // followed.
  if (there.Find(news.Dimension, news.Place)) return;
  there.Add(news);
  ++_remembered;
}

Liquids::PlacedList<BaseLiquid::News> BaseLiquid::Recall(NewsByColumn& where, const Chunk2i& corner) {
  auto found = where.extract(corner);
  if (!found) return {};
  // Must take off exactly what Remember has counted, or the limit would be reached too early or
  // too late.
  _remembered -= found.mapped().Count();
  return std::move(found.mapped());
}

// Whether the liquid is or was in a cell, or is beside it.
bool BaseLiquid::IsConcerned(const BlockDataPosition& place, BlockData oldBlock) const {
  const Surroundings around(*place.Chunk, place.InChunkPos);
  return IsCorrectLiquid(oldBlock) || IsCorrectLiquid(place.BlockData()) ||
         std::ranges::any_of(Vector3i::Directions6, [&](Vector3i step) { return IsCorrectLiquid(around.At(step)); });
}

void BaseLiquid::CheckFlow(const News& news) {
  const BlockDataPosition place = Find(news.Dimension, news.Place);
  if (!place.Chunk) return Keep(news.Place, news);
  // Stands before the test below, because a cell without liquid can still matter to liquid in the
  // column that is away.
  KeepForColumnsAway(place, news.OldBlock);
  if (!IsConcerned(place, news.OldBlock)) return;
  const BlockData now = place.BlockData();
  TryInteraction(place, now, news.OldBlock);
  UpdateList(place, news.OldBlock, now);
}

// Liquid that has come wakes the cell itself, and its neighbours too. Where liquid has gone, or a
// closed cell has opened, only the neighbours are woken. A cell that is closed now and held no
// liquid, or that was open before and still is, changes nothing.
void BaseLiquid::UpdateList(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock) {
  const bool isClosed = Liquids::StopsNews(newBlock, IsWater());
  if (!IsSource(oldBlock) && IsCorrectLiquid(newBlock)) {
    // Looked at again, since TryInteraction may just have replaced the liquid that newBlock still
    // names.
    if (IsCorrectLiquid(place.BlockData())) Wake(_liquids, place, LiquidDirection::None);
  } else if (IsCorrectLiquid(oldBlock) &&
             (isClosed || newBlock.ItemId() == ItemId::Air || newBlock.ItemId() == _kind.Other)) {
    // The cell stays in the list, but at the weakest depth. With its old depth AddCollectionItem
    // would refuse the flows that should fill it again.
    if (Liquid* gone = _liquids.Find(place.Chunk->WorldPos().Dimension, place.WorldPos))
      gone->Depth = _kind.MaxDepth;  // whatever flows there next is stronger
  } else if (isClosed || (!IsCorrectLiquid(oldBlock) && !Liquids::StopsNews(oldBlock, IsWater()))) {
    return;
  }
  AddNeighbourLiquids(_liquids, place);
}

// --- A pass

bool BaseLiquid::IsResting() const { return !RulesOf(Container).LiquidsFlow; }

void BaseLiquid::OnTick(int64_t tick) {
  if (Container.World()->IsWorldBuilded()) FlowProcessing(tick);
}

void BaseLiquid::FlowProcessing(int64_t tick) {
  if (IsAtRest() || IsResting()) return;
  // News are taken in on every tick and before the flow, so cells woken by them take part in the
  // same pass. Announce follows when all blocks are written, and the work put off in After comes
  // last, when the world is complete.
  ProcessSaves();
  if (tick % _kind.TickCount == 0) FlowProcessingInternal();
  Announce();
  After.Run();
}

void BaseLiquid::FlowProcessingInternal() {
  for (const Liquid& liquid : _liquids) {
    // Found anew for each cell: an earlier cell of this pass may have changed it, or its column
    // may be gone. Such a cell is skipped and drops out with the list.
    const BlockDataPosition place = Find(liquid.Dimension, liquid.Place);
    if (place.Chunk && IsCorrectLiquid(place.BlockData())) Flow(liquid, place);
  }
  _liquids.Clear();
  _liquids.Swap(_next);
}

void BaseLiquid::Flow(const Liquid& liquid, const BlockDataPosition& place) {
  const Surroundings around(*place.Chunk, place.InChunkPos);
  const BlockData top = around.At(Vector3i::Up), bottom = around.At(Vector3i::Down);
  const Sides sides = {around.At(Vector3i::Left), around.At(Vector3i::Right), around.At(Vector3i::Forward),
                       around.At(Vector3i::Back)};
  // The order matters: a sponge above ends the flow first, then a cell that has lost its source
  // dries up, and only what is left may spread.
  if (SoaksUp(top)) return SpongeDryWater(place.Up());
  if (IsSourceDriedUp(liquid, top, sides)) return DryUp(liquid, place);
  const bool canFall = CanSpread(bottom);
  // A source spreads to the sides even while it falls. Flowing liquid that can fall goes only
  // down, and at the bottom starts again with depth 1, almost as strong as its source.
  if (liquid.Depth == 0 || !canFall) SpreadHorizontally(liquid, place, sides);
  if (!canFall) return;
  SoaksUp(bottom) ? SpongeDryWater(place.Down()) : AddNewLiquid(place.Down(), 1, LiquidDirection::None);
}

void BaseLiquid::SetChunkForUpdate(const BlockDataPosition& place, BlockData oldBlock) {
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  // Only the first old block of a cell counts. If it goes from air to water and back within one
  // pass, Announce finds it unchanged and says nothing.
  if (!_updatedBlocks.Find(dimension, place.WorldPos)) _updatedBlocks.Add({dimension, place.WorldPos, oldBlock});
}

void BaseLiquid::Write(const BlockDataPosition& place, BlockData newBlock) {
  const BlockData old = place.BlockData();
  SetChunkForUpdate(place, old);
  KeepForColumnsAway(place, old);
  OnWrite(place, old, newBlock);
  // OnWrite may have turned the cell into something else where two liquids meet. The new block is
  // set only if the old one still stands there.
  if (place.BlockData().SameBytes(old)) place.Chunk->SetBlock(place.InChunkPos, newBlock, true, true);  // stone is kept
}

// What is washed away falls down as an item, when the pass is over.
void BaseLiquid::OnWrite(const BlockDataPosition& place, BlockData oldBlock, BlockData newBlock) {
  TryInteraction(place, newBlock, oldBlock);
  const ItemId old = oldBlock.ItemId();
  // Air, liquids and blocks that hold the liquid back leave no item. The lily pad is the exception
  // among the last.
  if (Is::GasOrLiquid(old) || (Liquids::StopsNews(oldBlock, IsWater()) && old != ItemId::Lily_Pad)) return;
  After.Add([&container = Container, dimension = place.Chunk->WorldPos().Dimension, at = place.WorldPos, oldBlock] {
    container.EventManager()->RaiseNonSolidBlockDestroyedByWater(dimension, at, oldBlock, true);
  });
}

void BaseLiquid::Announce() {
  if (_updatedBlocks.IsEmpty()) return;
  std::vector<BlockChangedDataItem> changes;
  changes.reserve(size_t(_updatedBlocks.Count()));
  for (const News& change : _updatedBlocks) {
    const BlockDataPosition place = Find(change.Dimension, change.Place);
    if (place.Chunk && !place.BlockData().SameBytes(change.OldBlock))
      changes.emplace_back(place, change.OldBlock, place.BlockData());
  }
  _updatedBlocks.Clear();
  if (!changes.empty()) Container.World()->RiseOnLiquidBlockChanged(BlockChangedData(std::move(changes)));
}

// --- The world is saved, columns come and go

void BaseLiquid::OnSettle(bool& isOpen) {
  constexpr int MOST_PASSES = 256;  // a longer brook goes on in the next round
  int passes = 0;
  // Tick 0 divides by any TickCount without a remainder, so each round here is a full pass and not
  // only a check of news.
  for (; passes < MOST_PASSES && !IsAtRest() && !IsResting(); ++passes) FlowProcessing(0);
  // Set when at least one pass has run, as its changes may call for another round. What others
  // have set stays.
  isOpen |= passes > 0;
}

// Whoever leaves the world before a column is back, or whose program is killed, finds the flow going on.
void BaseLiquid::OnRecord() {
  std::vector<WaitingFlow>& waiting = Container.GameData()->Diffs->Flows;
  // The list is shared and may hold entries of the last save. Without removing its own, this
  // liquid would store them twice.
  std::erase_if(waiting, [this](const WaitingFlow& flow) { return flow.Liquid == _kind.Id; });
  const auto add = [&](const auto& one, BlockData oldBlock) {
    waiting.push_back({_kind.Id, one.Dimension, one.Place, oldBlock});
  };
  for (const News& news : _news) add(news, news.OldBlock);
  for (const auto& [_, kept] : _kept)
    for (const News& news : kept) add(news, news.OldBlock);
  // An active cell has no old block, so air stands in for it. After loading, the change from air
  // to liquid makes UpdateList wake the cell again.
  for (const Liquid& liquid : _liquids) add(liquid, BlockDatas::AirBlock);
  for (const auto& [_, parked] : _parked)
    for (const Liquid& liquid : parked) add(liquid, BlockDatas::AirBlock);
  for (const auto& [_, missed] : _missed)
    for (const News& news : missed) add(news, news.OldBlock);
}

void BaseLiquid::OnChunkDisposed(Chunk& chunk) {
  if (_liquids.IsEmpty()) return;
  // A pass clears the whole list and skips cells without a chunk, so the flows of this column
  // would be lost if they were not set aside.
  _liquids.RemoveIf([&](const Liquid& liquid) {
    const bool isThere = BlockHelper::WorldToChunk2iPosition(liquid.Place, liquid.Dimension) == chunk.WorldPos();
    if (isThere) _parked[chunk.WorldPos()].push_back(liquid);
    return isThere;
  });
}

void BaseLiquid::OnChunkRendered(Chunk& chunk) {
  // At rest the missed changes stay where they are until OnRulesChanged takes them.
  if (!IsResting()) TakeMissed(chunk.WorldPos());
  const auto kept = Recall(_kept, chunk.WorldPos());
  _news.insert(_news.end(), kept.begin(), kept.end());
  const auto parked = _parked.find(chunk.WorldPos());
  if (parked == _parked.end()) return;
  // A cell that is already active again is newer than its parked entry and wins.
  for (const Liquid& liquid : parked->second)
    if (!_liquids.Find(liquid.Dimension, liquid.Place)) _liquids.Add(liquid);
  _parked.erase(parked);
}

}  // namespace Qel::Quarvo
