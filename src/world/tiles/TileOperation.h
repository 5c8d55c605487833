// An operation on the contents of a block, as one record: other devices repeat it on their copy. The block's own eight
// bytes travel as a change of blocks. Main thread.
#pragma once

#include <memory>
#include <string>

#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Item;

QEL_ENUM(TileEntityType, int32_t, Chest = 0, Furnace = 1, Sign = 2, ItemFrame = 3, BrewingStand = 4, Cauldron = 5,
         MobSpawner = 6)
QEL_ENUM(BackpackEventType, int32_t, Add = 0, Remove = 1, Update = 2, Fall = 3)
QEL_ENUM(FurnaceEventType, int32_t, AddIngredient = 0, RemoveIngredient = 1, AddFuel = 2, RemoveFuel = 3,
         AddProduct = 4, RemoveProduct = 5)
QEL_ENUM(BrewingStandEventType, int32_t, LeftBottle = 0, MiddleBottle = 1, RightBottle = 2, Ingredient = 3)

struct TileOperation {
  DimensionType Dimension = DimensionType::Upper;
  Vector3i WorldPos;
  TileEntityType Kind = TileEntityType::Chest;  // a chest stands for whichever box is there

  //          EventType              Item                        Count
  // box      BackpackEventType      the stack in Slot           how many came or went
  // furnace  FurnaceEventType       what came or went           how many
  // sign     its kind of block      -                           -            and Text
  // frame    the item's turn        what it shows, or null      -
  // stand    BrewingStandEventType  what came; null: it went    how many
  // cauldron its colour             the potion in it, or null   portions
  // spawner  the EntityId           -                           -
  int32_t EventType = 0;
  std::shared_ptr<Quarvo::Item> Item;  // the stack itself, valid during the call; its count may have changed since
  int32_t Count = 0;
  int32_t Slot = -1;
  std::string Text;
  std::shared_ptr<Quarvo::Item> Taken;  // by this device out of a frame or a stand; others hear only that it went

  // 1: it puts Item in, -1: it takes it out, 0: it does neither, or does not say which item it was.
  int Direction() const {
    if (!Item) return 0;
    switch (Kind) {
      case TileEntityType::Chest:
        return EventType == int32_t(BackpackEventType::Add)      ? 1
               : EventType == int32_t(BackpackEventType::Remove) ? -1
                                                                 : 0;
      case TileEntityType::Furnace: {
        const auto event = FurnaceEventType(EventType);
        if (event == FurnaceEventType::AddIngredient || event == FurnaceEventType::AddFuel) return 1;
        return event == FurnaceEventType::AddProduct ? 0 : -1;
      }
      case TileEntityType::BrewingStand:
        return 1;
      default:
        return 0;
    }
  }
};

}  // namespace Qel::Quarvo
