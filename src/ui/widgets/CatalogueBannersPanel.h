// A list behind tabs: what lies on this device, and what players share, fetched page by page. Its options are a
// ValueOptions<SharedEditModel>, which keeps the tab and the search while the screen is left. Main thread.
//
// The template has, beside the parts of a BaseBannersPanel: "Tabs" with a ToggleGroup, in a ScrollView "TabsView", and
// "Nothing", a label over an empty list.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/input/Input.h"
#include "engine/text/UpperCase.h"
#include "shell/records/ServiceRequests.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/DynamicTabs.h"

namespace Qel::Quarvo {

template <class TData, std::derived_from<IBanner<TData>> TBanner>
class CatalogueBannersPanel : public BaseBannersPanel<TData, TBanner> {
  using Base = BaseBannersPanel<TData, TBanner>;

 public:
  using Filter = ValueOptions<SharedEditModel>;
  static constexpr const char* SearchCategory = "Search";
  static constexpr int BannersPerRequest = 35, MinSearchStringLength = 3;

  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }

  void Open(PanelParams options) override {
    _filter = As<Filter>(options);
    if (!_filter) options = _filter = std::make_shared<Filter>(SharedEditModel());
    const std::string category = _filter->Value.Category;
    Base::Open(std::move(options));
    Tabs->Reset();
    Tabs->TabsInitialized() ? Tabs->SelectTab(category) : CreateTabs(category);
  }
  void Close(bool bySystemButton) override {
    if (!this->IsOpen()) return;
    _filter = nullptr;
    CancelRequest();
    Tabs->Close();
    Base::Close(bySystemButton);
    this->Clear();
    this->ClearBanners();
  }

 protected:
  explicit CatalogueBannersPanel(std::string cell) : Base(std::move(cell)) {}

  using typename Base::DataPtr;
  using typename Base::Grid;
  using Items = std::vector<DataPtr>;
  using Answer = std::function<void(Items)>;  // called at once or later; ignores a list that is no longer wanted
  using Base::Banners, Base::Search;

  // Makes the tabs with Tabs->CreateTabs, which selects that category. Called again while the service has not sent its
  // tabs.
  virtual void CreateTabs(const std::string& category) = 0;
  // What this device lists under a category. False: it belongs to the catalogue.
  virtual bool GetOwn(const std::string& category, const Answer& done) = 0;
  // Finds things on this device that fit the search, without those that the list shows already.
  virtual void FindOwn(const std::string& wanted, const Answer& done) = 0;
  // Asks for a page of the catalogue, with what this device knows of its things. Null: there is no catalogue.
  virtual RestRequest GetPage(const SharedEditModel& page, const Answer& done, const std::function<void()>& failed) = 0;

  std::string Category() const { return _filter ? _filter->Value.Category : ""; }  // empty while it is closed

  void OnCreate() override {
    Base::OnCreate();
    Engine::ObjectRef tabs;
    this->Bind("Tabs", tabs);
    Tabs = tabs->Add<DynamicTabGroup>();
    this->WhileThere(Tabs->TabSelected.Subscribe([this](const std::string& category) { OnTabSelected(category); }));
  }

  void ProcessSearchField(const std::string& text) override {
    Base::ProcessSearchField(text);
    if (!_filter) return;
    std::string& searched = _filter->Value.SearchString;
    const std::string wanted = Base::WordsToSearch(text, MinSearchStringLength);
    if (Engine::ToCapitals(wanted) == Engine::ToCapitals(searched)) return;
    searched = wanted;
    this->BeginAtTop();
    ShowFirstPage();
  }

  void OnBannerUpdated(const typename Grid::Holder& holder, DataPtr& data, int index) override {
    Base::OnBannerUpdated(holder, data, index);
    const int count = Banners.ItemCount();
    if (count != index + 1 || count != _expectedBannersOnScrollUpdate) return;
    _expectedBannersOnScrollUpdate = _filter->Value.TurnPages(1);
    RequestPage();
  }

  Engine::Ref<DynamicTabGroup> Tabs;

