/*
 * Fills a shop cell with an offer's goods, price and currency picture, and supplies the order in
 * which offers are listed. The cell is reused for other offers, so Initialize sets each of these
 * parts anew and Dispose lets the offer go.
 */
#include "ui/trade/NewShopItemViewer.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Styles.h"
#include "engine/ui/Ui.h"
#include "items/ShopItems.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo {

void NewShopItemViewer::OnCreate() {
  SelectableItemViewer::OnCreate();
  Engine::Bind(Engine::ObjectRef(&Object()), "Price", _price);
  Engine::Bind(Engine::ObjectRef(&Object()), "Currency", _currencyImage);
  // Kept before the first offer can replace it, as cells are reused and need it back.
  _defaultCurrencySprite = _currencyImage->Picture();
}

void NewShopItemViewer::Initialize(Offer offer, Params params, bool disablePriceIfZero) {
  _data = std::move(offer);
  BaseItemViewer::Initialize(ItemSet::GetItemClone(*_data), std::move(params));
  // A price of 0 is hidden only if the caller asks for it; otherwise "0" is shown.
  const bool hasPrice = !disablePriceIfZero || _data->Price != 0;
  _price->Object().SetActive(hasPrice);
  _currencyImage->Object().SetActive(hasPrice);
  _price->SetText(std::to_string(_data->Price));
  // Air as currency means that no item is asked for, so the picture from the layout returns.
  _currencyImage->SetPicture(
      _data->CurrencyItemId == ItemId::Air
          ? _defaultCurrencySprite
          : IServiceLocator::Instance->ResourceManager()->GetItemIcon(_data->CurrencyItemId, _data->CurrencyDecorId));
}

void NewShopItemViewer::ShowAffordable(bool on) { Engine::Ui::SetStyle(*_price, on ? "Small" : "Error"); }

void NewShopItemViewer::Dispose() {
  SelectableItemViewer::Dispose();
  _data = nullptr;
}

bool NewShopItemViewer::CheckIfLessThen(const Offer& offer, const Offer& other) {
  const ItemMaterial material = GetItemMaterial(*ItemSet::GetItem(*offer));
  const ItemMaterial otherMaterial = GetItemMaterial(*ItemSet::GetItem(*other));
  // With equal materials, a price of 5 comes before 8, and equal prices put neither first.
  return material == otherMaterial ? offer->Price < other->Price : CompareWith(material, otherMaterial);
}

}  // namespace Qel::Quarvo
