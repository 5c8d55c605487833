/*
 * Fills a tabbed browser of building plans from the game's own list, the player's saved plans and
 * a paged online catalogue. GetOwn answers for the first two, FindOwn searches them by name, and
 * GetPage asks the catalogue. Files are read in worker jobs, which Open starts for the saved plans
 * and GetPage for a catalogue page that has entries. A request for saved plans that comes before
 * they are read waits in `_whenRead`.
 */
#include "ui/blueprints/BlueprintsBannersPanel.h"

#include <algorithm>
#include <array>
#include <functional>

#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/GamePlans.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedBlueprintsController.h"

namespace Qel::Quarvo {

namespace {

using Plans = std::vector<BlueprintPtr>;

// Both texts are converted the same way, so case does not matter: "castle" is found in "Old
// Castle".
bool HasInName(const Blueprint& plan, const std::string& wanted) {
  return Engine::ToPlainCapitals(plan.Name()).find(Engine::ToPlainCapitals(wanted)) != std::string::npos;
}

// `read` runs away from the main thread and must not touch the panel; its result reaches `done` as
// an argument.
template <class F, class G>
void OnWorker(F read, G done) {
  Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(read), std::move(done));
}

// The player's own plans, the newest first. Reads files.
Plans ReadOwn() {
  std::vector<std::pair<int64_t, BlueprintPtr>> saved;
  for (const auto& [id, plan] : BlueprintHelper::GetBlueprints(true)) {
    const auto file = BlueprintHelper::GetOrCreateBlueprintFilePath(id, true, false);
    // A plan without a file gets time 0, which puts it behind those with a real file time.
    saved.emplace_back(file ? Engine::Files::ModifiedUtc(*file) : 0, plan);
  }
  // Compares the times alone; plans with equal times keep the order in which they were listed.
  std::ranges::stable_sort(saved, std::greater(), &std::pair<int64_t, BlueprintPtr>::first);
  Plans plans;
  for (auto& [time, plan] : saved) plans.push_back(std::move(plan));
  return plans;
}

// Makes plans of the catalogue's list. A plan that is on this device is shown as it was saved here, with what the
// catalogue now says of it. Reads files.
Plans TakeChanges(const PregeneratedBlueprintsController::PlanList& listed) {
  Plans plans;
  for (const std::shared_ptr<Blueprint>& news : listed) {
    // A plan that exists but loads as null counts as not downloaded, so the catalogue's entry is
    // shown instead.
    const BlueprintPtr here = BlueprintHelper::BlueprintExists(news->Uid())
                                  ? BlueprintHelper::LoadBlueprint(PathHelper::BlueprintPath(news->Uid()), false, false)
                                  : nullptr;
    news->SharedInfo.IsDownloaded = here != nullptr;
    if (!here) {
      plans.push_back(news);
      continue;
    }
    // The changes go into a copy, which leaves the loaded plan as it was for whoever else holds
    // it.
    auto plan = std::make_shared<Blueprint>(*here);
    BlueprintSerializationExtentions::Serialize(BlueprintHelper::ApplyServerChangesFrom(*plan, *news), false);
    plans.push_back(std::move(plan));
  }
  return plans;
}

}  // namespace

void BlueprintsBannersPanel::OnCreate() {
  CatalogueBannersPanel::OnCreate();
  OnClick("Back", [this] { _container.AdvertisingController()->ShowWithTimeCheckInterstitial(false, {}); });
}

// The player's own plans are read while he looks at the first tab.
void BlueprintsBannersPanel::Open(PanelParams options) {
  _isRead = false;
  _own.clear();
  OnWorker(ReadOwn, [this, self = Root()](Plans plans) {
    // `self` is tested before any member is touched, as the panel may be gone by now. If it was
    // closed and opened again during a read, two reads are under way; the first to end sets
    // `_isRead` and the other's result is dropped.
    if (!self || !IsOpen() || std::exchange(_isRead, true)) return;
    _own = std::move(plans);
    // Taken out before it runs, so a waiting request runs once at most.
    if (const auto run = std::exchange(_whenRead, {})) run();
  });
  // The base opens after `_isRead` and `_own` are reset, so a list it asks for waits for the new
  // read and does not show plans from the last opening.
  CatalogueBannersPanel::Open(std::move(options));
}

void BlueprintsBannersPanel::Close(bool bySystemButton) {
  // A repeated close ends here and does not ask for another advertisement.
  if (!IsOpen()) return;
  CatalogueBannersPanel::Close(bySystemButton);
  // Only for the system button, because the "Back" button asks for the advertisement in its own
  // click handler.
  if (bySystemButton) _container.AdvertisingController()->ShowWithTimeCheckInterstitial(false, {});
}

// --- Tabs and lists

