// Keeps the loaded columns of a world on a server as the server has them. Every device makes the same land; the server
// sends what differs. A column waits for its differences before it is lit, yet not for long.
//
// What the player here changes is seen at once and noted until the server has confirmed it. Meanwhile what others do to
// the same cell only changes what is noted, because the server counts his change after theirs. The server's own word
// ends that. All is kept by dimension and place. Main thread.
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

  static bool IsPlace(DimensionType dimension, Vector3i place);  // inside a world

  int64_t UserId = 0;  // of the player at this device
  KitloCore::WorldChangesRepository Changes;

  // --- Columns
  void Subscribe(const Chunk2i& column);  // asks for its differences; again: nothing
  bool IsAwaiting(const Chunk2i& column) const { return _awaited.contains(column); }
  void SubscribeAll();  // the server has greeted: it knows of no column yet
  void ReleaseAll();    // the link is lost; until the next greeting no column waits
  void ReleaseLate(int64_t tick);
  void Forget(const Chunk& column);  // it leaves the world
  void Apply(const KitloCore::ChunkDiffMessage& diff);

  // --- Blocks
  void Note(const BlockChangedData& changes);  // made here; some are only about to be written
  void SendChanges();                          // late in the frame: they are
  void Apply(const KitloCore::SetBlockMessage& message);
  void RollBack();  // what was not confirmed

  // --- Contents of chests and signs
  void Send(const TileOperation& done);
  void Apply(const KitloCore::UpdateChestMessage& message);

 private:
  using Key = KitloCore::Vector3iD;
  static constexpr int64_t DIFF_TIMEOUT = 100;  // ticks

  void Release(const Chunk2i& column);
  void Learn(const Key& place, BlockData block);  // that the server has; what was changed here meanwhile comes after it
  void Write(const Key& place, BlockData block);
  void SetContents(const Key& place, const std::optional<KitloCore::MinigameTileEntityData>& data);
  std::optional<KitloCore::MinigameTileEntityData> Contents(const Key& place, ItemId kind) const;
  void ApplyItems(DimensionType dimension, const KitloCore::DroppedItems& items);

  IServiceLocator& _container;
  IMultiplayerClient& _client;
  std::unordered_map<Chunk2i, int64_t> _awaited;  // since which tick
  bool _isLinkLost = false;
  // What the land had in each changed cell of the loaded columns.
  std::unordered_map<Chunk2i, std::unordered_map<Vector3i, BlockData>> _land;
  std::vector<std::pair<Key, BlockData>> _unsent;  // what was there before, in the order of the changes
  // First what the server has there, then what it was sent and has not confirmed.
  std::unordered_map<Key, std::vector<BlockData>> _changedBlocks;
};

}  // namespace Qel::Quarvo
