// The pictures on the faces of blocks, as content/tiles tells: one sheet of 32 x 32 cells, and the table that says
// which cell a face shows.
//
//   tile GrassBlock top=grass_top side=grass_side bottom=dirt     faces: all top bottom side front back S E N W U D
//   tile Stone stone                                              one picture all around
//   tile LimeBedFoot like=RedBedFoot:Red->Lime                    the same in another colour
//   pin 0 31 grass_top                                            column and row from below, for cells named by others
//   framed gold_block                                             its edges need not meet: it ends with its block
//   layered grass_side                                            nor need its upper and lower one
//   wide grass_top                                                blocks that stand side by side show it together, four
//                                                                 across and four up, so that it does not repeat on
//                                                                 each
#pragma once

#include <array>
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "blocks/looks/TileMap.h"
#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class PictureBook;

class TileAtlas {
 public:
  static constexpr int CELLS = 32, LEVELS = 5;

  TileAtlas(PictureBook& book, const std::filesystem::path& folder);  // std::runtime_error names file and line

  const TileMap::Cells& Cells() const { return _cells; }
  const TileMap::Wides& Wides() const { return _wides; }
  std::string Table() const;  // as TileMap::ReadCells and ReadWides take it
  const Pixmap& Sheet() const { return _levels[0]; }
  const std::vector<Pixmap>& Levels() const { return _levels; }         // each half the one before
  std::vector<Pixmap> Paint(std::string_view change) const;             // all levels, with a recipe on each picture
  const std::vector<std::string>& Missing() const { return _missing; }  // tiles of blocks that have no line
  Pixmap CutCell(TileMap::Cell cell) const;
  int Used() const { return int(_places.size()); }

  using Faces = std::array<std::string, TileMap::FACES>;  // names of pictures; an empty one shows nothing
  const std::map<TileMap::TileIds, Faces>& Pictures() const { return _faces; }
  const std::set<std::string>& WidePictures() const { return _widePictures; }
  enum class Edges : uint8_t { Meet, Layered, Framed };
  const std::map<std::string, Edges>& Declared() const { return _edges; }  // of pictures that need not meet all around

 private:
  void ReadFile(const std::filesystem::path& file);
  void Pin(int column, int row, const std::string& picture);
  TileMap::Cell Place(const std::string& picture, int size = 1);

  PictureBook& _book;
  std::map<TileMap::TileIds, Faces> _faces;
  std::map<std::string, Edges> _edges;
  std::set<std::string> _widePictures;
  struct Room {
    TileMap::Cell Cell;  // the lower left one
    int Size;            // how many on each side
  };
  std::map<std::string, Room> _places;  // of each picture
  std::array<bool, CELLS * CELLS> _isTaken{};
  TileMap::Cells _cells{};
  TileMap::Wides _wides{};
  std::vector<Pixmap> _levels;
  std::vector<std::string> _missing;
};

}  // namespace Qel::Quarvo
