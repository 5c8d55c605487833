// Screens of the player's own furniture.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

inline void RegisterFurniture(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
