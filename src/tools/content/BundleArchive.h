// An asset bundle in the making: a zip archive without packing. The same assets give the same bytes on every machine,
// which no library for archives promises from one version to the next.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "tools/content/AssetTarget.h"

namespace Qel::Quarvo {

class BundleArchive : public AssetTarget {
 public:
  void Write(std::string_view path, std::span<const std::byte> content) override;  // listed in this order
  std::vector<std::byte> Finish() const;

 private:
  std::vector<std::byte> _files, _directory;
  uint16_t _count = 0;
};

}  // namespace Qel::Quarvo
