#include "network/sync/Peer2PeerChunkManager.h"

#include <gmock/gmock.h>

#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

using enum ChunkAction;
using testing::ElementsAre;

TEST(Peer2PeerChunkManager, PlansBegin) {
  using M = Peer2PeerChunkManager;
  EXPECT_THAT(M::PlanFor(M::None), ElementsAre(Create, Save, Send));
  EXPECT_THAT(M::PlanFor(M::IsSaved), ElementsAre(Send));
  EXPECT_THAT(M::PlanFor(M::IsSaved | M::HasDiffs), ElementsAre(Load, Apply, Save, Send));
  EXPECT_THAT(M::PlanFor(M::IsSaved | M::Loaded | M::HasDiffs), ElementsAre(Apply, Save, Send));
  EXPECT_ANY_THROW(M::PlanFor(16));
}

TEST(SendChunkPipeline, WaitsForAColumnThatIsMade) {
  TestWorld world;
  const Chunk2i there(0, 0, DimensionType::Upper), missing(1600, 0, DimensionType::Upper);
  constexpr ChunkAction PLAN[] = {Create, Send};
  SendChunkPipeline waiting(world.World, missing, PLAN);
  waiting.Run();
  waiting.OnChunkBuilded(there);
  EXPECT_EQ(waiting.ActionPointer(), 0);

  SendChunkPipeline ready(world.World, there, PLAN);
  ready.Run();
  EXPECT_EQ(ready.ActionPointer(), 1);
}

}  // namespace
}  // namespace Qel::Quarvo
