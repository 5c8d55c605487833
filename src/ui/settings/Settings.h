// Registers the screens of the settings.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterSettings(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
