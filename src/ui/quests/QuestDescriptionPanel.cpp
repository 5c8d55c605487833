/*
 * Describes one task: its title, its text, what it asks for and what it pays. Open empties both
 * sets of viewers and fills them again, so nothing is left from the task before. ShowTask goes
 * through the conditions in order, gathers their texts into one label and puts the required items
 * into the box beside their progress.
 */
#include "ui/quests/QuestDescriptionPanel.h"

#include <stdexcept>

#include "engine/input/Input.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestCondition.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"

namespace Qel::Quarvo {

using KitloCore::ConditionType;

namespace {

// The kinds of condition whose items are worth a picture; for the others the text alone has to do.
bool ShowsItems(ConditionType type) {
  return type == ConditionType::Collect || type == ConditionType::Craft || type == ConditionType::BuildBlock ||
         type == ConditionType::Eat || type == ConditionType::UseItemOnBlock || type == ConditionType::UseItemOnEntity;
}

}  // namespace

void QuestDescriptionPanel::OnCreate() {
  Engine::ObjectRef items, rewards;
  Bind("TaskItems", items);
  Bind("Rewards", rewards);
  _taskItems.Init(items);
  _rewards.Init(rewards);
}

void QuestDescriptionPanel::Open(PanelParams options) {
  const auto shown = As<QuestDescriptionPanelOptions>(options);
  // Checked before the base class opens the screen, so a call without a task changes nothing on
  // it.
  if (!shown || !shown->Quest) throw std::invalid_argument("There is no task to show");
  Panel::Open(std::move(options));
  const Quest& quest = *shown->Quest;
  _taskItems.HideAll();
  _rewards.HideAll();
  SetText("Title", quest.QuestName());
  // Keeps its own handle to the task, as it runs again later: each change of input device writes
  // the description anew while the screen is open.
  const auto describe = [this, task = shown->Quest] { SetText("Description", task->Description()); };
  describe();
  WhileOpen(Engine::Input::DeviceChanged.Subscribe([describe](Engine::InputDevice) { describe(); }));
  ShowTask(quest);
  for (const QuestReward& reward : quest.QuestRewards)
    if (IsPaid(reward))
      if (QuestViewer* viewer = _rewards.Next()) viewer->Show(reward, std::to_string(reward.Count));
}

// Shows what the task asks for. The box of items stays as the last condition wants it.
void QuestDescriptionPanel::ShowTask(const Quest& quest) {
  std::string task;
  SetShown("TaskItems", false);
  for (size_t i = 0; i < quest.QuestConditions.size(); ++i) {
    const QuestCondition& condition = *quest.QuestConditions[i];
    // Texts are found by the condition's place in the task, so the order of the conditions must
    // match that of the texts. Empty ones add no blank line.
    const std::string line = _container.LocalizationController()->GetQuestConditionDescription(quest.Id, int(i));
    if (!line.empty()) task += (task.empty() ? "" : "\n") + line;
    // A condition without progress to count adds only its text and leaves the box as it was.
    if (condition.RequiredProgress() < 1) continue;
    // Hidden anew for each counted condition: after one that collects items, one of a kind without
    // pictures leaves the box hidden.
    SetShown("TaskItems", false);
    if (!ShowsItems(condition.ConditionType())) continue;
    for (const ItemId id : condition.Items()) {
      // An id that the set does not know is skipped. If no item is found at all, the box stays
      // hidden.
      if (const Item* item = ItemSet::GetItem(id, 0)) ShowRequiredItem(*item, condition);
      // For use on an entity only the first id is looked at, even when it yields no item.
      if (condition.ConditionType() == ConditionType::UseItemOnEntity) break;
    }
  }
  SetText("Task", task);
  SetShown("Task", !task.empty());
}

void QuestDescriptionPanel::ShowRequiredItem(const Item& item, const QuestCondition& condition) {
  SetShown("TaskItems", true);
  // Gives "2/5" for two of five done. When no viewer is left, the item is not shown.
  if (QuestViewer* viewer = _taskItems.Next(&item))
    viewer->Show(item, FillText("{0}/{1}", {condition.CurrentProgress(), condition.RequiredProgress()}));
}

void QuestDescriptionPanel::Close(bool bySystemButton) {
  _taskItems.HideAll();
  _rewards.HideAll();
  Panel::Close(bySystemButton);
}

}  // namespace Qel::Quarvo
