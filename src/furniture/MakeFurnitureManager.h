// Makes the furniture of the loaded world.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IFurnitureManager;
class IServiceLocator;

std::shared_ptr<IFurnitureManager> MakeFurnitureManager(IServiceLocator& container);

}  // namespace Qel::Quarvo
