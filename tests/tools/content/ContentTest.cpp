/*
 * Runs the content tools from text sources to finished output: pictures from recipes, the tile
 * atlas with its table and small copies, sprite sheets, vertex lists and painted views. A
 * PictureBook reads palette and art when it is made, and atlas and sheets take their pictures from
 * it, so a test writes its files before building these in that order. Small pictures are compared
 * as text, which shows a wrong pixel in its place. Wrong sources must end in std::runtime_error.
 */
#include <gmock/gmock.h>

#include <stdexcept>

#include "engine/platform/Files.h"
#include "tests/tools/content/ContentFolder.h"
#include "tools/content/AssetFolder.h"
#include "tools/content/LandPainter.h"
#include "tools/content/PictureBook.h"
#include "tools/content/SimpleBlockVertices.h"
#include "tools/content/SpriteSheets.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo {
namespace {

namespace Files = Engine::Files;
using testing::Contains;
using testing::HasSubstr;
using TileMap::Cell;
using TileMap::TileIds;

using ContentTest = ContentFolder;

// Shades of stone as digits, leaves as letters.
std::string Show(const Pixmap& picture) {
  std::string text;
  for (size_t i = 0; i < picture.Pixels.size(); ++i) {
    const Engine::Rgba8 p = picture.Pixels[i];
    // Adding 1 lets white reach its own digit: (255 + 1) / 64 is 4, while 0x40, 0x80 and 0xc0
    // still give 1, 2 and 3. Leaves have no red, so R differs from G; 0x10 gives 'a' and 0x50
    // gives 'e'. Other ramps, such as the red dye, have no sensible letter here.
    text += p.A == 0 ? '.' : p.R == p.G ? char('0' + (p.R + 1) / 64) : char('a' + p.G / 16 - 1);
    if ((i + 1) % size_t(picture.Width) == 0) text += '\n';
  }
  return text;
}

TEST_F(ContentTest, RecipesPaintTheSameEverywhere) {
  Write("art/a.pix",
        "map spot 01234=stone abcde=leaf\n"
        ".4.\n"
        "3b1\n"
        "\n"
        "pic ground = blank 8x8 | grain stone 1..3 seed=5\n"
        "pic wall   = blank 8x8 | cells stone n=3 seed=2\n"
        "pic moved  = blank 4x3 | paste spot 2 1 | mirror\n"
        "pic dyed   = spot | swap stone.4->leaf.0 leaf.1->stone.2 stone.3->stone.4\n"
        "pic lined  = blank 5x4 | paste spot 1 1 | outline\n"
        "pic raised = blank 3x2 | fill stone.2 | relief 1\n");
  PictureBook book(Folder);
  struct Case {
    const char *Name, *Pixels;
  };
  // Pasting wraps round the edge: in moved, the 1 of spot leaves on the right and returns in
  // column 0, giving 1.3b, which is then mirrored to b3.1. An outline takes the darkest shade of
  // the ramp it touches, hence 'a' below the leaf, and ignores diagonals. Relief lightens the top
  // and left and darkens the bottom and right; where both meet, as in the upper right corner, the
  // shade stays 2.
  const Case cases[] = {
      {"moved", "....\n4...\nb3.1\n"},
      {"dyed", ".a.\n421\n"},
      {"lined", "..0..\n.040.\n03b10\n.0a0.\n"},
      {"raised", "332\n211\n"},
  };
  for (const Case& c : cases) EXPECT_EQ(Show(book.Find(c.Name)), c.Pixels) << c.Name;
  // These two come from seeded random numbers. Another sequence or order of drawing them would
  // change every picture made this way, and fails here.
  EXPECT_EQ(Show(book.Find("ground")),
            "13332232\n21321212\n23222211\n22122112\n22222221\n22223222\n33222222\n23222223\n");
  EXPECT_EQ(Show(book.Find("wall")),
            "20000003\n20333303\n20022203\n22032032\n22000032\n22044002\n20433300\n00333330\n");
}

// The game shows nine frames in 0.45 s. More than three flashes a second make some people ill.
TEST_F(ContentTest, FireFlaresUpOnceInNineFrames) {
  constexpr size_t FRAMES = 9;
  std::string art;
  for (size_t i = 0; i < FRAMES; ++i) {
    const std::string number = std::to_string(i);
    art += "pic fire" + number + " = flames stone " + number + " seed=23\n";
  }
  Write("art/a.pix", art);
  PictureBook book(Folder);
  std::vector<std::string> frames;
  for (size_t i = 0; i < FRAMES; ++i) frames.push_back(Show(book.Find("fire" + std::to_string(i))));
  size_t once = 0, oftener = 0;
  for (size_t place = 0; place < frames[0].size(); ++place) {
    // One flare in 0.45 s is about 2.2 a second, two are 4.4. A flare is counted where a rise
    // begins; equal frames keep the direction, so shades 1 3 3 4 are one flare. '.' sorts below
    // the digits, so a clear pixel counts as darkest.
    int flares = 0;
    bool isRising = false;
    for (size_t i = 0; i < 2 * FRAMES; ++i) {  // the first round finds out how the second begins
      const char now = frames[i % FRAMES][place], next = frames[(i + 1) % FRAMES][place];
      if (now < next && !isRising && i >= FRAMES) ++flares;
      if (now != next) isRising = now < next;
    }
    once += flares == 1, oftener += flares > 1;
  }
  EXPECT_GT(once, 100u) << "it burns";
  EXPECT_LT(oftener, once / 10);
}

TEST_F(ContentTest, MistakesAreNamedWithTheirPlace) {
  struct Case {
    // The name is empty for mistakes in maps and for doubled names, where no single picture is to
    // be asked for.
    const char *Art, *Name, *Message;
  };
  const Case cases[] = {
      {"pic a = grain granite\n", "a", "a.pix:1: No ramp granite"},
      {"\npic a = stone\n", "a", "a.pix:2: No picture stone"},
      {"pic a = b\npic b = a\n", "a", "is made of itself"},
      {"pic a = fill stone.7\n", "a", "No shade stone.7"},
      {"pic a = shine stone\n", "a", "No recipe shine"},
      {"map a x=stone\nxx\nx\n", "", "a.pix:3: A row of another length"},
      {"map a x=stone\nxy\n", "", "No colour for y"},
      {"pic a = fill stone.1\npic a = fill stone.2\n", "", "two pictures a"},
  };
  for (const Case& c : cases) {
    Write("art/a.pix", c.Art);
    try {
      PictureBook book(Folder);
      book.Find(c.Name);
      // Reached only if neither reading nor painting has thrown.
      ADD_FAILURE() << c.Art;
    } catch (const std::runtime_error& error) {
      EXPECT_THAT(error.what(), HasSubstr(c.Message));
    }
  }
}

TEST_F(ContentTest, TilesFindTheirCells) {
  Write("art/a.pix",
        "pic stone = fill stone.2\n"
        "pic moss = fill leaf.2\n"
        "pic bars = rect 0 0 4 16 stone.3\n");
  Write("tiles/a.tiles",
        "pin 7 9 moss\n"
        "tile Stone stone\n"
        "tile GrassBlock top=moss side=stone bottom=none\n"
        "tile IronBars bars\n"
        "tile Dirt like=Stone:stone->leaf\n");
  PictureBook book(Folder);
  TileAtlas atlas(book, Folder / "tiles");
  const TileMap::Cells& cells = atlas.Cells();
  auto colorOf = [&](TileIds tile, size_t face) { return atlas.CutCell(cells[size_t(tile)][face]).At(8, 8); };
  const Cell stone = cells[size_t(TileIds::Stone)][0];
  // Faces 0 to 3 are the sides, 4 is the top and 5 the bottom. `none` leads to cell {0, 0}, which
  // therefore has to stay empty.
  EXPECT_EQ(cells[size_t(TileIds::GrassBlock)], (TileMap::Tile{stone, stone, stone, stone, {7, 9}, {0, 0}}));
  EXPECT_EQ(colorOf(TileIds::GrassBlock, 4), book.Colors().Color("leaf.2"));
  EXPECT_EQ(colorOf(TileIds::Dirt, 0), book.Colors().Color("leaf.2"));
  EXPECT_EQ(atlas.Sheet().At(0, atlas.Sheet().Height - 1).A, 0) << "the first cell shows nothing";
  EXPECT_THAT(atlas.Missing(), Contains("Sand"));
  EXPECT_EQ(TileMap::ReadCells(atlas.Table())[size_t(TileIds::GrassBlock)], cells[size_t(TileIds::GrassBlock)]);

  // In the small copy of the atlas a quarter of the bars is still there, in their own colour.
  const Cell bars = cells[size_t(TileIds::IronBars)][0];
  // Three halvings leave 2x2 pixels of a 16-pixel cell. The bars cover 4 of 16 columns, so one
  // pixel of the four must stay opaque, and clear neighbours must not darken it. Rows of cells run
  // against y, hence 31 - Row.
  const Pixmap& small = atlas.Levels()[3];
  int seen = 0;
  for (int i = 0; i < 4; ++i) {
    const Engine::Rgba8 pixel = small.At(bars.Column * 2 + i % 2, (31 - bars.Row) * 2 + i / 2);
    seen += pixel.A == 255;
    EXPECT_EQ(pixel.R, pixel.A ? 0xc0 : pixel.R);
  }
  EXPECT_EQ(seen, 1);

  // Each line is read together with a.tiles, which has already taken cell 7 9 and the tile Stone.
  // The others want the empty cell, an unknown tile and an unknown face.
  for (const char* line :
       {"pin 7 9 stone", "pin 0 0 stone", "tile Stone stone", "tile Nonsense stone", "tile Sand roof=stone"}) {
    Write("tiles/b.tiles", line);
    EXPECT_THROW(TileAtlas(book, Folder / "tiles"), std::runtime_error) << line;
  }
}

TEST_F(ContentTest, AWidePictureHasTheRecipeOfATileAndNoPartThatStandsOut) {
  Write("art/a.pix",
        "map spot 4=stone\n4\n\n"
        "pic turf = grain stone 1..3 seed=5\n"
        "pic dotted = fill leaf.1 | scatter spot n=3\n"
        "pic drawn = fill leaf.2\n");
  Write("tiles/a.tiles", "tile Stone turf\ntile Sand dotted\nwide turf dotted\n");
  PictureBook book(Folder);
  const TileAtlas atlas(book, Folder / "tiles");
  auto wideOf = [&](TileIds tile) { return atlas.Wides()[size_t(TileMap::IndexOf(atlas.Cells()[size_t(tile)][0]))]; };
  const Cell turf = wideOf(TileIds::Stone), dotted = wideOf(TileIds::Sand);
  EXPECT_EQ(TileMap::ReadWides(atlas.Table()), atlas.Wides());
  int dots = 0;
  // A wide picture takes 4x4 cells, and Wides() gives the first of them.
  for (int i = 0; i < 16; ++i) {
    const auto column = uint8_t(i % 4), row = uint8_t(i / 4);
    int light = 0;
    for (Engine::Rgba8 pixel : atlas.CutCell({uint8_t(turf.Column + column), uint8_t(turf.Row + row)}).Pixels)
      light += pixel.R;
    // Shades 1 to 3 average 0x80 if they are evenly spread. A cell that strayed further would
    // stand out when the picture repeats.
    EXPECT_NEAR(light / 256, 128, 3) << i;
    // Only the white dots have equal red and green; leaf.1 below them has no red.
    for (Engine::Rgba8 pixel : atlas.CutCell({uint8_t(dotted.Column + column), uint8_t(dotted.Row + row)}).Pixels)
      dots += pixel.R == pixel.G;
  }
  EXPECT_EQ(dots, 3 * 16);

  for (const char* line : {"wide drawn", "wide nothing", "tile Gravel spot\nwide spot"}) {
    Write("tiles/b.tiles", line);
    EXPECT_THROW(TileAtlas(book, Folder / "tiles"), std::runtime_error) << line;
  }
}

TEST_F(ContentTest, UnchangedAssetsKeepTheirDate) {
  Write("art/a.pix", "pic a = fill stone.2\npic b = blank 3x5 | fill leaf.1\n");
  Write("sheets.txt", "texture Art/A a wrap repeat\nsheet Ui\nsprite Frame a 4 4 4 4\nsprite Sign b\n");
  PictureBook book(Folder);
  const TileAtlas tiles(book, Folder / "tiles");
  // Both are made before anything is written, so the second has to compare with the disk at the
  // time it writes.
  AssetFolder first(Folder / "assets"), second(Folder / "assets");
  WriteSheets(book, tiles, first);
  EXPECT_EQ(first.Written(), 4);
  EXPECT_EQ(Files::ReadText(Folder / "assets/Art/A.tex"), "wrap repeat\n");
  // y counts from the bottom: both sprites end at the same height, 1 + 16 and 12 + 5. One free
  // column keeps them apart, so Sign starts at 17.
  EXPECT_EQ(Files::ReadText(Folder / "assets/Ui.atlas"),
            "<Atlas>\n"
            "  <Sprite name=\"Frame\" rect=\"0 1 16 16\" border=\"4 4 4 4\"/>\n"
            "  <Sprite name=\"Sign\" rect=\"17 12 3 5\"/>\n"
            "</Atlas>\n");
  WriteSheets(book, tiles, second);
  EXPECT_EQ(second.Written(), 0);
}

TEST_F(ContentTest, TheVerticesOfAModelStandBelowTheMiddleOfTheirCell) {
  const Engine::Vec3 corners[] = {{0.5f, 0.5f, 0.5f}, {-1, 0, 0.25f}};
  const Engine::MeshView model{.Positions = corners};
  // Only y moves, down by 0.3125; the optional offset is added after that: 0.5 - 0.3125 + 2 =
  // 2.1875.
  EXPECT_EQ(SimpleBlockVertices(model),
            "new Vector3(0.50000f, 0.18750f, 0.50000f),new Vector3(-1.00000f, -0.31250f, 0.25000f),");
  EXPECT_EQ(SimpleBlockVertices({.Positions = std::span(corners).first(1)}, {1, 2, 3}),
            "new Vector3(1.50000f, 2.18750f, 3.50000f),");
}

TEST_F(ContentTest, NoViewIsPaintedFromInsideTheGround) {
  Write("art/a.pix", "pic clouds = blank 4x4\npic water = fill stone.2\npic lava = fill stone.1\n");
  PictureBook book(Folder);
  const TileAtlas tiles(book, Folder / "tiles");
  EXPECT_THROW(PaintLand(book, tiles, {.Width = 16, .Height = 9, .Y = 2, .Distance = 1}), std::runtime_error);
  EXPECT_NO_THROW(PaintLand(book, tiles, {.Width = 16, .Height = 9, .Y = 127, .Distance = 1}));
}

TEST_F(ContentTest, PicturesArePaintedOnlyWhenTheirSourcesHaveChanged) {
  Write("program", "first");
  int painted = 0;
  auto make = [&](const std::string& meadow, const std::string& lake) {
    AssetFolder assets(Folder / "assets", Folder / "program");
    // Painting also returns what was seen, and the next run gets that text back to compute its
    // hash. From "green" no lake is seen, so its colour stays out of the hash; from "wide" it goes
    // in, and blue instead of grey paints again. Each call makes a new AssetFolder, so this memory
    // has to be on disk.
    assets.MakePicture(
        "Art/View",
        [&](const std::string& seen) {
          return Engine::Hash128::Of(seen.find("lake") == seen.npos ? meadow : meadow + lake);
        },
        [&] {
          ++painted;
          return PaintedAsset{Pixmap(2, 2), meadow == "wide" ? "lake " : ""};
        });
    return std::exchange(painted, 0);
  };
  EXPECT_EQ(make("green", "blue"), 1);
  EXPECT_EQ(make("green", "grey"), 0) << "the lake cannot be seen";
  EXPECT_EQ(make("wide", "grey"), 1);
  EXPECT_EQ(make("wide", "grey"), 0);
  EXPECT_EQ(make("wide", "blue"), 1);
  Write("assets/Art/View.png", "damaged");
  EXPECT_EQ(make("wide", "blue"), 1);
  Write("program", "second");
  EXPECT_EQ(make("wide", "blue"), 1) << "it may paint in another way";
}

}  // namespace
}  // namespace Qel::Quarvo
