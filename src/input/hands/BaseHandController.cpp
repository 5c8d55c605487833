/*
 * Shows what a hand holds, either as a mesh on an object of its own below the model's holder or as
 * weapon pieces of the model itself. SetModel makes that object and has to come first, since
 * SetItem without it returns and remembers nothing. SetItem then sets mesh, size, materials and
 * flame, while ShowPieces settles which of the two forms is seen. Whatever changes the item, its
 * visibility or the drawn state ends in ShowPieces.
 */
#include "input/hands/BaseHandController.h"

#include <algorithm>

#include "blocks/Block.h"
#include "engine/anim/Animator.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "items/Item.h"
#include "render/items/ItemMeshBuilder.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

Engine::MaterialPtr BlockMaterial(const WorldObjects& objects, bool isTransparent) {
  auto material =
      Engine::Material::Create(isTransparent ? ShaderBox::ItemBlockTransparent : ShaderBox::ItemBlockOpaque);
  material->SetMainTexture(objects.BlockTextureMaterialsCurrent()->BlockTexture);
  return material;
}

}  // namespace

void BaseHandController::SetModel(Engine::Ref<Engine::BodyRenderer> body) {
  _body = body;
  // A null body is remembered, but the arms, holder and held object stay as they were.
  if (!body) return;
  const Engine::Ref<Engine::Animator> animator = body->Object().Find<Engine::Animator>();
  if (animator) animator->AnimateOffScreen = true;  // the held item follows the bones, also while the body is unseen
  _arms = PlayerArms(animator);
  _holder = body->Object().Child("HandHolderR");
  const Engine::ObjectRef held = Engine::SceneObject::Create("HeldItem", _holder);
  held->Layer = body->Object().Layer;
  _held = held->Add<Engine::MeshRenderer>();
  _flame.SetHand(held);
  ShowPieces();
}

void BaseHandController::SetItem(const std::shared_ptr<Item>& item) {
  // The same stack again changes nothing. Null is not stopped here, so an empty hand is cleared on
  // each call.
  if (!_held || (item && _item == item)) return;
  _item = item;
  ItemMeshBuilder* builder = _container.ItemMeshBuilder();
  const ItemMesh mesh = builder ? builder->GetMesh(item.get()) : ItemMesh();
  // A mesh is taken to mean that there is an item: GripOf gets it without a check.
  if (mesh.Mesh) {
    const Grip grip = GripOf(*item, mesh.Type);
    const Vec3 size = mesh.Mesh->LocalBounds().Size();
    // The grip's scale, unless the longest side would then exceed Longest. With 0.75 and 1.1, a
    // mesh 1 block long keeps 0.75 and one of 2 blocks gets 0.55. The 0.01 keeps an empty mesh
    // from dividing by zero.
    const float scale = std::min(grip.Scale, grip.Longest / std::max({size.x, size.y, size.z, 0.01f}));
    _held->Pose().SetLocal(grip.Place, Engine::FromEuler(grip.Turn), Vec3(scale));
  }
  std::vector<Engine::MaterialPtr> materials;
  if (mesh.Type == MeshType::Block)
    materials.push_back(BlockMaterial(*_container.WorldObjects(), item->BlockDataBlock().IsTransparent()));
  // Copies, because the render queue set below would otherwise change for everything that shares
  // the material. A null entry stays in the list, so the others keep their index.
  for (const Engine::MaterialPtr& shared : mesh.Materials) {
    materials.push_back(shared ? shared->Copy() : nullptr);
  }
  for (const Engine::MaterialPtr& own : materials)
    if (own) own->SetRenderQueue(CurItemRenderQueue());
  _held->SetMaterials(std::move(materials));
  _held->SetMesh(mesh.Mesh);
  ShowPieces();
  if (item && item->ItemId == ItemId::Torch)
    _flame.ShowParticle(ParticleType::TorchInHand);
  else if (item && item->ItemId == ItemId::Redstone_Torch_active)
    _flame.ShowParticle(ParticleType::TorchElectriumInHand);
  else
    _flame.HideActiveParticle();
}

void BaseHandController::SetItemVisibility(bool visible) {
  _isItemVisible = visible;
  ShowPieces();
}

void BaseHandController::ShowDrawn(bool isDrawn, KitloCore::ItemId ammunition) {
  if (_isDrawn == isDrawn && _ammunition == ammunition) return;
  _isDrawn = isDrawn;
  _ammunition = ammunition;
  ShowPieces();
}

// A drawn bow or crossbow takes the place of the held object. A drawn crossbow with a rocket shows
// the pieces Crossbow and Rocket and hides Bow, Arrow and the held object. With any other item in
// hand, _isDrawn has no effect.
void BaseHandController::ShowPieces() {
  const WeaponType weapon = _item ? _item->ItemProperties.Weapon.WeaponType : WeaponType::None;
  const bool isBow = _isDrawn && weapon == WeaponType::Bow, isCrossbow = _isDrawn && weapon == WeaponType::Crossbow;
  auto show = [this](const char* piece, bool on) {
    // A model without the piece is passed over.
    if (const Engine::PieceRef part = _body ? _body->Piece(piece) : Engine::PieceRef()) part.SetShown(on);
  };
  show("Bow", isBow && _isItemVisible);
  show("Crossbow", isCrossbow && _isItemVisible);
  show("Arrow", (isBow || isCrossbow) && _ammunition == ItemId::Arrow && _isItemVisible);
  show("Rocket", isCrossbow && _ammunition == ItemId::Rocket && _isItemVisible);
  if (_held) _held->Object().SetActive(_item && _isItemVisible && !isBow && !isCrossbow);
}

void BaseHandController::SetLight(uint8_t light) {
  if (_held) _held->SetTint({light, light, light, 255});
}

void BaseHandController::SetCellLight(Engine::Vec2 light) {
  const Engine::Vec4 custom(light, 0, 0);
  if (!_held || _held->Properties().Custom == custom) return;
  // The whole block is read and written back, so that the tint in it is kept.
  Engine::PropertyBlock block = _held->Properties();
  block.Custom = custom;
  _held->SetProperties(block);
}

void BaseHandController::SetOpacity(float opacity) {
  if (_body) _body->SetOpacity(opacity);
  if (!_held || _held->Properties().Tint.A == opacity) return;
  Engine::PropertyBlock block = _held->Properties();
  block.Tint.A = opacity;
  _held->SetProperties(block);
}

Vec3 BaseHandController::HandItemPos() const { return _holder ? _holder->Pose.Position() : Vec3(0); }

Vec3 BaseHandController::FishingRodPos() const {
  // Named with its class to get past the override: in FPHandController that one already goes
  // through AsSeen, and its FishingRodPos would convert the place a second time.
  if (!_held || !_held->Mesh()) return BaseHandController::HandItemPos();
  const Engine::Bounds rod = _held->Mesh()->LocalBounds();  // the tip is at the top and front of its mesh
  return _held->Pose().TransformPoint({rod.Center().x, rod.Max.y, rod.Max.z});
}

}  // namespace Qel::Quarvo
