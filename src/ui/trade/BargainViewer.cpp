/*
 * Fills a row of the trade screen from a bargain and keeps the selection of the row and its item
 * cells in step. Clicks on the row or on a cell all end in Select, which tells the group above,
 * lights the cells and then raises Selected. The cells must exist before a bargain is set, and the
 * missing marks are worked out from the items the cells hold, so ShowMissing belongs after
 * Initialize.
 */
#include "ui/trade/BargainViewer.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "engine/ui/Image.h"
#include "engine/ui/Ui.h"
#include "entities/trade/Bargain.h"
#include "kitlo/ItemsHolder.h"

namespace Qel::Quarvo {

void BargainItemViewer::OnCreate() {
  SelectableItemViewer::OnCreate();
  Object().Child("Selected")->Find<Engine::Image>()->SetAlpha(0.35f);  // pale: the row has its own selection frame
}

void BargainViewer::OnCreate() {
  const char* const names[] = {"Price0", "Price1", "Obtain"};
  // The order of the names fixes the indexes: 0 and 1 are prices, and 2, which is MOST_PRICES, is
  // the goods.
  for (size_t i = 0; i < std::size(names); ++i)
    _viewers[i] = Engine::FindPart(Engine::ObjectRef(&Object()), names[i])->Add<BargainItemViewer>();
  if (const auto control = Object().Find<Engine::Control>()) _clicks = control->Clicked.Subscribe([this] { Select(); });
}

void BargainViewer::Initialize(const Bargain& bargain) {
  _id = bargain.Id;
  // A tap on an item tells what it is, and chooses the row, too.
  const auto params = BaseItemViewer::InteractionParams::OnClicked([this](BaseItemViewer&) { Select(); });
  const std::vector<ItemPtr>& price = bargain.GeneratedContribute();
  for (size_t i = 0; i < MOST_PRICES; ++i) {
    // With a single price, cell 1 is hidden and given a null item, which also clears what an
    // earlier bargain left there. Price entries beyond MOST_PRICES are not shown.
    _viewers[i]->Object().SetActive(i < price.size());
    _viewers[i]->Initialize(i < price.size() ? price[i]->Clone() : nullptr, params);
  }
  _viewers[MOST_PRICES]->Initialize(bargain.GeneratedObtain()->Clone(), params);
  Show(_isSelected);
}

bool BargainViewer::ShowMissing(const KitloCore::ItemsHolder<Item>& backpack) {
  bool hasAll = true;
  for (size_t i = 0; i < MOST_PRICES; ++i) {
    const BaseItemViewer::Shown price = _viewers[i]->Item();
    // An empty cell asks for nothing and counts as paid. Otherwise kind and decor must both match:
    // 4 counted against a price of 5 marks the cell as missing.
    const bool isThere = !price || backpack.GetItemsCount([&](const Item& item) {
      return item.ItemId == price->ItemId && item.DecorId == price->DecorId;
    }) >= price->StackCount();
    Engine::FindPart(Engine::ObjectRef(&_viewers[i]->Object()), "Missing")->SetActive(!isThere);
    // The loop does not stop at the first lack, since each cell needs its mark set or cleared.
    hasAll = hasAll && isThere;
  }
  return hasAll;
}

void BargainViewer::Show(bool selected) {
  Object().Child("Selected")->SetActive(selected);
  for (const auto& viewer : _viewers)
    if (selected && viewer->Item())
      viewer->Select();
    else
      viewer->Deselect();
}

void BargainViewer::Select() {
  if (_isSelected) return;
  if (const auto group = Object().FindAbove<SelectableGroup>())
    group->OnSelected(Engine::Ref<ISelectable>(this, Life()));
  // Set before the cells are selected, so that a call coming back into Select returns at once.
  _isSelected = true;
  Show(true);
  Selected.Raise(*this);
}

void BargainViewer::Deselect() {
  _isSelected = false;
  Show(false);
}

}  // namespace Qel::Quarvo
