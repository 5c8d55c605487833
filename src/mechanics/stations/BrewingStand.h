// Brews up to three bottles at a time with one ingredient, also while nobody is near. Its block shows the bottles.
#pragma once

#include <array>

#include "core/signals/Subscriptions.h"
#include "items/Item.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class BrewingStand final : public ITileEntity, public IComparatorInput {
 public:
  enum Bottle { Left, Middle, Right };
  static constexpr int TickToBrew = 400;

  BrewingStand(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block,
               const std::string& blockName);

  Engine::Event<> BrewingTimeChange;  // on every tick of a brew
  Engine::Event<> BrewingFinished, BrewingCanceled;
  Engine::Event<> UpdateSlots;

  const ItemPtr& GetBottle(Bottle slot) const { return _bottles[size_t(slot)]; }  // null: an empty slot
  const ItemPtr& Ingredient() const { return _ingredient; }
  uint8_t Level() const override;
  bool CanBrewing() const { return _canBrew; }
  static bool CanPlaceBottle(const Item& bottle, const Item* ingredient);  // something can come of it

  // --- Slots take copies. Adding answers how many went in, taking gives the whole stack or null.
  int AddBottle(Bottle slot, const ItemPtr& bottle);
  ItemPtr TakeBottle(Bottle slot);
  int AddLeftBottle(const ItemPtr& bottle) { return AddBottle(Left, bottle); }
  int AddMiddleBottle(const ItemPtr& bottle) { return AddBottle(Middle, bottle); }
  int AddRightBottle(const ItemPtr& bottle) { return AddBottle(Right, bottle); }
  ItemPtr TakeLeftBottle() { return TakeBottle(Left); }
  ItemPtr TakeMiddleBottle() { return TakeBottle(Middle); }
  ItemPtr TakeRightBottle() { return TakeBottle(Right); }
  int AddIngredient(const ItemPtr& ingredient, int count);
  ItemPtr TakeIngredient();

  bool Repeat(const TileOperation& operation) override;

  int BrewingTick = 0;        // of the brew under way
  int64_t TotalTime() const;  // the world's tick up to which it has worked
  void Init(ItemPtr ingredient, ItemPtr left, ItemPtr middle, ItemPtr right, int brewingTick, int64_t totalTime);
  void OnTick(int64_t tick);
  void CatchUp();  // what single ticks since TotalTime would have done

  bool Lock(IPlayerController& player) override { return LockExclusively(player); }
  std::vector<ItemPtr> TakeContents() override;
  std::vector<ItemPtr> Slots() const override {  // in the order of BrewingStandEventType
    return {_bottles[Left], _bottles[Middle], _bottles[Right], _ingredient};
  }
  void Write(ByteWriter& payload) const;
  void Read(uint8_t version, ByteReader& payload);
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  void Advance(int64_t ticks);
  void Brew();
  void SlotsChanged();
  void SendUpdateBrewingStand(const ItemPtr& item, int count, int slot, const ItemPtr& taken = nullptr) const;
  bool UpdateBrewingStand(const ItemPtr& item, int count, BrewingStandEventType type);  // null: something was taken
  void CancelBrewing();
  void SetAdditionalData();
  void ListenToTicks(bool listen);

  IServiceLocator& _container;
  std::array<ItemPtr, 3> _bottles;
  ItemPtr _ingredient;
  int64_t _totalTime;
  bool _canBrew = false;
  bool _isReportedElsewhere;  // the device of whoever filled it last reports the brew
  Core::Subscriptions _ticks;
};

class BrewingStandManager final : public TileTableOf<BrewingStand, 2> {
 public:
  using TileTableOf::TileTableOf;
  void FinishLoading(const Chunk2i& chunkPos) override;
};

}  // namespace Qel::Quarvo
