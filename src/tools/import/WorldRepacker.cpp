#include "tools/import/WorldRepacker.h"

#include <algorithm>
#include <stdexcept>

#include "content/packs/PackController.h"
#include "engine/platform/Files.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"

namespace Qel::Quarvo::Converter {

namespace Files = Engine::Files;

namespace {

struct KnownPack {
  std::string_view Name;
  Vector3i Spawn;
};
constexpr KnownPack PACKS[] = {
    {"pack-40", {4, 70, 3}},       {"pack-46", {-479, 6, 92}},         {"pack-45", {987, 11, -60}},
    {"pack-44", {-45, 81, 88}},    {"pack-41", {705, 6, 106}},         {"pack-48", {10, 65, 0}},
    {"pack-49", {128, 60, -107}},  {"pack-42", {455, 4, -9}},          {"pack-47", {1, 107, 10}},
    {"pak-beta4", {155, 57, -225}}, {"pak-21", {42, 64, 63}},          {"pak-22", {-1, 28, 66}},
    {"pak-23", {8, 34, -199}},     {"pak-24", {-89, 89, 89}},          {"pak-25_rev2", {-118, 77, -879}},
    {"pak-26", {35, 27, 12}},      {"pak-27", {854, 23, -178}},        {"pak-28", {-202, 112, 617}},
    {"pak-29", {6, 98, 0}},        {"pack-51", {923, 85, 71}},         {"pak-31", {12, 88, 11}},
    {"pak-32", {-8, 95, -134}},    {"pak-33", {4, 73, 8}},             {"pak-34", {-282, 38, -95}},
    {"pak-35", {12, 67, 14}},      {"pak-36", {8, 51, 2}},
};

constexpr const char *RECORD = "level", *SECOND_RECORD = "level_buff", *FURNITURE = "dataf", *PACKED_WORLD = "3";

void Check(bool isDone, const std::filesystem::path& file) {
  if (!isDone) throw std::runtime_error(file.string() + " cannot be written.");
}

// The record of a world with another place to start, and without its players.
std::string RenewRecord(const std::filesystem::path& world, Vector3i spawn) {
  const std::shared_ptr<GameData> read = WorldHelper::ReadRecord(world);
  GameData& game = *read;
  game.WorldData.WorldSpawnPosition = spawn;
  game.ClearPlayers();
  Files::DeleteTree(world / SECOND_RECORD);
  const std::vector<uint8_t> record = WorldSerializer::Serialize(game);
  Check(Files::Write(world / RECORD, std::as_bytes(std::span(record))), world / RECORD);
  return game.WorldData.WorldName;
}

}  // namespace

std::filesystem::path WorldRepacker::GetDataFilePath(const Path& world, const std::string& pakFileName,
                                                     const std::string& fileName) {
  const bool isFurniture = pakFileName.starts_with(FURNITURE);
  return isFurniture ? world / PathHelper::GetFurnitureSavePath(1).filename() / fileName : world / fileName;
}

void WorldRepacker::Repack(const Path& pack, const Path& target, const Path& work) {
  const std::string name = pack.filename().string();
  const auto* known = std::ranges::find(PACKS, name, &KnownPack::Name);
  if (known == std::end(PACKS)) throw std::runtime_error("Nobody knows a pack of this name.");
  const Path world = work / "world", packed = work / name, furniture = GetDataFilePath(world, FURNITURE, "");
  Check(Files::DeleteTree(work) && Files::CreateFolder(furniture), work);
  PackHelper::Unpack(pack, [&](const std::string& part, const std::string& file) {
    return GetDataFilePath(world, part, file);
  });
  InfoData info;
  info.WorldName = RenewRecord(world, known->Spawn);
  info.PregenId = PACKED_WORLD;
  PackHelper::StartPack(packed);
  info.Size = PackHelper::PackFiles(world, packed, PackHelper::DATA);
  if (!Files::List(furniture).empty()) info.Size += PackHelper::PackFiles(furniture, packed, FURNITURE);
  for (const std::string& picture : Files::List(pack, "*.png")) {
    const auto bytes = Files::Read(pack / picture);
    Check(bytes && Files::Write(packed / picture, *bytes), packed / picture);
    if (picture == PackHelper::ICON) info.IconDigest = PackHelper::WriteIcon(packed, *bytes);
  }
  PackHelper::WriteInfo(packed, info);
  const Path place = target / name;
  if (std::filesystem::exists(place)) throw std::runtime_error(place.string() + " is there already.");
  const bool isDone = Files::CreateFolder(target) && Files::Copy(packed, place, false);
  if (!isDone) Files::DeleteTree(place);  // a pack that is not whole
  Check(isDone, place);
}

void WorldRepacker::Convert(const Path& pathToPacks, const Path& target, const Path& work,
                            const std::function<void(const std::string&)>& tell) {
  struct Cleaner {
    const Path& Folder;
    ~Cleaner() { Files::DeleteTree(Folder); }
  } const cleaner{work};
  for (const std::string& name : Files::List(pathToPacks)) {
    if (!std::filesystem::is_directory(pathToPacks / name)) continue;
    try {
      Repack(pathToPacks / name, target, work);
    } catch (const std::exception& error) {
      throw std::runtime_error(name + ": " + error.what());
    }
    tell(name);
  }
}

}  // namespace Qel::Quarvo::Converter
