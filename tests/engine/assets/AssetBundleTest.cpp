/*
 * Packs a small zip archive on disk and checks what AssetBundle makes of it: names, types,
 * sharing, unloading and refusal of unfit files. The fixture writes the archive anew for each test
 * and keeps its hash, and WaitFor turns the frames that asynchronous opening and loading need.
 * Sprites that arrive before their atlas are followed through the two events of Resources. The
 * text form of BundleManifest is tested without an archive.
 */
#include "engine/assets/AssetBundle.h"

#include <gmock/gmock.h>
#include <zip.h>

#include "engine/assets/Bitmap.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/scene/Template.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

using testing::ElementsAre;
using BundlePtr = std::shared_ptr<AssetBundle>;

class AssetBundleTest : public Testing::Offscreen {
 protected:
  AssetBundleTest() {
    // ZIP_CREATE would open an archive left by an earlier test, and adding names it already holds
    // would fail.
    Files::DeleteTree(File);
    zip_t* archive = zip_open(File.c_str(), ZIP_CREATE, nullptr);
    auto add = [&](const char* name, const void* data, size_t size) {
      // libzip does not copy the buffer and reads it only in zip_close, so the data must live
      // until then; picture and the literals do.
      const auto index = uint64_t(zip_file_add(archive, name, zip_source_buffer(archive, data, size, 0), 0));
      zip_set_file_compression(archive, index, ZIP_CM_STORE, 0);
    };
    auto addText = [&](const char* name, std::string_view text) { add(name, text.data(), text.size()); };
    const std::vector<std::byte> picture = Bitmap(32, 16, {255, 0, 0, 255}).EncodePng();
    addText("PackMap.xml", R"(<Object name="Pack"><Object name="First"/></Object>)");
    addText("Faces.atlas",
            R"(<Atlas><Sprite name="Anna" rect="16 0 16 16"/><Sprite name="Ben" rect="0 0 8 8"/></Atlas>)");
    add("Faces.png", picture.data(), picture.size());
    addText("Preview0.sprite", R"(<Sprite atlas="Faces" name="Anna"/>)");
    addText("Skins/Anna.tex", "wrap repeat");
    add("Skins/Anna.png", picture.data(), picture.size());
    addText("notes", "none");
    EXPECT_EQ(zip_close(archive), 0);
    // The hash covers the finished file, so it can only be taken after zip_close has written it.
    std::optional<Bytes> content = Files::Read(File);
    Expected = Hash128::Of(*content);
  }

  template <class T>
  T WaitFor(const Async<T>& async) {
    // The limit of 100 frames keeps a load that never finishes from hanging the test.
    for (int i = 0; i < 100 && !async.IsDone(); ++i) App.Frames().RunFrame(FrameLoop::Extent::WithoutDrawing);
    return async.Result();
  }

  const std::filesystem::path File = testing::TempDir() + "bundle";
  Hash128 Expected;
};

TEST_F(AssetBundleTest, HoldsAssetsOfAllTypesUnderTheirOwnNames) {
  const BundlePtr bundle = WaitFor(AssetBundle::Open(File, Expected));
  ASSERT_TRUE(bundle);
  // Paths come without their endings and in the order of packing; the .atlas and .png of Faces,
  // like the .tex and .png of Skins/Anna, share one entry.
  EXPECT_THAT(bundle->Paths(), ElementsAre("PackMap", "Faces", "Preview0", "Skins/Anna", "notes"));
  EXPECT_EQ(Instantiate(*bundle->Load<Template>("PackMap"))->Child("First")->Name, "First");
  const TexturePtr skin = bundle->Load<Texture>("Skins/Anna");
  EXPECT_EQ(skin->Options().Edges, Wrap::Repeat);
  EXPECT_EQ(skin, bundle->Load("Skins/Anna").As<Texture>()) << "read once";
  EXPECT_EQ(bundle->Load("notes").As<Bytes>()->size(), 4u);
  EXPECT_THROW(bundle->Load("notes").As<Texture>(), std::bad_cast);
  // Anna is a sprite inside Faces and no entry of its own, so the bare name finds nothing.
  EXPECT_FALSE(bundle->Load("Anna"));
  EXPECT_FALSE(Resources::Find<Texture>("Skins/Anna")) << "bundles keep to themselves";

  // Both ways of loading must give the same list: the atlas first, then its sprites in the order
  // of the XML.
  for (const std::vector<AssetPtr>& all :
       {WaitFor(bundle->LoadWithSubAssetsAsync("Faces")), bundle->LoadWithSubAssets("Faces")}) {
    ASSERT_EQ(all.size(), 3u);
    EXPECT_EQ(all[0].As<SpriteAtlas>()->All().size(), 2u);
    EXPECT_EQ(all[2].Name, "Ben");
    EXPECT_EQ(all[2].As<Sprite>()->Pixels().Width(), 8);
  }
  bundle->Unload(true);
  EXPECT_FALSE(bundle->Load("Skins/Anna"));
  EXPECT_EQ(skin->Width(), 32) << "whoever holds an asset keeps it";
}

