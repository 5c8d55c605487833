/*
 * Plays the part of an advert service with one template, "UI/AdSimulator", whose parts it shows
 * and hides while raising the signs the game listens for. The template is built when first needed
 * and then kept. Loading succeeds at once: Cache raises Loaded within the call. The buttons on the
 * covering adverts lead to Close, which reports the end.
 */
#include "ui/online/AdSimulator.h"

#include "engine/assets/Resources.h"
#include "engine/platform/Device.h"
#include "engine/platform/Screen.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"

namespace Qel::Quarvo {

namespace {

const char* NameOf(Engine::IAds::Kind kind) {
  // Indexed by the value of Kind, so the order has to follow that enum. Two kinds share one part.
  constexpr const char* NAMES[] = {"Interstitial", "Interstitial", "Video", "Banner"};
  return NAMES[size_t(kind)];
}

}  // namespace

AdSimulator::AdSimulator() {
  _resized = Engine::Screen::Resized.Subscribe([this](Engine::PixelSize) { OnResized(); });
}
AdSimulator::~AdSimulator() {
  // The root is kept across scenes, so no change of scene would remove it.
  if (_root) Engine::DestroyNow(_root);
}

void AdSimulator::Start(const Account& account) {
  for (const auto& [kind, id] : account.Places)
    if (kind == Kind::Banner) Cache(kind);
}

void AdSimulator::Build() {
  const auto source = Engine::Resources::Load<Engine::Template>("UI/AdSimulator");
  // Repeated calls do nothing once the root exists. After a failed load the next call tries again.
  if (_root || !source) return;
  _root = Engine::Instantiate(*source, {}, {.Name = "AdSimulator"});
  _root->KeepAcrossScenes();
  auto listen = [this](const char* path, auto run) {
    Engine::Ref<Engine::Button> button;
    Engine::Bind(_root, path, button);
    if (button) _clicks.push_back(button->Clicked.Subscribe(run));
  };
  listen("Interstitial/Close", [this] { Close(Kind::Interstitial, Sign::Closed); });
  listen("Video/Close", [this] { Close(Kind::Rewarded, Sign::ClosedEarly); });
  listen("Video/Watch", [this] {
    // Watched is raised before the closing, so the reward is known when Closed arrives. The plain
    // close button reports ClosedEarly instead.
    Happened.Raise(Kind::Rewarded, Sign::Watched);
    Close(Kind::Rewarded, Sign::Closed);
  });
}

void AdSimulator::OnResized() {
  const AspectRatioHelper::AspectRatio now = AspectRatioHelper::GetAspectRatio();
  if (std::exchange(_aspectRatio, now) != now) AspectRatioChanged.Raise();
}

void AdSimulator::Enable(const char* part, bool isShown) {
  // Hiding does not build the template; there is nothing to hide yet.
  if (isShown) Build();
  if (_root) _root->Child(part)->SetActive(isShown);
}

bool AdSimulator::Show(Kind kind) {
  Enable(NameOf(kind), true);
  if (_root) Happened.Raise(kind, Sign::Shown);
  return bool(_root);
}
void AdSimulator::Hide(Kind kind) { Enable(NameOf(kind), false); }

void AdSimulator::Close(Kind kind, Sign end) {
  // Hidden before the events, so that a listener may show the next advert without this call hiding
  // it again.
  Hide(kind);
  (kind == Kind::Rewarded ? OnRewardedVideoClosed : OnInterstitialClosed).Raise();
  Happened.Raise(kind, end);
}

void AdSimulator::TriggerShowBanner() { IServiceLocator::Instance->AdvertisingController()->ShowBanner(false); }
void AdSimulator::TriggerHideBanner() { IServiceLocator::Instance->AdvertisingController()->HideBanner(false); }

// --- Banner

void AdSimulator::Create(Kind kind, const std::string&, const Layout& layout) {
  constexpr Engine::Vec2 EDGES[] = {{0.5f, 1}, {0.5f, 0}, {0, 1}, {1, 1}, {0, 0}, {1, 0}, {0.5f, 0.5f}};
  Build();
  if (kind != Kind::Banner || !_root) return;
  // Layout sizes are in units of 1/160 inch; this turns them into interface units. At 320 pixels
  // per inch and a scale factor of 2 the unit is 320 / 160 / 2 = 1, so a width of 728 stays 728
  // and BannerWidth reports 1456 pixels.
  const float unit = Engine::Device::Info().PixelsPerInch / 160 / Engine::Ui::ScaleFactor();
  // A negative width stretches the strip between both sides: the anchors span 0 to 1 and the
  // stored width is 0.
  const bool isWide = layout.Width < 0;
  _bannerSize = {isWide ? 0 : float(layout.Width) * unit,
                 layout.Height < 0 ? BANNER_HEIGHT : float(layout.Height) * unit};
  const Engine::Vec2 edge = EDGES[size_t(layout.Place)];
  auto& strip = Engine::RectNode::Of(*_root->Child("Banner"));
  strip.SetAnchors({isWide ? 0 : edge.x, edge.y}, {isWide ? 1 : edge.x, edge.y});
  // With the pivot on the anchor point the strip lies inside the edge it is fixed to.
  strip.SetPivot(edge);
  strip.SetSize(_bannerSize);
}

int AdSimulator::BannerWidth() const {
  return _bannerSize.x > 0 ? int(_bannerSize.x * Engine::Ui::ScaleFactor()) : Engine::Device::Info().Screen.Width;
}
int AdSimulator::BannerHeight() const { return int(_bannerSize.y * Engine::Ui::ScaleFactor()); }

}  // namespace Qel::Quarvo
