/*
 * Fills a temporary asset folder and loads from it through Resources, at once and asynchronously.
 * Assets are asked for by path without ending, and one asset may lead to another: the material and
 * the atlas both refer to the texture Art/Tiles. The tests compare pointers to show that these
 * ways end at the same shared object. The asset folder is a global setting, so the fixture points
 * it to its own files and resets it afterwards.
 */
#include "engine/assets/Resources.h"

#include "engine/assets/Bitmap.h"
#include "engine/assets/LoadAsync.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class ResourcesTest : public Testing::Offscreen {
 protected:
  ResourcesTest() {
    Files::DeleteTree(Folder);
    Paths::SetAssets(Folder);
    Put("Art/Tiles.png", Bitmap(32, 16, {255, 0, 0, 255}).EncodePng());
    Put("Art/Tiles.tex", "filter linear\nmips 2\n");
    Put("Art/Tiles.atlas", R"(<Atlas><Sprite name="57_2" rect="16 0 16 16" border="1 2 3 4"/></Atlas>)");
    Put("Art/Red.material",
        R"(<Material shader="Missing" queue="2450"><Texture name="_MainTex" asset="Art/Tiles"/></Material>)");
    Put("Data/one.dat", "1");
    Put("Data/two.dat", "2");
  }
  ~ResourcesTest() override { Paths::SetAssets({}); }

  void Put(const char* name, const std::vector<std::byte>& data) {
    // The names contain subfolders, which must exist before the file can be written.
    Files::CreateFolder((Folder / name).parent_path());
    Files::Write(Folder / name, data);
  }
  void Put(const char* name, std::string_view text) {
    Put(name, Bytes((const std::byte*)text.data(), (const std::byte*)text.data() + text.size()));
  }
  std::filesystem::path Folder = testing::TempDir() + "assets";
};

TEST_F(ResourcesTest, AssetsAreReadOnceAndFindEachOther) {
  TexturePtr tiles = Resources::Load<Texture>("Art/Tiles");
  EXPECT_EQ(tiles, Resources::Load<Texture>("Art/Tiles"));
  EXPECT_EQ(tiles->Options().Magnify, Filter::Linear);
  // A sprite is addressed by the path of its atlas followed by its own name.
  SpritePtr sprite = Resources::Load<Sprite>("Art/Tiles/57_2");
  EXPECT_EQ(sprite->Picture(), tiles);
  EXPECT_EQ(sprite->PixelRect(), (Rect{16, 0, 16, 16}));
  EXPECT_EQ(sprite->Pixels().At(3, 3), (Rgba8{255, 0, 0, 255}));
  MaterialPtr material = Resources::Load<Material>("Art/Red");
  EXPECT_EQ(material->RenderQueue(), 2450);
  EXPECT_EQ(material->MainTexture(), tiles);
  EXPECT_EQ(Resources::LoadAll<Bytes>("Data").size(), 2u);
  EXPECT_EQ(Resources::Load<Bytes>("Data/one")->size(), 1u);

  // A weak pointer sees whether the texture is gone without keeping it alive itself.
  std::weak_ptr<Texture> watched = tiles;
  Resources::ReleaseUnused();
  EXPECT_EQ(tiles, Resources::Load<Texture>("Art/Tiles")) << "still held here";
  // The sprite and the material refer to the texture too, so all three must be let go before it
  // can be released.
  tiles.reset(), sprite.reset(), material.reset();
  Resources::ReleaseUnused();
  EXPECT_TRUE(watched.expired());
}

TEST_F(ResourcesTest, MissingPicturesAreSeenAndReportedOnce) {
  // Find returns null for what is missing and logs nothing, while Load below reports it and
  // returns a picture 2 pixels wide.
  EXPECT_FALSE(Resources::Find<Texture>("Art/None"));
  {
    Testing::ExpectedLog expected("Missing picture: Art/None");
    EXPECT_EQ(Resources::Load<Texture>("Art/None")->Width(), 2);
    // The second Load of the same name must not add another line to the log.
    Resources::Load<Texture>("Art/None");
    EXPECT_EQ(expected.Count(), 1);
  }
  Testing::ExpectedLog expected("Missing file");
  // Missing bytes, unlike missing pictures, are not replaced: the result is null.
  EXPECT_FALSE(Resources::Load<Bytes>("../one"));
}

TEST_F(ResourcesTest, AssetsCanBeLoadedWhileTheGameGoesOn) {
  // The second request is made while the first is pending; both must end with the same texture,
  // not with two copies.
  Async<TexturePtr> first = Resources::LoadAsync<Texture>("Art/Tiles"),
                    second = Resources::LoadAsync<Texture>("Art/Tiles");
  Async<std::shared_ptr<Bytes>> bytes = Resources::LoadAsync<Bytes>("Data/two");
  // Even a small file is not ready in the call itself; the results arrive with the frames that run
  // turns.
  EXPECT_FALSE(first.IsDone());
  auto run = [&] {
    for (int i = 0; i < 2; ++i) App.Frames().RunFrame(FrameLoop::Extent::WithoutDrawing);
  };
  run();
  ASSERT_TRUE(first.IsDone() && second.IsDone() && bytes.IsDone());
  EXPECT_EQ(first.Result()->Width(), 32);
  EXPECT_EQ(first.Result(), second.Result());
  EXPECT_EQ(first.Result(), Resources::Load<Texture>("Art/Tiles"));
  EXPECT_TRUE(Resources::LoadAsync<Texture>("Art/Tiles").IsDone()) << "it is there already";

  Testing::ExpectedLog expected("Missing picture: Art/None");
  Async<TexturePtr> none = Resources::LoadAsync<Texture>("Art/None");
  run();
  // The asynchronous way must give the very same replacement picture as the direct one.
  EXPECT_EQ(none.Result(), Resources::Load<Texture>("Art/None"));
}

}  // namespace
}  // namespace Qel::Engine
