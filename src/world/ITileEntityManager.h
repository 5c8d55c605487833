// The hub of the blocks that hold more than their eight bytes: chests, furnaces, doors, signs and the rest. It knows
// which manager looks after which kind. Everything is keyed by dimension and place. Main thread.
#pragma once

#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "world/tiles/TileOperation.h"

namespace Qel::Quarvo {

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
struct BlockDataPosition;
struct TileEntityRecord;

class ITileEntityManager {
 public:
  virtual ~ITileEntityManager() = default;

  // The manager for a kind of block. Null: the kind has no contents, or nobody looks after it in this game.
  virtual BaseTileEntityManager* GetTileEntityManager(ItemId itemId) const = 0;

  // Registers the block now in the world. False when the place is taken; kinds without contents succeed at once.
  virtual bool RegisterTileEntity(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos,
                                  const std::string& blockName) = 0;
  virtual void UpdateTileEntityData(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos, BlockData data) = 0;
  virtual void UnregisterTileEntity(DimensionType dimension, BlockData block, Vector3i worldBlockPos) = 0;
  virtual void UnregisterTileEntities() = 0;
  virtual void UnregisterTileEntitiesOnChunk(const Chunk2i& chunkPos) = 0;

  // The contents of all blocks of a column, in the order of its cells; see BaseTileEntityManager.
  virtual void Save(const Chunk2i& chunkPos, std::vector<TileEntityRecord>& records) const = 0;
  // Loading a column: first all contents of its blocks are registered and loaded, then they look at their neighbours.
  // In between nothing is repaired.
  virtual void StartLoading() = 0;
  virtual bool Load(DimensionType dimension, const TileEntityRecord& record) = 0;
  virtual void FinishLoading(const Chunk2i& chunkPos) = 0;

  virtual ITileEntity* GetTileEntity(const BlockDataPosition& place) = 0;
  virtual IComparatorInput* GetComparatorInput(DimensionType dimension, Vector3i worldPos) = 0;

  // --- Operations on contents. Whoever passes them on to other devices listens; while nobody does, they cost nothing.
  Engine::Event<const TileOperation&> OperationDone;  // by this device; hoppers and players alike
  // Repeats an operation of another device, and announces nothing. False: it did not go as it did there, so the two
  // copies differ now, or there is no such block.
  virtual bool Repeat(const TileOperation& operation) = 0;
  bool IsRepeating() const { return _isRepeating; }
  // Replaces the contents of a block by those of the record. Screens stay open. False: there is no such block.
  virtual bool Replace(DimensionType dimension, const TileEntityRecord& record) = 0;

  // The contents of a block, from the manager of this kind. Missing ones are made anew when a block of exactly this
  // kind stands there.
  virtual ITileEntity* FindOrRepair(ItemId kind, DimensionType dimension, Vector3i worldPos) = 0;

  // The contents of a block as the type of its kind; null when there are none. The caller includes the header of the
  // kind he asks for.
  template <class T = Bed>
  T* GetBed(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Bed, dimension, worldPos);
  }
  template <class T = Door>
  T* GetDoor(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Wooden_door, dimension, worldPos);
  }
  template <class T = Chest>
  T* GetChest(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Chest, dimension, worldPos);
  }
  template <class T = Furnace>
  T* GetFurnace(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Furnace, dimension, worldPos);
  }
  template <class T = EnchantmentTable>
  T* GetEnchantmentTable(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Enchantment_Table, dimension, worldPos);
  }
  template <class T = Sign>
  T* GetSign(DimensionType dimension, Vector3i worldPos, ItemId itemId) {
    return Get<T>(itemId, dimension, worldPos);
  }
  template <class T = MobSpawner>
  T* GetMobSpawner(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Monster_Spawner, dimension, worldPos);
  }
  template <class T = ItemFrame>
  T* GetItemFrame(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Item_Frame, dimension, worldPos);
  }
  template <class T = Anvil>
  T* GetAnvil(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Anvil, dimension, worldPos);
  }
  template <class T = CraftingTable>
  T* GetCraftingTable(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Crafting_Table, dimension, worldPos);
  }
  template <class T = Dropper>
  T* GetDropper(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Dropper, dimension, worldPos);
  }
  template <class T = Dispenser>
  T* GetDispenser(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Dispenser, dimension, worldPos);
  }
  template <class T = Cauldron>
  T* GetCauldron(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Cauldron, dimension, worldPos);
  }
  template <class T = BrewingStand>
  T* GetBrewingStand(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Brewing_stand, dimension, worldPos);
  }
  template <class T = Hopper>
  T* GetHopper(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Hopper, dimension, worldPos);
  }
  template <class T = PistonEngine>
  T* GetPiston(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Piston, dimension, worldPos);
  }
  template <class T = Torch>
  T* GetTorch(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Torch, dimension, worldPos);
  }
  template <class T = Campfire>
  T* GetCampfire(DimensionType dimension, Vector3i worldPos) {
    return Get<T>(ItemId::Campfire, dimension, worldPos);
  }

 protected:
  bool _isRepeating = false;

 private:
  template <class T, class Entity = ITileEntity>
  T* Get(ItemId kind, DimensionType dimension, Vector3i worldPos) {
    return dynamic_cast<T*>(static_cast<Entity*>(FindOrRepair(kind, dimension, worldPos)));
  }
};

}  // namespace Qel::Quarvo
