#include "tools/standin/OnlineService.h"

#include <httplib.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <exception>
#include <map>
#include <mutex>
#include <nlohmann/json.hpp>
#include <set>
#include <stdexcept>
#include <thread>
#include <utility>

#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/messages/ServerSearch.h"
#include "tools/standin/Catalogues.h"

namespace Qel::Tools {

namespace {

using Json = nlohmann::ordered_json;

constexpr int START_COINS = 500, VIDEO_REWARD = 25, QUEST_REWARD = 10;
constexpr int NEWS = 1;                // the id of the latest news
constexpr int64_t DAY = 24 * 60 * 60;  // s
constexpr int GIFTS[] = {50, 75, 100, 150, 200, 300, 500};

struct Offer {
  int Id, Item, Decor, Count, Price;
  bool IsTop;
};
// Buying goes by Id, so each must occur once. The 500 coins of a new account pay for offer 1 at
// 300 but not for offer 7 at 999, which is refused with NotEnoughCoins.
constexpr Offer OFFERS[] = {{1, 276, 0, 1, 300, true},  {2, 264, 0, 5, 250, true},  {3, 297, 0, 16, 40, false},
                            {4, 50, 0, 32, 30, false},  {5, 262, 0, 64, 60, false}, {6, 3, 0, 64, 10, false},
                            {7, 310, 0, 1, 999, false}, {8, 322, 0, 2, 120, false}, {9, 306, 0, 1, 90, false},
                            {10, 267, 0, 1, 80, false}, {11, 57, 0, 1, 400, false}, {12, 344, 0, 8, 20, false},
                            {13, 280, 0, 16, 10, false}};

struct Skin {
  const char* Name;
  int Price, Gender, Index;
};
// Gender and Index together tell a skin apart; Name is only shown. Skins at price 0 count as
// purchased without an entry in the account.
constexpr Skin SKINS[] = {{"Rowan", 0, 1, 0},  {"Miner", 100, 1, 1},  {"Knight", 250, 1, 2}, {"Ranger", 400, 1, 3},
                          {"Linden", 0, 0, 0}, {"Farmer", 100, 0, 1}, {"Queen", 250, 0, 2},  {"Scout", 400, 0, 3}};

struct Account {
  std::string Password, Name, Token;
  int Coins = START_COINS, Day = 1;  // Day: number of his next daily gift
  int64_t Claimed = 0;               // when he took the gift of that day, in seconds since 1970; 0: not yet
  // Transactions and Quests remember what has been paid out, so that a repeated call brings no
  // coins twice.
  std::set<std::string> Transactions;
  std::set<int> Quests;
  std::set<std::pair<int, int>> Skins;
  int64_t Number = 0;
  std::string Role = "player";
  std::set<int64_t> Plans;
};

// Fixed answers, for calls that change nothing.
struct Fixed {
  // Line is the beginning of a method and path, without the query. An empty Answer is sent as
  // status 204.
  const char *Line, *Answer;
};
constexpr const char* WORLDS =
    R"({"Infos":[{"UniqeId":"42","Name":"Castle","Url":"worlds/42","Size":123456,"ServerIconDigest":"ab12","Index":1,"Likes":7,"Downloads":99,"ServerVersion":3,"OwnerPublicKey":"builder","OwnerId":9}]})";
constexpr const char* BLUEPRINTS =
    R"({"Infos":[{"UniqeId":"7","Name":"Windmill","Url":"plans/7","Size":512,"ServerIconDigest":"cd34","Index":2,"Likes":1,"Downloads":2,"ServerVersion":1,"Category":"Houses","CategorySortingIndex":"0001","BlocksCount":321,"Free":0,"Price":80,"IsPurchased":false}]})";
constexpr const char* FURNITURE =
    R"({"Infos":[{"UniqeId":"5","Name":"Kitchen","Url":"packs/5","Size":64,"ServerIconDigest":"ef56","Index":3,"Likes":4,"Downloads":5,"ServerVersion":6,"OwnerPublicKey":"joiner","FurnitureCount":8}]})";
constexpr const char* PLAN_AT_WORK =
    R"({"Id":7,"Name":"Windmill","Url":"plans/7","IconDigest":"cd34","ServerVersion":1,"AppVersion":"5.1.3","ServerUrl":"https://files","CategoryId":2,"CategoryName":"Houses","Free":1,"Price":0,"BlocksCount":321,"Size":512})";
constexpr const char* UPLOAD = R"({"Id":"up-1","Name":"x","FolderName":"in/1","ServerUrl":"https://files"})";
constexpr const char* TABS =
    R"({"Categories":[{"Id":2,"Category":"Houses","Localization":[{"Language":10,"Value":"Houses"}],"IconUri":"","IconDigest":"aa","SortingOrder":1,"Disabled":false}]})";

// The first entry that the line begins with wins, so a longer line must stand before its own
// beginning: after "GET /api/SharedWorlds", the entry for its Categories would never be reached.
const Fixed FIXED[] = {
    {"GET /api/MultiplayerSettings/GetVisibility",
     R"({"SpectatorEnabled":true,"SnowballFightEnabled":true,"EggWarsEnabled":true,"BedWarsEnabled":true,"SkyWarsEnabled":true})"},
    {"GET /api/MultiplayerOnline", R"({"Onlines":[{"WorldId":42,"Online":6}]})"},
    {"GET /api/Benchmark", R"({"Worlds":[{"UniqeId":"1","Name":"Course"}]})"},
    {"GET /api/Nicknames", R"({"Nicknames":["Amber","Birch","Cedar"]})"},
    {"GET /api/VersionState", R"({"VersionState":0})"},
    {"GET /api/Cacheinfo/Blueprints", R"({"Version":4,"Digest":"d1","Url":"https://files/b.zip"})"},
    {"GET /api/SharedBlueprints/AllIds", R"({"Ids":[7,8,9]})"},
    {"GET /api/SharedWorlds/Categories", TABS},
    {"GET /api/SharedBlueprints/Categories", TABS},
    {"GET /api/Furniture/Categories", TABS},
    {"GET /api/SharedWorldsModeration/",
     R"({"Worlds":[{"Id":42,"Name":"Castle","Minigame":null,"ServerVersion":3,"MinVersion":"5.0"}]})"},
    {"GET /api/SharedBlueprintsModeration/", PLAN_AT_WORK},
    {"GET /api/FurnitureModeration/", R"({"Furniture":[{"Id":5,"Name":"Kitchen","SortingId":11}]})"},
    {"GET /api/SharedWorlds", WORLDS},
    {"GET /api/SharedBlueprints", BLUEPRINTS},
    {"GET /api/Furniture", FURNITURE},
    {"POST /api/UploadSharedWorld/Initialize", UPLOAD},
    {"POST /api/UploadSharedWorld/Complete", ""},
    {"POST /api/UploadFurniture/Initialize", UPLOAD},
    {"POST /api/UploadFurniture/Complete", ""},
    {"POST /api/Ratesharedworld/", ""},
    {"POST /api/Ratesharedblueprint/", ""},
    {"POST /api/RateSharedBlueprint/", ""},
    {"POST /api/RateFurniture/", ""},
    {"POST /api/ModerateSharedWorlds/", ""},
    {"POST /api/ModerateFurniture/", ""},
    {"POST /api/SharedWorlds/UpdateIconDigest", ""},
    {"POST /api/SharedWorldsModeration/", "done"},
    {"POST /api/SharedBlueprintsModeration/", "done"},
    {"POST /api/FurnitureModeration/", "done"},
};

std::string Landscape(int width, int height, Engine::Rgba8 ground) {
  Engine::Bitmap picture(width, height, {120, 180, 235, 255});
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // The hill's height changes every 16 columns, in steps of height / 24. At height 360 columns
      // 0 to 15 give 120 - 30 = 90, the next 16 give 120, and those after them 150. The 12 rows
      // next to the edge keep the ground's colour; the deeper ones turn brown.
      const int hill = height / 3 + (x / 16 * 37 % 5 - 2) * height / 24;
      if (y < hill) picture.Set(x, y, ground);
      if (y < hill - 12) picture.Set(x, y, {126, 90, 60, 255});
      const int sunX = x - width * 3 / 4, sunY = y - height * 3 / 4;
      // The larger of the two distances makes the sun a square: at height 360 it reaches 29 pixels
      // to each side of its middle.
      if (std::max(std::abs(sunX), std::abs(sunY)) < height / 12) picture.Set(x, y, {255, 225, 110, 255});
    }
  const auto png = picture.EncodePng();
  return {reinterpret_cast<const char*>(png.data()), png.size()};
}

// Replaces values by senseless ones of the same type.
void TakeSense(Json& value, int kind) {
  // The kind, 0 to 3, picks one value from each table; Handle passes the fault's Status for it.
  // Objects and arrays keep their shape and null stays null, so only the values stop making sense.
  constexpr int64_t NUMBERS[] = {-1, 0, INT32_MAX, INT32_MIN};
  const char* const texts[] = {"", "\n\t%s{0}", "-1", "http://127.0.0.1:1/none"};
  for (Json& part : value)
    if (part.is_structured())
      TakeSense(part, kind);
    else if (part.is_number())
      part = NUMBERS[kind];
    else if (part.is_string())
      part = texts[kind];
    else if (part.is_boolean())
      part = kind % 2 == 0;
}

std::string NewSecret() {  // which no other program can guess
  uint8_t bytes[KitloCore::Guid::SIZE];
  if (getentropy(bytes, sizeof bytes) != 0) throw std::runtime_error("The system has no random bytes");
  return KitloCore::Guid(bytes).ToString("N");
}

Json InEnglish(const std::string& text) { return Json::array({{{"Language", 10}, {"Value", text}}}); }

}  // namespace

// Handlers run on the server's threads while the owner calls the public methods, so whatever
// changes later is touched under Lock. Address and the pictures are complete before the server
// takes its first call and do not change after that.
struct OnlineService::State {
  httplib::Server Server;
  // Noted while the library sets the socket up, because the constructor needs it once more for a
  // longer queue.
  int Listener = -1;  // the server's socket
  std::thread Thread;
  std::string Address;
  const std::string NewsPicture = Landscape(640, 360, {90, 170, 70, 255});
  const std::string PromoPicture = Landscape(512, 512, {200, 170, 90, 255});
  const std::string PromoIcon = Landscape(96, 96, {200, 170, 90, 255});

