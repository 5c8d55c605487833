// What a player's hands do: keys, mouse, fingers and a pad, told to the game as the events of its window and in no
// other way. None of them is steady: a click slips, a finger rolls while it presses, and a stick trembles. Each call
// runs the frames it takes. Main thread.
#pragma once

#include <string_view>

#include "engine/base/Vec.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"

namespace Qel::Quarvo::PlayTests {

class Hands {
 public:
  enum class Device { Mouse, Fingers, Pad };
  explicit Hands(Device device = Device::Mouse) : _device(device) {}

  bool UsesFingers() const { return _device == Device::Fingers; }

  void Press(Engine::Key key, double seconds = 0.04);  // or the button of the pad that does the same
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
  void Wait(double seconds);
  void SetButton(int button, bool isDown, Engine::Vec2 pixel);
  void SetFinger(int finger, bool isDown, Engine::Vec2 pixel);

  // --- With a pad
  void SetPad(Engine::PadButton button, bool isDown);
  void SetAxis(Engine::PadAxis axis, float value);
  void PressPad(Engine::PadButton button, double seconds = 0.04);
  void StepMark(Engine::Vec2 way);
  void MarkAndPress(Engine::Vec2 pixel);
  void StepInList(Engine::Vec2 pixel, float rows);
  void TurnByStick(Engine::Vec2 pixels);

  const Device _device;
  bool _hasPad = false, _tremblesUp = false;
};

}  // namespace Qel::Quarvo::PlayTests
