// Tries for two minutes to bring a player back into the room to which he has lost his line. Main thread.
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
  // Looks at the connection to the relay once a second: starts it, and ends attempts that take too long.
  virtual Engine::Routine ReconnectTask();
  virtual void StartLumvex() = 0;  // starts one attempt
  virtual void OnGivenUp() {}
  bool TryNextStep();  // false: connected, or the shared game has ended

  static constexpr int STEP = 1000;  // ms
  Peer2PeerManager& Manager;

 private:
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

// For a guest, who is in his menu then. He joins the same room again and again, and sees a screen on which he can give
// up.
class ReconnectClientTask final : public ReconnectTaskBase {
 public:
  using ReconnectTaskBase::ReconnectTaskBase;

 private:
  Engine::Routine ReconnectTask() override;
  Engine::Routine OfferToGiveUp();
  void StartLumvex() override;

  Engine::Life _offer;
};

}  // namespace Qel::Quarvo
