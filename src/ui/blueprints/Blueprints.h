// Screens of building plans.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

inline void RegisterBlueprints(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
