#include "ui/hud/TutorialArrowIcon.h"

#include <cmath>

#include "engine/frame/Time.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

using Engine::RectNode;
using Engine::Vec2;

namespace {

// One frame of 30 a second: by so much the arrow was meant to move at the height of its swing.
constexpr float FRAME = 1.0f / 30;

}  // namespace

void TutorialArrowIcon::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Main", _main);
  Engine::Bind(Engine::ObjectRef(&Object()), "Secondary", _secondary);
  _startParent = _main->Parent();
  _startSize = RectNode::Of(*_main).Size();
  _startPos = RectNode::Of(*_main).AnchoredPosition();
  Hide();
}

void TutorialArrowIcon::SetVisibility(bool visible) {
  for (const Engine::ObjectRef& part : {_main, _secondary})
    if (const auto image = part->Find<Engine::Image>()) image->SetEnabled(visible);
}

void TutorialArrowIcon::SetCurrentDir(ArrowCursorDir cursorDir) {
  _currentCursorDir = cursorDir;
  constexpr struct {
    float Angle;
    Vec2 Way;
  } DIRECTIONS[] = {{0, {0, -1}}, {-90, {-1, 0}}, {180, {0, 1}}, {90, {1, 0}}};
  if (cursorDir == ArrowCursorDir::None || !_main) return;
  const auto& direction = DIRECTIONS[int(cursorDir) - 1];
  _dir = direction.Way;
  _main->Pose.SetLocalEuler({0, 0, direction.Angle});
}

void TutorialArrowIcon::ShowMove(const Engine::ObjectRef& target, ArrowCursorDir cursorDir) {
  SetCurrentDir(cursorDir);
  if (cursorDir == ArrowCursorDir::None || !target || !_main) return;
  SetVisibility(true);
  const Vec2 aim = RectNode::Of(*target).LocalRect().Size(), own = RectNode::Of(*_main).Size();
  const Vec2 tail = RectNode::Of(*_secondary).Size();
  _animation.Stop();
  _animation = StartRoutine(Bob(target, -_dir * (aim + own + Vec2(tail.y, tail.x)) * (DstFromTargCoef / 2)));
}

// Moves the arrow towards its target and back, around a fixed place: a sum of steps would drift, and swing wider the
// more frames there are. The arrow only follows the target, and does not lie in it: screens go with all that lies in
// them.
Engine::Routine TutorialArrowIcon::Bob(Engine::ObjectRef target, Vec2 aside) {
  const float speed = AnimAmp / AnimTime, reach = AnimAmp / (speed * FRAME);
  RectNode& arrow = RectNode::Of(*_main);
  const RectNode& ground = RectNode::Of(*_startParent);
  while (target) {
    SetVisibility(target->IsActiveInTree());
    SetPositionOfPivot(arrow, ground.ToLocal(RectNode::Of(*target).PixelRect().Center()) + aside -
                                  _dir * reach * std::cos(float(Engine::Time::Now()) * speed));
    co_await Engine::NextFrame();
  }
  Hide();
}

void TutorialArrowIcon::ShowResize(ArrowCursorDir cursorDir) {
  SetCurrentDir(cursorDir);
  if (cursorDir == ArrowCursorDir::None || !_main) return;
  SetVisibility(true);
  _animation.Stop();
  _animation = StartRoutine(Grow());
}

Engine::Routine TutorialArrowIcon::Grow() {
  const float speed = AnimAmp / AnimTime;
  for (float grown = 0; _main; grown = std::fmod(grown + speed * Engine::Time::Delta(), AnimAmp)) {
    RectNode& node = RectNode::Of(*_main);
    node.SetSize(_startSize + Vec2(0, grown));
    node.SetAnchoredPosition(_startPos + _dir * grown / 2.0f);
    co_await Engine::NextFrame();
  }
}

void TutorialArrowIcon::Hide() {
  _animation.Stop();
  if (!_main) return;
  RectNode::Of(*_main).SetSize(_startSize);
  RectNode::Of(*_main).SetAnchoredPosition(_startPos);
  SetVisibility(false);
}

}  // namespace Qel::Quarvo
