#include "engine/platform/FolderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "engine/base/Log.h"

namespace Qel::Engine {

FolderLock::FolderLock(const std::filesystem::path& folder)
    : _file(open((folder / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
  int result = -1;
  do {
    result = _file < 0 ? -1 : flock(_file, LOCK_EX | LOCK_NB);
  } while (result != 0 && errno == EINTR);
  if (result == 0) return;
  _isTaken = errno == EWOULDBLOCK;
  // Some network disks know no locks. Their players must be able to play.
  if (!_isTaken) Log::Warning("The folder " + folder.string() + " cannot be locked: " + std::strerror(errno));
}

FolderLock::~FolderLock() {
  if (_file >= 0) close(_file);
}

}  // namespace Qel::Engine
