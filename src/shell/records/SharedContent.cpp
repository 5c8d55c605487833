#include "shell/records/SharedContent.h"

namespace Qel::Quarvo {

namespace {

std::string Quoted(const std::string& text) { return text.empty() ? "null" : '"' + text + '"'; }

std::string Pair(const char* name, const std::string& value) {
  return std::string("\"") + name + "\": \"" + value + "\"";
}
std::string Pair(const char* name, int64_t value) { return Pair(name, std::to_string(value)); }
std::string Pair(const char* name, bool value) { return Pair(name, std::string(value ? "True" : "False")); }

std::string Members(const SharedInfo& info) {
  return "\"UniqeId\": " + Quoted(info.UniqeId) + ", \"Name\": " + Quoted(info.Name) +
         ", \"Url\": " + Quoted(info.Url) + ", " + Pair("Size", info.Size) +
         ", \"ServerIconDigest\": " + Quoted(info.ServerIconDigest) + ", " + Pair("Index", int64_t(info.Index)) + ", " +
         Pair("Likes", int64_t(info.Likes)) + ", " + Pair("Downloads", int64_t(info.Downloads)) + ", " +
         Pair("ServerVersion", int64_t(info.ServerVersion));
}
std::string FurnitureMembers(const SharedFurnitureInfo& info) {
  return Members(info) + ", \"OwnerPublicKey\": " + Quoted(info.OwnerPublicKey) + ", " +
         Pair("FurnitureCount", int64_t(info.FurnitureCount));
}

}  // namespace

bool IsFree(const SharedBlueprintInfo& blueprint) {
  return !blueprint.IsShared() || blueprint.Free == 1 || blueprint.IsPurchased;
}

std::string TextOf(const SharedInfo& info) { return "{ " + Members(info) + " }"; }
std::string TextOf(const SharedFurnitureInfo& info) { return "{ " + FurnitureMembers(info) + " }"; }
std::string TextOf(const ClientSharedFurnitureInfo& info) {
  return "{ " + FurnitureMembers(info) + ", " + Pair("IsDownloaded", info.IsDownloaded) + ", " +
         Pair("IsReviewed", info.IsReviewed) + ", " + Pair("NeedReview", info.NeedReview) + ", " +
         Pair("SharingType", KitloCore::ToString(info.SharingType)) + " }";
}

}  // namespace Qel::Quarvo
