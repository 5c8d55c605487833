/*
 * Turns the lines of bundles.txt into zip archives held in memory and hands each to an AssetTarget
 * under its bundle's name. WriteBundles reads the whole text first: a bundle line opens an entry,
 * and the lines after it add to the latest one. Looks go into the archive at once, while skins and
 * sounds are collected and written after the last line, because their tables and sheets need all
 * records together. Each finished archive is hashed for the manifest, which goes out last in an
 * archive of its own. WriteCries works apart from this and writes loose files.
 */
#include "tools/content/Bundles.h"

#include <algorithm>
#include <map>
#include <optional>
#include <stdexcept>
#include <utility>

#include "content/PackMaps.h"
#include "engine/assets/AssetBundle.h"
#include "engine/platform/Files.h"
#include "helpers/values/Constants.h"
#include "tools/content/BundleArchive.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"
#include "tools/content/SpriteSheets.h"
#include "tools/content/TileAtlas.h"
#include "tools/content/bodies/Bodies.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// Names of bundles and files by which the game finds them.
constexpr const char *ROOT = "AssetBundles", *MANIFEST = "assetbundlemanifest.txt", *EXPORTS = "Dovrel_skin_atlas";
// The .sprite files name this sheet and WriteAtlas writes it, so both must use the same name.
constexpr const char* PREVIEWS = "SkinPreviews";

// One skin line after reading. It points to the pictures that PictureBook::Find returned, so these
// must stay in place until WriteSkins is done.
struct Skin {
  SkinPackMapData Data;
  const Pixmap *Texture, *Preview;
};

