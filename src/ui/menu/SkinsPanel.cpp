/*
 * Lets the player choose a gender, an outfit and a name, and shows the outfits of one gender on
 * borrowed banners. Open waits for the skins manager; then OnGenderChanged leads through LoadSkins
 * and, where there is a service, OnSkinsReceived to ShowSkins, and the banner selected there comes
 * back through OnSkinSelected. LoadSkins and Close raise _asked, which voids the answers to
 * earlier requests for a list. Answers to a purchase or a new name still count after closing, so
 * their handlers hold the container and touch the panel only after checking that it is there.
 */
#include "ui/menu/SkinsPanel.h"

#include <algorithm>

#include "audio/skins/SkinExporter.h"
#include "audio/skins/SkinsManager.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"
#include "engine/frame/Application.h"
#include "engine/platform/Device.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/RectNode.h"
#include "helpers/scene/Pictures.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Requests.h"
#include "ui/rewards/SkinModelSelector.h"
#include "ui/widgets/RectExtensions.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

namespace {

constexpr const char* DefaultSkinName = "Default";
// These outfits count as owned unless the service lists them itself, so the player has something
// to wear even when no answer comes.
constexpr int DefaultSkinsIndices[] = {0, 1, 2, 3, 4, 5, 255};
constexpr int LONGEST_NICKNAME = 25;  // letters
constexpr int OWNED = 0;              // what the record of an owned outfit holds

// Remembers on this device which outfits are owned, for the time when the service does not answer.
std::string OwnedKey(int gender, int skin) { return (gender == 1 ? "Man" : "Girl") + std::to_string(skin); }
void RememberOwned(const ShopSkin& skin) {
  Engine::Preferences& store = Engine::Application::Current().Settings();
  store.Set(OwnedKey(skin.Gender, skin.SkinIndex), OWNED);
  store.Flush();
}
bool IsRememberedAsOwned(int gender, int skin) {
  const Engine::Preferences& store = Engine::Application::Current().Settings();
  // A missing record reads as -1, because OWNED is 0 and a default of 0 would make every outfit
  // owned.
  return store.Get(OwnedKey(gender, skin), -1) == OWNED;
}

}  // namespace

void ChooseOutfitBeforeCompany(const Engine::ObjectRef& owner, std::function<void()> then) {
  if (PrefsManager::I().MultiplayerLaunchBeforeKey.Get()) return then();
  SkinsPanelOptions outfit;
  // The caller's step waits in the options until "Continue" is pressed; closing the panel in
  // another way does not run it.
  outfit.ContinueButtonAction = [owner, then = std::move(then)] {
    if (owner) then();
  };
  UIManager::Instance().Show(PanelType::SkinsPanel, std::move(outfit));
}

void SkinsPanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel});
  Bind("Boy", _boyGenderButton);
  Bind("Girl", _girlGenderButton);
  Bind("NickName", _nicknameField);
  Bind("Skins", _grid);
  Engine::ObjectRef model, wait;
  Bind("Model", model);
  Bind("Wait", wait);
  _loadSkinsSpinner = wait->Add<Spinner>();
  _skinModelSelector = model->Add<SkinModelSelector>(_container);
  model->Add<SkinDragHandler>()->RotatetGO = _skinModelSelector->ModelsContainer();

  OnClick("Buy", [this] { PurchaseSkin(); });
  OnClick("Export", [] { SkinExporter::SaveSkinToGallery(); });
  OnClick("Continue", [this] {
    // This copy keeps the options, and the action in them, alive even if the action opens this
    // panel anew and so replaces _options.
    const auto options = _options;
    if (!options || !options->ContinueButtonAction) return;
    options->ContinueButtonAction();
    PrefsManager::I().MultiplayerLaunchBeforeKey.Set(true);
  });
  WhileThere(_boyGenderButton->Changed.Subscribe([this](bool on) { OnGenderChanged(on ? 1 : 0); }));
  _nicknameField->Validator = OnlyPlainLetters;
  WhileThere(_nicknameField->EditEnded.Subscribe([this](const std::string& typed) { OnNicknameEdited(typed); }));
  OnClick("RandomName", [this] {
    _currentName = _container.LocalizationController()->GetRandomNickName();
    _nicknameField->SetSilently(_currentName);
    UpdateNickname(_currentName);
  });
}

