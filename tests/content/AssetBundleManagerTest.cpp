#include "content/AssetBundleManager.h"

#include <gtest/gtest.h>

#include "core/jobs/ThreadProcessor.h"
#include "engine/scene/Template.h"
#include "shell/IServiceLocator.h"
#include "tests/support/Folders.h"
#include "tests/support/Offscreen.h"

namespace Qel::Quarvo {
namespace {

class AssetBundleManagerTest : public Testing::Offscreen {
 protected:
  AssetBundleManagerTest() {
    Engine::Paths::SetAssets(Testing::AssetsFolder());
    Handler = Manager.BundleLoadingFinished.Subscribe(
        [this](const BundleRequest& bundle, bool success) { Log += bundle->ToString() + (success ? " + " : " - "); });
  }
  void Run() {
    for (int i = 0; i < 200 && Manager.State() != AssetBundleManager::StateType::Ready; ++i) App.RunFrame();
  }

  struct Locator : IServiceLocator {
  } Services;
  Core::ThreadProcessor Jobs{App.Frames(), App.Routines()};
  AssetBundleManager Manager{Services};
  Engine::Subscription Handler;
  std::string Log;
};

TEST_F(AssetBundleManagerTest, RequestsAreServedInOrderAndOnce) {
  const auto skins = std::make_shared<AssetBundleVariantType>(AssetBundleType::Skins);
  const auto unknown = std::make_shared<AssetBundleVariantType>(AssetBundleType::BlockTextures, "Winter");
  for (const BundleRequest& bundle : {BundleRequest(skins), BundleRequest(unknown), BundleRequest(skins)})
    Manager.LoadBundle(bundle);
  EXPECT_FALSE(Manager.IsBundleLoaded(AssetBundleType::Skins));
  Run();
  EXPECT_EQ(Log, "root - root + skins + blocktextures.winter - skins + ");
  EXPECT_TRUE(Manager.IsBundleLoaded(AssetBundleType::Skins));
}

TEST_F(AssetBundleManagerTest, AssetsAreFoundByPathAndByName) {
  Manager.LoadBundle(AssetBundleType::Entities);
  Run();
  auto find = [&](const char* name, bool load = true) {
    return Manager.GetAssetFromBundle<Engine::Template>(AssetBundleType::Entities, name, load);
  };
  EXPECT_FALSE(find("Entities/Pig/UlbranPig", false));
  const Engine::TemplatePtr pig = find("Entities/Pig/UlbranPig");
  ASSERT_TRUE(pig);
  EXPECT_EQ(find("ulbranpig"), pig);
  EXPECT_FALSE(find("Entities/Pig/SorvelPig"));
  Manager.UnloadAllAssets(AssetBundleType::Entities);
  EXPECT_FALSE(find("UlbranPig"));
}

}  // namespace
}  // namespace Qel::Quarvo
