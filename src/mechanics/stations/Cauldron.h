// Holds up to three portions of water, dyed water, lava or a potion. Rain fills it; whoever steps in feels it.
#pragma once

#include "core/signals/Subscriptions.h"
#include "items/Item.h"
#include "mechanics/tiles/IComparatorInput.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class Cauldron final : public ITileEntity, public IComparatorInput {
 public:
  static constexpr uint8_t MIN_LEVEL = 0, MAX_LEVEL = 3;
  static constexpr int FILL_UNDER_RAIN_TICKS = 500;  // for one portion
  static constexpr int TIPPED_ARROWS_QUANTITY = 16;  // for one portion
  static constexpr uint8_t DEFAULT_WATER_COLOR = 0, LAVA_COLOR = 64;

  Cauldron(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block,
           const std::string& blockName);

  uint8_t Level() const override { return _level; }
  // Water, lava, or two dyes: the older one in the high half.
  uint8_t CustomColor() const { return _color; }
  // Level and colour are written into its block, too.
  void Init(uint8_t level, uint8_t color, int potionId, uint8_t potionLevel, bool isSplash, bool isLingering);

  int PotionId = -1;  // -1: empty, 0: no potion, else its variant
  bool IsSplash = false, IsLingering = false;
  uint8_t PotionLevel = 0;

  bool IsEmpty() const { return _level == MIN_LEVEL; }
  bool IsFull() const { return _level == MAX_LEVEL; }
  bool FilledWithWater() const { return !IsEmpty() && _color == DEFAULT_WATER_COLOR; }
  bool FilledWithLava() const { return !IsEmpty() && _color == LAVA_COLOR; }

  bool Use(IPlayerController* player, const ItemPtr& itemInHand);  // false: nothing happens with that item
  bool AddLiquid(uint8_t liquidColor, bool full);
  bool AddPotion(const Item& item);
  bool TakePortion(IPlayerController* player, const ItemPtr& item);
  bool AddColor(IPlayerController* player, const ItemPtr& item);
  uint8_t MixColor(int dye) const;  // its colour with that dye (0..15) in it
  void ClearCauldron();

  bool Repeat(const TileOperation& operation) override;
  void OnTick(int64_t tick);
  void Write(ByteWriter& payload) const;
  void Read(uint8_t version, ByteReader& payload);
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  void Set(uint8_t level, uint8_t color);
  void SendUpdateCauldron() const;
  bool UpdateCauldron(int level, uint8_t color, const Item* potion);  // false: no potion, but something else
  ItemPtr MakeBottle() const;
  void Exchange(IPlayerController& player, const Item& used, int count, const ItemPtr& given);
  bool CancelOut();
  void ListenToTicks();
  void FillUnderRain();

  IServiceLocator& _container;
  uint8_t _level = 0, _color = DEFAULT_WATER_COLOR;
  int _fillingTicks = 0;
  Core::Subscriptions _ticks;
};

class CauldronManager final : public TileTableOf<Cauldron, 1> {
 public:
  using TileTableOf::TileTableOf;
};

}  // namespace Qel::Quarvo
