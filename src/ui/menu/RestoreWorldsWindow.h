// Offers, until it is answered, to move the worlds of an older installation into this one. On an object with the
// buttons "Later", "Restore" and "Never". Main thread; the files are moved on a worker.
#pragma once

#include <filesystem>

#include "engine/base/Event.h"
#include "shell/settings/BuildSettings.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

class RestoreWorldsWindow : public BaseWindow {
 public:
  Engine::Event<bool> WorldsRestored;  // false: not all of them; it will be offered again
  std::filesystem::path LegacyFolder = BuildSettings::Instance().LegacyWorldsFolder;

  void Show() override;  // only when there is something to restore
  static bool IsRestored();
  static void SetIsRestored(bool value);

  void Restore();
  void Never();

 protected:
  void OnCreate() override;

 private:
  bool _isRunning = false;
  std::vector<Engine::Subscription> _clicks;
};

}  // namespace Qel::Quarvo
