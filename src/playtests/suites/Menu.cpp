// The menu's own screens: settings and what they change, languages, and the links out of the game.
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>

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
#include "ui/menu/GameModePanel.h"
#include "ui/menu/SkinBanner.h"
#include "ui/menu/SkinsPanel.h"
#include "ui/settings/LanguagePanel.h"
#include "ui/settings/SettingsPanel.h"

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
    UIAPICall<GameModePanel>([](GameModePanel& menu) { menu.ClickLanguages(); });
    WaitForPanel(PanelType::LanguagePanel);
    UIAPICall<Quarvo::LanguagePanel>([](Quarvo::LanguagePanel& screen) {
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
    Skins([&](Quarvo::SkinsPanel& screen) {
      screen.GetNameInputField()->SetText(name);
      screen.GetNameInputField()->EditEnded.Raise(name);
    });
    WaitForSeconds(1);
    Assert::AreEqual(name, Services().UserData()->NickName(), "The name is not his");
    Skins([](Quarvo::SkinsPanel& screen) { screen.ClickRandomName(); });
    WaitForSeconds(1);
    Assert::IsFalse(name == Services().UserData()->NickName(), "There is no other name for him");
    Skins([](Quarvo::SkinsPanel& screen) { screen.GetGenderSlider()->SetOn(false); });
    WaitForSeconds(1);
    std::string chosen;
    Skins([&](Quarvo::SkinsPanel& screen) {
      for (const auto& [sku, banner] : screen.GetSkinBanners())
        if (chosen.empty() && std::atoi(banner->GetPrice().c_str()) > CHEAP) chosen = sku;
      Assert::IsFalse(chosen.empty(), "No outfit costs anything");
      screen.Select(chosen);
    });
    WaitFrame();
    const int before = _online->Service.Coins();
    Skins([](Quarvo::SkinsPanel& screen) { screen.ClickBuy(); });
    WaitForSeconds(1);
    Assert::IsTrue(_online->Service.Coins() < before, "Nothing was paid");
  }

 private:
  void Skins(const std::function<void(Quarvo::SkinsPanel&)>& action) { UIAPICall<Quarvo::SkinsPanel>(action); }

  std::optional<OnlineWorld> _online;

  void Open(int tab) {
    CreateDefaultEnvironment();
    OpenSettings({}, false);
    UIAPICall<SettingsPanel>([&](SettingsPanel& screen) { screen.SwitchTab(tab); });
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
    Begin();
    OpenSettings({}, false);
    for (float volume : {0.3f, 0.6f, 0.9f}) {
      Utils::SetValueAndWait<Slider>({}, "SettingsPanel/Volume/Slider", std::to_string(volume), 1);
      Assert::AreEqual(volume, Services().GameSettings()->SoundVolume(), "The volume stays as it was");
    }
    Utils::SetToggleAndWait({}, "SettingsPanel/NetworkTab", 1);
    Assert::IsTrue(Utils::IsActive("SettingsPanel/Chat"), "The page of the network does not open");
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
    const Utils test = Begin();
    Utils::ClickAndSleep<Button>({}, "SingleplayerModePanel/Info", 1);
    Assert::IsTrue(Utils::IsActive("InfoPanel"), "There is nothing about the game");
    test.LogObject("InfoPanel");
    for (const char* link : {"Facebook", "Twitter", "Forum", "Youtube", "Vk", "Instagram", "Quora", "Reddit"})
      if (Utils::IsActive(std::string("InfoPanel/") + link))  // those that have an address
        Utils::ClickAndSleep<Button>({}, std::string("InfoPanel/") + link, 1);
    Assert::IsTrue(Utils::IsActive("InfoPanel"), "A link has closed the screen");
  }

  void ExportSkin() {
    Begin();
    OpenSkins();
    if (!Utils::IsActive("SkinsPanel/Export")) return;  // there is nowhere to export to
    Utils::ClickAndSleep<Button>({}, "SkinsPanel/Export", 1);
    WaitForPlayScreen({});
  }

  void ShowSkins() {
    Begin();
    OpenSkins();
    Assert::IsFalse(Utils::GetFirstLevelChildren("SkinsPanel/Skins").empty(), "No skins in SkinsPanel!");
  }

 private:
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
                                      {"TestUI_RenderDistance", &S::TestUiRenderDistance},
                                      {"ClickInfoButtons", &S::ClickInfoButtons},
                                      {"ExportSkinTest", &S::ExportSkin},
                                      {"ShowSkinsTest", &S::ShowSkins}});
}

}  // namespace Qel::Quarvo::PlayTests
