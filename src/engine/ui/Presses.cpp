// What touches, clicks and keys do to the controls of screens. A press belongs to what the player saw when he pressed:
// IsTooEarly tells, and docs/engine.md lists who else does.
#include <algorithm>
#include <cmath>

#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/input/TouchHub.h"
#include "engine/platform/Device.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Internal.h"
#include "engine/ui/LastTap.h"
#include "engine/ui/PressHold.h"
#include "engine/ui/RecyclingGrid.h"

namespace Qel::Engine {
namespace {

// How far apart, in units, the two halves of a double click or tap may be. Fingers scatter by about a button.
constexpr float SAME_CLICK = 20, SAME_TAP = 100;

// Two millimetres, turned into pixels by the density of the screen: about 31 at 400 pixels per
// inch.
float FingerMisses() {  // by so many pixels at most
  constexpr float INCHES = 2 / 25.4f;
  return INCHES * Device::Info().PixelsPerInch;
}

bool IsSamePlace(Vec2 a, Vec2 b) {
  // The limits are units. At a scale factor of 2 a mouse has 40 pixels and a finger 200.
  const float most = Input::ActiveDevice() == InputDevice::Keyboard ? SAME_CLICK : SAME_TAP;
  return glm::distance(a, b) < most * Ui::ScaleFactor();
}

}  // namespace

bool IsStillClick(Vec2 way) {
  constexpr float CLICK_SLIPS = 18;  // pixels; on large screens the pointer goes farther
  // At a scale factor of 1.5 the limit is 27 pixels; below 1 it stays at 18. Fingers get no such
  // allowance.
  const float most = CLICK_SLIPS * std::max(Ui::ScaleFactor(), 1.0f);
  return Input::ActiveDevice() == InputDevice::Keyboard && SquaredLength(way) <= most * most;
}

// Fingers and the mouse come in through these handlers, keys through Ui::PressKey and
// Ui::ReleaseKey. Both ways share Presses and LastTap.
void UiSystem::State::Listen() {
  TouchHub& touches = Input::Touches();
  touches.Down.Add(Delegate<int, Vec2>::Bind<&State::OnDown>(this));
  touches.Up.Add(Delegate<int, Vec2, float>::Bind<&State::OnUp>(this));
  touches.DragBegin.Add(Delegate<int, Vec2, Vec2>::Bind<&State::OnDragBegin>(this));
  touches.DragMove.Add(Delegate<int, Vec2, Vec2>::Bind<&State::OnDragMove>(this));
  touches.DragEnd.Add(Delegate<int, Vec2>::Bind<&State::OnDragEnd>(this));
  Input::Scrolled.Add(Delegate<Vec2, Vec2, bool&>::Bind<&State::OnScroll>(this));
  Input::PressedAside.Add(Delegate<Vec2>::Bind<&State::OnPressedAside>(this));
  Input::ReleasedAside.Add(Delegate<>::Bind<&State::OnReleasedAside>(this));
}

const RectNode* UiAccess::Hit(const SceneObject& object, Vec2 pixel, bool isTop) {
  if (!object.IsActiveInTree()) return nullptr;
  // A nested canvas with a SortOrder other than 0 is passed over, as the order of the tree does
  // not tell what it covers.
  if (Ref<Canvas> canvas = object.Find<Canvas>(); canvas && canvas->IsEnabled())
    if ((!isTop && canvas->SortOrder != 0) || !canvas->Enabled || !canvas->BlocksInput) return nullptr;
  Ref<RectNode> node = object.Find<RectNode>();
  // An object that is scaled to nothing would be hit everywhere.
  const bool isFlat = node && std::fabs(glm::determinant(glm::mat2(node->Pose().WorldBasis()))) < 1e-9f;
  if (isFlat) return nullptr;
  bool isInside = node && node->LocalRect().Contains(node->ToLocal(pixel));
  // Outside a node that clips, its children cannot be hit. Without clipping they can, even where
  // they stick out of it.
  if (node && node->_clips && !isInside) return nullptr;
  // Later children lie above earlier ones, and all of them above their parent, so the search runs
  // backwards and asks the node itself last.
  for (int i = object.ChildCount() - 1; i >= 0; --i)
    if (const RectNode* hit = Hit(*object.ChildAt(i), pixel, false)) return hit;
  if (!isInside) return nullptr;
  bool takes = std::any_of(node->_visuals.begin(), node->_visuals.end(),
                           [](Visual* visual) { return visual->TakesTouches && visual->IsActive(); });
  if (!takes) {
    Ref<Control> control = object.Find<Control>();
    takes = control && control->IsActive();
  }
  return takes ? node.Get() : nullptr;
}

const RectNode* UiAccess::Hit(Vec2 pixel) {
  const std::vector<Canvas*>& layers = Layers();
  for (size_t i = layers.size(); i-- > 0;)
    if (const RectNode* hit = Hit(layers[i]->Object(), pixel, true)) return hit;
  return nullptr;
}

void UiSystem::State::Point() {
  const Vec2 pixel = Mouse::Position();
  // Only a free mouse points at something. A position of exactly 0 counts as none.
  const bool isFree = Input::ActiveDevice() == InputDevice::Keyboard && !Mouse::IsCaptured() && pixel != Vec2(0);
  const Ref<Control> now = isFree ? Ui::ControlAt(pixel) : Ref<Control>();
  if (now == Pointed) return;
  if (Pointed) Pointed->SetPointed(false);
  if ((Pointed = now)) now->SetPointed(true);
}

// Whether something else has come to where the last press was, and is pressed now. No control: the world is.
bool UiSystem::State::HasOtherCome(Vec2 pixel, const Ref<Control>& control) const {
  if (!IsSamePlace(pixel, LastTap.Place)) return false;
  // The world is pressed where something on the screen was before: it has gone away under the
  // finger.
  if (!control) return LastTap.IsOnScreen && !Ui::IsOver(LastTap.Place);
  // A different control alone is not enough, since a neighbour may lie within reach of the same
  // place. The former one must also have gone from where it was pressed.
  return control != LastTap.Pressed && Ui::ControlPressedAt(LastTap.Place) != LastTap.Pressed;
}

// Whether the player cannot have seen yet what he presses. While he plays, the buttons for moving take turns in one
// place. A list may show its entries in other cells when it is filled again: those count as the same control.
bool UiSystem::State::IsTooEarly(Vec2 pixel, const Ref<Control>& control) const {
  if (!LastTap.At.HasJustBeen() || LastTap.By == Means::Key) return false;
  // With another screen in front, any press at the old place is too early. Two ways out in a row
  // are let through, so that several screens can be closed quickly.
  if (LastTap.Front != Front)
    return IsSamePlace(pixel, LastTap.Place) && !(LastTap.IsWayOut && control && control->IsWayOut);
  const bool isInList = control && LastTap.List && control->Object().FindAbove<RecyclingGrid>() == LastTap.List;
  // While he plays, only presses on the world are still tested, not those on controls.
  return !isInList && !(IsPlaying && control) && HasOtherCome(pixel, control);
}

void UiSystem::State::NotePress(Means by, std::optional<int> finger, Vec2 pixel, const Ref<Control>& control) {
  // Keys press what is marked. If the former control is still there, the mark has moved on, and a list with it.
  const bool hasMovedOn = by == Means::Key && LastTap.Pressed && LastTap.Pressed->IsActive();
  // The count goes on over a change of control when the new one has taken the old one's place: the
  // second press there counts 2. Another means, a pause or a different place begins at 1.
  const bool goesOn = LastTap.By == by && LastTap.At.HasJustBeen() &&
                      (control == LastTap.Pressed || (!hasMovedOn && HasOtherCome(pixel, control)));
  const int count = goesOn ? LastTap.Count + 1 : 1;
  // Replaced as a whole, so that a press on the world keeps no list and no way out from the one
  // before.
  LastTap = {.By = by,
             .Finger = finger,
             .Place = pixel,
             .At = PressMoment::Now(),
             .Front = Front,
             .IsOnScreen = Ui::IsOver(pixel),
             .Pressed = control,
             .Count = count};
  if (!control) return;
  LastTap.IsWayOut = control->IsWayOut;
  LastTap.List = control->Object().FindAbove<RecyclingGrid>();
  // The number holds for this press only; OnUp, ReleaseKey and PressAside set it back to 1.
  UiAccess::SetRepeat(*control, count);
}

static Vec2 NearestIn(const SceneObject& object, Vec2 pixel) {
  const Ref<RectNode> node = object.Find<RectNode>();
  if (!node) return pixel;
  const Rect place = node->PixelRect();
  // Half a pixel inside the edge, so that a hit test at this point finds the node: for one from
  // 100 to 200, a press at 90 becomes 100.5. The inner maximum keeps the limits in order where a
  // node is narrower than a pixel.
  return glm::clamp(pixel, place.Min() + 0.5f, glm::max(place.Max() - 0.5f, place.Min() + 0.5f));
}

// The point of a control that lies nearest to this one. One that yields has only its parts.
static Vec2 NearestIn(const Control& control, Vec2 pixel) {
  if (!control.Yields) return NearestIn(control.Object(), pixel);
  // Without children the point stays infinitely far away, and the control is never the nearest.
  Vec2 nearest(INFINITY);
  for (int i = 0; i < control.Object().ChildCount(); ++i)
    if (const Vec2 edge = NearestIn(*control.Object().ChildAt(i), pixel);
        glm::distance(pixel, edge) < glm::distance(pixel, nearest))
      nearest = edge;
  return nearest;
}

// A press that comes too early does nothing, and the pause begins anew when it is let go.
void UiSystem::State::PutOff(int finger, const Ref<Control>& control) {
  EarlyFinger = finger;
  // Taking over the finger lets EndTap renew the time. For a quick control the pause runs on from
  // the earlier press.
  if (!control || !control->IsQuick) LastTap.Finger = finger;
}

void UiSystem::State::EndTap(int finger) {
  // The pause counts from the release, not from the press. The finger is forgotten, so that its
  // next use does not renew it again.
  if (finger == LastTap.Finger) LastTap.At = PressMoment::Now(), LastTap.Finger.reset();
}

void UiSystem::State::OnDown(int finger, Vec2 pixel) {
  Ref<Control> control = Ui::ControlPressedAt(pixel);
  EarlyFinger.reset();
  // Must come before NotePress, which overwrites the press that this one is compared with.
  if (IsTooEarly(pixel, control)) return PutOff(finger, control);
  NotePress(Means::Tap, finger, pixel, control);
  if (Focused && Ref<Control>(Focused) != control) Focused->EndEdit();
  if (!control || !control->IsInteractable()) return;
  // Entered before any handler runs, so that Ui::HasPressed is already true for them.
  Presses[finger] = {.Pressed = control, .Start = pixel};
  control->SetPressed(true);
  // ControlPressedAt may find a control beside the finger. It is then told the nearest point of
  // its own instead of a pixel outside.
  const bool isMissed = Ui::ControlAt(pixel) != control;
  const Vec2 edge = NearestIn(*control, pixel);
  const bool isBesideAPart = control->Yields && glm::distance(pixel, edge) < FingerMisses();
  UiAccess::Press(*control, finger, isMissed || isBesideAPart ? edge : pixel);
  if (!isMissed || !control) return;
  // After the press, because Miss only concerns the finger that PressHold has noted in OnDown. The
  // control is tested again before, as a handler may have destroyed it.
  if (const Ref<PressHold> hold = control->Object().Find<PressHold>()) hold->Miss(finger);
}

// A click that slips over the edge of its control counts where it has begun.
Ref<Control> UiSystem::State::Press::Below(Vec2 pixel) const {
  const bool hasOnlySlipped = IsStill && !IsDragTaken && IsStillClick(pixel - Start);
  return Ui::ControlPressedAt(hasOnlySlipped ? Start : pixel);
}

void UiSystem::State::OnUp(int finger, Vec2 pixel, float) {
  EndTap(finger);
  auto found = Presses.find(finger);
  if (found == Presses.end()) return;
  found->second.IsUp = true;
  Press press = found->second;  // handlers may press again
  // A drag that was taken stays entered, since OnDragEnd still needs its Dragger.
  if (!press.IsDragTaken) Presses.erase(found);
  // When the system takes the touches away there is nothing below, and so neither a click nor a
  // drop.
  Ref<Control> below = Input::Touches().IsTakenAway ? Ref<Control>() : press.Below(pixel);
  if (press.Pressed) {
    press.Pressed->SetPressed(false);
    // Raised before the release, so that a PressHold resets and does not report a share.
    if (Input::Touches().IsTakenAway) press.Pressed->Exited.Raise();
  }
  // From here on `press.Pressed` is tested again after each call, as handlers may destroy the
  // control.
  if (press.Pressed) {
    UiAccess::Release(*press.Pressed, finger, pixel);
    const bool isSkipped = press.Pressed && UiAccess::TakeSkip(*press.Pressed);
    // A click needs press and release on the same control, with no drag in between.
    if (!press.IsDragTaken && !isSkipped && press.Pressed && below == press.Pressed && press.Pressed->IsInteractable())
      UiAccess::Click(*press.Pressed);
  }
  if (press.Pressed) UiAccess::SetRepeat(*press.Pressed, 1);
  if (press.IsDragTaken && press.Dragger && below && below != press.Dragger) below->Dropped.Raise(press.Dragger);
}

void UiSystem::State::OnDragBegin(int finger, Vec2 pixel, Vec2 start) {
  auto found = Presses.find(finger);
  if (found == Presses.end()) return;
  found->second.Start = start;
  OfferDrag(finger, pixel);
}

void UiSystem::State::OfferDrag(int finger, Vec2 pixel) {
  auto found = Presses.find(finger);
  // The finger must be in Presses: callers look it up first.
  if (!found->second.Pressed) return;
  const Vec2 way = pixel - found->second.Start;
  // Goes up from the pressed control to the first that takes a drag in this direction. A button in
  // a list thus leaves the swipe to the list.
  for (ObjectRef object(&found->second.Pressed->Object()); object; object = object->Parent()) {
    Ref<Control> control = object->Find<Control>();
    if (!control || !control->IsActive() || !UiAccess::TakesDrags(*control, way)) continue;
    found->second.Dragger = control;
    found->second.IsDragTaken = true;
    if (finger == LastTap.Finger) LastTap = {};  // quick swipes are no double tap
    const Ref<Control> pressed = found->second.Pressed;
    // The pressed control lets go before the drag begins. If another one takes the drag, it is
    // also told that the finger has left.
    pressed->SetPressed(false);
    if (pressed != control) UiAccess::Exit(pressed);
    if (control) UiAccess::DragBegin(*control, finger, pixel);
    return;
  }
}

void UiSystem::State::OnDragMove(int finger, Vec2 pixel, Vec2 delta) {
  auto found = Presses.find(finger);
  if (found == Presses.end()) {
    if (finger == LastTap.Finger && !IsSamePlace(pixel, LastTap.Place)) LastTap = {};  // whoever swipes has seen it
    return;
  }
  if (!found->second.IsDragTaken) {
    // Movement is saved up until somebody takes the drag and then passed on at once: after 5 and 6
    // pixels, a third step of 7 arrives as 18.
    found->second.Waiting += delta;
    OfferDrag(finger, pixel);
    // Handlers may have changed Presses, so the entry is looked up again.
    if ((found = Presses.find(finger)) == Presses.end()) return;
    if (found->second.IsDragTaken) delta = found->second.Waiting;
  }
  Press& press = found->second;
  if (press.Dragger) return UiAccess::Drag(*press.Dragger, finger, pixel, delta);
  if (!press.Pressed || press.IsDragTaken) return;
  // Once too far away, a press is never still again, even if the pointer returns.
  press.IsStill = press.IsStill && IsStillClick(pixel - press.Start);
  bool isOutside = press.Below(pixel) != press.Pressed;
  // Only a change is reported. Coming back over the control presses it again.
  if (isOutside == press.HasLeft) return;
  press.HasLeft = isOutside;
  Ref<Control> control = press.Pressed;
  control->SetPressed(!isOutside);
  if (isOutside) UiAccess::Exit(control);
}

void UiSystem::State::OnDragEnd(int finger, Vec2 pixel) {
  auto found = Presses.find(finger);
  // Works only after OnUp, which has set IsUp. An entry without it is a press that still goes on.
  if (found == Presses.end() || !found->second.IsUp) return;
  Press press = found->second;
  // Removed before the handler runs, which may press anew.
  Presses.erase(found);
  if (press.Dragger) UiAccess::DragEnd(*press.Dragger, finger, pixel);
}

void UiSystem::State::OnScroll(Vec2 pixel, Vec2 notches, bool& isTaken) {
  const RectNode* hit = UiAccess::Hit(pixel);
  if (!hit) return;
  // The wheel goes to the innermost control that takes it, and ends the pause after the last
  // press.
  for (ObjectRef object(&hit->Object()); object && !isTaken; object = object->Parent())
    if (Ref<Control> control = object->Find<Control>()) isTaken = UiAccess::Scroll(*control, notches);
  if (isTaken) LastTap = {};
}

void UiSystem::State::OnPressedAside(Vec2 pixel) {
  const Ref<Control> control = Ui::ControlAt(pixel);
  if (IsTooEarly(pixel, control)) return PutOff(ASIDE, control);
  if (control && control->IsInteractable()) PressAside(ASIDE, control, pixel);
}

void UiSystem::State::PressAside(std::optional<int> finger, const Ref<Control>& control, Vec2 pixel) {
  NotePress(Means::Aside, finger, pixel, control);
  // A PressHold that cannot `CanComplete` ignores this. Its handler may destroy the control, hence
  // the test below.
  if (const Ref<PressHold> hold = control->Object().Find<PressHold>()) hold->Complete();
  if (control) UiAccess::SetRepeat(*control, 1);
}

namespace Ui {

Event<Control&> Clicked;
Event<Control&> Submitted;

constexpr int KEY = UiSystem::State::KEY;

// A key has no place of its own, so the middle of its control stands in.
static Vec2 MiddleOf(const Control& control) {
  const Ref<RectNode> node = control.Object().Find<RectNode>();
  return node ? node->PixelRect().Center() : Vec2(0);
}

void PressKey(const Ref<Control>& control) {
  UiSystem::State& state = UiAccess::State();
  // There is one entry for all keys. A press that is still open ends without a click first.
  ReleaseKey(false);
  if (!control || !control->IsActive() || !control->IsInteractable()) return;
  if (state.Focused && Ref<Control>(state.Focused) != control) state.Focused->EndEdit();
  state.Presses[KEY] = {.Pressed = control};
  state.NotePress(UiSystem::State::Means::Key, KEY, MiddleOf(*control), control);
  control->SetPressed(true);
  UiAccess::Press(*control, KEY, MiddleOf(*control));
}

void ReleaseKey(bool click) {
  UiSystem::State& state = UiAccess::State();
  const auto found = state.Presses.find(KEY);
  if (found == state.Presses.end()) return;
  const Ref<Control> control = found->second.Pressed;
  // Removed before the handlers run, so that one of them can press a key again.
  state.Presses.erase(found);
  state.EndTap(KEY);
  if (!control) return;
  control->SetPressed(false);
  // Without a click the control is left first, which makes a PressHold drop its hold before the
  // release arrives.
  if (!click) control->Exited.Raise();
  if (control) UiAccess::Release(*control, KEY, MiddleOf(*control));
  const bool isSkipped = control && UiAccess::TakeSkip(*control);
  if (click && !isSkipped && control && control->IsActive() && control->IsInteractable()) UiAccess::Click(*control);
  if (control) UiAccess::SetRepeat(*control, 1);
}

void ReleasePressed() {
  ReleaseKey();
  if (!UiAccess::State().Presses.empty()) Mouse::LetGo();
}

void PressAside(const Ref<Control>& control) {
  if (control && control->IsActive() && control->IsInteractable())
    UiAccess::State().PressAside({}, control, MiddleOf(*control));
}

// A finger just beside a control counts as over it, too.
bool IsOver(Vec2 pixel) { return UiAccess::Hit(pixel) || ControlPressedAt(pixel); }
bool HasPressed(int finger) { return UiAccess::State().Presses.contains(finger); }
std::optional<Vec2> LastTap() {
  const UiSystem::State::Tap& last = UiAccess::State().LastTap;
  // A count of 0 is the emptied state that swipes, the wheel and EndPause leave behind.
  return last.By == UiSystem::State::Means::Tap && last.Count > 0 ? std::optional(last.Place) : std::nullopt;
}
bool IsTooEarly(int finger) { return UiAccess::State().EarlyFinger == finger; }

void SetFront(const ObjectRef& screen, bool isPlaying) {
  UiAccess::State().Front = screen;
  UiAccess::State().IsPlaying = isPlaying;
}

void EndPause() {
  UiAccess::State().LastTap = {};
  Mouse::EndPause();
}

Ref<Control> ControlAt(Vec2 pixel) {
  const RectNode* hit = UiAccess::Hit(pixel);
  return hit ? hit->Object().FindAbove<Control>() : Ref<Control>();
}

Ref<Control> ControlPressedAt(Vec2 pixel) {
  const RectNode* hit = UiAccess::Hit(pixel);
  Ref<Control> pressed = hit ? hit->Object().FindAbove<Control>() : Ref<Control>();
  // A control that yields keeps the press if one of its parts was hit, but gives way to a near
  // neighbour if only its own ground was.
  const bool yields = pressed && pressed->Yields && &pressed->Object() == &hit->Object();
  if ((pressed && !yields) || Input::ActiveDevice() != InputDevice::Touch) return pressed;
  Ref<Control> missed;
  float nearest = FingerMisses();
  for (const Canvas* canvas : UiAccess::State().Canvases) {
    // A canvas inside another is skipped, as the search from the outer one covers its controls.
    if (canvas->Object().Parent() && canvas->Object().Parent()->FindAbove<Canvas>()) continue;
    for (const Ref<Control>& control : canvas->Object().FindAll<Control>(false)) {
      const Vec2 edge = NearestIn(*control, pixel);
      const float away = glm::distance(pixel, edge);
      // `nearest` shrinks with each find: of controls 20 and 12 pixels away, the second wins.
      if (away < nearest && ControlAt(edge) == control) missed = control, nearest = away;  // else something covers it
    }
  }
  // If the nearest is exact, the miss counts for nothing, and no farther control takes its place.
  return missed && !missed->IsExact ? missed : pressed;
}

}  // namespace Ui
}  // namespace Qel::Engine
