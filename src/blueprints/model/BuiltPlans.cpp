/*
 * Keeps two marks for each plan in the application's settings, where 1 means set and a missing
 * entry means not set, and writes a mark only if it is not there yet.
 */
#include "blueprints/model/BuiltPlans.h"

#include <string>

#include "blueprints/model/Blueprint.h"
#include "engine/frame/Application.h"
#include "engine/platform/Preferences.h"

namespace Qel::Quarvo {

namespace {

constexpr std::string_view BUILT = ".Built", UNLOCK_USED = ".UnlockUsed";

// The id A7 and BUILT give "Blueprints._A7.Built". Another form of the key would lose the marks
// already stored.
std::string KeyOf(std::string_view id, std::string_view what) {
  return std::string("Blueprints._").append(id).append(what);
}
bool IsSet(std::string_view id, std::string_view what) {
  return Engine::Application::Current().Settings().Get(KeyOf(id, what), 0) == 1;
}
void SetOnce(std::string_view id, std::string_view what) {
  if (!IsSet(id, what)) Engine::Application::Current().Settings().Set(KeyOf(id, what), 1);
}

}  // namespace

bool IsBlueprintBuilt(std::string_view id) { return IsSet(id, BUILT); }
bool IsUnlockUsed(std::string_view id) { return IsSet(id, UNLOCK_USED); }
// The player's own plans are ruled out before their id is looked up.
bool IsBuilt(const Blueprint& plan) { return !plan.IsUser() && IsBlueprintBuilt(plan.Uid()); }
bool IsUnlockUsed(const Blueprint& plan) { return !plan.IsUser() && IsUnlockUsed(plan.Uid()); }
void SetBlueprintAsBuilt(std::string_view id) { SetOnce(id, BUILT); }
void SetBlueprintUnlockUsed(std::string_view id) { SetOnce(id, UNLOCK_USED); }

}  // namespace Qel::Quarvo
