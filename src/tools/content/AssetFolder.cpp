#include "tools/content/AssetFolder.h"

#include <algorithm>
#include <stdexcept>

#include "engine/platform/Files.h"

namespace Qel::Quarvo {

void AssetFolder::Write(std::string_view path, std::span<const std::byte> content) {
  const std::filesystem::path file = _folder / path;
  const std::optional<Engine::Bytes> old = Engine::Files::Read(file);
  if (old && std::ranges::equal(*old, content)) return;
  Engine::Files::CreateFolder(file.parent_path());
  if (!Engine::Files::Write(file, content)) throw std::runtime_error("Could not write " + file.string());
  ++_written;
}

void AssetFolder::WriteText(std::string_view path, std::string_view text) {
  Write(path, std::as_bytes(std::span(text)));
}

void AssetFolder::WritePicture(std::string_view path, const Pixmap& picture) {
  Write(std::string(path) + ".png", picture.ToBitmap().EncodePng());
}

}  // namespace Qel::Quarvo
