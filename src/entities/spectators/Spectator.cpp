/*
 * Mirrors a remote player: messages set his looks and his newest place, OnUpdate plays the step
 * between the last two places, and OnTick decides from the camera whether he is seen. _netPosition
 * and _netPrevPosition hold the step being played, and Place carries each point of it to the
 * entity, its movement controller and its column. Park is the resting state before the first
 * place, in another dimension and after death; the next place ends it with a jump. Name, held item
 * and the four armour pieces stay in _data, so that Init can show what came before it.
 */
#include "entities/spectators/Spectator.h"

#include <algorithm>
#include <any>
#include <cmath>
#include <utility>

#include "core/tasks/Task.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/drops/ItemHelper.h"
#include "entities/movement/MovementController.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "helpers/values/Constants.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/body/SpectatorGO.h"
#include "items/ItemSet.h"
#include "kitlo/messages/PlayerMessages.h"
#include "player/stats/Armor.h"
#include "player/stats/ShieldController.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::ArmorType;
using KitloCore::MinigameItem;

namespace {

// Where he is put while parked. Both network places take this value too, so OnUpdate finds no step
// to play.
constexpr Vec3 NOWHERE(0, -1, 0);
// A step of 22 blocks gives 484 and is glided; one of 23 gives 529 and is jumped.
constexpr float JUMP = 500;                 // blocks, squared: nobody walks that far between two messages
constexpr float STEP = 0.01f;               // blocks, squared: a shorter step is not worth playing back
constexpr float LONGEST_STEP = 1;           // s
constexpr int DIAMOND_TOUGHNESS = 2;        // of each piece
constexpr float AROUND = 0.5f, HEIGHT = 2;  // blocks: of the body, from its middle and its soles

// Null for a type without a field here. Init passes just the four that have one and need not
// check; other callers must.
std::optional<MinigameItem>* PlaceOf(SpectatorData& data, ArmorType type) {
  switch (type) {
    case ArmorType::Helmet:
      return &data.Helmet;
    case ArmorType::Chestplate:
      return &data.Chestplate;
    case ArmorType::Leggings:
      return &data.Leggings;
    case ArmorType::Boots:
      return &data.Boots;
    default:
      return nullptr;
  }
}

// Air means an empty place, so it becomes no item at all and callers test one thing only.
std::optional<MinigameItem> Existing(const MinigameItem& item) {
  return item.ItemId == ItemId::Air ? std::nullopt : std::optional(item);
}

}  // namespace

Spectator::Spectator(IServiceLocator& container, EntityId id) : Entity(container, id) {}
Spectator::~Spectator() = default;

// Null both without a view and with a view of another class, so callers check it each time.
SpectatorGO* Spectator::Body() const { return dynamic_cast<SpectatorGO*>(View()); }
TPHandController* Spectator::Hand() const { return Body() ? &Body()->TPHandController() : nullptr; }

Engine::ObjectRef Spectator::Head() const { return Body() ? Body()->Head() : Engine::ObjectRef(); }

// --- Life

void Spectator::Init(Quarvo::Chunk*, const EntityData& data, bool loaded, bool manualContinuation) {
  // The base gets a copy with this entity's own id, no chunk and NOWHERE as its place. The place
  // in the given record is not used: the first movement message decides where he stands.
  EntityData record = data;
  record.Id = Id();
  record.Pos = ToV3i(NOWHERE);
  Entity::Init(nullptr, record, loaded, manualContinuation);
  // The first entry must hold exactly an int64_t, or any_cast throws std::bad_any_cast.
  if (!data.CustomData.empty()) UserId = std::any_cast<int64_t>(data.CustomData.front());
  EventManager& events = *_container.EventManager();
  _columns.Add<&Spectator::OnChunkRendered>(events.ChunkRendered, this);
  _columns.Add<&Spectator::OnChunkDisposed>(events.ChunkDisposed, this);
  _container.EntityLifeCycleSystem()->AddEntity(*this);
  // The sums start at zero along with a new, empty _armor, and the delegate is bound before the
  // PutOn calls below, so that each piece put on there is counted.
  _armorDefense = _armorToughness = 0;
  _armor = std::make_unique<Quarvo::Armor>();
  _armor->OnArmorEquip.Add(
      Engine::Delegate<const ItemPtr&, const ItemPtr&, bool, bool>::Bind<&Spectator::OnArmorEquip>(this));
  Park();
  _initialized = true;
  // With `first` set the view is told its state even if it already reports the same one.
  SetMeshRendererVisibility(_canBeVisible, View(), true);
  if (SpectatorGO* body = Body()) body->SetNickName(_data.NickName, _data.Team);
  ShowItemInHand();
  for (ArmorType type : {ArmorType::Helmet, ArmorType::Chestplate, ArmorType::Leggings, ArmorType::Boots})
    PutOn(*PlaceOf(_data, type), type);
}

