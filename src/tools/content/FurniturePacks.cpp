/*
 * Turns drawn furniture into the game's own packs. Each model is a text drawing paired with a
 * table of letters; Read unrolls it into the block array of a FurnitureInfo, and from there both
 * public functions go on. WriteFurniturePacks paints an icon for each model, gathers a bundle per
 * pack, and writes its data, preview and manifest, then the pack list, the translated names and a
 * crate icon. FurnitureSheet paints the same models into one picture for people to look at. A new
 * model needs its keys, its drawing and an entry in ROOMS or GARDEN.
 */
#include "tools/content/FurniturePacks.h"

#include <algorithm>

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/packs/FurnitureBundleSerializerExtention.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "furniture/FurnitureIcon.h"
#include "kitlo/enums/ItemTypes.h"
#include "native/places/Drawing.h"
#include "shell/localization/LocalizationController.h"
#include "tools/content/AssetTarget.h"
#include "tools/content/BlockPainter.h"
#include "tools/content/Lettering.h"
#include "tools/content/PictureBook.h"

namespace Qel::Quarvo {
namespace {

using namespace Native::Marks;
using Native::Drawing;
using Native::Key;

using enum KitloCore::ColorId;
// The position of a name is the variant number given to planks and slabs, OAK being 0 and DARK 5,
// so the order must stay. The enum is unscoped so that its values pass as int without a cast,
// unlike the colours below.
enum Timber { OAK, SPRUCE, BIRCH, JUNGLE, ACACIA, DARK };

// The colour's number serves as the variant of the block. Read the tables below with care: a
// letter has meaning only within its own table, and case counts. For example, k is cyan carpet in
// SOFA but dark planks in GNOME.
constexpr Native::Mark Smooth(KitloCore::ColorId color) { return Plain(ItemId::Concrete, int(color)); }
constexpr Native::Mark Soft(KitloCore::ColorId color) { return Plain(ItemId::Wool, int(color)); }
constexpr Native::Mark Rug(KitloCore::ColorId color) { return Carpet(int(color)); }
constexpr Native::Mark Planks(Timber wood) { return Plain(ItemId::Wooden_Planks, wood); }
constexpr Native::Mark Board(Timber wood) { return Slab(ItemId::Wood_Slab, wood); }
// Drawings place a knob one row in front of the face it sits on, so its overlay points North,
// towards the back. The front row of such a model must therefore stay free for it.
constexpr Native::Mark Knob(ItemId id) { return BlockData(id, 0).WithWidth(1).WithOverlay(North); }

// In drawings, the digits 1 to 9 are the sides and corners of parts that grow narrower, as they lie around the middle.

// --- Furniture for rooms. The lowest row of a layer is the front.

constexpr Key CHAIR_KEYS[] = {{'s', Planks(SPRUCE)}, {'S', Board(SPRUCE)}, {'r', Soft(Red)}, {'c', Rug(Red)}};
// Layers run from the floor upwards, parted by empty lines, and a count such as 3* repeats the
// layer after it. Here that gives 3 + 1 + 1 + 2 + 1 = 8 layers of 5 by 5, which is the box size of
// 8 in ROOMS. A dot leaves its place empty.
constexpr Drawing CHAIR(CHAIR_KEYS, R"(
3*
s...s
.....
.....
.....
s...s

sssss
sssss
sssss
sssss
sssss

s...s
.ccc.
.ccc.
.ccc.
.....

2*
srrrs
.....
.....
.....
.....

SSSSS
.....
.....
.....
.....
)");

constexpr Key TABLE_KEYS[] = {{'s', Planks(SPRUCE)}, {'o', Planks(OAK)}};
constexpr Drawing TABLE(TABLE_KEYS, R"(
5*
........
.s....s.
........
........
........
........
.s....s.
........

oooooooo
oooooooo
oooooooo
oooooooo
oooooooo
oooooooo
oooooooo
oooooooo
)");

constexpr Key SOFA_KEYS[] = {
    {'d', Planks(DARK)}, {'c', Soft(Cyan)}, {'k', Rug(Cyan)}, {'y', Soft(Yellow)}, {'o', Soft(Orange)}};
// In the third layer the carpet covers the seat wherever no cushion stands. The two cushions, y
// and o, fill the corners between back and arms.
constexpr Drawing SOFA(SOFA_KEYS, R"(
d....d
......
......
......
d....d

cccccc
cccccc
cccccc
cccccc
cccccc

cccccc
cykkoc
ckkkkc
ckkkkc
ckkkkc

cccccc
......
......
......
......
)");

// Each straight ramp names the side where the middle lies: 2 is in the back row and faces South, 4
// is on the left and faces East. The corners turn clockwise from the back left: 1 East, 3 South, 9
// West, 7 North. GNOME uses the same scheme for its hat, so a change of one number here usually
// concerns its three partners too.
constexpr Key LAMP_KEYS[] = {{'d', Planks(DARK)},
                             {'D', Board(DARK)},
                             {'y', Soft(Yellow)},
                             {'l', Plain(ItemId::Glowstone)},
                             {'1', RampCorner(ItemId::SlopeWool, East, false, int(Yellow))},
                             {'2', Ramp(ItemId::SlopeWool, South, int(Yellow))},
                             {'3', RampCorner(ItemId::SlopeWool, South, false, int(Yellow))},
                             {'4', Ramp(ItemId::SlopeWool, East, int(Yellow))},
                             {'6', Ramp(ItemId::SlopeWool, West, int(Yellow))},
                             {'7', RampCorner(ItemId::SlopeWool, North, false, int(Yellow))},
                             {'8', Ramp(ItemId::SlopeWool, North, int(Yellow))},
                             {'9', RampCorner(ItemId::SlopeWool, West, false, int(Yellow))}};
constexpr Drawing LAMP(LAMP_KEYS, R"(
.....
.DDD.
.DdD.
.DDD.
.....

7*
.....
.....
..d..
.....
.....

yyyyy
y...y
y.l.y
y...y
yyyyy

12223
4...6
4.l.6
4...6
78889
)");

constexpr Key SHELF_KEYS[] = {{'s', Planks(SPRUCE)}, {'r', Smooth(Red)},   {'b', Smooth(Blue)},   {'g', Smooth(Green)},
                              {'y', Smooth(Yellow)}, {'w', Smooth(White)}, {'p', Smooth(Purple)}, {'f', Pot(1)}};
// The back row is solid in all seven layers and forms the rear wall; books and pot stand in the
// front row only, with dots as gaps between them.
constexpr Drawing SHELF(SHELF_KEYS, R"(
sssssss
sssssss

sssssss
srbgyws

sssssss
srb.y.s

sssssss
sssssss

sssssss
sp.fgrs

sssssss
sp..grs

sssssss
sssssss
)");

constexpr Key CLOCK_KEYS[] = {{'d', Planks(DARK)},
                              {'w', Smooth(White)},
                              {'k', Smooth(Black)},
                              {'g', Plain(ItemId::Block_of_Gold)},
                              {'i', Plain(ItemId::Iron_Bars)},
                              {'D', Board(DARK)}};
// Seen from the front, the black blocks of the face are a centre, one block to its right and one
// above it, as hands at three o'clock. Because layers go upwards, the row with two black blocks
// comes before the one with a single block.
constexpr Drawing CLOCK(CLOCK_KEYS, R"(
ddddd
ddddd

ddddd
d...d

ddddd
d.g.d

2*
ddddd
d.i.d

ddddd
ddddd

ddddd
dwwwd

ddddd
dwkkd

ddddd
dwkwd

ddddd
ddddd

.DDD.
.DDD.
)");

constexpr Key DRAWERS_KEYS[] = {
    {'d', Planks(DARK)}, {'b', Planks(BIRCH)}, {'D', Board(DARK)}, {'n', Knob(ItemId::Stone_Button)}};
constexpr Drawing DRAWERS(DRAWERS_KEYS, R"(
d....d
......
d....d
......

2*
dddddd
dddddd
dbbbbd
.n..n.

DDDDDD
DDDDDD
DDDDDD
......
)");

constexpr Key PIANO_KEYS[] = {{'d', Planks(DARK)},
                              {'K', Rug(Black)},
                              {'q', Plain(ItemId::Block_of_Quartz)},
                              {'D', Board(DARK)},
                              {'p', Rug(White)}};
// The quartz of the fourth layer forms the white keys. Black carpets lie on its two rear rows one
// layer higher and leave the front row bare, so the two layers have to be changed together.
constexpr Drawing PIANO(PIANO_KEYS, R"(
dddddddd
........
........
........
d......d

2*
dddddddd
........
........
........
d......d

dddddddd
dddddddd
dqqqqqqd
dqqqqqqd
dqqqqqqd

dddddddd
dddddddd
dK.K.K.d
dK.K.K.d
d......d

dddddddd
..pp.p..
........
........
........

dddddddd
........
........
........
........

DDDDDDDD
........
........
........
........
)");

// --- Furniture for the kitchen and the garden

constexpr Key STOVE_KEYS[] = {{'k', Smooth(Gray)},
                              {'q', Plain(ItemId::Block_of_Quartz)},
                              {'x', Plain(ItemId::Glass, 2)},
                              {'l', Plain(ItemId::Glowstone)},
                              {'n', Knob(ItemId::Stone_Button)},
                              {'K', Rug(Black)},
                              {'i', Plain(ItemId::Block_of_Iron)},
                              {'a', Plain(ItemId::Cauldron)}};
// Glowstone lies directly behind the row of glass, so that the oven looks lit. The four knobs of
// the third layer match the four black plates on top, and the base is a row shallower than the
// body.
constexpr Drawing STOVE(STOVE_KEYS, R"(
kkkkk
kkkkk
kkkkk
.....
.....

qqqqq
qqqqq
qlllq
qxxxq
.....

qqqqq
qqqqq
qqqqq
qqqqq
nn.nn

qqqqq
.K.K.
.....
.K.K.
.....
)");

constexpr Key SINK_KEYS[] = {{'k', Smooth(Gray)},
                             {'b', Planks(BIRCH)},
                             {'q', Plain(ItemId::Block_of_Quartz)},
                             {'u', Smooth(LightBlue)},
                             {'n', Knob(ItemId::Stone_Button)},
                             {'i', Plain(ItemId::Block_of_Iron)},
                             {'I', Slab(ItemId::Stone_Slab, 0)}};
// The light blue blocks are in the third layer and the quartz rim is in the fourth, so the water
// lies one block below the edge. The slab in the top layer reaches from the tap over the basin.
constexpr Drawing SINK(SINK_KEYS, R"(
kkkkk
kkkkk
kkkkk
.....
.....

bbbbb
bbbbb
bbbbb
bbbbb
.....

bbbbb
buuub
buuub
bbbbb
.n.n.

qqqqq
q...q
q...q
qqqqq
.....

..i..
..I..
.....
.....
.....
)");

constexpr Key FRIDGE_KEYS[] = {
    {'w', Smooth(White)}, {'g', Smooth(LightGray)}, {'k', Smooth(Gray)}, {'n', Knob(ItemId::Stone_Button)}};
constexpr Drawing FRIDGE(FRIDGE_KEYS, R"(
kkkk
kkkk
kkkk
....

wwww
wwww
wwww
....

wwww
wwww
wwww
...n

gggg
gggg
gggg
....

wwww
wwww
wwww
...n
)");

constexpr Key BENCH_KEYS[] = {{'k', Smooth(Gray)}, {'O', Board(OAK)}, {'o', Planks(OAK)}};
// The rear posts stand in the back row and go on above the seat, while the front legs end under
// it. The empty third row of the seat is the gap between its slabs.
constexpr Drawing BENCH(BENCH_KEYS, R"(
2*
.k....k.
........
........
.k....k.

OOOOOOOO
OOOOOOOO
........
OOOOOOOO

.k....k.
........
........
........

oooooooo
........
........
........

.k....k.
........
........
........

oooooooo
........
........
........
)");

// An exception to the note on digits above: here they are the variants of flower pots and no
// slopes. Pots 1 to 4 stand on the lower step in front, 5 to 8 one layer higher on the rear step.
constexpr Key FLOWERS_KEYS[] = {{'o', Planks(OAK)}, {'1', Pot(1)}, {'2', Pot(2)}, {'3', Pot(3)}, {'4', Pot(4)},
                                {'5', Pot(5)},      {'6', Pot(6)}, {'7', Pot(7)}, {'8', Pot(8)}};
constexpr Drawing FLOWERS(FLOWERS_KEYS, R"(
oooo
oooo

oooo
1234

5678
....
)");

constexpr Key GRILL_KEYS[] = {
    {'k', Smooth(Black)}, {'g', Smooth(Gray)}, {'m', Plain(ItemId::Magma_Block)}, {'b', Rug(Brown)}, {'O', Board(OAK)}};
// The brown carpets of the last layer need magma right below them: those at columns 1 and 3 of the
// second row lie on the m of kmmmkOO, which spans columns 1 to 3.
constexpr Drawing GRILL(GRILL_KEYS, R"(
4*
.......
g...g..
.......
g...g..
.......

.......
.kkk...
.kkk...
.kkk...
.......

kkkkk..
kmmmkOO
kmmmkOO
kmmmkOO
kkkkk..

.......
.b.b...
.......
..b....
.......
)");

constexpr Key BIRDHOUSE_KEYS[] = {{'s', Planks(SPRUCE)},
                                  {'b', Planks(BIRCH)},
                                  {'k', Smooth(Black)},
                                  {'n', Knob(ItemId::Wooden_Button)},
                                  {'r', Smooth(Red)},
                                  {'4', Ramp(ItemId::SlopeConcrete, East, int(Red))},
                                  {'6', Ramp(ItemId::SlopeConcrete, West, int(Red))}};
// The roof rests on two layers: ramps beside the box, then ramps one column further in that meet
// at the ridge r. Both reach a row beyond the box at front and back, which makes the eaves. The
// perch n is one layer below the black hole.
constexpr Drawing BIRDHOUSE(BIRDHOUSE_KEYS, R"(
4*
.....
.....
..s..
.....
.....

.....
.bbb.
.bbb.
.bbb.
..n..

.....
.bbb.
.bbb.
.bkb.
.....

4...6
4bbb6
4bbb6
4bbb6
4...6

.4r6.
.4r6.
.4r6.
.4r6.
.4r6.
)");

constexpr Key GNOME_KEYS[] = {{'k', Planks(DARK)},
                              {'u', Smooth(Blue)},
                              {'w', Smooth(White)},
                              {'h', Plain(ItemId::Stained_Clay, int(White))},
                              {'n', Smooth(Pink)},
                              {'e', Smooth(Black)},
                              {'r', Smooth(Red)},
                              {'g', Plain(ItemId::Block_of_Gold)},
                              {'1', RampCorner(ItemId::SlopeConcrete, East, false, int(Red))},
                              {'2', Ramp(ItemId::SlopeConcrete, South, int(Red))},
                              {'3', RampCorner(ItemId::SlopeConcrete, South, false, int(Red))},
                              {'4', Ramp(ItemId::SlopeConcrete, East, int(Red))},
                              {'6', Ramp(ItemId::SlopeConcrete, West, int(Red))},
                              {'7', RampCorner(ItemId::SlopeConcrete, North, false, int(Red))},
                              {'8', Ramp(ItemId::SlopeConcrete, North, int(Red))},
                              {'9', RampCorner(ItemId::SlopeConcrete, West, false, int(Red))}};
constexpr Drawing GNOME(GNOME_KEYS, R"(
.....
.k.k.
.k.k.
.....

.uuu.
.uuu.
.uuu.
.....

.uuu.
huuuh
.ugu.
.....

.uuu.
uuuuu
.www.
..w..

.hhh.
.hhh.
.www.
.www.

.hhh.
.hhh.
.ehe.
..n..

.rrr.
.rrr.
.rrr.
.....

.123.
.4r6.
.789.
.....

.....
..r..
.....
.....

.....
..2..
.....
.....
)");

// Blocks is a reference, so the drawing has to outlive the table; the constants above do. BoxSize
// is only a lower bound, since Read raises it if the model is larger.
struct Piece {
  const char* Name;
  const Drawing& Blocks;
  int BoxSize;
};
struct Pack {
  const char* Token;
  std::span<const Piece> Models;
};
// The order here is the order of models within the bundle and on the sheet. Each box size now
// equals the longest side of its drawing, as with CLOCK, which is 5 wide, 2 deep and 11 high.
constexpr Piece ROOMS[] = {{"Chair", CHAIR, 8}, {"Table", TABLE, 8},  {"Sofa", SOFA, 6},       {"Lamp", LAMP, 10},
                           {"Shelf", SHELF, 7}, {"Clock", CLOCK, 11}, {"Drawers", DRAWERS, 6}, {"Piano", PIANO, 8}};
constexpr Piece GARDEN[] = {{"Stove", STOVE, 5},         {"Sink", SINK, 5},       {"Fridge", FRIDGE, 5},
                            {"Bench", BENCH, 8},         {"Flowers", FLOWERS, 4}, {"Grill", GRILL, 7},
                            {"Birdhouse", BIRDHOUSE, 8}, {"Gnome", GNOME, 10}};
constexpr Pack PACKS[] = {{"Rooms", ROOMS}, {"Garden", GARDEN}};

// Blocks are stored layer by layer, then by x, with z running fastest. In the chair, 5 wide, 8
// high and 5 deep, the cell x 2, y 1, z 3 lands at (1 * 5 + 2) * 5 + 3 = 38 of 200. Cells that
// ForEach does not visit keep the default block from resize.
FurnitureInfo Read(const Piece& model) {
  FurnitureInfo info;
  info.Name = model.Name;
  const Drawing& drawing = model.Blocks;
  const Vector3i size = info.Dimensions = {drawing.SizeX(), drawing.SizeY(), drawing.SizeZ()};
  info.BlockDatas.resize(size_t(size.x * size.y * size.z));
  drawing.ForEach([&](int x, int y, int z, const Native::Mark& mark) {
    info.BlockDatas[size_t((y * size.x + x) * size.z + z)] = mark.Block;
  });
  info.BoxSize = std::max({model.BoxSize, size.x, size.y, size.z});
  return info;
}

}  // namespace

void WriteFurniturePacks(PictureBook& book, const TileAtlas& tiles, AssetTarget& assets) {
  constexpr int ICON = 128;  // pixels, as for models from the editor
  const std::string root(GameFurniture::Folder);
  const BlockPainter painter(book, tiles);
  // The model is painted smaller than the icon by one outline width on each side and pasted in the
  // middle, because the outline is added afterwards and would otherwise be cut off at the border.
  const auto icon = [&](const FurnitureInfo& info) {
    Pixmap picture(ICON, ICON);
    picture.Paste(painter.PaintModel(info.BlockDatas, info.Dimensions, ICON - 2 * FURNITURE_OUTLINE), FURNITURE_OUTLINE,
                  FURNITURE_OUTLINE);
    return OutlineFurnitureIcon(picture.ToBitmap()).EncodePng();
  };
  std::string list;
  for (const Pack& pack : PACKS) {
    FurnitureBundle bundle;
    bundle.Name = bundle.LocalToken = pack.Token;
    // The subtraction gives the index of the pack, so Rooms gets 1 and Garden 2. It works only
    // while the loop variable is a reference into PACKS; a copy would have an unrelated address.
    bundle.CreationTime = 1 + (&pack - PACKS);  // older than all packs of the player
    for (const Piece& piece : pack.Models) {
      bundle.Furniture.push_back(Read(piece));
      // Icons are added in step with Furniture, so that the same index names a model and its
      // picture in both lists.
      const std::vector<std::byte> png = icon(bundle.Furniture.back());
      const auto* bytes = reinterpret_cast<const uint8_t*>(png.data());
      bundle.IconsBytes.emplace_back(bytes, bytes + png.size());
    }
    // The texture is composed from the finished icons and must be set before Serialize, which
    // takes the whole bundle.
    bundle.Texture = FurnitureBundleManager::ComposeTextures(bundle.IconsBytes);
    const FurnitureSerializeData files = FurnitureBundleSerializerExtention::Serialize(bundle);
    const std::string folder = root + "/" + pack.Token + "/";
    assets.Write(folder + files.Manifest.Data.Path, std::as_bytes(std::span(files.DataBuffer)));
    assets.Write(folder + files.Manifest.Preview.Path, std::as_bytes(std::span(files.PreviewBuffer)));
    assets.WriteText(folder + std::string(FurnitureBundleManifest::BundleManifestFileName), files.Manifest.Print());
    list += std::string(pack.Token) + "\n";
  }
  assets.WriteText(root + "/list.txt", list);
  // A language without a furniture.tsv is passed over and gets no file, which is no error.
  for (KitloCore::SystemLanguage language : LocalizationController::AvailableLanguages()) {
    const std::string name = KitloCore::ToString(language);
    if (const auto names = Engine::Files::ReadText(book.Folder() / "texts" / name / "furniture.tsv"))
      assets.WriteText(root + "/" + name + ".tsv", *names);
  }
  FurnitureInfo crate{.Dimensions = {1, 1, 1}, .BlockDatas = {BlockData(ItemId::Wooden_Planks, 0)}};
  assets.Write("FurniturePacks/Crate.png", icon(crate));
}

// Models fill two columns of eight, each with four views of 200 pixels side by side and a strip of
// 10 pixels below for name and block count. Place 9, the sink, goes to x 800, y 210. The 16 models
// fill the sheet exactly; one more would start at x 1600, past the right edge, so the size must
// grow with the tables.
Pixmap FurnitureSheet(PictureBook& book, const TileAtlas& tiles) {
  constexpr int FIELD = 200, ACROSS = 2 * 4 * FIELD;
  const BlockPainter painter(book, tiles);
  Pixmap sheet(ACROSS, 8 * (FIELD + 10), {110, 140, 100, 255});
  int place = 0;
  for (const Pack& pack : PACKS)
    for (const Piece& model : pack.Models) {
      const FurnitureInfo info = Read(model);
      const int x = place / 8 * 4 * FIELD, y = place % 8 * (FIELD + 10);
      for (int turns = 0; turns < 4; ++turns)
        sheet.Paste(painter.PaintModel(info.BlockDatas, info.Dimensions, FIELD, turns), x + turns * FIELD, y);
      Write(sheet, std::string(model.Name) + " " + std::to_string(info.BlocksCount()), x, y + FIELD,
            {255, 255, 255, 255});
      ++place;
    }
  return sheet;
}

}  // namespace Qel::Quarvo
