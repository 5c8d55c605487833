// What the creative inventory shows: the catalogue by tabs and groups, and all names to search in. Its items are the
// prototypes of the catalogue; whoever takes one clones it. Main thread.
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "blocks/BlockInventoryType.h"
#include "items/Item.h"

namespace Qel::Quarvo {

class ILocalizationController;

class CreativeBackpack {
 public:
  struct Group {
    ItemContainerType Type;
    std::vector<const Item*> Items;
  };
  struct NamedItem {
    std::string Name;  // ToPlainCapitals() of what is shown
    const Quarvo::Item* Item;
  };

  explicit CreativeBackpack(const ILocalizationController& texts);  // which must outlive it

  // The groups of a tab in the order of their first item; null for a tab that has none.
  const std::vector<Group>* GetContainers(BlockInventoryType type) const;
  std::span<const ItemPtr> GetFurniture() const;
  const std::vector<const Item*>& GetAllItems() const { return _allItems; }
  // The names of all items, for the search. Made when first asked for, in the language of that moment.
  const std::vector<NamedItem>& GetAllItemsByNames();

 private:
  const ILocalizationController& _texts;
  std::map<BlockInventoryType, std::vector<Group>> _tabs;
  std::vector<const Item*> _allItems;
  std::vector<NamedItem> _names;
};

}  // namespace Qel::Quarvo
