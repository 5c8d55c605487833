// When a held build button places its next block. For a while the press may be a click, which places one. Then whoever
// stands or walks gets five a second, and whoever gets on faster as many more, so that he lays a row without gaps. Main
// thread.
#pragma once

#include "engine/base/Vec.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IClientPlayerController;

class BuildRhythm final {
 public:
  explicit BuildRhythm(IClientPlayerController& player) : _player(player) {}

  void Follow();                                 // every frame: how fast he gets on
  void Press();                                  // before the first block
  void Place(Engine::Vec2 screen);               // before each block
  bool IsNext(Engine::Vec2 screen, float held);  // every later frame of the press, with its length in seconds

 private:
  bool MayBeClick(float held) const;
  bool IsOnLastBlock(Engine::Vec2 screen) const;

  IClientPlayerController& _player;
  Engine::Vec3 _body{0}, _pressedFrom{0};  // where he is, and where he was at the press
  Engine::Vec3 _velocity{0};               // blocks a second, over the last moments
  Vector3i _against, _last;                // the block at which he has aimed, and the place before it
  float _wait = 0;                         // s until the next block
};

}  // namespace Qel::Quarvo
