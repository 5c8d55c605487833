// Can be saddled, and then goes where its rider holds the carrot on a stick. Main thread.
#pragma once

#include "entities/species/tame/Mount.h"

namespace Qel::Quarvo {

class Pig final : public Mount {
 public:
  enum StateFlags { Saddled = 1 };                // as saved
  static constexpr int CARROT_ON_STICK_USE = -1;  // what a boost does to the durability of the carrot on a stick

  using Mount::Mount;

  bool IsSaddled() const;
  void SetIsSaddled(bool value);

  float RunSpeedUp() const override;
  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;
  void OnTick(int64_t tick) override;
  void DoDeathDrop(bool isBurning) override;
  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  void OnMounted() override;
  bool IsSteered() const;  // its rider holds the carrot
  void PlayRideAction();
  CreatureAction::TickResult RideTick();
  void RideUpdate();

  int _burstNoCarrotTicks = 0;  // above 0: it still runs fast; below: for so long nobody has steered
};

}  // namespace Qel::Quarvo
