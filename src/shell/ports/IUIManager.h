// What the rules of the game may ask of the screens: to show one, and whether the player is free to move. Main thread.
#pragma once

#include <memory>

#include "shell/ports/PanelOptions.h"
#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class IRESTApiRequest;

class IUIManager {
 public:
  virtual ~IUIManager() = default;

  // When it returns the screen is open. A screen that nobody has registered leaves only a line in the log: who waits
  // for an answer of the player asks Has() first.
  virtual void Show(PanelType type, PanelParams options = {}) = 0;
  template <std::derived_from<PanelOptions> T>
  void Show(PanelType type, T options) {
    Show(type, std::make_shared<T>(std::move(options)));
  }
  virtual bool Has(PanelType type) const = 0;
  // At the upper edge, after those that wait already, and no longer than `life` lasts.
  void ShowNotice(UIElement text, Engine::LifeRef life = {}) {
    PopUpNotificationPanelOptions notice;
    notice.UiElement = text;
    notice.Life = std::move(life);
    Show(PanelType::PopUpNotificationPanel, std::move(notice));
  }

  // "Please wait" over all screens, until the request has ended in any way.
  virtual void ShowSpinner(std::shared_ptr<IRESTApiRequest> request) = 0;

  // Closes the active screen and goes back to the one before. In the menu's main screen it asks whether to quit, in the
  // game's it opens the game menu. What comes late (the end of a sleep, a block that is gone) calls CloseIfActive().
  virtual void RaiseBackClicked(bool bySystemButton = false) = 0;
  // Closes that screen and whatever covers it, when it is the active one or lies open below it. Else false.
  virtual bool CloseIfActive(PanelType type) = 0;
  virtual void ReturnToMainPanel() = 0;  // closes all screens above the scene's main one
  // Closes that screen, or without a type all of them, against the player's will: he is hit, or the chest has gone. The
  // key that he presses in the same moment was meant for the screen: for half a second none opens another.
  virtual void TakeAway(PanelType type = PanelType::None) = 0;
  virtual bool DoKeysOpenScreens() const = 0;
  virtual void SetHudVisible(bool on) = 0;  // only hides it: the HUD stays open

  virtual bool PlayerCanMove() const = 0;  // no screen takes the player's keys and pointer, and nothing is loading
};

}  // namespace Qel::Quarvo
