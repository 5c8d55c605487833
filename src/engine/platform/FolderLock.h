// Keeps a folder for one process. The system lets go of it when the process ends, however that happens.
#pragma once
#include <filesystem>

namespace Qel::Engine {

class FolderLock {
 public:
  explicit FolderLock(const std::filesystem::path& folder);  // at once, without waiting
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;

  bool IsTaken() const { return _isTaken; }  // by another process: this one must keep out

 private:
  int _file;
  bool _isTaken = false;
};

}  // namespace Qel::Engine
