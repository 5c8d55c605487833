// All chests of the loaded land, and which of them are joined. Main thread.
#pragma once

#include "mechanics/containers/Chest.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class ChestManager final : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

  Chest* GetChest(DimensionType dimension, Vector3i worldPos);  // null: none

  // Joins a chest with a single one beside it. The building rules then write 1 and 2 into the two blocks as their
  // variant.
  bool CheckChain(Chest& chest);
  static bool InRightOrder(const Chest& chest1, const Chest& chest2);  // chest1 is shown first

  void FinishLoading(const Chunk2i& chunkPos) override;
  std::optional<KitloCore::MinigameTileEntityData> GetMinigameData(DimensionType dimension, Vector3i place) override;
  void SetMinigameData(DimensionType dimension, Vector3i place, const KitloCore::MinigameTileEntityData& data) override;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
  void OnAdded(ITileEntity& entity, bool wasLoaded) override;
  void OnRemoved(ITileEntity& entity, bool columnLeaves) override;  // the other half becomes single
  uint8_t RecordVersion() const override { return 1; }
  void Write(const ITileEntity& entity, ByteWriter& payload) const override;
  void Read(ITileEntity& entity, uint8_t version, ByteReader& payload) const override;

 private:
  Chest* FindPartner(const Chest& chest, Vector3i place, uint8_t decorId);  // a single chest that looks the same way
  static void Join(Chest& chest, Chest& other);
  void JoinAsBlockSays(Chest& chest, bool isNew);  // the variant of each half names the other one
};

}  // namespace Qel::Quarvo
