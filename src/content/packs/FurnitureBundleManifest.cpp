/*
 * Converts the manifest of a furniture pack to JSON and back, and finds the pack's files on disk.
 * Create fills it from a pack but leaves digests and sizes open, which UpdateCrcFromBytes sets
 * once the bytes exist; Save then writes it. Load goes through Parse, which is lenient about plain
 * values and strict about the two file entries, because their names become paths.
 */
#include "content/packs/FurnitureBundleManifest.h"

#include <nlohmann/json.hpp>
#include <stdexcept>

#include "content/packs/FurnitureBundle.h"
#include "content/packs/FurnitureBundleSerializerExtention.h"
#include "engine/platform/Files.h"
#include "helpers/io/Digest.h"

namespace Qel::Quarvo {
namespace {

using Json = nlohmann::ordered_json;

// Empty text is written as null. Read skips whatever is not a string, so null comes back as empty
// text.
Json FormOf(const std::string& text) { return text.empty() ? Json() : Json(text); }
Json FormOf(const CrcPathData& file) {
  return {{"Crc", FormOf(file.Crc)}, {"Path", FormOf(file.Path)}, {"Size", file.Size}};
}

std::string Quoted(const std::string& text) { return text.empty() ? "null" : '"' + text + '"'; }
// Numbers get quotation marks as well, so 4 is logged as "4". This form is for ToString; Print
// writes real numbers.
std::string Quoted(int32_t number) { return '"' + std::to_string(number) + '"'; }

// Reads one value of the manifest. A value that is missing, or of another type, keeps its default.
void Read(const Json& json, const char* name, std::string& value) {
  const auto found = json.find(name);
  if (found != json.end() && found->is_string()) value = found->get<std::string>();
}
void Read(const Json& json, const char* name, int32_t& value) {
  const auto found = json.find(name);
  // A number in quotes or one with a fraction does not count as an integer and leaves the default.
  if (found != json.end() && found->is_number_integer()) value = found->get<int32_t>();
}
void Read(const Json& json, const char* name, CrcPathData& value) {
  const auto found = json.find(name);
  // Other values may be missing, but a pack without its data or preview entry is refused.
  if (found == json.end() || !found->is_object()) throw std::runtime_error(std::string("a pack without ") + name);
  Read(*found, "Crc", value.Crc);
  Read(*found, "Path", value.Path);
  Read(*found, "Size", value.Size);
  // Later code appends this name to the pack's folder, so it has to stay inside it. The manifest's
  // own name is refused too: Save writes the manifest last and would overwrite that part.
  if (!PathHelper::IsPlainName(value.Path) || value.Path == FurnitureBundleManifest::BundleManifestFileName)
    throw std::runtime_error("a pack cannot have the file \"" + value.Path + "\"");
}

}  // namespace

void CrcPathData::UpdateCrcFromBytes(std::span<const uint8_t> content) {
  Crc = Sha256(content);
  Size = int32_t(content.size());
}

std::string CrcPathData::ToString() const {
  return "{ \"Crc\": " + Quoted(Crc) + ", \"Path\": " + Quoted(Path) + ", \"Size\": " + Quoted(Size) + " }";
}

// Count comes from the loaded models, so it is 0 for a pack from a list until the caller sets it.
// Crc and Size of both files stay at their defaults.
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

std::optional<FurnitureBundleManifest> FurnitureBundleManifest::Load(const std::string& token) {
  return Load(FolderOfFurniturePack(token), token);
}

std::optional<FurnitureBundleManifest> FurnitureBundleManifest::Load(const PathHelper::Path& folder,
                                                                     std::string token) {
  const auto text = Engine::Files::ReadText(folder / BundleManifestFileName);
  // A missing file and an empty one both mean that there is no pack; damaged text makes Parse
  // throw instead.
  if (!text || text->empty()) return {};
  return Parse(*text, std::move(token));
}

// The folder has to exist already; FurnitureSerializeData::Save creates it before it calls this.
void FurnitureBundleManifest::Save(const PathHelper::Path& folder) const {
  const std::string text = Print();
  const PathHelper::Path file = folder / BundleManifestFileName;
  if (!Engine::Files::Write(file, std::as_bytes(std::span(text)), true))
    throw std::runtime_error(file.string() + " cannot be written");
}

// Like the two below, throws if Token is not a plain name, as FolderOfFurniturePack checks it each
// time.
PathHelper::Path FurnitureBundleManifest::DataFilePath() const { return FolderOfFurniturePack(Token) / Data.Path; }
PathHelper::Path FurnitureBundleManifest::PreviewFilePath() const {
  return FolderOfFurniturePack(Token) / Preview.Path;
}
PathHelper::Path FurnitureBundleManifest::ManifestFilePath() const {
  return FolderOfFurniturePack(Token) / BundleManifestFileName;
}

std::string FurnitureBundleManifest::ToString() const {
  return "{ \"Token\": " + Quoted(Token) + ", \"Author\": " + Quoted(Author) +
         ", \"BuildVersion\": " + Quoted(BuildVersion) + ", \"BundleVersion\": " + Quoted(BundleVersion) +
         ", \"Count\": " + Quoted(Count) + ", \"Data\": " + Data.ToString() + ", \"Preview\": " + Preview.ToString() +
         " }";
}

std::string FurnitureBundleManifest::Print() const {
  const Json json{{"Token", FormOf(Token)},         {"Author", FormOf(Author)}, {"BuildVersion", BuildVersion},
                  {"BundleVersion", BundleVersion}, {"Count", Count},           {"Data", FormOf(Data)},
                  {"Preview", FormOf(Preview)}};
  // With "replace", bytes that are not valid UTF-8 become replacement characters; by default dump
  // would throw on them, and a badly encoded name would stop the saving.
  return json.dump(2, ' ', false, Json::error_handler_t::replace);
}

FurnitureBundleManifest FurnitureBundleManifest::Parse(std::string_view text, std::string token) {
  const Json json = Json::parse(text);
  if (!json.is_object()) throw std::runtime_error("no manifest of a pack");
  // The token comes from the caller, and one in the text is not read. A folder that was copied
  // under a new name is thus a pack of its own.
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
