/*
 * Writes records of shared content as one line of text that looks like JSON, with numbers and
 * flags in quotes, too. Members() lists the shared fields, FurnitureMembers() puts those of a pack
 * after them, and each ToString() adds the braces, so a derived record begins with the fields of
 * its base. ToString() is not virtual: called through a SharedInfo reference, it leaves out the
 * derived fields.
 */
#include "shell/records/SharedContent.h"

namespace Qel::Quarvo {

namespace {

std::string Quoted(const std::string& text) { return text.empty() ? "null" : '"' + text + '"'; }

std::string Pair(const char* name, const std::string& value) {
  return std::string("\"") + name + "\": \"" + value + "\"";
}
std::string Pair(const char* name, int64_t value) { return Pair(name, std::to_string(value)); }
// The explicit std::string matters: a bare literal would sooner convert to bool than to
// std::string, and this overload would call itself without end.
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

std::string SharedInfo::ToString() const { return "{ " + Members(*this) + " }"; }
std::string SharedFurnitureInfo::ToString() const { return "{ " + FurnitureMembers(*this) + " }"; }
std::string ClientSharedFurnitureInfo::ToString() const {
  return "{ " + FurnitureMembers(*this) + ", " + Pair("IsDownloaded", IsDownloaded) + ", " +
         Pair("IsReviewed", IsReviewed) + ", " + Pair("NeedReview", NeedReview) + ", " +
         Pair("SharingType", KitloCore::ToString(SharingType)) + " }";
}

}  // namespace Qel::Quarvo
