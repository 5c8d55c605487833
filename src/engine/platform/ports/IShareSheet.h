// Hands a text and a picture to other programs. Main thread.
#pragma once
#include <filesystem>
#include <memory>
#include <string>

#include "engine/platform/ports/IClipboard.h"

namespace Qel::Engine {

class IShareSheet {
 public:
  virtual ~IShareSheet() = default;
  // False: the device has no share sheet, and the text lies in the clipboard, to be pasted.
  virtual bool Share(const std::string& text, const std::filesystem::path& image) = 0;
};

class ClipboardShare final : public IShareSheet {
 public:
  explicit ClipboardShare(std::shared_ptr<IClipboard> clipboard) : _clipboard(std::move(clipboard)) {}
  bool Share(const std::string& text, const std::filesystem::path&) override { return _clipboard->Set(text), false; }

 private:
  std::shared_ptr<IClipboard> _clipboard;
};

}  // namespace Qel::Engine
