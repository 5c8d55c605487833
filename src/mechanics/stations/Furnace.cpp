/*
 * Burns fuel and cooks ingredients, and keeps four slots that can be changed here or repeated from
 * another device. Advance does the work both for TickCallback, which asks for one tick, and for
 * CatchUp, which asks for all the time missed. It calls TakeFuel and FinishItem, which report
 * through SlotChanged just as the push and pop methods do. SlotChanged also wakes a registered
 * furnace, which then listens to ticks until TickCallback finds nothing left to do. _totalTime
 * marks how far the work has gone and must be right before time is made up for.
 */
#include "mechanics/stations/Furnace.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/tiles/ItemSignalCalculator.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "shell/EventManager.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IParticleManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

namespace {

// These go into the bucket slot. Only lava burns there, while an empty bucket can catch the water
// of a sponge in FinishItem.
bool IsBucket(ItemId id) {
  return id == ItemId::Bucket || id == ItemId::Water_Bucket || id == ItemId::Lava_Bucket || id == ItemId::Milk_Bucket;
}

bool IsLava(const ItemPtr& item) { return item && item->ItemId == ItemId::Lava_Bucket; }

// How many more pieces of an item go onto a slot.
int RoomFor(const ItemPtr& slot, const Item& item) {
  if (!slot) return item.MaxStackCount();
  // An occupied slot takes only the same id and name. A stack above its limit has room for 0, not
  // for a negative number.
  return slot->ItemId == item.ItemId && slot->ItemName == item.ItemName
             ? std::max(slot->MaxStackCount() - slot->StackCount(), 0)
             : 0;
}

int Push(ItemPtr& slot, int place, const Item& item, int count) {
  // Puts in as much as fits: of 10 pieces, 4 go onto a stack of 60 that holds 64. An empty slot
  // gets its own clone, so the caller's item stays as it is.
  count = std::min(count, RoomFor(slot, item));
  if (count <= 0) return 0;
  if (slot) {
    slot->SetStackCount(slot->StackCount() + count);
  } else {
    slot = item.Clone();
    slot->SetStackCount(count);
    slot->SetBackpackId(place);
  }
  return count;
}

ItemPtr Pop(ItemPtr& slot, int count) {
  // The slot must hold something, and count must not exceed its stack, because the copy gets count
  // unchecked.
  ItemPtr taken = slot->Clone();
  taken->SetStackCount(count);
  if (count < slot->StackCount())
    slot->SetStackCount(slot->StackCount() - count);
  else
    slot = nullptr;
  return taken;
}

// This is the rate for one piece; GetExperienceForCooking multiplies it by the stack and rounds.
float ExperienceRate(const Item& product) {
  using enum ItemId;
  switch (product.ItemId) {
    case Diamond:
    case Gold_Ingot:
    case Emerald:
      return 1;
    case Iron_Ingot:
      return 0.7f;
    case Hardened_Clay:
    case Cooked_Porkchop:
    case Cooked_Fish:
    case Steak:
    case Cooked_Chicken:
    case Baked_Potato:
    case Cooked_Rabbit:
    case Cooked_Bear:
    case Cooked_Lion:
      return 0.35f;
    case Brick:
      return 0.3f;
    case Dye:
      return product.DecorId == 2 || product.DecorId == 4 ? 0.2f : 0;
    case Wooden_Planks:
    case Sponge:
      return 0.15f;
    case Stone_Bricks:
      return product.DecorId == 0 ? 0.1f : 0;
    case Stone:
    case Glass:
    case Coal:
    case Gold_Nugget:
    case Iron_nugget:
      return 0.1f;
    default:
      return 0;
  }
}

}  // namespace

// _isLit follows the block and not the fire, so Show notices at the first tick when the two
// disagree, and corrects the block.
Furnace::Furnace(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block,
                 std::string blockName)
    : ITileEntity(dimension, worldPos, std::move(blockName)),
      _container(container),
      _faceDirection(block.FaceDirection()),
      _totalTime(container.VantorEvents()->Time()),
      _isLit(block.ItemId() == ItemId::Burning_Furnace) {}

// An idle furnace listens to no ticks and its _totalTime stands still. It has nothing to make up
// for, so it counts as worked up to now.
int64_t Furnace::TotalTime() const { return _ticks.IsEmpty() ? _container.VantorEvents()->Time() : _totalTime; }

