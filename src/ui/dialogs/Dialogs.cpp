/*
 * Registers the screens for notices, questions and death with the UIManager, which other code then
 * asks for them by type.
 */
#include "ui/dialogs/Dialogs.h"

#include "ui/dialogs/DeathPanel.h"
#include "ui/dialogs/DialogPanel.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void RegisterDialogs(UIManager& screens) {
  screens.Register<AlertPanel>();
  screens.Register<DeathPanel>();
  screens.Register<DialogPanel>();
  screens.Register<DialogWithImagePanel>();
  screens.Register<PopUpNotificationPanel>();
}

}  // namespace Qel::Quarvo