  mutable std::mutex Lock;
  // Wakes the calls that a fault keeps waiting. It goes with IsEnding, which changes under Lock.
  std::condition_variable Ending;
  bool IsEnding = false;
  std::vector<Call> Fresh;
  std::map<std::string, int> Counts;  // of all calls, by their lines
  Fault Next;
  void (*Print)(const Call&) = nullptr;

  // References to accounts are handed about and compared by address; a map leaves its entries in
  // place when others are added.
  std::map<std::string, Account> Accounts;  // by login
  int Made = 0, Season = 0, PageSize = 1;
  // The account whose coins the public Coins reports.
  std::string Last;
  std::string Folder;  // empty: nothing is kept
  std::optional<Catalogues> Shared;

  // --- Every call

  void Handle(const httplib::Request& request, httplib::Response& response) {
    std::unique_lock guard(Lock);
    const Call call{request.method + " " + request.target, request.get_header_value("Authorization"),
                    request.get_header_value("api-version"), request.get_header_value("Content-Type"), request.body};
    // With a printer set nothing is collected: TakeCalls stays empty and Count stands still.
    // Without one, calls pile up in Fresh until they are taken.
    if (Print) {
      Print(call);
    } else {
      ++Counts[call.Line];
      Fresh.push_back(call);
    }
    const bool isMeant = Next.Kind != Trouble::None && call.Line.find(Next.Only) != std::string::npos;
    const Fault fault = isMeant ? Next : Fault();
    // The fault was copied above, so clearing Next does not touch this call. A Count of 2 spoils
    // two matching calls: 2 becomes 1, then 0, and Next is cleared. A Count of 0 spoils all that
    // match until Fail is called again.
    if (isMeant && Next.Count > 0 && --Next.Count == 0) Next = {};
    // The call takes effect but its answer is lost. A game that then sends the same TransactionId
    // again meets AlreadyCompleted.
    if (fault.IsDone) {
      httplib::Response lost;
      Answer(request, call, lost);
    }

    switch (fault.Kind) {
      case Trouble::Status:
        response.status = fault.Status;
        return;
      case Trouble::Garbage:
        return response.set_content("<html>{]", "text/html");
      case Trouble::Endless:
        // The library calls this after Handle has returned, so it takes the lock itself. Returning
        // false once the service ends is what lets the endless answer stop.
        return response.set_chunked_content_provider("text/html", [this](size_t, httplib::DataSink& sink) {
          std::lock_guard hold(Lock);
          const std::string page(4096, ' ');
          return !IsEnding && sink.write(page.data(), page.size());
        });
      case Trouble::Senseless: {
        httplib::Response sound;
        Answer(request, call, sound);
        // Parses without throwing. An answer that is no JSON, such as a picture, is not made
        // senseless.
        Json answer = Json::parse(sound.body, nullptr, false);
        if (answer.is_discarded()) break;
        TakeSense(answer, fault.Status);
        return response.set_content(answer.dump(), "application/json");
      }
      case Trouble::Swollen:
        return response.set_content(std::string(1 << 20, ' '), "text/html");
      case Trouble::CutOff:
        // Promises 1000 bytes, sends 11 and gives up, so the reader is left in the middle of a
        // value.
        return response.set_content_provider(1000, "application/json", [](size_t, size_t, httplib::DataSink& sink) {
          sink.write("{\"Coins\": 1", 11);
          return false;
        });
      case Trouble::Never:
        // Waiting frees the lock, so other calls are still answered; only this handler's thread is
        // held until the service ends.
        Ending.wait(guard, [this] { return IsEnding; });
        return;
      case Trouble::Late:
        // Leaves the switch afterwards and gets the usual answer, only later. The end of the
        // service cuts the wait short.
        Ending.wait_for(guard, std::chrono::duration<double>(fault.Seconds), [this] { return IsEnding; });
        break;
      case Trouble::None:
        break;
    }
    try {
      Answer(request, call, response);
    } catch (const Refusal& refusal) {
      response.status = refusal.Status;
      const Json error{{"Errors", {{{"ErrorCode", refusal.Code}, {"ExtraMessage", refusal.Message}}}}};
      // Only a 400 carries a code and a message. Others, such as 401, or 204 for no news, go out
      // bare.
      if (refusal.Status == 400) response.set_content(error.dump(), "application/json");
    } catch (const std::exception& fault) {
      // Anything else that throws lands here, for example a body that is no JSON or lacks a field
      // that at() asks for.
      response.status = 400;
      response.set_content(fault.what(), "text/plain");
    }
  }

