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

float In(FlyingSpritesSettings::Range range) {
  return range.Min + (range.Max - range.Min) * Engine::SharedRandom().NextFloat();
}

// A point near the middle of a control, in the space of the parent.
Vec2 PointAt(const Engine::ObjectRef& control, const Engine::RectNode& parent, float zone) {
  const Vec2 middle = parent.ToLocal(Engine::RectNode::Of(*control).PixelRect().Center());
  return middle + Vec2(In({-zone, zone}), In({-zone, zone}));
}

}  // namespace

void FlyingSpriteController::ReleaseSprites(Engine::ObjectRef parent, Engine::ObjectRef start, Engine::ObjectRef finish,
                                            const FlyingSpritesSettings& settings) {
  const auto source = Engine::Resources::Load<Engine::Template>("WorldObjects/Common/FlyingSpriteView");
  const int count = source && parent && start && finish ? std::min(settings.SpritesCount, MOST - flying) : 0;
  const Engine::RectNode* ground = parent ? &Engine::RectNode::Of(*parent) : nullptr;
  float delay = 0;
  for (int i = 0; i < count; ++i) {
    auto view = std::make_shared<FlyingSpriteView>();
    view->_object = Engine::Instantiate(*source, parent);
    ++flying;
    const auto image = view->_object->Find<Engine::Image>();
    image->SetPicture(settings.Sprite);
    image->SetAlpha(0);
    Engine::RectNode::Of(*view->_object).SetAnchoredPosition(PointAt(start, *ground, settings.StartZone));
    delay += In(settings.SpawnDelay);
    const Vec2 goal = PointAt(finish, *ground, settings.FinishZone);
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
  if (std::erase(_views, view) == 0) return;
  --flying;
  const bool isLast = _views.empty();
  view->MovementCompleted.Raise(*view);
  Engine::Destroy(view->_object);
  if (isLast && _views.empty()) OnComplete.Raise();  // the handler may have sent others
}

void FlyingSpriteController::FinishFly() {
  for (const auto& view : std::vector(_views)) {
    view->_flight.Kill();
    Arrive(view);
  }
}

FlyingSpriteController::~FlyingSpriteController() {
  flying -= int(_views.size());
  for (const auto& view : _views) {
    view->_flight.Kill();
    Engine::Destroy(view->_object);
  }
}

}  // namespace Qel::Quarvo
