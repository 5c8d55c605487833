// Asks the player's system for what the game may do there. Refusing is no error. Main thread.
#pragma once

#include <functional>
#include <string>

namespace Qel::Quarvo::PermissionsManager {

// Asks for all permissions that the game would like to have, one after another. `onComplete` is called at once when
// none is missing.
void TryResolveAllRequiredPermissions(std::function<void()> onComplete);
// Asks for one permission if it is missing. `onComplete` is called when the player has answered, however long he takes.
void TryResolvePermission(const std::string& permission, std::function<void(bool isGranted)> onComplete);
bool IsPermissionResolved(const std::string& permission);

}  // namespace Qel::Quarvo::PermissionsManager
