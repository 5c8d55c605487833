// The hub of the blocks that hold more than their eight bytes: chests, furnaces, doors, signs and the rest. It knows
// which manager looks after which kind. All of them are keyed by dimension and place. Main thread.
#pragma once

#include <string>

#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct BlockDataPosition;
class Anvil;
class BaseTileEntityManager;
class Bed;
class BrewingStand;
class Campfire;
class Cauldron;
class Chest;
class CraftingTable;
class Dispenser;
class Door;
class Dropper;
class EnchantmentTable;
class Furnace;
class Hopper;
class IComparatorInput;
class ITileEntity;
class ItemFrame;
class MobSpawner;
class PistonEngine;
class Sign;
class Torch;

class ITileEntityManager {
 public:
  virtual ~ITileEntityManager() = default;

  // Null: the kind has no contents, or nobody looks after it in this game.
  virtual BaseTileEntityManager* GetTileEntityManager(ItemId itemId) const = 0;

  // For the block now in the world. False when the place is taken; kinds without contents succeed at once.
  virtual bool RegisterTileEntity(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos,
                                  const std::string& blockName) = 0;
  virtual void UpdateTileEntityData(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos, BlockData data) = 0;
  virtual void UnregisterTileEntity(DimensionType dimension, BlockData block, Vector3i worldBlockPos) = 0;
  virtual void UnregisterTileEntities() = 0;
  virtual void UnregisterTileEntitiesOnChunk(const Chunk2i& chunkPos) = 0;

  virtual ITileEntity* GetTileEntity(const BlockDataPosition& place) = 0;
  virtual IComparatorInput* GetComparatorInput(DimensionType dimension, Vector3i worldPos) = 0;

  // Null when there is none. One that is missing although its block stands there is made anew.
  virtual Bed* GetBed(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Door* GetDoor(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Chest* GetChest(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Furnace* GetFurnace(DimensionType dimension, Vector3i worldPos) = 0;
  virtual EnchantmentTable* GetEnchantmentTable(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Sign* GetSign(DimensionType dimension, Vector3i worldPos, ItemId itemId) = 0;
  virtual MobSpawner* GetMobSpawner(DimensionType dimension, Vector3i worldPos) = 0;
  virtual ItemFrame* GetItemFrame(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Anvil* GetAnvil(DimensionType dimension, Vector3i worldPos) = 0;
  virtual CraftingTable* GetCraftingTable(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Dropper* GetDropper(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Dispenser* GetDispenser(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Cauldron* GetCauldron(DimensionType dimension, Vector3i worldPos) = 0;
  virtual BrewingStand* GetBrewingStand(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Hopper* GetHopper(DimensionType dimension, Vector3i worldPos) = 0;
  virtual PistonEngine* GetPiston(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Torch* GetTorch(DimensionType dimension, Vector3i worldPos) = 0;
  virtual Campfire* GetCampfire(DimensionType dimension, Vector3i worldPos) = 0;
};

}  // namespace Qel::Quarvo
