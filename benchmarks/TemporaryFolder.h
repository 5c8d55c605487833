// A folder that is deleted with its object.
#pragma once

#include <unistd.h>

#include <filesystem>
#include <string>

namespace Qel::Quarvo {

class TemporaryFolder {
 public:
  explicit TemporaryFolder(const std::string& name = "bench")
      : _path(std::filesystem::temp_directory_path() / ("quarvo-" + name + "-" + std::to_string(getpid()))) {
    Remove();  // a killed program with the same process id may have left it
  }
  ~TemporaryFolder() { Remove(); }
  TemporaryFolder(const TemporaryFolder&) = delete;
  const std::filesystem::path& Path() const { return _path; }

 private:
  void Remove() const {
    std::error_code ignored;
    std::filesystem::remove_all(_path, ignored);
  }

  std::filesystem::path _path;
};

}  // namespace Qel::Quarvo