// The column is left first, so that its list keeps no pointer to him. Disposed is raised before
// the base is disposed of, while UserId still holds; OnPutToPool sets it to 0.
void Spectator::Dispose() {
  LeaveColumn();
  _columns.Clear();
  Disposed.Raise(UserId);
  Entity::Dispose();
}

// Resets what the next user of this object must not inherit, the listeners included. The armour
// sums are left to Init, which zeroes them.
void Spectator::OnPutToPool() {
  Entity::OnPutToPool();
  _columns.Clear();
  _armor = nullptr;
  _data = {};
  _initialized = _isDead = _canBeVisible = _isAroundCamera = _netPositionInited = false;
  _netPosition = _netPrevPosition = NOWHERE;
  _chunkPosition = Vector2i::Undefined;
  UserId = 0;
  PlayerCamera = {};
  VisibleDistaceSqr = 0;
  Disposed.Clear();
  ReceiveDamage.Clear();
}

void Spectator::Die(bool disconnect) {
  // A second call while he is dead does nothing, so one death plays one animation and starts one
  // Vanish.
  if (std::exchange(_isDead, true)) return;
  // Holds a reference that can come up empty instead of `this`, because the animation may end
  // after he is gone. Without a body it is called at once.
  auto end = [self = EntityRef<Spectator>(this), disconnect] {
    Spectator* dead = self.Get();
    if (!dead) return;
    if (IParticleManager* particles = dead->_container.ParticleManager(); particles && dead->View())
      particles->ShowPlayerDeath(
          dead->View()->Position(),
          {.IsGirl = dead->_data.Gender == 0, .IsInWater = dead->MovementController()->IsHeadInWater(), .Duration = 2});
    Core::Task::Create(Vanish(self.Handle(), disconnect));
  };
  SpectatorGO* body = Body();
  body ? body->PlayDeath(end) : end();
}

// Static and given a handle, since he may be disposed of or revived during the two frames of
// waiting. Both are checked afterwards; a revived one is left alone.
Engine::Routine Spectator::Vanish(Engine::Handle<Entity> handle, bool disconnect) {
  co_await Engine::Frames(2);
  auto* dead = static_cast<Spectator*>(FindEntity(handle));
  if (!dead || !dead->_isDead) co_return;
  dead->Park();
  dead->SetMeshRendererVisibility(false, dead->View(), false);
  dead->ResetAnimations();
  if (disconnect) dead->_container.EntityLifeCycleSystem()->DisposeEntity(dead->Chunk(), *dead);
}

// _isDead is cleared before the view is updated, because SetMeshRendererVisibility hides the dead.
// He stays parked until the next place arrives.
void Spectator::Resurrect() {
  if (!std::exchange(_isDead, false)) return;
  Park();
  ResetAnimations();
  SetMeshRendererVisibility(true, View(), false);
}

// --- Looks

void Spectator::SetCanBeVisible(bool value) {
  if (std::exchange(_canBeVisible, value) != value) SetMeshRendererVisibility(value, View(), false);
}

bool Spectator::IsAlwaysVisible() const { return _container.GameData()->WorldData.LoadWholeWorld; }

// `value` is only a wish: the mode, his death and a camera inside him each overrule it. Callers
// can therefore pass true just to have the state worked out again. A view that is no longer his is
// ignored.
void Spectator::SetMeshRendererVisibility(bool value, EntityGo* view, bool first) {
  const bool isShown = value && _canBeVisible && !_isDead && !_isAroundCamera;
  if (view && view == View() && (first || view->IsVisible() != isShown)) view->SetIsVisible(isShown);
}

