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

  // The player's own first, then the oldest pack.
  std::vector<Pack> Sort(const IFurnitureManager& furniture, std::span<const ItemPtr> items);
  const std::string& NameOf(const std::string& token) { return Find(token).Name; }  // empty: it is not on this device

 private:
  struct Head {
    std::string Name;
    int64_t CreationTime = 0;
  };
  const Head& Find(const std::string& token);  // kept from the first time on

  std::map<std::string, Head> _heads;
};

// False: something could not be written, which the player is told.
bool TryToSave(const std::function<void()>& run);

// These models go, with their pieces and with what the player has of them.
bool DeleteFurniture(IServiceLocator& container, const std::vector<ItemPtr>& items);

}  // namespace Qel::Quarvo
