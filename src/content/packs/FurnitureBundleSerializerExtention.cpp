/*
 * Reads and writes furniture packs as a folder of three files: the data, the picture and the
 * manifest. Serialize turns a pack into buffers and FurnitureSerializeData::Save puts them on
 * disk; Load and Deserialize go the other way, and LoadHead reads just enough for a list. The data
 * file starts with a versioned head, followed by the models and then their pictures, and readers
 * and writers must agree on that order field by field. The last part handles the packs that come
 * with the game, which are found by a word list and cannot be saved.
 */
#include "content/packs/FurnitureBundleSerializerExtention.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "content/transfer/PutInPlace.h"
#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {
namespace {

using Bytes = std::vector<uint8_t>;
using KitloCore::FurnitureSortType;
using PathHelper::Path;

Bytes AsBytes(std::span<const std::byte> data) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(data.data());
  return {bytes, bytes + data.size()};
}

// The bytes of one file of a pack. Empty: the file is missing.
Bytes ReadPart(const Path& folder, std::string_view name) {
  const auto file = Engine::Files::Read(folder / name);
  // The size is asked for after reading, so a file that changed in length meanwhile is noticed.
  if (file && Engine::Files::Size(folder / name) != int64_t(file->size()))  // somebody writes it just now
    throw std::runtime_error("readCount != fileSize");
  return file ? AsBytes(*file) : Bytes();
}

// Names a pack after its folder, whatever its files say: else saving it could replace another pack.
void NameAfterFolder(FurnitureBundle& bundle) {
  const std::string& token = bundle.Manifest.Token;
  // Digits alone mean a number of the service: "1204" is shared, while "kitchen" or a Guid with
  // letters or dashes is not.
  const bool isShared = std::ranges::all_of(token, [](char c) { return c >= '0' && c <= '9'; });
  // Token() returns LocalToken once UniqeId is empty, so this choice also decides which of the two
  // names the pack from now on.
  bundle.SharedInfo.UniqeId = isShared ? token : "";
  if (!isShared) {
    bundle.LocalToken = token;
    bundle.SharedInfo.SharingType = FurnitureSortType::None;
  }
  // Models know their pack and their place in it. Places are counted anew because reading may have
  // left some out: if records 0 and 2 were there, they become 0 and 1.
  for (size_t i = 0; i < bundle.Furniture.size(); ++i) {
    bundle.Furniture[i].BundleToken = token;
    bundle.Furniture[i].BundleIndex = int32_t(i);
  }
}

}  // namespace

// --- The files

Path FolderOfFurniturePack(const std::string& token) {
  // The token becomes a folder name, so it is checked before any path is built from it. Every path
  // made from a token here passes this check.
  if (!PathHelper::IsPlainName(token)) throw std::runtime_error("no pack can have the token \"" + token + "\"");
  return GameFurniture::IsToken(token) ? Engine::Paths::Assets() / GameFurniture::Folder / token
                                       : PathHelper::RootFurnitureBundlesDirectory() / token;
}

void FurnitureSerializeData::Save() const {
  if (GameFurniture::IsToken(Manifest.Token)) throw std::runtime_error("the packs of the game cannot be changed");
  // The new files take the place of the old ones in one move, so a program that is killed leaves no half of a pack.
  const Path target = FolderOfFurniturePack(Manifest.Token), folder = PathHelper::NewWorkPath("pack");
  try {
    Save(folder);
    PutInPlace(folder, target);
  } catch (const std::runtime_error&) {
    // The work folder goes away on failure as well as on success, and the caller still gets the
    // error.
    Engine::Files::DeleteTree(folder);
    throw;
  }
  Engine::Files::DeleteTree(folder);
}

void FurnitureSerializeData::Save(const Path& folder) const {
  const auto write = [&](std::string_view name, std::span<const std::byte> content) {
    if (!Engine::Files::Write(folder / name, content, true))
      throw std::runtime_error((folder / name).string() + " cannot be written");
  };
  if (!Engine::Files::CreateFolder(folder)) throw std::runtime_error(folder.string() + " cannot be made");
  write(Manifest.Data.Path, std::as_bytes(std::span(DataBuffer)));
  write(Manifest.Preview.Path, std::as_bytes(std::span(PreviewBuffer)));
  // Written last: a folder without a manifest counts as no pack, so an interrupted save is not
  // taken for a complete one.
  Manifest.Save(folder);
}

