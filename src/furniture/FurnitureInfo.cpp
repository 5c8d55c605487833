/*
 * Compares, fits and stores models of furniture. Serialize and Deserialize must keep the same
 * order of fields, and Size must match what is written. Reading checks the sizes before it takes
 * the blocks, fills in defaults for older versions and ends with FitIntoBox, so that a stored
 * offset or angle out of range is corrected.
 */
#include "furniture/FurnitureInfo.h"

#include <algorithm>
#include <tuple>

#include "helpers/values/Constants.h"
#include "kitlo/enums/AnyCase.h"
#include "persistence/Exceptions.h"

namespace Qel::Quarvo {

using KitloCore::ByteReader;
using KitloCore::ByteWriter;
using KitloCore::FurnitureSortType;

namespace {

// FIXED_SIZE is all but the characters and blocks: 47 bytes of numbers and flags, and 12 for the
// lengths of three strings. A new field in Serialize changes it.
constexpr size_t FIXED_SIZE = 59, BLOCK_SIZE = 8;

void WriteBlock(ByteWriter& out, BlockData b) {  // in the byte order of the file, which is not that of BlockData
  out(uint8_t(b.ItemId()), b.DecorId(), b.StateData(), b.HeightWidth(), b.DirectionsFalling(), b.AdditionalData(),
      b.ExtraData(), b.ContentData());
}

BlockData ReadBlock(ByteReader& in) {
  const auto b = in.ReadBytes(BLOCK_SIZE);
  // The second and third bytes change places, which undoes the order of WriteBlock.
  return BlockData::FromBytes({b[0], b[2], b[1], b[3], b[4], b[5], b[6], b[7]});
}

// An unknown name is no error: it becomes EditorsChoice.
FurnitureSortType ReadSortType(const std::string& name) {
  return KitloCore::FromNameInAnyCase<FurnitureSortType>(name).value_or(FurnitureSortType::EditorsChoice);
}

bool IsEdge(int32_t size) { return size >= 1 && size <= Constants::MaxFurnitureBoxSize; }

}  // namespace

int FurnitureInfo::BlocksCount() const {
  return int(std::ranges::count_if(BlockDatas, [](BlockData block) { return block.ItemId() != ItemId::Air; }));
}

bool FurnitureInfo::IsSameModel(const FurnitureInfo& other) const {
  const auto looks = [](const FurnitureInfo& of) {
    // The blocks come last, so that the short fields can settle the comparison first.
    return std::tie(of.BoxSize, of.Dimensions, of.Offset, of.Angle, of.Flip, of.BlockDatas);
  };
  return looks(*this) == looks(other);
}

void FurnitureInfo::FitIntoBox() {
  // Also brings negative turns into 0 to 3: -1 becomes 3, and 5 becomes 1.
  Angle &= 3;
  // No dimension may exceed MaxFurnitureBoxSize here, or the limits of the clamp would cross.
  BoxSize = std::clamp(BoxSize, std::max({Dimensions.x, Dimensions.y, Dimensions.z}), Constants::MaxFurnitureBoxSize);
  // Whether the model lies at the far end of the axis before it is moved.
  const bool farX[] = {Flip, false, !Flip, true}, farZ[] = {false, !Flip, true, Flip};
  // After an odd number of quarter turns the model's z dimension lies along x, and x along z.
  const bool isAcross = Angle & 1;
  auto fit = [&](int& offset, int length, bool isFar) {
    // A length of 5 in a box of 8 leaves 3: the offset may be 0 to 3 from the near end, or -3 to 0
    // from the far end.
    const int room = BoxSize - length;
    offset = std::clamp(offset, isFar ? -room : 0, isFar ? 0 : room);
  };
  fit(Offset.x, isAcross ? Dimensions.z : Dimensions.x, farX[Angle]);
  fit(Offset.z, isAcross ? Dimensions.x : Dimensions.z, farZ[Angle]);
}

size_t FurnitureInfo::Size() const {
  return FIXED_SIZE + Name.size() + BundleToken.size() + ToString(SharedType).size() + BLOCK_SIZE * BlockDatas.size();
}

void FurnitureInfo::Serialize(ByteWriter& out) const {
  out(uint8_t(Constants::FurnitureInfoSaveVersion), Id, Name, BoxSize, Dimensions, Offset, Angle, Flip, uint8_t(1),
      BackpackId, int32_t(BlockDatas.size()));
  for (BlockData block : BlockDatas) WriteBlock(out, block);
  out(BundleToken, BundleIndex, ToString(SharedType));
}

void FurnitureInfo::Deserialize(ByteReader& in) {
  const auto version = in.Read<uint8_t>();
  if (version > Constants::FurnitureInfoSaveVersion) throw UnsupportedVersionException(version);
  // Read into a separate model, so that an exception leaves this one unchanged.
  FurnitureInfo read;
  in(read.Id, read.Name, read.BoxSize, read.Dimensions, read.Offset, read.Angle, read.Flip);
  in.Skip(1);
  in(read.BackpackId);
  const size_t count = in.ReadCount(BLOCK_SIZE);
  const Vector3i size = read.Dimensions;
  // The edges are tested before they are multiplied. Dimensions of 2, 3 and 4 need exactly 24
  // blocks, air included.
  if (!IsEdge(size.x) || !IsEdge(size.y) || !IsEdge(size.z) || !IsEdge(read.BoxSize) ||
      count != size_t(size.x * size.y * size.z))
    throw KitloCore::RecordError("a model of furniture with impossible sizes");
  read.BlockDatas.reserve(count);
  for (size_t i = 0; i < count; ++i) read.BlockDatas.push_back(ReadBlock(in));
  if (read.BlocksCount() > Constants::MaxFurnitureComplexity)
    throw KitloCore::RecordError("a model of furniture with too many blocks");
  // Version 0 ends after the blocks, 1 adds the pack and 2 its type; what a record lacks keeps its
  // default.
  if (version >= 1) in(read.BundleToken, read.BundleIndex);
  if (version >= 2) read.SharedType = ReadSortType(in.Read<std::string>());
  read.FitIntoBox();
  *this = std::move(read);
}

}  // namespace Qel::Quarvo
