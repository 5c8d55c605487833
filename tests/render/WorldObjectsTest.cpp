/*
 * Loads the materials of the game and checks them in two ways: by their queues, keywords, names
 * and textures, and by colours read from pictures drawn offscreen. The fixture calls
 * LoadGameObjects before each test, so the tests start with loaded materials. WallTest adds a
 * camera and a white wall in front of it; its tests set globals and material properties first,
 * since these take effect in the next Draw, and then look at a few pixels. Smaller tests cover
 * pooled colliders, item meshes and a second load.
 */
#include "render/objects/WorldObjects.h"

#include "attic/drawing/EightPiecesSimpleCube.h"
#include "attic/drawing/MeshColliderGO.h"
#include "core/DebugQel.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawScene.h"
#include "engine/gfx/Globals.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/ColorExtra.h"
#include "helpers/values/ShaderProperties.h"
#include "items/ItemSet.h"
#include "render/items/ItemMeshBuilder.h"
#include "shell/ResourceManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {
namespace {

class WorldObjectsTest : public Testing::Offscreen {
 protected:
  WorldObjectsTest() { Objects.LoadGameObjects(); }
  const Engine::Material& Chunklet(SubmeshID id) { return *Objects.ChunkletMaterial(int(id), false); }
  const Engine::Material& Preview(SubmeshID id) { return *Objects.BlueprintPreviewMaterial(int(id)); }

