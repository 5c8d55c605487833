// The mark that leads keys and pads through a screen: where it begins, and where a direction takes it.
#include "ui/framework/ScreenKeys.h"

#include <gtest/gtest.h>

#include "engine/platform/Key.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IInputController.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {
namespace {

std::vector<ScreenKeys::Control> Controls() {
  return ScreenKeys::MarkableIn(UIManager::Instance().ActivePanel()->Root());
}

// The name of the row or of the control itself.
std::string NameOf(const ScreenKeys::Control& control) {
  if (!control) return "nothing";
  const Engine::SceneObject& object = control->Object();
  return object.Name == "Slider" ? object.Parent()->Name : object.Name;
}

using ScreenKeysTest = SurvivalTest;

TEST_F(ScreenKeysTest, DownLeadsThroughEveryRowOfTheSettings) {
  UIManager::Instance().Show(PanelType::SettingsPanel);
  Game.Run(3);
  ScreenKeys::Control mark = ScreenKeys::FirstOf(Controls());
  std::string way;
  for (int step = 0; step < 5 && mark; ++step) {
    way += NameOf(mark) + " ";
    mark = ScreenKeys::NextTo(mark, Controls(), {0, -1});
  }
  EXPECT_EQ(way, "ControlsTab Volume MusicVolume Difficulty CamType ");
}

TEST_F(ScreenKeysTest, TheMarkDoesNotBeginOnTheWayOut) {
  UIManager& screens = UIManager::Instance();
  for (const Engine::Key key : {Engine::Key::J, Engine::Key::E}) {
    using Kind = Engine::RawEvent::Kind;
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(key)});
    Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = uint16_t(key)});
    Game.Run(3);
    EXPECT_NE(NameOf(ScreenKeys::FirstOf(Controls())), "Back") << ToString(screens.ActivePanel()->Type());
    screens.ReturnToMainPanel();
  }
  EffectsPanelOptions effects;  // no effects: the screen has only its Back button
  effects.Effects = Player().PlayerMob()->Effects();
  screens.Show(PanelType::EffectsPanel, std::move(effects));
  Game.Run(3);
  EXPECT_EQ(NameOf(ScreenKeys::FirstOf(Controls())), "Back");
}

TEST_F(ScreenKeysTest, APadSeesItsMarkAsSoonAsAScreenOpens) {
  using Kind = Engine::RawEvent::Kind;
  for (const Kind what : {Kind::PadDown, Kind::PadUp}) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::PadButton::Start), .Id = 1});
    Game.Run(2);
  }
  ASSERT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::GameMenuPanel);
  const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
  ASSERT_TRUE(mark && mark->IsActiveInTree());
  EXPECT_EQ(mark->Parent()->Name, "Resume");

  UIManager::Instance().Show(PanelType::SettingsPanel);
  const Engine::ObjectRef body = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Body");
  body->SetActive(false);
  UIManager::Instance().RaiseBackClicked();
  UIManager::Instance().Show(PanelType::SettingsPanel);
  Game.Run(2);
  EXPECT_EQ(mark->Parent()->Name, "Back");
  body->SetActive(true);  // as a list that is filled later
  Game.Run(2);
  EXPECT_NE(mark->Parent()->Name, "Back");
}

TEST_F(ScreenKeysTest, TheMarkIsSeenWholeAmongTheCellsOfAList) {
  using Kind = Engine::RawEvent::Kind;
  for (const Engine::PadButton button :
       {Engine::PadButton::Y, Engine::PadButton::Down})  // the backpack, its first cell
    for (const Kind what : {Kind::PadDown, Kind::PadUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(button), .Id = 1});
      Game.Run(3);
    }
  const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
  const auto list = mark->FindAbove<Engine::RecyclingGrid>();
  ASSERT_TRUE(list);
  const Engine::ObjectRef beside = list->CellAt(list->IndexOf(mark) + 1);
  EXPECT_LE(Engine::RectNode::Of(*mark).PixelRect().Max().x, Engine::RectNode::Of(*beside).PixelRect().Min().x + 0.1f);
}

TEST_F(ScreenKeysTest, AJourneyGivesTheKeysBackToThePlayer) {
  using Kind = Engine::RawEvent::Kind;
  const auto press = [&](Engine::Key key) {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(key)});
      Game.Run();
    }
  };
  press(Engine::Key::Tab);
  ASSERT_TRUE(UIManager::Instance().HasSeenMark());
  bool isThere = false;
  Player().TeleportToAnotherDimension(DimensionType::Nether, [&] { isThere = true; });
  Game.RunUntil([&] { return isThere && Game.Locator().InputController()->InGameplay(); });
  press(Engine::Key::Right);
  EXPECT_FALSE(UIManager::Instance().HasSeenMark());
  EXPECT_TRUE(Game.Locator().InputController()->InGameplay());
}

struct CreativeKeysTest : SurvivalTest {
  CreativeKeysTest() : SurvivalTest(GameType::Creative) {}
};

TEST_F(CreativeKeysTest, TheMarkDoesNotBeginOnTheHintAboutFurniture) {
  InventoryPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
  Game.Run(3);
  ASSERT_TRUE(
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "SharedFurnitureOverlay")->IsActiveInTree());
  EXPECT_EQ(NameOf(ScreenKeys::FirstOf(Controls())), "Backpack");
}

}  // namespace
}  // namespace Qel::Quarvo
