/*
 * Checks how plans are kept as files: writing and reading the present format, converting older
 * ones, finding a plan by name, folder or file, and leaving out what cannot be read. The fixture
 * points the program's paths to a folder of its own, and each test fills that with bytes it has
 * written by hand or serialized. BlueprintHelper then lists the folder as the game would, and the
 * tests compare the plans it gives with the files that remain. The listing may itself rename and
 * rewrite files, so the order of calls within a test counts.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <algorithm>

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/LegacyBlueprintSerializerExtentions.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/io/LZ4Helper.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/Guid.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "native/BlockDatas.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
namespace Files = Engine::Files;
using Bytes = std::vector<uint8_t>;

// The two ids differ in the first digit alone. They serve as folder names, file names and as the
// id within the file.
constexpr char HOUSE[] = "00112233-4455-6677-8899-aabbccddeeff", TOWER[] = "10112233-4455-6677-8899-aabbccddeeff";

// Six cells for a size of 1 x 2 x 3, one of them air. The other tests rely on that: a house that
// was read properly has five solid blocks.
Blueprint House() {
  using enum KitloCore::ItemId;
  Blueprint plan({BlockDatas::SandBlock,
                  {Wool, 3},
                  BlockData(),
                  BlockData(Oak_Wood_Stairs, 0).WithAdditional(0x90),
                  {Chest, 1},
                  {Stone, 0}},
                 {1, 2, 3, 4, 5}, {1, 2, 3});
  plan.LocalId = HOUSE;
  plan.IconDigest = "picture";
  plan.SetName("House");
  return plan;
}

struct BlueprintFiles : testing::Test {
  // The process id keeps test programs that run side by side out of each other's folders.
  const fs::path Root = fs::temp_directory_path() / ("quarvo-plans-" + std::to_string(getpid()));
  // GoogleTest makes a new fixture for each test, so the paths are set before its body runs, and
  // the destructor leaves nothing for the next one.
  BlueprintFiles() { Engine::Paths::Choose("quarvo", Root); }
  ~BlueprintFiles() override { fs::remove_all(Root); }

  static fs::path Plans() { return PathHelper::BlueprintsSavePath(); }
  // The path is relative to the folder of plans, and missing folders are made. A failed
  // ASSERT_TRUE leaves only this function; the test that called it goes on, but counts as failed.
  static void Write(const fs::path& file, const Bytes& bytes) {
    Files::CreateFolder((Plans() / file).parent_path());
    ASSERT_TRUE(Files::Write(Plans() / file, std::as_bytes(std::span(bytes))));
  }
  static std::vector<std::string> Names(const BlueprintHelper::PlanList& plans) {
    std::vector<std::string> names;
    for (const auto& [id, plan] : plans) names.push_back(plan->Name());
    return names;
  }
};

// The file of a plan as older builds wrote it.
Bytes OldFile(int version, const Blueprint& plan) {
  ByteWriter out;
  out(int32_t(version), plan.Size, int32_t(0));
  // Version 1 has one number more here, and further down neither name nor id. A plan read from it
  // has to get its name from its folder and a new id.
  if (version < 2) out.Write(int32_t(0));
  out.Write(int32_t(0));  // the plan was never shared
  out.Write(plan.IconDigest);
  if (version >= 2) out(plan.Name(), plan.LocalId);
  const auto blocks = std::as_bytes(std::span(plan.Items));
  // The buffer starts with the largest size the packed data can have. EncodeBytes fills it and
  // returns the true length before resize cuts it down.
  std::vector<std::byte> packed(LZ4Helper::Bound(blocks.size()));
  packed.resize(LZ4Helper::EncodeBytes(packed, blocks));
  // The unpacked length comes first, then the packed one, then the packed bytes.
  out(int32_t(blocks.size()), int32_t(packed.size()));
  out.WriteBytes({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
  return out.Take();
}

TEST_F(BlueprintFiles, KeepAPlan) {
  Blueprint plan = House();
  plan.SharedInfo.UniqeId = "17";
  plan.SharedInfo.Category = "Towns";
  const Bytes file = BlueprintSerializationExtentions::ToBytes(plan);
  Blueprint read;
  // The number returned is the version of the format that was read.
  EXPECT_EQ(BlueprintSerializationExtentions::FromBytes(file, read), 3);
  EXPECT_EQ(read.Size, plan.Size);
  EXPECT_EQ(read.Items, plan.Items);
  EXPECT_EQ(read.AdditionalData, plan.AdditionalData);
  EXPECT_EQ(read.SharedInfo.Category, "Towns");
  // With an id of the catalogue set, Uid gives that one, while LocalId still holds the plan's own.
  EXPECT_EQ(read.Uid(), "17");
  EXPECT_EQ(read.LocalId, HOUSE);
  EXPECT_EQ(read.Name() + read.IconDigest, "Housepicture");

  plan.IsBought = true;
  const Blueprint copy = plan.Copy();
  // IsBought is set on the plan but not on the one read before. Their bytes agree all the same, as
  // the flag is not part of the file.
  EXPECT_EQ(BlueprintSerializationExtentions::ToBytes(copy), BlueprintSerializationExtentions::ToBytes(read));
  EXPECT_FALSE(copy.IsBought) << "no file says it";
  EXPECT_THROW(Blueprint().Copy(), BlueprintSerializeException) << "it has no size";

  ByteReader in(file);  // the picture follows the record after a gap of 25 bytes, like the header before it
  // After 25 bytes of header comes the length of the record. Skipping the record and another 25
  // bytes leads to the picture.
  in.Skip(25);
  in.Skip(size_t(in.Read<int32_t>()) + 25);
  EXPECT_EQ(in.Read<std::string>(), "picture");
}

TEST_F(BlueprintFiles, OfOlderBuildsAreWrittenAnew) {
  const Blueprint house = House();
  // Three edges of 1 and the bits of one block, all little-endian: a single stone. It carries
  // neither version, name nor id.
  Bytes plain;  // the oldest file format: blocks without a compressed stream
  {
    ByteWriter out;
    for (int edge : {1, 1, 1}) out.WriteLittle(edge);
    out.WriteLittle(BlockData(ItemId::Stone, 0).Bits());
    plain = out.Take();
  }
  Blueprint listed = House();
  listed.LocalId = TOWER;
  listed.SetName("Tower");
  // Only a shared plan has such a sorting. The listing has to set it back to None, as is checked
  // below for each plan.
  listed.SharedInfo.SharingType = SharedWorldSortType::EditorsChoice;
  struct Case {
    const char *File, *Name, *Folder;  // of the plan afterwards; Folder null: that of a new id
    Bytes Content;
  };
  // Folder is given where the file itself holds an id, which then has to be kept. The others get a
  // new one, and their name comes from the folder or, for Shed.bp, from the file. "Mill v1.5" has
  // a dot in its name, which must not be taken for the start of an extension.
  const Case cases[] = {
      {"00112233-4455-6677-8899-aabbccddeeff/00112233-4455-6677-8899-aabbccddeeff.bp2", "House", HOUSE,
       OldFile(2, house)},
      {"Cabin/old.bp2", "Cabin", nullptr, OldFile(1, house)},
      {"Barn/Barn.bp", "Barn", nullptr, LegacyBlueprintSerializerExtentions::Serialize(house)},
      {"Shed.bp", "Shed", nullptr, LegacyBlueprintSerializerExtentions::Serialize(house)},
      {"Hut/Hut.bp", "Hut", nullptr, plain},
      {"Mill v1.5/Mill v1.5.bp", "Mill v1.5", nullptr, plain},
      {"10112233-4455-6677-8899-aabbccddeeff/10112233-4455-6677-8899-aabbccddeeff.bp2", "Tower", TOWER,
       BlueprintSerializationExtentions::ToBytes(listed)},
  };
  for (const Case& c : cases) {
    Write(c.File, c.Content);
    // Shed.bp lies in no folder of its own, so its picture stands beside it under the file's name.
    // In the end each plan has exactly one picture in its screenshots.
    if (fs::path(c.File).has_parent_path()) Write(fs::path(c.File).parent_path() / "screenshots/icon.png", {1});
  }
  Write("Shed.bp.png", {1});
  Write("Cabin/Cabin.bp", plain);  // the older file of a plan that was written anew already
  // Still seven: Cabin.bp beside the newer old.bp2 does not count as another plan.
  EXPECT_EQ(BlueprintHelper::GetSavedBlueprintsFromFS(false, false).size(), std::size(cases));

  for (int time : {1, 2}) {  // the second time all files are converted already
    const BlueprintHelper::PlanList plans = BlueprintHelper::GetBlueprints(true);
    ASSERT_EQ(plans.size(), std::size(cases)) << time;
    for (const Case& c : cases) {
      // Searched by name, since a new id cannot be known beforehand.
      const auto found = std::ranges::find(plans, c.Name, [](const auto& entry) { return entry.second->Name(); });
      ASSERT_NE(found, plans.end()) << c.Name;
      if (c.Folder) {
        EXPECT_EQ(found->first, c.Folder);
      }
      const BlueprintPtr plan = BlueprintHelper::GetLocalBlueprintById(found->first);
      ASSERT_TRUE(plan) << c.Name;
      // The list holds a count of blocks without opening the plan again, and it must agree with
      // the plan once that is loaded.
      EXPECT_EQ(plan->GetSolidBlocksCount(), found->second->CachedBlocksCount);
      EXPECT_EQ(plan->SharedInfo.SharingType, SharedWorldSortType::None) << c.Name;
      EXPECT_EQ(plan->GetSolidBlocksCount(), c.Content == plain ? 1 : 5) << c.Name;
      const fs::path folder = Plans() / found->first;
      // The exact list shows that the old file is gone and that the new one bears the id of its
      // folder.
      EXPECT_EQ(Files::List(folder), (std::vector<std::string>{found->first + ".bp2", "screenshots"})) << c.Name;
      EXPECT_EQ(Files::List(folder / "screenshots").size(), 1u);
    }
    // One folder for each plan: the loose Shed.bp, its picture and the folders with the old names
    // have all disappeared.
    EXPECT_EQ(Files::List(Plans()).size(), std::size(cases));
  }
}

TEST_F(BlueprintFiles, AreFoundByNameFolderAndFile) {
  using BlueprintSerializationExtentions::Deserialize;
  const Blueprint house = House();
  Write("Barn/old.bp2", BlueprintSerializationExtentions::ToBytes(house));
  Write("Shed/Shed.bp", LegacyBlueprintSerializerExtentions::Serialize(house));
  struct Case {
    fs::path Place;
    bool ByName, Legacy;
  };
  // No Barn.bp2 was written, only old.bp2 in that folder, and the third place must be found
  // nevertheless. ByName takes the place as a name below the folder of plans, otherwise it is a
  // path.
  for (const Case& c : {Case{"Barn", true, false}, Case{Plans() / "Barn", false, false},
                        Case{Plans() / "Barn/Barn.bp2", false, false}, Case{Plans() / "Shed", false, true}}) {
    Blueprint read;
    const BpDeserializationResult result = Deserialize(read, c.Place, c.ByName, false);
    EXPECT_TRUE(result.Success) << c.Place;
    EXPECT_EQ(result.Legacy, c.Legacy) << c.Place;
    // The path in the result is the plan's folder, also where a file was asked for.
    EXPECT_EQ(result.Path.parent_path(), Plans()) << c.Place;
    EXPECT_EQ(read.GetSolidBlocksCount(), 5) << c.Place;
  }
  Blueprint read;
  Testing::ExpectedLog log("Can't find blueprint at path: 'Mill'");
  EXPECT_EQ(Deserialize(read, "Mill", true, false).ToString(), "Success: False, Legacy: False, Path: 'null'");
}

TEST_F(BlueprintFiles, OfTemplatesLoseTheOrderInTheirNames) {
  // The number in braces gives an order and is no part of the name: "{10}Mill" becomes "Mill". Of
  // the five only Mill and Barn may be listed.
  for (const char* file : {"{10}Mill/a.bp", "{2}Barn/a.bp", "{3%7}Shed/a.bp", "_backup/a.bp", "AL/a.bp"})
    Write(file, LegacyBlueprintSerializerExtentions::Serialize(House()));
  EXPECT_EQ(BlueprintHelper::GetSavedBlueprintsFromFS(false, false, {"{3%7}shed"}, true).size(), 2u);
  std::vector<std::string> names = Names(BlueprintHelper::GetBlueprints(true));
  // Sorted here, so that the comparison does not depend on the order of the list.
  std::ranges::sort(names);
  EXPECT_EQ(names, (std::vector<std::string>{"Barn", "Mill"}));
}

TEST_F(BlueprintFiles, WithoutBlocksAreFullOfAir) {
  Blueprint plan = House(), read;
  // The size stays 1 x 2 x 3, so reading has to supply six cells although none were written.
  plan.Items.clear();
  BlueprintSerializationExtentions::FromBytes(BlueprintSerializationExtentions::ToBytes(plan), read);
  EXPECT_EQ(read.Items.size(), 6u);
  EXPECT_EQ(read.GetSolidBlocksCount(), 0);
}

TEST_F(BlueprintFiles, DamagedAndHostileOnesAreLeftOut) {
  Blueprint tower = House();
  tower.LocalId = TOWER;
  tower.SetName("Tower");
  // A sound plan beside the damaged one. It has to stay in the list in each case, so one bad file
  // cannot spoil the rest.
  ASSERT_TRUE(BlueprintSerializationExtentions::Serialize(tower, false).Success);

  const Bytes good = BlueprintSerializationExtentions::ToBytes(House());
  // The size follows the version, which takes four bytes, so x, y and z lie at 4, 8 and 12.
  auto sized = [&](Vector3i size) {
    Bytes file = good;
    for (size_t i = 0; i < 3; ++i) KitloCore::ByteConverter::ToByteArray((&size.x)[i], file, 4 + 4 * i);
    return file;
  };
  auto withId = [](const char* id, const char* sharedId = "") {
    Blueprint plan = House();
    plan.LocalId = id;
    plan.SharedInfo.UniqeId = sharedId;
    return BlueprintSerializationExtentions::ToBytes(plan);
  };
  struct Case {
    const char* What;
    Bytes File;
    bool IsListed = false;
    const char* Log = "is left out";
  };
  // The negative size multiplies to 6, just the number of blocks, so the product alone would not
  // give it away. The absurd one multiplies to 8e27, far beyond 64 bits.
  std::vector<Case> cases = {{"nothing", {}},
                             {"no size", sized({0, 2, 3})},
                             {"more blocks than cells", sized({1, 1, 1})},
                             {"absurd size", sized({2000000000, 2000000000, 2000000000})},
                             {"negative size", sized({-1, -2, 3})},
                             {"another plan's id", withId(TOWER)},
                             {"a path as id", withId("../x")},
                             {"the folder of all plans as id", withId(".")},
                             {"a path as id of the catalogue", withId(HOUSE, "../17")},
                             {"no id", withId(""), true, nullptr}};
  // 3 bytes end within the version and 18 within the header of 25. The last of them lacks a single
  // byte.
  for (size_t length : {size_t(3), size_t(18), size_t(60), good.size() / 2, good.size() - 1})
    cases.push_back({"cut short", {good.begin(), good.begin() + long(length)}});
  // A hundred bytes too many cost nothing but a message; the plan itself is whole and stays
  // listed.
  cases.push_back({"grown", good, true, "Possible problems with deserialization"});
  cases.back().File.resize(good.size() + 100);

  for (const Case& c : cases) {
    std::optional<Testing::ExpectedLog> log;
    // Cases without a text expect no message, so no log is set up for them.
    if (c.Log) log.emplace(c.Log);
    const fs::path file = fs::path(HOUSE) / (std::string(HOUSE) + ".bp2");
    Write(file, c.File);
    const auto names = Names(BlueprintHelper::GetBlueprints(true));
    EXPECT_EQ(names, c.IsListed ? (std::vector<std::string>{"House", "Tower"}) : std::vector<std::string>{"Tower"})
        << c.What;
    BlueprintHelper::GetSavedBlueprintsFromFS(false, false);
    // What cannot be read stays on the disk unchanged: the folder is still there, and the file has
    // the size it was written with.
    EXPECT_EQ(Files::List(Plans()), (std::vector<std::string>{HOUSE, TOWER})) << c.What;
    EXPECT_EQ(Files::Size(Plans() / file), int64_t(c.File.size())) << c.What;
    EXPECT_EQ(BlueprintHelper::GetLocalBlueprintById(TOWER)->Name(), "Tower");
  }
  EXPECT_FALSE(BlueprintSerializationExtentions::Delete(
      [] {
        // A dot as id would stand for the folder of all plans, so deleting it has to be refused.
        Blueprint plan;
        plan.LocalId = ".";
        return plan;
      }(),
      false));
}

// A file that somebody writes at the same moment has another size than it tells, as this one of the kernel always has.
TEST_F(BlueprintFiles, ThatAreBeingWrittenAreRefused) {
  const fs::path file = "/sys/kernel/mm/transparent_hugepage/enabled";
  if (!Files::Exists(file)) GTEST_SKIP();
  Blueprint read;
  // EXPECT_THROW would not let the text be checked, and the same exception type also reports other
  // troubles.
  try {
    BlueprintSerializationExtentions::Deserialize(read, file, false, false);
    ADD_FAILURE();
  } catch (const BlueprintSerializeException& refused) {
    EXPECT_TRUE(std::string_view(refused.what()).starts_with("File size mismatch")) << refused.what();
  }
}

// Blocks that would break a world, or belong to another one, are left out.
TEST_F(BlueprintFiles, BringNothingStrangeIntoAWorld) {
  using enum KitloCore::ItemId;
  BlockData ghost(Stone, 0);
  ghost.SetIsBlueprint(true);
  Blueprint plan({ghost, {Void, 0}, {Portal, 0}, {Furniture, 7}, {ItemId(247), 0}, {Stone, 0}}, {}, {1, 1, 6});
  Blueprint read;
  BlueprintSerializationExtentions::FromBytes(BlueprintSerializationExtentions::ToBytes(plan), read);
  // Each of them turns into plain air in its own cell instead of being dropped. So the stone after
  // them keeps index 5.
  for (size_t i = 0; i < 5; ++i) EXPECT_TRUE(read.Items[i].SameBytes(BlockDatas::AirBlock)) << i;
  EXPECT_EQ(read.Items[5].ItemId(), Stone);
}

}  // namespace
}  // namespace Qel::Quarvo
