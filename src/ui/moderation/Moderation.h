// Screens of those who look after what others share.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

inline void RegisterModeration(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
