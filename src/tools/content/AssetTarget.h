// Where assets are written to: a folder, or a bundle.
#pragma once

#include <span>
#include <string_view>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class AssetTarget {
 public:
  virtual ~AssetTarget() = default;

  virtual void Write(std::string_view path, std::span<const std::byte> content) = 0;  // std::runtime_error if it fails
  void WriteText(std::string_view path, std::string_view text) { Write(path, std::as_bytes(std::span(text))); }
  virtual void WritePicture(std::string_view path, const Pixmap& picture) {  // path without ending
    Write(std::string(path) + ".png", picture.ToBitmap().EncodePng());
  }
};

}  // namespace Qel::Quarvo
