/*
 * Keeps a campfire's fire, food and smoke in step with the world around it. A tap lights it, puts
 * it out or lays food into one of four slots, and ticks later turn finished food into a drop.
 * LookAround reads the blocks nearby and alone decides about water, hay and smoke height, so
 * lighting asks it first. The manager calls it after chunk loads and block changes that matter,
 * and saves and restores fire and food. Ticks, food views and smoke need a registered campfire,
 * and ticks also need food in a slot.
 */
#include "mechanics/stations/Campfire.h"

#include <algorithm>

#include "blocks/Block.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemGO.h"
#include "helpers/values/Conversions.h"
#include "items/DropType.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IPlayerController.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// The enchantment counts on whatever item carries it.
bool CanLight(const Item& item) {
  return item.ItemId == ItemId::Flint_and_Steel ||
         item.ItemProperties.Enchantment.Contains(EnchantmentType::FireAspect);
}

}  // namespace

Campfire::Campfire(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName)
    : ITileEntity(dimension, worldPos, std::move(blockName)), _container(container) {}

Campfire::~Campfire() = default;

// --- Food

int Campfire::Use(const Item& itemInHand, bool& isHandled) {
  isHandled = false;
  // Lighting comes before food, so an unlit fire takes none. With water beside it LitUp changes
  // nothing, yet the tap still counts as handled.
  if (!Lit) {
    if (!CanLight(itemInHand)) return 0;
    LitUp(true);
    isHandled = true;
    return 0;
  }
  if (itemInHand.ItemProperties.Tool.ToolType == ToolType::Shovel) {
    Extinguish();
    isHandled = true;
    return 0;
  }
  // The first free slot gets the food. If all four are taken, or the item does not cook here, the
  // answer is 0 and isHandled stays false.
  auto slot = std::ranges::find(_cookingItems, ItemId::Air);
  if (slot == _cookingItems.end() || !CraftManager::Instance().CanCookOnCampfire(itemInHand.ItemId)) return 0;
  *slot = itemInHand.ItemId;
  // The tick at which the food is done is stored, not a countdown: laid down at tick 1000, it is
  // done at 1600.
  _cookingFinishTicks[size_t(slot - _cookingItems.begin())] = _container.VantorEvents()->Time() + COOKING_TIME;
  Changed();
  return 1;
}

// Raises no StateChanged and does not subscribe to ticks. For a fire not yet registered, ticks,
// food views and smoke start in OnRegistered.
void Campfire::Init(bool lit, const std::array<ItemId, MAX_COOKING_CAPACITY>& items,
                    const std::array<int64_t, MAX_COOKING_CAPACITY>& finishTicks) {
  Lit = lit;
  _cookingItems = items;
  _cookingFinishTicks = finishTicks;
  ShowFood();
}

void Campfire::OnTick(int64_t tick) {
  for (size_t slot = 0; slot < _cookingItems.size(); ++slot) {
    // An emptied slot keeps its old finish tick, so Air is tested as well. Food whose tick has
    // already gone by, say 900 when the world is at 1000, is dropped on the next tick that
    // arrives.
    if (_cookingItems[slot] == ItemId::Air || tick < _cookingFinishTicks[slot]) continue;
    // The slot is emptied before Changed runs, so listeners see it free, and after the last piece
    // ListenToTicks ends the subscription.
    Drop(CraftManager::Instance().GetCampfireProduct(std::exchange(_cookingItems[slot], ItemId::Air)));
    Changed();
  }
}

// Gives out the food uncooked and empties the slots, so a second call finds nothing. Listeners get
// one report for all slots together, or none if there was no food.
std::vector<ItemPtr> Campfire::TakeContents() {
  std::vector<ItemPtr> all;
  for (ItemId& id : _cookingItems)
    if (id != ItemId::Air) all.push_back(ItemSet::GetItemClone(std::exchange(id, ItemId::Air), 0));
  if (!all.empty()) Changed();
  return all;
}

