/*
 * Builds the faces of single blocks with Native::BuildShape and the tables of the game, and checks
 * their tiles, corners and texture coordinates. Where one part of a block matters, such as a torch
 * or a string, FacesLike filters the faces by the tile of the kind that part looks like. The tests
 * on signs and doors read the whole list instead, and the one on doors first moves the four halves
 * of two doors next to each other.
 */
#include "native/mesh/Shapes.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "blocks/looks/GameMeshTables.h"

namespace Qel::Quarvo {
namespace {

using Native::ShapeFace;

// The faces of a block that show the tile of another kind.
std::vector<ShapeFace> FacesLike(ItemId kind, BlockData block) {
  std::vector<ShapeFace> faces;
  Native::BuildShape(block, nullptr, GameMeshTables(), faces);
  // The tile number of variant 0 is the sole criterion: a face from another part of the block
  // stays too if it shows the same tile.
  const uint16_t tile = GameMeshTables().Kind(int(kind), 0).Tile;
  std::erase_if(faces, [tile](const ShapeFace& face) { return face.Tile != tile; });
  return faces;
}

TEST(Shapes, TorchesOfRepeatersAndComparatorsShowTheirHeads) {
  struct Case {
    ItemId Kind;
    int Data;
    ItemId Torch;
    size_t Count;
  };
  // With data 2 a comparator has two lit torches and an unlit one, so it needs two rows, one for
  // each tile. A torch is a box of 6 faces: the first row expects 2 * 6 = 12 of them, the second
  // 6.
  constexpr Case CASES[] = {
      {ItemId::Redstone_Repeater_inactive, 0, ItemId::Redstone_Torch_inactive, 2},
      {ItemId::Redstone_Repeater_active, 3, ItemId::Redstone_Torch_active, 2},
      {ItemId::Redstone_Comparator, 2, ItemId::Redstone_Torch_active, 2},
      {ItemId::Redstone_Comparator, 2, ItemId::Redstone_Torch_inactive, 1},
  };
  constexpr float HEAD = 0.625f;  // where the picture of a torch ends
  for (const Case& c : CASES) {
    SCOPED_TRACE(ToString(c.Kind) + " " + ToString(c.Torch));
    const auto faces =
        FacesLike(c.Torch, BlockData(c.Kind, 0).WithFace(Direction::East).WithAdditional(uint8_t(c.Data)));
    EXPECT_EQ(faces.size(), c.Count * 6);
    for (const ShapeFace& face : faces) {
      // On a level face the corners are equally high and the highest tells nothing, so sides above
      // 3 are left out.
      if (int(face.Side) > 3) continue;
      const auto top = std::ranges::max_element(face.Corners, {}, &Native::MeshPosition::Y);
      EXPECT_FLOAT_EQ(face.Uvs[size_t(top - face.Corners.begin())].V, HEAD);
    }
  }
}

TEST(Shapes, AStringReachesUpToItsHook) {
  const BlockData hook = BlockData(ItemId::Tripwire_Hook, 0).WithOverlay(Direction::West);
  EXPECT_TRUE(FacesLike(ItemId::Tripwire, hook).empty()) << "nothing is tied to it";
  const auto strings = FacesLike(ItemId::Tripwire, hook.WithAdditional(1));
  ASSERT_EQ(strings.size(), 1u);
  // Both conditions must agree for each corner: one at X 1 has to be low, one at X 0 high.
  for (const Native::MeshPosition& corner : strings[0].Corners)
    EXPECT_EQ(corner.Y > 0.4f, corner.X < 0.75f) << "from the floor in the East to the hook on the western wall";
}

TEST(Shapes, SignsStandOutFromWallsOfTheirWood) {
  for (ItemId id : {ItemId::Standing_Sign, ItemId::Wall_Sign}) {
    std::vector<ShapeFace> faces;
    Native::BuildShape(BlockData(id, 0), nullptr, GameMeshTables(), faces);
    const uint16_t planks = GameMeshTables().Kind(int(ItemId::Wooden_Planks), 0).Tile;
    const auto edge = std::ranges::min_element(faces, {}, [](const ShapeFace& face) { return face.Corners[0].X; });
    EXPECT_NE(edge->Tile, planks) << ToString(id);
  }
}

// One sees into doors through their panes, and faces in one plane flicker.
TEST(Shapes, NoTwoFacesOfDoorsSideBySideLieInOnePlane) {
  constexpr uint8_t UPPER = 1, RIGHT_HINGE = 2, OPEN = 4;
  using Corner = std::array<float, 3>;
  // Takes the boxes around two faces as lowest and highest corner. They share a plane if both are
  // flat at the same coordinate on exactly one axis and overlap by more than 0.01 on the other
  // two. Two faces at Z 0 with X from 0 to 1 and from 1 to 2 just touch: common is 1, and they
  // pass.
  const auto isShared = [](const std::pair<Corner, Corner>& a, const std::pair<Corner, Corner>& b) {
    int flat = 0, common = 0;
    for (size_t i = 0; i < 3; ++i) {
      const float low = std::max(a.first[i], b.first[i]), high = std::min(a.second[i], b.second[i]);
      flat += a.first[i] == a.second[i] && a.first[i] == b.first[i] && a.first[i] == b.second[i];
      common += high - low > 0.01f;
    }
    return flat == 1 && common == 2;
  };
  for (const ItemId id : {ItemId::Wooden_door, ItemId::Iron_Door})
    for (const int left : {0, int(OPEN)})
      for (const int right : {int(RIGHT_HINGE), RIGHT_HINGE | OPEN}) {
        std::vector<std::pair<Corner, Corner>> boxes;
        for (const int x : {0, 1})
          for (const int y : {0, 1}) {
            std::vector<ShapeFace> faces;
            const BlockData half(id, uint8_t((x ? right : left) | (y ? UPPER : 0)));
            Native::BuildShape(half.WithFace(Direction::South), nullptr, GameMeshTables(), faces);
            for (const ShapeFace& face : faces) {
              // Starts inside out, so that the first corner replaces both ends; the moved corners
              // lie far within -9 to 9.
              auto& [low, high] = boxes.emplace_back(Corner{9, 9, 9}, Corner{-9, -9, -9});
              for (const Native::MeshPosition& p : face.Corners) {
                const Corner corner{p.X + float(x), p.Y + float(y), p.Z};
                for (size_t i = 0; i < 3; ++i) {
                  low[i] = std::min(low[i], corner[i]);
                  high[i] = std::max(high[i], corner[i]);
                }
              }
            }
          }
        for (size_t i = 0; i < boxes.size(); ++i)
          for (size_t k = 0; k < i; ++k)
            EXPECT_FALSE(isShared(boxes[i], boxes[k])) << ToString(id) << " " << left << " " << right;
      }
}

TEST(Shapes, APlateGivesWay) {
  const auto topOf = [](BlockData plate) {
    float top = 0;
    for (const ShapeFace& face : FacesLike(plate.ItemId(), plate))
      for (const Native::MeshPosition& corner : face.Corners) top = std::max(top, corner.Y);
    return top;
  };
  // Pressed, the plate sinks from 3/16 to 1/16 of a block.
  BlockData plate = BlockData(ItemId::Stone_Pressure_Plate, 0).WithFace(Direction::Down).WithHeight(2);
  EXPECT_EQ(topOf(plate), 0.1875f);
  plate.SetRedstoneActive(true);
  EXPECT_EQ(topOf(plate), 0.0625f);
}

}  // namespace
}  // namespace Qel::Quarvo
