// Screens of the chat, and the names and speech bubbles over players.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterChat(UIManager& screens, IServiceLocator& container);

}  // namespace Qel::Quarvo
