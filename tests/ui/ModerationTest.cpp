// Moderators look after what others share, with a service that keeps what it is told.
#include <gtest/gtest.h>

#include "content/packs/PlanArchives.h"
#include "engine/platform/Files.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "helpers/values/Constants.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/NoRestApiClient.h"
#include "ui/framework/UIManager.h"
#include "ui/moderation/ModerationOptions.h"

namespace Qel::Quarvo {
namespace {

// Stands for a request that is still under way: IsDone stays false, and the flag tells a test
// whether the screen has cancelled it.
struct PendingCall final : IRESTApiRequest {
  void Cancel() override { IsCancelled = true; }
  bool IsDone() const override { return false; }
  bool IsCancelled = false;
};

// The calls answer through done before they return, so a test can compare right after a press
// without running the game. The edits append to Heard in the order they arrive, and a single
// comparison of that string covers what was sent, in which order, and that nothing else was.
struct ModeratedCatalogue : NoRestApiClient {
  RestRequest RequestSharedWorldInfo(int64_t id, RestAnswer<SharedWorldModerationInfoViewModel> done,
                                     RestFailure) override {
    const auto request = std::make_shared<PendingCall>();
    // A silent catalogue still hands out the request but leaves done uncalled, so the screen keeps
    // waiting. The newer range is listed first on purpose: the screen has to sort them itself.
    if (!IsSilent)
      done(200, {.Worlds = {{.Id = id, .Name = "Hill", .MinVersion = "2.0", .MaxVersion = "2.5"},
                            {.Id = id, .Name = "Hill", .MinVersion = "1.0", .MaxVersion = "2.0"}}});
    // Shared ownership lets the test read IsCancelled after the screen has dropped its own
    // pointer.
    return Last = request;
  }
  RestRequest SharedWorldUpdateName(int64_t id, const std::string& name, RestAnswer<std::string> done,
                                    RestFailure) override {
    Heard += "name " + std::to_string(id) + " " + name + "; ";
    done(200, "");
    return nullptr;
  }
  RestRequest PublishSharedWorld(const PublishSharedWorldEditModel& model, RestAnswer<std::string> done,
                                 RestFailure) override {
    Heard += "publish " + std::to_string(model.SourceWorldId) + " as " + KitloCore::ToString(model.WorldType) +
             " for " + std::to_string(model.TargetWorldId) + " from " + model.MinVersion + "; ";
    done(200, "");
    return nullptr;
  }
  RestRequest DisableSharedWorld(int64_t id, RestAnswer<std::string> done, RestFailure) override {
    Heard += "disable " + std::to_string(id) + "; ";
    done(200, "");
    return nullptr;
  }
  RestRequest PublishFurniture(const PublishFurnitureEditModel& model, RestAnswer<std::string> done,
                               RestFailure) override {
    Heard += "pack from " + model.MinVersion + "; ";
    done(200, "");
    return nullptr;
  }
  std::string Heard;
  bool IsSilent = false;
  std::shared_ptr<PendingCall> Last;
};

class ModerationTest : public testing::Test {
 protected:
  static GameOptions Options() {
    GameOptions options;
    // The client is exchanged in the options because the game takes its services from them while
    // it is built.
    options.Services.Replace("RestApiClient", Service<ModeratedCatalogue>(&IServiceLocator::Services::RestApiClient));
    return options;
  }
  void Show(EditSharedDataMode mode) {
    EditSharedWorldOptions options;
    options.WorldId = 7;
    options.WorldName = "Lake";
    options.EditMode = mode;
    Screens.Show(PanelType::EditSharedWorldPanel, std::move(options));
  }
  // The search starts at whatever panel is active at the moment of the call. That is why "Ok" is
  // found in the question once "Disable" has opened it.
  Engine::ObjectRef Part(const char* name) { return Engine::FindPart(Screens.ActivePanel()->Root(), name); }
  void Type(const char* field, const char* text) { Part(field)->Find<Engine::InputField>()->SetText(text); }
  void Press(const char* button) { Part(button)->Find<Engine::Button>()->Press(); }

  // Game has to stay the first member: the two references below are bound to what it creates. The
  // cast throws std::bad_cast if the locator holds another client.
  TestGame Game{Options()};
  UIManager& Screens = UIManager::Instance();
  ModeratedCatalogue& Online = dynamic_cast<ModeratedCatalogue&>(*Game.Locator().RestApiClient());
};

TEST_F(ModerationTest, AWorldOfTheCatalogueIsRenamedAndTakenAway) {
  Show(EditSharedDataMode::Edit);
  // The ranges come out in ascending order and exclude their upper end, so 2.0 belongs to the
  // second one alone.
  EXPECT_EQ(Part("Versions")->Find<Engine::Label>()->Text(), "[1.0 - 2.0), [2.0 - 2.5)");
  EXPECT_FALSE(Part("Publish")->IsActive());
  // The spaces around the name are cut off before it is sent: Heard gets "name 7 Hills; ".
  Type("EditName/Field/Input", "  Hills ");
  Press("EditName/Save");
  // A slash is refused on the screen itself. The comparison further down shows that no second name
  // reached the service.
  Type("EditName/Field/Input", "a/b");
  Press("EditName/Save");
  EXPECT_TRUE(Part("EditName/Field/Error")->IsActive());
  {
    const Testing::ExpectedLog log("Texture is null!");
    Press("SaveScreenshot");
  }
  Press("Disable");
  EXPECT_EQ(Online.Heard, "name 7 Hills; ") << "he is asked first";
  Press("Ok");
  EXPECT_EQ(Online.Heard, "name 7 Hills; disable 7; ");
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::EditSharedWorldPanel);

