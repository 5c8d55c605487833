// Makes the BlueprintsProgressController, which knows the unlocked building plans.
#pragma once

#include <memory>

#include "content/shared/BlueprintsProgressController.h"

namespace Qel::Quarvo {

inline std::shared_ptr<IUnlockProgress> MakeUnlockProgress(IServiceLocator& container) {
  return std::make_shared<BlueprintsProgressController>(container);
}

}  // namespace Qel::Quarvo
