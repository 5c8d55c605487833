/*
 * Feeds the content checks with tiny made-up sources and compares the complaints they return as
 * strings. Each test writes its files below Folder first, then builds what the check reads; the
 * atlas and the icons need a PictureBook before them. Some checks also complain of much that so
 * small a folder lacks, so their tests look for single lines instead of the whole list.
 */
#include "tools/content/Checks.h"

#include <gmock/gmock.h>

#include <stdexcept>

#include "kitlo/enums/ItemTypes.h"
#include "tests/tools/content/ContentFolder.h"
#include "tools/content/AssetFolder.h"
#include "tools/content/Bundles.h"
#include "tools/content/ItemIcons.h"
#include "tools/content/Languages.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::UnorderedElementsAre;

class ChecksTest : public ContentFolder {
 protected:
  // Each line in `skins` must end with a line break, or the next bundle would run into it. Calls
  // within one test share the assets folder, so later checks see what earlier calls left.
  Checks::Problems OfSkins(const std::string& skins) {
    Write("bundles.txt",
          "bundle skins\n" + skins + "bundle entities\nbundle sounds\nbundle biomemusic\nbundle backgroundmusic\n");
    PictureBook book(Folder);
    AssetFolder assets(Folder / "assets");
    WriteBundles(book, assets, Folder / "sounds");
    return Checks::OfBundles(Folder / "assets");
  }
};

TEST_F(ChecksTest, SeamsAreSeenUnlessTheyAreMeant) {
  // Side by side, the right column of seam (stone.1, 404040) meets its left one (stone.3, c0c0c0),
  // which shows as a line. In turf the lowest row, stone.0, meets stone.3 of the block below.
  Write("art/a.pix",
        "pic smooth = fill stone.2\n"
        "pic seam = fill stone.2 | rect 0 0 1 16 stone.3 | rect 15 0 1 16 stone.1\n"
        "pic plate = fill stone.2 | rim 1\n"
        "pic turf = fill stone.2 | rect 0 0 16 2 stone.3 | rect 0 15 16 1 stone.0\n");
  // Plate and turf have such edges too, but are declared and pass. The declaration is checked the
  // other way as well: smooth has no edge to declare, and no tile here uses bars.
  Write("tiles/a.tiles",
        "tile Stone seam\ntile BlockOfIron plate\ntile Sand smooth\ntile GrassBlock turf\n"
        "framed plate smooth bars\nlayered turf\n");
  PictureBook book(Folder);
  const TileAtlas tiles(book, Folder / "tiles");
  EXPECT_THAT(Checks::OfWholeBlocks(book, tiles),
              UnorderedElementsAre("One sees where two blocks with the picture seam meet; if that is meant, "
                                   "content/tiles needs the line: framed seam",
                                   "The edges of smooth meet, though it is declared that they don't",
                                   "No whole block shows bars, whose edges are declared"));
}

TEST_F(ChecksTest, WholeBlocksHaveAPictureOnEveryFace) {
  Write("art/a.pix", "pic smooth = fill stone.2\n");
  // Stone names sides and top but no bottom. Sand's single picture serves all faces, and Rail may
  // leave faces out as it is no whole block.
  Write("tiles/a.tiles", "tile Stone side=smooth top=smooth\ntile Sand smooth\ntile Rail top=smooth\n");
  PictureBook book(Folder);
  EXPECT_THAT(Checks::OfWholeBlocks(book, TileAtlas(book, Folder / "tiles")),
              UnorderedElementsAre("The tile Stone has a black face: its line in content/tiles needs bottom=PICTURE"));
}

TEST_F(ChecksTest, IconsCanBeToldApartAndKeepToThePalette) {
  Write("art/a.pix",
        "pic lump = fill stone.2\npic fire = lump\npic water = lump\npic lava = lump\n"
        "pic veil = fill leaf.4 | alpha 100\n"
        "pic mixed = lump | paste veil\n");
  std::string dyes;  // palettes need all of them, since some blocks come in every dye
  for (KitloCore::ColorId dye : KitloCore::ValuesOf<KitloCore::ColorId>())
    dyes += KitloCore::ToString(dye) + " 808080\n";
  Write("palette.txt", "stone 000000 404040 808080 c0c0c0 ffffff\nleaf 001000 002000 003000 004000 005000\n" + dyes);
  // Four changed pixels (2x2) are too few to tell Coal 1 from Coal 0, while the sixteen of Diamond
  // (4x4) are enough. In mixed, the half-clear veil over lump leaves a colour that the palette
  // lacks.
  Write("icons.txt",
        "icon Coal 0 = lump\n"
        "icon Coal 1 = lump | rect 0 0 2 2 stone.3\n"
        "icon Diamond = lump | rect 0 0 4 4 stone.3\n"
        "icon Emerald = mixed\n");
  PictureBook book(Folder);
  const TileAtlas tiles(book, Folder / "tiles");
  const ItemIcons icons(book, tiles, Folder / "icons.txt");
  EXPECT_THAT(Checks::OfPictures(book, tiles, icons),
              AllOf(Contains("Nobody can tell Coal 1 from Coal 0"), Contains("No picture for the item Apple 0"),
                    Not(Contains(HasSubstr(" Diamond 0")))));
  EXPECT_THAT(Checks::OfColors(book, icons),
              AllOf(Contains(HasSubstr("The picture mixed has the colour")), Not(Contains(HasSubstr("Coal")))));
}

