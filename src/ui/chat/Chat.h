// Screens of the chat, and the names and speech bubbles over players.
#pragma once

namespace Qel::Quarvo {

class IServiceLocator;
class UIManager;

void RegisterChat(UIManager& screens, IServiceLocator& container);

// Opens the whole chat, or tells the player why he has none. Where nobody else can be, nothing happens.
void OpenChat(const IServiceLocator& container);

}  // namespace Qel::Quarvo
