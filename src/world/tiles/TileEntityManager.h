// The one implementation of ITileEntityManager. The managers of the kinds are added once, when the game phase begins.
#pragma once

#include <memory>
#include <vector>

#include "world/ITileEntityManager.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

class IWorld;

class TileEntityManager final : public ITileEntityManager {
 public:
  explicit TileEntityManager(IWorld& world) : _world(world) {}
  ~TileEntityManager() override { TileEntityManager::UnregisterTileEntities(); }

  // Adds the manager of `kind` and of all kinds that share it: the lit furnace with the furnace, both doors, and so on.
  void Add(ItemId kind, std::unique_ptr<BaseTileEntityManager> manager);

  static bool KeepsContents(ItemId before, ItemId after);  // one kind, or a furnace that is lit or goes out
  static bool IsTileEntity(ItemId item);  // the sign as an item too, though nobody looks after it

  BaseTileEntityManager* GetTileEntityManager(ItemId itemId) const override;
  bool RegisterTileEntity(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos,
                          const std::string& blockName) override;
  void UpdateTileEntityData(DimensionType dimension, ItemId itemId, Vector3i worldBlockPos, BlockData data) override;
  void UnregisterTileEntity(DimensionType dimension, BlockData block, Vector3i worldBlockPos) override;
  void UnregisterTileEntities() override;
  void UnregisterTileEntitiesOnChunk(const Chunk2i& chunkPos) override;
  void Save(const Chunk2i& chunkPos, std::vector<TileEntityRecord>& records) const override;
  void StartLoading() override { _isLoading = true; }
  bool Load(DimensionType dimension, const TileEntityRecord& record) override;
  void FinishLoading(const Chunk2i& chunkPos) override;
  ITileEntity* GetTileEntity(const BlockDataPosition& place) override;
  IComparatorInput* GetComparatorInput(DimensionType dimension, Vector3i worldPos) override;
  bool Repeat(const TileOperation& operation) override;
  bool Replace(DimensionType dimension, const TileEntityRecord& record) override;
  ITileEntity* FindOrRepair(ItemId kind, DimensionType dimension, Vector3i worldPos) override;

 private:
  struct Entry {
    ItemId Kind;
    std::unique_ptr<BaseTileEntityManager> Manager;
  };

  IWorld& _world;
  std::vector<Entry> _managers;
  bool _isLoading = false, _isRemoving = false;  // contents that are missing meanwhile are not made anew
};

}  // namespace Qel::Quarvo