 private:
  void OnTabSelected(const std::string& category) {
    if (!_filter) return;
    SharedEditModel& filter = _filter->Value;
    const bool isSearching = category == SearchCategory;
    if (category != filter.Category) this->BeginAtTop();
    filter.Category = category;
    if (!isSearching) filter.SearchString.clear();
    Search->Object().SetActive(isSearching);
    Search->SetSilently(filter.SearchString);
    Base::ProcessSearchField(filter.SearchString);
    if (!isSearching) this->SetShown("Erase", false);
    // Whoever comes back to what he has found, and walks there with keys, goes on from his mark.
    const bool mayType = !this->Marked && Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard;
    if (isSearching && mayType) Search->FocusUnasked();
    ShowFirstPage();
  }

  void ShowFirstPage() {
    SharedEditModel& filter = _filter->Value;
    filter.PageStartIndex = 1;
    filter.PageEndIndex = BannersPerRequest;
    _expectedBannersOnScrollUpdate = 0;
    CancelRequest();
    this->ClearBanners();
    if (filter.Category == SearchCategory && filter.SearchString.empty()) return;
    if (GetOwn(filter.Category, WhenWanted([this](Items items) { Add(std::move(items)); }))) return;
    _expectedBannersOnScrollUpdate = BannersPerRequest;
    RequestPage();
  }

  // Drops all requests: late answers no longer change the list.
  void CancelRequest() {
    ++_asked;
    this->SetShown("Nothing", false);
    if (const RestRequest request = std::exchange(_request, nullptr)) request->Cancel();
    UIManager::Instance().SpinnerPanel.Close();
  }
  template <class F>
  auto WhenWanted(F run) const {
    return [this, run, self = this->Root(), asked = _asked](auto... arguments) {
      if (self && asked == _asked) run(std::move(arguments)...);
    };
  }

  void RequestPage() {
    CancelRequest();
    const auto answered = [this](Items items) {
      _request = nullptr;
      UIManager::Instance().SpinnerPanel.Close();
      if (int(items.size()) < BannersPerRequest) return EndList(std::move(items));
      Add(std::move(items));
    };
    const auto failed = [this, answered] {
      answered({});
      SharedEditModel& page = _filter->Value;
      if (page.PageStartIndex == 1 || !page.SearchString.empty()) return;
      _expectedBannersOnScrollUpdate = page.TurnPages(-1);  // the list's end requests this page again
    };
    const auto isWanted = [this, self = this->Root(), asked = _asked] { return self && asked == _asked; };
    const RestRequest request = GetPage(_filter->Value, WhenWanted(answered), WhenWanted(failed));
    if (!isWanted()) return;
    if (!request) return answered({});
    if (request->IsDone()) return;
    _request = request;
    UIManager::Instance().SpinnerPanel.Open({.Request = request, .Mode = Spinner::VisibilityMode::WithUnblockedHeader});
  }

  void EndList(Items last) {
    _expectedBannersOnScrollUpdate = 0;
    const std::string wanted = _filter->Value.SearchString;
    Add(std::move(last));
    if (!wanted.empty()) ProcessSearch(wanted);
  }

  // Adds one's own matches, behind all others and once.
  void ProcessSearch(const std::string& wanted) {
    FindOwn(wanted, WhenWanted([this](Items own) {
              Add(std::move(own));
              if (Banners.ItemCount() == 0) UIManager::Instance().ShowNotice(UIElement::BlueprintNotFound);
            }));
  }

  void Add(Items items) {
    if (!items.empty() || this->IsCreateButtonPresent()) this->CreateBanners(std::move(items));
    this->SetShown("Nothing", Banners.ItemCount() == 0);
  }

  std::shared_ptr<Filter> _filter;  // null while it is closed
  RestRequest _request;
  int _asked = 0;                          // the number of the last list that was asked for
  int _expectedBannersOnScrollUpdate = 0;  // banners after which the end of the list requests the next page; 0: none
};

}  // namespace Qel::Quarvo
