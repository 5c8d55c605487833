// contentc: makes the game's assets of content/, and shows and checks them.
#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>
#include <vector>

#include "engine/base/Numbers.h"
#include "engine/gfx/MeshFile.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "network/chat/EmojiAssets.h"
#include "shell/localization/LocalizationController.h"
#include "tools/content/AssetFolder.h"
#include "tools/content/BuildingPlans.h"
#include "tools/content/Bundles.h"
#include "tools/content/Checks.h"
#include "tools/content/Comics.h"
#include "tools/content/Effects.h"
#include "tools/content/FurniturePacks.h"
#include "tools/content/HouseTemplates.h"
#include "tools/content/ItemIcons.h"
#include "tools/content/Languages.h"
#include "tools/content/LetterMaps.h"
#include "tools/content/PictureBook.h"
#include "tools/content/Sheets.h"
#include "tools/content/SimpleBlockVertices.h"
#include "tools/content/SpawnTable.h"
#include "tools/content/SpriteSheets.h"
#include "tools/content/Texts.h"
#include "tools/content/TileAtlas.h"
#include "tools/content/bodies/Bodies.h"
#include "tools/content/bodies/BodyChecks.h"
#include "tools/content/bodies/BodySheets.h"
#include "tools/content/bodies/ToolMeshes.h"

using namespace Qel::Quarvo;
namespace fs = std::filesystem;
namespace KitloCore = Qel::KitloCore;

