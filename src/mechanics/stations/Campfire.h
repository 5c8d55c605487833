// Burns for ever unless water touches it, cooks what is laid on it, and sends up smoke: higher over a hay bale.
#pragma once

#include <array>

#include "core/pools/Pooled.h"
#include "core/signals/Subscriptions.h"
#include "items/Item.h"
#include "mechanics/tiles/TileEntityTable.h"
#include "shell/ports/IParticleManager.h"

namespace Qel::Quarvo {

class BlockChangedData;
class ItemGO;

class Campfire final : public ITileEntity {
 public:
  static constexpr int COOKING_TIME = 600;  // ticks
  static constexpr int MAX_COOKING_CAPACITY = 4;
  static constexpr int SMOKE_HEIGHT = 10, SIGNAL_SMOKE_HEIGHT = 25;  // blocks

  Campfire(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName);
  ~Campfire() override;

  bool Lit = false;
  // By slot; Air and 0 for an empty one.
  const std::array<ItemId, MAX_COOKING_CAPACITY>& CookingItems() const { return _cookingItems; }
  const std::array<int64_t, MAX_COOKING_CAPACITY>& CookingFinishTicks() const { return _cookingFinishTicks; }
  int ActualSmokeHeight() const { return _isSignalSmoke ? SIGNAL_SMOKE_HEIGHT : SMOKE_HEIGHT; }

  // A tap with that item: lays food on it, lights it or puts it out. Answers how many pieces of food it took, and in
  // `isHandled` whether that was all the tap should do.
  int Use(const Item& itemInHand, bool& isHandled);
  void LitUp(bool changeAdditionalData);
  void Extinguish();
  void DropCookingItems();  // raw
  std::vector<ItemPtr> TakeContents() override;
  void Init(bool lit, const std::array<ItemId, MAX_COOKING_CAPACITY>& items,
            const std::array<int64_t, MAX_COOKING_CAPACITY>& finishTicks);

  void OnTick(int64_t tick);
  void LookAround();            // a block near it has changed
  void ChangeAdditionalData();  // its block shows whether it burns
  bool Lock(IPlayerController& player) override { return LockExclusively(player); }
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  void Drop(const ItemPtr& item);
  void Changed();
  void ListenToTicks();
  void ShowFood();
  void ShowSmoke();
  void HideSmoke();

  IServiceLocator& _container;
  std::array<ItemId, MAX_COOKING_CAPACITY> _cookingItems{};
  std::array<int64_t, MAX_COOKING_CAPACITY> _cookingFinishTicks{};
  bool _isSignalSmoke = false, _isWaterlogged = false;
  float _smokeHeight = SMOKE_HEIGHT;  // where the smoke ends
  ParticleHandle _smoke;
  std::array<Core::Pooled<ItemGO>, MAX_COOKING_CAPACITY> _cookingItemGOs;  // by slot, as they are seen
  Core::Subscriptions _ticks;
};

class CampfireManager final : public TileEntityTable {
 public:
  explicit CampfireManager(IServiceLocator& container);
  void FinishLoading(const Chunk2i& chunkPos) override;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
  void OnAdded(ITileEntity& entity, bool wasLoaded) override;
  uint8_t RecordVersion() const override { return 1; }
  void Write(const ITileEntity& entity, ByteWriter& payload) const override;
  void Read(ITileEntity& entity, uint8_t version, ByteReader& payload) const override;

 private:
  void OnBlockChanged(const BlockChangedData& changes);

  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
