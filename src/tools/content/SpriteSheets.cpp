#include "tools/content/SpriteSheets.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/platform/Files.h"
#include "tools/content/AssetFolder.h"
#include "tools/content/LandPainter.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"

namespace Qel::Quarvo {
namespace {

struct Entry {
  std::string Name, Border;
  const Pixmap* Picture;
  int X = 0, Y = 0;
};
struct Sheet {
  std::string Path;
  std::vector<Entry> Entries;
};

// Rows of sprites, the highest first, with a clear pixel between them.
void Pack(Sheet& sheet, AssetFolder& assets) {
  std::vector<Entry*> order;
  int widest = 0, area = 0;
  for (Entry& entry : sheet.Entries) {
    order.push_back(&entry);
    widest = std::max(widest, entry.Picture->Width + 1);
    area += (entry.Picture->Width + 1) * (entry.Picture->Height + 1);
  }
  std::ranges::stable_sort(order, std::greater(), [](const Entry* entry) { return entry->Picture->Height; });
  int width = 16;
  while (width < widest || width * width < area) width *= 2;
  int x = 0, y = 0, row = 0;
  for (Entry* entry : order) {
    if (x + entry->Picture->Width > width) x = 0, y += row, row = 0;
    entry->X = x, entry->Y = y;
    x += entry->Picture->Width + 1;
    row = std::max(row, entry->Picture->Height + 1);
  }
  Pixmap picture(width, y + row);
  std::string table = "<Atlas>\n";
  for (const Entry& entry : sheet.Entries) {
    const Pixmap& sprite = *entry.Picture;
    picture.Paste(sprite, entry.X, entry.Y);
    table += "  <Sprite name=\"" + entry.Name + "\" rect=\"" + std::to_string(entry.X) + " " +
             std::to_string(picture.Height - entry.Y - sprite.Height) + " " + std::to_string(sprite.Width) + " " +
             std::to_string(sprite.Height) + "\"" + (entry.Border.empty() ? "" : " border=\"" + entry.Border + "\"") +
             "/>\n";
  }
  assets.WritePicture(sheet.Path, picture);
  assets.WriteText(sheet.Path + ".atlas", table + "</Atlas>\n");
}

}  // namespace

void WriteSheets(PictureBook& book, const TileAtlas& tiles, AssetFolder& assets) {
  const std::string text = Engine::Files::ReadText(book.Folder() / "sheets.txt").value_or("");
  std::vector<Sheet> sheets;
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
      } else if (words[0] == "land" && words.size() == 9) {
        auto number = [&](size_t i) { return float(ReadNumber(words[i])); };
        assets.WritePicture(words[1], PaintLand(book, tiles,
                                                {.Seed = ReadNumber(words[2]),
                                                 .X = number(3),
                                                 .Y = number(4),
                                                 .Z = number(5),
                                                 .Yaw = number(6),
                                                 .Pitch = number(7),
                                                 .Distance = ReadNumber(words[8])}));
      } else if (words[0] == "sheet" && words.size() == 2) {
        sheets.push_back({std::string(words[1]), {}});
      } else if (words[0] == "sprite" && (words.size() == 3 || words.size() == 7) && !sheets.empty()) {
        sheets.back().Entries.push_back({std::string(words[1]), rest(3), &book.Find(words[2])});
      } else {
        throw std::runtime_error("Neither a texture, a sheet nor a sprite");
      }
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("sheets.txt:" + std::to_string(line.Number) + ": " + error.what());
    }
  for (Sheet& sheet : sheets) Pack(sheet, assets);
}

}  // namespace Qel::Quarvo
