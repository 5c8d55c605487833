// What the screens that everybody uses are told.
#pragma once

#include <functional>
#include <string>

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(DialogButtonStyleType, int32_t, Default = 0, Alert = 1, Confirm = 2)

// DialogPanel. OK runs only its action, which closes the dialog itself; Cancel closes it, then runs its action.
struct OneButtonPanelOptions {
  std::string MessageText, OkButtonText;
  std::function<void()> OkButtonAction;
  DialogButtonStyleType OkButtonStyle = DialogButtonStyleType::Default;
  bool BackgroundCanClosePanel = false;
};
struct TwoButtonPanelOptions : OneButtonPanelOptions {
  std::string CancelButtonText;
  std::function<void()> CancelButtonAction;
  DialogButtonStyleType CancelButtonStyle = DialogButtonStyleType::Default;
};

struct AlertPanelOptions {  // AlertPanel: a short message that goes by itself
  std::string Message;
};
struct PopUpNotificationPanelOptions {  // PopUpNotificationPanel
  std::string Text;
  std::function<void()> ClickAction;
};

}  // namespace Qel::Quarvo
