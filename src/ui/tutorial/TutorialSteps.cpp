/*
 * Drives a course in which a stage holds the index of the step under way and moves on when that
 * step raises Finished. Derived steps call the base Begin first and go on only if no listener of
 * Started has finished the step meanwhile. Their Finish works the other way round: it takes back
 * arrow, cover, handlers and subscriptions, then calls the base, which notifies the stage. Tap
 * steps check on each update whether their goal is reached or an action has begun, while the look
 * step adds up finger drags. Settings arrive as text through SetField, and each class passes names
 * it does not know to its base.
 */
#include "ui/tutorial/TutorialSteps.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Words.h"
#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IInputController.h"
#include "ui/framework/UIManager.h"
#include "ui/tutorial/TutorialAnimation.h"
#include "ui/tutorial/TutorialCard.h"
#include "ui/tutorial/TutorialPointerHandler.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;
namespace Input = Engine::Input;

namespace {

// Copies the words into strings, because the views point into `text`, which the step does not own.
std::vector<std::string> NamesIn(std::string_view text) {
  const std::vector<std::string_view> words = Engine::Words(text);
  return {words.begin(), words.end()};
}

template <class E>
E Named(std::string_view name) {
  // A misspelt name in a template throws here instead of leaving a default in place unnoticed.
  const std::optional<E> value = KitloCore::FromName<E>(name);
  if (!value) throw std::runtime_error("unknown name \"" + std::string(name) + "\"");
  return *value;
}

// Whether the player uses an action. One of an axis counts from half of its way.
bool HasBegun(Engine::ActionId action) {
  // A button held since an earlier frame fails both halves, so it does not count again. An axis at
  // -0.6 counts, one at 0.4 does not.
  return Input::WentDown(action) || (!Input::IsDown(action) && std::abs(Input::Value(action)) > 0.5f);
}

// The sine is taken without its sign, so the size runs from `scale` up to `scale` + `amplitude`
// and never below: scale 1 with amplitude 0.1 stays between 1 and 1.1. The loop ends once the
// object is gone.
Engine::Routine Swell(Engine::ObjectRef object, Vec3 scale, float speed, float amplitude) {
  for (; object; co_await Engine::NextFrame())
    object->Pose.SetLocalScale(scale + Vec3(amplitude * std::abs(std::sin(float(Engine::Time::Real()) * speed))));
}

}  // namespace

// --- TutorialStepBase

TutorialCard* TutorialStepBase::Card() const { return Object().FindAbove<TutorialCard>().Get(); }

// Screen() is virtual, so a step is measured against its own screen, and a stage against that of
// its current step.
bool TutorialStepBase::IsCovered() const { return TutorialCard::IsCovered(Screen()); }

bool TutorialStepBase::HasActed() const {
  return !IsCovered() && Input::ActiveDevice() != Engine::InputDevice::Touch && std::ranges::any_of(Actions, HasBegun);
}

// Can run again after Finish, which is how StartOver repeats a step.
void TutorialStepBase::Begin() {
  // Cleared before Started is raised, so that a listener which finishes the step at once is
  // noticed two lines below.
  _isFinished = false;
  Started.Raise(*this);
  if (_isFinished) return;
  Object().SetActive(true);
  for (const auto& animation : Object().FindAll<TutorialAnimation>(false)) animation->StartAnim();
  _beginTime = Engine::Time::Real();
  if (TutorialCard* card = Card(); card && !Text.empty()) card->Show(*this);
}

// A second call does nothing, so a step notifies and reports once for each Begin.
void TutorialStepBase::Finish(bool notifyFinish, bool isSkipped) {
  if (_isFinished) return;
  for (const auto& animation : Object().FindAll<TutorialAnimation>(false)) animation->StopAnim();
  // Set before the card and the listeners are called, so that a Finish from one of them returns at
  // once.
  _isFinished = true;
  if (TutorialCard* card = Card()) card->Hide(*this);
  if (notifyFinish) Finished.Raise(*this);
  // Whole seconds, cut off: begun at 12.0 and finished at 15.7 gives 3. A step that a listener of
  // Started ends on its first run has no begin time yet and gives 0.
  if (IAnalyticsReporter* analytics = IServiceLocator::Instance->AnalyticsReporter())
    analytics->SendTutorialStepFinished(Object().Name, _beginTime > 0 ? int(Engine::Time::Real() - _beginTime) : 0,
                                        isSkipped ? "Skip" : "Success");
  Object().SetActive(false);
}

