#include <gtest/gtest.h>

#include <algorithm>

#include "blueprints/guides/BlueprintEntity.h"
#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Rotation = Blueprint::Rotation;

constexpr DimensionType HERE = DimensionType::Upper;
constexpr Vector3i PLACE = TestPlay::START + Vector3i(6, 0, 6);

struct Guides : testing::Test {
  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};

  BlueprintManager& Manager() { return *Play.Services().BlueprintManager(); }

  // Two planks, and a bed of a colour on top of them.
  static BlueprintPtr Plan() {
    auto plan = std::make_shared<Blueprint>();
    plan->Size = {1, 2, 2};
    const BlockData bed = BlockData(ItemId::Bed, 3 << 1)
                              .WithHeight(11)
                              .WithFace(KitloCore::Direction::South)
                              .WithOverlay(KitloCore::Direction::None);
    BlockData head = bed;
    head.SetDecorId(3 << 1 | 1);
    plan->Items = {{ItemId::Wooden_Planks, 2}, {ItemId::Wooden_Planks, 2}, bed, head};
    plan->SetName("Bedstead");
    return plan;
  }
  BlueprintData& Lay(BlueprintPtr plan, Vector3i place, Rotation turn = Rotation::Degree0, DimensionType where = HERE) {
    Manager().CreateBlueprintInstance(Blueprint::Build(Play.Services(), std::move(plan), where, place, false, turn));
    Play.Tick();
    return *Manager().Guides().back();
  }
  bool Tap(Vector3i place, DimensionType where = HERE) {
    const bool isBuilt =
        BlueprintWorldExtention::BuildBlock(Play.Player(), where, place, Play.Services(), nullptr, false).Success;
    Play.Tick();
    return isBuilt;
  }
  BlueprintEntity* Mark() {
    return BlueprintEntity::ActiveEntities().empty() ? nullptr : BlueprintEntity::ActiveEntities().front();
  }
};

TEST_F(Guides, AreFilledAlongTheMark) {
  BlueprintData& guide = Lay(Plan(), PLACE);
  const KitloCore::Guid id = guide.Guid;
  EXPECT_EQ(guide.TotalBlockCount(), 4);
  EXPECT_EQ(Play.Id(PLACE), ItemId::Air);
  EXPECT_TRUE(Play.At(PLACE).IsVisibleBlueprint());
  EXPECT_TRUE(Play.At(PLACE + Vector3i::Up).IsInvisibleBlueprint());

  for (int left : {3, 2}) {
    ASSERT_TRUE(Mark() && Mark()->HasSelection());
    EXPECT_TRUE(Tap(Mark()->WorldSelectionPos()));
    EXPECT_EQ(Manager().CountBlocks(id).Count, left);
  }
  // One that is dug out again is missing again.
  Play.Services().GeneralBuildManager()->Dig(HERE, PLACE, nullptr, false);
  Play.Tick();
  EXPECT_EQ(Manager().CountBlocks(id).Count, 3);
  EXPECT_TRUE(Play.At(PLACE).IsVisibleBlueprint());
  EXPECT_TRUE(Tap(PLACE));

  EXPECT_FALSE(Tap(PLACE + Vector3i(0, 1, 1)));  // a bed is set by its foot
  EXPECT_TRUE(Tap(Mark()->WorldSelectionPos()));
  Play.Tick(2);
  EXPECT_FALSE(Manager().IsBlueprintValid(id));
  EXPECT_FALSE(Mark());
  for (int i = 0; i < 4; ++i) {
    const Vector3i at = PLACE + Vector3i(0, i / 2, i % 2);
    EXPECT_EQ(Play.At(at).ItemId(), Plan()->Items[size_t(i)].ItemId()) << i;
    EXPECT_EQ(Play.At(at).DecorId(), Plan()->Items[size_t(i)].DecorId()) << i;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
