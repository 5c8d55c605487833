// Makes the SetupMinigameManager, the editor of maps for rounds.
#pragma once

#include <memory>

#include "content/rounds/SetupMinigameManager.h"

namespace Qel::Quarvo {

inline std::shared_ptr<ISetupMinigame> MakeSetupMinigame(IServiceLocator& container) {
  return std::make_shared<SetupMinigameManager>(container);
}

}  // namespace Qel::Quarvo
