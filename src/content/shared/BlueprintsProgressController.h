// Which building plans of the catalogue may be built without paying: in each category those up to the place that the
// player has reached. Kept among the settings. Main thread.
//
// Places are compared as texts, so "9" comes after "10" and "09" before it.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "shell/ports/IUnlockProgress.h"

namespace Qel::Quarvo {

class IServiceLocator;

class ProgressControllerBase : public IUnlockProgress {
 public:
  void UpdateProgress(std::string_view places, std::string_view categories);  // never takes progress back
  bool CheckProgress(std::string_view places, std::string_view categories) const;
  bool IsObligatedBefore(std::string_view places, std::string_view categories) const override;
  bool IsFreeObligatedBefore(std::string_view categories) const;
  void TryObligateToUpdateProgress(std::string_view places, std::string_view categories, bool isFree) override;

 protected:
  // --- Names of the settings
  virtual std::string GetProgressKey(const std::string& category) const = 0;
  virtual std::string GetProgressObligationKey(const std::string& category) const = 0;
  virtual std::string GetProgressObligationFreeKey(const std::string& category) const = 0;
  virtual std::string GetObligatedOnceKey(const std::string& category, const std::string& place) const = 0;
  virtual std::string GetFreeObligatedOnceKey(const std::string& category) const = 0;
  virtual std::string GetProgressIdToObligateKey(const std::string& category) const = 0;
};

class BlueprintsProgressController final : public ProgressControllerBase {
 public:
  explicit BlueprintsProgressController(IServiceLocator& container) : _container(container) {}

  bool CheckProgress(const ClientSharedBlueprintInfo& info) const override;
  void UpdateProgress(const ClientSharedBlueprintInfo& info) override;
  using ProgressControllerBase::TryObligateToUpdateProgress;
  void TryObligateToUpdateProgress(const ClientSharedBlueprintInfo& info) override;

  bool IsNeedToUnlock(const Blueprint& built) const override;
  void SetBlueprintUnlockUsed(const Blueprint& built);
  void UpdateProgress(const std::shared_ptr<Blueprint>& unlocked) override;
  bool UnlockedNotificationRequired() const override;

 protected:
  std::string GetProgressKey(const std::string& category) const override;
  std::string GetProgressObligationKey(const std::string& category) const override;
  std::string GetProgressObligationFreeKey(const std::string& category) const override;
  std::string GetObligatedOnceKey(const std::string& category, const std::string& place) const override;
  std::string GetFreeObligatedOnceKey(const std::string& category) const override;
  std::string GetProgressIdToObligateKey(const std::string& category) const override;

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
