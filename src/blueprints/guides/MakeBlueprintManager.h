// Makes the keeper of the building plans that stand in the loaded world.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class BlueprintManager;
class IServiceLocator;

std::shared_ptr<BlueprintManager> MakeBlueprintManager(IServiceLocator& container);

}  // namespace Qel::Quarvo
