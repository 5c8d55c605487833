// What screens are told when they open. The history keeps the record and opens the screen again with the same one, so
// what it points to may be gone by then: hold handles or shared pointers.
#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "engine/frame/Life.h"
#include "engine/gfx/Pointers.h"
#include "kitlo/enums/Enum.h"
#include "shell/UIElement.h"
#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

struct PanelOptions {
  virtual ~PanelOptions() = default;
};
using PanelParams = std::shared_ptr<PanelOptions>;

// Options of a screen that needs no more than one object.
template <class T>
struct ValueOptions : PanelOptions {
  explicit ValueOptions(T value) : Value(std::move(value)) {}
  T Value;
};

// The options as the type that the screen expects; null when they are of another type.
template <std::derived_from<PanelOptions> T>
std::shared_ptr<T> As(const PanelParams& options) {
  return std::dynamic_pointer_cast<T>(options);
}

// --- Questions and notices

QEL_ENUM(DialogButtonStyleType, int32_t, Default = 0, Alert = 1, Confirm = 2)

// DialogPanel. OK runs only its action, which goes back itself; without one the dialog closes. Cancel goes back, then
// runs its action. Each works once.
struct OneButtonPanelOptions : PanelOptions {
  std::string MessageText, OkButtonText;
  std::function<void()> OkButtonAction;
  DialogButtonStyleType OkButtonStyle = DialogButtonStyleType::Default;
  bool IsDeletion = false;  // OK has a bin, as buttons that delete something have
  // A press beside the dialog closes it. Unset: with two buttons only.
  std::optional<bool> BackgroundCanClosePanel;
  // Closing it by such a press or by the back button counts as Cancel, or as OK where that is the only button. Off: it
  // is no answer at all.
  bool DismissingIsAnswer = true;
  bool HasToBeAnswered = false;  // only its buttons close it
  bool ComesByItself = false;    // the player has not asked for it: he cannot press it away unread
};
struct TwoButtonPanelOptions : OneButtonPanelOptions {
  std::string CancelButtonText;
  std::function<void()> CancelButtonAction;
  DialogButtonStyleType CancelButtonStyle = DialogButtonStyleType::Default;
};
struct DialogWithImagePanelOptions : TwoButtonPanelOptions {
  Engine::TexturePtr ImageTexture;
  std::string ImageLabel;
};

struct AlertPanelOptions : PanelOptions {  // AlertPanel: a short message that goes by itself
  AlertPanelOptions() = default;
  explicit AlertPanelOptions(std::string message) : Message(std::move(message)) {}
  std::string Message;  // empty: none is shown
};
struct PopUpNotificationPanelOptions : PanelOptions {  // PopUpNotificationPanel: waits for those before it
  std::string Text;
  Quarvo::UIElement UiElement = Quarvo::UIElement::None;  // shown when Text is empty
  Engine::SpritePtr Sprite;
  std::function<void()> ClickAction;
  Engine::LifeRef Life;  // the message goes with what it belongs to, such as a round
};

struct SettingsPanelOptions : PanelOptions {
  Quarvo::PanelType PanelType = Quarvo::PanelType::GameSettingsSubPanel;  // the page that it opens on
};

}  // namespace Qel::Quarvo
