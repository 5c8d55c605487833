/*
 * Scatters event items or gift boxes over the columns around the player, up to a limit within his
 * range. The spawner chooses columns when a new world is built and when he changes column; the
 * derived events supply Places, which tells what already lies there, and Place, which puts down
 * one more. Their Start first collects what the loaded columns hold and only then starts the
 * spawner, so that existing things count towards the limit.
 */
#include "simulation/seasons/GatheringEvents.h"

#include <algorithm>
#include <utility>

#include "core/RandomManager.h"
#include "entities/drops/DropableItem.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;

namespace {

constexpr int COLUMN = 16, GIFT_KINDS = 4;

// Clearing the low four bits rounds down for negative numbers, too: 35 becomes 32 and -1 becomes
// -16.
Vector3i ColumnOf(Vector3i place) { return {place.x & ~15, place.z & ~15}; }

}  // namespace

// --- Places

void GatheringEventSpawner::Start(IClientPlayerController& player) {
  _player = &player;
  _subscriptions.Add<&GatheringEventSpawner::OnChunkPosChanged>(player.OnPlayerChunkPosChange, this);
  _subscriptions.Add<&GatheringEventSpawner::OnStartWorldBuilded>(_container.World()->WorldBuilded, this);
}

// Only a new world gets its things at the start. In others they came with their columns.
void GatheringEventSpawner::OnStartWorldBuilded() {
  // The flag is set at the first call in a new world, so a later WorldBuilded does not spawn
  // again.
  if (!_container.GameData()->WorldData.IsNew || std::exchange(_hasBegun, true)) return;
  const Vector3i own = _player->CurrentPosChunk();
  std::vector<Vector3i> columns;
  // The full square around him: a radius of 2 gives 25 columns.
  for (int x = -_radius; x <= _radius; ++x)
    for (int z = -_radius; z <= _radius; ++z) columns.push_back(own + Vector3i(x, z) * COLUMN);
  SpawnInRange(columns, own, _canBeInRange);
}

void GatheringEventSpawner::OnChunkPosChanged(INetworkPlayer&, Vector3i from, Vector3i to) {
  std::vector<Vector3i> columns;  // that have just come into his range
  for (int i = -_radius; i <= _radius; ++i) {
    // The edge that he moves towards. With a radius of 2, a step to greater x lists the five
    // columns at x + 32.
    const int x = to.x < from.x ? -_radius : _radius, z = to.z < from.z ? -_radius : _radius;
    if (to.x != from.x) columns.push_back(to + Vector3i(x, i) * COLUMN);
    // On a diagonal step both edges share a corner, which is left out here: a radius of 2 gives 5
    // + 4 columns.
    if (to.z != from.z && (to.x == from.x || i != x)) columns.push_back(to + Vector3i(i, z) * COLUMN);
  }
  SpawnInRange(columns, to, _radius);
}

bool GatheringEventSpawner::InRange(Vector3i place, Vector3i playerColumn) const {
  const Vector3i away = ColumnOf(place) - playerColumn;
  // Range is a square, measured in whole columns on the longer axis.
  return std::max(std::abs(away.x), std::abs(away.z)) <= _radius * COLUMN;
}

void GatheringEventSpawner::SpawnInRange(const std::vector<Vector3i>& columns, Vector3i own, int most) {
  constexpr int TRIES = 10;
  std::vector<Vector3i> near = Places();
  std::erase_if(near, [&](Vector3i place) { return !InRange(place, own); });
  // With a limit of 5, three things near and most at 4, two are still to come. A negative count
  // simply skips the loop.
  int count = std::min(_canBeInRange - int(near.size()), most);
  for (int left = TRIES; left > 0 && count > 0 && !columns.empty(); --left) {
    const Vector3i column = columns[size_t(Next(int(columns.size())))];
    // Not in his own column, and not where a thing already lies. Those placed in this loop are in
    // near as well, so a column gets one at most.
    if (column == own || std::ranges::count(near, column, ColumnOf) > 0) continue;
    Vector3i place;
    if (!Spawn(column, place)) continue;
    near.push_back(place);
    --count;
  }
}

