/*
 * Tries SaveRounds with a failure at each single disk operation, first of a save and then of the
 * recovery that follows. A world here is two files with the same one byte, the number of the save,
 * so a mixture of two saves is easy to see. FailingDisk does the real work until its turn comes
 * and can afterwards undo what was never flushed. A second test puts links where a round expects
 * its own files.
 */
#include "persistence/SaveRounds.h"

#include <gtest/gtest.h>

#include <set>

namespace Qel::Quarvo {
namespace {

namespace Files = Engine::Files;

// A disk on which one operation fails, or all from it on, as when the power goes.
class FailingDisk : public SaveDisk {
 public:
  // The operation is counted from 0, so 0 makes the very first call fail.
  FailingDisk(int operation, bool staysBroken) : _left(operation), _staysBroken(staysBroken) {}
  bool HasFailed() const { return _left < 0; }
  // Moves are undone from the last to the first, so a file replaced twice ends with its oldest
  // content. The source is restored only if its folder still exists.
  void LoseWhatWasNotFlushed() {
    for (const Path& file : _written) Files::WriteText(file, std::string(1, '\0'));  // only the length was saved
    for (auto move = _moved.rbegin(); move != _moved.rend(); ++move) {
      if (std::filesystem::exists(move->From.parent_path())) Files::Write(move->From, *Files::Read(move->To));
      Files::Write(move->To, move->Before);
    }
  }

  Files::Presence Look(const Path& path) override { return Works() ? SaveDisk::Look(path) : Files::Presence::Unknown; }
  std::optional<std::vector<std::string>> List(const Path& folder, std::string_view pattern) override {
    return Works() ? SaveDisk::List(folder, pattern) : std::nullopt;
  }
  bool CreateFolder(const Path& folder) override { return Works() && SaveDisk::CreateFolder(folder); }
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool sync) override {
    if (!Works()) return false;
    // Unflushed files are remembered by path. Such a file keeps its place but loses its content
    // unless Flush names it before the power goes.
    if (!sync) _written.insert(file);
    return SaveDisk::Write(file, bytes);
  }
  // Touches no file and only forgets what would be lost. The named files keep their content, and
  // renames into this folder become lasting; those into other folders do not.
  bool Flush(const Path& folder, std::span<const std::string> files) override {
    if (!Works()) return false;
    for (const std::string& name : files) _written.erase(folder / name);
    std::erase_if(_moved, [&](const Moved& move) { return move.To.parent_path() == folder; });
    return true;
  }
  bool Move(const Path& from, const Path& to) override {
    if (!Works()) return false;
    // The target must already exist, because its old content is read without a check. The test
    // therefore makes a complete save on a sound disk first.
    _moved.push_back({from, to, *Files::Read(to)});
    return SaveDisk::Move(from, to);
  }
  bool DeleteTree(const Path& path) override { return Works() && SaveDisk::DeleteTree(path); }

 private:
  // With 2, two calls bring the counter to 0 and succeed, and the third brings it to -1 and fails.
  // From -2 on, calls succeed again unless the disk stays broken.
  bool Works() { return --_left >= 0 || (_left < -1 && !_staysBroken); }

  struct Moved {
    Path From, To;
    Engine::Bytes Before;  // what the file held that was replaced
  };

  int _left;
  const bool _staysBroken;
  std::set<Path> _written;    // files whose content is not flushed
  std::vector<Moved> _moved;  // files whose new place is not flushed
};

class SaveRoundsTest : public testing::Test {
 protected:
  const std::filesystem::path World = std::filesystem::path(testing::TempDir()) / "rounds";

