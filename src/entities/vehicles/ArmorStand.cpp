/*
 * Keeps the armour of a stand, its defence points, its looks and its health in step. Changes of
 * armour end in OnArmorEquiped, which adjusts the points that ProduceImpact later uses to weaken a
 * blow. Where the rules decide for creatures, UseEntityPart dresses the stand; elsewhere Wear
 * rebuilds the armour from the numbers that GetEntityData wrote. A fatal blow goes through OnDead,
 * which drops the armour before the stand is disposed of. Init has to run before use, and again
 * after OnPutToPool, which gives the armour and effects up.
 */
#include "entities/vehicles/ArmorStand.h"

#include <algorithm>
#include <cmath>

#include "entities/EntityDummyBehaviour.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/damage/DamageController.h"
#include "entities/effects/EffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "entities/views/EquipmentManager.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/stats/Armor.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::ArmorType;
using KitloCore::EnchantmentType;

namespace {

constexpr int PROTECTION = 10;  // ticks between two hits of the same kind
constexpr EnchantmentType WORKING[] = {EnchantmentType::FrostWalker, EnchantmentType::AquaAffinity,
                                       EnchantmentType::Thorns};
// The id takes the low 16 bits and so must stay below 65536. An enchanted piece with id 300 is
// written as 65836, and Wear gets 300 back with the mask GLINT - 1.
constexpr int32_t GLINT = 1 << 16;  // added to the id of an enchanted piece in AdditionalData

}  // namespace

ArmorStand::ArmorStand(IServiceLocator& container) : DamageableEntity(container, EntityId::ArmorStand) {}
// Defined here because the header only declares IArmor, and unique_ptr needs the complete type to
// delete it.
ArmorStand::~ArmorStand() = default;

void ArmorStand::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  DamageableEntity::Init(chunk, data, loaded, manualContinuation);
  _curHealth = MaxHealth();
  _armorPoints = 0;
  _lastHitType = DamageType::None;
  // Even at tick 0 the distance is 11, more than PROTECTION, so a fresh stand can be hit at once.
  _lastDamageTick = -PROTECTION - 1;
  _effects = std::make_unique<EffectManager>(*this, _container);
  _armor = std::make_unique<Quarvo::Armor>();
  // Subscribed before the first piece is put on, and after the points are zeroed and the effects
  // made, so that the loaded armour is counted like any other.
  _armorEvents = _armor->OnArmorEquip.Subscribe([this](const ItemPtr& removed, const ItemPtr& equiped, bool,
                                                       bool send) { OnArmorEquiped(removed, equiped, send); });
  _movementController->EnableStepUp(false);
  for (const ItemPtr& item : data.ArmorItems)
    if (item) _armor->EquipArmor(item, true, false);
  if (data.ArmorItems.empty() && !RulesOf(_container).DecidesForCreatures) Wear(data.AdditionalData);
}

// Calls OnArmorEquiped directly, so the list is not changed while the loop runs over it. The
// effects are released last because that call still updates them.
void ArmorStand::OnPutToPool() {
  if (_armor)
    for (const ItemPtr& item : _armor->ArmorItems())
      if (item) OnArmorEquiped(item, nullptr, false);  // hides the worn armour, since the pooled view is used again
  _armor = nullptr;
  DamageableEntity::OnPutToPool();
  _effects = nullptr;
}

void ArmorStand::GetEntityData(EntityData& record) const {
  DamageableEntity::GetEntityData(record);
  if (_armor) record.ArmorItems.assign(_armor->ArmorItems().begin(), _armor->ArmorItems().end());
  // Empty slots are null in the list of armour; the loop below relies on their being gone.
  std::erase(record.ArmorItems, nullptr);
  record.AdditionalData.clear();  // events of a shared world carry no items
  for (const ItemPtr& item : record.ArmorItems)
    record.AdditionalData.push_back(int32_t(item->ItemId) | (item->ItemProperties.Enchantment.IsActive() ? GLINT : 0));
}

void ArmorStand::OnUpdate() {
  if (!IsDead() && _movementController) _movementController->Move(MovementData());
}

