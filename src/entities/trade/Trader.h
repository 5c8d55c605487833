// A villager, or a guest of the season, who trades. Main thread.
//
// Traders of one profession share their goods: whenever one of them draws them anew, all offer the new ones, and one
// whose screen is open says so.
#pragma once

#include <map>
#include <vector>

#include "entities/ai/CreatureBrains.h"
#include "entities/trade/Bargain.h"
#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

struct TraderConfiguration {
  EntityId TraderId = EntityId::NotSet;
  int Tier = 1, MaxTraderTier = 1, Reputation = 0;
  std::vector<Bargain>* Bargains = nullptr;  // of the profession, in the order in which they are shown
};

class Human : public CreatureBrains {  // flees only when hit, not from creatures that come near
 public:
  using CreatureBrains::CreatureBrains;

  void OnEntityPositionUpdated(Vector3i, LivingCreature&) override {}
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
};

class Trader : public Human {
 public:
  static constexpr int MinTradesToBlock = 2, MaxTradesToBlock = 12;  // how often a bargain can be had in a row
  static constexpr int SLOTS = 36;
  static constexpr float SquareDistanceForButtonAppearance = 25;  // blocks

  explicit Trader(IServiceLocator& container) : Human(container) {}
  ~Trader() override { SetIsTrading(false); }

  Engine::Event<int, bool> BargainStateChanged;  // id, can it be had?
  Engine::Event<> TraderTierIncreased;
  Engine::Event<int> TradeRefreshed;  // id of a bargain whose goods have changed
  Engine::Event<> Damaged;
  Engine::Event<Vector3i> VoxelPositionChanged;

  bool IsTrading() const { return _served == this; }  // his screen is open
  void SetIsTrading(bool value);
  std::vector<uint8_t> BlockedBargains;
  std::map<uint8_t, uint8_t> FinishedBargains;  // how often each was made since it was last blocked
  KitloCore::ItemsHolder<Item> Backpack{SLOTS};

  int TraderTier() const;
  int Reputation() const;
  bool CanBlockTrades() const;  // else a bargain can be had for ever
  void SetTraderConfiguration(const TraderConfiguration& configuration);
  std::vector<const Bargain*> GetBargains() const;        // that can be had now
  const Bargain* GetBargain(int id) const;                // null: he has none with that id
  virtual bool Trade(IPlayerController& player, int id);  // false: nothing changes

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void Dispose() override;
  bool ProduceImpact(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                     KitloCore::DamageType type, Entity* who) override;
  void OnVoxelPositionChanged(Vector3i pos) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 protected:
  // Whether he serves that player at all: both are free, and the player does not look at a building plan.
  bool IsFreeFor(const IPlayerController& player) const;

 private:
  friend class EventTraderBrains;
  // Draws all goods of his profession, and reads his state from the record.
  void Open(const TraderConfiguration& configuration, const EntityData& data);
  Bargain* Find(int id) const;
  bool CanPay(const Bargain& bargain, const KitloCore::ItemsHolder<Item>& backpack) const;
  void HandOver(const ItemPtr& goods, IPlayerController& player);
  void TryLearn(int luck);  // may raise his tier and unblock all blocked bargains
  bool TryBlock(Bargain& bargain, int luck);
  void Report(const Bargain& bargain) const;

  static inline Trader* _served = nullptr;  // the one whose screen is open

  std::vector<Bargain>* _bargains = nullptr;
  int _maxTraderTier = 1;
};

namespace TraderSet {
const TraderConfiguration& GetTraderConfiguration(EntityId profession);
const TraderConfiguration& GetEventTraderConfiguration(SeasonEventType event);
}  // namespace TraderSet

}  // namespace Qel::Quarvo
