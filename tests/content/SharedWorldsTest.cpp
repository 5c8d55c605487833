// Worlds on their way from one player to another, through a service that keeps files.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

#include "content/catalogues/SharedWorldsController.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/LoadingScreenPanel.h"
#include "ui/menu/MenuWorlds.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
using Tools::OnlineService;
using Trouble = OnlineService::Trouble;

// Each test has a service that keeps its files in Folder and games that come and go around it.
// Service is built from Folder and so is declared after it, and Game comes last, to be destroyed
// first.
class SharedWorlds : public testing::Test {
 protected:
  // Runs while the members are being initialised, before the service exists, and clears what an
  // earlier run with the same process number may have left. The service thus starts without
  // worlds.
  static fs::path ServiceFolder() {
    const fs::path folder = fs::temp_directory_path() / ("quarvo-service-" + std::to_string(getpid()));
    fs::remove_all(folder);
    return folder;
  }
  ~SharedWorlds() override { fs::remove_all(Folder); }

  // The address is read anew each time, so after a restart of the service on another port a test
  // has to call this before the game can reach it. Worlds that were uploaded stay with the
  // service.
  void Begin(float frame = 0.05f) {  // starts the game of a new player
    Game.reset();
    Game.emplace(GameOptions{.Server = Service->Address()}, frame);
  }
  PregeneratedWorldsController& Catalogue() { return *Game->Locator().Network()->PregeneratedWorlds(); }
  ILoadingScreen& Screen() { return *Game->Locator().LoadingScreen(); }

