/*
 * Brings up the remote parts in a fixed order and applies the remote camera setting. The
 * constructor starts one routine, which starts the port, waits for its result, then starts
 * analytics, and only after that lets messages and links subscribe. A configuration that is
 * fetched later raises ConfigsReceived, which leads back to ApplyConfig.
 */
#include "services/remote/RemoteServices.h"

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/platform/Device.h"
#include "engine/platform/ports/IAnalytics.h"
#include "engine/platform/ports/IRemoteConfig.h"
#include "engine/platform/ports/SystemPorts.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/IServiceLocator.h"
#include "shell/RemoteKeys.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

Engine::IRemoteConfig& Port() { return *Engine::Application::Current().Ports().RemoteConfig; }

}  // namespace

// --- The remote configuration

bool RemoteConfig::TryGetConfig(const std::string& key, std::string& value) const {
  // The value is overwritten even when the result is false, with an empty text for an unknown key.
  // The result speaks of the configuration as a whole, not of this key, so callers must also check
  // for an empty value.
  value = Port().TryGet(key).value_or("");
  return _configsReceived;
}

void RemoteConfig::LoadConfig() {
  Port().Fetch([this, life = _life.Ref()](bool hasWorked) {
    // A failed fetch raises nothing. After a good one the flag is set before the event, so that
    // listeners can read values at once.
    if (life.IsOver() || !hasWorked) return;
    _configsReceived = true;
    ConfigsReceived.Raise();
  });
}

// --- Messages and links

void PushMessages::Init() {
  if (_tokens) return;
  _tokens = Port().TokenReceived.Subscribe([](const std::string&) {});
  _messages = Port().MessageReceived.Subscribe([](const std::string&) {});
}

void InviteLinks::Init() {
  // The held subscription shows that Init has run, so a repeated call does nothing.
  if (_links) return;
  _links = Port().LinkOpened.Subscribe([this](const std::string& link) {
    Core::DebugQel::Log("DL Received " + link);
    // A link that arrives before the menu is there is only logged.
    if (_container.MenuInjected()) LoadFromMainMenu(link);
  });
}

void InviteLinks::LoadFromMainMenu(const std::string& link) {
  Peer2PeerManager& peers = *_container.Network()->Peer2PeerManager();
  if (peers.Join(link)) peers.SetPeer2PeerGame(true);
}

std::string InviteLinks::GetMultiplayerLink(const std::string& gameId) const {
  const OnlineSettings& settings = _container.NetRoot()->Settings();
  // The game id is joined straight to InviteLink, so any separator must be part of that setting.
  return Port().ComposeLink(settings.InviteLink + gameId, settings.InviteDomain, Engine::Device::Info().PackageId);
}

// --- Start

RemoteServices::RemoteServices(IServiceLocator& container) : Links(container), _container(container) {
  const Engine::SystemPorts& ports = Engine::Application::Current().Ports();
  if (ports.RemoteConfig->IsAvailable() || ports.Analytics->IsAvailable())
    Engine::Application::Current().Routines().Start(Start(), _life.Ref());
}

Engine::Routine RemoteServices::Start() {
  co_await Engine::RealSeconds(1);
  if (Port().IsAvailable()) {
    // No value means that the port has not answered yet, an empty text that it has started, and
    // any other text is the reason why it failed.
    const auto fault = std::make_shared<std::optional<std::string>>();
    Port().Start([fault](const std::string& text) { *fault = text; });
    while (!*fault) co_await Engine::NextFrame();
    if (!(*fault)->empty()) {
      Core::DebugQel::LogError("The remote services cannot be used: " + **fault);
      co_return;
    }
  }
  co_await Engine::RealSeconds(1);
  _container.AnalyticsReporter()->Init();
  // Analytics alone is enough to get this far, but the parts below need the port.
  if (!Port().IsAvailable()) co_return;
  Config.Init();
  Messages.Init();
  Links.Init();
  // Config.Init has just set the flag, so this pass already uses the values that the port holds.
  ApplyConfig();
  _configs = Config.ConfigsReceived.Subscribe([this] { ApplyConfig(); });
}

// Applies the remote configuration. Empty values change nothing, nor does a value that the player has set himself.
void RemoteServices::ApplyConfig() {
  std::string camera;
  const bool hasChosen = PrefsManager::I().CameraType.HasKey();
  // "FPC" selects camera type 0, any other non-empty text type 1.
  if (!hasChosen && Config.TryGetConfig(RemoteKeys::CameraType, camera) && !camera.empty())
    _container.GameSettings()->SetCamType(camera == "FPC" ? 0 : 1);
}

}  // namespace Qel::Quarvo
