/*
 * Adapts each kind of container to IHopperPipe, so that a hopper can move single units without
 * knowing what it feeds. The Make functions choose the adapter and reduce the hopper's direction
 * to whether it feeds from above. Calls that touch items look the container up again through Held,
 * so a pipe that outlives its container answers null or 0. GetItem hands out the stack itself and
 * Remove finds the slot again from that stack, so a Remove belongs right after its GetItem.
 */
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/containers/IHopperPipe.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Furnace.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

namespace {

// The container at the end of a pipe. Null when it has gone, or is between two places.
template <class T>
class Held {
 public:
  // The target must already be owned by a shared_ptr. Otherwise weak_from_this is empty, and the
  // pipe behaves from the start as if its container had gone.
  explicit Held(T& target) : _target(&target), _life(target.weak_from_this()) {}
  T* operator()() const {
    // The raw pointer is handed out only after this check. The weak handle lets a pipe be cached
    // without keeping a removed container alive.
    const TileEntityPtr entity = _life.lock();
    return entity && entity->IsRegistered() ? _target : nullptr;
  }

 private:
  T* _target;
  std::weak_ptr<ITileEntity> _life;
};

template <class T>
class Pipe : public IHopperPipe {
 public:
  // The position is copied, so it can still be told when the container has gone, but it does not
  // follow one that moves.
  explicit Pipe(T& target) : _target(target), _worldPos(target.WorldPos()) {}
  Vector3i WorldPos() const override { return _worldPos; }
  bool CanGetItems() const override { return true; }

 protected:
  const Held<T> _target;
  const Vector3i _worldPos;
};

ItemPtr FirstOf(const ItemsHolder<Item>& holder) {
  return holder.OccupiedSlots() == 0 ? nullptr : *holder.Items().begin();
}

class ItemsHolderPipe : public Pipe<Dropper> {
 public:
  ItemsHolderPipe(Dropper& container, bool canGetItems) : Pipe(container), _canGetItems(canGetItems) {}
  int Add(const ItemPtr& item) override { return _target() ? _target()->Add(item, 1, true) : 0; }
  int Remove(const ItemPtr& item) override {
    return _target() ? _target()->RemoveByIndex(item->BackpackId(), 1, true) : 0;
  }
  ItemPtr GetItem() override { return _target() ? FirstOf(*_target()) : nullptr; }
  bool CanGetItems() const override { return _canGetItems; }

 private:
  bool _canGetItems;
};

class HopperPipe final : public ItemsHolderPipe {
 public:
  HopperPipe(Hopper& hopper, const IVantorEvents& clock) : ItemsHolderPipe(hopper, false), _clock(clock) {}
  int Add(const ItemPtr& item) override {
    // Read before the unit goes in, as afterwards the hopper is no longer empty. With a delay of
    // 8, an empty hopper fed at tick 300 pushes from 308 on, and a second unit at 304 does not put
    // that off.
    const bool wasEmpty = _target() && _target()->OccupiedSlots() == 0;
    const int added = ItemsHolderPipe::Add(item);
    // The item rests there for a while, unless others wait there: else a hopper that is fed would never push.
    if (added > 0 && wasEmpty) static_cast<Hopper*>(_target())->SetPushTick(_clock.Time());
    return added;
  }

 private:
  const IVantorEvents& _clock;
};

class ChestPipe final : public Pipe<Chest> {
 public:
  using Pipe::Pipe;

  int Add(const ItemPtr& item) override {
    // The other half is tried only when the nearer one took nothing, for example because it is
    // full.
    for (Chest* half : Halves())
      if (const int added = half ? half->Add(item, 1, true) : 0) return added;
    return 0;
  }
  int Remove(const ItemPtr& item) override {
    // A slot number alone does not tell the halves apart, so the slot must also hold the very
    // stack that GetItem gave.
    for (Chest* half : Halves())
      if (half && half->GetByIndex(item->BackpackId()) == item) return half->RemoveByIndex(item->BackpackId(), 1, true);
    return 0;
  }
  ItemPtr GetItem() override {
    for (Chest* half : Halves())
      if (ItemPtr first = half ? FirstOf(*half) : nullptr) return first;
    return nullptr;
  }

