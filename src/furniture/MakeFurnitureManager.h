// Makes the furniture manager, for callers that need only its interface.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IFurnitureManager;
class IServiceLocator;

std::shared_ptr<IFurnitureManager> MakeFurnitureManager(IServiceLocator& container);

}  // namespace Qel::Quarvo
