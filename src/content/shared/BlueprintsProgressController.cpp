/*
 * Keeps, for each category of building plans, the furthest place reached, and answers from it
 * whether a plan is open to the player. The base class holds the rules and works on two texts of
 * words, places and categories, that are matched by position; the derived class supplies the names
 * of the settings and unpacks a plan's catalogue data into those texts. The state that lasts lies
 * in the application's settings, which are flushed once after each batch of changes. Unlocking a
 * single plan takes another path, which marks the plan itself and reports it without touching the
 * stored places.
 */
#include "content/shared/BlueprintsProgressController.h"

#include <algorithm>
#include <iterator>
#include <sstream>

#include "blueprints/model/Blueprint.h"
#include "blueprints/model/BuiltPlans.h"
#include "core/DebugQel.h"
#include "engine/base/Words.h"
#include "engine/frame/Application.h"
#include "engine/platform/Preferences.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

// Splits at white space. Runs of spaces give no empty words, and an empty text gives an empty
// list.
std::vector<std::string> WordsOf(std::string_view text) {
  std::istringstream in{std::string(text)};
  return {std::istream_iterator<std::string>(in), {}};
}

struct PlaceInCategory {
  std::string Place, Category;
};
std::vector<PlaceInCategory> Pairs(std::string_view places, std::string_view categories) {
  const std::vector<std::string> ids = WordsOf(places), names = WordsOf(categories);
  std::vector<PlaceInCategory> pairs;
  // The shorter list decides and surplus words are dropped: places "03 07" with the one category
  // "houses" give the single pair 03, houses.
  for (size_t i = 0; i < std::min(ids.size(), names.size()); ++i) pairs.push_back({ids[i], names[i]});
  return pairs;
}

Engine::Preferences& Prefs() { return Engine::Application::Current().Settings(); }

// Case is folded, so "Houses" and "houses" share one setting. The forms passed in are the names
// under which values are already saved; a changed form would no longer find them.
std::string Key(const char* form, const std::string& category, const std::string& place = {}) {
  return FillText(form, {Engine::ToLower(category), Engine::ToLower(place)});
}

}  // namespace

void ProgressControllerBase::UpdateProgress(std::string_view places, std::string_view categories) {
  for (const auto& [place, category] : Pairs(places, categories)) {
    const std::string key = GetProgressKey(category);
    // A category without a setting reads as the empty text, which any place exceeds. With "05"
    // stored, "03" changes nothing and "07" replaces it.
    if (place > Prefs().Get(key, "")) Prefs().Set(key, place);
  }
  Prefs().Flush();
}

bool ProgressControllerBase::CheckProgress(std::string_view places, std::string_view categories) const {
  // One category that has got far enough is sufficient, even if the plan is listed in several.
  // Words are not empty, so a category without stored progress cannot match, and without pairs the
  // answer is false.
  return std::ranges::any_of(Pairs(places, categories), [this](const PlaceInCategory& pair) {
    return pair.Place <= Prefs().Get(GetProgressKey(pair.Category), "");
  });
}

bool ProgressControllerBase::IsObligatedBefore(std::string_view places, std::string_view categories) const {
  return std::ranges::any_of(Pairs(places, categories), [this](const PlaceInCategory& pair) {
    // Only a stored 1 counts; a missing setting reads as -1 and means no.
    return Prefs().Get(GetObligatedOnceKey(pair.Category, pair.Place), -1) == 1;
  });
}

bool ProgressControllerBase::IsFreeObligatedBefore(std::string_view categories) const {
  return std::ranges::any_of(WordsOf(categories), [this](const std::string& category) {
    return Prefs().Get(GetFreeObligatedOnceKey(category), -1) == 1;
  });
}

void ProgressControllerBase::TryObligateToUpdateProgress(std::string_view places, std::string_view categories,
                                                         bool isFree) {
  if (places.empty() || categories.empty()) return Core::DebugQel::LogWarning("id or category is empty");
  // One pair that was obligated before stops the whole request, including its other categories.
  if (IsObligatedBefore(places, categories)) return;
  for (const auto& [place, category] : Pairs(places, categories)) {
    // These three settings belong to the category and not to the place, so a later request for the
    // same category overwrites the earlier one.
    Prefs().Set(GetProgressObligationKey(category), 1);
    Prefs().Set(GetProgressObligationFreeKey(category), int(isFree));
    Prefs().Set(GetProgressIdToObligateKey(category), place);
  }
  Prefs().Flush();
}

// --- Building plans

std::string BlueprintsProgressController::GetProgressKey(const std::string& category) const {
  return Key("SharedBlueprints.Progress.{0}", category);
}
std::string BlueprintsProgressController::GetProgressObligationKey(const std::string& category) const {
  return Key("SharedBlueprints.Obligated.{0}", category);
}
std::string BlueprintsProgressController::GetProgressObligationFreeKey(const std::string& category) const {
  return Key("SharedBlueprints.ObligatedId.{0}", category);
}
std::string BlueprintsProgressController::GetObligatedOnceKey(const std::string& category,
                                                              const std::string& place) const {
  return Key("SharedBlueprints.ObligatedOnce.{0}:{1}", category, place);
}
std::string BlueprintsProgressController::GetFreeObligatedOnceKey(const std::string& category) const {
  return Key("SharedBlueprints.FreeObligated.{0}", category);
}
std::string BlueprintsProgressController::GetProgressIdToObligateKey(const std::string& category) const {
  return Key("SharedBlueprints.ProgressIdToObligate.{0}", category);
}

bool BlueprintsProgressController::CheckProgress(const ClientSharedBlueprintInfo& info) const {
  // A plan that is not shared has no place to reach and passes without a look at the settings.
  return !info.IsShared() || ProgressControllerBase::CheckProgress(info.CategorySortingIndex, info.Category);
}
void BlueprintsProgressController::UpdateProgress(const ClientSharedBlueprintInfo& info) {
  ProgressControllerBase::UpdateProgress(info.CategorySortingIndex, info.Category);
}
void BlueprintsProgressController::TryObligateToUpdateProgress(const ClientSharedBlueprintInfo& info) {
  // Goes to the base class's overload with three arguments, which this class's own overload would
  // hide without the using declaration in the header.
  TryObligateToUpdateProgress(info.CategorySortingIndex, info.Category, info.IsFree());
}

bool BlueprintsProgressController::IsNeedToUnlock(const Blueprint& built) const { return !IsUnlockUsed(built); }

void BlueprintsProgressController::SetBlueprintUnlockUsed(const Blueprint& built) {
  // Plans of the user's own are passed over. The qualified name reaches the free function; a plain
  // call would find this method instead and not compile with a Uid.
  if (!built.IsUser()) Quarvo::SetBlueprintUnlockUsed(built.Uid());
}

// Opens this one plan and leaves the category's stored progress alone. Null is ignored.
void BlueprintsProgressController::UpdateProgress(const std::shared_ptr<Blueprint>& unlocked) {
  if (!unlocked) return;
  unlocked->AllowedToBuild = true;
  NewUnlockedBlueprint = unlocked;
  _container.AnalyticsReporter()->SendBlueprintUnlocked({unlocked->SharedInfo.Category, unlocked->Uid()},
                                                        Analytics::BlueprintUnlockType::Build,
                                                        unlocked->GetSolidBlocksCount());
}

bool BlueprintsProgressController::UnlockedNotificationRequired() const {
  return PrefsManager::I().UnlockedNotifyRequired.Get();
}

}  // namespace Qel::Quarvo
