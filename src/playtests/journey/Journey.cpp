// One survival world from the first tree to the other side and back, by keys and mouse. Each chapter goes on from the
// profile that the one before has left, and ends as players end: by leaving, by closing the window, and once because
// the machine has died.
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTest.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/journey/Survivor.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using enum KitloCore::ItemId;
using Utils = PlayTestUtils;

class Journey final : public PlayTest {
 public:
  void Wood() {
    BeginWorld();
    _player.Gather({ItemId::Wood}, {ItemId::Wood}, 12, "logs");
    _player.Craft(Wooden_Planks, 32);
    _player.Craft(Crafting_Table, 1);
    _player.Craft(Stick, 8);
    _player.Craft(Wooden_Pickaxe, 1, true);
    _player.Craft(Wooden_Axe, 1, true);
    _player.Craft(Wooden_Sword, 1, true);
    End();
  }

  void Stone() {
    GoOn();
    _player.Gather({ItemId::Stone, Cobblestone}, {Cobblestone}, 30, "stones");
    _player.Gather({Coal_Ore}, {Coal}, 10, "coal");
    _player.Craft(Stone_Pickaxe, 1, true);
    _player.Craft(Stone_Sword, 1, true);
    _player.Craft(Furnace, 1, true);
    _player.Hunt({EntityId::Pig, EntityId::Cow, EntityId::Chicken}, {Raw_Porkchop, Raw_Beef, Raw_Chicken}, 3, "meat");
    for (auto [raw, cooked] :
         {std::pair(Raw_Porkchop, Cooked_Porkchop), {Raw_Beef, Steak}, {Raw_Chicken, Cooked_Chicken}})
      if (const int count = _player.Has(raw)) _player.Smelt(raw, Coal, cooked, count);
    _player.GetHungry();
    const int before = _player.Body().PlayerStats()->Hunger();
    _player.Eat();
    Assert::IsTrue(_player.Body().PlayerStats()->Hunger() > before, "His meal has not fed him");
    End();
  }

  void Night() {
    GoOn();
    _player.Gather({ItemId::Wood}, {ItemId::Wood}, 12, "logs");
    _player.Gather({ItemId::Stone, Cobblestone}, {Cobblestone}, 60, "stones");
    _player.Craft(Wooden_Planks, 24);
    _player.Craft(Stick, 8);
    _player.Craft(Torch, 8);
    _player.Craft(Chest, 1, true);
    _player.Craft(Wooden_door, 1, true);
    _player.Hunt({EntityId::Sheep}, {Wool}, 3, "wool");
    _player.Craft(Bed, 1, true);

    const Vector3i corner = _player.FindGround(7), middle = corner + Vector3i(3, 0, 3);
    _player.BuildHut(middle, Cobblestone);
    _player.PutOn(middle + Vector3i(2, -1, 0), Wooden_door);
    _player.PutOn(middle + Vector3i(1, -1, 1), Torch);
    _player.PutOn(middle + Vector3i(1, -1, -1), Chest);
    _player.Use(middle + Vector3i(1, 0, -1));
    _player.WaitForScreen(PanelType::ChestPanel);
    _player.ClickItem("ChestPanel/BackpackItems", Coal);
    _player.CloseScreens();
    _player.GoTo(middle + Vector3i(1, 0, 0));
    _player.PutOn(middle - Vector3i(0, 1, 0), Bed);

    _player.SetTime("night");
    _player.Wait(20);
    _player.Kill(
        *_player.SeekCreature({EntityId::Zombie, EntityId::Skeleton, EntityId::Spider}, "creature of the night"));
    _player.GoTo(middle + Vector3i(1, 0, 0));
    _player.Sleep();
    End();
  }

  void Iron() {
    GoOn();
    _player.Gather({Iron_Ore}, {Iron_Ore}, 14, "iron ore");
    _player.Gather({Coal_Ore}, {Coal}, 10, "coal");
    _player.Gather({ItemId::Wood}, {ItemId::Wood}, 6, "logs");
    _player.Craft(Wooden_Planks, 16);
    _player.Craft(Stick, 8);
    _player.Smelt(Iron_Ore, Coal, Iron_Ingot, 14);
    _player.Craft(Iron_Pickaxe, 1, true);
    _player.Craft(Bucket, 1, true);
    _player.Craft(Iron_Boots, 1, true);
    _player.PutOnArmour(Iron_Boots);
    End();
  }

 private:
  // The first press of all leads into some world. He leaves it, and makes the one that he wants.
  void BeginWorld() {
    PlaySession::Current().StartGame(false);
    _player.GoToPlayScreen();
    _player.ClickPart(Paths::SURVIVAL);
    Utils::WaitForWorldLoaded({}, 60);
    _player.Leave();
    _player.GoToPlayScreen();
    _player.ClickPart(Paths::SURVIVAL);
    _player.WaitForScreen(PanelType::WorldsBannersPanel);
    _player.ClickPart("WorldsBannersPanel/New");
    _player.WaitForScreen(PanelType::WorldSettingsPanel);
    _player.Fill(Paths::SEED, std::to_string(PlaySession::Current().Wishes().Seed));
    _player.ClickPart("WorldSettingsPanel/Difficulty", 0.67f);
    _player.ClickPart(Paths::CREATE);
    Utils::WaitForWorldLoaded({}, 60);
    const WorldData& world = Services().GameData()->WorldData;
    Assert::AreEqual(PlaySession::Current().Wishes().Seed, int64_t(world.RandomSeed), "The world has another seed");
    Assert::AreEqual(LevelDifficulty::Normal, Services().GameSettings()->Difficulty(), "It is not played on Normal");
  }

  // Into the world that he played last.
  void GoOn() {
    PlaySession::Current().StartGame(false);
    _player.GoToPlayScreen();
    _player.ClickPart(Paths::SURVIVAL);
    _player.WaitForScreen(PanelType::WorldsBannersPanel);
    _player.ClickPart(Paths::FIRST_WORLD);
    _player.WaitForScreen(PanelType::WorldPreviewPanel);
    _player.ClickPart(Paths::PREVIEW_PLAY);
    Utils::WaitForWorldLoaded({}, 60);
    Watch();
  }

  void Watch() {
    _hurts = _player.Body().PlayerStats()->OnReceiveDamage.Subscribe([this](float damage, KitloCore::DamageType type) {
      _player.Note("is hurt by " + std::to_string(damage) + ", " + ToString(type));
    });
  }

  void End() {
    _player.CloseScreens();
    PlaySession::Current().TakePicture(Utils::OutFile("png"));
  }

  Hands _hands;
  Survivor _player{_hands};
  Engine::Subscription _hurts;
};

}  // namespace

Suite JourneySuite() {
  return MakeSuite<Journey>("Journey", {{"Wood", &Journey::Wood, {.Limit = 3600}},
                                        {"Stone", &Journey::Stone, {.Limit = 3600}},
                                        {"Night", &Journey::Night, {.Limit = 3600}},
                                        {"Iron", &Journey::Iron, {.Limit = 3600}}});
}

}  // namespace Qel::Quarvo::PlayTests
