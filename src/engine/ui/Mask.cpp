/*
 * Gives a node a material that cuts what is drawn with it to the picture of the Image on the same
 * object. The mask is entered at its node only while it is enabled.
 */
#include "engine/ui/Mask.h"

#include <algorithm>

#include "engine/gfx/Material.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/text/Font.h"
#include "engine/ui/Image.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {
namespace {

const KeywordId CUT = Keyword("CUT");
const PropertyId CUT_PICTURE = Property("_CutTex"), CUT_PLACE = Property("_CutPlace"), CUT_UV = Property("_CutUv");

}  // namespace

void Mask::OnEnable() { UiAccess::SetMask(RectNode::Of(Object()), this); }
void Mask::OnDisable() {
  if (const Ref<RectNode> node = Object().Find<RectNode>()) UiAccess::SetMask(*node, nullptr);
}

MaterialPtr Mask::Look(const RectNode& node) {
  const Ref<Image> image = Object().Find<Image>();
  const SpritePtr sprite = image ? image->Picture() : SpritePtr();
  if (!sprite) return {};
  // Made at the first need and kept. The values below are set in every call, since node and
  // picture may change.
  if (!_look) {
    _look = Material::Create("Ui");
    _look->SetKeyword(CUT, true);
  }
  const Rect place = node.PixelRect(), uv = sprite->Uv();
  _look->Set(CUT_PICTURE, sprite->Picture());
  // The size goes in as its reciprocal, 200 by 50 as 0.005 and 0.02. A flat node counts as 1
  // pixel, against a division by zero.
  _look->Set(CUT_PLACE, Vec4(place.X, place.Y, 1 / std::max(place.Width, 1.0f), 1 / std::max(place.Height, 1.0f)));
  _look->Set(CUT_UV, Vec4(uv.X, uv.Y, uv.Width, uv.Height));
  return _look;
}

bool Mask::SetField(std::string_view name, std::string_view value) {
  if (name != "showsPicture") return false;
  ShowsPicture = Fields::Flag(value);
  return true;
}

}  // namespace Qel::Engine