// Whether the camera is inside his body, as when both players begin at the same place.
bool Spectator::IsAroundCamera() const {
  if (!PlayerCamera) return false;
  // Tests an upright cylinder around his position. A camera 0.3 off in both x and z gives 0.18,
  // below 0.25, and is inside; 0.4 in both gives 0.32 and is outside.
  const Vec3 way = PlayerCamera->Pose.Position() - Position();
  return way.x * way.x + way.z * way.z < AROUND * AROUND && std::abs(way.y) < HEIGHT;
}

void Spectator::OnTick(int64_t) {
  const bool isAround = IsAroundCamera();
  // Done before the return below, so that a body around the camera is hidden even where the whole
  // world is loaded and distance does not matter.
  if (std::exchange(_isAroundCamera, isAround) != isAround) SetMeshRendererVisibility(true, View(), false);
  if (IsAlwaysVisible() || !_canBeVisible || _isDead || !PlayerCamera) return;
  // Without a column he counts as far away, however close the camera is.
  const bool isNear = Chunk() && Engine::SquaredLength(PlayerCamera->Pose.Position() - Position()) <= VisibleDistaceSqr;
  if (isNear != IsVisible()) isNear ? OnBecameVisible() : OnBecameInvisible();
}

void Spectator::UpdateViewData(const std::string& nickName, KitloCore::Team team, uint8_t skin, uint8_t gender) {
  _data.Team = team;
  _data.Skin = skin;
  _data.Gender = gender;
  _data.Active = true;
  // Comes last, because the name is shown with the team taken from _data.
  UpdateViewData(nickName);
}

void Spectator::UpdateViewData(const std::string& nickName) {
  _data.NickName = nickName;
  if (SpectatorGO* body = Body()) body->SetNickName(nickName, _data.Team);
}

void Spectator::SetSkin(Engine::TexturePtr texture, Engine::Color hair) {
  SpectatorGO* body = Body();
  if (!body) return;
  body->SetTexture(std::move(texture));
  body->SetHairColorFromSkinData(hair);
}

void Spectator::UpdateViewData(const MinigameItem& item, ArmorType type) {
  if (type == ArmorType::InHand) {
    _data.ItemInHand = Existing(item);
    return ShowItemInHand();
  }
  const bool isSlot = type != ArmorType::None && type <= ArmorType::Shield;  // another device may say any number
  // With the rule off the piece is not even stored, so turning it on later shows nothing until the
  // next message.
  if (!isSlot || !RulesOf(_container).OthersShowArmour) return;
  if (std::optional<MinigameItem>* place = PlaceOf(_data, type)) *place = Existing(item);
  PutOn(Existing(item), type);
}

void Spectator::ShowItemInHand() {
  if (TPHandController* hand = Hand()) hand->SetItem(_data.ItemInHand ? Helper::ToItem(*_data.ItemInHand) : nullptr);
}

// Brings _armor and the body in line with one slot. Before Init there is no _armor and nothing
// happens; Init calls this again for the pieces kept in _data. A missing piece, or one made for
// another slot, disarms the slot.
void Spectator::PutOn(const std::optional<MinigameItem>& item, ArmorType type) {
  SpectatorGO* body = Body();
  if (!_armor || !body) return;
  const ItemPtr piece = item ? Helper::CreateItem(*item, 1) : nullptr;
  if (piece && piece->ItemProperties.Armor.ArmorType == type)
    _armor->EquipArmor(piece, false, false);
  else
    _armor->Disarm(type, false, false);
  if (type == ArmorType::Shield) {
    ShieldController& shields = body->TPHandController().ShieldController();
    // A shield that cannot be equipped also clears the old one, so the hand does not go on showing
    // it.
    if (!piece || !shields.TryEquipShield(ShieldType::ShieldLeft, piece)) shields.UnequipShield(ShieldType::ShieldLeft);
    body->ShowShield(IsVisible() && shields.IsEquiped(ShieldType::ShieldLeft));
  } else if (body->EquipmentManager) {
    body->EquipmentManager->EnableArmor(type, piece ? piece->ItemProperties.Armor.ItemMaterial : ItemMaterial::None,
                                        piece && piece->ItemProperties.Enchantment.IsActive(), piece != nullptr);
  }
}

