// The player's outfit and name: he turns himself about, chooses, and wears it at once. An online service may sell some
// of the outfits; without one he can wear them all. Main thread.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/ui/InputField.h"
#include "shell/ports/IRestApiClient.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/menu/SkinBanner.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

class IServiceLocator;
class SkinModelSelector;
class Spinner;

struct SkinsPanelOptions : PanelOptions {
  std::function<void()> ContinueButtonAction;  // runs after the choice, before the first game with others
};

// Before the first game with others the player chooses a name and an outfit; then, or at once, `then` runs. Unless
// `owner` has gone.
void ChooseOutfitBeforeCompany(const Engine::ObjectRef& owner, std::function<void()> then);

class SkinsPanel final : public Panel, public IPlayTestSkinsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::SkinsPanel;
  explicit SkinsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // SkinsPanelOptions
  void Close(bool bySystemButton) override;
  void AdjustForScreen() override;
  std::string TextForSocialSharing() const override;

  // For scripted play. Outfits go by their names.
  using SkinBanners = std::map<std::string, Engine::Ref<SkinBanner>>;
  void Select(const std::string& sku) override;
  void ClickBuy() override { PressPart("Buy"); }
  void ClickExport() override { PressPart("Export"); }
  void ClickRandomName() override { PressPart("RandomName"); }
  const Engine::Ref<Engine::Toggle>& GetGenderSlider() const override { return _boyGenderButton; }  // off: a girl
  const Engine::Ref<Engine::InputField>& GetNameInputField() const override { return _nicknameField; }
  const SkinBanners& GetSkinBanners() const override { return _skinBanners; }

 protected:
  void OnCreate() override;
  void OnDestroy() override { _loading.Clear(); }

 private:
  using SkinList = std::vector<ShopSkin>;

  bool HasShop() const;
  void OpenAfterLoading();
  void OnGenderChanged(int gender);

  void LoadSkins();
  SkinList PackagedSkins() const;  // without a service: all of them
  void OnSkinsReceived(const SkinsViewModel& answer, bool receivedFromServer);
  void ShowSkins(const SkinList& skins, bool receivedFromServer);
  bool NeedToRefreshBaners(const SkinList& skins) const;
  void ClearBanners();
  Engine::Ref<SkinBanner> GetBanner();
  void AskAgain();

  void OnSkinSelected(const ShopSkin& skin);
  void PurchaseSkin();
  void OnBought(const ShopSkin& skin);

  void OnNicknameEdited(const std::string& typed);
  void ShowNewName(const std::string& name);
  void UpdateNickname(const std::string& name);

  IServiceLocator& _container;
  std::shared_ptr<SkinsPanelOptions> _options;
  Engine::Ref<Engine::Toggle> _boyGenderButton, _girlGenderButton;
  Engine::Ref<Engine::InputField> _nicknameField;
  Engine::Ref<SkinModelSelector> _skinModelSelector;
  Engine::Ref<Spinner> _loadSkinsSpinner;
  Engine::ObjectRef _grid;
  std::vector<Core::Pooled<PooledBanner<SkinBanner>>> _borrowed;
  std::vector<Engine::Subscription> _choices;
  SkinBanners _skinBanners;
  ShopSkin _selectedSkin;
  std::string _currentName;  // as it is being edited
  std::string _knownName;    // the player's own, as the service or this device has it
  int _genderOnOpen = 0;
  RestRequest _request;
  int _asked = 0;  // the number of the last list that was asked for
  Core::Subscriptions _loading;
};

}  // namespace Qel::Quarvo
