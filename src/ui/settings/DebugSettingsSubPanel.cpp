/*
 * Puts text fields, switches and buttons over live values of the engine and the game, and changes
 * the server that the game talks to. OnCreate wires the rows once; Open then refreshes the fields
 * through _showFields and hides rows that do not fit the menu or the world. A change of server
 * goes from ChangeServer to TrySetNewHostIP, which updates the resolver first, then the REST
 * client, then the stored preferences.
 */
#include "ui/settings/DebugSettingsSubPanel.h"

#include <arpa/inet.h>
#include <netinet/in.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/base/Numbers.h"
#include "engine/frame/Time.h"
#include "engine/platform/Screen.h"
#include "input/body/PlayerMob.h"
#include "persistence/SaveManager.h"
#include "render/chunklets/WorldCuller.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/settings/BuildSettings.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "world/Chunk.h"
#include "world/World.h"

namespace Qel::Quarvo {

namespace {

// Settings hold distances with these columns, the page shows them without: a stored 12 appears as
// 8, and a typed 8 is stored as 12.
constexpr int UNSEEN_COLUMNS = 4;  // columns at the edges, which shown distances leave out
// The distance limits apply to stored values. A typed 50 becomes 54 and is clamped to 41, which is
// 37 on the page.
constexpr int LEAST_DISTANCE = 3, GREATEST_DISTANCE = 41, LEAST_RATE = 5, GREATEST_RATE = 120;
constexpr float SLOWEST_RUN = 1, FASTEST_RUN = 10;

std::string OneDecimal(float value) {
  // snprintf cuts off what does not fit; the fastest run, "10.0", needs five bytes with its
  // closing zero.
  char text[16];
  std::snprintf(text, sizeof text, "%.1f", double(value));
  return text;
}

}  // namespace

// --- Fields

void DebugSettingsSubPanel::AddField(const char* row, std::function<std::string()> get,
                                     std::function<void(const std::string&)> set) {
  FieldRef field;
  Bind(std::string(row) + "/Input", field);
  // Holds its own copies of the field handle and of `get`, because it is used long after this
  // method: from _showFields at each opening, and from the handler below after each edit.
  const auto show = [field, get = std::move(get)] { field->SetSilently(get()); };
  _showFields.push_back(show);
  WhileThere(field->EditEnded.Subscribe([show, set = std::move(set)](const std::string& text) {
    set(text);
    // Runs whether or not `set` took the text, so a refused or clamped entry gives way to the
    // value in force.
    show();
  }));
}

void DebugSettingsSubPanel::AddNumber(const char* row, std::function<int()> get, std::function<void(int)> set) {
  AddField(
      row, [get = std::move(get)] { return std::to_string(get()); },
      [set = std::move(set)](const std::string& text) {
        // Other text leaves the value alone, and AddField then puts the old number back into the
        // field.
        if (const auto value = Engine::ReadNumber<int>(text)) set(*value);
      });
}

void DebugSettingsSubPanel::AddTuning(const char* row, SettingsType settings, std::function<int()> get) {
  FieldRef field;
  Bind(std::string(row) + "/Input", field);
  // Swaps a typed minus sign for a space, as these chances and sizes are not meant to be negative.
  field->Validator = [](const std::string&, int, char32_t letter) { return letter == '-' ? U' ' : letter; };
  _showFields.push_back([field, get = std::move(get)] { field->SetSilently(std::to_string(get())); });
  // Unlike AddField, this does not read the value back after an edit; the field is refreshed when
  // _showFields runs next.
  WhileThere(field->EditEnded.Subscribe([this, settings](const std::string& text) { OnEndEdit(settings, text); }));
}

void DebugSettingsSubPanel::OnEndEdit(SettingsType settings, const std::string& text) {
  const auto value = Engine::ReadNumber<int>(text);
  if (!value) return;
  IGameSettings& all = *_container.GameSettings();
  switch (settings) {
    case SettingsType::SpawnAnimalOnGenChance:
      return all.SetSpawnAnimalOnGen(*value);
    case SettingsType::SpawnAnimalOnGenChanceNether:
      return all.SetSpawnAnimalOnGenNether(*value);
    case SettingsType::MaxBlueprintSizeY:
      return all.SetMaxBlueprintSizeY(*value);
    case SettingsType::MaxBlueprintSizeXZ:
      return all.SetMaxBlueprintSizeXZ(*value);
  }
  // Reached only by a SettingsType that has no case above, so a new tuning value needs a case here
  // besides its AddTuning call.
  throw std::out_of_range("settings");
}

void DebugSettingsSubPanel::OnCreate() {
  AddFields();
  AddSwitches();
  Bind("Servers", _serversDropdown);
  Bind("Address/Input", _serverIP);
  std::vector<std::string> names;
  // OnServerChosen casts the entry's index straight to ServerType, so the values must run from 0
  // without gaps in the order that ValuesOf gives.
  for (const ServerType type : KitloCore::ValuesOf<ServerType>()) names.push_back(ToString(type));
  _serversDropdown->SetEntries(names);
  WhileThere(_serversDropdown->Changed.Subscribe([this](int entry) { OnServerChosen(entry); }));
  OnClick("ChangeServer", [this] { ChangeServer(); });
  AddWorldDownloader();
  AddTools();
}

void DebugSettingsSubPanel::AddWorldDownloader() {
  const std::string& share = _container.NetRoot()->Settings().WebShare;
  // Decided once, when the page is made: without a share the rows for copying a world stay hidden,
  // as Open does not ask again.
  for (const char* row : {"WorldFolder", "ShareNumber", "CopyWorld", "CopyState"}) SetShown(row, !share.empty());
  FieldRef folder, number;
  Bind("WorldFolder/Input", folder);
  Bind("ShareNumber/Input", number);
  _worldDownloader.Tell = [this](const std::string& text) { SetPlainText("CopyState", text); };
  // The handler keeps its own copy of the share's text, but reads the two fields at the moment of
  // the click.
  OnClick("CopyWorld", [this, share, folder, number] { _worldDownloader.Load(share, number->Text(), folder->Text()); });
}

void DebugSettingsSubPanel::AddFields() {
  IGameSettings& settings = *_container.GameSettings();
  Core::IThreadProcessor& jobs = Core::ThreadProcessor::Instance();
  AddNumber(
      "MinRenderDistance", [&] { return settings.MinRenderDistance() - UNSEEN_COLUMNS; },
      [&](int n) {
        // The two distances bound each other. With a stored maximum of 20, a typed 30 becomes 34
        // and is cut to 20, shown as 16. std::clamp needs its lower bound to be no greater than
        // the upper one, so MaxWorldSize must be at least LEAST_DISTANCE here.
        settings.SetMinRenderDistance(std::clamp(n + UNSEEN_COLUMNS, LEAST_DISTANCE, settings.MaxWorldSize()));
      });
  AddNumber(
      "MaxRenderDistance", [&] { return settings.MaxWorldSize() - UNSEEN_COLUMNS; },
      [&](int n) {
        // The lower bound is the present minimum, so the maximum cannot be typed below it; that
        // minimum must not exceed GREATEST_DISTANCE.
        settings.SetMaxWorldSize(std::clamp(n + UNSEEN_COLUMNS, settings.MinRenderDistance(), GREATEST_DISTANCE));
      });
  AddNumber("TargetRate", Engine::Time::TargetRate,
            [](int n) { Engine::Time::SetTargetRate(std::clamp(n, LEAST_RATE, GREATEST_RATE)); });
  AddNumber(
      "MainThreadTime", [&] { return jobs.MainThreadTasksTimeBudget(); },
      [&](int n) { jobs.SetMainThreadTasksTimeBudget(n); });
  // Looks the player up at each call instead of keeping a pointer, since there may be none. The
  // field is then empty and an edit is dropped.
  const auto player = [this]() -> PlayerMob* {
    IPlayerController* own = _container.Network()->PlayerManager().GetLocalPlayer();
    return own ? own->PlayerMob() : nullptr;
  };
  AddField(
      "RunSpeed", [player] { return player() ? OneDecimal(player()->RunSpeedUp()) : ""; },
      [player](const std::string& text) {
        const auto factor = Engine::ReadNumber<float>(text);
        if (factor && player()) player()->SetRunSpeedUp(std::clamp(*factor, SLOWEST_RUN, FASTEST_RUN));
      });
  AddTuning("SpawnChance", SettingsType::SpawnAnimalOnGenChance, [&] { return settings.SpawnAnimalOnGen(); });
  AddTuning("SpawnChanceNether", SettingsType::SpawnAnimalOnGenChanceNether,
            [&] { return settings.SpawnAnimalOnGenNether(); });
  AddTuning("BlueprintHeight", SettingsType::MaxBlueprintSizeY, [&] { return settings.MaxBlueprintSizeY(); });
  AddTuning("BlueprintWidth", SettingsType::MaxBlueprintSizeXZ, [&] { return settings.MaxBlueprintSizeXZ(); });
}

void DebugSettingsSubPanel::AddSwitches() {
  IGameSettings& settings = *_container.GameSettings();
  // Ties a switch directly to a bool by reference. The flags passed below are static members, so
  // they outlive the page.
  const auto follow = [this](const char* row, bool& value) {
    AddSwitch(
        row, [&value] { return value; }, [&value](bool on) { value = on; });
  };
  follow("SaveColumns", SaveManager::ChunkSerializationEnabled);
  follow("SaveByTheClock", World::WorldSerializationEnabled);
  follow("PartialColumns", Chunk::ShowPartiallyGeneratedChunks);
  AddSwitch(
      "VerticalSync", [] { return Engine::Screen::VSync() != 0; }, [](bool on) { Engine::Screen::SetVSync(on); });
  AddSwitch(
      "AlwaysNight",
      [&] {
        // GameData is read only once a game is injected. In a world of lasting day the switch
        // shows off, while the stored setting stays as it is.
        const bool isAlwaysDay = _container.GameInjected() && _container.GameData()->WorldData.AlwaysDay;
        return !isAlwaysDay && settings.AlwaysNight();
      },
      [&](bool on) { settings.SetAlwaysNight(on); });
  AddSwitch(
      "Cinema", [&] { return settings.CinematographicCameraMode(); },
      [&](bool on) { settings.SetCinematographicCameraMode(on); });
  AddSwitch(
      "Culling", [this] { return _container.WorldCuller() && _container.WorldCuller()->CullingIsOn(); },
      [this](bool on) {
        // There may be no culler; the switch then reads as off and a change has no effect.
        if (_container.WorldCuller()) _container.WorldCuller()->SetCullingIsOn(on);
      });
  BoolPrefComponent& looks = PrefsManager::I().BlocksTexturePanelIsActive;
  AddSwitch(
      "BlockTextures", [&looks] { return looks.Get(); }, [&looks](bool on) { looks.Set(on); });
  AddSwitch(
      "Profiler", [&] { return settings.DebugProfiler(); }, [&](bool on) { settings.SetDebugProfiler(on); });
  AddSwitch(
      "CreativeInventory", [&] { return settings.CreativeInventoryInSurvival(); },
      [&](bool on) { settings.SetCreativeInventoryInSurvival(on); });
}

void DebugSettingsSubPanel::Open(PanelParams options) {
  SettingsSubPanel::Open(std::move(options));
  SetPlainText("Version", BuildSettings::Instance().FormattedVersion());
  // Values can change elsewhere while the page is closed, so the fields read them anew.
  for (const auto& show : _showFields) show();
  if (!_container.GameInjected() && !_container.MenuInjected())
    Core::DebugQel::LogError("GAME NOT INJECTED. FIX IT PLEASE");
  for (const char* row : {"RunSpeed", "Culling", "PartialColumns", "Profiler", "CreativeInventory", "BlockTextures"})
    SetShown(row, _container.GameInjected());
  ShowServer();
  ShowTools();
}

// --- The server

void DebugSettingsSubPanel::ShowServer() {
  const IHostResolver* hosts = _container.NetRoot()->HostResolver();
  // The server can be changed only from the menu, and only if there is a resolver to tell.
  for (const char* row : {"Servers", "Address", "ChangeServer"}) SetShown(row, hosts && _container.MenuInjected());
  if (!hosts) return;
  _serversDropdown->SetSilently(int(hosts->ServerType()));
  _serverIP->SetSilently(hosts->CustomServerUrl());
  // Sets _serverType back to the server in force, which drops a choice that was made in the list
  // but never applied, and unlocks the address for Custom only.
  OnServerChosen(int(hosts->ServerType()));
}

void DebugSettingsSubPanel::OnServerChosen(int entry) {
  // Only notes the choice; nothing switches before ChangeServer.
  _serverType = ServerType(entry);
  _serverIP->SetInteractable(_serverType == ServerType::Custom);
}

void DebugSettingsSubPanel::ChangeServer() {
  const IHostResolver& hosts = *_container.NetRoot()->HostResolver();
  const std::string address = _serverIP->Text();
  const bool isCustom = _serverType == ServerType::Custom;
  // Stops if the choice is already in force. The address counts for Custom alone, as the other
  // types do not use it.
  if (_serverType == hosts.ServerType() && (!isCustom || address == hosts.CustomServerUrl())) return;
  // Only a Custom address is checked. A host name or a full URL fails the check and leads to the
  // notice, whose click applies the text unchecked.
  if (TrySetNewHostIP(address, isCustom)) return;
  PopUpNotificationPanelOptions notice;
  notice.Text = "IP is NOT valid! Click me to set it anyway!";
  // The notice can outlast the page, so the handler holds the root object and does nothing once
  // that is gone. The address is the one typed before the notice appeared.
  notice.ClickAction = [this, self = Root(), address] {
    if (self) TrySetNewHostIP(address, false);
  };
  UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
}

bool DebugSettingsSubPanel::CheckIPValid(const std::string& strIP) {
  // Room for either family: IPv4 fills four of the sixteen bytes. Only the verdict of inet_pton
  // counts, and it refuses names, ports and schemes.
  in6_addr address;
  return inet_pton(AF_INET, strIP.c_str(), &address) == 1 || inet_pton(AF_INET6, strIP.c_str(), &address) == 1;
}

bool DebugSettingsSubPanel::TrySetNewHostIP(const std::string& newIp, bool validate) {
  // Comes before the first change, so a refusal leaves the old server fully in place.
  if (validate && !CheckIPValid(newIp)) return false;
  IHostResolver& hosts = *_container.NetRoot()->HostResolver();
  if (_serverType == ServerType::Custom) {
    const bool hasScheme = newIp.find("://") != std::string::npos;
    // More than one colon without a scheme is taken for a bare IPv6 address. A URL needs that in
    // brackets, or its colons would be confused with the one before a port. A single colon, as in
    // name:8080, counts as a port, and text that already begins with a bracket is not wrapped
    // again.
    const bool isIPv6 = !hasScheme && std::ranges::count(newIp, ':') > 1 && !newIp.starts_with('[');
    hosts.SetCustomServerUrl(hasScheme ? newIp : isIPv6 ? "https://[" + newIp + "]" : "https://" + newIp);
  }
  hosts.SetServerType(_serverType);
  Core::DebugQel::Log("Balancer Web API Uri = " + hosts.IP());
  // Must follow the changes to the resolver, so that the client starts with the new server;
  // answers cached from the old one must not serve for it.
  _container.RestApiClient()->Init();
  _container.RestApiClient()->InvalidateCache();
  PrefsManager& prefs = PrefsManager::I();
  prefs.ServerType.Set(int(_serverType));
  // Stores the address as the resolver gives it, scheme included. Other types leave the stored
  // address untouched, so it is still there on a return to Custom.
  if (_serverType == ServerType::Custom) prefs.CustomServerUrl.Set(hosts.CustomServerUrl());
  return true;
}

}  // namespace Qel::Quarvo
