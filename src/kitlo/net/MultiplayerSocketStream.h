// Frames of the multiplayer connections: one byte, the length of the payload (int32, low byte first), the payload. The
// first byte is 1 if the message counts only together with the next one, and else 0. Only the server of rounds looks at
// it, and takes any other value for 0.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

class MultiplayerSocketStream {  // reassembles frames from the bytes of a TCP connection
 public:
  static constexpr int32_t FIXED_SIZE = 16384, LARGEST = 16 << 20;

  explicit MultiplayerSocketStream(bool fixedSize) : _largest(fixedSize ? FIXED_SIZE : LARGEST) {}

  void SetLargest(int32_t bytes) { _largest = bytes; }  // of the frames that follow

  static std::vector<uint8_t> PackMessage(std::span<const uint8_t> message);
  static void PackMessage(std::span<const uint8_t> message, std::vector<uint8_t>& frames,
                          bool hasNext = false);  // appends

  // Takes bytes of `buffer` from `offset` on until a frame is complete. False: they ran out, and what came is kept for
  // the next call. `message` is valid until that call and as long as `buffer`. Throws RecordError for a length below 0
  // or above the largest; the connection is of no use then.
  bool TryReceive(std::span<const uint8_t> buffer, size_t& offset, std::span<const uint8_t>& message);

  bool HasNext() const { return _hasNext; }  // the message that came last counts only together with the next one
  bool HasPart() const { return _state != State::ReadVersion; }  // of a frame whose rest has not come yet

 private:
  enum class State : uint8_t { ReadVersion, ReadLength, ReadMessage };

  int32_t _largest;
  State _state = State::ReadVersion;
  bool _hasNext = false;
  uint32_t _length = 0;
  int _lengthBytes = 0;
  std::vector<uint8_t> _message;  // of a frame that arrives in pieces
};

}  // namespace Qel::KitloCore
