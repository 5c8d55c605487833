// The one owner of what the system does for the program beside window and files: Application::Current().Ports().
// A port is never null: what a machine does not offer answers at once that it is not available. Whoever has a better
// one, and tests with recording ones, puts it in place; callers ask anew each time. Main thread.
#pragma once
#include <memory>

namespace Qel::Engine {

class IAds;
class IAnalytics;
class IClipboard;
class IDesktop;
class IGallery;
class IGameServices;
class INotifications;
class IPermissions;
class IRemoteConfig;
class IShareSheet;
class IWindow;

struct SystemPorts {
  // With `hasPlayer` addresses open in the desktop's programs and pictures go to the player's own. Else nothing leaves
  // the data folder.
  SystemPorts(IWindow* window, bool hasPlayer);

  std::shared_ptr<IAds> Ads;
  std::shared_ptr<IAnalytics> Analytics;
  std::shared_ptr<IClipboard> Clipboard;
  std::shared_ptr<IDesktop> Desktop;
  std::shared_ptr<IGallery> Gallery;
  std::shared_ptr<IGameServices> GameServices;
  std::shared_ptr<INotifications> Notifications;
  std::shared_ptr<IPermissions> Permissions;
  std::shared_ptr<IRemoteConfig> RemoteConfig;
  std::shared_ptr<IShareSheet> ShareSheet;
};

}  // namespace Qel::Engine
