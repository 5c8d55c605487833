// Making, comparing and emptying the records of entities, and the head that they had in the columns of older builds.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

struct EntityCfg {              // 18 bytes
  uint8_t Version = 1, Id = 0;  // of its kind: all are below 256
  Vector3i Pos;
  float Rotation = 0;  // degrees

  bool operator==(const EntityCfg&) const = default;
};

namespace EntityDataExtensions {

void Init(EntityData& data, EntityId id, Vector3i position, float rotation);
inline void Init(EntityData& data, EntityId id, const EntityCfg& cfg) { Init(data, id, cfg.Pos, cfg.Rotation); }
EntityData Random(EntityId id, Vector3i pos);               // with a random rotation
void Clear(EntityData& data);                               // keeps the fields that only some kinds have
bool Equals(const EntityData& one, const EntityData& two);  // the same in the same place, whatever has become of it

void Serialize_MC(const EntityCfg& cfg, ByteWriter& out);
EntityCfg Deserialize_MC(ByteReader& in);

}  // namespace EntityDataExtensions
}  // namespace Qel::Quarvo
