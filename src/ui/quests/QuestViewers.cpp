/*
 * Draws the cells for items and rewards, and the condition rows that use them. A cell's public
 * Show methods record which item a tap describes, then end in the private one that sets picture
 * and text. Cells are pooled by grid, and a cell is free exactly while its object is inactive, so
 * a caller hides all of them and then takes one for each thing to show. A condition row resets its
 * own pool in this way before it shows its item.
 */
#include "ui/quests/QuestViewers.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestCondition.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/localization/FillText.h"
#include "shell/ports/INetRoot.h"
#include "ui/dialogs/Notices.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

// --- A cell

void QuestViewer::OnCreate() {
  const Engine::Ref<Engine::Button> button = Object().Find<Engine::Button>();
  if (!button) return;
  _clicks = button->Clicked.Subscribe([this] {
    // Gold and experience have no item, so a tap on their cell does nothing.
    if (!_item) return;
    const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
    UIManager::Instance().Show(PanelType::AlertPanel, ItemNameOptions(GetDescription(*_item, texts)));
  });
}

void QuestViewer::Show(const Quarvo::Item& item, const std::string& countText) {
  // Only the address is kept, so the item must live until the cell shows something else.
  _item = &item;
  Show(IServiceLocator::Instance->ResourceManager()->GetItemIcon(item.ItemId, item.DecorId), countText);
}

void QuestViewer::Show(const QuestReward& reward, const std::string& countText) {
  if (reward.RewardItem) return Show(*reward.RewardItem, countText);
  // Cells are reused: without this a tap on a gold cell would still describe the item that it
  // showed before.
  _item = nullptr;
  Show(Engine::Resources::Load<Engine::Sprite>(reward.RewardType == RewardType::Gold ? "Ui/Coins" : "Ui/Experience"),
       countText);
}

void QuestViewer::Show(Engine::SpritePtr icon, const std::string& countText) {
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Image> image;
  Engine::Ref<Engine::Label> count;
  Engine::Bind(self, "Icon", image);
  Engine::Bind(self, "Count", count);
  if (image) image->SetPicture(std::move(icon));
  if (count) count->SetText(countText);
}

// --- The cells of a grid

QuestViewer* QuestViewers::Next(const Item* shownLast) {
  for (const auto& viewer : _viewers) {
    if (viewer->Object().IsActive()) continue;
    // Only ItemId is compared, not DecorId. With hidden cells for stone and wood, a call for wood
    // skips the first and returns the second, while a call for dirt matches neither and adds a
    // third.
    if (shownLast && (!viewer->Item() || viewer->Item()->ItemId != shownLast->ItemId)) continue;
    // Marks the cell as taken, so that the next call returns another. It still has its old content
    // until the caller fills it.
    viewer->Object().SetActive(true);
    return viewer.Get();
  }
  const auto source = Engine::Resources::Load<Engine::Template>("UI/QuestCell");
  if (!_grid || !source) return nullptr;
  _viewers.push_back(Engine::Instantiate(*source, _grid)->Add<QuestViewer>());
  return _viewers.back().Get();
}

// The cells keep their item while hidden, which is what lets Next find the one that showed it.
void QuestViewers::HideAll() {
  for (const auto& viewer : _viewers)
    if (viewer) viewer->Object().SetActive(false);
}

// --- A condition

void QuestConditionViewer::Init(const Quest& quest, int index) {
  // at() throws for an index beyond the end, and for a negative one too, since the cast makes it
  // huge.
  const QuestCondition& condition = *quest.QuestConditions.at(size_t(index));
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Label> description, progress;
  Engine::Ref<ProgressBar> bar;
  Engine::ObjectRef items;
  Engine::Bind(self, "Description", description);
  Engine::Bind(self, "Progress", bar);
  Engine::Bind(self, "ProgressText", progress);
  Engine::Bind(self, "Items", items);
  description->SetText(
      IServiceLocator::Instance->LocalizationController()->GetQuestConditionDescription(quest.Id, index));
  bar->SetProgress(float(condition.CurrentProgress()), float(condition.RequiredProgress()));
  bar->Object().SetActive(condition.ConditionType() != KitloCore::ConditionType::GoToPosition);
  progress->SetText(FillText("{0}/{1}", {condition.CurrentProgress(), condition.RequiredProgress()}));
  _items.Init(items);
  _items.HideAll();
  // The grid stays off for a condition without an item; ShowItem turns it on again through the
  // cell's parent.
  items->SetActive(false);
  const ItemId picture = condition.Picture();
  if (const Quarvo::Item* item = picture == ItemId::Void ? nullptr : ItemSet::GetItem(picture, 0)) ShowItem(*item);
}

void QuestConditionViewer::ShowItem(const Item& item) {
  QuestViewer* viewer = _items.Next(&item);
  if (!viewer) return;
  viewer->Object().Parent()->SetActive(true);
  viewer->Show(item, "");
}

// Rewards other than gold count as paid in any case. For gold, a missing NetRoot is the same as
// having no service.
bool IsPaid(const QuestReward& reward) {
  const INetRoot* net = IServiceLocator::Instance->NetRoot();
  return reward.RewardType != RewardType::Gold || (net && net->HasService());
}

}  // namespace Qel::Quarvo
