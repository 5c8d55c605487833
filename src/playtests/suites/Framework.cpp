// Tests of the helpers that the other suites stand on.
#include "helpers/paths/PathHelper.h"
#include "items/ItemSet.h"
#include "kitlo/records/NetRecords.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Utils = PlayTestUtils;

class FrameworkTests final : public PlayTestBase {
 public:
  // Four objects show what is cleared: a plain one, its child, one kept across scenes and one
  // switched off. Only the last may survive. The references turn false once their object is gone,
  // which is what the checks read.
  void ClearObjects() {
    const Utils test;
    const Engine::ObjectRef seen = Engine::SceneObject::Create("Seen"),
                            part = Engine::SceneObject::Create("Part", seen),
                            kept = Engine::SceneObject::Create("Kept"), hidden = Engine::SceneObject::Create("Hidden");
    // Being kept across scenes must not protect an object from ClearObjects.
    kept->KeepAcrossScenes();
    hidden->SetActive(false);
    Utils::ClearObjects();
    Assert::IsFalse(seen || part || kept, "An object is still there");
    Assert::IsTrue(bool(hidden), "An object that is switched off is gone");
  }

  // A world from a prepared folder is entered like the last one of a player.
  void PreparedWorld() {
    const std::string name = "Prepared";
    ClientPlayerController& builder = EnterNewWorld(0, 42);
    // The glass is the mark by which the copied world is recognised at the end.
    const Vector3i place = builder.CurrentPosWorld() + Vector3i(2, 0, 2);
    Utils::BuildBlock(builder, place, ItemSet::GetItemClone(ItemId::Glass, 0));
    LeaveWorld({});
    PlaySession::Current().Reset();
    // The copy has to be made before the worlds are deleted below; from then on it is the only
    // source of the glass. Each folder found goes to the same target, so this relies on there
    // being a single world.
    for (const auto& [_, world] : PathHelper::GetPathes(PathHelper::EditorSavePath))
      PathHelper::CopyDirectory(world, Utils::InputWorldsDir / name, false, true);

    const Utils test;  // deletes all worlds
    Utils::StartGame({}, name);
    Utils::PlayDefaultWorld({}, true);
    Utils::WaitForWorldLoaded({});
    Assert::AreEqual(ItemId::Glass, BlockAt(place).ItemId(), "It is another world");
  }

  void Breadcrumbs() {
    Assert::AreEqual(std::string(), PlayTestContext(false).ToString(), "A new trail is not empty");
    const PlayTestContext context;
    // Stays empty if the wait does not throw, and then the check of the beginning fails as well.
    std::string failure;
    try {
      Utils::WaitForActive(context, "Nowhere", 0.1);
    } catch (const AssertionFailed& timeout) {
      failure = timeout.what();
    }
    // The beginning must match to the letter, while the trail may stand anywhere in the text.
    Assert::IsTrue(failure.starts_with("WaitForActive: timeout! Obj is: Nowhere\n\n---\n"), "It says: " + failure);
    Assert::IsTrue(failure.find("Breadcrumbs") != std::string::npos, "It does not say where it began");
  }
};

}  // namespace

Suite FrameworkSuite() {
  using S = FrameworkTests;
  return MakeSuite<S>(
      "FrameworkTests",
      {{"ClearObjects", &S::ClearObjects}, {"PreparedWorld", &S::PreparedWorld}, {"Breadcrumbs", &S::Breadcrumbs}});
}

}  // namespace Qel::Quarvo::PlayTests
