// Pictures of items, found by kind and variant. Loaded once, with the program. Main thread.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>

#include "kitlo/enums/ItemId.h"

namespace Qel::Engine {
class Sprite;
}

namespace Qel::Quarvo {

class ResourceManager {
 public:
  ResourceManager() { LoadGameResources(); }

  void LoadGameResources() { LoadItemsAtlases(); }
  void LoadItemsAtlases();
  void UnloadGameResources() { UnloadItemAtlases(); }
  void UnloadItemAtlases() { _icons.clear(); }

  std::shared_ptr<Engine::Sprite> GetItemIcon(ItemId itemId, uint8_t decorId = 0) const;  // null: there is none

  // Pictures of furniture by number, from whoever looks after the models; empty while no world is loaded.
  std::function<std::shared_ptr<Engine::Sprite>(uint8_t)> FurnitureIcon;

 private:
  std::unordered_map<uint32_t, std::shared_ptr<Engine::Sprite>> _icons;  // by id << 8 | decor
};

}  // namespace Qel::Quarvo
