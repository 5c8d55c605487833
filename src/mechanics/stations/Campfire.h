// Burns for ever unless water touches it, cooks what is laid on it, and sends up smoke: higher over a hay bale.
#pragma once

#include <array>

#include "items/Item.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class BlockChangedData;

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

  bool Use(IPlayerController& player);  // lays food on it
  void LitUp(bool changeAdditionalData);
  void Extinguish();
  void DropCookingItems();  // raw
  void Init(bool lit, const std::array<ItemId, MAX_COOKING_CAPACITY>& items,
            const std::array<int64_t, MAX_COOKING_CAPACITY>& finishTicks);

  void OnTick(int64_t tick);
  void OnBlockChanged(const BlockChangedData& changes);
  bool Lock(IPlayerController& player) override { return LockExclusively(player); }
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  struct Views;  // the food that lies on it, and the smoke

  IServiceLocator& _container;
  std::array<ItemId, MAX_COOKING_CAPACITY> _cookingItems{};
  std::array<int64_t, MAX_COOKING_CAPACITY> _cookingFinishTicks{};
  bool _isSignalSmoke = false, _isWaterlogged = false;
  std::unique_ptr<Views> _views;
};

class CampfireManager final : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;
  void FinishLoading(const Chunk2i& chunkPos) override;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
  uint8_t RecordVersion() const override { return 1; }
  void Write(const ITileEntity& entity, ByteWriter& payload) const override;
  void Read(ITileEntity& entity, uint8_t version, ByteReader& payload) const override;
};

}  // namespace Qel::Quarvo
