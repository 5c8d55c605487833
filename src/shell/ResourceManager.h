// Pictures of items, found by kind and variant. Loaded once, with the program. Main thread.
#pragma once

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
  void UnloadGameResources() { _icons.clear(); }

  std::shared_ptr<Engine::Sprite> GetItemIcon(ItemId itemId, uint8_t decorId = 0) const;  // null: there is none

 private:
  std::unordered_map<uint32_t, std::shared_ptr<Engine::Sprite>> _icons;  // by id << 8 | decor
};

}  // namespace Qel::Quarvo
