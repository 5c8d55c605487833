#include "ui/hud/HotbarPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RectNode.h"
#include "render/objects/WorldObjects.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"

namespace Qel::Quarvo {

// A hold throws things away, so it begins later here than elsewhere, after the slowest click. The right mouse button is
// none.
void HotbarItemViewer::OnCreate() {
  constexpr float THROWS_AFTER = 1.3f, THROWS_ALL_AFTER = 1.8f;  // s
  SelectableItemViewer::OnCreate();
  const auto hold = Object().Find<Engine::PressHold>();
  hold->Click = THROWS_AFTER;
  hold->Whole = THROWS_ALL_AFTER - THROWS_AFTER;
  hold->CanComplete = false;
}

void HotbarItemViewer::SetActiveCount(bool value) {
  _showsCount = value;
  Refresh();
}

void HotbarPanel::OnCreate() {
  _showCount = ShouldShowCount();
  if (UIManager::Instance().Has(PanelType::InventoryPanel))
    OnClick("Backpack", [this] { ClickInventory(); });
  else
    SetShown("Backpack", false);
  WhileThere(_toBackpack.OnComplete.Subscribe([this] { SwellBackpack(); }));
  _interaction = std::make_shared<BaseItemViewer::InteractionParams>(BaseItemViewer::InteractionParams{
      .Held = [this](BaseItemViewer& cell, float progress) { Throw(cell, progress); },
      .Selected =
          [this](BaseItemViewer& cell, bool selected) {
            const auto found = std::ranges::find_if(_viewers, [&](const auto& v) { return v.Get() == &cell; });
            if (selected && _hotbar) _hotbar->Select(found == _viewers.end() ? -1 : int(found - _viewers.begin()));
          }});
}

void HotbarPanel::OnDestroy() { Follow(nullptr); }

bool HotbarPanel::ShouldShowCount() const {
  return _container.GameData()->IsSurvival() || RulesOf(_container).RoundsSpendItems;
}

// --- Opening

void HotbarPanel::Open(PanelParams options) {
  const auto hud = As<PlayerHUDPanelOptions>(options);
  if (!hud || !hud->Player) throw std::invalid_argument("The hotbar needs its player");
  Panel::Open(std::move(options));
  Follow(hud->Player->Hotbar());
  if (!_hotbar) return;
  if (_viewers.empty()) MakeCells();
  ShareRoom();
  // The slots grow when the first finger is lifted: while it presses, the one that it has met must stay below it.
  WhileOpen(Engine::Input::DeviceChanged.Subscribe([this](Engine::InputDevice device) {
    if (device != Engine::InputDevice::Touch) ShareRoom();
  }));
  WhileOpen(Engine::Input::Touches().Up.Subscribe([this](int, Engine::Vec2, float) { ShareRoom(); }));
  if (ShouldShowCount()) OnStackCountVisibilityChanged(true);
  if (HotbarItemViewer* cell = At(_hotbar->SelectedSlot() % _hotbar->Size())) cell->Select();
  if (!ShouldShowCount()) return;  // in creative worlds new items go into the hand, not into the backpack
  _finds = hud->Player->Backpack()->ItemAdded.Subscribe(
      [this](const ItemPtr& item, int, bool) { ShowWayToBackpack(*item); });
}

void HotbarPanel::Close(bool bySystemButton) {
  Panel::Close(bySystemButton);
  for (const auto& cell : _viewers)
    if (cell) cell->CheckHolding();
  _finds.Detach();
  _toBackpack.FinishFly();
}

void HotbarPanel::Follow(Hotbar* hotbar) {
  if (hotbar == _hotbar) return;
  _subscriptions.Clear();
  _hotbar = hotbar;
  if (!hotbar) return;
  _subscriptions.Add<&HotbarPanel::OnSlotInitialized>(hotbar->SlotInitialized, this);
  _subscriptions.Add<&HotbarPanel::OnSlotCleared>(hotbar->SlotCleared, this);
  _subscriptions.Add<&HotbarPanel::OnSlotSelected>(hotbar->SlotSelected, this);
  _subscriptions.Add<&HotbarPanel::OnStackCountVisibilityChanged>(hotbar->StackCountVisibilityChanged, this);
}

void HotbarPanel::MakeCells() {
  Engine::ObjectRef grid;
  Bind("Grid", grid);
  const auto source = _container.WorldObjects()->Get(GameObject::HotbarItemViewer);
  if (!grid || !source) return;
  for (int slot = 0; slot < _hotbar->Size(); ++slot) {
    const Engine::ObjectRef cell = Engine::Instantiate(*source, grid, {.Name = "Slot" + std::to_string(slot + 1)});
    auto viewer = cell->Find<HotbarItemViewer>();
    if (!viewer) viewer = cell->Add<HotbarItemViewer>();
    viewer->SetActiveDurability(_container.GameData()->IsSurvival());
    _viewers.push_back(viewer);
    viewer->Initialize(_hotbar->GetItemInSlot(slot), _interaction);
    viewer->SetActiveCount(_showCount);
  }
}

void HotbarPanel::AdjustForScreen() {
  Panel::AdjustForScreen();
  ShareRoom();
}

// While fingers are in use, the slots are as wide as a thumb where there is room, and end below the controls that move
// the player.
void HotbarPanel::ShareRoom() {
  constexpr float CELL = 96, THUMB = 148, GAP = 4;  // units
  constexpr float ABOVE_EDGE = 16, ABOVE_EDGE_TOUCHED = 4;
  const bool isTouched = Engine::Input::ActiveDevice() == Engine::InputDevice::Touch;
  float width = CELL;
  if (const auto* hud = dynamic_cast<PlayerHUDPanel*>(UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel));
      hud && isTouched)
    width = std::clamp(hud->Controls().WidthBelow() / float(_viewers.size() + 1) - GAP, CELL, THUMB);
  Engine::ObjectRef row, backpack;
  Bind("Row", row);
  Bind("Backpack", backpack);
  Engine::RectNode::Of(*row).SetAnchoredPosition({0, isTouched ? ABOVE_EDGE_TOUCHED : ABOVE_EDGE});
  backpack->Find<Engine::LayoutElement>()->Preferred.x = width;
  for (const auto& cell : _viewers)
    if (cell) cell->Object().Find<Engine::LayoutElement>()->Preferred.x = width;
}

