#include "tools/content/Bundles.h"

#include <stdexcept>

#include "content/PackMaps.h"
#include "engine/assets/AssetBundle.h"
#include "engine/platform/Files.h"
#include "tools/content/BundleArchive.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"
#include "tools/content/SpriteSheets.h"
#include "tools/content/bodies/Bodies.h"

namespace Qel::Quarvo {
namespace {

// Names that the game knows.
constexpr const char *ROOT = "AssetBundles", *MANIFEST = "assetbundlemanifest.txt", *EXPORTS = "Dovrel_skin_atlas";
constexpr const char* PREVIEWS = "SkinPreviews";

struct Skin {
  SkinPackMapData Data;
  const Pixmap *Texture, *Preview;
};

Skin ReadSkin(PictureBook& book, const std::vector<std::string_view>& words) {
  const bool isBoy = words[1] == "boy";
  if (!isBoy && words[1] != "girl") throw std::runtime_error("Neither boy nor girl: " + std::string(words[1]));
  const std::string number = (isBoy ? "Boy" : "Girl") + std::string(words[2]);
  return {.Data = {.Name = std::string(words[3]),
                   .Id = ReadNumber(words[2]),
                   .Gender = isBoy,
                   .HairColor = book.Colors().Color(words[6]),
                   .TexturePath = "Skin" + number,
                   .SpritePath = "Preview" + number,
                   .ExportSpritePath = "Export" + number,
                   .Version = 1},
          .Texture = &book.Find(words[4]),
          .Preview = &book.Find(words[5])};
}

// No name may end with an earlier one, or the game's search takes that.
void WriteSkins(std::vector<Skin>& skins, AssetTarget& bundle) {
  std::vector<PackMapFields> records;
  std::vector<SheetSprite> previews, exports;
  for (Skin& skin : skins) {
    records.push_back(skin.Data.Fields());
    previews.push_back({skin.Data.Name, "", skin.Preview});
    exports.push_back({skin.Data.ExportSpritePath, "", skin.Texture});
  }
  bundle.WriteText("SkinPackMap.xml", WritePackMap("SkinPackMap", records));
  for (const Skin& skin : skins) {
    bundle.WritePicture(skin.Data.TexturePath, *skin.Texture);
    bundle.WriteText(skin.Data.SpritePath + ".sprite",
                     std::string("<Sprite atlas=\"") + PREVIEWS + "\" name=\"" + skin.Data.Name + "\"/>\n");
  }
  WriteAtlas(PREVIEWS, previews, bundle);
  WriteAtlas(EXPORTS, exports, bundle);
}

}  // namespace

void WriteBundles(PictureBook& book, AssetTarget& assets, const Bodies* bodies) {
  struct Bundle {
    std::string Name;
    BundleArchive Archive;
    std::vector<Skin> Skins;
  };
  std::vector<Bundle> bundles;
  const std::string text = Engine::Files::ReadText(book.Folder() / "bundles.txt").value_or("");
  for (const Line& line : ReadLines(text)) try {
      const std::vector<std::string_view>& words = line.Words;
      if (words[0] == "bundle" && words.size() == 2) {
        bundles.push_back({std::string(words[1]), {}, {}});
      } else if (words[0] == "table" && words.size() == 2 && !bundles.empty()) {
        bundles.back().Archive.WriteText(std::string(words[1]) + ".xml", WritePackMap(std::string(words[1]), {}));
      } else if (words[0] == "skin" && words.size() == 7 && !bundles.empty()) {
        bundles.back().Skins.push_back(ReadSkin(book, words));
      } else {
        throw std::runtime_error("Neither a bundle, a table nor a skin");
      }
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("bundles.txt:" + std::to_string(line.Number) + ": " + error.what());
    }
  Engine::BundleManifest manifest;
  for (Bundle& bundle : bundles) {
    if (!bundle.Skins.empty()) WriteSkins(bundle.Skins, bundle.Archive);
    if (bodies && bundle.Name == "entities") bodies->WriteLooks(bundle.Archive);
    const std::vector<std::byte> file = bundle.Archive.Finish();
    assets.Write(bundle.Name, file);
    manifest.Bundles.push_back({bundle.Name, Engine::Hash128::Of(file)});
  }
  BundleArchive root;
  root.WriteText(MANIFEST, manifest.ToString());
  assets.Write(ROOT, root.Finish());
}

}  // namespace Qel::Quarvo
