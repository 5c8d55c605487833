// A bobber never lies in a block; concrete powder hardens in water.
#include "blocks/Block.h"
#include "engine/ui/Button.h"
#include "helpers/values/VectorExtension.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/NetRecords.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Vec3;
using Utils = PlayTestUtils;

class BobberTests final : public PlayTestBase {
 public:
  // Casts five times and looks at the cell in which the bobber is found each time. The same button
  // casts the line and takes it in again, so every round has to end with the bobber gone.
  void BobberFallingTest() {
    constexpr int CASTS = 5;
    constexpr const char* BOBBER = "ItemGO(Clone)";
    ClientPlayerController& player = EnterNewWorld(0);
    Utils::Sleep({}, 1);
    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Fishing_Rod, 0), player);
    Utils::Sleep({}, 1);
    for (int i = 0; i < CASTS; ++i) {
      const Vector3i feet = player.CurrentPosWorld();
      // The aim moves half a block along z with each cast: 0, 0.5, 1, 1.5 and 2 from the cell of
      // the feet.
      LookAt(Vec3(feet.x, feet.y, float(feet.z) + 0.5f * float(i)));
      Utils::WaitForActiveAndClick<Engine::Button>({}, Paths::ACTION, 0.5);
      Utils::WaitForActive({}, BOBBER);
      const Vector3i cell = RoundToV3i(Utils::Find(BOBBER)->Pose.Position());
      Assert::IsFalse(BlockAt(cell).Block().IsCollider(), "The bobber lies in " + ToString(BlockAt(cell).ItemId()));
      Utils::WaitForActiveAndClick<Engine::Button>({}, Paths::ACTION, 0.5);
      // Without this wait the next round could find the old bobber and check it in place of the
      // new one.
      Utils::WaitForDeactive({}, BOBBER);
    }
  }
};

class ConcretePowderTest final : public PlayTestBase {
 public:
  // Brings powder and water together in several ways: powder that stands before the water comes,
  // powder set down afterwards, and powder that falls in. A piston then pushes one more block of
  // powder. All cells are offsets from the feet as read once at the start, so later movement does
  // not shift them.
  void Transformation() {
    ClientPlayerController& player = EnterNewWorld(0, 666);
    player.EnableFly(true);
    const Vector3i feet = player.CurrentPosWorld();
    const auto build = [&](Vector3i offset, ItemId id) {
      return Utils::BuildBlock(player, feet + offset, ItemSet::GetItemClone(id, 0)).WorldPos;
    };
    LookAt(feet + Vector3i(0, -1, 2));
    Utils::DestroyBlockAtCenter({});
    LookAt(feet + Vector3i(0, 0, 2));
    std::vector<Vector3i> around;
    // Five cells around (0, 0, 2), where the water goes; the side towards the player, (0, 0, 1),
    // stays open.
    for (Vector3i offset : {Vector3i(-1, 0, 2), {-1, 0, 3}, {0, 0, 3}, {1, 0, 3}, {1, 0, 2}})
      around.push_back(build(offset, ItemId::Concrete_Powder));
    Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Water_Bucket, 0), player);
    Tap();
    Utils::Sleep({}, 2);
    // This one is set only after the water has had two seconds to spread.
    around.push_back(build({2, 0, 2}, ItemId::Concrete_Powder));
    around.push_back(feet + Vector3i(0, 0, 2));  // the next powder falls into the water there
    // Built three cells above the water, so the cell to check is the one where it lands, not the
    // one build returns.
    build({0, 3, 2}, ItemId::Concrete_Powder);
    // Lever, piston and powder stand in a row along x, at -1, 0 and 1.
    build({0, 1, 3}, ItemId::Piston);
    build({1, 1, 3}, ItemId::Concrete_Powder);
    const Vector3i lever = build({-1, 1, 3}, ItemId::Lever);
    player.Hotbar()->Select(2);
    LookAt(lever);
    Tap();
    LookAt(feet + Vector3i(1, 1, 3));
    Utils::Sleep({}, 1);
    for (Vector3i place : around)
      Assert::AreEqual(ItemId::Concrete, BlockAt(place).ItemId(), "Powder in the water has not hardened");
    // The head now fills the cell where the powder was built, so the powder must have made way.
    Assert::AreEqual(ItemId::Piston_Head, BlockAt(feet + Vector3i(1, 1, 3)).ItemId(), "The piston has pushed nothing");
  }
};

}  // namespace

Suite BobberSuite() {
  return MakeSuite<BobberTests>("BobberTests", {{"BobberFallingTest", &BobberTests::BobberFallingTest}});
}
Suite ConcretePowderSuite() {
  return MakeSuite<ConcretePowderTest>("ConcretePowderTest", {{"Transformation", &ConcretePowderTest::Transformation}});
}

}  // namespace Qel::Quarvo::PlayTests
