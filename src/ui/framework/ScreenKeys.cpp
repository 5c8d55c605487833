#include "ui/framework/ScreenKeys.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/Resources.h"
#include "engine/base/Utf8.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/DropDown.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Scrollbar.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "ui/framework/Panel.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/Tabs.h"

namespace Qel::Quarvo {

using Engine::Key;
using Engine::Rect;
using Engine::Vec2;
namespace Input = Engine::Input;

namespace {

constexpr double FIRST_REPEAT = 0.4, NEXT_REPEATS = 0.12;  // s
constexpr float ASIDE = 3;                                 // distance to the side counts three times
constexpr float ASIDE_OF_TAB = 0.1f;                       // but a page begins with its first row, however short

Rect PlaceOf(const Engine::Control& control) {
  const Engine::Ref<Engine::RectNode> node = control.Object().Find<Engine::RectNode>();
  return node ? node->PixelRect() : Rect();
}

// A slider takes the whole row that it stands in: it lies aside of what is above and below that.
Rect RowOf(const Engine::Control& control) {
  const Engine::ObjectRef parent = control.Object().Parent();
  const bool isInRow =
      dynamic_cast<const Engine::Slider*>(&control) && parent && parent->Find<Engine::HorizontalLayout>();
  return isInRow ? Engine::RectNode::Of(*parent).PixelRect() : PlaceOf(control);
}

// How far the mark reaches out of a control: in a list its neighbours would cover more than the gap between them.
float ReachAround(const Engine::Control& control) {
  constexpr float REACH = 12;  // units
  const auto grid = control.Object().FindAbove<Engine::RecyclingGrid>();
  if (!grid) return REACH;
  const Vec2 gap =
      grid->Params().Spacing + (grid->CellSize() - Engine::RectNode::Of(control.Object()).LocalRect().Size()) * 0.5f;
  return std::clamp(std::min(gap.x, gap.y), 0.0f, REACH);
}

bool IsWayOut(const ScreenKeys::Control& control) { return control && control->Object().Name == "Back"; }

bool HasPad() { return Input::ActiveDevice() == Engine::InputDevice::Pad; }

bool TakesMark(Engine::Control& control) {
  if (dynamic_cast<Engine::InputField*>(&control)) return !HasPad();  // a pad does not type
  return dynamic_cast<Engine::Button*>(&control) ||
         (dynamic_cast<Engine::Slider*>(&control) && !dynamic_cast<Engine::Scrollbar*>(&control));
}

// The row of tabs to which a control belongs.
Engine::ObjectRef TabsAround(const Engine::Control& control) {
  const bool isTab = control.Object().Find<BaseTab>() || dynamic_cast<const Engine::Toggle*>(&control);
  const Engine::ObjectRef row = control.Object().Parent();
  return isTab && row && row->Name == "Tabs" ? row : Engine::ObjectRef();
}

// Whether a control can be seen. Controls for fingers stay active while other devices are in use, but are not drawn.
bool IsSeen(const Engine::Control& control) {
  for (Engine::ObjectRef object(&control.Object()); object; object = object->Parent())
    if (const auto canvas = object->Find<Engine::Canvas>(); canvas && !canvas->Enabled) return false;
  return true;
}

bool IsSearch(const Engine::InputField& field) { return field.What == Engine::InputField::Kind::Search; }

// Whoever types without a cursor means a search, or a text that he was writing; what has a name keeps it.
bool TakesLooseText(const Engine::InputField& field) {
  return IsSearch(field) || field.What == Engine::InputField::Kind::Lines || !field.MarksAll;
}

// The gap between two stretches of one axis; negative where they overlap.
float Gap(float lowA, float highA, float lowB, float highB) { return std::max(lowA, lowB) - std::min(highA, highB); }

}  // namespace

ScreenKeys::ScreenKeys()
    : _x(Input::Action("ScreenX")),
      _y(Input::Action("ScreenY")),
      _press(Input::Action("ScreenPress")),
      _hold(Input::Action("ScreenHold")),
      _tab(Input::Action("ScreenTab")),
      _hud(Input::Action("HudFocus")),
      _backpack(Input::Action("Inventory")),
      _focusEvents(Engine::Application::Current().FocusChanged.Subscribe([this](bool hasFocus) {
        if (!hasFocus && std::exchange(_isPressing, false)) Engine::Ui::ReleaseKey(false);
      })),
      _submits(Engine::Ui::Submitted.Subscribe([this](Engine::Control& field) { PressMain(field); })) {}

ScreenKeys::~ScreenKeys() {
  if (_frame) Engine::DestroyNow(_frame);
}

void ScreenKeys::Follow(Panel* active) {
  if (_screen == active && (!_marked || IsMarkActive())) return;
  if (std::exchange(_isPressing, false)) Engine::Ui::ReleaseKey(false);
  if (_screen) _screen->Marked = IsWayOut(_marked) ? Control() : _marked;
  _isInHud = false;
  _screen = active;
  _wayOut.reset();
  if (active && !active->OpeningAction().empty()) _wayOut = Input::Action(active->OpeningAction());
  _opener = {};
  _written = {};
  const bool wasShown = _isShown;
  Mark(active ? active->Marked : Control());
  // A pad has no pointer: its mark is seen before the first press.
  ShowMark((wasShown || HasPad()) && active && !active->PlayerCanMoveWhileOpen());
  _hasChosen = IsMarkActive();
  if (_isShown && !_hasChosen) Mark(First());
}

bool ScreenKeys::LeaveHud() {
  if (!std::exchange(_isInHud, false)) return false;
  ShowMark(false);
  UIManager::Instance().SetInGameplay(true);
  return true;
}

void ScreenKeys::EnterHud() {
  _isInHud = true;
  UIManager::Instance().SetInGameplay(false);
}

void ScreenKeys::MarkControl(const Control& control) {
  if (_screen && _screen->PlayerCanMoveWhileOpen() && !_isInHud) EnterHud();
  _hasChosen = true;
  ShowMark(true);
  Mark(control);
}

// --- Controls that can be marked

Engine::ObjectRef ScreenKeys::Ground() const {
  if (const Engine::ObjectRef list = Engine::DropDown::OpenList()) return list;
  if (!_screen || (_screen->PlayerCanMoveWhileOpen() && !_isInHud)) return {};
  return _screen->Root();
}

std::vector<ScreenKeys::Control> ScreenKeys::MarkableIn(const Engine::ObjectRef& ground) {
  std::vector<Control> controls;
  if (ground)
    for (const Control& control : ground->FindAll<Engine::Control>(false))
      if (control->IsActive() && control->IsInteractable() && TakesMark(*control) && IsSeen(*control))
        controls.push_back(control);
  return controls;
}

std::vector<ScreenKeys::Control> ScreenKeys::Reachable() const {
  std::vector<Control> controls = MarkableIn(Ground());
  if (Ground()) std::ranges::copy(MarkableIn(Beside), std::back_inserter(controls));
  return controls;
}

ScreenKeys::Control ScreenKeys::FirstOf(const std::vector<Control>& controls) {
  Control best, wayOut;
  for (const Control& control : controls) {
    if (control->MarkOrder < 0) continue;
    if (IsWayOut(control))
      wayOut = control;
    else if (!best || control->MarkOrder > best->MarkOrder)
      best = control;
  }
  return best ? best : wayOut;  // the mark begins on the button that closes the screen only if there is no other
}

ScreenKeys::Control ScreenKeys::EntryOf(const std::vector<Control>& controls) {
  const Control first = FirstOf(controls);
  return first || controls.empty() ? first : controls.front();
}

bool ScreenKeys::IsMarkActive() const { return _marked && _marked->IsActive(); }

void ScreenKeys::Mark(const Control& control) {
  if (auto* field = dynamic_cast<Engine::InputField*>(_marked.Get()); field && control != _marked) field->EndEdit();
  const Engine::ObjectRef list = Engine::DropDown::OpenList();
  if (list && _marked && !_marked->Object().IsInside(*list)) _opener = _marked;
  _marked = control;
  ShowMark(_isShown);
  if (!control || !_isShown) return;  // a list does not move for a mark that nobody sees
  if (const auto view = control->Object().FindAbove<Engine::ScrollView>())
    view->Reveal(*control->Object().Find<Engine::RectNode>());
}

void ScreenKeys::ShowMark(bool on) {
  _isShown = on;
  if (!_marked || !on) {
    if (_frame) _frame->SetActive(false);
    return;
  }
  const Engine::ObjectRef parent(&_marked->Object());
  if (!_frame) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/Parts/KeyMark");
    if (!source) return;
    _frame = Engine::Instantiate(*source, parent);
  }
  if (_frame->Parent() != parent) _frame->SetParent(parent, false);
  const float reach = ReachAround(*_marked);
  Engine::RectNode::Of(*_frame).SetOffsets(Vec2(-reach), Vec2(reach));
  // Below what stands at the edge, such as the caps of keys, but above the frame of a selected cell, its first part.
  _frame->SetSiblingIndex(Engine::FindPart(parent, "Selected") ? 1 : 0);
  _frame->SetActive(true);
}

