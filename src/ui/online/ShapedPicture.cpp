/*
 * Cuts an image to the common shape with a mask material built from the shape sprite, the image's
 * present size and its present picture; if the shape cannot be loaded, the image keeps the
 * material it has.
 */
#include "ui/online/ShapedPicture.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "render/objects/MaskMaterial.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

void ShapePicture(Engine::Image& image) {
  const auto shape = Engine::Resources::Load<Engine::Sprite>("Ui/PictureShape");
  if (shape)
    image.SetMaterial(CreateMaskMaterial(*IServiceLocator::Instance->WorldObjects(), *shape, image.Node().Size(),
                                         image.Picture().get()));
}

}  // namespace Qel::Quarvo
