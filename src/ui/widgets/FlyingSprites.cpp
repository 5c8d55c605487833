/*
 * Flies pooled sprites as tweens from near one control to near another and reports each arrival.
 * ReleaseSprites lists each view in _views; the end of its tween calls Arrive, which unlists it,
 * raises its event and hands it to Return. The pool and the count of flying sprites are shared by
 * all controllers, so each Take needs exactly one Return.
 */
#include "ui/widgets/FlyingSprites.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/base/Random.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

using Engine::Vec2;

namespace {

constexpr int MOST = 100;  // of all controllers together
int flying = 0;
std::vector<std::shared_ptr<FlyingSpriteView>> resting;  // pooled sprites; each is destroyed with the screen it flew on

float In(FlyingSpritesSettings::Range range) {
  return range.Min + (range.Max - range.Min) * Engine::SharedRandom().NextFloat();
}

// A point near the middle of a control, in the space of the parent.
Vec2 PointAt(const Engine::ObjectRef& control, const Engine::RectNode& parent, float zone) {
  const Vec2 middle = parent.ToLocal(Engine::RectNode::Of(*control).PixelRect().Center());
  return middle + Vec2(In({-zone, zone}), In({-zone, zone}));
}

}  // namespace

std::shared_ptr<FlyingSpriteView> FlyingSpriteController::Take(const Engine::ObjectRef& parent) {
  std::erase_if(resting, [](const auto& view) { return !view->_object; });
  std::shared_ptr<FlyingSpriteView> view;
  if (resting.empty()) {
    view = std::make_shared<FlyingSpriteView>();
    view->_object =
        Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("WorldObjects/Common/FlyingSpriteView"), parent);
  } else {
    view = std::move(resting.back());
    resting.pop_back();
    view->MovementCompleted.Clear();
    view->_flight = {};
    view->_object->SetParent(parent, false);
    view->_object->SetSiblingIndex(parent->ChildCount() - 1);
    view->_object->SetActive(true);
  }
  ++flying;
  return view;
}

void FlyingSpriteController::Return(const std::shared_ptr<FlyingSpriteView>& view) {
  // Counts down even when the object is gone, or the lost sprite would use up one of the MOST
  // places for good.
  --flying;
  if (!view->_object) return;
  view->_object->SetActive(false);
  resting.push_back(view);
}

void FlyingSpriteController::ReleaseSprites(Engine::ObjectRef parent, Engine::ObjectRef start, Engine::ObjectRef finish,
                                            const FlyingSpritesSettings& settings) {
  // With 95 in flight and 10 asked for, 5 go; with a control missing, none.
  const int count = parent && start && finish ? std::min(settings.SpritesCount, MOST - flying) : 0;
  const Engine::RectNode* ground = parent ? &Engine::RectNode::Of(*parent) : nullptr;
  float delay = 0;
  for (int i = 0; i < count; ++i) {
    auto view = Take(parent);
    const auto image = view->_object->Find<Engine::Image>();
    image->SetPicture(settings.Sprite);
    image->SetAlpha(0);
    Engine::RectNode::Of(*view->_object).SetAnchoredPosition(PointAt(start, *ground, settings.StartZone));
    // Delays add up, so sprites leave one after another; until its turn each waits at its start
    // with alpha 0.
    delay += In(settings.SpawnDelay);
    const Vec2 goal = PointAt(finish, *ground, settings.FinishZone);
    // The view owns the tween, so a shared pointer in the callback would keep the view alive
    // through itself.
    view->_flight.Delay(delay)
        .Append(Engine::AlphaTo(view->_object, 1, 0))
        .Append(Engine::MoveTo(view->_object, {goal, 0}, In(settings.Lifetime)).SetEase(settings.MoveEase))
        .SetOwner(view->_object)
        .OnComplete([this, weak = std::weak_ptr(view)] {
          if (const auto arrived = weak.lock()) Arrive(arrived);
        });
    _views.push_back(std::move(view));
  }
  if (_views.empty()) OnComplete.Raise();
}

void FlyingSpriteController::Arrive(const std::shared_ptr<FlyingSpriteView>& view) {
  // Not listed: it has already arrived. `view` must not refer to an element of _views, which this
  // erases.
  if (std::erase(_views, view) == 0) return;
  // Taken before the handler runs: if that calls FinishFly with sprites left, the inner Arrive
  // raises OnComplete, and this one does not repeat it.
  const bool isLast = _views.empty();
  view->MovementCompleted.Raise(*view);
  Return(view);
  if (isLast && _views.empty()) OnComplete.Raise();  // its handler may have sent other sprites
}

void FlyingSpriteController::FinishFly() {
  // Goes through a copy, because Arrive erases from _views and handlers may add to it.
  for (const auto& view : std::vector(_views)) {
    view->_flight.Kill();
    Arrive(view);
  }
}

FlyingSpriteController::~FlyingSpriteController() {
  for (const auto& view : _views) {
    // The callback holds a bare `this`, so no tween may outlive the controller.
    view->_flight.Kill();
    Return(view);
  }
}

}  // namespace Qel::Quarvo
