/*
 * Checks two helpers for shared content: one deletes folders by name at any depth and throws when
 * one of them stays, the other builds the address of an upload.
 */
#include "content/transfer/EditSharedContentHelper.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <stdexcept>

#include "content/transfer/FolderUpload.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// What was published would hold them.
TEST(EditSharedContentHelperTest, AFolderThatCannotBeDeletedIsReported) {
  const fs::path root = fs::temp_directory_path() / ("quarvo-delete-" + std::to_string(getpid())),
                 before = fs::current_path();
  // The name pak occurs at the top and one level down, there with a folder inside. Both must go,
  // while a and a/c stay.
  for (const char* folder : {"pak", "a/pak/b", "a/c"}) fs::create_directories(root / folder);
  EditSharedContentHelper::DeleteFolders(root, "pak", true);
  EXPECT_EQ(Engine::Files::List(root), std::vector<std::string>{"a"});
  EXPECT_EQ(Engine::Files::List(root / "a"), std::vector<std::string>{"c"});

  fs::current_path(root / "a/c");  // a program's own folder is never deleted
  {
    const Testing::ExpectedLog refused("it holds more than the game's own files");
    EXPECT_THROW(EditSharedContentHelper::DeleteFolders(root, "c", true), std::runtime_error);
    // Folder a holds the current folder a/c, so it cannot be emptied either.
    EXPECT_THROW(EditSharedContentHelper::RecreateDirectory(root / "a"), std::runtime_error);
  }
  // Must come before the removal, which would otherwise fail on the current folder too.
  fs::current_path(before);
  fs::remove_all(root);
}

TEST(EditSharedContentHelperTest, SlashesAroundTheServersAddressDoNotCount) {
  TestServices services;
  // Slashes are cut at both ends, while those after the scheme stay.
  for (const char* server : {"https://files.test", "//https://files.test//"})
    EXPECT_EQ(CreateWebRequest(services, server, {"icon.png", "picture"}, "folder").Url,
              "https://files.test/cgi-bin/upload.cgi");
}

}  // namespace
}  // namespace Qel::Quarvo
