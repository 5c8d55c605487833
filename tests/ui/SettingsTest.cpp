// What the player sets counts at once, and is reported when he leaves.
#include <gtest/gtest.h>

#include <algorithm>

#include "content/AssetBundleManager.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "render/objects/WorldObjects.h"
#include "shell/localization/LocalizationController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/BuildSettings.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/TestGame.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/BlocksTexturesSelectorPanel.h"
#include "ui/settings/ControlSettingsSubPanel.h"
#include "ui/settings/DebugSettingsSubPanel.h"
#include "ui/settings/GameSettingsSubPanel.h"
#include "ui/settings/GraphicsSettingsSubPanel.h"
#include "ui/settings/LanguagePanel.h"
#include "ui/settings/NetworkSettingsSubPanel.h"
#include "ui/settings/SettingsPanel.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::SystemLanguage;

// Takes the place of the real reporter and writes each change as one piece of text, such as
// "Game/Volume 100>25; ", so that a test can compare number, order and values in a single check.
struct Reporter : IAnalyticsReporter {
  void SendSettingsChange(Text setting, int from, int to, Text section) override {
    Heard += std::string(section) + "/" + std::string(setting) + " " + std::to_string(from) + ">" + std::to_string(to) +
             "; ";
  }
  // Static because the game makes the reporter itself and the test has no hold of the object. It
  // therefore outlasts a game, and Options() has to empty it.
  static inline std::string Heard;
};

// Keeps one game per test in developer mode. Tests open the settings screen, take a page with
// Page(), move its controls and compare them with Settings, the object the game itself uses.
// Unlike the fixture for the screens it does not run the game on its own.
class SettingsTest : public testing::Test {
 protected:
  SettingsTest() = default;
  // The switch is global, so it is turned back for the tests that follow. This happens before the
  // game is taken down, as members are destroyed after the body of the destructor.
  ~SettingsTest() override { Developer::IsOn = false; }
  static GameOptions Options() {
    Reporter::Heard.clear();
    GameOptions options;
    options.Services.Replace("AnalyticsReporter", Service<Reporter>(&IServiceLocator::Services::AnalyticsReporter));
    return options;
  }
  // Switches to the tab as a player would and returns its page, so calling it changes what is
  // open. The settings screen must have been shown before. The number has to fit the class, or the
  // cast throws: 0 is game, 1 controls, 2 graphics, 3 network and 4 debug.
  template <class P>
  P& Page(int place) {
    auto& screen = dynamic_cast<SettingsPanel&>(*UIManager::Instance().GetPanel(PanelType::SettingsPanel));
    screen.SwitchTab(place);
    return dynamic_cast<P&>(screen.Page(place));
  }

  // Stands before Game on purpose. Members are initialised in the order of their declaration, so
  // the switch is already on when the game is built.
  const bool IsDeveloper = Developer::IsOn = true;
  TestGame Game{Options()};
  // Refers into Game and has to stay below it.
  IGameSettings& Settings = *Game.Locator().GameSettings();
};

