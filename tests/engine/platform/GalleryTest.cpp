#include <gtest/gtest.h>

#include "engine/platform/Files.h"
#include "engine/platform/ports/IGallery.h"

namespace Qel::Engine {
namespace {

TEST(Gallery, KeepsEveryPictureInsideItsFolder) {
  std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "gallery";
  std::filesystem::remove_all(folder);
  FolderGallery gallery(folder);
  for (const char* name : {"Castle", "Castle.png", "../../Castle", ".."}) EXPECT_EQ(gallery.Save(name, {}).Error, "");
  EXPECT_EQ(Files::List(folder),
            (std::vector<std::string>{"Castle 2.png", "Castle 3.png", "Castle.png", "Picture.png"}));
}

}  // namespace
}  // namespace Qel::Engine
