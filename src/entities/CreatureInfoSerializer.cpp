/*
 * Stores the records of a kind one after another, as a count followed by an edition and its
 * CreatureInfo each, and reads them back into a map.
 */
#include "entities/CreatureInfoSerializer.h"

namespace Qel::Quarvo::CreatureInfoSerializer {

std::vector<uint8_t> Serialize(const std::map<KitloCore::CloneId, CreatureInfo>& infos) {
  ByteWriter out;
  out.Write(int32_t(infos.size()));
  for (const auto& [edition, info] : infos) {
    out.Write(int16_t(edition));
    info.Serialize(out);
  }
  return out.Take();
}

std::map<int16_t, CreatureInfo> Deserialize(std::span<const uint8_t> bytes) {
  ByteReader in(bytes);
  std::map<int16_t, CreatureInfo> infos;
  // A count of 0 or less gives an empty map.
  for (auto left = in.Read<int32_t>(); left > 0; --left) {
    const auto edition = in.Read<int16_t>();
    // emplace doesn't overwrite, so a repeated edition is noticed here and refused.
    if (!infos.emplace(edition, CreatureInfo::Deserialize(in)).second)
      throw RecordError("there are two records of edition " + std::to_string(edition));
  }
  return infos;
}

}  // namespace Qel::Quarvo::CreatureInfoSerializer
