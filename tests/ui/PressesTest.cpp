// Impatient and slow hands: a press belongs to what the player saw when he pressed.
#include <gtest/gtest.h>

#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/ui/RectNode.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"
#include "ui/items/BaseItemViewer.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }

struct HastyPlayer : testing::Test {
  static constexpr Vector3i BEFORE_HIM = TestPlay::START + Vector3i(0, 1, 2);

  HastyPlayer() {
    Play.EndTasks();
    Play.Stand(TestPlay::START);
    Play.Tick(20);
  }
  void Send(Engine::RawEvent event) { Play.Game().App().Window()->Received.Raise(event); }

  static Vec2 FullCell() {  // the one that lies nearest to the middle of the screen
    const Engine::PixelSize size = Engine::Screen::Size();
    const Vec2 middle = Vec2(size.Width, size.Height) * 0.5f;
    Vec2 best(0);
    for (const auto& cell : UIManager::Instance().ActivePanel()->Root()->FindAll<BaseItemViewer>(false)) {
      const Vec2 place = Engine::RectNode::Of(cell->Object()).PixelRect().Center();
      if (cell->Item() && glm::distance(place, middle) < glm::distance(best, middle)) best = place;
    }
    return best;
  }

  TestPlay Play{{.HasWindow = true}};
};

TEST_F(HastyPlayer, OpensAChestByAnyClicksAndPutsNothingIn) {
  struct Case {
    const char* Name;
    int Presses, Held, Pause;  // frames of 0.05 s
  };
  constexpr Case CASES[] = {
      {"three clicks", 3, 2, 2}, {"two slow clicks", 2, 4, 3}, {"two of a second", 2, 20, 3}, {"ten clicks", 10, 1, 2}};
  Play.Set(BEFORE_HIM, ItemId::Chest);
  Vec2 place(0);  // of a full cell, near the middle: there the pointer comes back
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    Play.Player().Backpack()->Clear(false);
    while (Play.Player().Backpack()->FreeSlots() > 0) Play.Give(ItemId::Stone, 64);
    const int carried = Play.Carries(ItemId::Stone);
    Play.Aim(ToV3(BEFORE_HIM));
    Play.Tick(20);
    if (place == Vec2(0)) {
      Play.Tap(BEFORE_HIM);
      Play.Tick(2);
      place = FullCell();
      UIManager::Instance().ReturnToMainPanel();
      Play.Tick(20);
    }
    const auto press = [&] {
      Send({.What = Kind::PointerDown, .Code = 2, .Position = place});
      Play.Tick(c.Held);
      Send({.What = Kind::PointerUp, .Code = 2, .Position = place});
      Play.Tick(c.Pause);
    };
    for (int i = 0; i < c.Presses; ++i) press();
    EXPECT_EQ(Active(), PanelType::ChestPanel);
    EXPECT_EQ(Play.Carries(ItemId::Stone), carried);
    Play.Tick(10);
    press();
    EXPECT_LT(Play.Carries(ItemId::Stone), carried) << "later it counts";
    UIManager::Instance().ReturnToMainPanel();
  }
}

}  // namespace
}  // namespace Qel::Quarvo