// Reads words up to words[6] without a check, so the caller must have counted seven. The line
// "skin boy 0 Milo ..." gives Id 0 and the paths SkinBoy0, PreviewBoy0 and ExportBoy0.
Skin ReadSkin(PictureBook& book, const std::vector<std::string_view>& words) {
  const bool isBoy = words[1] == "boy";
  if (!isBoy && words[1] != "girl") throw std::runtime_error("Neither boy nor girl: " + std::string(words[1]));
  // Boys and girls are numbered separately, so the paths need the gender to keep boy 0 and girl 0
  // apart.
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

// The table and pictures of the skins. No name may end with an earlier one, or the game's search takes that.
void WriteSkins(std::vector<Skin>& skins, AssetTarget& bundle) {
  std::vector<PackMapFields> records;
  std::vector<SheetSprite> previews, exports;
  for (Skin& skin : skins) {
    records.push_back(skin.Data.Fields());
    // The same picture goes into two sheets: as Milo in the sheet of previews, where
    // PreviewBoy0.sprite points to it, and as ExportBoy0 in the sheet of exports.
    previews.push_back({skin.Data.Name, "", skin.Preview});
    exports.push_back({skin.Data.ExportSpritePath, "", skin.Preview});  // the figure of its card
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

// `levels`: the sheet of all tiles and its smaller copies. `id`: the variant of the bundle.
void WriteLook(const std::string& id, const std::string& name, const std::vector<Pixmap>& levels, AssetTarget& bundle) {
  bundle.WriteText("BlockTextureMaterials.xml", "<Object><Component type=\"BlockTextureSet\" Id=\"" + id +
                                                    "\" Name=\"" + name + "\" Blocks=\"Blocks\"/></Object>\n");
  // Three levels become Blocks, Blocks.mip1 and Blocks.mip2.
  for (size_t level = 0; level < levels.size(); ++level)
    bundle.WritePicture(level == 0 ? "Blocks" : "Blocks.mip" + std::to_string(level), levels[level]);
}

constexpr uint32_t EDITION = uint32_t(Constants::CLONE);

// Table is set by whichever Add method ran last, and Write puts the records of all three lists
// into that one table. The lines of a bundle must therefore be of one kind: clips, tracks with
// biomes, or tracks without. An empty Table means that the bundle has no sounds.
struct Sounds {  // clips and tracks of one bundle
  std::string Table;
  std::vector<SoundPackMapData> Clips;
  std::vector<BiomeMusicPackMapData> Biomes;
  std::vector<BackgroundMusicPackMapData> Tracks;
  std::vector<std::pair<std::string, std::vector<std::byte>>> Files;

  // Keeps the file's name without its folder, so two folders of one bundle must not both have a
  // StoneDig1.ogg: BundleArchive::Write throws on the second.
  void AddFile(const fs::path& file) {
    std::optional<std::vector<std::byte>> content = Engine::Files::Read(file);
    if (!content) throw std::runtime_error("There is no sound " + file.string());
    Files.emplace_back(file.filename(), std::move(*content));
  }
  void AddClips(const fs::path& folder) {  // StoneDig1 and StoneDig2 are variants of StoneDig
    Table = "SoundPackMap";
    for (const std::string& file : Engine::Files::List(folder, "*.ogg")) {
      const std::string name = fs::path(file).stem();
      AddFile(folder / file);
      // Ids run on over all folders of the bundle: after three clips the next gets 3. The type is
      // the name up to its last character that is no digit, so StoneDig12 gives StoneDig, and a
      // name of digits alone gives an empty type, as npos + 1 is 0.
      Clips.push_back({.Id = int32_t(Clips.size()),
                       .ClipPath = name,
                       .ClipType = name.substr(0, name.find_last_not_of("0123456789") + 1),
                       .Version = 1,
                       .CloneId = EDITION,
                       .SortingIndex = {}});
    }
  }
  // A tune lies in a folder of its own name, as Meadow/Meadow.ogg. The number of words decides the
  // table: a name alone is background music, a name with numbers is music for those biomes.
  void AddTrack(const fs::path& folder, const std::vector<std::string_view>& words) {
    const std::string name(words[1]);
    AddFile(folder / name / (name + ".ogg"));
    if (words.size() == 2) {
      Table = "BackgroundMusicPackMap";
      Tracks.push_back(
          {.Id = int32_t(Tracks.size()), .ClipPath = name, .Version = 1, .CloneId = EDITION, .SortingIndex = {}});
      return;
    }
    Table = "BiomeMusicPackMap";
    BiomeMusicPackMapData track{
        .Id = int32_t(Biomes.size()), .ClipPath = name, .Version = 1, .CloneId = EDITION, .SortingIndex = {}};
    // The 256 possible biomes are bits in four numbers of 64 bits. Biome 130 is bit 2 of BiomeId3,
    // since 130 / 64 = 2 and 130 % 64 = 2. OfBiomeMusic in Checks.cpp reads them by the same
    // split.
    uint64_t* const masks[] = {&track.BiomeId1, &track.BiomeId2, &track.BiomeId3, &track.BiomeId4};
    for (size_t i = 2; i < words.size(); ++i) {
      const int id = ReadNumber(words[i]);
      // Must come before the masks are used, as a larger id would reach past the fourth.
      if (id < 0 || id > 255) throw std::runtime_error("There is no biome " + std::string(words[i]));
      *masks[id / 64] |= uint64_t(1) << id % 64;
    }
    Biomes.push_back(std::move(track));
  }
  void Write(AssetTarget& bundle) {
    std::vector<PackMapFields> records;
    const auto add = [&](auto& all) {
      for (auto& record : all) records.push_back(record.Fields());
    };
    add(Clips), add(Biomes), add(Tracks);
    bundle.WriteText(Table + ".xml", WritePackMap(Table, records));
    for (const auto& [name, content] : Files) bundle.Write(name, content);
  }
};

}  // namespace

void WriteCries(const fs::path& content, const fs::path& sounds, AssetTarget& assets) {
  std::map<std::string, std::string, std::less<>> like;  // kind of entity -> the kind whose cries it takes over
  const std::string table = Engine::Files::ReadText(content / "data" / "entities.tsv").value_or("");
  for (const Line& line : ReadLines(table)) {
    // Without a tab the kind is the whole line and is like no other. In "Mule, tab, Horse, tab"
    // tab is 4 and end is 10, which cuts out the five letters of Horse; without a second tab end
    // is npos and substr stops at the end of the line.
    const size_t tab = std::min(line.Text.find('\t'), line.Text.size()), end = line.Text.find('\t', tab + 1);
    like[line.Text.substr(0, tab)] = tab < line.Text.size() ? line.Text.substr(tab + 1, end - tab - 1) : "";
  }
  // Follows the likenesses until a kind has a cry of its own. The table must not lead in a circle,
  // for one without any cry would not end. contains is asked first so that like[voice] adds no
  // kinds to the map during the walk.
  for (const auto& [kind, first] : like)
    for (std::string voice = kind; !voice.empty(); voice = like.contains(voice) ? like[voice] : "")
      if (const auto cry = Engine::Files::Read(sounds / "cries" / (voice + "Hurt.ogg"))) {
        assets.Write("Cries/" + kind + "Hurt.ogg", *cry);
        break;
      }
}

void WriteBundles(PictureBook& book, AssetTarget& assets, const fs::path& sounds, const Bodies* bodies,
                  const TileAtlas* tiles) {
  struct Bundle {
    std::string Name;
    BundleArchive Archive;
    std::vector<Skin> Skins;
    Quarvo::Sounds Sounds;
  };
  std::vector<Bundle> bundles;
  const std::string text = Engine::Files::ReadText(book.Folder() / "bundles.txt").value_or("");
  for (const Line& line : ReadLines(text)) try {
      const std::vector<std::string_view>& words = line.Words;
      // A line with a wrong number of words, one before the first bundle, or a look when there are
      // no tiles falls through to the error at the end.
      if (words[0] == "bundle" && words.size() == 2) {
        bundles.push_back({std::string(words[1]), {}, {}, {}});
      } else if (words[0] == "sounds" && !bundles.empty()) {
        for (size_t i = 1; i < words.size(); ++i) bundles.back().Sounds.AddClips(sounds / words[i]);
      } else if (words[0] == "track" && words.size() >= 2 && !bundles.empty()) {
        bundles.back().Sounds.AddTrack(sounds, words);
      } else if (words[0] == "look" && words.size() > 2 && !bundles.empty() && tiles) {
        // The id is what follows the first dot of the bundle's name, or the whole name if it has
        // none, as npos + 1 is 0. The recipe runs from the third word to the end of the last,
        // including the gaps between them.
        const std::string& bundle = bundles.back().Name;
        WriteLook(bundle.substr(bundle.find('.') + 1), std::string(words[1]),
                  tiles->Paint({words[2].begin(), words.back().end()}), bundles.back().Archive);
      } else if (words[0] == "skin" && words.size() == 7 && !bundles.empty()) {
        bundles.back().Skins.push_back(ReadSkin(book, words));
      } else {
        throw std::runtime_error("Neither a bundle, sounds, a track, a look nor a skin");
      }
    } catch (const std::runtime_error& error) {
      throw std::runtime_error("bundles.txt:" + std::to_string(line.Number) + ": " + error.what());
    }
  Engine::BundleManifest manifest;
  for (Bundle& bundle : bundles) {
    if (!bundle.Skins.empty()) WriteSkins(bundle.Skins, bundle.Archive);
    if (!bundle.Sounds.Table.empty()) bundle.Sounds.Write(bundle.Archive);
    if (bodies && bundle.Name == "entities") bodies->WriteLooks(bundle.Archive);
    const std::vector<std::byte> file = bundle.Archive.Finish();
    assets.Write(bundle.Name, file);
    // The hash is taken from the very bytes that were written, so the archive must not change
    // between the two steps.
    manifest.Bundles.push_back({bundle.Name, Engine::Hash128::Of(file)});
  }
  BundleArchive root;
  root.WriteText(MANIFEST, manifest.ToString());
  assets.Write(ROOT, root.Finish());
}

}  // namespace Qel::Quarvo
