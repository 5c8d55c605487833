/*
 * Swaps a finished folder into its place, by one exchange where the system can, else by two moves
 * over a work path.
 */
#include "content/transfer/PutInPlace.h"

#include <fcntl.h>
#include <stdio.h>

#include "content/shared/SharedContent.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

void PutInPlace(const std::filesystem::path& folder, const std::filesystem::path& target) {
  if (renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, target.c_str(), RENAME_EXCHANGE) == 0) return;
  // Fallback when there is no older folder, or the file system cannot exchange the two.
  const std::filesystem::path old = PathHelper::NewWorkPath("old");
  const bool hasOld = Engine::Files::Exists(target);
  if (hasOld && !Engine::Files::Move(target, old)) throw FailedOperationException("The older copy cannot be moved");
  if (!Engine::Files::CreateFolder(target.parent_path()) || !Engine::Files::Move(folder, target)) {
    // A failed second move tries to bring the older folder back, so that `target` does not stay
    // empty.
    if (hasOld) Engine::Files::Move(old, target);
    throw FailedOperationException("What has arrived cannot be moved into place");
  }
  if (hasOld) Engine::Files::DeleteTree(old);
}

bool IsDiskFull() {
  // 1 << 20 is 1,048,576, so 1,048,575 free bytes count as full and 1,048,576 do not.
  constexpr int64_t LEAST = 1 << 20;  // bytes
  return Engine::Files::FreeBytes(PathHelper::WorldsSavePath()) < LEAST;
}

}  // namespace Qel::Quarvo
