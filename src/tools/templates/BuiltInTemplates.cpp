/*
 * Keeps a well, two fields and a garden house as drawings in text and makes pieces of them. Each
 * drawing names its size, its door and a list that says which block a letter means. The
 * constructors at the end pass the drawings through Read, which fills a box of cells, and put the
 * results into Container, where GetData of the base class finds them. The order of the pieces in
 * Container is the index that callers use.
 */
#include "tools/templates/BuiltInTemplates.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "native/BlockDatas.h"

namespace Qel::Quarvo {
namespace {

// A letter has a meaning only within its own list: 'A' is Cobblestone in the well and Farmland in
// the fields. Face, height and the other values belong to the block, so one kind of block may need
// several letters.
struct TemplateLetter {
  char Letter;
  BlockData Block;
};

// Layers from below, in each the rows from West to East and in a row the cells from South to North. A dot is air.
struct TemplateDrawing {
  // The product must be the number of letters and dots in Layers, because Read does not compare
  // them.
  int X, Y, Z;
  // The side of the door as drawn, from which RotateDataTo reckons its turns. None means that the
  // piece is never turned.
  Direction Door;
  // This and Layers only point to their data, which must outlive the drawing. The lists and
  // strings below last as long as the program.
  std::span<const TemplateLetter> Letters;
  std::string_view Layers;
};

// Counts the cells in the order of the text: z runs fastest, then x, then y. In the well, which is
// 7 by 7 by 7, cell 57 has z = 57 % 7 = 1, x = 8 % 7 = 1 and y = 8 / 7 = 1; that is the first 'G'
// of the second layer.
BaseGenerator::Data Read(const TemplateDrawing& drawing) {
  auto cells = std::make_shared<BaseGenerator::Cells>(drawing.X, drawing.Y, drawing.Z);
  int i = 0;
  for (char letter : drawing.Layers) {
    // Slashes and spaces only help the reader and do not advance `i`, so a row must be filled up
    // with dots to its full length.
    if (letter == '/' || letter == ' ') continue;
    const auto known = std::ranges::find(drawing.Letters, letter, &TemplateLetter::Letter);
    const int z = i % drawing.Z, x = i / drawing.Z % drawing.X, y = i / drawing.Z / drawing.X;
    // A letter that is not in the list becomes air just like a dot, so a slip of the pen leaves a
    // hole without any message.
    cells->At(x, y, z) = known == drawing.Letters.end() ? BlockDatas::AirBlock : known->Block;
    ++i;
  }
  return {std::move(cells), drawing.Door};
}

// clang-format off
constexpr TemplateLetter WELL_LETTERS[] = {
    {'A', BlockData(ItemId::Cobblestone, 0)},
    {'B', BlockData(ItemId::Cobblestone, 0).WithFace(Direction::East)},
    {'C', BlockData(ItemId::Cobblestone, 0).WithFace(Direction::North)},
    {'D', BlockData(ItemId::Cobblestone, 0).WithFace(Direction::West)},
    {'E', BlockData(ItemId::Wooden_Planks, 0).WithFace(Direction::East)},
    {'F', BlockData(ItemId::Wooden_Planks, 0).WithFace(Direction::North)},
    {'G', BlockData(ItemId::Wooden_Planks, 0).WithFace(Direction::West)},
    {'H', BlockData(ItemId::Flowing_Water, 0).WithFace(Direction::East)},
    {'I', BlockData(ItemId::Flowing_Water, 0).WithFace(Direction::North)},
    {'J', BlockData(ItemId::Stone_Slab, 5).WithHeight(7)},
    {'K', BlockData(ItemId::Torch, 1).WithWidth(1).WithOverlay(Direction::South)},
    {'L', BlockData(ItemId::Torch, 1).WithWidth(1).WithOverlay(Direction::East)},
    {'M', BlockData(ItemId::Torch, 1).WithWidth(1).WithOverlay(Direction::North)},
    {'N', BlockData(ItemId::Torch, 1).WithWidth(1).WithOverlay(Direction::West)},
    {'O', BlockData(ItemId::Oak_Wood_Stairs, 0)},
    {'P', BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::East)},
    {'Q', BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::North)},
    {'R', BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::West)},
    {'S', BlockData(ItemId::Stone_Bricks, 0)},
    {'T', BlockData(ItemId::Stone_Bricks, 0).WithFace(Direction::East)},
};
// Both fields are drawn with this list, so a change to a letter can show in both. 'E' is used only
// in the large one.
constexpr TemplateLetter FIELD_LETTERS[] = {
    {'A', BlockData(ItemId::Farmland, 0)},
    {'B', BlockData(ItemId::Crops, 0)},
    {'C', BlockData(ItemId::Melon_Stem, 0).WithHeight(1)},
    {'D', BlockData(ItemId::Pumpkin_Stem, 0).WithHeight(1)},
    {'E', BlockData(ItemId::Beetroot_Block, 0)},
    {'F', BlockData(ItemId::Flowing_Water, 0)},
    {'G', BlockData(ItemId::Flowing_Water, 0).WithFace(Direction::East)},
    {'H', BlockData(ItemId::Flowing_Water, 0).WithFace(Direction::North)},
    {'I', BlockData(ItemId::Flowing_Water, 0).WithHeight(13).WithAdditional(1)},
    {'J', BlockData(ItemId::Flowing_Water, 0).WithHeight(13).WithAdditional(2)},
    {'K', BlockData(ItemId::Flowing_Water, 0).WithHeight(13).WithAdditional(4)},
    {'L', BlockData(ItemId::Flowing_Water, 0).WithHeight(13).WithAdditional(8)},
};
// The additional data of the fences holds the sides that RotateFenceData turns with the piece.
// Planks, wood and stairs are turned by their face instead.
constexpr TemplateLetter GARDEN_HOUSE_LETTERS[] = {
    {'A', BlockData(ItemId::Grass_Block, 0)},
    {'B', BlockData(ItemId::Wooden_Planks, 5)},
    {'C', BlockData(ItemId::Wooden_Planks, 5).WithFace(Direction::North)},
    {'D', BlockData(ItemId::Wooden_Planks, 5).WithFace(Direction::West)},
    {'E', BlockData(ItemId::Wood, 1)},
    {'F', BlockData(ItemId::Wood, 1).WithFace(Direction::North)},
    {'G', BlockData(ItemId::Wood, 1).WithFace(Direction::West)},
    {'H', BlockData(ItemId::Leaves, 0)},
    {'I', BlockData(ItemId::Glass, 0).WithFace(Direction::East)},
    {'J', BlockData(ItemId::Glass, 0).WithFace(Direction::North)},
    {'K', BlockData(ItemId::Torch, 0).WithWidth(1)},
    {'L', BlockData(ItemId::Oak_Fence, 1).WithAdditional(5)},
    {'M', BlockData(ItemId::Oak_Fence, 3).WithAdditional(1)},
    {'N', BlockData(ItemId::Oak_Fence, 3).WithAdditional(2)},
    {'O', BlockData(ItemId::Oak_Fence, 3).WithAdditional(5)},
    {'P', BlockData(ItemId::Oak_Fence, 3).WithAdditional(6)},
    {'Q', BlockData(ItemId::Oak_Fence, 3).WithAdditional(8)},
    {'R', BlockData(ItemId::Oak_Fence, 3).WithAdditional(10)},
    {'S', BlockData(ItemId::Oak_Fence, 3).WithAdditional(12)},
    {'T', BlockData(ItemId::Wood_Slab, 5).WithHeight(7)},
    {'U', BlockData(ItemId::Dark_Oak_Wood_Stairs, 0)},
    {'V', BlockData(ItemId::Dark_Oak_Wood_Stairs, 0).WithFace(Direction::East)},
    {'W', BlockData(ItemId::Dark_Oak_Wood_Stairs, 0).WithFace(Direction::North)},
    {'X', BlockData(ItemId::Dark_Oak_Wood_Stairs, 0).WithFace(Direction::West)},
    {'Y', BlockData(ItemId::Carpet, 5).WithHeight(1)},
    {'Z', BlockData(ItemId::Carpet, 12).WithHeight(1)},
};

