// The player's tasks: his journal, and what he is paid for those that he has done. Main thread.
#pragma once

#include <memory>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
class Quest;
class QuestsJournal;

class PlayerQuests {
 public:
  PlayerQuests(IClientPlayerController& player, IServiceLocator& container);
  ~PlayerQuests();

  void Begin();  // once his belongings have been loaded
  void End();    // he leaves
  QuestsJournal* Journal() const { return _journal.get(); }

 private:
  void OnQuestCompleted(const std::shared_ptr<Quest>& quest);
  void Pay(const Quest& quest);

  IClientPlayerController& _player;
  IServiceLocator& _container;
  std::unique_ptr<QuestsJournal> _journal;
  Engine::Subscription _completed;
};

}  // namespace Qel::Quarvo
