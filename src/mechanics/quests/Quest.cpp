/*
 * Leads a quest from its start to its completion. Each condition reports through an event; the
 * quest passes that on, checks whether all are complete, and then changes its status and raises
 * QuestCompleted. StartQuest activates the conditions, while SetComplete sets the end state
 * directly.
 */
#include "mechanics/quests/Quest.h"

#include <algorithm>

#include "mechanics/quests/QuestCondition.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

Quest::Quest(int id, std::vector<int> dependsOnIds, std::vector<std::unique_ptr<QuestCondition>> conditions,
             std::vector<QuestReward> rewards, std::vector<KitloCore::ItemData> activationSet)
    : Id(id),
      DependsOnIds(std::move(dependsOnIds)),
      QuestConditions(std::move(conditions)),
      QuestRewards(std::move(rewards)),
      ActivationSet(std::move(activationSet)),
      _conditionEvents(QuestConditions.size()) {
  // The handler keeps `this` and the index, so the quest must stay at its address. Clearing the
  // slot ends the subscription after the first report.
  for (size_t i = 0; i < QuestConditions.size(); ++i)
    _conditionEvents[i] = QuestConditions[i]->ConditionCompleted.Subscribe([this, i](QuestCondition&) {
      _conditionEvents[i] = {};
      OnConditionCompleted();
    });
}
Quest::~Quest() = default;

std::string Quest::QuestName() const { return IServiceLocator::Instance->LocalizationController()->GetQuestName(Id); }
std::string Quest::Description() const {
  return IServiceLocator::Instance->LocalizationController()->GetQuestDescription(Id);
}

void Quest::StartQuest(int64_t tick) {
  // Set before the conditions are activated, so that a Complete reached during Activate is not
  // overwritten.
  _status = Status::Active;
  for (const auto& condition : QuestConditions) condition->Activate();
  _activationTick = tick;
}

bool Quest::AreAllComplete() const {
  // True also for a quest without conditions, which CheckCompleting therefore completes at once.
  return std::ranges::all_of(QuestConditions, [](const auto& c) { return c->Status() == Status::Complete; });
}

bool Quest::CheckCompleting() {
  if (!AreAllComplete()) return false;
  // Set first, so that listeners already see the quest as Complete.
  _status = Status::Complete;
  QuestCompleted.Raise(*this);
  return true;
}

void Quest::OnConditionCompleted() {
  ConditionCompleted.Raise();
  CheckCompleting();
}

void Quest::SetComplete() {
  for (const auto& condition : QuestConditions) condition->SetComplete();
  _status = Status::Complete;
}

std::vector<ConditionData> Quest::GetConditionDatas() const {
  std::vector<ConditionData> datas;
  for (const auto& condition : QuestConditions) datas.push_back(condition->Serialize());
  return datas;
}

}  // namespace Qel::Quarvo
