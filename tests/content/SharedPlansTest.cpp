// Building plans on their way through the catalogue, the archive with many of them, and what players have unlocked.
#include <gtest/gtest.h>
#include <unistd.h>
#include <zip.h>

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "content/catalogues/SharedBlueprintsController.h"
#include "content/packs/PackControllerBlueprint.h"
#include "content/shared/BlueprintsProgressController.h"
#include "content/transfer/DownloadControllerBase.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/Texture.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/ui/Button.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/EncryptionLib.h"
#include "kitlo/Guid.h"
#include "native/BlockDatas.h"
#include "shell/ports/INetworkContainer.h"
#include "tests/support/TestGame.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/UIManager.h"
#include "ui/moderation/ModerationOptions.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// Makes an archive as moderators do.
void Zip(const fs::path& file, const std::map<std::string, std::string>& entries) {
  // ZIP_CREATE opens a file that is already there and would add to its entries, so an older one
  // goes first. For a symbolic link this removes the link and leaves its target alone.
  fs::remove(file);
  int error = 0;
  zip_t* archive = zip_open(file.c_str(), ZIP_CREATE, &error);
  ASSERT_TRUE(archive);
  // The sources only point into the strings of the map (the last argument 0 leaves ownership with
  // the caller), and libzip reads them when the archive is closed. The map must therefore outlive
  // zip_close, as an argument of this call does.
  for (const auto& [name, content] : entries)
    zip_file_add(archive, name.c_str(), zip_source_buffer(archive, content.data(), content.size(), 0),
                 ZIP_FL_OVERWRITE);
  zip_close(archive);
}

// The plan has a single block, while those of Publish have three, so a test can tell by the number
// of items which of them it got. The bytes come as a string to be zipped, written as a file or
// compared with one.
std::string PlanFile() {  // of the plan 1000: the game reads all plans that it unpacks
  Blueprint plan({BlockDatas::MossStoneBlock}, {}, {1, 1, 1});
  plan.SharedInfo.UniqeId = "1000";
  const std::vector<uint8_t> bytes = BlueprintSerializationExtentions::ToBytes(plan);
  return {bytes.begin(), bytes.end()};
}

// Gives each test a service of its own and, through Begin, one game after the other that talks to
// it. The order of the members matters: Service is built from Folder, and Game goes before the
// service whose address it was given.
class SharedPlans : public testing::Test {
 protected:
  ~SharedPlans() override { fs::remove_all(Folder); }