TEST_F(ChecksTest, BothGendersHaveASkinToFallBackOn) {
  Write("art/skins.pix", "pic skin = blank 64x32 | fill stone.2\npic preview = fill stone.3\n");
  const std::string boy = "skin boy 0 Tom skin preview stone.1\n", girl = "skin girl 0 Eve skin preview stone.1\n";
  EXPECT_THAT(OfSkins(boy + girl), UnorderedElementsAre());
  EXPECT_THAT(OfSkins(boy), UnorderedElementsAre("There is no skin 0 for girls"));
  EXPECT_THROW(OfSkins(boy + girl + boy), std::runtime_error) << "two of one number";
  // A bundle that cannot be read counts as missing. Contains is used since leftovers of the calls
  // above may add complaints of their own.
  Write("assets/sounds", "damaged");
  EXPECT_THAT(Checks::OfBundles(Folder / "assets"), Contains("There is no bundle sounds"));
}

TEST_F(ChecksTest, WhatIsNamedIsThere) {
  Write("assets/Art/Sun.png", "");
  Write("assets/Models/Cow.mesh", "");
  Write("assets/Models/Boats/Raft.mesh", "");
  // Names count without their suffix or with it, and one that ends in a slash, completed at run
  // time, passes as a folder. What stands in a remark is ignored, so Art/Remark gives no
  // complaint.
  Write("source/Game.cpp",
        "Load(\"Art/Sun\"), Load(\"Art/Moon\"), Load(\"Models/Pig\");\n"
        "Load(\"Models/Boats/\" + name), Load(\"Models/Boats/Raft.mesh\");  // not \"Art/Remark\"\n");
  Write("screens/Start.xml", "<Screen><Image sprite=\"Art/Frame\"/><Label text=\"@Nonsense\"/></Screen>");
  Checks::Problems problems = Checks::OfNames(Folder / "source", Folder, Folder / "assets");
  // These lines concern a source that is not in the folder written above, so they would spoil the
  // exact comparison.
  std::erase_if(problems, [](const std::string& line) { return line.ends_with(" for WorldObjects.cpp"); });
  EXPECT_THAT(problems, UnorderedElementsAre("No asset Art/Moon for Game.cpp", "No asset Models/Pig for Game.cpp",
                                             "No asset Art/Frame for Start.xml", "No text id Nonsense for Start.xml"));
}

TEST_F(ChecksTest, WhatHasNoTextIsNamed) {
  Write("texts/English/ui.tsv", "YesButton\tYes\n");
  EXPECT_THAT(Checks::OfTexts(Folder / "texts"),
              AllOf(Contains("No text for CancelButton"), Contains("There are fewer than 20 names for worlds"),
                    Not(Contains(HasSubstr("YesButton")))));
}

TEST_F(ChecksTest, LanguagesAreMeasuredByEnglish) {
  Write("fonts/Default.fonts", "truetype/dejavu/DejaVuSans.ttf\n");
  Write("texts/English/ui.tsv", "YesButton\tYes\nNoButton\tNo\nExportSuccessPath\tSaved in {0}\nGerman\tDeutsch\n");
  Write("texts/English/items.tsv", "Stone\tStone\tHard.\nStone:1\tGranite\n");
  Write("texts/English/tips.tsv", "# Tips\nFirst.\nSecond.\n");
  // Two faults are planted: the second row has lost the {0} of the English one, and the first has
  // a letter, U+5929, that the listed font lacks.
  Write("texts/German/ui.tsv", "YesButton\tJa 天\nExportSuccessPath\tGespeichert\n");
  Write("texts/German/items.tsv", "Stone\tStein\n");
  Write("texts/German/tips.tsv", "Erstens.\n");
  Write("texts/Russian/items.tsv", "Stone\tКамень\n");
  using enum KitloCore::SystemLanguage;
  const LanguageState german = StateOf(Folder, German);
  // Each heading names the file that the rows below it belong to. German has one tip of two, so
  // only the second is asked for. Neither the row with its own name nor the description of Stone
  // is demanded; Russian, below, does owe descriptions.
  EXPECT_THAT(german.Missing,
              testing::ElementsAre("# ui.tsv", "NoButton\tNo", "# items.tsv", "Stone:1\tGranite", "# tips.tsv",
                                   "Second.", "# worldnames.tsv", "at least 20 names for worlds", "# nicknames.tsv",
                                   "at least 10 names for players"));
  EXPECT_THAT(german.Faults,
              testing::ElementsAre(HasSubstr("ExportSuccessPath\tGespeichert"), "No font has the letter U+5929"));
  EXPECT_THAT(StateOf(Folder, Russian).Missing, Contains("Stone\tStone\tHard.")) << "it has long descriptions too";
}

}  // namespace
}  // namespace Qel::Quarvo
