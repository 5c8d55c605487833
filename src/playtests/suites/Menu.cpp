// The menu's own screens: settings and what they change, languages, and the links out of the game.
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <optional>
#include <variant>

#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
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

using S = IGameSettings;
using Screen = IPlayTestSettingsPanel;

// Works the menu's screens in a running game and checks that a choice made there reaches the
// settings, the user data or the online service. One class goes through the typed interfaces of
// the screens, with tables that pair a control with its setting; the other finds parts by their
// paths and clicks them. Both let frames or time pass between an action and the reading of its
// result. Tests that need shared worlds, servers, links or coins keep an OnlineWorld alive while
// they run. The two Set functions let one table hold sliders and switches alike.
void Set(Slider& slider, float value) {
  slider.SetValue(value);
  // Released is raised by hand, since no pointer lets go of the slider here and handlers of that
  // event would otherwise not run.
  slider.Released.Raise();
}
// Anything above 0 turns the switch on, so a row's 1 means on and its 0 means off.
void Set(Toggle& toggle, float value) { toggle.SetOn(value > 0); }

// A control of a page, what it is set to, and the setting that it must change.
template <class Page>
struct SettingRow {
  template <class Control>
  using Getter = const Engine::Ref<Control>& (Page::*)() const;

  const char* Name;
  // The variant keeps the type of the control, by which the right Set is chosen at compile time.
  std::variant<Getter<Slider>, Getter<Toggle>> Control;
  float Value;  // of a switch: 0 or 1
  // Takes a getter of the settings or a lambda. The result becomes a float, so a bool compares as
  // 0 or 1; Difficulty and Performance are cast in lambdas.
  std::function<float(const S&)> Get;
  // Equals Value unless the row names another number, as RenderDistance does: 11 is set and 15
  // expected.
  float Expected = Value;
};

// --- Tests that drive screens by their members

class PlayTestMainMenu final : public PlayTestAPI {
 public:
  void GameSettingsSubPanelFromMenu() {
    using Page = IPlayTestGameSettingsSubPanel;
    // Each test of a page opens the menu and the settings itself, so none relies on what another
    // has left behind.
    OpenTab(0);
    Change<Page>(
        &Screen::GetGameSettingsSubPanel,
        {{"SoundVolume", &Page::GetSoundVolumeSlider, 0.69f, &S::SoundVolume},
         {"MusicVolume", &Page::GetMusicVolumeSlider, 0.69f, &S::MusicVolume},
         {"CamType", &Page::GetCamTypeSlider, 2, &S::CamType},
         {"Difficulty", &Page::GetLevelsDifficultySlider, 2, [](const S& s) { return float(s.Difficulty()); }}});
    // The button is pressed after the rows have been checked, because it leads away from the
    // settings to another panel.
    UIAPICall<Screen>([](Screen& screen) { screen.GetGameSettingsSubPanel().GetComicsButton()->Press(); });
    WaitForSeconds(1);
    WaitForPanel(PanelType::ComicsPanel);
  }

  void ControlSettingsSubPanel() {
    using Page = IPlayTestControlsSettingsSubPanel;
    OpenTab(1);
    Change<Page>(&Screen::GetControlSettingsSubPanel,
                 {{"Sensivity", &Page::GetSensitivitySlider, 0.69f, &S::Sensivity},
                  {"InversionY", &Page::GetInversionByYSlider, 1, &S::InversionY},
                  {"LeftHand", &Page::GetLeftHandSlider, 1, &S::LeftHand},
                  {"AutoJump", &Page::GetAutoJumpSlider, 0, &S::AutoJump},
                  {"ControlsSize", &Page::GetControlsSizeSlider, 69, &S::ControlsSize},
                  {"UseJoystick", &Page::GetUseJoystickSlider, 1, &S::UseJoystick},
                  {"ItemDurability", &Page::GetItemDurabilitySlider, 0, &S::ItemDurability},
                  {"ShowHands", &Page::GetShowHandsSlider, 0, &S::ShowHands},
                  {"SplitControls", &Page::GetSplitControlsSlider, 1, &S::SplitControls}});
  }

