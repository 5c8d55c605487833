#include "tools/content/TileAtlas.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <utility>

#include "engine/platform/Files.h"
#include "native/MeshTables.h"
#include "tools/content/Lettering.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"
#include "tools/content/Recipes.h"

namespace Qel::Quarvo {
namespace {

using Engine::Rgba8;
using TileMap::Cell;
using TileMap::TileIds;

// Faces stand in the order South (front), East, North, West, Up, Down.
struct FaceWord {
  std::string_view Name;
  std::initializer_list<size_t> Faces;
};
// The numbers are places in the order given above. Several words may mean the same face, as "top"
// and "U" both mean 4.
const FaceWord WORDS[] = {{"all", {0, 1, 2, 3, 4, 5}},
                          {"top", {4}},
                          {"bottom", {5}},
                          {"side", {0, 1, 2, 3}},
                          {"front", {0}},
                          {"back", {2}},
                          {"S", {0}},
                          {"E", {1}},
                          {"N", {2}},
                          {"W", {3}},
                          {"U", {4}},
                          {"D", {5}},
                          {"ends", {4, 5}}};

// Tiles that are drawn from textures of their own.
constexpr TileIds ELSEWHERE[] = {TileIds::Default, TileIds::FlowingWater, TileIds::FlowingLava, TileIds::Fire};

// The four pixels that become one of half the size. Clear ones count for the colour only when they have one.
Rgba8 Mean(const Pixmap& from, int x, int y) {
  int red = 0, green = 0, blue = 0, weight = 0, alpha = 0;
  for (int i = 0; i < 4; ++i) {
    const Rgba8 pixel = from.At(2 * x + i % 2, 2 * y + i / 2);
    // A clear pixel with a colour weighs in fully for the colour but adds nothing to the alpha. A
    // clear black one has share 0, so it does not darken the edges of a cutout.
    const int share = pixel.A == 0 && (pixel.R | pixel.G | pixel.B) ? 255 : pixel.A;
    red += pixel.R * share, green += pixel.G * share, blue += pixel.B * share;
    weight += share, alpha += pixel.A;
  }
  // This happens only when all four are clear and black, and it keeps the division below from
  // dividing by 0.
  if (weight == 0) return Pixmap::CLEAR;
  auto part = [&](int sum) { return uint8_t((sum + weight / 2) / weight); };
  return {part(red), part(green), part(blue), uint8_t((alpha + 2) / 4)};
}

// Plants and leaves would thin out with distance, as half of their edges fall below the limit: so as many pixels stay
// seen as in the picture itself.
void KeepCoverage(Pixmap& cell, const Pixmap& original) {
  // Only a picture whose pixels are either fully clear or fully solid, with at least one clear, is
  // a cutout. One with half-clear pixels keeps its averaged alpha.
  const bool isCutout = std::ranges::all_of(original.Pixels, [](Rgba8 p) { return p.A == 0 || p.A == 255; }) &&
                        std::ranges::any_of(original.Pixels, [](Rgba8 p) { return p.A == 0; });
  if (!isCutout) return;
  const size_t seen = size_t(std::ranges::count(original.Pixels, 255, &Rgba8::A));
  // The share of seen pixels carried over to the smaller size and rounded: 128 of 256 seen give
  // (128 * 64 + 128) / 256 = 32 of 64. In a cell of one pixel, 128 seen still give 1 but 127 give
  // 0.
  const size_t wanted = (seen * cell.Pixels.size() + original.Pixels.size() / 2) / original.Pixels.size();
  std::vector<size_t> order(cell.Pixels.size());
  for (size_t i = 0; i < order.size(); ++i) order[i] = i;
  // The most solid pixels come first. The sort is stable so that equal ones keep their order and
  // the same picture gives the same result each time.
  std::ranges::stable_sort(order, [&](size_t a, size_t b) { return cell.Pixels[a].A > cell.Pixels[b].A; });
  for (size_t i = 0; i < order.size(); ++i) {
    uint8_t& alpha = cell.Pixels[order[i]].A;
    // A pixel with nothing seen beneath it stays clear even if fewer than wanted are then left.
    alpha = i < wanted && alpha > 0 ? 255 : 0;
  }
}

// What still stands out in a small copy would crawl when one moves: its pixels come closer to their mean.
void Soften(Pixmap& cell, int level) {
  // There must be an entry for each of the LEVELS. The 0 at the front leaves the full-size picture
  // as it is.
  constexpr int SHARES[] = {0, 25, 50, 70, 90};  // by mip level: percent of the mean colour that is mixed in
  int64_t red = 0, green = 0, blue = 0, count = 0;
  for (Rgba8 pixel : cell.Pixels) {
    if (pixel.A == 0) continue;
    red += pixel.R, green += pixel.G, blue += pixel.B, ++count;
  }
  if (count == 0) return;
  const int share = SHARES[level];
  auto mix = [&](uint8_t& part, int64_t sum) {
    // At level 2 a part of 200 with a mean of 100 becomes (200 * 50 + 100 * 50 + 50) / 100 = 150.
    // Alpha is left alone, so the coverage set before stays.
    part = uint8_t((part * (100 - share) + sum / count * share + 50) / 100);
  };
  for (Rgba8& pixel : cell.Pixels)
    if (pixel.A > 0) mix(pixel.R, red), mix(pixel.G, green), mix(pixel.B, blue);
}

}  // namespace

// The cells that a wide picture takes here and the number that the mesh tables count with have to
// change together.
static_assert(PictureBook::WIDE_TILES == Native::WIDE_CELLS);

TileAtlas::TileAtlas(PictureBook& book, const std::filesystem::path& folder) : _book(book) {
  // A face without a picture keeps its default entry in the table, so no picture may be put here;
  // a pin to this cell is refused as well.
  _isTaken[0] = true;  // the cell of tiles that show nothing
  for (const std::string& file : Engine::Files::List(folder, "*.tiles")) ReadFile(folder / file);

  // Tiles that blocks really use. The set drops repeats and fixes the order in which missing tiles
  // are reported and placed.
  std::set<TileIds> wanted;
  for (const TileMap::Pair& pair : TileMap::Pairs())
    if (pair.Id != ItemId::Painting && std::ranges::find(ELSEWHERE, pair.Tile) == std::end(ELSEWHERE))
      wanted.insert(pair.Tile);
  // Wide pictures need a whole square of free cells, which the single ones would soon break up.
  for (const std::string& wide : _widePictures) Place(wide, PictureBook::WIDE_TILES);  // while there is room for them
  for (const auto& [tile, faces] : _faces)
    for (size_t face = 0; face < faces.size(); ++face)
      if (!faces[face].empty()) _cells[size_t(tile)][face] = Place(faces[face]);
  for (TileIds tile : wanted)
    if (!_faces.contains(tile)) {
      _missing.push_back(KitloCore::ToString(tile));
      _cells[size_t(tile)].fill(Place("?" + _missing.back()));
    }
  // A wide picture is looked up by the cell of the single picture of the same name, so that one
  // must have been placed by a face or a pin. The call of Place merely finds the room given above,
  // which is why it needs no size.
  for (const std::string& wide : _widePictures) {
    const auto place = _places.find(wide.substr(PictureBook::WIDE.size()));
    if (place == _places.end()) throw std::runtime_error("No tile shows what is to be " + wide);
    _wides[size_t(TileMap::IndexOf(place->second.Cell))] = Place(wide);
  }
  // Painting draws what has a room by now, so anything placed later would be missing from the
  // sheet.
  _levels = Paint({});
}

void TileAtlas::ReadFile(const std::filesystem::path& file) {
  const std::string text = Engine::Files::ReadText(file).value_or("");
  for (const Line& line : ReadLines(text)) try {
      const std::vector<std::string_view>& words = line.Words;
      // A pin with another number of words falls through to the error further down.
      if (words[0] == "pin" && words.size() == 4) {
        Pin(ReadNumber(words[1]), ReadNumber(words[2]), std::string(words[3]));
        continue;
      }
      if (words[0] == "framed" || words[0] == "layered") {
        for (std::string_view picture : std::span(words).subspan(1))
          _edges[std::string(picture)] = words[0] == "framed" ? Edges::Framed : Edges::Layered;
        continue;
      }
      if (words[0] == "wide") {
        for (std::string_view picture : std::span(words).subspan(1))
          _widePictures.insert(std::string(PictureBook::WIDE) + std::string(picture));
        continue;
      }
      if (words[0] != "tile" || words.size() < 3) throw std::runtime_error("Neither a tile nor a pin");
      const auto tile = KitloCore::FromName<TileIds>(words[1]);
      if (!tile) throw std::runtime_error("No tile " + std::string(words[1]));
      // Faces start empty and words apply from left to right, the later one winning: "side=a
      // front=b" gives b in front, a on the other three sides and nothing above or below.
      Faces faces;
      for (std::string_view word : std::span(words).subspan(2)) {
        const size_t sign = word.find('=');
        const std::string_view name = sign == word.npos ? "all" : word.substr(0, sign);
        const std::string_view picture = sign == word.npos ? word : word.substr(sign + 1);
        // This replaces all faces set so far, so it belongs before the words that change single
        // faces. The model must have been read already. What follows the colon is added to each
        // picture's name as a recipe: "bed" with ":Red->Lime" becomes "bed:Red->Lime". Empty faces
        // are passed over, or the recipe alone would count as a name.
        if (name == "like") {
          const size_t colon = picture.find(':');
          const auto model = KitloCore::FromName<TileIds>(picture.substr(0, colon));
          if (!model || !_faces.contains(*model)) throw std::runtime_error("No tile above: " + std::string(picture));
          faces = _faces[*model];
          if (colon != picture.npos)
            for (std::string& face : faces)
              if (!face.empty()) face += picture.substr(colon);
          continue;
        }
        auto known = std::ranges::find(WORDS, name, &FaceWord::Name);
        if (known == std::end(WORDS)) throw std::runtime_error("No face " + std::string(name));
        // "none" empties a face again, for instance one taken over by "like".
        for (size_t face : known->Faces) faces[face] = picture == "none" ? "" : picture;
      }
      if (!_faces.emplace(*tile, faces).second) throw std::runtime_error("There are two lines for this tile");
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(file.filename().string() + ":" + std::to_string(line.Number) + ": " + error.what());
    }
}

// Runs while files are read, before Place looks for room, so a pinned picture is later found where
// it was pinned.
void TileAtlas::Pin(int column, int row, const std::string& picture) {
  if (column < 0 || row < 0 || column >= CELLS || row >= CELLS) throw std::runtime_error("No such cell");
  bool& isTaken = _isTaken[size_t(row * CELLS + column)];
  if (isTaken) throw std::runtime_error("This cell is taken");
  isTaken = true;
  _places.emplace(picture, Room{{uint8_t(column), uint8_t(row)}, 1});
}

// Finds room for a picture of `size` cells on each side.
TileMap::Cell TileAtlas::Place(const std::string& picture, int size) {
  if (auto place = _places.find(picture); place != _places.end()) return place->second.Cell;
  // Steps of the size keep wide pictures on multiples of it: with 4, corners lie at 0, 4 and so on
  // up to 28, and none reaches over the edge.
  for (int row = 0; row < CELLS; row += size)
    for (int column = 0; column < CELLS; column += size) {
      std::vector<size_t> cells;
      // With size 4, row 4 and column 8, i = 5 means row 5 and column 9, which is cell 5 * 32 + 9
      // = 169. All cells are tested before the first is marked.
      for (int i = 0; i < size * size; ++i) cells.push_back(size_t((row + i / size) * CELLS + column + i % size));
      if (std::ranges::any_of(cells, [this](size_t cell) { return _isTaken[cell]; })) continue;
      for (size_t cell : cells) _isTaken[cell] = true;
      return _places.emplace(picture, Room{{uint8_t(column), uint8_t(row)}, size}).first->second.Cell;
    }
  throw std::runtime_error("The sheet of tiles is full");
}

std::vector<Pixmap> TileAtlas::Paint(std::string_view change) const {
  std::vector<Pixmap> levels;
  for (int level = 0; level < LEVELS; ++level)
    levels.emplace_back(CELLS * Pixmap::CELL >> level, CELLS * Pixmap::CELL >> level);
  for (const auto& [name, room] : _places) {
    Pixmap original = name.starts_with('?') ? StandIn(name.substr(1)) : _book.Find(name);
    // The namespace is needed because the member of the same name would hide the free function.
    if (!change.empty()) original = Quarvo::Paint(_book, name, change, std::move(original));
    const int whole = room.Size * Pixmap::CELL;
    if (original.Width != whole || original.Height != whole)
      throw std::runtime_error("A tile is 16 x 16 pixels, and a wide one 64 x 64, not so " + name);
    Pixmap picture = original;
    for (int level = 0, size = whole; level < LEVELS; ++level, size /= 2) {
      if (level > 0) {
        Pixmap half(size, size);
        for (int y = 0; y < size; ++y)
          for (int x = 0; x < size; ++x) half.At(x, y) = Mean(picture, x, y);
        picture = half;
      }
      // Coverage and softening go into a copy. The next level is halved from the plain picture, so
      // their effects do not add up from level to level.
      Pixmap shown = picture;
      if (level > 0) KeepCoverage(shown, original);
      Soften(shown, level);
      const int cell = size / room.Size, left = room.Cell.Column * cell;
      // Rows of cells count from below but rows of pixels from above. At full size a single cell
      // in row 31 starts at pixel 0 and one in row 0 at 496; a wide one in row 0 starts at (32 - 0
      // - 4) * 16 = 448.
      const int top = (CELLS - room.Cell.Row - room.Size) * cell;
      for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) levels[size_t(level)].At(left + x, top + y) = shown.At(x, y);
    }
  }
  return levels;
}

