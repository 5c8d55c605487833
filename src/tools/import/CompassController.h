// Which side of a drawn building is North, and what its directions are in the world. Any thread.
#pragma once

#include <string>
#include <string_view>

#include "kitlo/enums/Direction.h"

namespace Qel::Quarvo::Converter {

class CompassController {
 public:
  explicit CompassController(KitloCore::Direction north) { InitRotations(north); }  // std::invalid_argument
  explicit CompassController(char direction);                                       // N, E, S or W
  static CompassController OfPage(std::string_view page);                           // by the letter in its compass

  KitloCore::Direction Direction = KitloCore::Direction::North;

  void InitRotations(KitloCore::Direction north);
  KitloCore::Direction Rotate(KitloCore::Direction d) const;  // twice gives the same again
  std::string ToString() const;
};

}  // namespace Qel::Quarvo::Converter