TEST_F(SettingsTest, ChangesCountAtOnceAndAreReported) {
  Game.Run();
  Engine::FindPart(Engine::FindByPath("GameModePanel"), "Settings")->Find<Engine::Button>()->Press();
  auto& game = Page<GameSettingsSubPanel>(0);
  game.GetSoundVolumeSlider()->SetValue(0.25f);
  EXPECT_EQ(Settings.SoundVolume(), 0.25f);
  game.GetLevelsDifficultySlider()->SetValue(3);
  EXPECT_EQ(Settings.Difficulty(), LevelDifficulty::Hard);
  EXPECT_FALSE(game.GetAlwaysDaySlider()->Object().IsActive()) << "it belongs to a world";

  auto& controls = Page<ControlSettingsSubPanel>(1);
  EXPECT_FALSE(game.IsOpen());
  // Switched off and on again, so it ends as it began and must not appear in the report.
  controls.GetAutoJumpSlider()->SetOn(false);
  EXPECT_FALSE(Settings.AutoJump());
  controls.GetAutoJumpSlider()->SetOn(true);

  // The report below says 69: the fraction is cut off and not rounded.
  Page<GraphicsSettingsSubPanel>(2).GetFOVSlider()->SetValue(69.9f);
  const PanelParams options = UIManager::Instance().ActivePanel()->Options();
  EXPECT_EQ(As<SettingsPanelOptions>(options)->PanelType, PanelType::GraphicsSettingsSubPanel)
      << "it opens there again";
  UIManager::Instance().RaiseBackClicked();
  // The report compares the values at the start with those at the end and does not follow the
  // order of the changes: difficulty comes first, although the volume was changed before it. The
  // volume is given in percent, so 0.25 reads as 25.
  EXPECT_EQ(Reporter::Heard, "Game/Difficulty level 1>3; Game/Volume 100>25; Graphics/Field of view 60>69; ");
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::GameModePanel);
}

TEST_F(SettingsTest, AChosenLanguageIsSpokenAtOnce) {
  UIManager& screens = UIManager::Instance();
  const ILocalizationController& texts = *Game.Locator().LocalizationController();
  // The first round changes the language. The second finds Polish already chosen and clicks it
  // again, which must not switch it off or leave the list without a choice.
  for (int opening = 0; opening < 2; ++opening) {
    screens.Show(PanelType::LanguagePanel);
    Game.Run();
    const auto& panel = dynamic_cast<LanguagePanel&>(*screens.GetPanel(PanelType::LanguagePanel));
    const auto& banners = panel.GetLanguageBanners();
    EXPECT_EQ(banners.size(), LocalizationController::AvailableLanguages().size());
    EXPECT_EQ(std::ranges::count_if(banners, [](const auto& banner) { return banner.second->IsOn(); }), 1);
    EXPECT_TRUE(banners.at(texts.SystemLanguage())->IsOn());
    banners.at(SystemLanguage::Polish)->ClickOnToggle();
    // Checked with no step in between: the open panel has to change its own title at once.
    EXPECT_EQ(Engine::FindPart(panel.Root(), "Title")->Find<Engine::Label>()->ShownText(), "JĘZYK");
    screens.RaiseBackClicked();
  }
  EXPECT_EQ(PrefsManager::I().LanguageKey.Get(), int(SystemLanguage::Polish));
}

TEST_F(SettingsTest, TheRenderDistanceIsChosenWhenTheSliderIsLetGo) {
  UIManager::Instance().Show(PanelType::SettingsPanel);
  const auto& slider = Page<GraphicsSettingsSubPanel>(2).GetRenderDistanceSlider();
  const int before = Settings.RenderDistance();
  slider->SetValue(slider->Min() + 1);
  EXPECT_EQ(Settings.RenderDistance(), before) << "while it is dragged";
  // Letting go is what applies the value. The slider counts from 4 below the distance, so it may
  // have to move as well, to fit the odd width that was chosen.
  slider->Released.Raise();
  EXPECT_EQ(Settings.RenderDistance() % 2, 1) << "the player stands in the middle column";
  EXPECT_EQ(slider->Value() + 4, float(Settings.RenderDistance()));

  // 13 on the slider is a distance of 17. The keys then go to 15, to 13 and back to 15: one step
  // is two columns, so that the width stays odd, and it counts without the slider being let go.
  slider->SetValue(13);
  slider->Released.Raise();
  for (const auto& [steps, distance] : {std::pair(-1, 15), {-1, 13}, {1, 15}}) {
    dynamic_cast<Engine::Control&>(*slider).StepBy(steps);
    EXPECT_EQ(Settings.RenderDistance(), distance) << "a key moves it to the next width";
  }
}

