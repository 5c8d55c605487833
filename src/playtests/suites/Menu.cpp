// The menu's own screens: settings and what they change, languages, and the links out of the game.
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>

#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "kitlo/enums/SystemLanguage.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/IGameSettings.h"
#include "ui/menu/SkinBanner.h"
#include "ui/settings/LanguageBanner.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Engine::Slider;
using Engine::Toggle;
using Utils = PlayTestUtils;

// A control of the settings, what it is set to, and the setting that it must change.
struct SettingRow {
  int Page;
  const char* Part;
  float Value;  // of a switch: 0 or 1
  std::function<float(const IGameSettings&)> Get;
  float Expected = Value;
};
using S = IGameSettings;
const SettingRow SETTINGS[] = {
    {0, "Volume", 0.69f, &S::SoundVolume},
    {0, "MusicVolume", 0.69f, &S::MusicVolume},
    {0, "CamType", 2, &S::CamType},
    {0, "Difficulty", 2, [](const S& settings) { return float(settings.Difficulty()); }},
    {1, "Sensitivity", 0.69f, &S::Sensivity},
    {1, "InversionY", 1, &S::InversionY},
    {1, "LeftHand", 1, &S::LeftHand},
    {1, "AutoJump", 0, &S::AutoJump},
    {1, "ControlsSize", 69, &S::ControlsSize},
    {1, "UseJoystick", 1, &S::UseJoystick},
    {1, "ItemDurability", 0, &S::ItemDurability},
    {1, "ShowHands", 0, &S::ShowHands},
    {1, "SplitControls", 1, &S::SplitControls},
    {2, "RenderDistance", 11, &S::RenderDistance, 15},
    {2, "FieldOfView", 69, &S::FieldOfView},
    {2, "Performance", 2, [](const S& settings) { return float(settings.Performance()); }},
    {2, "Brightness", 0.69f, &S::Brightness},
    {2, "Bobbing", 0, &S::Bobbing},
    {2, "ShowFps", 1, &S::FPSIndicator},
    {2, "BreakingIndicator", 0, &S::BlockDestructionIndicator},
};

void SetSwitch(const std::string& path, bool on) {
  const Engine::ObjectRef part = Utils::Find(path);
  Assert::IsTrue(part && part->Find<Toggle>(), "There is no switch " + path);
  part->Find<Toggle>()->SetOn(on);
}

void ChangeSetting(const SettingRow& row) {
  const std::string path = std::string("SettingsPanel/") + row.Part;
  if (Utils::IsActive(path + "/Slider"))
    Utils::SetValue<Slider>(path + "/Slider", std::to_string(row.Value));
  else
    SetSwitch(path, row.Value > 0);
}

// --- By the members of the screens

class PlayTestMainMenu final : public PlayTestAPI {
 public:
  void GameSettingsSubPanelFromMenu() {
    Change(0);
    Utils::Click<Button>("SettingsPanel/Comics");
    WaitForPanel(PanelType::ComicsPanel);
  }
  void ControlSettingsSubPanel() { Change(1); }
  void GraphicsSettingsSubPanel() { Change(2); }

  void NetworkSettingsSubPanel() {
    Open(3);
    SetSwitch("SettingsPanel/Chat", false);
    WaitForPanel(PanelType::DialogPanel);
    Utils::Click<Button>(Paths::DIALOG_CANCEL);  // no password
    WaitForSeconds(0.5);
    Assert::IsFalse(Services().GameSettings()->ChatStatus(), "The chat is still on");
    Utils::Click<Button>("SettingsPanel/Reset");
    WaitFrame();
    Assert::IsTrue(Services().GameSettings()->ChatStatus(), "The settings are not those of a new player");
  }

  void LanguagePanel() {
    static constexpr auto LANGUAGE = KitloCore::SystemLanguage::French;
    CreateDefaultEnvironment();
    UIAPICall<IPlayTestGameModePanel>([](IPlayTestGameModePanel& menu) { menu.ClickLanguages(); });
    WaitForPanel(PanelType::LanguagePanel);
    UIAPICall<IPlayTestLanguagePanel>([](IPlayTestLanguagePanel& screen) {
      const auto& banners = screen.GetLanguageBanners();
      Assert::IsTrue(banners.contains(LANGUAGE), "The game does not speak French");
      banners.at(LANGUAGE)->ClickOnToggle();
    });
    WaitFrame();
    Assert::IsTrue(Services().LocalizationController()->SystemLanguage() == LANGUAGE, "It does not speak French now");
  }

