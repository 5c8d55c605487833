// Screens of building plans.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterBlueprints(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
