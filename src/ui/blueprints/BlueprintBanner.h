// A building plan in the browser: its picture, its name and how many blocks it has; or the way to a new one. On a cell
// of the list, which uses it again and again. Main thread.
#pragma once

#include <string>

#include "blueprints/model/Blueprint.h"
#include "core/jobs/IThreadTask.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "ui/blueprints/UnlockOverlay.h"
#include "ui/framework/PlayTests.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

struct BlueprintBannerOptions : IBannerOptions<const Blueprint> {
  bool IsCreateNewButton = false;
};

class BlueprintBanner final : public Engine::Component,
                              public IBanner<const Blueprint>,
                              public IPlayTestBlueprintBanner {
 public:
  void Init(const IBannerOptions<const Blueprint>& options) override;  // BlueprintBannerOptions
  void Dispose() override;                                             // shows nothing, and waits for no picture

  // For scripted play.
  void ClickBluePrint() override { _button->Press(); }
  void ClickDeleteBlueprint() override;

 protected:
  void OnCreate() override;
  void OnDestroy() override { _downloadIconTask.Cancel(); }

 private:
  Engine::ObjectRef Part(std::string_view name) const;
  void SetLine(std::string_view name, const std::string& text);
  void UpdateIcon();
  void ShowUnlocking(bool on);
  void OnUnlockSeen();
  void OnButtonClick();
  void OnDeleteButtonClick();
  void OnEditButtonClick();

  Engine::Ref<Engine::Button> _button, _delete, _edit;
  Engine::Ref<Engine::RawImage> _picture;
  Engine::Ref<Spinner> _spinner;
  Engine::Ref<UnlockOverlay> _unlockOverlay;
  std::vector<Engine::Subscription> _clicks;
  Engine::Subscription _unlocked;
  BlueprintPtr _blueprint;  // null: the way to a new one
  Core::JobRef _downloadIconTask;
};

}  // namespace Qel::Quarvo
