/*
 * Turns small pictures drawn as text into meshes and checks what the builder makes of them. Paint
 * gives the bitmap, BuildMesh cuts a rectangle out of it and fills the view, and the tests read
 * counts, places, texture coordinates and shades from there. The last test goes through the
 * component and compares a drawn image.
 */
#include <climits>
#include <set>

#include "attic/drawing/PMBComponent.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "items/PixelMeshBuilder.h"
#include "tests/support/Offscreen.h"
#include "tests/support/Picture.h"

namespace Qel::Quarvo {
namespace {

using Engine::Bitmap;
using Engine::Rgba8;
using Engine::Vec3;

// The width comes from the first row, so there must be one and no row may be shorter. The first of
// three rows lands at y = 2.
Bitmap Paint(std::initializer_list<const char*> rows) {  // from the top; '.' is clear
  Bitmap picture(int(std::string_view(*rows.begin()).size()), int(rows.size()));
  int y = picture.Height();
  for (const char* row : rows) {
    --y;
    for (int x = 0; x < picture.Width(); ++x) {
      // Alpha 127 equals the limit given to the builders, so the limit itself must still count as
      // clear.
      Rgba8 color = row[x] == 'o' ? Rgba8{120, 80, 40} : row[x] == '#' ? Rgba8{90, 200, 220} : Rgba8{0, 0, 0, 127};
      picture.Set(x, y, color);
    }
  }
  return picture;
}

TEST(PixelMesh, JoinsEqualRows) {
  struct Case {
    const char* Name;
    Bitmap Picture;
    size_t Vertices, Triangles;
  };
  // A lone box has 8 vertices and 12 triangles. In the step the upper box loses its hidden bottom,
  // 12 + 10 = 22, but the lower one keeps its whole top, which is partly open.
  const Case CASES[] = {
      {"full", Paint({"##", "##"}), 8, 12},
      {"one pixel", Paint({"..", ".#"}), 8, 12},
      {"clear", Paint({"..", ".."}), 0, 0},
      {"a step: two boxes, the lower one partly covered", Paint({"##.", "###"}), 16, 22},
      {"two columns, joined below", Paint({"#.#", "#.#", "###"}), 24, 32},
  };
  for (const Case& c : CASES) {
    PixelMeshBuilder builder(c.Picture, 127);
    builder.BuildMesh({0, 0, c.Picture.Width(), c.Picture.Height()});
    EXPECT_EQ(builder.View().Positions.size(), c.Vertices) << c.Name;
    EXPECT_EQ(builder.View().Submeshes[0].size(), c.Triangles * 3) << c.Name;
  }
}

TEST(PixelMesh, CoversThePixelsThatItStandsFor) {
  PixelMeshBuilder builder(Paint({"....", "..#.", "...."}), 127);
  builder.Scale = {2, 2, 1};
  builder.BuildMesh({0, 0, 4, 3});
  Engine::MeshView view = builder.View();
  // Pixel 2 of 4 runs from (2 - 1.5) * 2 = 1 to (3 - 1.5) * 2 = 3.
  EXPECT_TRUE(Engine::Same(view.Positions[0], Vec3(1, 0, -0.5f)));
  EXPECT_TRUE(Engine::Same(view.Positions[2], Vec3(3, 2, -0.5f)));
  // Even the corners on the far edge must stay just inside the pixel, since 0.75 * 4 would round
  // down to 3.
  for (Engine::Vec2 uv : view.Uvs) {
    EXPECT_EQ(Engine::FloorToInt(uv.x * 4), 2) << "takes the colour of a neighbour";
    EXPECT_EQ(Engine::FloorToInt(uv.y * 3), 1) << "takes the colour of a neighbour";
  }
  EXPECT_NEAR(view.Uvs[0].x, 0.5f, 0.01f);
  EXPECT_NEAR(view.Uvs[2].x, 0.75f, 0.01f);
}

TEST(PixelMesh, GoesOnAtTheOppositeEdge) {
  PixelMeshBuilder builder(Paint({"#..."}), 127);
  builder.ReuseVertices = false;
  // Columns 2 to 5 wrap to 2, 3, 0, 1, so the one solid pixel appears once. Without shared
  // vertices its 6 faces have 4 each, which lets every face carry its own shade.
  builder.BuildMesh({2, 0, 4, 1});
  EXPECT_EQ(builder.View().Positions.size(), 24u);
  std::set<int> shades;
  for (Rgba8 color : builder.View().Colors) shades.insert(color.R);
  EXPECT_EQ(shades, (std::set<int>{204, 230, 255}));
}

// Clouds may lie over a place that is no number. The numbers of pixels must not run over.
TEST(PixelMesh, EndsWhereverItBegins) {
  PixelMeshBuilder builder(Paint({"##", "##"}), 127);
  for (int corner : {INT_MIN, INT_MIN + 1, INT_MAX}) {
    // INT_MAX + 2 does not fit an int, and the remainder of a negative number is negative in C++,
    // so wrapping must handle both. The count stays 8 because each build replaces the last.
    builder.BuildMesh({corner, corner, 2, 2});
    EXPECT_EQ(builder.View().Positions.size(), 8u);
  }
}

using PixelMeshPicture = Testing::Offscreen;

TEST_F(PixelMeshPicture, SwordOfPixels) {
  auto sheet =
      std::make_shared<Bitmap>(Paint({"..............##", ".............###", "............###.", "...........###..",
                                      "..........###...", ".........###....", "........###.....", ".o.....###......",
                                      ".oo...###.......", "..oo.###........", "...o###.........", "....oo..........",
                                      "...ooooo........", "..ooo..oo.......", "ooo.............", "oo.............."}));
  Engine::Ref<Engine::Camera> camera = Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  camera->Background = {0.5f, 0.7f, 1};
  camera->Pose().SetPosition({0, 0, -20});
  Engine::ObjectRef sword = Engine::SceneObject::Create("Sword");
  sword->Add<Engine::MeshRenderer>();
  Engine::Ref<PMBComponent> model = sword->Add<PMBComponent>();
  model->Sprite = std::make_shared<Engine::Sprite>("Sword", Engine::Texture::Create(*sheet), Engine::Rect{0, 0, 16, 16},
                                                   Engine::Vec2(0.5f), Engine::Border{},
                                                   std::make_shared<Engine::SheetPixels>(*sheet));
  // The mesh is built from the sprite, which must be set by now. The turn afterwards brings the
  // thickness into view.
  model->GenerateMesh();
  sword->Pose.SetEuler({0, 35, 0});
  Testing::ExpectPicture(Draw(), "items/pictures/sword");
}

}  // namespace
}  // namespace Qel::Quarvo
