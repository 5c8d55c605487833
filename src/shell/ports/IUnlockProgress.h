// Which shared building plans the player has unlocked by building others of the same category. Kept in the settings, so
// it holds for all worlds. Main thread.
#pragma once

#include <memory>

#include "shell/ports/IProgressController.h"

namespace Qel::Quarvo {

class Blueprint;

class IUnlockProgress : public IProgressController {
 public:
  // --- A plan that has been built unlocks another one, once.
  virtual bool IsNeedToUnlock(const Blueprint& built) const = 0;
  using IProgressController::UpdateProgress;
  virtual void UpdateProgress(const std::shared_ptr<Blueprint>& unlocked) = 0;  // null: nothing

  std::shared_ptr<Blueprint> NewUnlockedBlueprint;  // until the screens have shown it
  virtual bool UnlockedNotificationRequired() const = 0;
};

}  // namespace Qel::Quarvo
