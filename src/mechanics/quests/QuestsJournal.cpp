/*
 * Runs a player's tasks from loading to filing. The constructor restores the saved ones, Start
 * attaches listeners to them, and OnWorldBuilded begins to follow the backpack and the position.
 * From then on events and Process... hooks pass through ForEach to the matching conditions of the
 * active quests. A completed quest is announced through QuestCompleted but stays in _activeQuests
 * until CompleteQuest files its number and activates the next one. Listeners may change the active
 * list while it is being walked, so the loops work on copies or by index.
 */
#include "mechanics/quests/QuestsJournal.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <optional>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/platform/ports/IRemoteConfig.h"
#include "engine/platform/ports/SystemPorts.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestSet.h"
#include "persistence/worlds/WorldHelper.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/RemoteKeys.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IRestApiClient.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Serialize writes it and Restore turns it back into a complete quest. Being negative, it also
// keeps such a quest out of the completion report in OnQuestCompleted.
constexpr int64_t PAID = -1;  // saved as the activation tick of a complete task that waits to be filed

}  // namespace

QuestsJournal::QuestsJournal(IPlayerController& player, IServiceLocator& container)
    : _player(player), _container(container) {
  // Reads the player's saved data, so that must be in place before the journal is made. No
  // listeners are attached yet; Start does that.
  Restore();
}
QuestsJournal::~QuestsJournal() = default;

// Tasks run only in survival worlds of one's own that are played alone.
bool QuestsJournal::IsRunning() const {
  // Start asks this once. A switch value that arrives later does not undo the subscriptions made
  // there.
  const GameData& game = *_container.GameData();
  const WorldData& world = game.WorldData;
  return game.IsSurvival() && !world.SharedInfo.IsShared() && RulesOf(game).TasksCount && QuestsEnabled();
}

// --- The remote switch

void QuestsJournal::GetQuestsStatus() {
  const Engine::SystemPorts& ports = Engine::Application::Current().Ports();
  // A value already at hand is used at once, and only without one is a fetch started. The answer
  // may come after the journal is gone, so the callback checks the captured life before it touches
  // any member.
  if (const std::optional<std::string> status = ports.RemoteConfig->TryGet(RemoteKeys::QuestsEnabled))
    return SetQuesStatus(*status);
  ports.RemoteConfig->Fetch([this, life = Life()](bool hasWorked) {
    if (hasWorked && !life.IsOver()) OnConfigReceived();
  });
}

// A configuration without that value leaves the switch as it is.
void QuestsJournal::OnConfigReceived() {
  const std::optional<std::string> status =
      Engine::Application::Current().Ports().RemoteConfig->TryGet(RemoteKeys::QuestsEnabled);
  // Only the exact text "true" switches the tasks on; any other value switches them off.
  if (status) SetQuesStatus(*status);
}

// --- Loading and saving

void QuestsJournal::Restore() {
  for (const KitloCore::QuestData& saved : _player.PlayerData().ActiveQuests) {
    const QuestPtr quest = QuestSet::GetQuestById(saved.Id);
    // Conditions are matched to saved data by index, so a differing count would pair the wrong
    // ones or run past the end. Such a quest is left out, as is one whose number is unknown.
    if (!quest || saved.ConditionDatas.size() != quest->QuestConditions.size()) {
      Core::DebugQel::LogError("Wrong conditions count");
      continue;
    }
    for (size_t i = 0; i < saved.ConditionDatas.size(); ++i) {
      const ConditionData& data = saved.ConditionDatas[i];
      quest->QuestConditions[i]->DeserializeProgress(data.CurrentProgress, data.RequiredProgress);
      // Harmless for conditions that have no place to reach: this overload returns early for them.
      quest->QuestConditions[i]->DeserializeProgress(data.FinishBlockPos, data.FinishChunkPos);
    }
    quest->Deserialize(saved.ActivationTick);
    // The numbers alone can't bring back every finished task. The village one is saved as 0 of 0,
    // which DeserializeProgress does not take as complete.
    if (saved.ActivationTick == PAID) quest->SetComplete();
    _activeQuests.push_back(quest);
  }
}

