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
  virtual void Share(const std::string& text, const std::filesystem::path& image) = 0;
};

class ClipboardShare final : public IShareSheet {  // desktops have no such sheet: the text can be pasted
 public:
  explicit ClipboardShare(std::shared_ptr<IClipboard> clipboard) : _clipboard(std::move(clipboard)) {}
  void Share(const std::string& text, const std::filesystem::path&) override { _clipboard->Set(text); }

 private:
  std::shared_ptr<IClipboard> _clipboard;
};

}  // namespace Qel::Engine
