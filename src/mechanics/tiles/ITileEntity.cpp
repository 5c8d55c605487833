/*
 * Remembers which player uses an entity and reports what was done to it. Lock admits anybody,
 * while LockExclusively is there for kinds that serve one player at a time.
 */
#include "mechanics/tiles/ITileEntity.h"

#include "shell/IServiceLocator.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

bool ITileEntity::Lock(IPlayerController& player) {
  _user = &player;
  return false;
}

bool ITileEntity::UnLock() {
  const bool wasLocked = std::exchange(_isLocked, false);
  _user = nullptr;
  return wasLocked;
}

bool ITileEntity::LockExclusively(IPlayerController& player) {
  // A refusal leaves both the flag and the first player as they were.
  if (std::exchange(_isLocked, true)) return false;
  _user = &player;
  return true;
}

bool ITileEntity::IsHeard(IServiceLocator& container) const {
  const ITileEntityManager* hub = _isRegistered ? container.TileEntityManager() : nullptr;
  return hub && !hub->IsRepeating() && !hub->OperationDone.IsEmpty();
}

// Uses the manager without a null test, so IsHeard must have answered true before.
void ITileEntity::Announce(IServiceLocator& container, TileOperation operation) const {
  operation.Dimension = _dimension;
  operation.WorldPos = _worldPos;
  container.TileEntityManager()->OperationDone.Raise(operation);
}

}  // namespace Qel::Quarvo