bool Furnace::HasFuel() const { return _fuel || IsLava(_fuelContainer); }

uint8_t Furnace::Level() const { return ItemSignalCalculator::CalculateFurnaceSignal(*this); }

bool Furnace::IsIngredient(const Item& item) {
  return std::ranges::any_of(CraftManager::Instance().GetFurnaceRecipes(), [&](const FurnaceRecipes& recipe) {
    const Item& input = *recipe.GetInputItems()[0];
    return input.ItemId == item.ItemId && input.DecorId == item.DecorId;
  });
}

// An empty bucket passes although it need not burn, because PushFuel has a slot for it.
bool Furnace::IsFuel(const Item& item) { return item.ItemId == ItemId::Bucket || item.BurningTime > 0; }

int Furnace::GetExperienceForCooking(const Item& product) {
  // Five iron ingots are worth 5 * 0.7 = 3.5, which gives 3 and, in half of the cases, one more.
  // Over many stacks the fractions are not lost.
  const float exact = ExperienceRate(product) * float(product.StackCount());
  const int whole = int(exact);
  return whole + (Core::RandomManager::NextFloat() < exact - float(whole) ? 1 : 0);
}

// --- Slots

int Furnace::PushIngredient(const ItemPtr& item, int count) {
  const int pushed = item ? Push(_ingredient, IngredientId, *item, count) : 0;
  if (pushed > 0) SlotChanged();
  // Raised even when nothing went in, whereas SendUpdateFurnace stays silent for a count of 0.
  OnIngredientChangedEvent.Raise(_ingredient);
  SendUpdateFurnace(item, pushed, FurnaceEventType::AddIngredient);
  return pushed;
}

int Furnace::PushFuel(const ItemPtr& item, int count) {
  int pushed = 0;
  // Loose fuel and buckets shut each other out: a bucket in its slot refuses whatever is pushed,
  // and loose fuel refuses a bucket.
  if (item && !_fuelContainer) {
    if (!IsBucket(item->ItemId))
      pushed = Push(_fuel, FuelId, *item, count);
    else if (!_fuel)
      pushed = Push(_fuelContainer, FuelContainerId, *item, std::min(count, 1));
  }
  if (pushed > 0) SlotChanged();
  OnFuelChangedEvent.Raise(_fuel, _fuelContainer);
  SendUpdateFurnace(item, pushed, FurnaceEventType::AddFuel);
  return pushed;
}

ItemPtr Furnace::PopIngredient() {
  if (!_ingredient) return nullptr;
  ItemPtr taken = Pop(_ingredient, 1);
  // The progress goes with the last piece, so a new ingredient starts from 0. The old value
  // decides whether there was any progress to take back.
  if (!_ingredient && std::exchange(CookingTicks, 0) > 0) OnCookingEvent.Raise(false, 0);
  SlotChanged();
  OnIngredientChangedEvent.Raise(_ingredient);
  SendUpdateFurnace(taken, 1, FurnaceEventType::RemoveIngredient);
  return taken;
}

ItemPtr Furnace::PopFuel() {
  // The bucket leaves before loose fuel. This has to be a reference, so that Pop empties the
  // member itself.
  ItemPtr& slot = _fuelContainer ? _fuelContainer : _fuel;
  if (!slot) return nullptr;
  ItemPtr taken = Pop(slot, 1);
  SlotChanged();
  OnFuelChangedEvent.Raise(_fuel, _fuelContainer);
  SendUpdateFurnace(taken, 1, FurnaceEventType::RemoveFuel);
  return taken;
}

ItemPtr Furnace::PopProduct(bool batch) {
  if (!_product) return nullptr;
  ItemPtr taken = Pop(_product, batch ? _product->StackCount() : 1);
  SlotChanged();
  OnProductChangedEvent.Raise(_product);
  SendUpdateFurnace(taken, taken->StackCount(), FurnaceEventType::RemoveProduct);
  return taken;
}

void Furnace::SendUpdateFurnace(const ItemPtr& item, int count, FurnaceEventType type) const {
  // Repeated operations pass through here too, because UpdateFurnace uses the same push and pop
  // methods as play does.
  if (count > 0 && IsHeard(_container))
    Announce(_container, {.Kind = TileEntityType::Furnace, .EventType = int32_t(type), .Item = item, .Count = count});
}

