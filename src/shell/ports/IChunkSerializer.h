// Reads what older builds have saved of blocks. Main thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IServiceLocator;

class IChunkSerializer {
 public:
  virtual ~IChunkSerializer() = default;

  // Gives the block at that place the contents that an old record keeps for it. Throws RecordError when the record
  // breaks off before its end.
  virtual void DeserializeTileEntity(KitloCore::ByteReader record, KitloCore::DimensionType dimension,
                                     KitloCore::Vector3i worldPos, IServiceLocator& container) = 0;
};

}  // namespace Qel::Quarvo