bool SkinsPanel::HasShop() const { return _container.NetRoot()->HasService(); }

// --- Opening and closing

void SkinsPanel::Open(PanelParams options) {
  // Read before the next line moves the options away.
  _options = As<SkinsPanelOptions>(options);
  Panel::Open(std::move(options));
  // All four stay hidden until OnSkinSelected knows whether the chosen outfit is owned.
  for (const char* button : {"Buy", "Export", "Continue", "Lock"}) SetShown(button, false);
  if (HasShop()) UIManager::Instance().SpinnerPanel.Open({.Mode = Spinner::VisibilityMode::WithUnblockedHeader});
  _knownName = _container.UserData()->NickName();
  WhileOpen(_container.UserData()->OnNickNameChange.Subscribe([this](const std::string& name) { ShowNewName(name); }));
  _loading.Clear();
  _loading.Add<&SkinsPanel::OpenAfterLoading>(_container.SkinsManager()->Initialized, this);
}

void SkinsPanel::OpenAfterLoading() {
  // Close empties _currentName, so a fresh opening takes the saved name; one that was typed or
  // drawn while loading is kept.
  if (_currentName.empty()) _currentName = _container.UserData()->NickName();
  _nicknameField->SetSilently(_currentName);
  _genderOnOpen = _container.GameSettings()->Gender();
  (_genderOnOpen == 1 ? _boyGenderButton : _girlGenderButton)->SetSilently(true);
  // The toggle was set silently and so reports no change; the first list has to be asked for by
  // hand.
  OnGenderChanged(_genderOnOpen);
}

void SkinsPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);  // also ends the edit of the name
  _loading.Clear();
  // Raised before Cancel, so that a handler which runs inside it already finds its answer
  // unwanted.
  ++_asked;
  if (const RestRequest request = std::exchange(_request, nullptr)) request->Cancel();
  ClearBanners();
  UIManager::Instance().SpinnerPanel.Close();
  _loadSkinsSpinner->SetState(false);
  // Not earlier: the edit that Panel::Close ends can still write a name here, which would then be
  // left over for the next opening.
  _currentName.clear();
  const int gender = _container.GameSettings()->Gender();
  // Compares only the start with the end: a switch from 1 to 0 and back to 1 is not reported.
  if (gender != _genderOnOpen)
    _container.AnalyticsReporter()->SendSettingsChange("Gender", _genderOnOpen, gender, "Game");
}

void SkinsPanel::AdjustForScreen() {
  Panel::AdjustForScreen();
  const Engine::PixelSize screen = Engine::Screen::Size();
  const Engine::Vec2 shape = GetAspectRatio(screen.Width, screen.Height);
  // True within half a unit of the shape (4, 3). That shape itself gives 0, while (3, 2) gives 1 +
  // 1 = 2 and counts as wide.
  const bool isNarrow = Engine::SquaredLength(shape - Engine::Vec2(4, 3)) < 0.25f;
  const Engine::Ref<Engine::GridLayout> grid = _grid->Find<Engine::GridLayout>();
  // Reset first, so that the count of fitting columns does not rest on the number that was fixed
  // last time.
  grid->FixedColumns = 0;
  const int fitting = grid->Columns(Engine::RectNode::Of(*_grid).LocalRect().Width);
  // With room for six columns this gives 3 on a narrow screen and 4 on others; with room for two
  // it gives 2 on both.
  grid->FixedColumns = std::min(isNarrow ? 3 : 4, fitting);
}

std::string SkinsPanel::TextForSocialSharing() const {
  return FillText(_container.LocalizationController()->GetDescription(UIElement::ShareTextSkinsPanel),
                  {Engine::Device::Info().PackageId});
}

// --- Loading the outfits

void SkinsPanel::OnGenderChanged(int gender) {
  // Stored before loading, because OnSkinsReceived and ShowSkins take the gender from the settings
  // and not from an argument.
  _container.GameSettings()->SetGender(gender);
  LoadSkins();
}

