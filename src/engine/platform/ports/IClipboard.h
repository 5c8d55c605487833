// The system's clipboard. Main thread.
#pragma once
#include <string>

#include "engine/platform/Window.h"

namespace Qel::Engine {

class IClipboard {
 public:
  virtual ~IClipboard() = default;
  virtual std::string Get() const = 0;
  virtual void Set(const std::string& text) = 0;
};

class WindowClipboard final : public IClipboard {  // without a window the text stays in the game
 public:
  explicit WindowClipboard(IWindow* window) : _window(window) {}
  std::string Get() const override { return _window ? _window->Clipboard() : _own; }
  void Set(const std::string& text) override {
    if (_window)
      _window->SetClipboard(text);
    else
      _own = text;
  }

 private:
  IWindow* _window;
  std::string _own;
};

}  // namespace Qel::Engine
