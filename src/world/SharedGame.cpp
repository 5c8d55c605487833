/*
 * Saves the world while the flag is still off, then sets it, then tells listeners, who so find the
 * new value.
 */
#include "world/SharedGame.h"

#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void ShareGame(IServiceLocator& container, bool isShared) {
  GameData& game = *container.GameData();
  // Repeating the current state does nothing.
  if (game.IsPeer2PeerServer == isShared) return;
  if (isShared) container.World()->SaveWorld({});
  game.IsPeer2PeerServer = isShared;
  container.EventManager()->RaiseGameRulesChanged();
}

}  // namespace Qel::Quarvo
