/*
 * Packs a folder into numbered parts, each a .pak with a .map beside it, and unpacks them again on
 * the real file system. Tests write into From, packing fills Pack, and unpacking asks a callback
 * where in To each file belongs. A PackProgress carries the counts, the events and the wish to
 * stop. Some tests change the packed bytes by hand between the two steps, to pin down what
 * unpacking refuses and what is left on disk afterwards.
 */
#include "content/packs/PackFiles.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "content/packs/PackControllerBlueprint.h"
#include "content/shared/SharedContent.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// The folders are removed before and after each test, so nothing is left over from a run that
// broke off. To is not created here.
class PackFilesTest : public testing::Test {
 protected:
  PackFilesTest() {
    fs::remove_all(Root);
    Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
    for (const fs::path& folder : {From, Pack}) fs::create_directories(folder);
  }
  ~PackFilesTest() override { fs::remove_all(Root); }

  static void Write(const fs::path& file, const std::string& text) { std::ofstream(file, std::ios::binary) << text; }
  // A file that is not there reads as "missing", so a comparison fails with a readable text.
  static std::string Read(const fs::path& file) { return Engine::Files::ReadText(file).value_or("missing"); }
  // Gives name and size of each part in one string, such as "data1:200000 data2:62144 ". The space
  // after the last part belongs to it, and the expected texts have it too.
  std::string Parts() const {
    std::string names;
    for (const std::string& name : Engine::Files::List(Pack, "*.pak"))
      names += fs::path(name).stem().string() + ":" + std::to_string(fs::file_size(Pack / name)) + " ";
    return names;
  }
  // The callback joins whatever name it gets to To, so refusing a name that leads out of the
  // folder is up to Unpack.
  void Unpack(PackProgress* progress = nullptr) {
    PackHelper::Unpack(
        Pack, [this](const std::string&, const std::string& name) { return To / name; }, progress);
  }

  // Root has to be declared first, as the other paths are made from it. The process id keeps runs
  // at the same time apart.
  const fs::path Root = fs::temp_directory_path() / ("quarvo-packs-" + std::to_string(getpid()));
  const fs::path From = Root / "from", Pack = Root / "pack", To = Root / "to";
};

