// Keeps the program from running ahead of the graphics card: at most one picture is under way while the next one is put
// together. Main thread.
#pragma once

namespace Qel::Engine {

class FrameFence {
 public:
  FrameFence() = default;
  FrameFence(const FrameFence&) = delete;
  ~FrameFence() { End(); }

  // Call it with the context that will draw. Where its driver has no fences, nothing ever waits.
  void Begin();
  void Next();  // after the calls of a picture: waits until the one before is there
  void End();   // before the context goes

 private:
  void Wait(void* frame) const;

  void *_display = nullptr, *_last = nullptr;
};

}  // namespace Qel::Engine
