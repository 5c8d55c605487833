// The screens that need an online service or adverts. Those that have nothing to show are not registered, which hides
// their buttons, too.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterOnline(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