void QuestsJournal::Start() {
  if (!IsRunning()) return;
  // AddQuest raises QuestActivated, and a listener could change _activeQuests during the loop,
  // hence the copy.
  const std::vector<QuestPtr> restored = _activeQuests;
  for (const QuestPtr& quest : restored) AddQuest(quest);
  RequestUncollectedGold();
  _showNotification = !_activeQuests.empty();
  // Comes last because OnWorldBuilded may run inside this call, and the restored quests must have
  // their listeners by then.
  _subscriptions.Add<&QuestsJournal::OnWorldBuilded>(_container.World()->WorldBuilded, this);  // may call at once
}

// The player has come into the world. What he holds counts already.
void QuestsJournal::OnWorldBuilded() {
  // Drops the WorldBuilded subscription made in Start before adding the lasting ones, so that a
  // repeated event does not add them twice.
  _subscriptions.Clear();
  _subscriptions.Add<&QuestsJournal::OnItemAdded>(_player.Backpack()->ItemAdded, this);
  _subscriptions.Add<&QuestsJournal::OnItemRemoved>(_player.Backpack()->ItemRemoved, this);
  _subscriptions.Add<&QuestsJournal::OnPositionChanged>(_player.OnPlayerWorldPosChange, this);
  _questsForActivation = QuestSet::GetAllQuests();
  // Only quests that name items to begin with are kept waiting here. The others start through
  // ActivateNext.
  std::erase_if(_questsForActivation, [](const QuestPtr& quest) { return quest->ActivationSet.empty(); });
  const std::vector<int32_t>& completed = _player.PlayerData().CompletedQuests;
  if (_activeQuests.empty()) {
    // With nothing active, the chain goes on after the highest finished number that still exists:
    // 0, 1 and 2 finished leads to task 3, and none finished leaves -1, which leads to task 0.
    // ActivateQuest does its own counting and checking, so the function can return afterwards.
    int last = -1;
    for (const int32_t id : completed)
      if (QuestSet::GetQuestById(id)) last = std::max(last, id);
    return ActivateNext(last);
  }
  // A copy, because checking a quest can complete it, and a listener may then file it and add
  // another.
  const std::vector<QuestPtr> active = _activeQuests;
  for (const QuestPtr& quest : active) {
    if (quest->Status() != Status::Complete) TryUpdateQuestAtActivation(*quest);
    // The status is read again after the counting. A quest that the held items have just completed
    // is not checked a second time, while one restored as PAID is checked although it is complete.
    if (quest->Status() != Status::Complete || quest->ActivationTick() == PAID) quest->CheckCompleting();
  }
}

std::vector<KitloCore::QuestData> QuestsJournal::Serialize() const {
  std::vector<KitloCore::QuestData> datas;
  // A complete quest loses its real activation tick here, since PAID takes its place.
  for (const QuestPtr& quest : _activeQuests)
    datas.push_back({.Id = quest->Id,
                     .ConditionDatas = quest->GetConditionDatas(),
                     .ActivationTick = quest->Status() == Status::Complete ? PAID : quest->ActivationTick()});
  return datas;
}

// --- Starting and ending

void QuestsJournal::AddQuest(const QuestPtr& quest) {
  // Only attaches listeners and announces the quest. The caller puts it into _activeQuests
  // beforehand, because OnQuestCompleted ignores a quest it can't find there. The flag is
  // exchanged before the handler runs, so a nested second completion is stopped too.
  if (!quest) return;
  // Handled once: a condition that was complete when the task was loaded can tell of it a second time.
  _questEvents.push_back(quest->QuestCompleted.Subscribe([this, isDone = false](Quest& completed) mutable {
    if (!std::exchange(isDone, true)) OnQuestCompleted(completed);
  }));
  // Progress that completes a condition is saved soon, even while the rest of the quest is still
  // open.
  _questEvents.push_back(quest->ConditionCompleted.Subscribe([this] { _container.World()->SaveSoon(); }));
  _showNotification = true;
  QuestActivated.Raise(quest);
}