TEST_F(SettingsTest, TheResetBringsTheFirstValuesBackOnceHeIsSure) {
  Settings.SetSoundVolume(0.1f);
  Settings.SetAutoJump(false);
  UIManager::Instance().Show(PanelType::SettingsPanel);
  for (const bool isSure : {false, true}) {
    Page<NetworkSettingsSubPanel>(3).GetResetButton()->Press();
    // Pressing the button merely asks. In the second round this also shows that the Cancel of the
    // first has changed nothing.
    EXPECT_EQ(Settings.SoundVolume(), 0.1f);
    auto& question = dynamic_cast<IPlayTestDialogPanel&>(*UIManager::Instance().ActivePanel());
    isSure ? question.ClickOk() : question.ClickCancel();
  }
  EXPECT_EQ(Settings.SoundVolume(), 1);
  // The pages have to show the new values as well, not just the settings behind them.
  EXPECT_EQ(Page<GameSettingsSubPanel>(0).GetSoundVolumeSlider()->Value(), 1);
  EXPECT_TRUE(Page<ControlSettingsSubPanel>(1).GetAutoJumpSlider()->IsOn());
}

TEST_F(SettingsTest, WhoAsksForHelpCanTellTheWholeVersion) {
  UIManager::Instance().Show(PanelType::SettingsPanel);
  auto& page = Page<NetworkSettingsSubPanel>(3);
  // Compares the text as the label shows it, so a version that is cut or formatted in another way
  // would be noticed.
  EXPECT_EQ(Engine::FindPart(page.Root(), "Version")->Find<Engine::Label>()->ShownText(),
            BuildSettings::Instance().FormattedVersion());
}

TEST_F(SettingsTest, ALockedChatOpensOnlyWithItsPassword) {
  PrefsManager& prefs = PrefsManager::I();
  const auto press = [this](const char* screen, const char* part) {
    Engine::FindPart(Engine::FindByPath(screen), part)->Find<Engine::Button>()->Press();
    Game.Run();
  };
  // Fills a field of the password panel without running the game. The panel must already be open.
  const auto type = [](const char* field, const char* text) {
    Engine::FindPart(Engine::FindByPath("PasswordCheckerPanel"), field)->Find<Engine::InputField>()->SetText(text);
  };
  UIManager::Instance().Show(PanelType::SettingsPanel);
  const auto chat = Page<NetworkSettingsSubPanel>(3).GetChatActivatorSlider();
  // Switching the chat off first leads to a question, and its Ok to the panel where the password
  // is typed twice.
  chat->SetOn(false);
  press("DialogPanel", "Ok");
  type("Password", "Pump kin");
  // Differs in one capital letter, which is enough to count as another password. The chat stays
  // on, and the panel remains for a second try.
  type("Repeat", "pump kin");
  press("PasswordCheckerPanel", "Confirm");
  press("DialogPanel", "Ok");
  EXPECT_TRUE(Settings.ChatStatus()) << "the two were not the same";
  type("Password", "Pump kin");
  type("Repeat", "Pump kin");
  press("PasswordCheckerPanel", "Confirm");
  EXPECT_FALSE(Settings.ChatStatus());
  EXPECT_FALSE(chat->IsOn());
  // What is stored must not contain the password as it was typed.
  EXPECT_EQ(prefs.ChatPassword.Get().find("Pump"), std::string::npos);
  Settings.Reset();
  EXPECT_FALSE(Settings.ChatStatus()) << "a locked chat stays locked";

  // The way back asks for the age first and then for the password. 12 is the lowest age that is
  // let through.
  chat->SetOn(true);
  Engine::FindPart(Engine::FindByPath("SetAgePanel"), "Age")->Find<Engine::Slider>()->SetValue(12);
  press("SetAgePanel", "Ok");
  type("Password", "wrong");
  press("PasswordCheckerPanel", "Confirm");
  press("DialogPanel", "Ok");
  EXPECT_FALSE(Settings.ChatStatus());
  type("Password", "Pump kin");
  press("PasswordCheckerPanel", "Confirm");
  // The right password opens the chat and is forgotten with it, so that the next lock starts with
  // a new one.
  EXPECT_TRUE(Settings.ChatStatus() && chat->IsOn() && !prefs.ChatPassword.HasKey());
}

