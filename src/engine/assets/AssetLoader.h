// The engine's loader thread: files are read and decoded there, one after the other. One at a time; main thread.
#pragma once
#include <functional>
#include <memory>

namespace Qel::Engine {

class FrameLoop;

class AssetLoader {
 public:
  explicit AssetLoader(FrameLoop& frames);
  ~AssetLoader();  // waits for the job under way; the others are dropped
  AssetLoader(const AssetLoader&) = delete;

  static AssetLoader* Current();  // may be null

  // Runs `job` on the loader's thread, and the function that it returns in Step::Events of the next frame.
  void Add(std::function<std::function<void()>()> job);

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
