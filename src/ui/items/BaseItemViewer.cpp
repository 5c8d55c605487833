/*
 * Binds one stack to the parts of a cell and turns presses into calls of the screen's handlers.
 * Initialize listens to the new stack, sets icon and params and ends in Refresh, which later
 * changes of the stack call again. A click or a full hold first passes IsMeant, then the virtual
 * OnClicked or OnHeld, and so reaches the InteractionParams. Handlers may refill or remove the
 * cell in the middle of this, so params are copied before a call and the cell is checked after it.
 * Groups and selectable cells put their folding and choosing on top of that path.
 */
#include "ui/items/BaseItemViewer.h"

#include <cmath>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/input/Input.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Control.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/Ui.h"
#include "items/ItemDescription.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/IUIManager.h"
#include "ui/dialogs/Notices.h"
#include "ui/widgets/ProgressBar.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

void BaseItemViewer::OnCreate() {
  const Engine::ObjectRef self(&Object());
  const auto find = [&self](const char* name, auto& part) {  // all but the icon may be missing
    if (const Engine::ObjectRef child = Engine::FindPart(self, name))
      part = child->Find<std::decay_t<decltype(*part)>>();
  };
  find("Icon", _icon);
  find("Count", _count);
  find("CountBack", _countBackground);
  find("Hold", _holdProgress);
  find("Durability", _durability);
  _hold = Object().Find<Engine::PressHold>();
  if (!_hold) _hold = Object().Add<Engine::PressHold>();
  if (const auto control = Object().Find<Engine::Control>())
    _clicks = control->Clicked.Subscribe([this] {
      if (IsMeant()) OnClicked();
    });
  _progress = _hold->Progress.Subscribe([this](float progress) {
    // It also makes IsMeant accept the full hold when it is the second of two quick presses, since
    // the stack before and the stack now are then the same.
    if (progress > 0) _pressed = _item;  // who holds it sees what it is
    ShowHold(progress);
  });
  Refresh();
}

// The stack may live on in its container, so its events must not keep calling a cell that is gone.
void BaseItemViewer::OnDestroy() { Detach(); }

void BaseItemViewer::Initialize(Shown item, Params params) {
  // Compares the pointers, not the contents: the same stack keeps its press and subscriptions,
  // while an equal one at another address ends the press.
  if (item != _item) {
    ResetHolding();
    Detach();
    _item = std::move(item);
    if (auto* stack = const_cast<Quarvo::Item*>(_item.get())) {  // subscribing changes its events
      _subscriptions.Add<&BaseItemViewer::OnChanged>(stack->OnStackCountChanged, this);
      _subscriptions.Add<&BaseItemViewer::OnChanged>(stack->OnDurabilityChange, this);
    }
  }
  if (_icon) {
    // Done for the same stack too, so that a picture put there by SetIcon gives way. The alpha is
    // left as SetIconAlpha set it.
    _icon->SetPicture(_item ? IServiceLocator::Instance->ResourceManager()->GetItemIcon(_item->ItemId, _item->DecorId)
                            : nullptr);
    _icon->Shimmers = IsShimmering();
    _icon->Object().SetActive(_item != nullptr);
  }
  // Has to follow the change of _item, since a cell without a stack gets no hold subscription.
  SetParams(std::move(params));
  Refresh();
}

void BaseItemViewer::SetParams(Params params) {
  _params = std::move(params);
  const bool canBeHeld = _item && _params && _params->CanBeHeld();
  if (!canBeHeld) {
    _holds = {};
  } else if (!_holds) {
    // OnHeld reads _params only when the hold is full, so this one subscription also serves params
    // set later.
    _holds = _hold->Held.Subscribe([this](float progress) {
      if (IsMeant()) OnHeld(progress);
    });
  }
}

void BaseItemViewer::Detach() {
  // Before the stack is let go, as the events listened to are its own.
  _subscriptions.Clear();
  _item = nullptr;
}

void BaseItemViewer::Dispose() {
  Initialize(nullptr);
  // A quick second press that arrives after this finds no earlier stack, so IsMeant refuses it if
  // the cell has been filled again.
  _pressed = nullptr;
}

void BaseItemViewer::SetIcon(Engine::SpritePtr sprite) {
  if (!_icon) return;
  _icon->Object().SetActive(sprite != nullptr);
  _icon->SetPicture(std::move(sprite));
}

void BaseItemViewer::SetIconAlpha(float alpha) {
  if (_icon) _icon->SetAlpha(alpha);
}

Engine::SpritePtr BaseItemViewer::GetSprite() const { return _icon ? _icon->Picture() : nullptr; }

void BaseItemViewer::ResetHolding() {
  if (_hold) _hold->Reset();
  ShowHold(0);
}

