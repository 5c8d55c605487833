/*
 * Turns the palette text into named ramps of five shades and answers lookups by name, by shade or
 * by colour. The constructor and Declare both go through Add, which fills the list of ramps
 * together with the index from colour to place. Lighter relies on that index, so it can only move
 * colours that some ramp holds.
 */
#include "tools/content/Palette.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <stdexcept>

#include "kitlo/enums/ItemTypes.h"
#include "tools/content/Lines.h"

namespace Qel::Quarvo {
namespace {

using Engine::Rgba8;

Rgba8 ReadColor(std::string_view text) {
  uint32_t color = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), color, 16);
  // from_chars stops at the first character that is no hex digit: "12345g" has six characters, but
  // end stands before the g.
  if (text.size() != 6 || error != std::errc() || end != text.data() + 6)
    throw std::runtime_error("No colour: " + std::string(text));
  return {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color), 255};
}

// A ramp of four shades up to the colour itself, and one that is mixed with white.
Palette::Ramp Dyed(Rgba8 color) {
  constexpr int PERCENT[] = {45, 65, 85, 100};
  Palette::Ramp ramp;
  // Rounds to the nearest: a value of 200 becomes 90, 130, 170 and 200 in shades 0 to 3.
  auto part = [](int value, int percent) { return uint8_t((value * percent + 50) / 100); };
  for (size_t i = 0; i < 4; ++i)
    ramp[i] = {part(color.R, PERCENT[i]), part(color.G, PERCENT[i]), part(color.B, PERCENT[i]), 255};
  // White gives 179 + 76 = 255, so the sum just fits into a byte; 200 gives 216.
  auto light = [&](int value) { return uint8_t(part(value, 70) + 76); };
  ramp[4] = {light(color.R), light(color.G), light(color.B), 255};
  return ramp;
}

}  // namespace

Palette::Palette(std::string_view text) {
  for (const Line& line : ReadLines(text)) {
    const std::vector<std::string_view>& words = line.Words;
    if (words.size() != 6 && words.size() != 2)
      throw std::runtime_error("A ramp has five colours, or one: " + line.Text);
    Ramp ramp;
    if (words.size() == 2)
      ramp = Dyed(ReadColor(words[1]));
    else
      for (size_t i = 0; i < ramp.size(); ++i) ramp[i] = ReadColor(words[i + 1]);
    Add(std::string(words[0]), ramp);
  }
}

void Palette::Add(std::string name, const Ramp& ramp) {
  // Must come before the ramp is appended, while _ramps.size() is still its index to be. A colour
  // that is already known keeps its older place.
  for (size_t i = 0; i < ramp.size(); ++i) _places.try_emplace(KeyOf(ramp[i]), _ramps.size(), int(i));
  _ramps.emplace_back(std::move(name), ramp);
}

std::string Palette::Declare(Rgba8 color) {
  char name[8];
  std::snprintf(name, sizeof name, "#%02x%02x%02x", color.R, color.G, color.B);
  if (std::ranges::find(_ramps, name, &std::pair<std::string, Ramp>::first) == _ramps.end()) Add(name, Dyed(color));
  return name;
}

Palette::Ramp Palette::Find(std::string_view name) const {
  auto ramp = std::ranges::find(_ramps, name, [](const auto& r) { return std::string_view(r.first); });
  if (ramp == _ramps.end()) throw std::runtime_error("No ramp " + std::string(name));
  return ramp->second;
}

Palette::Rgba8 Palette::Color(std::string_view shade) const {
  const size_t dot = shade.find('.');
  const Ramp ramp = Find(shade.substr(0, dot));
  // "grass.2" has its dot at 5 and a length of 7, which gives 2. Without a dot, or with more than
  // one character behind it, the index is -1.
  const int index = dot != shade.npos && dot + 2 == shade.size() ? shade[dot + 1] - '0' : -1;
  if (index < 0 || index > 4) throw std::runtime_error("No shade " + std::string(shade));
  return ramp[size_t(index)];
}

Palette::Rgba8 Palette::Dye(int color) const { return Find(KitloCore::NameOf(KitloCore::ColorId(color)))[3]; }

Palette::Rgba8 Palette::Lighter(Rgba8 color, int steps) const {
  auto place = _places.find(KeyOf(color));
  if (place == _places.end()) {
    if (color.A == 0) return color;
    throw std::runtime_error("No ramp holds one of the colours: mixed ones come last");
  }
  auto [ramp, shade] = place->second;
  // Stops at the ends of the ramp: from shade 3, two steps up give 4 and four steps down give 0.
  Rgba8 result = _ramps[ramp].second[size_t(std::clamp(shade + steps, 0, 4))];
  result.A = color.A;
  return result;
}

}  // namespace Qel::Quarvo