  // The service runs on, so what was published stays in its catalogue while the next game counts
  // as another player. With a frame of 0 the game runs in real time instead of virtual steps.
  void Begin(float frame = 0.05f) {
    Game.reset();
    Game.emplace(GameOptions{.Server = Service->Address()}, frame);
  }
  // The cast to a reference throws if the container holds some other catalogue, so a test stops
  // here and not at a later null pointer.
  SharedBlueprintsController& Catalogue() {
    return dynamic_cast<SharedBlueprintsController&>(*Game->Locator().Network()->PregeneratedBlueprints());
  }
  // Sends one file as a form and gives the text of the reply. The name told to the service is
  // separate from the path, so a file can arrive under another name. A file that cannot be read is
  // sent as empty content.
  std::string Post(const std::string& folder, const fs::path& file, std::string name) {
    const Engine::Http::FormField fields[] = {
        {.Name = "file", .Value = Engine::Files::ReadText(file).value_or(""), .FileName = std::move(name)},
        {.Name = "folder", .Value = folder}};
    const auto call = Engine::Http::Send(Engine::Http::Form(Service->Address() + "/cgi-bin/upload.cgi", fields));
    Game->RunUntil([&] { return call->IsDone(); });
    return std::string(call->Result().Text());
  }
  // Turns a pair of callbacks into one value: the text on success, the status as decimal digits on
  // failure, such as "403". Both callbacks write to a local variable, which holds because the
  // function does not return before one of them has come.
  std::string Answer(const std::function<void(RestAnswer<std::string>, RestFailure)>& ask) {
    std::optional<std::string> answer;
    ask([&](int64_t, const std::string& text) { answer = text; },
        [&](int64_t status, const ErrorViewModel&) { answer = std::to_string(status); });
    Game->RunUntil([&] { return answer.has_value(); });
    return *answer;
  }
  // Goes the whole way of a moderator: build, save, add a picture, pack, send every part, then ask
  // for publication. The new Guid names both the export folder and the folder on the service, and
  // as RequestId it ties the last call to the files sent before.
  std::string Publish(const std::string& name, int price) {  // a column of three stones
    Blueprint plan(std::vector<BlockData>(3, BlockDatas::MossStoneBlock), {}, {1, 3, 1});
    plan.SetName(name);
    // The packer is handed only the LocalId, not the plan itself, so the plan has to be on disk
    // before.
    EXPECT_TRUE(BlueprintSerializationExtentions::Serialize(plan, false).Success);
    const auto pictures = PathHelper::BlueprintExtraDirectoryPath(plan.Uid(), PathHelper::PathType::Screenshot);
    Engine::Files::CreateFolder(pictures);
    // The picture lies in the screenshot folder of the plan, found by its Uid, and has to be there
    // before packing, which also gives the IconDigest sent below.
    Engine::Files::Write(pictures / "icon.jpg", Engine::Bitmap(64, 48, {200, 90, 10, 255}).EncodeJpeg());
    const std::string request = KitloCore::Guid::NewGuid().ToString();
    const InfoData info = PackControllerBlueprint().PackBlueprint(request, plan.LocalId);
    EXPECT_EQ(info.BlocksCount, 3);
    const fs::path folder = PathHelper::BlueprintsExportPath(request);
    // Each exported file is sent by itself, and each reply has to begin with OK. A picture packed
    // as icon.png goes out under the name icon.jpg.
    for (const std::string& file : Engine::Files::List(folder))
      EXPECT_TRUE(Post(request, folder / file, file == "icon.png" ? "icon.jpg" : file).starts_with("OK"));
    // The result is what the service says, so callers compare it with "published as 1000" or with
    // a status. A price of 0 also sets Free, any other leaves it unset.
    return Answer([&](auto done, auto failed) {
      Game->Locator().RestApiClient()->PublishSharedBlueprint({.RequestId = request,
                                                               .BlueprintName = name,
                                                               .MinVersion = "1.0",
                                                               .IconDigest = info.IconDigest,
                                                               .Size = int32_t(info.Size),
                                                               .BlocksCount = info.BlocksCount,
                                                               .CategoryId = 1,
                                                               .Free = price == 0,
                                                               .Price = price},
                                                              done, failed);
    });
  }
  // Asks for the first page of the houses. A failed request gives an empty list, so an empty
  // result alone does not prove that the catalogue answered.
  SharedBlueprintsController::PlanList List(const std::string& search = {}) {
    std::optional<SharedBlueprintsController::PlanList> found;
    Catalogue().GetList(
        1, 35, {.Category = "Houses", .SearchString = search}, [&](auto plans, int64_t) { found = plans; },
        [&](int64_t) { found.emplace(); });
    Game->RunUntil([&] { return found.has_value(); });
    return *found;
  }

  // The process number keeps test programs that run side by side apart. Tests of one process share
  // the path, which is why the destructor clears it.
  const fs::path Folder = fs::temp_directory_path() / ("quarvo-plans-" + std::to_string(getpid()));
  std::optional<Tools::OnlineService> Service{std::in_place, 0, Folder.string()};
  std::optional<TestGame> Game;
};

