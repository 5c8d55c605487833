// A screen. The manager makes it when it is first shown, and destroys it with its scene; in between it opens and
// closes. It gets everything it shows through its options. Main thread.
#pragma once

#include <any>

#include "shell/ports/PanelType.h"

namespace Qel::Quarvo {

class Panel {
 public:
  virtual ~Panel() = default;

  virtual PanelType Type() const = 0;
  virtual bool CanOverlay() const { return false; }  // the screen below stays open
  virtual bool AddToOpeningHistory() const { return true; }
  virtual bool PlayerCanMoveWhileOpen() const { return false; }
  virtual bool SystemBackButtonEnabled() const { return true; }

  bool IsOpen() const { return _isOpen; }
  const std::any& PanelParams() const { return _options; }
  void Open(std::any options);
  void Close(bool bySystemButton = false);

 protected:
  virtual void OnOpen(const std::any& /*options*/) {}  // shows it; also when it is open already
  virtual void OnClose(bool /*bySystemButton*/) {}

 private:
  std::any _options;
  bool _isOpen = false;
};

}  // namespace Qel::Quarvo