// Finishes without raising Finished, so the stage stays at this step. If the step has finished
// already, only Begin has an effect.
void TutorialStepBase::StartOver() {
  Finish(false, false);
  Begin();
}

void TutorialStepBase::ResetAfterSecs(float afterSecs, std::function<bool()> condition) {
  StartRoutine(StartLater(afterSecs, std::move(condition)));
}

// The condition is taken by value, as the routine outlives the call that started it. It is asked
// after the wait, not before, and an empty one means yes.
Engine::Routine TutorialStepBase::StartLater(float seconds, std::function<bool()> condition) {
  co_await Engine::Seconds(seconds);
  if (!condition || condition()) StartOver();
}

void TutorialStepBase::StartResizeAnim(const Engine::ObjectRef& object, float animSpd, float animAmp) {
  // Puts the resting scale back before it is read below. Otherwise a second call in mid-swell
  // would take the swollen size for the normal one, and the object would grow with each call.
  StopResizeAnim(object);
  const Vec3 scale = object->Pose.LocalScale();
  _pulses.push_back({object, StartRoutine(Swell(object, scale, animSpd, animAmp)), scale});
}

// Does nothing for an object that is not swelling. The scale is restored only if the object still
// exists, but the entry goes in either case.
void TutorialStepBase::StopResizeAnim(const Engine::ObjectRef& object) {
  const auto found = std::ranges::find(_pulses, object, &Pulse::Object);
  if (found == _pulses.end()) return;
  found->Run.Stop();
  if (object) object->Pose.SetLocalScale(found->Scale);
  _pulses.erase(found);
}

// Returns true for a name it has taken. Actions are appended, so a second "actions" field adds to
// the first, while the other fields replace their value.
bool TutorialStepBase::SetField(std::string_view name, std::string_view value) {
  if (name == "wait")
    WaitAfterFinish = Engine::Fields::Number(value);
  else if (name == "text")
    Text = value;
  else if (name == "next")
    HasNext = Engine::Fields::Flag(value);
  else if (name == "skip")
    HasSkip = Engine::Fields::Flag(value);
  else if (name == "actions")
    for (const std::string_view action : Engine::Words(value)) Actions.push_back(Input::Action(action));
  else
    return Component::SetField(name, value);
  return true;
}

// --- Stages

void TutorialStageBase::OnCreate() {
  // The order of the children is the order of the lessons. Children without a step are passed over
  // and take no index.
  for (int i = 0; i < Object().ChildCount(); ++i) {
    const Step step = Object().ChildAt(i)->Find<TutorialStepBase>();
    if (!step) continue;
    _steps.push_back(step);
    _events.push_back(step->Started.Subscribe([this](TutorialStepBase& started) { OnStepStarted(started); }));
    _events.push_back(step->Finished.Subscribe([this](TutorialStepBase& finished) { OnStepFinished(finished); }));
  }
}

TutorialStageBase::Step TutorialStageBase::Find(std::string_view name) const {
  const Engine::ObjectRef found = Engine::FindPart(Engine::ObjectRef(&Object()), name);
  return found ? found->Find<TutorialStepBase>() : Step();
}

// The test for a running stage matters for the neighbours: with _current at -1, NextStep() would
// otherwise return the first step, and after the last one PreviousStep() would still return a
// step.
TutorialStepBase* TutorialStageBase::At(int index) const {
  return StageInProcess() && index >= 0 && index < int(_steps.size()) ? _steps[size_t(index)].Get() : nullptr;
}

// Lets IsCovered() in BeginLater test the screen of the step that is about to begin.
PanelType TutorialStageBase::Screen() const {
  const TutorialStepBase* step = CurrentStep();
  return step ? step->Screen() : TutorialStepBase::Screen();
}

