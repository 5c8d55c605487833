// Sends land to guests, who generate none. A guest's generator asks for each column, and the host sends it as it would
// be saved, with the changes that players have made there since.
//
//   guest: SendChunkRequest -> host: CreateAndSendChunkTask -> worker: GetBinaryChunk -> guest: SaveChunk -> IGenerator
//
// The host keeps the land around each guest loaded, so that guests can change it, and loads for a moment what they
// change farther away. What players do in a column that is still loading waits for it. Main thread, except the packing.
//
// An open world bears strangers, and whoever jumps about could have the host make land without end. So there is a limit
// on new land for all who have jumped lately. Others get theirs first, and as fast as it can be made.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/Allowance.h"
#include "core/Budgets.h"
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
  static constexpr int FARTHEST = 16;           // columns around a guest that he may ask for
  static constexpr int KEPT = 3;                // radius in columns around a guest that the host keeps loaded
  static constexpr int MOST_FOR_JUMPERS = 300;  // columns in a second for all guests who have just teleported
  static constexpr int FASTEST = 4;             // columns in a second; the fastest flight takes half of that
  static constexpr double SETTLED = 30;         // s after a teleport until a guest counts as settled
  // Cells that one guest may change in land that is loaded only for that: at once, and in each further second. A column
  // counts as some, too.
  static constexpr size_t MOST_BUILT = 25'000, BUILT_A_SECOND = 2'000, COLUMN_COST = 1'000;

  explicit ChunkEventController(Peer2PeerManager& manager) : _manager(manager) {}
  ~ChunkEventController();

  void Begin();  // after the world was entered
  // Does at once what another player did in a column, or in the order of these calls as soon as the column is loaded.
  // False: the column is not being loaded either, and nothing is done.
  bool WhenLoaded(const Chunk2i& place, std::function<void()> act);
  // The same for a guest who builds. The host loads the column for that, if the guest might ask for it and has not
  // jumped lately.
  bool WhenLoadedFor(int64_t builder, const Chunk2i& place, std::function<void()> act);

  // --- Host
  void KeepLand();                          // starts to keep the land around all guests loaded
  void Expect(const std::string& guestId);  // he has greeted, and begins where his record says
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
  };
  struct Guest {
    Chunk2i Center;                        // of the land that is kept loaded
    std::vector<Chunk2i> Kept;             // this land
    Chunk2i Mark;                          // his column at the last check, at most a second ago
    double NextMark = 0, SettledFrom = 0;  // s
    std::deque<Chunk2i> Asked;             // requested columns that wait for their turn
    std::unordered_set<Chunk2i> Open;      // all requested columns that were not sent yet
    int Served = 0;                        // columns in this second
  };

  struct Waiting {
    bool IsForBuilders = false;  // loaded only because a guest builds there
    std::vector<std::function<void()>> Acts;
  };

  static constexpr size_t MOST_NEW = 32;      // columns that are generated for guests at once
  static constexpr size_t MOST_OPEN = 128;    // requests of one guest; his game has 64 of them
  static constexpr int MOST_IN_A_FRAME = 16;  // requests that are answered: some 8 MB a second

  void SendChunkResponse(const CreateAndSendChunkTask& task);  // tells the guest that the column will come
  void SendLand();
  void Answer();
  bool Execute(const std::string& guestId, Guest& guest);  // his next request; false: no other one can be answered now
  void Make(const CreateAndSendChunkTask& task);
  void SendChunk(const CreateAndSendChunkTask& task);
  void Close(const CreateAndSendChunkTask& task);
  bool IsNear(NetworkPlayerProxy& guest, const Chunk2i& place) const;
  void OnTick(int64_t tick);
  void Watch(Guest& guest, const Chunk2i& place);
  static bool IsSettled(const Guest& guest);
  static bool IsFree(const Guest& guest, const Chunk2i& place);
  void Release(Guest& guest, bool isFar);
  void LetGo(std::span<const Chunk2i> kept, bool isFar);
  bool IsComing(const Chunk2i& place) const;
  bool MayBuild(int64_t guestId, const Chunk2i& place);
  void RunWaiting(int64_t tick);

  Peer2PeerManager& _manager;
  ChunkGroups _groups;
  std::map<std::string, Guest> _guests;  // by player id
  Core::Budgets _forJumpers{MOST_FOR_JUMPERS};
  Core::Allowances _forBuilders{BUILT_A_SECOND, MOST_BUILT};
  int64_t _second = 0;
  int _leftInFrame = MOST_IN_A_FRAME;
  std::unordered_map<Chunk2i, Waiting> _waiting;  // the host holds these columns
  std::shared_ptr<char> _life = std::make_shared<char>();
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
