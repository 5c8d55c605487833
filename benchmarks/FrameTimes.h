// Measures the processor time that the main thread takes for each part of a frame, without showing the picture.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <vector>

#include "engine/frame/FrameLoop.h"

namespace Qel::Quarvo {

class FrameTimes {
 public:
  explicit FrameTimes(Engine::FrameLoop& frames);
  ~FrameTimes();
  FrameTimes(const FrameTimes&) = delete;

  void Start() { _isOn = true; }  // with the next frame
  void Print(std::FILE* to) const;
  int Count() const { return int(_frames.size()); }

 private:
  static constexpr size_t STEPS = size_t(Engine::Step::Sweep);
  using Frame = std::array<float, STEPS>;  // ms

  template <size_t I>
  void OnStep();
  template <size_t... I>
  void Hook(Engine::FrameLoop& frames, bool on, std::index_sequence<I...>);

  Engine::FrameLoop& _loop;
  bool _isOn = false;
  std::array<int64_t, STEPS + 1> _begins{};
  std::vector<Frame> _frames;
};

}  // namespace Qel::Quarvo