// --- Moving the mark

Vec2 ScreenKeys::ReadDirection() {
  const float x = Input::Value(_x), y = Input::Value(_y);
  Vec2 now(0);
  if (std::max(std::abs(x), std::abs(y)) >= 0.5f)
    now = std::abs(x) > std::abs(y) ? Vec2(std::copysign(1.0f, x), 0) : Vec2(0, std::copysign(1.0f, y));
  if (now == Vec2(0)) {  // a key that was down for less than a frame
    const auto tapped = [](Key key) { return Input::WentKeyDown(key) ? 1.0f : 0.0f; };
    const Vec2 tap(tapped(Key::Right) - tapped(Key::Left), tapped(Key::Up) - tapped(Key::Down));
    if (tap != Vec2(0) && _held == Vec2(0)) return tap.x != 0 ? Vec2(tap.x, 0) : tap;
  }
  const double time = Engine::Time::Real();
  const bool isNew = now != _held;
  _held = now;
  if (now == Vec2(0) || (!isNew && time < _nextStep)) return Vec2(0);
  _nextStep = time + (isNew ? FIRST_REPEAT : NEXT_REPEATS);
  return now;
}

void ScreenKeys::Move(Vec2 direction) {
  _hasChosen = true;
  if (!IsMarkActive() || !_isShown) {
    ShowMark(true);
    return Mark(IsMarkActive() ? _marked : EntryOf(Reachable()));
  }
  if (direction.x != 0 && _marked->StepBy(int(direction.x))) return;
  if (MoveInGrid(direction)) return;
  if (const Control next = NextTo(_marked, Reachable(), direction)) return Mark(next);
  // Left and right lead out of a list, which may be too long to walk to its end.
  if (direction.x != 0 && _marked->Object().FindAbove<Engine::RecyclingGrid>()) Step(int(direction.x));
}

