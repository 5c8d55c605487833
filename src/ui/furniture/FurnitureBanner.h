// A furniture pack in the browser: its picture and its name; or the way to a new one. On a cell of the list, which uses
// it again and again. Main thread.
#pragma once

#include <string>

#include "content/packs/FurnitureBundle.h"
#include "ui/framework/PlayTests.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/CardBanner.h"

namespace Qel::Quarvo {

struct FurnitureBannerOptions : IBannerOptions<FurnitureBundle> {
  bool IsCreateNewButton = false;
  std::string Category;  // the tab
};

class FurnitureBanner final : public CardBanner, public IBanner<FurnitureBundle>, public IPlayTestFurnitureBanner {
 public:
  void Init(const IBannerOptions<FurnitureBundle>& options) override;  // FurnitureBannerOptions
  void Dispose() override;                                             // shows nothing, and waits for no picture
  static constexpr bool IsModeratedCategory() { return false; }        // moderators have no tab of their own

  // For scripted play.
  void ClickFurniture() override { Button->Press(); }
  void ClickDelete() override;
  void ClickEdit() override;

 private:
  void OnButtonClick() override;
  void OnDeleteButtonClick() override;
  void OnEditButtonClicked() override;

  FurnitureBundlePtr _furniture;  // null: the banner that makes a new pack
  std::string _category;
};

}  // namespace Qel::Quarvo
