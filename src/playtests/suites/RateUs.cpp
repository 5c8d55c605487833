// After some starts the game asks how it is liked: once, or again when it is put off.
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
  void LowRate() { CheckPage("Star3", "feedback"); }
  void HighRate() { CheckPage("Star4", "shop"); }

  void NeverShow() {  // to those who have given a rating
    Answer("Star5");
    for (int i = 0; i < STARTS; ++i) {
      Start();
      Assert::IsFalse(Utils::IsActive(QUESTION), "It is asked again after a rating");
    }
  }

  void ShowLater() {
    Answer("Later");
    for (int i = 0; i < STARTS; ++i) {
      Assert::IsFalse(Utils::IsActive(QUESTION), "It is asked again too soon");
      Start();
    }
    Utils::WaitForActive({}, QUESTION, 15);
  }

 private:
  void CheckPage(std::string_view button, std::string_view page) {
    Answer(button);
    const std::vector<std::string>& opened = _online->OpenedAddresses();
    Assert::IsTrue(opened.size() == 1 && opened[0].ends_with(page), "He is not led to the right page");
  }

  static constexpr std::string_view QUESTION = "RateUsPanel";
  static constexpr int STARTS = 5;  // until it is asked

  void Answer(std::string_view button) {
    const Utils test;
    _online.emplace();
    for (int i = 0; i < STARTS; ++i) {
      Assert::IsFalse(Utils::IsActive(QUESTION), "It is asked too soon");
      Start();
      if (i == 0) WaitForPlayScreen({});  // the comics count as seen
    }
    Utils::WaitForActive({}, QUESTION);
    Utils::WaitForActiveAndClick<Engine::Button>({}, std::string(QUESTION) + "/" + std::string(button), 15);
    Assert::IsFalse(Utils::IsActive(QUESTION), "The question stays");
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
  return MakeSuite<S>("RateUsTests", {{"LowRate", &S::LowRate},
                                      {"HighRate", &S::HighRate},
                                      {"NeverShow", &S::NeverShow},
                                      {"ShowLater", &S::ShowLater}});
}

}  // namespace Qel::Quarvo::PlayTests
