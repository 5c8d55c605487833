// The steps after which a column can be sent to a guest, depending on whether it is loaded, saved or changed. Not used
// by ChunkEventController, which sends columns from memory. Main thread.
#pragma once

#include <span>

#include "kitlo/enums/Enum.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class Chunk;
class IServiceLocator;
class IWorld;
struct RequestChunkEvent;

QEL_ENUM(ChunkAction, int32_t, Apply = 0, Save = 1, Create = 2, Load = 3, Send = 4)

class SendChunkPipeline {
 public:
  SendChunkPipeline(const IWorld& world, const Chunk2i& place, std::span<const ChunkAction> actions)
      : ChunkPos(place), SendActions(actions), _world(world) {}

  const Chunk2i ChunkPos;
  const std::span<const ChunkAction> SendActions;

  void Run();  // starts the next step. std::out_of_range: there is no such step
  void OnChunkBuilded(const Chunk2i& place);
  int ActionPointer() const { return _actionPointer; }

 private:
  // The steps. Only CreateChunk waits for something; the others end when the next one is started.
  void ApplyDiff() {}
  void SaveChunk() {}
  void CreateChunk();
  void LoadChunk() {}
  void SendChunk() {}
  bool IsAt(ChunkAction action) const;

  const IWorld& _world;
  int _actionPointer = -1;
};

using PipelineFactory = SendChunkPipeline (*)(const IWorld& world, const Chunk2i& place);

class Peer2PeerChunkManager {
 public:
  enum ChunkState : int32_t { None = 0, HasDiffs = 1, IsChanged = 2, Loaded = 4, IsSaved = 8 };

  explicit Peer2PeerChunkManager(IServiceLocator& container) : _container(container) {}

  static PipelineFactory GetPipelineFactory(bool isSaved, const Chunk* chunk, bool hasDiffs);  // null: not loaded
  SendChunkPipeline OnEvent(const RequestChunkEvent& evnt) const;                              // its first step has run

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