std::optional<FurnitureSerializeData> FurnitureSerializeData::Load(const std::string& token) {
  return Load(FolderOfFurniturePack(token), token);
}

std::optional<FurnitureSerializeData> FurnitureSerializeData::Load(const Path& folder, const std::string& token) {
  const auto manifest = FurnitureBundleManifest::Load(folder, token);
  if (!manifest) return {};
  FurnitureSerializeData data{*manifest, ReadPart(folder, manifest->Data.Path),
                              ReadPart(folder, manifest->Preview.Path)};
  // A missing or empty part makes the whole pack count as absent, with a warning. A manifest alone
  // is not enough for a pack.
  for (const auto& [part, content] :
       {std::pair(&manifest->Data, &data.DataBuffer), std::pair(&manifest->Preview, &data.PreviewBuffer)})
    if (content->empty()) {
      Core::DebugQel::LogWarning("The furniture pack " + token + " lacks " + part->Path + ": File size is 0");
      return {};
    }
  return data;
}

// --- A pack as bytes

namespace FurnitureBundleSerializerExtention {

std::vector<uint8_t> ToBytes(const FurnitureBundle& bundle) {
  ByteWriter out;
  // The head has to come first, because LoadHead reads the beginning of the file and nothing else
  // if it can.
  SerializeMetaData(bundle, out);
  SerializeFurniture(bundle, out);
  return out.Take();
}

// Makes the buffers to save and updates the pack's own manifest to match. The order of steps
// matters: the picture first, then its digest, then the data that contains a digest, then the
// digest of that data.
FurnitureSerializeData Serialize(FurnitureBundle& bundle) {
  FurnitureSerializeData data;
  if (bundle.Texture)
    data.PreviewBuffer = AsBytes(bundle.Texture->EncodePng());
  else if (!bundle.Manifest.Preview.Path.empty())
    data.PreviewBuffer = ReadPart(FolderOfFurniturePack(bundle.Token()), bundle.Manifest.Preview.Path);
  if (data.PreviewBuffer.empty()) throw std::runtime_error("the pack \"" + bundle.Name + "\" has no picture");

  // Taken before the manifest is replaced below, which would lose it. A new picture makes the old
  // digest void, so then nothing is kept.
  const std::string known = bundle.Texture ? "" : bundle.IconDigest();  // the digest that the service knows
  data.Manifest = FurnitureBundleManifest::Create(bundle);
  data.Manifest.Preview.UpdateCrcFromBytes(data.PreviewBuffer);
  bundle.Manifest = data.Manifest;
  // The two manifests may now differ on purpose. If the service knows "aa" and the file hashes to
  // "bb", the saved manifest says "bb", while the pack and the head of its data say "aa".
  if (!known.empty()) bundle.SetIconDigest(known);

  data.DataBuffer = ToBytes(bundle);
  data.Manifest.Data.UpdateCrcFromBytes(data.DataBuffer);
  // Copies the data entry alone; taking the whole manifest would overwrite the digest restored
  // above.
  bundle.Manifest.Data = data.Manifest.Data;
  return data;
}

FurnitureBundlePtr Deserialize(const FurnitureSerializeData& data) {
  auto bundle = std::make_shared<FurnitureBundle>();
  // Comes before the head is read, because the head's digest has to replace the one from the
  // manifest.
  bundle->ApplyManifest(data.Manifest);
  ByteReader in(data.DataBuffer);
  DeserializeMetaData(*bundle, in);
  if (in.Left() == 0) throw KitloCore::RecordError("File is corrupted. It contains only metadata");
  DeserializeFurniture(*bundle, in);
  // Counts the models that were really read, whatever number the manifest gives.
  bundle->Manifest.Count = int32_t(bundle->Furniture.size());
  NameAfterFolder(*bundle);
  return bundle;
}

// Loads a pack without models, for lists; Manifest.Count still tells their number, as it comes
// from the manifest. Returns null if there is no manifest.
FurnitureBundlePtr LoadHead(const std::string& token) {
  const Path folder = FolderOfFurniturePack(token);
  const auto manifest = FurnitureBundleManifest::Load(folder, token);
  if (!manifest) return nullptr;
  auto bundle = std::make_shared<FurnitureBundle>();
  bundle->ApplyManifest(*manifest);
  const auto read = [&](const Bytes& file) {
    ByteReader in(file);
    DeserializeMetaData(*bundle, in);
    NameAfterFolder(*bundle);
    return bundle;
  };
  constexpr size_t MOSTLY_ENOUGH = 4096;
  Bytes start(MOSTLY_ENOUGH);
  std::ifstream file(folder / manifest->Data.Path, std::ios::binary);
  file.read(reinterpret_cast<char*>(start.data()), std::streamsize(start.size()));
  // A file shorter than the buffer ends the read early, so the buffer is cut to what arrived: a
  // file of 300 bytes leaves 300, not 4096.
  start.resize(size_t(file.gcount()));
  try {
    return read(start);
  } catch (const KitloCore::RecordError&) {  // the head is longer than what was read, or damaged
    // Starts again from the first byte on the same pack, which is fine because each field is
    // overwritten. If the head is damaged, this second try throws to the caller.
    return read(ReadPart(folder, manifest->Data.Path));
  }
}

void SerializeMetaData(const FurnitureBundle& bundle, ByteWriter& out) {
  // The version goes first so that the reader knows which fields follow. A new field belongs at
  // the end of the head, with a higher Version and a matching check in DeserializeMetaData.
  out(int32_t(Version), bundle.BundleVersion, bundle.Name, bundle.IconDigest(), bundle.LocalToken);
  SerializeSharedInfo(bundle.SharedInfo, out);
  out(bundle.CreationTime, bundle.UploadedWithToken(), bundle.CanBeUploaded);
}

void DeserializeMetaData(FurnitureBundle& bundle, ByteReader& in) {
  const auto version = in.Read<int32_t>();
  in(bundle.BundleVersion, bundle.Name, bundle.Manifest.Preview.Crc, bundle.LocalToken);
  DeserializeSharedInfo(bundle.SharedInfo, in);
  // Older files lack the later fields, which keep their defaults. A file of version 2 has a
  // creation time, but no upload token, and CanBeUploaded stays false. Reading a field that is not
  // there would eat into the models behind the head.
  if (version >= 2) in(bundle.CreationTime);
  if (version >= 3) bundle.SetUploadedWithToken(in.Read<std::string>());
  if (version >= 4) in(bundle.CanBeUploaded);
}

void SerializeSharedInfo(const ClientSharedFurnitureInfo& info, ByteWriter& out) {
  out(info.UniqeId, info.Name, info.Url, info.Size, info.ServerIconDigest, info.Index, info.Likes, info.Downloads,
      info.ServerVersion, info.OwnerPublicKey, info.IsDownloaded, info.IsReviewed, info.NeedReview,
      KitloCore::ToString(info.SharingType));
}

void DeserializeSharedInfo(ClientSharedFurnitureInfo& info, ByteReader& in) {
  // Clears what an earlier, broken-off attempt may have left, as when LoadHead reads twice.
  info = {};
  in(info.UniqeId, info.Name, info.Url, info.Size, info.ServerIconDigest, info.Index, info.Likes, info.Downloads,
     info.ServerVersion, info.OwnerPublicKey, info.IsDownloaded, info.IsReviewed, info.NeedReview);
  info.SharingType = KitloCore::FromName<FurnitureSortType>(in.Read<std::string>()).value_or(FurnitureSortType::None);
}

void SerializeFurniture(const FurnitureBundle& bundle, ByteWriter& out) {
  // The file has one count for models and pictures together, so unequal numbers could not be read
  // back.
  if (bundle.IconsBytes.size() != bundle.Furniture.size())
    throw std::runtime_error("the pack \"" + bundle.Name + "\" has not one picture for each model");
  out(int32_t(bundle.Furniture.size()));
  for (size_t i = 0; i < bundle.Furniture.size(); ++i) {
    // A copy, since the pack is const. Token and index are set before Size() is asked, because the
    // length written has to fit the record that follows.
    FurnitureInfo model = bundle.Furniture[i];
    model.BundleToken = bundle.Token();
    model.BundleIndex = int32_t(i);
    out(int32_t(model.Size()));
    model.Serialize(out);
  }
  for (const Bytes& icon : bundle.IconsBytes) {
    out(int32_t(icon.size()));
    out.WriteBytes(icon);
  }
}

// Reads models and their pictures. A picture without a model is left out: it would shift all that follow.
void DeserializeFurniture(FurnitureBundle& bundle, ByteReader& in) {
  bundle.Furniture.clear();
  bundle.IconsBytes.clear();
  // Each model takes at least two lengths, its own and that of its picture, hence 8 bytes as the
  // smallest size of an entry.
  const size_t count = in.ReadCount(2 * sizeof(int32_t));
  std::vector<bool> isThere(count);
  for (size_t i = 0; i < count; ++i) {
    const auto length = in.Read<int32_t>();
    isThere[i] = length > 0;
    if (isThere[i]) {
      // The model reads from a part of its own, so it cannot run on into the next record.
      ByteReader record = in.ReadPart(size_t(length));
      bundle.Furniture.emplace_back().Deserialize(record);
    }
  }
  for (size_t i = 0; i < count; ++i) {
    const auto icon = in.ReadBytes(size_t(std::max(in.Read<int32_t>(), 0)));
    // The picture is read even if its model is missing, or the next length would be taken from the
    // wrong place. With model lengths 40, 0 and 52, pictures 0 and 2 are kept and line up with the
    // two models.
    if (isThere[i]) bundle.IconsBytes.emplace_back(icon.begin(), icon.end());
  }
}

}  // namespace FurnitureBundleSerializerExtention

