/*
 * Builds a small block model for each of four teams, a bed or an egg, and saves it with a drawn
 * icon among a map's furniture. WriteTeamPieces drives it: a maker fills a blank model cell by
 * cell, PictureOf reads the cells back to draw the icon, and both are stored under the team's
 * colour number. Put and PictureOf each compute the cell index, so the order of cells has to
 * change in both together.
 */
#include "content/rounds/TeamPieces.h"

#include <iterator>

#include "engine/assets/Bitmap.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "helpers/paths/PathHelper.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo {

namespace {

// The offset centres the piece in its square box, rounding down: a bed 7 wide in a box of 11
// starts at 2, an egg 9 wide in a box of 10 at 0.
FurnitureInfo Blank(const char* name, int box, Vector3i size) {
  FurnitureInfo piece;
  piece.Name = name;
  piece.BoxSize = box;
  piece.Dimensions = size;
  piece.Offset = {(box - size.x) / 2, (box - size.z) / 2};
  piece.Angle = 0;
  piece.BlockDatas.resize(size_t(size.x * size.y * size.z));
  return piece;
}

void Put(FurnitureInfo& piece, int x, int y, int z, BlockData block) {
  // Depth runs fastest, then width, then height: in a bed of 7 by 6 by 11 the cell (1, 2, 3) is (2
  // * 7 + 1) * 11 + 3 = 168. The range is not checked, so callers must stay inside the dimensions.
  piece.BlockDatas[size_t((y * piece.Dimensions.x + x) * piece.Dimensions.z + z)] = block;
}

FurnitureInfo MakeEgg(uint8_t colour) {
  constexpr int WIDTHS[] = {5, 13, 17, 17, 17, 13, 10, 5, 2}, TALL = std::size(WIDTHS);  // squared radius of each layer
  // The height is tested first, which keeps WIDTHS from being read at -1 or TALL when the
  // neighbours of the lowest and highest layers are asked for.
  const auto isInside = [&](int x, int y, int z) { return y >= 0 && y < TALL && x * x + z * z <= WIDTHS[y]; };
  FurnitureInfo egg = Blank("Egg", 10, {9, TALL, 9});
  for (int y = 0; y < TALL; ++y)
    for (int x = -4; x <= 4; ++x)
      for (int z = -4; z <= 4; ++z) {
        // A cell whose six neighbours are all inside is left blank, so the egg is a hollow shell.
        const bool isHidden = isInside(x - 1, y, z) && isInside(x + 1, y, z) && isInside(x, y - 1, z) &&
                              isInside(x, y + 1, z) && isInside(x, y, z - 1) && isInside(x, y, z + 1);
        if (!isInside(x, y, z) || isHidden) continue;
        const bool isSpot = (y == 3 && (x + z) % 2 == 0) || y == 5 || (y == 7 && x % 2 == 0);
        Put(egg, x + 4, y, z + 4, BlockData(ItemId::Concrete, isSpot ? 0 : colour));
      }
  return egg;
}

FurnitureInfo MakeBed(uint8_t colour) {
  constexpr int WIDTH = 7, LENGTH = 11;
  FurnitureInfo bed = Blank("Bed", LENGTH, {WIDTH, 6, LENGTH});
  const BlockData wood(ItemId::Wooden_Planks, 5), sheet(ItemId::Wool, 0), blanket(ItemId::Wool, colour);
  for (int x = 0; x < WIDTH; ++x)
    for (int z = 0; z < LENGTH; ++z) {
      const bool isEnd = z == 0 || z == LENGTH - 1, isSide = x == 0 || x == WIDTH - 1;
      if (isEnd) {
        // Corner posts start at 0 and the boards between them at 1. At z = 0 both end at height 3;
        // at the other end the boards reach 4 and the posts 5, which uses up the 6 layers of the
        // model.
        for (int y = isSide ? 0 : 1; y < (z ? 5 : 4) + isSide * (z > 0); ++y) Put(bed, x, y, z, wood);
        continue;
      }
      Put(bed, x, 1, z, wood), Put(bed, x, 2, z, z > 6 ? sheet : blanket);
      // The pillow takes z = 8 and 9. Row 7 gets neither pillow nor upper blanket and so stays one
      // layer lower.
      if (z > 7 && !isSide) Put(bed, x, 3, z, sheet);
      if (z < 7) Put(bed, x, 3, z, blanket);
    }
  return bed;
}

// Draws the picture of a model as seen from the front, each small block by its colour.
Engine::Bitmap PictureOf(const FurnitureInfo& piece, Engine::Color team) {
  constexpr int SIZE = 64;
  Engine::Bitmap picture(SIZE, SIZE);
  // Whole pixels for each block: a bed gets 64 / 11 = 5, is 35 pixels wide and starts at (64 - 35)
  // / 2 = 14.
  const int scale = SIZE / piece.BoxSize, left = (SIZE - piece.Dimensions.x * scale) / 2;
  const Engine::Rgba8 strong{uint8_t(200 * team.R + 30), uint8_t(200 * team.G + 30), uint8_t(200 * team.B + 30), 255};
  // Depth is walked from back to front, so the block with the smallest z overwrites those behind
  // it.
  for (int x = 0; x < piece.Dimensions.x; ++x)
    for (int y = 0; y < piece.Dimensions.y; ++y)
      for (int z = piece.Dimensions.z - 1; z >= 0; --z) {
        const BlockData block = piece.BlockDatas[size_t((y * piece.Dimensions.x + x) * piece.Dimensions.z + z)];
        if (block.ItemId() == ItemId::Air) continue;
        const Engine::Rgba8 colour = block.ItemId() == ItemId::Wooden_Planks ? Engine::Rgba8{120, 80, 45, 255}
                                     : block.DecorId()                       ? strong
                                                                             : Engine::Rgba8{235, 235, 235, 255};
        for (int i = 0; i < scale * scale; ++i)
          picture.Set(left + x * scale + i % scale, SIZE - 6 - y * scale - i / scale, colour);
      }
  return picture;
}

}  // namespace

void WriteTeamPieces(KitloCore::MultiplayerType type, const std::filesystem::path& map) {
  FurnitureSerializer files(PathHelper::GetFurniturePath(map));
  std::vector<uint8_t> ids;
  for (const Team team : {Team::Team_1, Team::Team_2, Team::Team_3, Team::Team_4}) {
    const uint8_t colour = ToDecorColor(team);
    FurnitureInfo piece = type == KitloCore::MultiplayerType::BedWars ? MakeBed(colour) : MakeEgg(colour);
    piece.Id = colour;
    files.SaveInfo(piece);
    files.SaveIcon(colour, PictureOf(piece, ToColor(team)));
    ids.push_back(colour);
  }
  // Comes after the loop, so an exception while a piece is being saved skips the list.
  files.SaveIds(ids);
}

}  // namespace Qel::Quarvo
