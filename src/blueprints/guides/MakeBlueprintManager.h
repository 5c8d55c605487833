// Makes the keeper of the building plans that stand in the loaded world.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class BlueprintManager;
class IServiceLocator;

inline std::shared_ptr<BlueprintManager> MakeBlueprintManager(IServiceLocator&) { return nullptr; }

}  // namespace Qel::Quarvo
