// A furniture pack in the browser: its picture and its name; or the way to a new one. On a cell of the list, which uses
// it again and again. Main thread.
#pragma once

#include <string>

#include "content/packs/FurnitureBundle.h"
#include "core/jobs/IThreadTask.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "ui/framework/PlayTests.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

struct FurnitureBannerOptions : IBannerOptions<FurnitureBundle> {
  bool IsCreateNewButton = false;
  std::string Category;  // the tab
};

class FurnitureBanner final : public Engine::Component,
                              public IBanner<FurnitureBundle>,
                              public IPlayTestFurnitureBanner {
 public:
  void Init(const IBannerOptions<FurnitureBundle>& options) override;  // FurnitureBannerOptions
  void Dispose() override;                                             // shows nothing, and waits for no picture

  // For scripted play.
  void ClickFurniture() override { _button->Press(); }
  void ClickDelete() override;

 protected:
  void OnCreate() override;
  void OnDestroy() override { _downloadIconTask.Cancel(); }

 private:
  Engine::ObjectRef Part(std::string_view name) const;
  void SetLine(std::string_view name, const std::string& text);
  void UpdateIcon();
  void OnButtonClick();
  void OnDeleteButtonClick();
  void OnEditButtonClick();

  Engine::Ref<Engine::Button> _button, _delete, _edit;
  Engine::Ref<Engine::RawImage> _picture;
  Engine::Ref<Spinner> _spinner;
  std::vector<Engine::Subscription> _clicks;
  FurnitureBundlePtr _furniture;  // null: the way to a new one
  std::string _category;
  Core::JobRef _downloadIconTask;
};

}  // namespace Qel::Quarvo
