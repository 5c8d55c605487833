/*
 * Keeps the first-person hand and the hand on the body in step: items, light, shields and weapon
 * poses go to both, while the camera type and a few flags decide whether the first is seen. Both
 * share one shield controller, whose changes come back through OnShieldChanged and are shown from
 * there. Init has to come before the put, attack, dig, eat and bow animations, which use the body
 * without a check.
 */
#include "input/hands/HandsController.h"

#include <utility>

#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "input/body/PlayerGo.h"
#include "input/camera/CameraController.h"
#include "items/CrossbowHelper.h"
#include "player/stats/ShieldController.h"
#include "render/items/ItemMeshBuilder.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Vec3;

void TPHandController::Init(PlayerGo& body) {
  SetModel(body.Object().Find<Engine::BodyRenderer>(true));
  for (const char* weapon : {"Bow", "Crossbow", "Arrow", "Rocket"}) {  // weapons that are part of the body's model
    const Engine::PieceRef piece = Body() ? Body()->Piece(weapon) : Engine::PieceRef();
    const Engine::MaterialPtr shared = piece ? piece.Material() : nullptr;
    // Pieces that are missing, or already in the right queue, need no copy.
    if (!shared || shared->RenderQueue() == HandItemRenderQueueTPC) continue;
    // A copy, so that others who share the material keep their render queue. SetItem sets the
    // queue of the held object only, not that of these pieces.
    const Engine::MaterialPtr own = shared->Copy();
    own->SetRenderQueue(HandItemRenderQueueTPC);
    piece.SetMaterial(own);
  }
}

BaseHandController::Grip TPHandController::GripOf(const Item& item, MeshType type) const {
  if (item.ItemId == ItemId::Shield)
    return {{0.05f, 0, -0.12f}, {0, 90, -90}, 0.9f};  // upright, with its face outwards
  switch (type) {
    case MeshType::Block:
    case MeshType::Furniture:
      return {{0, 0.05f, 0.16f}, Vec3(0), 0.28f};
    case MeshType::Tool:
      return {Vec3(0), Vec3(0), 0.75f};
    default:
      return {{0, 0.1f, 0.12f}, Vec3(0), 0.75f};
  }
}

HandsController::HandsController(IServiceLocator& container)
    : _container(container),
      _shields(std::make_unique<Quarvo::ShieldController>()),
      _first(container, *_shields),
      _third(container, *_shields) {}
HandsController::~HandsController() = default;

void HandsController::Init(PlayerGo& body, CameraController& camera, const std::string& arms) {
  _body = &body;
  _third.Init(body);
  _first.Init(camera.MainCamera(), arms);
  _subscriptions.Add<&HandsController::OnCamTypeChanged>(camera.CamTypeChanged, this);
  _subscriptions.Add<&HandsController::OnShowHandsChanged>(_container.GameSettings()->OnShowHandsChange, this);
  _subscriptions.Add<&HandsController::OnShieldChanged>(_shields->ShieldStateChanged, this);
  // The event tells only of later changes, so the present camera type is applied once by hand.
  OnCamTypeChanged(int(camera.CamType()));
}

void HandsController::OnCamTypeChanged(int type) {
  // While third person is forced, camera changes cannot bring the first-person hand back.
  _isFirstPerson = type == int(CamType::FPC) && !_isForcedThird;
  CheckVisibility();
}

void HandsController::CheckVisibility() {
  // Each condition has a source of its own, and the setters only store theirs and come here. So
  // showing the hands again does not undo invisibility, the camera type or the player's setting.
  _first.SetIsEnable(_isFirstPerson && _isShown && !_isInvisible && _container.GameSettings()->ShowHands());
}

void HandsController::SetInvisible(bool invisible) {
  _isInvisible = invisible;
  CheckVisibility();
}

void HandsController::SetIsShown(bool value) {
  _isShown = value;
  CheckVisibility();
}

void HandsController::SetCamTypeTp() {
  _isForcedThird = true;
  OnCamTypeChanged(int(CamType::TPC));
}

void HandsController::ResetCamType() {
  _isForcedThird = false;
  // Asks the camera anew, since its type may have changed while third person was forced. Without a
  // camera the hand stays hidden until the next change of type.
  if (const auto camera = CameraController::Instance()) OnCamTypeChanged(int(camera->CamType()));
}

void HandsController::SetItem(const std::shared_ptr<Item>& item) {
  _item = item;
  _first.SetItem(item);
  _third.SetItem(item);
  // The old shield goes before the new item is tried, so an item that is no shield leaves the
  // right hand without one.
  _shields->UnequipShield(ShieldType::ShieldRight);
  _shields->TryEquipShield(ShieldType::ShieldRight, item);
  // Shows a crossbow that is already loaded as drawn, and clears the drawn state that the item
  // before may have left.
  ShowLoadedCrossbow();
}

void HandsController::UpdateLight() {
  if (!_body) return;
  _first.SetCellLight(_body->CellLight());
  _third.SetCellLight(_body->CellLight());
  _first.SetDye(_body->AdditionalColor());
  // The exchange stores the new level and gives back the old one, so both hands are set only on a
  // change: 120 after 120 returns here, 130 goes on. The calls above are not bound to it, because
  // cell light and dye can change while the level stays.
  if (std::exchange(_light, _body->LastLightLevel()) == _body->LastLightLevel()) return;
  _first.SetLight(uint8_t(_light));
  _third.SetLight(uint8_t(_light));
}

