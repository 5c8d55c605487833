// The screens that show the player's tasks.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterQuests(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