  // Without an answer there is nothing to disable yet, so the button stays hidden, and going back
  // has to cancel the waiting request.
  Online.IsSilent = true;
  Show(EditSharedDataMode::Edit);
  EXPECT_FALSE(Part("Disable")->IsActive());
  Screens.RaiseBackClicked();
  EXPECT_TRUE(Online.Last->IsCancelled) << "a late answer must not fill the screen of another world";
}

TEST_F(ModerationTest, AnUploadIsPublishedOnceAllIsKnown) {
  Show(EditSharedDataMode::Create);
  EXPECT_EQ(Part("PublishVersion/Input")->Find<Engine::InputField>()->Text(), Constants::ProtocolVersion);
  // The field starts with the protocol version, so it must be emptied to reach the refusal.
  Type("PublishVersion/Input", "");
  {
    const Testing::ExpectedLog log("Minimal supported version wasn't set!");
    Press("Publish");
  }
  Type("PublishVersion/Input", "1.2");
  // Typing an id is not enough. Until LoadTarget has fetched that world, Publish refuses, and
  // Heard ends up with one entry for three presses.
  Type("TargetId/Input", "12");
  {
    const Testing::ExpectedLog log("Info about target world wasn't loaded!");
    Press("Publish");
  }
  Press("LoadTarget");
  EXPECT_FALSE(Part("Disable")->IsActive()) << "the other one is only looked at";
  Press("Publish");
  EXPECT_EQ(Online.Heard, "publish 7 as EditorsChoice for 12 from 1.2; ");
}

TEST_F(ModerationTest, APackIsPublishedFromAWholeVersionOn) {
  EditFurnitureBundleOptions options;
  options.FurnitureId = 7;
  options.EditMode = EditSharedDataMode::Create;
  Screens.Show(PanelType::EditFurnitureBundlePanel, std::move(options));
  // One part is too few, a letter is no number, five parts are too many, and a part between dots
  // may not be empty.
  for (const char* refused : {"2", "1.x", "1.2.3.4.5", "1..2"}) {
    const Testing::ExpectedLog log("Wrong version format! Should be 'x.y[.z]'");
    Type("PublishVersion/Input", refused);
    Press("Publish");
  }
  // The version is rewritten before it is sent: "02.1" loses its leading zero and gains a third
  // part, giving 2.1.0, while four parts pass unchanged.
  for (const char* fine : {"02.1", "1.2.3.4"}) {
    Type("PublishVersion/Input", fine);
    Press("Publish");
  }
  EXPECT_EQ(Online.Heard, "pack from 2.1.0; pack from 1.2.3.4; ");
}

TEST(PlanArchives, EachVersionHasItsPlansAndOlderOnes) {
  using PlanArchives::CompareVersions;
  // Parts are compared as numbers, so 10 is more than 9, though as text "1.10" would sort before
  // "1.9". A version that merely lacks a last part is the smaller one, even if that part is 0.
  EXPECT_GT(CompareVersions("1.10", "1.9"), 0);
  EXPECT_LT(CompareVersions("1.2", "1.2.0"), 0);
  EXPECT_EQ(CompareVersions("2.0", "2.0"), 0);

  const std::filesystem::path folder = testing::TempDir() + "quarvo_plan_archives";
  for (const char* id : {"1", "2"})
    for (const char* file : {"plan.bp2", "old.bp"}) {
      Engine::Files::CreateFolder(folder / id);
      Engine::Files::WriteText(folder / id / file, "blocks");
    }
  PlanArchives::Build(folder, folder / "zip", {{.Id = 1, .AppVersion = "1.0"}, {.Id = 2, .AppVersion = "1.1"}});
  EXPECT_EQ(Engine::Files::List(folder / "zip"), (std::vector<std::string>{"1.0.zip", "1.1.zip"}));
  // The source files all hold the same text, so the larger archive must carry more of them: 1.1
  // includes the plan of 1.0 too.
  EXPECT_GT(Engine::Files::Size(folder / "zip" / "1.1.zip"), Engine::Files::Size(folder / "zip" / "1.0.zip"));
  // There is no folder for plan 3, which Build reports by throwing.
  EXPECT_THROW(PlanArchives::Build(folder, folder / "zip", {{.Id = 3, .AppVersion = "1.0"}}), std::runtime_error);
}

}  // namespace
}  // namespace Qel::Quarvo
