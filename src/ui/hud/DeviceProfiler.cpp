/*
 * Writes a few debugging figures into a label in each late update while a player is set. The
 * setting and the finished world both lead to OnDebugProfilerChanged, which calls Show or Hide.
 * Show also follows the players who connect, and each of them starts a new ping of the server.
 */
#include "ui/hud/DeviceProfiler.h"

#include "engine/platform/Device.h"
#include "engine/ui/Label.h"
#include "kitlo/enums/Enum.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/ServiceAnswers.h"
#include "shell/settings/IGameSettings.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void DeviceProfiler::OnCreate() {
  const IServiceLocator& services = *IServiceLocator::Instance;
  _subscriptions.Add<&DeviceProfiler::OnDebugProfilerChanged>(services.GameSettings()->OnDebugProfilerChange, this);
  // The event reports changes, so the present value is applied by hand.
  OnDebugProfilerChanged(services.GameSettings()->DebugProfiler());
  if (services.World()) _subscriptions.Add<&DeviceProfiler::OnWorldBuilded>(services.World()->WorldBuilded, this);
}

void DeviceProfiler::OnDebugProfilerChanged(bool active) {
  const IPlayerController* player = IServiceLocator::Instance->Network()->PlayerManager().GetLocalPlayer();
  // Without a local player nothing shows even if the setting is on; OnWorldBuilded tries again
  // later.
  active&& player ? Show(*player) : Hide();
}

void DeviceProfiler::OnWorldBuilded() {
  OnDebugProfilerChanged(IServiceLocator::Instance->GameSettings()->DebugProfiler());
}

void DeviceProfiler::Show(const IPlayerController& player) {
  // Drops the earlier subscription and ping, so that repeated calls do not add up.
  Hide();
  _player = &player;
  IMultiplayerMode* mode = IServiceLocator::Instance->Network()->MultiplayerManager();
  // The player is already set, so the other figures appear without a ping.
  if (!mode) return;
  _server.Add<&DeviceProfiler::OnPlayerConnected>(mode->PlayerConnected, this);
  PingServer();
}

void DeviceProfiler::OnPlayerConnected(int64_t, const std::string&, KitloCore::Team) { PingServer(); }

void DeviceProfiler::PingServer() {
  const IMultiplayerMode* mode = IServiceLocator::Instance->Network()->MultiplayerManager();
  const MultiplayerHostViewModel* server = mode ? mode->ServerGameData() : nullptr;
  // Without a host the earlier ping, if there is one, is kept.
  if (server && !server->Host.empty()) _ping = std::make_unique<KitloCore::ServerPing>(server->Host, server->Port);
}

void DeviceProfiler::Hide() {
  _server.Clear();
  _ping.reset();
  if (!std::exchange(_player, nullptr)) return;
  if (const auto text = Object().Find<Engine::Label>()) text->SetText("");
}

void DeviceProfiler::OnLateUpdate() {
  if (!_player) return;
  const Vector3i place = _player->CurrentPosWorld();
  const Chunk* chunk = IServiceLocator::Instance->World()->GetChunk(place);
  const Native::BiomeId biome = chunk ? chunk->BiomeId() : Native::BiomeId::Void;
  // Rounds down to a multiple of 16, below zero as well: 37 becomes 32 and -5 becomes -16.
  const Vector2i corner(place.x & ~15, place.z & ~15);
  const auto text = Object().Find<Engine::Label>();
  const int64_t bytes = Engine::Device::GivenOutBytes();
  std::string figures;
  const auto add = [&figures](bool isThere, const char* name, const std::string& value) {
    if (isThere) figures += name + value + " \n";
  };
  add(place != Vector3i(), "PlayerPos: ", place.ToString());
  add(biome != Native::BiomeId::Default, "Biome: ", KitloCore::ToString(biome));
  add(corner != Vector2i(), "Chunk: ", corner.ToString());
  // The value is built before add can refuse it, so the ping needs its own check there.
  add(_ping && _ping->Milliseconds() >= 0, "Ping: ", _ping ? std::to_string(_ping->Milliseconds()) + " ms" : "");
  // Shifting by 20 divides by 1048576 and drops the rest: 300000000 bytes show as 286 MB.
  add(bytes != 0, "RAM: ", std::to_string(bytes >> 20) + " MB");
  text->SetPlainText(figures);
}

}  // namespace Qel::Quarvo