void Campfire::DropCookingItems() {
  for (const ItemPtr& item : TakeContents()) Drop(item);
}

// A dropped item hops off the fire and lands beside it.
void Campfire::Drop(const ItemPtr& item) {
  using namespace Core::RandomManager;
  if (!item || !_container.DropManager()) return;
  const auto dropped = _container.DropManager()->Drop(Dimension(), ToV3(WorldPos()), item, DropType::InstantPlace, {},
                                                      false, Engine::Vec3(0));
  const Engine::Vec2 away = RandomPointInsideCircle(1, 1);
  if (dropped) dropped->Jump({away.x, NextFloat(0.5f, 1), away.y}, NextFloat(2, 3));
}

// Has to follow each change to the slots. Listeners hear of it even while the fire is
// unregistered, but ticks and food views wait for OnRegistered.
void Campfire::Changed() {
  StateChanged.Raise(*this);
  if (!IsRegistered()) return;
  ListenToTicks();
  ShowFood();
}

// Food lies flat on the logs.
void Campfire::ShowFood() {
  constexpr float OUT = 0.35f;
  constexpr Engine::Vec3 PLACES[] = {
      {-OUT, -0.225f, -OUT}, {-OUT, -0.225f, OUT}, {OUT, -0.225f, OUT}, {OUT, -0.225f, -OUT}};
  // Slot and place share an index. An existing view is left as it is, so a slot has to be shown
  // empty once before different food can appear in it.
  for (size_t slot = 0; slot < _cookingItems.size(); ++slot) {
    Core::Pooled<ItemGO>& view = _cookingItemGOs[slot];
    const Item* food =
        IsRegistered() && _cookingItems[slot] != ItemId::Air ? ItemSet::GetItem(_cookingItems[slot], 0) : nullptr;
    if (!food) {
      view = {};
    } else if (!view && _container.PoolManager()) {
      view = _container.PoolManager()->Get<ItemGO>();
      view->Init(_container, Dimension(), ToV3(WorldPos()) + PLACES[slot], *food, false, Direction::None, true);
      view->MeshTr().Rotation = Engine::FromEuler({90, 0, 0});
    }
  }
}

void Campfire::ListenToTicks() {  // only while something cooks
  const bool listen = IsRegistered() && std::ranges::any_of(_cookingItems, [](ItemId id) { return id != ItemId::Air; });
  // Already as wanted. Going on would subscribe OnTick a second time.
  if (listen == !_ticks.IsEmpty()) return;
  if (listen)
    _ticks.Add<&Campfire::OnTick>(_container.VantorEvents()->OnTick, this);
  else
    _ticks.Clear();
}

// --- Fire and smoke

void Campfire::LitUp(bool changeAdditionalData) {
  // Lit is still false while LookAround runs, so an Extinguish from there returns at once.
  // LookAround also settles the height that ShowSmoke uses.
  if (Lit) return;
  LookAround();  // the column with the water beside it may have been loaded later
  if (_isWaterlogged) return;
  Lit = true;
  StateChanged.Raise(*this);
  // Callers pass false when the block already shows the fire or when they write it themselves.
  if (changeAdditionalData) ChangeAdditionalData();
  ShowSmoke();
}

void Campfire::Extinguish() {
  if (!Lit) return;
  // This goes first because ChangeAdditionalData reads it, and because an Extinguish that comes
  // back through OnBlockChanged then stops at the check above.
  Lit = false;
  StateChanged.Raise(*this);
  ChangeAdditionalData();
  DropCookingItems();
  HideSmoke();
}

void Campfire::ChangeAdditionalData() {
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(Dimension(), WorldPos());
  const BlockData block = cell.BlockData();
  // 0 means burning and 1 means out; OnBlockChanged reads it the same way.
  const uint8_t state = Lit ? 0 : 1;
  if (!IsStable(cell.Chunk) || block.ItemId() != ItemId::Campfire || block.AdditionalData() == state) return;
  _container.World()->Apply(BlockChangedDataItem(cell, block.WithAdditional(state)));
}

