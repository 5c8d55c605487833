/*
 * Defines the item record that stands for no item, and writes the generator's features as JSON
 * text.
 */
#include "kitlo/records/GeneratorData.h"
#include "kitlo/records/ItemData.h"

namespace Qel::KitloCore {

const ItemData ItemData::Undefined{
    .ItemId = KitloCore::ItemId::Void, .BackpackId = -1, .StackCount = -1, .Enchantments = std::nullopt};

std::string GeneratorData::PackJson() const {
  // Brings its own leading comma, so Version has to come first: {"Version":1,"UseDecorations":true
  // and so on.
  auto option = [](const char* name, bool on) { return ",\"" + std::string(name) + (on ? "\":true" : "\":false"); };
  return "{\"Version\":" + std::to_string(Version) + option("UseDecorations", UseDecorations) +
         option("UseDungeons", UseDungeons) + option("UseWaterLakes", UseWaterLakes) +
         option("UseLavaLakes", UseLavaLakes) + option("UseVillages", UseVillages) + "}";
}

}  // namespace Qel::KitloCore