ScreenKeys::Control ScreenKeys::NextTo(const Control& marked, const std::vector<Control>& controls, Vec2 direction) {
  // Down from a tab leads into its page, also when that has only a few cells at its side and other things lie nearer.
  const Engine::ObjectRef tabs = direction.y < 0 ? TabsAround(*marked) : Engine::ObjectRef();
  for (Engine::ObjectRef ground = tabs ? tabs->Parent() : nullptr; ground; ground = ground->Parent()) {
    std::vector<Control> page;
    std::ranges::copy_if(controls, std::back_inserter(page), [&](const Control& control) {
      return control->Object().IsInside(*ground) && !control->Object().IsInside(*tabs);
    });
    if (const Control next = NearestTo(marked, page, direction, ASIDE_OF_TAB)) return next;
  }
  return NearestTo(marked, controls, direction, ASIDE);
}

ScreenKeys::Control ScreenKeys::NearestTo(const Control& marked, const std::vector<Control>& controls, Vec2 direction,
                                          float weightAside) {
  const Rect from = RowOf(*marked);
  const int along = direction.x != 0 ? 0 : 1, across = 1 - along;
  const float sign = direction[along];
  Control best;
  float least = INFINITY;
  for (const Control& control : controls) {
    if (control == marked) continue;
    const Rect to = RowOf(*control);
    const float ahead = (to.Center()[along] - from.Center()[along]) * sign;
    const float space = std::max(Gap(from.Min()[along], from.Max()[along], to.Min()[along], to.Max()[along]), 0.0f);
    const float aside = std::max(Gap(from.Min()[across], from.Max()[across], to.Min()[across], to.Max()[across]), 0.0f);
    // Controls that lie beside each other are not above each other.
    if (ahead <= 1 || (space == 0 && aside > 0)) continue;
    const float cost =
        space + aside * weightAside + std::abs(to.Center()[across] - from.Center()[across]) * 0.1f + ahead * 0.01f;
    if (cost >= least) continue;
    least = cost;
    best = control;
  }
  return best;
}

