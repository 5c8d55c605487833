// The bundles that come with the game, as its services will ask for them.
#include <gmock/gmock.h>

#include <algorithm>

#include "content/PackMaps.h"
#include "engine/assets/AssetBundle.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/scene/Template.h"
#include "tests/support/Folders.h"
#include "tests/support/Offscreen.h"

namespace Qel::Quarvo {
namespace {

using Engine::AssetBundle;
using testing::UnorderedElementsAre;
using BundlePtr = std::shared_ptr<AssetBundle>;

// Opens the root bundle first, since it holds the manifest with the names and hashes by which the
// tests open the others.
class BundlesTest : public Testing::Offscreen {
 protected:
  BundlesTest() {
    RegisterPackMaps();
    // The root bundle is not in its own manifest, so it is opened without a hash to check.
    const BundlePtr root = Open("AssetBundles", {});
    const auto text = root->Load<Engine::Bytes>("assetbundlemanifest");
    // The bytes need not end in a zero, so the size is passed along.
    Manifest = Engine::BundleManifest::Parse({reinterpret_cast<const char*>(text->data()), text->size()});
  }

  BundlePtr Open(const std::string& name, std::optional<Engine::Hash128> hash) {
    // Opening goes on over several frames, so frames are run, without drawing, until the result is
    // there.
    const auto bundle = AssetBundle::Open(Testing::AssetsFolder() / name, hash);
    while (!bundle.IsDone()) App.Frames().RunFrame(Engine::FrameLoop::Extent::WithoutDrawing);
    return bundle.Result();
  }
  // The name must be spelled exactly as in the manifest; an unknown one gives null.
  BundlePtr Open(const std::string& name) {
    for (const auto& bundle : Manifest.Bundles)
      if (bundle.Name == name) return Open(name, bundle.Hash);
    return nullptr;
  }
  template <class Table>
  static auto Read(AssetBundle& bundle, const char* name) {
    // A missing table gives an empty list, over which a caller's loop does nothing, so the caller
    // has to check that something was read. The rows are returned by value and outlive the object
    // made from the template.
    const auto table = bundle.Load<Engine::Template>(name);
    return table ? Engine::Instantiate(*table)->Find<Table>()->Datas : decltype(Table::Datas)();
  }

  Engine::BundleManifest Manifest;
};

TEST_F(BundlesTest, EveryBundleOfTheManifestOpens) {
  std::vector<std::string> names;
  for (const auto& bundle : Manifest.Bundles) {
    EXPECT_TRUE(Open(bundle.Name, bundle.Hash)) << bundle.Name;
    names.push_back(bundle.Name);
  }
  // The order is free but the set is exact: a bundle added to the game must be added here too.
  EXPECT_THAT(names, UnorderedElementsAre("skins", "entities", "sounds", "biomemusic", "backgroundmusic",
                                          "blocktextures.winter"));
}

TEST_F(BundlesTest, SkinsHaveTexturesAndLatePreviews) {
  const BundlePtr skins = Open("skins");
  // Sprites ask for their atlas by name while they are in use, so the supplier must be subscribed
  // before the first preview is loaded.
  const Engine::Subscription supplier = Engine::Resources::AtlasRequested.Subscribe(
      [&](const std::string& name, const auto& supply) { supply(skins->Load<Engine::SpriteAtlas>(name)); });
  std::vector<std::string> defaults;
  for (const SkinPackMapData& skin : Read<SkinPackMap>(*skins, "SkinPackMap")) {
    // Id 0 marks a default skin. The check after the loop wants one for each of the two, and so
    // also fails when the table was empty.
    if (skin.Id == 0) defaults.push_back(skin.Gender == 1 ? "boy" : "girl");
    EXPECT_TRUE(skins->Load<Engine::Texture>(skin.TexturePath)) << skin.Name;
    const Engine::SpritePtr preview = skins->Load<Engine::Sprite>(skin.SpritePath);
    EXPECT_EQ(preview->Name(), skin.Name);
    EXPECT_EQ(preview->Size(), Engine::Vec2(64, 96));
    // The picture to export is another sprite than the preview, so the two are compared by their
    // pixels.
    const Engine::SpritePtr saved = skins->Load<Engine::SpriteAtlas>("Dovrel_skin_atlas")->Find(skin.ExportSpritePath);
    EXPECT_TRUE(std::ranges::equal(saved->Pixels().Pixels(), preview->Pixels().Pixels())) << skin.Name;
  }
  EXPECT_THAT(defaults, UnorderedElementsAre("boy", "girl"));
}

TEST_F(BundlesTest, TablesKeepWhatIsWritten) {
  // Values that are easily lost in text: an ampersand, which XML must escape, and
  // 18446744073709551615, the highest number of 64 bits, which neither a signed integer nor a
  // double can hold exactly.
  BiomeMusicPackMapData track{.Id = 3, .ClipPath = "Meadow & hill", .BiomeId4 = ~uint64_t{0}, .CloneId = 512};
  const PackMapFields records[] = {track.Fields()};
  const std::string text = WritePackMap("BiomeMusicPackMap", records);
  const auto read = Engine::Instantiate(*Engine::Template::FromXml("", text))->Find<BiomeMusicPackMap>()->Datas;
  ASSERT_EQ(read.size(), 1u);
  EXPECT_EQ(read[0].ClipPath, track.ClipPath);
  EXPECT_EQ(read[0].BiomeId4, track.BiomeId4);
  // A number that is none, a field that does not exist and an element of the wrong name: each has
  // to throw instead of being skipped.
  for (const char* item : {"<Data Id=\"x\"/>", "<Data Colour=\"1\"/>", "<Track/>"}) {
    const std::string wrong = std::string("<Object><Component type=\"SoundPackMap\">") + item + "</Component></Object>";
    EXPECT_THROW(Engine::Instantiate(*Engine::Template::FromXml("", wrong)), std::runtime_error) << item;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
