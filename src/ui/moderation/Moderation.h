// Screens of those who look after what others share.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterModeration(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
