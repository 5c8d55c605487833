// Makes the editor of maps for rounds.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;
class ISetupMinigame;

inline std::shared_ptr<ISetupMinigame> MakeSetupMinigame(IServiceLocator&) { return nullptr; }

}  // namespace Qel::Quarvo
