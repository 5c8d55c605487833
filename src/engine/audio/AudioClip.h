// A recorded sound. Short ones are decoded at first use, long ones streamed, never on the main thread.
#pragma once
#include <memory>
#include <string>

namespace Qel::Engine {

class AudioClip {
 public:
  AudioClip(std::string name, float length) : Name(std::move(name)), Length(length) {}
  virtual ~AudioClip() = default;

  const std::string Name;
  const float Length;  // seconds
};
using AudioClipPtr = std::shared_ptr<AudioClip>;

}  // namespace Qel::Engine
