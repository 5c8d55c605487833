/*
 * Looks for mistakes in finished pictures and returns them as lists of messages, so that one run
 * can show many at once. One check compares icons with each other, one compares pixels with the
 * palette, and one measures whether the pictures of whole blocks meet at their edges. The first
 * two only read what has been painted so far, whereas the last asks the book for its pictures and
 * may thereby have them painted.
 */
#include "tools/content/Checks.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <set>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "tools/content/ItemIcons.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo::Checks {
namespace {

std::string NameOf(const Item& item) { return KitloCore::ToString(item.ItemId) + " " + std::to_string(item.DecorId); }

// Whether hardly a pixel of one is another tenth lighter or darker, or of another colour, than that of the other.
bool LookAlike(const Pixmap& a, const Pixmap& b) {
  constexpr int FEWEST = 3;  // percent
  int seen = 0, different = 0;
  for (size_t i = 0; i < a.Pixels.size(); ++i) {
    const Engine::Rgba8 p = a.Pixels[i], q = b.Pixels[i];
    if (p.A == 0) continue;
    ++seen;
    const int brightness = std::max({p.R, p.G, p.B, q.R, q.G, q.B});
    // At a brightness of 200 the limit is 210, so a difference of 21 passes and one of 22 counts.
    // The added 10 forgives a single step in very dark colours.
    different += std::max({std::abs(p.R - q.R), std::abs(p.G - q.G), std::abs(p.B - q.B)}) * 10 > brightness + 10;
  }
  // With 256 seen pixels up to 7 may differ, as 700 < 768 but 800 is not. Two wholly clear icons
  // give 0 < 0 and so never look alike.
  return different * 100 < seen * FEWEST;
}

// Whether two variants are places of one block, such as its upper half: the game shows them alike.
bool IsSameBlock(const Item& a, const Item& b) {
  auto tileOf = [](const Item& item) {
    return TileMap::remap_table()[size_t(TileMap::GetTileID(item.ItemId, item.DecorId))];
  };
  return a.ItemId == b.ItemId && a.IsBlock && tileOf(a) == tileOf(b);
}

// How much neighbours differ over the edge of a tile that stands beside itself, measured by the most they do inside.
// Noise comes to 1.2 at times, frames begin at 1.5.
constexpr float MOST_SEAM = 1.35f;
// Pass (1, 0) to compare columns and (0, 1) to compare rows. The picture must be square, because
// Width limits both loops.
float Seam(const Pixmap& picture, int dx, int dy) {
  auto difference = [](Engine::Rgba8 a, Engine::Rgba8 b) {
    // Colours are weighted by alpha, so whatever colour a clear pixel still carries makes no
    // difference.
    return std::abs(a.R * a.A - b.R * b.A) + std::abs(a.G * a.A - b.G * b.A) + std::abs(a.B * a.A - b.B * b.A);
  };
  // Starting at 1 avoids a division by zero for a picture of a single colour, which gives 0.
  float inside = 1, edge = 0;
  for (int line = 0; line < picture.Width; ++line) {
    float sum = 0;
    for (int i = 0; i < picture.Width; ++i) {
      const int x = dx ? line : i, y = dx ? i : line;
      sum += float(difference(picture.At(x, y), picture.At(x + dx, y + dy)));
    }
    float& most = line + 1 < picture.Width ? inside : edge;
    most = std::max(most, sum);
  }
  return edge / inside;
}

}  // namespace

Problems OfPictures(const PictureBook& book, const TileAtlas& tiles, const ItemIcons& icons) {
  Problems problems;
  for (const std::string& tile : tiles.Missing())
    problems.push_back("No picture for the tile " + tile + ": content/tiles has no line for it");
  for (const std::string& item : icons.Missing()) problems.push_back("No picture for the item " + item);
  // Goes by what has been asked for up to now, so this must run after everything that shows
  // pictures has fetched them.
  for (const std::string& name : book.Unused()) problems.push_back("Nothing shows the picture " + name);
  std::map<std::vector<bool>, std::vector<const ItemIcons::Icon*>> silhouettes;
  for (const ItemIcons::Icon& icon : icons.All()) {
    std::vector<bool> silhouette;
    // Icons are grouped by shape, with half transparent pixels rounded to seen or unseen, and only
    // those of one group are compared.
    for (Engine::Rgba8 pixel : icon.Picture.Pixels) silhouette.push_back(pixel.A > 127);
    std::vector<const ItemIcons::Icon*>& others = silhouettes[silhouette];
    for (const ItemIcons::Icon* other : others)
      if (LookAlike(icon.Picture, other->Picture) && !IsSameBlock(*icon.Item, *other->Item))
        problems.push_back("Nobody can tell " + NameOf(*icon.Item) + " from " + NameOf(*other->Item));
    // Added after the comparison, so no icon meets itself and each pair is looked at once.
    others.push_back(&icon);
  }
  return problems;
}

