// The HUD's button for the tasks: its frame pulses while there is something new. Main thread.
#pragma once

#include "engine/anim/Tween.h"
#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class QuestsJournal;

class QuestButton : public Engine::Component, public IPlayTestPlayerHUDQuestJournalButton {
 public:
  void Init(QuestsJournal& journal);
  void Dispose();  // called before the journal is destroyed
  void OnScreenAppearanceChanged(bool active);
  void Click() override;

 protected:
  virtual void Setup();  // shows the shine, or does not

 private:
  bool CanShowShine() const;

  QuestsJournal* _questsJournal = nullptr;
  bool _isOnScreen = false;
  Engine::ObjectRef _shine;
  Engine::Tween _pulse;
  Engine::Subscription _activated;
};

// Stands in for it in worlds without tasks, and never shines.
class QuestButtonDummy final : public QuestButton {
  void Setup() override {}
};

}  // namespace Qel::Quarvo
