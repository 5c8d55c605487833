// Screens of the player's own furniture.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterFurniture(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
