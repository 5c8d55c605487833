/*
 * Turns models, pictures and the list of numbers into files and back. LoadIds comes first: it lets
 * SaveRounds recover the folder, reads whichever form of the list is there and, if that is
 * damaged, rebuilds it from file names; LoadInfo and LoadIcon then work by number. Old formats are
 * written in the new form before their files are deleted, so a failed write leaves the old ones.
 * SaveModels commits models and list as one round without waiting for the disk, and Flush does the
 * waiting later. The other serializer reads models from the game's resources and refuses to save.
 */
#include "furniture/FurnitureSerializer.h"

#include <algorithm>
#include <charconv>
#include <nlohmann/json.hpp>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/LegacyFurnitureBlocks.h"
#include "persistence/SaveRounds.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
using Core::DebugQel::LogWarning;
using KitloCore::ByteReader;
using KitloCore::ByteWriter;
using KitloCore::RecordError;

namespace {

using Path = PathHelper::Path;

std::span<const uint8_t> ToBytes(std::span<const std::byte> data) {
  return {reinterpret_cast<const uint8_t*>(data.data()), data.size()};
}

// The folder is made first, since a world without furniture may have none. A failure of either
// step becomes an exception, so no caller can miss it.
void WriteOrThrow(const Path& file, std::span<const uint8_t> bytes) {
  if (!Files::CreateFolder(file.parent_path()) || !Files::Write(file, std::as_bytes(bytes)))
    throw std::runtime_error(file.string() + " cannot be written");
}

// The bytes 3, 7, 8, 9 give the numbers 7, 8 and 9.
std::vector<uint8_t> ReadShortList(std::span<const std::byte> file) {  // a byte for the count, then the numbers
  ByteReader in(ToBytes(file));
  const auto ids = in.ReadBytes(in.Read<uint8_t>());
  return {ids.begin(), ids.end()};
}

// Keeps the first of equal numbers and the order: {4, 2, 4} becomes {4, 2}. A repeated number
// would otherwise give the manager two items for one model.
void DropRepeated(std::vector<uint8_t>& ids) {
  std::vector<uint8_t> once;
  for (uint8_t id : ids)
    if (std::ranges::find(once, id) == once.end()) once.push_back(id);
  ids = std::move(once);
}

}  // namespace

std::optional<Engine::Bitmap> DecodeFurniturePicture(std::span<const std::byte> png) {
  constexpr size_t SIZES = 16;  // where a PNG file tells its width and height
  constexpr uint32_t MOST = 1024;
  // Width and height take 4 bytes each, so 24 bytes must be there before they are read. 0x89 is
  // the first byte of every PNG file.
  if (png.size() < SIZES + 8 || png[0] != std::byte(0x89)) return {};
  ByteReader sizes(ToBytes(png).subspan(SIZES));
  // Checked before decoding, because a small file can announce a huge picture and decoding would
  // reserve memory for it. The two reads follow each other: first the width, then the height.
  if (sizes.Read<uint32_t>() > MOST || sizes.Read<uint32_t>() > MOST) return {};
  return Engine::Bitmap::Decode(png);
}

// --- The list

std::vector<uint8_t> FurnitureCommonDataSerializer::Pack(const Ids& ids) {
  // The 5 extra bytes are one for the version and four for the count, so three numbers take 8
  // bytes.
  ByteWriter out(ids.size() + 5);
  out(Version, int32_t(ids.size()));
  out.WriteBytes(ids);
  return out.Take();
}

void FurnitureCommonDataSerializer::Serialize(const Ids& ids) const { WriteOrThrow(DataPath(), Pack(ids)); }

FurnitureCommonDataSerializer::Ids FurnitureCommonDataSerializer::Deserialize() const {
  Ids ids;
  // The older forms are tried first and the search stops at the first list found. If there is none
  // at all, ids stays empty, as in a new world, and nothing is thrown.
  if (!LoadLegacyTextData(ids) && !LoadLegacyBinaryData(ids)) LoadData(ids);
  DropRepeated(ids);
  return ids;
}

