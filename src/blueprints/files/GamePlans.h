// The building plans that the game brings. They lie among the assets, are read there once, and are never changed. Any
// thread.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "blueprints/model/Blueprint.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo::GamePlans {

inline constexpr std::string_view FOLDER = "Blueprints";
std::string AssetOf(int index);  // `index` 0 is the smallest plan

std::vector<BlueprintPtr> All(KitloCore::SystemLanguage language);  // with names in this language
BlueprintPtr Find(std::string_view id);                             // null: the game has no such plan

}  // namespace Qel::Quarvo::GamePlans