void SkinsPanel::LoadSkins() {
  ++_asked;
  if (const RestRequest request = std::exchange(_request, nullptr)) request->Cancel();
  if (!HasShop()) return ShowSkins(PackagedSkins(), true);
  // The root is tested before any member is read, as the panel may have gone by the time the
  // answer comes. The number tells this list from later ones.
  const auto isWanted = [this, self = Root(), asked = _asked] { return self && IsOpen() && asked == _asked; };
  const RestRequest request = _container.RestApiClient()->RequestSkins(
      [this, isWanted](int64_t, const SkinsViewModel& answer) {
        if (!isWanted()) return;
        UIManager::Instance().SpinnerPanel.Close();
        OnSkinsReceived(answer, true);
      },
      [this, isWanted](int64_t status, const ErrorViewModel&) {
        if (status == IRestApiClient::AbortedErrorCode || !isWanted()) return;
        UIManager::Instance().SpinnerPanel.Close();
        // The empty answer makes OnSkinsReceived build the list from the default outfits and those
        // remembered on this device.
        OnSkinsReceived({}, false);
      });
  // The answer may have come within the call. Going on would open a spinner that was closed
  // already, and could replace the newer request that AskAgain has stored in _request.
  if (!isWanted() || request->IsDone()) return;
  _request = request;
  UIManager::Instance().SpinnerPanel.Open({.Request = request, .Mode = Spinner::VisibilityMode::WithUnblockedHeader});
}

SkinsPanel::SkinList SkinsPanel::PackagedSkins() const {
  SkinList skins;
  for (const auto& look : _container.SkinsManager()->CurSkinDatas().All())
    skins.push_back({.Name = look->Name, .Gender = look->Gender, .SkinIndex = look->Id, .IsPurchased = true});
  return skins;
}

void SkinsPanel::OnSkinsReceived(const SkinsViewModel& answer, bool receivedFromServer) {
  const int gender = _container.GameSettings()->Gender();
  SkinList sold;
  for (const ShopSkin& skin : answer.Skins)
    if (skin.Gender == gender) sold.push_back(skin);
  // Purchased outfits come first, then free ones, then those with a price; within each group the
  // higher index leads, since -7 sorts before -3.
  std::ranges::stable_sort(sold, [](const ShopSkin& a, const ShopSkin& b) {
    const auto rank = [](const ShopSkin& skin) {
      return std::tuple(!skin.IsPurchased, skin.Price > 0, -skin.SkinIndex);
    };
    return rank(a) < rank(b);
  });

  SkinList skins;
  // Gives names such as "DefaultBoy3" for gender 1 and "DefaultGirl3" for the other.
  const std::string name = std::string(DefaultSkinName) + (gender == 1 ? "Boy" : "Girl");
  for (const int index : DefaultSkinsIndices)
    if (std::ranges::find(sold, index, &ShopSkin::SkinIndex) == sold.end())
      skins.push_back(
          {.Name = name + std::to_string(index), .Gender = gender, .SkinIndex = index, .IsPurchased = true});
  // An answer refreshes the records on this device; without one, those records stand in for it.
  // Default outfits are passed over there because they are in the list already.
  if (receivedFromServer) {
    for (const ShopSkin& skin : sold)
      if (IsOwned(skin)) RememberOwned(skin);
  } else {
    for (const auto& look : _container.SkinsManager()->CurSkinDatas().All())
      if (std::ranges::find(DefaultSkinsIndices, look->Id) == std::end(DefaultSkinsIndices) &&
          IsRememberedAsOwned(gender, look->Id))
        sold.push_back({.Name = look->Name, .Gender = gender, .SkinIndex = look->Id, .IsPurchased = true});
  }
  // The defaults go in front, and as ShowSkins keeps the first of several equal names, they win
  // over a later outfit of the same name.
  skins.insert(skins.end(), sold.begin(), sold.end());
  ShowSkins(skins, receivedFromServer);
}

// --- The banners

bool SkinsPanel::NeedToRefreshBaners(const SkinList& skins) const {
  // Counts only what ShowSkins would show, that is outfits with a known look and one for each
  // name. If the two rules differed, the sizes would differ too, and the banners would be rebuilt
  // each time.
  const SkinsManager::Table& looks = _container.SkinsManager()->CurSkinDatas();
  std::map<std::string, const ShopSkin*> wanted;  // of several outfits with one name the first counts
  for (const ShopSkin& skin : skins)
    if (looks.Find(skin.SkinIndex)) wanted.emplace(skin.Name, &skin);
  if (wanted.size() != _skinBanners.size()) return true;
  return std::ranges::any_of(wanted, [this](const auto& entry) {
    const auto shown = _skinBanners.find(entry.first);
    return shown == _skinBanners.end() || shown->second->Skin().Gender != entry.second->Gender;
  });
}

