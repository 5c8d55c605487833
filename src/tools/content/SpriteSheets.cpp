/*
 * Carries out the list in sheets.txt. Textures, materials, views and maps are handed to the asset
 * folder as their lines are read, while sprites are gathered under the latest sheet and packed by
 * WriteAtlas once the whole list has been read. Views and maps go through MakePicture with two
 * functions, one that hashes what the picture depends on and one that paints it. An error in a
 * line therefore stops the run before any sheet is written.
 */
#include "tools/content/SpriteSheets.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "blocks/looks/GameMeshTables.h"
#include "content/rounds/MapPicture.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "tools/content/AssetFolder.h"
#include "tools/content/LandPainter.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo {
namespace {

// A sheet while its sprites are still being gathered. They point at pictures in the book, which
// must stay where they are until WriteAtlas has run.
struct Sheet {
  std::string Path;
  std::vector<SheetSprite> Sprites;
};

}  // namespace

// Writes a sheet: rows of sprites, the highest first, with a clear pixel between them.
void WriteAtlas(std::string_view path, std::span<const SheetSprite> sprites, AssetTarget& assets) {
  struct Entry {
    const SheetSprite* Sprite;
    int X = 0, Y = 0;
  };
  // Stays in the order of the caller, which is also the order of the table. Packing sorts pointers
  // into it instead, so it must be complete before the first pointer is taken.
  std::vector<Entry> entries;
  int widest = 0, area = 0;
  for (const SheetSprite& sprite : sprites) {
    entries.push_back({&sprite});
    widest = std::max(widest, sprite.Picture->Width + 1);
    area += (sprite.Picture->Width + 1) * (sprite.Picture->Height + 1);
  }
  std::vector<Entry*> order;
  for (Entry& entry : entries) order.push_back(&entry);
  // Tall sprites first keeps rows of similar height together and wastes less room. The sort is
  // stable, so sprites of equal height keep their order and the same list gives the same sheet.
  std::ranges::stable_sort(order, std::greater(), [](const Entry* entry) { return entry->Sprite->Picture->Height; });
  // The smallest power of two from 16 up that holds the widest sprite and whose square holds the
  // whole area. Three sprites of 20 by 20 have a widest of 21 and an area of 3 * 441 = 1323: 16 is
  // too narrow, 32 * 32 = 1024 too small, so the width is 64. The height is not rounded and comes
  // out as 21.
  int width = 16;
  while (width < widest || width * width < area) width *= 2;
  int x = 0, y = 0, row = 0;
  for (Entry* entry : order) {
    const Pixmap& sprite = *entry->Sprite->Picture;
    // Tests without the clear pixel, so a sprite may end exactly at the right edge.
    if (x + sprite.Width > width) x = 0, y += row, row = 0;
    entry->X = x, entry->Y = y;
    x += sprite.Width + 1;
    row = std::max(row, sprite.Height + 1);
  }
  Pixmap picture(width, y + row);
  std::string table = "<Atlas>\n";
  for (const Entry& entry : entries) {
    const Pixmap& sprite = *entry.Sprite->Picture;
    const std::string& border = entry.Sprite->Border;
    picture.Paste(sprite, entry.X, entry.Y);
    // The table counts y from the bottom, while Y counts from the top. In a sheet 21 high, a
    // sprite of height 20 at Y 0 gets 21 - 0 - 20 = 1.
    table += "  <Sprite name=\"" + entry.Sprite->Name + "\" rect=\"" + std::to_string(entry.X) + " " +
             std::to_string(picture.Height - entry.Y - sprite.Height) + " " + std::to_string(sprite.Width) + " " +
             std::to_string(sprite.Height) + "\"" + (border.empty() ? "" : " border=\"" + border + "\"") + "/>\n";
  }
  assets.WriteText(std::string(path) + ".atlas", table + "</Atlas>\n");
  assets.WritePicture(path, picture);
}