void QuestsJournal::ActivateQuest(const QuestPtr& quest) {
  // A quest that is already active or finished is refused, so the several ways to begin one can't
  // start it twice.
  if (!quest || std::ranges::count(_activeQuests, quest->Id, [](const QuestPtr& q) { return q->Id; }) ||
      std::ranges::count(_player.PlayerData().CompletedQuests, quest->Id))
    return;
  quest->StartQuest(_container.VantorEvents()->Time());
  // The quest must be in the list before the next two steps: completion is looked up there, and
  // TryUpdateQuestAtActivation reaches conditions through ForEach, which walks the same list.
  _activeQuests.push_back(quest);
  AddQuest(quest);
  TryUpdateQuestAtActivation(*quest);
  if (IAnalyticsReporter* analytics = _container.AnalyticsReporter()) {
    int targets = 0;
    // The sum over all conditions: 9 for the leather task, 4 for the one with four stone tools.
    for (const auto& condition : quest->QuestConditions) targets += condition->RequiredProgress();
    analytics->SendQuestGet(quest->Id, targets);
  }
  // Skipped when the items already held have completed the quest during the counting above.
  if (quest->Status() != Status::Complete) quest->CheckCompleting();
}

// What the player holds already counts at once. Of several sorts that a task accepts this is only the first one, on
// purpose: the others count at their next change.
void QuestsJournal::TryUpdateQuestAtActivation(const Quest& quest) {
  for (const auto& condition : quest.QuestConditions) {
    const ConditionType type = condition->ConditionType();
    const bool isHeld = type == ConditionType::Collect || type == ConditionType::Craft;
    // The emptiness test protects front() for the enchanted armor condition, which names no item.
    // UpdateCollect tells the matching conditions of all active quests, not just this one; those
    // that don't accept the item ignore it.
    if (isHeld && !condition->Items().empty() && condition->Status() != Status::Complete)
      UpdateCollect(type, *ItemSet::GetItem(condition->Items().front(), 0));
  }
}

void QuestsJournal::ActivateNext(int completedId) {
  const QuestPtr next = QuestSet::GetAvailableQuest(completedId, _player.PlayerData().CompletedQuests);
  // Null at the end of the chain goes this way too, and ActivateQuest ignores it.
  if (!next || next->Id != QuestSet::VillageQuest) return ActivateQuest(next);
  const Vector3i here = _player.CurrentPosWorld();
  const std::shared_ptr<const Native::Terrain> land = _container.Generator()->Land();
  // Searches from the player's present position without a limit on distance. If there is no land
  // or no village, the error is logged and the task still begins, with a default Vector2i as the
  // place.
  const std::optional<Vector2i> village =
      land ? WorldHelper::FindNearestVillage(*land, {here.x, here.z}, std::numeric_limits<int>::max()) : std::nullopt;
  if (!village) Core::DebugQel::LogError("Cant find village");
  const Vector2i place = village.value_or(Vector2i());
  // Conditions compare chunk positions, so the village's position is converted before it is
  // stored.
  ActivateQuest(QuestSet::GetVillageQuest(here, BlockHelper::WorldToChunkPosition(place)));
}

void QuestsJournal::ActivateByItem(const Item& stack) {
  // Quests are first taken out of the waiting list and started only afterwards. Starting one
  // raises events that may add items and so enter this function again, which must not happen while
  // erase_if is at work.
  std::vector<QuestPtr> begun;
  std::erase_if(_questsForActivation, [&](const QuestPtr& quest) {
    const std::vector<int32_t>& completed = _player.PlayerData().CompletedQuests;
    const bool isPossible =
        std::ranges::all_of(quest->DependsOnIds, [&](int id) { return std::ranges::count(completed, id) > 0; });
    // One stack has to be large enough by itself: if 3 are asked for, a stack of 2 does not begin
    // the quest. Quests with unfinished prerequisites stay in the list for a later item.
    const bool begins = isPossible && std::ranges::any_of(quest->ActivationSet, [&](const KitloCore::ItemData& item) {
                          return item.ItemId == stack.ItemId && item.StackCount <= stack.StackCount();
                        });
    if (begins) begun.push_back(quest);
    return begins;
  });
  for (const QuestPtr& quest : begun) ActivateQuest(quest);
}

