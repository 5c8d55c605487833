// Screens for talking with others, and what stands over their heads.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterChat(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
