#include "ui/menu/ComicsPanel.h"

#include <algorithm>
#include <string>

#include "engine/frame/Time.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectNode.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr float STORY_LENGTH = 20;                 // s
constexpr float SKIP_AFTER = 1, SKIP_APPEARS = 1;  // s until its button begins to appear, and that it takes
constexpr float PAN = 60;                          // units that a picture moves to each side while it is shown

}  // namespace

bool ComicsPanel::IsComicsDisabled() { return PrefsManager::I().ComicsDisabled.Get(); }

bool ComicsPanel::CanShow() {
  const PrefsManager& prefs = PrefsManager::I();
  return !IsComicsDisabled() && !prefs.ComicsWatched.Get() && !prefs.ComicsSkiped.Get();
}

void ComicsPanel::OnCreate() {
  Bind("Skip", _skipButton);
  OnClick("Skip", [this] { OnComicsSkipped(); });
  OnClick("Next", [this] { NextButtonClicked(); });
}

void ComicsPanel::Open(PanelParams options) {
  _options = As<ComicsPanelOptions>(options);
  _position = _time = 0;
  _isOver = false;
  Panel::Open(std::move(options));
  _container.AdvertisingController()->HideBanner(true);
  _container.AnalyticsReporter()->SendComicsStarted();
  StartRoutine(Play());
}

void ComicsPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  if (bySystemButton && !(_options && _options->IsFromSettings)) OnComicsSkipped();
  if (!IsOpen()) return;  // what follows it has closed it
  Panel::Close(bySystemButton);
  _container.AdvertisingController()->ShowBanner(true);
}

Engine::Routine ComicsPanel::Play() {
  while (_time < STORY_LENGTH) {
    ShowPicture();
    const float seen = std::clamp((_time - SKIP_AFTER) / SKIP_APPEARS, 0.0f, 1.0f);
    _skipButton->Alpha = seen;
    _skipButton->BlocksInput = seen > 0;
    co_await Engine::NextFrame();
    _time += Engine::Time::Delta();
    _position = std::min(_position + Engine::Time::Delta() / STORY_LENGTH, 1.0f);
  }
  OnComicsWatched();
}

void ComicsPanel::ShowPicture() {
  const int pages = int(_comicsPlaybackTimeStamps.size()) - 1;
  const int shown = std::clamp(GetLastComicsPlaybackTimeStampIndex(), 0, pages - 1);
  const float from = _comicsPlaybackTimeStamps[size_t(shown)], to = _comicsPlaybackTimeStamps[size_t(shown) + 1];
  for (int page = 0; page < pages; ++page) {
    Engine::ObjectRef picture;
    Bind("Page" + std::to_string(page), picture);
    if (picture->IsActive() != (page == shown)) picture->SetActive(page == shown);
    if (page != shown) continue;
    const float way = (_position - from) / (to - from) * 2 - 1;
    Engine::RectNode::Of(*picture).SetAnchoredPosition({page % 2 == 0 ? -way * PAN : way * PAN, 0});
  }
}

int ComicsPanel::GetLastComicsPlaybackTimeStampIndex() const {
  const auto next = std::ranges::upper_bound(_comicsPlaybackTimeStamps, _position);
  return next == _comicsPlaybackTimeStamps.end() ? -2 : int(next - _comicsPlaybackTimeStamps.begin()) - 1;
}

void ComicsPanel::NextButtonClicked() {
  const int page = GetLastComicsPlaybackTimeStampIndex(), last = int(_comicsPlaybackTimeStamps.size()) - 1;
  if (page < 0 || page + 1 >= last) return OnComicsWatched();
  _position = _comicsPlaybackTimeStamps[size_t(page) + 1];
  ShowPicture();
}

void ComicsPanel::OnComicsSkipped() {
  if (!_isOver) _container.AnalyticsReporter()->SendComicsSkip(_time, GetLastComicsPlaybackTimeStampIndex());
  End(false);
}

void ComicsPanel::OnComicsWatched() {
  if (!_isOver) _container.AnalyticsReporter()->SendComicsFinish(_time);
  End(true);
}

void ComicsPanel::End(bool isWatched) {
  if (std::exchange(_isOver, true)) return;
  PrefsManager::I().ComicsWatched.Set(isWatched);
  PrefsManager::I().ComicsSkiped.Set(!isWatched);
  const auto options = _options;  // the next screen takes its place
  if (options && options->OnComicsClosed) options->OnComicsClosed();
}

}  // namespace Qel::Quarvo
