// Somebody who plays without any sense, wherever the game has got to. What he does is drawn from one seed. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace Qel::Quarvo::PlayTests {

class Monkey {
 public:
  // It wakes in a world. `findWorld` leads back there from the menu; else any world will do.
  static std::unique_ptr<Monkey> Wake(int64_t seed, std::function<void()> findWorld = {});
  virtual ~Monkey() = default;

  static bool IsPlaying();  // some world stands

  virtual void Play(double seconds) = 0;
  virtual int Draw(int count) = 0;  // of its chance: 0 up to that number
  virtual void Report() const = 0;  // what it has met
};

}  // namespace Qel::Quarvo::PlayTests