// Takes the full-size sheet as the constructor painted it, with no recipe, and turns the row
// around as Paint does.
Pixmap TileAtlas::CutCell(Cell cell) const {
  return Sheet().Cut(cell.Column * Pixmap::CELL, (CELLS - 1 - cell.Row) * Pixmap::CELL, Pixmap::CELL, Pixmap::CELL);
}

std::string TileAtlas::Table() const {
  std::string table = "# Tile, then column and row of its faces South East North West Up Down\n";
  auto add = [&](TileIds tile) {
    table += KitloCore::NameOf(tile);
    for (Cell cell : _cells[size_t(tile)]) table += " " + std::to_string(cell.Column) + " " + std::to_string(cell.Row);
    table += "\n";
  };
  for (size_t tile = 0; tile < _cells.size(); ++tile)
    if (!KitloCore::NameOf(TileIds(tile)).starts_with("Painting_")) add(TileIds(tile));
  // Only cells that have a wide picture get a line: the column and row of the single cell, then
  // those of the wide one's lower left cell. Cell 37 is written as column 5, row 1.
  for (int cell = 0; cell < CELLS * CELLS; ++cell)
    if (const Cell wide = _wides[size_t(cell)]; wide != Cell{})
      table += "wide " + std::to_string(cell % CELLS) + " " + std::to_string(cell / CELLS) + " " +
               std::to_string(wide.Column) + " " + std::to_string(wide.Row) + "\n";
  return table;
}

}  // namespace Qel::Quarvo
