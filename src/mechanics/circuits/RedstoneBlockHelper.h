// Reads and writes the blocks of the loaded world for its circuits.
#pragma once

#include <vector>

#include "mechanics/circuits/IRedstoneBlockHelper.h"
#include "world/BlockChangedData.h"

namespace Qel::Quarvo {

// Lets circuits work on the real world through the interface. It stores nothing but the service
// locator and asks it for the world and other services on each call, so it follows their changes,
// and the locator must outlive it.
class IServiceLocator;

class RedstoneBlockHelper final : public IRedstoneBlockHelper {
 public:
  explicit RedstoneBlockHelper(IServiceLocator& container) : _container(container) {}

  ColumnState GetColumn(const Chunk2i& corner) const override;
  BlockData GetBlockData(DimensionType dimension, Vector3i worldPos) const override;
  // An edit from another column would land in this one, as only the low bits of x and z are used.
  void SetBlocks(const Chunk2i& corner, std::span<const Edit> edits) override;
  bool AreRailsConnected(DimensionType dimension, Vector3i worldPos, Vector3i step) const override;
  int ContainerLevel(DimensionType dimension, Vector3i worldPos, KitloCore::Direction face,
                     bool isDistant) const override;
  uint8_t Daylight(DimensionType dimension, Vector3i worldPos, bool isInverted) const override;

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
