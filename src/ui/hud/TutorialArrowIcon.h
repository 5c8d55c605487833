// An arrow that shows a new player a control: it bobs towards it, or grows along its direction and snaps back. On an
// object with the children "Main" and "Secondary". Main thread.
#pragma once

#include "engine/frame/RoutineRunner.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(ArrowCursorDir, int32_t, None = 0, TopDown = 1, RightLeft = 2, DownTop = 3, LeftRight = 4)

class TutorialArrowIcon final : public Engine::Component {
 public:
  float AnimTime = 0.1f, AnimAmp = 1, DstFromTargCoef = 1.5f;

  ArrowCursorDir CurrentDir() const { return _currentCursorDir; }
  void SetCurrentDir(ArrowCursorDir cursorDir);                              // None: the angle stays
  void ShowMove(const Engine::ObjectRef& target, ArrowCursorDir cursorDir);  // None: nothing shows
  void ShowResize(ArrowCursorDir cursorDir);
  void Hide();
  void SetVisibility(bool visible);

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Bob(Engine::ObjectRef target, Engine::Vec2 aside);
  Engine::Routine Grow();

  Engine::RunRef _animation;
  Engine::ObjectRef _main, _secondary, _startParent;
  Engine::Vec2 _dir{0}, _startSize{0}, _startPos{0};
  ArrowCursorDir _currentCursorDir = ArrowCursorDir::None;
};

}  // namespace Qel::Quarvo