// A part stays below 262144 bytes unless a single file is larger. 200000 and 62144 reach that
// limit and are cut in two, one byte less fits into one part. Files are not split, and empty ones
// alone make no part.
TEST_F(PackFilesTest, PartsAreCutByTheirSize) {
  struct Case {
    const char* Name;
    std::vector<size_t> Files;
    const char* Parts;
  };
  const Case cases[] = {
      {"small files", {10, 20}, "data1:30 "},
      {"two that reach the limit", {200'000, 62'144}, "data1:200000 data2:62144 "},
      {"two that stay below it", {200'000, 62'143}, "data1:262143 "},
      {"a large one first", {300'000, 10}, "data1:300000 data2:10 "},
      {"a large one last", {10, 300'000}, "data1:10 data2:300000 "},
      {"nothing in them", {0, 0}, ""},
  };
  for (const Case& c : cases) {
    for (const fs::path& folder : {From, Pack, To}) {
      fs::remove_all(folder);
      fs::create_directories(folder);
    }
    // This file must be passed over: it is missing from the sum and must not turn up in To.
    Write(From / "z.bak.error", "damaged");
    size_t sum = 0;
    // Each file has a letter of its own as content, so files that were mixed up would be noticed.
    for (size_t i = 0; i < c.Files.size(); sum += c.Files[i++])
      Write(From / std::string(1, char('a' + i)), std::string(c.Files[i], char('A' + i)));
    PackProgress progress;
    EXPECT_EQ(PackHelper::PackFiles(From, Pack, "data", &progress), int64_t(sum)) << c.Name;
    EXPECT_EQ(Parts(), c.Parts) << c.Name;
    // With a virtual clock the handler below can let a second pass for each part without waiting
    // for it.
    Engine::Time::UseVirtualClock(1);
    progress.Restart();
    std::string heard;
    int64_t unpacked = 0;
    const auto loaded = progress.PackFileLoaded.Subscribe([&](int part, int parts, int64_t size, int64_t all) {
      EXPECT_EQ(parts, progress.AllParts);
      EXPECT_EQ(all, int64_t(sum));
      // Parts are counted from 0 but named from 1. The text is built like that of Parts(), so both
      // can be compared with the same expectation.
      heard += "data" + std::to_string(part + 1) + ":" + std::to_string(size) + " ";
      Engine::Time::BeginFrame(true);  // a second passes
    });
    const auto written =
        progress.FileUnpacked.Subscribe([&](const std::string&, int64_t size, int64_t) { unpacked += size; });
    Unpack(&progress);
    EXPECT_EQ(progress.Parts, progress.AllParts) << c.Name;
    EXPECT_EQ(heard, c.Parts) << c.Name;
    // Only whether anything was reported is compared, not how much.
    EXPECT_EQ(unpacked > 0, sum > 0) << c.Name;
    for (size_t i = 0; i < c.Files.size() && sum > 0; ++i)
      EXPECT_EQ(Read(To / std::string(1, char('a' + i))), Read(From / std::string(1, char('a' + i)))) << c.Name;
    EXPECT_FALSE(fs::exists(To / "z.bak.error")) << c.Name;
  }
}

TEST_F(PackFilesTest, AMapIsLaidOutAsOthersReadIt) {
  Write(From / "level", "hello");
  PackHelper::PackFiles(From, Pack, "data");
  const std::string map = Read(Pack / "data1.map");
  // One byte of version, one for the length of the name, five for the name and four for the size,
  // lowest byte first, make 11. The other 32 are not looked at.
  EXPECT_EQ(map.size(), 43u);
  EXPECT_EQ(map.substr(0, 11), std::string("\1\5level\5\0\0\0", 11));
}

TEST_F(PackFilesTest, WhatAStrangerPackedHarmsNothing) {
  Write(From / "level", "hello");
  PackHelper::PackFiles(From, Pack, "data");
  const std::string map = Read(Pack / "data1.map");
  // Overwrites bytes in a copy and keeps the length. The version is at 0, the name at 2 and the
  // size at 7. "../xx" is as long as "level", so the length before it still fits.
  auto with = [&map](size_t at, const std::string& text) { return std::string(map).replace(at, text.size(), text); };
  struct Case {
    const char* Name;
    std::string Map, Pak, Why;
  };
  const Case cases[] = {
      {"a later version", with(0, "\2"), "hello", "Unexpected file version 2 (Packer version 1)"},
      {"no version", "", "hello", "is cut short"},
      {"a cut map", map.substr(0, 20), "hello", "is cut short"},
      {"a cut pak", map, "hel", "is cut short"},
      {"a length without end", with(7, "\xff\xff\xff\xff"), "hello", "is cut short"},
      {"a file elsewhere", with(2, "../xx"), "hello", "outside its folder"},
      {"a folder as a name", std::string("\1\2..") + map.substr(7), "hello", "outside its folder"},
  };
  for (const Case& c : cases) {
    // Both files are written anew, so no case inherits the damage of the one before.
    Write(Pack / "data1.map", c.Map);
    Write(Pack / "data1.pak", c.Pak);
    try {
      Unpack();
      ADD_FAILURE() << c.Name << " was unpacked";
    } catch (const FailedOperationException& end) {
      EXPECT_NE(std::string(end.what()).find(c.Why), std::string::npos) << c.Name << ": " << end.what();
    }
    // Root / "xx" is where "../xx" would end up when seen from To.
    EXPECT_FALSE(fs::exists(To / "level") || fs::exists(Root / "xx")) << c.Name;
  }

  Write(Pack / "data1.map", map);
  // The size is right and only the content differs. This is noticed, but the file is on disk by
  // then and stays there.
  Write(Pack / "data1.pak", "HELLO");
  const Testing::ExpectedLog damaged("File level is corrupted!");
  EXPECT_THROW(Unpack(), FailedOperationException);
  EXPECT_EQ(Read(To / "level"), "HELLO");
  fs::remove(Pack / "data1.pak");
  EXPECT_THROW(Unpack(), FailedOperationException);
}

TEST_F(PackFilesTest, ItCanBeStopped) {
  Write(From / "level", "hello");
  PackHelper::PackFiles(From, Pack, "data");
  PackProgress progress;
  progress.IsStopped = true;
  try {
    Unpack(&progress);
    ADD_FAILURE();
  } catch (const FailedOperationException& end) {
    // Aborted tells a stop from a damaged pack, as both throw the same type.
    EXPECT_TRUE(end.Aborted);
  }
  PackControllerBlueprint plans;
  // After the restart there is something to stop, once. The stop has to last until Unpack is
  // called, which then writes nothing.
  plans.Unpacking()->Restart();
  EXPECT_TRUE(plans.StopUnpacking());
  EXPECT_FALSE(plans.StopUnpacking());
  const auto place = [this](const std::string&, const std::string& name) { return To / name; };
  EXPECT_THROW(plans.Unpack(Pack, place), FailedOperationException) << "the player was quicker than the worker";
  EXPECT_FALSE(fs::exists(To / "level"));
}

}  // namespace
}  // namespace Qel::Quarvo