  bool Save(uint8_t what, SaveDisk& disk) {
    const auto make = [what] { return std::vector<uint8_t>{what}; };
    const RoundFile files[] = {{"column", make}, {"level", make}};
    return SaveRounds::Commit(World, files, disk);
  }
  // The number of the save that the files in place belong to; 0: they do not belong together.
  int InPlace() const {
    const auto column = Files::Read(World / "column"), level = Files::Read(World / "level");
    // A file that lost its content holds a zero byte. Two such files are equal but still give 0,
    // so they do not pass for a whole world.
    return column && level && *column == *level ? int(column->at(0)) : 0;
  }
};

// The inner loop moves the failure through the recovery and the outer one through the save. Each
// ends after a run in which nothing failed, so the number of operations need not be known.
TEST_F(SaveRoundsTest, WhateverFailsTheWorldStaysWholeAndSuccessMeansSaved) {
  SaveDisk sound;
  for (bool staysBroken : {false, true})
    for (int saving = 0;; ++saving) {
      bool isOver = false;
      for (int recovering = 0;; ++recovering) {
        SCOPED_TRACE("operation " + std::to_string(saving) + " of the save, " + std::to_string(recovering) +
                     " of the recovery");
        std::filesystem::remove_all(World);
        ASSERT_TRUE(Save(1, sound));
        FailingDisk disk(saving, staysBroken);
        const bool isSaved = Save(2, disk);
        isOver = !disk.HasFailed();
        if (staysBroken) disk.LoseWhatWasNotFlushed();
        // Success is a promise: even after the power has gone, both files must be the new ones.
        ASSERT_TRUE(!isSaved || InPlace() == 2);

        FailingDisk later(recovering, staysBroken);
        const bool isRecovered = SaveRounds::Recover(World, later);
        if (staysBroken) later.LoseWhatWasNotFlushed();
        ASSERT_TRUE(!isRecovered || InPlace() > 0);
        ASSERT_TRUE(SaveRounds::Recover(World, sound));
        // A sound recovery always ends with a whole world. If the save reported failure, the old
        // or the new one will do; otherwise it must be the new one.
        ASSERT_GT(InPlace(), isSaved ? 1 : 0);
        ASSERT_FALSE(std::filesystem::exists(World / "pending"));
        if (!later.HasFailed()) break;
      }
      if (isOver) break;
    }
}

// A copied world may bring links along.
TEST_F(SaveRoundsTest, NoLinkBringsFilesFromElsewhere) {
  const std::filesystem::path elsewhere = World.parent_path() / "elsewhere", pending = World / "pending";
  SaveDisk disk;
  const auto isUntouched = [&] {
    return Files::ReadText(elsewhere / "level") == "private" && Files::Exists(elsewhere / "complete") &&
           !std::filesystem::is_symlink(World / "level") && InPlace() == 1;
  };
  std::filesystem::remove_all(elsewhere);
  ASSERT_TRUE(Files::CreateFolder(elsewhere));
  for (const char* name : {"level", "complete"}) ASSERT_TRUE(Files::WriteText(elsewhere / name, "private"));
  // The link leads to a folder that looks like a complete round, to the folder around the world,
  // or to nothing. Recovery ignores it, and the next save still works.
  for (const auto& target : {elsewhere, World.parent_path(), World / "missing"}) {
    SCOPED_TRACE(target);
    std::filesystem::remove_all(World);
    ASSERT_TRUE(Save(1, disk));
    std::filesystem::create_directory_symlink(target, pending);
    EXPECT_TRUE(SaveRounds::Recover(World, disk));
    EXPECT_TRUE(isUntouched());
    EXPECT_TRUE(Save(2, disk));
    EXPECT_EQ(InPlace(), 2);
  }
  // Now pending is a real and complete folder, and only a file in it is a link. It must not be
  // moved into the world, nor its target be read.
  ASSERT_TRUE(Save(1, disk));
  ASSERT_TRUE(Files::CreateFolder(pending) && Files::WriteText(pending / "complete", ""));
  std::filesystem::create_symlink(elsewhere / "level", pending / "level");
  EXPECT_TRUE(SaveRounds::Recover(World, disk));
  EXPECT_TRUE(isUntouched());
}

}  // namespace
}  // namespace Qel::Quarvo
