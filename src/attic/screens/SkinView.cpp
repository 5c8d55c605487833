/*
 * Shows one outfit with its price and reports through two events that it was chosen or that its
 * buy button was clicked. _skinTexture tells whether the view is filled: Init sets it and
 * activates the object, Reset empties the view and hides it. While active, OnLateUpdate fades the
 * view in whenever it enters the seen area.
 */
#include "attic/screens/SkinView.h"

#include <algorithm>

#include "audio/skins/SkinsManager.h"
#include "engine/frame/Time.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

void SkinView::OnCreate() {
  const Engine::ObjectRef self(&Object());
  _toggle = Object().Find<Engine::Toggle>();
  _canvasGroup = Object().Find<Engine::Canvas>();
  Engine::Bind(self, "Picture", _skin);
  Engine::Bind(self, "Price", _skinPrice);
  Engine::Bind(self, "Buy", _buySkinButton);
  Engine::Bind(self, "Lock", _lock);
  _clicks.push_back(_toggle->Changed.Subscribe([this](bool on) {
    if (on && Inited()) OnSkinChosen.Raise(*this);
  }));
  _clicks.push_back(_buySkinButton->Find<Engine::Button>()->Clicked.Subscribe([this] {
    if (Inited()) OnBuySkinViewButtonClick.Raise(_skinTexture->Id, _skinTexture->Gender == 0);
  }));
  Reset();
}

void SkinView::Init(const SkinMapValue& skin, int price) {
  // Only the address is kept, so the outfit must outlive its display here.
  _skinTexture = &skin;
  _price = price;
  _skin->SetPicture(skin.Preview());
  _skinPrice->SetPlainText(std::to_string(price));
  Object().SetActive(true);
}

void SkinView::Clear() {
  if (Inited()) Reset();
}

void SkinView::Reset() {
  _skinTexture = nullptr;
  _skin->SetPicture(nullptr);
  _skinPrice->SetPlainText("");
  // Silently, so that emptying the view does not raise Changed.
  _toggle->SetSilently(false);
  _canvasGroup->Alpha = SpriteAlpha = 0;
  // Makes the view fade in again after the next Init, even in the same place.
  _visible = false;
  StopAnimation();
  Object().SetActive(false);
}

void SkinView::StopAnimation() {
  _isFading = false;
  DeltaTime = 0;
}

SkinId SkinView::SkinId() const { return Inited() ? Quarvo::SkinId(*_skinTexture) : Quarvo::SkinId(); }
int SkinView::Gender() const { return Inited() ? _skinTexture->Gender : 0; }
bool SkinView::CanBePreviewed() const { return _skin->Picture() != nullptr; }

void SkinView::SetBuyButtonState(bool visible) {
  _buySkinButton->SetActive(visible);
  _lock->SetActive(visible);
}

void SkinView::OnLateUpdate() {
  const Engine::ObjectRef list = Object().Parent(), area = list ? list->Parent() : nullptr;
  const bool isSeen = area && Engine::RectNode::Of(Object()).Overlaps(Engine::RectNode::Of(*area));
  // Acts only in the frame in which the view enters or leaves the area; leaving makes it
  // transparent at once.
  if (isSeen != std::exchange(_visible, isSeen)) {
    StopAnimation();
    _isFading = isSeen;
    _canvasGroup->Alpha = SpriteAlpha = 0;
  }
  if (!_isFading) return;
  DeltaTime = Engine::Time::Delta();
  // With 0.3 s in all, a frame of 0.06 s adds 0.2; min keeps the last step from passing 1.
  _canvasGroup->Alpha = SpriteAlpha = std::min(SpriteAlpha + DeltaTime / AnimationDuration, 1.0f);
  if (SpriteAlpha >= 1) StopAnimation();
}

}  // namespace Qel::Quarvo
