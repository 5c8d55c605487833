// Somebody who plays without any sense, wherever the game has got to. What he does is drawn from one seed. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace Qel::Quarvo::PlayTests {

class Monkey {
 public:
  // Makes a monkey that begins in a world. `findWorld` leads back there from the menu; without it any world will do.
  static std::unique_ptr<Monkey> Wake(int64_t seed, std::function<void()> findWorld = {});
  virtual ~Monkey() = default;

  static bool IsPlaying();  // whether a world is loaded

  virtual void Play(double seconds) = 0;
  virtual int Draw(int count) = 0;  // a random number from 0 up to `count` - 1
  virtual void Report() const = 0;  // prints what it has met
};

}  // namespace Qel::Quarvo::PlayTests
