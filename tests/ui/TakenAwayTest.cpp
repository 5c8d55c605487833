// A screen closes against the player's will, and what he presses in the same moment was meant for it.
#include <gtest/gtest.h>

#include "engine/platform/Window.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "input/body/PlayerMob.h"
#include "items/Hotbar.h"
#include "mechanics/tiles/ITileEntity.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/IControllable.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {
namespace {

using Engine::Key;
using Engine::PadButton;
using Kind = Engine::RawEvent::Kind;

// Feeds raw events into the window, as a device would, and reads the result from the active panel.
// Time passes only through Play.Tick, so the tests can count exactly how many ticks lie between a
// closing screen and the next press.
class TakenAwayTest : public testing::Test {
 protected:
  static constexpr Vector3i BESIDE = TestPlay::START + Vector3i(0, 0, 2);
  static constexpr int LATE = 10;  // ticks, half a second

  TakenAwayTest() {
    Play.EndTasks();
    Play.Stand(TestPlay::START);
    Play.Tick(20);
  }
  static PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }
  // Both conditions are needed: the HUD has to be the active panel, and the UI manager has to
  // regard the game as being played.
  static bool IsFree() { return Active() == PanelType::PlayerHUDPanel && UIManager::Instance().IsInGameplay(); }
  void Send(Engine::RawEvent event) { Play.Game().App().Window()->Received.Raise(event); }
  void Press(Key key) {
    // Down and up get a tick each, so one press lasts two ticks. Five presses in a row already
    // fill LATE.
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
      Send({.What = what, .Code = uint16_t(key)});
      Play.Tick();
    }
  }
  void Press(PadButton button) {
    for (const Kind what : {Kind::PadDown, Kind::PadUp}) {
      Send({.What = what, .Code = uint16_t(button)});
      Play.Tick();
    }
  }
  void Strike() {
    // His stats are restored before each hit, because the first test alone strikes him 26 times:
    // twice for each of 13 keys and buttons.
    Play.Player().PlayerStats()->RestoreParametersAfterDeath();
    Play.Player().PlayerMob()->ProduceImpact(1, {}, nullptr, DamageType::Zombie, nullptr);
    Play.Tick();
  }

  TestPlay Play{{.HasWindow = true}};
};

TEST_F(TakenAwayTest, AfterAHitNoKeyOpensAScreenOrThrowsAnythingAway) {
  Play.Give(ItemId::Iron_Sword);
  // The parameter is auto so that one body serves both overloads of Press, for keys and for
  // buttons of the pad.
  const auto check = [&](auto key, const std::string& name) {
    SCOPED_TRACE(name);
    Play.Tick(20);  // until a hit counts again
    Press(Key::E);
    ASSERT_EQ(Active(), PanelType::InventoryPanel);
    Strike();
    // Comes one tick after the hit that closed the inventory, so it still counts as meant for that
    // screen. The sword is there to show that no key throws it away, either.
    Press(key);
    EXPECT_TRUE(IsFree());
    EXPECT_EQ(Play.Carries(ItemId::Iron_Sword), 1);
    Play.Tick(LATE);
    Press(Key::E);
    EXPECT_EQ(Active(), PanelType::InventoryPanel) << "half a second later";
    Press(Key::E);
    ASSERT_TRUE(IsFree());
    Play.Tick(20);
    Strike();
    Press(Key::E);
    EXPECT_EQ(Active(), PanelType::InventoryPanel) << "at once, as the hit has closed none";
    // Leaves him in play again, because the next key starts from there.
    Press(Key::Escape);
    ASSERT_TRUE(IsFree());
  };
  for (const Key key : {Key::E, Key::M, Key::J, Key::B, Key::T, Key::Q, Key::Escape, Key::Tab})
    check(key, "key " + std::to_string(int(key)));
  for (const PadButton button : {PadButton::Y, PadButton::Up, PadButton::Right, PadButton::Start, PadButton::Back})
    check(button, "button " + std::to_string(int(button)));
}

TEST_F(TakenAwayTest, ATapOnTheButtonThatStaysOpensNothing) {
  const Engine::ObjectRef button =
      Engine::FindPart(UIManager::Instance().GetPanel(PanelType::HotbarPanel)->Root(), "Backpack");
  const auto tap = [&] {
    for (const Kind what : {Kind::TouchDown, Kind::TouchUp}) {
      // Both events carry the same Id, so they belong to one finger. The button is measured anew
      // for each of them.
      Send({.What = what, .Id = 1, .Position = Engine::RectNode::Of(*button).PixelRect().Center()});
      Play.Tick();
    }
  };
  tap();
  ASSERT_EQ(Active(), PanelType::InventoryPanel);
  Play.Tick(LATE);
  Strike();
  tap();
  EXPECT_TRUE(IsFree());
  // The same tap works after the wait, which shows that the button was held back for a time and
  // not disabled.
  Play.Tick(LATE);
  tap();
  EXPECT_EQ(Active(), PanelType::InventoryPanel);
}

