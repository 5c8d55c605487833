// One outfit among those to choose from: its picture, and its price while the player does not own it. On a toggle with
// the parts "Picture" and "Price". Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/ui/Toggle.h"
#include "render/objects/WorldObjectNames.h"
#include "shell/records/ShopRecords.h"

namespace Qel::Quarvo {

class SkinBanner : public Engine::Component {
 public:
  static constexpr MenuObject KIND = MenuObject::SkinBanner;
  static constexpr const char* CONTAINER = "SkinBannersContainer";

  Engine::Event<const ShopSkin&> SkinSelected;  // also again, when it is chosen already

  void Init(const ShopSkin& skin, bool selected);
  void Select();
  const ShopSkin& Skin() const { return _shopSkin; }
  std::string GetPrice() const;  // as it is written on it

 protected:
  void OnCreate() override;

 private:
  Engine::Ref<Engine::Toggle> _toggle;
  Engine::Subscription _click;
  ShopSkin _shopSkin;
};

inline bool IsOwned(const ShopSkin& skin) { return skin.IsPurchased || skin.Price < 1; }

}  // namespace Qel::Quarvo