  void Answer(const httplib::Request& request, const Call& call, httplib::Response& response) {
    // Compared without the query: "GET /api/Coins?x=1" is found as "GET /api/Coins". The line in
    // the list of calls keeps it.
    const std::string line = call.Line.substr(0, call.Line.find('?'));
    auto tell = [&](const Json& answer) { response.set_content(answer.dump(), "application/json"); };
    if (line == "GET /pictures/news.png") return response.set_content(NewsPicture, "image/png");
    if (line == "GET /pictures/promo.png") return response.set_content(PromoPicture, "image/png");
    if (line == "GET /pictures/icon.png") return response.set_content(PromoIcon, "image/png");
    if (line.starts_with("GET /webapimap/")) return tell({{"Balancers", {Address}}});
    if (line == "POST /api/errors" || line.starts_with("GET /pages/"))
      return response.set_content("A page of the stand-in service", "text/plain");
    if (Shared && line == "POST /cgi-bin/upload.cgi") return Shared->Take(request, response);
    if (Shared && (line.starts_with("GET /files/") || line.starts_with("GET /ab/")))
      return Shared->Give(request.path, response);
    if (!line.starts_with("GET /api/") && !line.starts_with("POST /api/")) {
      // With a folder, unknown paths are missing files and must say so; without one, they all get
      // the same greeting.
      if (Shared && line != "GET /") throw Refusal{404, 0, ""};
      return response.set_content("The stand-in service runs", "text/plain");
    }

    const Json body = request.body.empty() ? Json() : Json::parse(request.body);
    // Registering and logging in come before Find, since who calls them has no token yet.
    if (line == "POST /api/Login/Register") {
      tell(Register());
      // Logging in needs no such call: it changes only the token, which is not kept.
      return KeepAccounts();
    }
    if (line == "POST /api/Login/Token") return tell(LogIn(body));
    // From here on a valid token is needed; Find ends the call with 401 otherwise.
    Account& me = Find(call.Authorization);
    if (Shared) {
      const Catalogues::Caller caller{LoginOf(me), me.Number, me.Role == "moderator", me.Coins, me.Plans};
      // No value means that the call is none of the catalogues', and the search goes on below. A
      // null becomes 204, a string plain text, and anything else JSON.
      if (const std::optional<Json> answer = Shared->Answer(request, body, caller, Address)) {
        if (request.method == "POST") KeepAccounts();
        if (answer->is_null()) response.status = 204;
        if (answer->is_string()) return response.set_content(answer->get<std::string>(), "text/plain");
        return tell(answer->is_null() ? Json::object() : *answer);
      }
    }
    if (line == "GET /api/MultiplayerSettings/GetHost") {  // the server of worlds that ./serve starts, too
      const auto sort = KitloCore::FromName<KitloCore::MultiplayerType>(request.get_param_value("multiplayerType"));
      return tell({{"Host", "127.0.0.1"},
                   {"Port", KitloCore::ServerSearch::PORT},
                   {"MultiplayerType", int(sort.value_or(KitloCore::MultiplayerType::None))}});
    }
    // No value leaves the call to FIXED. A refusal leaves by exception and skips the saving below.
    const std::optional<Json> known = AnswerTo(line, body, me);
    if (request.method == "POST") KeepAccounts();
    if (known) return tell(*known);
    for (const Fixed& fixed : FIXED)
      if (line.starts_with(fixed.Line)) {
        if (!*fixed.Answer) response.status = 204;
        return response.set_content(fixed.Answer, "application/json");
      }
    response.status = 404;
  }

