/*
 * Checks that cached sounds are made once, and once more after a file among them has lost its
 * bytes, by counting how often the maker runs in a cache of the test's own.
 */
#include "tools/sound/Cache.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace Qel::SoundTool {
namespace {

namespace fs = std::filesystem;

TEST(SoundCacheTest, SoundsThatAPowerCutHasEmptiedAreMadeAnewOnce) {
  const fs::path cache = fs::path(testing::TempDir()) / "SoundCacheTest";
  fs::remove_all(cache);
  setenv("XDG_CACHE_HOME", cache.c_str(), 1);
  int made = 0;
  const Files sounds = {{"dig.ogg", {std::byte{1}}}, {"step.ogg", {std::byte{2}}}};
  const auto get = [&] { return Cached("notes", [&] { return ++made, sounds; }); };

  EXPECT_EQ(get(), sounds);
  EXPECT_EQ(get(), sounds);
  EXPECT_EQ(made, 1);
  // A file of zero bytes must not pass for a sound, so the third call makes them again.
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(cache))
    if (entry.path().filename() == "step.ogg") fs::resize_file(entry.path(), 0);
  EXPECT_EQ(get(), sounds);
  EXPECT_EQ(get(), sounds);
  EXPECT_EQ(made, 2);

  unsetenv("XDG_CACHE_HOME");
  fs::remove_all(cache);
}

}  // namespace
}  // namespace Qel::SoundTool
