/*
 * Makes a shine pulse behind the button while the journal has something to announce and the button
 * is on screen. Setup works this out afresh on Init, on each activated task and on each change of
 * visibility; other changes in the journal do not reach it.
 */
#include "ui/quests/QuestButton.h"

#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "mechanics/quests/QuestsJournal.h"

namespace Qel::Quarvo {

void QuestButton::Init(QuestsJournal& journal) {
  // Init can run again with another journal: the shine and its endless pulse are made once, and
  // the new subscription replaces the old.
  if (!_shine) {
    Engine::Bind(Engine::ObjectRef(&Object()), "Shine", _shine);
    _shine->SetSiblingIndex(0);  // below the key that is shown
    _pulse = Engine::ScaleTo(_shine, Engine::Vec3(1.2f), 1).SetLoops(-1, Engine::LoopMode::Yoyo);
  }
  _questsJournal = &journal;
  _activated = journal.QuestActivated.Subscribe([this](const QuestPtr&) { Setup(); });
  Setup();
}

void QuestButton::Dispose() {
  _activated = {};
  _questsJournal = nullptr;
}

void QuestButton::OnScreenAppearanceChanged(bool active) {
  _isOnScreen = active;
  Setup();
}

void QuestButton::Click() { Object().Find<Engine::Button>()->Press(); }

bool QuestButton::CanShowShine() const { return _questsJournal && _questsJournal->ShowNotification() && _isOnScreen; }

void QuestButton::Setup() {
  // A change of visibility can come before Init, when there is no shine yet.
  if (!_shine) return;
  _shine->SetActive(CanShowShine());
  CanShowShine() ? _pulse.Play() : _pulse.Pause();
}

}  // namespace Qel::Quarvo
