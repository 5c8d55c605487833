/*
 * Draws one red picture through a mask of two pixels and reads the screen back on either side. The
 * mask material is made for the image and set on it before the single Draw, so both the change to
 * the image and the drawn result can be checked.
 */
#include "render/objects/MaskMaterial.h"

#include "engine/assets/Bitmap.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "render/objects/WorldObjects.h"
#include "tests/support/Offscreen.h"

namespace Qel::Quarvo {
namespace {

using MaskMaterialTest = Testing::Offscreen;

TEST_F(MaskMaterialTest, APictureIsSeenWhereItsMaskIsOpaque) {
  Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  WorldObjects objects;
  Engine::Bitmap shape(2, 1);
  // Only the left pixel is made opaque; the right one stays as the bitmap was created.
  shape.Set(0, 0, {255, 255, 255, 255});
  const Engine::SpritePtr mask = Engine::Sprite::FromTexture(Engine::Texture::Create(shape));
  const Engine::TexturePtr red = Engine::Texture::Create(Engine::Bitmap(4, 4, {255, 0, 0, 255}));

  const Engine::ObjectRef canvas = Engine::SceneObject::Create("Canvas");
  canvas->Add<Engine::Canvas>();
  const Engine::ObjectRef picture = Engine::SceneObject::Create("Picture", canvas);
  Engine::RectNode::Of(*picture).Stretch();
  const auto image = picture->Add<Engine::RawImage>();
  image->SetTexture(red);
  // A quarter of the texture is set on purpose, so that the width of 1 below can only come from
  // CreateMaskMaterial, which gets nullptr as its sprite.
  image->Uv = {0, 0, 0.5f, 0.5f};
  image->SetMaterial(CreateMaskMaterial(objects, *mask, {480, 270}, nullptr, image.Get()));
  EXPECT_EQ(image->Uv.Width, 1) << "without a sprite it is the whole texture";

  const Engine::Bitmap shown = Draw();
  // The picture is stretched over the canvas and the mask over 480 x 270, so the halves meet at x
  // = 240: 60 lies in the opaque one, 420 in the other.
  EXPECT_EQ(shown.At(60, 135).R, 255);
  EXPECT_LT(shown.At(420, 135).R, 100);
}

}  // namespace
}  // namespace Qel::Quarvo
