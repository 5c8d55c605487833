// Measures the processor time of the main thread for each part of a frame, without presenting the picture, and counts
// what is drawn.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/frame/FrameLoop.h"
#include "engine/gfx/gl/MeshPages.h"

namespace Qel::Quarvo {

class FrameTimes {
 public:
  explicit FrameTimes(Engine::FrameLoop& frames);
  FrameTimes(const FrameTimes&) = delete;

  void Start() { _isOn = true; }  // from the next frame on
  void Clear() { _frames.clear(); }
  void Print(std::FILE* to) const;
  int Count() const { return int(_frames.size()); }

  // Milliseconds; `part` 0.5 is the median, 1 the longest. 0 when nothing was measured.
  float WholeFrame(float part) const;
  float GameTick(float part) const;      // of frames with a game tick
  Engine::Gl::DrawFigures Most() const;  // the highest value of each figure in any frame

 private:
  static constexpr size_t STEPS = size_t(Engine::Step::Sweep);
  struct Frame {
    std::array<float, STEPS> Parts;  // ms
    bool HasTick;
    Engine::Gl::DrawFigures Drawn;
    float Sum() const;
  };

  template <size_t I>
  void OnStep();
  template <size_t... I>
  void Hook(Engine::FrameLoop& frames, std::index_sequence<I...>);

  bool _isOn = false;
  int64_t _tick = 0;
  std::array<int64_t, STEPS + 1> _begins{};
  std::vector<Frame> _frames;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
