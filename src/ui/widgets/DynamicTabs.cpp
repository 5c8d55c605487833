#include "ui/widgets/DynamicTabs.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Ui.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

constexpr float DISABLED_ALPHA = 0.5f;

}  // namespace

void DynamicTabGroup::CreateTabs(TabPanel tabPanel, std::vector<LocalDynamicTabs> localTabs, std::string category) {
  Close();
  const Engine::Ref<DynamicTabGroup> self(this);
  const auto build = [self, localTabs = std::move(localTabs),
                      category = std::move(category)](std::vector<TabCategory> categories) {
    if (!self) return;
    self->_request = nullptr;
    std::ranges::stable_sort(categories, {}, &TabCategory::SortingOrder);
    self->Build(categories, localTabs);
    self->SelectTab(category);
  };
  const RestRequest request = IServiceLocator::Instance->RestApiClient()->RequestTabCategories(
      tabPanel, [build](int64_t, const TabCategoriesViewModel& answer) { build(answer.Categories); },
      [self, build](int64_t status, const ErrorViewModel&) {
        if (status == RestCancelled || !self) return;
        build({});
        if (self) self->_isInitialized = false;  // the next opening asks again
      });
  if (!request->IsDone()) _request = request;
}

void DynamicTabGroup::Build(const std::vector<TabCategory>& categories,
                            const std::vector<LocalDynamicTabs>& localTabs) {
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  const auto addLocal = [&](LocalDynamicTabs::Place place) {
    for (const LocalDynamicTabs& tab : localTabs)
      if (tab.Sibling == place) Add(tab.Category, "@" + ToString(tab.Text), false);
  };
  for (const Tab& tab : _tabs) Engine::Destroy(Engine::ObjectRef(&tab.Toggle->Object()));
  _tabs.clear();
  _presses.clear();
  addLocal(LocalDynamicTabs::Place::First);
  for (const TabCategory& category : categories)
    Add(category.Category, std::string(TextFor(category.Localization, texts.SystemLanguage())), category.Disabled);
  addLocal(LocalDynamicTabs::Place::Last);
  _firstOfService = categories.empty() ? "" : categories.front().Category;
  _isInitialized = true;
}

void DynamicTabGroup::Add(const std::string& category, const std::string& title, bool isDisabled) {
  const auto source = Engine::Resources::Load<Engine::Template>("UI/DynamicTab");
  const Engine::ObjectRef object = Engine::Instantiate(*source, Engine::ObjectRef(&Object()));
  Engine::Ref<Engine::Label> label;
  Engine::Bind(object, "Text", label);
  title.starts_with('@') ? label->SetText(title) : label->SetPlainText(title);
  if (isDisabled) object->Add<Engine::Canvas>()->Alpha = DISABLED_ALPHA;
  const auto toggle = object->Find<Engine::Toggle>();
  _presses.push_back(toggle->Clicked.Subscribe([this, category] { TabSelected.Raise(category); }));
  _tabs.push_back({category, toggle});
}

void DynamicTabGroup::SelectTab(const std::string& category) {
  if (_tabs.empty()) return;
  auto tab = std::ranges::find(_tabs, category, &Tab::Category);
  if (tab == _tabs.end()) tab = std::ranges::find(_tabs, _firstOfService, &Tab::Category);
  if (tab == _tabs.end()) tab = _tabs.begin();
  tab->Toggle->SetSilently(true);
  const std::string selected = tab->Category;
  TabSelected.Raise(selected);
}

void DynamicTabGroup::Reset() {
  const Engine::ObjectRef view = Object().Parent();
  if (const auto scroll = view ? view->Find<Engine::ScrollView>() : nullptr) scroll->SetPosition({0, 1});
}

void DynamicTabGroup::Close() {
  if (const RestRequest request = std::exchange(_request, nullptr)) request->Cancel();
}

}  // namespace Qel::Quarvo
