// Long lists of worlds, plans and furniture packs, from which somebody deletes one thing and then goes on pressing.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <functional>

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "content/catalogues/FurnitureBundleManager.h"
#include "content/catalogues/FurnitureHelper.h"
#include "engine/assets/Bitmap.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/RecyclingGrid.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/Guid.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/ports/ISaveManager.h"
#include "shell/records/ServiceRequests.h"
#include "tests/ui/Hands.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {
namespace {

constexpr int COUNT = 30, COLUMNS = 4;

using Names = std::vector<std::string>;

// Adding 100 gives each number three digits, so names sort like numbers. Without it "Thing 9"
// would come after "Thing 10".
std::string NameOf(int number) { return "Thing " + std::to_string(number + 100); }

// Each test gives higher numbers a later time, so names in descending order match a list that
// starts with the newest.
Names NewestFirst(Names names) {
  std::ranges::sort(names, std::greater());
  return names;
}

class TidyingUp : public testing::Test {
 protected:
  static PanelType Active() { return UIManager::Instance().ActivePanel()->Type(); }
  static Engine::ObjectRef Part(std::string_view name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  }
  // Needs an active panel with a part called Grid. Loops that may run on another page ask for
  // Part("Grid") first.
  static Engine::RecyclingGrid& Grid() { return *Part("Grid")->Find<Engine::RecyclingGrid>(); }
  static Engine::ObjectRef InCell(int index, std::string_view name) {
    return Engine::FindPart(Grid().CellAt(index), name);
  }
  // Gives the name of the node on which the mark sits, or "nothing" while there is no mark or it
  // is hidden.
  static std::string Marked() {
    const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
    return mark && mark->IsActiveInTree() ? mark->Parent()->Name : "nothing";
  }
  void Press(Vec2 place, Kind down, Kind up) {
    // Two frames follow each event, so a press takes four frames, or 0.2 s.
    for (const Kind what : {down, up}) {
      Game.App().Window()->Received.Raise({.What = what, .Id = 1, .Position = place});
      Game.Run(2);
    }
  }
  void WaitForList() {
    const auto isFilled = [] { return Part("Grid") && Grid().Count() > 0; };
    for (int frame = 0; frame < 200 && !isFilled(); ++frame) Game.Run();
    // Thrown after 200 frames, or 10 s, because all further steps would look for cells in a grid
    // that is missing or empty.
    if (!isFilled()) throw std::runtime_error("There is no list, but " + ToString(Active()));
    Game.Run(10);
  }
  void GoBackToList() {  // whoever presses blindly ends anywhere
    for (int page = 0; page < 5 && !Part("Grid"); ++page) {
      UIManager::Instance().RaiseBackClicked();
      Game.Run(10);
    }
  }
  // Scrolls to the middle of the list, and gives the entry in the third column of the first row there.
  int GoToMiddle() {
    WaitForList();
    // Whole-number division rounds down to the start of a row: 30 entries give 7, then 3, then 12,
    // so the entry is 14. With 24 to 31 entries the result is the same, so a few deletions do not
    // move it.
    const int first = Grid().Count() / COLUMNS / 2 * COLUMNS;
    Grid().RefillFrom(first);  // its rows stand where they do at the top of the list
    Game.Run(10);
    return first + 2;
  }

  // Deletes an entry by buttons of which the first lies in its cell, then presses three times more at the same places.
  // `all`: names of what is left, in the order of the list.
  void PressOnAndOn(const std::vector<const char*>& buttons, const std::function<Names()>& all) {
    struct Case {
      const char* Name;
      Kind Down, Up;
      int Pause;  // frames of 0.05 s
    };
    // The pauses are 14 frames, or 0.7 s, and 30 frames, or 1.5 s, each on top of the press
    // itself.
    constexpr Case CASES[] = {{"a quick mouse", Kind::PointerDown, Kind::PointerUp, 14},
                              {"a calm finger", Kind::TouchDown, Kind::TouchUp, 30}};
    for (const auto& [name, down, up, pause] : CASES) {
      SCOPED_TRACE(name);
      const int entry = GoToMiddle();
      const Names before = all();
      std::vector<Vec2> places;
      for (const char* button : buttons) {
        // Only the first button is looked up in the cell. The others belong to whatever panel the
        // press before them has opened.
        const Engine::ObjectRef part = places.empty() ? InCell(entry, button) : Part(button);
        // The place is kept, not the button, so that the later rounds press the same pixels
        // whatever lies there by then.
        places.push_back(Engine::RectNode::Of(*part).PixelRect().Center());
        Press(places.back(), down, up);
        Game.Run(pause);
      }
      WaitForList();
      for (int again = 0; again < 3; ++again)
        for (const Vec2 place : places) {
          Press(place, down, up);
          Game.Run(pause);
        }
      Names expected = before;
      const Names left = all();
      // The blind rounds may delete more, but the list closes up, so only neighbours may follow.
      // If entry is 14 and three are gone, they have to be 14, 15 and 16.
      const size_t gone = before.size() - left.size();
      EXPECT_GE(gone, 1u);
      expected.erase(expected.begin() + entry, expected.begin() + entry + int(gone));
      EXPECT_EQ(left, expected) << "nothing goes that does not follow the first one";

      GoBackToList();
      // GoToMiddle runs before the cell is looked up, so the place is measured after scrolling.
      // Only the first button's place is pressed from here on, and never the one that confirms.
      const Vec2 bin = Engine::RectNode::Of(*InCell(GoToMiddle(), buttons.front())).PixelRect().Center();
      for (int press = 0; press < 5; ++press) {
        Press(bin, down, up);
        Game.Run(pause);
      }
      EXPECT_EQ(all(), left) << "nobody has read the question";
      GoBackToList();
    }
  }