TEST_F(SharedPlans, AModeratorPublishesAndOthersBuild) {
  Begin();
  // The service counts its plans from 1000, and the paths and ids further down rely on that.
  EXPECT_EQ(Publish("Tower", 0), "published as 1000");
  EXPECT_EQ(Publish("Mühle", 80), "published as 1001");
  Begin();
  EXPECT_EQ(Publish("Hut", 0), "403");  // another player is no moderator

  const auto plans = List();
  // Only the two accepted plans are listed, and the refused one is not.
  ASSERT_EQ(plans.size(), 2u);
  const Blueprint& tower = *plans[0];
  EXPECT_EQ(tower.Name(), "Tower");
  EXPECT_EQ(tower.GetSolidBlocksCount(), 3);
  // The search ignores case beyond ASCII too: "MÜH" finds "Mühle".
  EXPECT_EQ(List("MÜH").size(), 1u);
  Engine::TexturePtr picture;
  Catalogue().GetIconTexture(tower, 32, [&](Engine::TexturePtr texture) { picture = texture; });
  Game->RunUntil([&] { return picture != nullptr; });

  // Three rounds: the first fills the cache, the second makes a copy of the player's own, the
  // third asks for the cache again although that copy now exists.
  for (const bool caching : {true, false, true}) {
    std::optional<DownloadResult> end;
    Catalogue().Download(tower, caching, [&](DownloadResult result, std::shared_ptr<Blueprint> plan) {
      end = result;
      // A failed download brings no plan, and then the check compares 3 with 3 and passes.
      EXPECT_EQ(plan ? plan->Items.size() : 3, 3u);
    });
    Game->RunUntil([&] { return end.has_value(); });
    // Only the third round is known: in the first there is no copy of one's own yet, and in the
    // second caching is false. So the results are Succeeded, Succeeded, Failed, and the cached
    // plan loaded after the third is still that of the first.
    const bool isKnown = caching && fs::exists(PathHelper::BlueprintPath("1000", false));
    EXPECT_EQ(*end, isKnown ? DownloadResult::Failed : DownloadResult::Succeeded);
    const fs::path folder = PathHelper::BlueprintPath("1000", caching);
    // The version is noted only beside the cached plan, not beside the player's own.
    EXPECT_EQ(fs::exists(PathHelper::GetVersionFilePath(folder)), caching);
    const BlueprintPtr kept = BlueprintHelper::LoadBlueprint(folder, true, caching);
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->Name(), "Tower");
    EXPECT_EQ(kept->Uid(), "1000");
  }

  // A moderator's export fetches even what is up to date, and keeps the parts that arrived, and only those.
  const fs::path cached = PathHelper::BlueprintPath("1000", true), exports = PathHelper::BlueprintsExportPath("export");
  // The broken run comes first, so the good one also shows that a failure does not block what
  // follows.
  for (const bool isDown : {true, false}) {
    Engine::Files::CreateFolder(exports / "1000" / "pak");
    // This file must not survive: a failure removes the whole folder, and after a success the
    // exact list of parts below has no left.map.
    Engine::Files::WriteText(exports / "1000" / "pak" / "left.map", "of an earlier run");
    Service->Fail(isDown
                      ? Tools::OnlineService::Fault{.Kind = Tools::OnlineService::Trouble::Status, .Only = "data1.pak"}
                      : Tools::OnlineService::Fault());
    std::optional<DownloadResult> exported, next;
    const auto tell = [&](DownloadResult result, auto) { exported = result; };
    // Both downloads are started before any frame runs, so the second finds the first still busy.
    Catalogue().Download(tower, true, tell, "export", exports / "1000");
    Catalogue().Download(*plans[1], true, [&](DownloadResult result, auto) { next = result; });
    Game->RunUntil([&] { return exported && next; });  // it waits for the first, however that ends
    EXPECT_EQ(*exported, isDown ? DownloadResult::Failed : DownloadResult::Succeeded);
    EXPECT_EQ(fs::exists(exports / "1000"), !isDown);
    EXPECT_TRUE(BlueprintHelper::LoadBlueprint(cached, true, true)) << "what was there stays";
  }
  EXPECT_EQ(Engine::Files::List(exports / "1000" / "pak"),
            (std::vector<std::string>{"data1.map", "data1.pak", "icon.jpg", "info.json"}));

  std::shared_ptr<Blueprint> unlocked;
  // The plan to expect is the one with a price of 80, not the free Tower, which needs no
  // unlocking.
  Catalogue().UnlockBlueprint("Houses", [&](std::shared_ptr<Blueprint> plan) { unlocked = plan; });
  Game->RunUntil([&] { return unlocked != nullptr; });
  EXPECT_EQ(unlocked->Name(), "Mühle");
}

// The player asks for a plan while its preview is still on its way, and thinks better of it.
TEST_F(SharedPlans, WhatWaitsForThePreviewCanBeCancelled) {
  Begin();
  Publish("Tower", 0);
  Begin(0);  // real time: virtual frames would wait until the downloads are complete
  const auto plans = List();
  ASSERT_EQ(plans.size(), 1u);
  std::optional<DownloadResult> preview, wanted;
  // Late parts keep the preview busy long enough for the second request to meet it.
  Service->Fail({.Kind = Tools::OnlineService::Trouble::Late, .Only = ".pak"});
  Catalogue().Download(*plans[0], true, [&](DownloadResult result, auto) { preview = result; });
  // More than one request for files shows that the preview is really under way before the player
  // asks for the plan itself.
  Game->RunUntil([&] { return Service->Count("GET /files/") > 1; });
  Catalogue().Download(*plans[0], false, [&](DownloadResult result, auto) { wanted = result; });
  // Stopping ends only the request that waits. The running preview has no result at that moment,
  // succeeds later, and no copy of the player's own appears.
  Catalogue().StopDownloading();
  Game->RunUntil([&] { return wanted.has_value(); });
  EXPECT_EQ(*wanted, DownloadResult::Aborted);
  EXPECT_FALSE(preview) << "it goes on";
  Game->RunUntil([&] { return preview.has_value(); });
  EXPECT_EQ(*preview, DownloadResult::Succeeded);
  EXPECT_FALSE(fs::exists(PathHelper::BlueprintPath("1000", false)));
}

