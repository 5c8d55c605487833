// Six houses of the villages as templates, which the game ships as files, and whatever a developer has put beside them.
#pragma once

#include <span>

#include "tools/templates/BaseGenerator.h"

namespace Qel::Quarvo {

class HouseGenerator : public BaseGenerator {
 public:
  static constexpr int SHIPPED = 6;

  HouseGenerator();  // throws std::runtime_error when one of the houses is missing or damaged

  // In the working folder: each piece as HouseGenerator_0.data and so on, and all that such files hold instead of the
  // present pieces. Both throw std::runtime_error; when reading fails, the present pieces stay.
  void Save() const;
  void Load();

  int Count() const { return int(Container.size()); }

  static Data Load(std::span<const uint8_t> file);  // RecordError when it is damaged; bytes after the cells are ignored
  static std::vector<uint8_t> ToBytes(const Data& piece);
};

}  // namespace Qel::Quarvo
