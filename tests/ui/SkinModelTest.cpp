/*
 * Checks that outfits and armour show on the body models: in the outfit selector, in the armour
 * preview and on the player in the game, and that a drag turns a model. Each test starts its own
 * TestGame. Where outfits are compared, the game first runs until SkinsManager has filled its
 * list, and the colours and textures of the body's pieces are then held against the same entry.
 * The armour test instead changes what the player wears and looks at which pieces are shown.
 */
#include <gtest/gtest.h>

#include "audio/skins/SkinsManager.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "player/stats/IArmor.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "ui/rewards/ArmorPreviewProvider.h"
#include "ui/rewards/SkinModelSelector.h"

namespace Qel::Quarvo {
namespace {

TEST(SkinModelTest, TheModelOfThePresentGenderIsSeenAsSoonAsItWearsSomething) {
  TestGame game;
  IGameSettings& settings = *game.Locator().GameSettings();
  settings.SetGender(1);
  const Engine::ObjectRef screen = Engine::SceneObject::Create("Screen");
  const Engine::Ref<SkinModelSelector> models = screen->Add<SkinModelSelector>(game.Locator());
  // The gender is chosen, but no outfit has been given yet, so neither model may be seen.
  EXPECT_FALSE(models->ManModel->IsActive() || models->WomanModel->IsActive());

  SkinsManager& skins = *game.Locator().SkinsManager();
  game.RunUntil([&] { return !skins.SkinDatasGirl.All().empty(); });
  // This outfit is for the gender not chosen at the moment, and it is not kept for later: after
  // the switch to 0 below, the woman's model stays hidden until it is given again.
  models->SetModelAppearance(skins.SkinDatasGirl.Get(3));
  models->SetModelAppearance(skins.SkinDatasBoy.Get(2));
  game.Run(10);
  EXPECT_TRUE(models->ManModel->IsActive());
  EXPECT_EQ(models->ManModel->Find<Engine::BodyRenderer>()->Piece("Hair").Color(),
            Engine::Color(skins.SkinDatasBoy.Get(2).HairColor));
  // The selector shows outfits alone, so no piece of armour may be visible on the model.
  for (const Engine::PieceRef& piece : models->ManModel->Find<Engine::BodyRenderer>()->Pieces())
    EXPECT_FALSE(piece.Name().starts_with("Armor") && piece.IsShown()) << piece.Name();
  // The change of gender takes effect at once, since no step is run before the check.
  settings.SetGender(0);
  EXPECT_FALSE(models->ManModel->IsActive() || models->WomanModel->IsActive()) << "she has nothing to wear yet";
  models->SetModelAppearance(skins.SkinDatasGirl.Get(3));
  EXPECT_TRUE(models->WomanModel->IsActive());
}

TEST(SkinModelTest, TheArmourScreenShowsWhatIsWorn) {
  TestGame game;
  game.Enter();
  // A cast to a reference throws when the type does not fit, so player needs no check for null.
  auto& player = dynamic_cast<IClientPlayerController&>(*game.Locator().Network()->PlayerManager().GetLocalPlayer());
  IArmor& armor = *player.PlayerMob()->Armor();
  // Two materials and a bare chest tell apart a preview that dresses each piece on its own from
  // one that treats the armour as a whole.
  armor.EquipArmor(ItemSet::GetItemClone(ItemId::Iron_Helmet, 0), false, false);
  armor.EquipArmor(ItemSet::GetItemClone(ItemId::Diamond_Boots, 0), false, false);

  const Engine::ObjectRef screen = Engine::SceneObject::Create("Screen");
  const Engine::Ref<ArmorPreviewProvider> preview = screen->Add<ArmorPreviewProvider>(game.Locator());
  // The armour was put on before this call, so Open() has to read what is worn already.
  preview->Open(player);
  const Engine::Ref<Engine::BodyRenderer> model =
      preview->ModelContainer()->FindAll<Engine::BodyRenderer>(true).front();
  EXPECT_TRUE(model->Piece("ArmorHelmet").IsShown() && model->Piece("ArmorBoots").IsShown());
  // A helmet hides the hair, which comes back once it is taken off.
  EXPECT_FALSE(model->Piece("ArmorChest").IsShown() || model->Piece("Hair").IsShown());
  EXPECT_EQ(model->Piece("ArmorHelmet").Material(), Engine::Resources::Load<Engine::Material>("Materials/Armor/Iron"));
  EXPECT_EQ(model->Piece("ArmorBoots").Material(),
            Engine::Resources::Load<Engine::Material>("Materials/Armor/Diamond"));

  armor.Disarm(KitloCore::ArmorType::Helmet, false, false);
  // The preview is already open when the helmet goes, and is told to read the armour again before
  // the pieces are checked.
  preview->UpdateArmorObjects();
  EXPECT_FALSE(model->Piece("ArmorHelmet").IsShown());
  EXPECT_TRUE(model->Piece("Hair").IsShown());
}

TEST(SkinModelTest, ThePlayerWearsWhatHeHasChosen) {
  TestGame game;
  // Gender and outfit are stored before the game is entered, so the body is made with the choice
  // already in place.
  game.Locator().GameSettings()->SetGender(0);
  game.Locator().GameSettings()->SetSavedSkinId(0, 4);
  game.Enter();
  SkinsManager& skins = *game.Locator().SkinsManager();
  game.RunUntil([&] { return !skins.SkinDatasGirl.All().empty(); });
  // The list may fill only after the player has appeared; these steps give the body time to take
  // on the outfit.
  game.Run(10);
  PlayerGo& view = *game.Locator().Network()->PlayerManager().GetLocalPlayer()->PlayerMob()->PlayerGo();
  const auto body = view.Object().Find<Engine::BodyRenderer>(true);
  // Texture and hair colour are both taken from entry 4, as a body could get one without the
  // other.
  EXPECT_EQ(body->Piece().Material()->MainTexture(), skins.SkinDatasGirl.Get(4).Texture());
  EXPECT_EQ(body->Piece("Hair").Color(), Engine::Color(skins.SkinDatasGirl.Get(4).HairColor));
}

TEST(SkinModelTest, TurnsWithADragByADegreeAPixel) {
  TestGame game;
  const Engine::ObjectRef area = Engine::SceneObject::Create("Area"), model = Engine::SceneObject::Create("Model");
  area->Add<SkinDragHandler>()->RotatetGO = model;
  // Raising the event directly spares the test a pointer. Of the drag of 30 to the right and 50
  // down, only the first part counts: the model turns by 30 degrees, so front.x is sin 30° = 0.5,
  // and front.y stays 0 because it does not tilt.
  area->Find<Engine::Control>()->Dragged.Raise(0, {0, 0}, {30, -50});
  // Its front, which is turned to the viewer, goes to the right as the pointer does.
  const Engine::Vec3 front = model->Pose.LocalRotation() * -Engine::NORTH;
  EXPECT_NEAR(front.x, std::sin(30 * Engine::DEGREES_TO_RADIANS), 0.001f);
  EXPECT_NEAR(front.y, 0, 0.001f);
}

}  // namespace
}  // namespace Qel::Quarvo
