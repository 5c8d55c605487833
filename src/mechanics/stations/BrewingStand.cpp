/*
 * Holds three bottles and an ingredient and turns them into potions once enough ticks have passed.
 * Every slot change ends in SlotsChanged, which looks for a fitting recipe and starts or stops the
 * listening to ticks. Ticks reach Advance one by one through OnTick, or in bulk through CatchUp
 * after loading, and Advance calls Brew when the time is full. Adding and taking are announced to
 * other devices, where Repeat plays them back through the same methods.
 */
#include "mechanics/stations/BrewingStand.h"

#include <algorithm>

#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/Slots.h"
#include "mechanics/tiles/ItemSignalCalculator.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "shell/EventManager.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

namespace {

constexpr int INGREDIENT = int(BrewingStandEventType::Ingredient);

// Gives the first recipe that fits, or null, also when either slot is empty. The recipe belongs to
// CraftManager and is only pointed to.
const PotionRecipes* FindBrew(const ItemPtr& bottle, const ItemPtr& ingredient) {
  if (!bottle || !ingredient) return nullptr;
  const auto& recipes = CraftManager::Instance().GetPotionRecipes();
  auto found = std::ranges::find_if(recipes, [&](const PotionRecipes& recipe) {
    const Item& wanted = *recipe.Ingridient();
    return wanted.ItemId == ingredient->ItemId && wanted.DecorId == ingredient->DecorId &&
           recipe.Bottle()->IsSameItem(*bottle);
  });
  return found == recipes.end() ? nullptr : &*found;
}

// Works on a clone, so neither the caller's stack nor a recipe's shared output item is changed by
// the new count and place.
ItemPtr CopyOf(const Item& item, int count, int place) {
  ItemPtr copy = item.Clone();
  copy->SetStackCount(count);
  copy->SetBackpackId(place);
  return copy;
}

}  // namespace

BrewingStand::BrewingStand(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData,
                           const std::string& blockName)
    : ITileEntity(dimension, worldPos, blockName),
      _container(container),
      _totalTime(container.VantorEvents()->Time()),
      _isReportedElsewhere(!RulesOf(container).DecidesForBlocks) {}

uint8_t BrewingStand::Level() const { return ItemSignalCalculator::CalculateBrewingStandSignal(*this); }

// While it listens, this is the last tick it handled. An idle stand answers with the present time,
// so idle time is not taken for brewing later.
int64_t BrewingStand::TotalTime() const { return _ticks.IsEmpty() ? _container.VantorEvents()->Time() : _totalTime; }

// Without an ingredient it is enough that some recipe starts from this bottle.
bool BrewingStand::CanPlaceBottle(const Item& bottle, const Item* ingredient) {
  return std::ranges::any_of(CraftManager::Instance().GetPotionRecipes(), [&](const PotionRecipes& recipe) {
    return recipe.Bottle()->IsSameItem(bottle) && (!ingredient || recipe.Ingridient()->IsSameItem(*ingredient));
  });
}

// --- Slots

int BrewingStand::AddBottle(Bottle slot, const ItemPtr& bottle) {
  ItemPtr& place = _bottles[size_t(slot)];
  // A refusal returns 0 before anything is changed or announced.
  if (place || !bottle || bottle->ItemId != ItemId::Potion || bottle->StackCount() < 1) return 0;
  place = CopyOf(*bottle, 1, slot);
  // When the change is played back from another device, Brew leaves the reporting of the finished
  // potions to that one.
  _isReportedElsewhere = _container.TileEntityManager()->IsRepeating();
  SlotsChanged();
  SendUpdateBrewingStand(place, 1, slot);
  return 1;
}

ItemPtr BrewingStand::TakeBottle(Bottle slot) {
  ItemPtr taken = std::exchange(_bottles[size_t(slot)], nullptr);
  if (!taken) return nullptr;
  // Progress is dropped only when the last bottle has gone; taking one of two keeps it.
  if (std::ranges::count(_bottles, nullptr) == 3) CancelBrewing();
  SlotsChanged();
  SendUpdateBrewingStand(nullptr, 1, slot, taken);
  return taken;
}

int BrewingStand::AddIngredient(const ItemPtr& ingredient, int count) {
  if (!ingredient) return 0;
  const int added = AddToSlot(_ingredient, *ingredient, count);
  if (added == 0) return 0;
  // The ingredient takes the place number after the bottles, which are counted from 0.
  _ingredient->SetBackpackId(int(_bottles.size()));
  _isReportedElsewhere = _container.TileEntityManager()->IsRepeating();
  SlotsChanged();
  // Announces what really went in, which may be less than count.
  SendUpdateBrewingStand(ingredient, added, INGREDIENT);
  return added;
}

ItemPtr BrewingStand::TakeIngredient() {
  ItemPtr taken = std::exchange(_ingredient, nullptr);
  if (!taken) return nullptr;
  // Without an ingredient no recipe can fit, so the progress is lost whatever bottles remain.
  CancelBrewing();
  SlotsChanged();
  SendUpdateBrewingStand(nullptr, taken->StackCount(), INGREDIENT, taken);
  return taken;
}

