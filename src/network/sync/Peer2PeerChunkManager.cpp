/*
 * Decides which steps are needed to give a guest a chunk and leads through them in order.
 * OnRequest gathers what is known about the chunk into a bit set, PlanFor picks the matching list
 * from a table, and the pipeline is returned with its first step already current. Run moves on by
 * one step; at Create it waits until OnChunkBuilded reports the chunk.
 */
#include "network/sync/Peer2PeerChunkManager.h"

#include <array>

#include "core/DebugQel.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"
#include "shell/records/DiffController.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using enum ChunkAction;

constexpr int WHOLE = 15;  // Chunk::BiomeInitedCounter

// These arrays live as long as the program, so the spans in PLANS and in each pipeline stay valid.
constexpr ChunkAction SEND[] = {Send}, SAVE_SEND[] = {Save, Send}, APPLY_SAVE_SEND[] = {Apply, Save, Send},
                      LOAD_APPLY_SAVE_SEND[] = {Load, Apply, Save, Send}, CREATE_SAVE_SEND[] = {Create, Save, Send},
                      CREATE_APPLY_SAVE_SEND[] = {Create, Apply, Save, Send};

// The index is the state, read as HasDiffs 1, IsChanged 2, Loaded 4 and IsSaved 8. A loaded and
// saved chunk with changes is 8 + 4 + 2 = 14, so it is saved and sent; without changes it is 12
// and only sent.
constexpr std::array<std::span<const ChunkAction>, 16> PLANS = {CREATE_SAVE_SEND,
                                                                CREATE_APPLY_SAVE_SEND,
                                                                CREATE_SAVE_SEND,
                                                                CREATE_APPLY_SAVE_SEND,  // neither loaded nor saved
                                                                SAVE_SEND,
                                                                APPLY_SAVE_SEND,
                                                                SAVE_SEND,
                                                                APPLY_SAVE_SEND,  // loaded
                                                                SEND,
                                                                LOAD_APPLY_SAVE_SEND,
                                                                SEND,
                                                                LOAD_APPLY_SAVE_SEND,  // saved
                                                                SEND,
                                                                APPLY_SAVE_SEND,
                                                                SAVE_SEND,
                                                                APPLY_SAVE_SEND};  // both

// A chunk that is still being built counts as absent, so it is not sent half finished.
const Chunk* FindWhole(const IWorld& world, const Chunk2i& place) {
  const Chunk* chunk = world.GetChunk(place);
  return chunk && chunk->BiomeInitedCounter == WHOLE ? chunk : nullptr;
}

}  // namespace

void SendChunkPipeline::Run() {
  // Any step but Create just becomes the current one. Past the end nothing more happens.
  if (++_actionPointer >= int(SendActions.size()) || SendActions[size_t(_actionPointer)] != Create) return;
  if (!FindWhole(_world, ChunkPos)) return;  // OnChunkBuilded continues
  Core::DebugQel::LogWarning("Chunk already created!", Core::DebugQel::LogCategory::Multiplayer);
  // The chunk is there already, so no report may follow to wake the pipeline. It goes on to the
  // next step itself.
  Run();
}

void SendChunkPipeline::OnChunkBuilded(const Chunk2i& place) {
  // The size is cast to int because a negative pointer, before the first Run, would turn into a
  // huge number in an unsigned comparison.
  const bool isWaiting =
      _actionPointer >= 0 && _actionPointer < int(SendActions.size()) && SendActions[size_t(_actionPointer)] == Create;
  // Reports about other chunks, or during another step, must not move the pipeline, or a step
  // would be skipped.
  if (place == ChunkPos && isWaiting) Run();
}

// A state outside 0 to 15 makes at throw instead of reading past the table.
std::span<const ChunkAction> Peer2PeerChunkManager::PlanFor(int32_t state) { return PLANS.at(size_t(state)); }

SendChunkPipeline Peer2PeerChunkManager::OnRequest(const Chunk2i& place) const {
  const Chunk* chunk = FindWhole(*_container.World(), place);
  int32_t state = None;
  if (!_container.GameData()->Diffs->GetDiffs(place).empty()) state |= HasDiffs;
  // IsChanged is set only together with Loaded, so entries 2, 3, 10 and 11 of the table are not
  // reached from here.
  if (chunk) state |= chunk->IsChanged() ? Loaded | IsChanged : Loaded;
  if (_container.SaveManager()->IsChunkSaved(place)) state |= IsSaved;
  SendChunkPipeline pipeline(*_container.World(), place, PlanFor(state));
  pipeline.Run();
  return pipeline;
}

}  // namespace Qel::Quarvo
