/*
 * Turns a plan into the bytes of its file and back, and finds the file that belongs to a name or
 * folder. ToBytes writes the metadata and then the packed blocks; FromBytes reads them in the same
 * order, so the two sides must change together. Deserialize picks the file, and Load tries the
 * present format before the oldest one. Sizes are checked before memory is taken for the blocks,
 * and blocks that no plan may hold become air. FromBytes reports failures as
 * BlueprintSerializeException, while a path that does not exist gives only a failed result.
 */
#include "blueprints/files/BlueprintSerializationExtentions.h"

#include <algorithm>
#include <cstring>

#include "blocks/BlockSet.h"
#include "blocks/Is.h"
#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/LegacyBlueprintSerializerExtentions.h"
#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "helpers/io/LZ4Helper.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "native/BlockDatas.h"
#include "persistence/records/SharedInfoSerializationExtensions.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

namespace {

std::string NameOf(bool value) { return value ? "True" : "False"; }
std::string NameOf(const std::filesystem::path& folder) { return folder.empty() ? "null" : folder.string(); }

}  // namespace

std::string BpSerializationResult::ToString() const {
  return "Success: " + NameOf(Success) + ", Path: '" + NameOf(Path) + "'";
}
std::string BpDeserializationResult::ToString() const {
  return "Success: " + NameOf(Success) + ", Legacy: " + NameOf(Legacy) + ", Path: '" + NameOf(Path) + "'";
}