void QuestsJournal::OnQuestCompleted(Quest& completed) {
  const auto found = std::ranges::find(_activeQuests, &completed, &QuestPtr::get);
  if (found == _activeQuests.end()) return;
  // Holds the quest by a pointer of its own, since a listener may call CompleteQuest and remove it
  // from the list while it is still needed below.
  const QuestPtr quest = *found;
  QuestCompleted.Raise(quest);
  if (IAnalyticsReporter* analytics = _container.AnalyticsReporter();
      analytics && (quest->ActivationTick() > 0 || (quest->Id == 0 && quest->ActivationTick() == 0)))
    analytics->SendQuestComplete(quest->Id, int((_container.VantorEvents()->Time() - quest->ActivationTick()) / 20));
}

void QuestsJournal::CompleteQuest() {
  std::vector<int> ids;
  // Numbers are gathered and the quests removed before anything new starts, because ActivateNext
  // adds to the same list. A follower that the held items complete at once stays there until the
  // next call.
  std::erase_if(_activeQuests, [&](const QuestPtr& quest) {
    if (quest->Status() == Status::Complete) ids.push_back(quest->Id);
    return quest->Status() == Status::Complete;
  });
  for (const int id : ids) {
    // Recorded before the next quest begins, so whoever hears of that one finds this number among
    // the finished.
    _player.PlayerData().CompletedQuests.push_back(id);
    ActivateNext(id);
  }
}

const std::vector<QuestPtr>& QuestsJournal::CompletedQuests() {
  std::vector<int32_t> ids = _player.PlayerData().CompletedQuests;
  // Equal sizes mean the cached list is still good, which relies on finished numbers only being
  // added. An unknown number is left out of the cache, so the sizes then differ and the list is
  // rebuilt at each call. The sort works on a copy and leaves the saved order alone.
  if (_completedQuests.size() == ids.size()) return _completedQuests;
  std::ranges::sort(ids, std::greater());
  _completedQuests.clear();
  for (const int32_t id : ids)
    if (QuestPtr quest = QuestSet::GetQuestById(id)) {
      quest->SetComplete();
      _completedQuests.push_back(std::move(quest));
    }
  return _completedQuests;
}

// Asks for the coins of tasks whose reward still waits. The service pays each task once, however often it is asked for.
void QuestsJournal::RequestUncollectedGold() {
  const std::vector<int32_t> ids = _player.PlayerData().UncollectedQuestsGold;
  IRestApiClient* service = _container.RestApiClient();
  if (ids.empty() || !service) return;
  service->RequestCoinsForQuests(
      {.QuestIds = ids},
      [this, ids, coins = _container.CoinsController(), life = Life()](int64_t, const CoinsViewModel& answer) {
        // The coins are updated even if the journal is gone by now; only the player's list needs
        // it alive. Just the numbers that were asked for are removed, so any added while waiting
        // are kept for the next request.
        if (coins) coins->SyncCoinsAmount(answer);
        if (life.IsOver()) return;
        std::erase_if(_player.PlayerData().UncollectedQuestsGold,
                      [&](int32_t id) { return std::ranges::count(ids, id) > 0; });
      },
      {});
}

// --- What he does. Quests may come and go meanwhile.

template <class F>
void QuestsJournal::ForEach(ConditionType type, F&& raise) {
  if (_container.GameData()->IsCreative()) return;
  // Walks by index and compares with the current size each time, because raising a condition may
  // add or remove quests and would invalidate iterators. The copied pointer keeps the quest and
  // its conditions alive during the inner loop.
  for (size_t i = 0; i < _activeQuests.size(); ++i) {
    const QuestPtr quest = _activeQuests[i];
    for (const auto& condition : quest->QuestConditions)
      if (condition->ConditionType() == type) raise(*condition);
  }
}

int QuestsJournal::CountOf(const Item& item) const {
  const int held = _player.Backpack()->GetItemsCount([&](const Item& other) { return other.ItemId == item.ItemId; });
  const IArmor* armor = _player.PlayerMob() ? _player.PlayerMob()->Armor() : nullptr;
  // Worn armor matters only when the backpack holds none of the item, and then counts as 1 at
  // most. A worn iron helmet thus still satisfies a condition that asks for one.
  if (held > 0 || !armor) return held;
  return std::ranges::any_of(armor->ArmorItems(), [&](const auto& worn) { return worn && worn->IsSameItem(item); });
}

void QuestsJournal::UpdateCollect(ConditionType type, const Item& item) {
  int count = -1;  // counted only when somebody asks
  // -1 can't be a real count, so it marks "not yet counted". The backpack is searched once at
  // most, and the conditions share the result.
  ForEach(type, [&](QuestCondition& condition) {
    if (count < 0) count = CountOf(item);
    condition.RaiseCollectCondition(item, count);
  });
}

