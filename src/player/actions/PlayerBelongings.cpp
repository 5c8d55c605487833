#include "player/actions/PlayerBelongings.h"

#include <algorithm>

#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

void PlayerBelongings::PickUp(DropableItem& item, const std::string& playerId) {
  IPlayerStats* stats = _player.PlayerStats();
  if (!stats || stats->IsDead() || !_player.Backpack()) return;
  if (!item.CanBeAddedToInventory || item.ItemProperties.Durability() <= 0) return item.Dispose();
  ISoundManager* sounds = _container.SoundsManager();
  const Engine::Vec3 place = _player.TrPosition();

  if (item.ItemId == ItemId::XpOrb) {
    const int experience = item.ExperienceCount;
    IEffectManager* effects = _player.PlayerMob() ? _player.PlayerMob()->Effects() : nullptr;
    const bool hasMended = effects && effects->ApplyMending(experience);
    item.Pickup(1, playerId);
    if (hasMended) return;
    stats->ChangeExperience(experience);
    if (sounds) sounds->PlayExperienceOrb(place);
    return;
  }
  const ItemsHolder<Item>& backpack = *_player.Backpack();
  const bool isCreative = _container.GameData()->WorldData.GameType == KitloCore::GameType::Creative;
  const bool hasIt = backpack.GetFirstIndexWithSameItem([&](const Item& own) { return own.IsSameItem(item); }) >= 0;
  if (item.ItemId == ItemId::Trident && isCreative && hasIt) return item.Pickup(item.StackCount(), playerId);

  const int count = std::min(Helper::CanSwapCount(item, backpack), item.StackCount());
  if (count < 1) return;
  const ItemPtr taken = item.Item::Clone();
  taken->SetStackCount(count);
  const int added = _player.Backpack()->Add(taken, count, true);
  if (added < 1) return;
  item.Pickup(added, playerId);
  if (item.ItemId == ItemId::Wood && _container.GameServicesController())
    _container.GameServicesController()->UnlockAchievement(AchievementName::CollectWood,
                                                           _container.GameData()->WorldData.WasCreative);
  if (sounds) sounds->PlayPickUp(place);
}

}  // namespace Qel::Quarvo
