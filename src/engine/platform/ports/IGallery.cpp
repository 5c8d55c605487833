#include "engine/platform/ports/IGallery.h"

#include <cstdlib>

#include "engine/platform/Files.h"

namespace Qel::Engine {

std::filesystem::path FolderGallery::PicturesFolder() {
  const char* pictures = std::getenv("XDG_PICTURES_DIR");
  if (pictures && *pictures == '/') return pictures;
  const char* home = std::getenv("HOME");
  return std::filesystem::path(home ? home : ".") / "Pictures";
}

IGallery::Saved FolderGallery::Save(const std::string& name, std::span<const std::byte> png) {
  std::string stem = std::filesystem::path(name).stem().string();  // drops folders: the file must stay in the gallery
  if (stem.empty() || stem == "." || stem == "..") stem = "Picture";
  std::filesystem::path path = _folder / (stem + ".png");
  for (int i = 2; Files::Exists(path); ++i) path = _folder / (stem + " " + std::to_string(i) + ".png");
  if (Files::CreateFolder(_folder) && Files::Write(path, png)) return {path, {}};
  return {{}, "The picture could not be written to " + _folder.string()};
}

}  // namespace Qel::Engine