void SkinsPanel::ClearBanners() {
  // The subscriptions go first and the loans last, so that a banner which is back in the pool no
  // longer reports to this panel.
  _choices.clear();
  _skinBanners.clear();
  _borrowed.clear();
}

Engine::Ref<SkinBanner> SkinsPanel::GetBanner() {
  // The loan in _borrowed keeps the banner for this panel; the returned reference is good until
  // ClearBanners.
  _borrowed.push_back(PooledBanner<SkinBanner>::Take(_container, _grid));
  return _borrowed.back()->Get();
}

void SkinsPanel::ShowSkins(const SkinList& skins, bool receivedFromServer) {
  // This also ends the asking after failures: a second failure in a row yields the same list,
  // returns here and does not reach AskAgain.
  if (!NeedToRefreshBaners(skins)) return;
  ClearBanners();
  const SkinsManager::Table& looks = _container.SkinsManager()->CurSkinDatas();
  const int saved = _container.GameSettings()->GetSavedSkinIdForCurGender();
  Engine::Ref<SkinBanner> first, worn;
  for (const ShopSkin& skin : skins) {
    if (!looks.Find(skin.SkinIndex) || _skinBanners.contains(skin.Name)) continue;
    const Engine::Ref<SkinBanner> banner = GetBanner();
    _skinBanners.emplace(skin.Name, banner);
    _choices.push_back(banner->SkinSelected.Subscribe([this](const ShopSkin& chosen) { OnSkinSelected(chosen); }));
    // Filled unselected, so that no event is raised while the list is incomplete; one banner is
    // selected after the loop.
    banner->Init(skin, false);
    if (skin.SkinIndex == 0 && !first) first = banner;
    if (skin.SkinIndex == saved && !worn) worn = banner;
  }
  // The saved outfit is not in this list, so the outfit with index 0 takes its place in the
  // settings too. If that is not there either, nothing is saved or selected.
  if (!worn && first) _container.GameSettings()->SetSavedSkinId(_container.GameSettings()->Gender(), 0);
  if (const Engine::Ref<SkinBanner>& chosen = worn ? worn : first) chosen->Select();
  if (receivedFromServer)
    _loadSkinsSpinner->SetState(false);
  else
    AskAgain();
}

// Asks the service again, while the list that is known already is shown.
void SkinsPanel::AskAgain() {
  constexpr float PATIENCE = 5;  // s
  // The number is read but not raised, since this request belongs to the list on display. The next
  // LoadSkins or Close makes it unwanted.
  const auto isWanted = [this, self = Root(), asked = _asked] { return self && IsOpen() && asked == _asked; };
  _request = _container.RestApiClient()->RequestSkins(
      [this, isWanted](int64_t, const SkinsViewModel& answer) {
        if (isWanted()) OnSkinsReceived(answer, true);
      },
      [this, isWanted](int64_t status, const ErrorViewModel&) {
        if (status == IRestApiClient::AbortedErrorCode || !isWanted()) return;
        _loadSkinsSpinner->SetState(false);
        OnSkinsReceived({}, false);
      });
  _loadSkinsSpinner->Init(_request, PATIENCE);
}

void SkinsPanel::Select(const std::string& sku) {
  if (const auto banner = _skinBanners.find(sku); banner != _skinBanners.end()) banner->second->Select();
}

void SkinsPanel::OnSkinSelected(const ShopSkin& skin) {
  const bool isOwned = IsOwned(skin);
  // "Continue" takes the place of "Export" only while the caller has given an action and the
  // player has not yet used it.
  const bool continues =
      _options && _options->ContinueButtonAction && !PrefsManager::I().MultiplayerLaunchBeforeKey.Get();
  SetShown("Buy", !isOwned);
  SetShown("Lock", !isOwned);
  SetShown("Export", isOwned && !continues);
  SetShown("Continue", isOwned && continues);
  if (!isOwned) SetText("Buy/Text", std::to_string(skin.Price));
  _selectedSkin = skin;
  if (const SkinMapValue* look = _container.SkinsManager()->CurSkinDatas().Find(skin.SkinIndex))
    _skinModelSelector->SetModelAppearance(*look);
  // An outfit that is not owned is only tried on the model; the one saved before stays the
  // player's own.
  if (isOwned) _container.GameSettings()->SetSavedSkinId(skin.Gender, skin.SkinIndex);
}

