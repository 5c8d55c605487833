/*
 * Shows a finished task with its rewards, and on closing leaves a routine behind that completes
 * the task in the journal. The routine belongs to the application, because it has to outlast this
 * screen, and is tied to the journal's life, because it uses the journal through a plain pointer.
 * It waits while the sharing panel is active, so the journal moves on only after that.
 */
#include "ui/quests/QuestCompletedPanel.h"

#include <stdexcept>

#include "engine/frame/Application.h"
#include "engine/platform/Device.h"
#include "mechanics/quests/QuestSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr float START_DELAY = 0.1f, PUNCH = 0.2f, DURATION = 1;  // s, share of its size, s
constexpr int VIBRATO = 2;

// Completes the task in the journal, once the player has left the screen for sharing a picture. Ends with the journal.
Engine::Routine FileLater(QuestsJournal* journal) {
  // Lets the closing run its course before the active panel is read.
  co_await Engine::NextFrame();
  for (;;) {
    const Panel* active = UIManager::Instance().ActivePanel();
    if (!active || active->Type() != PanelType::SocialSharingPanel) break;
    // Looks once a second, so the task can be completed up to about a second after the sharing
    // panel has gone.
    co_await Engine::Seconds(1);
  }
  journal->CompleteQuest();
}

}  // namespace

void QuestCompletedPanel::OnCreate() {
  Engine::ObjectRef grid;
  Bind("Rewards", grid);
  _rewards.Init(grid);
  OnClick("Collect", [this] {
    // A press that comes right after opening is ignored; SystemBackButtonEnabled applies the same
    // test to the back button.
    if (!_opened.HasJustBeen()) UIManager::Instance().RaiseBackClicked(false);
  });
}

void QuestCompletedPanel::Open(PanelParams options) {
  const auto shown = As<QuestCompletedPanelOptions>(options);
  // Checked before the base class opens anything, so a wrong call leaves no half-open screen.
  if (!shown || !shown->CompletedQuest) throw std::invalid_argument("No task has been done");
  Panel::Open(std::move(options));
  _opened = Engine::PressMoment::Now();
  _rewards.HideAll();
  SetText("Name", FillText("\"{0}\"", {shown->CompletedQuest->QuestName()}));
  // Shown when the set has no further task to offer after this one.
  SetShown("AllDone", !QuestSet::GetAvailableQuest(shown->CompletedQuest->Id, {}));
  // Rewards that are not paid are left out, and once the viewers run out the rest are not shown.
  for (const QuestReward& reward : shown->CompletedQuest->QuestRewards)
    if (IsPaid(reward))
      if (QuestViewer* viewer = _rewards.Next()) viewer->Show(reward, FillText("x{0}", {reward.Count}));

  Engine::ObjectRef window;
  Bind("Window", window);
  // Closing can stop the animation halfway and leave the window at an odd size. The punch starts
  // from the scale it finds, so that is set back to 1 first.
  window->Pose.SetLocalScale(Engine::Vec3(1));
  _tween.Kill();
  _tween = Engine::PunchScale(window, Engine::Vec3(PUNCH), DURATION, VIBRATO).Delay(START_DELAY);
}

void QuestCompletedPanel::Close(bool bySystemButton) {
  const auto shown = As<QuestCompletedPanelOptions>(Options());
  // Options and state are read before the base class closes the screen. Without this check a
  // second Close would start a second routine and complete the journal's task once more.
  const bool wasOpen = IsOpen();
  _tween.Kill();
  _rewards.HideAll();
  Panel::Close(bySystemButton);
  if (wasOpen && shown && shown->QuestsJournal)
    Engine::Application::Current().Routines().Start(FileLater(shown->QuestsJournal), shown->QuestsJournal->Life());
}

std::string QuestCompletedPanel::TextForSocialSharing() const {
  const auto shown = As<QuestCompletedPanelOptions>(Options());
  if (!shown || !shown->CompletedQuest) return {};
  return FillText(_container.LocalizationController()->GetDescription(UIElement::ShareTextQuestCompletedPanel),
                  {shown->CompletedQuest->QuestName(), Engine::Device::Info().PackageId});
}

}  // namespace Qel::Quarvo
