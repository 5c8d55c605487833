// Keeps the loaded columns of a world on a server equal to those of the server. Every device generates the same land,
// and the server sends the differences. A column is not lit before its differences have come, or a time limit is over.
//
// Changes that the player here makes are shown at once, and remembered until the server confirms them. Until then
// changes of others to the same cell are only remembered, because the server applies his change after theirs. A change
// by the server itself ends this. Main thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "kitlo/math/Vector3iD.h"
#include "kitlo/messages/WorldMessages.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IMultiplayerClient;
class IServiceLocator;
struct TileOperation;

class ServerWorld {
 public:
  ServerWorld(IServiceLocator& container, IMultiplayerClient& client) : _container(container), _client(client) {}

  static constexpr int64_t DiffTimeout = 100;  // ticks for which a column waits for its differences

  static bool IsPlace(DimensionType dimension, Vector3i place);  // whether the cell lies in a world

  int64_t UserId = 0;  // of the player at this device
  KitloCore::WorldChangesRepository Changes;

  // --- Columns
  void Subscribe(const Chunk2i& column);  // asks for the differences, once
  bool IsAwaiting(const Chunk2i& column) const { return _diffTimeouts.contains(column); }
  void SubscribeAll();  // after the server's greeting: it knows no subscription yet
  void ReleaseAll();    // after the connection was lost: no column waits until the next greeting
  void ReleaseLate(int64_t tick);
  void OnChunkDisposed(const Chunk& column);
  void RemoveDiffTimeout(const Chunk2i& column) { _diffTimeouts.erase(column); }  // it waits no longer
  void ClearDiffTimeouts() { _diffTimeouts.clear(); }
  void Apply(const KitloCore::ChunkDiffMessage& diff);

  // --- Blocks
  void Note(const BlockChangedData& changes);  // changes on this device, some of which are not written yet
  void SendChanges();                          // late in the frame, when the blocks are written
  void Apply(const KitloCore::SetBlockMessage& message);
  void ClearUnsuccessfulBlockChanges();  // undoes all changes that were not confirmed

  // --- Contents of chests and signs
  void Send(const TileOperation& done);
  void Apply(const KitloCore::UpdateChestMessage& message);

 private:
  using Key = KitloCore::Vector3iD;

  void UpdateChunkState(const Chunk2i& column);   // its differences have come: it can be lit
  void Learn(const Key& place, BlockData block);  // what the server has there; later changes on this device stay
  void Write(const Key& place, BlockData block);
  void SetContents(const Key& place, const std::optional<KitloCore::MinigameTileEntityData>& data);
  std::optional<KitloCore::MinigameTileEntityData> GetTileEntityData(const Key& place, ItemId kind) const;
  void ApplyBlockDiff(const KitloCore::ChunkDiffMessage& diff, const Chunk2i& column);
  void ApplyItemDiff(DimensionType dimension, const KitloCore::DroppedItems& items);

  IServiceLocator& _container;
  IMultiplayerClient& _client;
  std::unordered_map<Chunk2i, int64_t> _diffTimeouts;  // columns that wait, with the tick since when
  bool _isLinkLost = false;
  bool _isWriting = false;  // writes block changes that came from the server
  // The generated block of each changed cell in the loaded columns.
  std::unordered_map<Chunk2i, std::unordered_map<Vector3i, BlockData>> _land;
  std::vector<std::pair<Key, BlockData>> _unsent;  // cells with their old blocks, in the order of the changes
  // For each cell first the server's block, then those that were sent to it and are not confirmed.
  std::unordered_map<Key, std::vector<BlockData>> _changedBlocks;
};

}  // namespace Qel::Quarvo
