#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

std::string EntityData::ToString() const {
  return "{ Id: " + KitloCore::ToString(Id) + ", _isNotEmpty: " + (IsEmpty() ? "False" : "True") + " }";
}

EntityDataBuf EntityData::ToBuf() const {
  return {.PotionData = PotionData,
          .AgeLove = AgeLove,
          .Id = Id,
          .Pos = Pos,
          .Rotation = Rotation,
          .HealF = HealF,
          .AdditionalData = AdditionalData,
          .StrData = StrData,
          .SpawnType = SpawnType,
          .Guid = Guid,
          .Timestamp = Timestamp,
          .PrefabVariant = PrefabVariant,
          .Unread = Unread};
}

EntityData EntityData::FromBuf(const EntityDataBuf& buf) {
  EntityData data;
  data.PotionData = buf.PotionData;
  data.AgeLove = buf.AgeLove;
  data.Id = buf.Id;
  data.Pos = buf.Pos;
  data.Rotation = buf.Rotation;
  data.HealF = buf.HealF;
  data.AdditionalData = buf.AdditionalData;
  data.StrData = buf.StrData;
  data.SpawnType = buf.SpawnType;
  data.Guid = buf.Guid;
  data.Timestamp = buf.Timestamp;
  data.PrefabVariant = buf.PrefabVariant;
  data.Unread = buf.Unread;
  return data;
}

}  // namespace Qel::Quarvo
