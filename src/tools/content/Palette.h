// The colours of the game: ramps of five shades, from dark to light.
#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Color.h"

namespace Qel::Quarvo {

class Palette {
 public:
  using Rgba8 = Engine::Rgba8;
  using Ramp = std::array<Rgba8, 5>;

  // A line for each ramp: its name and five colours as rrggbb, or one, of which a ramp is made.
  explicit Palette(std::string_view text);

  std::string Declare(Rgba8 color);             // makes a ramp of a colour that the game names; "#rrggbb"
  Ramp Find(std::string_view name) const;       // std::runtime_error when there is none
  Rgba8 Color(std::string_view shade) const;    // "grass.2"
  Rgba8 Lighter(Rgba8 color, int steps) const;  // on the ramp that holds it, which must be one; darker when below 0
  Rgba8 Dye(int color) const;                   // by ColorId
  bool Holds(Rgba8 color) const { return _places.contains(KeyOf(color)); }
  const std::vector<std::pair<std::string, Ramp>>& All() const { return _ramps; }

 private:
  void Add(std::string name, const Ramp& ramp);
  static uint32_t KeyOf(Rgba8 color) { return uint32_t(color.R << 16 | color.G << 8 | color.B); }

  std::vector<std::pair<std::string, Ramp>> _ramps;
  std::map<uint32_t, std::pair<size_t, int>> _places;  // colour -> ramp and shade; the first ramp that has it
};

}  // namespace Qel::Quarvo
