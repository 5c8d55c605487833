/*
 * Checks and requests permissions through the system's permission port. For the required set a
 * routine walks the list and skips what is granted; for a single permission the port's own answer
 * goes to the caller.
 */
#include "services/remote/PermissionsManager.h"

#include <vector>

#include "engine/frame/Application.h"
#include "engine/platform/ports/IPermissions.h"
#include "engine/platform/ports/SystemPorts.h"

namespace Qel::Quarvo::PermissionsManager {

namespace {

constexpr float WAIT_AFTER_ASKING = 0.5f;  // s, until the answer is looked at
const std::vector<std::string> REQUIRED_PERMISSIONS = {"android.permission.WRITE_EXTERNAL_STORAGE",
                                                       "android.permission.ACCESS_COARSE_LOCATION"};

Engine::Routine Ask(std::vector<std::string> permissions, std::function<void()> then) {
  for (const std::string& permission : permissions) {
    if (IsPermissionResolved(permission)) continue;
    // The callback is empty, so the routine goes on after half a second whether or not the player
    // has answered. With both permissions missing, `then` comes after about 1 s and does not tell
    // what was granted.
    Engine::Application::Current().Ports().Permissions->Request({permission}, {});
    co_await Engine::RealSeconds(WAIT_AFTER_ASKING);
  }
  if (then) then();
}

}  // namespace

bool IsPermissionResolved(const std::string& permission) {
  return Engine::Application::Current().Ports().Permissions->Has(permission);
}

void TryResolveAllRequiredPermissions(std::function<void()> onComplete) {
  Engine::Application::Current().Routines().Start(Ask(REQUIRED_PERMISSIONS, std::move(onComplete)));
}

void TryResolvePermission(const std::string& permission, std::function<void(bool)> onComplete) {
  if (!IsPermissionResolved(permission))
    return Engine::Application::Current().Ports().Permissions->Request({permission}, std::move(onComplete));
  // Already granted, so the callback runs before this function returns.
  if (onComplete) onComplete(true);
}

}  // namespace Qel::Quarvo::PermissionsManager
