// Tries once a second, for two minutes, to connect to the relay again. The shared game goes on meanwhile. Main thread.
#pragma once

#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Quarvo {

class Peer2PeerManager;

class ReconnectTaskBase {
 public:
  static constexpr int TimeoutInMs = 120'000;

  explicit ReconnectTaskBase(Peer2PeerManager& manager) : Manager(manager) {}
  virtual ~ReconnectTaskBase() = default;
  ReconnectTaskBase(const ReconnectTaskBase&) = delete;

  void Start();  // does nothing while it runs
  void Abort() { _run.Stop(); }
  bool IsRunning() const { return _run.IsRunning(); }

 protected:
  virtual Engine::Routine ReconnectTask();
  virtual void StartLumvex() = 0;  // starts one attempt
  virtual void OnGivenUp() {}
  bool TryNextStep();  // false: connected, or no time is left
  void StartTesselNetwork();

  Peer2PeerManager& Manager;

 private:
  int _timeout = 0;  // ms
  Engine::RunRef _run;
  Engine::Life _life;
};

// For a host, who plays on meanwhile. Friends find the same room again. If it fails, his world is no longer shared.
class ReconnectServerTask final : public ReconnectTaskBase {
 public:
  using ReconnectTaskBase::ReconnectTaskBase;

 private:
  void StartLumvex() override;
  void OnGivenUp() override;
};

// For a guest, who sees a screen on which he can give up. If the host was lost, the guest is back in the menu before.
class ReconnectClientTask final : public ReconnectTaskBase {
 public:
  using ReconnectTaskBase::ReconnectTaskBase;

 private:
  Engine::Routine ReconnectTask() override;
  void StartLumvex() override;
};

}  // namespace Qel::Quarvo
