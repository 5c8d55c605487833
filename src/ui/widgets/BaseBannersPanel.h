// A screen with a list of banners, a search field and, where something new can be made, a button for it that floats
// while its cell at the end of the list is out of view. Main thread.
//
// The template has: "Grid" (RecyclingGrid), "Search" (InputField) with "Erase" and "Magnifier", "Create" (Button).
#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/Words.h"
#include "engine/ui/InputField.h"
#include "ui/framework/Panel.h"
#include "ui/widgets/InfiniteGridAdapter.h"

namespace Qel::Quarvo {

template <class TData>
struct IBannerOptions {
  virtual ~IBannerOptions() = default;
  std::shared_ptr<TData> Data;  // null: the cell for making a new one
};

template <class TData>
struct IBanner {
  virtual ~IBanner() = default;
  virtual void Init(const IBannerOptions<TData>& options) = 0;
  virtual void Dispose() = 0;  // its cell is used again
};

template <class TData, std::derived_from<IBanner<TData>> TBanner>
class BaseBannersPanel : public Panel {
 public:
  // A list that is opened again with the record that it had stands where it stood: whoever deletes one entry after the
  // other, or comes back from the page of one, presses at the same places.
  void Open(PanelParams options) override {
    if (!options || options != Options()) {
      _left.reset();
      Marked = {};
    }
    Panel::Open(std::move(options));
    Banners.Init();
  }
  void Close(bool bySystemButton) override {
    if (IsOpen() && !_left) _left = Banners.Grid()->Offset();
    Panel::Close(bySystemButton);
  }
  void AdjustForScreen() override {
    Panel::AdjustForScreen();
    Banners.Grid()->SetCount(Banners.ItemCount());  // a larger screen shows more cells
    CheckCreateButton();
  }

 protected:
  using DataPtr = std::shared_ptr<TData>;
  using Grid = InfiniteGridAdapter<DataPtr, TBanner>;

  explicit BaseBannersPanel(std::string cell) : _cell(std::move(cell)) {}

  virtual std::unique_ptr<IBannerOptions<TData>> GetBannerOptions(const DataPtr& data) = 0;
  virtual bool IsSearchFieldActive() const { return true; }
  virtual bool IsCreateButtonPresent() const { return false; }
  virtual void ShowCreatePanel() {}
  virtual void OnBannerUpdated(const typename Grid::Holder& holder, DataPtr& data, int /*index*/) {
    holder.Banner->Dispose();
    holder.Banner->Init(*GetBannerOptions(data));
  }
  // The typed words without blanks around them; empty while they are too short for a search. `least` counts bytes:
  // whole names in Chinese or Korean may have one or two letters, of three bytes each.
  static std::string WordsToSearch(std::string_view text, size_t least) {
    const std::string_view words = Engine::Trim(text);
    return std::string(words.size() < least ? "" : words);
  }
  virtual void ProcessSearchField(const std::string& text) {
    SetShown("Erase", !text.empty());
    SetShown("Magnifier", text.empty());
  }
  virtual void CreateBanners(std::vector<DataPtr> items) {
    if (_left) Banners.Grid()->StandAt(*std::exchange(_left, std::nullopt));
    if (IsCreateButtonPresent()) items.push_back(nullptr);
    Banners.AddItems(std::move(items));
    CheckCreateButton();
  }
  virtual void Clear() {  // clears the search
    Search->SetSilently({});
    ProcessSearchField({});
  }
  void BeginAtTop() { _left.reset(); }  // the player has asked for another list
  void ClearBanners() {
    SetShown("Create", false);
    Banners.Clear();
  }

  void OnCreate() override {
    Engine::Ref<Engine::RecyclingGrid> grid;
    Bind("Grid", grid);
    Bind("Search", Search);
    Banners.Bind(grid, _cell);
    WhileThere(Banners.BannerUpdated.Subscribe([this](const typename Grid::Holder& holder, DataPtr& data, int index) {
      OnBannerUpdated(holder, data, index);
    }));
    WhileThere(Banners.BannerDisposed.Subscribe([](const typename Grid::Holder& holder) { holder.Banner->Dispose(); }));
    WhileThere(Banners.Scrolled.Subscribe([this] { CheckCreateButton(); }));
    WhileThere(Search->EditEnded.Subscribe([this](const std::string& text) { ProcessSearchField(text); }));
    OnClick("Erase", [this] {
      Search->SetSilently({});
      ProcessSearchField({});
    });
    OnClick("Create", [this] { ShowCreatePanel(); });
    Search->Object().SetActive(IsSearchFieldActive());
    SetShown("Create", false);
  }

  Grid Banners;
  Engine::Ref<Engine::InputField> Search;

 private:
  void CheckCreateButton() {
    const bool isOut = Banners.ItemCount() > 0 && Banners.Grid()->LastVisible() < Banners.ItemCount() - 1;
    SetShown("Create", IsCreateButtonPresent() && isOut);
  }

  const std::string _cell;
  std::optional<float> _left;  // where the list stood when it was closed, until it is filled again
};

}  // namespace Qel::Quarvo
