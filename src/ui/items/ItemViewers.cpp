/*
 * Registers the pooled kinds of cell and defines what sets them apart. An ItemViewer gives each
 * press its own CancelHandler: pressing down, a click and a full hold all go through EndPress,
 * which retires the current one and tells whether it was still valid. Remove cancels it, so a
 * press begun on a stack that was taken away comes to nothing. Clicks and holds leave as events,
 * which the owner of the cell subscribes to.
 */
#include "ui/items/ItemViewers.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Styles.h"
#include "engine/ui/Toggle.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

void RegisterItemViewers(IServiceLocator& container) {
  PooledBanner<SimpleItemViewer>::Register(container);
  PooledBanner<FoldedCreativeItemViewer>::Register(container);
  PooledBanner<CreativeItemViewerContainer>::Register(container);
  PooledBanner<NewSurvivalItemViewer>::Register(container);
  PooledBanner<SelectableItemViewer>::Register(container);
  PooledBanner<ItemViewer>::Register(container);
  PooledBanner<CreativeItemViewer>::Register(container);
}

void CreativeItemViewerContainer::OnContainerClicked() {
  BaseItemViewerContainer::OnContainerClicked();
  // The state has already turned, so a tap on a folded group passes false.
  if (const auto tapped = Tapped) tapped(IsFolded());  // a copy: the handler sets up this cell anew
}

void FurnaceSelectableItemViewer::SetState(bool active) {
  // The cell needs a Button, and a child "Selected" with an Image.
  Engine::Ui::SetStyle(*Object().Find<Engine::Button>(), active ? "HotCell" : "Cell");
  Object()
      .Child("Selected")
      ->Find<Engine::Image>()
      ->SetPicture(Engine::Resources::Load<Engine::Sprite>(active ? "Ui/SelectedHot" : "Ui/Selected"));
}

void ItemViewer::OnCreate() {
  BaseItemViewer::OnCreate();
  if (const auto control = Object().Find<Engine::Control>())
    _presses = control->Down.Subscribe([this](int, Engine::Vec2) { EndPress(); });  // ends the press before
}

bool ItemViewer::EndPress() {
  // The fresh handler is in place before anyone hears of the press, so a handler that calls Remove
  // cancels the new one and not the press being counted.
  const auto press = std::exchange(CancelHandler, std::make_shared<Quarvo::CancelHandler>());
  const bool counts = !press->Canceled;
  press->Cancel();
  return counts;
}

void ItemViewer::OnClicked() {
  // The base is not called, so a click here neither shows the description nor reaches Clicked.
  if (EndPress()) OnItemClickEvent.Raise(*this);
}

void ItemViewer::OnHeld(float progress) {
  if (EndPress()) BaseItemViewer::OnHeld(progress);
}

void ItemViewer::ShowHold(float progress) {
  // ResetHolding calls this again with 0, which passes the check, so it does not go round.
  if (progress > 0 && CancelHandler->Canceled) return ResetHolding();
  // Without _canBeFilled the bar stays empty, but the hold itself still runs and is reported.
  BaseItemViewer::ShowHold(_canBeFilled ? progress : 0);
}

void ItemViewer::Remove() {
  CancelHandler->Cancel();
  Init(nullptr);
}

void ItemViewer::Dispose() {
  OnHoldFinishedEvent.Clear();
  OnItemClickEvent.Clear();
  // The settings come before Remove, because that ends in a Refresh which draws with them. The
  // long-click setting is left as it is.
  _showCount = true;
  _canBeFilled = false;
  SetIconAlpha(1);
  EnableBackground(false);
  Remove();
}

void ItemViewer::Init(Shown item) {
  Params params;
  if (_longClickEnabled)
    params = std::make_shared<InteractionParams>(InteractionParams{
        .Held = [this](BaseItemViewer&, float progress) { OnHoldFinishedEvent.Raise(*this, progress); }});
  Initialize(std::move(item), std::move(params));
}

void ItemViewer::SetLongClick(bool on) {
  _longClickEnabled = on;
  // With the same stack only the params change, and its subscriptions stay.
  Init(Item());
}

void ItemViewer::Refresh() {
  BaseItemViewer::Refresh();
  // A number given by SetCount therefore lasts only until the next Refresh.
  _shownCount = Item() ? Item()->StackCount() : 0;
}

void ItemViewer::SetCount(int count, bool showOne) {
  _shownCount = count;
  BaseItemViewer::ShowCount(_showCount ? count : 0, showOne ? 1 : 2);
}

void ItemViewer::ShowCount(bool show) {
  _showCount = show;
  Refresh();
}

void ItemViewer::EnableBackground(bool enable) {
  if (const auto background = Object().Find<Engine::Image>()) background->SetAlpha(enable ? 1 : 0);
}

bool ItemViewer::IsShimmering() const {
  // Past this line there is a stack without active enchantment. It shimmers if it has a potion
  // type, unless it is one of the three potions themselves.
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
    // Setting a toggle that is already on changes nothing, so the event is raised here; otherwise
    // it is left to Changed below.
    if (_toggle->IsOn())
      RaiseItemSelected();
    else
      _toggle->SetOn(true);
  });
  _changes = _toggle->Changed.Subscribe([this](bool on) {
    if (on) RaiseItemSelected();
  });
}

}  // namespace Qel::Quarvo
