// The buttons of the HUD that show other screens: which screen, when, and the key that does the same. One whose screen
// nobody has registered is hidden.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "shell/ports/PanelOptions.h"
#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class GameData;
class IClientPlayerController;

struct HudButton {
  std::string_view Node;  // of the template
  PanelType Screen;
  bool (*IsShown)(const GameData& game, IClientPlayerController& player) = nullptr;  // none: always
  PanelParams (*Options)(IClientPlayerController& player) = nullptr;
  std::string_view Action = {};  // action whose key is shown on the button, unless the player uses touch
};

std::span<const HudButton> HudButtons();

// The key or pad button of an action on the device in use. "Back" leads to the menu. Empty: there is none.
std::string KeyFor(std::string_view action);

}  // namespace Qel::Quarvo
