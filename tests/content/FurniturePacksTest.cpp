/*
 * Follows furniture packs from the models of a world to files on disk, back into a world, and
 * through the online service to another player. The first tests share a fixture with a creative
 * world, in which two models are made and saved as a pack; its Names gives the ids in use as short
 * strings, so that a single comparison shows what an installation has changed. The tests of the
 * service start a whole game against a local server and run it until a callback or a request has
 * arrived. Packs on disk are found by their token, which is the name of their folder.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "app/ServiceTable.h"
#include "content/catalogues/FurnitureBundleManager.h"
#include "content/catalogues/FurnitureHelper.h"
#include "content/packs/FurnitureBundleSerializerExtention.h"
#include "content/transfer/FolderUpload.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "items/Item.h"
#include "kitlo/Guid.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/NoRestApiClient.h"
#include "tests/support/game/TestPlay.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"
#include "ui/moderation/ModerationOptions.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;
using KitloCore::FurnitureSortType;

class FurniturePacks : public ::testing::Test {
 protected:
  FurnitureBundleManager& Packs() { return *Play.Services().FurnitureBundleManager(); }
  IFurnitureManager& All() { return *Play.Services().FurnitureManager(); }
  // Makes a model of a single block and gives the id that it got in the world.
  int Make(const std::string& name, ItemId block = ItemId::Stone) {
    FurnitureInfo info;
    info.Name = name;
    info.BoxSize = 2;
    info.Dimensions = {1, 1, 1};
    info.BlockDatas = {BlockData(block, 0)};
    return All().CreateFurniture(ICON, info)->DecorId;
  }
  // Leaves two traces: the pack on disk and the models it was made from, which have the ids 0 and
  // 1 in a fresh world. The expected lists below count on both. What is returned is the pack in
  // memory; tests that need it as it was read load it by its token.
  FurnitureBundlePtr SavedPack() {
    const std::vector<uint8_t> ids{uint8_t(Make("Chair")), uint8_t(Make("Table", ItemId::Glass))};
    FurnitureBundlePtr pack = Packs().CreateBundle(ids, "House");
    pack->CanBeUploaded = true;
    Packs().SaveBundle(*pack);
    return pack;
  }
  static fs::path Root() { return PathHelper::RootFurnitureBundlesDirectory(); }
  // The stream is a temporary and closes at the end of its statement, so the file is complete on
  // return. No bytes give an empty file.
  static void Put(const fs::path& file, const Bytes& bytes) {
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), long(bytes.size()));
  }
  std::vector<std::string> Names() {
    std::vector<std::string> names;
    // Ids fit in a byte, so 256 is the end. Unused ids are left out, which makes the position in
    // the list differ from the id as soon as there is a gap.
    for (int id = 0; id < 256; ++id)
      if (const FurnitureInfo* info = All().GetFurnitureInfo(id)) names.push_back(std::to_string(id) + info->Name);
    return names;
  }

  static inline const Engine::Bitmap ICON{8, 8, {200, 100, 50, 255}};
  TestPlay Play{{.GameType = KitloCore::GameType::Creative}};
};

TEST_F(FurniturePacks, APackIsTheSameAfterItWasSaved) {
  const FurnitureBundlePtr pack = SavedPack();
  const auto file = Engine::Files::Read(Root() / pack->Token() / "bundle.bin");
  const auto* bytes = reinterpret_cast<const uint8_t*>(file->data());
  // Numbers take four bytes with the highest first, and a text follows its length: 5 stands before
  // House. That makes 4 + 4 + 4 + 5 + 4 = 21 bytes.
  EXPECT_EQ(Bytes(bytes, bytes + 21),
            (Bytes{0, 0, 0, 4, 0, 0, 0, 1, 0, 0, 0, 5, 'H', 'o', 'u', 's', 'e', 0, 0, 0, 64}));

  const auto manifest = FurnitureBundleManifest::Load(pack->Token());
  ASSERT_TRUE(manifest);
  EXPECT_EQ(manifest->Count, 2);
  for (const fs::path& part : {manifest->DataFilePath(), manifest->PreviewFilePath(), manifest->ManifestFilePath()})
    EXPECT_TRUE(fs::exists(part)) << part;
  // A Crc that is not set is written as null, and the size as text in quotes.
  EXPECT_EQ((CrcPathData{.Path = "a.bin", .Size = 3}.ToString()), R"({ "Crc": null, "Path": "a.bin", "Size": "3" })");

  const FurnitureBundlePtr read = Packs().LoadBundle(pack->Token());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->Name, "House");
  EXPECT_EQ(read->CreationTime, pack->CreationTime);
  EXPECT_TRUE(read->CanBeUploaded);
  EXPECT_EQ(read->IconDigest(), pack->IconDigest());
  ASSERT_EQ(read->Furniture.size(), 2u);
  EXPECT_EQ(read->Furniture[1].Name, "Table");
  EXPECT_EQ(read->Furniture[1].BundleIndex, 1);
  EXPECT_EQ(read->IconsBytes, pack->IconsBytes);
  // The head knows the number of models without having read them.
  EXPECT_EQ(Packs().LoadHead(pack->Token())->Manifest.Count, 2);
  // True asks for the player's own packs, false for downloaded ones.
  EXPECT_EQ(Furniture::FurnitureHelper::GetFurniture(true).size(), 1u);
  EXPECT_TRUE(Furniture::FurnitureHelper::GetFurniture(false).empty());
  EXPECT_TRUE(Packs().DeleteBundle(*read));
  EXPECT_TRUE(Furniture::FurnitureHelper::GetFurniture(true).empty());
}

TEST_F(FurniturePacks, InstalledAgainItsModelsKeepTheirNumbers) {
  const FurnitureBundlePtr pack = Packs().LoadBundle(SavedPack()->Token());
  Packs().ExtractBundle(*pack);
  Make("Lamp");
  // Frees an id below those of the pack. If installing again gave out new ids, the chair would
  // move from 2 to 0.
  All().RemoveFurniture(0);
  const std::vector<std::string> before = Names();
  EXPECT_EQ(before, (std::vector<std::string>{"1Table", "2Chair", "3Table", "4Lamp"}));
  // Both pieces are still in the world, so none needs a new id.
  EXPECT_EQ(Packs().CountNewIds(*pack), 0);
  EXPECT_EQ(Packs().ExtractBundle(*pack).size(), 2u);
  EXPECT_EQ(Names(), before);

  // Models, pictures and the count describe the same pieces and have to shrink together.
  pack->Furniture.pop_back();  // a newer version of the pack has fewer models
  pack->IconsBytes.pop_back();
  pack->Manifest.Count = 1;
  Packs().ExtractBundle(*pack);
  // 3Table came from the pack and goes with its piece; 1Table is the player's own and stays,
  // though it has the same name.
  EXPECT_EQ(Names(), (std::vector<std::string>{"1Table", "2Chair", "4Lamp"}));
}

// Worlds hold changed copies that still bear the mark of the pack.
TEST_F(FurniturePacks, WhatDiffersFromThePackIsThePlayersOwn) {
  const FurnitureBundlePtr pack = Packs().LoadBundle(SavedPack()->Token());
  // Copies a piece as it is in the world, with the token of its pack, and adds it under a new id
  // with another name and size.
  const auto copy = [&](size_t piece, const char* name, int size) {
    FurnitureInfo info = *All().GetFurnitureInfosByBundleId(pack->Token())[piece];
    info.Name = name;
    info.BoxSize = size;
    All().CreateFurniture(ICON, info);
  };
  Packs().ExtractBundle(*pack);  // its two models get the ids 2 and 3
  // The throne differs in name and size, the desk in its name alone, as Make also uses size 2.
  // Either is enough to make it the player's own.
  copy(0, "Throne", 5);
  copy(1, "Desk", 2);
  EXPECT_EQ(Packs().CountNewIds(*pack), 0);
  Packs().ExtractBundle(*pack);
  const std::vector<std::string> all{"0Chair", "1Table", "2Chair", "3Table", "4Throne", "5Desk"};
  ASSERT_EQ(Names(), all);
  EXPECT_EQ(All().GetFurnitureInfo(4)->BoxSize, 5);

  All().RemoveFurniture(2);
  // Three models still bear the mark: 3Table, 4Throne and 5Desk. Counting marks would find enough
  // for a pack of two; comparing them shows that the chair is missing, so one id is needed. The
  // head suffices for this.
  EXPECT_EQ(Packs().CountNewIds(*Packs().LoadHead(pack->Token())), 1) << "the throne is no chair of the pack";
  Packs().ExtractBundle(*pack);
  // The chair is back at 2, the id that had become free.
  EXPECT_EQ(Names(), all);
}

TEST_F(FurniturePacks, StacksGoWithTheirModels) {
  const FurnitureBundlePtr pack = Packs().LoadBundle(SavedPack()->Token());
  while (All().GetFreeIdCount() > 1) Make("Lamp");
  // The world is filled up to id 254, so one id is free and the pack needs two. Model 254 has to
  // go, and its three items go with it.
  Play.Give(ItemId::Furniture, 3, 254);  // this model is removed to make room for the pack
  Play.Give(ItemId::Furniture, 2, 0);
  Testing::ExpectedLog log("without consent");
  Packs().ExtractBundle(*pack);
  // Of the five items, the two of model 0 are left.
  EXPECT_EQ(Play.Carries(ItemId::Furniture), 2);

  // Removing a model directly does not touch the stacks that refer to it.
  All().RemoveFurniture(0);  // leaves a stack without its model, like one from a chest
  for (const int x : {9, 10}) Play.Tap(Vector3i(x, TestPlay::GROUND, 10));
  EXPECT_EQ(Play.Id({9, TestPlay::GROUND + 1, 10}), ItemId::Air);
  // The taps neither place a block nor use up the stack.
  EXPECT_EQ(Play.Carries(ItemId::Furniture), 2);
}

// Ids 0 to 254 are taken, so the pack gets 255 and the highest one in use, 254. The lamp at 253
// stays, and the chair and table of the pack end up at 254 and 255.
TEST_F(FurniturePacks, TheHighestNumbersMakeRoom) {
  const FurnitureBundlePtr pack = Packs().LoadBundle(SavedPack()->Token());
  while (All().GetFreeIdCount() > 1) Make("Lamp");
  Testing::ExpectedLog log("without consent");
  Packs().ExtractBundle(*pack);
  EXPECT_EQ(All().GetFreeIdCount(), 0);
  EXPECT_EQ(Names().back(), "255Table");
  EXPECT_EQ(Names()[253], "253Lamp");
}

TEST_F(FurniturePacks, ANewWorldHasTheFirstPackOfTheGame) {
  ASSERT_EQ(Packs().GameBundles().size(), 2u);
  Packs().FurnishNewWorld();
  EXPECT_EQ(All().FurnitureItems().size(), 8u);
  EXPECT_EQ(Names()[0], "0Chair");
  // An empty world alone is no reason to furnish it: the second call must know that the first has
  // taken place.
  All().RemoveAllFurniture();
  Packs().FurnishNewWorld();
  EXPECT_TRUE(All().FurnitureItems().empty()) << "whoever has deleted it is rid of it";

  const FurnitureBundlePtr own = Packs().LoadBundle("Garden");
  EXPECT_EQ(own->Name, "Kitchen and Garden");
  // A pack of the game can be neither deleted nor saved over, and it can still be loaded after
  // both attempts.
  EXPECT_FALSE(Packs().DeleteBundle(*own));
  EXPECT_THROW(Packs().SaveBundle(*own), std::runtime_error);
  EXPECT_TRUE(Packs().LoadBundle("Garden"));
}

// --- Packs that others have made

TEST_F(FurniturePacks, DamagedPacksStayAndAllElseIsListed) {
  const FurnitureBundlePtr pack = SavedPack();
  const FurnitureSerializeData good = *FurnitureSerializeData::Load(pack->Token());
  struct Case {
    // Spoil changes a copy of good files before they are saved, so the cases do not affect one
    // another.
    const char* Name;
    std::function<void(FurnitureSerializeData&)> Spoil;
  };
  const Case CASES[] = {
      {"no models", [](auto& files) { files.DataBuffer.resize(files.DataBuffer.size() / 3); }},
      {"of a list that is longer than its file",
       [](auto& files) {
         const Bytes name{'C', 'h', 'a', 'i', 'r'};
         // Finds the first model by its name and overwrites four bytes ahead of it, at distances
         // 21 to 18. With 127 in each they read as 2139062143, which stays positive as a signed
         // number and is far more than the file can hold.
         const auto at = std::search(files.DataBuffer.begin(), files.DataBuffer.end(), name.begin(), name.end());
         std::fill(at - 21, at - 17, uint8_t(127));
       }},
      {"no picture", [](auto& files) { files.PreviewBuffer.clear(); }},
  };
  int number = 0;
  for (const Case& c : CASES) {
    FurnitureSerializeData files = good;
    // The last digit gives each case a folder of its own.
    files.Manifest.Token = "00000000-0000-0000-0000-00000000000" + std::to_string(number++);
    c.Spoil(files);
    files.Save();
    // Loading answers a damaged pack with null, and leaves its folder where it is.
    EXPECT_FALSE(Packs().LoadBundle(files.Manifest.Token)) << c.Name;
    EXPECT_TRUE(fs::exists(Root() / files.Manifest.Token)) << c.Name;
  }
  FurnitureSerializeData files = good;
  // Cuts the data at 0, 7, 14 and so on. Wherever it ends, reading must throw, not give back a
  // part of the pack.
  for (size_t length = 0; length < good.DataBuffer.size(); length += 7) {
    files.DataBuffer.assign(good.DataBuffer.begin(), good.DataBuffer.begin() + long(length));
    EXPECT_THROW(FurnitureBundleSerializerExtention::Deserialize(files), KitloCore::RecordError) << length;
  }
  // A folder without any file must not keep the good pack from being listed, nor be cleared away.
  fs::create_directories(Root() / "11111111-1111-1111-1111-111111111111");
  EXPECT_TRUE(Furniture::FurnitureHelper::GetFurniture(true).contains(pack->Token()));
  EXPECT_TRUE(fs::exists(Root() / "11111111-1111-1111-1111-111111111111"));
}

TEST_F(FurniturePacks, NoPackReachesOutOfItsFolder) {
  const FurnitureBundlePtr pack = SavedPack();
  // None of these is the plain name of one folder. Loading and deleting just fail, while saving
  // throws, so that no one takes the pack for saved.
  for (const char* token : {"", "..", "../x", "a/b"}) {
    FurnitureBundle hostile = *pack;
    hostile.SetToken(token);
    EXPECT_FALSE(Packs().LoadBundle(token)) << token;
    EXPECT_FALSE(Packs().DeleteBundle(hostile)) << token;
    EXPECT_THROW(Packs().SaveBundle(hostile), std::runtime_error) << token;
  }
  const fs::path folder = Root() / "7";
  // The manifest in the copy still tells the old token, so this shows which of the two wins.
  fs::copy(Root() / pack->Token(), folder);
  EXPECT_EQ(Packs().LoadBundle("7")->Token(), "7") << "the folder names the pack";
  // A path in the manifest must not lead out of the folder, be empty or name the manifest itself.
  // The path of the preview is a good one, so the data path decides.
  for (const char* path : {"../x", "", "manifest.json"}) {
    const std::string text =
        R"({"Data": {"Path": ")" + std::string(path) + R"("}, "Preview": {"Path": "preview.jpg"}})";
    Put(folder / "manifest.json", Bytes(text.begin(), text.end()));
    EXPECT_FALSE(Packs().LoadBundle("7")) << path;
  }
  EXPECT_TRUE(Packs().LoadBundle(pack->Token()));
}

TEST_F(FurniturePacks, WhatCannotBeWrittenIsTold) {
  const FurnitureBundlePtr pack = SavedPack(), head = Packs().LoadHead(pack->Token());
  // Saving a head would replace the models on disk by none.
  EXPECT_THROW(Packs().SaveBundle(*head), std::logic_error) << "it has no models to save";
  // Saving needs this folder for its work. With a file in its place the folder cannot be made, and
  // saving fails before it touches the pack.
  const fs::path work = PathHelper::NewWorkPath("").parent_path();
  fs::remove_all(work);
  Put(work, {});  // a file in the way
  pack->Name = "Castle";
  Testing::ExpectedLog log(work);
  EXPECT_THROW(Packs().SaveBundle(*pack), std::runtime_error);
  // The failed save has left the earlier version whole, name included.
  EXPECT_EQ(Packs().LoadBundle(pack->Token())->Name, "House");
}

TEST_F(FurniturePacks, PicturesStayWithTheirModels) {
  const FurnitureBundlePtr pack = SavedPack();
  KitloCore::ByteWriter out;
  // A list of two models, the first with size 0 and so without any data, the second complete.
  out(int32_t(2), int32_t(0), int32_t(pack->Furniture[1].Size()));
  pack->Furniture[1].Serialize(out);
  // Two pictures, each a length of 1 and one byte: 5 for the first model, 6 for the second.
  out(int32_t(1), uint8_t(5), int32_t(1), uint8_t(6));
  FurnitureBundle read;
  KitloCore::ByteReader in(out.Bytes());
  FurnitureBundleSerializerExtention::DeserializeFurniture(read, in);
  EXPECT_EQ(read.Furniture.size(), 1u);
  // The first model is dropped and must take its picture along; otherwise the second would be
  // shown with picture 5.
  EXPECT_EQ(read.IconsBytes, (std::vector<Bytes>{{6}}));
}

TEST_F(FurniturePacks, APlacedPieceIsReportedAsOneOfThePlayerOrOfItsPack) {
  const auto heard = std::make_shared<Testing::RecordingAnalytics>();
  Play.Game().App().Ports().Analytics = heard;
  Play.Services().AnalyticsReporter()->Init();
  // Places one item of the model on the ground at x and gives the names of the events this caused.
  // The record is cleared after the item is given, so that just the tap counts. A call is recorded
  // as its name, a space and details, hence the cut at the first space.
  const auto reports = [&](int model, int x) {
    Play.Give(ItemId::Furniture, 1, uint8_t(model));
    heard->Calls.clear();
    Play.Tap(Vector3i(x, TestPlay::GROUND, 10));
    EXPECT_EQ(Play.Id({x, TestPlay::GROUND + 1, 10}), ItemId::Furniture);
    std::string names;
    for (const std::string& call : heard->Calls) names += call.substr(0, call.find(' ')) + " ";
    return names;
  };
  EXPECT_EQ(reports(Make("Chair"), 7), "CItem_Use ");
  const FurnitureBundlePtr pack = SavedPack();
  const uint8_t piece = Packs().ExtractBundle(*pack).front()->DecorId;
  EXPECT_EQ(reports(piece, 9), "Bundle_Item_Use ");
  Play.Tap(Vector3i(8, TestPlay::GROUND + 1, 8));  // where he stands, so nothing is placed
  // One event is left from the piece placed before; this tap adds the second, although nothing was
  // placed.
  EXPECT_EQ(std::ranges::count_if(heard->Calls, [](const std::string& call) { return call.starts_with("Bundle_"); }),
            2);
  ASSERT_TRUE(Packs().DeleteBundle(*pack));
  // The model is still in the world, but without its pack it is reported as the player's own.
  EXPECT_EQ(reports(piece, 8), "CItem_Use ");
}

// --- The opinion on a pack

struct Connected : INetRoot {
  explicit Connected(IServiceLocator&) {}
  bool HasService() const override { return false; }
  bool HasInternetConnection() const override { return true; }
  const OnlineSettings& Settings() const override { return _settings; }

 private:
  const OnlineSettings _settings;
};

TEST(FurniturePackOpinion, IsAskedForOnceAfterAPieceWasSet) {
  // Fields left out are false: the case of the survival game expects no question, and so does the
  // one of a shared game.
  struct Case {
    KitloCore::GameType Game;
    bool IsAsked, IsLiked, IsShared = false;
  };
  using KitloCore::GameType;
  for (const Case& c : {Case{GameType::Creative, true, false}, Case{GameType::Creative, true, true},
                        Case{GameType::Creative, false, false, true}, Case{GameType::Survival}}) {
    TestPlay play{{.GameType = c.Game, .Services = [](ServiceTable& table) {
                     table.Replace("NetRoot", Service<Connected>(&IServiceLocator::Services::NetRoot));
                     table.Replace("RestApiClient",
                                   Service<NoRestApiClient>(&IServiceLocator::Services::RestApiClient));
                   }}};
    const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle("Rooms");
    pack->Texture = std::make_shared<const Engine::Bitmap>(8, 8);
    // The pack is found as 7 further down, so saving it does not touch the one of the game that it
    // was loaded from.
    pack->SharedInfo.UniqeId = "7";
    pack->SharedInfo.SharingType = FurnitureSortType::TopLikes;
    // A downloaded pack can be liked just while its review is due, so both flags are needed for
    // the question to come up.
    pack->SharedInfo.IsDownloaded = pack->SharedInfo.NeedReview = true;
    FurnitureBundleManager::SaveBundle(*pack);
    play.Services().FurnitureBundleManager()->ExtractBundle(*pack);
    ShareGame(play.Services(), c.IsShared);
    // The second round sets pieces one block higher and must not raise the question again,
    // whatever the answer was.
    for (int round = 0; round < 2; ++round) {
      play.Screens.clear();
      for (int x = 0; x < 3; ++x) play.Set({10 + x, 6 + round, 12}, ItemId::Furniture, 0);
      // The question does not come at once, so time has to pass. Three pieces were set, and one
      // screen is expected.
      play.Tick(80);
      EXPECT_EQ(play.Screens.size(), c.IsAsked && round == 0 ? 1u : 0u);
      if (play.Screens.empty()) continue;
      const auto question = As<DialogWithImagePanelOptions>(play.Screens[0].Options);
      c.IsLiked ? question->OkButtonAction() : question->CancelButtonAction();
      // A like has to reach the service first, so the spinner is open and the pack not yet marked.
      // A refusal needs no one else and is marked right away.
      EXPECT_EQ(UIManager::Instance().SpinnerPanel.IsOpen(), c.IsLiked);
      EXPECT_EQ(FurnitureBundleManager::LoadHead("7")->SharedInfo.IsReviewed, !c.IsLiked) << "a like is under way";
      play.Tick(2);
    }
    // After the two ticks either answer counts as a review; a pack that was not asked about stays
    // unmarked.
    EXPECT_EQ(FurnitureBundleManager::LoadHead("7")->SharedInfo.IsReviewed, c.IsAsked);
  }
}

// --- Through the online service

class SharedFurniture : public testing::Test {
 protected:
  ~SharedFurniture() override { fs::remove_all(Folder); }
  // Starts another game while the service runs on. Called a second time it acts as another player,
  // who finds what the first has uploaded.
  void Begin() {
    Game.reset();
    Game.emplace(GameOptions{.Server = Service->Address()});
  }
  FurnitureBundleController& Catalogue() { return *Game->Locator().Network()->FurnitureBundleController(); }
  static FurnitureBundlePtr OwnPack() {
    const FurnitureBundlePtr pack = FurnitureBundleManager::LoadBundle("Garden");
    // The game's own packs cannot be saved, so the copy gets a new token.
    pack->SetToken(KitloCore::Guid::NewGuid().ToString());
    pack->Name = "My Garden";
    pack->Texture = FurnitureBundleManager::ComposeTextures(pack->IconsBytes);
    return pack;
  }
  std::string Upload() {  // the phases that it went through
    std::string phases;
    bool isOver = false;
    Catalogue().Upload(OwnPack(), [&](auto phase, bool success, bool, const std::string&) {
      phases += ToString(phase) + (success ? " " : " failed ");
      // Over at the first failure or after the last phase. The callback writes to locals, so the
      // function must not return before that.
      isOver = !success || phase == KitloCore::UploadSharedWorldPhase::Final;
    });
    Game->RunUntil([&] { return isOver; });
    return phases;
  }
  std::vector<FurnitureBundlePtr> List(const std::string& search = {}) {
    // Empty until an answer has come. An error gives an empty list, so a caller cannot tell it
    // from a search without hits.
    std::optional<std::vector<FurnitureBundlePtr>> found;
    Catalogue().GetList(
        1, 35, {.Category = "New", .SearchString = search}, [&](auto packs, int64_t) { found = packs; },
        [&](int64_t) { found.emplace(); });
    Game->RunUntil([&] { return found.has_value(); });
    return *found;
  }

  const fs::path Folder = fs::temp_directory_path() / ("quarvo-packs-" + std::to_string(getpid()));
  std::optional<Tools::OnlineService> Service{std::in_place, 0, Folder.string()};
  // Declared last, so the game is destroyed before the service it talks to.
  std::optional<TestGame> Game;
};

TEST_F(SharedFurniture, WhatOnePlayerUploadsAnotherCanUse) {
  Begin();
  EXPECT_EQ(Upload(), "Initial UploadingWorld UploadingWorld UploadingScreenshot Final ");

  Begin();
  // The pack was renamed from Kitchen and Garden to My Garden before the upload, so the old word
  // must not find it. The search for garden succeeds whatever the case of the letters.
  EXPECT_TRUE(List("kitchen").empty());
  const auto listed = List("garden");
  ASSERT_EQ(listed.size(), 1u);
  // The count comes with the list, before any model has been downloaded.
  EXPECT_EQ(listed[0]->Manifest.Count, 8);
  EXPECT_EQ(listed[0]->SharedType(), FurnitureSortType::New);
  std::optional<DownloadResult> result;
  Catalogue().Download(listed[0], DownloadPriority::None,
                       [&](DownloadResult end, const FurnitureBundlePtr&) { result = end; });
  Game->RunUntil([&] { return result.has_value(); });
  EXPECT_EQ(*result, DownloadResult::Succeeded);
  const FurnitureBundlePtr here = FurnitureBundleManager::LoadBundle(listed[0]->Token());
  ASSERT_TRUE(here);
  EXPECT_TRUE(here->SharedInfo.IsDownloaded);
  EXPECT_EQ(here->Furniture.size(), 8u);
  // The pieces must bear the token under which the pack is stored here, or they would not be
  // recognised as its own once they are in a world.
  EXPECT_EQ(here->Furniture[7].BundleToken, here->Token());
  EXPECT_EQ(Furniture::FurnitureHelper::GetFurniture(false).size(), 1u);
}

TEST_F(SharedFurniture, AnUploadFailsWhenItsFilesAreGone) {
  Begin();
  // An upload made by hand in which the other steps succeed, so the empty list of files is what
  // makes it fail.
  FolderUpload upload;
  upload.Pack = [] { return 1; };
  upload.ListFiles = [] { return std::vector<fs::path>(); };
  upload.IsScreenshot = [](const fs::path&) { return false; };
  upload.Initialize = [](int64_t, const FolderUpload::Initialized& done) {
    const UploadInitializeViewModel place{};
    // The place lives on the stack of this lambda, so the receiver may use the pointer during the
    // call but not keep it.
    done(&place);
    return RestRequest();
  };
  upload.Complete = [](const std::string&, const std::string&, const std::function<void(bool)>& done) {
    done(true);
    return RestRequest();
  };
  std::vector<bool> steps;
  upload.Callback = [&](auto, bool success, bool, const std::string&) { steps.push_back(success); };
  upload.UseLoadingScreen = false;
  FolderUploads uploads(Game->Locator());
  uploads.Start(std::move(upload));
  Game->RunUntil([&] { return !steps.empty(); });
  // One report, a failure, and nothing after it.
  EXPECT_EQ(steps, std::vector<bool>{false});
}

TEST_F(SharedFurniture, WhoseUploadHasFailedTriesAgain) {
  Begin();
  Game->Enter();
  // The panel is opened and its button pressed after the cover of the loading screen is gone.
  Game->RunUntil([] { return !UIManager::Instance().IsCovered(); });
  FurnitureBundlePreviewPanelOptions options;
  options.Furniture = OwnPack();
  options.Furniture->CanBeUploaded = true;
  options.Category = FurnitureBannersPanel::UploadCategory;
  UIManager::Instance().Show(PanelType::FurnitureBundlePreviewPanel, std::move(options));
  // The reference is still read after the panel has closed, to see that it did.
  const Panel& screen = *UIManager::Instance().ActivePanel();
  const auto upload = [&] {
    Engine::FindPart(screen.Root(), "Upload")->Find<Engine::Button>()->Press();
    // The back button is off while an upload runs, which is also how the test knows when it is
    // over, whether it failed or not.
    EXPECT_FALSE(screen.SystemBackButtonEnabled());
    Game->RunUntil([&] { return screen.SystemBackButtonEnabled(); });
  };
  // Spoils one answer: the first upload fails and leaves the panel open, and the second, without
  // any change to the pack, gets through.
  Service->Fail({.Kind = Tools::OnlineService::Trouble::Garbage, .Only = "upload.cgi"});
  upload();
  EXPECT_TRUE(screen.IsOpen());
  upload();
  EXPECT_FALSE(screen.IsOpen()) << "it is shared";
}

TEST_F(SharedFurniture, AModeratorSendsThePictureThatAPackHas) {
  Begin();
  Upload();
  const FurnitureBundlePtr pack = List().at(0);
  bool isSeen = false;
  // The callback may come without a picture, so the wait is for one that is really there.
  Catalogue().GetIconTexture(pack, 64, [&](const auto& picture) { isSeen = picture != nullptr; });
  Game->RunUntil([&] { return isSeen; });
  EditFurnitureBundleOptions options;
  // The service gives its packs numbers as tokens, so the token can be read as one; that of a pack
  // made here could not.
  options.FurnitureId = std::stoll(pack->Token());
  options.FurnitureIconDigest = pack->SharedInfo.ServerIconDigest;
  options.EditMode = EditSharedDataMode::Edit;
  UIManager::Instance().Show(PanelType::EditFurnitureBundlePanel, std::move(options));
  const auto part = [](const char* name) {
    return Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), name);
  };
  // The picture and the versions arrive separately, and saving needs both parts to be shown.
  Game->RunUntil([&] { return part("Screenshot")->IsActive() && part("Versions")->IsActive(); });
  part("SaveScreenshot")->Find<Engine::Button>()->Press();
  Game->RunUntil([&] { return Service->Count("POST /api/FurnitureModeration/UpdateScreenshot") == 1; });
}

TEST_F(SharedFurniture, ALikeIsSentAlsoWhenThePlayerDoesNotWaitForTheDownload) {
  Begin();
  Upload();
  Begin();
  FurnitureBundlePreviewPanelOptions options;
  options.Furniture = List().at(0);
  const std::string token = options.Furniture->Token(), rate = "POST /api/RateFurniture/" + token;
  UIManager::Instance().Show(PanelType::FurnitureBundlePreviewPanel, std::move(options));
  Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Like")->Find<Engine::Button>()->Press();
  // No frame runs between the like and the step back, so the download is still to be done when the
  // panel is left. Both requests have to arrive nevertheless.
  UIManager::Instance().RaiseBackClicked();
  Game->RunUntil([&] { return Service->Count(rate + "/Like") == 1 && Service->Count(rate + "/Download") == 1; });
  const FurnitureBundlePtr here = FurnitureBundleManager::LoadHead(token);
  // The pack is on disk, so the download went on to its end and the review could be stored with
  // it.
  ASSERT_TRUE(here);
  EXPECT_TRUE(here->SharedInfo.IsReviewed);
}

TEST(FurniturePackLikes, OnlyPacksOfTheCatalogueCanBeLiked) {
  using Furniture::FurnitureHelper::CanBeLiked;
  // One object is changed step by step, so each expectation builds on the fields set before it.
  ClientSharedFurnitureInfo info;
  for (FurnitureSortType type :
       {FurnitureSortType::None, FurnitureSortType::MyUploads, FurnitureSortType::MyDownloads}) {
    info.SharingType = type;
    EXPECT_FALSE(CanBeLiked(info));
  }
  info.SharingType = FurnitureSortType::TopLikes;
  EXPECT_TRUE(CanBeLiked(info));
  // A downloaded pack cannot be liked by itself, can be once a review is due, and cannot again
  // after it was given.
  info.IsDownloaded = true;
  EXPECT_FALSE(CanBeLiked(info));
  info.NeedReview = true;
  EXPECT_TRUE(CanBeLiked(info));
  info.IsReviewed = true;
  EXPECT_FALSE(CanBeLiked(info));
}

}  // namespace
}  // namespace Qel::Quarvo
