// How one entity becomes a record: a part that all kinds have in common, then what its own kind adds. Serializers keep
// nothing between records; any thread.
#pragma once

#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

class IEntitySerializer {
 public:
  virtual ~IEntitySerializer() = default;
  virtual void Serialize(ByteWriter& out, const EntityData& entity) const = 0;
  virtual void Deserialize(ByteReader& in, std::vector<EntityData>& entities) const = 0;  // appends it
};

class BaseSafeEntitySerializer : public IEntitySerializer {
 public:
  void Serialize(ByteWriter& out, const EntityData& entity) const override;
  void Deserialize(ByteReader& in, std::vector<EntityData>& entities) const override;

 protected:
  virtual uint8_t GetVersion() const = 0;
  virtual void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const = 0;
  virtual void DeserializeSpecificData(ByteReader& in, uint8_t version, EntityData& entity) const = 0;
};

// The serializer of kinds that add nothing, and of those without a serializer: what these add stays as it came.
class SafeGeneralEntitySerializer final : public BaseSafeEntitySerializer {
 protected:
  uint8_t GetVersion() const override { return 1; }
  void SerializeSpecificData(ByteWriter& out, const EntityData& entity) const override;
  void DeserializeSpecificData(ByteReader& in, uint8_t version, EntityData& entity) const override;
};

}  // namespace Qel::Quarvo
