#include "render/objects/WorldObjects.h"

#include "core/DebugQel.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Texture.h"
#include "helpers/values/ShaderProperties.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"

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
  EXPECT_EQ(Objects.ChunkletMaterial(int(Leaves), true), Objects.ChunkletMaterial(int(Cutout), false));
  EXPECT_EQ(Objects.ChunkletMaterial(int(GreedyLeaves), true), Objects.ChunkletMaterial(int(GreedyCutout), false));
  EXPECT_NE(Objects.ChunkletMaterial(int(Leaves), false), Objects.ChunkletMaterial(int(Cutout), false));
  EXPECT_EQ(Objects.BlueprintPreviewMaterial(int(Leaves)), Objects.BlueprintPreviewMaterial(int(Cutout)));
}

TEST_F(WorldObjectsTest, EachMaterialHasItsSwitches) {
  for (int i = 0; i < WorldObjects::GetChunkletMaterialsCount(); ++i) {
    const auto id = SubmeshID(i);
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

TEST_F(WorldObjectsTest, AnotherLookOfTheBlocksCanBeTakenOffAgain) {
  auto set = std::make_shared<BlockTextureMaterials>();
  set->BlockTexture = set->Water = set->Lava = set->Painting = set->Fire = Engine::Texture::White();
  const Engine::TexturePtr before = Chunklet(SubmeshID::Water).MainTexture();
  Objects.ApplyBlocksTextureChanges(nullptr);
  EXPECT_EQ(Chunklet(SubmeshID::Water).MainTexture(), before);
  Objects.ApplyBlocksTextureChanges(set);
  EXPECT_EQ(Preview(SubmeshID::Water).MainTexture(), set->Water);
  Objects.ResetToDefaultBlocksTexture();
  EXPECT_EQ(Chunklet(SubmeshID::Water).MainTexture(), before);
  EXPECT_EQ(Objects.BlockTextureMaterialsCurrent(), Objects.BlockTextureMaterialsDefault());
}

TEST_F(WorldObjectsTest, ASecondLoadChangesNothing) {
  const Engine::MaterialPtr before = Objects.ChunkletMaterial(0, false);
  Testing::ExpectedLog log("GameWorldObjects already loaded!");
  Objects.LoadGameObjects();
  EXPECT_EQ(Objects.ChunkletMaterial(0, false), before);
}

}  // namespace
}  // namespace Qel::Quarvo