TEST_F(SettingsTest, YoungPlayersHaveNoChat) {
  // Set directly and not with the switch on the page, so no password is stored and the age is the
  // one question left.
  Settings.SetChatStatus(false);
  UIManager::Instance().Show(PanelType::SettingsPanel);
  const auto chat = Page<NetworkSettingsSubPanel>(3).GetChatActivatorSlider();
  // The order matters: 11 is refused and leaves the chat off for the next round, and its place on
  // the slider is what makes Ok available at once when the panel opens for 12.
  for (const int age : {11, 12}) {
    chat->SetOn(true);
    const auto ok = Engine::FindPart(Engine::FindByPath("SetAgePanel"), "Ok")->Find<Engine::Button>();
    EXPECT_EQ(ok->IsInteractable(), age != 11) << "nobody is 0 years old; later the slider keeps its place";
    Engine::FindPart(Engine::FindByPath("SetAgePanel"), "Age")->Find<Engine::Slider>()->SetValue(float(age));
    ok->Press();
    Game.Run();
    EXPECT_EQ(Settings.ChatStatus(), age >= 12) << age;
    EXPECT_EQ(chat->IsOn(), age >= 12) << age;
    EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::SettingsPanel);
  }
}

TEST_F(SettingsTest, DevelopersTuneValuesAndChooseTheServer) {
  UIManager& screens = UIManager::Instance();
  screens.Show(PanelType::SettingsPanel);
  const Engine::ObjectRef page = Page<DebugSettingsSubPanel>(4).Root();
  // Setting the text does not end the editing, so that signal is raised by hand. The result is
  // what the field holds afterwards, which may be a corrected value.
  const auto type = [&](const char* row, const char* text) {
    auto& field = *Engine::FindPart(Engine::FindPart(page, row), "Input")->Find<Engine::InputField>();
    field.SetText(text);
    field.EditEnded.Raise(text);
    return field.Text();
  };
  // Too large a number becomes the largest one allowed, too small a one the smallest, and a word
  // leaves the old value. The fields count like the slider, from 4 below the distance: -1 stands
  // for a distance of 3.
  EXPECT_EQ(type("MaxRenderDistance", "50"), "37");
  EXPECT_EQ(type("MinRenderDistance", "-10"), "-1");
  EXPECT_EQ(type("MinRenderDistance", "far"), "-1");
  EXPECT_EQ(Settings.MinRenderDistance(), 3);

  const PrefsManager& prefs = PrefsManager::I();
  const auto change = [&](const char* address) {
    type("Address", address);
    Engine::FindPart(page, "ChangeServer")->Find<Engine::Button>()->Press();
  };
  Engine::FindPart(page, "Servers")->Find<Engine::DropDown>()->SetSelected(int(ServerType::Custom));
  change("home");
  // The refused address must not switch the server either, although "Custom" is already selected
  // in the list.
  EXPECT_EQ(prefs.ServerType.Get(), int(ServerType::Release)) << "only numbers count, unless he insists";
  EXPECT_TRUE(screens.GetPanel(PanelType::PopUpNotificationPanel)->IsOpen());
  change("127.0.0.1");
  EXPECT_EQ(prefs.ServerType.Get(), int(ServerType::Custom));
  // An address without a scheme gets https in front of it.
  EXPECT_EQ(prefs.CustomServerUrl.Get(), "https://127.0.0.1");
}

