/*
 * Fills the furniture page with one group of cells per pack, animates the cell of a newly made
 * piece and deletes whole packs. Show sorts the world's furniture into _packs, builds _groups in
 * the same order and hands the groups and the remembered place to CreativeItemsPanel. The groups
 * hold bare pointers, so _packs must own the items as long as the cells are shown. KeepPlace reads
 * the place back before Close or a deletion replaces the list, and the next Show restores it.
 */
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

void FurnitureItemsPanel::Open(BaseItemViewer::Params cells, bool isBack) {
  _cells = std::move(cells);
  if (!isBack) {
    _unfoldedPacks.clear();
    _offset = 0;
  }
  Show();
}

// Notes which packs are unfolded, and how far the list is scrolled: whoever deletes some pieces meets the others where
// he looks for them.
void FurnitureItemsPanel::KeepPlace() {
  // _packs and _groups run in parallel: index i means the same pack in both. Tokens are kept
  // rather than indices, since a deletion shifts those.
  _unfoldedPacks.clear();
  for (size_t i = 0; i < _packs.size(); ++i)
    if (IsUnfolded(_groups[i])) _unfoldedPacks.push_back(_packs[i].Token);
  _offset = Grid()->Offset();
}

void FurnitureItemsPanel::Show() {
  constexpr auto FOLDS = ItemContainerType::Wood;  // a group folds if it has any type but None
  // The former packs live on in before until this method ends, because the former groups point to
  // their items until Open below hands over the new ones.
  const auto before = std::exchange(_packs, _heads.Sort(*_container.FurnitureManager(), ItemSet::GetFurnitureItems()));
  _groups.clear();
  for (const FurniturePacks::Pack& pack : _packs) {
    CreativeBackpack::Group& group =
        _groups.emplace_back(pack.Token.empty() ? ItemContainerType::None : FOLDS, std::vector<const Quarvo::Item*>());
    for (const ItemPtr& item : pack.Items) group.Items.push_back(item.get());
  }
  ListPlace place{.Offset = _offset};
  // Pointers into _groups are taken once it is full, as growing could move its elements.
  for (size_t i = 0; i < _packs.size(); ++i)
    if (std::ranges::count(_unfoldedPacks, _packs[i].Token)) place.Unfolded.push_back(&_groups[i]);
  const auto held = [this](auto& cell, float time) {
    if (time >= 1) OnPackHeld(*cell.Item());
  };
  CreativeItemsPanel::Open(_groups, _cells, BaseItemViewer::InteractionParams::OnHeld(held), std::move(place));
  if (_groups.size() == 1) UnfoldAll();  // one folded cell would look like an empty page
}

void FurnitureItemsPanel::Close() {
  _marking.Kill(true);
  _marked = -1;
  // Has to come before the base class closes and _packs is emptied. A second Close finds no packs
  // and leaves the kept place alone.
  if (!_packs.empty()) KeepPlace();
  CreativeItemsPanel::Close();
  _packs.clear();
}

void FurnitureItemsPanel::MarkNewlyCreatedFurniture(const Quarvo::Item& item) {
  constexpr float GLIDE = 0.5f, GROWTH = 1;  // s
  const auto shown = std::ranges::find_if(Items(), [&](const Shown& other) { return other->DecorId == item.DecorId; });
  if (shown == Items().end()) return;
  // The former animation writes to whatever cell _marked names, so it is stopped before _marked
  // moves on.
  _marking.Kill(true);
  _marked = int(shown - Items().begin());
  SetMarkedSize(0);
  _marking = Engine::Tween();
  _marking.SetOwner(Engine::ObjectRef(&Object()));
  _marking.Append(Engine::Follow(ScrollPosition(), Grid()->PositionOf(_marked).y, GLIDE, [this](float position) {
                    SetScrollPosition(position);
                  }).SetEase(Engine::Ease::InOutQuad));
  _marking.Append(
      Engine::Follow(0, 1, GROWTH, [this](float size) { SetMarkedSize(size); }).SetEase(Engine::Ease::OutBounce));
  _marking.Play();
}

void FurnitureItemsPanel::SetMarkedSize(float size) {
  _markedSize = size;
  // The marked index may have no cell at the moment; Fill then applies _markedSize when it gets
  // one.
  if (const Engine::ObjectRef cell = Grid()->CellAt(_marked)) cell->Pose.SetLocalScale(Engine::Vec3(size));
}

void FurnitureItemsPanel::Fill(BaseItemViewer& cell, int index) {
  CreativeItemsPanel::Fill(cell, index);
  if (index == _marked) cell.Object().Pose.SetLocalScale(Engine::Vec3(_markedSize));
}

void FurnitureItemsPanel::OnPackHeld(const Quarvo::Item& first) {
  // Sort makes a pack together with its first item, so front() has something to return.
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
  question.IsDeletion = true;
  question.CancelButtonText = texts.GetDescription(UIElement::CancelButton);
  // Copies the items, since pack refers into _packs, which may be replaced while the question is
  // open.
  question.OkButtonAction = [self = Engine::Ref<FurnitureItemsPanel>(this), items = pack.Items] {
    UIManager::Instance().CloseIfActive(PanelType::DialogPanel);
    if (!self || !DeleteFurniture(self->_container, items)) return;
    self->KeepPlace();
    self->Show();
  };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
}

}  // namespace Qel::Quarvo
