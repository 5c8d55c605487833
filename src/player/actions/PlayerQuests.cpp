#include "player/actions/PlayerQuests.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Preferences.h"
#include "entities/drops/ItemHelper.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

static constexpr const char* PAID_TASKS = "PaidTasks";  // the key of their marks

PlayerQuests::PlayerQuests(IClientPlayerController& player, IServiceLocator& container)
    : _player(player), _container(container) {}
PlayerQuests::~PlayerQuests() = default;

void PlayerQuests::Begin() {
  _journal = std::make_unique<QuestsJournal>(_player, _container);
  _completed = _journal->QuestCompleted.Subscribe([this](const QuestPtr& quest) { OnQuestCompleted(quest); });
  _lastHit = -INFINITY;
  _subscriptions.Add<&PlayerQuests::OnHit>(_player.PlayerStats()->OnReceiveDamage, this);
  _subscriptions.Add<&PlayerQuests::OnFinger>(Engine::Input::Touches().Stationary, this);
  _subscriptions.Add<&PlayerQuests::OnFingerMoved>(Engine::Input::Touches().DragMove, this);
  ForgetPayments();
  _journal->Start();
}

void PlayerQuests::End() {
  _completed = {};
  _subscriptions.Clear();
  _done.clear();
  _isTelling = false;
  _journal.reset();
}

// Pays for a completed task, has the journal file it, so that the next one begins, and has a screen tell the player. A
// task that was paid before but never filed is told again, without pay and sound.
void PlayerQuests::OnQuestCompleted(const QuestPtr& quest) {
  if (quest->ActivationTick() >= 0) {
    Pay(*quest);
    if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayQuestCompleted();
  }
  Engine::Application::Current().Routines().Start(File(), _journal->Life());
  if (!_container.UIManager()) return;
  _done.push_back(quest);
  _lastDeed = Engine::Time::Now();
  if (!std::exchange(_isTelling, true))
    Engine::Application::Current().Routines().Start(TellInQuiet(), _journal->Life());
}

Engine::Routine PlayerQuests::File() {
  co_await Engine::NextFrame();  // the journal still goes through its tasks
  _journal->CompleteQuest();
}

Engine::Routine PlayerQuests::TellInQuiet() {
  _lastPeace = Engine::Time::Now();
  bool hasJustTold = false;  // he has done nothing since then but close that screen
  while (!_done.empty()) {
    co_await Engine::NextFrame();
    const bool isQuiet = HasQuiet(hasJustTold);
    hasJustTold = hasJustTold && !_container.UIManager()->PlayerCanMove();
    if (!isQuiet) continue;
    QuestCompletedPanelOptions options;
    options.QuestsJournal = _journal.get();
    options.CompletedQuest = _done.front();
    _done.pop_front();
    _container.UIManager()->Show(PanelType::QuestCompletedPanel, options);
    hasJustTold = true;
  }
  _isTelling = false;
}

bool PlayerQuests::HasQuiet(bool hasJustTold) {
  constexpr double AFTER_HIT = 5, AFTER_DEED = 1;  // s of quiet that the screen needs
  constexpr double HARMLESS_AFTER = 30;            // s without a blow: foes near him cannot come, or do not want to
  constexpr const char* ACTIONS[] = {"MoveX", "MoveY", "LookX", "LookY", "Jump", "Sneak", "Dig", "Build", "Action"};
  const double now = Engine::Time::Now();
  const auto isDown = [](const char* name) { return Engine::Input::IsDown(Engine::Input::Action(name)); };
  const bool isLooking = Engine::Mouse::IsCaptured() && Engine::Mouse::Delta() != Engine::Vec2(0);  // not in ACTIONS
  const bool isBusy = !_container.UIManager()->PlayerCanMove() || _player.PlayerStats()->IsDead();
  if (isBusy || isLooking || std::ranges::any_of(ACTIONS, isDown)) _lastDeed = now;
  if (!Bed::EnemiesTooClose(_container.World()->CurrentDimension(), _player.CurrentPosWorld(), _container))
    _lastPeace = now;
  const bool isThreatened = _lastPeace < now && now - std::max(_lastPeace, _lastHit) < HARMLESS_AFTER;
  const bool isIdle = now - _lastDeed >= AFTER_DEED || (hasJustTold && !isBusy);
  return !isThreatened && now - _lastHit >= AFTER_HIT && isIdle;
}

void PlayerQuests::OnHit(float, KitloCore::DamageType) { _lastHit = Engine::Time::Now(); }
void PlayerQuests::OnFinger(int, Engine::Vec2, float) { _lastDeed = Engine::Time::Now(); }
void PlayerQuests::OnFingerMoved(int, Engine::Vec2, Engine::Vec2) { _lastDeed = Engine::Time::Now(); }

void PlayerQuests::Pay(const Quest& quest) {
  constexpr const char* NAMES[] = {"Experience", "Item", "Gold"};
  for (const QuestReward& reward : quest.QuestRewards) {
    if (IAnalyticsReporter* analytics = _container.AnalyticsReporter())
      analytics->SendRewardCollect(NAMES[size_t(reward.RewardType)], Analytics::RewardSource::Quest, reward.Count);
    switch (reward.RewardType) {
      case RewardType::Experience:
        _player.PlayerStats()->ChangeExperience(reward.Count);
        break;
      case RewardType::Item: {
        const ItemPtr item = reward.RewardItem->Clone();
        item->SetStackCount(reward.Count);
        Helper::TakeItemToBackpack(_player, item, _container);
        break;
      }
      case RewardType::Gold:
        PayCoins(quest, reward.Count);
        break;
    }
  }
}

// The purse is kept apart from the world. If the program is killed before the world is saved, the task is done again:
// so the purse remembers which tasks it has coins from.
void PlayerQuests::PayCoins(const Quest& quest, int count) {
  CoinsController* coins = _container.CoinsController();
  Engine::Preferences& store = Engine::Application::Current().Settings();
  const std::string paid = store.Get(PAID_TASKS, ""), mark = MarkOf(quest.Id);
  if (!coins || paid.find(mark) != paid.npos) return;
  store.Set(PAID_TASKS, paid + mark);
  coins->GrantCoins(count);
}

// Drops the marks of tasks that the saved world knows as paid.
void PlayerQuests::ForgetPayments() {
  Engine::Preferences& store = Engine::Application::Current().Settings();
  std::string paid = store.Get(PAID_TASKS, "");
  if (paid.empty()) return;
  const auto forget = [&](int id) {
    const std::string mark = MarkOf(id);
    if (const size_t found = paid.find(mark); found != paid.npos) paid.erase(found, mark.size());
  };
  for (const int32_t id : _player.PlayerData().CompletedQuests) forget(id);
  for (const KitloCore::QuestData& quest : _player.PlayerData().ActiveQuests)
    if (quest.ActivationTick < 0) forget(quest.Id);
  store.Set(PAID_TASKS, paid);
}

std::string PlayerQuests::MarkOf(int task) const {
  return "(" + std::to_string(_container.GameData()->WorldData.WorldId) + " " + std::to_string(task) + ")";
}

}  // namespace Qel::Quarvo