TEST_F(SettingsTest, TheNeedleAppearsWithItsSwitch) {
  Game.Enter();
  Game.Run();
  // While the indicator is off its parts do not exist at all, rather than being hidden.
  EXPECT_FALSE(Engine::FindByPath("PlayerHUDPanel/FPSDisplay/Back"));
  Settings.SetFPSIndicator(true);
  // 200 steps are 10 s, time for the needle to settle.
  Game.Run(200);  // 20 pictures a second
  const Engine::ObjectRef needle = Engine::FindPart(Engine::FindByPath("PlayerHUDPanel/FPSDisplay"), "Arrow");
  ASSERT_TRUE(needle->IsActiveInTree());
  // The needle reaches 116 at 30 pictures a second, so 20 a second put it at 116 * 20 / 30, about
  // 77.3.
  EXPECT_NEAR(Engine::RectNode::Of(*needle).AnchoredPosition().x, 116 * 20 / 30.0f, 1);
}

// Offers three looks for blocks, each of which comes when the test says so.
class Looks final : public IAssetBundleManager {
 public:
  // Passes on the signal of the real manager, because listeners in the game subscribe to this
  // object and would otherwise not hear of the bundles it loads.
  explicit Looks(IServiceLocator& container) : _others(container) {
    _finished = _others.BundleLoadingFinished.Subscribe(
        [this](const BundleRequest& bundle, bool success) { BundleLoadingFinished.Raise(bundle, success); });
  }
  // The last request for a look. Static because the game makes the manager, and the test has to
  // reach the request without it.
  static inline BundleRequest Asked;

  // A look is merely noted here and not loaded. It counts as pending until the test raises
  // BundleLoadingFinished with the same request. Other bundles go to the real manager.
  void LoadBundle(BundleRequest bundle) override {
    bundle->AssetBundleType == AssetBundleType::BlockTextures ? void(Asked = bundle) : _others.LoadBundle(bundle);
  }
  bool IsBundleLoaded(const AssetBundleVariantType& bundle) const override { return _others.IsBundleLoaded(bundle); }
  // Makes the look on the spot from the variant's name: "a" gives a set with the id "a" and the
  // name "Look of a".
  Engine::AssetPtr GetAsset(const AssetBundleVariantType& bundle, std::string_view name, bool load) override {
    if (bundle.AssetBundleType != AssetBundleType::BlockTextures) return _others.GetAsset(bundle, name, load);
    return {std::string(name),
            Engine::Template::FromXml("Look", "<Object><Component type=\"BlockTextureSet\" Id=\"" + bundle.Variant +
                                                  "\" Name=\"Look of " + bundle.Variant + "\"/></Object>")};
  }
  bool GetAssetWithSubAssetsFromBundle(const AssetBundleVariantType& bundle, std::string_view name,
                                       bool load) override {
    return _others.GetAssetWithSubAssetsFromBundle(bundle, name, load);
  }
  Engine::Routine GetAssetFromBundleAsync(BundleRequest bundle, std::string name, Assets found, bool load,
                                          bool withSubAssets) override {
    return _others.GetAssetFromBundleAsync(bundle, name, found, load, withSubAssets);
  }
  void UnloadAllAssets(AssetBundleType type) override { _others.UnloadAllAssets(type); }
  std::vector<std::string> GetVariants(AssetBundleType type) const override {
    return type == AssetBundleType::BlockTextures ? std::vector<std::string>{"a", "b", "c"} : _others.GetVariants(type);
  }

 private:
  AssetBundleManager _others;
  // Declared after the real manager and so destroyed before it, while the signal it listens to
  // still exists.
  Engine::Subscription _finished;
};

