// A world and what was built in it are there again, loading can be cancelled, and the editor changes how one plays.
#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "kitlo/records/NetRecords.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Engine::Toggle;
using Utils = PlayTestUtils;

// Without a game type a world of either kind will do. The name is compared in its pure form, as
// the helper takes it from the world's data.
bool IsWorldInList(const std::string& worldName, std::optional<GameType> gameType = {}) {
  const auto worlds = Services().DataCache()->GetGameDatas([&](const GameData& game) {
    return (!gameType || game.WorldData.GameType == *gameType) &&
           PureWorldNameHelper::GetPureWorldName(game.WorldData) == worldName;
  });
  return !worlds.empty();
}

class WorldSaveTest final : public PlayTestBase {
 public:
  // Builds a block, leaves, enters again by the quick start and looks for the block. The planks
  // are kept to the end because their id is what the block is compared with.
  void Creative() {
    const char* name = "CreativeSaveTest";
    ClientPlayerController& player = EnterNewWorld(0, 666, name);
    const ItemPtr planks = ItemSet::GetItemClone(ItemId::Wooden_Planks, 0);
    Utils::BuildBlock(player, GetBuildPosition(), planks);
    LeaveWorld({});
    Assert::IsTrue(IsWorldInList(name), "The world is not in the list");
    WaitForPlayScreen({});
    QuickStart({}, true);
    Utils::WaitForWorldLoaded({});
    Assert::AreEqual(planks->ItemId, BlockAt(GetBuildPosition()).ItemId(), "What was built is gone");
    LeaveWorld({});
    CancelLoading();
  }

 private:
  // Worked out anew from where he stands at each call. The check after loading therefore also
  // needs him back in the cell that he left; otherwise it looks at another place.
  static Vector3i GetBuildPosition() { return Utils::Player().CurrentPosWorld() + Vector3i(2, 0, 2); }

  // Must start outside a world, on the way to the play screen. It begins to load the world again
  // and passes when the cancel button leads back to that screen.
  static void CancelLoading() {
    WaitForPlayScreen({});
    QuickStart({}, true);
    Utils::WaitForActiveAndClick<Button>({}, Paths::LOADING_CANCEL, 1);
    WaitForPlayScreen({});
  }
};

// Both tests change the type in the editor, close it, and then ask the stored world data, not the
// screen, for the new type.
class WorldTypeChangeTest final : public PlayTestBase {
 public:
  void CreativeToSurvival() {
    const char* name = "CreativeToSurvival";
    EnterNewWorld(0, 666, name);
    LeaveWorld({});
    OpenWorldEditor(true);
    Utils::WaitForActiveAndClick<Toggle>({}, Paths::SURVIVAL_TAB);
    CloseEditor();
    Assert::IsTrue(IsWorldInList(name, GameType::Survival), "The world has not become one for survival");
  }

  void SurvivalToCreative() {
    const char* name = "SurvivalToCreative";
    EnterNewWorld(1, 666, name);
    // Done before leaving, while the HUD and the inventory of the world can still be reached.
    FinishFirstQuest();
    LeaveWorld({});
    OpenWorldEditor(false);
    Utils::Sleep({}, 1);
    Utils::WaitForActiveAndClick<Toggle>({}, Paths::CREATIVE_TAB);
    // This direction has to be confirmed in a dialog; the way from creative to survival goes on
    // without one.
    Utils::WaitForActiveAndClick<Button>({}, Paths::DIALOG_OK);
    Utils::Sleep({}, 1);
    CloseEditor();
    Assert::IsTrue(IsWorldInList(name, GameType::Creative), "The world has not become a creative one");
  }

 private:
  // The flag picks the list by the type the world has before the change. The edit button belongs
  // to the first world there, so the world just made has to be at the top.
  static void OpenWorldEditor(bool isCreative) {
    WaitForPlayScreen({});
    OpenWorldList({}, isCreative);
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD_EDIT);
    Utils::WaitForActive({}, Paths::WORLD_SETTINGS);
  }
  static void CloseEditor() {
    Utils::ClickAndSleep<Button>({}, Paths::WORLD_SETTINGS_BACK, 0.5);
    // The callers check the world list next, so this waits until the editor has really gone.
    Utils::WaitForDeactive({}, Paths::WORLD_SETTINGS);
  }
};

}  // namespace

Suite WorldSaveSuite() { return MakeSuite<WorldSaveTest>("WorldSaveTest", {{"Creative", &WorldSaveTest::Creative}}); }
// Ties each name to its method; a new test of the class has to be added to this list to belong to
// the suite.
Suite WorldTypeChangeSuite() {
  using S = WorldTypeChangeTest;
  return MakeSuite<S>("WorldTypeChangeTest",
                      {{"CreativeToSurvival", &S::CreativeToSurvival}, {"SurvivalToCreative", &S::SurvivalToCreative}});
}

}  // namespace Qel::Quarvo::PlayTests
