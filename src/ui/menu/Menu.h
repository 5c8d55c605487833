// Registers the screens of the menu: from the title to the door of a world.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterMenu(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