// Repeats what was done to the slots on another device. Smelting is not sent: it goes on by itself on both.
bool Furnace::Repeat(const TileOperation& operation) {
  return operation.Kind == TileEntityType::Furnace &&
         UpdateFurnace(operation.Item, operation.Count, FurnaceEventType(operation.EventType));
}

bool Furnace::UpdateFurnace(const ItemPtr& item, int count, FurnaceEventType type) {
  // Takes single pieces until count is reached or the slot is empty. What has been taken stays out
  // even if the answer is false, and pieces that were only partly pushed likewise stay in.
  const auto pop = [&](auto one) {
    int taken = 0;
    while (taken < count && one()) ++taken;
    return taken == count;
  };
  switch (type) {
    case FurnaceEventType::AddIngredient:
      return PushIngredient(item, count) == count;
    case FurnaceEventType::AddFuel:
      return PushFuel(item, count) == count;
    case FurnaceEventType::RemoveIngredient:
      return pop([&] { return PopIngredient(); });
    case FurnaceEventType::RemoveFuel:
      return pop([&] { return PopFuel(); });
    case FurnaceEventType::RemoveProduct:
      return pop([&] { return PopProduct(false); });
    default:
      return false;
  }
}

std::vector<ItemPtr> Furnace::TakeContents() {
  std::vector<ItemPtr> all;
  for (ItemPtr* slot : {&_ingredient, &_fuel, &_product, &_fuelContainer})
    if (*slot) all.push_back(std::move(*slot));
  // Only the cooking progress is dropped. BurningTicks stay, so a fire that is already lit burns
  // on.
  CookingTicks = 0;
  SlotChanged();
  return all;
}

void Furnace::SlotChanged() {
  StateChanged.Raise(*this);
  if (!IsRegistered()) return;
  // While idle, _totalTime has fallen behind. It must be set before listening starts, because
  // TotalTime then answers with it and the idle time would look like time still to be worked.
  if (_ticks.IsEmpty()) _totalTime = _container.VantorEvents()->Time();
  // The change may have made cooking possible. If not, the next TickCallback stops listening
  // again.
  ListenToTicks(true);
  if (EventManager* events = _container.EventManager()) events->RaiseComparatorInputPowerChanged(*this);
}

// --- Burning and cooking

bool Furnace::CanCook() const {
  if (!_ingredient) return false;
  const Item* cooked = CraftManager::Instance().GetCookedItem(*_ingredient);
  if (!cooked || (_ingredient->ItemId == ItemId::Sponge && _ingredient->DecorId == 0)) return false;  // a dry sponge
  return !_product || (_product->IsSameItem(*cooked) && _product->StackCount() < _product->MaxStackCount());
}

// Many ticks at once, from event to event. A tick in which fuel is lit cooks nothing yet.
void Furnace::Advance(int64_t ticks) {
  while (ticks > 0) {
    // Say 1000 ticks are due, 200 of fire are left and the next fuel burns 1600. The strides are
    // 200, then 1 to light the fuel, then 100 to finish the first item, and then 300, 300 and 99.
    // With enough ingredients that makes three items, and the fourth stands at 99.
    int64_t stride = ticks;
    if (IsBurning()) {
      stride = std::min<int64_t>(stride, BurningTicks);
      const bool cooks = CanCook();
      if (cooks) stride = std::min<int64_t>(stride, CookingDuration - CookingTicks);
      BurningTicks -= int(stride);
      // A fire with nothing to cook burns down all the same, while the progress stands still.
      if (cooks && (CookingTicks += int(stride)) >= CookingDuration) FinishItem();
    } else if (CanCook() && HasFuel()) {
      stride = 1;
      TakeFuel();
    } else {
      // Without fire or fuel the progress falls by one each tick, down to 0. If there is fuel but
      // no room for the product, it keeps its value. Nothing further can happen in the remaining
      // ticks, so the loop ends here.
      if (_ingredient && !HasFuel()) CookingTicks -= int(std::min<int64_t>(stride, CookingTicks));
      return;
    }
    ticks -= stride;
  }
}

