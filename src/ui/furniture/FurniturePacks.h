// The furniture of the world by the packs that it came with, and deleting some of it. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "items/Item.h"

namespace Qel::Quarvo {

class IFurnitureManager;
class IServiceLocator;

class FurniturePacks {
 public:
  struct Pack {
    std::string Token;  // empty: the player's own
    std::vector<ItemPtr> Items;
  };

  // Sorts furniture by packs: the player's own first, then from the oldest pack on.
  std::vector<Pack> Sort(const IFurnitureManager& furniture, std::span<const ItemPtr> items);
  const std::string& NameOf(const std::string& token) { return Find(token).Name; }  // empty: it is not on this device

 private:
  struct Head {
    std::string Name;
    int64_t CreationTime = 0;
  };
  const Head& Find(const std::string& token);  // name and time of a pack, read once

  std::map<std::string, Head> _heads;
};

// Runs something that writes files. False: it could not be written, which the player is told.
bool TryToSave(const std::function<void()>& run);

// Deletes models of furniture, with their pieces in the world and the player's stacks of them.
bool DeleteFurniture(IServiceLocator& container, const std::vector<ItemPtr>& items);

}  // namespace Qel::Quarvo
