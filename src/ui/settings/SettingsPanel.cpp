/*
 * Holds the settings pages behind tabs and reports what the player changed. OnCreate pairs each
 * page with a toggle; a toggle's change then opens or closes its page and notes the page in the
 * options. Open takes a snapshot of the reported values, and Close compares it with the values of
 * that moment. The table REPORTED fixes which values these are and their order in both snapshots.
 */
#include "ui/settings/SettingsPanel.h"

#include <algorithm>
#include <cmath>

#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "ui/settings/ControlSettingsSubPanel.h"
#include "ui/settings/DebugSettingsSubPanel.h"
#include "ui/settings/GameSettingsSubPanel.h"
#include "ui/settings/GraphicsSettingsSubPanel.h"
#include "ui/settings/NetworkSettingsSubPanel.h"

namespace Qel::Quarvo {

void SettingsPanel::OnCreate() {
  // The order counts: SwitchTab and the getters below find pages by place, from 0 for the game to
  // 3 for the network. The developer's page comes last, so the others keep their places with or
  // without it.
  AddGroup("GameTab", std::make_unique<GameSettingsSubPanel>(_container));
  AddGroup("ControlsTab", std::make_unique<ControlSettingsSubPanel>(_container));
  AddGroup("GraphicsTab", std::make_unique<GraphicsSettingsSubPanel>(_container));
  AddGroup("NetworkTab", std::make_unique<NetworkSettingsSubPanel>(_container));
  if (Developer::IsOn) AddGroup("DeveloperTab", std::make_unique<DebugSettingsSubPanel>(_container));
  SetShown("DeveloperTab", Developer::IsOn);
}

void SettingsPanel::AddGroup(const char* tab, std::unique_ptr<Quarvo::Panel> page) {
  Engine::ObjectRef pages;
  Bind("Pages", pages);
  page->Create(pages);
  SettingsGroup& group = _settingsGroup.emplace_back();
  group.Panel = std::move(page);
  Bind(tab, group.Toggle);
  // The handler keeps the place and not a reference, because the vector may move its groups when
  // the next one is added.
  WhileThere(
      group.Toggle->Changed.Subscribe([this, place = _settingsGroup.size() - 1](bool on) { OnTabChanged(place, on); }));
}

void SettingsPanel::OnTabChanged(size_t place, bool on) {
  const SettingsGroup& group = _settingsGroup[place];
  // The tab that is on cannot be pressed, so the player cannot switch it off and be left without a
  // page.
  group.Toggle->SetInteractable(!on);
  if (!on) return group.Panel->Close(false);
  group.Panel->Open(nullptr);
  // Written into the options that Open was given, so whoever shows the panel with the same object
  // again returns to this page.
  _options->PanelType = group.Panel->Type();
}

void SettingsPanel::Open(PanelParams options) {
  _options = As<SettingsPanelOptions>(options);
  // Options that are missing or of another kind give way to defaults, since OnTabChanged writes to
  // _options.
  if (!_options) _options = std::make_shared<SettingsPanelOptions>();
  Panel::Open(std::move(options));
  for (size_t i = 0; i < _settingsGroup.size(); ++i) {
    if (_settingsGroup[i].Panel->Type() != _options->PanelType) continue;
    // A toggle that is already on would report no change, so its page is opened by hand. Otherwise
    // switching it on leads to OnTabChanged through the subscription.
    if (_settingsGroup[i].Toggle->IsOn())
      OnTabChanged(i, true);
    else
      _settingsGroup[i].Toggle->SetOn(true);
  }
  _onOpenSettingsState = GetSettingsState();
}

void SettingsPanel::Close(bool bySystemButton) {
  // Without this, a second Close would send the same changes again.
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  for (const SettingsGroup& group : _settingsGroup) group.Panel->Close(bySystemButton);
  SendSettingsChanges();
}

void SettingsPanel::SwitchTab(int tabNumber) {
  // Places beyond the ends go to the nearest tab: with four pages, 7 selects place 3 and -1
  // selects place 0.
  _settingsGroup[size_t(std::clamp(tabNumber, 0, int(_settingsGroup.size()) - 1))].Toggle->SetOn(true);
}

// In this and the next three getters the cast throws std::bad_cast if the page at that place is of
// another class, so a new order in OnCreate must be followed here.
IPlayTestGameSettingsSubPanel& SettingsPanel::GetGameSettingsSubPanel() const {
  return dynamic_cast<GameSettingsSubPanel&>(Page(0));
}
IPlayTestControlsSettingsSubPanel& SettingsPanel::GetControlSettingsSubPanel() const {
  return dynamic_cast<ControlSettingsSubPanel&>(Page(1));
}
IPlayTestGraphicsSettingsSubPanel& SettingsPanel::GetGraphicsSettingsSubPanel() const {
  return dynamic_cast<GraphicsSettingsSubPanel&>(Page(2));
}
IPlayTestNetworkSettingsSubPanel& SettingsPanel::GeNetworkSettingsSubPanel() const {
  return dynamic_cast<NetworkSettingsSubPanel&>(Page(3));
}

// --- Statistics

namespace {

int Rounded(float value) { return int(std::nearbyint(value)); }

// One value for the statistics: what it is called, the section it is reported under, and how it is
// read as a whole number. Lambdas without captures fit the plain function pointer, which lets the
// table be constexpr.
struct Reported {
  const char *Name, *Section;
  int (*Read)(const IGameSettings&);
};
using S = const IGameSettings&;
constexpr Reported REPORTED[] = {
    {"Third person view", "Game", [](S s) { return s.CamType() + 1; }},
    {"Difficulty level", "Game", [](S s) { return int(s.Difficulty()); }},
    {"Gender", "Game", [](S s) { return s.Gender(); }},
    {"Volume", "Game", [](S s) { return Rounded(s.SoundVolume() * 100); }},
    {"MusicVolume", "Game", [](S s) { return Rounded(s.MusicVolume() * 100); }},
    {"Render Distance", "Graphics", [](S s) { return s.RenderDistance(); }},
    {"Field of view", "Graphics", [](S s) { return int(s.FieldOfView()); }},
    {"Quality", "Graphics", [](S s) { return int(s.Performance()); }},
    {"Brightness", "Graphics", [](S s) { return Rounded(s.Brightness() * 100); }},
    {"View bobbing", "Graphics", [](S s) { return int(s.Bobbing()); }},
    {"Show FPS", "Graphics", [](S s) { return int(s.FPSIndicator()); }},
    {"Breaking indicator", "Graphics", [](S s) { return int(s.BlockDestructionIndicator()); }},
    {"Inversion Y", "Controls", [](S s) { return int(s.InversionY()); }},
    {"Left Hand", "Controls", [](S s) { return int(s.LeftHand()); }},
    {"Auto Jump", "Controls", [](S s) { return int(s.AutoJump()); }},
    {"Use joystick", "Controls", [](S s) { return int(s.UseJoystick()); }},
    {"Item Durability", "Controls", [](S s) { return int(s.ItemDurability()); }},
    {"Size of Controls", "Controls", [](S s) { return Rounded(s.ControlsSize()); }},
};

}  // namespace

SettingsPanel::SettingsState SettingsPanel::GetSettingsState() const {
  SettingsState state{};
  // A row added to or taken from REPORTED must change the size of SettingsState too, or the build
  // stops here.
  static_assert(std::size(REPORTED) == std::tuple_size_v<SettingsState>);
  for (size_t i = 0; i < state.size(); ++i) state[i] = REPORTED[i].Read(*_container.GameSettings());
  return state;
}

void SettingsPanel::SendSettingsChanges() {
  // Only the two ends are compared. A volume moved from 0.5 to 0.8 is sent once, as 50 and 80; one
  // moved away and back is not sent.
  const SettingsState now = GetSettingsState();
  for (size_t i = 0; i < now.size(); ++i)
    if (now[i] != _onOpenSettingsState[i])
      _container.AnalyticsReporter()->SendSettingsChange(REPORTED[i].Name, _onOpenSettingsState[i], now[i],
                                                         REPORTED[i].Section);
}

}  // namespace Qel::Quarvo