TEST(BlocksTexturesSelector, GoesThroughTheLooksAndBack) {
  GameOptions options;
  options.Services.Replace("AssetBundleManager", Service<Looks>(&IServiceLocator::Services::AssetBundleManager));
  TestGame game(options);
  game.Enter();
  const auto panel = Engine::FindByPath("PlayerHUDPanel/BlockTextures")->Find<BlocksTexturesSelectorPanel>();
  // One press and what has to follow: the look that is asked for, whether it arrives, the look
  // shown at the end and the entry selected in the list.
  struct Case {
    const char* Press;
    const char* Asked;  // the look that is loaded; null: none
    bool Comes;
    const char* Current;
    int Entry;
  };
  // The entries are 0 for the default and 1 to 3 for a, b and c; -1 means that nothing has been
  // chosen yet. Next goes from c to a and leaves out the default. Switch returns to what was shown
  // before: after c and then a it brings c, after Default and c it brings the default, and at the
  // start it has nowhere to go. In the third row the look fails to arrive, so b stays, and the
  // next press asks for c again.
  const Case cases[] = {{"Switch", nullptr, false, "0", -1}, {"Previous", "b", true, "b", 2},
                        {"Next", "c", false, "b", 2},        {"Next", "c", true, "c", 3},
                        {"Next", "a", true, "a", 1},         {"Switch", "c", true, "c", 3},
                        {"Default", nullptr, false, "0", 0}, {"Switch", "c", true, "c", 3},
                        {"Switch", nullptr, false, "0", 0},  {"Next", "a", true, "a", 1}};
  for (const Case& c : cases) {
    SCOPED_TRACE(std::string(c.Press) + " to " + c.Current);
    // Clears the request of the row before, so that a press which asks for nothing is seen as
    // such.
    Looks::Asked = nullptr;
    Engine::FindPart(Engine::ObjectRef(&panel->Object()), c.Press)->Find<Engine::Button>()->Press();
    ASSERT_EQ(Looks::Asked ? Looks::Asked->Variant : "", c.Asked ? c.Asked : "");
    if (const BundleRequest asked = Looks::Asked) {
      // A second wish while the first is pending has to be ignored, or two looks could arrive in
      // any order.
      panel->ShowNext();
      EXPECT_EQ(Looks::Asked, asked) << "one at a time";
      game.Locator().AssetBundleManager()->BundleLoadingFinished.Raise(asked, c.Comes);
    }
    const auto& look = game.Locator().WorldObjects()->BlockTextureMaterialsCurrent();
    // No look at all is written as "0", the same as in the table.
    EXPECT_EQ(look ? look->Id : "0", c.Current);
    EXPECT_EQ(panel->Variants()->Selected(), c.Entry);
  }
  EXPECT_EQ(panel->Variants()->Entries()[1], "Look of a");
  // The request is static and would otherwise outlive the game that made it.
  Looks::Asked = nullptr;
}

TEST(BlocksTexturesSelector, TheGameBringsWinter) {
  TestGame game;
  game.Enter();
  const WorldObjects& objects = *game.Locator().WorldObjects();
  const Engine::TexturePtr own = objects.BlockTextureMaterialsDefault()->BlockTexture;
  const auto panel = Engine::FindByPath("PlayerHUDPanel/BlockTextures")->Find<BlocksTexturesSelectorPanel>();
  // Before a look is loaded just its variant is known, hence the small letter. Its own name,
  // "Winter", replaces it once the bundle is there.
  ASSERT_EQ(panel->Variants()->Entries(), (std::vector<std::string>{"Default", "winter"}));
  panel->ShowNext();
  // Here the real manager loads the bundle, which takes an unknown number of steps.
  game.RunUntil([&] { return objects.BlockTextureMaterialsCurrent()->Id == "winter"; });
  EXPECT_EQ(panel->Variants()->Entries(), (std::vector<std::string>{"Default", "Winter"}));
  const Engine::TexturePtr winter = objects.BlockTextureMaterialsCurrent()->BlockTexture;
  EXPECT_NE(winter, own);
  EXPECT_EQ(winter->Width(), own->Width());
  panel->ResetToDefault();
  // The default comes back without loading and without a step of the game, and it is the very
  // texture from the start, not a copy.
  EXPECT_EQ(objects.BlockTextureMaterialsCurrent()->BlockTexture, own);
}

}  // namespace
}  // namespace Qel::Quarvo
