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

TEST(Shapes, APlateGivesWay) {
  const auto topOf = [](BlockData plate) {
    float top = 0;
    for (const ShapeFace& face : FacesLike(plate.ItemId(), plate))
      for (const Native::MeshPosition& corner : face.Corners) top = std::max(top, corner.Y);
    return top;
  };
  BlockData plate = BlockData(ItemId::Stone_Pressure_Plate, 0).WithFace(Direction::Down).WithHeight(2);
  EXPECT_EQ(topOf(plate), 0.1875f);
  plate.SetRedstoneActive(true);
  EXPECT_EQ(topOf(plate), 0.0625f);
}

}  // namespace
}  // namespace Qel::Quarvo
