/*
 * Checks how asset bundles are requested, found and replaced, first with the bundles in the test
 * assets folder and then with newer ones from a content server that the fixture starts on a
 * temporary folder. LoadBundle merely queues a request; the work is done while frames run, so the
 * tests pump App until the manager is Ready and look at the results after that. The server tests
 * build a fresh manager for each load, so what one load leaves to the next lies on disk, in the
 * cache and in the server's folder.
 */
#include "content/AssetBundleManager.h"

#include <gtest/gtest.h>
#include <unistd.h>
#include <zip.h>

#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/AssetBundle.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/scene/Template.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/settings/BuildSettings.h"
#include "tests/support/Folders.h"
#include "tests/support/Offscreen.h"
#include "tools/standin/OnlineService.h"

namespace Qel::Quarvo {
namespace {

class AssetBundleManagerTest : public Testing::Offscreen {
 protected:
  // The members are already built when this body runs: the manager exists before the assets folder
  // is set, but its first request comes later.
  AssetBundleManagerTest() {
    Engine::Paths::SetAssets(Testing::AssetsFolder());
    // One string holds order, outcome and number of the answers, so a single comparison checks all
    // three.
    Handler = Manager.BundleLoadingFinished.Subscribe(
        [this](const BundleRequest& bundle, bool success) { Log += bundle->ToString() + (success ? " + " : " - "); });
  }
  void Run() {
    // The limit of 200 frames turns a manager that never gets Ready into failed expectations
    // instead of a test that hangs.
    for (int i = 0; i < 200 && Manager.State() != AssetBundleManager::StateType::Ready; ++i) App.RunFrame();
  }

  struct Locator : IServiceLocator {
  } Services;
  // Declared before Manager, so it is still there while the manager is destroyed.
  Core::ThreadProcessor Jobs{App.Frames(), App.Routines()};
  AssetBundleManager Manager{Services};
  Engine::Subscription Handler;
  std::string Log;
};

TEST_F(AssetBundleManagerTest, RequestsAreServedInOrderAndOnce) {
  const auto skins = std::make_shared<AssetBundleVariantType>(AssetBundleType::Skins);
  const auto unknown = std::make_shared<AssetBundleVariantType>(AssetBundleType::BlockTextures, "Spring");
  for (const BundleRequest& bundle : {BundleRequest(skins), BundleRequest(unknown), BundleRequest(skins)})
    Manager.LoadBundle(bundle);
  // No frame has run since the requests, so nothing can be loaded yet.
  EXPECT_FALSE(Manager.IsBundleLoaded(AssetBundleType::Skins));
  Run();
  // The root bundle is reported first though no one asked for it, once as failed and once as
  // loaded. The unknown variant Spring fails without holding up the request behind it, and the
  // repeated request for skins gets an answer of its own.
  EXPECT_EQ(Log, "root - root + skins + blocktextures.spring - skins + ");
  EXPECT_TRUE(Manager.IsBundleLoaded(AssetBundleType::Skins));
}

TEST_F(AssetBundleManagerTest, AssetsAreFoundByPathAndByName) {
  Manager.LoadBundle(AssetBundleType::Entities);
  Run();
  auto find = [&](const char* name, bool load = true) {
    // With load off, the lookup gives just what an earlier call has already loaded; hence the
    // first expectation below fails to find a pig that is in the bundle.
    return Manager.GetAssetFromBundle<Engine::Template>(AssetBundleType::Entities, name, load);
  };
  EXPECT_FALSE(find("Entities/Pig/UlbranPig", false));
  const Engine::TemplatePtr pig = find("Entities/Pig/UlbranPig");
  ASSERT_TRUE(pig);
  // The bare name in lower case leads to the very same object as the full path, not to a second
  // copy.
  EXPECT_EQ(find("ulbranpig"), pig);
  EXPECT_FALSE(find("Entities/Pig/SorvelPig"));
  // Even a lookup with load on finds nothing afterwards, so this takes away the source of the
  // assets too.
  Manager.UnloadAllAssets(AssetBundleType::Entities);
  EXPECT_FALSE(find("UlbranPig"));
}

// --- From a content server

class BundlesOfAServer : public AssetBundleManagerTest {
 protected:
  // Both questions are answered with no, yet the tests expect downloads: the address in Online is
  // what counts here.
  struct Net : INetRoot {
    bool HasService() const override { return false; }
    bool HasInternetConnection() const override { return false; }
    const OnlineSettings& Settings() const override { return Online; }
    OnlineSettings Online;
  };
  struct OnlineLocator : IServiceLocator {
    // Keeps a pointer, so the net must outlive the locator; Root is therefore declared before
    // Locator.
    explicit OnlineLocator(INetRoot& net) { _services.NetRoot = &net; }
  };

  BundlesOfAServer() {
    Engine::Http::SetEnabled(true);
    const std::string& version = BuildSettings::Instance().BuildVersion;
    // Has to match the path that the manager asks for, which includes the build version: for a
    // version 1.2 it ends in Ulbran/1.2.
    Bundles = Folder / "ab" / "android" / "release" / "Ulbran" / version;
    std::filesystem::create_directories(Bundles);
    Root.Online.ContentServer = Service->Address();
  }
  ~BundlesOfAServer() override { std::filesystem::remove_all(Folder); }

