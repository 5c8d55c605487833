#include "mechanics/tiles/ITileEntity.h"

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
  if (std::exchange(_isLocked, true)) return false;
  _user = &player;
  return true;
}

}  // namespace Qel::Quarvo
