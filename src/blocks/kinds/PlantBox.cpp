/*
 * Works out the box of a plant from its item and variant. A list of small plants is searched
 * first; what is not in it gets the full width of the cell and a height that follows the growth of
 * the crop.
 */
#include <algorithm>
#include <iterator>
#include <span>

#include "blocks/kinds/Families.h"

namespace Qel::Quarvo {

namespace {

struct PlantSize {
  ItemId Id;
  int Variant;          // -1: every other variant
  float Width, Height;  // of its picture, in texels
};
// The first match wins, so a row for one variant must stand before the row with -1 for the same
// item. Flower 3 gets 12 by 13 texels, flower 5 falls through to 8 by 15.
constexpr PlantSize SMALL_PLANTS[] = {{ItemId::Shrub, 1, 14, 13},
                                      {ItemId::Shrub, 2, 16, 15},
                                      {ItemId::Dead_Bush, -1, 14, 14},
                                      {ItemId::Dandelion, -1, 7, 13},
                                      {ItemId::Flower, 3, 12, 13},
                                      {ItemId::Flower, -1, 8, 15},
                                      {ItemId::Brown_Mushroom, -1, 12, 10},
                                      {ItemId::Red_Mushroom, -1, 12, 12},
                                      {ItemId::Sapling, -1, 14, 15},
                                      // Fresh seedlings, so that a field can be sown from one place
                                      {ItemId::Crops, 0, 12, 4},
                                      {ItemId::Carrot_Block, 0, 12, 4},
                                      {ItemId::Potato_Block, 0, 12, 4},
                                      {ItemId::Beetroot_Block, 0, 12, 4},
                                      {ItemId::Nether_Wart, 0, 12, 3}};

// Lowers the centre so that the plant stands on the floor of its cell: a height of 0.25 puts the
// centre at -0.375 and the bottom at -0.5.
BlockBox Standing(float width, float height) { return {{0, height / 2 - 0.5f, 0}, {width, height, width}}; }

float CropHeight(BlockData crop) {
  static constexpr float BEETROOT[] = {0.25f, 0.25f, 0.4375f, 0.4375f, 0.71875f, 0.71875f, 0.71875f};
  static constexpr float CARROT[] = {0.21875f, 0.21875f, 0.34375f, 0.34375f, 0.46875f, 0.46875f, 0.46875f, 0.625f};
  static constexpr float POTATO[] = {0.4375f, 0.4375f, 0.5625f, 0.5625f, 0.78125f, 0.78125f, 0.78125f, 0.875f};
  static constexpr float WHEAT[] = {0.28125f, 0.40625f, 0.53125f, 0.5625f, 0.65625f, 0.65625f, 0.8125f};
  std::span<const float> heights;
  if (crop.ItemId() == ItemId::Beetroot_Block) heights = BEETROOT;
  if (crop.ItemId() == ItemId::Carrot_Block) heights = CARROT;
  if (crop.ItemId() == ItemId::Potato_Block) heights = POTATO;
  if (crop.ItemId() == ItemId::Crops) heights = WHEAT;
  // The variant is the index. Plants without a table have an empty span and end up at Height(), as
  // does wheat of variant 7, whose table stops at 6.
  return crop.DecorId() < heights.size() ? heights[crop.DecorId()] : crop.Height();
}

}  // namespace

// Small plants are as large as their picture, and growing crops as high; all others fill their cell.
BlockBox PlantBox(BlockData plant) {
  const auto* small = std::ranges::find_if(SMALL_PLANTS, [&](const PlantSize& size) {
    return size.Id == plant.ItemId() && (size.Variant < 0 || size.Variant == plant.DecorId());
  });
  // A cell is 16 texels wide, so a fresh seedling of 12 by 4 becomes 0.75 by 0.25. It never
  // reaches the first entry of its height table.
  if (small != std::end(SMALL_PLANTS)) return Standing(small->Width / 16, small->Height / 16);
  return Standing(1, CropHeight(plant));
}

}  // namespace Qel::Quarvo