void BlueprintsBannersPanel::CreateTabs(const std::string& category) {
  using Place = LocalDynamicTabs::Place;
  const std::vector<LocalDynamicTabs> own{{GameCategory, UIElement::BlueprintsCategoryBuilin, "Ui/Plan", Place::First},
                                          {LocalCategory, UIElement::BlueprintsCategoryUser, "Ui/Edit", Place::Last},
                                          {SearchCategory, UIElement::Search, "Ui/Search", Place::Last}};
  // Without a catalogue the three own tabs are still made, so built-in and saved plans can be seen
  // and searched.
  if (_container.Network()->PregeneratedBlueprints())
    Tabs->CreateTabs(TabPanel::SharedBlueprints, own, category);
  else
    Tabs->CreateTabs(own, category);
}

BlueprintsBannersPanel::Items BlueprintsBannersPanel::OfGame() const {
  return GamePlans::All(_container.LocalizationController()->SystemLanguage());
}

// True means the category is handled here, not that the answer has arrived: for saved plans `done`
// may run later, or not at all if a newer request takes its place. False leaves the category to
// the caller.
bool BlueprintsBannersPanel::GetOwn(const std::string& category, const Answer& done) {
  if (category == GameCategory) {
    done(OfGame());
  } else if (category == LocalCategory) {
    WhenRead([this, done] { done(_own); });
  } else {
    return false;
  }
  return true;
}

void BlueprintsBannersPanel::WhenRead(std::function<void()> run) {
  if (_isRead) return run();
  _whenRead = std::move(run);
}

void BlueprintsBannersPanel::FindOwn(const std::string& wanted, const Answer& done) {
  WhenRead([this, wanted, done] {
    // Built-in plans come before the player's own, and the filter keeps that order.
    Items all = OfGame();
    all.insert(all.end(), _own.begin(), _own.end());
    std::erase_if(all, [&](const BlueprintPtr& plan) { return !HasInName(*plan, wanted); });
    done(std::move(all));
  });
}

RestRequest BlueprintsBannersPanel::GetPage(const SharedEditModel& page, const Answer& done,
                                            const std::function<void()>& failed) {
  PregeneratedBlueprintsController* catalogue = _container.Network()->PregeneratedBlueprints();
  const ILocalizationController& texts = *_container.LocalizationController();
  SetText("Nothing", texts.GetDescription(UIElement::BlueprintNotFound));
  // Neither `done` nor `failed` is called in this case; the text set above is already the right
  // one for an empty list.
  if (!catalogue) return nullptr;
  const std::string empty = page.Category == SearchCategory
                                ? texts.GetDescription(UIElement::BlueprintNotFound)
                                : FillText(texts.GetDescription(UIElement::NoSharedBlueprints),
                                           {texts.GetDescription(UIElement::BlueprintsCategoryBuilin)});
  return catalogue->GetList(
      page.PageStartIndex, page.PageEndIndex, {.Category = page.Category, .SearchString = page.SearchString},
      [this, done, empty, self = Root()](PregeneratedBlueprintsController::PlanList listed, int64_t) {
        // `self` guards only the label. An empty page is answered at once, without a worker job.
        if (listed.empty() && self) SetText("Nothing", empty);
        if (listed.empty()) return done({});
        OnWorker([listed = std::move(listed)] { return TakeChanges(listed); }, done);
      },
      [failed](int64_t) { failed(); });
}

// --- Banners

std::unique_ptr<IBannerOptions<const Blueprint>> BlueprintsBannersPanel::GetBannerOptions(const DataPtr& data) {
  auto options = std::make_unique<BlueprintBannerOptions>();
  // Null data stands for the banner that creates a new plan.
  options->IsCreateNewButton = !data;
  options->Data = data;
  return options;
}

void BlueprintsBannersPanel::ShowCreatePanel() { UIManager::Instance().Show(PanelType::MakeBlueprintPanel); }

// --- For scripted play

void BlueprintsBannersPanel::SearchForBluePrint(const std::string& name) {
  Tabs->SelectTab(SearchCategory);
  Search->SetText(name);
  ProcessSearchField(name);
}
bool BlueprintsBannersPanel::IsLocalTabReady(int index) const {
  // Index 0 is the local tab and 1 the search tab; with another index, also a negative one, `at`
  // throws.
  constexpr std::array TABS = {LocalCategory, SearchCategory};
  return Tabs->IsReady(TABS.at(size_t(index)));
}
void BlueprintsBannersPanel::OpenBluePrintWindow() {
  // Needs at least one visible banner, so wait for IsBluePrintsReady first.
  const BlueprintsGrid::Holder first = Banners.GetVisibleHolders().at(0);
  first.Banner->ClickBluePrint();
}
// Relies on the create button being the first visible banner of the local tab.
void BlueprintsBannersPanel::CreateBluePrint() {
  Tabs->SelectTab(LocalCategory);
  OpenBluePrintWindow();
}

}  // namespace Qel::Quarvo
