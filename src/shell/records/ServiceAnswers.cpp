/*
 * Looks things up in the services' answers and turns errors into text. The searches are linear and
 * take the first match, and a missing entry gives an empty text or 0.
 */
#include "shell/records/ServiceAnswers.h"

#include <algorithm>

namespace Qel::Quarvo {

std::string ApiError::ToString() const {
  return "{ 'ErrorCode': '" + KitloCore::ToString(ErrorCode) +
         "', 'ExtraMessage': " + (ExtraMessage.empty() ? "null" : "'" + ExtraMessage + "'") + " }";
}

bool ErrorViewModel::Has(Quarvo::ErrorCode code) const {
  return std::ranges::any_of(Errors, [code](const ApiError& error) { return error.ErrorCode == code; });
}

std::string ErrorViewModel::ToString() const {
  std::string all;
  for (const ApiError& error : Errors) all += (all.empty() ? "" : ", ") + error.ToString();
  return "{ 'Errors': [ " + all + " ] }";
}

// The view points into the list, which must outlive it.
std::string_view TextIn(const LocalizedStrings& texts, KitloCore::SystemLanguage language) {
  const auto found = std::ranges::find(texts, language, &LocalizedString::Language);
  return found == texts.end() ? std::string_view() : found->Value;
}

std::string_view TextFor(const LocalizedStrings& texts, KitloCore::SystemLanguage language) {
  // Presence is tested, not the text itself: an entry with an empty value is returned empty and
  // does not fall back to English.
  const bool isThere = std::ranges::count(texts, language, &LocalizedString::Language) > 0;
  return TextIn(texts, isThere ? language : KitloCore::SystemLanguage::English);
}

int32_t MultiplayerOnlineViewModel::PlayersIn(const std::string& worldId) const {
  // Ids are compared as text, so "7" matches 7 but "07" does not.
  const auto found =
      std::ranges::find_if(Onlines, [&](const WorldOnline& world) { return std::to_string(world.WorldId) == worldId; });
  return found == Onlines.end() ? 0 : found->Online;
}

}  // namespace Qel::Quarvo
