/*
 * Converts an entity's record to its buffer form and back through one shared list of fields, and
 * describes it as text.
 */
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

std::string EntityData::ToString() const {
  return "{ Id: " + KitloCore::ToString(Id) + ", _isNotEmpty: " + (IsEmpty() ? "False" : "True") + " }";
}

// Copies the fields that both forms of the record have.
static void Copy(const auto& from, auto& to) {
  // A field missing from this list keeps its default in the target, as Motion does after FromBuf.
  // New shared fields must be added here to survive the trip.
  to.PotionData = from.PotionData;
  to.AgeLove = from.AgeLove;
  to.Id = from.Id;
  to.Pos = from.Pos;
  to.Rotation = from.Rotation;
  to.HealF = from.HealF;
  to.AdditionalData = from.AdditionalData;
  to.StrData = from.StrData;
  to.SpawnType = from.SpawnType;
  to.Guid = from.Guid;
  to.Timestamp = from.Timestamp;
  to.PrefabVariant = from.PrefabVariant;
  to.Unread = from.Unread;
}

EntityDataBuf EntityData::ToBuf() const {
  EntityDataBuf buf;
  Copy(*this, buf);
  return buf;
}

EntityData EntityData::FromBuf(const EntityDataBuf& buf) {
  EntityData data;
  Copy(buf, data);
  return data;
}

}  // namespace Qel::Quarvo
