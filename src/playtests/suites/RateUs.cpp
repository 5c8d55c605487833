// After some starts the game asks how players like it: once, or again when they put it off.
#include "engine/ui/Button.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

class RateUsTests final : public PlayTestBase {
 public:
  // The border lies between three and four stars: up to there the address opened must end in
  // "feedback", from there in "shop".
  void LowRate() { CheckPage("Star3", "feedback"); }
  void HighRate() { CheckPage("Star4", "shop"); }

  void NeverShow() {  // players who have given a rating are not asked again
    Answer("Star5");
    RateUsAgain();
    // Here the panel staying away is the good outcome, so the final false keeps the wait from
    // counting its absence as a failure. The full 15 seconds give a late question time to appear.
    Utils::WaitForActive({}, QUESTION, 15, false);
    Assert::IsFalse(Utils::IsActive(QUESTION), "It is asked again after a rating");
    WaitForPlayScreen({});
  }

  void ShowLater() {
    Answer("Later");
    RateUsAgain();
    Utils::WaitForActive({}, QUESTION, 15);
  }

 private:
  static constexpr std::string_view QUESTION = "RateUsPanel";
  static constexpr int STARTS = 5;  // number of starts until the game asks

  void CheckPage(std::string_view button, std::string_view page) {
    Answer(button);
    // Exactly one address must have been opened; a second one fails the test even if the first is
    // right.
    const std::vector<std::string>& opened = _online->OpenedAddresses();
    Assert::IsTrue(opened.size() == 1 && opened[0].ends_with(page), "He is not led to the right page");
  }

  // Brings the question up by itself, so tests call it first, then checks that the panel closes on
  // the answer.
  void Answer(std::string_view button) {
    RateUsFirstTime();
    Utils::WaitForActiveAndClick<Engine::Button>({}, std::string(QUESTION) + "/" + std::string(button), 15);
    Assert::IsFalse(Utils::IsActive(QUESTION), "The question stays");
  }

  void RateUsFirstTime() {
    const Utils test;
    // Created before the first start and kept in the member, because CheckPage reads the opened
    // addresses after this method has returned.
    _online.emplace();
    Start();
    WaitForPlayScreen({});  // afterwards the comics count as seen
    // Counts from 1 because the Start above was the first: 1 + 4 makes the 5 STARTS.
    for (int i = 1; i < STARTS; ++i) StartUnasked();
    Utils::WaitForActive({}, QUESTION);
  }

  // Makes a full round of starts after an answer but does not judge the last one; the caller
  // decides whether the question must then appear.
  static void RateUsAgain() {
    for (int i = 0; i < STARTS; ++i) StartUnasked();
  }

  static void StartUnasked() {
    // Looks at the state left by the previous start, so the question may appear only after the
    // last start of a round.
    Assert::IsFalse(Utils::IsActive(QUESTION), "It is asked too soon");
    Start();
  }

  static void Start() {
    PlaySession::Current().Reset();
    Utils::StartGame({});
    Utils::Sleep({}, 2);
  }

  std::optional<OnlineWorld> _online;
};

}  // namespace

Suite RateUsSuite() {
  using S = RateUsTests;
  constexpr TestTraits SHORT{.Limit = 180};
  return MakeSuite<S>("RateUsTests", {{"LowRate", &S::LowRate, SHORT},
                                      {"HighRate", &S::HighRate, SHORT},
                                      {"NeverShow", &S::NeverShow, SHORT},
                                      {"ShowLater", &S::ShowLater, SHORT}});
}

}  // namespace Qel::Quarvo::PlayTests
