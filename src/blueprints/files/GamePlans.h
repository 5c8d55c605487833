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
std::string AssetOf(int index);  // counted from 0, the smallest first

std::vector<BlueprintPtr> All(KitloCore::SystemLanguage language);  // with their names in it
BlueprintPtr Find(std::string_view id);                             // null: it is none of these

}  // namespace Qel::Quarvo::GamePlans
