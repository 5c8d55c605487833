/*
 * Registers the quest panels with the UI manager, passing the service locator on to the two whose
 * constructors take it.
 */
#include "ui/quests/Quests.h"

#include "ui/framework/UIManager.h"
#include "ui/quests/QuestCompletedPanel.h"
#include "ui/quests/QuestDescriptionPanel.h"
#include "ui/quests/QuestJournalPanel.h"

namespace Qel::Quarvo {

void RegisterQuests(UIManager& screens, IServiceLocator& container) {
  screens.Register<QuestCompletedPanel>(container);
  screens.Register<QuestDescriptionPanel>(container);
  screens.Register<QuestJournalPanel>();
}

}  // namespace Qel::Quarvo
