/*
 * Carries the player's state from his record into the living objects and back. Reading restores
 * look and flight, then items, then stats; writing fills the same record from these objects. Quick
 * slots are stored as backpack ids, so the backpack must be filled before them, and the ninth slot
 * is matched only after the others. Pets not yet placed in the world wait in the player between a
 * read and a write, so that they are not lost.
 */
#include "player/PlayerDataReaderController.h"

#include <algorithm>
#include <cmath>

#include "engine/frame/Application.h"
#include "engine/platform/Preferences.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/potions/PotionSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/records/EntityData.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

namespace {

constexpr int FULL = 20;  // hunger, air

// Replaces only NaN and infinity; a finite value passes however large, so callers limit ranges
// themselves.
float Sound(float value, float otherwise = 0) { return std::isfinite(value) ? value : otherwise; }

// The host saves a guest's record, but hears of eight quick slots only. The guest's preferences keep the ninth one.
constexpr int NINTH_SLOT = 8;

// Seed and world id together keep the entries of different worlds apart.
std::string NinthSlotKey(const GameData& game) {
  return "NinthSlot " + std::to_string(game.WorldData.RandomSeed) + " " + std::to_string(game.HostsWorldId);
}
// Place and kind of a stack: item 5 at place 12 gives "12 5". If another kind lies there later,
// the mark no longer fits.
std::string MarkOf(const Item& stack) {
  return std::to_string(stack.BackpackId()) + " " + std::to_string(int(stack.ItemId));
}

}  // namespace

// --- Record to player

void PlayerDataReaderController::ReadPlayerData() {
  const KitloCore::PlayerData& record = _player.PlayerData();
  const WorldData& world = _container.GameData()->WorldData;
  CameraController& camera = *_player.Camera();
  camera.SetLook(Sound(record.PlayerRotation.x));
  camera.SetPitch(Sound(record.PlayerRotation.y));
  // Flight from the record counts only in a creative world. In the other branch he may begin high
  // in the air, so the fall that follows must not be added to an earlier one.
  if ((world.GameType == GameType::Creative && record.IsFlying > 0) || RulesOf(_container).StartsAtWorldSpawn)
    _player.EnableFly(true);
  else if (record.IsFlying > 0)  // his world has become a survival world
    _player.PlayerMob()->ResetDamageFromFalling();
  ReadItems();
  ReadStats();
  _player.WaitingPets = record.PlayerMobs;
  ReportDownload();
}

// The service counts downloads, and wants to know later whether the player liked the world.
void PlayerDataReaderController::ReportDownload() {
  if (!_container.NetRoot() || !_container.NetRoot()->HasService()) return;
  ClientSharedWorldInfo& shared = _container.GameData()->WorldData.SharedInfo;
  if (!shared.IsShared() || shared.IsBenchmark || shared.IsReviewed) return;
  if (IRestApiClient* services = _container.RestApiClient()) services->WorldDownloaded(shared.UniqeId, {});
  // Set even when there is no client to report to; the check above then ends later calls early.
  shared.IsReviewed = shared.NeedReview = true;
}

// In survival, monster spawners are erased from the record itself, not just passed over.
void PlayerDataReaderController::ReadItems() {
  KitloCore::PlayerData& record = _player.PlayerData();
  ItemsHolder<Item>& backpack = *_player.Backpack();
  Hotbar& hotbar = *_player.Hotbar();
  if (_container.GameData()->IsSurvival())
    std::erase_if(record.InventoryItems, [](const ItemData& item) { return item.ItemId == ItemId::Monster_Spawner; });
  // Each stack goes back to its stored index, because the quick slots below look it up by that
  // number. Stacks that cannot be converted or are empty are left out.
  for (const ItemData& data : record.InventoryItems)
    if (const ItemPtr item = DataMapper::Convert(data); item && item->StackCount() > 0)
      backpack.AddByIndex(item, item->StackCount(), data.BackpackId, false);
  // Goes to the shorter of the two lengths: surplus ids are ignored, and slots without an id stay
  // as they are. An id that finds no stack clears its slot.
  for (int i = 0; i < std::min(int(record.HotbarIds.size()), hotbar.Size()); ++i) {
    const ItemPtr item = backpack.GetByIndex(record.HotbarIds[size_t(i)]);
    item ? hotbar.SetInSlot(item, i) : hotbar.ClearSlot(i);
  }
  if (RulesOf(_container).KeepsWhatHostForgets) ReadNinthSlot();
  for (const ItemData& data : record.ArmorItems)
    if (data.ItemId != ItemId::Void)
      if (const ItemPtr item = DataMapper::Convert(data)) _player.PlayerMob()->Armor()->EquipArmor(item, true, false);
  const int size = hotbar.Size();
  // Wraps any number into the slots, negative ones too, for which % alone gives a negative rest:
  // with nine slots, -1 becomes 8 and 12 becomes 3.
  hotbar.Select(((record.SelectedId % size) + size) % size);
}

void PlayerDataReaderController::ReadNinthSlot() {
  const std::string kept = Engine::Application::Current().Settings().Get(NinthSlotKey(*_container.GameData()), "");
  Hotbar& hotbar = *_player.Hotbar();
  // A stack that already has a quick slot is passed over, so it does not appear twice.
  for (const ItemPtr stack : _player.Backpack()->Items())
    if (MarkOf(*stack) == kept && hotbar.GetSlotById(stack->BackpackId()) == -1) hotbar.SetInSlot(stack, NINTH_SLOT);
}