// Cells exist only while they are seen, so in such a list the mark walks by index. What stands in one cell, such as a
// button to change it, is reached sideways.
bool ScreenKeys::MoveInGrid(Vec2 direction) {
  const auto grid = _marked->Object().FindAbove<Engine::RecyclingGrid>();
  const int index = grid ? grid->IndexOf(Engine::ObjectRef(&_marked->Object())) : -1;
  if (index < 0) return false;
  if (direction.x != 0)
    if (const Control next = NextTo(_marked, MarkableIn(grid->CellAt(index)), direction)) return Mark(next), true;
  const int next = grid->Beside(index, direction);
  if (next < 0) return false;
  grid->ScrollTo(next, 0);
  const std::vector<Control> there = MarkableIn(grid->CellAt(next));
  if (there.empty()) return false;
  Mark(there.front());
  return true;
}

void ScreenKeys::Step(int by) {
  _hasChosen = true;
  const std::vector<Control> controls = Reachable();
  if (controls.empty()) return;
  auto now = std::ranges::find_if(controls, [](const Control& control) {  // from the text field with the focus
    const auto* field = dynamic_cast<Engine::InputField*>(control.Get());
    return field && field->HasFocus();
  });
  if (now == controls.end()) now = std::ranges::find(controls, _marked);
  const int count = int(controls.size());
  auto* left = now == controls.end() ? nullptr : dynamic_cast<Engine::InputField*>(now->Get());
  Control next = EntryOf(controls);
  if (now != controls.end()) {
    const auto gridOf = [](const Control& control) { return control->Object().FindAbove<Engine::RecyclingGrid>(); };
    const auto grid = gridOf(*now);  // Tab leaves a grid at once, not cell by cell
    int index = int(now - controls.begin());
    do {
      index = (index + by + count) % count;
      next = controls[size_t(index)];
    } while (grid && gridOf(next) == grid && next != *now);
  }
  ShowMark(true);
  Mark(next);
  if (auto* field = dynamic_cast<Engine::InputField*>(_marked.Get()))
    field->Focus();
  else if (left)
    left->EndEdit();  // else the next step would start from it again
}