  // Deletes an entry with keys or a pad. The mark then stands on the next one, and each page and question begins anew.
  void DeleteByMark(const std::vector<const char*>& buttons, const char* first, const std::function<Names()>& all) {
    Keys keys(Game);
    Pad pad(Game);
    // The casts give both pointers one type, without which the list in braces could not be
    // deduced.
    for (Hand* hand : {static_cast<Hand*>(&keys), static_cast<Hand*>(&pad)}) {
      SCOPED_TRACE(hand == &keys ? "keys" : "pad");
      const int entry = GoToMiddle();
      Names expected = all();
      for (const char* button : buttons) {
        // Compares pointers, not text. That is enough, because front() is the very element with
        // which the loop begins.
        hand->Press(button == buttons.front() ? InCell(entry, button) : Part(button));
        Game.Run(14);
      }
      WaitForList();
      expected.erase(expected.begin() + entry);
      EXPECT_EQ(all(), expected);
      const Engine::ObjectRef mark = Engine::FindByPath("KeyMark(Clone)");
      EXPECT_EQ(Marked(), buttons.front());
      // The entry after the deleted one has moved up into its place, so the mark is expected at
      // the same index as before.
      EXPECT_EQ(Grid().IndexOf(mark), entry);
      hand->Press(mark->Parent());
      Game.Run(14);
      // The page or question starts with its mark on this button, not where the mark stood when
      // the last one was closed.
      EXPECT_EQ(Marked(), first);
      hand->GoBack();
      Game.Run(14);
      EXPECT_EQ(Grid().IndexOf(mark), entry);
    }
  }

  TestGame Game{{}, 0.05f, false, TestGame::Output::Offscreen};
};

TEST_F(TidyingUp, Worlds) {
  for (int id = 1; id <= COUNT; ++id) {
    const std::shared_ptr<GameData> world = TestGame::NewWorld();
    world->WorldData.WorldId = id;
    world->WorldData.WorldName = NameOf(id) + "$" + std::to_string(id);
    // The time rises with the id, so world 30 is the newest. Its stored name ends in "$30", which
    // is why the names below are compared in their pure form.
    world->WorldData.LastTimePlayed = id;
    world->WorldData.IsNew = false;
    Game.Locator().SaveManager()->SerializeWorld(*world);
  }
  const auto all = [&] {
    Names names;
    for (const auto& world : Game.Locator().DataCache()->GetGameDatas())
      names.push_back(PureWorldNameHelper::GetPureWorldName(world->WorldData));
    return NewestFirst(std::move(names));
  };
  WorldsPanelOptions list;
  list.WorldType = {GameType::Creative};
  UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(list));
  PressOnAndOn({"Edit", "Delete", "Ok"}, all);
  // Goes on with the worlds that are left. If each of the 2 x 4 rounds before had deleted one,
  // there would still be 22, and the entry would be 10.
  DeleteByMark({"Edit", "Delete", "Ok"}, "Play", all);
}

TEST_F(TidyingUp, Plans) {
  Game.Enter();
  for (int number = 1; number <= COUNT; ++number) {
    Blueprint plan({BlockData(ItemId::Stone, 0)}, {}, {1, 1, 1});
    plan.SetName(NameOf(number));
    BlueprintSerializationExtentions::Serialize(plan, false);
    const auto file = BlueprintHelper::GetOrCreateBlueprintFilePath(plan.Uid(), true, false);
    // The files are written within moments of each other, so their times are set apart by hand:
    // plan 30 gets the present and plan 1 lies 29 seconds back.
    std::filesystem::last_write_time(
        *file, std::filesystem::file_time_type::clock::now() - std::chrono::seconds(COUNT - number));
  }
  const auto all = [] {
    Names names;
    for (const auto& [id, plan] : BlueprintHelper::GetBlueprints(true)) names.push_back(plan->Name());
    return NewestFirst(std::move(names));
  };
  const SharedEditModel own{.Category = BlueprintsBannersPanel::LocalCategory},
      found{.Category = BlueprintsBannersPanel::SearchCategory, .SearchString = "Thing"};
  // Each name contains "Thing", so the search finds whatever the first pass has left. That is at
  // most 26 plans, as each of its four deletions takes at least one.
  for (const SharedEditModel& list : {own, found}) {
    SCOPED_TRACE(list.Category);
    UIManager::Instance().Show(PanelType::BlueprintsBannersPanel, ValueOptions(list));
    PressOnAndOn({"Delete", "Ok"}, all);
    DeleteByMark({"Delete", "Ok"}, "Cancel", all);
  }
}

TEST_F(TidyingUp, FurniturePacks) {
  Game.Enter();
  for (int number = 1; number <= COUNT; ++number) {
    // Works on a copy, so the loaded pack keeps its own values. Each copy then gets a token, a
    // name and a time of its own.
    FurnitureBundle pack = FurnitureBundleManager::LoadBundle("Rooms")->Copy();
    pack.LocalToken = KitloCore::Guid::NewGuid().ToString();
    pack.Name = NameOf(number);
    pack.CreationTime = number;
    pack.Texture = std::make_shared<Engine::Bitmap>(8, 8);
    FurnitureBundleManager::SaveBundle(pack);
  }
  const auto all = [] {
    Names names;
    for (const auto& [token, pack] : Furniture::FurnitureHelper::GetFurniture(true)) names.push_back(pack->Name);
    return NewestFirst(std::move(names));
  };
  UIManager::Instance().Show(PanelType::FurnitureBannersPanel,
                             ValueOptions(SharedEditModel{.Category = FurnitureBannersPanel::LocalCategory}));
  PressOnAndOn({"Delete", "Ok"}, all);
  DeleteByMark({"Delete", "Ok"}, "Cancel", all);
}

}  // namespace
}  // namespace Qel::Quarvo