// On a pad the left trigger uses the table before him, and turns the pages of its screen. Down moves the mark there,
// and empties a quick slot in play.
TEST_F(TakenAwayTest, ButtonsOfThePadThatWereMeantForTheScreenDoNothingInPlay) {
  const Vector3i table = BESIDE + Vector3i(0, 1, 0);
  Play.Set(table, ItemId::Crafting_Table);
  Play.Aim(Engine::Vec3(table.x, table.y, table.z));
  Play.Give(ItemId::Iron_Sword);
  const auto pull = [&] {
    // The trigger is an axis, so a pull is a move to 1 and back to 0, with two ticks for each.
    for (const float value : {1.0f, 0.0f}) {
      Send({.What = Kind::PadMove, .Code = uint16_t(Engine::PadAxis::LeftTrigger), .Value = value});
      Play.Tick(2);
    }
  };
  pull();
  ASSERT_EQ(Active(), PanelType::InventoryPanel);
  Strike();
  pull();
  EXPECT_TRUE(IsFree());
  // The hit, the pull and this press take 1 + 4 + 2 = 7 ticks, so Down still falls within LATE and
  // must leave the quick slot filled.
  Press(PadButton::Down);
  EXPECT_TRUE(Play.Player().Hotbar()->SelectedItem());
  Play.Tick(LATE);
  pull();
  EXPECT_EQ(Active(), PanelType::InventoryPanel);
}

TEST_F(TakenAwayTest, WhateverTakesAScreenAwayKeepsItsKeyFromOpeningAnother) {
  const auto trader = [&] {
    Entity* farmer = Play.Spawn(EntityId::Farmer, BESIDE);
    return dynamic_cast<LivingCreature*>(farmer);
  };
  struct Case {
    const char* Name;
    PanelType Screen;
    std::function<void()> Open, TakeAway;
  };
  // Declared outside the table because Open sets it and TakeAway uses it later. Both lambdas hold
  // it by reference.
  LivingCreature* farmer = nullptr;
  const Case cases[] = {
      {"the chest is broken", PanelType::ChestPanel,
       [&] {
         Play.Set(BESIDE, ItemId::Chest);
         Play.Tap(BESIDE);
       },
       [&] {
         Play.Services().TileEntityManager()->FindOrRepair(ItemId::Chest, DimensionType::Upper, BESIDE)->Dispose();
       }},
      {"he is pushed while he looks at the map", PanelType::MinimapPanel, [&] { Press(Key::M); },
       [&] { Play.Stand(TestPlay::START + Vector3i(1, 0, 0)); }},
      {"the villager is hurt", PanelType::TradePanel,
       [&] {
         farmer = trader();
         farmer->DoUsableAction(nullptr, &Play.Player());
       },
       [&] {
         farmer->ProduceImpact(1, {1, 0, 0}, nullptr, DamageType::Zombie, nullptr);
       }}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    c.Open();
    // Longer than LATE, so the press or tap that opened the screen is long past when the screen is
    // taken away.
    Play.Tick(25);
    ASSERT_EQ(Active(), c.Screen);
    c.TakeAway();
    Play.Tick(2);
    ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);
    // Follows two ticks after the closing. If Escape were taken as a press in play and opened a
    // panel, IsFree would be false.
    Press(Key::Escape);
    EXPECT_TRUE(IsFree());
    Play.Tick(LATE);
    Press(Key::E);
    EXPECT_EQ(Active(), PanelType::InventoryPanel);
    // Closes the inventory, so that the next case begins in play.
    Press(Key::E);
  }
}

TEST_F(TakenAwayTest, AMapThatWasOpenedInAJumpOpensAgainAtOnce) {
  Play.Player().Controls()->Jump();
  Play.Tick(10);
  Press(Key::M);
  ASSERT_EQ(Active(), PanelType::MinimapPanel);
  Play.TickUntil([] { return Active() == PanelType::PlayerHUDPanel; }, 15);
  // There is no wait of LATE before this press. A map that was opened in the air and closed by
  // itself must not hold back its own key, unlike the map of the pushed player above.
  Press(Key::M);
  EXPECT_EQ(Active(), PanelType::MinimapPanel);
}

TEST_F(TakenAwayTest, WhoeverWritesOnASignThrowsNothingAwayWhenHeIsHit) {
  Play.Set(BESIDE, ItemId::Stone);
  Play.Give(ItemId::Standing_Sign);
  Play.Tap(BESIDE);
  Play.Tick(5);
  ASSERT_EQ(Active(), PanelType::SignPanel);
  Play.Give(ItemId::Diamond);
  // Pressed while the sign is open, so it must not throw away the diamond he has just been given.
  Press(Key::Q);
  Strike();
  ASSERT_EQ(Active(), PanelType::PlayerHUDPanel);
  // Nine presses take 18 ticks, which is more than LATE, and yet the diamond stays. Whoever goes
  // on pressing is held back for longer than a single wait.
  for (int i = 0; i < 9; ++i) Press(Key::Q);
  EXPECT_EQ(Play.Carries(ItemId::Diamond), 1);
  // Four ticks without a press are enough to end it, and the next Q throws the diamond away.
  Play.Tick(4);
  Press(Key::Q);
  EXPECT_EQ(Play.Carries(ItemId::Diamond), 0);
}

}  // namespace
}  // namespace Qel::Quarvo
