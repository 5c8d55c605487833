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
  void Next();  // after the GL calls of a frame: waits until the card has finished the frame before
  void End();   // before the GL context is destroyed

 private:
  void Wait(void* frame) const;

  void *_display = nullptr, *_last = nullptr;
};

}  // namespace Qel::Engine
