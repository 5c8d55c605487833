// Figures of a mini-game that stand on their spot: a shop, and what hands out items. Nothing hurts or moves them. The
// mini-game tells each what it has. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "entities/LivingCreature.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/trade/Trader.h"
#include "kitlo/records/MinigameMap.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

struct ShopItem;

// What the two figures below share: it idles, keeps the data given through SetConfiguration, and
// answers the hooks of a living creature with nothing. A subclass adds only what it shows and what
// happens on use.
template <class T>
class StillHuman : public Human {
 public:
  // Compared with a squared length, so it stands for three blocks; a player at exactly three is
  // still in reach.
  static constexpr float SquareDistanceForButtonAppearance = 9;  // blocks

  using Human::Human;

  void SetConfiguration(T data) { _config = std::move(data); }
  const T& Config() const { return _config; }

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override {
    Human::Init(chunk, data, loaded);
    // Started once here, because the empty PlanAction chooses no action later.
    CreatureActions::PlayIdle(*this);
  }
  // Answers false without passing the hit on to Human, so it ends here.
  bool ProduceImpact(float, Engine::Vec3, const std::shared_ptr<Item>&, KitloCore::DamageType, Entity*) override {
    return false;
  }
  void OnTick(int64_t) override {}
  void PlanAction() override {}
  // Whoever asks for a goal gets the cell he already stands in.
  bool ForceMoveTo(Vector3i& pos, bool) override {
    pos = Creature()->VoxelPosition();
    return true;
  }
  void RaiseInWaterStateChanged(InLiquidState) override {}
  void RaiseFireStateChangedEvent(FireState) override {}
  void RaiseInLavaStateChanged(InLiquidState) override {}
  void RaiseNearCactusStateChanged(bool) override {}
  void RaiseSuffocatingStateChanged(bool) override {}

 protected:
  // Null and death are tested first, since the distance needs a player to read from; for both the
  // answer is out of reach.
  bool IsInReach(const IPlayerController* player) const {
    return player && !player->Deceased() &&
           Engine::SquaredLength(player->TrPosition() - Position()) <= SquareDistanceForButtonAppearance;
  }

 private:
  T _config;
};

class Shopkeeper final : public StillHuman<std::vector<std::shared_ptr<const ShopItem>>> {
 public:
  using StillHuman::StillHuman;

  void InitView() override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
};

class Distributor final : public StillHuman<KitloCore::DistributorData> {
 public:
  using StillHuman::StillHuman;

  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
};

}  // namespace Qel::Quarvo
