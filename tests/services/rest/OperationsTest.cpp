/*
 * Calls the operations of the client one after another and compares what the service receives and
 * what the game gets back. A table row holds the request line, the body, a piece of the answer and
 * the call itself, and one test walks the table with a registered client. Told takes the place of
 * the game's callbacks and writes the answer down as text, while NO_FAILURE turns a failed call
 * into a failed test. The rows share one service that remembers coins, so their order is part of
 * the expectations. A second test follows the daily reward over two days.
 */
#include <gmock/gmock.h>

#include "services/rest/RecordForms.h"
#include "tests/services/rest/OnlineFixture.h"

namespace Qel::Quarvo {
namespace {

// Copies share one text through the pointer, so the string must live until the answer has come.
// The pointer also lets the const operators write.
struct Told {  // a callback that takes any answer
  std::string* Text;

  // For operations that answer with a status alone; the table expects this word of them.
  void operator()(int64_t) const { *Text = "done"; }
  // The record is printed again after it was read, so the text shows what the game got rather than
  // what the service sent. A member lost on the way is missing here or has its default.
  template <class T>
  void operator()(int64_t, const T& answer) const {
    *Text = Json::Print(answer);
  }
};

struct Operation {
  // Line is the method, path and query, compared letter for letter: a blueprint's download goes to
  // Ratesharedblueprint, its like to RateSharedBlueprint. Body is empty for a request that carries
  // none.
  const char *Line, *Body;  // as the service sees it
  const char* Answer;       // is a part of what the game gets
  // A plain function pointer takes only lambdas without captures, so the client and the callback
  // come as arguments, while PAGE and NO_FAILURE are reached as globals.
  void (*Call)(IRestApiClient&, Told);
};

// ADD_FAILURE records the status and the error but does not end the test, so the rows after it can
// still get their turn.
const RestFailure NO_FAILURE = [](int64_t status, const ErrorViewModel& error) {
  ADD_FAILURE() << status << " " << error.ToString();
};
// The spaces and the ampersand must be escaped in the query, as Some%20%26%20other. The request
// for worlds sends the search string even when it is empty; the one for blueprints sends none.
const SharedEditModel PAGE{"Some & other", "", 1, 100};

// clang-format off
#define CALL(...) [](IRestApiClient& c, Told told) { c.__VA_ARGS__; }
// The rows run in this order against one service, and the coins carry over: 500, then 507 with 7
// added, 557 with the reward of 50, 477 after a blueprint for 80, 427 after an instant build for
// 50, 447 with 20 for quests, 347 after a skin for 100, still 347 after storing, and 337 after an
// item for 10. A new row that moves coins shifts the ones below it. A row must also cause exactly
// one request, so a second row for an answer that the client already knows, such as the skins,
// would fail.
const Operation OPERATIONS[] = {
    {"GET /api/MultiplayerSettings/GetHost?multiplayerType=BedWars&worldId=0", "", R"("Port":7766)",
     CALL(RequestHost({KitloCore::MultiplayerType::BedWars, 0}, told, NO_FAILURE))},
    {"GET /api/Coins", "", R"({"Coins":500})", CALL(RequestCoins(told, NO_FAILURE))},
    {"POST /api/Coins", R"({"TransactionId":"t1","Type":1,"Coins":7})", R"({"Coins":507})",
     CALL(RequestToAddCoins({"t1", TransactionType::RequestCoins, 7}, told, NO_FAILURE))},
    {"GET /api/DailyReward", "", R"({"CanClaim":true,"CurrentDay":1,"TimeLeft":"23:59:59","Rewards":[50,)",
     CALL(RequestDailyReward(told, NO_FAILURE))},
    {"POST /api/DailyReward/Claim", "", R"({"Coins":557})", CALL(ClaimDailyReward(told, NO_FAILURE))},
    {"GET /api/Social", "", "/pages/wiki", CALL(RequestSocialInfo(told, NO_FAILURE))},
    {"GET /api/RateUs", "", "/pages/feedback", CALL(RequestRateUs(told, NO_FAILURE))},
    {"GET /api/MultiplayerSettings/GetVisibility", "", R"("BedWarsEnabled":true)",
     CALL(RequestMultiplayerVisibility(told, NO_FAILURE))},
    {"GET /api/Advertising", "", R"("Reward":25)", CALL(RequestAdvertising(told, NO_FAILURE))},
    {"GET /api/SeasonEvents", "", R"("EventEndDate":"0001-01-01T00:00:00Z")", CALL(RequestSeasonEvents(told, NO_FAILURE))},
    {"GET /api/Promo", "", R"("Name":"Sandcastle")", CALL(RequestPromo(told, NO_FAILURE))},
    {"GET /api/Skins", "", R"("Name":"Knight","Price":250,"Gender":1,"SkinIndex":2,"IsPurchased":false)",
     CALL(RequestSkins(told, NO_FAILURE))},
    {"GET /api/SharedBlueprints/AllIds", "", "[7,8,9]", CALL(RequestAllBlueprintsIds(told, NO_FAILURE))},
    {"GET /api/ItemsShop", "", R"("Price":250,"TopSeller":true)", CALL(RequestShopItems(told, NO_FAILURE))},
    {"GET /api/VersionState", "", R"({"VersionState":0})", CALL(RequestVersionState(told, NO_FAILURE))},
    {"GET /api/SharedWorlds?category=Some%20%26%20other&pageStartIndex=1&pageEndIndex=100&searchString=", "",
     R"("Name":"Castle")", CALL(RequestWorlds(PAGE, told, NO_FAILURE))},
    {"GET /api/SharedBlueprints?category=Some%20%26%20other&pageStartIndex=1&pageEndIndex=100", "",
     R"("BlocksCount":321)", CALL(RequestBlueprints(PAGE, told, NO_FAILURE))},
    {"GET /api/Benchmark", "", R"("Name":"Course")", CALL(RequestBenchmark(told, NO_FAILURE))},
    {"GET /api/Cacheinfo/Blueprints", "", R"("Version":4,"Digest":"d1")", CALL(RequestCacheInfo(told, NO_FAILURE))},
    {"POST /api/Ratesharedworld/42/Download", "", "done", CALL(WorldDownloaded("42", told))},
    {"POST /api/Ratesharedworld/42/Like", "", "done", CALL(WorldLiked("42", told))},
    {"POST /api/Ratesharedblueprint/7/Download", "", "done", CALL(BlueprintDownloaded("7", told))},
    {"POST /api/RateSharedBlueprint/7/Like", "", "done", CALL(BlueprintLiked("7", told))},
    {"POST /api/Userinfo/UpdateUsername", R"({"UserName":"Ada"})", "done", CALL(UpdatePlayerName({"Ada"}, told, NO_FAILURE))},
    {"GET /api/Nicknames", "", "Birch", CALL(RequestNames(told, NO_FAILURE))},
    {"POST /api/SharedBlueprints/Buy", R"({"Ids":[7]})", R"({"Coins":477})", CALL(BuyBlueprint({{7}}, told, NO_FAILURE))},
    {"POST /api/SharedBlueprints/BuyInstantBuild", "", R"({"Coins":427})", CALL(BuyInstantBuildBlueprint(told, NO_FAILURE))},
    {"POST /api/UploadSharedWorld/Initialize", R"({"Name":"Hill","Size":9,"ChangedBlocksCount":8})", R"("FolderName":"in/1")",
     CALL(UploadSharedWorldInitialize({"Hill", 9, 8}, told, NO_FAILURE))},
    {"POST /api/UploadSharedWorld/Complete", R"({"Id":"up-1","IconDigest":"aa"})", "done",
     CALL(UploadSharedWorldComplete({"up-1", "aa"}, told, NO_FAILURE))},
    {"POST /api/ModerateSharedWorlds/42/banuser", "", "done", CALL(BanUser("42", told, NO_FAILURE))},
    {"POST /api/ModerateSharedWorlds/42/banworld", "", "done", CALL(BanWorld("42", told, NO_FAILURE))},
    {"POST /api/QuestRewards", R"({"QuestIds":[3,4]})", R"({"Coins":447})", CALL(RequestCoinsForQuests({{3, 4}}, told, NO_FAILURE))},
    {"POST /api/Skins/Buy", R"({"Item":{"Name":null,"Price":0,"Gender":1,"SkinIndex":1,"IsPurchased":false}})", R"({"Coins":347})",
     CALL(BuySkin({{.Gender = 1, .SkinIndex = 1}}, told, NO_FAILURE))},
    {"POST /api/SharedBlueprints/Store", R"({"Ids":[7,8]})", R"({"Coins":347})", CALL(StoreBlueprints({{7, 8}}, told, NO_FAILURE))},
    {"GET /api/MultiplayerOnline", "", R"({"WorldId":42,"Online":6})", CALL(RequestMultiplayerOnline(told, NO_FAILURE))},
    {"POST /api/ItemsShop/Buy", R"({"Id":6})", R"({"Coins":337})", CALL(BuyItem({6}, told, NO_FAILURE))},
    {"GET /api/news/0", "", "The fair comes", CALL(RequestNews(0, told, NO_FAILURE))},
    {"GET /api/Furniture/Categories", "", R"("Category":"Houses")", CALL(RequestTabCategories(TabPanel::Furniture, told, NO_FAILURE))},
    {"GET /api/SharedWorldsModeration/42", "", R"("Minigame":null)", CALL(RequestSharedWorldInfo(42, told, NO_FAILURE))},
    {"GET /api/SharedBlueprintsModeration/7", "", R"("CategoryName":"Houses")", CALL(RequestSharedBlueprintInfo(7, told, NO_FAILURE))},
    {"GET /api/SharedBlueprintsModeration", "", R"([{"Id":7)", CALL(RequestAllSharedBlueprintsInfo(told, NO_FAILURE))},
    {"POST /api/SharedWorldsModeration/42/UpdateName?name=Old%20mill", "", "done", CALL(SharedWorldUpdateName(42, "Old mill", told, NO_FAILURE))},
    {"POST /api/SharedBlueprintsModeration/UpdateMetaData", R"({"BlueprintId":7,"Name":null,"AppVersion":null,"Free":1,"Price":null})", "done",
     CALL(SharedBlueprintUpdateMetaData({.BlueprintId = 7, .Free = 1}, told, NO_FAILURE))},
    {"POST /api/SharedWorldsModeration/UpdateScreenshot",
     R"({"WorldId":42,"Folder":"f","FileName":"icon.png","ServerUrl":"s","Version":"5","IconDigest":"d"})", "done",
     CALL(SharedWorldUpdateScreenshot({42, "f", "icon.png", "s", "5", "d"}, told, NO_FAILURE))},
    {"POST /api/SharedBlueprintsModeration/UpdateScreenshot",
     R"({"BlueprintId":7,"Folder":"f","FileName":"icon.jpg","ServerUrl":"s","IconDigest":"d"})", "done",
     CALL(SharedBlueprintUpdateScreenshot({7, "f", "icon.jpg", "s", "d"}, told, NO_FAILURE))},
    {"POST /api/SharedWorldsModeration/Publish",
     R"({"WorldType":2,"SourceWorldId":42,"TargetWorldId":-1,"WorldName":"Hill","MinVersion":"5"})", "done",
     CALL(PublishSharedWorld({SharedWorldSortType::TopLikes, 42, -1, "Hill", "5"}, told, NO_FAILURE))},
    {"POST /api/SharedBlueprintsModeration/Publish",
     R"({"RequestId":"r","TargetBlueprintId":-1,"BlueprintName":"Mill","MinVersion":"5","IconDigest":"d","Size":1,"BlocksCount":2,"CategoryId":3,"Free":0,"Price":4})",
     "done", CALL(PublishSharedBlueprint({"r", -1, "Mill", "5", "d", 1, 2, 3, 0, 4}, told, NO_FAILURE))},
    {"POST /api/SharedWorldsModeration/42/Disable", "", "done", CALL(DisableSharedWorld(42, told, NO_FAILURE))},
    {"POST /api/SharedBlueprintsModeration/7/Disable", "", "done", CALL(DisableSharedBlueprint(7, told, NO_FAILURE))},
    {"POST /api/SharedWorldsModeration/ForceUpdate", "", "done", CALL(ForceUpdateSharedWorlds(told, NO_FAILURE))},
    {"POST /api/SharedBlueprintsModeration/ForceUpdate", "", "done", CALL(ForceUpdateSharedBlueprints(told, NO_FAILURE))},
    {"POST /api/SharedBlueprintsModeration/UpdateCache", R"({"RequestId":"r","Caches":[{"Digest":"d","AppVersion":"5"}]})", "done",
     CALL(UpdateBlueprintsCache({"r", {{"d", "5"}}}, told, NO_FAILURE))},
    {"POST /api/SharedBlueprints/Tree%20houses/Unlock", "", R"("Name":"Windmill")", CALL(UnlockBlueprint("Tree houses", told, NO_FAILURE))},
    {"GET /api/Furniture?category=TopLikes&pageStartIndex=1&pageEndIndex=50&searchString=a%23b", "", R"("FurnitureCount":8)",
     CALL(RequestFurniture({"TopLikes", "a#b", 1, 50}, told, NO_FAILURE))},
    {"POST /api/RateFurniture/5/Download", "", "done", CALL(FurnitureDownloaded("5", told, NO_FAILURE))},
    {"POST /api/RateFurniture/5/Like", "", "done", CALL(FurnitureLiked("5", told, NO_FAILURE))},
    {"POST /api/UploadFurniture/Initialize", R"({"Name":"Attic","Size":1,"FurnitureCount":2})", R"("Id":"up-1")",
     CALL(UploadFurnitureInitialize({"Attic", 1, 2}, told, NO_FAILURE))},
    {"POST /api/UploadFurniture/Complete", R"({"Id":"up-1","IconDigest":"aa"})", "done",
     CALL(UploadFurnitureComplete({"up-1", "aa"}, told, NO_FAILURE))},
    {"POST /api/ModerateFurniture/5/banfurniture", "", "done", CALL(BanFurniture("5", told, NO_FAILURE))},
    {"GET /api/FurnitureModeration/5", "", R"("SortingId":11)", CALL(RequestFurnitureInfo(5, told, NO_FAILURE))},
    {"POST /api/FurnitureModeration/5/UpdateName?name=Attic", "", "done", CALL(FurnitureUpdateName(5, "Attic", told, NO_FAILURE))},
    {"POST /api/FurnitureModeration/5/UpdateSortingId?sortingId=9", "", "done", CALL(FurnitureUpdateSortingId(5, 9, told, NO_FAILURE))},
    {"POST /api/FurnitureModeration/UpdateScreenshot",
     R"({"FurnitureId":5,"Folder":"f","FileName":"preview.jpg","ServerUrl":"s","Version":"5","IconDigest":"d"})", "done",
     CALL(FurnitureUpdateScreenshot({5, "f", "preview.jpg", "s", "5", "d"}, told, NO_FAILURE))},
    {"POST /api/FurnitureModeration/Publish",
     R"({"FurnitureType":0,"SourceFurnitureId":5,"TargetFurnitureId":-1,"FurnitureName":"Attic","MinVersion":"5","SortingId":0})", "done",
     CALL(PublishFurniture({KitloCore::FurnitureSortType::EditorsChoice, 5, -1, "Attic", "5", 0}, told, NO_FAILURE))},
    {"POST /api/FurnitureModeration/5/Disable", "", "done", CALL(DisableFurniture(5, told, NO_FAILURE))},
    {"POST /api/FurnitureModeration/ForceUpdate", "", "done", CALL(ForceUpdateFurniture(told, NO_FAILURE))},
    {"POST /api/Login/UpdateAuthorization",
     R"({"ClientId":"vantor.user","ProtocolVersion":"5.1.3","Login":"l","Password":"p","ProviderKey":"k"})", R"("Role":"player")",
     [](IRestApiClient& c, Told told) {
       // ClientId is not among the members set here, yet it is expected in the body: the model
       // brings it along.
       UpdateAuthorizationEditModel model;
       model.ProtocolVersion = "5.1.3";
       model.Login = "l";
       model.Password = "p";
       model.ProviderKey = "k";
       c.UpdateAuthorization(model, told, NO_FAILURE);
     }},
};
#undef CALL
// clang-format on

TEST_F(Online, OperationsReachTheServiceAndAnswersTheGame) {
  // The first call of a new player brings a registration before it, which makes two requests. With
  // that done here, a row of the table causes one. The answer's callback may be empty.
  Client->RequestCoins({}, NO_FAILURE);
  Frames();
  const auto first = Service.TakeCalls();
  ASSERT_EQ(first.size(), 2u);
  EXPECT_EQ(first[0].Line, "POST /api/Login/Register");
  EXPECT_EQ(first[0].Body, R"({"ClientId":"vantor.user","ProtocolVersion":"5.1.3","Clone":512,"Provider":1})");
  // No token exists before the registration has answered, so the header holds the bare word. Later
  // calls must carry a token.
  EXPECT_EQ(first[0].Authorization, "Bearer");
  for (const Operation& operation : OPERATIONS) {
    std::string answer = "none";
    operation.Call(*Client, Told{&answer});
    // Four frames, 0.2 s of game time, have to be enough for a request and its answer.
    Frames(4);
    // Takes the calls away from the service, so the next row sees only its own.
    const auto calls = Service.TakeCalls();
    ASSERT_EQ(calls.size(), 1u) << operation.Line;
    EXPECT_EQ(calls[0].Line, operation.Line);
    // The skin row shows what becomes of members left unset: the name is sent as null, the price
    // as 0.
    EXPECT_EQ(calls[0].Body, operation.Body) << operation.Line;
    EXPECT_THAT(calls[0].Authorization, testing::StartsWith("Bearer token-")) << operation.Line;
    EXPECT_EQ(calls[0].ApiVersion, "1.0");
    EXPECT_EQ(calls[0].ContentType, "application/json");
    EXPECT_THAT(answer, testing::HasSubstr(operation.Answer)) << operation.Line;
  }
}

// The player starts with 500 coins. The first day gives 50 and the second 75, so the last answer
// is 500 + 50 + 75 = 625.
TEST_F(Online, EveryDayHasAGift) {
  std::string answer;
  Client->ClaimDailyReward(Told{&answer}, NO_FAILURE);
  Frames();
  Service.PassDay();
  Client->RequestDailyReward(Told{&answer}, NO_FAILURE);
  Frames();
  EXPECT_THAT(answer, testing::HasSubstr(R"("CanClaim":true,"CurrentDay":2)"));
  Client->ClaimDailyReward(Told{&answer}, NO_FAILURE);
  Frames();
  EXPECT_THAT(answer, testing::HasSubstr(R"("Coins":625)"));
}

}  // namespace
}  // namespace Qel::Quarvo