void Campfire::ShowSmoke() {
  IParticleManager* particles = _container.ParticleManager();
  if (!particles || !IsRegistered()) return;
  _smoke = particles->ShowSignalSmoke(ToV3(WorldPos()), _smokeHeight);
}

void Campfire::HideSmoke() {
  // The handle is emptied as it is passed on, so a second call does not hide the same smoke again.
  if (IParticleManager* particles = _container.ParticleManager()) particles->Hide(std::exchange(_smoke, {}));
}

// Water beside it or above puts it out and keeps it out. Smoke ends at the first solid block.
void Campfire::LookAround() {
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(Dimension(), WorldPos());
  // Without the chunk nothing can be found out, so the earlier findings stay.
  if (!cell.Chunk) return;
  const auto isWater = [](const BlockDataPosition& place) {
    return place.BlockData().ItemId() == ItemId::Flowing_Water;
  };
  _isWaterlogged = isWater(cell.Up()) || std::ranges::any_of(cell.Neighbors4(), isWater);
  _isSignalSmoke = cell.Down().BlockData().ItemId() == ItemId::Hay_Bale;
  // The block directly above is not tested. A solid block 5 above gives 5; with none in the way
  // the height ends at 10, or at 25 over hay. _isSignalSmoke has to be set before this, as
  // ActualSmokeHeight reads it.
  int height = 2;
  while (height < ActualSmokeHeight() &&
         !cell.Chunk->GetBlock(cell.InChunkPos + Vector3i(0, height, 0)).Block().IsCollider())
    ++height;
  if (std::exchange(_smokeHeight, float(height)) != float(height) && _container.ParticleManager())
    _container.ParticleManager()->SetSmokeHeight(_smoke, _smokeHeight);
  if (_isWaterlogged) Extinguish();
}

// The base call comes first, since the steps after it ask IsRegistered().
void Campfire::OnRegistered() {
  ITileEntity::OnRegistered();
  ListenToTicks();
  ShowFood();
  if (Lit) ShowSmoke();
}

// Once unregistered, the same two calls work the other way: ListenToTicks unsubscribes and
// ShowFood gives up its views.
void Campfire::OnUnregistered() {
  ITileEntity::OnUnregistered();
  ListenToTicks();
  ShowFood();
  HideSmoke();
}

// --- All of them

CampfireManager::CampfireManager(IServiceLocator& container) : TileEntityTable(container) {
  _subscriptions.Add<&CampfireManager::OnBlockChanged>(container.World()->BlockChanged, this);
  _subscriptions.Add<&CampfireManager::OnBlockChanged>(container.World()->LiquidBlockChanged, this);
}

TileEntityPtr CampfireManager::Make(DimensionType dimension, Vector3i worldPos, BlockData, const std::string& name) {
  return std::make_shared<Campfire>(_container, dimension, worldPos, name);
}

// A new campfire burns, unless there is water.
void CampfireManager::OnAdded(ITileEntity& entity, bool wasLoaded) {
  if (wasLoaded) return;
  auto& campfire = static_cast<Campfire&>(entity);
  // Water can make LitUp refuse, so the block is written afterwards in either case: 0 if it burns,
  // 1 if not.
  campfire.LitUp(false);
  campfire.ChangeAdditionalData();
}

void CampfireManager::FinishLoading(const Chunk2i& chunkPos) {
  // Water and smoke height are not saved, so they are found anew. A fire saved as burning goes out
  // here if water touches it.
  for (const TileEntityPtr& campfire : GetTileEntitiesOnChunk(chunkPos)) static_cast<Campfire&>(*campfire).LookAround();
}