namespace {

// Writes a view of the land. It shows few of the tiles: as long as these have not changed, nor the place of any, it
// would look the same.
void WriteLand(PictureBook& book, const TileAtlas& tiles, const LandView& view, const std::string& line,
               std::string_view path, AssetFolder& assets) {
  // Hashes the line, the table of places, the pictures of the cells listed in `seen`, and the
  // three pictures that are no cells of the atlas. The list is the text that the painter below
  // leaves in Seen: numbers with spaces between, each split into a position by CELLS.
  auto sourcesOf = [&](const std::string& seen) {
    std::string all = line + tiles.Table();
    for (const std::string_view cell : Engine::Words(seen)) {
      const int place = ReadNumber(cell);
      all += tiles.CutCell({uint8_t(place % TileAtlas::CELLS), uint8_t(place / TileAtlas::CELLS)}).Text();
    }
    for (const char* name : {"water", "lava", "clouds"}) all += book.Find(name).Text();
    return Engine::Hash128::Of(all);
  };
  assets.MakePicture(path, sourcesOf, [&] {
    std::set<int> cells;
    PaintedAsset land{PaintLand(book, tiles, view, &cells), ""};
    for (int cell : cells) land.Seen += std::to_string(cell) + " ";
    return land;
  });
}

// Writes a picture of one of the game's own maps. It is painted anew whenever a block looks different.
void WriteMapPicture(const TileAtlas& tiles, std::string_view key, int width, int height, const std::string& line,
                     std::string_view path, AssetFolder& assets) {
  const auto maps = RoundMaps();
  const auto map = std::ranges::find(maps, key, &RoundMap::Key);
  if (map == maps.end()) throw std::runtime_error("No map " + std::string(key));
  // Seen stays empty for a map, so the hash covers the whole first level of the atlas. Both
  // functions refer to locals of this one and must have run by the time MakePicture returns.
  assets.MakePicture(
      path,
      [&](const std::string&) { return Engine::Hash128::Of(line + tiles.Table() + tiles.Levels().front().Text()); },
      [&] {
        const std::unique_ptr<Native::MeshTables> tables = MakeMeshTables(tiles.Cells());
        const Engine::Bitmap atlas = tiles.Levels().front().ToBitmap();
        const Engine::Bitmap seen = DrawMapPicture(*map, width, height, {*tables, atlas});
        Pixmap picture(width, height);
        // Turns the rows upside down: at height 4, row 0 comes from row 3.
        for (int y = 0; y < height; ++y)
          for (int x = 0; x < width; ++x) picture.At(x, y) = seen.At(x, height - 1 - y);
        return PaintedAsset{std::move(picture), ""};
      });
}

}  // namespace

void WriteSheets(PictureBook& book, const TileAtlas& tiles, AssetFolder& assets) {
  const std::string text = Engine::Files::ReadText(book.Folder() / "sheets.txt").value_or("");
  std::vector<Sheet> sheets;
  // The try block is the body of the loop, so that whatever fails in a line is reported with its
  // number.
  for (const Line& line : ReadLines(text)) try {
      const std::vector<std::string_view>& words = line.Words;
      auto rest = [&](size_t first) {
        std::string joined;
        for (size_t i = first; i < words.size(); ++i) joined += (i > first ? " " : "") + std::string(words[i]);
        return joined;
      };
      if (words[0] == "texture" && words.size() >= 3) {
        assets.WritePicture(words[1], book.Find(words[2]));
        if (words.size() > 3) assets.WriteText(std::string(words[1]) + ".tex", rest(3) + "\n");
      } else if (words[0] == "material" && words.size() == 4) {
        const std::string path(words[1]);
        assets.WritePicture(path, book.Find(words[3]));
        assets.WriteText(path + ".material", "<Material shader=\"" + std::string(words[2]) +
                                                 "\"> <Texture name=\"_MainTex\" asset=\"" + path +
                                                 "\"/> </Material>\n");
      } else if (words[0] == "land" && (words.size() == 9 || words.size() == 11)) {
        auto number = [&](size_t i) { return float(ReadNumber(words[i])); };
        LandView view{.Seed = ReadNumber(words[2]),
                      .X = number(3),
                      .Y = number(4),
                      .Z = number(5),
                      .Yaw = number(6),
                      .Pitch = number(7),
                      .Distance = ReadNumber(words[8])};
        // Without the last two words the view keeps the default size of LandView.
        if (words.size() == 11) view.Width = ReadNumber(words[9]), view.Height = ReadNumber(words[10]);
        WriteLand(book, tiles, view, line.Text, words[1], assets);
      } else if (words[0] == "map" && words.size() == 5) {
        WriteMapPicture(tiles, words[2], ReadNumber(words[3]), ReadNumber(words[4]), line.Text, words[1], assets);
      } else if (words[0] == "sheet" && words.size() == 2) {
        sheets.push_back({std::string(words[1]), {}});
      } else if (words[0] == "sprite" && (words.size() == 3 || words.size() == 7) && !sheets.empty()) {
        // Either no border or all four numbers of one; with three words, rest(3) is empty and the
        // table leaves the border out. A sprite before the first sheet is refused.
        sheets.back().Sprites.push_back({std::string(words[1]), rest(3), &book.Find(words[2])});
      } else {
        throw std::runtime_error("Neither a texture, a material, a view, a map, a sheet nor a sprite");
      }
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("sheets.txt:" + std::to_string(line.Number) + ": " + error.what());
    }
  for (const Sheet& sheet : sheets) WriteAtlas(sheet.Path, sheet.Sprites, assets);
}

}  // namespace Qel::Quarvo
