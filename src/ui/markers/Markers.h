// The places that the player has marked: their screens, and their signs over the world.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterMarkers(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
