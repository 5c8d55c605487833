// Which shared building plans the player has unlocked by building others of the same category. Kept in the settings, so
// it holds for all worlds. Main thread.
//
// Categories and places in them are lists of words: the nth place belongs to the nth category.
#pragma once

#include <memory>
#include <string_view>

namespace Qel::Quarvo {

class Blueprint;
struct ClientSharedBlueprintInfo;

class IUnlockProgress {
 public:
  virtual ~IUnlockProgress() = default;

  virtual bool CheckProgress(const ClientSharedBlueprintInfo& info) const = 0;  // unlocked, or shared by nobody
  virtual void UpdateProgress(const ClientSharedBlueprintInfo& info) = 0;
  virtual bool IsObligatedBefore(std::string_view places, std::string_view categories) const = 0;
  virtual void TryObligateToUpdateProgress(const ClientSharedBlueprintInfo& info) = 0;
  virtual void TryObligateToUpdateProgress(std::string_view places, std::string_view categories, bool isFree) = 0;

  // --- A plan that has been built unlocks another one, once.
  virtual bool IsNeedToUnlock(const Blueprint& built) const = 0;
  virtual void SetBlueprintUnlockUsed(const Blueprint& built) = 0;
  virtual void UpdateProgress(const std::shared_ptr<Blueprint>& unlocked) = 0;  // null: nothing

  std::shared_ptr<Blueprint> NewUnlockedBlueprint;  // until the screens have shown it
  virtual bool UnlockedNotificationRequired() const = 0;
};

}  // namespace Qel::Quarvo
