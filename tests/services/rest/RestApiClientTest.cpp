/*
 * Follows calls of the client through registration, login, sending again, the cache and a change
 * of server, and reads and prints records. Ends gathers the outcomes in one list, while the
 * service is told to fail, to forget accounts or to expire tokens. A request that needs the
 * service ends while frames run, after the registration or login it waits for; a known answer
 * comes inside the call.
 */
#include "engine/platform/Paths.h"
#include "services/rest/RecordForms.h"
#include "tests/services/rest/OnlineFixture.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

using Lines = std::vector<std::string>;

// A success is kept as its status and a failure as the negative, so {200, -500} tells both kinds
// and their order. The callbacks point back to this object, which has to outlive the calls.
struct Ends {  // the status with which calls have ended, in order
  std::vector<int64_t> All;
  template <class T>
  RestAnswer<T> Done() {
    return [this](int64_t status, const T&) { All.push_back(status); };
  }
  RestFailure Failed() {
    return [this](int64_t status, const ErrorViewModel&) { All.push_back(-status); };
  }
};
using Statuses = std::vector<int64_t>;

TEST_F(Online, OneRegistrationServesAllWhoWait) {
  Ends ends, cancelled;
  User.SetNickName("Ada");
  const auto registered = Client->Account().Registered.Subscribe([&](const RegisterViewModel& account) {
    EXPECT_EQ(User.PlayerPublicKey(), account.Login);
    // 0 marks the registration in the same list, to show that it comes before the answers.
    ends.All.push_back(0);
  });
  for (int i = 0; i < 3; ++i) Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  RestRequest gone = Client->RequestSkins(cancelled.Done<SkinsViewModel>(), cancelled.Failed());
  gone->Cancel();  // a screen that closes does so; the other calls still get their answers
  Frames();
  EXPECT_EQ(Heard(), (Lines{"POST /api/Login/Register", "GET /api/Coins", "GET /api/Coins", "GET /api/Coins"}));
  EXPECT_EQ(ends.All, (Statuses{0, 200, 200, 200}));
  EXPECT_EQ(cancelled.All, Statuses{-IRestApiClient::AbortedErrorCode});
  EXPECT_TRUE(User.PlayerRegistered());
  EXPECT_EQ(User.Role, "player");
  EXPECT_EQ(User.NickName(), "Ada") << "the player keeps the name that he has chosen";
}

TEST_F(Online, ExpiredTokenCostsOneLogin) {
  Ends ends;
  Client->RequestCoins({}, ends.Failed());
  Frames();
  Service.ExpireTokens();
  Service.TakeCalls();
  for (int i = 0; i < 3; ++i) Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  Frames(20);
  EXPECT_EQ(ends.All, (Statuses{200, 200, 200}));
  EXPECT_EQ(Service.Count("POST /api/Login/Token"), 1);

  ends.All.clear();
  // The refusal holds even with a new token. The call logs in once, is refused again and then ends
  // with 401 instead of going round.
  Service.Fail({.Kind = Trouble::Status, .Status = 401, .Count = -1, .Only = "/Coins"});
  Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  Frames(20);
  EXPECT_EQ(ends.All, Statuses{-401});
  EXPECT_EQ(Service.Count("POST /api/Login/Token"), 2);  // no further one after the second refusal
}

TEST_F(Online, ForgottenAccountMakesRoomForANewOne) {
  Client->RequestCoins({}, {});
  Frames();
  const std::string former = User.PlayerPublicKey();
  Service.ForgetAccounts();
  // The login with the forgotten keys fails first and is logged. The client then registers anew,
  // and the call waits through both and still ends with 200.
  Testing::ExpectedLog login("Failed to login");
  Ends ends;
  Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  Frames(20);
  EXPECT_EQ(ends.All, Statuses{200});
  EXPECT_NE(User.PlayerPublicKey(), former);
}

TEST_F(Online, AnAccountThatCannotBeStoredServesUntilTheGameIsClosed) {
  Client->RequestCoins({}, {});
  Frames();
  const std::filesystem::path lists = Engine::Paths::Data() / "credentials";
  // Folders take the names FormerAccounts, FormerAccounts2 and so on up to 20, so none of these
  // can be opened as a file.
  for (int number = 1; number <= 20; ++number)  // there is no place for the keys of the former account
    std::filesystem::create_directories(lists / ("FormerAccounts" + (number > 1 ? std::to_string(number) : "")));
  const Testing::ExpectedLog login("Failed to login"), kept("is not stored until"), unreadable("it is not a file");
  Service.ForgetAccounts();
  for (int i = 0; i < 2; ++i) {
    Ends ends;
    Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
    Frames(20);
    EXPECT_EQ(ends.All, Statuses{200});
    // The second pass has to log in again, with an account that is held in memory but not stored.
    // Registrations stay at 2: the first account and its successor.
    Service.ExpireTokens();
  }
  EXPECT_EQ(Service.Count("POST /api/Login/Register"), 2) << "each login would cost him an account";
  std::filesystem::remove_all(lists);  // the end of the game stores it
}

