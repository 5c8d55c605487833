// The only way in which circuits read and write the world, so that they can run without one. Main thread.
#pragma once

#include <span>

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IRedstoneBlockHelper {
 public:
  struct ColumnState {
    bool HasLight = false;
    uint8_t Missing = 0;  // which of its eight neighbours are not loaded; a bit for each of Chunk::LINK_STEPS

    bool operator==(const ColumnState&) const = default;
  };
  struct Edit {
    Vector3i WorldPos;
    BlockData Old, New;
    bool IsDrawn = false;      // its mesh must be built again
    bool IsAnnounced = false;  // listeners of block changes are told
  };

  virtual ~IRedstoneBlockHelper() = default;

  virtual ColumnState GetColumn(const Chunk2i& corner) const = 0;
  virtual BlockData GetBlockData(DimensionType dimension, Vector3i worldPos) const = 0;  // Void where nothing is loaded
  virtual void SetBlocks(const Chunk2i& corner, std::span<const Edit> edits) = 0;        // all of one column

  virtual bool AreRailsConnected(DimensionType dimension, Vector3i worldPos, Vector3i step) const = 0;
  // What a comparator reads from the container there; -1: nothing. `face`: the comparator's input side; `isDistant`:
  // the container is two blocks away.
  virtual int ContainerLevel(DimensionType dimension, Vector3i worldPos, KitloCore::Direction face,
                             bool isDistant) const = 0;
  virtual uint8_t Daylight(DimensionType dimension, Vector3i worldPos, bool isInverted) const = 0;  // 0 to 15
};

}  // namespace Qel::Quarvo
