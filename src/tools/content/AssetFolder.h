// Where assets are written. A file that would not change is left alone, with its date, so that nothing that depends on
// it is built or tested again.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class AssetFolder {
 public:
  explicit AssetFolder(std::filesystem::path folder) : _folder(std::move(folder)) {}

  void Write(std::string_view path, std::span<const std::byte> content);  // std::runtime_error when it fails
  void WriteText(std::string_view path, std::string_view text);
  void WritePicture(std::string_view path, const Pixmap& picture);  // path without ending

  int Written() const { return _written; }

 private:
  std::filesystem::path _folder;
  int _written = 0;
};

}  // namespace Qel::Quarvo
