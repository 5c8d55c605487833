// Makes the keeper of furniture packs.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class FurnitureBundleManager;
class IServiceLocator;

inline std::shared_ptr<FurnitureBundleManager> MakeFurnitureBundles(IServiceLocator&) { return nullptr; }

}  // namespace Qel::Quarvo
