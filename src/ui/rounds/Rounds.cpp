/*
 * Makes the windows, banners and panels of rounds known to the engine and to the screen manager,
 * in one call.
 */
#include "ui/rounds/Rounds.h"

#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/rounds/MinigameResultsPanel.h"
#include "ui/rounds/MinigameResurrectPanel.h"
#include "ui/rounds/MinigameStatsPanel.h"
#include "ui/rounds/OlderRoundWindows.h"
#include "ui/rounds/SetupMinigamePanel.h"
#include "ui/rounds/TeamsPanel.h"
#include "ui/rounds/UpgradeDistributorPanel.h"

namespace Qel::Quarvo {

void RegisterRounds(UIManager& screens, IServiceLocator& container) {
  // These three are registered under a name and get no container; they reach the services through
  // the global instance.
  Engine::RegisterComponent<MinigameDeathWindow>("MinigameDeathWindow");
  Engine::RegisterComponent<MinigameDistributorUpgradeWindow>("MinigameDistributorUpgradeWindow");
  Engine::RegisterComponent<MinigameReceiveCoins>("MinigameReceiveCoins");
  // TeamRosterBanner::Add takes its rows from this pool. The roster itself needs no entry, as
  // TeamsPanel adds it in code.
  PooledBanner<TeammateBanner>::Register(container);
  screens.Register<MinigameResultsPanel>(container);
  screens.Register<MinigameResurrectPanel>(container);
  screens.Register<MinigameStatsPanel>(container);
  screens.Register<SetupMinigamePanel>(container);
  screens.Register<TeamsPanel>(container);
  screens.Register<UpgradeDistributorPanel>(container);
}

}  // namespace Qel::Quarvo