struct FailureCase {
  const char* Name;
  Tools::OnlineService::Fault Fault;
  int64_t Status;
};
// A refusal keeps its status, and 201 is a failure too. Silent, cut-off and unreadable answers
// share HttpErrorCode.
const FailureCase FAILURES[] = {
    {"refusal", {.Kind = Tools::OnlineService::Trouble::Status, .Status = 503}, -503},
    {"status that is no success", {.Kind = Tools::OnlineService::Trouble::Status, .Status = 201}, -201},
    {"no answer", {.Kind = Tools::OnlineService::Trouble::Never}, -IRestApiClient::HttpErrorCode},
    {"half an answer", {.Kind = Tools::OnlineService::Trouble::CutOff}, -IRestApiClient::HttpErrorCode},
    {"no JSON", {.Kind = Tools::OnlineService::Trouble::Garbage}, -IRestApiClient::HttpErrorCode},
};

TEST_F(Online, EveryTroubleEndsTheCallOnce) {
  Client->RequestCoins({}, {});
  Frames();
  Testing::ExpectedLog lines("GET error=>");
  for (const FailureCase& failure : FAILURES) {
    Ends ends;
    // 0.3 s is six frames, within the twelve that Frames runs. The other cases must not end by the
    // limit.
    Connection->TimeoutSeconds = failure.Fault.Kind == Trouble::Never ? 0.3f : 60;
    Service.Fail(failure.Fault);
    Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
    Frames();
    EXPECT_EQ(ends.All, Statuses{failure.Status}) << failure.Name;
  }
}

TEST_F(Online, WhatIsSentAgainAnswersInItsPlace) {
  Client->RequestCoins({}, {});
  Frames();
  Ends ends;
  const RestRequest first = Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  // The clone takes the place of first, which is not done until the clone has its answer. One 200
  // comes, not two, and a request that is done gives no clone.
  Client->ProcessRequest(first->Clone());
  EXPECT_FALSE(first->IsDone());
  Frames();
  EXPECT_EQ(ends.All, Statuses{200}) << "and no word of the one that is gone";
  EXPECT_TRUE(first->IsDone());
  EXPECT_FALSE(first->Clone());

  ends.All.clear();
  const RestRequest second = Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  Client->ProcessRequest(second->Clone());
  // Cancelling the original also silences the clone that was sent for it: the one outcome is the
  // abort.
  second->Cancel();
  Frames();
  EXPECT_EQ(ends.All, Statuses{-IRestApiClient::AbortedErrorCode});
}

TEST_F(Online, FailedLoginSendsNothing) {
  Ends ends;
  // Both calls wait for one registration and end with its status, and no request for coins goes
  // out.
  Service.Fail({.Kind = Trouble::Status, .Status = 500, .Only = "Login"});
  Testing::ExpectedLog lines("Failed to register");
  Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
  Frames();
  EXPECT_EQ(ends.All, (Statuses{-500, -500}));
  EXPECT_EQ(Heard(), Lines{"POST /api/Login/Register"});
  EXPECT_FALSE(User.PlayerRegistered());
}

TEST_F(Online, RefusedPurchaseTellsWhy) {
  ErrorViewModel why;
  Client->BuyItem({7}, {}, [&](int64_t, const ErrorViewModel& error) { why = error; });
  Frames();
  EXPECT_TRUE(why.Has(ErrorCode::NotEnoughCoins));
}

TEST_F(Online, KnownAnswersComeInsideTheCall) {
  Ends ends;
  Client->RequestSkins(ends.Done<SkinsViewModel>(), ends.Failed());
  Frames();
  // The purchase marks the skin in the known list, so the look below finds it bought without
  // asking the service for skins again.
  Client->BuySkin({{.Gender = 1, .SkinIndex = 1}}, {}, ends.Failed());
  Frames();
  bool isPurchased = false;
  auto look = [&](int64_t status, const SkinsViewModel& known) {
    ends.All.push_back(status);
    isPurchased = known.Skins[1].IsPurchased;
  };
  EXPECT_TRUE(Client->RequestSkins(look, ends.Failed())->Cached());
  EXPECT_EQ(ends.All, (Statuses{200, RestFromCache}));
  EXPECT_TRUE(isPurchased);

  Service.Fail({.Kind = Trouble::Status, .Status = 500, .Only = "Skins"});
  Client->RequestSkins(ends.Done<SkinsViewModel>(), ends.Failed(), true);  // the known answer stays
  Frames();
  EXPECT_TRUE(Client->RequestSkins(look, ends.Failed())->Cached());
  Client->InvalidateCache();
  EXPECT_FALSE(Client->RequestSkins(look, ends.Failed())->Cached());
}