void BaseItemViewer::ShowHold(float progress) {
  if (_holdProgress) _holdProgress->SetProgress(progress, 1);
  // The sign above the thumb is for touch alone, and only for cells that have a hold bar of their
  // own.
  ShowHoldAboveThumb(_holdProgress && Engine::Input::ActiveDevice() == Engine::InputDevice::Touch ? progress : 0);
}

void BaseItemViewer::ShowHoldAboveThumb(float progress) {
  if (progress > 0 && !_holdAboveThumb) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/HoldSign");
    _holdAboveThumb =
        Engine::Instantiate(*source, Engine::ObjectRef(&Object()), {.Name = "HoldSign"})->Find<ProgressBar>();
  }
  if (!_holdAboveThumb) return;
  Quarvo::SetEnabled(_holdAboveThumb, progress > 0);
  if (progress <= 0) return;
  const Engine::RectNode& cell = Engine::RectNode::Of(Object());
  // Worked out at every step of the hold, so the sign follows a cell that moves.
  Engine::RectNode::Of(_holdAboveThumb->Object()).SetAnchoredPosition(AboveThumb(cell, cell.PixelRect().Center()));
  _holdAboveThumb->SetProgress(progress, 1);
}

void BaseItemViewer::Refresh() {
  // A single piece shows no number; the 0 for an empty cell or a kind without count hides it as
  // well.
  ShowCount(_item && CanShowCount() ? _item->StackCount() : 0, 2);
  UpdateDurability();
}

bool BaseItemViewer::IsShimmering() const { return _item && _item->ItemProperties.Enchantment.IsActive(); }

void BaseItemViewer::ShowCount(int count, int least) {
  if (_count) _count->SetText(count >= least ? std::to_string(count) : std::string());
  if (_countBackground) _countBackground->Object().SetActive(count >= least);
}

void BaseItemViewer::UpdateDurability() {
  const float left = _item && CanShowDurability() ? _item->ItemProperties.Durability() : 0;
  const float whole = _item ? _item->ItemProperties.MaxDurability() : 0;
  // The tolerance grows with the whole: at 250 it is 0.025, so 250 left shows no bar and 249 does.
  // Nothing left shows none either, which also covers kinds that show no wear.
  const bool isWorn = left > 0 && std::fabs(whole - left) > 1e-4f * whole;
  SetActiveDurabilityProgressBar(isWorn);
  if (isWorn && _durability) _durability->SetProgress(left, whole);
}

void BaseItemViewer::SetActiveDurabilityProgressBar(bool active) {
  if (_durability) _durability->Object().SetActive(active);
}

std::string BaseItemViewer::GetItemDescription() const {
  return _item ? GetDescription(*_item, *IServiceLocator::Instance->LocalizationController()) : std::string();
}

int BaseItemViewer::Repeat() const {
  const auto control = Object().Find<Engine::Control>();
  // Without a control every press counts as a first one, so IsMeant lets it through.
  return control ? control->Repeat() : 1;
}

bool BaseItemViewer::IsMeant() {
  // Exchanged before any return, so a refused press is remembered too. Say the first press empties
  // the cell of stack A and B moves up: the second finds A before and B now, and counts only if
  // both are the same kind with equal durability. The third has Repeat 3 and passes.
  const Shown before = std::exchange(_pressed, _item);
  if (Repeat() != 2 || before == _item) return true;
  return before && _item && before->IsSameItem(*_item) &&
         before->ItemProperties.Durability() == _item->ItemProperties.Durability();
}

// What a handler does may refill this cell, and so give it other params.
void BaseItemViewer::OnClicked() {
  if (const Params params = _params) params->RaiseClicked(*this);
}

void BaseItemViewer::OnHeld(float progress) {
  // The bar is emptied before the handler runs, since afterwards the cell may show something else.
  ShowHold(0);
  if (const Params params = _params) params->RaiseHeld(*this, progress);
}

std::string BaseItemViewer::ToString() const {
  return "{\n  Item: " + (_item ? _item->ToString() : "none") +
         "\n  Params: " + (_params ? _params->ToString() : "none") + "\n}";
}

// --- InteractionParams

using InteractionParams = BaseItemViewer::InteractionParams;

void InteractionParams::SubscribeIfEmpty(const InteractionParams& other) {
  if (!Clicked) Clicked = other.Clicked;
  if (!Held) Held = other.Held;
  if (!Selected) Selected = other.Selected;
}