// Posts stand at the four inner corners. The overlay of each torch points to the post beside it:
// 'L' lies West of one and has East. The stairs of the roof face outwards and move in by one cell
// with each of the upper three layers.
constexpr TemplateDrawing WELL = {
    7, 7, 7, Direction::None, WELL_LETTERS,
    "DDDDDDD/DADDDAD/AASSSCC/AASISCC/AASSSCC/BABBBAC/BBBBBCC "
    "......./.G...F./..TTT../..THT../..TTT../.E...E./....... "
    ".L...L./MG...FK/..JJJ../..J.J../..JJJ../ME...EK/.N...N. "
    "......./.G...F./......./......./......./.E...E./....... "
    ".RRRRR./OG...GQ/O.....Q/O.....Q/O.....Q/OG...GQ/.PPPPP. "
    "......./..RRR../.OEEEQ./.OEEEQ./.OEEEQ./..PPP../....... "
    "......./......./...R.../..OFQ../...P.../......./......."};
// Water runs along x in the rows z = 2 and z = 5, and the dots above it keep those cells free of
// plants. With 10 by 8 cells this field fits into a column.
constexpr TemplateDrawing SMALL_FIELD = {
    10, 2, 8, Direction::South, FIELD_LETTERS,
    "AAAAAAAA/AAGAALAA/AAGAAGAA/AAJAAJAA/AAGAAGAA/AAGAAJAA/AALAAGAA/AAGAAGAA/AAJAAJAA/AAAAAAAA "
    "CCCCCCCC/CC.CC.CC/DD.DD.DD/BB.BB.BB/BB.BB.BB/BB.BB.BB/BB.BB.BB/BB.BB.BB/BB.BB.BB/BBBBBBBB"};