  void GraphicsSettingsSubPanel() {
    using Page = IPlayTestGraphicsSettingsSubPanel;
    OpenTab(2);
    // The slider of the render distance leaves out four columns, hence 11 + 4 = 15. The other rows
    // expect the very value they set.
    Change<Page>(
        &Screen::GetGraphicsSettingsSubPanel,
        {{"RenderDistance", &Page::GetRenderDistanceSlider, 11, &S::RenderDistance, 15},
         {"FieldOfView", &Page::GetFOVSlider, 69, &S::FieldOfView},
         {"Performance", &Page::GetPerformanceSlider, 2, [](const S& s) { return float(s.Performance()); }},
         {"Brightness", &Page::GetBrightnessSlider, 0.69f, &S::Brightness},
         {"Bobbing", &Page::GetBobbingSlider, 0, &S::Bobbing},
         {"FPSIndicator", &Page::GetFpsIndicatorSlider, 1, &S::FPSIndicator},
         {"BlockDestructionIndicator", &Page::GetBlockDistractionIndicatorSlider, 0, &S::BlockDestructionIndicator}});
  }

  void NetworkSettingsSubPanel() {
    OpenTab(3);
    // Turning the chat off brings up a question about a password. It is cancelled below, and the
    // chat must be off all the same.
    UIAPICall<Screen>(
        [](Screen& screen) { screen.GeNetworkSettingsSubPanel().GetChatActivatorSlider()->SetOn(false); });
    WaitFrame();
    UIAPICall<IPlayTestDialogPanel>([](IPlayTestDialogPanel& question) { question.ClickCancel(); });  // no password
    WaitFrame();
    WaitFrame();
    Assert::IsFalse(Services().GameSettings()->ChatStatus(), "The chat is still on");
    UIAPICall<Screen>([](Screen& screen) { screen.GeNetworkSettingsSubPanel().GetResetButton()->Press(); });
    WaitFrame();
    // The reset asks first, and takes effect after the OK.
    UIAPICall<IPlayTestDialogPanel>([](IPlayTestDialogPanel& question) { question.ClickOk(); });
    WaitFrame();
    // The chat was seen to be off a moment ago, so finding it on shows that the reset has reached
    // the settings.
    Assert::IsTrue(Services().GameSettings()->ChatStatus(), "The settings are not those of a new player");
  }

  void LanguagePanel() {
    // Being static, it can be used by the lambda below without a capture, even where it is passed
    // by reference.
    static constexpr auto LANGUAGE = KitloCore::SystemLanguage::French;
    CreateDefaultEnvironment();
    UIAPICall<IPlayTestGameModePanel>([](IPlayTestGameModePanel& menu) { menu.ClickLanguages(); });
    WaitForPanel(PanelType::LanguagePanel);
    UIAPICall<IPlayTestLanguagePanel>([](IPlayTestLanguagePanel& screen) {
      const auto& banners = screen.GetLanguageBanners();
      // Checked before at() is called, so a missing language fails with this message and not with
      // an exception from the map.
      Assert::IsTrue(banners.contains(LANGUAGE), "The game does not speak French");
      banners.at(LANGUAGE)->ClickOnToggle();
    });
    WaitFrame();
    Assert::IsTrue(Services().LocalizationController()->SystemLanguage() == LANGUAGE, "It does not speak French now");
  }

  void SkinsPanel() {
    // An outfit must cost more than this to be chosen, so that the purchase shows in the balance.
    constexpr int CHEAP = 10;  // coins
    const std::string name = "TestTest";
    // The service must stand, and hold the coins, before the environment is created. As a member
    // it outlives this method.
    _online.emplace();
    _online->Service.SetCoins(100000);
    CreateDefaultEnvironment();
    UIAPICall<IPlayTestMainMenuPanel>([](IPlayTestMainMenuPanel& menu) { menu.ClickSkins(); });
    WaitForSeconds(1);
    Skins([&](IPlayTestSkinsPanel& screen) {
      screen.GetNameInputField()->SetText(name);
      // Setting the text does not stand for the end of typing, so that event is raised with the
      // same name.
      screen.GetNameInputField()->EditEnded.Raise(name);
    });
    WaitForSeconds(1);
    Core::DebugQel::Log("userdata nickname: " + Services().UserData()->NickName() + ", new " + name);
    Assert::AreEqual(name, Services().UserData()->NickName(), "The name is not his");
    Skins([](IPlayTestSkinsPanel& screen) { screen.ClickRandomName(); });
    WaitForSeconds(1);
    Assert::IsFalse(name == Services().UserData()->NickName(), "There is no other name for him");
    // This merely works the switch; no assertion follows about the gender.
    Skins([](IPlayTestSkinsPanel& screen) { screen.GetGenderSlider()->SetOn(false); });
    WaitForSeconds(1);
    std::string chosen;
    Skins([&](IPlayTestSkinsPanel& screen) {
      // Takes the first banner whose price is above CHEAP. atoi gives 0 for a text that does not
      // begin with a number, so such banners are passed over.
      for (const auto& [sku, banner] : screen.GetSkinBanners())
        if (chosen.empty() && std::atoi(banner->GetPrice().c_str()) > CHEAP) chosen = sku;
      Assert::IsFalse(chosen.empty(), "No outfit costs anything");
      screen.Select(chosen);
    });
    WaitFrame();
    // Read after the choice and right before the purchase, so that a drop can be put down to the
    // purchase.
    const int before = _online->Service.Coins();
    Skins([](IPlayTestSkinsPanel& screen) { screen.ClickBuy(); });
    WaitForSeconds(1);
    Assert::IsTrue(_online->Service.Coins() < before, "Nothing was paid");
  }