void InteractionParams::RaiseClicked(BaseItemViewer& viewer) const {
  // Showing the description comes first and may cost the cell its life, so the handler is called
  // only if it is still there.
  const Engine::Ref<BaseItemViewer> alive(&viewer);
  if (const std::string text = viewer.GetItemDescription(); !text.empty())
    if (IUIManager* screens = IServiceLocator::Instance->UIManager())
      screens->Show(PanelType::AlertPanel, ItemNameOptions(text));
  if (alive && Clicked) Clicked(viewer);
}

void InteractionParams::RaiseHeld(BaseItemViewer& viewer, float progress) const {
  if (Held) Held(viewer, progress);
}

void InteractionParams::RaiseSelected(BaseItemViewer& viewer, bool isSelected) const {
  if (Selected) Selected(viewer, isSelected);
}

std::string InteractionParams::ToString() const {
  const auto tell = [](const char* name, bool can) {
    return std::string(name) + ": '" + (can ? "True" : "False") + "'";
  };
  return "{ " + tell("CanBeClicked", CanBeClicked()) + ", " + tell("CanBeHeld", CanBeHeld()) + ", " +
         tell("CanBeSelected", CanBeSelected()) + " }";
}

// --- Groups

void BaseItemViewerContainer::Initialize(std::span<const Quarvo::Item* const> items, Params itemViewerParams,
                                         Params containerViewerParams) {
  if (items.empty()) throw std::out_of_range("There is no group without items");
  // The pointer owns nothing, so the items must outlive their showing here.
  BaseItemViewer::Initialize(OfCatalogue(items.front()), std::move(containerViewerParams));
  _containedItemViewersParams = std::move(itemViewerParams);
  // Sets the state directly instead of calling Fold, so what a derived class does on folding does
  // not run during setup.
  Show(true);
}

void BaseItemViewerContainer::Show(bool isFolded) {
  _isFolded = isFolded;
  const Engine::ObjectRef self(&Object());
  for (const auto& [name, isShown] : {std::pair("Folded", isFolded), std::pair("Unfolded", !isFolded)})
    if (const Engine::ObjectRef sign = Engine::FindPart(self, name)) sign->SetActive(isShown);
}

void BaseItemViewerContainer::OnClicked() {
  if (Interaction() && Interaction()->CanBeClicked())
    BaseItemViewer::OnClicked();
  else if (Repeat() == 1)  // a double click would fold it again
    OnContainerClicked();
}

void BaseItemViewerContainer::OnContainerClicked() {
  if (_isFolded)
    Unfold();
  else
    Fold();
}

void BaseItemViewerContainer::Dispose() {
  BaseItemViewer::Dispose();
  _containedItemViewersParams = nullptr;
}

// --- Selection

void SelectableItemViewer::OnCreate() {
  BaseItemViewer::OnCreate();
  Show(false);
}

void SelectableItemViewer::Show(bool selected) {
  if (const Engine::ObjectRef look = Object().Child("Selected")) look->SetActive(selected);
  if (const Engine::ObjectRef look = Object().Child("Normal")) look->SetActive(!selected);
}

void SelectableItemViewer::OnClicked() {
  // The handler runs before the choice is made, and may have removed the cell by then.
  const Engine::Ref<SelectableItemViewer> self(this);
  BaseItemViewer::OnClicked();
  if (self) Select();
}

Engine::Ref<SelectableGroup> SelectableItemViewer::Group() const { return Object().FindAbove<SelectableGroup>(); }

void SelectableItemViewer::Select() {
  const auto group = Group();
  if (_isSelected) {
    // In a group with MultiSelect a further tap takes the choice back, but only as a first press,
    // so a double click does not undo itself. Elsewhere the cell stays chosen and nothing is
    // raised.
    if (group && group->MultiSelect && Repeat() == 1) Deselect();
    return;
  }
  const Engine::Ref<SelectableItemViewer> self(this);
  if (group) group->OnSelected(Engine::Ref<ISelectable>(this, Life()));
  // The group is told while _isSelected is still false, and what it does may remove this cell.
  if (!self) return;
  _isSelected = true;
  Show(true);
  Selected.Raise(*this);
  // The copy keeps the record alive if the handler gives the cell other params.
  if (self && Interaction()) Params(Interaction())->RaiseSelected(*this, true);
}

void SelectableItemViewer::Deselect() {
  // A cell that is not chosen returns here, so Deselected is raised once for each choice.
  if (!std::exchange(_isSelected, false)) return;
  Show(false);
  const Engine::Ref<SelectableItemViewer> self(this);
  Deselected.Raise(*this);
  if (self && Interaction()) Params(Interaction())->RaiseSelected(*this, false);
}

void SelectableItemViewer::Dispose() {
  BaseItemViewer::Dispose();
  // Cleared without raising Deselected: a recycled cell is no choice of the player's.
  _isSelected = false;
  Show(false);
}

}  // namespace Qel::Quarvo
