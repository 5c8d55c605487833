/*
 * Runs the file functions on a real folder below the system's temporary one and checks both their
 * results and what they log. Paths::Choose sets and creates the data folder first, and DeleteTree
 * later judges by that choice what it may delete. Failures come back as values, except that Choose
 * throws when it is given a folder it cannot write to.
 */
#include "engine/platform/Files.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>

#include "engine/platform/Paths.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Engine {
namespace {

namespace fs = std::filesystem;

class FilesTest : public testing::Test {
 protected:
  FilesTest() {
    // Clears what a crashed run with the same process number may have left. Choose then creates
    // Root along with the data folder, which the tests rely on.
    fs::remove_all(Root);
    Paths::Choose("test", Root / "data");
  }
  ~FilesTest() override { fs::remove_all(Root); }

  fs::path Root = fs::path(testing::TempDir()) / ("files-" + std::to_string(getpid()));
};

TEST_F(FilesTest, WritesReadsListsAndMoves) {
  fs::path folder = Root / "a/b";
  EXPECT_FALSE(Files::Read(folder / "x.txt"));
  EXPECT_TRUE(Files::CreateFolder(folder));
  EXPECT_TRUE(Files::WriteText(folder / "x.txt", "old"));
  EXPECT_TRUE(Files::WriteText(folder / "x.txt", "new", true));
  // No content still makes a file.
  EXPECT_TRUE(Files::Write(folder / "empty.dat", {}));
  EXPECT_EQ(Files::ReadText(folder / "x.txt"), "new");
  EXPECT_EQ(Files::List(folder), (std::vector<std::string>{"empty.dat", "x.txt"})) << "no temporary file is left";
  EXPECT_EQ(Files::List(folder, "*.txt"), std::vector<std::string>{"x.txt"});
  EXPECT_EQ(Files::Size(folder / "x.txt"), 3);
  // -1 tells a missing file from an empty one, whose size is 0.
  EXPECT_EQ(Files::Size(folder / "missing"), -1);
  // Takes the folders below along: a/b/x.txt becomes c/b/x.txt and, after the move, d/b/x.txt.
  EXPECT_TRUE(Files::Copy(Root / "a", Root / "c", false));
  EXPECT_TRUE(Files::Move(Root / "c", Root / "d"));
  EXPECT_EQ(Files::ReadText(Root / "d/b/x.txt"), "new");
  EXPECT_TRUE(Files::DeleteTree(Root / "d"));
  EXPECT_TRUE(Files::DeleteTree(Root / "d")) << "already gone";
}

TEST_F(FilesTest, FailuresAreReturnedAndLogged) {
  Testing::ExpectedLog log("failed");
  EXPECT_FALSE(Files::WriteText(Root / "missing/x.txt", "x"));
  // Root exists but is a folder, so it cannot be read as a file. Each of the three failures logs
  // exactly one line.
  EXPECT_FALSE(Files::Read(Root));
  EXPECT_FALSE(Files::Move(Root / "missing", Root / "x"));
  EXPECT_EQ(log.Count(), 3);
}

TEST_F(FilesTest, WhatIsMissingDiffersFromWhatCannotBeTold) {
  // A link to itself never leads anywhere, so the system reports an error that says neither there
  // nor missing.
  fs::create_symlink("circle", Root / "circle");
  Files::WriteText(Root / "data/file", "");
  using enum Files::Presence;
  EXPECT_EQ(Files::Look(Root / "data"), There);
  EXPECT_EQ(Files::Look(Root / "missing"), Missing);
  // Nothing can lie below a plain file, so this counts as missing and not as unknown.
  EXPECT_EQ(Files::Look(Root / "data/file/below"), Missing);
  // A missing folder gives an empty list; one that cannot be told gives no list at all, as the
  // circle does below.
  EXPECT_TRUE(Files::TryList(Root / "missing").value().empty());
  Testing::ExpectedLog log("failed");
  EXPECT_EQ(Files::Look(Root / "circle"), Unknown);
  EXPECT_FALSE(Files::TryList(Root / "circle"));
  EXPECT_EQ(log.Count(), 2);
}

TEST_F(FilesTest, RefusesToDeleteWhatHoldsMore) {
  Testing::ExpectedLog log("it holds more than the game's own files");
  fs::create_directory_symlink(Root, Root / "link");
  // The data folder appears in three spellings, and the link leads to the folder above it.
  // Comparing the paths as written would miss these, so they have to be resolved first.
  for (const fs::path& path : {Root, Root / "data", Root / "data/", Root / "data/../data", fs::path("/"), Root / "link",
                               fs::path(std::getenv("HOME"))})
    EXPECT_FALSE(Files::DeleteTree(path)) << path;
  EXPECT_TRUE(Files::Exists(Root / "data"));
  EXPECT_TRUE(Files::DeleteTree(Root / "data/cache"));
}

TEST_F(FilesTest, AFolderThatCannotBeWrittenIsNamed) {
  // A plain file stands where a folder is needed. This fails for every user, while missing
  // permissions would not stop root.
  Files::WriteText(Root / "data/file", "");
  try {
    Paths::Choose("test", Root / "data/file/below");
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_NE(std::string(error.what()).find("data/file/below cannot be written to"), std::string::npos);
  }
}

TEST_F(FilesTest, ACacheThatCannotBeWrittenLiesWithTheData) {
  Files::WriteText(Root / "data/file", "");
  setenv("XDG_DATA_HOME", (Root / "share").c_str(), 1);
  // In the first case the cache folder can be created where the environment says. In the second
  // that place is a plain file, so the cache moves into the data folder.
  for (const auto& [caches, expected] : {std::pair(Root / "caches", Root / "caches/test"),
                                         std::pair(Root / "data/file", Root / "share/test/cache")}) {
    setenv("XDG_CACHE_HOME", caches.c_str(), 1);
    Paths::Choose("test", {});
    EXPECT_EQ(Paths::Cache(), expected);
    EXPECT_TRUE(fs::is_directory(expected));
  }
  // The environment belongs to the whole process, and later tests would otherwise use these
  // folders.
  unsetenv("XDG_DATA_HOME");
  unsetenv("XDG_CACHE_HOME");
}

}  // namespace
}  // namespace Qel::Engine
