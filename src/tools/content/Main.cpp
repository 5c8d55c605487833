// contentc: makes the game's assets of content/, and shows and checks them.
#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>

#include "tools/content/AssetFolder.h"
#include "tools/content/ItemIcons.h"
#include "tools/content/PictureBook.h"
#include "tools/content/Sheets.h"
#include "tools/content/SpriteSheets.h"
#include "tools/content/TileAtlas.h"

using namespace Qel::Quarvo;
namespace fs = std::filesystem;

namespace {

int Build(const fs::path& content, const fs::path& folder) {
  AssetFolder assets(folder);
  PictureBook book(content);
  TileAtlas tiles(book, content / "tiles");
  const std::string atlas = "Art/Ulbran/MaterialTextures/Blocks";
  for (size_t level = 0; level < tiles.Levels().size(); ++level)
    assets.WritePicture(atlas + (level == 0 ? "" : ".mip" + std::to_string(level)), tiles.Levels()[level]);
  assets.WriteText("Tiles/TileMap.txt", tiles.Table());
  const ItemIcons icons(book, tiles, content / "icons.txt");
  for (bool isBlocks : {false, true}) {
    const std::string path = isBlocks ? "Art/Atlases/ItemsAtlas2" : "Art/Atlases/ItemsAtlas";
    const ItemIcons::Sheet sheet = icons.Pack(isBlocks);
    assets.WritePicture(path, sheet.Picture);
    assets.WriteText(path + ".atlas", sheet.Table);
  }
  WriteSheets(book, tiles, assets);
  std::printf("contentc: %d files changed; no picture yet for %zu tiles, %zu items\n", assets.Written(),
              tiles.Missing().size(), icons.Missing().size());
  return 0;
}

}  // namespace

int main(int count, char** arguments) try {
  const std::string what = count > 1 ? arguments[1] : "";
  if (what == "build" && count == 4) return Build(arguments[2], arguments[3]);
  if (what == "sheet" && count == 5) {
    PictureBook book(arguments[2]);
    const fs::path file = arguments[4];
    const std::string group = arguments[3];
    Pixmap sheet;
    if (group == "blocks" || group == "items") {
      const TileAtlas tiles(book, book.Folder() / "tiles");
      sheet = ContactSheet(ItemIcons(book, tiles, book.Folder() / "icons.txt"), group == "blocks");
    } else {
      sheet = ContactSheet(book, group);
    }
    AssetFolder(file.parent_path()).WritePicture(file.stem().string(), sheet);
    return 0;
  }
  std::fputs("contentc build CONTENT ASSETS\ncontentc sheet CONTENT GROUP FILE.png\n", stderr);
  return 2;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
