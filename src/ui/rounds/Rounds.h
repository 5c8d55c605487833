// Screens of rounds on a server, and of the editor of their maps.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

inline void RegisterRounds(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