// --- Buying an outfit. The answer counts also when the screen has gone

void SkinsPanel::PurchaseSkin() {
  if (UIManager::Instance().IsCovered()) return;
  IServiceLocator& container = _container;
  // Copied, because the player may choose another outfit before the answer comes, and the purchase
  // must be booked for this one.
  const ShopSkin skin = _selectedSkin;
  const auto screen = [this, self = Root()] { return self && IsOpen() ? this : nullptr; };
  // The purchase is remembered on this device in any case; only the banner needs the panel to be
  // open still.
  const auto book = [screen](ShopSkin bought) {
    bought.IsPurchased = true;
    RememberOwned(bought);
    if (SkinsPanel* shown = screen()) shown->OnBought(bought);
  };
  UIManager::Instance().SpinnerPanel.Open({.Mode = Spinner::VisibilityMode::WithUnblockedHeader});
  container.RestApiClient()->BuySkin(
      {skin},
      [&container, skin, screen, book](int64_t, const CoinsViewModel& answer) {
        if (screen()) UIManager::Instance().SpinnerPanel.Close();
        container.CoinsController()->SyncCoinsAmount(answer);
        container.AnalyticsReporter()->SendCoinsSpentSkin(skin.Price, skin.SkinIndex, skin.Gender == 0);
        book(skin);
      },
      [&container, skin, screen, book](int64_t status, const ErrorViewModel& error) {
        if (status != IRestApiClient::AbortedErrorCode) RequestBalance(container);
        // An outfit bought earlier is booked like a new one, but without reporting coins as spent.
        if (error.Has(ErrorCode::AlreadyBought)) book(skin);
        if (!screen()) return;
        UIManager::Instance().SpinnerPanel.Close();
        if (status == IRestApiClient::HttpErrorCode) UIManager::Instance().ShowNotice(UIElement::NoInternetConnection);
        if (error.Has(ErrorCode::NotEnoughCoins)) UIManager::Instance().ShowNotice(UIElement::BuyProductNotEnoughCoins);
      });
}

void SkinsPanel::OnBought(const ShopSkin& skin) {
  // The gender may have been switched since the purchase began, so the name can be absent or
  // belong to an outfit of the other gender.
  const auto banner = _skinBanners.find(skin.Name);
  if (banner == _skinBanners.end() || banner->second->Skin().Gender != skin.Gender) return;
  // Init with true raises SkinSelected, so OnSkinSelected runs again, hides "Buy" and saves the
  // outfit as worn.
  banner->second->Init(skin, true);
}

// --- The player's name

void SkinsPanel::OnNicknameEdited(const std::string& typed) {
  // A blank entry is not taken; the field gets the last name back.
  if (Engine::IsBlank(typed)) return _nicknameField->SetSilently(_currentName);
  _currentName = Engine::FirstLetters(typed, LONGEST_NICKNAME);
  _nicknameField->SetSilently(_currentName);
  UpdateNickname(_currentName);
}

// With a new account comes a name from the service. One that the player has typed, or is typing, stays in the field.
void SkinsPanel::ShowNewName(const std::string& name) {
  // Compares the name known before with the field. With "Fox" known and shown, a new "Owl"
  // replaces it; if "Elk" has been typed, "Elk" stays, yet _knownName becomes "Owl" in both cases.
  const bool isOwn = std::exchange(_knownName, name) == _currentName && _nicknameField->Text() == _currentName;
  if (!isOwn) return;
  _currentName = name;
  _nicknameField->SetSilently(name);
}

void SkinsPanel::UpdateNickname(const std::string& name) {
  IServiceLocator& container = _container;
  PrefsManager::I().NickNameEntered.Set(true);
  if (name == container.UserData()->NickName()) return;
  if (!HasShop()) return container.UserData()->SetNickName(name);
  // With a service, the name is saved here only after the service has taken it; a failure leaves
  // the saved one as it was.
  container.RestApiClient()->UpdatePlayerName(
      {name}, [&container, name](int64_t) { container.UserData()->SetNickName(name); },
      [](int64_t status, const ErrorViewModel&) {
        if (status == IRestApiClient::HttpErrorCode) UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage);
      });
}

}  // namespace Qel::Quarvo
