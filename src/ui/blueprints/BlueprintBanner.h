// A building plan in the browser: its picture, its name and how many blocks it has; or the way to a new one. On a cell
// of the list, which uses it again and again. Main thread.
#pragma once

#include <string>

#include "blueprints/model/Blueprint.h"
#include "ui/blueprints/UnlockOverlay.h"
#include "ui/framework/PlayTests.h"
#include "ui/widgets/BaseBannersPanel.h"
#include "ui/widgets/CardBanner.h"

namespace Qel::Quarvo {

struct BlueprintBannerOptions : IBannerOptions<const Blueprint> {
  bool IsCreateNewButton = false;
};

class BlueprintBanner final : public CardBanner, public IBanner<const Blueprint>, public IPlayTestBlueprintBanner {
 public:
  void Init(const IBannerOptions<const Blueprint>& options) override;  // BlueprintBannerOptions
  void Dispose() override;                                             // shows nothing, and waits for no picture

  // For scripted play.
  void ClickBluePrint() override { Button->Press(); }
  void ClickDeleteBlueprint() override;

 protected:
  void OnCreate() override;

 private:
  void ShowUnlocking(bool on);
  void OnUnlockSeen();
  void OnButtonClick() override;
  void OnDeleteButtonClick() override;
  void OnEditButtonClicked() override;

  Engine::Ref<UnlockOverlay> _unlockOverlay;
  Engine::Subscription _unlocked;
  BlueprintPtr _blueprint;  // null: the banner that makes a new blueprint
};

}  // namespace Qel::Quarvo
