// One survival world from the first tree to the other side and back, by keys and mouse. Each chapter goes on from the
// profile that the one before has left, and ends as players end: by leaving, by closing the window, and once because
// the machine has died.
#include "player/ClientPlayerController.h"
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

  void GoOn() { PlaySession::Current().StartGame(false); }

  void End() {
    _player.CloseScreens();
    PlaySession::Current().TakePicture(Utils::OutFile("png"));
  }

  Hands _hands;
  Survivor _player{_hands};
};

}  // namespace

Suite JourneySuite() { return MakeSuite<Journey>("Journey", {{"Wood", &Journey::Wood, {.Limit = 900}}}); }

}  // namespace Qel::Quarvo::PlayTests
