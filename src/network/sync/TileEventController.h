// Sends the whole contents of one block. Guests replace their copy with the host's; the host only takes a guest's if he
// had none himself when the guest used the block.
//
// What the host sends may lack what a guest has just moved, if that was still on its way. So the guest asks once more
// as soon as he moves nothing: the answer comes after all that he has said. Main thread.
#pragma once

#include <span>
#include <unordered_map>
#include <vector>

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class Peer2PeerManager;

class TileEventController final : public ILumvexMessageListener<ResponseTileEvent>,
                                  public ILumvexMessageListener<RequestTileEvent> {
 public:
  explicit TileEventController(Peer2PeerManager& manager);

  // False: an earlier question has not been answered yet.
  bool SendTileRequest(KitloCore::Vector3i position, KitloCore::ItemId itemId, int64_t receiver);
  void SendTileResponse(KitloCore::Vector3i position, int64_t receiver);  // receiver 0: all guests
  void NoteChange(KitloCore::Vector3i position, int64_t by);              // at the host; by 0: himself
  void NoteOwnChange(KitloCore::Vector3i position);                       // at a guest, like the next one
  void AskAgain();                                                        // to be called several times a second

 private:
  static constexpr double LONGEST_ANSWER = 10;  // s
  static constexpr size_t LARGEST = 64 << 10;  // bytes that a host takes from a guest; a full chest has less than 10 KB

  void OnEvent(RequestTileEvent& evnt) override;
  void OnEvent(ResponseTileEvent& evnt) override;
  std::vector<uint8_t> SerializeTile(KitloCore::Vector3i position) const;
  void DeserializeTile(const Chunk2i& column, KitloCore::Vector3i place, std::span<const uint8_t> data);

  struct Question {
    int64_t Receiver = 0;
    double Until = 0;    // s
    bool IsOld = false;  // somebody else has changed the block since then
  };
  struct OwnChange {
    double Time = 0;        // s
    bool IsUnsure = false;  // the host's contents have come since then
  };
  Peer2PeerManager& _manager;
  std::unordered_map<KitloCore::Vector3i, Question> _asked;
  std::unordered_map<KitloCore::Vector3i, OwnChange> _own;  // of a guest, since he last asked
};

}  // namespace Qel::Quarvo
