/*
 * Plays the opening of a lock over a plan and keeps the mark of which plan is new. Open() puts the
 * lock back to its resting look and starts a timer; the timer and the "Start" button both end in
 * Start(), which plays a shake and then a burst. The end of the animation is only reported: the
 * overlay counts as open until its listener calls Close().
 */
#include "ui/blueprints/UnlockOverlay.h"

#include "blueprints/model/Blueprint.h"
#include "engine/ui/Control.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUnlockProgress.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

constexpr float AUTO_START = 2, SHAKE = 0.8f, BURST = 0.4f;  // s
constexpr Engine::Vec3 TILT{0, 0, 24}, BURST_SIZE{1.8f};     // degrees, times its size

Engine::ObjectRef PartOf(Engine::SceneObject& overlay, const char* name) {
  return Engine::FindPart(Engine::ObjectRef(&overlay), name);
}

}  // namespace

// Plans are compared by Uid, so another object of the same plan counts too. Without a progress
// controller, or with nothing newly unlocked, the answer is false.
bool IsNewlyUnlocked(const IServiceLocator& container, const Blueprint& plan) {
  const IUnlockProgress* progress = container.BlueprintsProgressController();
  return progress && progress->NewUnlockedBlueprint && progress->NewUnlockedBlueprint->Uid() == plan.Uid();
}

void AcknowledgeUnlock(const IServiceLocator& container) {
  if (IUnlockProgress* progress = container.BlueprintsProgressController()) progress->NewUnlockedBlueprint = nullptr;
  PrefsManager::I().UnlockedNotifyRequired.Set(false);
}

void UnlockOverlay::OnCreate() {
  _press = PartOf(Object(), "Start")->Find<Engine::Control>()->Clicked.Subscribe([this] { Start(); });
  Object().SetActive(false);
}

void UnlockOverlay::OnDestroy() {
  _autoStart.Stop();
  _opening.Kill();
}

// While a picture moves below, the lock alone is drawn over it.
void UnlockOverlay::Open(OverlayModeType mode) {
  if (_isOpen) return;
  _isOpen = true;
  Object().SetActive(true);
  if (const Engine::ObjectRef veil = PartOf(Object(), "Veil")) veil->SetActive(mode == OverlayModeType::Objects);
  PartOf(Object(), "Start")->SetActive(true);
  const Engine::ObjectRef lock = PartOf(Object(), "Lock");
  // An earlier run leaves the lock at 1.8 times its size and transparent, or tilted if it was cut
  // short, so scale, rotation and alpha are all reset.
  lock->Pose.SetLocalScale(Engine::Vec3(1));
  lock->Pose.SetLocalRotation(Engine::Quat(1, 0, 0, 0));
  Engine::AlphaTo(lock, 1, 0);
  _autoStart = StartRoutine(StartLater());
}

void UnlockOverlay::Close() {
  if (!_isOpen) return;
  _isOpen = false;
  _autoStart.Stop();
  _opening.Kill();
  Object().SetActive(false);
}

Engine::Routine UnlockOverlay::StartLater() {
  co_await Engine::Seconds(AUTO_START);
  Start();
}

void UnlockOverlay::Start() {
  PartOf(Object(), "Start")->SetActive(false);
  // After a press the timer would still run out and play the opening a second time.
  _autoStart.Stop();
  const Engine::ObjectRef lock = PartOf(Object(), "Lock");
  _opening.Kill();
  _opening = Engine::Tween();
  _opening.Append(Engine::PunchRotation(lock, TILT, SHAKE));
  // The fade is joined to the growth, so both take the same 0.4 s after the shake of 0.8 s: the
  // event comes 1.2 s after Start(), or about 3.2 s after Open() if nobody presses.
  _opening.Append(Engine::ScaleTo(lock, BURST_SIZE, BURST)).Join(Engine::AlphaTo(lock, 0, BURST));
  _opening.SetOwner(lock).OnComplete([this] { AnimationCompleted.Raise(); });
}

}  // namespace Qel::Quarvo
