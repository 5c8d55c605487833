// A player with a body, belongings and feelings. Members answer "not there" until the body, the bags and the rest
// exist: a player may also be no more than a camera. Main thread.
#pragma once

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DimensionType.h"
#include "native/BlockData.h"
#include "shell/ports/INetworkPlayer.h"

namespace Qel::Quarvo {

class BaseHandController;
class Entity;
class Hotbar;
class IPlayerStats;
class PlayerMob;
class QuestsJournal;

class IPlayerController : public INetworkPlayer {
 public:
  virtual const std::string& PlayerOfflineId() const { return PlayerId(); }
  virtual bool IsCanWrite() const { return true; }  // may change the blocks of the world
  virtual void SetIsCanWrite(bool) {}
  virtual bool IsTrading() const { return false; }
  virtual void SetIsTrading(bool) {}

  int SideSize() const { return (WorldSize() - 1) / 2; }   // half width of his loaded area, columns
  int BorderSize() const { return SideSize() * 16 + 16; }  // from his column to its edge, blocks
  virtual float FieldOfView() const = 0;                   // degrees
  virtual Engine::Vec3 TrForward() const = 0;
  virtual Engine::Vec3 Velocity() const { return {}; }  // blocks a second

  virtual Quarvo::PlayerMob* PlayerMob() { return nullptr; }
  virtual IPlayerStats* PlayerStats() { return nullptr; }
  virtual Quarvo::Hotbar* Hotbar() { return nullptr; }
  virtual BaseHandController* Hand() { return nullptr; }
  virtual Quarvo::QuestsJournal* QuestsJournal() { return nullptr; }
  virtual std::shared_ptr<Item> ItemInHand() { return nullptr; }

  virtual bool InBed() const { return false; }
  virtual bool IsEnteringPortal() const { return false; }
  virtual bool Deceased() const { return false; }
  virtual void SetDeceased(bool) {}

  virtual void UpdateCurrentPosition() {}
  virtual void Propel(Engine::Vec3 /*direction*/, float /*force*/) {}
  virtual void ProduceImpactInternal(float /*value*/, Engine::Vec3 /*dir*/, std::shared_ptr<Item> /*item*/, DamageType,
                                     Entity* /*attacker*/) {}
  virtual void UseItemInHand(bool /*build*/, int /*itemAction*/, BlockData /*onWhichUsed*/) {}
  virtual void Resurrect(Engine::Vec3 /*position*/) {}
  virtual void OnDeath(DamageType /*cause*/) {}
  virtual void SleepInBed(Vector3i /*bedPos*/) {}
  virtual void CancelSleep(bool /*success*/) {}
  virtual void GetPlayerOutOfBed() {}
  virtual void PrepareForPeer2Peer() {}

  Engine::Event<std::shared_ptr<Item>, std::shared_ptr<Item>> OnItemInHandChange;  // previous, new
  Engine::Event<std::shared_ptr<Item>> ItemUsed, PickedUp;
  Engine::Event<float, Engine::Vec3> ReceiveDamage;
  Engine::Event<bool> DeceasedChanged;
  Engine::Event<DimensionType> DimensionChanged;
};

}  // namespace Qel::Quarvo
