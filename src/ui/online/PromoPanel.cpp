/*
 * Opens one promotion as a screen and keeps the advert banner hidden while that screen is open.
 * The sign in the menu holds the same promotion and, when clicked, reports its name and passes it
 * to the screen as ValueOptions. The screen keeps it until the next Open, so the link always
 * belongs to the picture shown.
 */
#include "ui/online/PromoPanel.h"

#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Links.h"

namespace Qel::Quarvo {

// --- The screen

void PromoPanel::OnCreate() {
  OnClick("Promo", [this] {
    if (_promoData) OpenUrl(_promoData->ShopUrl);
  });
}

void PromoPanel::Open(PanelParams options) {
  const auto told = As<ValueOptions<PromoPtr>>(options);
  // Options of another kind, or none, leave this null: the picture is hidden and a press on
  // "Promo" does nothing.
  _promoData = told ? told->Value : nullptr;
  Panel::Open(std::move(options));
  Engine::Ref<Engine::Image> image;
  Bind("Picture", image);
  SetShown("Picture", _promoData != nullptr);
  if (_promoData) image->SetPicture(_promoData->Sprite);
  _container.AdvertisingController()->HideBanner(true);
}

void PromoPanel::Close(bool bySystemButton) {
  // Read before the base class closes the screen. Closing a screen that was not open must not
  // bring the banner back.
  const bool wasOpen = IsOpen();
  Panel::Close(bySystemButton);
  if (wasOpen) _container.AdvertisingController()->ShowBanner(true);
}

// --- The sign in the menu

void PromoIcon::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Picture", _image);
  Object().SetActive(false);
  if (const auto button = Object().Find<Engine::Button>())
    _click = button->Clicked.Subscribe([this] {
      if (!_promoData) return;
      IServiceLocator::Instance->AnalyticsReporter()->SendPromo(_promoData->PromoName);
      UIManager::Instance().Show(PanelType::PromoPanel, std::make_shared<ValueOptions<PromoPtr>>(_promoData));
    });
}

void PromoIcon::Show(const PromoPtr& promoData, bool isEnabled) {
  _promoData = promoData;
  _image->SetPicture(promoData->Icon);
  EnablePromoIcon(isEnabled);
}

void PromoIcon::EnablePromoIcon(bool isEnabled) {
  constexpr float APPEARING = 0.17f;  // s
  if (isEnabled == Object().IsActive()) return;
  Object().SetActive(isEnabled);
  // A sign that is hidden and shown again within 0.17 s lets the running animation go on instead
  // of starting from empty.
  if (!isEnabled || _appearing.IsPlaying()) return;
  _image->SetFillAmount(0);
  // The animation holds its own reference to the image, not the component, and checks it at each
  // step.
  _appearing = Engine::Follow(0, 1, APPEARING, [image = _image](float share) {
    if (image) image->SetFillAmount(share);
  });
}

void PromoIcon::Click() {
  if (const auto button = Object().Find<Engine::Button>()) button->Press();
}

}  // namespace Qel::Quarvo
