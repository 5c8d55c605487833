// Lets a picture of a step grow, turn or float while the step runs. Main thread.
#pragma once

#include "engine/frame/RoutineRunner.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(AnimType, int32_t, Resize = 0, Rotate = 1, Floating = 2)

class TutorialAnimation final : public Engine::Component {
 public:
  void StartAnim();
  void StopAnim() { _animation.Stop(); }
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Resize();
  Engine::Routine Rotate();
  Engine::Routine Float();

  AnimType _animType = AnimType::Resize;
  float _resizeTime = 1, _maxSizeCoef = 1;      // s, times its size
  float _rotateSpdDeg = 1;                      // degrees a second
  float _floatingAmp = 0.2f, _floatingSpd = 1;  // units a frame of 30 a second; radians a second
  Engine::RunRef _animation;
  Engine::Vec3 _startScale{1}, _startPlace{0};
};

}  // namespace Qel::Quarvo