 private:
  void Skins(const std::function<void(IPlayTestSkinsPanel&)>& action) { UIAPICall<IPlayTestSkinsPanel>(action); }

  std::optional<OnlineWorld> _online;

  // Begins from a fresh environment and leaves the chosen page open, with a frame between the
  // steps for the screens to change.
  void OpenTab(int tab) {
    CreateDefaultEnvironment();
    UIAPICall<IPlayTestMainMenuPanel>([](IPlayTestMainMenuPanel& menu) { menu.ClickSettings(); });
    WaitFrame();
    UIAPICall<Screen>([&](Screen& screen) { screen.SwitchTab(tab); });
    WaitFrame();
  }

  template <class Page>
  void Change(Page& (Screen::*page)() const, const std::vector<SettingRow<Page>>& rows) {
    // The rows are set in one go and checked together after a frame. A control that overwrites the
    // setting of an earlier row is therefore noticed as well.
    UIAPICall<Screen>([&](Screen& screen) {
      // For a row, the page is fetched from the screen, the getter is called on it, and visit
      // picks the Set that fits the control.
      for (const SettingRow<Page>& row : rows)
        std::visit([&](auto control) { Set(*((screen.*page)().*control)(), row.Value); }, row.Control);
    });
    WaitFrame();
    for (const SettingRow<Page>& row : rows)
      Assert::AreEqual(row.Expected, row.Get(*Services().GameSettings()), std::string(row.Name) + " is not kept");
  }
};

// --- Tests that drive screens by the paths of their parts

class PlayTestsUI final : public PlayTestBase {
 public:
  // Goes into the lists of creative and survival worlds and back, then to the shared worlds and
  // back, and ends by opening a creative world.
  void TestExample() {
    const OnlineWorld online;  // else there are no shared worlds
    const Utils test = Begin();
    for (bool isCreative : {true, false}) {
      OpenWorldList({}, isCreative);
      Assert::IsTrue(Utils::IsActive(Paths::WORLDS), "The worlds are not shown");
      // These lines are plain marks in the log ahead of the dump of the screen; they do not work
      // any panel.
      for (const char* line : {"", "Step 1", "-- PlayPanel hide", "-- WorldOptionsPanel show"}) test.LogLine(line);
      test.LogObject(std::string(Paths::WORLDS));
      Utils::Sleep({}, 1);
      WaitForPlayScreen({});
    }
    Utils::Click<Button>(Paths::SHARED_WORLDS);
    Utils::WaitForActiveAndSleep({}, "WorldsBannersPanel/Tabs", 5, true, 1);
    // Stands for the back button of the device; the next wait proves that it leads to the menu.
    UIManager::Instance().RaiseBackClicked();
    Utils::WaitForActiveAndSleep({}, Paths::CREATIVE, 5, true, 1);
    Utils::Click<Button>(Paths::CREATIVE);
    Utils::WaitForWorldLoaded({});
  }

