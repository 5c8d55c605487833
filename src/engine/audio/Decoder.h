// Reads samples out of an Ogg Vorbis file in memory. Any thread, one at a time.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace Qel::Engine {

class Decoder {
 public:
  explicit Decoder(std::shared_ptr<const std::vector<std::byte>> file);  // std::runtime_error when it is damaged
  ~Decoder();
  Decoder(const Decoder&) = delete;

  int Channels() const;
  int Rate() const;                         // samples a second
  size_t Read(std::span<int16_t> samples);  // interleaved channels; returns fewer than asked for only at the end
  void Rewind();

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
