/*
 * Checks how furniture models are kept on disk and how damaged or older data is taken. The first
 * tests work in memory: Model builds a small valid model, Pack turns it into its record, and
 * fields or bytes are spoilt before it is read again. The later tests run on FurnitureFolder,
 * which gives them a folder of their own, puts hand-made files there and compares what a
 * serializer leaves behind. LegacyBlocks builds the old block file for the conversion test.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "persistence/Exceptions.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;

FurnitureInfo Model(const std::string& name = "abc") {
  FurnitureInfo info;
  info.Id = 5;
  info.Name = name;
  info.BoxSize = 4;
  info.Dimensions = {2, 2, 2};
  info.SharedType = KitloCore::FurnitureSortType::MyUploads;
  info.BlockDatas.resize(8);
  info.BlockDatas[3] = BlockData(ItemId::Wool, 7).WithFace(Direction::West).WithAdditional(9);
  return info;
}

Bytes Pack(const FurnitureInfo& info) {
  KitloCore::ByteWriter out;
  info.Serialize(out);
  return out.Take();
}

TEST(FurnitureInfo, ARecordHasItsPlaceForEachValue) {
  const FurnitureInfo info = Model();
  const Bytes record = Pack(info);
  // The version, the id, a length byte and three letters make the first 12 bytes. The blocks begin
  // at 50 with 8 bytes each, so block 3 lies at 74 to 81 and the last one ends before 114.
  EXPECT_EQ(record.size(), 135u);
  EXPECT_EQ(info.Size(), 135u);
  EXPECT_EQ(Bytes(record.begin(), record.begin() + 12), (Bytes{2, 0, 0, 0, 5, 0, 0, 0, 3, 'a', 'b', 'c'}));
  const Bytes block(record.begin() + 50 + 3 * 8, record.begin() + 50 + 4 * 8);
  EXPECT_EQ(block, (Bytes{uint8_t(ItemId::Wool), 7, 0, 0xFF, 0x3B, 9, 0, 0}));
  EXPECT_EQ(std::string(record.end() - 9, record.end()), "MyUploads");

  // Two records in a row go into the same object. The second read must start where the first ended
  // and replace the earlier values; blocks added to the old ones would make the packed result
  // longer.
  Bytes two = record;
  two.insert(two.end(), record.begin(), record.end());
  KitloCore::ByteReader in(two);
  FurnitureInfo read;
  read.Deserialize(in);
  read.Deserialize(in);
  EXPECT_EQ(in.Left(), 0u);
  EXPECT_EQ(Pack(read), record);
}

TEST(FurnitureInfo, OlderRecordsLackWhatCameLater) {
  FurnitureInfo info = Model();
  info.BundleToken = "pack";
  info.BundleIndex = 6;
  Bytes record = Pack(info);
  // The 13 bytes are the nine letters of MyUploads and the four bytes before them, so BundleIndex
  // is still there. With version 1 the reader must accept the early end and fall back to
  // EditorsChoice.
  record.resize(record.size() - 13);  // older records end before the kind of the pack
  record[0] = 1;
  FurnitureInfo read;
  KitloCore::ByteReader in(record);
  read.Deserialize(in);
  EXPECT_EQ(read.BundleToken, "pack");
  EXPECT_EQ(read.BundleIndex, 6);
  EXPECT_EQ(read.SharedType, KitloCore::FurnitureSortType::EditorsChoice);
}

TEST(FurnitureInfo, WhatIsNoModelIsRefused) {
  struct Case {
    const char* Name;
    void (*Spoil)(FurnitureInfo&);
  };
  const Case CASES[] = {
      {"no box", [](FurnitureInfo& m) { m.BoxSize = 0; }},
      {"a box above 16", [](FurnitureInfo& m) { m.BoxSize = 17; }},
      {"sizes whose product overflows",
       [](FurnitureInfo& m) {
         // Two of these sizes multiplied in 32 bits already give 0, so a check based on such a
         // product would compare the blocks with a wrong number.
         m.Dimensions = {1 << 16, 1 << 16, 1 << 16};
       }},
      {"fewer blocks than the sizes say", [](FurnitureInfo& m) { m.BlockDatas.pop_back(); }},
      {"more than 300 blocks",
       [](FurnitureInfo& m) {
         m.Dimensions = {7, 7, 7};
         m.BoxSize = 7;
         // 343 is 7 x 7 x 7, so sizes, box and blocks agree and the limit of 300 alone can refuse
         // the model.
         m.BlockDatas.assign(343, BlockData(ItemId::Stone, 0));
       }},
  };
  for (const Case& c : CASES) {
    FurnitureInfo info = Model();
    c.Spoil(info);
    const Bytes record = Pack(info);
    KitloCore::ByteReader in(record);
    FurnitureInfo read;
    EXPECT_THROW(read.Deserialize(in), KitloCore::RecordError) << c.Name;
  }
  const Bytes record = Pack(Model());
  for (size_t length = 0; length < record.size(); ++length) {
    KitloCore::ByteReader in({record.data(), length});
    FurnitureInfo read;
    EXPECT_THROW(read.Deserialize(in), KitloCore::RecordError) << length;
  }
}

class FurnitureFolder : public ::testing::Test {
 protected:
  FurnitureFolder() { fs::remove_all(Folder); }
  ~FurnitureFolder() override { fs::remove_all(Folder); }

  void Put(const std::string& name, const Bytes& bytes) {
    fs::create_directories(Folder);
    std::ofstream(Folder / name, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), long(bytes.size()));
  }
  // A missing file and an empty one both give empty bytes, so tests that need the difference ask
  // fs::exists as well.
  Bytes Get(const std::string& name) {
    const auto file = Engine::Files::Read(Folder / name);
    if (!file) return {};
    const auto* data = reinterpret_cast<const uint8_t*>(file->data());
    return {data, data + file->size()};
  }

  const fs::path Folder = fs::temp_directory_path() / ("furniture" + std::to_string(getpid()));
};

TEST_F(FurnitureFolder, ListsOfAllAgesAreRead) {
  // The present form: 1 as a four-byte number, the count 2, then the ids 5 and 9. The older
  // list.bin has just the count and the ids.
  const Bytes NEW{1, 0, 0, 0, 2, 5, 9};
  struct Case {
    const char* Name;
    std::vector<std::pair<const char*, Bytes>> Files;
    Bytes Ids, Stored;
  };
  const Case CASES[] = {
      {"none", {}, {}, {}},
      {"today's", {{"common_data.bin", NEW}}, {5, 9}, NEW},
      {"short", {{"list.bin", {2, 5, 9}}}, {5, 9}, NEW},
      {"text, which goes first", {{"list.json", {'[', '5', ',', '9', ']'}}, {"list.bin", {1, 3}}}, {5, 9}, NEW},
      {"longer than its file, with two models",
       {{"common_data.bin", {1, 0, 0, 0, 9, 5}}, {"9.fi", {}}, {"5.fi", {}}},
       {5, 9},
       NEW},
      {"a number that is no id", {{"list.json", {'[', '9', 'e', '9', ']'}}, {"9.fi", {}}, {"5.fi", {}}}, {5, 9}, NEW},
      {"no text at all", {{"list.json", {'{'}}, {"9.fi", {}}, {"5.json", {}}, {"x.fi", {}}}, {5, 9}, NEW},
  };
  for (const Case& c : CASES) {
    fs::remove_all(Folder);
    for (const auto& [name, bytes] : c.Files) Put(name, bytes);
    // Where the list cannot be used, the ids come from the names of the model files in rising
    // order: 9.fi and 5.fi give 5 and 9, 5.json counts too, x.fi does not. Loading also writes
    // common_data.bin in the present form, unless nothing was found.
    EXPECT_EQ(FurnitureSerializer(Folder).LoadIds(), c.Ids) << c.Name;
    EXPECT_EQ(Get("common_data.bin"), c.Stored) << c.Name;
    EXPECT_FALSE(fs::exists(Folder / "list.json")) << c.Name;
  }
}

TEST_F(FurnitureFolder, ADamagedModelIsNoneAndKeepsItsFile) {
  FurnitureSerializer files(Folder);
  FurnitureInfo info = Model();
  files.SaveInfo(info);
  EXPECT_EQ(files.LoadInfo(5)->Name, "abc");
  EXPECT_EQ(files.LoadInfo(6), nullptr);
  Bytes record = Pack(info);
  record[0] = 3;  // of a newer game
  Put("5.fi", record);
  EXPECT_EQ(files.LoadInfo(5), nullptr);
  EXPECT_EQ(Get("5.fi"), record);
}

// The blocks of a model as the oldest worlds have them.
Bytes LegacyBlocks(const std::vector<BlockData>& blocks) {
  Bytes file{0, 1, 0, 0, 0, 255, 255, 255, 255, 1, 0, 0, 0, 0, 0, 0, 0};  // the head
  const auto add = [&file](std::initializer_list<int> bytes) { file.insert(file.end(), bytes.begin(), bytes.end()); };
  const auto name = [&file](const std::string& text) {
    file.push_back(uint8_t(text.size()));
    file.insert(file.end(), text.begin(), text.end());
  };
  add({12, 2, 0, 0, 0});  // names the library of the block type
  name("Game, Version=0.0.0.0");
  add({7, 1, 0, 0, 0, 0, 1, 0, 0, 0, int(blocks.size()), 0, 0, 0, 4});  // begins the list of blocks
  name("Game.BlockData");
  add({2, 0, 0, 0});
  // The first block brings the class name and eight member names; later ones point back to it by
  // its number, the bytes 253, 255, 255, 255, which are -3 in little-endian order. The blocks
  // count down from there: -3, -4, -5. As 253 - i and the count must each fit into one byte, the
  // list has to stay below 255 blocks.
  for (size_t i = 0; i < blocks.size(); ++i) {
    add({i == 0 ? 5 : 1, 253 - int(i), 255, 255, 255});
    if (i > 0) {
      add({253, 255, 255, 255});
    } else {
      name("Game.BlockData");
      add({8, 0, 0, 0});
      for (const char* member : {"_itemId", "_stateData", "_decorId", "_heightWidth", "_directionsFalling",
                                 "_additionalData", "_extraData", "_contentData"})
        name(member);
      add({0, 0, 0, 0, 0, 0, 0, 0, 2, 2, 2, 2, 2, 2, 2, 2, 2, 0, 0, 0});
    }
    const auto* bytes = reinterpret_cast<const uint8_t*>(&blocks[i]);
    file.insert(file.end(), bytes, bytes + sizeof(BlockData));
  }
  add({11});
  return file;
}

TEST_F(FurnitureFolder, AModelOfTheOldestWorldsIsWrittenAnew) {
  const std::string text =
      R"({"Id":0,"Name":"abc","BoxSize":4,"Dimensions":{"x":2,"y":2,"z":2},"Offset":{"x":0,"z":0},"SharedType":4})";
  const Bytes json(text.begin(), text.end()), whole = LegacyBlocks(Model().BlockDatas);
  FurnitureSerializer files(Folder);
  FurnitureInfo expected = Model();
  // The text has no angle, and the model read from it must have 0. The text also says Id 0, yet 5
  // is expected: the name of the file decides.
  expected.Angle = 0;

  // The first run of three 2s stands in the row after the member names, so one byte there becomes
  // 8 and the blocks themselves stay as they were.
  Bytes ofWords = whole;  // with values of another type
  *(std::ranges::search(ofWords, Bytes{2, 2, 2}).begin()) = 8;
  struct Case {
    const char* Name;
    Bytes Blocks;
    bool IsWhole;
  };
  const Case CASES[] = {{"whole", whole, true},
                        {"no blocks", {}, false},
                        {"cut short", Bytes(whole.begin(), whole.end() - 2), false},
                        {"too few blocks", LegacyBlocks({BlockData()}), false},
                        {"other values", ofWords, false}};
  // A whole model is written as 5.fi and its two old files go. Otherwise its name is still loaded,
  // without blocks, and the old files stay, so nothing is lost.
  for (const Case& c : CASES) {
    fs::remove_all(Folder);
    Put("5.json", json);
    Put("5.bd", c.Blocks);
    const auto info = files.LoadInfo(5);
    ASSERT_TRUE(info) << c.Name;
    EXPECT_EQ(info->Name, "abc") << c.Name;
    EXPECT_EQ(info->BlockDatas.empty(), !c.IsWhole) << c.Name;
    EXPECT_EQ(Get("5.fi"), c.IsWhole ? Pack(expected) : Bytes()) << c.Name;
    EXPECT_EQ(fs::exists(Folder / "5.json"), !c.IsWhole) << c.Name;
    EXPECT_EQ(fs::exists(Folder / "5.bd"), !c.IsWhole) << c.Name;
  }
}

TEST_F(FurnitureFolder, AHugePictureIsNotDecoded) {
  FurnitureSerializer files(Folder);
  files.SaveIcon(1, Engine::Bitmap(128, 128, {1, 2, 3, 255}));
  // 128 x 128 is 16384 pixels and must load, 1025 x 1 is far fewer and must not: the length of a
  // side decides, not the number of pixels.
  files.SaveIcon(2, Engine::Bitmap(1025, 1));
  EXPECT_TRUE(files.LoadIcon(1));
  EXPECT_FALSE(files.LoadIcon(2));
  EXPECT_FALSE(files.LoadIcon(3));
}

TEST_F(FurnitureFolder, AFullDiskIsTold) {
  // An ordinary file at the path that the serializer gets makes writing below it fail, which takes
  // the place of a full disk.
  Put("taken", {});
  Testing::ExpectedLog log("taken");
  const FurnitureSerializer::Ids ids{1};
  EXPECT_THROW(FurnitureCommonDataSerializer(Folder / "taken").Serialize(ids), std::runtime_error);
}

}  // namespace
}  // namespace Qel::Quarvo
