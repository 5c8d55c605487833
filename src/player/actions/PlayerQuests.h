// The player's tasks: his journal, and what he is paid for those that he has done. Main thread.
#pragma once

#include <deque>
#include <memory>
#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/frame/Routine.h"
#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class Quest;
class QuestsJournal;

class PlayerQuests {
 public:
  PlayerQuests(IClientPlayerController& player, IServiceLocator& container);
  ~PlayerQuests();

  void Begin();  // once the player's belongings have been loaded
  void End();    // when the player leaves the world
  QuestsJournal* Journal() const { return _journal.get(); }

 private:
  void OnQuestCompleted(const std::shared_ptr<Quest>& quest);
  void Pay(const Quest& quest);
  void PayCoins(const Quest& quest, int count);
  void ForgetPayments();
  std::string MarkOf(int task) const;  // among the preferences

  Engine::Routine File();
  // Shows completed tasks in a quiet moment: no screen is open, no button is held, nobody hits the player or is about
  // to, he lives, does not look around, and is not busy with blocks. One follows the other at once.
  Engine::Routine TellInQuiet();
  bool HasQuiet(bool hasJustTold);
  void OnHit(float damage, KitloCore::DamageType type);
  void OnFinger(int finger, Engine::Vec2 pixel, float seconds);
  void OnFingerMoved(int finger, Engine::Vec2 pixel, Engine::Vec2 delta);

  IClientPlayerController& _player;
  IServiceLocator& _container;
  std::unique_ptr<QuestsJournal> _journal;
  std::deque<std::shared_ptr<Quest>> _done;  // completed tasks that the player has not been shown
  bool _isTelling = false;
  double _lastHit, _lastDeed = 0, _lastPeace = 0;  // s; there is peace while no foe is near
  Engine::Subscription _completed;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