  // --- Accounts

  template <class F>
  static void Fields(auto& a, F f) {
    // The one list of what is kept of an account, used for writing and reading alike: f gets each
    // name with a reference to its value. A new field belongs here, or it is lost at a restart.
    // Token is left out, so everyone logs in anew after one.
    f("Password", a.Password), f("Name", a.Name), f("Coins", a.Coins), f("Day", a.Day), f("Claimed", a.Claimed);
    f("Transactions", a.Transactions), f("Quests", a.Quests), f("Skins", a.Skins), f("Number", a.Number);
    f("Role", a.Role), f("Plans", a.Plans);
  }
  // Writes all accounts anew each time. The caller holds Lock, so no other call can change them
  // halfway.
  void KeepAccounts() const {
    if (Folder.empty()) return;
    Json all;
    for (const auto& [login, account] : Accounts)
      Fields(account, [&kept = all["Accounts"][login]](const char* name, const auto& value) { kept[name] = value; });
    // If this began at 0 again, the next to register would be player1 and replace the account of
    // that name.
    all["Made"] = Made;
    const std::filesystem::path file = Folder + "/accounts.json";
    // When the file cannot be written, the service goes on with what it has in memory.
    if (!Engine::Files::WriteText(file, all.dump(1), true)) return;
    std::error_code error;  // other users of this machine must not read the passwords
    std::filesystem::permissions(file, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write, error);
  }
  void OpenFolder(const std::string& folder) {
    const std::string file = folder + "/accounts.json";
    const bool isKnown = ReadKept(file, [this](const Json& all) {
      Made = all.at("Made");
      for (const auto& [login, kept] : all.at("Accounts").items()) {
        Fields(Accounts[login], [&kept = kept](const char* name, auto& value) {
          if (kept.contains(name)) kept.at(name).get_to(value);  // files of earlier versions lack some
        });
        Last = login;
      }
    });
    Shared.emplace(folder);
    Folder = folder;
    if (!isKnown && !Shared->IsEmpty())  // strangers would get the names of those who have shared it
      throw std::runtime_error(file +
                               " is missing, the accounts of those who have shared something. Put it back, or move " +
                               folder + " away.");
  }

