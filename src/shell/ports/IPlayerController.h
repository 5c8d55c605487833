// A player with a body, belongings and feelings, as the world, the entities and the screens see him; this one, or in a
// shared game one elsewhere. Main thread.
#pragma once

#include "engine/scene/Ref.h"
#include "kitlo/ItemsHolder.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/PlayerTypes.h"
#include "native/BlockData.h"
#include "shell/ports/INetworkPlayer.h"

namespace Qel::KitloCore {
struct DistributorData;
}

namespace Qel::Quarvo {

class BaseHandController;
class Entity;
class Hotbar;
class IPlayerStats;
class IServiceLocator;
class NetworkPlayerProxy;
class PlayerMob;
class QuestsJournal;
enum class ItemAction : int32_t;

class IPlayerController : public INetworkPlayer {
 public:
  using ItemPtr = std::shared_ptr<Item>;

  virtual const std::string& PlayerOfflineId() const = 0;  // of this device
  virtual bool IsCanWrite() const = 0;                     // may change the blocks of the world
  virtual void SetIsCanWrite(bool) = 0;
  virtual bool IsTrading() const = 0;
  virtual void SetIsTrading(bool) = 0;

  int SideSize() const { return (WorldSize() - 1) / 2; }   // half width of his loaded area, columns
  int BorderSize() const { return SideSize() * 16 + 16; }  // from his column to its edge, blocks
  virtual float FieldOfView() const = 0;                   // degrees
  virtual Engine::Vec3 TrForward() const = 0;
  virtual Engine::Vec3 Velocity() const = 0;  // blocks a second

  // --- What he is made of. Null: he has no such thing (yet).
  virtual Quarvo::PlayerMob* PlayerMob() = 0;
  virtual Engine::ObjectRef Head() = 0;
  virtual BaseHandController* Hand() = 0;  // the hand that is shown now: in first or third person
  virtual IPlayerStats* PlayerStats() = 0;
  virtual ItemsHolder<Item>* Backpack() = 0;
  virtual Quarvo::Hotbar* Hotbar() = 0;
  virtual Quarvo::QuestsJournal* QuestsJournal() = 0;
  virtual ItemPtr ItemInHand() = 0;  // the very stack that lies in the backpack

  virtual bool InBed() const = 0;
  virtual bool IsEnteringPortal() const = 0;
  virtual bool Deceased() const = 0;  // in a mini-game
  virtual void SetDeceased(bool value) = 0;

  // --- What happens to him
  virtual void UpdateCurrentPosition() = 0;  // he was moved: the events follow at once
  virtual void Propel(Engine::Vec3 direction, float force) = 0;
  virtual void ProduceImpactInternal(float value, Engine::Vec3 direction, const ItemPtr& item,
                                     KitloCore::DamageType type, Entity* attacker) = 0;
  virtual void IncreaseExhaustionInternal(KitloCore::ExhaustionType type) = 0;
  virtual void OnDeath(KitloCore::DamageType cause) = 0;
  virtual void Resurrect(Engine::Vec3 position) = 0;  // the place is his respawn point, whatever is given

  // --- What he does
  virtual void UseItemInHand(bool build, ItemAction action, BlockData onWhichUsed) = 0;  // wears it out
  virtual void SelectItemInCreativeBackpack(const ItemPtr& item) = 0;                    // and holds it
  virtual void SleepInBed(Vector3i bedPos) = 0;
  virtual void CancelSleep(bool success) = 0;
  virtual void GetPlayerOutOfBed() = 0;

  // --- Shared games
  virtual void RegisterNetworkPlayerProxy(NetworkPlayerProxy* proxy) = 0;
  virtual void InitializeDistributorUpgrade(const KitloCore::DistributorData& data) = 0;  // he pays for it
  virtual void PrepareForPeer2Peer() = 0;  // he gets off and lets go of his animals

  Engine::Event<const ItemPtr&, const ItemPtr&> OnItemInHandChange;  // previous, new
  // The player has shot: the item, its start, angle and direction, and its speed in blocks a second.
  Engine::Event<const ItemPtr&, Engine::Vec3, Engine::Vec3, Engine::Vec3, float> Shooted;
  Engine::Event<const ItemPtr&> ItemUsed, PickedUp;
  Engine::Event<const KitloCore::DistributorData&> UpgradeInitialized;
  Engine::Event<KitloCore::AnimantionType, bool> AnimationChanged;
  Engine::Event<bool, float> BowDrawn;  // in every frame of a draw: true, and how far it is drawn, 0 to 1
  Engine::Event<> BlockPut;             // he has placed or used a block, even when that opened a screen
  Engine::Event<float, Engine::Vec3> ReceiveDamage;
  Engine::Event<bool> DeceasedChanged;
  Engine::Event<DimensionType> DimensionChanged;
};

}  // namespace Qel::Quarvo
