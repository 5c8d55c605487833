// The screens in which things are bought.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterTrade(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