void Furnace::TakeFuel() {
  // The caller must have checked HasFuel: without lava, _fuel is taken to be there. Lava goes
  // first and leaves an empty bucket in its slot, and its burning time has to be read before that
  // exchange.
  if (IsLava(_fuelContainer)) {
    BurningTicks = _fuelContainer->BurningTime;
    _fuelContainer = ItemSet::GetItemClone(ItemId::Bucket, 0);
    _fuelContainer->SetBackpackId(FuelContainerId);
  } else {
    BurningTicks = Pop(_fuel, 1)->BurningTime;
  }
  // Keeps the full length of this fire, against which BurningProgress measures what is left.
  BurningDuration = BurningTicks;
  SlotChanged();
  OnFuelChangedEvent.Raise(_fuel, _fuelContainer);
}

void Furnace::FinishItem() {
  CookingTicks = 0;
  // Asked before Pop, which sets _ingredient to null when the last piece is used. CanCook must
  // have held, since neither the ingredient nor its recipe is checked again here.
  const bool isSponge = _ingredient->ItemId == ItemId::Sponge;
  const Item& cooked = *CraftManager::Instance().GetCookedItem(*_ingredient);
  Push(_product, ProductId, cooked, cooked.StackCount());
  Pop(_ingredient, 1);
  if (isSponge && _fuelContainer && _fuelContainer->ItemId == ItemId::Bucket) {  // a bucket catches the sponge's water
    // The full bucket stays in the slot, and PushFuel takes nothing more until it has been popped.
    _fuelContainer = ItemSet::GetItemClone(ItemId::Water_Bucket, 0);
    _fuelContainer->SetBackpackId(FuelContainerId);
    OnFuelChangedEvent.Raise(_fuel, _fuelContainer);
  }
  SlotChanged();
  OnProductChangedEvent.Raise(_product);
  OnIngredientChangedEvent.Raise(_ingredient);
}

void Furnace::TickCallback(int64_t tick) {
  _totalTime = tick;
  const int oldCookingTicks = CookingTicks;
  Advance(1);
  Show(oldCookingTicks);
  // Progress above 0 keeps the furnace listening even without fire, because it still has to fall.
  // Show comes first, so that the fire's going out is seen before the ticks stop.
  if (!IsBurning() && !(CanCook() && HasFuel()) && CookingTicks == 0) ListenToTicks(false);
}

void Furnace::CatchUp() {  // without changing its look: the next tick does that
  const int64_t now = _container.VantorEvents()->Time();
  // The exchange hands over the old time and sets the new one at once, so no tick is worked twice:
  // from 1000 to 5000 it advances by 4000.
  Advance(now - std::exchange(_totalTime, now));
}

// Tells the screen, and changes the block when the fire has been lit or has gone out.
void Furnace::Show(int oldCookingTicks) {
  // _isLit still holds the old look here, so the tick in which the fire goes out raises one last
  // event with false.
  if (_isLit || IsBurning()) OnBurningEvent.Raise(IsBurning(), BurningProgress());
  if (oldCookingTicks != CookingTicks) OnCookingEvent.Raise(IsCooking(), CookingProgress());
  if (_isLit == IsBurning()) return;
  _isLit = IsBurning();

  IWorld& world = *_container.World();
  const BlockDataPosition cell = world.GetBlockDataPosition(Dimension(), WorldPos());
  const ItemId there = cell.BlockData().ItemId();
  // The block may have been replaced in the meantime, and only a furnace may be turned into the
  // other kind. The particles below do not depend on this rule.
  if (RulesOf(_container).DecidesForBlocks && (there == ItemId::Furnace || there == ItemId::Burning_Furnace)) {
    const ItemId wanted = _isLit ? ItemId::Burning_Furnace : ItemId::Furnace;
    world.Apply(BlockChangedDataItem(cell, BlockData(wanted, 0).WithFace(_faceDirection)));
  }
  if (IParticleManager* particles = _container.ParticleManager()) {
    if (_isLit)
      particles->ShowBurningFurnace(WorldPos(), _faceDirection);
    else
      particles->HideBurningFurnace(WorldPos());
  }
}

void Furnace::ListenToTicks(bool listen) {
  // Returns when nothing would change. A second subscription would run TickCallback twice a tick.
  if (listen == !_ticks.IsEmpty()) return;
  if (listen)
    _ticks.Add<&Furnace::TickCallback>(_container.VantorEvents()->OnTick, this);
  else
    _ticks.Clear();
}

