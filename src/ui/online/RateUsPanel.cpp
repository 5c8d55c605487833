/*
 * Takes one rating and leads the player to a page that suits it: four or five stars go straight to
 * the store, fewer go to a feedback page that the service is asked for first. Both ways meet in
 * the OpenURL with three parameters, which opens the page, reports the result and starts a short
 * wait. The wait and the "Later" button both end in Finish, which runs the caller's callback at
 * most once for each opening.
 */
#include "ui/online/RateUsPanel.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/ui/Image.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/settings/PrefsManager.h"
#include "ui/online/Links.h"
#include "ui/online/ShapedPicture.h"

namespace Qel::Quarvo {

namespace {

constexpr int STARS = 5, GOOD = 4;
constexpr float CLOSE_DELAY = 1;  // s after the page has been opened

std::string StarName(int index) { return "Star" + std::to_string(index + 1); }

}  // namespace

bool RateUsPanel::CanShow() { return !NeverShow().Get() && StartedTimes().Get() >= TimesToShow; }
IntPrefComponent& RateUsPanel::StartedTimes() { return PrefsManager::I().RateUsShowed; }
BoolPrefComponent& RateUsPanel::NeverShow() { return PrefsManager::I().RateUsNeverShow; }

void RateUsPanel::OnCreate() {
  Engine::Ref<Engine::Image> picture;
  Bind("Picture", picture);
  ShapePicture(*picture);
  OnClick("Later", [this] { OnLaterClicked(); });
  // Buttons count from 0 and ratings from 1: index 3 is "Star4" and gives a rating of 4, the
  // lowest that leads to the store.
  for (int i = 0; i < STARS; ++i) OnClick(StarName(i), [this, i] { StarsButtonClick(i); });
}

void RateUsPanel::Open(PanelParams options) {
  const auto told = As<RateUsPanelOptions>(options);
  _onClosed = told ? told->OnRateUsClosed : std::function<void()>();
  _isRated = false;
  Panel::Open(std::move(options));
  ShowStars(0);
}

bool RateUsPanel::OnSystemBack() {
  OnLaterClicked();
  return true;
}

// Closes the screen. Without a rating it will ask again later.
void RateUsPanel::OnLaterClicked() {
  // After a rating this only ends the wait early. Resetting the count or reporting "Later" would
  // contradict the answer already given.
  if (!_isRated) {
    StartedTimes().Set(0);
    _container.AnalyticsReporter()->SendRateUs(Analytics::RateUsResult::Later, 0);
  }
  Finish();
}

void RateUsPanel::Finish() {
  // The member is emptied before the call, so a second Finish, even one from inside the callback,
  // finds nothing to run. This happens when "Later" is pressed during the wait after a rating.
  if (const auto closed = std::exchange(_onClosed, {})) closed();
}

void RateUsPanel::ShowStars(int count) {
  for (int i = 0; i < STARS; ++i) {
    Engine::Ref<Engine::Image> star;
    Bind(StarName(i) + "/Star", star);
    star->SetPicture(Engine::Resources::Load<Engine::Sprite>(i < count ? "Ui/StarOn" : "Ui/StarOff"));
  }
}

void RateUsPanel::StarsButtonClick(int buttonindex) {
  // Only the first star pressed counts; further presses neither change the rating nor open another
  // page.
  if (std::exchange(_isRated, true)) return;
  ShowStars(buttonindex + 1);
  OpenURL(buttonindex + 1);
}

void RateUsPanel::OpenURL(int stars) {
  // Set before any page is opened, so the question does not come back even if the request for the
  // feedback page fails.
  NeverShow().Set(true);
  const OnlineSettings& settings = _container.NetRoot()->Settings();
  if (stars >= GOOD) return OpenURL(settings.StorePage, stars, Analytics::RateUsResult::Store);
  const auto language = _container.LocalizationController()->SystemLanguage();
  const auto page = settings.FeedbackPages.find(KitloCore::ToString(language));
  // The page from the settings, by language if there is one, else the general one. It is copied
  // because the answer arrives later, and it serves when the request fails or names no page for
  // the language.
  const std::string known = page == settings.FeedbackPages.end() ? settings.FeedbackPage : page->second;
  // The answer can come after the screen has gone, so its root object is checked before the screen
  // is touched.
  auto open = [this, self = Root(), stars](const std::string& url) {
    if (self) OpenURL(url, stars, Analytics::RateUsResult::Forum);
  };
  _container.RestApiClient()->RequestRateUs(
      [open, known, language](int64_t, const RateUsViewModel& answer) {
        const std::string_view better = TextIn(answer.RateUsUrls, language);
        open(better.empty() ? known : std::string(better));
      },
      [open, known](int64_t, const ErrorViewModel&) { open(known); });
}

void RateUsPanel::OpenURL(const std::string& url, int stars, Analytics::RateUsResult result) {
  OpenUrl(url);
  _container.AnalyticsReporter()->SendRateUs(result, stars);
  StartRoutine(FinishLater());
}
Engine::Routine RateUsPanel::FinishLater() {
  co_await Engine::RealSeconds(CLOSE_DELAY);
  Finish();
}

}  // namespace Qel::Quarvo
