/*
 * Checks the skin tables of a running TestGame and how SkinId compares. The tables fill only while
 * the game runs, so tests that need them first run it until the girls' table has entries. Gender 0
 * selects that table and gender 1 the boys'.
 */
#include "audio/skins/SkinsManager.h"

#include <gtest/gtest.h>

#include "engine/assets/Bitmap.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"

namespace Qel::Quarvo {
namespace {

TEST(SkinsManagerTest, EverySkinHasItsTextureAndPlayersSaveTheFigureOfItsCard) {
  TestGame game;
  SkinsManager& skins = *game.Locator().SkinsManager();
  game.RunUntil([&] { return !skins.SkinDatasGirl.All().empty(); });
  game.Run(5);
  for (const SkinsManager::Table* table : {&skins.SkinDatasBoy, &skins.SkinDatasGirl}) {
    EXPECT_EQ(table->All().size(), 16u);
    for (const auto& skin : table->All()) {
      ASSERT_TRUE(skin->Texture() && skin->Preview() && skin->Export()) << skin->Name;
      const Engine::Bitmap figure = skin->Preview()->Pixels(), saved = skin->Export()->Pixels();
      // Equal sizes are asserted first, so that At stays inside both pictures in the loop below.
      ASSERT_EQ(saved.Width(), figure.Width()) << skin->Name;
      ASSERT_EQ(saved.Height(), figure.Height()) << skin->Name;
      for (int y = 0; y < figure.Height(); ++y)
        for (int x = 0; x < figure.Width(); ++x) ASSERT_EQ(saved.At(x, y), figure.At(x, y)) << skin->Name;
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
  // A table holds 16 skins, so 99 is not found and the skin with Id 0 comes back instead.
  EXPECT_EQ(skins.CurSkinDatas().Get(99).Id, 0);
}

TEST(SkinIdTest, EmptyOnesAreEqualWhateverTheirNumbers) {
  EXPECT_EQ(SkinId::Empty, SkinId());
  EXPECT_EQ(SkinId::Empty, SkinId(0, 0));
  EXPECT_NE(SkinId(3, 1), SkinId(3, 0));
  SkinId changed;
  // Giving a number ends the emptiness, even when that number is 0.
  changed.SetId(0);
  EXPECT_FALSE(changed.IsEmpty());
}

}  // namespace
}  // namespace Qel::Quarvo
