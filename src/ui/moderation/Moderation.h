// Screens for moderators, who look after the things that players share.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterModeration(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