// Puts a thing on the ground of a column, or below leaves. Only shrubs and snow give way to it.
bool GatheringEventSpawner::Spawn(Vector3i column, Vector3i& place) {
  constexpr int TRIES = 20;
  Chunk* chunk = _container.World()->GetChunk(column);
  if (!chunk) return false;
  for (int left = TRIES; left > 0; --left) {
    Vector3i p(Next(COLUMN), Next(COLUMN));
    const int height = chunk->GetHeight(p.x, p.z);
    p.y = height;
    while (p.y > 0 && chunk->GetBlock(p).ItemId() == ItemId::Leaves) --p.y;
    if (chunk->GetBlock(p).ItemId() != ItemId::Air) p.y = height + 1;
    const ItemId there = chunk->GetBlock(p).InnerItemId();
    if (there != ItemId::Air && there != ItemId::Shrub && there != ItemId::Snow) continue;
    Place(*chunk, p);
    // Place works with positions inside the chunk, while the caller compares world positions.
    place = p + column;
    return true;
  }
  return false;
}

// --- Items

void ItemGatheringEvent::Start(IClientPlayerController& player) {
  for (Chunk* chunk : _container.World()->GetAllChunks()) FindItems(*chunk);
  _subscriptions.Add<&ItemGatheringEvent::FindItems>(_container.World()->OnChunkRenderer, this);
  GatheringEventSpawner::Start(player);
}

void ItemGatheringEvent::FindItems(Chunk& chunk) {
  for (const DropableItem* item : chunk.ChunkItems)
    if (item->ItemId == ItemId::EventItem || item->DecorId == _decorId) _items.insert(item->Guid);
}

std::vector<Vector3i> ItemGatheringEvent::Places() const {
  std::vector<Vector3i> places;
  // Ids of items that have been picked up may stay in the set, because only items that still exist
  // are counted. The height is left at 0, as the spawner compares columns.
  for (const auto& item : _container.DropManager()->Items())
    if (_items.contains(item->Guid)) places.emplace_back(item->ItemPosition.x, 0.0f, item->ItemPosition.z);
  return places;
}

void ItemGatheringEvent::Place(Chunk& chunk, Vector3i p) {
  const Vector3i place = p + chunk.WorldPos().Pos;
  // The id is chosen here and noted before the drop, so the new item is known without a search.
  const KitloCore::Guid guid = KitloCore::Guid::NewGuid();
  _items.insert(guid);
  _container.DropManager()->Drop(chunk.WorldPos().Dimension, ToV3(place),
                                 ItemSet::GetItemClone(ItemId::EventItem, _decorId), DropType::InstantPlace, guid);
}

// --- Gift boxes

void BlockGatheringEvent::Start(IClientPlayerController& player) {
  for (Chunk* chunk : _container.World()->GetAllChunks()) FindBlocks(*chunk);
  _subscriptions.Add<&BlockGatheringEvent::FindBlocks>(_container.World()->OnChunkRenderer, this);
  _subscriptions.Add<&BlockGatheringEvent::OnBlockChanged>(_container.World()->BlockChanged, this);
  GatheringEventSpawner::Start(player);
}

void BlockGatheringEvent::FindBlocks(Chunk& chunk) {
  for (int index = 0; index < Chunk::BLOCKS_COUNT; ++index)
    if (chunk.GetBlockUnsafe(index).ItemId() == ItemId::GiftBox)  // of any season
      _blocks.insert(ToV3i(index) + chunk.WorldPos().Pos);
}

void BlockGatheringEvent::Place(Chunk& chunk, Vector3i p) {
  const Vector3i place = p + chunk.WorldPos().Pos;
  // Noted before the change is applied. The event that follows does no harm, as OnBlockChanged
  // looks only at boxes that disappear.
  _blocks.insert(place);
  _container.World()->Apply(
      BlockChangedDataItem(_container.World()->GetBlockDataPosition(&chunk, p),
                           BlockData(ItemId::GiftBox, uint8_t(_firstDecorId + Next(GIFT_KINDS)))));
}

void BlockGatheringEvent::OnBlockChanged(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes)
    if (change.OldData.ItemId() == ItemId::GiftBox && change.NewData.ItemId() != ItemId::GiftBox &&
        _blocks.erase(change.WorldBlockPos) > 0 && _container.AnalyticsReporter())
      _container.AnalyticsReporter()->SendGiftBoxDestroy(_type, ItemId::GiftBox);
}

}  // namespace Qel::Quarvo
