// Screens of the encyclopedia.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterWiki(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
