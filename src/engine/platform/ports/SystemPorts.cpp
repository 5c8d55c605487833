/*
 * Gives every port its first implementation, so that callers need no null check. Only the
 * gallery's folder and the kind of desktop depend on whether there is a player.
 */
#include "engine/platform/ports/SystemPorts.h"

#include "engine/platform/Paths.h"
#include "engine/platform/ports/IAds.h"
#include "engine/platform/ports/IAnalytics.h"
#include "engine/platform/ports/IClipboard.h"
#include "engine/platform/ports/IDesktop.h"
#include "engine/platform/ports/IGallery.h"
#include "engine/platform/ports/IGameServices.h"
#include "engine/platform/ports/INotifications.h"
#include "engine/platform/ports/IPermissions.h"
#include "engine/platform/ports/IRemoteConfig.h"
#include "engine/platform/ports/IShareSheet.h"

namespace Qel::Engine {

// Members are set in the order of their declaration, so Clipboard must stay declared before
// ShareSheet, which takes a share of it. Putting another Clipboard in place later leaves
// ShareSheet with this first one.
SystemPorts::SystemPorts(IWindow* window, bool hasPlayer)
    : Ads(std::make_shared<NoAds>()),
      Analytics(std::make_shared<NoAnalytics>()),
      Clipboard(std::make_shared<WindowClipboard>(window)),
      Gallery(
          std::make_shared<FolderGallery>(hasPlayer ? FolderGallery::PicturesFolder() : Paths::Data() / "pictures")),
      GameServices(std::make_shared<NoGameServices>()),
      Notifications(std::make_shared<NoNotifications>()),
      Permissions(std::make_shared<AllPermissions>()),
      RemoteConfig(std::make_shared<NoRemoteConfig>()),
      ShareSheet(std::make_shared<ClipboardShare>(Clipboard)) {
  if (hasPlayer)
    Desktop = std::make_shared<SystemDesktop>();
  else
    Desktop = std::make_shared<NoDesktop>();
}

}  // namespace Qel::Engine
