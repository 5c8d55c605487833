// Screens that lie over the world while it is played.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterHud(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
