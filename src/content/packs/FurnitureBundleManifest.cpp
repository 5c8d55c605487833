#include "content/packs/FurnitureBundleManifest.h"

#include <nlohmann/json.hpp>
#include <stdexcept>

#include "content/packs/FurnitureBundle.h"
#include "helpers/io/Digest.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {
namespace {

using Json = nlohmann::ordered_json;

Json FormOf(const std::string& text) { return text.empty() ? Json() : Json(text); }
Json FormOf(const CrcPathData& file) {
  return {{"Crc", FormOf(file.Crc)}, {"Path", FormOf(file.Path)}, {"Size", file.Size}};
}

// Reads one value of the manifest. A value that is missing, or of another type, keeps its default.
void Read(const Json& json, const char* name, std::string& value) {
  const auto found = json.find(name);
  if (found != json.end() && found->is_string()) value = found->get<std::string>();
}
void Read(const Json& json, const char* name, int32_t& value) {
  const auto found = json.find(name);
  if (found != json.end() && found->is_number_integer()) value = found->get<int32_t>();
}
void Read(const Json& json, const char* name, CrcPathData& value) {
  const auto found = json.find(name);
  if (found == json.end() || !found->is_object()) throw std::runtime_error(std::string("a pack without ") + name);
  Read(*found, "Crc", value.Crc);
  Read(*found, "Path", value.Path);
  Read(*found, "Size", value.Size);
  if (!PathHelper::IsPlainName(value.Path) || value.Path == FurnitureBundleManifest::BundleManifestFileName)
    throw std::runtime_error("a pack cannot have the file \"" + value.Path + "\"");
}

}  // namespace

void CrcPathData::UpdateCrcFromBytes(std::span<const uint8_t> content) {
  Crc = Sha256(content);
  Size = int32_t(content.size());
}

FurnitureBundleManifest FurnitureBundleManifest::Create(const FurnitureBundle& bundle) {
  constexpr int BUILD_VERSION = 4;
  return {.Token = bundle.Token(),
          .Author = bundle.SharedInfo.OwnerPublicKey,
          .BuildVersion = BUILD_VERSION,
          .BundleVersion = bundle.BundleVersion,
          .Count = int32_t(bundle.Furniture.size()),
          .Data = {.Path = std::string(BundleDataFilePath)},
          .Preview = {.Path = std::string(BundlePreviewFilePath)}};
}

std::string FurnitureBundleManifest::Print() const {
  const Json json{{"Token", FormOf(Token)},         {"Author", FormOf(Author)}, {"BuildVersion", BuildVersion},
                  {"BundleVersion", BundleVersion}, {"Count", Count},           {"Data", FormOf(Data)},
                  {"Preview", FormOf(Preview)}};
  return json.dump(2, ' ', false, Json::error_handler_t::replace);
}

FurnitureBundleManifest FurnitureBundleManifest::Parse(std::string_view text, std::string token) {
  const Json json = Json::parse(text);
  if (!json.is_object()) throw std::runtime_error("no manifest of a pack");
  FurnitureBundleManifest manifest{.Token = std::move(token)};
  Read(json, "Author", manifest.Author);
  Read(json, "BuildVersion", manifest.BuildVersion);
  Read(json, "BundleVersion", manifest.BundleVersion);
  Read(json, "Count", manifest.Count);
  Read(json, "Data", manifest.Data);
  Read(json, "Preview", manifest.Preview);
  return manifest;
}

}  // namespace Qel::Quarvo
