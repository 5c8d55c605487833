// Smelts one item after the other while its fuel burns, also while nobody is near: what it missed is made up for when
// its column comes back. Slots take copies, and what leaves them is a copy too.
#pragma once

#include "core/signals/Subscriptions.h"
#include "items/Item.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class Furnace final : public ITileEntity, public IComparatorInput {
 public:
  enum Slot { IngredientId = 0, FuelId = 1, ProductId = 2, FuelContainerId = 3 };
  static constexpr int CookingDuration = 300;  // ticks for one item

  Furnace(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block,
          std::string blockName);

  Engine::Event<bool, float> OnBurningEvent;                         // does it burn, and how much is left (0..1)
  Engine::Event<bool, float> OnCookingEvent;                         // does it cook, and how far (0..1)
  Engine::Event<const ItemPtr&, const ItemPtr&> OnFuelChangedEvent;  // fuel, bucket
  Engine::Event<const ItemPtr&> OnIngredientChangedEvent, OnProductChangedEvent;

  const ItemPtr& Ingredient() const { return _ingredient; }  // null: an empty slot
  const ItemPtr& Fuel() const { return _fuel; }
  const ItemPtr& Product() const { return _product; }
  const ItemPtr& FuelContainer() const { return _fuelContainer; }  // a bucket
  KitloCore::Direction FaceDirection() const { return _faceDirection; }

  bool IsBurning() const { return BurningTicks > 0; }
  bool IsCooking() const { return _ingredient && CookingTicks < CookingDuration; }
  bool IsActive() const { return IsBurning() && IsCooking(); }
  bool HasFuel() const;
  bool HasIngredient() const { return _ingredient && _ingredient->StackCount() > 0; }
  float BurningProgress() const { return BurningDuration > 0 ? float(BurningTicks) / float(BurningDuration) : 0; }
  float CookingProgress() const { return float(CookingTicks) / CookingDuration; }
  uint8_t Level() const override;

  // --- Slots. Pushing answers how many went in; nothing does where the slot holds something else or is full.
  int PushIngredient(const ItemPtr& item, int count);
  int PushFuel(const ItemPtr& item, int count);  // buckets go into their own slot, one at a time
  ItemPtr PopIngredient();                       // one; null: there is none
  ItemPtr PopFuel();                             // one, or the bucket as it is
  ItemPtr PopProduct(bool batch);                // the whole stack, or one

  bool Repeat(const TileOperation& operation) override;

  static bool IsIngredient(const Item& item);
  static bool IsFuel(const Item& item);
  static int GetExperienceForCooking(const Item& product);  // for taking that stack out

  // --- Burning and cooking
  int BurningTicks = 0, BurningDuration = 0;  // left, and of the fuel that burns
  int CookingTicks = 0;
  int64_t TotalTime() const;  // the world's tick up to which it has worked
  void Init(ItemPtr ingredient, ItemPtr fuel, ItemPtr fuelContainer, ItemPtr product, int burningTicks,
            int burningDuration, int cookingTicks, int64_t totalTime);

  void TickCallback(int64_t tick);
  void CatchUp();  // what single ticks since TotalTime would have done

  std::vector<ItemPtr> TakeContents() override;
  std::vector<ItemPtr> Slots() const override { return {_ingredient, _fuel, _product, _fuelContainer}; }
  void Write(ByteWriter& payload) const;
  void Read(uint8_t version, ByteReader& payload);
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  bool CanCook() const;  // there is something to cook, and room for what it becomes
  void Advance(int64_t ticks);
  void TakeFuel();
  void FinishItem();
  void Show(int oldCookingTicks);
  void SlotChanged();
  void SendUpdateFurnace(const ItemPtr& item, int count, FurnaceEventType type) const;
  bool UpdateFurnace(const ItemPtr& item, int count, FurnaceEventType type);  // false: it did not fit here completely
  void ListenToTicks(bool listen);

  IServiceLocator& _container;
  KitloCore::Direction _faceDirection;
  ItemPtr _ingredient, _fuel, _product, _fuelContainer;
  int64_t _totalTime;
  bool _isLit;                 // its block looks so
  Core::Subscriptions _ticks;  // listens to ticks only while it burns or cooks
};

class FurnaceManager final : public TileTableOf<Furnace, 3> {
 public:
  using TileTableOf::TileTableOf;
  void FinishLoading(const Chunk2i& chunkPos) override;
};

}  // namespace Qel::Quarvo
