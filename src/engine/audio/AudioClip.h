// A recorded sound, an Ogg Vorbis file. Short ones are decoded whole at first use and mixed to one channel, long ones
// are streamed; both on the thread of the AudioSystem.
#pragma once
#include <cstddef>
#include <memory>
#include <string>
#include <vector>

namespace Qel::Engine {

class AudioClip {
 public:
  static constexpr float STREAMED_FROM = 10;  // seconds

  // Reads only the length of the file. Throws std::runtime_error when it is no Ogg Vorbis.
  AudioClip(std::string name, std::vector<std::byte> ogg);
  AudioClip(const AudioClip&) = delete;

  const std::string Name;
  const std::shared_ptr<const std::vector<std::byte>> File;
  const float Length;  // seconds
  bool IsStreamed() const { return Length > STREAMED_FROM; }
};
using AudioClipPtr = std::shared_ptr<AudioClip>;

}  // namespace Qel::Engine
