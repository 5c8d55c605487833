/*
 * Answers a request for a chunk with a pipeline of steps that ends in sending it. The state of the
 * chunk (loaded, changed, saved, with diffs) selects the steps from a table. Run advances by one
 * step per call, and a pipeline that must wait for a chunk to be built is continued by
 * OnChunkBuilded.
 */
#include "attic/network/Peer2PeerChunkManager.h"

#include <array>
#include <stdexcept>

#include "core/DebugQel.h"
#include "network/wire/LumvexEvents.h"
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

// Makes pipelines with these steps.
template <ChunkAction... ACTION>
SendChunkPipeline PipelineOf(const IWorld& world, const Chunk2i& place) {
  // Static storage keeps the steps alive after this function returns, so a pipeline may refer to
  // them.
  static constexpr ChunkAction ACTIONS[] = {ACTION...};
  return {world, place, ACTIONS};
}
constexpr PipelineFactory SendPipeline = PipelineOf<Send>, SaveSendPipeline = PipelineOf<Save, Send>,
                          ApplySaveSendPipeline = PipelineOf<Apply, Save, Send>,
                          LoadApplySaveSendPipeline = PipelineOf<Load, Apply, Save, Send>,
                          CreateSaveSendPipeline = PipelineOf<Create, Save, Send>,
                          CreateApplySaveSendPipeline = PipelineOf<Create, Apply, Save, Send>;

// GetPipelineFactory combines four flags into the index, giving 16 entries. The order depends on
// the values of the flags, so a change to ChunkState means reordering this table.
constexpr std::array<PipelineFactory, 16> MAPPING = {  // by ChunkState
    CreateSaveSendPipeline, CreateApplySaveSendPipeline, CreateSaveSendPipeline, CreateApplySaveSendPipeline,
    SaveSendPipeline,       ApplySaveSendPipeline,       SaveSendPipeline,       ApplySaveSendPipeline,
    SendPipeline,           LoadApplySaveSendPipeline,   SendPipeline,           LoadApplySaveSendPipeline,
    SendPipeline,           ApplySaveSendPipeline,       SaveSendPipeline,       ApplySaveSendPipeline};

const Chunk* FindWhole(const IWorld& world, const Chunk2i& place) {
  const Chunk* chunk = world.GetChunk(place);
  // A chunk whose counter is not 15 is treated as if it were absent.
  return chunk && chunk->BiomeInitedCounter == WHOLE ? chunk : nullptr;
}

}  // namespace

bool SendChunkPipeline::IsAt(ChunkAction action) const {
  // False before the first step and after the last, so no index outside SendActions is read.
  return _actionPointer >= 0 && _actionPointer < int(SendActions.size()) &&
         SendActions[size_t(_actionPointer)] == action;
}

void SendChunkPipeline::Run() {
  // The pointer moves before the step runs, so it names the step under way. With Create, Save,
  // Send, a call at 0 moves to 1 and saves; at 3 the pipeline is finished and further calls do
  // nothing.
  if (_actionPointer < int(SendActions.size())) ++_actionPointer;
  if (_actionPointer == int(SendActions.size())) return;
  switch (SendActions[size_t(_actionPointer)]) {
    case Apply:
      return ApplyDiff();
    case Save:
      return SaveChunk();
    case Create:
      return CreateChunk();
    case Load:
      return LoadChunk();
    case Send:
      return SendChunk();
  }
  throw std::out_of_range("no such step");
}

void SendChunkPipeline::CreateChunk() {
  // Leaves the pointer on Create, which is what OnChunkBuilded looks for. If the chunk is whole
  // already, the call to Run below goes on without waiting.
  if (!FindWhole(_world, ChunkPos)) return;  // OnChunkBuilded continues
  Core::DebugQel::LogWarning("Chunk already created!", Core::DebugQel::LogCategory::Multiplayer);
  Run();
}

void SendChunkPipeline::OnChunkBuilded(const Chunk2i& place) {
  // Both tests are needed: news of other chunks, or a repeated notice after Create is over, would
  // otherwise skip a step.
  if (place == ChunkPos && IsAt(Create)) Run();
}

PipelineFactory Peer2PeerChunkManager::GetPipelineFactory(bool isSaved, const Chunk* chunk, bool hasDiffs) {
  int32_t state = hasDiffs ? HasDiffs : None;
  // Changes count only for a loaded chunk; without one, just the saved and diff flags remain.
  if (chunk) state |= chunk->IsChanged() ? Loaded | IsChanged : Loaded;
  if (isSaved) state |= IsSaved;
  return MAPPING[size_t(state)];
}

// Starts the pipeline before returning it. It may still stand at Create then, so the caller must
// keep it and pass on OnChunkBuilded.
SendChunkPipeline Peer2PeerChunkManager::OnEvent(const RequestChunkEvent& evnt) const {
  const Chunk2i place(evnt.X, evnt.Z, evnt.Dimension);
  const IWorld& world = *_container.World();
  // FindWhole makes a half-built chunk count as not loaded, so the table does not choose steps
  // that need a complete one.
  const PipelineFactory make =
      GetPipelineFactory(_container.SaveManager()->IsChunkSaved(place), FindWhole(world, place),
                         !_container.GameData()->Diffs->GetDiffs(place).empty());
  SendChunkPipeline pipeline = make(world, place);
  pipeline.Run();
  return pipeline;
}

}  // namespace Qel::Quarvo
