// The files of a furniture pack. Its folder bears its token and holds "manifest.json", the models with their pictures,
// and the picture of the pack. Any thread; two that save the same pack must not do so at once.
//
// What the game brings lies among its assets, and can only be read. It has the names of the player's language.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "content/packs/FurnitureBundle.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Quarvo {

struct FurnitureSerializeData {  // the files of a pack, in memory
  FurnitureBundleManifest Manifest;
  std::vector<uint8_t> DataBuffer, PreviewBuffer;

  // Writes the files, the manifest last: without one there is no pack. std::runtime_error: it could not be written.
  void Save() const;
  void Save(const PathHelper::Path& folder) const;  // into another folder than the pack's own
  // Reads the files. Nothing when there is no such pack, or one of its files is missing. Throws for a damaged manifest.
  static std::optional<FurnitureSerializeData> Load(const std::string& token);
  static std::optional<FurnitureSerializeData> Load(const PathHelper::Path& folder, const std::string& token);
};

// The folder with a pack's files, also for packs of the game. std::runtime_error: no pack can have that token.
PathHelper::Path FolderOfFurniturePack(const std::string& token);

namespace FurnitureBundleSerializerExtention {

inline constexpr int Version = 4;

// Makes the files of a pack, with a new manifest. The picture is that of the pack or, without one, the one that it was
// saved with. Throws std::runtime_error when there is none.
FurnitureSerializeData Serialize(FurnitureBundle& bundle);
std::vector<uint8_t> ToBytes(const FurnitureBundle& bundle);  // its data file, "bundle.bin"
// Reads a pack from its files. Throws RecordError for damaged ones, or those of a newer game.
FurnitureBundlePtr Deserialize(const FurnitureSerializeData& data);

// Reads a pack without its models, from the beginning of its data file. Null: there is no such pack.
FurnitureBundlePtr LoadHead(const std::string& token);

void SerializeMetaData(const FurnitureBundle& bundle, ByteWriter& out);
void DeserializeMetaData(FurnitureBundle& bundle, ByteReader& in);
void SerializeFurniture(const FurnitureBundle& bundle, ByteWriter& out);
void DeserializeFurniture(FurnitureBundle& bundle, ByteReader& in);
void SerializeSharedInfo(const ClientSharedFurnitureInfo& info, ByteWriter& out);
void DeserializeSharedInfo(ClientSharedFurnitureInfo& info, ByteReader& in);

}  // namespace FurnitureBundleSerializerExtention

// --- The packs that come with the game
namespace GameFurniture {

inline constexpr std::string_view Folder = "FurniturePacks";  // among the assets

const std::vector<std::string>& Tokens();  // in the order in which they are shown
bool IsToken(std::string_view token);
void Translate(FurnitureBundle& bundle);  // puts its names into the player's language. Main thread

}  // namespace GameFurniture

}  // namespace Qel::Quarvo