  void TestUiExample() {
    const OnlineWorld online;  // else there is no server to choose
    // Kept until the end of the test, because its last step opens the developers' page.
    const DeveloperTools tools;
    Begin();
    ChooseGirlTwice();
    OpenSettings({}, false);
    // The setting is compared after each step, so a volume that takes effect just once is caught.
    // It is the same float that was set, hence no tolerance.
    for (float volume : {0.3f, 0.6f, 0.9f}) {
      Utils::SetValueAndWait<Slider>({}, "SettingsPanel/Volume/Slider", volume, 1);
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
    // The button belongs to the HUD, so this way starts inside the world that BeginInCreative has
    // loaded.
    Utils::WaitForActiveAndClick<Button>({}, Paths::HUD_MENU, 1);
    CheckAndLog(test, Paths::GAME_MENU);
    OpenWiki();
  }
  void FromMenuSettings() {
    const OnlineWorld online;
    const Utils test = Begin();
    OpenSettings({}, false);
    CheckAndLog(test, Paths::SETTINGS);
    // The way back to the play screen is needed because the info button lies on it, not in the
    // settings.
    WaitForPlayScreen({});
    Utils::ClickAndSleep<Button>({}, "SingleplayerModePanel/Info", 1);
    Utils::ClickAndSleep<Button>({}, "InfoPanel/Wiki", 1);
    // From the menu the encyclopedia is an address and no panel. The service notes what is opened,
    // and a single click must give a single entry.
    Assert::AreEqual(size_t(1), online.OpenedAddresses().size(), "The page of the encyclopedia has not opened");
  }
  void FromGameSettings() {
    const Utils test = BeginInCreative();
    // The flag is true when the settings are opened from inside a world, and false when they are
    // opened from the menu.
    OpenSettings({}, true);
    CheckAndLog(test, Paths::SETTINGS);
    // The settings are still open here; OpenWiki goes back to the HUD by itself.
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
    // Steps through 5, 7, 9 and so on up to 21. For 5 the setting should be 9 and for 21 it should
    // be 25, unless the lower or the upper limit cuts it.
    for (int value = 5; value <= 21; value += 2) {
      Utils::SetValueAndWait<Slider>({}, Paths::RENDER_DISTANCE, value, 1);
      Assert::AreEqual(std::clamp(value + UNSEEN, settings.MinRenderDistance(), settings.MaxWorldSize()),
                       settings.RenderDistance(), "It is not seen as far as was chosen");
    }
  }

  void ClickInfoButtons() {
    const OnlineWorld online;  // the service knows the addresses of all links
    size_t count = 0;
    const Utils test = Begin();
    // The links lie on the info screen, which must be open before their visibility can be asked.
    Utils::ClickAndSleep<Button>({}, "SingleplayerModePanel/Info", 1);
    Assert::IsTrue(Utils::IsActive("InfoPanel"), "There is nothing about the game");
    test.LogObject("InfoPanel");
    for (const char* link : {"Facebook", "Twitter", "Forum", "Youtube", "Vk", "Instagram", "Quora", "Reddit"})
      if (Utils::IsActive(std::string("InfoPanel/") + link)) {  // only links with an address are shown
        Utils::ClickAndSleep<Button>({}, std::string("InfoPanel/") + link, 1);
        ++count;
      }
    Assert::IsTrue(Utils::IsActive("InfoPanel"), "A link has closed the screen");
    // Without this, a screen with no links would pass, since 0 clicks match 0 opened addresses.
    Assert::IsTrue(count > 0, "There are no links");
    Assert::AreEqual(count, online.OpenedAddresses().size(), "Not every link leads somewhere");
  }

  void ExportSkin() {
    const Utils test = Begin();
    OpenSkins({});
    CheckAndLog(test, "SkinsPanel");
    // One round of the question: press export, see the dialog, give the answer. It is run once
    // with a refusal and once with consent.
    const auto ask = [&](std::string_view answer) {
      Utils::ClickAndSleep<Button>({}, "SkinsPanel/Export", 1);
      CheckAndLog(test, Paths::DIALOG);
      Utils::ClickAndSleep<Button>({}, answer, 1);
    };
    ask(Paths::DIALOG_CANCEL);
    // After a refusal no second dialog may follow, as that one would report the exported picture.
    Assert::IsFalse(Utils::IsActive(Paths::DIALOG), "The skin is exported, though he does not want it");
    ask(Paths::DIALOG_OK);
    CheckAndLog(test, Paths::DIALOG);  // it tells where the picture lies
    // The closing message has to go before the way back to the play screen is taken.
    Utils::ClickAndSleep<Button>({}, Paths::DIALOG_CANCEL, 1);
    WaitForPlayScreen({});
  }

  void ShowSkins() {
    Begin();
    OpenSkins({});
    Assert::IsFalse(Utils::GetFirstLevelChildren("SkinsPanel/Skins").empty(), "No skins in SkinsPanel!");
  }

  // Buys an outfit on the way into a world with others.
  void BuySkin() {
    constexpr std::string_view BUY = "SkinsPanel/Buy";
    const OnlineWorld online;
    Begin();
    VisitWorld({}, 1);
    Utils::WaitForActiveAndSleep({}, "SkinsPanel", 5, true, 2);
    // A visible price marks an outfit that is still to be bought. The same question, asked again
    // after the purchase, proves that it went through.
    const auto isForSale = [](const Engine::ObjectRef& outfit) {
      return Engine::FindPart(outfit, "Price")->IsActiveInTree();
    };
    // Lives outside the condition, so that the outfit found during the wait is still known when it
    // is clicked and checked.
    Engine::ObjectRef chosen;
    // Runs again and again while waiting, and reads the list anew each time, because the outfits
    // may appear later than the panel.
    const auto isAnyForSale = [&] {
      const std::vector<Engine::ObjectRef> outfits = Utils::GetFirstLevelChildren("SkinsPanel/Skins");
      const auto first = std::ranges::find_if(outfits, isForSale);
      // The assignment is meant: it keeps the outfit found and yields true if the reference is not
      // empty.
      return first != outfits.end() && (chosen = *first);
    };
    Utils::WaitForConditionTrue({}, isAnyForSale, 10);
    Utils::ClickAndSleep<Toggle>({}, chosen);
    Utils::WaitForActiveAndClick<Button>({}, BUY);
    // The purchase is over when the button goes away, and so the price is looked at after that.
    Utils::WaitForDeactive({}, BUY, 30);
    Assert::IsFalse(isForSale(chosen), "Skin wasn't bought!");
  }

 private:
  static constexpr int DEVELOPERS = 4;  // the place of their page in the settings

  // The list of servers belongs to the developers' page.
  static void ChooseServers() {
    // The settings must be the active screen. The cast to a reference throws if another panel is
    // open.
    dynamic_cast<IPlayTestSettingsPanel&>(*UIManager::Instance().ActivePanel()).SwitchTab(DEVELOPERS);
    // Both entries are chosen in turn, and the address field is looked at after the second.
    for (int server : {0, 1}) Utils::SetValueAndWait<Engine::DropDown>({}, "SettingsPanel/Servers", server, 1);
    Assert::IsFalse(Utils::Find("SettingsPanel/Address/Input")->Find<Engine::InputField>()->IsInteractable(),
                    "A server of the list has no address of its own");
  }

  static void CheckAndLog(const Utils& test, std::string_view screen) {
    // Checked before logging, so a missing screen fails with its name and not somewhere in the
    // dump.
    Assert::IsTrue(Utils::IsActive(screen), std::string(screen) + " is not there");
    test.LogLine();
    test.LogObject(std::string(screen));
  }
  // Returns the log made by Begin, so the test goes on writing to it once the world is loaded.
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
    // The wiki button is on the right panel of the HUD, which is unfolded first.
    hud.ToggleRightPanel(true);
    hud.ClickWiki();
    Utils::WaitForActive({}, "WikiPanel");
  }
  static void ChooseGirlTwice() {  // choosing her again changes nothing
    for (int i = 0; i < 2; ++i) {
      ChooseGirl({});
      // In the settings 0 stands for the girl.
      Assert::AreEqual(0, Services().GameSettings()->Gender(), "The player is no girl");
    }
  }
  // The log is made before the game starts and handed to the test, which ends this step with the
  // play screen open.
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
  // The registered names differ from those of the methods: ClickWikiButton1 to ClickWikiButton4
  // are the four ways to the encyclopedia, from the game menu to the inventory.
  return MakeSuite<S>("PlayTestsUI", {{"TestExample", &S::TestExample},
                                      {"TestUI_Example", &S::TestUiExample},
                                      {"ClickWikiButton1", &S::FromGameMenu},
                                      {"ClickWikiButton2", &S::FromMenuSettings},
                                      {"ClickWikiButton3", &S::FromGameSettings},
                                      {"ClickWikiButton4", &S::FromInventory},
                                      {"ClickInfoButtons", &S::ClickInfoButtons},
                                      {"ExportSkinTest", &S::ExportSkin},
                                      {"ShowSkinsTest", &S::ShowSkins},
                                      {"BuySkinTest", &S::BuySkin},
                                      {"TestClickToggle", &S::TestClickToggle},
                                      {"TestUI_RenderDistance", &S::TestUiRenderDistance}});
}

}  // namespace Qel::Quarvo::PlayTests
