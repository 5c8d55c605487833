#include "audio/skins/SkinsManager.h"

#include <gtest/gtest.h>

#include "engine/assets/AssetBundle.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"

namespace Qel::Quarvo {
namespace {

TEST(SkinsManagerTest, EverySkinHasItsTextureAPreviewAndAnExportOfTheSamePixels) {
  TestGame game;
  SkinsManager& skins = *game.Locator().SkinsManager();
  game.RunUntil([&] { return !skins.SkinDatasGirl.All().empty(); });
  game.Run(5);
  const auto bundle = Engine::AssetBundle::Open(Engine::Paths::Assets() / "skins");
  game.RunUntil([&] { return bundle.IsDone(); });
  for (const SkinsManager::Table* table : {&skins.SkinDatasBoy, &skins.SkinDatasGirl}) {
    EXPECT_EQ(table->All().size(), 16u);
    for (const auto& skin : table->All()) {
      ASSERT_TRUE(skin->Texture() && skin->Preview() && skin->Export()) << skin->Name;
      const std::string name = std::string(skin->Gender == 1 ? "SkinBoy" : "SkinGirl") + std::to_string(skin->Id);
      const auto file = bundle.Result()->Load<Engine::Bytes>(name);
      const Engine::Bitmap texture = *Engine::Bitmap::Decode(*file), exported = skin->Export()->Pixels();
      ASSERT_EQ(exported.Width(), texture.Width()) << skin->Name;
      ASSERT_EQ(exported.Height(), texture.Height()) << skin->Name;
      for (int y = 0; y < texture.Height(); ++y)
        for (int x = 0; x < texture.Width(); ++x) ASSERT_EQ(exported.At(x, y), texture.At(x, y)) << skin->Name;
    }
  }
}

TEST(SkinsManagerTest, TheTableFollowsTheGenderAndUnknownNumbersGiveTheFirst) {
  TestGame game;
  SkinsManager& skins = *game.Locator().SkinsManager();
  game.RunUntil([&] { return !skins.SkinDatasGirl.All().empty(); });
  game.Locator().GameSettings()->SetGender(0);
  EXPECT_EQ(&skins.CurSkinDatas(), &skins.SkinDatasGirl);
  game.Locator().GameSettings()->SetGender(1);
  EXPECT_EQ(&skins.CurSkinDatas(), &skins.SkinDatasBoy);
  EXPECT_EQ(skins.CurSkinDatas().Get(99).Id, 0);
}

TEST(SkinIdTest, EmptyOnesAreEqualWhateverTheirNumbers) {
  EXPECT_EQ(SkinId::Empty, SkinId());
  EXPECT_EQ(SkinId::Empty, SkinId(0, 0));
  EXPECT_NE(SkinId(3, 1), SkinId(3, 0));
  SkinId changed;
  changed.SetId(0);
  EXPECT_FALSE(changed.IsEmpty());
}

}  // namespace
}  // namespace Qel::Quarvo