  Json Register() {
    // Made only grows, so a login is not given out twice, even after ForgetAccounts.
    Last = "player" + std::to_string(++Made);
    Account& account = Accounts[Last];
    account = {.Password = NewSecret(), .Number = Made};  // no name: the game sends the player's
    // The new account is already in the map, so a size of 1 means that it is the first. Only a
    // service with a folder has a moderator.
    if (Shared && Accounts.size() == 1) account.Role = "moderator";
    Json answer = Greet(account);
    answer["Login"] = Last;
    // The only answer that tells the password; later ones carry just a token.
    answer["Password"] = account.Password;
    return answer;
  }
  Json LogIn(const Json& body) {
    const auto found = Accounts.find(body.at("Login").get<std::string>());
    // An unknown login and a wrong password get the same refusal.
    if (found == Accounts.end() || found->second.Password != body.at("Password").get<std::string>())
      throw Refusal{400, 19, "InvalidUsernameOrPassword"};
    return Greet(found->second);
  }
  Json Greet(Account& account) {
    // Each greeting replaces the token, so an account has one at a time, and calls with the former
    // one get 401.
    account.Token = "token-" + NewSecret();
    return {{"Token", account.Token},
            {"UserName", account.Name},
            {"Coins", {{"Coins", account.Coins}}},
            {"Role", account.Role}};
  }
  std::string LoginOf(const Account& account) const {
    // Goes by address, not by value: the argument must be an entry of Accounts itself. A copy
    // would not be found, and the result is used unchecked.
    return std::ranges::find_if(Accounts, [&account](const auto& each) { return &each.second == &account; })->first;
  }
  Account& Find(const std::string& authorization) {
    // Accounts without a token are passed over; otherwise a bare "Bearer " would match them.
    for (auto& [login, account] : Accounts)
      if (!account.Token.empty() && authorization == "Bearer " + account.Token) return account;
    throw Refusal{401, 0, ""};
  }