namespace BlueprintSerializationExtentions {

namespace {

void SerializeMetaData(ByteWriter& out, const Blueprint& plan) {
  out(int32_t(Version), plan.Size, int32_t(plan.AdditionalData.size()));
  out.WriteBytes(plan.AdditionalData);
  // This is the length of everything before the record. DeserializeMetaData takes its own position
  // at the same spot and skips as many bytes, which fits only while the metadata stands at the
  // very start of the file.
  const size_t filler = out.Size();  // older programs expect this many more bytes after the record
  ClientSharedBlueprintInfo info = plan.SharedInfo;
  SharedInfoSerializationExtensions::ToByteArray(out, &info);
  out.WriteZeros(filler);
  out(plan.IconDigest, plan.Name(), plan.LocalId);
}

// Before version 3 the data of the online services stood in the plan's file itself.
void ReadInlineSharedInfo(ByteReader& in, ClientSharedBlueprintInfo& info) {
  // A number below 1 means that no data follow, and `info` stays as it is.
  if (in.Read<int32_t>() < 1) return;
  in(info.UniqeId, info.SharingType, info.IsDownloaded, info.IsReviewed, info.Downloads, info.Likes);
  in(info.Category, info.CategorySortingIndex, info.Free);
}

int DeserializeMetaData(ByteReader& in, Blueprint& plan) {
  const int version = in.Read<int32_t>();
  plan.Size = in.Read<Vector3i>();
  CheckSize(plan.Size);
  const auto contents = in.ReadBytes(in.ReadCount(1));
  plan.AdditionalData.assign(contents.begin(), contents.end());
  if (version <= 1) in.Skip(4);
  if (version <= 2) {
    ReadInlineSharedInfo(in, plan.SharedInfo);
  } else {
    const size_t filler = in.Position();
    plan.SharedInfo = SharedInfoSerializationExtensions::FromByteArray(in);
    in.Skip(filler);
  }
  in(plan.IconDigest);
  plan.LocalId.clear();
  // Before version 2 neither name nor id was stored. The empty LocalId makes BlueprintHelper give
  // the plan one, and the name stays what it was.
  if (version < 2) return version;
  plan.SetName(in.Read<std::string>());
  in(plan.LocalId);
  return version;
}

void ReadBlocks(ByteReader& in, Blueprint& plan) {
  constexpr size_t MOST_PACKED = 255;  // no packed byte can stand for more bytes than this
  const int64_t length = in.Read<int32_t>();
  const auto packed = std::as_bytes(in.ReadBytes(in.ReadCount(1)));
  // Refused before memory is taken for the blocks: 100 packed bytes can stand for 25500 bytes at
  // most, so a greater length must be false.
  if (length < 0 || length % int64_t(sizeof(BlockData)) != 0 || size_t(length) > packed.size() * MOST_PACKED)
    throw BlueprintSerializeException("The blocks of a plan cannot take " + std::to_string(length) + " bytes");
  const size_t count = size_t(length) / sizeof(BlockData),
               cells = size_t(plan.Size.x) * size_t(plan.Size.y) * size_t(plan.Size.z);
  if (count > cells) throw BlueprintSerializeException("A plan has more blocks than cells");
  plan.Items.resize(count);
  if (count > 0) LZ4Helper::DecodeBytes(packed, std::as_writable_bytes(std::span(plan.Items)));
  // A file may hold fewer blocks than the plan has cells: with the size 4, 3, 2 and 20 blocks, the
  // last 4 of the 24 cells become air. Afterwards Items has one block for each cell.
  plan.Items.resize(cells, BlockDatas::AirBlock);
  Clean(plan.Items);
}

}  // namespace

void CheckSize(Vector3i size) {
  constexpr int LONGEST = 255, HIGHEST = 128;
  // x and z go from 1 to 255 and y from 1 to 128, so a plan has at most 255 * 128 * 255 = 8323200
  // cells.
  if (std::min({size.x, size.y, size.z}) < 1 || std::max(size.x, size.z) > LONGEST || size.y > HIGHEST)
    throw BlueprintSerializeException("A plan cannot have the size " + size.ToString());
}

void Clean(std::vector<BlockData>& blocks) {
  using enum KitloCore::ItemId;
  // Compared by address: a block counts as unknown if GetBlock returns the very object that it
  // returns for Void.
  const Block* unknown = &BlockSet::GetBlock(Void, 0);
  for (BlockData& block : blocks)
    if (block.IsBlueprint() || Is::OneOf<Air, Void, Portal, Furniture>(block.ItemId()) ||
        &BlockSet::GetBlock(block.ItemId(), block.DecorId()) == unknown)
      block = BlockDatas::AirBlock;
}

// Writes Items as they are. A plan from the lists of BlueprintHelper has none, and its file would
// read back as nothing but air, so load the whole plan before saving it.
std::vector<uint8_t> ToBytes(const Blueprint& plan) {
  ByteWriter out(plan.Items.size() + 1024);
  SerializeMetaData(out, plan);
  const auto blocks = std::as_bytes(std::span(plan.Items));
  std::vector<std::byte> packed(LZ4Helper::Bound(blocks.size()));
  packed.resize(LZ4Helper::EncodeBytes(packed, blocks));
  out(int32_t(blocks.size()), int32_t(packed.size()));
  out.WriteBytes({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
  return out.Take();
}

int FromBytes(std::span<const uint8_t> file, Blueprint& plan) try {
  ByteReader in(file);
  const int version = DeserializeMetaData(in, plan);
  // Even a plan without blocks stores two lengths here, so a file that ends at this point is
  // damaged.
  if (in.Left() == 0) throw BlueprintSerializeException("File is corrupted. It contains only metadata");
  ReadBlocks(in, plan);
  if (in.Left() > 0) Core::DebugQel::LogError("Possible problems with deserialization. Deserialized bytes != length");
  return version;
} catch (const BlueprintSerializeException&) {
  throw;
} catch (const std::exception& failure) {
  // Other failures get the same type, because Load catches only that one before it tries the
  // oldest format.
  throw BlueprintSerializeException(failure.what());
}

BpSerializationResult Serialize(const Blueprint& plan, bool caching) { return Serialize(plan, plan.Uid(), caching); }

BpSerializationResult Serialize(const Blueprint& plan, std::string_view name, bool caching) {
  if (!PathHelper::IsPlainName(name)) {
    Core::DebugQel::LogError("A building plan cannot be kept as '" + std::string(name) + "'");
    return BpSerializationResult::Failed;
  }
  const auto file = BlueprintHelper::GetOrCreateBlueprintFilePath(name, false, caching);
  return file ? SerializeInternal(plan, *file) : BpSerializationResult::Failed;
}

BpSerializationResult SerializeInternal(const Blueprint& plan, const std::filesystem::path& file) {
  const std::vector<uint8_t> bytes = ToBytes(plan);
  if (!Engine::Files::Write(file, std::as_bytes(std::span(bytes)), true)) return BpSerializationResult::Failed;
  return {true, file.parent_path()};
}

namespace {

RawSerializationData ReadFile(const std::filesystem::path& file) {
  const auto bytes = Engine::Files::Read(file);
  if (!bytes) throw BlueprintSerializeException("It is not there");
  if (const int64_t size = Engine::Files::Size(file); size != int64_t(bytes->size()))  // somebody writes it just now
    throw BlueprintSerializeException(
        FillText("File size mismatch fileSize: {0} != nativeFileSize: {1}", {bytes->size(), size}));
  const auto* first = reinterpret_cast<const uint8_t*>(bytes->data());
  return {{first, first + bytes->size()}};
}

// Reads a plan from the bytes that it holds, or else from its file. Returns the file's version.
int DeserializeInternal(Blueprint& plan, const std::filesystem::path& file) {
  const std::shared_ptr<RawSerializationData> held = plan.RetiveRawSerializationData();
  // Held bytes are moved out, so they serve for one reading only. Clone relies on them, as it
  // passes no file.
  const RawSerializationData data = held ? std::move(*held) : ReadFile(file);
  try {
    return FromBytes(data.ByteArray, plan);
  } catch (const std::exception& failure) {
    Core::DebugQel::LogDebugError(
        FillText("Deserialization at {0} failed with error {1}", {file.string(), failure.what()}));
    throw;
  }
}

BpDeserializationResult Load(Blueprint& plan, const std::filesystem::path& file) {
  const std::filesystem::path folder = file.parent_path();
  // Kept from before the first attempt: a failed one can leave the plan half filled, and the
  // oldest format has to start afresh.
  const Blueprint empty = plan;
  if (file.extension() != PathHelper::LegacyBlueprintExtension) try {
      // Version 2 is below 3 and so counts as legacy; LoadBlueprint then writes the file anew,
      // unless saving is skipped.
      return {true, DeserializeInternal(plan, file) < Version, folder};
    } catch (const BlueprintSerializeException&) {
      // Some files with the new extension still have the oldest format, because they were only renamed.
      plan = empty;
      // If the oldest format does not fit either, the first exception goes on, so the message
      // tells what was wrong with the present format.
      if (!LegacyBlueprintSerializerExtentions::LoadLegacy(ReadFile(file).ByteArray, plan)) throw;
    }
  else if (!LegacyBlueprintSerializerExtentions::LoadLegacy(ReadFile(file).ByteArray, plan))
    throw BlueprintSerializeException("It is damaged");
  plan.LocalId.clear();
  return {true, true, folder};
}

}  // namespace

BpDeserializationResult Deserialize(Blueprint& plan, const std::filesystem::path& pathOrName, bool useName,
                                    bool caching) {
  namespace Files = Engine::Files;
  const std::filesystem::path path = useName ? PathHelper::BlueprintPath(pathOrName.string(), caching) : pathOrName;
  if (!Files::Exists(path)) {
    Core::DebugQel::LogError("Can't find blueprint at path: '" + pathOrName.string() + "'");
    return BpDeserializationResult::Failed;
  }
  if (!std::filesystem::is_directory(path)) return Load(plan, path);
  const std::string name = PathHelper::GetPureName(path.filename().string());
  std::filesystem::path file;
  for (const std::string_view extension : {PathHelper::BlueprintExtension, PathHelper::LegacyBlueprintExtension}) {
    // There is always a path here, because the folder exists. The call also renames a file of
    // another name to fit. The present extension is tried first, so an old file beside a new one
    // is not read.
    file = *BlueprintHelper::GetOrCreateBlueprintFilePath(path / (name + std::string(extension)), true);
    if (Files::Exists(file)) return Load(plan, file);
  }
  throw BlueprintSerializeException("blueprint doesn't exists at path " + file.string());
}

// The copy passes the same checks as a file, so ghosts and unknown blocks become air in it.
// CachedBlocksCount and IsBought are not among the bytes and do not come over.
Blueprint Clone(const Blueprint& plan) try {
  Blueprint copy;
  copy.StoreRawSerializationData(std::make_shared<RawSerializationData>(ToBytes(plan)));
  DeserializeInternal(copy, {});
  return copy;
} catch (const std::exception& failure) {
  throw BlueprintSerializeException(std::string("Blueprint Clone failed ") + failure.what());
}

bool Delete(const Blueprint& plan, bool caching) {
  // A whole tree is deleted, so an id that is no plain name is refused first and gives false.
  return PathHelper::IsPlainName(plan.Uid()) &&
         Engine::Files::DeleteTree(PathHelper::BlueprintPath(plan.Uid(), caching));
}

}  // namespace BlueprintSerializationExtentions
}  // namespace Qel::Quarvo
