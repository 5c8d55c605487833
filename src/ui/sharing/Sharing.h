// Screens through which players share what they have built.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

inline void RegisterSharing(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
