/*
 * Gives each game that starts a service, adverts, a desktop and scores that stay within the test.
 * The constructor hangs a function on the session's Prepare, which writes online.json with the
 * address of the service and replaces the game's ports. The browser is shared by all these games,
 * so the addresses they open collect in one list, while adverts and scores are made anew at each
 * start.
 */
#include "playtests/framework/OnlineWorld.h"

#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/ports/IDesktop.h"
#include "engine/platform/ports/IGameServices.h"
#include "engine/platform/ports/SystemPorts.h"
#include "playtests/framework/PlaySession.h"
#include "ui/online/AdSimulator.h"

namespace Qel::Quarvo::PlayTests {

namespace {

constexpr const char* FOLDER = "service";  // in the working folder of the test

std::string EmptyFolder() {
  Engine::Files::DeleteTree(std::filesystem::absolute(FOLDER));
  return FOLDER;
}

// A service for scores: a player who is asked signs in; without a question he stays undecided.
class Scores final : public Engine::IGameServices {
 public:
  bool IsAvailable() const override { return true; }
  // Asking without Always also ends an earlier sign-in. The answer comes before SignIn returns.
  void SignIn(Asking asking, std::function<void(SignInResult)> done) override {
    _isSignedIn = asking == Asking::Always;
    if (done) done(_isSignedIn ? SignInResult::SignedIn : SignInResult::Undecided);
  }
  void SignOut() override { _isSignedIn = false; }
  std::string PlayerId() const override { return _isSignedIn ? "player" : ""; }
  void ReportProgress(const std::string&, double) override {}
  void ReportScore(const std::string&, int64_t, std::function<void(bool)> done) override {
    if (done) done(true);
  }
  void ShowAchievements() override {}
  void ShowScores() override {}

 private:
  bool _isSignedIn = false;
};

}  // namespace

class OnlineWorld::Browser final : public Engine::IDesktop {
 public:
  std::vector<std::string> Opened;
  bool OpenAddress(const std::string& address) override {
    Opened.push_back(address);
    return true;
  }
  // Answers at once with an empty path.
  void PickFile(const std::vector<std::string>&, std::function<void(const std::filesystem::path&)> done) override {
    if (done) done({});
  }
};

const std::vector<std::string>& OnlineWorld::OpenedAddresses() const { return _browser->Opened; }

OnlineWorld::OnlineWorld(bool keepsFiles)
    : Service(0, keepsFiles ? EmptyFolder() : ""), _browser(std::make_shared<Browser>()) {
  // Captures the address and the browser themselves instead of `this`, so the function does not
  // depend on where the OnlineWorld lies.
  PlaySession::Current().Prepare = [address = Service.Address(), browser = _browser](GameOptions&) {
    // Holds the opening quote of a JSON string; each use below adds the name of the page and the
    // closing quote.
    const std::string page = "\"" + address + "/pages/";
    Engine::Files::WriteText(Engine::Paths::Data() / "online.json",
                             "{\"Servers\": {\"Release\": \"" + address + "\"}, \"StorePage\": " + page +
                                 "shop\", \"FeedbackPage\": " + page + "feedback\"}");
    Engine::SystemPorts& ports = PlaySession::Current().App().Ports();
    ports.Ads = std::make_shared<AdSimulator>();
    ports.Desktop = browser;
    ports.GameServices = std::make_shared<Scores>();
  };
}

// The session has one Prepare, so two of these must not overlap: the second replaces the function
// of the first, and whichever ends first removes it.
OnlineWorld::~OnlineWorld() { PlaySession::Current().Prepare = {}; }

}  // namespace Qel::Quarvo::PlayTests