void ArmorStand::Moved(Vec3 position, bool isNewVoxelPosition) {
  position.y = std::clamp(position.y, 1.0f, 128.0f);
  SetPosition(position);
  StepOnPlates();
  if (isNewVoxelPosition) OnVoxelPositionChanged(_movementController->FeetPtr().WorldPos());
}

// --- What it wears

void ArmorStand::OnArmorEquiped(const ItemPtr& removed, const ItemPtr& equiped, bool send) {
  EquipmentManager* looks = View() ? View()->EquipmentManager : nullptr;
  const auto change = [&](const ItemPtr& item, bool isOn) {
    if (!item) return;
    const auto& armor = item->ItemProperties.Armor;
    _armorPoints += isOn ? armor.DefensePoints : -armor.DefensePoints;
    if (looks)
      looks->EnableArmor(armor.ArmorType, armor.ItemMaterial, item->ItemProperties.Enchantment.IsActive(), isOn);
  };
  // The old piece goes first. If both have the same type and material, switching the old one off
  // last would hide the new one.
  change(removed, false);
  change(equiped, true);
  if (_effects) _effects->UpdateArmor(removed, equiped, WORKING);
  if (send && RulesOf(_container).AnnouncesCreatures) _container.EntityLifeCycleSystem()->EntitySpawnSent.Raise(*this);
}

// Takes everything off first, so a piece that is not in the list disappears. Ids that are unknown
// or give no defence are skipped. Only the fact of an enchantment is carried, not its kind, so
// such a piece gets a plain Unbreaking; it is a clone, which keeps the shared item unchanged.
void ArmorStand::Wear(const std::vector<int32_t>& pieces) {
  if (!_armor) return;
  for (int slot = 0; slot < int(_armor->ArmorItems().size()); ++slot)
    if (_armor->ArmorItems()[size_t(slot)]) _armor->RemoveArmor(slot);
  for (const int32_t piece : pieces) {
    const auto id = ItemId(piece & (GLINT - 1));
    const ItemPtr item = ItemSet::HasItem(id, 0) ? ItemSet::GetItemClone(id, 0) : nullptr;
    if (!item || item->ItemProperties.Armor.DefensePoints < 1) continue;
    if (piece & GLINT) item->ItemProperties.Enchantment.Enchantments = {{1, EnchantmentType::Unbreaking}};
    _armor->EquipArmor(item, true, false);
  }
}

ArmorType ArmorStand::GetItemSlot(Vec3 hitPoint) const {
  // Height of the touch above the base as a share of the box. With a height of 1.7, a touch 1.2
  // above the base gives 0.71, the chestplate. Below the base it is negative and means boots;
  // above the top it means the helmet.
  const float share = (hitPoint.y - (Position().y - 0.5f)) / BoundBox().Size().y;
  return share <= 0.35f  ? ArmorType::Boots
         : share <= 0.6f ? ArmorType::Leggings
         : share <= 0.9f ? ArmorType::Chestplate
                         : ArmorType::Helmet;
}

// False means that nothing changed. A piece goes where its own type belongs, whatever hitPoint
// says, and true is returned even if that place was empty and removed stays null.
bool ArmorStand::UseEntityPart(const ItemPtr& itemToPut, ItemPtr& removed, Vec3 hitPoint) {
  removed = nullptr;
  if (!_armor || IsDead() || !RulesOf(_container).DecidesForCreatures) return false;
  if (!itemToPut) {
    removed = UnEquipItem(GetItemSlot(hitPoint));
    return removed != nullptr;
  }
  if (!IsForDressing(itemToPut)) return false;
  removed = EquipItem(itemToPut);
  return true;
}

ItemPtr ArmorStand::EquipItem(const ItemPtr& item) {
  const ItemPtr removed = UnEquipItem(item->ItemProperties.Armor.ArmorType);  // else an equal piece would stay on
  _armor->EquipArmor(item, false, true);
  return removed;
}

ItemPtr ArmorStand::UnEquipItem(ArmorType type) {
  const ItemPtr removed = _armor->GetArmorItemFromType(type);
  if (removed) _armor->RemoveArmor(_armor->GetSlotByType(type));  // a cursed piece, too
  return removed;
}

