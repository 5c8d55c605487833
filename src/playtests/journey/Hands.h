// What a player's hands do: keys, mouse and fingers, told to the game as the events of its window and in no other way.
// Each call runs the frames it takes. Main thread.
#pragma once

#include <string_view>

#include "engine/base/Vec.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"

namespace Qel::Quarvo::PlayTests {

class Hands {
 public:
  enum class Device { Mouse, Fingers };
  explicit Hands(Device device = Device::Mouse) : _device(device) {}

  bool UsesFingers() const { return _device == Device::Fingers; }

  void Press(Engine::Key key, double seconds = 0.04);
  void SetKey(Engine::Key key, bool isDown);
  void Type(std::string_view text);
  void Click(Engine::Vec2 pixel, double seconds = 0.04);  // on a screen
  void Scroll(Engine::Vec2 pixel, float notches);         // over a screen; above 0: away from the player

  // --- In the world, where the middle of the screen aims
  void Turn(Engine::Vec2 pixels);  // to the right and up
  void SetDigging(bool on);        // digs, strikes
  void UseOnce();                  // places, uses
  void SetUsing(bool on);          // eats, draws a bow

 private:
  static void Raise(const Engine::RawEvent& event);
  static Engine::Vec2 Middle();
  void SetButton(int button, bool isDown, Engine::Vec2 pixel);
  void SetFinger(int finger, bool isDown, Engine::Vec2 pixel);

  const Device _device;
};

}  // namespace Qel::Quarvo::PlayTests
