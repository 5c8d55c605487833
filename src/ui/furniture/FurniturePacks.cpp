/*
 * Groups furniture by the pack tokens of its pieces, orders the groups by creation time, and
 * deletes pieces, telling the player when that cannot be saved. Sort and NameOf share the heads
 * that Find remembers.
 */
#include "ui/furniture/FurniturePacks.h"

#include <algorithm>
#include <stdexcept>

#include "content/catalogues/FurnitureBundleManager.h"
#include "core/DebugQel.h"
#include "furniture/FurnitureInfo.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

// A pack that cannot be loaded keeps an empty name and time 0 and is not tried again. The
// reference stays valid, as a map does not move its entries.
const FurniturePacks::Head& FurniturePacks::Find(const std::string& token) {
  const auto [head, isNew] = _heads.try_emplace(token);
  if (isNew && !token.empty())
    if (const FurnitureBundlePtr pack = FurnitureBundleManager::LoadHead(token))
      head->second = {pack->Name, pack->CreationTime};
  return head->second;
}

std::vector<FurniturePacks::Pack> FurniturePacks::Sort(const IFurnitureManager& furniture,
                                                       std::span<const ItemPtr> items) {
  std::vector<Pack> packs;
  for (const ItemPtr& item : items) {
    const FurnitureInfo* info = furniture.GetFurnitureInfo(*item);
    const std::string token = info ? info->BundleToken : std::string();
    auto pack = std::ranges::find(packs, token, &Pack::Token);
    if (pack == packs.end()) pack = packs.insert(pack, {token, {}});
    pack->Items.push_back(item);
  }
  // The empty token has time 0 and so precedes packs with positive times: 50, 0, 20 become 0, 20,
  // 50.
  std::ranges::stable_sort(packs, {}, [this](const Pack& pack) { return Find(pack.Token).CreationTime; });
  return packs;
}

bool TryToSave(const std::function<void()>& run) {
  try {
    run();
    return true;
  } catch (const std::runtime_error& failure) {
    Core::DebugQel::LogException(failure);
    UIManager::Instance().ShowNotice(UIElement::FurnitureNotSaved);
    return false;
  }
}

bool DeleteFurniture(IServiceLocator& container, const std::vector<ItemPtr>& items) {
  return TryToSave([&] {
    std::vector<uint8_t> ids;
    for (const ItemPtr& item : items) ids.push_back(uint8_t(item->DecorId));
    // If this throws, the next line is skipped and the stacks stay with the player.
    container.FurnitureManager()->ExchangeFurniture(ids, {});
    container.FurnitureBundleManager()->TakeStacks(ids);
  });
}

}  // namespace Qel::Quarvo
