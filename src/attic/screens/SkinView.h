// An outfit with a button to buy it, for lists in templates of their own: it fades in when it is scrolled into view. On
// a Toggle with a Canvas and the parts "Picture", "Price", "Buy" and "Lock", two levels below the area that is seen.
// The game's own screen shows SkinBanner. Main thread.
#pragma once

#include <vector>

#include "audio/skins/SkinId.h"
#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Canvas;
class Image;
class Label;
class RectNode;
class Toggle;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class SkinView final : public Engine::Component {
 public:
  Engine::Event<SkinView&> OnSkinChosen;
  Engine::Event<int, bool> OnBuySkinViewButtonClick;  // its number; whether it is a girl's
  float AnimationDuration = 0.3f;                     // s
  float SpriteAlpha = 0, DeltaTime = 0;               // of the fading under way: how far it is, and the last frame, s
  bool CanBeSelected = false;

  void Init(const SkinMapValue& skin, int price);
  void Clear();  // shows nothing, until the next Init
  void Reset();
  void StopAnimation();
  bool Inited() const { return _skinTexture != nullptr; }
  Quarvo::SkinId SkinId() const;  // Empty before Init
  int Gender() const;             // 1 a boy, 0 a girl
  int Price() const { return _price; }
  const Engine::Ref<Engine::Toggle>& Toggle() const { return _toggle; }
  int SiblingIndex() const { return Object().SiblingIndex(); }
  void SetSkinState(bool active) { CanBeSelected = active; }
  bool CanBePreviewed() const;
  void SetBuyButtonState(bool visible);  // and the lock

 protected:
  void OnCreate() override;
  void OnLateUpdate() override;

 private:
  const SkinMapValue* _skinTexture = nullptr;
  int _price = 0;
  bool _visible = false, _isFading = false;
  Engine::Ref<Engine::Toggle> _toggle;
  Engine::Ref<Engine::Canvas> _canvasGroup;
  Engine::Ref<Engine::Image> _skin;
  Engine::Ref<Engine::Label> _skinPrice;
  Engine::ObjectRef _buySkinButton, _lock;
  std::vector<Engine::Subscription> _clicks;
};

}  // namespace Qel::Quarvo
