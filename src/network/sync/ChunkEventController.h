// Sends land to guests, who generate none. A guest's generator asks for each column, and the host sends it as it would
// be saved, with the changes that players have made there since.
//
//   guest: SendChunkRequest -> host: CreateAndSendChunkTask -> worker: GetBinaryChunk -> guest: SaveChunk -> IGenerator
//
// The host keeps the land around each guest loaded, so that guests can change it. What players do in a column that is
// still loading waits for it. Main thread, except the packing.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "network/wire/LumvexEvents.h"
#include "shell/records/DiffController.h"
#include "world/ChunkGroups.h"

namespace Qel::Quarvo {

class ISavedColumn;
class NetworkPlayerProxy;
class Peer2PeerManager;

class ChunkEventController {
 public:
  static constexpr int FARTHEST = 16;  // columns around a guest that he may ask for
  static constexpr int KEPT = 3;       // radius in columns around a guest that the host keeps loaded

  explicit ChunkEventController(Peer2PeerManager& manager) : _manager(manager) {}
  ~ChunkEventController();

  void Begin();  // after the world was entered
  // Does at once what another player did in a column, or in the order of these calls as soon as the column is loaded.
  // False: the column is not being loaded either, and nothing is done.
  bool WhenLoaded(const Chunk2i& place, std::function<void()> act);

  // --- Host
  void KeepLand();  // starts to keep the land around all guests loaded
  void OnEvent(const RequestChunkEvent& evnt);
  // A column with the changes since it was saved, as a guest reads it. Empty if its file cannot be read. Any thread.
  static std::vector<uint8_t> GetBinaryChunk(const Chunk2i& place, std::span<const ChunkDiff> diffs,
                                             const ISavedColumn& column);
  static std::vector<uint8_t> GetBinaryChunkInternal(const Chunk2i& place, std::span<const ChunkDiff> diffs,
                                                     std::span<const uint8_t> file);

  // --- Guest
  void SendChunkRequest(const Chunk2i& place);
  void SaveChunk(std::span<const uint8_t> data);  // throws RecordError

 private:
  // Sends a column to a guest who has asked for it, and has it generated before if there is none.
  struct CreateAndSendChunkTask {
    int64_t ConnectionId = 0;  // the guest's user id
    Chunk2i ChunkPos;
    bool operator<(const CreateAndSendChunkTask& other) const;
  };
  struct Guest {
    Chunk2i Center;
    std::vector<Chunk2i> Kept;
  };

  static constexpr size_t MOST_NEW = 32;  // columns that are generated for guests at once

  void SendChunkResponse(const CreateAndSendChunkTask& task);  // tells the guest that the column will come
  void Execute(const CreateAndSendChunkTask& task);
  void SendChunk(const CreateAndSendChunkTask& task);
  void MakeLand();
  void SendNewLand();
  bool IsAwaited(const CreateAndSendChunkTask& task);  // false: the guest has left, and the task is dropped
  bool IsNear(NetworkPlayerProxy& guest, const Chunk2i& place) const;
  void OnTick(int64_t tick);
  void Release(Guest& guest);
  bool IsComing(const Chunk2i& place) const;
  void RunWaiting(int64_t tick);

  Peer2PeerManager& _manager;
  ChunkGroups _groups;
  std::deque<CreateAndSendChunkTask> _unmade;                                // whose columns must be generated first
  std::set<CreateAndSendChunkTask> _open;                                    // all whose columns have not been sent yet
  std::map<std::string, Guest> _guests;                                      // by player id
  std::unordered_map<Chunk2i, std::vector<std::function<void()>>> _waiting;  // the host holds these columns
  std::shared_ptr<char> _life = std::make_shared<char>();
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
