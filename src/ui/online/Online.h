// The screens that need an online service or adverts. Those that would lead nowhere are not there, and with them their
// buttons.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterOnline(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
