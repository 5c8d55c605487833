#include "ui/furniture/FurnitureItemsPanel.h"

#include <algorithm>

#include "engine/text/TextLayout.h"
#include "items/ItemSet.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void FurnitureItemsPanel::Open(BaseItemViewer::Params cells) {
  _cells = std::move(cells);
  Show();
}

void FurnitureItemsPanel::Show() {
  constexpr auto FOLDS = ItemContainerType::Wood;  // any type but None folds
  const auto before = std::exchange(_packs, _heads.Sort(*_container.FurnitureManager(), ItemSet::GetFurnitureItems()));
  _groups.clear();
  for (const FurniturePacks::Pack& pack : _packs) {
    CreativeBackpack::Group& group =
        _groups.emplace_back(pack.Token.empty() ? ItemContainerType::None : FOLDS, std::vector<const Quarvo::Item*>());
    for (const ItemPtr& item : pack.Items) group.Items.push_back(item.get());
  }
  CreativeItemsPanel::Open(_groups, _cells, BaseItemViewer::InteractionParams::OnHeld([this](auto& cell, float held) {
                             if (held >= 1) OnPackHeld(*cell.Item());
                           }));
  if (_groups.size() == 1) UnfoldAll();  // one folded cell would look like an empty page
}

void FurnitureItemsPanel::Close() {
  _jump.Kill(true);
  CreativeItemsPanel::Close();
  _packs.clear();
}

void FurnitureItemsPanel::MarkNewlyCreatedFurniture(const Quarvo::Item& item) {
  const auto shown = std::ranges::find_if(Items(), [&](const Shown& other) { return other->DecorId == item.DecorId; });
  if (shown == Items().end()) return;
  const int index = int(shown - Items().begin());
  Grid()->ScrollTo(index, 0);
  const Engine::ObjectRef cell = Grid()->CellAt(index);
  if (!cell) return;
  _jump = Engine::PunchScale(cell, Engine::Vec3(0.4f), 1, 4).Delay(0.2f);
  _jump.Play();
}

void FurnitureItemsPanel::OnPackHeld(const Quarvo::Item& first) {
  const auto pack = std::ranges::find_if(_packs, [&](const auto& p) { return p.Items.front().get() == &first; });
  if (pack != _packs.end() && RulesOf(_container).MayMakeFurniture) DeleteFurnitures(*pack);
}

void FurnitureItemsPanel::DeleteFurnitures(const FurniturePacks::Pack& pack) {
  const ILocalizationController& texts = *_container.LocalizationController();
  TwoButtonPanelOptions question;
  question.MessageText = FillText(texts.GetDescription(UIElement::DeleteAllItemsFromPack),
                                  {Engine::PlainInRichText(_heads.NameOf(pack.Token))});
  question.OkButtonText = texts.GetDescription(UIElement::YesButton);
  question.OkButtonStyle = DialogButtonStyleType::Alert;
  question.CancelButtonText = texts.GetDescription(UIElement::CancelButton);
  question.OkButtonAction = [self = Engine::Ref<FurnitureItemsPanel>(this), items = pack.Items] {
    UIManager::Instance().CloseIfActive(PanelType::DialogPanel);
    if (self && DeleteFurniture(self->_container, items)) self->Show();
  };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
}

}  // namespace Qel::Quarvo
