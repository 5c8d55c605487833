/*
 * Takes one text through copying, packing, unpacking and reading, then feeds damaged archives to
 * the same helpers. The fixture gives each test a folder and the text. The steps of the first test
 * build on files left by earlier ones, so their order matters; the second checks that a failure
 * leaves the existing target as it was.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <cerrno>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "attic/tools/NativeFileIO.h"
#include "engine/platform/Files.h"
#include "helpers/io/GZipHelper.h"

namespace Qel::Quarvo {
namespace {

namespace Files = Engine::Files;
using GZipHelper::Bytes, GZipHelper::Path;

struct FileHelpersTest : testing::Test {
  // The process id keeps test programs that run at the same time out of each other's folder.
  Path Root = std::filesystem::temp_directory_path() / ("quarvo-files-" + std::to_string(getpid()));
  std::string Text;
  FileHelpersTest() {
    Files::CreateFolder(Root);
    for (int i = 0; i < 5000; ++i) Text += std::to_string(i * i);
  }
  ~FileHelpersTest() override { std::filesystem::remove_all(Root); }
};

TEST_F(FileHelpersTest, GiveBackWhatTheyTook) {
  std::istringstream source("skipped" + Text);
  source.seekg(7);
  GZipHelper::CopyFile(source, Root / "a.txt");
  EXPECT_EQ(Files::ReadText(Root / "a.txt"), Text);

  GZipHelper::CompressFile(Root / "a.txt");
  EXPECT_LT(Files::Size(Root / "a.txt.gz"), Files::Size(Root / "a.txt"));
  // Packing leaves the source in place, so it has to go before unpacking can prove that it makes
  // the file anew.
  EXPECT_EQ(NativeFileIO::DeleteFile(Root / "a.txt"), 0);
  EXPECT_FALSE(NativeFileIO::IsExists(Root / "a.txt"));
  GZipHelper::DecompressFile(Root / "a.txt.gz");

  NativeFileIO file(64);
  std::string read(static_cast<size_t>(NativeFileIO::GetFileSize(Root / "a.txt")), '\0');
  ASSERT_EQ(file.OpenFile(Root / "a.txt", "rb"), 0);
  EXPECT_EQ(file.ReadData(std::as_writable_bytes(std::span(read))).Result, std::ssize(Text));
  EXPECT_EQ(read, Text);
  // Beyond both the end of the file and 2,147,483,647, the largest signed 32-bit number.
  EXPECT_EQ(file.SetStreamPos(4'000'000'000, SEEK::SET), 0);
  EXPECT_EQ(file.GetStreamPos().Result, 4'000'000'000);
  file.Dispose();
  // After disposal the object stays closed: reading and opening again both report a bad
  // descriptor.
  EXPECT_EQ(file.ReadData({}).Errno, EBADF);
  EXPECT_EQ(file.OpenFile(Root / "a.txt", "rb"), EBADF);

  Files::WriteText(Root / "cn.-48.16.rcs", "old");
  EXPECT_TRUE(NativeFileIO::IsQuarvoChunkExist(Root, DimensionType::Nether, -48, 16));
  EXPECT_FALSE(NativeFileIO::IsQuarvoChunkExist(Root, DimensionType::Upper, -48, 16));
}

TEST_F(FileHelpersTest, RefuseDamagedDataAndKeepTheOldFile) {
  Bytes packed = GZipHelper::Compress(std::as_bytes(std::span(Text)));
  Bytes twice = packed;
  twice.insert(twice.end(), packed.begin(), packed.end());
  EXPECT_EQ(GZipHelper::Decompress(twice).size(), 2 * Text.size());
  EXPECT_EQ(GZipHelper::Decompress(packed, Text.size()).size(), Text.size());
  // The second argument is the largest size allowed: the exact length passes, one byte less
  // throws.
  EXPECT_THROW(GZipHelper::Decompress(packed, Text.size() - 1), std::runtime_error);

  Bytes cut(packed.begin(), packed.end() - 1), changed = packed, longer = packed;
  changed[changed.size() / 2] ^= std::byte(1);
  longer.push_back(std::byte(7));
  for (const Bytes& damaged : {Bytes(), cut, changed, longer}) {
    Files::WriteText(Root / "b", "old");
    Files::Write(Root / "b.gz", damaged);
    EXPECT_THROW(GZipHelper::DecompressFile(Root / "b.gz"), std::runtime_error) << damaged.size();
    EXPECT_EQ(Files::ReadText(Root / "b"), "old");
  }

  std::ifstream missing(Root / "missing");
  EXPECT_THROW(GZipHelper::CopyFile(missing, Root / "b"), std::runtime_error);
  EXPECT_EQ(Files::ReadText(Root / "b"), "old");
}

}  // namespace
}  // namespace Qel::Quarvo
