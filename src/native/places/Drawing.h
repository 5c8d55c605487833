// A house, a room or a length of gallery as text: layers from the ground up with an empty line between them, north at
// the top, and a letter for each cell. "3*" before a layer repeats it. Uneven layers and letters that
// the legend lacks do not compile.
#pragma once

#include <span>
#include <string_view>

#include "native/places/Mark.h"

namespace Qel::Native {

struct Key {
  char Letter;
  Mark What;
};

class Drawing {
 public:
  // '.' is air and '_' leaves the land.
  consteval Drawing(std::span<const Key> legend, std::string_view layers);

  int SizeX() const { return _sizeX; }
  int SizeY() const { return _sizeY; }
  int SizeZ() const { return _sizeZ; }

  template <class Visit>
  void ForEach(Visit visit) const {
    Read([&](int x, int y, int row, char letter) { visit(x, y, _sizeZ - 1 - row, Find(letter)); });
  }

 private:
  template <class Visit>
  constexpr void Read(Visit visit) const {
    int y = 0;
    for (std::size_t at = 0; at < _layers.size();) {
      while (at < _layers.size() && _layers[at] == '\n') ++at;
      if (at == _layers.size()) return;
      int times = 1;
      if (at + 1 < _layers.size() && _layers[at + 1] == '*') times = _layers[at] - '0', at += 2;
      if (_layers[at] == '\n') ++at;
      const std::size_t first = at;
      for (; times > 0; --times, ++y) {
        int x = 0, row = 0;
        for (at = first; at < _layers.size() && _layers[at] != '\n'; ++at) {
          visit(x++, y, row, _layers[at]);
          if (at + 1 < _layers.size() && _layers[at + 1] == '\n') ++at, ++row, x = 0;
        }
      }
    }
  }

  constexpr const Mark& Find(char letter) const {
    if (letter == '.') return Marks::AIR;
    if (letter == '_') return Marks::LEAVE;
    for (const Key& key : _legend)
      if (key.Letter == letter) return key.What;
    throw "the legend lacks a letter";
  }

  std::span<const Key> _legend;
  std::string_view _layers;
  int _sizeX = 0, _sizeY = 0, _sizeZ = 0;
};

// After the class: clang makes no constants of templates that come later, such as Read.
consteval Drawing::Drawing(std::span<const Key> legend, std::string_view layers) : _legend(legend), _layers(layers) {
  int width = 0, rows = 0;
  Read([&](int x, int y, int z, char letter) {
    if (y == 0) width = x + 1 > width ? x + 1 : width, rows = z + 1 > rows ? z + 1 : rows;
    _sizeY = y + 1 > _sizeY ? y + 1 : _sizeY;
    Find(letter);
  });
  _sizeX = width, _sizeZ = rows;
  int cells = 0;
  Read([&](int x, int, int z, char) {
    if (x >= width || z >= rows) throw "a layer is larger than the first";
    ++cells;
  });
  if (cells != width * rows * _sizeY) throw "a layer is smaller than the first";
}

}  // namespace Qel::Native
