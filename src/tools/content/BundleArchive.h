// An asset bundle in the making: a zip archive without packing. The same assets give the same bytes on every machine,
// which no library for archives promises from one version to the next.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "tools/content/AssetTarget.h"

namespace Qel::Quarvo {

class BundleArchive : public AssetTarget {
 public:
  // Adds a file. They are listed in this order. std::runtime_error when there is one of that name.
  void Write(std::string_view path, std::span<const std::byte> content) override;
  std::vector<std::byte> Finish() const;

 private:
  std::vector<std::byte> _files, _directory;
  std::set<std::string, std::less<>> _names;
};

}  // namespace Qel::Quarvo
