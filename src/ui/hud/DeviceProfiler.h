// Figures for developers over the world: where the player stands, how long the server of a
// round takes to answer, and the memory in use. Main thread.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/net/ServerPing.h"

namespace Qel::Quarvo {

class IPlayerController;

class DeviceProfiler : public Engine::Component {
 public:
  void Show(const IPlayerController& player);
  void Hide();

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }
  void OnLateUpdate() override;

 private:
  void OnDebugProfilerChanged(bool active);
  void OnWorldBuilded();  // the player is there
  void OnPlayerConnected(int64_t userId, const std::string& nickname, KitloCore::Team team);
  void PingServer();

  const IPlayerController* _player = nullptr;
  std::unique_ptr<KitloCore::ServerPing> _ping;  // only in worlds on a server
  Core::Subscriptions _subscriptions, _server;
};

}  // namespace Qel::Quarvo
