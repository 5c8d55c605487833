// Which features the terrain of a world was made with.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::KitloCore {

struct GeneratorData {
  int32_t Version = 0;
  bool UseDecorations = false, UseDungeons = false, UseWaterLakes = false, UseLavaLakes = false, UseVillages = false;

  static void Serialize(const GeneratorData& data, ByteWriter& out) { Fields(out, data); }
  static void Deserialize(ByteReader& in, GeneratorData& data) { Fields(in, data); }

  std::string PackJson() const;  // the options text of the terrain generator

  bool operator==(const GeneratorData&) const = default;

 private:
  static void Fields(auto& io, auto& d) {
    io(d.Version, d.UseDecorations, d.UseDungeons, d.UseWaterLakes, d.UseLavaLakes, d.UseVillages);
  }
};

}  // namespace Qel::KitloCore