void PlayerDataReaderController::ReadStats() {
  const KitloCore::PlayerData& record = _player.PlayerData();
  IPlayerStats& stats = *_player.PlayerStats();
  // Zero or less counts as fresh, and so would NaN, which fails every comparison. Stored food and
  // air are then ignored in favour of full ones.
  const bool isFresh = !(record.HealthLevel > 0);
  stats.SetArmor(std::max(record.ArmorLevel, 0));
  stats.ReadHealth(isFresh ? 0 : record.HealthLevel);
  stats.SetHunger(isFresh ? FULL : record.FoodLevel);
  stats.SetOxygen(isFresh ? FULL : std::min(record.OxygenLevel, FULL));
  stats.SetExhaustion(Sound(record.ExhaustionLevel));
  stats.SetSaturation(Sound(record.SaturationLevel));
  stats.SetAbsorption(Sound(record.Absorption));
  // Limited before the conversion, as a float beyond the range of int has no defined result. The
  // largest int, 2147483647, would itself round up to 2147483648 as a float, so the limit lies a
  // little lower. Sound comes first because clamp lets NaN through.
  stats.SetTotalExperience(int(std::nearbyint(std::clamp(Sound(record.TotalExperience), 0.0f, 2147408000.0f))));
  // Last, because an absorption effect fills absorption up again.
  PotionSet::Restore(record.Effects, *_player.PlayerMob()->Effects());
}

// --- Player to record

void PlayerDataReaderController::WritePlayerData() {
  if (_player.IsEnteringPortal()) return;
  KitloCore::PlayerData& record = _player.PlayerData();
  PlayerMob& body = *_player.PlayerMob();
  const IPlayerStats& stats = *_player.PlayerStats();
  record.SpawnPosition = _player.StandingPosition();
  record.PlayerRotation = {_player.Camera()->GetLook(), _player.Camera()->Pitch(), 0};
  // A dead player is stored at his respawn point with a level look, so that he does not return to
  // where he died.
  if (stats.IsDead()) {
    record.SpawnPosition = record.RespawnPosition;
    record.PlayerRotation = {};
  }
  WriteItems();
  record.ArmorLevel = stats.Armor();
  record.HealthLevel = stats.Health();
  record.FoodLevel = stats.Hunger();
  record.ExhaustionLevel = stats.Exhaustion();
  record.SaturationLevel = stats.Saturation();
  record.Absorption = stats.Absorption();
  record.OxygenLevel = stats.Oxygen();
  record.TotalExperience = float(stats.TotalExperience());
  record.IsFlying = body.InSoarState();
  if (RulesOf(_container).EffectsWork)  // in worlds without effects the stored ones stay in the record
    record.Effects = PotionSet::ToRecords(body.Effects()->Potions());
  record.FireDuration = body.GetFireDuration();
  WritePets();
  if (const QuestsJournal* journal = _player.QuestsJournal()) record.ActiveQuests = journal->Serialize();
}

void PlayerDataReaderController::WriteItems() {
  KitloCore::PlayerData& record = _player.PlayerData();
  record.InventoryItems.clear();
  for (const ItemPtr item : _player.Backpack()->Items()) record.InventoryItems.push_back(DataMapper::Convert(item));
  const Hotbar& hotbar = *_player.Hotbar();
  // Only ever grows: eight ids become nine, while twelve stay twelve and the last three keep their
  // values.
  record.HotbarIds.resize(std::max(record.HotbarIds.size(), size_t(hotbar.Size())), -1);
  for (int i = 0; i < hotbar.Size(); ++i) record.HotbarIds[size_t(i)] = hotbar.GetIdInSlot(i);
  if (RulesOf(_container).KeepsWhatHostForgets) WriteNinthSlot();
  record.SelectedId = hotbar.SelectedSlot();
  // Each armor slot gets an entry, so that the index tells the slot; those with nothing worn stay
  // Undefined. Relies on worn having at most SLOTS entries.
  record.ArmorItems.assign(IArmor::SLOTS, ItemData::Undefined);
  const auto& worn = _player.PlayerMob()->Armor()->ArmorItems();
  for (size_t i = 0; i < worn.size(); ++i)
    if (worn[i]) record.ArmorItems[i] = DataMapper::Convert(worn[i]);
}

// An empty slot deletes the entry; otherwise the next read could put back a stack that the player
// had taken out.
void PlayerDataReaderController::WriteNinthSlot() const {
  Engine::Preferences& store = Engine::Application::Current().Settings();
  const std::string key = NinthSlotKey(*_container.GameData());
  if (const ItemPtr shown = _player.Hotbar()->GetItemInSlot(NINTH_SLOT))
    store.Set(key, MarkOf(*shown));
  else
    store.Delete(key);
}

void PlayerDataReaderController::WritePets() {
  KitloCore::PlayerData& record = _player.PlayerData();
  // Assigned, not appended, so repeated writes do not double the pets. Without a life cycle system
  // the waiting ones are still saved.
  record.PlayerMobs = _player.WaitingPets;
  const IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!lifeCycle) return;
  // Adds the living creatures that belong with this player. The qualified call takes the data as
  // Entity itself gives it, even if a derived class overrides that method.
  for (const LivingCreature* creature : lifeCycle->GetLivingCreatureEntities())
    if (!creature->IsDead() && creature->NeedSaveWithPlayer(_player.PlayerOfflineId()))
      record.PlayerMobs.push_back(creature->Entity::GetEntityData().ToBuf());
}

}  // namespace Qel::Quarvo
