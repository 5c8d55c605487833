// Makes the FurnitureBundleManager.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class FurnitureBundleManager;
class IServiceLocator;

std::shared_ptr<FurnitureBundleManager> MakeFurnitureBundles(IServiceLocator& container);

}  // namespace Qel::Quarvo
