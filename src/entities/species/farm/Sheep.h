// Is shorn for its wool, dyed in sixteen colours, and must graze before the wool grows back. Main thread.
#pragma once

#include "engine/base/Color.h"
#include "entities/ai/CreatureBrains.h"
#include "kitlo/enums/ItemTypes.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Sheep final : public CreatureBrains {
 public:
  using CreatureBrains::CreatureBrains;

  bool Wool() const;  // false: it is shorn
  void SetWool(bool value);
  KitloCore::ColorId WoolColor() const;
  void SetWoolColor(KitloCore::ColorId color);
  int TimeToWool() const;  // ticks; below 0: it has not grazed yet
  bool TryEatBlock();      // the grass where it stands; false: there is none

  void Init(Chunk* chunk, const EntityData& data, bool loaded) override;
  void InitView() override;
  void OnTick(int64_t tick) override;
  void OnDead() override;
  void Dispose() override;
  void DoDeathDrop(bool isBurning) override;
  void TuneChildData(CreatureBrains& partner, EntityData& data) override;
  void SetMeshRendererVisibility(bool value, EntityGo* view, bool first) override;
  void OnViewTransformUpdated() override;
  bool IsItemAttracted(PlayerMob& player, KitloCore::ItemId item) override;
  UIElement GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;
  void DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) override;

 private:
  enum Word { Shorn, Colour, Regrowth };  // as saved

  void Set(Word word, int value);
  void Shear(Item& shears, IPlayerController* player);  // null: a dispenser does it
  void ShowWool();
  Engine::Routine EatBlock(Vector3i pos, BlockData seen);

  TickRoutine _meal;
  Engine::Color _shownColor;
};

}  // namespace Qel::Quarvo