// Keeps running sums instead of adding up all pieces at each blow. Changing a diamond helmet for
// an iron one takes 2 off the toughness and swaps the defence points of the two.
void Spectator::OnArmorEquip(const ItemPtr& removed, const ItemPtr& equipped, bool, bool) {
  const auto count = [&](const ItemPtr& piece, int sign) {
    if (!piece) return;
    _armorDefense += sign * piece->ItemProperties.Armor.DefensePoints;
    if (piece->ItemProperties.Armor.ItemMaterial == ItemMaterial::Dimond) _armorToughness += sign * DIAMOND_TOUGHNESS;
  };
  count(removed, -1);
  count(equipped, 1);
}

void Spectator::PlayAnimation(KitloCore::AnimantionType type, bool active) {
  using enum KitloCore::AnimantionType;
  SpectatorGO* body = Body();
  // Skipped animations are not made up for when he comes into sight.
  if (!body || !IsVisible()) return;
  if (type == Eat) body->PlayEatAnimation(active);
  if (type == Attack) body->PlayAttackAnimation();
  if (type == Shoot) body->ShowBow(active, 1);
  if (type == Put) body->PlayPutAnimation();
  if (type == Dig) body->PlayDigAnimation(active);
}

void Spectator::ResetAnimations() {
  if (SpectatorGO* body = Body()) body->ResetAnimations();
}

void Spectator::ShowMessage(const std::string& text) {
  if (SpectatorGO* body = Body()) body->ShowChatMessage(text);
}

// --- Fights

void Spectator::Shoot(const KitloCore::ShootMessage& message) {
  const ItemPtr item = Helper::ToItem(message.Item);
  const Vec3 place(message.PosX, message.PosY, message.PosZ);
  // Null when the item gives no projectile; then neither sound nor shot follows.
  const auto projectile = item ? ProjectileHelper::GetProjectile(*item, Dimension(), place, _container) : nullptr;
  if (!projectile) return;
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayProjectileShoot(place, item->ItemId);
  projectile->IsFromElsewhere = true;
  projectile->Shoot(Constants::PLAYER_PROJECTILE_SPEED, {message.AngleX, message.AngleY, message.AngleZ},
                    {message.DirX, message.DirY, message.DirZ}, false, this, nullptr, true, false, 0, true);
}

void Spectator::Hit(const KitloCore::HitMessage&) {
  if (SpectatorGO* body = Body()) body->PlayBlinkOnHit();
}

// Counts a blow by a PlayerMob only, and only where the rules let players harm each other. Armour
// lowers the value first, so that listeners of ReceiveDamage and the base get the same number.
bool Spectator::ProduceImpact(float value, Vec3 direction, const ItemPtr& item, DamageType type, Entity* who) {
  const GameRules& rules = RulesOf(_container);
  if (!rules.PlayersHarmEachOther || (type == DamageType::Player && !rules.BlowsHurtPlayers) || _isDead ||
      !dynamic_cast<PlayerMob*>(who))
    return false;
  // 3.7 left after armour becomes floor(7.4) / 2 = 3.5, and 0.3 becomes 0 and is raised to 1.
  // Without defence points the value passes unrounded.
  if (_armorDefense >= 1)  // in halves of a point
    value =
        std::max(std::floor(2 * DamageCalculator::CalculateDamage(value, _armorDefense, _armorToughness)) / 2, 1.0f);
  ReceiveDamage.Raise(value, Position(), direction, UserId);
  return Entity::ProduceImpact(value, direction, item, type, who);
}

// --- Places

Engine::Bounds Spectator::BoundBox() const { return Engine::Bounds::Around(Vec3(0), {0.75f, 2, 0.75f}); }

void Spectator::UpdateMovementData(const KitloCore::PlayerDataMessage& message, DimensionType playerDimension) {
  // Places that come before Init are dropped, since Init parks him anyway.
  if (!_initialized) return;
  SetLook(message.Yaw);
  // In another dimension he is parked, and so his first place back in this one is jumped to and
  // not glided to.
  if (DimensionType(message.Dimension) != playerDimension) return Park();
  SetDimension(playerDimension);
  UpdatePositionFromNetwork({message.PosX, message.PosY, message.PosZ});
}