namespace {

// Members are built in the order of their declaration, and that order matters: the tiles need the
// book, and the icons need both.
struct Content {
  PictureBook Book;
  TileAtlas Tiles;
  ItemIcons Icons;
  Qel::Quarvo::Bodies Bodies;
  explicit Content(const fs::path& folder)
      : Book(folder), Tiles(Book, folder / "tiles"), Icons(Book, Tiles, folder / "icons.txt"), Bodies(Book) {}
};

// `target`: the folder of assets; soundc writes beside it.
void Write(Content& content, AssetFolder& assets, const fs::path& target) {
  // The full picture has the plain name; smaller levels add .mip1, .mip2 and so on.
  const std::string atlas = "Art/Ulbran/MaterialTextures/Blocks";
  for (size_t level = 0; level < content.Tiles.Levels().size(); ++level)
    assets.WritePicture(atlas + (level == 0 ? "" : ".mip" + std::to_string(level)), content.Tiles.Levels()[level]);
  assets.WriteText("Tiles/TileMap.txt", content.Tiles.Table());
  // NAMES is indexed by the value of the kind, so its order has to follow that of the enum.
  for (ItemIcons::Kind kind : {ItemIcons::Kind::Flat, ItemIcons::Kind::Block, ItemIcons::Kind::Dyed}) {
    constexpr const char* NAMES[] = {"Art/Atlases/ItemsAtlas", "Art/Atlases/ItemsAtlas2", "Art/Atlases/ItemsAtlas3"};
    const ItemIcons::Sheet sheet = content.Icons.Pack(kind);
    assets.WritePicture(NAMES[int(kind)], sheet.Picture);
    assets.WriteText(NAMES[int(kind)] + std::string(".atlas"), sheet.Table);
  }
  WriteSheets(content.Book, content.Tiles, assets);
  WriteComics(content.Book, content.Tiles, content.Bodies, assets);
  WriteEffects(content.Book, assets);
  content.Bodies.Write(assets);
  WriteSpawnTable(ReadSpawnTable(content.Book.Folder()), assets);
  WriteToolMeshes(content.Book, assets);
  WriteHouseTemplates(assets);
  WriteFurniturePacks(content.Book, content.Tiles, assets);
  WriteBuildingPlans(assets);
  // Made absolute first, so that a bare folder name such as "assets" has a parent too: its sounds
  // are then looked for in "sounds" under the working directory.
  const fs::path sounds = fs::absolute(target).lexically_normal().parent_path() / "sounds";
  WriteBundles(content.Book, assets, sounds, &content.Bodies, &content.Tiles);
  WriteCries(content.Book.Folder(), sounds, assets);
  // The name ends at the first dot, so Default.letters becomes Fonts/Default.bdf. A file that
  // can't be read counts as empty text and gives a font with nothing but the two spaces.
  for (const std::string& font : Qel::Engine::Files::List(content.Book.Folder() / "fonts", "*.letters")) {
    const std::string name = font.substr(0, font.find('.'));
    const std::string maps = Qel::Engine::Files::ReadText(content.Book.Folder() / "fonts" / font).value_or("");
    assets.WriteText("Fonts/" + name + ".bdf", WriteFont(name, ReadLetters(maps)));
  }
  WriteTexts(content.Book.Folder() / "texts", assets);
  assets.WriteText("Emoji/Emoji.json", EmojiAssets::Create().Print());
}

// Missing pictures are only counted here and don't make the build fail; it returns 0 all the same.
// Errors that stop it come as exceptions, which main reports.
int Build(const fs::path& folder, const fs::path& target, const fs::path& program) {
  Content content(folder);
  AssetFolder assets(target, program);
  Write(content, assets, target);
  const size_t missing = content.Tiles.Missing().size() + content.Icons.Missing().size();
  if (missing > 0) std::printf("%zu pictures are missing; contentc check names them.\n", missing);
  return 0;
}

// Lists missing and faulty texts. Missing ones are said in English; only faulty ones count.
size_t CheckLanguages(const fs::path& folder) {
  size_t faults = 0;
  for (KitloCore::SystemLanguage language : LocalizationController::AvailableLanguages()) {
    const LanguageState state = StateOf(folder, language);
    const std::string name = KitloCore::ToString(language);
    for (const std::string& line : state.Missing) std::printf("%s lacks %s\n", name.c_str(), line.c_str());
    for (const std::string& fault : state.Faults) std::printf("%s: %s\n", name.c_str(), fault.c_str());
    // Missing lines are printed but not added, so a language that is only half translated doesn't
    // make `check` fail.
    faults += state.Faults.size();
  }
  return faults;
}

// Missing lines go to stdout without the language's name, and faults go to stderr, so the output
// can be sent to a file and holds nothing but English lines under their titles. Either kind makes
// the result 1. The name must be both a known language and a folder in texts.
int ShowLanguage(const fs::path& folder, const std::string& name) {
  const auto language = KitloCore::FromName<KitloCore::SystemLanguage>(name);
  if (!language || !fs::exists(folder / "texts" / name))
    throw std::runtime_error("There is no folder texts/" + name + ", or no such language");
  const LanguageState state = StateOf(folder, *language);
  for (const std::string& line : state.Missing) std::printf("%s\n", line.c_str());
  for (const std::string& fault : state.Faults) std::fprintf(stderr, "%s\n", fault.c_str());
  return state.Missing.empty() && state.Faults.empty() ? 0 : 1;
}

// Makes all assets before it looks at anything, because several checks read the target folder and
// would otherwise judge what an earlier run left there. So this command writes to that folder just
// as `build` does, but without handing over the program's path.
int Check(const fs::path& folder, const fs::path& source, const fs::path& target) {
  Content content(folder);
  AssetFolder assets(target);
  Write(content, assets, target);
  // Has to be set before the checks below, for code that finds its assets through Paths. The
  // absolute path keeps it independent of the working directory.
  Qel::Engine::Paths::SetAssets(fs::absolute(target));
  size_t count = CheckLanguages(folder);
  // The list in braces is complete before the loop begins: all checks have run by the time the
  // first problem is printed, and an exception in one of them hides what the others found. What
  // CheckLanguages prints comes before all of this.
  for (const Checks::Problems& problems :
       {Checks::OfPictures(content.Book, content.Tiles, content.Icons), Checks::OfColors(content.Book, content.Icons),
        Checks::OfWholeBlocks(content.Book, content.Tiles), Checks::OfTexts(folder / "texts"),
        Checks::OfNames(source, folder, target), Checks::OfScreens(content.Book), Checks::OfBundles(target),
        Checks::OfSounds(target), Checks::OfBodies(content.Bodies)}) {
    for (const std::string& problem : problems) std::printf("%s\n", problem.c_str());
    count += problems.size();
  }
  if (count == 0) std::printf("Everything that the game asks for is there.\n");
  if (count > 0) std::printf("%zu things are wrong or missing in content/.\n", count);
  return count == 0 ? 0 : 1;
}

// Only blocks, items and furniture need tiles and so load the whole content; other groups get by
// with the book. A family of pictures is looked for before a body, so it wins when both have the
// same name. BodySheet gives nothing for a name it doesn't know, and that becomes the error.
int ShowSheet(const fs::path& folder, const std::string& group, const fs::path& file) {
  Pixmap sheet;
  if (group == "blocks" || group == "items") {
    const Content content(folder);
    sheet = ContactSheet(content.Icons, group == "blocks");
  } else if (group == "furniture") {
    Content content(folder);
    sheet = FurnitureSheet(content.Book, content.Tiles);
  } else {
    PictureBook book(folder);
    if (std::ranges::find(book.Families(), group) != book.Families().end())
      sheet = ContactSheet(book, group);
    else if (std::optional<Pixmap> bodies = BodySheet(Bodies(book), book.Colors(), group))
      sheet = std::move(*bodies);
    else
      throw std::runtime_error("No body and no file in content/art has the name \"" + group + "\".");
  }
  // WritePicture takes names without an ending, as elsewhere here, so the stem is passed:
  // out/cow.png is written as "cow" into the folder out.
  AssetFolder(file.parent_path()).WritePicture(file.stem().string(), sheet);
  return 0;
}

// `position` has to be empty or hold three numbers, which main sees to by accepting 2 or 5 words;
// more would run past the end of the vector. When it is empty, the place stays 0 and the model
// isn't moved.
int PrintVertices(const fs::path& file, const std::vector<std::string>& position) {
  const auto content = Qel::Engine::Files::Read(file);
  if (!content) throw std::runtime_error("There is no file " + file.string());
  Qel::Engine::Vec3 place(0);
  for (size_t i = 0; i < position.size(); ++i) {
    const auto number = Qel::Engine::ReadNumber<float>(position[i]);
    if (!number) throw std::runtime_error("No number: " + position[i]);
    place[int(i)] = *number;
  }
  std::printf("%s\n", SimpleBlockVertices(Qel::Engine::ReadMesh(*content)->View(), place).c_str());
  return 0;
}

}  // namespace