void TutorialStageBase::Begin() {
  if (StageInProcess()) return;
  TutorialStepBase::Begin();
  PerformNextStep();
}

// Finished from a step that is not the current one is ignored, so it cannot push the stage on
// twice.
void TutorialStageBase::OnStepFinished(TutorialStepBase& step) {
  if (&step == CurrentStep()) PerformNextStep();
}

// With three steps _current runs through 0, 1 and 2, and at 3 the stage itself finishes. A stage
// without steps finishes on the first call. The wait belongs to the step just done, so the first
// step has none.
void TutorialStageBase::PerformNextStep() {
  ++_current;
  if (!StageInProcess()) return Finish(true, false);
  const TutorialStepBase* previous = PreviousStep();
  _pause.Stop();
  _pause = StartRoutine(BeginLater(previous ? previous->WaitAfterFinish : 0));
}

// After the pause it also waits until nothing covers the screen of the coming step, so that the
// step does not begin out of sight.
Engine::Routine TutorialStageBase::BeginLater(float seconds) {
  co_await Engine::Seconds(seconds);
  while (IsCovered()) co_await Engine::NextFrame();
  CurrentStep()->Begin();
}

void TutorialStageBase::Finish(bool notifyFinish, bool isSkipped) {
  // Has to come before _current is reset: BeginLater uses CurrentStep() without a test, and that
  // is null from then on.
  _pause.Stop();
  TutorialStepBase* current = CurrentStep();
  _current = -1;  // so that finishing the current step does not start the next
  // Notifies whatever `notifyFinish` says, as that concerns only listeners of the stage.
  // OnStepFinished thus still hears of a step that is cut short.
  if (current) current->Finish(true, isSkipped);
  TutorialStepBase::Finish(notifyFinish, isSkipped);
}

// --- Taps

void TutorialStepClick::SetInteractable(bool on) {
  for (const auto& target : FindTargets()) target->SetInteractable(on);
}

void TutorialStepClick::Begin() {
  TutorialStepBase::Begin();
  if (IsFinished()) return;
  _isMarked = _wasCovered = false;
  _device = Input::DeviceChanged.Subscribe([this](Engine::InputDevice) { Point(); });
  // Switches the toggles on before AimAt shows the arrow, so that it points at controls already
  // unfolded.
  Unfold();
  AimAt(FindTargets());
}

// Expects live controls. The first one gets the arrow or the mark, while a press on any of them
// counts.
void TutorialStepClick::AimAt(std::vector<Engine::Ref<Engine::Control>> targets) {
  LetGo();
  _targets = std::move(targets);
  for (const auto& target : _targets) {
    const auto handler = target->Object().Add<TutorialPointerHandler>();
    _handlers.push_back(handler);
    _presses.push_back(
        _clickType == ClickType::Click
            ? handler->OnPointerClick.Subscribe([this](TutorialPointerHandler&) { OnTargetPointerDown(); })
            : handler->OnPointerDown.Subscribe([this](int, Vec2, TutorialPointerHandler&) { OnTargetPointerDown(); }));
  }
  Point();
}

// Runs before new targets are set, at Finish and on destruction, as the handlers sit on objects of
// other screens. A handler may already have gone with its screen, hence the test.
void TutorialStepClick::LetGo() {
  _presses.clear();
  for (const auto& handler : _handlers)
    if (handler) Engine::Destroy(Engine::Ref<Engine::Component>(handler));
  _handlers.clear();
  _targets.clear();
}

// A part of the card wins over one of the same name in the screen. Names without a control are
// left out, and the rest keep their order.
std::vector<Engine::Ref<Engine::Control>> TutorialStepClick::FindTargets() const {
  std::vector<Engine::Ref<Engine::Control>> found;
  const Panel* screen = UIManager::Instance().GetPanel(_screen);
  for (const std::string& name : _names) {
    Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&Card()->Object()), name);
    if (!part && screen) part = Engine::FindPart(screen->Root(), name);
    if (const auto control = part ? part->Find<Engine::Control>() : nullptr) found.push_back(control);
  }
  return found;
}

