// The game's own font: content/fonts/NAME.letters, made into a font file that FreeType reads.
//
//   letters A B C          strips of pixel maps side by side: up to seven rows from the top of capitals to the base
//   line, .xxx. xxxx. .xxx.      and two below it. Letters are parted by as much as their own widths say, plus one
//   pixel marks acute ogonek     what is put on letters, in the same way acute ÁA ÉE            Á is A with that mark;
//   "beside": with a small stroke at its right same АA                the first looks like the second
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace Qel::Quarvo {

struct LetterMap {
  std::vector<std::string> Rows;  // from the top; "x" is drawn
  int Top = 0;                    // row of the first: 0 is the top of capitals, 7 the first one below the base line
  int Width = 0;                  // without the pixel between letters

  friend bool operator==(const LetterMap&, const LetterMap&) = default;
};

std::map<char32_t, LetterMap> ReadLetters(std::string_view text);  // std::runtime_error names the line

std::string WriteFont(std::string_view name, const std::map<char32_t, LetterMap>& letters);  // as a .bdf file

}  // namespace Qel::Quarvo
