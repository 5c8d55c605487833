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

namespace {

struct ArmorSlot {
  const char* Node;
  ArmorType Type;
  ItemId Example;  // a faint one shows what an empty slot takes
};
constexpr ArmorSlot SLOTS[] = {{"Helmet", ArmorType::Helmet, ItemId::Iron_Helmet},
                               {"Chestplate", ArmorType::Chestplate, ItemId::Iron_Chestplate},
                               {"Leggings", ArmorType::Leggings, ItemId::Iron_Leggings},
                               {"Boots", ArmorType::Boots, ItemId::Iron_Boots},
                               {"Shield", ArmorType::Shield, ItemId::Shield}};

bool IsArmor(const Item& item) { return item.ItemProperties.Armor.ArmorType != ArmorType::None; }

}  // namespace

ArmorBackpackPanel::ArmorBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container)
    : InventoryInnerPanel(root), _container(container) {
  _itemsPanel = Engine::FindPart(root, "Items")->Add<SurvivalItemsPanel>();
  _previewProvider = Engine::FindPart(root, "Model")->Add<ArmorPreviewProvider>(container);
  Engine::Bind(root, "Turning", _turning);
  _drags.push_back(_turning->Dragged.Subscribe([this](int, Engine::Vec2, Engine::Vec2 delta) { Turn(-delta.x); }));
  _drags.push_back(_turning->DragBegan.Subscribe([this](int, Engine::Vec2) { ShowHint(0.1f); }));
  _drags.push_back(_turning->DragEnded.Subscribe([this](int, Engine::Vec2) { ShowHint(1); }));
  const MultiplayerType type = container.GameData()->WorldData.MultiplayerType;
  if (type == MultiplayerType::EggWars || type == MultiplayerType::BedWars)
    Engine::FindPart(root, "Shield")->SetActive(false);
}

void ArmorBackpackPanel::OnOpen() {
  _itemsPanel->Open(*Player->Backpack(),
                    std::make_shared<BaseItemViewer::InteractionParams>(BaseItemViewer::InteractionParams{
                        .Clicked = [this](BaseItemViewer& cell) { OnArmorItemViewerClicked(cell); }}),
                    IsArmor);
  _armor.Add<&ArmorBackpackPanel::OnArmorEquipped>(Player->PlayerMob()->Armor()->OnArmorEquip, this);
  UpdateSlots();
  _previewProvider->Open(*Player);
}

void ArmorBackpackPanel::OnClose() {
  _armor.Clear();
  _itemsPanel->Close();
  for (const ArmorSlot& slot : SLOTS) Engine::FindPart(Root, slot.Node)->Find<BaseItemViewer>()->Dispose();
}

void ArmorBackpackPanel::OnArmorEquipped(const ItemPtr&, const ItemPtr&, bool, bool) { UpdateSlots(); }

void ArmorBackpackPanel::UpdateSlots() {
  const auto takesOff = std::make_shared<BaseItemViewer::InteractionParams>(
      BaseItemViewer::InteractionParams{.Clicked = [this](BaseItemViewer& cell) { OnArmorSlotClicked(cell); }});
  for (const ArmorSlot& slot : SLOTS) {
    const Engine::ObjectRef node = Engine::FindPart(Root, slot.Node);
    auto cell = node->Find<BaseItemViewer>();
    if (!cell) cell = node->Add<BaseItemViewer>();
    const ItemPtr worn = Player->PlayerMob()->Armor()->GetArmorItemFromType(slot.Type);
    cell->Initialize(worn, worn ? takesOff : nullptr);
    if (!worn) cell->SetIcon(_container.ResourceManager()->GetItemIcon(slot.Example));
    cell->SetIconAlpha(worn ? 1 : 0.25f);
  }
}

void ArmorBackpackPanel::OnArmorItemViewerClicked(const BaseItemViewer& viewer) {
  if (!viewer.Item()) return;
  const ItemPtr piece = Player->Backpack()->GetByIndex(viewer.Item()->BackpackId());
  Player->PlayerMob()->Armor()->EquipArmor(piece, false, true);
  _itemsPanel->UpdateViewers();
  _previewProvider->UpdateArmorObjects();
}

void ArmorBackpackPanel::OnArmorSlotClicked(const BaseItemViewer& viewer) {
  if (!viewer.Item()) return;
  Player->PlayerMob()->Armor()->Disarm(viewer.Item()->Clone(), true, false);
  _itemsPanel->UpdateViewers();
  _previewProvider->UpdateArmorObjects();
}

void ArmorBackpackPanel::ShowHint(float alpha) {
  _hint.Kill(false);
  _hint = Engine::AlphaTo(Engine::FindPart(Root, "RotateIcon"), alpha, 0.25f);
}

void ArmorBackpackPanel::Turn(float degrees) {
  const Engine::ObjectRef model = _previewProvider->ModelContainer();
  if (model) model->Pose.SetLocalEuler(model->Pose.LocalEuler() + Engine::Vec3(0, degrees, 0));
}

}  // namespace Qel::Quarvo
