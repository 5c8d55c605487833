#include "network/modes/MakeMultiplayerComponents.h"

#include "network/link/lan/LanWorldsController.h"
#include "network/modes/MultiplayerClient.h"
#include "network/modes/SpectatorsManager.h"
#include "network/rounds/EggWarsManager.h"
#include "network/rounds/KnockoutManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo {

namespace {

template <class Mode>
std::unique_ptr<BaseMultiplayerModeManager> Make(IServiceLocator& container) {
  return std::make_unique<Mode>(container, std::make_unique<MultiplayerClient>());
}

std::unique_ptr<BaseMultiplayerModeManager> MakeMode(IServiceLocator& container) {
  const GameData& game = *container.GameData();
  if (game.IsPeer2Peer()) return nullptr;
  switch (game.WorldData.MultiplayerType) {
    case MultiplayerType::Spectator:
      return Make<SpectatorsManager>(container);
    case MultiplayerType::SnowballFight:
      return Make<SnowballFightManager>(container);
    case MultiplayerType::EggWars:
      return Make<EggWarsManager>(container);
    case MultiplayerType::BedWars:
      return Make<BedWarsManager>(container);
    case MultiplayerType::SkyWars:
      return Make<SkyWarsManager>(container);
    default:
      return nullptr;
  }
}

}  // namespace

std::shared_ptr<void> MakeMultiplayerComponents(IServiceLocator& container) {
  std::unique_ptr<BaseMultiplayerModeManager> mode = MakeMode(container);
  if (!mode) return nullptr;
  if (const LanWorldsController* worlds = container.Network()->LanWorlds())
    worlds->NickName();  // gives the player a name if he has none
  container.Network()->SetMultiplayerManager(mode.get());
  return {mode.release(), [&container](BaseMultiplayerModeManager* gone) {
            container.Network()->SetMultiplayerManager(nullptr);
            delete gone;
          }};
}

}  // namespace Qel::Quarvo
