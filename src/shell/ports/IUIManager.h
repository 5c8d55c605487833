// What the rules of the game may ask of the screens: to show one, and whether the player is free to move. Main thread.
#pragma once

#include <any>

#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class IUIManager {
 public:
  virtual ~IUIManager() = default;

  // Closes the active screen, or covers it when the new one can overlay it.
  virtual void Show(PanelType type, std::any options = {}) = 0;
  // Closes the active screen and goes back to the one before. In the menu's main screen it asks whether to quit, in the
  // game's it opens the game menu.
  virtual void RaiseBackClicked(bool bySystemButton = false) = 0;
  virtual void ReturnToMainPanel() = 0;  // back to the first screen of the scene

  virtual bool PlayerCanMove() const = 0;  // no screen takes the player's keys and pointer, and nothing is loading
};

}  // namespace Qel::Quarvo