// Tells other devices of a changed slot, by its number in BrewingStandEventType.
void BrewingStand::SendUpdateBrewingStand(const ItemPtr& item, int count, int slot, const ItemPtr& taken) const {
  // A null item says that the slot was emptied, and taken then tells what left it.
  // UpdateBrewingStand chooses between adding and taking by that null.
  if (IsHeard(_container))
    Announce(_container,
             {.Kind = TileEntityType::BrewingStand, .EventType = slot, .Item = item, .Count = count, .Taken = taken});
}

bool BrewingStand::Repeat(const TileOperation& operation) {
  return operation.Kind == TileEntityType::BrewingStand &&
         UpdateBrewingStand(operation.Item, operation.Count, BrewingStandEventType(operation.EventType));
}

bool BrewingStand::UpdateBrewingStand(const ItemPtr& item, int count, BrewingStandEventType type) {
  switch (type) {
    case BrewingStandEventType::LeftBottle:
      return item ? AddLeftBottle(item) == 1 : TakeLeftBottle() != nullptr;
    case BrewingStandEventType::MiddleBottle:
      return item ? AddMiddleBottle(item) == 1 : TakeMiddleBottle() != nullptr;
    case BrewingStandEventType::RightBottle:
      return item ? AddRightBottle(item) == 1 : TakeRightBottle() != nullptr;
    case BrewingStandEventType::Ingredient:
      // Succeeds only if the full count fits; a part that went in stays in but answers false.
      return item ? AddIngredient(item, count) == count : TakeIngredient() != nullptr;
  }
  // Reached when the number cast in Repeat is none of the four slots.
  return false;
}

std::vector<ItemPtr> BrewingStand::TakeContents() {
  std::vector<ItemPtr> all;
  for (ItemPtr* slot : {&_ingredient, &_bottles[Left], &_bottles[Middle], &_bottles[Right]})
    if (*slot) all.push_back(std::move(*slot));
  // Unlike the single takes, emptying the whole stand announces no slots to other devices.
  CancelBrewing();
  SlotsChanged();
  return all;
}

void BrewingStand::CancelBrewing() {
  // A stand with no progress leaves here, so a cancelled brew is reported and raised once.
  if (std::exchange(BrewingTick, 0) == 0) return;
  const ITileEntityManager* hub = _container.TileEntityManager();
  IAnalyticsReporter* statistic = _container.AnalyticsReporter();
  if (statistic && !(hub && hub->IsRepeating()))  // else the other device reports it
    statistic->SendCraftCancelled(Analytics::CraftType::Brewing_Stand);
  BrewingCanceled.Raise();
}

void BrewingStand::SlotsChanged() {
  // Comes first, as the listening below depends on it.
  _canBrew = std::ranges::any_of(_bottles, [&](const ItemPtr& bottle) { return FindBrew(bottle, _ingredient); });
  StateChanged.Raise(*this);
  // Before registration the world and the ticks are left alone; OnRegistered starts the ticks
  // later from _canBrew.
  if (IsRegistered()) {
    // Must run before ListenToTicks, while _ticks still tells whether the stand was idle.
    // Otherwise the idle time would count as brewing.
    if (_ticks.IsEmpty()) _totalTime = _container.VantorEvents()->Time();
    ListenToTicks(_canBrew);
    SetAdditionalData();
    if (EventManager* events = _container.EventManager()) events->RaiseComparatorInputPowerChanged(*this);
  }
  UpdateSlots.Raise();
}

// The block shows which bottles are there.
void BrewingStand::SetAdditionalData() {
  if (_container.TileEntityManager()->IsRepeating()) return;  // the other device sends the block, too
  // Right is 1, middle 2 and left 4, so left and right together give 5.
  const auto bits = uint8_t((_bottles[Right] ? 1 : 0) | (_bottles[Middle] ? 2 : 0) | (_bottles[Left] ? 4 : 0));
  const BlockDataPosition cell = _container.World()->GetBlockDataPosition(Dimension(), WorldPos());
  const BlockData block = cell.BlockData();
  // The world is changed only if the stand is still there and the bits differ.
  if (block.ItemId() == ItemId::Brewing_stand && block.AdditionalData() != bits)
    _container.World()->Apply(BlockChangedDataItem(cell, block.WithAdditional(bits)));
}

// --- Brewing

void BrewingStand::Advance(int64_t ticks) {
  // Goes in strides up to the end of each brew. With 5 ticks to go and 20 to spend, it brews after
  // 5 and puts 15 into the next round, if Brew leaves something brewable; otherwise they are
  // dropped. A negative number does nothing.
  while (ticks > 0 && _canBrew) {
    const int stride = int(std::min<int64_t>(ticks, TickToBrew - BrewingTick));
    ticks -= stride;
    if ((BrewingTick += stride) >= TickToBrew) Brew();
  }
}