void QuestsJournal::OnItemAdded(const std::shared_ptr<Item>& item, int, bool) {
  // Comes first so that a quest begun by this very item is active when the two hooks below run.
  // Both are told of every added item, so a Craft condition also counts one that was not crafted.
  if (!_questsForActivation.empty()) ActivateByItem(*item);
  ProcessCollect(*item);
  ProcessCraft(*item);
}
// Craft conditions are not told, so losing an item does not lower their progress.
void QuestsJournal::OnItemRemoved(const std::shared_ptr<Item>& item, int, bool) { ProcessCollect(*item); }

void QuestsJournal::OnPositionChanged(INetworkPlayer&, Vector3i, Vector3i) {
  // Takes the player's current chunk, not the event's arguments, and drops its height, as
  // conditions compare x and z only.
  const Vector3i column = _player.CurrentPosChunk();
  const DimensionType dimension = _player.PlayerData().DimensionType;
  for (const ConditionType type : {ConditionType::GoToPosition, ConditionType::FindVillage})
    ForEach(type, [&](QuestCondition& c) { c.RaiseMoveCondition({column.x, column.z}, dimension); });
}

void QuestsJournal::ProcessCollect(const Item& stack) { UpdateCollect(ConditionType::Collect, stack); }
void QuestsJournal::ProcessCraft(const Item& item) { UpdateCollect(ConditionType::Craft, item); }
void QuestsJournal::ProcessOpenPanel(PanelType panel) {
  ForEach(ConditionType::OpenPanel, [&](QuestCondition& c) { c.RaiseOpenPanelCondition(panel); });
}
void QuestsJournal::ProcessKill(EntityId victim) {
  ForEach(ConditionType::KillEntity, [&](QuestCondition& c) { c.RaiseKillCondition(victim); });
}
void QuestsJournal::ProcessUseOnBlock(const Item& item, BlockData block) {
  ForEach(ConditionType::UseItemOnBlock, [&](QuestCondition& c) { c.RaiseUseCondition(item, block); });
}
void QuestsJournal::ProcessBuild(ItemId itemId, int) {
  ForEach(ConditionType::BuildBlock, [&](QuestCondition& c) { c.RaiseBuildCondition(itemId); });
}
void QuestsJournal::ProcessUseOnEntity(const Item& item, EntityId entity) {
  ForEach(ConditionType::UseItemOnEntity, [&](QuestCondition& c) { c.RaiseUseOnEntityCondition(item, entity); });
}
void QuestsJournal::ProcessTameEntity(EntityId entity) {
  ForEach(ConditionType::TameEntity, [&](QuestCondition& c) { c.RaiseTameCondition(entity); });
}
void QuestsJournal::ProcessSpawnEntity(EntityId entity) {
  ForEach(ConditionType::SpawnEntity, [&](QuestCondition& c) { c.RaiseSpawnEntityCondition(entity); });
}
void QuestsJournal::ProcessEat(const Item& item) {
  ForEach(ConditionType::Eat, [&](QuestCondition& c) { c.RaiseEatCondition(item); });
}
void QuestsJournal::ProcessBuy(ConditionType where) {
  // The caller's type selects the conditions. If no active quest has one of that type, nothing
  // happens.
  ForEach(where, [](QuestCondition& c) { c.RaiseBuyCondition(); });
}
void QuestsJournal::ProcessBreed(EntityId entity) {
  ForEach(ConditionType::BreedEntity, [&](QuestCondition& c) { c.RaiseBreedCondition(entity); });
}
void QuestsJournal::ProcessUseItem(const Item& item) {
  ForEach(ConditionType::UseItem, [&](QuestCondition& c) { c.RaiseUseItemCondition(item); });
}
void QuestsJournal::UpdateBaseCondition(ConditionType type) {
  // Completes each active condition of the type without looking at items, creatures or counts. It
  // suits only types that carry no such details; with Collect it would finish every active
  // collecting condition.
  ForEach(type, [](QuestCondition& c) { c.RaiseCondition(); });
}

}  // namespace Qel::Quarvo
