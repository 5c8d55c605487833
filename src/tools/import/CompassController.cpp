/*
 * Finds which drawn side is North, from a letter or from a page, and maps drawn directions to
 * those in the world. The constructors go through InitRotations, which sets the side that Rotate
 * later picks its sum by.
 */
#include "tools/import/CompassController.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Words.h"

namespace Qel::Quarvo::Converter {

using KitloCore::Direction;

namespace {

constexpr std::string_view COMPASS = "<span id=\"north\" class=\"pull-left\">";

Direction SideOf(char letter) {
  for (Direction side : {Direction::South, Direction::East, Direction::North, Direction::West})
    if (NameOf(side)[0] == letter) return side;
  return Direction::None;
}

}  // namespace

CompassController::CompassController(char direction) { InitRotations(SideOf(direction)); }

CompassController CompassController::OfPage(std::string_view page) {
  while (!page.empty()) {
    const size_t end = std::min(page.find_first_of("\n\t"), page.size());
    const std::string_view line = Engine::Trim(page.substr(0, end));
    page.remove_prefix(std::min(end + 1, page.size()));
    // The first line with the mark decides. If nothing follows the mark, a space stands in for the
    // letter, which matches no side.
    if (line.starts_with(COMPASS)) return CompassController(line.size() > COMPASS.size() ? line[COMPASS.size()] : ' ');
  }
  throw std::invalid_argument("can't set rotation");
}

void CompassController::InitRotations(KitloCore::Direction north) {
  Direction = north;
  if (north > KitloCore::Direction::West) throw std::invalid_argument("can't set rotation");
}

Direction CompassController::Rotate(KitloCore::Direction d) const {
  if (d > KitloCore::Direction::West) return d;
  // Direction is public and can be set without InitRotations, so it is checked again before it
  // becomes an index.
  if (Direction > KitloCore::Direction::West) throw std::logic_error(KitloCore::ToString(Direction));
  constexpr int SUMS[] = {2, 1, 0, 3};  // by North's side: a direction and its rotated one add up to this, modulo 4
  // Subtracting from a fixed sum undoes itself when repeated. With sum 0, direction 1 gives -1 & 3
  // = 3, and 3 gives 1 again.
  return KitloCore::Direction((SUMS[int(Direction)] - int(d)) & 3);
}

std::string CompassController::ToString() const {
  return "Qel.Quarvo.Converter.CompassController: North=" + KitloCore::ToString(Direction);
}

}  // namespace Qel::Quarvo::Converter
