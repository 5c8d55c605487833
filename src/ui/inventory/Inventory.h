// The screens in which items are moved: the player's own, and those of blocks.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterInventory(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
