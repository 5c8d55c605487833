// Tries for two minutes to get back the line to the relay, once a second. Only the line begins anew: the shared game
// and its rules stay. Main thread.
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

  void Start();  // nothing while it runs
  void Abort() { _run.Stop(); }
  bool IsRunning() const { return _run.IsRunning(); }

 protected:
  virtual Engine::Routine ReconnectTask();
  virtual void StartLumvex() = 0;  // one more try
  virtual void OnGivenUp() {}
  bool TryNextStep();  // false: there is a line again, or no time left

  Peer2PeerManager& Manager;

 private:
  int _timeout = 0;  // ms
  Engine::RunRef _run;
  Engine::Life _life;
};

// A host plays on meanwhile, and his friends find the same room again. Without a relay his world is closed.
class ReconnectServerTask final : public ReconnectTaskBase {
 public:
  using ReconnectTaskBase::ReconnectTaskBase;

 private:
  void StartLumvex() override;
  void OnGivenUp() override;
};

// A guest waits, and can give up. With his host he loses the world anyway, and is in the menu before this comes to
// anything.
class ReconnectClientTask final : public ReconnectTaskBase {
 public:
  using ReconnectTaskBase::ReconnectTaskBase;

 private:
  Engine::Routine ReconnectTask() override;
  void StartLumvex() override;
};

}  // namespace Qel::Quarvo