Problems OfColors(const PictureBook& book, const ItemIcons& icons) {
  Problems problems;
  auto look = [&](const Pixmap& picture, const std::string& name) {
    for (Engine::Rgba8 pixel : picture.Pixels)
      if (pixel.A > 0 && !book.Colors().Holds(pixel)) {
        char color[8];
        std::snprintf(color, sizeof color, "%02x%02x%02x", pixel.R, pixel.G, pixel.B);
        problems.push_back("The picture " + name + " has the colour " + color + ", which is in no ramp");
        // One stray colour is enough for a message; without this a picture could fill the list
        // with its pixels.
        return;
      }
  };
  for (const std::string& family : book.Families())
    for (const std::string& name : book.NamesOf(family))
      if (const Pixmap* picture = book.Painted(name)) look(*picture, name);
  for (const ItemIcons::Icon& icon : icons.All())
    if (icon.Kind != ItemIcons::Kind::Block)
      look(icon.Picture, NameOf(*icon.Item));  // icons of blocks are shaded, so they have colours of their own
  return problems;
}

Problems OfWholeBlocks(PictureBook& book, const TileAtlas& tiles) {
  using Edges = TileAtlas::Edges;
  // Indexed by the same number as the faces of a tile, so both must keep the same order.
  constexpr const char* FACES[] = {"front", "E", "back", "W", "top", "bottom"};  // as a line of content/tiles says it
  Problems problems;
  std::set<TileMap::TileIds> whole;  // of blocks that make walls and floors
  for (const TileMap::Pair& pair : TileMap::Pairs())
    if (BlockSet::GetBlock(pair.Id, pair.First).IsCube()) whole.insert(pair.Tile);
  std::set<std::string> pictures = tiles.WidePictures();
  for (const auto& [tile, faces] : tiles.Pictures()) {
    if (!whole.contains(tile)) continue;
    for (size_t face = 0; face < faces.size(); ++face)
      if (faces[face].empty())
        problems.push_back("The tile " + KitloCore::ToString(tile) +
                           " has a black face: its line in content/tiles needs " + FACES[face] + "=PICTURE");
      else
        pictures.insert(faces[face]);
  }
  std::map<std::string, Edges> found;  // by name; a picture in several colours counts as one
  for (const std::string& name : pictures) {
    const Pixmap& picture = book.Find(name);
    // "stone:stone->gold" is counted under "stone", the name by which edges are looked up among
    // the declared ones below.
    Edges& edges = found[name.substr(0, name.find(':'))];
    // The highest value among the colours stands for all, so the order of the values in Edges
    // matters. A seam between left and right makes a picture Framed, whatever the rows do; one
    // between top and bottom alone makes it Layered.
    edges = std::max(edges, Seam(picture, 1, 0) > MOST_SEAM   ? Edges::Framed
                            : Seam(picture, 0, 1) > MOST_SEAM ? Edges::Layered
                                                              : Edges::Meet);
  }
  for (const auto& [name, edges] : found) {
    const auto declared = tiles.Declared().find(name);
    // A picture without a declaration has to meet on all sides.
    const Edges allowed = declared == tiles.Declared().end() ? Edges::Meet : declared->second;
    if (edges > allowed)
      problems.push_back("One sees where two blocks with the picture " + name +
                         " meet; if that is meant, content/tiles needs the line: " +
                         (edges == Edges::Framed ? "framed " : "layered ") + name);
    if (edges == Edges::Meet && allowed != edges)
      problems.push_back("The edges of " + name + " meet, though it is declared that they don't");
  }
  // Catches declarations left over for pictures that no whole block uses.
  for (const auto& [name, edges] : tiles.Declared())
    if (!found.contains(name)) problems.push_back("No whole block shows " + name + ", whose edges are declared");
  return problems;
}

}  // namespace Qel::Quarvo::Checks
