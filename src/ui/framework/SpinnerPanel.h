// "Please wait" over all screens, while a request is under way. It is no screen of the history; the last one that is
// opened counts. Main thread.
#pragma once

#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

struct SpinnerPanelOptions {
  RestRequest Request;  // null: until Close()
  Spinner::VisibilityMode Mode = Spinner::VisibilityMode::Fullscreen;
};

class SpinnerPanel {
 public:
  ~SpinnerPanel();

  void Open(const SpinnerPanelOptions& options = {});  // nothing, when the request has its answer already
  void Close();
  bool IsOpen() const;
  bool IsFullscreen() const { return IsOpen() && _mode == Spinner::VisibilityMode::Fullscreen; }

 private:
  Engine::ObjectRef _root;
  Engine::Ref<Spinner> _spinner;
  Spinner::VisibilityMode _mode = Spinner::VisibilityMode::Fullscreen;
};

}  // namespace Qel::Quarvo