HotbarItemViewer* HotbarPanel::At(int slot) const {
  return slot >= 0 && slot < int(_viewers.size()) ? _viewers[size_t(slot)].Get() : nullptr;
}

// An item that no quick slot shows would come unseen, so it flies from the middle of the view to the button of the
// backpack.
void HotbarPanel::ShowWayToBackpack(const Item& item) {
  if (!UIManager::Instance().PlayerCanMove() || _hotbar->GetSlotById(item.BackpackId()) >= 0) return;
  Engine::ObjectRef backpack;
  Bind("Backpack", backpack);
  FlyingSpritesSettings flight;
  flight.Sprite = _container.ResourceManager()->GetItemIcon(item.ItemId, item.DecorId);
  _toBackpack.ReleaseSprites(Root(), Root(), backpack, flight);
}

void HotbarPanel::SwellBackpack() {
  constexpr float PUNCH = 0.25f, DURATION = 0.4f;  // share of its size, s
  Engine::ObjectRef backpack;
  Bind("Backpack", backpack);
  _swelling.Kill();
  backpack->Pose.SetLocalScale(Engine::Vec3(1));
  if (IsOpen()) _swelling = Engine::PunchScale(backpack, Engine::Vec3(PUNCH), DURATION, 1);
}

// --- Actions of the player

// Throws items out of a slot. A single item goes when the hold is full, and is chosen before; a stack goes as far as it
// was held.
void HotbarPanel::Throw(BaseItemViewer& cell, float progress) {
  const int count = cell.Item() ? cell.Item()->StackCount() : 0;
  if (count == 0 || !_hotbar) return;
  if (count == 1 && progress < 1) return SelectSlot(cell.Object().SiblingIndex());
  const int thrown = int(std::clamp(float(count) * progress, 1.0f, float(count)));
  _hotbar->ThrowOutFromSlot(cell.Object().SiblingIndex(), thrown);
}

void HotbarPanel::ClickInventory() {
  UIManager& screens = UIManager::Instance();
  if (screens.ActivePanel() && screens.ActivePanel()->Type() == PanelType::InventoryPanel)
    return screens.RaiseBackClicked();
  if (!screens.DoKeysOpenScreens()) return;  // the button stands there while the screen is open, too
  InventoryPanelOptions inventory;
  if (const auto hud = As<PlayerHUDPanelOptions>(Options())) inventory.Player = hud->Player;
  screens.Show(PanelType::InventoryPanel, std::move(inventory));
}

// --- Events of the hotbar

void HotbarPanel::OnSlotInitialized(const ItemPtr& item, int slot, bool selected) {
  HotbarItemViewer* cell = At(slot);
  if (!cell) return;
  cell->Initialize(item, _interaction);
  if (selected) cell->Select();
}

void HotbarPanel::OnSlotCleared(int slot) {
  HotbarItemViewer* cell = At(slot);
  if (!cell) return;
  cell->Initialize(nullptr, _interaction);
  if (slot == _hotbar->SelectedSlot()) cell->Select();
}

void HotbarPanel::OnSlotSelected(const ItemPtr&, int slot) {
  if (HotbarItemViewer* cell = At(slot)) return cell->Select();
  for (const auto& each : _viewers)
    if (each) each->Deselect();
}

void HotbarPanel::OnStackCountVisibilityChanged(bool show) {
  if (std::exchange(_showCount, show) == show) return;
  for (const auto& cell : _viewers)
    if (cell) cell->SetActiveCount(show);
}

// --- Scripted play

bool HotbarPanel::IsSlotActive(int index) const {
  const HotbarItemViewer* cell = At(index);
  return cell && cell->IsSelected();
}

void HotbarPanel::SelectSlot(int index) {
  HotbarItemViewer* cell = At(index);
  const auto button = cell ? cell->Object().Find<Engine::Button>() : nullptr;
  if (button) button->Press();
}

}  // namespace Qel::Quarvo