void TutorialStepClick::Unfold() {
  const Panel* screen = UIManager::Instance().GetPanel(_screen);
  for (const std::string& name : _folds)
    if (const Engine::ObjectRef part = screen ? Engine::FindPart(screen->Root(), name) : nullptr)
      if (const auto toggle = part->Find<Engine::Toggle>()) toggle->SetOn(true);
}

// Whether the step points at its targets now. Buttons that keys have an action for are left to the fingers.
bool TutorialStepClick::IsPointing() const {
  if (IsFinished() || IsCovered() || _targets.empty() || !_targets.front()) return false;
  return Actions.empty() || Input::ActiveDevice() == Engine::InputDevice::Touch;
}

// Works out arrow, cover, lift and mark afresh from the present state, so it may be called at any
// time: for new targets, another input device, or a screen that comes or goes.
void TutorialStepClick::Point() {
  TutorialCard* card = Card();
  if (!card || IsFinished()) return;
  const bool isPointing = IsPointing();
  card->SetCover(_covers && isPointing);
  for (const auto& handler : _handlers)
    if (handler) handler->SetLifted(isPointing);
  if (!isPointing) return card->Arrow().Hide();
  const Engine::Ref<Engine::Control> target = _targets.front();
  const bool isTouched = Input::ActiveDevice() == Engine::InputDevice::Touch;
  card->Arrow().ShowMove(Engine::ObjectRef(&target->Object()), _cursorDir);
  if (isTouched) return;
  UIManager::Instance().MarkControl(target);
  // Remembered so that Finish leaves the HUD only if this step has marked a control there.
  _isMarked = true;
}

void TutorialStepClick::Finish(bool notifyFinish, bool isSkipped) {
  // The base has the same test, but it would come too late: a repeated Finish of an old step would
  // hide the arrow that a later step shows on the shared card.
  if (IsFinished()) return;
  _device = {};
  if (TutorialCard* card = Card()) {
    card->Arrow().Hide();
    card->SetCover(false);
  }
  if (std::exchange(_isMarked, false)) UIManager::Instance().LeaveHud();
  LetGo();
  TutorialStepBase::Finish(notifyFinish, isSkipped);
}

// An aim at a screen is decided first and alone. A screen that does not exist counts as closed, so
// "closes" is then reached at once.
bool TutorialStepClick::IsReached() const {
  const auto isOpen = [](PanelType type) {
    const Panel* screen = UIManager::Instance().GetPanel(type);
    return screen && screen->IsOpen();
  };
  if (_aim == Aim::Opened || _aim == Aim::Closed) return isOpen(_aimScreen) == (_aim == Aim::Opened);
  // If the step's own screen is not open, the step is over, since its targets cannot be pressed
  // there. A step on the HUD goes on waiting instead.
  if (!isOpen(_screen)) return _screen != PanelType::PlayerHUDPanel;
  if (_aim == Aim::None || _targets.empty()) return false;
  const auto* toggle = dynamic_cast<const Engine::Toggle*>(_targets.front().Get());
  // Only the first target decides. With Aim::Off the right side is false, so a toggle that is off
  // matches. A target that is no toggle never does.
  return toggle && toggle->IsOn() == (_aim == Aim::On);
}

void TutorialStepClick::OnUpdate() {
  if (IsFinished()) return;
  if (IsReached()) return Finish(true, false);
  const bool isCovered = IsCovered();
  // Points again only when the cover has changed, not on each frame.
  if (std::exchange(_wasCovered, isCovered) != isCovered) Point();
  // Goes through the virtual method, so in a double-click step an action counts as one tap and not
  // as the end.
  if (HasActed()) OnTargetPointerDown();
}