  void SkinsPanel() {
    constexpr int CHEAP = 10;  // coins
    const std::string name = "TestTest";
    _online.emplace();
    _online->Service.SetCoins(100000);
    CreateDefaultEnvironment();
    WaitForPlayScreen({});
    Utils::Click<Button>("SingleplayerModePanel/Skins");
    WaitForPanel(PanelType::SkinsPanel);
    WaitForSeconds(1);
    Skins([&](IPlayTestSkinsPanel& screen) {
      screen.GetNameInputField()->SetText(name);
      screen.GetNameInputField()->EditEnded.Raise(name);
    });
    WaitForSeconds(1);
    Assert::AreEqual(name, Services().UserData()->NickName(), "The name is not his");
    Skins([](IPlayTestSkinsPanel& screen) { screen.ClickRandomName(); });
    WaitForSeconds(1);
    Assert::IsFalse(name == Services().UserData()->NickName(), "There is no other name for him");
    Skins([](IPlayTestSkinsPanel& screen) { screen.GetGenderSlider()->SetOn(false); });
    WaitForSeconds(1);
    std::string chosen;
    Skins([&](IPlayTestSkinsPanel& screen) {
      for (const auto& [sku, banner] : screen.GetSkinBanners())
        if (chosen.empty() && std::atoi(banner->GetPrice().c_str()) > CHEAP) chosen = sku;
      Assert::IsFalse(chosen.empty(), "No outfit costs anything");
      screen.Select(chosen);
    });
    WaitFrame();
    const int before = _online->Service.Coins();
    Skins([](IPlayTestSkinsPanel& screen) { screen.ClickBuy(); });
    WaitForSeconds(1);
    Assert::IsTrue(_online->Service.Coins() < before, "Nothing was paid");
  }

 private:
  void Skins(const std::function<void(IPlayTestSkinsPanel&)>& action) { UIAPICall<IPlayTestSkinsPanel>(action); }

  std::optional<OnlineWorld> _online;

  void Open(int tab) {
    CreateDefaultEnvironment();
    OpenSettings({}, false);
    UIAPICall<IPlayTestSettingsPanel>([&](IPlayTestSettingsPanel& screen) { screen.SwitchTab(tab); });
    WaitFrame();
  }
  void Change(int tab) {
    Open(tab);
    for (const SettingRow& row : SETTINGS)
      if (row.Page == tab) ChangeSetting(row);
    WaitFrame();
    for (const SettingRow& row : SETTINGS)
      if (row.Page == tab)
        Assert::AreEqual(row.Expected, row.Get(*Services().GameSettings()), std::string(row.Part) + " is not kept");
  }
};

// --- By the paths of what is on the screen

class PlayTestsUI final : public PlayTestBase {
 public:
  void TestExample() {
    const Utils test = Begin();
    for (bool isCreative : {true, false}) {
      OpenWorldList({}, isCreative);
      Assert::IsTrue(Utils::IsActive(Paths::WORLDS), "The worlds are not shown");
      for (const char* line : {"", "Step 1", "-- PlayPanel hide", "-- WorldOptionsPanel show"}) test.LogLine(line);
      test.LogObject(std::string(Paths::WORLDS));
      Utils::Sleep({}, 1);
      WaitForPlayScreen({});
    }
    Utils::Click<Button>(Paths::CREATIVE);
    Utils::WaitForWorldLoaded({});
  }

  void TestUiExample() {
    const OnlineWorld online;  // else there is no server to choose
    Begin();
    ChooseGirlTwice();
    OpenSettings({}, false);
    for (float volume : {0.3f, 0.6f, 0.9f}) {
      Utils::SetValueAndWait<Slider>({}, "SettingsPanel/Volume/Slider", std::to_string(volume), 1);
      Assert::AreEqual(volume, Services().GameSettings()->SoundVolume(), "The volume stays as it was");
    }
    Utils::SetToggleAndWait({}, "SettingsPanel/NetworkTab", 1);
    Assert::IsTrue(Utils::IsActive("SettingsPanel/Chat"), "The page of the network does not open");
    ChooseServers();
  }

