// What the managers of all kinds share: the table of their entities by place and by column. A kind says how one is made
// and what its record holds. Main thread.
#pragma once

#include <span>
#include <unordered_map>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/math/Vector3iD.h"
#include "mechanics/tiles/ITileEntity.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

class IServiceLocator;

class TileEntityTable : public BaseTileEntityManager {
 public:
  explicit TileEntityTable(IServiceLocator& container) : _container(container) {}
  ~TileEntityTable() override;

  std::vector<TileEntityPtr> Entities() const;
  std::vector<TileEntityPtr> GetTileEntitiesOnChunk(const Chunk2i& chunkPos) const;  // in the order of registration

  bool RegisterEntity(DimensionType dimension, Vector3i worldPos, const std::string& blockName) override;
  bool RegisterEntity(TileEntityPtr entity, DimensionType dimension, Vector3i worldPos) override;
  TileEntityPtr UnregisterEntity(DimensionType dimension, Vector3i worldPos) override;
  ITileEntity* GetEntity(DimensionType dimension, Vector3i worldPos) override;
  void UpdateTileEntityData(DimensionType dimension, Vector3i worldPos, BlockData data) override;
  IComparatorInput* GetComparatorInput(DimensionType dimension, Vector3i worldPos) override;
  bool Repeat(const TileOperation& operation) override;
  void Save(const Chunk2i& chunkPos, std::vector<TileEntityRecord>& records) const override;
  bool Load(DimensionType dimension, const TileEntityRecord& record) override;
  bool Replace(DimensionType dimension, const TileEntityRecord& record) override;
  void UnregisterAllEntity() override;
  void UnregisterEntitiesOnChunk(const Chunk2i& chunkPos) override;

 protected:
  // Makes the entity of a block; its second cell, of doors and beds, lies at SecondCell.
  virtual TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) = 0;
  virtual Vector3i SecondCell(const ITileEntity& entity) const { return entity.WorldPos(); }
  virtual void OnAdded(ITileEntity& /*entity*/, bool /*wasLoaded*/) {}  // after it has been registered
  // Called after an entity has been unregistered. When its column leaves, blocks stay as they are.
  virtual void OnRemoved(ITileEntity& /*entity*/, bool /*columnLeaves*/) {}

  // --- Records; see TileEntityRecord. A kind without them keeps all three.
  virtual uint8_t RecordVersion() const { return 0; }  // 0: it has none
  virtual void Write(const ITileEntity& /*entity*/, ByteWriter& /*payload*/) const {}
  // Fills a new entity, or one that has just been emptied. Throws RecordError; a new one is not registered then.
  virtual void Read(ITileEntity& /*entity*/, uint8_t /*version*/, ByteReader& /*payload*/) const {}

  bool IsEmpty() const { return _byPlace.empty(); }
  std::span<const TileEntityPtr> InColumn(const Chunk2i& chunkPos) const;  // good until one comes or goes

  IServiceLocator& _container;

 private:
  bool Insert(const TileEntityPtr& entity, DimensionType dimension, Vector3i worldPos, bool isLoaded);
  void MarkColumn(ITileEntity& entity);
  void Remove(const TileEntityPtr& entity, bool columnLeaves);

  std::unordered_map<KitloCore::Vector3iD, TileEntityPtr> _byPlace;  // two entries for one with two cells
  std::unordered_map<Chunk2i, std::vector<TileEntityPtr>> _byColumn;
};

// The table of a kind that is made from its block alone and knows its record:
//   Tile(IServiceLocator&, DimensionType, Vector3i worldPos, BlockData, const std::string& name);
//   void Write(ByteWriter& payload) const;
//   void Read(uint8_t version, ByteReader& payload);
template <class Tile, uint8_t VERSION>
class TileTableOf : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) final {
    return std::make_shared<Tile>(_container, dimension, worldPos, block, name);
  }
  uint8_t RecordVersion() const final { return VERSION; }
  void Write(const ITileEntity& entity, ByteWriter& payload) const final {
    static_cast<const Tile&>(entity).Write(payload);
  }
  void Read(ITileEntity& entity, uint8_t version, ByteReader& payload) const final {
    static_cast<Tile&>(entity).Read(version, payload);
  }
};

}  // namespace Qel::Quarvo
