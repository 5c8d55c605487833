// Screens that cover the running world.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterSession(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
