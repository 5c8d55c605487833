// Pictures that fly from one control to another: what is crafted into the backpack, coins into the purse. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "engine/anim/Tween.h"
#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

struct FlyingSpritesSettings {
  struct Range {
    float Min = 0, Max = 0;
  };
  int SpritesCount = 1;
  Engine::SpritePtr Sprite;
  Range SpawnDelay{0, 0.05f}, Lifetime{0.6f, 1};  // s; each sprite starts SpawnDelay after the one before
  Engine::Ease MoveEase = Engine::Ease::InOutQuad;
  float StartZone = 60, FinishZone = 10;  // units around the middle of the control
};

class FlyingSpriteView {
 public:
  Engine::Event<FlyingSpriteView&> MovementCompleted;
  const Engine::ObjectRef& Object() const { return _object; }

 private:
  friend class FlyingSpriteController;
  Engine::ObjectRef _object;
  Engine::Tween _flight;
};

class FlyingSpriteController {
 public:
  FlyingSpriteController() = default;
  ~FlyingSpriteController();  // its sprites go without events
  FlyingSpriteController(const FlyingSpriteController&) = delete;

  // Sends sprites, which are drawn on `parent`. All are listed when it returns; when too many are flying, fewer are
  // sent.
  void ReleaseSprites(Engine::ObjectRef parent, Engine::ObjectRef start, Engine::ObjectRef finish,
                      const FlyingSpritesSettings& settings);
  void FinishFly();                                                                                   // all arrive now
  const std::vector<std::shared_ptr<FlyingSpriteView>>& FlyingSpriteViews() const { return _views; }  // oldest first
  Engine::Event<> OnComplete;  // no sprite is left; at once when there was none to fly

 private:
  static std::shared_ptr<FlyingSpriteView> Take(const Engine::ObjectRef& parent);
  static void Return(const std::shared_ptr<FlyingSpriteView>& view);
  void Arrive(const std::shared_ptr<FlyingSpriteView>& view);

  std::vector<std::shared_ptr<FlyingSpriteView>> _views;
};

}  // namespace Qel::Quarvo