  void TestClickToggle() {
    const Utils test = Begin();
    test.LogObject("SingleplayerModePanel");
    ChooseGirlTwice();
  }

  // --- The ways to the encyclopedia: in a world its own screen, in the menu a page of the game's makers
  void FromGameMenu() {
    const Utils test = BeginInCreative();
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    CheckAndLog(test, Paths::GAME_MENU);
    OpenWiki();
  }
  void FromMenuSettings() {
    const OnlineWorld online;
    const Utils test = Begin();
    OpenSettings({}, false);
    CheckAndLog(test, Paths::SETTINGS);
    WaitForPlayScreen({});
    Utils::ClickAndSleep<Button>({}, "SingleplayerModePanel/Info", 1);
    Utils::ClickAndSleep<Button>({}, "InfoPanel/Wiki", 1);
    Assert::AreEqual(size_t(1), online.OpenedAddresses().size(), "The page of the encyclopedia has not opened");
  }
  void FromGameSettings() {
    const Utils test = BeginInCreative();
    OpenSettings({}, true);
    CheckAndLog(test, Paths::SETTINGS);
    OpenWiki();
  }
  void FromInventory() {
    const Utils test = BeginInCreative();
    Utils::ClickAndSleep<Button>({}, "HotbarPanel/Backpack", 1);
    CheckAndLog(test, Paths::INVENTORY);
    OpenWiki();
  }

  void TestUiRenderDistance() {
    constexpr int UNSEEN = 4;  // columns that the slider does not count
    Begin();
    OpenSettings({}, false);
    Utils::SetToggleAndWait({}, Paths::GRAPHICS_TAB, 1);
    const IGameSettings& settings = *Services().GameSettings();
    for (int value = 5; value <= 21; value += 2) {
      Utils::SetValueAndWait<Slider>({}, Paths::RENDER_DISTANCE, std::to_string(value), 1);
      Assert::AreEqual(std::clamp(value + UNSEEN, settings.MinRenderDistance(), settings.MaxWorldSize()),
                       settings.RenderDistance(), "It is not seen as far as was chosen");
    }
  }

  void ClickInfoButtons() {
    const OnlineWorld online;  // which has the addresses
    size_t count = 0;
    const Utils test = Begin();
    Utils::ClickAndSleep<Button>({}, "SingleplayerModePanel/Info", 1);
    Assert::IsTrue(Utils::IsActive("InfoPanel"), "There is nothing about the game");
    test.LogObject("InfoPanel");
    for (const char* link : {"Facebook", "Twitter", "Forum", "Youtube", "Vk", "Instagram", "Quora", "Reddit"})
      if (Utils::IsActive(std::string("InfoPanel/") + link)) {  // those that have an address
        Utils::ClickAndSleep<Button>({}, std::string("InfoPanel/") + link, 1);
        ++count;
      }
    Assert::IsTrue(Utils::IsActive("InfoPanel"), "A link has closed the screen");
    Assert::IsTrue(count > 0, "There are no links");
    Assert::AreEqual(count, online.OpenedAddresses().size(), "Not every link leads somewhere");
  }

  void ExportSkin() {
    const Utils test = Begin();
    OpenSkins();
    CheckAndLog(test, "SkinsPanel");
    const auto ask = [&](std::string_view answer) {
      Utils::ClickAndSleep<Button>({}, "SkinsPanel/Export", 1);
      CheckAndLog(test, Paths::DIALOG);
      Utils::ClickAndSleep<Button>({}, answer, 1);
    };
    ask(Paths::DIALOG_CANCEL);
    Assert::IsFalse(Utils::IsActive(Paths::DIALOG), "The skin is exported, though he does not want it");
    ask(Paths::DIALOG_OK);
    CheckAndLog(test, Paths::DIALOG);  // where the picture lies
    Utils::ClickAndSleep<Button>({}, Paths::DIALOG_CANCEL, 1);
    WaitForPlayScreen({});
  }

