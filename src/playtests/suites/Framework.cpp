// What the other suites stand on.
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

class FrameworkTests final : public PlayTestBase {
 public:
  void ClearObjects() {
    const Utils test;
    const Engine::ObjectRef seen = Engine::SceneObject::Create("Seen"),
                            part = Engine::SceneObject::Create("Part", seen),
                            kept = Engine::SceneObject::Create("Kept"), hidden = Engine::SceneObject::Create("Hidden");
    kept->KeepAcrossScenes();
    hidden->SetActive(false);
    Utils::ClearObjects();
    Assert::IsFalse(seen || part || kept, "An object is still there");
    Assert::IsTrue(bool(hidden), "An object that is switched off is gone");
  }

  void Breadcrumbs() {
    Assert::AreEqual(std::string(), PlayTestContext(false).ToString(), "A new trail is not empty");
    const PlayTestContext context;
    std::string failure;
    try {
      Utils::WaitForActive(context, "Nowhere", 0.1);
    } catch (const AssertionFailed& timeout) {
      failure = timeout.what();
    }
    Assert::IsTrue(failure.starts_with("WaitForActive: timeout! Obj is: Nowhere\n\n---\n"), "It says: " + failure);
    Assert::IsTrue(failure.find("Breadcrumbs") != std::string::npos, "It does not say where it began");
  }
};

}  // namespace

Suite FrameworkSuite() {
  using S = FrameworkTests;
  return MakeSuite<S>("FrameworkTests", {{"ClearObjects", &S::ClearObjects}, {"Breadcrumbs", &S::Breadcrumbs}});
}

}  // namespace Qel::Quarvo::PlayTests
