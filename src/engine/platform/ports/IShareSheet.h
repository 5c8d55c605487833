// Hands a text and a picture to other programs. Main thread.
#pragma once
#include <filesystem>
#include <string>

#include "engine/platform/ports/IClipboard.h"

namespace Qel::Engine {

class IShareSheet {
 public:
  virtual ~IShareSheet() = default;
  virtual void Share(const std::string& text, const std::filesystem::path& image) = 0;
};

class ClipboardShare final : public IShareSheet {  // desktops have no such sheet: the text can be pasted
 public:
  explicit ClipboardShare(IClipboard& clipboard) : _clipboard(clipboard) {}
  void Share(const std::string& text, const std::filesystem::path&) override { _clipboard.Set(text); }

 private:
  IClipboard& _clipboard;
};

}  // namespace Qel::Engine
