// Land for guests. A guest has none of his own: his generator asks for each column, and the host sends it as it would
// be saved, together with what friends have changed there since.
//
//   guest: SendChunkRequest -> host: OnEvent -> worker: GetBinaryChunk -> guest: SaveChunk -> IGenerator
//
// The host keeps the land around each guest loaded, so that whatever guests do meets it. Main thread, but for the
// packing.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <set>
#include <unordered_set>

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
  static constexpr int FARTHEST = 16;  // columns from a guest that he gets
  static constexpr int KEPT = 3;       // radius of the disc around him that stays loaded here

  explicit ChunkEventController(Peer2PeerManager& manager) : _manager(manager) {}
  ~ChunkEventController();

  // --- Host
  void KeepLand();  // from now on, around all guests
  void OnEvent(const RequestChunkEvent& evnt);
  static std::vector<uint8_t> GetBinaryChunk(const Chunk2i& place, std::span<const ChunkDiff> diffs,
                                             std::span<const uint8_t> file);

  // --- Guest
  void SendChunkRequest(const Chunk2i& place);
  void SaveChunk(std::span<const uint8_t> data);  // throws RecordError

 private:
  using Request = std::pair<int64_t, Chunk2i>;  // who, and which column
  struct ByPlace {
    bool operator()(const Request& a, const Request& b) const;
  };
  struct Guest {
    Chunk2i Center;
    std::vector<Chunk2i> Kept;
  };

  static constexpr size_t MOST_NEW = 64;  // columns that are made for guests at once

  void SendChunk(const Request& request);
  void MakeLand();
  bool IsAwaited(const Request& request);  // else its guest has left, and it is forgotten
  bool IsNear(NetworkPlayerProxy& guest, const Chunk2i& place) const;
  void OnTick(int64_t tick);
  void Release(Guest& guest);

  Peer2PeerManager& _manager;
  ChunkGroups _groups;
  std::deque<Request> _unmade;           // for land that has never been seen
  std::set<Request, ByPlace> _open;      // not answered yet
  std::map<std::string, Guest> _guests;  // by the player's id
  std::shared_ptr<char> _life = std::make_shared<char>();
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
