// The lock over a plan that has just been unlocked: it waits for a press, or for two seconds, then springs open and is
// gone. On an object with "Lock" and the button "Start", which is hidden while it is closed. Main thread.
#pragma once

#include "engine/anim/Tween.h"
#include "engine/base/Event.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

class Blueprint;
class IServiceLocator;

// Whether the building that was finished last has unlocked this plan. AcknowledgeUnlock ends that, once the player has
// seen it.
bool IsNewlyUnlocked(const IServiceLocator& container, const Blueprint& plan);
void AcknowledgeUnlock(const IServiceLocator& container);

class UnlockOverlay final : public Engine::Component {
 public:
  enum class OverlayModeType { Objects, Clips };  // what the lock lies over: a still picture, or a moving one

  Engine::Event<> AnimationCompleted;  // raised once for each animation that ends; never after Close()

  bool IsOpen() const { return _isOpen; }
  void Open(OverlayModeType mode);
  void Close();

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  Engine::Routine StartLater();
  void Start();

  Engine::RunRef _autoStart;
  Engine::Tween _opening;
  Engine::Subscription _press;
  bool _isOpen = false;
};

}  // namespace Qel::Quarvo
