// The way of a player through the screens, with buttons and keys.
#include <gtest/gtest.h>

#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

class ScreensTest : public testing::Test {
 protected:
  ScreensTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen) { Game.Run(); }

  void Press(const char* screen, const char* part) {
    const Engine::ObjectRef button = Engine::FindPart(Engine::FindByPath(screen), part);
    ASSERT_TRUE(button) << part;
    button->Find<Engine::Button>()->Press();
    Game.Run();
  }
  void Type(Engine::Key key) {
    using Kind = Engine::RawEvent::Kind;
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(key)});
    Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = uint16_t(key)});
    Game.Run();
  }
  void WaitForWorld() {
    Game.RunUntil([this] { return Game.Locator().GameInjected() && Game.Locator().World()->IsWorldBuilded(); });
    Game.Run(10);
  }
  PanelType Shown() const {
    const Panel* panel = UIManager::Instance().ActivePanel();
    return panel ? panel->Type() : PanelType::None;
  }

  TestGame Game;
};

TEST_F(ScreensTest, AWorldIsMadeLeftAndEnteredAgain) {
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  EXPECT_FALSE(Engine::FindByPath("GameModePanel/Worlds")) << "no list without a world";
  Press("GameModePanel", "New");
  Game.App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::Text, .Text = "Home"});
  Press("WorldSettingsPanel", "Flat");
  Engine::FindPart(Engine::FindByPath("WorldSettingsPanel"), "Seed")->Find<Engine::InputField>()->SetText("-42");
  Press("WorldSettingsPanel", "Create");
  WaitForWorld();
  EXPECT_EQ(Game.Locator().GameData()->WorldData.RandomSeed, -42);
  EXPECT_EQ(Game.Locator().GameData()->WorldData.WorldType, WorldType::Flat);
  EXPECT_EQ(Game.Locator().GameData()->WorldData.GameType, GameType::Survival);
  EXPECT_EQ(Shown(), PanelType::PlayerHUDPanel);

  for (int visit = 0; visit < 3; ++visit) {
    const auto& player = *Game.Locator().Network()->PlayerManager().GetLocalPlayer();
    const Engine::Vec3 left = player.TrPosition();
    Type(Engine::Key::Escape);
    EXPECT_EQ(Shown(), PanelType::GameMenuPanel);
    Press("GameMenuPanel", "Quit");
    Game.RunUntil([this] { return Game.Locator().MenuInjected(); });
    Game.RunUntil([this] { return Shown() == PanelType::GameModePanel; });
    const auto worlds = Game.Locator().DataCache()->GetGameDatas();
    ASSERT_EQ(worlds.size(), 1u);
    EXPECT_EQ(Engine::FindPart(Engine::FindByPath("WorldButton(Clone)"), "Name")->Find<Engine::Label>()->Text(),
              "Home");
    for (const Engine::Key key : {Engine::Key::Up, Engine::Key::Up, Engine::Key::Return}) Type(key);  // shows, moves
    WaitForWorld();
    const auto* again = Game.Locator().Network()->PlayerManager().GetLocalPlayer();
    EXPECT_LT(glm::length(again->TrPosition() - left), 1);
  }
}

TEST_F(ScreensTest, KeysLeadFromTheNameToACreativeWorld) {
  Press("GameModePanel", "New");
  for (const Engine::Key key : {Engine::Key::Tab, Engine::Key::Tab, Engine::Key::Return}) Type(key);
  Press("WorldSettingsPanel", "Create");
  WaitForWorld();
  EXPECT_EQ(Game.Locator().GameData()->WorldData.GameType, GameType::Creative);
}

TEST_F(ScreensTest, AWorldThatCannotBeOpenedIsNamedSo) {
  Game.Enter();
  Game.Leave();
  Game.RunUntil([this] { return Shown() == PanelType::GameModePanel; });
  std::filesystem::remove_all(PathHelper::WorldPath("Home$1", 1));
  Testing::ExpectedLog log("has no file");
  Engine::FindByPath("WorldButton(Clone)")->Find<Engine::Button>()->Press();
  Game.Run();
  EXPECT_TRUE(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());
  EXPECT_TRUE(Game.Locator().MenuInjected());
}

TEST_F(ScreensTest, WhoeverQuitsByMistakeIsAsked) {
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::DialogPanel);
  Type(Engine::Key::Escape);
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  Type(Engine::Key::Escape);
  Press("DialogPanel", "Cancel");
  EXPECT_EQ(Shown(), PanelType::GameModePanel);
  Type(Engine::Key::Escape);
  Type(Engine::Key::Return);
  Game.Run();
  EXPECT_TRUE(Game.App().IsQuitting());
}

}  // namespace
}  // namespace Qel::Quarvo