TEST_F(SharedPlans, AnArchiveFillsTheCacheOfANewPlayer) {
  Begin();
  Publish("Tower", 0);
  const fs::path zip = Folder / "1.0.zip";
  const std::string plan = PlanFile();
  // Beside a true plan there is an entry that would climb out of the target folder and an empty
  // folder without a plan. The true one has to arrive in spite of both.
  Zip(zip, {{"1000/1000.bp2", plan}, {"../outside", "!"}, {"1001/", ""}});
  // The digest is taken from the very bytes that are sent, and the request names the folder they
  // are sent to, so the call below can refer to both.
  const std::string request = KitloCore::Guid::NewGuid().ToString(),
                    digest = KitloCore::Encryption::GetDigestAsString(*Engine::Files::ReadText(zip));
  EXPECT_TRUE(Post(request, zip, "1.0.zip").starts_with("OK"));
  EXPECT_EQ(Answer([&](auto done, auto failed) {
              Game->Locator().RestApiClient()->UpdateBlueprintsCache(
                  {.RequestId = request, .Caches = {{.Digest = digest, .AppVersion = "1.0"}}}, done, failed);
            }),
            "done");
  Begin();
  const fs::path plans = PathHelper::BlueprintsSavePath(true);
  // The test takes archive.txt as the sign that unpacking is over, and looks at the plans only
  // then.
  Game->RunUntil([&] { return fs::exists(plans / "archive.txt"); });
  EXPECT_EQ(Engine::Files::ReadText(plans / "1000" / "1000.bp2"), plan);
  EXPECT_FALSE(fs::exists(Engine::Paths::Data() / "outside") || fs::exists(plans / "outside"));
  EXPECT_TRUE(Catalogue().CacheInfo().IsUpToDate());
}

TEST_F(SharedPlans, AModeratorMakesTheArchivesOfWhatTheCatalogueHas) {
  Begin();
  Publish("Tower", 0);
  const auto listed = List().at(0);
  const fs::path cached = PathHelper::BlueprintPath("1000", true);  // an old plan that seems to be up to date
  Engine::Files::CreateFolder(cached);
  Engine::Files::WriteText(cached / "1000.bp2", PlanFile());
  // With the version of the listing beside it, the old plan looks current. It has one block and
  // the published one three, so the 3 at the end shows that the archive was made from what the
  // service holds.
  UpdateDataServerVersion(cached, listed->SharedInfo.ServerVersion);

  const fs::path exports = Engine::Paths::Data() / "tmp" / "export";
  const auto before = Engine::Files::List(exports);
  EditSharedBlueprintPanelOptions options;
  options.Blueprint = listed;
  UIManager::Instance().Show(PanelType::EditSharedBlueprintPanel, std::move(options));
  const auto button = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "PublishCache");
  // The button is pressed only once it is active, since the panel does not offer it at once.
  Game->RunUntil([&] { return button->IsActive(); });
  button->Find<Engine::Button>()->Press();
  Game->RunUntil([&] { return Service->Count("POST /api/SharedBlueprintsModeration/UpdateCache") == 1; });
  EXPECT_EQ(Engine::Files::List(exports), before) << "nothing is left of the archives";
  Begin();
  Game->RunUntil([&] { return fs::exists(PathHelper::BlueprintsSavePath(true) / "archive.txt"); });
  const BlueprintPtr kept = BlueprintHelper::LoadBlueprint(PathHelper::BlueprintPath("1000", true), true, true);
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->Items.size(), 3u);
}

