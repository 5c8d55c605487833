/*
 * Registers the four screens that lie over a running world; EffectsPanel takes no container, since
 * its effects come with the options of each opening.
 */
#include "ui/session/Session.h"

#include "ui/framework/UIManager.h"
#include "ui/session/ConsolePanel.h"
#include "ui/session/EffectsPanel.h"
#include "ui/session/GameMenuPanel.h"
#include "ui/session/SleepPanel.h"

namespace Qel::Quarvo {

void RegisterSession(UIManager& screens, IServiceLocator& container) {
  screens.Register<ConsolePanel>(container);
  screens.Register<EffectsPanel>();
  screens.Register<GameMenuPanel>(container);
  screens.Register<SleepPanel>(container);
}

}  // namespace Qel::Quarvo
