/*
 * Makes a material that shows one picture in the shape of another, by copying the shared mask
 * material and telling the copy which areas of both textures to use and how large the image is.
 */
#include "render/objects/MaskMaterial.h"

#include "engine/gfx/Material.h"
#include "engine/gfx/Sprite.h"
#include "engine/ui/Image.h"
#include "render/objects/WorldObjects.h"

namespace Qel::Quarvo {

namespace {

const Engine::PropertyId MAIN_UV = Engine::Property("_MainTexUV"), MASK = Engine::Property("_MaskTex"),
                         MASK_UV = Engine::Property("_MaskTexUV"), AREA_SIZE = Engine::Property("_AreaSize");

// From corner and size to two opposite corners: X 0.25 with Width 0.5 gives 0.25 and 0.75.
Engine::Vec4 Corners(const Engine::Rect& part) {
  return {part.X, part.Y, part.X + part.Width, part.Y + part.Height};
}

}  // namespace

Engine::MaterialPtr CreateMaskMaterial(WorldObjects& objects, const Engine::Sprite& mask, Engine::Vec2 size,
                                       const Engine::Sprite* main, Engine::RawImage* rawImage) {
  objects.ChangeUIMaterials();
  // The values below differ from image to image; set on the shared material, they would reach all
  // its users.
  const Engine::MaterialPtr material = objects.Shaders().MaskUIMaterial->Copy();
  const Engine::Rect shown = main ? main->Uv() : Engine::Rect{0, 0, 1, 1};
  if (rawImage) rawImage->Uv = shown;
  material->Set(MAIN_UV, Corners(shown));
  material->Set(MASK, mask.Picture());
  material->Set(MASK_UV, Corners(mask.Uv()));
  material->Set(AREA_SIZE, Engine::Vec4(size, 0, 0));
  return material;
}

}  // namespace Qel::Quarvo
