/*
 * Plays the comics and records how they ended. Open starts a routine that advances the story frame
 * by frame. The end of the story, Next on the last page, Skip and, outside the settings, the back
 * key all lead to End, which acts once per opening: it stores the outcome and then calls the
 * opener's handler.
 */
#include "ui/menu/ComicsPanel.h"

#include "engine/frame/Time.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

bool ComicsPanel::IsComicsWatched() { return PrefsManager::I().ComicsWatched.Get(); }
bool ComicsPanel::IsComicsSkiped() { return PrefsManager::I().ComicsSkiped.Get(); }
bool ComicsPanel::IsComicsDisabled() { return PrefsManager::I().ComicsDisabled.Get(); }
bool ComicsPanel::CanShow() { return !IsComicsDisabled() && !IsComicsWatched() && !IsComicsSkiped(); }

void ComicsPanel::OnCreate() {
  OnClick("Skip", [this] { OnComicsSkipped(); });
  OnClick("Next", [this] { NextButtonClicked(); });
}

void ComicsPanel::Open(PanelParams options) {
  _options = As<ComicsPanelOptions>(options);
  _isOver = false;
  Panel::Open(std::move(options));
  _container.AdvertisingController()->HideBanner(true);
  _container.AnalyticsReporter()->SendComicsStarted();
  StartRoutine(Play());
}

void ComicsPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // The back key counts as a skip, except when the comics were opened from the settings.
  if (bySystemButton && !(_options && _options->IsFromSettings)) OnComicsSkipped();
  if (!IsOpen()) return;  // the next screen has closed this one
  Panel::Close(bySystemButton);
  _container.AdvertisingController()->ShowBanner(true);
}

Engine::Routine ComicsPanel::Play() {
  for (_story.Begin(Root()); !_story.IsOver(); _story.Advance(Engine::Time::Delta())) co_await Engine::NextFrame();
  // After Next or Skip has ended the comics, End ignores this call.
  OnComicsWatched();
}

void ComicsPanel::NextButtonClicked() {
  if (!_story.Next()) OnComicsWatched();
}

void ComicsPanel::OnComicsSkipped() {
  // Reported before End sets the flag, so that a second press sends nothing.
  if (!_isOver)
    _container.AnalyticsReporter()->SendComicsSkip(_story.Time(), _story.GetLastComicsPlaybackTimeStampIndex());
  End(false);
}

void ComicsPanel::OnComicsWatched() {
  if (!_isOver) _container.AnalyticsReporter()->SendComicsFinish(_story.Time());
  End(true);
}

void ComicsPanel::End(bool isWatched) {
  if (std::exchange(_isOver, true)) return;
  // Both are written, so the latest viewing counts: skipping comics that were once watched clears
  // the first and sets the second.
  PrefsManager::I().ComicsWatched.Set(isWatched);
  PrefsManager::I().ComicsSkiped.Set(!isWatched);
  const auto options = _options;  // a copy: the handler may open this screen again with other options
  if (options && options->OnComicsClosed) options->OnComicsClosed();
}

}  // namespace Qel::Quarvo
