/*
 * Lists the journal's tasks as tappable banners in one grid, the active ones first and the
 * completed ones after them. Opening subscribes to the journal's activation signal for as long as
 * the panel is open, so a newly activated task refills the list by the same path as the first
 * fill. Banners are pooled: a refill rewrites them in order, creates those that are lacking and
 * hides the surplus. A banner keeps its task, and a tap hands that task to the description panel.
 */
#include "ui/quests/QuestJournalPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

// --- The banner of one task

void QuestBanner::OnCreate() {
  // The handler reads _quest when the tap comes, so this one subscription serves whichever task
  // the banner was given last.
  _clicks = Object().Find<Engine::Button>()->Clicked.Subscribe([this] {
    QuestDescriptionPanelOptions options;
    options.Quest = _quest;
    UIManager::Instance().Show(PanelType::QuestDescriptionPanel, std::move(options));
  });
}

// Shows a task. Its picture is that of the last condition that has one.
void QuestBanner::Show(QuestPtr quest) {
  _quest = std::move(quest);
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Label> name;
  Engine::Ref<Engine::Image> icon;
  Engine::Ref<ProgressBar> bar;
  Engine::ObjectRef tick;
  Engine::Bind(self, "Name", name);
  Engine::Bind(self, "Icon", icon);
  Engine::Bind(self, "Progress", bar);
  Engine::Bind(self, "Done", tick);

  int current = 0, total = 0;
  Engine::SpritePtr picture;
  for (const auto& condition : _quest->QuestConditions) {
    // Each condition counts for no more than it requires, so excess in one can't cover a lack in
    // another: 7 of 5 and 0 of 5 give 5 of 10. A requirement must not be negative, as clamp needs
    // its bounds in order.
    current += std::clamp(condition->CurrentProgress(), 0, condition->RequiredProgress());
    total += condition->RequiredProgress();
    if (const ItemId item = condition->Picture(); item != ItemId::Void)
      picture = IServiceLocator::Instance->ResourceManager()->GetItemIcon(item);
  }
  const bool isDone = _quest->Status() == Status::Complete;
  name->SetText(_quest->QuestName());
  icon->SetPicture(picture ? std::move(picture) : Engine::Resources::Load<Engine::Sprite>("Ui/Scroll"));
  bar->Object().SetActive(total > 0);
  bar->SetProgress(float(current), float(total));
  tick->SetActive(isDone);
  Object().SetActive(true);
}

// --- The list of tasks

void QuestJournalPanel::Open(PanelParams options) {
  const auto journal = As<QuestJournalPanelOptions>(options);
  if (!journal || !journal->QuestsJournal) throw std::invalid_argument("There is no journal to show");
  // Has to come before FillBanners, which reads the journal back from Options().
  Panel::Open(std::move(options));
  journal->QuestsJournal->NotificationShowed();
  WhileOpen(journal->QuestsJournal->QuestActivated.Subscribe([this](const QuestPtr&) { FillBanners(); }));
  FillBanners();
}

// Indices follow the order of the grid from 0. A pooled banner that is hidden at present counts as
// absent.
bool QuestJournalPanel::ClickQuest(int index) {
  if (index < 0 || index >= int(_banners.size()) || !_banners[size_t(index)]->Object().IsActive()) return false;
  _banners[size_t(index)]->Object().Find<Engine::Button>()->Press();
  return true;
}

void QuestJournalPanel::FillBanners() {
  QuestsJournal& journal = *As<QuestJournalPanelOptions>(Options())->QuestsJournal;
  std::vector<QuestPtr> quests = journal.ActiveQuests();
  // Asked before the completed tasks are appended: with 0 active and 4 completed ones "AllDone" is
  // still shown.
  SetShown("AllDone", quests.empty());
  std::ranges::copy(journal.CompletedQuests(), std::back_inserter(quests));

  Engine::ObjectRef grid;
  Bind("Grid", grid);
  const auto source = Engine::Resources::Load<Engine::Template>("UI/QuestBanner");
  while (_banners.size() < quests.size()) _banners.push_back(Engine::Instantiate(*source, grid)->Add<QuestBanner>());
  for (size_t i = 0; i < quests.size(); ++i) _banners[i]->Show(quests[i]);
  for (size_t i = quests.size(); i < _banners.size(); ++i) _banners[i]->Object().SetActive(false);  // of another world
}

}  // namespace Qel::Quarvo
