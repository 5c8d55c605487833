/*
 * Builds the same kind of member list without the surrounding braces. Each ToStringInternal()
 * starts with the text of its base class and appends its own fields, so a field added to a base
 * turns up in the derived texts as well.
 */
#include "shell/records/SharedInfo.h"

namespace Qel::Quarvo {

namespace {

// An empty text becomes a bare null, without quotes, which tells it from the word "null".
std::string Quoted(const std::string& text) { return text.empty() ? "null" : '"' + text + '"'; }

std::string Pair(const char* name, const std::string& value) {
  return std::string("\"") + name + "\": \"" + value + "\"";
}
std::string Pair(const char* name, int64_t value) { return Pair(name, std::to_string(value)); }
std::string Pair(const char* name, bool value) { return Pair(name, std::string(value ? "True" : "False")); }

}  // namespace

// The casts to int64_t are needed: an int32_t converts equally well to int64_t and to bool, and
// the call of Pair would be ambiguous.
std::string SharedInfo::ToStringInternal() const {
  return "\"UniqeId\": " + Quoted(UniqeId) + ", \"Name\": " + Quoted(Name) + ", \"Url\": " + Quoted(Url) + ", " +
         Pair("Size", Size) + ", \"ServerIconDigest\": " + Quoted(ServerIconDigest) + ", " +
         Pair("Index", int64_t(Index)) + ", " + Pair("Likes", int64_t(Likes)) + ", " +
         Pair("Downloads", int64_t(Downloads)) + ", " + Pair("ServerVersion", int64_t(ServerVersion));
}

std::string SharedFurnitureInfo::ToStringInternal() const {
  return SharedInfo::ToStringInternal() + ", \"OwnerPublicKey\": " + Quoted(OwnerPublicKey) + ", " +
         Pair("FurnitureCount", int64_t(FurnitureCount));
}

std::string ClientSharedFurnitureInfo::ToStringInternal() const {
  return SharedFurnitureInfo::ToStringInternal() + ", " + Pair("IsDownloaded", IsDownloaded) + ", " +
         Pair("IsReviewed", IsReviewed) + ", " + Pair("NeedReview", NeedReview) + ", " +
         Pair("SharingType", KitloCore::ToString(SharingType));
}

}  // namespace Qel::Quarvo