  // A day after a gift was taken the next one waits.
  static void BeginDay(Account& me) {
    // No clock runs for this: the day turns when somebody asks. It moves on by one however long he
    // stayed away, so a gift taken on day 3 and a return after 50 hours make day 4, not 5.
    if (me.Claimed == 0 || std::time(nullptr) - me.Claimed < DAY) return;
    ++me.Day;
    me.Claimed = 0;
  }
  static std::string TimeLeft(const Account& me) {
    // Kept to at most 23:59:59, so that the hours stay below 24. 3725 seconds left are written as
    // 01:02:05.
    const int64_t left =
        me.Claimed == 0 ? DAY - 1 : std::clamp<int64_t>(me.Claimed + DAY - std::time(nullptr), 0, DAY - 1);
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", int(left / 3600), int(left / 60 % 60), int(left % 60));
    return text;
  }

  // --- Calls of an account

  std::optional<Json> AnswerTo(const std::string& line, const Json& body, Account& me) {
    auto balance = [&]() -> Json { return {{"Coins", me.Coins}}; };
    auto pay = [&](int price) {
      // Tested before anything is taken, so a refused purchase leaves the account as it was and no
      // price brings the coins below zero.
      if (me.Coins < price) throw Refusal{400, 2, "NotEnoughCoins"};
      me.Coins -= price;
      return balance();
    };
    if (line == "POST /api/Login/UpdateAuthorization") return Greet(me);
    if (line == "GET /api/Coins") return balance();
    if (line == "POST /api/Coins") {
      // The insertion fails for an id seen before, so sending a call again after a lost answer
      // pays nothing more.
      if (!me.Transactions.insert(body.at("TransactionId")).second) throw Refusal{400, 6, "AlreadyCompleted"};
      // Type 0 brings the fixed reward whatever the body says; for other types the body names the
      // sum.
      me.Coins += body.at("Type") == 0 ? VIDEO_REWARD : body.at("Coins").get<int>();
      return balance();
    }
    if (line == "POST /api/QuestRewards") {
      // Quests already paid are passed over and not refused: 3, 3 and 5, all new, bring 20 coins.
      for (int quest : body.at("QuestIds"))
        if (me.Quests.insert(quest).second) me.Coins += QUEST_REWARD;
      return balance();
    }
    // Before both calls below, so that looking and claiming see the same day.
    if (line.find("/api/DailyReward") != line.npos) BeginDay(me);
    if (line == "GET /api/DailyReward")
      return Json{
          {"CanClaim", me.Claimed == 0}, {"CurrentDay", me.Day}, {"TimeLeft", TimeLeft(me)}, {"Rewards", GIFTS}};
    if (line == "POST /api/DailyReward/Claim") {
      if (me.Claimed != 0) throw Refusal{400, 25, "DailyRewardWasAlreadyTaken"};
      me.Claimed = std::time(nullptr);
      // Day goes on counting while the gifts start over: day 1 brings 50, day 7 brings 500, and
      // day 8, at index 7 % 7 = 0, brings 50 again.
      me.Coins += GIFTS[size_t(me.Day - 1) % std::size(GIFTS)];
      return balance();
    }
    if (line == "GET /api/ItemsShop") {
      Json items = Json::array();
      for (const Offer& offer : OFFERS)
        items.push_back({{"Id", offer.Id},
                         {"ItemId", offer.Item},
                         {"DecorId", offer.Decor},
                         {"Count", offer.Count},
                         {"Price", offer.Price},
                         {"TopSeller", offer.IsTop}});
      return Json{{"Items", items}};
    }
    if (line == "POST /api/ItemsShop/Buy") {
      // Only the coins change; what was bought is not noted anywhere in the account.
      for (const Offer& offer : OFFERS)
        if (body.at("Id") == offer.Id) return pay(offer.Price);
      throw Refusal{400, 1, "NotFound"};
    }
    if (line == "GET /api/Skins") {
      Json skins = Json::array();
      for (const Skin& skin : SKINS)
        skins.push_back({{"Name", skin.Name},
                         {"Price", skin.Price},
                         {"Gender", skin.Gender},
                         {"SkinIndex", skin.Index},
                         {"IsPurchased", skin.Price == 0 || me.Skins.contains({skin.Gender, skin.Index})}});
      return Json{{"Skins", skins}};
    }
    if (line == "POST /api/Skins/Buy") {
      const Json& item = body.at("Item");
      for (const Skin& skin : SKINS) {
        if (item.at("Gender") != skin.Gender || item.at("SkinIndex") != skin.Index) continue;
        // Comes before the payment, or a second purchase would cost coins for nothing.
        if (me.Skins.contains({skin.Gender, skin.Index})) throw Refusal{400, 3, "AlreadyBought"};
        // Pays first: if the coins do not suffice, pay throws and the skin is not added.
        Json answer = pay(skin.Price);
        me.Skins.insert({skin.Gender, skin.Index});
        return answer;
      }
      throw Refusal{400, 1, "NotFound"};
    }
    // The same 80 that BLUEPRINTS names as the price, so the two must change together.
    if (line == "POST /api/SharedBlueprints/Buy") return pay(80);
    if (line == "POST /api/SharedBlueprints/Store") return balance();
    if (line == "POST /api/SharedBlueprints/BuyInstantBuild") return pay(50);
    if (line.starts_with("POST /api/SharedBlueprints/") && line.ends_with("/Unlock"))
      return Json{{"Blueprint", Json::parse(BLUEPRINTS).at("Infos").at(0)}};
    // The bare line gets a list; with a slash and more behind it, FIXED answers with the plan
    // alone.
    if (line == "GET /api/SharedBlueprintsModeration") return Json::array({Json::parse(PLAN_AT_WORK)});
    if (line == "POST /api/Userinfo/UpdateUsername") {
      me.Name = body.at("UserName");
      return Json::object();
    }
    return Setting(line);
  }

