// What the creative inventory shows: the catalogue by tabs and groups, and all names to search in. Its items are the
// prototypes of the catalogue; whoever takes one clones it. Main thread.
#pragma once

#include <map>
#include <span>
#include <vector>

#include "blocks/BlockInventoryType.h"
#include "engine/text/UpperCase.h"
#include "items/Item.h"
#include "kitlo/enums/SystemLanguage.h"

namespace Qel::Quarvo {

class ILocalizationController;

class CreativeBackpack {
 public:
  struct Group {
    ItemContainerType Type;
    std::vector<const Item*> Items;
  };
  struct NamedItem {
    Engine::SearchText Name;
    const Quarvo::Item* Item;
  };

  explicit CreativeBackpack(const ILocalizationController& texts);  // which must outlive it

  // The groups of a tab in the order of their first item; null for a tab that has none.
  const std::vector<Group>* GetContainers(BlockInventoryType type) const;
  std::span<const ItemPtr> GetFurniture() const;
  const std::vector<const Item*>& GetAllItems() const { return _allItems; }
  // The names of all items, for the search, in the language of the game.
  const std::vector<NamedItem>& GetAllItemsByNames();
  KitloCore::SystemLanguage Language() const;

 private:
  const ILocalizationController& _texts;
  std::map<BlockInventoryType, std::vector<Group>> _tabs;
  std::vector<const Item*> _allItems;
  std::vector<NamedItem> _names;  // made when first asked for
  KitloCore::SystemLanguage _language{};
};

}  // namespace Qel::Quarvo
