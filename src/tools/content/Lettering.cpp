/*
 * Draws text with a built-in alphabet straight into a Pixmap, and uses it to label grey plates of
 * one cell. Write looks up each character's place in LETTERS and takes the shape at the same place
 * in SHAPES; pixels outside the picture are left out, so text may run over the edge.
 */
#include "tools/content/Lettering.h"

#include <array>
#include <cstdint>

namespace Qel::Quarvo {
namespace {

// The order must be that of SHAPES: 26 letters, 10 digits and the underscore make its 37 entries.
constexpr std::string_view LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
// The shapes of letters and digits: five rows of three pixels, the upper left one in the highest bit.
constexpr std::array<uint16_t, 37> SHAPES = {
    0b010'101'111'101'101, 0b110'101'110'101'110, 0b011'100'100'100'011, 0b110'101'101'101'110, 0b111'100'110'100'111,
    0b111'100'110'100'100, 0b011'100'101'101'011, 0b101'101'111'101'101, 0b111'010'010'010'111, 0b001'001'001'101'010,
    0b101'101'110'101'101, 0b100'100'100'100'111, 0b101'111'111'101'101, 0b110'101'101'101'101, 0b010'101'101'101'010,
    0b110'101'110'100'100, 0b010'101'101'110'011, 0b110'101'110'101'101, 0b011'100'010'001'110, 0b111'010'010'010'010,
    0b101'101'101'101'111, 0b101'101'101'101'010, 0b101'101'111'111'101, 0b101'101'010'101'101, 0b101'101'010'010'010,
    0b111'001'010'100'111, 0b111'101'101'101'111, 0b010'110'010'010'111, 0b110'001'010'100'111, 0b110'001'010'001'110,
    0b101'101'111'001'001, 0b111'100'110'001'110, 0b011'100'110'101'010, 0b111'001'010'010'010, 0b010'101'010'101'010,
    0b010'101'011'001'110, 0b000'000'000'000'111};

}  // namespace

void Write(Pixmap& on, std::string_view text, int x, int y, Engine::Rgba8 color) {
  for (char letter : text) {
    const size_t index = LETTERS.find(letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter);
    // Bit 7, for example, is column 7 % 3 = 1 and row 7 / 3 = 2, the middle of the shape.
    // Characters without a shape draw nothing but still take up their 4 pixels.
    for (int bit = 0; index != LETTERS.npos && bit < 15; ++bit)
      if (SHAPES[index] >> (14 - bit) & 1 && on.IsInside(x + bit % 3, y + bit / 3))
        on.At(x + bit % 3, y + bit / 3) = color;
    x += 4;
  }
}

Pixmap StandIn(std::string_view name) {
  Pixmap plate(Pixmap::CELL, Pixmap::CELL, {148, 148, 156, 255});
  for (int i = 0; i < Pixmap::CELL; ++i) plate.At(i, 0) = plate.At(0, i) = {112, 112, 124, 255};
  constexpr Engine::Rgba8 INK{52, 52, 64, 255};
  Write(plate, name.substr(0, 3), 3, 3, INK);
  // The check also keeps substr from throwing, which it does when a name is shorter than 3.
  if (name.size() > 3) Write(plate, name.substr(3, 3), 3, 10, INK);
  return plate;
}

}  // namespace Qel::Quarvo