TEST_F(AssetBundleTest, LateSpritesAskForTheirAtlas) {
  const BundlePtr bundle = WaitFor(AssetBundle::Open(File));
  std::vector<std::string> requested, registered;
  Resources::SupplyAtlas supply;
  // The handler only keeps the supply function, which leaves the sprite without its atlas until
  // the test calls it below. The Subscription must be held, since its end detaches the handler.
  const Subscription first = Resources::AtlasRequested.Subscribe([&](const std::string& name, const auto& give) {
    requested.push_back(name);
    supply = give;
  });
  const Subscription second =
      Resources::AtlasRegistered.Subscribe([&](const SpriteAtlasPtr& atlas) { registered.push_back(atlas->Name()); });
  const SpritePtr anna = bundle->Load<Sprite>("Preview0");
  // The sprite is there and knows its name while the atlas is still awaited.
  EXPECT_EQ(anna->Name(), "Anna");
  EXPECT_THAT(requested, ElementsAre("Faces"));
  EXPECT_THAT(registered, ElementsAre());
  supply(bundle->Load<SpriteAtlas>("Faces"));
  EXPECT_THAT(registered, ElementsAre("Faces"));
  EXPECT_EQ(anna->PixelRect(), (Rect{16, 0, 16, 16}));
}

TEST_F(AssetBundleTest, OnlyWholeFilesOfTheExpectedVersionOpen) {
  EXPECT_FALSE(WaitFor(AssetBundle::Open(File, Hash128())));
  EXPECT_FALSE(WaitFor(AssetBundle::Open(File.string() + "2")));
  Bytes half = *Files::Read(File);
  // A zip file has its directory at the end, so the first half alone cannot be opened.
  half.resize(half.size() / 2);
  Files::Write(File, half);
  // Made after the two refusals above, so the one line counted belongs to the cut file.
  Testing::ExpectedLog expected("Asset bundle");
  EXPECT_FALSE(WaitFor(AssetBundle::Open(File)));
  EXPECT_EQ(expected.Count(), 1);
}

TEST(BundleManifestTest, NamesBundlesWithTheirHashes) {
  const BundleManifest manifest{{{"skins", Hash128::Of("abc")}, {"blocktextures.winter", {}}}};
  EXPECT_EQ(manifest.ToString(),
            "skins ba7816bf8f01cfea414140de5dae2223\n"
            "blocktextures.winter 00000000000000000000000000000000\n");
  EXPECT_EQ(BundleManifest::Parse(manifest.ToString()).Bundles, manifest.Bundles);
  // In turn: no hash, too few digits, and the right length of 32 with a last digit that is not
  // hexadecimal.
  for (const char* damaged : {"skins", "skins ba7816", "skins ba7816bf8f01cfea414140de5dae222g"})
    EXPECT_THROW(BundleManifest::Parse(damaged), std::runtime_error) << damaged;
}

}  // namespace
}  // namespace Qel::Engine
