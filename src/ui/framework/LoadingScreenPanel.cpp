#include "ui/framework/LoadingScreenPanel.h"

#include <algorithm>

#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr double CLOSING = 1;                 // s from the last step to the end of the screen
constexpr double STALLED = 3, STARTING = 30;  // s without a new column: after the first one, and before

}  // namespace

void LoadingScreenPanel::Open(const LoadingScreenPanelOptions& options) {
  if (options.RemoveBlocker && Pending(LoadingScreenType::Blocker) > 0) Advance(LoadingScreenType::Blocker);
  if (options.ScreenState == LoadingScreenState::Update) return Advance(options.ScreenType, options.Text);
  if (options.ScreenState != LoadingScreenState::Show || options.Count <= 0) return;

  if (Pending() == 0) _total = _done = 0;
  _pending[options.ScreenType] += options.Count;
  _total += options.Count;
  _text = options.Text;
  _cancel = options.CancelStrategy;
  _lastChange = Engine::Time::Now();
  ILocalizationController* texts = _container.LocalizationController();
  if (texts && options.ShowHint != HintType::None && _hint.empty())  // the first one stays, so that it can be read
    _hint = options.ShowHint == HintType::FirstGeneration ? texts->GetDescription(UIElement::LoadingFirstTip)
                                                          : texts->GetTip();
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

void LoadingScreenPanel::Advance(LoadingScreenType type, const std::string& text) {
  auto pending = _pending.find(type);
  if (pending == _pending.end()) return;
  if (--pending->second == 0) _pending.erase(pending);
  ++_done;
  _lastChange = Engine::Time::Now();
  if (!text.empty()) _text = text;
}

void LoadingScreenPanel::Close() {
  _pending.clear();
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
    if (_pending.empty() ? quiet >= CLOSING : IsOnlyDrawing() && quiet >= (_done > 0 ? STALLED : STARTING)) break;
  }
  const bool isWorldMissing = !_pending.empty();
  Close();
  if (isWorldMissing && _container.World()) _container.World()->WorldRendered();
}

bool LoadingScreenPanel::IsOnlyDrawing() const {
  return std::ranges::all_of(_pending, [](const auto& steps) {
    return steps.first == LoadingScreenType::RenderChunkNearPlayer || steps.first == LoadingScreenType::RenderChunk;
  });
}

float LoadingScreenPanel::Progress() const { return _total > 0 ? float(_done) / float(_total) : 0; }

int LoadingScreenPanel::Pending() const {
  int count = 0;
  for (const auto& steps : _pending) count += steps.second;
  return count;
}

int LoadingScreenPanel::Pending(LoadingScreenType type) const {
  auto pending = _pending.find(type);
  return pending == _pending.end() ? 0 : pending->second;
}

void LoadingScreenPanel::Cancel() {
  const CancelStrategy what = _cancel;
  if (what == CancelStrategy::None) return;
  Close();
  if (what == CancelStrategy::StopGameSceneLoading) _container.RaiseGameSceneLoadingCancelled();
  if (what == CancelStrategy::Peer2PeerConnect) _container.LoadMenu();
  Cancelled.Raise(what);
}

}  // namespace Qel::Quarvo
