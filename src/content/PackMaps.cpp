/*
 * Converts the records of pack map tables between XML attributes and typed fields, driven by the
 * list of named pointers that each record type returns from Fields(). Reading starts in AddItem,
 * which appends a record, looks up each attribute in that list and lets the type of the pointer
 * choose a Read overload. WritePackMap walks the same lists in the other direction through
 * Written. A type added to PackMapField therefore needs both a Read and a Written that fit it.
 */
#include "content/PackMaps.h"

#include <algorithm>
#include <pugixml.hpp>
#include <sstream>
#include <stdexcept>

#include "engine/base/Numbers.h"
#include "engine/scene/Template.h"

namespace Qel::Quarvo {
namespace {

using Engine::Rgba8;

void Read(std::string_view text, std::string& value) { value = text; }
void Read(std::string_view text, bool& value) { value = Engine::Fields::Flag(text); }
// The four parts stand for R, G, B and A in that order. Fractions are cut off by the casts, and
// each part has to fit 0 to 255.
void Read(std::string_view text, Rgba8& value) {
  const std::vector<float> parts = Engine::Fields::Numbers(text, 4, 4);
  value = {uint8_t(parts[0]), uint8_t(parts[1]), uint8_t(parts[2]), uint8_t(parts[3])};
}
// Takes the integer fields; strings, flags and colours prefer the plain overloads above. Text that
// gives no number throws instead of leaving the default in place.
template <class Number>
void Read(std::string_view text, Number& value) {
  const std::optional<Number> number = Engine::ReadNumber<Number>(text);
  if (!number) throw std::runtime_error("\"" + std::string(text) + "\" is no number for this field");
  value = *number;
}

std::string Written(const std::string& value) { return value; }
std::string Written(Rgba8 value) {
  std::string text;
  // Joins the parts with single spaces, so an opaque orange may become "255 128 0 255".
  for (int part : {value.R, value.G, value.B, value.A}) text += (text.empty() ? "" : " ") + std::to_string(part);
  return text;
}
// Also serves bool, which comes out as "1" or "0".
template <class Number>
std::string Written(Number value) {
  return std::to_string(value);
}

}  // namespace

// These names are the attribute names in the tables, and their order is the order of writing.
// Renaming one makes AddItem refuse tables that still use the old name.
PackMapFields SkinPackMapData::Fields() {
  return {{"Name", &Name},
          {"Id", &Id},
          {"Gender", &Gender},
          {"HairColor", &HairColor},
          {"TexturePath", &TexturePath},
          {"SpritePath", &SpritePath},
          {"ExportSpritePath", &ExportSpritePath},
          {"Version", &Version}};
}

PackMapFields SoundPackMapData::Fields() {
  return {{"Id", &Id},           {"ClipPath", &ClipPath}, {"ClipType", &ClipType},
          {"Version", &Version}, {"CloneId", &CloneId},   {"SortingIndex", &SortingIndex}};
}

PackMapFields BiomeMusicPackMapData::Fields() {
  return {{"Id", &Id},
          {"ClipPath", &ClipPath},
          {"BiomeId1", &BiomeId1},
          {"BiomeId2", &BiomeId2},
          {"BiomeId3", &BiomeId3},
          {"BiomeId4", &BiomeId4},
          {"Version", &Version},
          {"CloneId", &CloneId},
          {"SortingIndex", &SortingIndex}};
}

PackMapFields BackgroundMusicPackMapData::Fields() {
  return {{"Id", &Id},           {"ClipPath", &ClipPath}, {"EnabledForMinigames", &EnabledForMinigames},
          {"Version", &Version}, {"CloneId", &CloneId},   {"SortingIndex", &SortingIndex}};
}

// The field pointers lead into the record just appended, and the next AddRecord may move it, so
// the list must not outlive this call. Attributes that are absent leave the defaults of the
// record.
bool PackMapTable::AddItem(const Engine::TemplateNode& item) {
  if (item.Element != "Data") return false;
  const PackMapFields fields = AddRecord();
  for (const auto& [name, text] : item.Attributes) {
    const auto field = std::ranges::find(fields, std::string_view(name), &PackMapFields::value_type::first);
    if (field == fields.end()) throw std::runtime_error("A record has no field \"" + name + "\"");
    std::visit([&text](auto* value) { Read(text, *value); }, field->second);
  }
  return true;
}

void RegisterPackMaps() {
  Engine::RegisterComponent<SkinPackMap>("SkinPackMap");
  Engine::RegisterComponent<SoundPackMap>("SoundPackMap");
  Engine::RegisterComponent<BiomeMusicPackMap>("BiomeMusicPackMap");
  Engine::RegisterComponent<BackgroundMusicPackMap>("BackgroundMusicPackMap");
}

// The type serves as object name and component type alike, so it should be one of the names in
// RegisterPackMaps. The records behind the pointers must still be alive and unmoved.
std::string WritePackMap(const std::string& type, std::span<const PackMapFields> records) {
  pugi::xml_document document;
  pugi::xml_node object = document.append_child("Object");
  object.append_attribute("name") = type.c_str();
  pugi::xml_node table = object.append_child("Component");
  table.append_attribute("type") = type.c_str();
  for (const PackMapFields& fields : records) {
    pugi::xml_node data = table.append_child("Data");
    // Defaults are written too. The name is copied into a string because a string_view need not
    // end in a zero, which pugixml expects.
    for (const auto& [name, field] : fields)
      data.append_attribute(std::string(name).c_str()) =
          std::visit([](const auto* value) { return Written(*value); }, field).c_str();
  }
  std::ostringstream text;
  document.save(text, "  ", pugi::format_indent | pugi::format_no_declaration);
  return text.str();
}

}  // namespace Qel::Quarvo
