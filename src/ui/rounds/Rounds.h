// Screens of rounds on a server, and of the editor of their maps.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterRounds(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
