// The map screen, which shows the land from above.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterMap(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
