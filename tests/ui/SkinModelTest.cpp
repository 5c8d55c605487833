#include <gtest/gtest.h>

#include "audio/skins/SkinsManager.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "ui/rewards/SkinModelSelector.h"

namespace Qel::Quarvo {
namespace {

TEST(SkinModelTest, TheModelOfThePresentGenderIsSeenAsSoonAsItWearsSomething) {
  TestGame game;
  IGameSettings& settings = *game.Locator().GameSettings();
  settings.SetGender(1);
  const Engine::ObjectRef screen = Engine::SceneObject::Create("Screen");
  const Engine::Ref<SkinModelSelector> models = screen->Add<SkinModelSelector>(game.Locator());
  EXPECT_FALSE(models->ManModel->IsActive() || models->WomanModel->IsActive());

  SkinsManager& skins = *game.Locator().SkinsManager();
  game.RunUntil([&] { return !skins.SkinDatasGirl.All().empty(); });
  models->SetModelAppearance(skins.SkinDatasGirl.Get(3));
  models->SetModelAppearance(skins.SkinDatasBoy.Get(2));
  game.Run(10);
  EXPECT_TRUE(models->ManModel->IsActive());
  EXPECT_EQ(models->ManModel->Find<Engine::BodyRenderer>()->Piece("Hair").Color(),
            Engine::Color(skins.SkinDatasBoy.Get(2).HairColor));
  for (const Engine::PieceRef& piece : models->ManModel->Find<Engine::BodyRenderer>()->Pieces())
    EXPECT_FALSE(piece.Name().starts_with("Armor") && piece.IsShown()) << piece.Name();
  settings.SetGender(0);
  EXPECT_FALSE(models->ManModel->IsActive() || models->WomanModel->IsActive()) << "she has nothing to wear yet";
  models->SetModelAppearance(skins.SkinDatasGirl.Get(3));
  EXPECT_TRUE(models->WomanModel->IsActive());
}

TEST(SkinModelTest, ADragTurnsByADegreeAPixel) {
  TestGame game;
  const Engine::ObjectRef area = Engine::SceneObject::Create("Area"), model = Engine::SceneObject::Create("Model");
  area->Add<SkinDragHandler>()->RotatetGO = model;
  area->Find<Engine::Control>()->Dragged.Raise(0, {0, 0}, {30, -50});
  EXPECT_NEAR(model->Pose.LocalEuler().y, 30, 0.01f);
  EXPECT_NEAR(model->Pose.LocalEuler().x, 0, 0.01f);
}

}  // namespace
}  // namespace Qel::Quarvo
