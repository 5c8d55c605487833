/*
 * Exports an outfit's picture to an in-memory gallery and checks its name, its pixels and the
 * dialogs around it. Export() drives each test: it stores gender and outfit in the settings,
 * starts the export, accepts the dialog and runs the game until the outfits are loaded. What was
 * saved is then read from the Album that the fixture shares with the game's ports. The permission
 * test puts its own port in place before each export and answers the request by hand.
 */
#include "audio/skins/SkinExporter.h"

#include <gtest/gtest.h>

#include <optional>

#include "audio/skins/SkinsManager.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/ports/IGallery.h"
#include "engine/platform/ports/IPermissions.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"

namespace Qel::Quarvo {
namespace {

class Album : public Engine::IGallery {
 public:
  // Name and picture are recorded before IsFull is looked at, so a failed save can still be
  // checked for what it tried to store. The result holds either a path or an error text, and the
  // other stays empty.
  Saved Save(const std::string& name, std::span<const std::byte> png) override {
    Name = name;
    Picture = Engine::Bitmap::Decode(png);
    return IsFull ? Saved{{}, "full"} : Saved{"/album/" + name, {}};
  }
  void Show(const std::filesystem::path& picture) override { Shown = picture; }

  std::string Name;
  std::optional<Engine::Bitmap> Picture;
  std::filesystem::path Shown;
  bool IsFull = false;
};

class Permissions : public Engine::IPermissions {
 public:
  bool Has(const std::string&) const override { return IsGranted; }
  // The callback is kept and not called, which lets a test decide when the player answers.
  void Request(const std::vector<std::string>&, std::function<void(bool)> done) override {
    ++Requests;
    _done = std::move(done);
  }
  // The flag is set before the callback runs, so that a call of Has() from within it already gets
  // the new answer.
  void Answer(bool isGranted) {
    IsGranted = isGranted;
    if (_done) _done(isGranted);
  }

  bool IsGranted = false;
  int Requests = 0;

 private:
  std::function<void(bool)> _done;
};

class SkinExporterTest : public testing::Test {
 protected:
  SkinExporterTest() : Game({}, 0.05f, false, TestGame::Output::Offscreen) {
    Game.App().Ports().Gallery = Pictures;
    Game.Run();
  }
  Engine::ObjectRef Dialog(const char* part) { return Engine::FindPart(Engine::FindByPath("DialogPanel"), part); }
  void PressYes() {
    Dialog("Ok")->Find<Engine::Button>()->Press();
    Game.Run();
  }
  void Export(int gender, int id) {
    Game.Locator().GameSettings()->SetGender(gender);
    Game.Locator().GameSettings()->SetSavedSkinId(gender, id);
    // One step after this call brings up the dialog that PressYes() accepts.
    SkinExporter::SaveSkinToGallery();
    Game.Run();
    PressYes();
    // The girls' list serves as the sign that outfits are loaded, for exports of either gender.
    // The ten steps after it leave time for the save.
    Game.RunUntil([this] { return !Game.Locator().SkinsManager()->SkinDatasGirl.All().empty(); });
    Game.Run(10);
  }

  // Declared before Game, so it exists when the constructor hands it to the ports.
  std::shared_ptr<Album> Pictures = std::make_shared<Album>();
  TestGame Game;
};

TEST_F(SkinExporterTest, TheFigureOfTheCardIsSavedLargeAndShownWhenWished) {
  // Gender 0 gives the prefix W and reads from the girls' list; gender 1 gives M. The outfit's id
  // follows, hence W_7.png.
  Export(0, 7);
  EXPECT_EQ(Pictures->Name, "W_7.png");
  const Engine::Bitmap card = Game.Locator().SkinsManager()->SkinDatasGirl.Get(7).Preview()->Pixels();
  ASSERT_TRUE(Pictures->Picture);
  // The enlargement must be a whole factor without smoothing. With a factor of 4, saved columns 0
  // to 3 all equal column 0 of the card, and column 4 equals column 1.
  const int times = Pictures->Picture->Width() / card.Width();
  EXPECT_GE(times, 4);
  ASSERT_EQ(Pictures->Picture->Height(), card.Height() * times);
  for (int y = 0; y < Pictures->Picture->Height(); ++y)
    for (int x = 0; x < Pictures->Picture->Width(); ++x)
      ASSERT_EQ(Pictures->Picture->At(x, y), card.At(x / times, y / times)) << x << ", " << y;
  EXPECT_NE(Dialog("Message")->Find<Engine::Label>()->Text().find("/album/W_7.png"), std::string::npos);
  // The second Yes answers the dialog that names the saved file, and opens the picture.
  PressYes();
  EXPECT_EQ(Pictures->Shown, "/album/W_7.png");
}

TEST_F(SkinExporterTest, AnUnknownOutfitIsTheFirstAndFailuresAreTold) {
  Testing::ExpectedLog error("full");
  Pictures->IsFull = true;
  // No outfit has the id 99, so the export falls back to 0 and the name becomes M_0.png.
  Export(1, 99);
  EXPECT_EQ(Pictures->Name, "M_0.png");
  PressYes();
  EXPECT_TRUE(Pictures->Shown.empty());
}

TEST_F(SkinExporterTest, ThePlayerIsAskedOnceForHisPermission) {
  // IsGranted is what Has() says at first. IsGrantedNow is the player's answer, and is used just
  // where IsGranted is false.
  struct Case {
    const char* Name;
    bool IsGranted, IsGrantedNow;
    int Requests;
    const char* Saved;
  };
  constexpr Case CASES[] = {{"granted before", true, false, 0, "M_2.png"},
                            {"granted now", false, true, 1, "M_2.png"},
                            {"refused", false, false, 1, ""}};
  for (const Case& c : CASES) {
    // A new object starts each case with no requests. The album is shared by the cases, so its
    // name is cleared too; otherwise "refused" would find M_2.png from the case before.
    const auto permissions = std::make_shared<Permissions>();
    permissions->IsGranted = c.IsGranted;
    Game.App().Ports().Permissions = permissions;
    Pictures->Name.clear();
    Export(1, 2);
    Game.Run(20);  // the player answers the permission dialog after a second
    if (!c.IsGranted) permissions->Answer(c.IsGrantedNow);
    EXPECT_EQ(permissions->Requests, c.Requests) << c.Name;
    // No step is run after Answer(), so a granted export has to save from within the callback.
    EXPECT_EQ(Pictures->Name, c.Saved) << c.Name;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
