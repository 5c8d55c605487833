// Counts the steps of loading that are still to come, and closes when none is left. LoadingView draws it, and reads it
// in every frame. Main thread.
#pragma once

#include <map>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "shell/ports/ILoadingScreen.h"

namespace Qel::Quarvo {

class IServiceLocator;

class LoadingScreenPanel final : public ILoadingScreen {
 public:
  explicit LoadingScreenPanel(IServiceLocator& container) : _container(container) {}

  void Open(const LoadingScreenPanelOptions& options) override;
  void Advance(LoadingScreenType type, const std::string& text = {}) override;
  void OpenBlocker(const std::string& text = {}, CancelStrategy cancel = CancelStrategy::None) override;
  void DropSteps(std::initializer_list<LoadingScreenType> types) override;
  void SetCancelHandler(CancelStrategy strategy, std::function<bool()> cancel) override {
    _cancelHandlers[strategy] = std::move(cancel);
  }
  void HideCancelButton() override { _cancel = CancelStrategy::None; }
  void Close();

  bool IsOpen() const { return _isOpen; }
  float Progress() const;                                // 0 to 1, of all steps since it opened
  bool IsCounting() const { return !_pending.empty(); }  // false: no progress, it only blocks input
  int Pending() const override;
  int Pending(LoadingScreenType type) const;
  const std::string& Text() const { return _text; }
  const std::string& Hint() const { return _hint; }
  CancelStrategy Cancelling() const { return _cancel; }  // None: there is nothing to cancel

  void Cancel();  // the player has pressed the button

 private:
  Engine::Routine Watch();
  void Start();
  bool StopGameSceneLoading();
  bool IsOnlyDrawing() const;

  IServiceLocator& _container;
  std::map<LoadingScreenType, int> _pending;
  std::map<CancelStrategy, std::function<bool()>> _cancelHandlers;
  int _total = 0, _done = 0;
  double _lastChange = 0;  // s
  std::string _text, _hint;
  CancelStrategy _cancel = CancelStrategy::None;
  bool _isOpen = false, _isBlocked = false;
  Engine::Life _life{false};  // one period from opening to closing
};

}  // namespace Qel::Quarvo
