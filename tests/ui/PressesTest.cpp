// Impatient and slow hands: a press belongs to what the player saw when he pressed.
#include <gtest/gtest.h>

#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/ui/Button.h"
#include "engine/ui/RectNode.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"
#include "ui/items/BaseItemViewer.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec2;
using Kind = Engine::RawEvent::Kind;

// Raises raw mouse and touch events at the window and counts frames between them, to see that
// hurried presses do not act on a screen that has just come up under them. The chest test opens a
// chest with a burst of presses, compares the stones carried before and after, then lets one later
// press count. The menu test compares the screen reached by one press of a button with the one
// reached by ten. Both go back to the main panel between rounds, because all screens hang on the
// one UIManager.
PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }

struct HastyPlayer : testing::Test {
  static constexpr Vector3i BEFORE_HIM = TestPlay::START + Vector3i(0, 1, 2);

  HastyPlayer() {
    Play.EndTasks();
    Play.Stand(TestPlay::START);
    Play.Tick(20);
  }
  void Send(Engine::RawEvent event) { Play.Game().App().Window()->Received.Raise(event); }

  // The search starts from (0, 0), so a full cell must lie nearer to the middle than that point.
  // If none does, (0, 0) comes back, which the chest test takes as not yet found.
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
    bool IsMouse;
    int Presses, Held, Pause;  // frames of 0.05 s
  };
  // At 0.05 s a frame, "two of a second" holds each press for 20 frames, which is 1 s, and "ten
  // clicks" takes 10 * (1 + 2) = 30 frames, or 1.5 s.
  constexpr Case CASES[] = {{"three clicks", true, 3, 2, 2},     {"two slow clicks", true, 2, 4, 3},
                            {"two of a second", true, 2, 20, 3}, {"ten clicks", true, 10, 1, 2},
                            {"ten taps", false, 10, 2, 2},       {"slow taps", false, 3, 4, 4}};
  Play.Set(BEFORE_HIM, ItemId::Chest);
  Vec2 place(0);  // of a full cell, near the middle: there the pointer comes back
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    // Filled to the last slot in every case, so the cell under the pointer holds stone and a stray
    // press would have something to move.
    Play.Player().Backpack()->Clear(false);
    while (Play.Player().Backpack()->FreeSlots() > 0) Play.Give(ItemId::Stone, 64);
    const int carried = Play.Carries(ItemId::Stone);
    Play.Aim(ToV3(BEFORE_HIM));
    Play.Tick(20);
    // Done until a cell is known: a single tap opens the chest just to read where its cells lie.
    // The 20 frames after closing keep that tap apart from the presses that are tested.
    if (place == Vec2(0)) {
      Play.Tap(BEFORE_HIM);
      Play.Tick(2);
      place = FullCell();
      UIManager::Instance().ReturnToMainPanel();
      Play.Tick(20);
    }
    // Both the burst and the later press go through here, so nothing but the time before them
    // tells them apart.
    const auto press = [&] {
      const Kind down = c.IsMouse ? Kind::PointerDown : Kind::TouchDown,
                 up = c.IsMouse ? Kind::PointerUp : Kind::TouchUp;
      Send({.What = down, .Code = 2, .Id = 1, .Position = place});
      Play.Tick(c.Held);
      Send({.What = up, .Code = 2, .Id = 1, .Position = place});
      Play.Tick(c.Pause);
    };
    for (int i = 0; i < c.Presses; ++i) press();
    EXPECT_EQ(Active(), PanelType::ChestPanel);
    EXPECT_EQ(Play.Carries(ItemId::Stone), carried);
    Play.Tick(10);
    press();
    // Without this the test would also pass if presses at this place reached no cell at all.
    EXPECT_LT(Play.Carries(ItemId::Stone), carried) << "later it counts";
    UIManager::Instance().ReturnToMainPanel();
  }
}

// He has a world of each kind: without any, the first press would make one.
TEST(ImpatientPlayer, EndsWhereHisFirstPressLeads) {
  TestGame game({}, 0.05f, false, TestGame::Output::Offscreen);
  for (const KitloCore::GameType type : {KitloCore::GameType::Survival, KitloCore::GameType::Creative}) {
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = type;
    world->WorldData.WorldId = int(type) + 1;
    world->WorldData.WorldName = "Home$" + std::to_string(world->WorldData.WorldId);
    game.Enter(world);
    game.RunUntil([&] { return game.Locator().World()->IsWorldBuilded(); });
    game.Leave();
  }
  PrefsManager::I().FirstEnter.Set(true);
  UIManager& screens = UIManager::Instance();
  const auto send = [&](Engine::RawEvent event, int frames) {
    game.App().Window()->Received.Raise(event);
    game.Run(frames);
  };
  for (const PanelType menu :
       {PanelType::GameModePanel, PanelType::SingleplayerModePanel, PanelType::MultiplayerModePanel}) {
    // Buttons are looked up anew after each opening, since a press may have led to another screen;
    // callers rely on their order staying the same.
    const auto open = [&] {
      screens.ReturnToMainPanel();
      if (menu != PanelType::GameModePanel) screens.Show(menu);
      game.Run(20);
      std::vector<Engine::Ref<Engine::Button>> buttons;
      for (const auto& button : screens.ActivePanel()->Root()->FindAll<Engine::Button>(false))
        if (button->IsActive() && button->IsInteractable()) buttons.push_back(button);
      return buttons;
    };
    for (size_t i = 0; i < open().size(); ++i)
      for (const bool isMouse : {true, false}) {
        PanelType led[2];
        std::string name;
        for (const int presses : {1, 10}) {
          const auto button = open()[i];
          name = button->Object().Name;
          const Vec2 place = Engine::RectNode::Of(button->Object()).PixelRect().Center();
          // A press lasts 2 + 1 frames, so ten of them go on for 30 frames, well after the first
          // may have changed the screen.
          for (int press = 0; press < presses; ++press) {
            send({.What = isMouse ? Kind::PointerDown : Kind::TouchDown, .Id = 1, .Position = place}, 2);
            send({.What = isMouse ? Kind::PointerUp : Kind::TouchUp, .Id = 1, .Position = place}, 1);
          }
          game.Run(20);
          // Index 0 is for one press, 1 for ten. Active() needs a panel, so its absence is noted
          // as None.
          led[presses > 1] = screens.ActivePanel() ? Active() : PanelType::None;
        }
        EXPECT_EQ(ToString(led[0]), ToString(led[1])) << name << (isMouse ? " by mouse" : " by finger");
      }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