void Furnace::OnRegistered() {
  ITileEntity::OnRegistered();
  ListenToTicks(true);
  if (IParticleManager* particles = _container.ParticleManager(); particles && _isLit)
    particles->ShowBurningFurnace(WorldPos(), _faceDirection);
}

void Furnace::OnUnregistered() {
  ITileEntity::OnUnregistered();
  ListenToTicks(false);
  if (IParticleManager* particles = _container.ParticleManager()) particles->RemoveFurnaceEffect(WorldPos());
}

void Furnace::Init(ItemPtr ingredient, ItemPtr fuel, ItemPtr fuelContainer, ItemPtr product, int burningTicks,
                   int burningDuration, int cookingTicks, int64_t totalTime) {
  _ingredient = std::move(ingredient);
  _fuel = std::move(fuel);
  _fuelContainer = std::move(fuelContainer);
  _product = std::move(product);
  BurningTicks = burningTicks;
  BurningDuration = burningDuration;
  CookingTicks = cookingTicks;
  _totalTime = totalTime;
  // Before registration the values are set silently. Afterwards the events bring an open screen up
  // to date.
  if (!IsRegistered()) return;
  SlotChanged();
  OnCookingEvent.Raise(IsCooking(), CookingProgress());
  OnIngredientChangedEvent.Raise(_ingredient);
  OnFuelChangedEvent.Raise(_fuel, _fuelContainer);
  OnProductChangedEvent.Raise(_product);
}

// --- Its manager

void FurnaceManager::FinishLoading(const Chunk2i& chunkPos) {
  // This has to come before the first tick, because TickCallback overwrites _totalTime and the
  // missed time would be gone.
  for (const TileEntityPtr& furnace : GetTileEntitiesOnChunk(chunkPos)) static_cast<Furnace&>(*furnace).CatchUp();
}

void Furnace::Write(ByteWriter& payload) const {
  payload.Write(TileName);
  payload(BurningTicks, BurningDuration, CookingTicks, TotalTime());
  // Read takes the items in this same order, with the bucket last.
  for (const ItemPtr& item : {Ingredient(), Fuel(), Product(), FuelContainer()})
    ItemSerializerExtensions::SerializeItem(payload, DataMapper::Convert(item));
}

// Takes over nothing beyond what play can give: a senseless record must not burn for ever.
void Furnace::Read(uint8_t version, ByteReader& payload) {
  constexpr int LONGEST_FIRE = 20000;
  TileName = payload.Read<std::string>();
  const int burning = std::clamp(payload.Read<int32_t>(), 0, LONGEST_FIRE);
  // Records up to version 2 hold no duration, so nothing may be read for it, or all that follows
  // would shift.
  const int duration = version > 2 ? std::clamp(payload.Read<int32_t>(), 0, LONGEST_FIRE) : 0;
  // Ends at 299, so that a loaded item still needs a tick of fire to be finished.
  const int cooking = std::clamp(payload.Read<int32_t>(), 0, CookingDuration - 1);
  const auto time = payload.Read<int64_t>();
  const auto readItem = [&](int place) {
    ItemPtr item = DataMapper::Convert(ItemSerializerExtensions::DeserializeItem(payload, version < 2 ? 1 : 2));
    // The item has already been read from the payload here, so dropping it leaves the next one in
    // its place.
    if (!item || item->ItemId == ItemId::Flowing_Lava || item->StackCount() < 1) return ItemPtr();  // spent lava
    item->SetStackCount(std::min(item->StackCount(), item->MaxStackCount()));
    item->SetBackpackId(place);
    return item;
  };
  // Separate declarations fix the order of reading, which the arguments of a call would not. Init
  // takes the bucket before the product, unlike the payload.
  const ItemPtr ingredient = readItem(IngredientId), fuel = readItem(FuelId), product = readItem(ProductId),
                bucket = readItem(FuelContainerId);
  // The duration is at least what is left, which keeps BurningProgress at 1 or below: 150 ticks
  // without a duration count as a fire of 150. A time ahead of the world's is cut to now, so
  // CatchUp gets no negative span.
  Init(ingredient, fuel, bucket, product, burning, std::max(burning, duration), cooking,
       std::min(time, _container.VantorEvents()->Time()));
}

}  // namespace Qel::Quarvo
