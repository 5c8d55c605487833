/*
 * Sorts the catalogue once, in the constructor, into tabs and their groups, and into one flat list
 * that follows the order of TABS. The search names are built from that flat list on demand and
 * kept until the language changes. Items are held as plain pointers, so the catalogue must outlive
 * this object.
 */
#include "items/CreativeBackpack.h"

#include <algorithm>
#include <utility>

#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "shell/ILocalizationController.h"

namespace Qel::Quarvo {

CreativeBackpack::CreativeBackpack(const ILocalizationController& texts) : _texts(texts) {
  struct Tab {
    BlockInventoryType Type;
    std::span<const Item* const> Items;
  };
  const Tab TABS[] = {
      {BlockInventoryType::Food, ItemSet::GetFoodItems()},
      {BlockInventoryType::Equipment, ItemSet::GetEquipmentItems()},
      {BlockInventoryType::Decoration, ItemSet::GetDecorationItems()},
      {BlockInventoryType::Blocks, ItemSet::GetBlocksItems()},
      {BlockInventoryType::Other, ItemSet::GetOtherItems()},
      {BlockInventoryType::Mechanisms, ItemSet::GetMechanismsItems()},
  };
  for (const Tab& tab : TABS) {
    std::vector<Group>& groups = _tabs[tab.Type];
    for (const Item* item : tab.Items) {
      auto group = std::ranges::find(groups, item->ContainerType, &Group::Type);
      // Inserting at the end keeps groups in order of first appearance: container types 3, 5, 3
      // give the groups 3 and 5.
      if (group == groups.end()) group = groups.insert(group, {item->ContainerType, {}});
      group->Items.push_back(item);
      _allItems.push_back(item);
    }
  }
}

const std::vector<CreativeBackpack::Group>* CreativeBackpack::GetContainers(BlockInventoryType type) const {
  auto tab = _tabs.find(type);
  // Null means a type outside TABS; a listed tab without items yields an empty list.
  return tab == _tabs.end() ? nullptr : &tab->second;
}

std::span<const ItemPtr> CreativeBackpack::GetFurniture() const { return ItemSet::GetFurnitureItems(); }

const std::vector<CreativeBackpack::NamedItem>& CreativeBackpack::GetAllItemsByNames() {
  // Stores the new language while comparing the old one.
  if (std::exchange(_language, Language()) != Language()) _names.clear();
  if (_names.empty())
    for (const Item* item : _allItems) _names.push_back({Engine::SearchText(GetDescription(*item, _texts)), item});
  return _names;
}

KitloCore::SystemLanguage CreativeBackpack::Language() const { return _texts.SystemLanguage(); }

}  // namespace Qel::Quarvo