  static void Zip(const std::filesystem::path& file, const std::string& entry, const std::string& content) {
    // Without this, zip_open would open the old archive and the new entry would join those already
    // in it.
    std::filesystem::remove(file);
    zip_t* archive = zip_open(file.c_str(), ZIP_CREATE, nullptr);
    const auto index =
        zip_file_add(archive, entry.c_str(), zip_source_buffer(archive, content.data(), content.size(), 0), 0);
    zip_set_file_compression(archive, zip_uint64_t(index), ZIP_CM_STORE, 0);
    // The archive is written here, and the source buffer does not copy content, so content must
    // live until this call.
    zip_close(archive);
  }
  // Puts a newer bundle of entities on the server, and the list that names it.
  void Release(const std::string& pig) {
    // The bundle comes before the list, because the list holds the hash of the finished archive,
    // not of the XML in it.
    Zip(Bundles / "entities", "Pig.xml", "<Object name=\"" + pig + "\"/>");
    const auto hash = Engine::Hash128::Of(*Engine::Files::ReadText(Bundles / "entities"));
    Zip(Bundles / "AssetBundles", "assetbundlemanifest.txt", Engine::BundleManifest{{{"entities", hash}}}.ToString());
  }
  // Loads the bundle and gives the name of the object in it; empty: the one that came with the game.
  std::string LoadPig() {
    AssetBundleManager manager(Locator);
    manager.LoadBundle(AssetBundleType::Entities);
    for (int i = 0; i < 500 && manager.State() != AssetBundleManager::StateType::Ready; ++i) App.RunFrame();
    // Holds for each outcome: when the server gives nothing usable, the game's own bundle is
    // loaded instead.
    EXPECT_TRUE(manager.IsBundleLoaded(AssetBundleType::Entities));
    Variants = manager.GetVariants(AssetBundleType::BlockTextures);
    const auto pig = manager.GetAssetFromBundle<Engine::Template>(AssetBundleType::Entities, "Pig");
    return pig ? std::string(pig->Root().Get("name")) : "";
  }

  const std::filesystem::path Folder =
      std::filesystem::temp_directory_path() / ("quarvo-bundles-" + std::to_string(getpid()));
  // Optional so that a test can shut the server down; declared after Folder, whose path it takes.
  std::optional<Tools::OnlineService> Service{std::in_place, 0, Folder.string()};
  std::filesystem::path Bundles;
  std::vector<std::string> Variants;  // of block textures, as the last list had them
  Engine::HttpSystem Calls{App};
  Net Root;
  OnlineLocator Locator{Root};
};

TEST_F(BundlesOfAServer, TheNewestBundleCountsAndNoServerTakesOneAway) {
  const auto cache = PathHelper::GetAssetBundlesCacheSavePath();
  // The cache lies outside Folder and may hold bundles of an earlier run.
  Engine::Files::DeleteTree(cache);
  EXPECT_EQ(LoadPig(), "");  // the server has no bundle
  Release("Sow");
  EXPECT_EQ(LoadPig(), "Sow");
  Release("Boar");
  // Only the list fails. The new bundle could be fetched, but without the list its hash is
  // unknown, so the cached Sow is used.
  Service->Fail({.Kind = Tools::OnlineService::Trouble::Status, .Count = -1, .Only = "AssetBundles"});
  EXPECT_EQ(LoadPig(), "Sow");  // by the list of the last time
  // Marks the cached list as one of version 0.0.9, after which it no longer counts.
  Engine::Files::WriteText(cache / "AssetBundles" / std::string(32, '0') / "version", "0.0.9");
  EXPECT_EQ(LoadPig(), "") << "an older game's bundles lack what this one needs";
  Service->Fail({});
  EXPECT_EQ(LoadPig(), "Boar");

  const auto hash = Engine::Hash128::Of("");
  // Variants are taken in the order of the list and spelled as there. The name with a third part
  // is no variant, and entities has none, which leaves Winter and Autumn.
  const Engine::BundleManifest several{{{"BlockTextures.Winter", hash},
                                        {"blocktextures.autumn.old", hash},
                                        {"BlockTextures.Autumn", hash},
                                        {"entities", hash}}};
  Zip(Bundles / "AssetBundles", "assetbundlemanifest.txt", several.ToString());
  EXPECT_EQ(LoadPig(), "");
  EXPECT_EQ(Variants, (std::vector<std::string>{"Winter", "Autumn"}));

  Release("Piglet");
  // The list was written for the intact file, so the hash no longer fits and the download is not
  // used.
  Engine::Files::WriteText(Bundles / "entities", "damaged on its way");
  EXPECT_EQ(LoadPig(), "");
  Zip(Bundles / "AssetBundles", "assetbundlemanifest.txt", "no list at all");
  EXPECT_EQ(LoadPig(), "");
  // From here on nothing answers at the address, and the load must still come to an end within the
  // frames that LoadPig allows.
  Service.reset();
  EXPECT_EQ(LoadPig(), "");
}

}  // namespace
}  // namespace Qel::Quarvo