void ScreenKeys::StepTab(int by) {
  const Engine::ObjectRef ground = Ground();
  if (!ground) return;
  if (const auto tabs = ground->Find<TabGroup>(true)) return tabs->StepBy(by);
  // Pages without a TabGroup have toggles in a row, or buttons that turn them.
  const Engine::ObjectRef row = Engine::FindPart(ground, "Tabs");
  if (const auto toggles = row ? row->Find<Engine::ToggleGroup>() : nullptr) return toggles->StepBy(by);
  const Engine::ObjectRef turn = Engine::FindPart(ground, by < 0 ? "Previous" : "Next");
  const auto button = turn ? turn->Find<Engine::Button>() : nullptr;
  if (button && button->IsActive() && button->IsInteractable()) button->Press();
}

// --- Pressing the marked control

// Whether "please wait" lies over a control: a finger would not reach it either.
bool ScreenKeys::IsCovered(const Engine::Control& control) {
  if (!UIManager::Instance().IsCovered()) return false;
  const Control there = Engine::Ui::ControlAt(PlaceOf(control).Center());
  return !there || !there->Object().IsInside(control.Object());
}

void ScreenKeys::Press() {
  _hasChosen = true;
  const bool isPadOnField = HasPad() && dynamic_cast<Engine::InputField*>(_marked.Get());
  const Control target = isPadOnField || !IsMarkActive() ? First() : _marked;
  if (!target || IsCovered(*target)) return;
  if (auto* field = dynamic_cast<Engine::InputField*>(target.Get())) return field->Focus();
  if (Input::IsShiftDown() || Input::WentDown(_hold)) return Engine::Ui::PressAside(target);
  _isPressing = true;
  Engine::Ui::PressKey(target);
}

// Return has ended a text field, and presses the main button of its screen. It does so at once: quick typists have the
// next letter down before they let go of it.
void ScreenKeys::PressMain(const Engine::Control& submitted) {
  const Engine::ObjectRef ground = Ground();
  if (!ground || !submitted.Object().IsInside(*ground) || (_screen && !_screen->Answers())) return;
  _hasChosen = true;
  _submitted = Engine::PressMoment::Now();
  const Control main = First();
  const bool leadsOn = main && main->MarkOrder > 0 && !dynamic_cast<Engine::InputField*>(main.Get());
  if (!leadsOn || IsCovered(*main)) return;
  Engine::Ui::PressKey(main);
  Engine::Ui::ReleaseKey();
}

// As with clicks, the pause begins when the key is let go, and each press that comes too early begins it anew.
bool ScreenKeys::IsTooEarly() {
  if (!_submitted.HasJustBeen()) return false;
  if (Input::IsKeyDown(Key::Return) || Input::IsKeyDown(Key::PadEnter)) _submitted = Engine::PressMoment::Now();
  return true;
}

// Whether a key closes the screen: the one that has opened it, or that of the backpack. On a pad only the latter does,
// since the other buttons move the mark. Where letters go to a text, only the one that has opened it does, and not if
// that would cut off what is being written.
bool ScreenKeys::IsPutAway() const {
  if (!_wayOut || Input::TextTarget() || UIManager::Instance().HasToWait()) return false;
  const bool isWayOut = !HasPad() && Input::WentDown(*_wayOut);
  const std::string_view letters = LooseLetters();
  if (letters.empty()) return isWayOut || Input::WentDown(_backpack);
  return isWayOut && Engine::CountLetters(letters) == 1 && (IsSearch(*_written) || _written->Text().empty());
}

// He has pressed a thing, and then the key: he means both. A question to which that has led stays, since keys do not
// close those.
void ScreenKeys::PutAway() {
  _isPressing = false;
  Engine::Ui::ReleasePressed();
  if (!_wayOut) return;
  UIManager::Instance().ReturnToMainPanel();
  Engine::Ui::EndPause();
}

// --- Typing on without a cursor

// Remembers where somebody writes, for when a click or Tab takes the cursor away.
void ScreenKeys::NoteText() {
  if (const auto field = Engine::InputField::Focused()) _written = field;
  const bool isWaiting = _written && _written->IsActive() && _written->IsInteractable() && TakesLooseText(*_written);
  Input::HearLooseText(isWaiting && Input::ActiveDevice() == Engine::InputDevice::Keyboard);
}

