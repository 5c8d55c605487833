/*
 * Pairs each supported multiplayer type with its mode class and a new connection, and ties the
 * registration of the loaded world's components to the life of a returned handle.
 */
#include "network/modes/MakeMultiplayerComponents.h"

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
std::unique_ptr<IMultiplayerMode> Make(IServiceLocator& container) {
  return std::make_unique<Mode>(container, std::make_unique<MultiplayerClient>());
}

}  // namespace

std::unique_ptr<IMultiplayerMode> MakeMultiplayerMode(IServiceLocator& container, MultiplayerType type) {
  switch (type) {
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
      // Types without a client here, None among them, give null, which the caller must expect.
      return nullptr;
  }
}

std::shared_ptr<void> MakeMultiplayerComponents(IServiceLocator& container) {
  const GameData& game = *container.GameData();
  if (game.WorldData.MultiplayerType == MultiplayerType::None) return nullptr;
  INetworkContainer* network = container.Network();
  network->RegisterMultiplayerComponents(game.WorldData.MultiplayerType, game.IsPeer2Peer());
  // The pointer serves as a guard and doesn't own the container: its deleter only removes the
  // components when the last copy goes. The container must therefore outlive each copy of the
  // result.
  return {network, [](INetworkContainer* registered) { registered->RemoveMultiplayerComponents(); }};
}

}  // namespace Qel::Quarvo
