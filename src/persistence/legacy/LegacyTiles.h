// What lay in chests, burned in furnaces and stood on signs in older builds: a head (TileCfg), then what the kind adds.
// They are only read, and become records of today. Any thread.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "items/ItemRecord.h"
#include "kitlo/ItemsHolder.h"
#include "native/BlockData.h"
#include "shell/ports/IChunkSerializer.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::LegacyTiles {

// Reads the contents of the block that stands at `place` now, wherever the record says that it was. None: the block is
// of another kind, or of one that needs no record. RecordError when it breaks off before its end.
std::optional<TileEntityRecord> Read(ByteReader record, Vector3i place, Native::BlockData block);

std::shared_ptr<ItemsHolder<Item>> ReadLoad(ByteReader& record);  // of a cart with a chest or hopper
std::string ReadText(ByteReader& in);                             // after its length, in two bytes

class TileReader final : public IChunkSerializer {
 public:
  void DeserializeTileEntity(ByteReader record, DimensionType dimension, Vector3i worldPos,
                             IServiceLocator& container) override;
};

}  // namespace Qel::Quarvo::LegacyTiles
