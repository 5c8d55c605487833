/*
 * Saves pictures under awkward names and looks at which files appear, then checks that the
 * desktop's own settings decide where the pictures folder lies. The second test writes such a
 * settings file and points XDG_CONFIG_HOME at it.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include "engine/platform/Files.h"
#include "engine/platform/ports/IGallery.h"

namespace Qel::Engine {
namespace {

TEST(Gallery, KeepsEveryPictureInsideItsFolder) {
  std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "gallery";
  // Pictures left by an earlier run would change the numbers in the names below.
  std::filesystem::remove_all(folder);
  FolderGallery gallery(folder);
  for (const char* name : {"Castle", "Castle.png", "../../Castle", ".."}) EXPECT_EQ(gallery.Save(name, {}).Error, "");
  EXPECT_EQ(Files::List(folder),
            (std::vector<std::string>{"Castle 2.png", "Castle 3.png", "Castle.png", "Picture.png"}));
}

TEST(Gallery, LiesWhereTheDesktopKeepsPictures) {
  const std::filesystem::path settings = testing::TempDir();
  setenv("XDG_CONFIG_HOME", settings.c_str(), 1);
  const std::filesystem::path home = FolderGallery::PicturesFolder().parent_path();
  // In the last case the real line has no closing quote, so the default folder below home is
  // expected.
  const std::pair<const char*, std::filesystem::path> cases[] = {
      {"XDG_MUSIC_DIR=\"$HOME/Musik\"\nXDG_PICTURES_DIR=\"$HOME/Bilder\"\n", home / "Bilder"},
      {"XDG_PICTURES_DIR=\"/data/Pictures of all\"\n", "/data/Pictures of all"},
      {"# XDG_PICTURES_DIR=\"/old\"\nXDG_PICTURES_DIR=\"\n", home / "Pictures"}};
  for (const auto& [lines, folder] : cases) {
    Files::WriteText(settings / "user-dirs.dirs", lines);
    EXPECT_EQ(FolderGallery::PicturesFolder(), folder) << lines;
  }
  unsetenv("XDG_CONFIG_HOME");
}

}  // namespace
}  // namespace Qel::Engine
