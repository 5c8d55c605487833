/*
 * Finds the player's pictures folder and writes PNG data there under a name that is not yet taken.
 */
#include "engine/platform/ports/IGallery.h"

#include <cstdlib>
#include <sstream>
#include <string_view>

#include "engine/platform/Files.h"

namespace Qel::Engine {

// Desktops name this folder in the player's language, as "Bilder", and keep its place in a file of settings.
std::filesystem::path FolderGallery::PicturesFolder() {
  const char* pictures = std::getenv("XDG_PICTURES_DIR");
  // A relative path is ignored here, and the settings file is asked next.
  if (pictures && *pictures == '/') return pictures;
  const char *user = std::getenv("HOME"), *settings = std::getenv("XDG_CONFIG_HOME");
  const std::filesystem::path home = user ? user : ".";
  const std::filesystem::path folder = settings && *settings == '/' ? settings : home / ".config";
  std::istringstream lines(Files::ReadText(folder / "user-dirs.dirs").value_or(""));
  // IN_HOME includes the slash because home / "/Bilder" would drop home. The line
  // XDG_PICTURES_DIR="$HOME/Bilder" thus gives "Bilder" below home.
  constexpr std::string_view NAME = "XDG_PICTURES_DIR=\"", IN_HOME = "$HOME/";
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with(NAME) || !line.ends_with('"')) continue;
    // The last 1 takes off the closing quote.
    const std::string place = line.substr(NAME.size(), line.size() - NAME.size() - 1);
    if (place.starts_with(IN_HOME)) return home / place.substr(IN_HOME.size());
    if (place.starts_with('/')) return place;
  }
  return home / "Pictures";
}

IGallery::Saved FolderGallery::Save(const std::string& name, std::span<const std::byte> png) {
  std::string stem = std::filesystem::path(name).stem().string();  // drops folders: the file must stay in the gallery
  if (stem.empty() || stem == "." || stem == "..") stem = "Picture";
  std::filesystem::path path = _folder / (stem + ".png");
  // Counts up from 2 until a name is free: with "Tower.png" and "Tower 2.png" present, the next is
  // "Tower 3.png".
  for (int i = 2; Files::Exists(path); ++i) path = _folder / (stem + " " + std::to_string(i) + ".png");
  if (Files::CreateFolder(_folder) && Files::Write(path, png)) return {path, {}};
  return {{}, "The picture could not be written to " + _folder.string()};
}

}  // namespace Qel::Engine
