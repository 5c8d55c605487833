// A building plan is found, looked at and placed: with fingers, with the mouse, with keys alone and with a pad.
#include <gtest/gtest.h>

#include "blueprints/guides/BlueprintManager.h"
#include "engine/ui/Toggle.h"
#include "tests/ui/Hands.h"

namespace Qel::Quarvo {
namespace {

class PlansByHandTest : public testing::Test {
 protected:
  static PanelType ActiveScreen() { return UIManager::Instance().ActivePanel()->Type(); }
  static Engine::ObjectRef PartOf(std::string_view name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  }
  void Press(Hand& hand, const Engine::ObjectRef& control) {
    Game.Run(5);  // what has just opened is laid out first
    hand.Press(control);
  }
  // The world stays in the player's hands while he places a plan, so keys and pad have buttons of their own there.
  void Accept(Hand& hand) {
    const auto type = [this](Kind down, Kind up, uint16_t code) {
      for (const Kind what : {down, up}) {
        Game.App().Window()->Received.Raise({.What = what, .Code = code});
        Game.Run();
      }
    };
    Game.Run(10);
    if (dynamic_cast<Keys*>(&hand)) return type(Kind::KeyDown, Kind::KeyUp, uint16_t(Key::Return));
    if (dynamic_cast<Pad*>(&hand)) return type(Kind::PadDown, Kind::PadUp, uint16_t(PadButton::X));
    hand.Press(PartOf("Accept"));
  }

  void Use(Hand& hand) {
    hand.ReachForHud();
    Press(hand, PartOf("Blueprints"));
    hand.LeaveHud();
    ASSERT_EQ(ActiveScreen(), PanelType::BlueprintsBannersPanel);
    const auto grid = PartOf("Grid")->Find<Engine::RecyclingGrid>();
    Game.RunUntil([&] { return bool(grid->CellAt(0)); });
    Press(hand, Engine::FindPart(grid->CellAt(0), "Card"));
    ASSERT_EQ(ActiveScreen(), PanelType::BlueprintPreviewPanel);
    Press(hand, PartOf("GoButton"));
    ASSERT_EQ(ActiveScreen(), PanelType::PlaceBlueprintPanel);
    Accept(hand);
    ASSERT_EQ(ActiveScreen(), PanelType::PlayerHUDPanel);
    BlueprintManager& guides = *Game.Locator().BlueprintManager();
    ASSERT_EQ(guides.Guides().size(), 1u);
    guides.WipeBlueprintBlocks(guides.Guides().front()->Guid);
    Game.Run(20);
    EXPECT_TRUE(guides.Guides().empty());
  }

  TestGame Game{{}, 0.05f, false, TestGame::Output::Offscreen};
};

TEST_F(PlansByHandTest, EveryDeviceWillDo) {
  Game.Enter();
  Game.Run(40);
  PartOf("StateToggle")->Find<Engine::Toggle>()->Press();
  Game.Run(40);
  WithEachHand(Game, [this](Hand& hand) { Use(hand); });
}

}  // namespace
}  // namespace Qel::Quarvo