TEST_F(SharedPlans, TheArchiveOfTheGameServesUntilTheServiceHasOne) {
  const fs::path real = Engine::Paths::Assets(), assets = Folder / "assets";
  fs::create_directories(assets);
  // Links to everything in the real assets make a folder that can take one more file without
  // touching the real one. If an archive of that name is linked too, Zip removes just the link.
  for (const fs::directory_entry& asset : fs::directory_iterator(real))
    fs::create_symlink(asset.path(), assets / asset.path().filename());
  Zip(assets / "bpcachearchive.zip", {{"1000/1000.bp2", PlanFile()}});
  // This has to come before the game starts, so that it finds the archive of this test.
  Engine::Paths::SetAssets(assets);
  Begin();
  const fs::path plans = PathHelper::BlueprintsSavePath(true);
  Game->RunUntil([&] { return fs::exists(plans / "1000" / "1000.bp2"); });
  EXPECT_EQ(PathHelper::DetectLocal("bpcachearchive")->Digest, Catalogue().CacheInfo().Digest());
  // The plans are usable, but since the service has published no archive, the cache does not count
  // as up to date.
  EXPECT_FALSE(Catalogue().CacheInfo().IsUpToDate());
  // The game ends before the path is put back. The path outlives this test while the folder does
  // not, so without the next line later tests would look for assets in a deleted place.
  Game.reset();
  Engine::Paths::SetAssets(real);
}

TEST(CacheInfo, WhateverIsSetMakesItKnown) {
  CacheInfo info;
  EXPECT_TRUE(info.IsEmpty());
  // The same setters run on an ordinary object and on the shared empty one. The first becomes
  // known, the second ignores them and keeps an empty digest. The cast gives the list its single
  // element type.
  for (ICacheInfo* set : {static_cast<ICacheInfo*>(&info), &CacheInfo::Empty()}) {
    set->SetIsUpToDate(false);
    set->SetDigest("d");
  }
  EXPECT_FALSE(info.IsEmpty());
  EXPECT_TRUE(CacheInfo::Empty().IsEmpty());
  EXPECT_EQ(CacheInfo::Empty().Digest(), "");
}

TEST_F(SharedPlans, AnArchiveThatUnpacksToMuchMoreIsRefused) {
  // No game has begun here, so the test makes sure of the folder itself.
  fs::create_directories(Folder);
  // 40 << 20 is 41,943,040 equal letters, which shrink to a tiny fraction in the archive. The size
  // after unpacking is what has to be refused, with the same exception as a file that is no
  // archive.
  Zip(Folder / "bomb.zip", {{"1/plan.bp2", std::string(40 << 20, 'x')}});
  EXPECT_THROW(UnpackPlans(Folder / "bomb.zip", Folder / "to", ""), std::runtime_error);
  Engine::Files::WriteText(Folder / "none.zip", "no archive");
  EXPECT_THROW(UnpackPlans(Folder / "none.zip", Folder / "to", ""), std::runtime_error);
}

TEST_F(SharedPlans, WhatWasBuiltUnlocksPlacesInCategories) {
  Begin();
  BlueprintsProgressController progress(Game->Locator());
  auto& base = static_cast<ProgressControllerBase&>(progress);
  // Places and categories pair up by position: 10 goes to houses, 05 to farms.
  base.UpdateProgress("10 05", "Houses farms");
  base.UpdateProgress("03", "houses");  // progress never goes back
  struct Case {
    const char *Places, *Categories;
    bool IsUnlocked;
  };
  // Places compare as text: "09" comes before "10" and is open, while "9" comes after it and is
  // not. With several pairs one is enough: 11 is beyond the houses, but 05 is reached in the
  // farms. A category without progress, or none at all, stays closed.
  const Case cases[] = {{"10", "HOUSES", true}, {"11", "Houses", false},         {"9", "Houses", false},
                        {"09", "Houses", true}, {"11 05", "Houses Farms", true}, {"01", "Castles", false},
                        {"01", "", false}};
  for (const Case& c : cases)
    EXPECT_EQ(base.CheckProgress(c.Places, c.Categories), c.IsUnlocked) << c.Places << " in " << c.Categories;
  EXPECT_TRUE(progress.CheckProgress(ClientSharedBlueprintInfo()));  // plans of one's own are always free

  // The locator only borrows this local object, and the game outlives the test body, so the
  // pointer is taken back at the end.
  Game->Locator().All().BlueprintsProgressController = &progress;
  for (const char* place : {"10", "11"}) {
    Blueprint plan;
    plan.SharedInfo.UniqeId = "1000";
    plan.SharedInfo.Category = "Houses";
    plan.SharedInfo.CategorySortingIndex = place;
    // Place 10 is reached and costs nothing, 11 is not and has to be bought. The std::string makes
    // this a comparison of text and not of pointers.
    EXPECT_EQ(plan.NeedToBuy(Game->Locator()), place == std::string("11")) << place;
  }
  Game->Locator().All().BlueprintsProgressController = nullptr;
}

}  // namespace
}  // namespace Qel::Quarvo
