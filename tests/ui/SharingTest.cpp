// A world is shared from the menu, and from within it.
#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/ILoadingScreen.h"
#include "tests/support/TestGame.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// Members are built in the order they are declared: the service is given the folder's path, and
// the game the service's address, so Folder, Service and Game must keep this order.
class SharingScreens : public testing::Test {
 protected:
  // Both tests take the first listed world with at(0), so a game is entered and left before either
  // of them starts.
  SharingScreens() {
    Game.Enter();
    Game.Leave();
  }
  ~SharingScreens() override { fs::remove_all(Folder); }

  static Panel& Shown(PanelType type) { return *UIManager::Instance().GetPanel(type); }
  static void Press(PanelType screen, const char* button) {
    Engine::FindPart(Shown(screen).Root(), button)->Find<Engine::Button>()->Press();
  }
  // Goes through a whole edit, from focus to its end. FromTheMenu does these steps by hand at its
  // close, leaving out EndEdit to look at the screen in the middle of an edit.
  static void Type(PanelType screen, const std::string& name) {
    Engine::Ref<Engine::InputField> field;
    Engine::Bind(Shown(screen).Root(), "Name/Input", field);
    field->Focus();
    field->SetText(name);
    field->EndEdit();
  }
  // The first five steps give a press time to register its work. Without them Pending() could
  // still be 0 and the wait would end at once. The last sixty let the screens settle after the
  // work is done.
  void Wait() {
    Game.Run(5);
    Game.RunUntil([this] { return Game.Locator().LoadingScreen()->Pending() == 0; });
    Game.Run(60);
  }
  // Counts the request that completes an upload, so one that breaks off halfway adds nothing.
  int Shared() const { return Service.Count("POST /api/UploadSharedWorld/Complete"); }

  // The process id keeps test processes that run at the same time out of each other's folder.
  const fs::path Folder = fs::temp_directory_path() / ("quarvo-sharing-" + std::to_string(getpid()));
  Tools::OnlineService Service{0, Folder.string()};
  TestGame Game{GameOptions{.Server = Service.Address()}};
};

TEST_F(SharingScreens, FromTheMenu) {
  constexpr PanelType SCREEN = PanelType::ShareWorldFromMenuPanel;
  const auto world = Game.Locator().DataCache()->GetGameDatas().at(0);
  const auto pictures = PathHelper::WorldExtraDirectoryPath(1, PathHelper::PathType::Screenshot);
  // The first attempt needs a world without a picture, whatever entering the game has left there.
  Engine::Files::DeleteTree(pictures);
  auto open = [&] {
    UIManager::Instance().Show(SCREEN, std::make_shared<ValueOptions<std::shared_ptr<GameData>>>(world));
    Game.Run(10);
  };
  open();
  Press(SCREEN, "Share");
  Wait();
  EXPECT_EQ(Service.Count("POST /api/UploadSharedWorld"), 0);  // a world without a picture is refused
  UIManager::Instance().RaiseBackClicked();

  Engine::Files::CreateFolder(pictures);
  Engine::Files::Write(pictures / "icon.jpg", Engine::Bitmap(64, 48, {200, 90, 10, 255}).EncodeJpeg());
  open();
  // The blanks around the name are dropped, and the stored name gets "$1" after it: " Harbour "
  // becomes "Harbour$1".
  Type(SCREEN, " Harbour ");
  Press(SCREEN, "Share");
  Wait();
  EXPECT_EQ(Shared(), 1);
  // Read again from the cache, so that the check is on what is listed now and not on the object
  // taken before the share.
  const auto listed = Game.Locator().DataCache()->GetGameDatas().at(0);
  EXPECT_EQ(listed->WorldData.WorldName, "Harbour$1");

  // A slash makes the name unusable, which shows the error but does not stop the upload: the count
  // goes from 1 to 2.
  Type(SCREEN, "a/b");
  Press(SCREEN, "Share");
  Wait();
  Engine::ObjectRef error;
  Engine::Bind(Shown(SCREEN).Root(), "Name/Error", error);
  EXPECT_TRUE(error->IsActive());
  EXPECT_EQ(Shared(), 2);  // the world keeps its old name

  Engine::Ref<Engine::InputField> field;
  Engine::Bind(Shown(SCREEN).Root(), "Name/Input", field);
  // There is no EndEdit here: the error has to be gone while the name is still being edited.
  field->Focus();
  field->SetText("Bay");
  EXPECT_FALSE(error->IsActive()) << "the button must not move when he reaches for it";
}

TEST_F(SharingScreens, FromTheGameWhoseClockGoesOnHoweverItEnds) {
  constexpr PanelType SCREEN = PanelType::ShareWorldFromGamePanel;
  // The copy gives the game an object of its own, apart from the entry in the cache.
  const auto world = std::make_shared<GameData>(Game.Locator().DataCache()->GetGameDatas().at(0)->Copy());
  Game.Enter(world);
  Game.Run(60);
  auto open = [&] {
    UIManager::Instance().Show(PanelType::GameMenuPanel);
    Game.Run(3);
    Press(PanelType::GameMenuPanel, "Share");
    Game.Run(10);
    // ASSERT_TRUE needs a function that returns void; when it fails it ends this lambda, not the
    // test.
    ASSERT_TRUE(Shown(SCREEN).IsOpen());
  };
  open();
  // The trouble strikes the upload of the first share. The second press is expected to succeed
  // with nothing withdrawn here and the name not typed again.
  Service.Fail({.Kind = Tools::OnlineService::Trouble::Garbage, .Only = "upload.cgi"});
  Type(SCREEN, "Harbour");
  Press(SCREEN, "Share");
  Wait();
  EXPECT_EQ(Shared(), 0);
  EXPECT_TRUE(Shown(SCREEN).IsOpen());
  // The clock has to run even though the panel is still open after the failure.
  EXPECT_FALSE(Game.Locator().VantorEvents()->Paused());

  Press(SCREEN, "Share");
  Wait();
  EXPECT_EQ(Shared(), 1);
  EXPECT_FALSE(Shown(SCREEN).IsOpen() || Shown(PanelType::GameMenuPanel).IsOpen());
  EXPECT_FALSE(Game.Locator().VantorEvents()->Paused());
  EXPECT_EQ(PureWorldNameHelper::GetPureWorldName(Game.Locator().GameData()->WorldData), "Harbour");
}

}  // namespace
}  // namespace Qel::Quarvo