// What has been typed in this frame for the text that waits. Space presses the mark, unless it goes on with a line that
// Return would send. Beside a search digits choose quick slots.
std::string_view ScreenKeys::LooseLetters() const {
  const std::string_view typed = Input::LooseText();
  if (typed.empty() || !_written || Input::TextTarget() || IsCovered(*_written)) return {};
  const bool isSlot = IsSearch(*_written) && typed[0] >= '0' && typed[0] <= '9';
  const bool isLine = !IsSearch(*_written) && _written->What != Engine::InputField::Kind::Lines;
  const bool isPress = typed[0] == ' ' && !(isLine && !_written->Text().empty());
  return isPress || isSlot ? std::string_view() : typed;
}

void ScreenKeys::TypeOn() {
  const std::string letters(LooseLetters());
  if (letters.empty()) return;
  if (_isShown) Mark(_written);
  _written->TypeOn(letters);
}

void ScreenKeys::Update() {
  if (IsPutAway()) return PutAway();
  TypeOn();
  NoteText();
  if (_isInHud && UIManager::Instance().IsInGameplay()) LeaveHud();  // other code gave the keys back to the player
  const bool isAsked = Input::WentDown(_hud) && UIManager::Instance().DoKeysOpenScreens();
  if (_screen && _screen->PlayerCanMoveWhileOpen() && isAsked) {
    if (LeaveHud()) return Engine::Ui::EndPause();
    EnterHud();
    ShowMark(true);
    if (!IsMarkActive()) Mark(First());
    return;
  }
  if (!_marked && _opener && !Engine::DropDown::OpenList()) Mark(std::exchange(_opener, {}));
  if (HasPad() && Input::TextTarget() && Ground())
    for (const auto& field : Ground()->FindAll<Engine::InputField>(false)) field->EndEdit();
  if (_isShown && !_hasChosen && _screen && _screen->Marked && _screen->Marked->IsActive()) {
    Mark(_screen->Marked);  // the list that it stands in has been filled again
    _hasChosen = true;
  }
  if (_isShown && !_hasChosen)  // a list may be filled later, and a screen that has come by itself answers later
    if (const Control first = First();
        first && (!IsMarkActive() || IsWayOut(_marked) || first->MarkOrder > _marked->MarkOrder))
      Mark(first);
  const bool isTooEarly = IsTooEarly();
  const bool isTyping = Input::TextTarget() != nullptr, isPointing = Engine::Mouse::Delta() != Vec2(0);
  if (isPointing || Input::ActiveDevice() == Engine::InputDevice::Touch) ShowMark(false);
  if (Ground() && (!_screen || _screen->Answers())) {
    if (Input::WentKeyDown(Key::Tab) && !_isInHud) Step(Input::IsShiftDown() ? -1 : 1);
    if (isTyping) {  // a text field has the focus: only Page Up and Page Down leave its page
      if (Input::WentKeyDown(Key::PageUp) || Input::WentKeyDown(Key::PageDown))
        StepTab(Input::WentKeyDown(Key::PageUp) ? -1 : 1);
    } else {
      if (const Vec2 direction = ReadDirection(); direction != Vec2(0)) Move(direction);
      if (Input::WentDown(_tab))  // a key that was down for less than a frame has no value any more
        StepTab(Input::Value(_tab) < 0 || (Input::Value(_tab) == 0 && Input::WentKeyDown(Key::PageUp)) ? -1 : 1);
      if (!isTooEarly && (Input::WentDown(_press) || Input::WentDown(_hold))) Press();
    }
  }
  if (_isPressing && !Input::IsDown(_press)) {
    _isPressing = false;
    Engine::Ui::ReleaseKey(true);
  }
}

}  // namespace Qel::Quarvo
