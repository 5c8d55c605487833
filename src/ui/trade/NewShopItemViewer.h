// An offer in the grid of a shop: the goods, how many of them, and the price. Main thread.
#pragma once

#include "ui/items/BaseItemViewer.h"

namespace Qel::Quarvo {

struct ShopItem;

class NewShopItemViewer final : public SelectableItemViewer {
 public:
  static constexpr GameObject KIND = GameObject::NewShopItemViewer;
  static constexpr const char* CONTAINER = "NewShopItemViewersContainer";
  using Offer = std::shared_ptr<const ShopItem>;

  // Shows an offer, whose goods the catalogue must have.
  void Initialize(Offer offer, Params params, bool disablePriceIfZero = false);
  const Offer& Data() const { return _data; }  // null: nothing is shown
  void Dispose() override;
  void ShowAffordable(bool on);  // else the price is red
  bool CanShowCount() const override { return true; }

  // Whether an offer is listed before another. Among goods of one material the cheaper one comes first, else the lower
  // material. No strict order.
  static bool CheckIfLessThen(const Offer& offer, const Offer& other);

 protected:
  void OnCreate() override;

 private:
  Offer _data;
  Engine::Ref<Engine::Label> _price;
  Engine::Ref<Engine::Image> _currencyImage;
  Engine::SpritePtr _defaultCurrencySprite;  // coins
};

}  // namespace Qel::Quarvo
