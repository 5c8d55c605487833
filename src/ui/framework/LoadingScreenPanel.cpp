/*
 * Counts the loading steps that are awaited, by type, and keeps a separate flag for a blocker that
 * has no progress. Open adds steps, Advance and DropSteps take them away, and these calls renew
 * _lastChange. Start runs Watch once for each period, and Watch closes the screen when nothing is
 * awaited or when drawing has stalled. An entry in _pending is erased when it reaches zero, so an
 * empty map means that no step is left.
 */
#include "ui/framework/LoadingScreenPanel.h"

#include <algorithm>

#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "persistence/worlds/DataCache.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr double CLOSING = 1;                 // s from the last step to the end of the screen
constexpr double STALLED = 3, STARTING = 30;  // s without a new column: after the first one, and before

}  // namespace

void LoadingScreenPanel::Open(const LoadingScreenPanelOptions& options) {
  // Done before the state is looked at, so any call can lift the blocker.
  if (options.RemoveBlocker) _isBlocked = false;
  if (options.ScreenState == LoadingScreenState::Update) return Advance(options.ScreenType, options.Text);
  if (options.ScreenState != LoadingScreenState::Show || options.Count <= 0) return;

  if (options.ScreenType == LoadingScreenType::Blocker) {
    // A flag and not a count: however often the blocker was opened, one Advance lifts it.
    _isBlocked = true;
  } else {
    // The count starts anew only when no step is awaited. Steps that come in between lengthen the
    // same run: with 4 of 10 done, 10 more make it 4 of 20, and the progress falls from 0.4 to
    // 0.2.
    if (_pending.empty()) _total = _done = 0;
    _pending[options.ScreenType] += options.Count;
    _total += options.Count;
  }
  if (!options.Text.empty()) _text = options.Text;
  _cancel = options.CancelStrategy;
  ILocalizationController* texts = _container.LocalizationController();
  if (texts && options.ShowHint != HintType::None && _hint.empty())  // the first one stays, so that it can be read
    _hint = options.ShowHint == HintType::FirstGeneration ? texts->GetDescription(UIElement::LoadingFirstTip)
                                                          : texts->GetTip();
  Start();
}

void LoadingScreenPanel::Start() {
  // Also renewed when the screen is open already, so that Watch waits its full time after the
  // newest steps.
  _lastChange = Engine::Time::Now();
  if (std::exchange(_isOpen, true)) return;
  _life.Begin();
  Engine::Application::Current().Routines().Start(Watch(), _life.Ref());
}

void LoadingScreenPanel::OpenBlocker(const std::string& text, CancelStrategy cancel) {
  ILocalizationController* texts = _container.LocalizationController();
  Open({.ScreenType = LoadingScreenType::Blocker,
        .Count = 1,
        .Text = text.empty() && texts ? texts->GetDescription(UIElement::PleaseWait) : text,
        .CancelStrategy = cancel});
}

// A step that nobody awaits may change the text but does not renew _lastChange, so it cannot keep
// the screen open.
void LoadingScreenPanel::Advance(LoadingScreenType type, const std::string& text) {
  if (!text.empty()) _text = text;
  if (type == LoadingScreenType::Blocker) {
    _isBlocked = false;
  } else if (type == LoadingScreenType::LoadMenu) {  // the menu is loaded: no step of a world is awaited any more
    _pending.clear();
    _isBlocked = false;
    _done = _total;
  } else if (auto pending = _pending.find(type); pending != _pending.end()) {
    if (--pending->second == 0) _pending.erase(pending);
    ++_done;
  } else {
    return;
  }
  _lastChange = Engine::Time::Now();
}

void LoadingScreenPanel::DropSteps(std::initializer_list<LoadingScreenType> types) {
  for (const LoadingScreenType type : types) {
    if (type == LoadingScreenType::Blocker) {
      _isBlocked = false;
      continue;
    }
    // Dropped steps count as done, so the progress still reaches 1. They must be counted before
    // the entry is erased.
    _done += Pending(type);
    _pending.erase(type);
  }
  _lastChange = Engine::Time::Now();
}

void LoadingScreenPanel::Close() {
  _pending.clear();
  _isBlocked = false;
  _text.clear();
  _hint.clear();
  _isOpen = false;
  _cancel = CancelStrategy::None;
  _life.End();
}

// The world counts as built when its last columns do not come: better some holes than a screen that stays for ever.
Engine::Routine LoadingScreenPanel::Watch() {
  for (;;) {
    co_await Engine::NextFrame();
    const double quiet = Engine::Time::Now() - _lastChange;
    if (_isBlocked) continue;
    // With nothing awaited the screen closes after 1 s of quiet. With only columns left it gives
    // up after 3 s, or after 30 s if no step has been done yet. Steps of other types are awaited
    // without a limit.
    if (_pending.empty() ? quiet >= CLOSING : IsOnlyDrawing() && quiet >= (_done > 0 ? STALLED : STARTING)) break;
  }
  // Must be read before Close, which empties _pending.
  const bool isWorldMissing = !_pending.empty();
  Close();
  if (isWorldMissing && _container.World()) _container.World()->WorldRendered();
}

bool LoadingScreenPanel::IsOnlyDrawing() const {
  return std::ranges::all_of(_pending, [](const auto& steps) {
    return steps.first == LoadingScreenType::RenderChunkNearPlayer || steps.first == LoadingScreenType::RenderChunk;
  });
}

// Without any steps, as with a blocker alone, this is 0 and nothing is divided by zero.
float LoadingScreenPanel::Progress() const { return _total > 0 ? float(_done) / float(_total) : 0; }

int LoadingScreenPanel::Pending() const {
  // The blocker counts as one step.
  int count = _isBlocked;
  for (const auto& steps : _pending) count += steps.second;
  return count;
}

int LoadingScreenPanel::Pending(LoadingScreenType type) const {
  if (type == LoadingScreenType::Blocker) return _isBlocked;
  auto pending = _pending.find(type);
  return pending == _pending.end() ? 0 : pending->second;
}

void LoadingScreenPanel::Cancel() {
  // Loading has not begun yet: the button stays until there is something to stop.
  if (_cancel == CancelStrategy::StopGameSceneLoading && !_container.GameInjected()) return;
  // Taken out before anything runs, so a second press does nothing. If the handler then returns
  // false, the screen stays, without its button.
  const CancelStrategy what = std::exchange(_cancel, CancelStrategy::None);
  if (what == CancelStrategy::None) return;
  if (what == CancelStrategy::StopGameSceneLoading) return void(StopGameSceneLoading());
  const auto handler = _cancelHandlers.find(what);
  // Calls a copy, so the handler may replace its own entry through SetCancelHandler while it runs.
  if (handler != _cancelHandlers.end() && std::function(handler->second)()) Close();
}

bool LoadingScreenPanel::StopGameSceneLoading() {
  if (!_container.GameInjected()) return false;
  // Counted before Close forgets the steps.
  const int columns = Pending(LoadingScreenType::RenderChunkNearPlayer) + Pending(LoadingScreenType::RenderChunk);
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter()) statistic->SendWorldLoaded(columns, "Cancel");
  if (DataCache* worlds = _container.DataCache()) worlds->Invalidate();
  // Closing first drops the steps of the world, so the screen opens again with the way to the menu
  // as its only step.
  Close();
  Open({.ScreenType = LoadingScreenType::LoadMenu,
        .Count = 1,
        .Text = _container.LocalizationController()->GetDescription(UIElement::LeavingWorld)});
  _container.RaiseGameSceneLoadingCancelled();
  return true;
}

}  // namespace Qel::Quarvo