// --- The packs that come with the game

namespace GameFurniture {

const std::vector<std::string>& Tokens() {
  // The list is read at the first call and kept until the program ends. FolderOfFurniturePack
  // needs it for each pack, so reading it every time would be costly.
  static const std::vector<std::string> tokens = [] {
    const Bytes list = AsBytes(Engine::Resources::ReadFile(std::string(Folder) + "/list.txt"));
    std::vector<std::string> names;
    for (std::string_view name : Engine::Words({reinterpret_cast<const char*>(list.data()), list.size()}))
      names.emplace_back(name);
    return names;
  }();
  return tokens;
}

bool IsToken(std::string_view token) { return std::ranges::find(Tokens(), token) != Tokens().end(); }

// Replaces the names of the pack and its models by those in the player's language. A name is
// itself the key to its translation and gets overwritten, so the pack should still have its
// untranslated names.
void Translate(FurnitureBundle& bundle) {
  using Names = std::map<std::string, std::string, std::less<>>;
  // Filled language by language when first needed, and shared by all calls without a lock, so
  // calls must not overlap.
  static std::map<KitloCore::SystemLanguage, Names> all;
  const auto namesIn = [](KitloCore::SystemLanguage language) -> const Names& {
    const auto [names, isNew] = all.try_emplace(language);
    if (!isNew) return names->second;
    const Bytes file =
        AsBytes(Engine::Resources::ReadFile(std::string(Folder) + "/" + KitloCore::ToString(language) + ".tsv"));
    std::istringstream lines(std::string(file.begin(), file.end()));
    for (std::string line; std::getline(lines, line);)
      if (const size_t tab = line.find('\t'); tab != line.npos)
        names->second[line.substr(0, tab)] = line.substr(tab + 1);
    return names->second;
  };
  const ILocalizationController* texts =
      IServiceLocator::Instance ? IServiceLocator::Instance->LocalizationController() : nullptr;
  const auto translate = [&](std::string& name) {
    for (KitloCore::SystemLanguage language :
         {texts ? texts->SystemLanguage() : KitloCore::SystemLanguage::English, KitloCore::SystemLanguage::English})
      if (const auto found = namesIn(language).find(name); found != namesIn(language).end()) {
        name = found->second;
        return;
      }
  };
  translate(bundle.Name);
  for (FurnitureInfo& model : bundle.Furniture) translate(model.Name);
}

}  // namespace GameFurniture

}  // namespace Qel::Quarvo