bool TutorialStepClick::SetField(std::string_view name, std::string_view value) {
  // "opens", "closes" and "on" share _aim, so the last of them in the template holds.
  const auto aimAt = [&](Aim aim) { _aim = aim, _aimScreen = Named<PanelType>(value); };
  if (name == "targets")
    _names = NamesIn(value);
  else if (name == "unfold")
    _folds = NamesIn(value);
  else if (name == "screen")
    _screen = Named<PanelType>(value);
  else if (name == "opens")
    aimAt(Aim::Opened);
  else if (name == "closes")
    aimAt(Aim::Closed);
  else if (name == "on")
    _aim = Engine::Fields::Flag(value) ? Aim::On : Aim::Off;
  else if (name == "cover")
    _covers = Engine::Fields::Flag(value);
  else if (name == "down")
    _clickType = Engine::Fields::Flag(value) ? ClickType::Down : ClickType::Click;
  else if (name == "arrow")
    _cursorDir = Named<ArrowCursorDir>(value);
  else
    return TutorialStepBase::SetField(name, value);
  return true;
}

// --- Two taps

void TutorialStepDoubleClick::OnTargetPointerDown() {
  // With the default of 0.2 s, the first tap finds 0.4 and only arms the step. A tap 0.15 s later
  // finishes it, while one after 0.3 s counts as a new first tap.
  const bool isSecond = _timeSinceLastClick <= _maxTimeBetweenClicks;
  _timeSinceLastClick = 0;
  if (isSecond) Finish(true, false);
}

void TutorialStepDoubleClick::OnUpdate() {
  // Added before the base looks for actions, so that a tap found there is measured up to this
  // frame.
  _timeSinceLastClick += Engine::Time::Delta();
  TutorialStepClick::OnUpdate();
}

bool TutorialStepDoubleClick::SetField(std::string_view name, std::string_view value) {
  if (name != "within") return TutorialStepClick::SetField(name, value);
  _maxTimeBetweenClicks = Engine::Fields::Number(value);
  // Keeps the first tap from counting as the second, whatever the limit: 0.3 s starts the clock at
  // 0.6.
  _timeSinceLastClick = 2 * _maxTimeBetweenClicks;
  return true;
}

// --- Looking around

void TutorialStepLook::Begin() {
  TutorialStepBase::Begin();
  if (IsFinished()) return;
  _moved = Vec2(0);
  _hasArrow = false;
  if (IInputController* input = IServiceLocator::Instance->InputController())
    _drags = input->FingerDragMoveEvent.Subscribe([this](int, Vec2, Vec2 delta) {
      // Without their signs, movements to and fro add up instead of cancelling out.
      _moved += Vec2(std::abs(delta.x), std::abs(delta.y));
      // With the default of 100, drags of (3, 0) and (-3, 4) make (6, 4), which gives 52 and is
      // not enough. Another (0, 5) makes (6, 9), which gives 117 and ends the step.
      if (Engine::SquaredLength(_moved) > _deltaSqr) Finish(true, false);
    });
}

// The arrow is for fingers. It goes while another screen covers the game, and comes back afterwards.
void TutorialStepLook::OnUpdate() {
  TutorialCard* card = IsFinished() ? nullptr : Card();
  const bool isShown = card && !IsCovered() && Input::ActiveDevice() == Engine::InputDevice::Touch;
  // Calls the arrow only when its state changes. _hasArrow holds what was last asked for.
  if (!card || std::exchange(_hasArrow, isShown) == isShown) return;
  isShown ? card->Arrow().ShowResize(_cursorDir) : card->Arrow().Hide();
}

void TutorialStepLook::Finish(bool notifyFinish, bool isSkipped) {
  _drags = {};
  // Touches the arrow only on the first Finish, as it may belong to a later step afterwards.
  if (TutorialCard* card = IsFinished() ? nullptr : Card()) card->Arrow().Hide();
  TutorialStepBase::Finish(notifyFinish, isSkipped);
}

bool TutorialStepLook::SetField(std::string_view name, std::string_view value) {
  // The value is a square: a movement of 20 pixels takes 400.
  if (name == "deltaSqr")
    _deltaSqr = Engine::Fields::Number(value);
  else if (name == "arrow")
    _cursorDir = Named<ArrowCursorDir>(value);
  else
    return TutorialStepBase::SetField(name, value);
  return true;
}

}  // namespace Qel::Quarvo