TEST_F(Online, DeadServerIsLeftForTheNext) {
  // Three calls fail on their registration at the first server. After the third the next server of
  // the map is used, and the fourth call gets 200.
  Hosts.SetInfrastructureMap({"http://127.0.0.1:1", Service.Address()});
  Testing::ExpectedLog calls("POST error=>"), registrations("Failed to register");
  Ends ends;
  for (int i = 0; i < 4; ++i) {
    Client->RequestCoins(ends.Done<CoinsViewModel>(), ends.Failed());
    Frames();
  }
  EXPECT_EQ(ends.All, (Statuses{-IRestApiClient::HttpErrorCode, -IRestApiClient::HttpErrorCode,
                                -IRestApiClient::HttpErrorCode, 200}));
}

TEST(RecordForms, TimesAndLettersOfAnyCase) {
  const auto gift =
      Json::Parse<DailyRewardViewModel>(R"({"canclaim":true,"TIMELEFT":"1.02:00:00.5","Rewards":[1,2],"Other":{}})");
  EXPECT_TRUE(gift.CanClaim);
  // A tick is 100 ns, so an hour has 36,000,000,000. 1 day and 2 hours are 26 hours, and half a
  // second adds 5,000,000.
  EXPECT_EQ(gift.TimeLeft, (26 * 36'000'000'000) + 5'000'000);
  EXPECT_EQ(Json::PrintTimeSpan(gift.TimeLeft), "1.02:00:00.5000000");
  // The offset is taken off and the time printed in UTC: 01:30 at two hours east is 23:30 of the
  // day before.
  EXPECT_EQ(Json::PrintDateTime(Json::ParseDateTime("2026-03-01T01:30:00+02:00")), "2026-02-28T23:30:00Z");
  // A wrong type, a number too large for 32 bits, a text that is no time and a cut-off object are
  // errors, unlike the unknown member above, which is skipped.
  const char* senseless[] = {"[]", R"({"CurrentDay":"x"})", R"({"CurrentDay":5000000000})", R"({"TimeLeft":"soon"})",
                             "{"};
  for (const char* text : senseless) EXPECT_THROW(Json::Parse<DailyRewardViewModel>(text), std::exception) << text;
}

TEST(SharedContent, PlansCostNothingWhenTheyAreOnesOwnGivenAwayOrBought) {
  struct Case {
    const char* Id;
    int Free;
    bool IsPurchased, IsFree;
  };
  // An empty id is enough, and so is a purchase or Free being 1; Free being 2 is not.
  for (const auto& [id, free, isPurchased, isFree] :
       {Case{"", 0, false, true}, Case{"7", 1, false, true}, Case{"7", 0, true, true}, Case{"7", 2, false, false}}) {
    SharedBlueprintInfo plan;
    plan.UniqeId = id;
    plan.Free = free;
    plan.IsPurchased = isPurchased;
    EXPECT_EQ(plan.IsFree(), isFree) << id << free << isPurchased;
  }
}

TEST(SharedContent, FurnitureTellsLogsWhatItIs) {
  SharedFurnitureInfo pack;
  pack.UniqeId = "15";
  pack.Name = "abc";
  pack.Size = 2048;
  pack.Index = 3;
  pack.FurnitureCount = 4;
  // The closing brace is left off because the client's own record prints the same members and then
  // adds more. Unset texts print as null, numbers in quotes.
  const std::string members =
      R"({ "UniqeId": "15", "Name": "abc", "Url": null, "Size": "2048", "ServerIconDigest": null, "Index": "3", )"
      R"("Likes": "0", "Downloads": "0", "ServerVersion": "0", "OwnerPublicKey": null, "FurnitureCount": "4")";
  EXPECT_EQ(pack.ToString(), members + " }");
  EXPECT_EQ(ClientSharedFurnitureInfo{pack}.ToString(),
            members + R"(, "IsDownloaded": "False", "IsReviewed": "False", "NeedReview": "False", )"
                      R"("SharingType": "None" })");
}

}  // namespace
}  // namespace Qel::Quarvo
