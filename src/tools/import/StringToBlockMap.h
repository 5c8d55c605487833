// Finds our block for the name that a page gives one. Case, order of the words and punctuation do not matter. One for
// each page, since directions follow its compass. Any thread.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

#include "native/BlockData.h"
#include "tools/import/CompassController.h"

namespace Qel::Quarvo::Converter {

class StringToBlockMap {
 public:
  explicit StringToBlockMap(const CompassController& compass);

  BlockData Block(const std::string& element) const;  // std::invalid_argument for an unknown name

  static std::string Normalize(std::string_view str);

 private:
  std::unordered_map<std::string, BlockData> _data;
};

}  // namespace Qel::Quarvo::Converter
