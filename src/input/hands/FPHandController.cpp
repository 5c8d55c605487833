/*
 * Draws the first-person arms with a second camera that hangs below the main one and sees only the
 * Hand layer. Init builds that camera and the model, then hands the model to the base class, which
 * hangs the held item on it. Places from the base class are right for the hand camera only, so
 * AsSeen converts them for the main camera's lens.
 */
#include "input/hands/FPHandController.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "input/camera/CamType.h"
#include "items/Item.h"
#include "render/items/ItemMeshBuilder.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float FIELD_OF_VIEW = 45;  // narrow and from afar, or a sleeve would fill the corner
constexpr float SWAY = 2;            // factor for the sway, since the hand is drawn far from its camera
constexpr uint8_t DARKEST = 89;
constexpr float SHAPE = 16.0f / 9;  // a narrower picture shows as much, but smaller

}  // namespace

FPHandController::~FPHandController() {
  // The hand camera and the arms hang below this object and go with it; it hangs below the main
  // camera and would otherwise stay there.
  if (_root) Engine::Destroy(_root);
}

void FPHandController::Init(Engine::Ref<Engine::Camera> camera, const std::string& arms) {
  constexpr auto LAYER = uint8_t(LayerType::Hand);
  _main = camera;
  _root = Engine::SceneObject::Create("Hands", Engine::ObjectRef(&camera->Object()));
  _root->Pose.SetLocal(Vec3(0), Engine::NO_ROTATION);
  _camera = _root->Add<Engine::Camera>();
  // Drawn after the main camera. Only depth is cleared, so the world's picture stays and no wall
  // can cover the arms.
  _camera->Order = camera->Order + 1;
  _camera->Clear = Engine::ClearMode::DepthOnly;
  _camera->LayerMask = 1u << LAYER;
  _camera->FieldOfView = FIELD_OF_VIEW;
  _camera->Near = 0.02f;
  _camera->Far = 10;
  if (const auto model = Engine::Resources::Load<Engine::Template>(arms)) {
    _model = Engine::Instantiate(*model, _root);
    // The rest position from the template, to which SetSway adds.
    _place = _model->Pose.LocalPosition();
    // Has to come before SetModel, which copies the body's layer to the held object; with another
    // layer the hand camera would not draw the item.
    Engine::SetLayer(_model, LAYER);
    const Engine::Ref<Engine::BodyRenderer> renderer = _model->Find<Engine::BodyRenderer>(true);
    if (renderer) renderer->SetRenderQueue(HandItemRenderQueueFPC);
    SetModel(renderer);
  }
}

void FPHandController::SetIsEnable(bool value) {
  _isEnabled = value;
  if (_root) _root->SetActive(value);
}

void FPHandController::SetArmorMaterial(Engine::MaterialPtr material) {
  const Engine::PieceRef sleeves = Body() ? Body()->Piece("Sleeves") : Engine::PieceRef();
  if (!sleeves) return;
  sleeves.SetShown(material != nullptr);
  if (material) sleeves.SetMaterial(std::move(material));
}

void FPHandController::ShowShield(bool show) {
  if (const Engine::PieceRef shield = Body() ? Body()->Piece("Shield") : Engine::PieceRef()) shield.SetShown(show);
}

void FPHandController::SetSkin(Engine::TexturePtr skin) {
  if (Body()) Body()->Piece().SetTexture(std::move(skin));
}

void FPHandController::SetSway(Vec3 sway) {
  // Counted from the rest position each time, so sways do not add up.
  if (_model) _model->Pose.SetLocalPosition(_place + sway * SWAY);
}

// The hand is never quite dark: by night, too, the player sees what he holds.
void FPHandController::SetLight(uint8_t light) {
  // A light of 20 becomes 89, which is a grey of 0.35. The held item and the arms get the same
  // value.
  light = std::max(light, DARKEST);
  BaseHandController::SetLight(light);
  const float grey = float(light) / 255;
  if (Body()) Body()->Piece().SetMainColor({grey, grey, grey, 1});
}

void FPHandController::SetDye(Engine::Color dye) {
  if (Body() && Body()->Piece().Color() != dye) Body()->Piece().SetColor(dye);
}

// The item's id goes before its mesh type, so the things named first keep their own grip whatever
// mesh they have.
BaseHandController::Grip FPHandController::GripOf(const Item& item, MeshType type) const {
  constexpr float LONGEST = 0.5f;  // blocks
  switch (item.ItemId) {
    case ItemId::Bow:
      return {{0, 0.06f, 0.04f}, {0, 80, 10}, 0.65f};
    case ItemId::Crossbow:
      return {{0, 0.08f, 0.1f}, {75, 0, 0}, 0.8f};
    case ItemId::Fishing_Rod:
      return {{0, -0.08f, 0}, {30, 0, 0}, 0.6f};
    case ItemId::Shield:
      return {{0, -0.1f, 0.1f}, {0, 20, 0}, 0.5f};
    case ItemId::Torch:
    case ItemId::Redstone_Torch_active:
    case ItemId::Redstone_Torch_inactive:
      return {{0, 0.1f, 0.04f}, {0, 210, 35}, 0.7f};
    case ItemId::Trident:
      return {{0, 0.1f, 0.06f}, {0, 80, 20}, 0.52f};
    default:
      break;
  }
  switch (type) {
    case MeshType::Block:
    case MeshType::Furniture:
      // With LONGEST, a mesh 1 block long keeps the scale 0.25, and one of 4 blocks gets 0.5 / 4 =
      // 0.125.
      return {{0, 0.14f, 0.06f}, {-8, 0, 0}, 0.25f, LONGEST};
    case MeshType::Tool:
      return {{0.03f, 0.05f, 0.05f}, {0, 30, 10}, 0.6f};
    default:
      return {{-0.05f, 0.06f, 0}, {0, 210, 0}, 0.55f, LONGEST};
  }
}

void FPHandController::FitPicture() {
  if (!_camera) return;
  const Engine::Rect picture = _main->PixelRect();
  // At 1920 x 1080 the height is 1. At 1024 x 768 it is 1.333 / 1.778 = 0.75, so the arms fill
  // three quarters of the height. A wider picture stays at 1.
  _camera->Viewport.Height = std::min(1.0f, picture.Width / picture.Height / SHAPE);
}

// The place where the main camera shows the same point of the picture: the two cameras have lenses of their own.
Vec3 FPHandController::AsSeen(Vec3 place) const {
  if (!_main || !_camera) return place;
  // Through the hand camera to pixels, then to a share of the main picture, then back into the
  // world through the main camera at the same depth. In a picture 1920 wide that starts at 0,
  // pixel 480 becomes 0.25.
  const Vec3 seen = _camera->WorldToScreen(place);
  const Engine::Rect picture = _main->PixelRect();
  return _main->ViewportToWorld({(seen.x - picture.X) / picture.Width, (seen.y - picture.Y) / picture.Height, seen.z});
}

}  // namespace Qel::Quarvo