  void ShowSkins() {
    Begin();
    OpenSkins();
    Assert::IsFalse(Utils::GetFirstLevelChildren("SkinsPanel/Skins").empty(), "No skins in SkinsPanel!");
  }

 private:
  static constexpr int DEVELOPERS = 4;  // the place of their page in the settings

  // The list of servers belongs to the developers' page.
  static void ChooseServers() {
    dynamic_cast<IPlayTestSettingsPanel&>(*UIManager::Instance().ActivePanel()).SwitchTab(DEVELOPERS);
    for (const char* server : {"0", "1"})
      Utils::SetValueAndWait<Engine::DropDown>({}, "SettingsPanel/Servers", server, 1);
    Assert::IsFalse(Utils::Find("SettingsPanel/Address/Input")->Find<Engine::InputField>()->IsInteractable(),
                    "A server of the list has no address of its own");
  }

  static void CheckAndLog(const Utils& test, std::string_view screen) {
    Assert::IsTrue(Utils::IsActive(screen), std::string(screen) + " is not there");
    test.LogLine();
    test.LogObject(std::string(screen));
  }
  static Utils BeginInCreative() {
    const Utils test = Begin();
    QuickStart({}, true);
    Utils::WaitForWorldLoaded({});
    CheckAndLog(test, Paths::HUD);
    return test;
  }
  static void OpenWiki() {
    GoToHud({});
    auto& hud = dynamic_cast<IPlayTestPlayerHUDPanel&>(*UIManager::Instance().ActivePanel());
    hud.ToggleRightPanel(true);
    hud.ClickWiki();
    Utils::WaitForActive({}, "WikiPanel");
  }
  // The second click leaves it as it is.
  static void ChooseGirlTwice() {
    OpenSkins();
    for (int i = 0; i < 2; ++i) {
      Utils::ClickAndSleep<Toggle>({}, "SkinsPanel/Girl", 1);
      Assert::AreEqual(0, Services().GameSettings()->Gender(), "The player is no girl");
    }
    WaitForPlayScreen({});
  }
  static void OpenSkins() {
    Utils::WaitForActiveAndClick<Button>({}, "SingleplayerModePanel/Skins");
    Utils::WaitForActive({}, "SkinsPanel");
    Utils::Sleep({}, 1);
  }
  static Utils Begin() {
    const Utils test;
    Utils::StartGame({});
    WaitForPlayScreen({});
    Utils::Sleep({}, 1);
    return test;
  }
};

}  // namespace

Suite MainMenuSuite() {
  using S = PlayTestMainMenu;
  constexpr TestTraits MARKED{.IsMarked = true};
  return MakeSuite<S>("PlayTestMainMenu", {{"GameSettingsSubPanelFromMenu", &S::GameSettingsSubPanelFromMenu, MARKED},
                                           {"ControlSettingsSubPanel", &S::ControlSettingsSubPanel, MARKED},
                                           {"GraphicsSettingsSubPanel", &S::GraphicsSettingsSubPanel, MARKED},
                                           {"NetworkSettingsSubPanel", &S::NetworkSettingsSubPanel, MARKED},
                                           {"LanguagePanel", &S::LanguagePanel, MARKED},
                                           {"SkinsPanel", &S::SkinsPanel, MARKED}});
}

Suite MenuPathsSuite() {
  using S = PlayTestsUI;
  return MakeSuite<S>("PlayTestsUI", {{"TestExample", &S::TestExample},
                                      {"TestUI_Example", &S::TestUiExample},
                                      {"ClickWikiButton1", &S::FromGameMenu},
                                      {"ClickWikiButton2", &S::FromMenuSettings},
                                      {"ClickWikiButton3", &S::FromGameSettings},
                                      {"ClickWikiButton4", &S::FromInventory},
                                      {"ClickInfoButtons", &S::ClickInfoButtons},
                                      {"ExportSkinTest", &S::ExportSkin},
                                      {"ShowSkinsTest", &S::ShowSkins},
                                      {"TestClickToggle", &S::TestClickToggle},
                                      {"TestUI_RenderDistance", &S::TestUiRenderDistance}});
}

}  // namespace Qel::Quarvo::PlayTests
