/*
 * Lets the player put on armour from his backpack and take it off again. A tap on a backpack item
 * equips it; a tap on a worn piece raises ArmoreTakeOffRequest, which the page answers with
 * Disarm. The worn slots follow the armour's own equip event, while the page refreshes the item
 * list and the model through UpdateViews. Dragging turns the model and dims the hint icon
 * meanwhile.
 */
#include "ui/inventory/ArmorBackpackPanel.h"

#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using KitloCore::ArmorType;

static IArmor& ArmorOf(IClientPlayerController& player) { return *player.PlayerMob()->Armor(); }

static bool ArmorFilter(const Item& item) { return item.ItemProperties.Armor.ArmorType != ArmorType::None; }

// --- Slots of worn armour

void ArmorSlot::Show(const ItemPtr& worn, Params takesOff) {
  // An empty slot gets no click handler, so a tap on it asks for nothing.
  Initialize(worn, worn ? std::move(takesOff) : nullptr);
  if (!worn) SetIcon(IServiceLocator::Instance->ResourceManager()->GetItemIcon(_example));
  // Set in both cases, because the same slot goes from the faint example to a real piece and back.
  SetIconAlpha(worn ? 1 : 0.25f);
}

ArmorSlotsPanel::ArmorSlotsPanel(const Engine::ObjectRef& root, MultiplayerType world) : InventoryInnerPanel(root) {
  const auto add = [&](const char* name, ArmorType type, ItemId example) {
    const Engine::ObjectRef node = Engine::FindPart(root, name);
    _slots.push_back(node->Add<ArmorSlot>(type, example));
    return node;
  };
  add("Helmet", ArmorType::Helmet, ItemId::Iron_Helmet);
  add("Chestplate", ArmorType::Chestplate, ItemId::Iron_Chestplate);
  add("Leggings", ArmorType::Leggings, ItemId::Iron_Leggings);
  add("Boots", ArmorType::Boots, ItemId::Iron_Boots);
  // The shield slot is hidden in these two modes, yet it stays in _slots and is updated with the
  // rest.
  add("Shield", ArmorType::Shield, ItemId::Shield)
      ->SetActive(world != MultiplayerType::EggWars && world != MultiplayerType::BedWars);
}

void ArmorSlotsPanel::OnOpen() {
  _changes.Add<&ArmorSlotsPanel::OnArmorEquipped>(ArmorOf(*Player).OnArmorEquip, this);
  UpdateSlots();
}

void ArmorSlotsPanel::OnClose() {
  // Unsubscribed first, so that a change of armour cannot fill the slots again once they are
  // disposed.
  _changes.Clear();
  for (const auto& slot : _slots) slot->Dispose();
}

void ArmorSlotsPanel::UpdateSlots() {
  const auto takesOff = BaseItemViewer::InteractionParams::OnClicked([this](BaseItemViewer& cell) {
    // The item is kept in a local while the event runs, since the answer to it can refill this
    // very cell.
    if (const BaseItemViewer::Shown worn = cell.Item()) ArmoreTakeOffRequest.Raise(*worn);
  });
  for (const auto& slot : _slots) slot->Show(ArmorOf(*Player).GetArmorItemFromType(slot->Type()), takesOff);
}

// --- The model of the player

NewArmorPlayerPreview::NewArmorPlayerPreview(const Engine::ObjectRef& root, IServiceLocator& container)
    : _provider(Engine::FindPart(root, "Model")->Add<ArmorPreviewProvider>(container)),
      _rotateIcon(Engine::FindPart(root, "RotateIcon")) {
  const auto control = Engine::FindPart(root, "Turning")->Find<Engine::Control>();
  // One unit of drag is one degree: a delta.x of 30 turns the model by -30 about its y axis. The
  // callbacks hold this object's address, so it must stay where it was built.
  _drags.push_back(control->Dragged.Subscribe([this](int, Engine::Vec2, Engine::Vec2 delta) { Turn(-delta.x); }));
  _drags.push_back(control->DragBegan.Subscribe([this](int, Engine::Vec2) { ShowHint(0.1f); }));
  _drags.push_back(control->DragEnded.Subscribe([this](int, Engine::Vec2) { ShowHint(1); }));
}

void NewArmorPlayerPreview::Turn(float degrees) {
  if (const Engine::ObjectRef model = _provider->ModelContainer())
    model->Pose.SetLocalEuler(model->Pose.LocalEuler() + Engine::Vec3(0, degrees, 0));
}

void NewArmorPlayerPreview::ShowHint(float alpha) {
  // A fade still running would pull the alpha towards its old goal.
  _fading.Kill(false);
  _fading = Engine::AlphaTo(_rotateIcon, alpha, 0.25f);
}

// --- The page

ArmorBackpackPanel::ArmorBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container)
    : InventoryInnerPanel(root),
      _itemsPanel(Engine::FindPart(root, "Items")->Add<SurvivalItemsPanel>()),
      _slotsPanel(Engine::FindPart(root, "Slots"), container.GameData()->WorldData.MultiplayerType),
      _preview(root, container),
      _requests(_slotsPanel.ArmoreTakeOffRequest.Subscribe([this](const Item& item) { OnArmorTakeOffRequest(item); })) {
}

void ArmorBackpackPanel::OnOpen() {
  _itemsPanel->Open(
      *Player->Backpack(),
      BaseItemViewer::InteractionParams::OnClicked([this](BaseItemViewer& cell) { OnArmorItemViewerClicked(cell); }),
      ArmorFilter);
  _slotsPanel.Open(*Options);
  _preview.Provider()->Open(*Player);
}

void ArmorBackpackPanel::OnClose() {
  _itemsPanel->Close();
  _slotsPanel.Close();
}

// The worn slots are left out, because OnArmorEquipped redraws them.
void ArmorBackpackPanel::UpdateViews() {
  _itemsPanel->UpdateViewers();
  _preview.Provider()->UpdateArmorObjects();
}

void ArmorBackpackPanel::OnArmorItemViewerClicked(const BaseItemViewer& viewer) {
  if (!viewer.Item()) return;
  // BackpackId is an index into the backpack, and what lies there is equipped, not the viewer's
  // own item.
  ArmorOf(*Player).EquipArmor(Player->Backpack()->GetByIndex(viewer.Item()->BackpackId()), false, true);
  UpdateViews();
}

void ArmorBackpackPanel::OnArmorTakeOffRequest(const Item& item) {
  ArmorOf(*Player).Disarm(item.Clone(), true, false);
  UpdateViews();
}

}  // namespace Qel::Quarvo
