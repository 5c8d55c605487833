#include "ui/items/ItemViewers.h"

#include "engine/scene/SceneObject.h"
#include "engine/ui/Image.h"
#include "engine/ui/Toggle.h"

namespace Qel::Quarvo {

void ItemViewer::Init(Shown item) {
  Params params;
  if (_longClickEnabled)
    params = std::make_shared<InteractionParams>(InteractionParams{
        .Held = [this](BaseItemViewer&, float progress) { OnHoldFinishedEvent.Raise(*this, progress); }});
  Initialize(std::move(item), std::move(params));
}

void ItemViewer::SetLongClick(bool on) {
  _longClickEnabled = on;
  Init(Item());
}

void ItemViewer::Refresh() {
  BaseItemViewer::Refresh();
  _shownCount = Item() ? Item()->StackCount() : 0;
}

void ItemViewer::SetCount(int count, bool showOne) {
  _shownCount = count;
  BaseItemViewer::ShowCount(ShowsCount ? count : 0, showOne ? 1 : 2);
}

void ItemViewer::ShowCount(bool show) {
  ShowsCount = show;
  Refresh();
}

void ItemViewer::EnableBackground(bool enable) {
  if (const auto background = Object().Find<Engine::Image>()) background->SetAlpha(enable ? 1 : 0);
}

bool ItemViewer::IsShimmering() const {
  if (!Item() || BaseItemViewer::IsShimmering()) return Item() != nullptr;
  const ItemId id = Item()->ItemId;
  return Item()->ItemProperties.Potion.PotionType != KitloCore::PotionType::None && id != ItemId::Potion &&
         id != ItemId::Splash_Potion && id != ItemId::Lingering_Potion;
}

void CreativeItemViewer::OnCreate() {
  ItemViewer::OnCreate();
  DisableLongClick();
}

void SelectedItemViewer::OnCreate() {
  _item = Object().Find<Quarvo::ItemViewer>(true);
  _toggle = Object().Find<Engine::Toggle>();
  if (!_item || !_toggle) return;
  _clicks = _item->OnItemClickEvent.Subscribe([this](Quarvo::ItemViewer&) {
    if (_toggle->IsOn())
      OnSelect.Raise(*this);
    else
      _toggle->SetOn(true);
  });
  _changes = _toggle->Changed.Subscribe([this](bool on) {
    if (on) OnSelect.Raise(*this);
  });
}

}  // namespace Qel::Quarvo