namespace {

// Reads a list with `read`, which may throw; one that makes no sense is set aside.
template <class Read>
bool LoadList(const Path& file, Read read) {
  // False means only that there is no such file, so that Deserialize tries the next form. A file
  // that is there but damaged throws instead.
  if (!Files::Exists(file)) return false;
  try {
    const auto data = Files::Read(file);
    if (!data) throw std::runtime_error("it cannot be read");
    read(*data);
    return true;
  } catch (const std::exception& error) {
    // Under its new name the damaged file is not found at the next start. The exception then makes
    // LoadIds rebuild the list.
    Files::Move(file, file.string() + ".bak.error");
    throw std::runtime_error(file.string() + ": " + error.what());
  }
}

}  // namespace

bool FurnitureCommonDataSerializer::LoadLegacyTextData(Ids& ids) const {
  if (!LoadList(LegacyTextDataPath(), [&](const Engine::Bytes& data) {
        const auto text = ToBytes(data);
        for (const nlohmann::json& id : nlohmann::json::parse(text.begin(), text.end())) {
          const auto number = id.get<double>();  // every number of JSON fits into it, also 9e9
          // Checked as a double, before the cast, because converting a value that does not fit
          // into uint8_t is undefined. 255 passes; -1 and 9e9 throw.
          if (!(number >= 0 && number <= 255)) throw RecordError("a number above 255");
          ids.push_back(uint8_t(number));
        }
      }))
    return false;
  Serialize(ids);  // before the old list goes
  Files::DeleteTree(LegacyTextDataPath());
  return true;
}

bool FurnitureCommonDataSerializer::LoadLegacyBinaryData(Ids& ids) const {
  if (!LoadList(LegacyBinaryDataPath(), [&](const Engine::Bytes& data) { ids = ReadShortList(data); })) return false;
  // If this throws, the old list is still there and can be read at the next start.
  Serialize(ids);
  Files::DeleteTree(LegacyBinaryDataPath());
  return true;
}

bool FurnitureCommonDataSerializer::LoadData(Ids& ids) const {
  return LoadList(DataPath(), [&](const Engine::Bytes& data) {
    ByteReader in(ToBytes(data));
    in.Skip(1);  // the version
    const auto read = in.ReadBytes(in.ReadCount(1));
    ids.assign(read.begin(), read.end());
  });
}

// --- The folder of a world

FurnitureSerializer::FurnitureSerializer(Path savePath)
    : _savePath(std::move(savePath)), _commonDataSerializer(_savePath) {}

namespace {

std::vector<uint8_t> RecordOf(const FurnitureInfo& info) {
  ByteWriter out(info.Size());
  info.Serialize(out);
  return out.Take();
}

// Writes without waiting for the disk, so that the main thread goes on. A worker flushes the files right after.
class QuickDisk final : public SaveDisk {
  // Passes false whatever the caller asked for in the last argument.
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool) override {
    return SaveDisk::Write(file, bytes, false);
  }
  // Reports success without doing anything; FurnitureSerializer::Flush does the real work with a
  // plain SaveDisk.
  bool Flush(const Path&, std::span<const std::string>) override { return true; }
};

}  // namespace

void FurnitureSerializer::SaveInfo(const FurnitureInfo& info) {
  WriteOrThrow(GetFurnitureInfoPath(info.Id), RecordOf(info));
}

void FurnitureSerializer::SaveIcon(int id, const Engine::Bitmap& icon) { SaveIcon(id, ToBytes(icon.EncodePng())); }
void FurnitureSerializer::SaveIcon(int id, std::span<const uint8_t> png) { WriteOrThrow(GetIconPath(id), png); }

