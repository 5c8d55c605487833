#include "ui/session/Session.h"

#include "ui/framework/UIManager.h"
#include "ui/session/GameMenuPanel.h"

namespace Qel::Quarvo {

void RegisterSession(UIManager& screens, IServiceLocator& services) { screens.Register<GameMenuPanel>(services); }

}  // namespace Qel::Quarvo
