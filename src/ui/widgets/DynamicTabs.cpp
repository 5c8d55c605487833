/*
 * Builds a strip of tabs from the categories of the service and from local ones, and raises
 * TabSelected with the category that is chosen. Both ways to create tabs end in Build, which
 * replaces the whole strip, and then in SelectTab; the one that asks the service shows a waiting
 * sign until the answer comes. A press raises the event through the handler from Add, a selection
 * by code through Select. Where the strip lies in a ScrollView, both scroll to the tab first.
 */
#include "ui/widgets/DynamicTabs.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "services/downloads/OnlinePictures.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

namespace {

constexpr float DISABLED_ALPHA = 0.5f;

// Loads the icon of a tab from the cache, where it lies under its digest, else from the service.
void LoadTabIcon(const Engine::Ref<Engine::Image>& image, const TabCategory& category) {
  // The digest becomes part of a file path, so a tab whose digest is not a plain name gets no
  // icon.
  if (!PathHelper::IsPlainName(category.IconDigest)) return;
  const auto show = [image](const std::shared_ptr<const Engine::Bitmap>& icon) {
    // The icon may come after Build has destroyed the tab; the reference is empty then.
    if (!image || !icon) return;
    image->SetPicture(Engine::Sprite::FromTexture(Engine::Texture::Create(*icon)));
    image->Object().SetActive(true);
  };
  const auto file = PathHelper::CachedIconPath(category.IconDigest);
  OnlinePictures::Read(file, [image, show, file, address = category.IconUri](const auto& icon) {
    if (icon) return show(icon);
    if (image && !address.empty()) OnlinePictures::Download(address, file, show);
  });
}

}  // namespace

void DynamicTabGroup::CreateTabs(TabPanel tabPanel, std::vector<LocalDynamicTabs> localTabs, std::string category) {
  Close();
  const Engine::Ref<DynamicTabGroup> self(this);
  const auto build = [self, localTabs = std::move(localTabs),
                      category = std::move(category)](std::vector<TabCategory> categories) {
    if (!self) return;
    self->_request = nullptr;
    // Stable, so that equal orders keep the sequence of the answer: A with 2, B with 1 and C with
    // 2 become B, A, C.
    std::ranges::stable_sort(categories, {}, &TabCategory::SortingOrder);
    self->Build(categories, localTabs);
    self->SelectTab(category);
  };
  ShowWaiting(true);
  const RestRequest request = IServiceLocator::Instance->RestApiClient()->RequestTabCategories(
      tabPanel, [build](int64_t, const TabCategoriesViewModel& answer) { build(answer.Categories); },
      [self, build](int64_t status, const ErrorViewModel&) {
        // A cancelled request must not build: it would replace the strip with the local tabs
        // alone.
        if (status == IRestApiClient::AbortedErrorCode || !self) return;
        // After a failure the local tabs still appear, and one of them is selected. Listeners of
        // TabSelected run inside this call and may destroy the strip, so `self` is tested again
        // after it.
        build({});
        if (self) self->_isInitialized = false;  // the next opening asks again
      });
  // A request that is done by now has already run its callback, so nothing would empty _request
  // again if it were kept.
  if (!request->IsDone()) _request = request;
}

void DynamicTabGroup::CreateTabs(const std::vector<LocalDynamicTabs>& localTabs, const std::string& category) {
  // The answer to an earlier request would otherwise replace these tabs later.
  Close();
  Build({}, localTabs);
  SelectTab(category);
}

void DynamicTabGroup::ShowWaiting(bool on) {
  // The old sign goes first, so tabs that are created again while the service is still silent do
  // not leave two.
  if (_waiting) Engine::Destroy(std::exchange(_waiting, {}));
  if (!on) return;
  const auto source = Engine::Resources::Load<Engine::Template>("UI/WaitingTab");
  _waiting = Engine::Instantiate(*source, Engine::ObjectRef(&Object()));
  _waiting->Add<Spinner>()->Rotate();
}

void DynamicTabGroup::Build(const std::vector<TabCategory>& categories,
                            const std::vector<LocalDynamicTabs>& localTabs) {
  const auto addLocal = [&](LocalDynamicTabs::Place place) {
    for (const LocalDynamicTabs& tab : localTabs)
      if (tab.Sibling == place) AddLocal(tab);
  };
  ShowWaiting(false);
  // The toggles are reached through _tabs, so they are destroyed before the list is cleared.
  for (const Tab& tab : _tabs) Engine::Destroy(Engine::ObjectRef(&tab.Toggle->Object()));
  _tabs.clear();
  _presses.clear();
  addLocal(LocalDynamicTabs::Place::First);
  for (const TabCategory& category : categories) AddOfService(category);
  addLocal(LocalDynamicTabs::Place::Last);
  // The categories are sorted by now, so this is the first tab of the service on the strip, which
  // SelectTab falls back on.
  _firstOfService = categories.empty() ? "" : categories.front().Category;
  _isInitialized = true;
}

Engine::ObjectRef DynamicTabGroup::Add(const std::string& category) {
  const auto source = Engine::Resources::Load<Engine::Template>("UI/DynamicTab");
  const Engine::ObjectRef object = Engine::Instantiate(*source, Engine::ObjectRef(&Object()));
  object->Name = category;
  const auto toggle = object->Find<Engine::Toggle>();
  _presses.push_back(toggle->Clicked.Subscribe([this, category, object] {
    Reveal(object);  // keys can press a tab that is scrolled out of view
    TabSelected.Raise(category);
  }));
  _tabs.push_back({category, toggle});
  return object;
}

