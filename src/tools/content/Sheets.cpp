/*
 * Lays pictures out as a labelled grid on one pixmap. One function takes the pictures of a family
 * from the picture book, the other takes either the block icons or the remaining ones. Both work
 * out the number of rows first, since the sheet's height depends on it, and then paste and label
 * one field after another.
 */
#include "tools/content/Sheets.h"

#include <algorithm>

#include "tools/content/ItemIcons.h"
#include "tools/content/Lettering.h"
#include "tools/content/PictureBook.h"

namespace Qel::Quarvo {

Pixmap ContactSheet(PictureBook& book, std::string_view family) {
  constexpr int SCALE = 3, COLUMNS = 12, GAP = 8, FIELD = 2 * Pixmap::CELL * SCALE;
  constexpr Engine::Rgba8 GROUND{58, 62, 76, 255}, INK{190, 196, 210, 255};
  const std::vector<std::string> names = book.NamesOf(family);
  // Rounds up: 13 names give (13 + 11) / 12 = 2 rows. No names give 0 rows, which leaves a strip
  // GAP pixels high.
  const int rows = (int(names.size()) + COLUMNS - 1) / COLUMNS;
  Pixmap sheet(COLUMNS * (FIELD + GAP) + GAP, rows * (FIELD + GAP + 8) + GAP, GROUND);
  for (size_t i = 0; i < names.size(); ++i) {
    const Pixmap& picture = book.Find(names[i]);
    const int x = GAP + int(i) % COLUMNS * (FIELD + GAP), y = GAP + int(i) / COLUMNS * (FIELD + GAP + 8);
    if (picture.Width == Pixmap::CELL && picture.Height == Pixmap::CELL) {
      const Pixmap tile = picture.Enlarged(SCALE);
      // Four copies in a square show whether the edges of a cell-sized picture join when it
      // repeats.
      for (int part = 0; part < 4; ++part) sheet.Paste(tile, x + part % 2 * tile.Width, y + part / 2 * tile.Height);
    } else {
      // A picture longer than FIELD divides to 0, is raised to 1, and loses what sticks out in the
      // cut below.
      const int scale = std::clamp(FIELD / std::max(picture.Width, picture.Height), 1, 6);
      sheet.Paste(picture.Enlarged(scale).Cut(0, 0, FIELD, FIELD), x, y);
    }
    Write(sheet, names[i].substr(0, FIELD / 4), x, y + FIELD + 2, INK);
  }
  return sheet;
}

Pixmap ContactSheet(const ItemIcons& icons, bool isBlocks) {
  constexpr Engine::Rgba8 GROUND{58, 62, 76, 255}, INK{190, 196, 210, 255}, SLOT{203, 187, 146, 255};
  auto isShown = [&](const ItemIcons::Icon& icon) { return (icon.Kind == ItemIcons::Kind::Block) == isBlocks; };
  const int scale = isBlocks ? 2 : 4, columns = 18, field = 64, across = field + 16 + 4, down = field + 10;
  const int count = int(std::ranges::count_if(icons.All(), isShown));
  Pixmap sheet(columns * across + 4, (count + columns - 1) / columns * down + 4, GROUND);
  // Counts shown icons, not all icons, so that skipped ones leave no holes in the grid.
  int place = 0;
  for (const ItemIcons::Icon& icon : icons.All()) {
    if (!isShown(icon)) continue;
    const int x = 4 + place % columns * across, y = 4 + place / columns * down;
    sheet.Paste(Pixmap(field, field, SLOT), x, y);  // the background of a slot in the game
    sheet.Paste(icon.Picture.Enlarged(scale), x, y);
    if (!isBlocks) sheet.Paste(icon.Picture, x + field + 1, y);
    Write(sheet, KitloCore::ToString(icon.Item->ItemId).substr(0, 19), x, y + field + 1, INK);
    ++place;
  }
  return sheet;
}

}  // namespace Qel::Quarvo
