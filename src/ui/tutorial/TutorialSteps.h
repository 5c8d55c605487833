// A course for new players is a tree of steps, made by the template UI/Tutorial. A step waits for one thing: a tap on
// controls, two quick ones, a look around. A stage runs the steps right below it, one after the other. Main thread.
//
// Fingers press the controls that a step points at. With keys or a pad, whose player does not see all of them, the
// action that does the same ends it too. What is reached already is done at once.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/input/Input.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "shell/ports/PanelType.h"
#include "ui/hud/TutorialArrowIcon.h"

namespace Qel::Quarvo {

class TutorialCard;
class TutorialPointerHandler;

class TutorialStepBase : public Engine::Component {
 public:
  float WaitAfterFinish = 1;              // s until the next step
  std::string Text;                       // of its card: the name of a UIElement
  std::vector<Engine::ActionId> Actions;  // that end it; their keys stand on the card
  bool HasNext = false;                   // the card has a button that leads on
  bool HasSkip = true;                    // and one that ends all lessons
  Engine::Event<TutorialStepBase&> Started, Finished;

  bool IsFinished() const { return _isFinished; }
  virtual void Begin();
  virtual void Finish(bool notifyFinish, bool isSkipped);
  void StartOver();
  void ResetAfterSecs(float afterSecs, std::function<bool()> condition = {});

  // Lets an object swell and shrink around its present size.
  void StartResizeAnim(const Engine::ObjectRef& object, float animSpd, float animAmp);
  void StopResizeAnim(const Engine::ObjectRef& object);

  virtual PanelType Screen() const { return PanelType::PlayerHUDPanel; }  // the screen in which the step is done
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  TutorialCard* Card() const;
  bool IsCovered() const;  // another screen covers the step, which waits
  bool HasActed() const;   // one of its actions has begun

 private:
  struct Pulse {
    Engine::ObjectRef Object;
    Engine::RunRef Run;
    Engine::Vec3 Scale;
  };
  Engine::Routine StartLater(float seconds, std::function<bool()> condition);

  std::vector<Pulse> _pulses;
  double _beginTime = 0;
  bool _isFinished = false;
};

class TutorialStageBase : public TutorialStepBase {
 public:
  using Step = Engine::Ref<TutorialStepBase>;

  bool StageInProcess() const { return _current >= 0 && _current < int(_steps.size()); }
  TutorialStepBase* CurrentStep() const { return At(_current); }
  TutorialStepBase* PreviousStep() const { return At(_current - 1); }
  TutorialStepBase* NextStep() const { return At(_current + 1); }

  void Begin() override;
  void Finish(bool notifyFinish, bool isSkipped) override;
  PanelType Screen() const override;

 protected:
  void OnCreate() override;
  virtual void OnStepStarted(TutorialStepBase&) {}
  virtual void OnStepFinished(TutorialStepBase& step);
  Step Find(std::string_view name) const;  // at any depth

  std::vector<Step> _steps;

 private:
  TutorialStepBase* At(int index) const;  // null while no step is under way
  void PerformNextStep();
  Engine::Routine BeginLater(float seconds);

  int _current = -1;
  Engine::RunRef _pause;
  std::vector<Engine::Subscription> _events;
};

class TutorialStepClick : public TutorialStepBase {
 public:
  enum class ClickType { Click, Down };

  const std::vector<Engine::Ref<Engine::Control>>& TargetSelectables() const { return _targets; }
  void AimAt(std::vector<Engine::Ref<Engine::Control>> targets);  // replaces the targets that the template names
  void SetInteractable(bool on);  // enables or disables the targets that the template names
  bool IsPointing() const;        // at a target that has to be pressed now
  void Begin() override;
  void Finish(bool notifyFinish, bool isSkipped) override;
  PanelType Screen() const override { return _screen; }
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  virtual void OnTargetPointerDown() { Finish(true, false); }  // also called for the action that does the same
  void OnUpdate() override;
  void OnDestroy() override { LetGo(); }  // what it has lifted belongs to other screens

 private:
  enum class Aim { None, Opened, Closed, On, Off };

  std::vector<Engine::Ref<Engine::Control>> FindTargets() const;
  void Unfold();
  void Point();  // shows the arrow or the mark for keys, and lifts the targets
  void LetGo();
  bool IsReached() const;

  std::vector<std::string> _names, _folds;  // names of the target controls, and of the switches that unfold them
  std::vector<Engine::Ref<Engine::Control>> _targets;
  PanelType _screen = PanelType::PlayerHUDPanel;
  ClickType _clickType = ClickType::Click;
  ArrowCursorDir _cursorDir = ArrowCursorDir::TopDown;
  Aim _aim = Aim::None;
  PanelType _aimScreen = PanelType::None;
  bool _isMarked = false, _wasCovered = false;
  bool _covers = false;                                        // covers all but the targets, while it points at them
  std::vector<Engine::Ref<TutorialPointerHandler>> _handlers;  // one on each target
  std::vector<Engine::Subscription> _presses;
  Engine::Subscription _device;
};

// A step that waits for two quick taps. The first tap only arms it.
class TutorialStepDoubleClick final : public TutorialStepClick {
 public:
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnTargetPointerDown() override;
  void OnUpdate() override;

 private:
  float _maxTimeBetweenClicks = 0.2f, _timeSinceLastClick = 0.4f;  // s
};

// A step that waits until the player looks around. All movements of the view are summed, so that slow ones count too.
class TutorialStepLook final : public TutorialStepBase {
 public:
  void Begin() override;
  void Finish(bool notifyFinish, bool isSkipped) override;
  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnUpdate() override;

 private:
  float _deltaSqr = 100;  // how far the finger has to move: pixels, squared
  ArrowCursorDir _cursorDir = ArrowCursorDir::TopDown;
  bool _hasArrow = false;
  Engine::Vec2 _moved{0};
  Engine::Subscription _drags;
};

}  // namespace Qel::Quarvo
