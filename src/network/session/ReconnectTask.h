// Looks at the connection to the relay once a second, for two minutes: starts it, and ends attempts that take too long,
// until this player is in his room again. The shared game goes on meanwhile. Main thread.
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
  bool TryNextStep();  // false: connected, or the shared game has ended

  Peer2PeerManager& Manager;

 private:
  static constexpr int STEP = 1000;               // ms
  static constexpr int LONGEST_ATTEMPT = 14'000;  // ms; a slow line needs time, and the link itself gives up after 15 s

  // Both are done in the next frame, unless the task is ended before.
  void StartTesselNetwork();
  void StopTesselNetwork();
  void Queue(void (ReconnectTaskBase::*act)(), bool& isWaiting, const char* done);
  void Restart();
  void Shutdown();

  int _timeout = 0, _attempt = 0;                             // ms that are left; ms since the last start
  bool _isLumvexStarting = false, _isLumvexStopping = false;  // it was queued, and has not been done yet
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