  // Answers that depend on the service and not on who asks. Having no value here means that FIXED
  // is searched next.
  std::optional<Json> Setting(const std::string& line) const {
    if (line == "GET /api/Social")
      return Json{{"WikiUri", Address + "/pages/wiki"},
                  {"ForumUri", Address + "/pages/forum"},
                  {"WebsiteUri", Address + "/pages/home"},
                  {"YoutubeUri", Address + "/pages/films"},
                  {"TwitterUri", ""}};
    if (line == "GET /api/RateUs") return Json{{"RateUsUrls", InEnglish(Address + "/pages/feedback")}};
    if (line == "GET /api/Advertising")
      return Json{{"AdvertisingType", 1},         {"BannerEnabled", true}, {"InterstitialEnabled", true},
                  {"RewardedVideoEnabled", true}, {"YandexEnabled", true}, {"Reward", VIDEO_REWARD}};
    // Season 0 means that there is none, and its end lies far in the past.
    if (line == "GET /api/SeasonEvents")
      return Json{{"EventType", Season}, {"EventEndDate", Season ? "2099-12-31T00:00:00Z" : "0001-01-01T00:00:00"}};
    if (line == "GET /api/Promo")
      return Json{{"PromoDatas",
                   {{{"Name", "Sandcastle"},
                     {"ImageUri", Address + "/pictures/promo.png"},
                     {"IconUri", Address + "/pictures/icon.png"},
                     {"ShopUri", Address + "/pages/sandcastle"}}}}};
    if (line == "GET /api/SharedWorlds") {
      const Json world = Json::parse(WORLDS).at("Infos").at(0);
      // The parentheses matter: a count and a value make an array of PageSize copies, while braces
      // would make a list of the two.
      return Json{{"Infos", Json(size_t(PageSize), world)}};
    }
    if (!line.starts_with("GET /api/news/")) return {};
    // The path ends with the id of the last news he has read. With NEWS at 1, ".../0" gets the
    // news and ".../1" gets 204; an ending that is no number reads as 0.
    if (NEWS <= std::atoi(line.c_str() + line.rfind('/') + 1)) throw Refusal{204, 0, ""};  // he has read the latest
    return Json{{"Id", NEWS},
                {"ImageUri", Address + "/pictures/news.png"},
                {"Subject", InEnglish("The fair comes to the hills")},
                {"Content", InEnglish("Traders from all lands set up their stalls. Bring your best wool, and stay for "
                                      "the dance at sunset!")},
                {"NewsUri", InEnglish(Address + "/pages/fair")}};
  }
};

OnlineService::OnlineService(int port, const std::string& folder) : _state(std::make_unique<State>()) {
  State& s = *_state;
  // The accounts are read before the port opens, so the first call already finds them. If the
  // folder is refused, this throws and no server starts.
  if (!folder.empty()) s.OpenFolder(folder);
  auto handle = [&s](const httplib::Request& request, httplib::Response& response) { s.Handle(request, response); };
  s.Server.Get("/.*", handle);
  s.Server.Post("/.*", handle);
  s.Server.set_keep_alive_max_count(1);  // so that the server can stop at once
  s.Server.set_socket_options([&s](int socket) {
    const int yes = 1;  // by the library's own options a second service could share the port
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    s.Listener = socket;
  });
  const char* here = "127.0.0.1";
  // Port 0 takes any free one; Address then tells which.
  if (port == 0)
    port = s.Server.bind_to_any_port(here);
  else if (!s.Server.bind_to_port(here, port))
    throw std::runtime_error("Port " + std::to_string(port) + (errno == EACCES ? " is only for root." : " is taken."));
  if (port < 0) throw std::runtime_error("The stand-in service finds no free port");
  // The library lets only five connections wait, and whoever finds no place tries again after a whole second. A
  // download opens up to thirty.
  listen(s.Listener, 128);
  s.Address = "http://127.0.0.1:" + std::to_string(port);
  // Started last, when Address and the accounts are ready for the handlers.
  s.Thread = std::thread([&s] { s.Server.listen_after_bind(); });
}

OnlineService::~OnlineService() {
  {
    std::lock_guard guard(_state->Lock);
    // Changed under the lock, because a handler between its test and its wait would otherwise miss
    // the wake-up and sleep on.
    _state->IsEnding = true;
  }
  // Handlers held by a fault must return first, since the join below waits for the server to
  // finish with them.
  _state->Ending.notify_all();
  while (!_state->Server.is_running()) std::this_thread::yield();
  // Stopping a server that does not run yet has no effect, hence the loop above: without it the
  // join could wait for good.
  _state->Server.stop();
  _state->Thread.join();
}

const std::string& OnlineService::Address() const { return _state->Address; }

void OnlineService::Fail(Fault fault) {
  std::lock_guard guard(_state->Lock);
  // Replaces an earlier fault together with whatever was left of its count.
  _state->Next = std::move(fault);
}
void OnlineService::OnCall(void (*print)(const Call&)) {
  std::lock_guard guard(_state->Lock);
  _state->Print = print;
}
std::vector<OnlineService::Call> OnlineService::TakeCalls() {
  std::lock_guard guard(_state->Lock);
  // Empties the list, so each call is handed out once. Count has its own numbers and does not
  // notice.
  return std::exchange(_state->Fresh, {});
}
int OnlineService::Count(const std::string& line) const {
  std::lock_guard guard(_state->Lock);
  int count = 0;
  // Goes by the beginning of the line, so "GET /api/Coins" also counts calls with a query behind
  // it.
  for (const auto& [call, times] : _state->Counts) count += call.starts_with(line) ? times : 0;
  return count;
}

void OnlineService::ExpireTokens() {
  std::lock_guard guard(_state->Lock);
  // The accounts stay: calls get 401 until the game logs in again with its password.
  for (auto& [login, account] : _state->Accounts) account.Token.clear();
}
void OnlineService::ForgetAccounts() {
  std::lock_guard guard(_state->Lock);
  // In memory only; the file keeps the old accounts until the next call that saves.
  _state->Accounts.clear();
}
void OnlineService::PassDay(int secondsLeft) {
  std::lock_guard guard(_state->Lock);
  // Moves the claim back in time instead of turning the clock: with 10 seconds left, a gift taken
  // just now looks 86390 seconds old. A Claimed of 0 means not taken and must stay 0.
  for (auto& [login, account] : _state->Accounts)
    if (account.Claimed != 0) account.Claimed -= DAY - secondsLeft;
}
void OnlineService::SetCoins(int coins) {
  std::lock_guard guard(_state->Lock);
  for (auto& [login, account] : _state->Accounts) account.Coins = coins;
}
int OnlineService::Coins() const {
  std::lock_guard guard(_state->Lock);
  // Last can name an account that has been forgotten; that counts as no coins.
  const auto found = _state->Accounts.find(_state->Last);
  return found == _state->Accounts.end() ? 0 : found->second.Coins;
}
void OnlineService::BeginSeason(int type) {
  std::lock_guard guard(_state->Lock);
  _state->Season = type;
}
void OnlineService::SetPageSize(int worlds) {
  std::lock_guard guard(_state->Lock);
  _state->PageSize = worlds;
}

}  // namespace Qel::Tools
