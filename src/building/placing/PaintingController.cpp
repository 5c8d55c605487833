/*
 * Chooses a picture for a free piece of wall, spreads it over one block per cell, and takes it
 * down again. `GetPaintingSize` measures the room and draws a size and a number; the number is
 * kept as the decor id and is enough to find the size later. `Build` and `Remove` can start from
 * any part, because each block stores its index, column * height + row, counted from the start
 * cell at the bottom. If that formula changes, both must change together.
 */
#include "building/placing/PaintingController.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int WIDEST = 4, HIGHEST = 4;

struct Size {
  // The largest offset, not the count, with x across and z up: {3, 1} is 4 blocks wide and 2 high.
  Vector2i Extent;
  uint8_t First, Last;  // numbers of the pictures of this size
};
// The ranges cover 0 to 15 without gaps or overlaps, so a number leads to exactly one size.
constexpr Size SIZES[] = {{{0, 0}, 0, 2},   {{1, 0}, 3, 5},   {{0, 1}, 6, 7},  {{1, 1}, 8, 10},
                          {{3, 1}, 11, 11}, {{3, 2}, 12, 13}, {{3, 3}, 14, 15}};

// `h` runs along the wall and `v` upwards. Opposite faces run in opposite ways. Up and down give
// no offset.
Vector3i Offset(Direction dir, int h, int v) {
  switch (dir) {
    case Direction::South:
      return {h, v, 0};
    case Direction::East:
      return {0, v, h};
    case Direction::North:
      return {-h, v, 0};
    case Direction::West:
      return {0, v, -h};
    default:
      return {};
  }
}

BlockDataPosition Part(const BlockDataPosition& start, Direction dir, int h, int v) {
  return start.Shift(Offset(dir, h, v));
}

// Which part of a painting this block is. Damaged worlds and building plans may hold impossible ones.
int PartOf(BlockData painting, Vector2i size) { return painting.AdditionalData() % (size.x * size.z); }

}  // namespace

// Unknown numbers count as a single block.
Vector2i PaintingController::GetSize(uint8_t decorId) {
  for (const Size& size : SIZES)
    if (decorId >= size.First && decorId <= size.Last) return size.Extent;
  return {0, 0};
}

bool PaintingController::IsPaintingSize(Vector2i size) {
  return std::any_of(std::begin(SIZES), std::end(SIZES), [&](const Size& s) { return s.Extent == size; });
}

uint8_t PaintingController::GetPaintingNumber(Vector2i size) {
  for (const Size& s : SIZES)
    if (s.Extent == size) return uint8_t(Core::RandomManager::Next(s.First, s.Last + 1));
  return 0;
}

Vector3i PaintingController::GetPaintingPartPosition(Direction dir, Vector3i startWp, int h, int v) {
  return startWp + Offset(dir, h, v);
}

// The inverse of `GetPaintingPartPosition` for the same direction and offsets.
Vector3i PaintingController::GetPaintingStartPosition(Direction dir, Vector3i currentWp, int currH, int currentV) {
  return currentWp - Offset(dir, currH, currentV);
}

// Gives {-1, -1} if not even one block fits.
Vector2i PaintingController::GetPaintingSize(Direction dir, const BlockDataPosition& place, uint8_t& paintingNumber) {
  paintingNumber = 0;
  const Direction back = BlockHelper::GetOppositeDirection(dir);
  std::vector<Vector2i> fitting;
  int limit = WIDEST;  // each row is at most as wide as the one below
  for (int v = 0; v < HIGHEST && limit > 0; v++) {
    for (int h = 0; h < limit; h++) {
      const BlockDataPosition cell = Part(place, dir, h, v), wall = cell.Shift(back);
      if (!cell.Chunk || !wall.Chunk || cell.BlockData().ItemId() != ItemId::Air ||
          !wall.BlockData().Block().IsCollider()) {
        // Ends this row and narrows all rows above. If row 0 is free and row 1 is blocked at 2,
        // the sizes left are {0, 0}, {1, 0}, {0, 1} and {1, 1}. That way {h, v} is only reached
        // when the whole rectangle below it is free.
        limit = h;
      } else if (IsPaintingSize({h, v})) {
        fitting.push_back({h, v});
      }
    }
  }
  if (fitting.empty()) return {-1, -1};
  // Each fitting size is equally likely, however many pictures it has.
  const Vector2i size = fitting[size_t(Core::RandomManager::Next(0, int(fitting.size())))];
  paintingNumber = GetPaintingNumber(size);
  Core::DebugQel::Log("Painting size " + size.ToString() + ", number " + std::to_string(paintingNumber));
  return size;
}