void HandsController::ShowShieldLeft(bool show) {
  _first.ShowShield(show);
  if (_body) _body->ShowShield(show);
}

void HandsController::OnShieldChanged(ShieldType, ShieldState from, ShieldState to) {
  const auto* creature = _body ? dynamic_cast<const LivingCreature*>(_body->Entity()) : nullptr;
  // Only a shield that comes or goes counts. A change with Unequiped on neither side does not call
  // ActivateShield, so raising a shield does not set off another raise.
  const bool hasChanged = from == ShieldState::Unequiped || to == ShieldState::Unequiped;
  if (hasChanged && creature && creature->IsSneaking() && !creature->Vehicle())
    _shields->ActivateShield();  // who crouches raises a new shield, and the other one when the first has broken
  ShowShieldLeft(_shields->IsEquiped(ShieldType::ShieldLeft));
  RaiseShields();
}

// Both sides are sent with their present state each time, so a repeated call does no harm and also
// lowers what is no longer activated.
void HandsController::RaiseShields() {
  const bool left = _shields->IsActivated(ShieldType::ShieldLeft);
  const bool right = _shields->IsActivated(ShieldType::ShieldRight);
  _first.Arms().RaiseShield(left, right);
  _third.Arms().RaiseShield(left, right);
}

// --- Poses

void HandsController::SetPose(int state) {
  const auto pose = MoveAnimState(state);  // the first-person hand has no walking pose
  const bool isOnFoot = pose == MoveAnimState::Walk || pose == MoveAnimState::Run || pose == MoveAnimState::Sneak;
  const bool isHolding = pose == MoveAnimState::InBoatIdle && _item;  // in a boat without rowing he shows the held item
  // In a boat without an item the boat pose stays; with one, the arms take Idle. Walk, Run and
  // Sneak become Idle too, and other states pass unchanged.
  _first.Arms().SetPose(isOnFoot || isHolding ? int(MoveAnimState::Idle) : state);
  // Rests on the order of MoveAnimState: the states after InBoatIdle, up to and including
  // InBoatRun, are rowing.
  const bool isRowing = state > int(MoveAnimState::InBoatIdle) && state <= int(MoveAnimState::InBoatRun);
  // The item is hidden when rowing begins and shown when it ends; frames between change nothing.
  if (std::exchange(_isRowing, isRowing) == isRowing) return;
  _first.SetItemVisibility(!isRowing);
  _third.SetItemVisibility(!isRowing);
}

void HandsController::PlayPutAnimation() {
  _first.Arms().PlayPut();
  _body->PlayPutAnimation();
}
void HandsController::PlayAttackAnimation() {
  _first.Arms().PlayAttack();
  _body->PlayAttackAnimation();
}
void HandsController::PlayDigAnimation(bool on) {
  _first.Arms().PlayDig(on);
  _body->PlayDigAnimation(on);
}
void HandsController::PlayEatAnimation(bool on) {
  _first.Arms().PlayEat(on);
  _body->PlayEatAnimation(on);
}

void HandsController::PlayBowShootAnimation(bool shooting, float charge) {
  _first.Arms().PlayBow(shooting, charge);
  // The left shield is out of sight while the bow is drawn, and comes back afterwards if it is
  // still equipped.
  _first.ShowShield(!shooting && _shields->IsEquiped(ShieldType::ShieldLeft));
  _body->EnableBow(shooting, charge, _shields->IsEquiped(ShieldType::ShieldLeft), _shields->IsAnyShieldActivated());
  // Has to follow EnableBow, to set each arm right again.
  RaiseShields();  // the body takes any raised shield for the left one
  const ItemId arrow = shooting ? ItemId::Arrow : ItemId::Void;
  // ShowDrawn may be told of an arrow whatever is held: ShowPieces shows it only with a bow or
  // crossbow in hand.
  _first.ShowDrawn(shooting, arrow);
  _third.ShowDrawn(shooting, arrow);
}

void HandsController::PlayTridentShootAnimation(bool on) {
  _first.Arms().PlayTrident(on, 1);
  _third.Arms().PlayTrident(on, 1);
}

void HandsController::ShowLoadedCrossbow() {
  // Not arming, at full charge: whether the crossbow is shown drawn then depends on the projectile
  // alone.
  PlayCrossbowShootAnimation(false, false, 1, CrossbowHelper::GetProjectile(_item));
}

void HandsController::PlayCrossbowShootAnimation(bool arming, bool, float charge,
                                                 const std::shared_ptr<Item>& projectile) {
  for (BaseHandController* hand :
       {static_cast<BaseHandController*>(&_first), static_cast<BaseHandController*>(&_third)}) {
    hand->CanShowChargeAnim = arming;
    // Drawn while it is being armed and for as long as a projectile is loaded. Arming without one
    // shows the crossbow with nothing on it; with neither, the hand goes back to the held object.
    hand->Arms().PlayCrossbow(arming || projectile, charge);
    hand->ShowDrawn(arming || projectile, projectile ? projectile->ItemId : ItemId::Void);
  }
  // Arming hides the left shield in both views; a loaded crossbow leaves it visible.
  ShowShieldLeft(!arming && _shields->IsEquiped(ShieldType::ShieldLeft));
}

}  // namespace Qel::Quarvo