void FurnitureSerializer::SaveModels(std::span<const NewFurniture> models, const Ids& ids) {
  // Without models only the list changes, and a single file needs no round.
  if (models.empty()) return SaveIds(ids);
  std::vector<RoundFile> files;
  for (const NewFurniture& model : models) {
    const int id = model.Info.Id;
    // The functions refer to the caller's models instead of copying them. That holds because
    // Commit is called before this method returns. The names are relative to _savePath.
    files.push_back({GetFurnitureInfoPath(id).filename(), [&model] { return RecordOf(model.Info); }});
    files.push_back({GetIconPath(id).filename(), [&model] { return model.Icon; }});
  }
  // The list belongs to the same round, so it cannot name a model whose files were not saved. One
  // model makes a round of three files.
  files.push_back({_commonDataSerializer.DataPath().filename(), [&] { return _commonDataSerializer.Pack(ids); }});
  QuickDisk disk;
  if (!Files::CreateFolder(_savePath) || !SaveRounds::Commit(_savePath, files, disk))
    throw std::runtime_error(_savePath.string() + " cannot be written");
}

void FurnitureSerializer::Flush(const Ids& ids) const {
  // The list is flushed even when ids is empty. Only paths that never change are used here, so a
  // worker can run this beside the main thread.
  std::vector<std::string> names{_commonDataSerializer.DataPath().filename()};
  for (uint8_t id : ids)
    for (const Path& file : {GetFurnitureInfoPath(id), GetIconPath(id)}) names.push_back(file.filename());
  SaveDisk().Flush(_savePath, names);
}

FurnitureSerializer::Ids FurnitureSerializer::LoadIds() {
  QuickDisk disk;
  // Has to come before the list is read, since the last save may have been interrupted.
  SaveRounds::Recover(_savePath, disk);
  try {
    return _commonDataSerializer.Deserialize();
  } catch (const std::exception& error) {
    LogWarning("The list of furniture is made anew: " + std::string(error.what()));
  }
  // Reached only when the list was damaged. If the new one cannot be saved, the numbers found are
  // still returned and the world loads with them.
  Ids ids = FindIds();
  try {
    SaveIds(ids);
  } catch (const std::exception& error) {  // it is written again with the next model
    LogWarning(error.what());
  }
  return ids;
}

FurnitureSerializer::Ids FurnitureSerializer::FindIds() const {
  Ids ids;
  for (const char* pattern : {"*.fi", "*.json"})
    for (const std::string& name : Files::List(_savePath, pattern)) {
      uint8_t id = 0;
      // The part before the first dot has to be a whole number from 0 to 255. "12.fi" gives 12,
      // while "300.fi" overflows the byte, "7x.fi" stops early and "list.json" has no digits;
      // these are passed over.
      const char* end = name.data() + name.find('.');
      const auto number = std::from_chars(name.data(), end, id);
      if (number.ec == std::errc() && number.ptr == end) ids.push_back(id);
    }
  std::ranges::sort(ids);
  // A number that has both a .fi and a .json file was found twice.
  DropRepeated(ids);
  return ids;
}

std::unique_ptr<FurnitureInfo> FurnitureSerializer::LoadInfo(int id) {
  // The old format is tried only if the .fi file cannot be read at all. One with damaged contents
  // gives null and stays where it is.
  if (auto file = Files::Read(GetFurnitureInfoPath(id))) {
    try {
      auto info = std::make_unique<FurnitureInfo>();
      ByteReader in(ToBytes(*file));
      info->Deserialize(in);
      return info;
    } catch (const std::exception& error) {
      LogWarning(GetFurnitureInfoPath(id).string() + ": " + error.what());
      return nullptr;
    }
  }
  return LoadLegacyInfo(id);
}

