/*
 * Hooks into the steps of the frame loop and turns the moments at which they begin into
 * milliseconds for each part of a frame. The hooks leave their stamps in one shared array; the
 * hook of the last step reads that array, adds the draw figures and the sign of a game tick, and
 * appends a frame to the list. The statistics are worked out from this list when asked for, so
 * measuring costs little while frames run.
 */
#include "app/FrameTimes.h"

#include <time.h>

#include <algorithm>
#include <functional>
#include <numeric>
#include <string_view>

#include "engine/gfx/Graphics.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Step;

namespace {

// Time in which the thread sleeps or is blocked does not count. Two values can be compared if both
// come from the same thread.
int64_t Now() {  // CPU time of this thread, in ns
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

// Takes its own copy, because nth_element reorders it. The position is rounded down: with 200
// values and `part` 0.99 it is 199 * 0.99 = 197.01, thus index 197, the third highest. `part` must
// lie between 0 and 1.
float At(std::vector<float> values, float part) {
  if (values.empty()) return 0;
  const auto at = values.begin() + std::ptrdiff_t(float(values.size() - 1) * part);
  std::ranges::nth_element(values, at);
  return *at;
}

}  // namespace

float FrameTimes::Frame::Sum() const { return std::accumulate(Parts.begin(), Parts.end(), 0.0f); }

float FrameTimes::WholeFrame(float part) const {
  std::vector<float> values;
  for (const Frame& frame : _frames) values.push_back(frame.Sum());
  return At(std::move(values), part);
}

// Frames without a tick are left out, since their near-zero times would pull the median down.
float FrameTimes::GameTick(float part) const {
  std::vector<float> values;
  for (const Frame& frame : _frames)
    if (frame.HasTick) values.push_back(frame.Parts[size_t(Step::Tick)]);
  return At(std::move(values), part);
}

Engine::Gl::DrawFigures FrameTimes::Most() const {
  Engine::Gl::DrawFigures most;
  for (const Frame& frame : _frames) {
    most.Draws = std::max(most.Draws, frame.Drawn.Draws);
    most.Triangles = std::max(most.Triangles, frame.Drawn.Triangles);
    most.UploadedBytes = std::max(most.UploadedBytes, frame.Drawn.UploadedBytes);
    most.PageBytes = std::max(most.PageBytes, frame.Drawn.PageBytes);
  }
  return most;
}

template <size_t I>
void FrameTimes::OnStep() {
  _begins[I] = Now();
  if constexpr (I == STEPS) {
    // Zero means that the first step has not been stamped yet, as when the hooks were added in the
    // middle of a frame.
    if (!_isOn || !_begins[0]) return;
    const IVantorEvents* clock = IServiceLocator::Instance ? IServiceLocator::Instance->VantorEvents() : nullptr;
    const int64_t tick = clock ? clock->Time() : _tick;
    Frame& frame = _frames.emplace_back();
    frame.Drawn = Engine::Graphics::LastFrame();
    // The exchange gives the time seen at the last kept frame: 500 before and 501 now means a
    // tick. Without a clock the old value is compared with itself, so there is none.
    frame.HasTick = std::exchange(_tick, tick) != tick;
    int64_t at = _begins[0];
    for (size_t i = 0; i < STEPS; ++i) {  // steps that were skipped take no time
      const int64_t end = std::max(at, _begins[i + 1]);
      frame.Parts[i] = float(end - at) * 1e-6f;
      at = end;
    }
  }
}

// Each step needs its own instance of OnStep, as the hook gets no argument that tells the step.
template <size_t... I>
void FrameTimes::Hook(Engine::FrameLoop& frames, std::index_sequence<I...>) {
  (_subscriptions.Add(frames.AddHook(Step(I), Delegate<>::Bind<&FrameTimes::OnStep<I>>(this))), ...);
}

FrameTimes::FrameTimes(Engine::FrameLoop& frames) { Hook(frames, std::make_index_sequence<STEPS + 1>()); }

void FrameTimes::Print(std::FILE* to) const {
  if (_frames.empty()) return;
  // The hooks of a step belong to the part before it, because the engine's modules run in them.
  constexpr std::string_view NAMES[STEPS] = {"fixed", "components", "-",    "jobs",    "tick", "routines",
                                             "-",     "changes",    "late", "drawing", "-",    "-"};
  // Every row is sorted by itself, so the medians of the parts need not add up to the median of
  // "all".
  auto print = [&](std::string_view name, const std::function<float(const Frame&)>& valueOf) {
    std::vector<float> values;
    for (const Frame& frame : _frames) values.push_back(valueOf(frame));
    const float mean = std::accumulate(values.begin(), values.end(), 0.0f) / float(values.size());
    std::fprintf(to, "%-10s %8.3f %8.3f %8.3f %8.3f\n", std::string(name).c_str(), double(mean),
                 double(At(values, 0.5f)), double(At(values, 0.99f)), double(At(values, 1)));
  };
  std::fprintf(to, "%zu frames      mean   median      99%%      max  ms\n", _frames.size());
  // Parts named "-" get no row, but their time is still contained in "all".
  for (size_t i = 0; i < STEPS; ++i)
    if (NAMES[i] != "-") print(NAMES[i], [i](const Frame& frame) { return frame.Parts[i]; });
  print("all", &Frame::Sum);
}

}  // namespace Qel::Quarvo
