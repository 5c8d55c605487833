// Screens for talking with others.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

inline void RegisterChat(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
