/*
 * Packs a blueprint's shared info behind its length in bytes. Fields gives both directions one
 * order, and RemovePrefix runs in both, so a category loses its prefix on the way in and out.
 */
#include "persistence/records/SharedInfoSerializationExtensions.h"

namespace Qel::Quarvo::SharedInfoSerializationExtensions {

namespace {

constexpr std::string_view PREFIX = "1:";  // of categories, as the services write them

void Fields(auto& io, auto& info) {
  io(info.UniqeId, info.Name, info.Url, info.Size, info.ServerIconDigest, info.Index, info.Likes, info.Downloads);
  io(info.ServerVersion, info.Category, info.CategorySortingIndex, info.BlocksCount, info.Free, info.Price);
  io(info.IsPurchased, info.IsDownloaded, info.IsReviewed, info.SharingType);
}

void RemovePrefix(std::string& category) {
  if (category.starts_with(PREFIX)) category.erase(0, PREFIX.size());
}

}  // namespace

void ToByteArray(ByteWriter& out, ClientSharedBlueprintInfo* info) {
  const size_t length = out.Reserve<int32_t>();
  if (!info) return;
  RemovePrefix(info->Category);
  Fields(out, *info);
  // The length leaves out its own 4 bytes: a record from 100 to 160 gets 56.
  out.Patch(length, int32_t(out.Size() - length - 4));
}

ClientSharedBlueprintInfo FromByteArray(ByteReader& in) {
  ClientSharedBlueprintInfo info;
  ByteReader record = in.ReadPart(in.ReadCount(1));
  // No fields follow a length of 0, so the defaults are returned.
  if (record.Left() == 0) return info;
  Fields(record, info);
  RemovePrefix(info.Category);
  return info;
}

}  // namespace Qel::Quarvo::SharedInfoSerializationExtensions