// Starts a new step from the last target to the new place. The time between the two messages
// becomes the time in which OnUpdate plays it.
void Spectator::UpdatePositionFromNetwork(Vec3 position) {
  const bool isFirst = !std::exchange(_netPositionInited, true);
  const double now = Engine::Time::Now();
  if (isFirst || !_canBeVisible || Engine::SquaredLength(position - _netPosition) > JUMP) {
    _netTime = now;
    return JumpTo(position);
  }
  // A repeated place leaves _netTime alone, so time spent standing counts into the next _netFrame.
  // After more than LONGEST_STEP of it, OnUpdate jumps to the next place.
  if (position == _netPosition) return;
  _netFrame = float(now - std::exchange(_netTime, now));
  _netPrevPosition = std::exchange(_netPosition, position);
  // While unseen he is set to the end of the previous step, which keeps his column and the
  // distance measured in OnTick up to date.
  if (!IsVisible()) Place(_netPrevPosition);
}

void Spectator::OnUpdate() {
  if (!_netPositionInited || _isDead || _netPosition == _netPrevPosition) return;
  // Equal places mean that the step is over, so the small rest is closed here and later frames
  // return early.
  if (Engine::SquaredLength(_netPosition - _netPrevPosition) < STEP) {
    _netPrevPosition = _netPosition;
    return Place(_netPosition);
  }
  if (_netFrame > LONGEST_STEP) return JumpTo(_netPosition);
  // From x = 10 to x = 12 with a _netFrame of 0.2 s, 0.05 s after the message the share is 0.25
  // and he stands at 10.5. A _netFrame of 0 would divide by zero and counts as finished.
  const float share = _netFrame > 0 ? std::min(float(Engine::Time::Now() - _netTime) / _netFrame, 1.0f) : 1;
  Place(Engine::Lerp(_netPrevPosition, _netPosition, share));
  if (share >= 1) _netPrevPosition = _netPosition;
}

// Each change of place while he is in the world goes through here, so that position, movement
// controller and column agree.
void Spectator::Place(Vec3 position) {
  SetPosition(position);
  if (Quarvo::MovementController* movement = MovementController()) movement->UpdateInPlace();
  Moved(position, true);
}

// Making both places equal ends the step in progress; otherwise OnUpdate would pull him back into
// it.
void Spectator::JumpTo(Vec3 position) {
  _netPosition = _netPrevPosition = position;
  Place(position);
  if (EntityGo* view = View()) view->JumpToPosition();
}

// Clearing _chunkPosition makes the next Moved look up the column even if it is the same one, and
// clearing _netPositionInited makes the next place a jump.
void Spectator::Park() {
  LeaveColumn();
  _chunkPosition = Vector2i::Undefined;
  _netPosition = _netPrevPosition = NOWHERE;
  _netPositionInited = false;
  SetPosition(NOWHERE);
}

// --- Columns. Who stands where no land is loaded waits for it, unseen.

void Spectator::Moved(Vec3 position, bool isNewVoxelPosition) {
  if (!isNewVoxelPosition) return;
  const Vector2i corner = BlockHelper::WorldToChunkPosition(ToV3i(position));
  // With the same corner and no column he is already waiting for OnChunkRendered. With a column
  // its dimension must match as well, because equal corners exist in each dimension.
  if (corner == _chunkPosition && (!Chunk() || Chunk()->WorldPos().Dimension == Dimension())) return;
  LeaveColumn();
  _chunkPosition = corner;
  // _chunkPosition is set even if the column is not loaded, as OnChunkRendered compares with it.
  EnterColumn(_container.World()->GetChunk({corner, Dimension()}));
}

// The chunk pointer and the column's list change together, here and in LeaveColumn. Call it only
// when he is in no column, or he stays listed in the old one.
void Spectator::EnterColumn(Quarvo::Chunk* column) {
  if (!column) return;
  SetChunk(column);
  column->Entities.push_back(this);
}

void Spectator::LeaveColumn() {
  if (Chunk()) std::erase(Chunk()->Entities, this);
  SetChunk(nullptr);
}

void Spectator::OnChunkRendered(Quarvo::Chunk& chunk) {
  // The check for no column keeps him from being listed twice when his column is rendered again.
  if (!Chunk() && chunk.WorldPos() == Chunk2i(_chunkPosition, Dimension())) EnterColumn(&chunk);
}

// Lets go of the column before its pointer goes stale; _chunkPosition stays, so he enters again
// once it is rendered.
void Spectator::OnChunkDisposed(Quarvo::Chunk& chunk) {
  if (Chunk() == &chunk) LeaveColumn();
}

}  // namespace Qel::Quarvo
