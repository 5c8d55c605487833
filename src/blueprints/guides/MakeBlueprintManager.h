// Makes the BlueprintManager of the loaded world.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class BlueprintManager;
class IServiceLocator;

std::shared_ptr<BlueprintManager> MakeBlueprintManager(IServiceLocator& container);

}  // namespace Qel::Quarvo
