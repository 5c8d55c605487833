/*
 * Checks which steps are chosen for sending a chunk, and that a pipeline stays at Create until its
 * own column exists.
 */
#include "attic/network/Peer2PeerChunkManager.h"

#include <gmock/gmock.h>

#include "tests/support/TestWorld.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {
namespace {

using enum ChunkAction;
using testing::ElementsAre;

TEST(Peer2PeerChunkManager, TheStepsDependOnWhatIsThere) {
  TestWorld world;
  Chunk* chunk = world.World.GetChunk({0, 0, DimensionType::Upper});
  const auto steps = [&](bool isSaved, const Chunk* loaded, bool hasDiffs) {
    return Peer2PeerChunkManager::GetPipelineFactory(isSaved, loaded, hasDiffs)(world.World, {}).SendActions;
  };
  EXPECT_THAT(steps(false, nullptr, false), ElementsAre(Create, Save, Send));
  EXPECT_THAT(steps(true, nullptr, false), ElementsAre(Send));
  // Differences need the chunk in memory, so Load comes first unless it is loaded already, as in
  // the next case.
  EXPECT_THAT(steps(true, nullptr, true), ElementsAre(Load, Apply, Save, Send));
  EXPECT_THAT(steps(true, chunk, true), ElementsAre(Apply, Save, Send));
  chunk->MarkAsChanged(true);
  // Unsaved changes in a loaded chunk force a Save even without differences.
  EXPECT_THAT(steps(true, chunk, false), ElementsAre(Save, Send));
}

TEST(SendChunkPipeline, WaitsForAColumnThatIsMade) {
  TestWorld world;
  const Chunk2i there(0, 0, DimensionType::Upper), missing(1600, 0, DimensionType::Upper);
  constexpr ChunkAction PLAN[] = {Create, Send};
  SendChunkPipeline waiting(world.World, missing, PLAN);
  waiting.Run();
  // News of another column must not move the waiting pipeline on.
  waiting.OnChunkBuilded(there);
  EXPECT_EQ(waiting.ActionPointer(), 0);

  SendChunkPipeline ready(world.World, there, PLAN);
  ready.Run();
  // The column is already there, so Run passes Create and stands at Send, index 1.
  EXPECT_EQ(ready.ActionPointer(), 1);
}

}  // namespace
}  // namespace Qel::Quarvo
