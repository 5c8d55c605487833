/*
 * Draws small scenes offscreen and checks single pixels, whole pictures or the counters of the
 * last frame. Tests add entries to DrawScene, let Draw run one or more frames and look at the
 * bitmap it returns. An entry stays in the scene until it is removed, even when its DrawRef is
 * dropped, so what a test added earlier still shows in its later pictures. Fog and Globals are
 * shared state that affects these pictures as well.
 */
#include <algorithm>
#include <array>

#include "benchmarks/BoxScene.h"
#include "engine/fx/WorldText.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Fog.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Graphics.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"
#include "tests/support/Picture.h"

namespace Qel::Engine {
namespace {

class DrawingTest : public Testing::Offscreen {
 protected:
  Ref<Camera> Eye = SceneObject::Create("Camera")->Add<Camera>();

  MaterialPtr Colored(Color color, const char* shader = "Plain") {
    MaterialPtr material = Material::Create(shader);
    material->SetMainColor(color);
    return material;
  }
  // An upright square that faces the camera, which looks North from the origin.
  DrawRef Square(float distance, float size, MaterialPtr material, Vec2 at = Vec2(0)) {
    return DrawScene::Add({.Shape = Mesh::Quad(Vec2(size)),
                           .Materials = {std::move(material)},
                           .World = Pose({at.x, at.y, distance}, NO_ROTATION)});
  }
  // Draws a new frame on each call and reads the pixel where the camera's axis meets the picture,
  // so squares without an offset cover it.
  Rgba8 Middle() { return Draw(1).At(240, 135); }
};

TEST_F(DrawingTest, ATurningBoxInFrontOfTheSky) {
  // Without the fixture's camera, only what the box scene sets up itself can draw.
  Destroy(ObjectRef(&Eye->Object()));
  Quarvo::BuildBoxScene();
  Testing::ExpectPicture(Draw(30), "engine/pictures/box");
}

TEST_F(DrawingTest, NearerSolidsHideFartherOnesAndTransparentOnesMix) {
  DrawRef red = Square(10, 4, Colored({1, 0, 0}));
  EXPECT_EQ(Middle(), (Rgba8{255, 0, 0, 255}));
  // Added later and much larger, but farther away: depth must decide, not the order of adding.
  DrawRef green = Square(20, 20, Colored({0, 1, 0}));
  EXPECT_EQ(Middle(), (Rgba8{255, 0, 0, 255}));
  DrawScene::SetVisible(red, false);
  EXPECT_EQ(Middle(), (Rgba8{0, 255, 0, 255}));
  DrawScene::Remove(green);
  DrawScene::SetVisible(red, true);
  // Two squares are added in the wrong order: the white half must be mixed first, then the black half over it.
  Square(5, 4, Colored({0, 0, 0, 0.5f}, "PlainTransparent"));
  // Over red (255, 0, 0) the white half gives (255, 128, 128), and the black half then (128, 64,
  // 64). In the order of adding, green would end at 128 instead.
  Square(7, 4, Colored({1, 1, 1, 0.5f}, "PlainTransparent"));
  Rgba8 seen = Middle();
  EXPECT_NEAR(seen.R, 128, 1);
  EXPECT_NEAR(seen.G, 64, 1);
}

TEST_F(DrawingTest, ThingsAndTextsAreAsBlueAsTheNightAroundThem) {
  const PropertyId sky = Property("_GlobalSkyLight");
  Globals::Set(sky, 0.2f);
  // 0.2 of 255 is 51. The result must be brighter than this tint and clearly blue, with blue above
  // 102.
  const Rgba8 DARK{51, 51, 51, 255};  // as bright as the sky is
  const auto isOfTheNight = [DARK](Rgba8 seen) { return seen.R > DARK.R && seen.G > seen.R && seen.B > 2 * DARK.B; };

  const DrawRef thing = Square(5, 4, Material::Create("Item"));
  DrawScene::SetProperties(thing, {.Tint = DARK, .Custom = {0, 1, 0, 0}});
  EXPECT_TRUE(isOfTheNight(Middle()));
  DrawScene::Remove(thing);

  const Ref<WorldText> text = SceneObject::Create("Board")->Add<WorldText>();
  text->Pose().SetPosition({0, 0, 5});
  text->SetText("WWW", {.Size = 200}, Vec2(600, 300));
  text->SetTint(DARK);
  text->SetLight({0, 1});
  const Bitmap picture = Draw(2);
  Rgba8 letters;
  // The middle may fall between two letters, so the pixel with the most red stands for them.
  for (int x = 0; x < picture.Width(); ++x)
    for (int y = 0; y < picture.Height(); ++y)
      if (picture.At(x, y).R > letters.R) letters = picture.At(x, y);
  EXPECT_TRUE(isOfTheNight(letters));
  // The globals outlive this test, so the sky is made bright again for the next one.
  Globals::Set(sky, 1.0f);
}

TEST_F(DrawingTest, ThePictureIsTheSameFarFromTheOrigin) {
  auto build = [&](float x) {
    Eye->Pose().SetPosition({x + 0.25f, 1.5f, -3});
    std::vector<DrawRef> all;
    for (int i = 0; i < 5; ++i)
      all.push_back(DrawScene::Add({.Shape = Mesh::Box(),
                                    .Materials = {Colored({0.2f * i, 1, 0.5f})},
                                    .World = Pose({x + i - 2, 0, float(i)}, NO_ROTATION)}));
    Bitmap picture = Draw(1);
    for (DrawRef entry : all) DrawScene::Remove(entry);
    return picture;
  };
  // At 102144 a float has steps of 1/128, so the offsets of 0.25 and whole units are still exact.
  // A differing pixel would therefore come from the drawing and not from the input.
  Bitmap near = build(0), far = build(102144);
  EXPECT_TRUE(std::ranges::equal(near.Pixels(), far.Pixels()));
}

TEST_F(DrawingTest, SubmeshesTakeTheirMaterialsAndLateUploadsShow) {
  const Vec3 corners[] = {{-9, -9, 5}, {-9, 9, 5}, {9, 9, 5}, {9, -9, 5}};
  const uint32_t lower[] = {0, 2, 3}, upper[] = {0, 1, 2};
  MeshView view{.Positions = corners};
  view.Submeshes[3] = upper;
  // Submeshes 3 and 9 become the first and second after the empty ones are dropped, and so take
  // red and blue.
  view.Submeshes[9] = lower;  // the empty submeshes between them are dropped
  MeshPtr mesh = Mesh::Create();
  DrawRef entry = DrawScene::Add({.Shape = mesh, .Materials = {Colored({1, 0, 0}), Colored({0, 0, 1})}});
  // Draws the entry while its mesh is still empty; the upload after it must reach an entry that
  // already exists.
  Draw(1);
  mesh->Upload(view);
  Bitmap picture = Draw(1);
  EXPECT_EQ(picture.At(20, 200), (Rgba8{255, 0, 0, 255}));
  EXPECT_EQ(picture.At(460, 60), (Rgba8{0, 0, 255, 255}));
  // One material for two submeshes: the second one takes it too.
  DrawScene::SetMaterials(entry, std::array{Colored({0, 1, 0})});
  EXPECT_EQ(Draw(1).At(460, 60), (Rgba8{0, 255, 0, 255}));
  const Rgba8 dark[] = {{0, 0, 0, 255}, {0, 0, 0, 255}, {0, 0, 0, 255}, {0, 0, 0, 255}};
  // One colour for each corner. Black turns the green to black, without another Upload.
  mesh->SetColors(dark);
  EXPECT_EQ(Draw(1).At(460, 60), (Rgba8{0, 0, 0, 255}));
}

TEST_F(DrawingTest, WhatLooksAwayOrLiesBehindTheFogIsLeftOut) {
  const MeshPtr box = Mesh::Box();
  const MeshView plain = box->View();
  // The sides of a box in the order that MeshView::Sides asks for.
  std::vector<uint32_t> indices;
  // Each side has two triangles, thus six indices, and is copied as a block to its new place.
  for (size_t side : {0, 2, 1, 3, 5, 4})
    indices.insert(indices.end(), &plain.Submeshes[0][side * 6], &plain.Submeshes[0][side * 6] + 6);
  const std::array<uint32_t, 6> sides[] = {{6, 6, 6, 6, 6, 6}};
  MeshView sorted{.Positions = plain.Positions, .Uvs = plain.Uvs, .Sides = sides};
  sorted.Submeshes[0] = indices;
  const MaterialPtr material = Colored(WHITE);
  const DrawRef entry = DrawScene::Add({.Shape = Mesh::Create(sorted), .Materials = {material}, .EndsInFog = true});
  struct Case {
    const char* Name;
    Vec3 Eye;
    int Triangles;
  };
  // On each axis where the eye lies beyond the box, the side that looks away is dropped, two
  // triangles of the 12. In front that is one axis (10), at the corner three (6), and within the
  // box none (12). At distance 25 the fog, which ends at 20, hides the whole box.
  const Case cases[] = {{"in front", {0, 0, -5}, 10},
                        {"at a corner", {3, 3, -3}, 6},
                        {"within", {0, 0, 0}, 12},
                        {"behind the fog", {0, 0, -25}, 0}};
  Fog::Set(true, WHITE, 5, 20);
  for (const Case& c : cases) {
    Eye->Pose().SetPosition(c.Eye);
    // At the origin the eye would have to look at its own position, which gives no direction, so
    // it looks North.
    Eye->Pose().LookAt(c.Eye == Vec3(0) ? Vec3(0, 0, 1) : Vec3(0));
    const Bitmap seen = Draw(1);
    EXPECT_EQ(Graphics::LastFrame().Triangles, c.Triangles) << c.Name;
    // The same box without sides or fog limit is drawn in the same place. If the picture stays the
    // same, nothing visible had been left out.
    const DrawRef whole = DrawScene::Add({.Shape = box, .Materials = {material}});
    EXPECT_TRUE(std::ranges::equal(Draw(1).Pixels(), seen.Pixels()) || c.Triangles == 0) << c.Name;
    DrawScene::Remove(whole);
  }
  DrawScene::SetWorld(entry, Pose({0, 0, 0}, AxisAngle(180, UP)));
  Eye->Pose().SetPosition({0, 0, -5});
  Draw(1);
  EXPECT_EQ(Graphics::LastFrame().Triangles, 12) << "it is turned, and nobody knows its sides";
  // Must go first, or its triangles would be counted with those of the held object.
  DrawScene::Remove(entry);
  const ObjectRef held = SceneObject::Create("Held");
  held->Add<MeshRenderer>(Mesh::Create(sorted), std::vector{material});
  held->Pose.SetEuler({0, 30, 0});
  Draw(1);
  EXPECT_EQ(Graphics::LastFrame().Triangles, 12) << "so is an object's";
}

TEST_F(DrawingTest, MeshesGiveTheirMemoryBack) {
  const std::vector<Vec3> corners(30000);
  const uint32_t indices[] = {0, 1, 2};
  MeshView view{.Positions = corners};
  view.Submeshes[0] = indices;
  // A frame has to be drawn before LastFrame can give the memory in use without the new meshes.
  Draw(1);
  const size_t before = Graphics::LastFrame().PageBytes;
  std::vector<MeshPtr> meshes;
  for (int i = 0; i < 20; ++i) meshes.push_back(Mesh::Create(view));
  Draw(1);
  const size_t most = Graphics::LastFrame().PageBytes;
  EXPECT_GE(most, before + 20 * corners.size() * sizeof(Vec3));
  // Drops the last references. The frames after it give the pages time to be returned, and less
  // than a third of the peak may remain.
  meshes.clear();
  Draw(5);
  EXPECT_LT(Graphics::LastFrame().PageBytes, most / 3);
}

TEST_F(DrawingTest, EntriesMayCarryTheirOwnFogAndTint) {
  // Fog from 0 to 20 is half way at distance 10, so half of the white's red is left: 128.
  Fog::Set(true, {0, 0, 1}, 0, 20);
  DrawRef entry = Square(10, 4, Colored(WHITE));
  EXPECT_NEAR(Middle().R, 128, 2);
  // The entry's own fog begins at 100, so at distance 10 only the green tint shows.
  DrawScene::SetProperties(entry, {.Tint = {0, 1, 0}, .Fog = Fog::Vector(100, 200)});
  EXPECT_EQ(Middle(), (Rgba8{0, 255, 0, 255}));
}

TEST_F(DrawingTest, OneEntryDrawsManyInstances) {
  DrawRef entry = Square(10, 1, Colored(WHITE));
  InstanceData instances[2];
  // Instance poses are relative to the entry at z = 10, so these two stand at (-4, 0, 10) and (4,
  // 0, 10).
  instances[0].Pose = Pose({-4, 0, 0}, NO_ROTATION);
  instances[1].Pose = Pose({4, 0, 0}, NO_ROTATION);
  instances[1].Tint = {255, 0, 0, 255};
  DrawScene::SetInstances(entry, instances);
  Eye->Background = BLACK;
  Bitmap picture = Draw(1);
  Vec3 left = Eye->WorldToScreen({-4, 0, 10}), right = Eye->WorldToScreen({4, 0, 10});
  EXPECT_EQ(picture.At(int(left.x), int(left.y)), (Rgba8{255, 255, 255, 255}));
  EXPECT_EQ(picture.At(int(right.x), int(right.y)), (Rgba8{255, 0, 0, 255}));
  // With instances set, the entry no longer draws at its own place.
  EXPECT_EQ(picture.At(240, 135), (Rgba8{0, 0, 0, 255}));
  EXPECT_TRUE(DrawScene::WorldBounds(entry).Contains({4, 0, 10}));
}

TEST_F(DrawingTest, CamerasDrawIntoTargetsThatMaterialsShow) {
  RenderTargetPtr target = RenderTarget::Create(64, 64);
  Ref<Camera> second = SceneObject::Create("Second")->Add<Camera>();
  second->Target = target;
  // A lower order draws first, so the target is filled before the main camera shows it in the same
  // frame.
  second->Order = -1;
  second->LayerMask = 1u << 5;
  second->Background = {0, 0, 0};
  DrawRef hidden = Square(10, 4, Colored({1, 1, 0}));
  DrawScene::SetLayer(hidden, 5);
  // Leaves layer 0 alone to this camera, so yellow can reach the middle only through the target's
  // picture.
  Eye->LayerMask = 1;
  MaterialPtr screen = Colored(WHITE);
  screen->SetMainTexture(target->Picture());
  Square(5, 4, screen);
  EXPECT_EQ(Middle(), (Rgba8{255, 255, 0, 255}));
  EXPECT_EQ(target->Read().At(1, 1), (Rgba8{0, 0, 0, 255}));
}

TEST_F(DrawingTest, PointsGoThroughTheCameraAndBack) {
  Eye->Pose().SetPosition({100, 50, -7});
  Eye->Pose().SetEuler({20, 130, 0});
  Vec3 point = Eye->Pose().TransformPoint({1, 2, 8});
  Vec3 screen = Eye->WorldToScreen(point);
  // The z of a screen point is its depth along the view, here the 8 of the local point. Behind the
  // camera it is negative.
  EXPECT_NEAR(screen.z, 8, 1e-4);
  Ray ray = Eye->ScreenRay({screen.x, screen.y});
  // The cross product grows with the distance between the point and the ray, so it must be almost
  // zero.
  EXPECT_LT(Length(Cross(ray.Direction, point - ray.Origin)), 1e-3f);
  EXPECT_TRUE(Eye->Sees(Bounds::Around(point, Vec3(1))));
  EXPECT_FALSE(Eye->Sees(Bounds::Around(Eye->Pose().TransformPoint({0, 0, -5}), Vec3(1))));
  EXPECT_LT(Eye->WorldToScreen(Eye->Pose().TransformPoint({0, 0, -5})).z, 0);
}

TEST_F(DrawingTest, AMissingMaterialIsMagenta) {
  Testing::ExpectedLog expected("Missing shader");
  Square(5, 4, Material::Create("NoSuchShader"));
  EXPECT_EQ(Middle(), (Rgba8{255, 0, 255, 255}));
}

}  // namespace
}  // namespace Qel::Engine
