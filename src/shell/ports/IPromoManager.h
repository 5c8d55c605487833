// Other products that the online service recommends, one at a time, while the menu is shown. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo {

struct PromoData {
  Engine::SpritePtr Sprite, Icon;
  std::string PromoName, ShopUrl;
  std::string Text;  // a caption; the service sends none
};
using PromoPtr = std::shared_ptr<const PromoData>;  // null: none

class IPromoManager {
 public:
  virtual ~IPromoManager() = default;

  virtual PromoPtr ActivePromo() const = 0;
  virtual void GetPromoData() = 0;  // chooses one; CheckPromoCompleted follows, as soon as the service has answered
  Engine::Event<const PromoPtr&> CheckPromoCompleted;
};

}  // namespace Qel::Quarvo