void CampfireManager::OnBlockChanged(const BlockChangedData& changes) {
  if (IsEmpty()) return;
  const auto isTold = [](BlockData block) {
    return block.ItemId() == ItemId::Flowing_Water || block.ItemId() == ItemId::Hay_Bale;
  };
  for (const BlockChangedDataItem& change : changes) {
    const Vector3i place = change.WorldBlockPos;
    if (change.OldData.ItemId() == ItemId::Campfire && change.NewData.ItemId() == ItemId::Campfire) {
      if (auto* campfire = static_cast<Campfire*>(GetEntity(change.Dimension, place)))  // another player has changed it
        change.NewData.AdditionalData() == 0 ? campfire->LitUp(false) : campfire->Extinguish();
    }
    if (change.OldData.Block().IsCollider() != change.NewData.Block().IsCollider()) {  // smoke may end there now
      std::vector<TileEntityPtr> below;
      // Distances 2 to 25 cover what LookAround tests at its highest; it applies the lower limit
      // itself. The fires are collected first because LookAround can put one out, which drops
      // items and changes its block, and that should not happen while the column is being walked.
      for (const TileEntityPtr& campfire : InColumn(BlockHelper::WorldToChunk2iPosition(place, change.Dimension))) {
        const Vector3i away = place - campfire->WorldPos();
        if (away.x == 0 && away.z == 0 && away.y > 1 && away.y <= Campfire::SIGNAL_SMOKE_HEIGHT)
          below.push_back(campfire);
      }
      for (const TileEntityPtr& campfire : below) static_cast<Campfire&>(*campfire).LookAround();
    }
    if (!isTold(change.OldData) && !isTold(change.NewData)) continue;
    // Water counts above and beside a fire, hay below it. Hay laid at height 10 reaches the fire
    // at 11 through the upward step.
    for (Vector3i step : Vector3i::Directions6)
      if (ITileEntity* campfire = GetEntity(change.Dimension, place + step))
        static_cast<Campfire*>(campfire)->LookAround();
  }
}

void CampfireManager::Write(const ITileEntity& entity, ByteWriter& payload) const {
  const auto& campfire = static_cast<const Campfire&>(entity);
  payload(campfire.Lit, uint8_t(Campfire::MAX_COOKING_CAPACITY));
  for (size_t slot = 0; slot < Campfire::MAX_COOKING_CAPACITY; ++slot)
    payload(campfire.CookingItems()[slot], campfire.CookingFinishTicks()[slot]);
}

// In a shared world food belongs to whoever has laid it there. A guest gets none of the host's, or it would drop on
// both devices.
void CampfireManager::Read(ITileEntity& entity, uint8_t, ByteReader& payload) const {
  const bool isLit = payload.Read<bool>();
  const int count = payload.Read<uint8_t>();
  if (count != Campfire::MAX_COOKING_CAPACITY)
    Core::DebugQel::LogError("There has to be " + std::to_string(Campfire::MAX_COOKING_CAPACITY) + " cooking items");
  std::array<ItemId, Campfire::MAX_COOKING_CAPACITY> items{};
  std::array<int64_t, Campfire::MAX_COOKING_CAPACITY> ticks{};
  const int64_t latest = _container.VantorEvents()->Time() + Campfire::COOKING_TIME;
  const bool isOwn = RulesOf(_container).DecidesForBlocks;
  // Each pair is read even if it is refused, so that the payload is used up to its end. With a
  // wrong count nothing is stored, which also keeps slot inside the arrays when count is above 4.
  for (int slot = 0; slot < count; ++slot) {
    const auto item = payload.Read<ItemId>();
    const auto tick = payload.Read<int64_t>();
    if (!isOwn || count != Campfire::MAX_COOKING_CAPACITY || !CraftManager::Instance().CanCookOnCampfire(item))
      continue;
    items[size_t(slot)] = item;
    // Food never waits longer than one full cooking time: at tick 1000 a saved 5000 becomes 1600,
    // while a saved 1200 stays.
    ticks[size_t(slot)] = std::min(tick, latest);
  }
  static_cast<Campfire&>(entity).Init(isLit, items, ticks);
}

}  // namespace Qel::Quarvo