// The try covers the whole body, so whatever a command throws ends as one line on stderr and the
// result 1. `check` and `texts` also return 1 when they find something, and 2 means that the words
// fit no command.
int main(int count, char** arguments) try {
  const std::vector<std::string> words(arguments + 1, arguments + count);
  // Each command asks for an exact number of words, so one too few or too many leads to the help
  // below. Only `build` passes on the path of the program itself.
  if (words.size() == 3 && words[0] == "build") return Build(words[1], words[2], arguments[0]);
  if (words.size() == 3 && words[0] == "texts") return ShowLanguage(words[1], words[2]);
  if ((words.size() == 2 || words.size() == 5) && words[0] == "vertices")
    return PrintVertices(words[1], {words.begin() + 2, words.end()});
  if (words.size() == 4 && words[0] == "check") return Check(words[1], words[2], words[3]);
  // Made absolute because ShowSheet writes into the parent folder, which would be an empty path
  // for a bare "sheet.png".
  if (words.size() == 4 && words[0] == "sheet") return ShowSheet(words[1], words[2], fs::absolute(words[3]));
  std::fputs(
      "contentc build CONTENT ASSETS          makes what has changed\n"
      "contentc check CONTENT SOURCE ASSETS   names what the game asks for and nobody has made\n"
      "contentc texts CONTENT LANGUAGE        the English lines that a language lacks, and what is wrong with its own\n"
      "contentc vertices FILE.mesh [X Y Z]    the vertices of a model, as a table of shapes of blocks takes them;\n"
      "                                       moved to that place\n"
      "contentc sheet CONTENT GROUP FILE.png  all pictures of a file in content/art; \"blocks\", \"items\"\n"
      "                                       or \"bodies\"; or one body by its name, with all its clips and looks\n",
      stderr);
  return 2;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