  // Entering and leaving makes the game save the world, and files are then added to its folder.
  // The number 1 is that of the first world of a new player, so this belongs right after Begin.
  std::shared_ptr<GameData> MakeWorld(bool hasPicture = true) {
    const auto world = TestGame::NewWorld();
    Game->Enter(world);
    Game->Leave();
    const fs::path folder = PathHelper::WorldPath({}, 1);
    Engine::Files::DeleteTree(folder / "screenshots");  // the picture that was taken on leaving
    Engine::Files::CreateFolder(folder / "screenshots");
    Engine::Files::CreateFolder(folder / "furniture");
    Engine::Files::WriteText(folder / "furniture" / "model", "a chair");
    // The character at index 7 differs in the three names, so the files hold 100,000 times '0',
    // '1' and '3' and cannot be mistaken for each other.
    for (const char* column : {"c.1600.0.scs", "c.1600.16.scs", "c.1600.32.scs"})  // more than one part holds
      Engine::Files::WriteText(folder / column, std::string(100'000, column[7]));
    if (hasPicture)
      Engine::Files::Write(folder / "screenshots" / "icon.png", Engine::Bitmap(64, 48, {200, 90, 10, 255}).EncodePng());
    return world;
  }
  // Success adds the name of a phase and a blank, an end adds " stopped" or " failed". An upload
  // that breaks while sending the world reads "Initial UploadingWorld failed". Repeated reports of
  // one phase count once.
  std::string Upload(const std::shared_ptr<GameData>& world) {  // gives the phases and how each ended
    std::string phases;
    bool isOver = false;
    Catalogue().Upload(world, false, [&](UploadSharedWorldPhase phase, bool success, bool isQuiet, const std::string&) {
      const std::string name = KitloCore::ToString(phase) + (success ? " " : isQuiet ? " stopped" : " failed");
      if (!phases.ends_with(name)) phases += name;
      // Any failure ends the upload, otherwise only the final phase does.
      isOver = !success || phase == UploadSharedWorldPhase::Final;
    });
    Game->RunUntil([&] { return isOver; });
    // A few more frames let the loading screen settle. However the upload ended, nothing may be
    // pending on it and the packed parts must be gone from the folder of the world.
    Game->Run(3);
    EXPECT_EQ(Screen().Pending(), 0) << phases;
    EXPECT_FALSE(fs::exists(PathHelper::WorldPath({}, 1) / "pak"));
    return phases;
  }
  // As a failed request also gives an empty list, tests that expect no worlds mostly check
  // elsewhere that the service answers.
  PregeneratedWorldsController::WorldList List(const char* category, const std::string& search = {}) {
    std::optional<PregeneratedWorldsController::WorldList> found;
    Catalogue().GetList(
        1, 100, false, {.Category = category, .SearchString = search}, [&](auto worlds, int64_t) { found = worlds; },
        [&](int64_t) { found.emplace(); });
    Game->RunUntil([&] { return found.has_value(); });
    return *found;
  }
  // Takes a copy, because it gives the world a number and a name of this player: "Home" with 77
  // becomes "Home$77", and the files go to the folder of world 77.
  DownloadResult Download(GameData world, int id = 77) {
    world.WorldData.WorldId = id;
    world.WorldData.WorldName = PathHelper::GetComplexDirName(world.WorldData.WorldName, id);
    std::optional<DownloadResult> end;
    Catalogue().Download(world, [&](DownloadResult result, std::shared_ptr<GameData> downloaded) {
      // The callback carries a world exactly when the download succeeded.
      EXPECT_EQ(downloaded != nullptr, result == DownloadResult::Succeeded);
      end = result;
    });
    Game->RunUntil([&] { return end.has_value(); });
    Game->Run(3);
    EXPECT_EQ(Screen().Pending(), 0);
    // Besides the loading screen, the working folder has to be empty before the next step, or a
    // later download could be judged by the remains of this one.
    Game->RunUntil([] { return Engine::Files::List(Work()).empty(); });  // workers delete files
    return *end;
  }

  // Downloads are put together here, away from the worlds of the player, so tests look here for
  // what is unfinished or left over.
  static fs::path Work() { return Engine::Paths::Data() / "tmp"; }

  const fs::path Folder = ServiceFolder();
  std::optional<OnlineService> Service{std::in_place, 0, Folder.string()};
  std::optional<TestGame> Game;
};

TEST_F(SharedWorlds, OnePlayerGivesAndAnotherPlays) {
  Begin();
  EXPECT_EQ(Upload(MakeWorld()), "Initial UploadingWorld UploadingScreenshot Final ");
  EXPECT_EQ(List("MyUploads").size(), 1u);
  // These names are compared with those of the downloaded world later. They are taken now, because
  // the next Begin starts another player.
  const auto original = Engine::Files::List(PathHelper::WorldPath({}, 1), "*.scs");

  Service.emplace(0, Folder.string());  // restarts the service, which still knows the uploaded worlds
  Begin();
  const auto found = List("New");
  ASSERT_EQ(found.size(), 1u);
  // The uploads belong to the first player, so the second sees none as his own.
  EXPECT_TRUE(List("MyUploads").empty());
  // The search ignores case, but blanks count: "HOM" is found in "Home", "h o m" is not.
  EXPECT_EQ(List("Search", "HOM").size(), 1u);
  EXPECT_TRUE(List("Search", "h o m").empty());
  const GameData& world = *found[0];
  EXPECT_EQ(world.WorldData.WorldName, "Home");

  for (int run = 0; run < 2; ++run) {  // the second time the picture comes from memory
    Engine::TexturePtr picture;
    Catalogue().GetIconTexture(world, 32, [&](Engine::TexturePtr texture) { picture = texture; });
    // Only the first round runs frames. In the second the callback must have come before
    // GetIconTexture returned, or the next line fails.
    if (run == 0) Game->RunUntil([&] { return picture != nullptr; });
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->Width(), 32);
  }

  GameData unknown = world;  // the catalogue does not know the digest of its picture
  unknown.WorldData.IconDigest.clear();
  // The picture is asked for twice, yet only one more file is fetched, and the digest found on
  // that occasion is reported to the service once.
  const int fetched = Service->Count("GET /files/");
  for (int run = 0; run < 2; ++run) {
    Engine::TexturePtr picture;
    Catalogue().GetIconTexture(unknown, 16, [&](Engine::TexturePtr texture) { picture = texture; });
    Game->RunUntil([&] { return picture != nullptr; });
  }
  EXPECT_EQ(Service->Count("GET /files/"), fetched + 1);
  EXPECT_EQ(Service->Count("POST /api/SharedWorlds/UpdateIconDigest"), 1);

  ASSERT_EQ(Download(world), DownloadResult::Succeeded);
  const fs::path folder = PathHelper::WorldPath({}, 77);
  EXPECT_EQ(Engine::Files::List(folder, "*.scs"), original);
  EXPECT_EQ(Engine::Files::ReadText(folder / "furniture" / "model"), "a chair");
  EXPECT_FALSE(fs::exists(folder / "pak"));
  // The downloaded world is the only one this player has, as he made none himself.
  const auto mine = Game->Locator().DataCache()->GetGameDatas();
  ASSERT_EQ(mine.size(), 1u);
  EXPECT_TRUE(mine[0]->WorldData.SharedInfo.IsDownloaded);
  EXPECT_EQ(mine[0]->WorldData.WorldName, "Home$77");

  GameData download = mine[0]->Copy();  // as the list of downloads shows it; it has not been played yet
  download.WorldData.SharedInfo.SharingType = SharedWorldSortType::MyDownloads;
  // The optional tells "no answer yet" from an answer without a picture, which would be a null
  // texture.
  std::optional<Engine::TexturePtr> card;
  MenuWorlds::LoadPicture(Game->Locator(), download, SharedWorldSortType::MyDownloads, 24,
                          [&](Engine::TexturePtr texture) { card = texture; });
  Game->RunUntil([&] { return card.has_value(); });
  EXPECT_TRUE(*card);

  // What he has built there counts more than the picture of the catalogue, which is still in memory.
  Engine::Files::CreateFolder(folder / "screenshots");
  // The shape tells the pictures apart: 64 by 64 fitted to a width of 32 is 32 high, while that of
  // the catalogue, 64 by 48, would be 24. The bytes are PNG although the name ends in jpg, and
  // they still have to load.
  Engine::Files::Write(folder / "screenshots" / "icon.jpg", Engine::Bitmap(64, 64, {20, 90, 210, 255}).EncodePng());
  card.reset();
  MenuWorlds::LoadPicture(Game->Locator(), download, SharedWorldSortType::MyDownloads, 32,
                          [&](Engine::TexturePtr texture) { card = texture; });
  Game->RunUntil([&] { return card.has_value(); });
  ASSERT_TRUE(*card);
  EXPECT_EQ((*card)->Height(), 32);

  ASSERT_EQ(Download(world), DownloadResult::Succeeded);  // the older copy stays, under a number
  EXPECT_EQ(Engine::Files::List(Engine::Paths::Data() / "$77 (2)", "*.scs"), original);
}

TEST_F(SharedWorlds, TheLoadingScreenFollowsADownload) {
  Begin();
  ASSERT_TRUE(Upload(MakeWorld()).ends_with("Final "));
  // The text is a matter of the panel and not of the interface, hence the cast.
  const auto& screen = dynamic_cast<const LoadingScreenPanel&>(Screen());
  std::string phases;  // first words of what it says
  bool isOver = false;
  Catalogue().Download(*List("New").at(0), [&](DownloadResult, auto) { isOver = true; });
  Game->RunUntil([&] {
    // Takes the text up to the first blank or colon, or all of it if there is neither. It is added
    // only when it differs from the last one, so a changing percentage or count does not repeat a
    // phase.
    const std::string phase = screen.Text().substr(0, screen.Text().find_first_of(" :")) + " ";
    if (!phases.ends_with(phase)) phases += phase;
    return isOver;
  });
  // Only the end is compared, since the screen may show other words before the download begins.
  EXPECT_THAT(phases, testing::EndsWith("Downloading Copying Unpacking "));
}

TEST_F(SharedWorlds, WithoutAPictureAllFilesAreSent) {
  Begin();
  // Without a picture the screenshot phase is left out altogether and does not show up as failed.
  EXPECT_EQ(Upload(MakeWorld(false)), "Initial UploadingWorld Final ");
  EXPECT_EQ(Download(*List("New").at(0)), DownloadResult::Succeeded);
}

TEST_F(SharedWorlds, WhateverFailsThePlayerKeepsWhatHeHas) {
  Begin();
  const auto world = MakeWorld();
  // One shape serves both tables. The downloads leave Phases null, and their loop never reads it.
  struct Case {
    const char* Name;
    OnlineService::Fault Fault;
    const char* Phases;
  };
  // Each fault hits one request, named by a part of its address, and the expected text tells how
  // far the upload came before.
  const Case uploads[] = {
      {"refused", {.Kind = Trouble::Status, .Status = 500, .Only = "Initialize"}, "Initial failed"},
      {"an error page", {.Kind = Trouble::Garbage, .Only = "upload.cgi"}, "Initial UploadingWorld failed"},
      {"the line is cut", {.Kind = Trouble::CutOff, .Only = "upload.cgi"}, "Initial UploadingWorld failed"},
      {"not taken",
       {.Kind = Trouble::Status, .Status = 500, .Only = "Complete"},
       "Initial UploadingWorld UploadingScreenshot Final failed"},
  };
  // The same world is used every time, so each round also shows that the failure before it left
  // the world fit for another attempt.
  for (const Case& c : uploads) {
    SCOPED_TRACE(c.Name);
    Service->Fail(c.Fault);
    EXPECT_EQ(Upload(world), c.Phases);
  }
  // An empty fault ends the trouble. The failure that follows is then due to the world alone.
  Service->Fail({});
  const auto gone = std::make_shared<GameData>();
  gone->WorldData.WorldId = 4;
  EXPECT_EQ(Upload(gone), "Initial failed");  // it cannot be packed
  EXPECT_TRUE(List("New").empty());
  {
    Testing::ExpectedLog log("Complete");
    // The service has done its work when the line breaks. The upload must still count as a
    // success, and the list must hold the world once and not twice.
    Service->Fail({.Kind = Trouble::CutOff, .Only = "Complete", .IsDone = true});  // only the last answer is lost
    EXPECT_EQ(Upload(world), "Initial UploadingWorld UploadingScreenshot Final ");
  }
  EXPECT_EQ(List("New").size(), 1u);

  const GameData listed = *List("New").at(0);
  ASSERT_EQ(Download(listed), DownloadResult::Succeeded);
  // Stands for what the player has changed in his copy. It has to be there after every download
  // that fails, whether at the listing or at a part.
  Engine::Files::WriteText(PathHelper::WorldPath({}, 77) / "built", "for hours");
  const Case downloads[] = {
      {"no listing", {.Kind = Trouble::Status, .Only = "GET /files"}},
      {"the listing is cut", {.Kind = Trouble::CutOff, .Only = "GET /files"}},
      {"a listing of nothing", {.Kind = Trouble::Garbage, .Only = "GET /files"}},
      {"a part is missing", {.Kind = Trouble::Status, .Only = "data1.pak"}},
      {"a part is cut", {.Kind = Trouble::CutOff, .Only = "data1.pak"}},
      {"a part without end", {.Kind = Trouble::Endless, .Only = "data1.map"}},
      {"an error page as a part", {.Kind = Trouble::Garbage, .Only = "data1.map"}},
  };
  for (const Case& c : downloads) {
    SCOPED_TRACE(c.Name);
    Service->Fail(c.Fault);
    EXPECT_EQ(Download(listed), DownloadResult::Failed);
    EXPECT_EQ(Engine::Files::ReadText(PathHelper::WorldPath({}, 77) / "built"), "for hours");
  }
  GameData large = listed;
  // About 1.15 * 10^18 bytes, more than a disk has free, while even eight times as much still fits
  // into 64 bits. The download is refused for lack of space instead of being tried.
  large.WorldData.SharedInfo.Size = INT64_MAX / 8;
  EXPECT_EQ(Download(large), DownloadResult::FailedNotEnoughFreeSpace);
}

TEST_F(SharedWorlds, AServiceThatDiesInTheMiddleLeavesNothingHalf) {
  Begin(0);
  const auto world = MakeWorld();
  ASSERT_TRUE(Upload(world).ends_with("Final "));
  const GameData listed = *List("New").at(0);
  // The port is what follows the last colon of the address. It is needed for the restart below.
  const int port = std::stoi(Service->Address().substr(Service->Address().rfind(':') + 1));
  std::optional<DownloadResult> end;
  Service->Fail({.Kind = Trouble::Never, .Only = "data1.pak"});
  Catalogue().Download(listed, [&](DownloadResult result, auto) { end = result; });
  // Several files have been asked for and something lies in the working folder, so the service
  // goes away in the middle of the download and not before it.
  Game->RunUntil([&] { return Service->Count("GET /files/") > 3 && !Engine::Files::List(Work()).empty(); });
  Service.reset();
  Game->RunUntil([&] { return end.has_value(); });
  EXPECT_EQ(*end, DownloadResult::Failed);
  Game->Run(3);
  EXPECT_EQ(Screen().Pending(), 0);
  // The world that the player made himself is still the only one, with no half download beside it.
  EXPECT_EQ(Game->Locator().DataCache()->GetGameDatas().size(), 1u);
  // The running game keeps the address it was started with, so the service has to return on the
  // same port.
  Service.emplace(port, Folder.string());
  EXPECT_EQ(Download(listed), DownloadResult::Succeeded);
}

TEST_F(SharedWorlds, WhatAModeratorPublishesIsListedOnceAndMapsForRoundsApart) {
  Begin();
  ASSERT_TRUE(Upload(MakeWorld()).ends_with("Final "));
  // Publishes the first upload of the player to the given list and tells whether the service
  // agreed. The number of the upload comes from his own list, where it is kept as text.
  const auto publish = [this](SharedWorldSortType list) {
    std::optional<bool> isDone;
    const int64_t upload = std::stoll(List("MyUploads").at(0)->WorldData.SharedInfo.UniqeId);
    Game->Locator().RestApiClient()->PublishSharedWorld(
        {.WorldType = list, .SourceWorldId = upload, .TargetWorldId = -1, .WorldName = "Home", .MinVersion = "1.0"},
        [&](int64_t, const std::string&) { isDone = true; }, [&](int64_t, const ErrorViewModel&) { isDone = false; });
    Game->RunUntil([&] { return isDone.has_value(); });
    return *isDone;
  };
  const auto count = [this](const char* top) {  // asks for three different lists, since the game caches each answer
    return std::vector{List(top).size(), List("New").size(), List("Search", "HOM").size()};
  };
  // A map for rounds shows up in its own list alone. The upload it was made from is no longer
  // among the new worlds either, hence three zeros.
  ASSERT_TRUE(publish(SharedWorldSortType::SnowballFight));
  EXPECT_EQ(count("TopDownloads"), (std::vector<size_t>{0, 0, 0}));
  EXPECT_EQ(List("SnowballFight").size(), 1u);
  ASSERT_TRUE(publish(SharedWorldSortType::EditorsChoice));
  // The upload and its publication both exist now, but each general list counts one world and not
  // two.
  EXPECT_EQ(count("TopLikes"), (std::vector<size_t>{1, 1, 1}));
  EXPECT_EQ(List("MyUploads").size(), 1u) << "the upload itself";
}

// The shared flag counts its owners: one here and one in the callback. When the game is gone, a
// count of 1 shows that nothing still holds the callback, whether it was called or not.
TEST_F(SharedWorlds, AListLetsGoOfItsCallerWhetherItComesOrTheProgramEnds) {
  for (const bool comes : {true, false}) {
    Begin(0);
    if (!comes) Service->Fail({.Kind = Trouble::Never, .Only = "GET /api/SharedWorlds"});
    // The count of the service goes on from round to round, so the wait compares with the number
    // from before the request.
    const int asked = Service->Count("GET /api/SharedWorlds");
    const auto caller = std::make_shared<bool>(false);  // whether he has the list
    Catalogue().GetList(1, 10, true, {.Category = "SnowballFight"}, [caller](auto, int64_t) { *caller = true; }, {});
    // In one round the list has to arrive, in the other the request only has to reach the service,
    // so that the game ends with the answer outstanding.
    Game->RunUntil([&] { return comes ? *caller : Service->Count("GET /api/SharedWorlds") > asked; }, 1'000'000);
    Game.reset();
    EXPECT_EQ(caller.use_count(), 1) << comes;
  }
}

TEST_F(SharedWorlds, AFullDiskWhilePackingCostsNothing) {
  Begin();
  const auto world = MakeWorld();
  const auto files = Engine::Files::List(PathHelper::WorldPath({}, 1));
  // The limit holds for the whole process, so the old value is kept to be put back before anything
  // else is written.
  rlimit room{};
  getrlimit(RLIMIT_FSIZE, &room);
  // A column has exactly 100,000 bytes and would just pass, while a part that joins several breaks
  // off. Only the soft limit changes, because a lowered hard limit could not be raised again
  // without privileges.
  const rlimit little{100'000, room.rlim_max};  // the columns fit, a part of them does not
  // By default this signal ends the process. When it is ignored, the write fails with an error
  // that the packer can report.
  const auto old = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &little);
  EXPECT_EQ(Upload(world), "Initial failed");
  setrlimit(RLIMIT_FSIZE, &room);
  std::signal(SIGXFSZ, old);
  // No file of the world is missing and none was added, and the same world goes through once there
  // is room again.
  EXPECT_EQ(Engine::Files::List(PathHelper::WorldPath({}, 1)), files);
  EXPECT_TRUE(List("New").empty());
  EXPECT_TRUE(Upload(world).ends_with("Final "));
}

TEST(SharedWorldList, ItsCategorySaysHowItsWorldsArePlayed) {
  struct Case {
    const char* Category;
    bool IsMultiplayer;
    KitloCore::MultiplayerType Type;
  };
  using enum KitloCore::MultiplayerType;
  // Only a multiplayer list of the editors' choice makes its worlds ones to watch, in whatever
  // case it is written. The same list for a single player gives None, and so does WeaponFight. The
  // data is one default entry, enough for at(0).
  for (const Case& c : {Case{"EditorsChoice", true, Spectator}, Case{"editorschoice", true, Spectator},
                        Case{"EditorsChoice", false, None}, Case{"WeaponFight", true, None}})
    EXPECT_EQ(SharedWorldsController::ToData({{}}, c.IsMultiplayer, {.Category = c.Category})
                  .at(0)
                  ->WorldData.MultiplayerType,
              c.Type)
        << c.Category;
}

TEST_F(SharedWorlds, AnOldWorldShowsItsPictureFromTheCache) {
  Begin();
  GameData old;
  old.WorldData.WorldId = 5;
  old.WorldData.SharedInfo.UniqeId = "legacy_9";
  // The first round finds a proper picture in the cache. The second finds text there, has to
  // answer with a null texture and must remove the useless file.
  for (const bool isPicture : {true, false}) {
    const fs::path file = PathHelper::CachedIconPath("legacy_9");
    Engine::Files::CreateFolder(file.parent_path());
    Engine::Files::Write(file, Engine::Bitmap(64, 48, {200, 90, 10, 255}).EncodePng());
    if (!isPicture) Engine::Files::WriteText(file, "no picture");
    std::optional<Engine::TexturePtr> picture;
    // The two rounds ask for different sizes, so that a picture remembered from the first cannot
    // answer the second.
    Catalogue().GetIconTexture(old, isPicture ? 32 : 16, [&](Engine::TexturePtr texture) { picture = texture; });
    Game->RunUntil([&] { return picture.has_value(); });
    EXPECT_EQ(*picture != nullptr, isPicture);
    EXPECT_EQ(fs::exists(file), isPicture);
  }
}

TEST_F(SharedWorlds, BothWaysCanBeStopped) {
  Begin(0);  // a virtual frame would wait for the answers
  const auto world = MakeWorld();
  ASSERT_TRUE(Upload(world).ends_with("Final "));
  const GameData listed = *List("New").at(0);

  std::string phases;
  // The upload before has already sent files, so the wait looks for one more than this number.
  const int sent = Service->Count("POST /cgi-bin/upload.cgi");
  Service->Fail({.Kind = Trouble::Never, .Only = "upload.cgi"});
  Catalogue().Upload(world, false, [&](UploadSharedWorldPhase, bool success, bool isQuiet, const std::string&) {
    phases += success ? "ok " : isQuiet ? "stopped " : "failed ";
  });
  Game->RunUntil([&] { return Service->Count("POST /cgi-bin/upload.cgi") > sent; });
  Catalogue().StopUploading();
  // The second call finds nothing left to stop. The frames after it give a second report time to
  // appear, and there must be none.
  Catalogue().StopUploading();
  Game->Run(20);
  EXPECT_EQ(phases, "ok stopped ");

  std::optional<DownloadResult> end;
  // Without a running download there is nothing to stop, and the result says so. Further down,
  // with one under way, it is true.
  EXPECT_FALSE(Catalogue().StopDownloading());
  Service->Fail({.Kind = Trouble::Never, .Only = ".pak"});
  Catalogue().Download(listed, [&](DownloadResult result, auto) { end = result; });
  // The parts never come, so after these requests the download hangs until it is stopped, and its
  // end can only be due to that.
  Game->RunUntil([&] { return Service->Count("GET /files/") > 3; });
  EXPECT_TRUE(Catalogue().StopDownloading());
  Game->RunUntil([&] { return end.has_value(); });
  EXPECT_EQ(*end, DownloadResult::Aborted);
}

TEST_F(SharedWorlds, QuittingEndsAnUpload) {
  Begin(0);
  const auto world = MakeWorld();
  std::string phases;
  Service->Fail({.Kind = Trouble::Never, .Only = "upload.cgi"});
  Catalogue().Upload(world, false, [&](UploadSharedWorldPhase, bool success, bool, const std::string&) {
    phases += success ? "ok " : "failed ";
  });
  Game->RunUntil([&] { return Service->Count("POST /cgi-bin/upload.cgi") > 0; });
  // Ending the game must still tell the caller, and before reset returns, as no frame runs after
  // it. It reports a failure, since the player did not ask for a stop.
  Game.reset();
  EXPECT_EQ(phases, "ok failed ");
  // The packed parts of world 1 stay behind when the game ends during an upload, and they are gone
  // once the next game has started.
  const fs::path left = Engine::Paths::Data() / "$1" / "pak";
  EXPECT_TRUE(fs::exists(left));
  Game.emplace(GameOptions{}, 0.05f, true);
  EXPECT_FALSE(fs::exists(left));
}

}  // namespace
}  // namespace Qel::Quarvo