// --- Harm

// Whether somebody who taps the stand with this item, or with an empty hand, wants to change what it wears.
bool ArmorStand::IsForDressing(const ItemPtr& item) const {
  return item ? item->ItemProperties.Armor.DefensePoints >= 1 : _armorPoints > 0;
}

// Each path returns false, so the result does not tell whether the blow counted.
bool ArmorStand::ProduceImpact(float value, Vec3 direction, const ItemPtr& item, DamageType type, Entity* who) {
  // Only the host can dress it. A guest who tries to would break it.
  if (type == DamageType::Player && !RulesOf(_container).DecidesForCreatures && IsForDressing(item)) return false;
  if (EntityDummyBehaviour::TellHit(*this, value, direction, item, type)) return false;
  const int64_t now = _container.VantorEvents()->Time();
  // A NaN would pass through the subtraction and the clamp into the health. An ignored blow does
  // not renew the protection: with fire on every tick from 100, the blows at 100, 111 and 122
  // count. A blow of another kind counts at once.
  if (IsDead() || !std::isfinite(value) || (type == DamageType::Magma && InLiquid()) ||
      (now - _lastDamageTick <= PROTECTION && type == _lastHitType))
    return false;
  _lastHitType = type;
  auto* attacker = dynamic_cast<PlayerMob*>(who);
  IPlayerController* player = attacker ? &attacker->PlayerController() : nullptr;
  EntityDummyBehaviour::ShowHit(*this, value, direction, item, type);
  // The points are read before the armour itself takes the hit, so the blow meets what was worn
  // when it landed.
  value = DamageCalculator::CalculateDamageWithArmor(_armorPoints, value, type, player, *this);
  _armor->Hit(type);
  const bool isCreative = _container.GameData()->IsCreative();
  if (isCreative) value = MaxHealth();
  _curHealth = std::clamp(_curHealth - value, 0.0f, MaxHealth());
  _lastDamageTick = now;

  const char* sound = type == DamageType::Falling ? "hit_armorStandFall" : isCreative ? "" : "hit_armorStand";
  // Read now, because OnDead hands the stand over for disposal before the sound is played.
  const Vec3 place = Position();
  if (IsDead()) {
    sound = "destroyed_armorStand";
    OnDead();
    if (player && player->QuestsJournal()) player->QuestsJournal()->ProcessKill(EntityId::ArmorStand);
  }
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && *sound)
    sounds->PlayAudioClip(sound, place, {.MaxDistance = 30});
  if (!attacker || IsDead()) return false;
  const IEffectManager& effects = *attacker->Effects();
  if (effects.FireTicks() > 0) SetFire(effects.FireTicks());
  if (type == DamageType::PlayerProjectile && effects.FireArrowTicks() > 0) SetFire(effects.FireArrowTicks());
  return false;
}

// Outside survival a single pull destroys the stand, unless TellKill has dealt with it.
void ArmorStand::KnockByBobber(Vec3 pos) {
  if (_container.GameData()->IsSurvival()) return DamageableEntity::KnockByBobber(pos);
  if (EntityDummyBehaviour::TellKill(*this)) return;
  _curHealth = 0;
  OnDead();
}

// The drop needs the armour and the position, so it comes before the disposal. It also reads
// _lastHitType, which ProduceImpact sets before any damage is done.
void ArmorStand::OnDead() {
  DamageController().ResetParameters();
  DoDeathDrop(_lastHitType == DamageType::Fire || _lastHitType == DamageType::AfterBurning);
  RaiseDeathDisposedAction();
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
}

// The armour falls in every mode, the stand itself only in survival. Burning is passed on for the
// stand alone.
void ArmorStand::DoDeathDrop(bool isBurning) {
  IDropManager* drops = _container.DropManager();
  if (!drops) return;
  for (const ItemPtr& item : _armor->ArmorItems())
    if (item) drops->DropItem(Dimension(), VoxelPosition(), item);
  if (_container.GameData()->IsSurvival()) drops->DropItem(Dimension(), VoxelPosition(), Id(), nullptr, 0, isBurning);
}

}  // namespace Qel::Quarvo