// One ingredient is enough for all bottles.
void BrewingStand::Brew() {
  BrewingTick = 0;
  IAnalyticsReporter* statistic = _isReportedElsewhere ? nullptr : _container.AnalyticsReporter();
  for (size_t slot = 0; slot < _bottles.size(); ++slot) {
    // Each bottle is matched by itself, so one round may give different potions, and a bottle
    // without a recipe stays as it is.
    const PotionRecipes* recipe = FindBrew(_bottles[slot], _ingredient);
    if (!recipe) continue;
    _bottles[slot] = CopyOf(*recipe->GetOutputItem(), _bottles[slot]->StackCount(), int(slot));
    if (statistic) statistic->SendCraft(*_bottles[slot], Analytics::CraftType::Brewing_Stand, 0, {}, "Completed");
  }
  // Spent after the loop, because FindBrew needs it for every bottle. It is not null here: Advance
  // calls Brew only while _canBrew holds, which takes an ingredient.
  if (_ingredient->StackCount() > 1)
    _ingredient->SetStackCount(_ingredient->StackCount() - 1);
  else
    _ingredient = nullptr;
  // Checks whether the new potions and what is left of the ingredient allow another round.
  SlotsChanged();
  BrewingFinished.Raise();
}

void BrewingStand::OnTick(int64_t tick) {
  _totalTime = tick;
  Advance(1);
  BrewingTimeChange.Raise();
}

void BrewingStand::CatchUp() {
  const int64_t now = _container.VantorEvents()->Time();
  // The exchange moves the mark to now, so the same time is not spent twice: from 1000 to 1600 it
  // advances by 600, and a second call at once by 0.
  Advance(now - std::exchange(_totalTime, now));
}

void BrewingStand::ListenToTicks(bool listen) {
  // Nothing to do if it already is as wanted; this keeps a stand from subscribing twice and
  // brewing at double speed.
  if (listen == !_ticks.IsEmpty()) return;
  if (listen)
    _ticks.Add<&BrewingStand::OnTick>(_container.VantorEvents()->OnTick, this);
  else
    _ticks.Clear();
}

void BrewingStand::OnRegistered() {
  ITileEntity::OnRegistered();
  ListenToTicks(_canBrew);
}

void BrewingStand::OnUnregistered() {
  ITileEntity::OnUnregistered();
  // The subscription holds a pointer to this stand, so it ends with the registration.
  ListenToTicks(false);
}

void BrewingStand::Init(ItemPtr ingredient, ItemPtr left, ItemPtr middle, ItemPtr right, int brewingTick,
                        int64_t totalTime) {
  _ingredient = std::move(ingredient);
  _bottles = {std::move(left), std::move(middle), std::move(right)};
  BrewingTick = brewingTick;
  SlotsChanged();
  // Set after SlotsChanged, which may put the present time here and so wipe out what CatchUp has
  // to make up for.
  _totalTime = totalTime;
}

// --- Its manager

void BrewingStandManager::FinishLoading(const Chunk2i& chunkPos) {
  // Runs on a whole chunk and relies on this table holding nothing but brewing stands.
  for (const TileEntityPtr& stand : GetTileEntitiesOnChunk(chunkPos)) static_cast<BrewingStand&>(*stand).CatchUp();
}

void BrewingStand::Write(ByteWriter& payload) const {
  payload.Write(TileName);
  // Read takes the fields in this same order: name, progress, time, then ingredient, left, middle
  // and right.
  payload(BrewingTick, TotalTime());
  for (const ItemPtr& item : {Ingredient(), GetBottle(Left), GetBottle(Middle), GetBottle(Right)})
    ItemSerializerExtensions::SerializeItem(payload, DataMapper::Convert(item));
}

void BrewingStand::Read(uint8_t version, ByteReader& payload) {
  TileName = payload.Read<std::string>();
  // Kept below TickToBrew, so that Advance has at least one tick to go and its loop moves on.
  const int brewing = std::clamp(payload.Read<int32_t>(), 0, BrewingStand::TickToBrew - 1);
  // A time in the future is pulled back to now, so CatchUp gets no negative span.
  const int64_t time = std::min(payload.Read<int64_t>(), _container.VantorEvents()->Time());
  const auto readItem = [&] {
    ItemPtr item = DataMapper::Convert(ItemSerializerExtensions::DeserializeItem(payload, version < 2 ? 1 : 2));
    // A missing item or an empty stack becomes an empty slot.
    if (!item || item->StackCount() < 1) return ItemPtr();
    item->SetStackCount(std::min(item->StackCount(), item->MaxStackCount()));
    return item;
  };
  // Declarators are initialised from left to right, which fixes the order of reading. As arguments
  // of one call the four reads would have no fixed order.
  const ItemPtr ingredient = readItem(), left = readItem(), middle = readItem(), right = readItem();
  Init(ingredient, left, middle, right, brewing, time);
}

}  // namespace Qel::Quarvo