 private:
  std::array<Chest*, 2> Halves() const {  // first the half that the hopper touches
    Chest* chest = _target();
    // A single chest leaves the second place null, and the callers skip it.
    return {chest, chest ? chest->OtherHalf() : nullptr};
  }
};

class FurnacePipe final : public Pipe<Furnace> {
 public:
  FurnacePipe(Furnace& furnace, bool fromAbove) : Pipe(furnace), _fromAbove(fromAbove) {}

  int Add(const ItemPtr& item) override {
    Furnace* furnace = _target();
    if (!furnace) return 0;
    // The side decides the slot: from above only what can be smelted goes in, from elsewhere only
    // what burns. Anything else gives 0 and stays in the hopper.
    if (_fromAbove) return CraftManager::Instance().IsFurnaceIngredient(*item) ? furnace->PushIngredient(item, 1) : 0;
    return item->BurningTime > 0 ? furnace->PushFuel(item, 1) : 0;
  }
  int Remove(const ItemPtr& item) override {
    Furnace* furnace = _target();
    if (!furnace) return 0;
    // Whatever is not the fuel stack is taken for the product, so the item must come from GetItem.
    return (item == furnace->FuelContainer() ? furnace->PopFuel() : furnace->PopProduct(false)) ? 1 : 0;
  }
  ItemPtr GetItem() override {  // a bucket leaves when its lava burns
    Furnace* furnace = _target();
    if (!furnace) return nullptr;
    const ItemPtr& bucket = furnace->FuelContainer();
    // An item in the fuel slot that cannot burn leaves before the product. Without either, the
    // answer is null.
    return bucket && bucket->BurningTime == 0 ? bucket : furnace->Product();
  }

 private:
  bool _fromAbove;
};

class BrewingStandPipe final : public Pipe<BrewingStand> {
 public:
  BrewingStandPipe(BrewingStand& stand, bool fromAbove) : Pipe(stand), _fromAbove(fromAbove) {}

  int Add(const ItemPtr& item) override {
    BrewingStand* stand = _target();
    if (!stand) return 0;
    if (_fromAbove) {
      const auto& ingredients = CraftManager::Instance().PotionIngridients();
      const bool isIngredient =
          std::ranges::any_of(ingredients, [&](const Item* known) { return known->IsSameItem(*item); });
      // An ingredient goes only into an empty slot; one that is already there is not topped up.
      return isIngredient && !stand->Ingredient() ? stand->AddIngredient(item, 1) : 0;
    }
    if (!BrewingStand::CanPlaceBottle(*item, stand->Ingredient().get())) return 0;
    // The first slot that accepts the bottle ends the search, so one call never fills two.
    for (auto slot : SLOTS)
      if (const int added = stand->AddBottle(slot, item)) return added;
    return 0;
  }
  int Remove(const ItemPtr& item) override {
    BrewingStand* stand = _target();
    // Compared by pointer, since equal bottles may stand in several slots.
    if (stand)
      for (auto slot : SLOTS)
        if (stand->GetBottle(slot) == item) return stand->TakeBottle(slot)->StackCount();
    return 0;
  }
  ItemPtr GetItem() override {
    if (BrewingStand* stand = _target())
      for (auto slot : SLOTS)
        if (stand->GetBottle(slot)) return stand->GetBottle(slot);
    return nullptr;
  }

 private:
  // Bottles are filled in and taken out in this order.
  static constexpr auto SLOTS = {BrewingStand::Left, BrewingStand::Middle, BrewingStand::Right};
  bool _fromAbove;
};

}  // namespace

HopperPipePtr MakeItemsHolderPipe(Dropper& container, bool canGetItems) {
  return std::make_shared<ItemsHolderPipe>(container, canGetItems);
}
HopperPipePtr MakeHopperPipe(Hopper& hopper, const IVantorEvents& clock) {
  return std::make_shared<HopperPipe>(hopper, clock);
}
HopperPipePtr MakeChestPipe(Chest& chest) { return std::make_shared<ChestPipe>(chest); }
HopperPipePtr MakeFurnacePipe(Furnace& furnace, Direction faceDirection) {
  // Only a hopper that faces down feeds from above; every other direction counts as a side.
  return std::make_shared<FurnacePipe>(furnace, faceDirection == Direction::Down);
}
HopperPipePtr MakeBrewingStandPipe(BrewingStand& stand, Direction faceDirection) {
  return std::make_shared<BrewingStandPipe>(stand, faceDirection == Direction::Down);
}

}  // namespace Qel::Quarvo
