// Text broken into lines and set into a box: what labels draw. Plain data apart from the font; main thread.
//
// The first letter with a direction decides how a paragraph is read. One that is read from the right begins at the
// right edge where others begin at the left one.
//
// Rich text: <b> <i> <color=red> <color=#RRGGBB> <color=#RRGGBBAA> with their closing tags; <sprite=N> is one of the
// pictures of the font, which counts as a letter. Anything else between angle brackets is shown as written, and <<> is
// a bracket that never begins a tag: PlainInRichText. Letters made of pixels smear when they are thickened: <b> leaves
// them as they are.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/text/Font.h"

namespace Qel::Engine {

enum class TextAlign : uint8_t { TopLeft, Top, TopRight, Left, Center, Right, BottomLeft, Bottom, BottomRight };

struct TextStyle {
  float Size = 48;  // units, of a line
  Color Tint = WHITE;
  TextAlign Align = TextAlign::TopLeft;
  bool IsRich = true, Wraps = true;
  bool IsCut = false;            // what does not fit into the box ends in "…"
  std::optional<Color> Outline;  // for texts over the world
  float LineSpacing = 1;
};

struct TextLayout {
  struct Quad {
    Rect Place, Uv;  // Place: pixels from the bottom left of the box
    Rgba8 Tint;
    float Slant = 0;  // the top lies that much farther right
  };
  struct Stop {  // a caret position: before a letter, or at the end of the text
    uint32_t Byte;
    float X, Y;      // units; Y: bottom of the line
    float End;       // X behind it: less than X when it is read from the right
    bool FromRight;  // its paragraph is read from the right
  };

  std::vector<Quad> Quads;
  std::vector<Stop> Stops;  // by place in the text; only for text that is not rich
  Vec2 Size{0};             // units, of the text itself
  float LineHeight = 0;     // units, from one line to the next
  int Lines = 0;
  bool IsCut = false;  // some of the text is missing

  // `box` in units, `scale`: pixels of a unit. A height of 0 sets the text from its top down to whatever it needs.
  void Set(Font& font, std::string_view text, const TextStyle& style, Vec2 box, float scale);
};

// Text of a player or a server, to stand within rich text as it was written.
std::string PlainInRichText(std::string_view text);

// A name or "#RRGGBB", "#RRGGBBAA".
std::optional<Rgba8> ReadColor(std::string_view text);

// The size of a text in units; without a width it does not wrap. `cutsWord`: whether a word is longer than a line.
Vec2 MeasureText(Font& font, std::string_view text, const TextStyle& style, float width = 0, bool* cutsWord = nullptr);

}  // namespace Qel::Engine