void DynamicTabGroup::AddLocal(const LocalDynamicTabs& tab) {
  const Engine::ObjectRef object = Add(tab.Category);
  Engine::Ref<Engine::Label> label;
  Engine::Ref<Engine::Image> icon;
  Engine::Bind(object, "Text", label);
  Engine::Bind(object, "Icon", icon);
  label->SetText("@" + ToString(tab.Text));
  icon->SetPicture(Engine::Resources::Load<Engine::Sprite>(tab.Icon));
  icon->Object().SetActive(true);
}

void DynamicTabGroup::AddOfService(const TabCategory& category) {
  const Engine::ObjectRef object = Add(category.Category);
  Engine::Ref<Engine::Label> label;
  Engine::Ref<Engine::Image> picture;
  Engine::Bind(object, "Text", label);
  Engine::Bind(object, "Picture", picture);
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  label->SetPlainText(std::string(TextFor(category.Localization, texts.SystemLanguage())));
  if (category.Disabled) object->Add<Engine::Canvas>()->Alpha = DISABLED_ALPHA;
  LoadTabIcon(picture, category);
}

// AddLocal activates "Icon" at once, LoadTabIcon activates "Picture" only when it has the image;
// either means that the tab shows its icon.
bool DynamicTabGroup::IsReady(int index) const {
  const Engine::Ref<Engine::Toggle>& tab = _tabs.at(size_t(index)).Toggle;
  const auto isSeen = [&](const char* part) { return tab->Object().Child(part)->IsActive(); };
  return isSeen("Icon") || isSeen("Picture");
}

bool DynamicTabGroup::IsReady(const std::string& category) const {
  const auto tab = std::ranges::find(_tabs, category, &Tab::Category);
  return tab != _tabs.end() && IsReady(int(tab - _tabs.begin()));
}

void DynamicTabGroup::Reveal(const Engine::ObjectRef& tab) const {
  const Engine::ObjectRef view = View();
  if (!view) return;
  const auto show = [&](Engine::SceneObject& object) {
    // Select can come right after Build, before the new tabs have been laid out, so the view is
    // laid out here to give them their places.
    Engine::Ui::RebuildNow(Engine::RectNode::Of(*view));
    view->Find<Engine::ScrollView>()->Reveal(Engine::RectNode::Of(object));
  };
  const auto own = std::ranges::find(_tabs, &*tab, [](const Tab& each) { return &each.Toggle->Object(); });
  if (own != _tabs.end()) {  // its neighbours, too: else nobody sees that the strip goes on
    if (own != _tabs.begin()) show(std::prev(own)->Toggle->Object());
    if (std::next(own) != _tabs.end()) show(std::next(own)->Toggle->Object());
  }
  // The tab itself comes last, so that it wins over its neighbours where the view is too narrow
  // for all three.
  show(*tab);
}

void DynamicTabGroup::Select(const Tab& tab) {
  // Set silently because the event is raised below, which also happens when this tab was on
  // already.
  tab.Toggle->SetSilently(true);
  Reveal(Engine::ObjectRef(&tab.Toggle->Object()));
  // A copy, because a listener may rebuild the strip, and clearing _tabs destroys the entry that
  // `tab` refers to.
  const std::string selected = tab.Category;
  TabSelected.Raise(selected);
}

// An index outside the strip makes at() throw std::out_of_range, and so does -1, which turns into
// a huge size_t.
void DynamicTabGroup::SelectTab(int index) { Select(_tabs.at(size_t(index))); }

void DynamicTabGroup::SelectTab(const std::string& category) {
  if (_tabs.empty()) return;
  auto tab = std::ranges::find(_tabs, category, &Tab::Category);
  // An unknown category leads to the first tab of the service, and without one to the first of
  // all: with a local A before B and C of the service it selects B, with A alone it selects A.
  if (tab == _tabs.end()) tab = std::ranges::find(_tabs, _firstOfService, &Tab::Category);
  Select(tab == _tabs.end() ? _tabs.front() : *tab);
}

// Only the direct parent counts. Without a ScrollView there the result is empty: Reveal, Reset and
// OnLateUpdate then do nothing, and SetState switches the strip itself instead of its view.
Engine::ObjectRef DynamicTabGroup::View() const {
  const Engine::ObjectRef view = Object().Parent();
  return view && view->Find<Engine::ScrollView>() ? view : Engine::ObjectRef();
}

void DynamicTabGroup::SetState(bool visible) { (View() ? *View() : Object()).SetActive(visible); }

void DynamicTabGroup::Reset() {
  if (const Engine::ObjectRef view = View()) view->Find<Engine::ScrollView>()->SetPosition({0, 1});
}

// Makes the strip at least as wide as its view, so that a few tabs share the whole width.
void DynamicTabGroup::OnLateUpdate() {
  const Engine::ObjectRef view = View();
  if (!view) return;
  auto element = Object().Find<Engine::LayoutElement>();
  if (!element) element = Object().Add<Engine::LayoutElement>();
  // Set again in each late update, so that the strip follows when its view changes its width.
  element->Minimum.x = Engine::RectNode::Of(*view).LocalRect().Width;
}

void DynamicTabGroup::Close() {
  // _request is emptied before Cancel, so a callback that runs inside Cancel no longer finds the
  // request there.
  if (const RestRequest request = std::exchange(_request, nullptr)) request->Cancel();
}

}  // namespace Qel::Quarvo
