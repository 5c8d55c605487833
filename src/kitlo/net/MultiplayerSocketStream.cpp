/*
 * Puts messages into frames and takes them out of a byte stream again, whatever pieces it arrives
 * in. TryReceive is a state machine that goes from the flag to the length to the payload and back,
 * and keeps its state between calls, so one object serves one connection. The caller repeats it
 * with the same offset until it returns false.
 */
#include "kitlo/net/MultiplayerSocketStream.h"

#include <algorithm>
#include <cstring>

#include "kitlo/bytes/ByteReader.h"

namespace Qel::KitloCore {

std::vector<uint8_t> MultiplayerSocketStream::PackMessage(std::span<const uint8_t> message) {
  std::vector<uint8_t> frame;
  frame.reserve(message.size() + 5);
  PackMessage(message, frame);
  return frame;
}

void MultiplayerSocketStream::PackMessage(std::span<const uint8_t> message, std::vector<uint8_t>& frames,
                                          bool hasNext) {
  // The head is the flag and 4 bytes of length, copied in the byte order of the machine;
  // TryReceive expects the low byte first.
  uint8_t head[5] = {hasNext};
  auto length = static_cast<uint32_t>(message.size());
  std::memcpy(head + 1, &length, 4);
  frames.insert(frames.end(), head, head + 5);
  frames.insert(frames.end(), message.begin(), message.end());
}

bool MultiplayerSocketStream::TryReceive(std::span<const uint8_t> buffer, size_t& offset,
                                         std::span<const uint8_t>& message) {
  while (offset < buffer.size()) {
    switch (_state) {
      case State::ReadVersion:
        _hasNext = buffer[offset++] == 1;
        _length = 0;
        _lengthBytes = 0;
        _state = State::ReadLength;
        break;

      case State::ReadLength:
        // The bytes 0, 1, 0, 0 give 256. The count is kept between calls, as the length may be
        // split too.
        _length |= static_cast<uint32_t>(buffer[offset++]) << (8 * _lengthBytes);
        if (++_lengthBytes < 4) break;
        // A negative length is huge as an unsigned number, so one comparison catches both cases:
        // -1 is 4294967295 here.
        if (_length > static_cast<uint32_t>(_largest)) {
          throw RecordError("a frame of " + std::to_string(static_cast<int32_t>(_length)) + " bytes");
        }
        _message.clear();
        _state = State::ReadMessage;
        break;

      case State::ReadMessage: {
        auto part = buffer.subspan(offset, std::min(buffer.size() - offset, _length - _message.size()));
        offset += part.size();
        // A payload that lies whole in the buffer is handed out without a copy. Only one that
        // comes in pieces is collected in _message, which is cleared no earlier than the next
        // frame, so the span holds until then.
        bool isWhole = part.size() == _length;
        if (!isWhole) _message.insert(_message.end(), part.begin(), part.end());
        if (!isWhole && _message.size() < _length) break;
        message = isWhole ? part : std::span<const uint8_t>(_message);
        _state = State::ReadVersion;
        return true;
      }
    }
  }
  message = {};
  return false;
}

}  // namespace Qel::KitloCore