namespace {

FurnitureInfo ReadLegacyInfo(const std::string& text, int id) {
  const auto json = nlohmann::json::parse(text);
  // A missing field counts as 0, but one of a wrong type makes value() throw, which LoadLegacyInfo
  // catches.
  auto number = [](const nlohmann::json& object, const char* name) { return object.value(name, 0); };
  // More lenient than number: a field that is missing, null or not a string gives an empty word.
  auto word = [&](const char* name) {
    const auto found = json.find(name);
    return found != json.end() && found->is_string() ? found->get<std::string>() : std::string();
  };
  FurnitureInfo info;
  info.Id = id;
  info.Name = word("Name");
  info.BoxSize = number(json, "BoxSize");
  const auto size = json.value("Dimensions", nlohmann::json::object());
  info.Dimensions = {number(size, "x"), number(size, "y"), number(size, "z")};
  const auto offset = json.value("Offset", nlohmann::json::object());
  info.Offset = {number(offset, "x"), number(offset, "z")};
  info.Angle = number(json, "Angle");
  info.Flip = json.value("Flip", false);
  info.BackpackId = number(json, "BackpackId");
  info.BundleToken = word("BundleToken");
  info.BundleIndex = number(json, "BundleIndex");
  info.SharedType = KitloCore::FurnitureSortType(number(json, "SharedType"));
  return info;
}

}  // namespace

// Reads a model of the oldest worlds, which has a text and a file with its blocks, and writes it anew. If its blocks
// cannot be read, it comes without them, and both files stay.
std::unique_ptr<FurnitureInfo> FurnitureSerializer::LoadLegacyInfo(int id) {
  const auto text = Files::ReadText(GetInfoPath(id));
  if (!text) return nullptr;
  // Declared outside the try block, so that what was read before an error is still returned. If
  // the text itself is bad, this stays null.
  std::unique_ptr<FurnitureInfo> info;
  try {
    info = std::make_unique<FurnitureInfo>(ReadLegacyInfo(*text, id));
    const auto blocks = Files::Read(GetBlocksPath(id));
    if (!blocks) throw std::runtime_error("its blocks are not there");
    // The blocks go into a copy, so a failure in the steps below cannot leave info with blocks
    // that were not checked.
    FurnitureInfo whole = *info;
    whole.BlockDatas = ReadLegacyFurnitureBlocks(ToBytes(*blocks));
    const std::vector<uint8_t> record = RecordOf(whole);
    ByteReader in(record);
    whole.Deserialize(in);  // Deserialize also checks the old blocks
    *info = std::move(whole);
    // If this throws, the old files stay, but info is already whole and is returned with its
    // blocks.
    SaveInfo(*info);
    for (const Path& old : {GetInfoPath(id), GetBlocksPath(id)}) Files::DeleteTree(old);
  } catch (const std::exception& error) {
    LogWarning(GetInfoPath(id).string() + ": " + error.what());
  }
  return info;
}

// A missing file and one that is no usable picture give the same empty result, for which the
// manager shows the crate.
std::optional<Engine::Bitmap> FurnitureSerializer::LoadIcon(int id) const {
  const auto file = Files::Read(GetIconPath(id));
  return file ? DecodeFurniturePicture(*file) : std::nullopt;
}

// --- The game's own resources

void EditorsFurnitureSerializer::Refuse() { throw std::logic_error("not implemented"); }

// A missing list means no models, not an error. The format is that of the old list.bin of a world.
EditorsFurnitureSerializer::Ids EditorsFurnitureSerializer::LoadIds() {
  const auto file = Engine::Resources::ReadFile(std::string(Path) + "/list.bin");
  return file.empty() ? Ids() : ReadShortList(file);
}

std::unique_ptr<FurnitureInfo> EditorsFurnitureSerializer::LoadInfo(int id) {
  const auto file = Engine::Resources::ReadFile(std::string(Path) + "/" + std::to_string(id) + ".fi");
  auto info = std::make_unique<FurnitureInfo>();
  ByteReader in(ToBytes(file));
  info->Deserialize(in);
  return info;
}

std::optional<Engine::Bitmap> EditorsFurnitureSerializer::LoadIcon(int id) const {
  return DecodeFurniturePicture(Engine::Resources::ReadFile(GetIconPath(id).string()));
}

// Within this class, Path alone is the constant with the folder, which hides the type of that
// name; hence the qualified return type. The result names a resource, not a file in the folder of
// a world.
IFurnitureSerializer::Path EditorsFurnitureSerializer::GetIconPath(int id) const {
  return IFurnitureSerializer::Path(Path) / (std::to_string(id) + ".png");
}

}  // namespace Qel::Quarvo