  WorldObjects Objects;
};

TEST_F(WorldObjectsTest, LeavesNearbyAreCutOut) {
  using enum SubmeshID;
  for (SubmeshID leaves : {Leaves, GreedyLeaves}) {
    const Engine::MaterialPtr near = Objects.ChunkletMaterial(int(leaves), true);
    // Nearby leaves go into the queue of Cutout, but their material stays apart from the one used
    // further away.
    EXPECT_EQ(near->RenderQueue(), Objects.ChunkletMaterial(int(Cutout), true)->RenderQueue());
    EXPECT_EQ(near->HasKeyword(Constants::GreedyMeshingKeyword), leaves == GreedyLeaves);
    EXPECT_NE(near, Objects.ChunkletMaterial(int(leaves), false));
  }
  EXPECT_EQ(Objects.BlueprintPreviewMaterial(int(Leaves)), Objects.BlueprintPreviewMaterial(int(Cutout)));
}

TEST_F(WorldObjectsTest, EachMaterialHasItsSwitches) {
  for (int i = 0; i < WorldObjects::GetChunkletMaterialsCount(); ++i) {
    const auto id = SubmeshID(i);
    // Both this range and the test on Blueprint below rest on the order of SubmeshID: the greedy
    // lists stand together and the blueprint lists at the end.
    const bool isGreedy = id >= SubmeshID::GreedyOpaque && id <= SubmeshID::GreedyLeaves;
    const bool isWater = id == SubmeshID::Water || id == SubmeshID::BlueprintWater;
    const Engine::Material& material = Chunklet(id);
    EXPECT_EQ(material.HasKeyword(Constants::GreedyMeshingKeyword), isGreedy) << i;
    EXPECT_EQ(material.Name.starts_with("Greedy"), isGreedy) << i;
    EXPECT_EQ(material.Find(Constants::PaletteOffsetPropId) != nullptr, isWater) << i;
    EXPECT_EQ(material.MainColor() == Engine::Color(0.5f, 0.5f, 1, 0.6f), id >= SubmeshID::Blueprint) << i;
    EXPECT_FALSE(material.HasKeyword(Constants::PreviewKeyword)) << i;
    EXPECT_TRUE(Preview(id).HasKeyword(Constants::PreviewKeyword)) << i;
    EXPECT_TRUE(Preview(id).Name.starts_with("Preview")) << i;
  }
}

TEST_F(WorldObjectsTest, ThingsTakeTheHueOfTheLightAroundThem) {
  using RR = LightController::RR;
  struct Case {
    const char* Name;
    float Day;
    uint8_t Brightness;
    std::optional<RR> Around;
    Engine::Rgba8 Seen;
  };
  // Around holds the light of torches first and that of the sun second. Beside a torch white turns
  // to {255, 224, 181}, which is warmer; at a Day of 0.2 a grey of 48 turns bluish, {68, 78, 105}.
  // Black has to stay black, so the light may not simply be added to the colour.
  constexpr Case CASES[] = {{"no light beside it", 1, 128, std::nullopt, {128, 128, 128, 255}},
                            {"in the sun", 1, 240, RR{10, 240}, {240, 240, 240, 255}},
                            {"beside a torch", 1, 255, RR{255, 10}, {255, 224, 181, 255}},
                            {"by night", 0.2f, 48, RR{10, 240}, {68, 78, 105, 255}},
                            {"black stays black", 1, 0, RR{200, 200}, {0, 0, 0, 255}}};
  Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  const Engine::MaterialPtr material = Engine::Material::Create("Item");
  const Engine::DrawRef thing = Engine::DrawScene::Add({.Shape = Engine::Mesh::Quad(Engine::Vec2(4)),
                                                        .Materials = {material},
                                                        .World = Engine::Pose({0, 0, 5}, Engine::NO_ROTATION)});
  for (const Case& row : CASES) {
    Engine::Globals::Set(Constants::GlobalSkyLightPropId, row.Day);
    const float grey = float(row.Brightness) / 255;
    material->SetMainColor({grey, grey, grey});
    // A zero vector stands for no light known beside the thing, and its grey must then come out
    // unchanged, 128 as 128.
    Engine::DrawScene::SetProperties(thing, {.Custom = row.Around ? row.Around->InShaders() : Engine::Vec4(0)});
    const Engine::Rgba8 seen = Draw().At(240, 135);
    EXPECT_NEAR(seen.R, row.Seen.R, 2) << row.Name;
    EXPECT_NEAR(seen.G, row.Seen.G, 2) << row.Name;
    EXPECT_NEAR(seen.B, row.Seen.B, 2) << row.Name;
  }
}

TEST_F(WorldObjectsTest, IconsAreDrawnInTheQueueOfCanvases) {
  const ShaderBox& shaders = Objects.Shaders();
  // Two wrong queues that also differ from each other, so that neither material can pass without
  // being changed.
  shaders.MaskUIMaterial->SetRenderQueue(1);
  shaders.UIItemEnchanted->SetRenderQueue(2);
  Objects.ChangeUIMaterials();
  const int queue = Engine::Material::Create("Ui")->RenderQueue();
  EXPECT_EQ(shaders.MaskUIMaterial->RenderQueue(), queue);
  EXPECT_EQ(shaders.UIItemEnchanted->RenderQueue(), queue);
}

TEST_F(WorldObjectsTest, AnotherLookOfTheBlocksCanBeTakenOffAgain) {
  auto set = std::make_shared<BlockTextureMaterials>();
  set->BlockTexture = set->Water = set->Lava = set->Painting = set->Fire = Engine::Texture::White();
  const Engine::TexturePtr before = Chunklet(SubmeshID::Water).MainTexture();
  Objects.ApplyBlocksTextureChanges(nullptr);
  EXPECT_EQ(Chunklet(SubmeshID::Water).MainTexture(), before);
  Objects.ApplyBlocksTextureChanges(set);
  // Read from the preview this time: a set has to reach those materials as well as the ones of the
  // land.
  EXPECT_EQ(Preview(SubmeshID::Water).MainTexture(), set->Water);
  Objects.ResetToDefaultBlocksTexture();
  EXPECT_EQ(Chunklet(SubmeshID::Water).MainTexture(), before);
  EXPECT_EQ(Objects.BlockTextureMaterialsCurrent(), Objects.BlockTextureMaterialsDefault());
}

TEST_F(WorldObjectsTest, APooledColliderKeepsItsMesh) {
  MeshColliderGO collider;
  collider.OnGetFromPool();
  const Engine::MeshPtr mesh = collider.MeshCollider;
  EXPECT_EQ(collider.Position, MeshColliderGO::ZeroPos);
  // A layer other than 0 shows that OnPutToPool resets it.
  collider.Layer = 8;
  collider.OnPutToPool();
  EXPECT_EQ(collider.Layer, 0);
  EXPECT_EQ(collider.Position, MeshColliderGO::CachedPos);
  collider.OnGetFromPool();
  EXPECT_EQ(collider.MeshCollider, mesh);

  // The cube works on this variable itself: OnEnable raises it to All and OnDisable brings back
  // the value found before. It is declared first because it has to outlive the cube.
  ShadowQuality quality = ShadowQuality::HardOnly;
  EightPiecesSimpleCube cube(quality);
  cube.OnEnable();
  EXPECT_EQ(quality, ShadowQuality::All);
  cube.OnDisable();
  EXPECT_EQ(quality, ShadowQuality::HardOnly);
}

TEST_F(WorldObjectsTest, BlocksInTheHandStandOnIt) {
  ResourceManager resources;
  ItemMeshBuilder builder(Objects, resources);
  // A block reaches from -0.5 to 0.5 around its origin, so its lowest point belongs at -0.5, even
  // for shapes that do not fill the block.
  for (ItemId id : {ItemId::Stone, ItemId::Wooden_Trapdoor, ItemId::Iron_Trapdoor, ItemId::Hopper})
    EXPECT_NEAR(builder.GetMesh(ItemSet::GetItem(id, 0)).Mesh->LocalBounds().Min.y, -0.5f, 0.01f) << ToString(id);
}

TEST_F(WorldObjectsTest, ASecondLoadChangesNothing) {
  const Engine::MaterialPtr before = Objects.ChunkletMaterial(0, false);
  Testing::ExpectedLog log("GameWorldObjects already loaded!");
  Objects.LoadGameObjects();
  EXPECT_EQ(Objects.ChunkletMaterial(0, false), before);
}

// A white wall that fills the picture; its height runs from 0 to 10.
class WallTest : public WorldObjectsTest {
 protected:
  WallTest() {
    ColorExtra::InitColoredPalettes();
    Engine::SceneObject::Create("Camera")->Add<Engine::Camera>()->Pose().SetPosition({0, 5, -4});
  }
  // Adds the wall to the scene and leaves it there; the caller has to remove it by the returned
  // reference. The material keeps the white texture afterwards, so that colours in the picture
  // come from its settings and the vertices.
  static Engine::DrawRef Wall(const Engine::MaterialPtr& material, Engine::Rgba8 vertexColor) {
    const Engine::Vec3 corners[] = {{-9, 0, 0}, {-9, 10, 0}, {9, 10, 0}, {9, 0, 0}};
    const std::vector<Engine::Rgba8> colors(4, vertexColor);
    const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
    material->SetMainTexture(Engine::Texture::White());
    return Engine::DrawScene::Add(
        {.Shape = Engine::Mesh::Create({.Positions = corners, .Colors = colors, .Uvs = {}, .Submeshes = {indices}}),
         .Materials = {material}});
  }
  // Removes the wall after drawing, so that the next picture does not show it as well.
  Engine::Bitmap Picture(const Engine::MaterialPtr& material, Engine::Rgba8 vertexColor) {
    const Engine::DrawRef wall = Wall(material, vertexColor);
    Engine::Bitmap picture = Draw();
    Engine::DrawScene::Remove(wall);
    return picture;
  }
};

TEST_F(WallTest, ThingsShowTheirLightAndTheirDye) {
  struct Case {
    const char* Shader;
    Engine::Rgba8 VertexColor;
    Engine::PropertyId Dye;
    int Brightness = 127;
  };
  constexpr int SOUTH_SIDE = 110;  // blocks are shaded by side
  // For blocks the vertex colour carries light rather than a hue: IN_THE_SUN has no red, yet the
  // picture shows 110 of it.
  constexpr Engine::Rgba8 WHITE{255, 255, 255, 255}, IN_THE_SUN{0, 0, 255, 255};
  const Case CASES[] = {{ShaderBox::Item, WHITE, Constants::ColorPropId},
                        {ShaderBox::TextureColorizer, WHITE, Constants::ColorizerColorPropId},
                        {ShaderBox::ItemBlockOpaque, IN_THE_SUN, Constants::ColorPropId, SOUTH_SIDE},
                        {ShaderBox::ItemBlockTransparent, IN_THE_SUN, Constants::ColorPropId, SOUTH_SIDE}};
  for (const Case& c : CASES) {
    const Engine::MaterialPtr material = Engine::Material::Create(c.Shader);
    // Half grey times a red dye gives about 127 in red and 0 in green and blue; item blocks are
    // darkened further, to 110.
    material->SetMainColor({0.5f, 0.5f, 0.5f});
    material->Set(c.Dye, Engine::Color(1, 0, 0));
    const Engine::Rgba8 plain = Picture(material, c.VertexColor).At(240, 135);
    EXPECT_NEAR(plain.R, c.Brightness, 2) << c.Shader;
    EXPECT_EQ(plain.G, 0) << c.Shader;
    material->SetKeyword(Constants::EnchantmentKeyword, true);
    // The red dye takes the blue away, so blue seen now comes from the enchantment.
    EXPECT_GT(Picture(material, c.VertexColor).At(240, 135).B, 0) << c.Shader << ", enchanted";
  }
}

TEST_F(WallTest, RainTakesLightFromTheLandByDayOnly) {
  const auto brightness = [&](float rain, float day) {
    Engine::Globals::Set(Engine::Property("_Rain"), rain);
    Engine::Globals::Set(Constants::GlobalSkyLightPropId, day);
    return int(Picture(Objects.ChunkletMaterial(int(SubmeshID::Opaque), false), {0, 0, 255, 255}).At(240, 135).G);
  };
  const int dry = brightness(0, 1), dark = brightness(0, 0);
  // Rain by day leaves 72 percent: 100 would become 72. By night the value for dry weather stays.
  EXPECT_NEAR(brightness(1, 1), 0.72 * dry, 3);
  EXPECT_NEAR(brightness(1, 0), dark, 1);
  // Puts back a dry day, because globals are not part of the fixture and would reach later
  // pictures.
  brightness(0, 1);
}

TEST_F(WallTest, InOnePlaneLeavesHideOtherBlocksAndPlansHideLeaves) {
  constexpr Engine::Rgba8 IN_THE_SUN{0, 0, 255, 255};
  const Engine::MaterialPtr snow = Objects.ChunkletMaterial(int(SubmeshID::Cutout), true),
                            leaves = Objects.ChunkletMaterial(int(SubmeshID::Leaves), true),
                            plan = Objects.BlueprintPreviewMaterial(int(SubmeshID::Cutout));
  snow->SetMainColor({1, 0, 0});
  leaves->SetMainColor({0, 1, 0});
  plan->SetMainColor({0, 0, 1});
  for (const auto& [front, back] : {std::pair(leaves, snow), {plan, leaves}}) {
    const Engine::Rgba8 expected = Picture(front, IN_THE_SUN).At(240, 135);
    // Both walls lie at z 0, so their distance does not decide; both orders of adding are tried,
    // because the result must not hang on them.
    for (const bool isFrontFirst : {false, true}) {
      const Engine::DrawRef first = Wall(isFrontFirst ? front : back, IN_THE_SUN),
                            second = Wall(isFrontFirst ? back : front, IN_THE_SUN);
      EXPECT_EQ(Draw().At(240, 135), expected) << front->Name << " before " << back->Name;
      Engine::DrawScene::Remove(first);
      Engine::DrawScene::Remove(second);
    }
  }
}

TEST_F(WallTest, APlannedBuildingGrowsOutOfTheGround) {
  Engine::Globals::Set(Constants::HeightPropId, 10.0f);
  Engine::Globals::Set(Constants::OffsetPropId, 5.0f);
  const Engine::MaterialPtr material = Objects.BlueprintPreviewMaterial(int(SubmeshID::Opaque));
  // The empty picture is the measure: a pixel that differs from it shows the wall.
  const Engine::Rgba8 sky = Draw().At(240, 135);
  struct Case {
    float Fade;
    bool IsLowThere, IsHighThere;
  };
  // Rows count upwards, 90 below the middle and 180 above it. At a Fade of 0.5 the edge has to lie
  // between them, so the lower part stands and the upper part is still missing.
  for (const Case& c : {Case{0, false, false}, {0.5f, true, false}, {1, true, true}}) {
    Engine::Globals::Set(Constants::FadePropId, c.Fade);
    const Engine::Bitmap picture = Picture(material, {0, 0, 255, 255});
    EXPECT_EQ(picture.At(240, 90) != sky, c.IsLowThere) << c.Fade;
    EXPECT_EQ(picture.At(240, 180) != sky, c.IsHighThere) << c.Fade;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