bool PaintingController::Build(const BlockDataPosition& place, BlockData blockToBuild, EvolvedBlocks& updated,
                               bool checkOnly) {
  using enum KitloCore::ItemId;
  const Direction overlay = blockToBuild.OverlayDirection();
  // The overlay points at the wall, so only level directions will do.
  if (overlay >= Direction::Up) return false;
  const BlockDataPosition wall = place.Shift(overlay);
  // Only the wall behind the given part is tested, not behind the rest of the painting.
  if (!wall.Chunk || !wall.BlockData().Block().IsCollider() ||
      Is::OneOf<Furnace, Burning_Furnace, Cake_Block, Carpet, Flower_Pot_Block, Crafting_Table, Chest, Lily_Pad>(
          wall.BlockData().ItemId()))
    return false;
  if (checkOnly) return true;

  const Direction face = BlockHelper::GetOppositeDirection(overlay);
  const Vector2i size = GetSize(blockToBuild.DecorId()) + Vector2i(1, 1);
  // For a 4 by 3 picture index 7 is column 2, row 1, so the loop starts two cells back and one
  // down.
  const int index = PartOf(blockToBuild, size), column = index / size.z, row = index % size.z;
  for (int c = 0; c < size.x; c++) {
    for (int r = 0; r < size.z; r++) {
      const BlockDataPosition cell = Part(place, face, c - column, r - row);
      if (!cell.Chunk || cell.BlockData().ItemId() != Air) continue;  // a building plan may hold only a part of it
      const BlockData part = BlockData(Painting, blockToBuild.DecorId())
                                 .WithFace(face)
                                 .WithOverlay(overlay)
                                 .WithHeight(1)
                                 .WithWidth(1)
                                 .WithAdditional(uint8_t(c * size.z + r));
      const BlockData old = cell.BlockData();
      cell.Chunk->SetBlock(cell.InChunkPos, part, true);
      IWorld::AddUpdatedBlock(updated, *cell.Chunk, cell.WorldPos, old, part);
    }
  }
  return true;
}

// Size and index come from `currentBlock`, not from the world, so this also works once the part at
// `place` is gone.
void PaintingController::Remove(const BlockDataPosition& place, BlockData currentBlock) {
  const Vector2i size = GetSize(currentBlock.DecorId()) + Vector2i(1, 1);
  const int index = PartOf(currentBlock, size);
  const Direction face = currentBlock.FaceDirection();
  for (int v = 0; v < size.z; v++) {
    for (int h = 0; h < size.x; h++) {
      const BlockDataPosition cell = Part(place, face, h - index / size.z, v - index % size.z);
      if (!cell.Chunk) continue;
      const BlockData old = cell.BlockData();
      // Cells that now hold something else, or another picture, are left alone.
      if (old.ItemId() != ItemId::Painting || old.DecorId() != currentBlock.DecorId() || old.FaceDirection() != face)
        continue;
      RemovePaintingPart(cell);
    }
  }
}

void PaintingController::RemovePaintingPart(const BlockDataPosition& part) {
  if (part.BlockData().ItemId() == ItemId::Painting) part.SetBlock(BlockDatas::AirBlock, true, true);
}

}  // namespace Qel::Quarvo