// Water crosses the field at x = 4, 9 and 14, with a different plant in each strip between. The
// strings are joined without a gap, so a layer ends only at the space, not at the end of a source
// line.
constexpr TemplateDrawing LARGE_FIELD = {
    19, 2, 10, Direction::South, FIELD_LETTERS,
    "AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/GKGGIGKGIF/AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/"
    "HKHGIHKHKG/AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/HGIHHKHHHH/AAAAAAAAAA/AAAAAAAAAA/AAAAAAAAAA/"
    "AAAAAAAAAA "
    "CC.CCCCCCC/CCCCCCCCCC/CCCCCCCCCC/CCCCCCCCCC/........../EEEEEEEEEE/EEEEEEEEEE/EEEEEEEEEE/EEEEEEEEEE/"
    "........../DDDDDDDDDD/DDDDDDDDDD/DDDDDDDDDD/DDDDDDDDDD/........../BBBBBBBBBB/BBBBBBBBBB/BBBBBBBBBB/"
    "BBBBBBBBBB"};
// The gap in the fence of the third layer, at x = 1 and z = 3 and 4, is the entrance; it is on the
// West side, as the door says. The sixth layer is the glass roof with its frame of planks, and the
// last one a rim of stairs.
constexpr TemplateDrawing GARDEN_HOUSE = {
    11, 7, 9, Direction::West, GARDEN_HOUSE_LETTERS,
    "AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA/AAAAAAAAA "
    "..HZZLYYY/.EGZZGGGY/EGTTTTTGG/.ETTTTTGY/.ETTTTTFY/.ETTTTTFY/.ETTTTTFY/.ETTTTTFY/.ETTTTTFY/.ETTTTTFY/EEEEEEEFF "
    "........./.PQ..NRS./.G.....G./.O.....O./.O.....O./.O.....O./.O.....O./.O.....O./.O.....O./.M.....O./.ENRRRRG. "
    "........./..K..K.../.G.....G./........./........./........./........./........./........./........./.EK...KG. "
    "........./........./.G.....G./........./........./........./........./........./........./........./.E.....G. "
    "..TTTTT../.DDDDDDD./BDIIIIIDC/.DIIIIID./.DIIIIID./.DIIIIIB./.DIIJIIB./.DIIIIID./.DIIIIID./.BIIIIID./BDBDDDDDC "
    "........./..XXXXX../.U.....W./.U.....W./.U.....W./.U.....W./.U.....W./.U.....W./.U.....W./.U.....W./..VVVVV.."};
// clang-format on

}  // namespace

WellGenerator::WellGenerator() { Container = {Read(WELL)}; }
// The small field has index 0, the large one index 1. The random GetData leaves out the large one,
// since 19 cells are more than its limit of 16, and so gives the small one for any `rnd`.
FieldGenerator::FieldGenerator() { Container = {Read(SMALL_FIELD), Read(LARGE_FIELD)}; }
// Drawn with 11 by 9 cells; with the door to the North or South it takes 9 by 11.
GardenHouseGenerator::GardenHouseGenerator() { Container = {Read(GARDEN_HOUSE)}; }

}  // namespace Qel::Quarvo
