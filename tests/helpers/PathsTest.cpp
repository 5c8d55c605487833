/*
 * Tests the naming, guarding, cleaning and copying of files in the game's data folder, and the
 * helpers that pack data or load it from XML. The path tests share a fixture that points the data
 * folder of the whole process at a temporary one before their bodies run. The packer tests go from
 * raw LZ4 blocks through the framing with lengths up to whole JSON objects, and damaged input at
 * each level has to end in an exception.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <nlohmann/json.hpp>
#include <pugixml.hpp>
#include <span>
#include <stdexcept>
#include <thread>

#include "attic/tools/XmlHelper.h"
#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/io/GZipHelper.h"
#include "helpers/io/LZ4Helper.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {
namespace {

namespace Files = Engine::Files;
using namespace PathHelper;

struct PathsTest : testing::Test {
  Path Root = std::filesystem::temp_directory_path() / ("quarvo-paths-" + std::to_string(getpid()));
  PathsTest() { Engine::Paths::Choose("quarvo", Root); }
  ~PathsTest() override { std::filesystem::remove_all(Root); }
  std::string Below(const Path& path) { return path.lexically_relative(Engine::Paths::Data()).string(); }
};

TEST_F(PathsTest, NameEverything) {
  // Given an id, the name is dropped and the folder is "$" and the id; the last argument of the
  // next call makes the name win over the id instead.
  EXPECT_EQ(Below(WorldPath("ignored", 17)), "$17");
  EXPECT_EQ(Below(WorldPath("My world$17", 5, true)), "My world$17");
  EXPECT_EQ(Below(WorldExtraFilePath("icon.jpg", 3, PathType::Screenshot)), "$3/screenshots/icon.jpg");
  // An id of -1 below stands for this world. The setting is not part of the fixture, so it is
  // reset afterwards.
  SetLoadedWorld(9);
  EXPECT_EQ(Below(WorldFilePath("level", {}, -1)), "$9/level");
  SetLoadedWorld(-1);
  EXPECT_EQ(GetChunkName({-48, 192, DimensionType::Upper}), "c.-48.192");
  EXPECT_EQ(GetChunkName({0, -16, DimensionType::Nether}), "cn.0.-16");
  EXPECT_THROW(GetChunkName({0, 0, DimensionType(7)}), std::invalid_argument);
  EXPECT_EQ(Below(BlueprintFilePath("House.bp2", "House$4", true)), "_BlueprintsCache/House$4/House.bp2");
  EXPECT_EQ(Below(BlueprintFilePath("House.bp", "")), "_Blueprints/House.bp");
  EXPECT_EQ(CombineUri("a/b//", "/c"), "a/b/c");
}

// Players keep other things in the same folder, too.
TEST_F(PathsTest, OnlyTheGamesOwnLeftoversGoWithTheNextStart) {
  // A leftover is told by its exact form: "$1" is a world but "$3 coupons" is not, and a part file
  // needs two numbers, so "7-2" goes and "1-a" stays.
  const std::string own[] = {"$1/pak",
                             "_deleted$2",
                             "preferences.txt.7-2.part",
                             "credentials/Key.7-1.part",
                             Below(NewWorkPath("download")),
                             "tmp/export/00112233-4455-6677-8899-aabbccddeeff"},
                    kept[] = {"$1/level",      "credentials/Key", "tmp/notes",        "tmp/download1",
                              "tmp/export/me", "film.mp4.part",   "letter.1-a.part",  "_copy",
                              "_deleted1",     "_restored$3",     "$RECYCLE.BIN/pak", "$3 coupons/pak"};
  for (const auto& names : {std::span<const std::string>(own), std::span<const std::string>(kept)})
    for (const std::string& name : names) {
      // Each name becomes a folder with a file in it, even those that look like files, so a kept
      // one must keep its contents too.
      Files::CreateFolder(WorldsSavePath() / name);
      Files::WriteText(WorldsSavePath() / name / "file", "a");
    }
  DropUnfinishedWork();
  for (const std::string& name : own) EXPECT_FALSE(Files::Exists(WorldsSavePath() / name)) << name;
  for (const std::string& name : kept) EXPECT_TRUE(Files::Exists(WorldsSavePath() / name / "file")) << name;
}

TEST_F(PathsTest, AmongOtherFilesTheGameTakesAFolderOfItsOwn) {
  struct Case {
    const char* Name;
    std::vector<const char*> Files;
    const char* Chosen;  // nullptr: none
  };
  // Worlds and plans count for more than locks: with only a lock outside and a world in "quarvo",
  // the inner folder is taken, but a world next to that outer lock keeps the outer one. Once
  // "quarvo" has its own lock, a world put beside it changes nothing. If the folder belongs to
  // others and "quarvo" holds something foreign as well, there is nothing left to choose.
  for (const Case& c : {Case{"new", {}, ""},
                        {"full of others", {"Orders/pending/complete", "film.mp4.part"}, "quarvo"},
                        {"the next time", {"film.mp4.part", "quarvo/lock"}, "quarvo"},
                        {"a world was put beside it", {"film.mp4.part", "quarvo/lock", "$17/level"}, "quarvo"},
                        {"an earlier version ran beside it", {"film.mp4.part", "lock", "quarvo/$17/level"}, "quarvo"},
                        {"it built worlds there", {"film.mp4.part", "lock", "$18/level", "quarvo/$17/level"}, ""},
                        {"a damaged world there", {"lock", "$18/level_buff", "quarvo/$17/level"}, ""},
                        {"plans there", {"lock", "_Blueprints/House/House.bp2", "quarvo/$17/level"}, ""},
                        {"used before, and then by others", {"lock", "film.mp4.part"}, ""},
                        {"before there were locks", {"preferences.txt", "film.mp4.part"}, ""},
                        {"worlds from another machine", {"Castle$17/level", "notes.txt"}, ""},
                        {"plans from another machine", {"_Blueprints/House/House.bp2"}, ""},
                        {"a service is named", {"online.json"}, ""},
                        {"the sources of the game lie there", {"notes.txt", "quarvo/README.md"}, nullptr}}) {
    // "new" has no files, so its folder is not created and OwnFolder gets a path that does not
    // exist.
    const Path folder = Root / c.Name;
    for (const char* file : c.Files) {
      Files::CreateFolder((folder / file).parent_path());
      Files::WriteText(folder / file, "");
    }
    // An empty string means the folder itself; appending it would add a trailing separator and
    // make the paths unequal.
    if (c.Chosen)
      EXPECT_EQ(OwnFolder(folder), *c.Chosen ? folder / c.Chosen : folder) << c.Name;
    else
      EXPECT_THROW(OwnFolder(folder), std::runtime_error) << c.Name;
  }
}

TEST_F(PathsTest, SplitWorldNames) {
  struct Case {
    const char *Name, *Pure;
    int Id;
  };
  // The name ends at the first "$"; what follows counts as an id only if it is digits to the end,
  // so "a$5 " with its blank gives -1.
  for (const Case& c : {Case{"My world$17", "My world", 17}, Case{"My world", "My world", -1}, Case{"x$abc", "x", -1},
                        Case{"a$b$c", "a", -1}, Case{"$5", "", 5}, Case{"a$5 ", "a", -1}}) {
    EXPECT_EQ(GetPureName(c.Name), c.Pure) << c.Name;
    EXPECT_EQ(GetIdFromWorldName(c.Name), c.Id) << c.Name;
  }
  EXPECT_EQ(GetComplexDirName("Old$3", 9), "Old$9");
}

// As in the folder of a world that is being saved.
TEST_F(PathsTest, SizesLeaveOutWhatVanishesMeanwhile) {
  WorldExists(4);
  Files::WriteText(WorldFilePath("level", {}, 4), "12345");
  const Path pending = WorldPath({}, 4) / "pending";
  // The thread is declared after the path it refers to, and it stops and joins when it is
  // destroyed, before the fixture removes the folder under it.
  std::jthread save([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      Files::CreateFolder(pending);
      for (const char* name : {"a", "b", "c", "d"}) Files::WriteText(pending / name, "1");
      Files::DeleteTree(pending);
    }
  });
  // The 5 bytes of "level" stay untouched, so the sum may waver between 5 and 9 but must not fall
  // lower, and a file that vanishes must not throw.
  for (int i = 0; i < 2000; ++i) ASSERT_GE(GetFilesSize(WorldPath({}, 4)), 5u);
}

// Names come from players, peers and downloads.
TEST_F(PathsTest, NeverLeaveTheirFolder) {
  // The length is given for the last name because it holds a zero byte; without it the view would
  // end after "a", a plain name.
  for (std::string_view name :
       std::initializer_list<std::string_view>{"..", ".", "", "../x", "a/b", "/etc/passwd", "a\\b", {"a\0b", 3}}) {
    EXPECT_FALSE(IsPlainName(name)) << name;
    EXPECT_THROW(BlueprintPath(name), std::invalid_argument) << name;
    std::string refusal;
    EXPECT_EQ(BlueprintPathRef(name, &refusal), "") << name;
    EXPECT_FALSE(refusal.empty()) << name;
    EXPECT_THROW(WorldPath(name, 1, true), std::invalid_argument) << name;
    EXPECT_THROW(BlueprintsExportPath(name), std::invalid_argument) << name;
  }
  for (std::string_view name : {"Wait...", "..x", "Haus Übersee", "c:d"}) EXPECT_TRUE(IsPlainName(name)) << name;
}

TEST_F(PathsTest, FindWorldsFoldersAndArchives) {
  EXPECT_FALSE(WorldExists(4));
  Files::WriteText(WorldFilePath("level", {}, 4), "12345");
  EXPECT_TRUE(WorldExists(4));

  std::string digest(64, 'a');
  // Of these three files only the last has both a digest of 64 characters and some content.
  Files::WriteText(ArchiveFilePath("cache", digest.substr(1), false), "too short");
  Files::WriteText(ArchiveFilePath("cache", std::string(64, '0'), false), "");
  Files::WriteText(ArchiveFilePath("cache", digest, false), "packed");
  EXPECT_EQ(DetectLocal("cache")->Digest, digest);
  EXPECT_FALSE(DetectLocal("other"));

  Files::CreateFolder(BlueprintPath("House$1"));
  Files::CreateFolder(BlueprintPath("House$2"));
  Files::CreateFolder(BlueprintPath("Tower"));
  auto folders = GetPathes(BlueprintsSavePath());
  // Folders are keyed by their name without the id, so both houses fall together and "House$1" is
  // the one kept.
  EXPECT_EQ(folders.size(), 2u);
  EXPECT_EQ(folders["House"].filename(), "House$1");
  EXPECT_TRUE(GetPathes(Root / "missing").empty());

  CopyDirectory(WorldPath({}, 4), Root / "copy", false, true);
  EXPECT_EQ(GetFilesSize(Root / "copy"), 5u);
  // The source folder itself lands inside the target, and a second copy to the same place throws
  // rather than merges.
  EXPECT_TRUE(Files::Exists(Root / "copy" / "$4" / "level"));
  EXPECT_THROW(CopyDirectory(WorldPath({}, 4), Root / "copy", false, true), std::runtime_error);
  EXPECT_THROW(CopyDirectory(Root / "missing", Root / "copy", false, true), std::runtime_error);
}

TEST(LZ4Helper, RefusesDamagedBlocks) {
  std::vector<std::byte> data(5000, std::byte(7)), block(LZ4Helper::Bound(data.size())), out(data.size());
  // Room for the worst case: 1000 + 1000 / 255 + 16 = 1019.
  EXPECT_EQ(LZ4Helper::Bound(1000), 1019u);
  block.resize(LZ4Helper::EncodeBytes(block, data));
  LZ4Helper::DecodeBytes(block, out);
  EXPECT_EQ(out, data);
  // The output must have exactly the length of the data: one byte less has no room, and one more
  // would stay unfilled.
  out.resize(4999);
  EXPECT_THROW(LZ4Helper::DecodeBytes(block, out), std::runtime_error);
  out.resize(5001);
  EXPECT_THROW(LZ4Helper::DecodeBytes(block, out), std::runtime_error);
  block.resize(block.size() - 3);
  out.resize(5000);
  EXPECT_THROW(LZ4Helper::DecodeBytes(block, out), std::runtime_error);
}

TEST(LZ4Helper, WrapsDataWithItsLengths) {
  using Bytes = std::vector<std::byte>;
  auto bytes = [](std::initializer_list<int> values) {
    Bytes made;
    for (int value : values) made.push_back(std::byte(value));
    return made;
  };
  // The header is two little-endian lengths of four bytes, both 0 for no data. Three bytes do not
  // get smaller by packing, so they follow as they are and both lengths say 3.
  EXPECT_EQ(LZ4Helper::WrapInternal({}), Bytes(8));
  EXPECT_EQ(LZ4Helper::WrapInternal(bytes({7, 8, 9})), bytes({3, 0, 0, 0, 3, 0, 0, 0, 7, 8, 9}));
  Bytes wrapped = LZ4Helper::WrapInternal(Bytes(5000, std::byte(7)));
  EXPECT_LT(wrapped.size(), 100u);
  EXPECT_EQ(LZ4Helper::UnwrapInternal(wrapped), Bytes(5000, std::byte(7)));
  for (const Bytes& data : {Bytes{}, Bytes(1), bytes({7, 8, 9})})
    EXPECT_EQ(LZ4Helper::UnwrapInternal(LZ4Helper::WrapInternal(data)), data);

  EXPECT_THROW(LZ4Helper::UnwrapInternal(Bytes(7)), std::runtime_error);
  // The highest byte of the first length: 127 * 2^24 is about 2.13 billion.
  wrapped[3] = std::byte(127);  // claims 2 GB
  EXPECT_THROW(LZ4Helper::UnwrapInternal(wrapped), std::runtime_error);
  // The same byte of the second length, which now claims far more than the bytes that follow.
  wrapped[7] = std::byte(255);
  EXPECT_THROW(LZ4Helper::UnwrapInternal(wrapped), std::runtime_error);
}

TEST(JsonObjects, ComeBackFromEachPacker) {
  JObject object{{"b", "Übersee"}, {"a", {1, 2.5, nullptr}}};
  // The largest product, 199,999 * 7919, is about 1.58 billion and still fits an int.
  for (int i = 0; i < 200'000; i++) object["numbers"].push_back(i * 7919 % 100'003);  // more than a block of 1 MB
  struct Packer {
    const char* Name;
    std::vector<std::byte> (*Pack)(const JObject&);
    JObject (*Unpack)(std::span<const std::byte>);
  };
  for (const Packer& by : {Packer{"Wrap", LZ4Helper::Wrap, LZ4Helper::Unwrap},
                           Packer{"LZ4 frame", LZ4Helper::CompressJObject, LZ4Helper::DecompressJObject},
                           Packer{"gzip", GZipHelper::CompressGzipJObject, GZipHelper::DecompressGzipJObject}}) {
    std::vector<std::byte> packed = by.Pack(object);
    EXPECT_LT(packed.size(), object.dump().size()) << by.Name;
    // Equal dumps mean the same order of keys too, not only the same values.
    EXPECT_EQ(by.Unpack(packed).dump(), object.dump()) << by.Name;
    packed.resize(packed.size() / 2);
    EXPECT_THROW(by.Unpack(packed), std::runtime_error) << by.Name;
    EXPECT_THROW(by.Unpack({}), std::runtime_error) << by.Name;
    // Packed correctly, yet refused after unpacking, since the root is an array.
    EXPECT_THROW(by.Unpack(by.Pack(JObject::array({1}))), std::runtime_error) << by.Name << ": no object";
  }
}

TEST(XmlHelper, ReadsObjectsFromResources) {
  struct Price {
    explicit Price(const pugi::xml_node& root) : Coins(root.attribute("coins").as_int()) {}
    int Coins;
  };
  const auto provide = [](const char* name, std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    Engine::Resources::Provide(name, std::make_shared<Engine::Bytes>(bytes.begin(), bytes.end()));
  };
  provide("Price", "<Price coins='7'/>");
  provide("Damaged", "<Price");
  for (const char* name : {"Price", "Price.xml"}) EXPECT_EQ(XmlHelper::LoadXmlData<Price>(name).Coins, 7) << name;
  for (const char* name : {"Damaged", "Missing"})
    EXPECT_THROW(XmlHelper::LoadXmlData<Price>(name), std::runtime_error) << name;
  for (const char* name : {"Price", "Damaged"}) Engine::Resources::Provide<Engine::Bytes>(name, nullptr);
}

}  // namespace
}  // namespace Qel::Quarvo
