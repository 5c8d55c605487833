// Makes the furniture of the loaded world.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IFurnitureManager;
class IServiceLocator;

inline std::shared_ptr<IFurnitureManager> MakeFurnitureManager(IServiceLocator&) { return nullptr; }

}  // namespace Qel::Quarvo
