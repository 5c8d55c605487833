// Remembers by their ids which plans of the catalogue were built on this device, and which ones were unlocked by
// building others. Main thread.
#pragma once

#include <string_view>

namespace Qel::Quarvo {

class Blueprint;

bool IsBlueprintBuilt(std::string_view id);
bool IsUnlockUsed(std::string_view id);
bool IsBuilt(const Blueprint& plan);  // false for the player's own plans
bool IsUnlockUsed(const Blueprint& plan);
void SetBlueprintAsBuilt(std::string_view id);
void SetBlueprintUnlockUsed(std::string_view id);

}  // namespace Qel::Quarvo
